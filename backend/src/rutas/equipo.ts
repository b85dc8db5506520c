/*
 * Lets the owner, and nobody else, see, make and restore the backups on this PC and choose their
 * folder. The routes that make a copy or change the folder end in the same step as the plain
 * query, so their answer is the state after the change.
 */
import type { Config } from '../config.ts';
import type { Base } from '../db/conexion.ts';
import { cambiarCarpeta, estadoCopias, hacerCopia } from '../lib/copias/enEstaPc.ts';
import { restaurarCopia } from '../lib/copias/restaurar.ts';
import { campos } from '../lib/nucleo/entrada.ts';
import { requiereDueno } from '../middleware/guardias.ts';
import { hecho, type Peticion, Router } from './router.ts';

/** `que` completes "Sólo el dueño puede ". */
export const soloDueno = (que: string) => requiereDueno(`Sólo el dueño puede ${que}.`);

/** The copies kept on this PC. */
export function rutasCopias(db: Base, config: Config): Router {
  const r = Router();
  const estado = () => estadoCopias(db, config);
  const cambiar = (p: Peticion) => cambiarCarpeta(db, campos(p.body).carpeta);
  // The folder comes with the request, next to the file, and isn't taken from the saved setting
  // here.
  const restaurar = (p: Peticion) =>
    restaurarCopia(db, config, campos(p.body).archivo, campos(p.body).carpeta);

  r.get('/', soloDueno('ver las copias de seguridad'), estado);
  r.post('/ahora', soloDueno('hacer copias de seguridad'), () => hacerCopia(db, 'manual'), estado);
  r.put('/carpeta', soloDueno('cambiar dónde se guardan las copias'), cambiar, estado);
  r.post('/restaurar', soloDueno('restaurar una copia'), restaurar, hecho);
  return r;
}
