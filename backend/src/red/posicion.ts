/** How up to date a copy is, as a register and its main PC tell each other. */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { dato, nombre, sql } from '../db/sql.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import type { PosicionDeCopia } from './protocolo.ts';

const CAMBIAN = ['auditoria', 'ventas', 'movimientos_stock', 'caja_movimientos', 'cobros', 'cajas'];

/** Another one after every change that matters to a register: each of those adds a row to one of these tables. */
export function versionBase(db: Base): string {
  return CAMBIAN.map((tabla) => dato<number>(db, sql`SELECT MAX(id) FROM ${nombre(tabla)}`) ?? 0).join('.');
}

export function leerPosicion(valor: unknown): PosicionDeCopia | undefined {
  const { serie, cambio, tras } = campos(valor);
  if (typeof serie !== 'string') return undefined;
  const { tabla, fila } = campos(tras);
  // Neither is a row's id: both may be 0.
  return {
    serie,
    cambio: Number(cambio),
    tras: tras ? { tabla: texto(tabla), fila: Number(fila) } : undefined,
  };
}
