/*
 * Treats an insurer as a row of clientes with aseguradora = 1, so what it owes is its ordinary
 * customer balance. A new one is saved as any customer and then marked, while marcarAseguradora
 * alone turns an existing customer into one.
 */
import type { Base } from '../../../db/conexion.ts';
import { actualizar, alfabetico, filas, sql, transaccion } from '../../../db/sql.ts';
import { SALDO } from '../../clientes/ficha.ts';
import { guardarCliente } from '../../clientes/guardar.ts';
import type { Campos } from '../../nucleo/entrada.ts';

/** A customer who pays for others' repairs, through its account. */
export interface Aseguradora {
  id: number;
  nombre: string;
  saldoCentavos: number;
}

export function listarAseguradoras(db: Base): Aseguradora[] {
  return filas(
    db,
    sql`SELECT c.id, c.nombre, ${SALDO} AS saldoCentavos
        FROM clientes c WHERE c.aseguradora = 1 AND c.activo = 1 ORDER BY ${alfabetico(sql`c.nombre`)}`,
  );
}

export function crearAseguradora(db: Base, datos: Campos, usuarioId: number): Aseguradora {
  // Both writes stand or fall together; otherwise a failure while marking would leave a plain
  // customer behind.
  return transaccion(db, () => {
    const alta = { nombre: datos.nombre, telefono: datos.telefono, notas: 'Aseguradora' };
    const { id, nombre } = guardarCliente(db, null, alta, usuarioId);
    marcarAseguradora(db, id);
    return { id, nombre, saldoCentavos: 0 };
  });
}

export function marcarAseguradora(db: Base, clienteId: number): void {
  actualizar(db, 'clientes', clienteId, { aseguradora: 1 });
}
