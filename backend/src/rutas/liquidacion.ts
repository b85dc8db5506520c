/*
 * Connects the clearance URLs to the catalogue functions that do the work; handlers only read ids,
 * body and user, and return the result as the response. Each request passes the feature guard,
 * then a permission guard, then its handler. Reading and previewing need `ver`, while whatever
 * changes a clearance needs `editar` and records who did it.
 */
import type { Base } from '../db/conexion.ts';
import {
  agregarALiquidacion,
  aplicarLiquidacion,
  articulosLiquidacion,
  liquidacionesActivas,
  liquidacionesTerminadas,
  obtenerLiquidacion,
  quitarDeLiquidacion,
  terminarLiquidacion,
  vistaLiquidacion,
} from '../lib/catalogo/liquidacion.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, type Peticion, Router } from './router.ts';

export function rutasLiquidacion(db: Base): Router {
  const r = Router();
  const ver = requiere('temporadas', 'ver', 'ver la liquidación');
  const editar = requiere('temporadas', 'editar', 'armar liquidaciones');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;

  // Registered ahead of the routes so that it runs first: a shop without the feature gets a 404
  // even for its owner.
  r.express.use(etapa(requiereFuncion(db, 'temporadas')));

  r.get('/', ver, () => {
    const activas = liquidacionesActivas(db);
    return { activas, activa: activas[0] ?? null, terminadas: liquidacionesTerminadas(db) };
  });
  r.post('/vista', ver, (p) => vistaLiquidacion(db, campos(p.body)));
  r.post('/aplicar', editar, (p) => aplicarLiquidacion(db, campos(p.body), autor(p)));
  r.post('/terminar', editar, (p) => {
    // A missing or null id is passed on as null, which ends the running clearance without naming
    // it. Any other value has to be a valid id.
    const elegida = campos(p.body).id;
    return terminarLiquidacion(db, elegida == null ? null : idDelCamino(elegida), autor(p));
  });
  r.get('/:id', ver, async (p) => ({
    liquidacion: obtenerLiquidacion(db, id(p)),
    articulos: await articulosLiquidacion(db, id(p)),
  }));
  r.post('/:id/terminar', editar, (p) => terminarLiquidacion(db, id(p), autor(p)));
  r.post('/:id/agregar', editar, (p) => agregarALiquidacion(db, id(p), campos(p.body), autor(p)));
  r.post('/:id/quitar', editar, (p) =>
    quitarDeLiquidacion(db, id(p), idDelCamino(campos(p.body).productoId), autor(p)),
  );
  return r;
}
