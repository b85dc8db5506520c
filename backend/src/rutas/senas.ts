/*
 * Connects the layaway operations to HTTP. Every request first passes the check that the shop uses
 * `senas_apartados`, then the permission guard of its route, and only then reaches the operation,
 * whose result becomes the answer. Ids, bodies and the signed-in user are read through small
 * helpers.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  cancelarSena,
  crearSena,
  exportarSenas,
  extenderSena,
  listarSenas,
  obtenerSena,
  pagarSena,
} from '../lib/ventas/senas.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Layaways. */
export function rutasSenas(db: Base): Router {
  const r = Router();
  const ver = requiere('ventas', 'ver', 'ver las reservas');
  const apartar = requiere('ventas', 'ver', 'apartar prendas');
  const cancelar = requiere('ventas', 'editar', 'cancelar reservas');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const datos = (p: Peticion) => campos(p.body);
  const autor = (p: Peticion) => usuarioDe(p).id;
  // Read again for each request, so a function switched on or off counts at once.
  const funciones = () => funcionesActivas(db);
  const abiertas = (p: Peticion) => p.query.cerradas !== '1';

  // Has to be registered before the routes, since Express runs handlers in the order in which they
  // were added.
  r.express.use(etapa(requiereFuncion(db, 'senas_apartados')));
  r.get('/', ver, (p) => listarSenas(db, abiertas(p)));
  // Must stay above `/:id`, which would otherwise take `exportar` for an id.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Apartados', await crearLibro(exportarSenas(db, abiertas(p), p.query.solo))),
  );
  r.get('/:id', ver, (p) => obtenerSena(db, id(p)));
  r.post('/', apartar, (p) => creado(crearSena(db, funciones(), datos(p), autor(p)).sena));
  r.post('/:id/pago', apartar, (p) => pagarSena(db, funciones(), id(p), datos(p), autor(p)).sena);
  r.post('/:id/extender', apartar, (p) => extenderSena(db, id(p), datos(p).dias, autor(p)));
  r.post('/:id/cancelar', cancelar, (p) => cancelarSena(db, funciones(), id(p), datos(p), autor(p)).sena);
  return r;
}
