/*
 * Lists, links and unlinks phones. Two guards stand in front of the whole router, so the routes
 * carry none of their own, and each call passes on the full user rather than just an id.
 */
import type { Base } from '../db/conexion.ts';
import { desvincularCelular, listarCelulares, vincularCelular } from '../lib/enLinea/celular/telefonos.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, hecho, Router } from './router.ts';

/** The phones from which somebody looks at the business. */
export function rutasCelular(db: Base): Router {
  const r = Router();
  // Both guards have to be registered before the routes, since a route placed above them would
  // answer without being checked. View permission is enough for linking and unlinking too.
  r.express.use(etapa(requiereFuncion(db, 'panel_celular')));
  r.express.use(etapa(requiere('celular', 'ver', 'ver el comercio desde el celular')));
  r.get('/', (p) => listarCelulares(db, usuarioDe(p)));
  r.post('/', (p) => vincularCelular(db, usuarioDe(p), campos(p.body)));
  r.delete(
    '/:id',
    (p) => desvincularCelular(db, usuarioDe(p), idDelCamino(p.params.id, 'ese celular')),
    hecho,
  );
  return r;
}
