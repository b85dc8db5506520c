/*
 * Connects the stock-count addresses to the functions that do the work. Every route passes a view
 * or edit guard first, then small readers take the id, the body fields and the author from the
 * request. The database handle is shared by all the handlers.
 */
import type { Base } from '../db/conexion.ts';
import { estadoLectura } from '../lib/archivos/lectura.ts';
import { aplicarRecuento, descartarRecuento } from '../lib/catalogo/recuentos/aplicar.ts';
import { contar, quitarContado } from '../lib/catalogo/recuentos/contar.ts';
import { diferenciasPorMes } from '../lib/catalogo/recuentos/diferencias.ts';
import {
  crearRecuento,
  detalleRecuento,
  listarRecuentos,
  otrosRecuentos,
} from '../lib/catalogo/recuentos/ficha.ts';
import { cargarLeido, hojaRecuento, leerFotoRecuento } from '../lib/catalogo/recuentos/hoja.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

export function rutasRecuentos(db: Base): Router {
  const r = Router();
  const ver = requiere('productos', 'ver', 'ver los recuentos');
  const editar = requiere('productos', 'editar', 'contar el stock');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;
  const datos = (p: Peticion) => campos(p.body);

  r.get('/', ver, () => listarRecuentos(db));
  r.post('/', editar, (p) => creado(crearRecuento(db, datos(p), autor(p))));
  // This route and `/lectura` stand before `/:id`, because routes match in order and `:id` would
  // otherwise take the word as an id and answer 404.
  r.get('/diferencias', ver, () => diferenciasPorMes(db));
  r.get('/lectura', ver, () => estadoLectura(db));

  r.get('/:id', ver, (p) => detalleRecuento(db, id(p)));
  r.get('/:id/otros', ver, (p) => otrosRecuentos(db, id(p)));
  r.post('/:id/contar', editar, (p) => contar(db, id(p), datos(p)));
  // The product's id comes from the body but goes through the path-id reader, so a missing one is
  // a 404. The closing `hecho` makes the answer `{ ok: true }`.
  r.post('/:id/quitar', editar, (p) => quitarContado(db, id(p), idDelCamino(datos(p).varianteId)), hecho);
  r.post('/:id/aplicar', editar, (p) => aplicarRecuento(db, id(p), datos(p), autor(p)));
  r.post('/:id/descartar', editar, (p) => descartarRecuento(db, id(p)), hecho);

  // The sheet is a read, yet it asks for the edit right because it belongs to the counting.
  r.get('/:id/hoja', editar, (p) => hojaRecuento(db, id(p)));
  r.post('/:id/leer', editar, (p) => leerFotoRecuento(db, id(p), datos(p)));
  r.post('/:id/cargar', editar, (p) => cargarLeido(db, id(p), datos(p)));
  return r;
}
