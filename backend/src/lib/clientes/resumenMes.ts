import { fechaLocalISO } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, conjunto, dato, ejecutar, filas, filasDeCada, sql } from '../../db/sql.ts';
import { idDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { obtenerCliente } from './ficha.ts';

/** The statement that every customer with an account gets of each month. Months are those of this PC's calendar. */

export interface MovimientoMes {
  fecha: string;
  tipo: 'compra' | 'pago' | 'ajuste';
  /** Positive: the customer owes more. */
  importeCentavos: number;
  ventaNumero: number | null;
  detalle: string | null;
}

export interface ResumenMes {
  clienteId: number;
  nombre: string;
  telefono: string | null;
  saldoAnteriorCentavos: number;
  movimientos: MovimientoMes[];
  /** Less what came back. */
  comprasCentavos: number;
  pagosCentavos: number;
  ajustesCentavos: number;
  saldoCierreCentavos: number;
  /** When the statement was sent. */
  enviado: string | null;
}

/** Of whoever owed at the end of the month or had movements in it; last month, when nobody says which. */
export function resumenMesClientes(db: Base, cual: unknown = mesAnterior(new Date())): Promise<ResumenMes[]> {
  const mes = leerMes(cual);
  const porNombre = columna<number>(
    db,
    sql`SELECT id FROM clientes WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
  return leerPorTandas(porNombre, (ids) => leerResumenes(db, mes, ids));
}

/** A customer's balances and movements are read in the same turn, so that each statement adds up. */
function leerResumenes(db: Base, mes: string, ids: readonly number[]): ResumenMes[] {
  const { desde, hasta } = limitesMes(mes);
  const clientes = filas<Omit<ResumenMes, 'movimientos' | `${'compras' | 'pagos' | 'ajustes'}Centavos`>>(
    db,
    sql`SELECT c.id AS clienteId, c.nombre, c.telefono, ${saldoAl(desde)} AS saldoAnteriorCentavos,
               ${saldoAl(hasta)} AS saldoCierreCentavos, r.enviado
        FROM saldos s JOIN clientes c ON c.id = s.cliente_id
        LEFT JOIN fiado_resumenes r ON r.cliente_id = c.id AND r.mes = ${mes}
        WHERE s.cliente_id IN ${conjunto(ids)}
          AND (saldoCierreCentavos > 0 OR EXISTS (
            SELECT 1 FROM cuenta_movimientos
            WHERE activo = 1 AND cliente_id = s.cliente_id AND fecha >= ${desde} AND fecha < ${hasta}))
        ORDER BY ${alfabetico(sql`c.nombre`)}, c.id`,
  );
  const porCliente = filasDeCada<MovimientoMes>(
    db,
    sql`SELECT m.cliente_id AS de, m.fecha, m.tipo, m.importe_centavos AS importeCentavos,
               v.numero AS ventaNumero, m.detalle
        FROM cuenta_movimientos m LEFT JOIN ventas v ON v.id = m.venta_id
        WHERE m.cliente_id IN ${conjunto(clientes.map((c) => c.clienteId))} AND m.activo = 1
          AND m.fecha >= ${desde} AND m.fecha < ${hasta}
        ORDER BY m.fecha, m.id`,
  );
  return clientes.map((cliente) => {
    const movimientos = porCliente.get(cliente.clienteId) ?? [];
    return {
      ...cliente,
      movimientos,
      comprasCentavos: sumar(movimientos, 'compra'),
      pagosCentavos: 0 - sumar(movimientos, 'pago'),
      ajustesCentavos: sumar(movimientos, 'ajuste'),
    };
  });
}

/** Of a balance `s`: what it was at that instant, without going through what came before. */
const saldoAl = (instante: string) => sql`(
  s.saldo_centavos - (SELECT COALESCE(SUM(importe_centavos), 0) FROM cuenta_movimientos
                      WHERE activo = 1 AND cliente_id = s.cliente_id AND fecha >= ${instante}))`;

export function marcarResumenEnviado(db: Base, clienteId: unknown, cual: unknown, usuarioId: number): void {
  const mes = leerMes(cual);
  const { id } = obtenerCliente(db, idDe(clienteId));
  ejecutar(
    db,
    sql`INSERT INTO fiado_resumenes (cliente_id, mes, enviado, usuario_id)
        VALUES (${id}, ${mes}, ${new Date().toISOString()}, ${usuarioId})
        ON CONFLICT (cliente_id, mes) DO UPDATE
          SET enviado = excluded.enviado, usuario_id = excluded.usuario_id`,
  );
}

/** How many statements of last month are still to send. Nobody is asked for them after the 10th. */
export function resumenesPendientes(db: Base, hoy = new Date()): { mes: string; clientes: number } | null {
  if (hoy.getDate() > 10) return null;
  const mes = mesAnterior(hoy);
  const deudores = sql`SELECT cliente_id FROM saldos s WHERE ${saldoAl(limitesMes(mes).hasta)} > 0`;
  const clientes = dato<number>(
    db,
    sql`SELECT COUNT(*) FROM clientes
        WHERE activo = 1 AND id IN (${deudores})
          AND id NOT IN (SELECT cliente_id FROM fiado_resumenes WHERE mes = ${mes})`,
  );
  return clientes ? { mes, clientes } : null;
}

/** 2026-02 from any day of March 2026. */
export function mesAnterior(hoy: Date): string {
  return fechaLocalISO(new Date(hoy.getFullYear(), hoy.getMonth() - 1, 1)).slice(0, 7);
}

function leerMes(mes: unknown): string {
  if (typeof mes === 'string' && /^\d{4}-(0[1-9]|1[0-2])$/.test(mes)) return mes;
  throw new ErrorUsuario('Elegí el mes.');
}

/** The instants at which the month begins and the next one does. */
function limitesMes(mes: string): { desde: string; hasta: string } {
  const desde = new Date(`${mes}-01T00:00`);
  const hasta = new Date(desde.getFullYear(), desde.getMonth() + 1, 1);
  return { desde: desde.toISOString(), hasta: hasta.toISOString() };
}

function sumar(movimientos: readonly MovimientoMes[], tipo: MovimientoMes['tipo']): number {
  return movimientos.filter((m) => m.tipo === tipo).reduce((suma, m) => suma + m.importeCentavos, 0);
}
