import type { Base } from '../db/conexion.ts';
import { transaccion } from '../db/sql.ts';
import { registrar } from '../lib/nucleo/auditoria.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import type { Guardia, Peticion } from './router.ts';

type Configurar = (que: string, cambiar: (p: Peticion) => unknown) => [Guardia, (p: Peticion) => unknown];

/**
 * The steps of a route that changes how the shop works: who may, the change, and its line in the activity log. By that
 * line the connected registers hear that there is something new.
 */
export const configurador =
  (db: Base): Configurar =>
  (que, cambiar) => [
    requiere('configuracion', 'editar', `cambiar ${que}`),
    (p) =>
      transaccion(db, () => {
        const respuesta = cambiar(p);
        const descripcion = `Cambió ${que}`;
        registrar(db, { usuarioId: usuarioDe(p).id, accion: 'modificar', entidad: 'ajuste', descripcion });
        return respuesta;
      }),
  ];
