import type { Base } from '../../db/conexion.ts';
import { dato, nombre, sql } from '../../db/sql.ts';
import { estaVacio, idDe } from './entrada.ts';
import { noEncontrado } from './errores.ts';

const QUE_ES = {
  clientes: 'ese cliente',
  productos: 'ese {producto}',
  proveedores: 'ese proveedor',
} as const;

/** The id of a row that a record may name, also of one that was switched off since. */
export function referencia(db: Base, tabla: keyof typeof QUE_ES, valor: unknown): number | null {
  if (estaVacio(valor)) return null;
  const id = dato<number>(db, sql`SELECT id FROM ${nombre(tabla)} WHERE id = ${idDe(valor)}`);
  if (id === undefined) throw noEncontrado(QUE_ES[tabla]);
  return id;
}
