/*
 * Serves customers' orders over HTTP, leaving the work to the library and keeping here only who
 * may do what and how the request is read. The feature guard goes before all the routes, and each
 * route then asks for permission to see or to edit. Changes carry the id of the user who makes
 * them.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  borrarEncargo,
  cambiarEstadoEncargo,
  exportarEncargos,
  guardarEncargo,
  listarEncargos,
  obtenerEncargo,
} from '../lib/ventas/encargos.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** What customers asked the shop to get for them. */
export function rutasEncargos(db: Base): Router {
  const r = Router();
  const ver = requiere('encargos', 'ver', 'ver los encargos');
  const anotar = requiere('encargos', 'editar', 'anotar encargos');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;
  // Anything but cerrados=1, including its absence, means the open ones.
  const abiertos = (p: Peticion) => p.query.cerrados !== '1';
  // With null a new order is written down; with an id that order is changed.
  const guardar = (p: Peticion, cual: number | null) =>
    guardarEncargo(db, cual, campos(p.body), autor(p), funcionesActivas(db));

  r.express.use(etapa(requiereFuncion(db, 'encargos')));
  r.get('/', ver, (p) => listarEncargos(db, abiertos(p)));
  // It has to be declared before '/:id', which would otherwise take 'exportar' for an id.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Encargos', await crearLibro(exportarEncargos(db, abiertos(p), p.query.solo))),
  );
  r.get('/:id', ver, (p) => obtenerEncargo(db, id(p)));
  r.post('/', anotar, (p) => creado(guardar(p, null)));
  r.patch('/:id', anotar, (p) => guardar(p, id(p)));
  r.post('/:id/estado', anotar, (p) => cambiarEstadoEncargo(db, id(p), campos(p.body).estado, autor(p)));
  r.post('/:id/borrar', anotar, (p) => borrarEncargo(db, id(p), autor(p)), hecho);
  return r;
}
