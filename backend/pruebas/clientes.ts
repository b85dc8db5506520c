/*
 * Writes customers and their account movements directly with SQL, so tests can set up states and
 * dates without going through the shop's own operations.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';

interface DatosCliente {
  nacimiento?: string;
  descuento?: number;
  tope?: number;
}

/** A customer, straight into the tables. */
export function cliente(
  db: Base,
  nombre: string,
  { nacimiento, descuento, tope }: DatosCliente = {},
): number {
  // What is left out is stored as NULL.
  return ejecutar(
    db,
    sql`INSERT INTO clientes (nombre, nacimiento, descuento_porcentaje, tope_centavos, creado, actualizado)
        VALUES (${nombre}, ${nacimiento ?? null}, ${descuento ?? null}, ${tope ?? null}, '', '')`,
  ).id;
}

/** A row of a customer's account; a positive amount is owed. */
export function movimiento(
  db: Base,
  clienteId: number,
  fecha: Date,
  importeCentavos: number,
  tipo: 'compra' | 'pago' | 'ajuste' = importeCentavos < 0 ? 'pago' : 'compra',
): void {
  // Unless given, `tipo` follows the sign: -500 is a `pago`, 500 or 0 a `compra`.
  ejecutar(
    db,
    sql`INSERT INTO cuenta_movimientos (cliente_id, fecha, tipo, importe_centavos)
        VALUES (${clienteId}, ${fecha.toISOString()}, ${tipo}, ${importeCentavos})`,
  );
}
