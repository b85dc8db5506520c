/*
 * Defines the phone family that the shared link code works with, and reads and prunes its stored
 * links. A link holds while the shared checks pass and its person can still see `celular`.
 */
import { CELULAR_ETIQUETA_PIN } from '#shared/celular.ts';
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../../../db/conexion.ts';
import { registro } from '../../nucleo/registro.ts';
import {
  type Familia,
  leerVinculados,
  quitarVinculos,
  separarVigentes,
} from '../../nucleo/telefonos/vinculos.ts';
import { permisosEfectivos } from '../../nucleo/usuarios.ts';

/** The phones from which somebody looks at the business. */
export const CELULAR: Familia = {
  ajuste: 'celular',
  api: '/api/v1/celular',
  segundos: 20,
  etiquetaPin: CELULAR_ETIQUETA_PIN,
};

export const leerCelular = (db: Base) => leerVinculados(db, CELULAR);

/** Drops the links that no longer hold. */
export function revisarVinculos(db: Base) {
  // The permission is looked up anew on each call, so taking it away from somebody drops their
  // phones at the next pass. The result still carries both groups, and `vigentes` is what the
  // sender goes on with.
  const revisados = separarVigentes(db, leerCelular(db).vinculos, (persona) =>
    alcanza(permisosEfectivos(persona).celular, 'ver'),
  );
  const { fuera } = revisados;
  if (fuera.length > 0) {
    quitarVinculos(db, CELULAR, fuera, { borrar: true });
    registro.info(
      `Celulares desvinculados (la persona cambió el PIN, se dio de baja o ya no tiene el permiso): ${fuera.length}`,
    );
  }
  return revisados;
}
