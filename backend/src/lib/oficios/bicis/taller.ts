import { MARCA_BICI } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import { type Campos, idDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { obtenerVehiculo, type Vehiculo } from '../vehiculos.ts';

/** In the workshop a customer's bike is a vehicle without a plate, whose model says what it is like. */

interface BiciDelCliente {
  vehiculoId: number;
  descripcion: string;
}

/** The one that was here last comes first. */
export function bicisDelCliente(db: Base, clienteId: number): BiciDelCliente[] {
  return filas(
    db,
    sql`SELECT id AS vehiculoId, modelo AS descripcion FROM vehiculos v
        WHERE cliente_id = ${clienteId} AND activo = 1 AND marca = ${MARCA_BICI}
        ORDER BY COALESCE((SELECT MAX(creado) FROM ordenes_trabajo WHERE vehiculo_id = v.id AND activo = 1), creado) DESC,
                 id DESC
        LIMIT 10`,
  );
}

/** `datos` is {clienteId, descripcion}. The same words bring up the same bike. */
export function biciParaOrden(db: Base, datos: Campos): Vehiculo {
  const clienteId = idDe(datos.clienteId);
  if (!dato(db, sql`SELECT 1 FROM clientes WHERE id = ${clienteId} AND activo = 1`)) {
    throw new ErrorUsuario('Elegí el cliente que trae la bici.');
  }
  const descripcion = textoOpcional(datos.descripcion, 80) ?? '';
  if (descripcion.length < 2)
    throw new ErrorUsuario('Escribí cómo es la bici.', 'Por ejemplo: "Venzo rodado 29 negra".');

  const ahora = new Date().toISOString();
  const id =
    dato<number>(
      db,
      sql`SELECT id FROM vehiculos
          WHERE cliente_id = ${clienteId} AND activo = 1 AND marca = ${MARCA_BICI} AND modelo = ${descripcion} COLLATE NOCASE`,
    ) ??
    ejecutar(
      db,
      sql`INSERT INTO vehiculos (cliente_id, marca, modelo, creado, actualizado)
          VALUES (${clienteId}, ${MARCA_BICI}, ${descripcion}, ${ahora}, ${ahora})`,
    ).id;
  return obtenerVehiculo(db, id);
}
