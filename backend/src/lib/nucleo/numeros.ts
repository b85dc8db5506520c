import type { Base } from '../../db/conexion.ts';
import { dato, nombre, sql } from '../../db/sql.ts';

/** The number of the next document, one sequence for the whole shop. Called inside the transaction that writes it. */
export function siguienteNumero(
  db: Base,
  tabla:
    | 'ventas'
    | 'presupuestos'
    | 'operaciones'
    | 'plan_pagos'
    | 'ordenes_trabajo'
    | 'compras'
    | 'cuotas_planes'
    | 'pedidos'
    | 'hojas_ruta'
    | 'remitos',
): number {
  return (dato<number>(db, sql`SELECT MAX(numero) FROM ${nombre(tabla)}`) ?? 0) + 1;
}
