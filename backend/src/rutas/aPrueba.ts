/*
 * Maps HTTP requests about garments on trial to the catalogue library, which does the work. A
 * request passes the check that the shop uses this function, then the guard of its route, and only
 * then are its path and body read and handed on as they came, for the library to validate.
 */
import type { Base } from '../db/conexion.ts';
import {
  crearPrueba,
  extenderPrueba,
  guardarHoras,
  horasPorDefecto,
  listarPruebas,
  resolverItem,
} from '../lib/catalogo/aPrueba.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Garments that customers take home to try on. */
export function rutasPruebas(db: Base): Router {
  const r = Router();
  const ver = requiere('a_prueba', 'ver', 'ver las prendas a prueba');
  const anotar = requiere('a_prueba', 'editar', 'anotar prendas a prueba');
  const plazo = requiere('configuracion', 'editar', 'cambiar el plazo');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;

  // Registered ahead of the routes so that it runs before their guards: a shop without this
  // function gets its answer whatever the person's permissions are.
  r.express.use(etapa(requiereFuncion(db, 'a_prueba')));
  r.get('/', ver, () => ({ ...listarPruebas(db), horas: horasPorDefecto(db) }));
  r.post('/', anotar, (p) => creado(crearPrueba(db, campos(p.body), autor(p))));
  r.post('/items/:id', anotar, (p) => resolverItem(db, id(p), campos(p.body).estado, autor(p)));
  r.post('/:id/extender', anotar, (p) => extenderPrueba(db, id(p), campos(p.body).horas, autor(p)));
  r.put('/horas', plazo, (p) => ({ horas: guardarHoras(db, campos(p.body).horas) }));
  return r;
}
