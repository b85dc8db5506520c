import { dentroDe } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { cuentasProveedores } from './cuentas.ts';

interface ResumenCompras {
  pedidosSinRecibir: number;
  aPagarVencido: number;
  /** All that isn't overdue yet, of the accounts in which something falls due within seven days. */
  aPagarSemana: number;
  proveedoresVencidos: number;
}

/** What is waited for and what must be paid, for the home screen. */
export function resumenCompras(db: Base): ResumenCompras {
  const cuentas = cuentasProveedores(db);
  const limite = dentroDe(7);
  const vencidas = cuentas.filter((c) => c.vencidoCentavos > 0);
  const porVencer = cuentas.filter((c) => c.proximoVence !== null && c.proximoVence <= limite);
  return {
    pedidosSinRecibir: dato<number>(db, sql`SELECT COUNT(*) FROM compras WHERE estado = 'pedida'`) ?? 0,
    aPagarVencido: sumarPor(vencidas, (c) => c.vencidoCentavos),
    aPagarSemana: sumarPor(porVencer, (c) => c.saldoCentavos - c.vencidoCentavos),
    proveedoresVencidos: vencidas.length,
  };
}
