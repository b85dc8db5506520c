/*
 * Builds the router for promotions on top of the sales library. Permissions are those of products,
 * not a separate set, and the feature switch is checked before any route. Creating and replacing
 * go through one shared save.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import {
  activarPromocion,
  exportarPromociones,
  guardarPromocion,
  listarPromociones,
  obtenerPromocion,
} from '../lib/ventas/promociones.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

export function rutasPromociones(db: Base): Router {
  const r = Router();
  const ver = requiere('productos', 'ver', 'ver las promociones');
  const armar = requiere('productos', 'editar', 'armar promociones');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  // A null id creates and a number replaces; only the saved promotion is returned from the result.
  const guardar = (p: Peticion, cual: number | null) =>
    guardarPromocion(db, cual, campos(p.body), usuarioDe(p).id).promocion;

  r.express.use(etapa(requiereFuncion(db, 'promociones')));
  r.get('/', ver, () => listarPromociones(db));
  // Registered as a fixed path; there is no GET by id here to compete with it.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Promociones', await crearLibro(exportarPromociones(db, p.query.solo))),
  );
  r.post('/', armar, (p) => creado(guardar(p, null)));
  r.put('/:id', armar, (p) => guardar(p, id(p)));
  r.post('/:id/activa', armar, (p) => {
    // Only a literal true activates; a missing field or "true" pauses.
    activarPromocion(db, id(p), campos(p.body).activa === true, usuarioDe(p).id);
    return obtenerPromocion(db, id(p));
  });
  return r;
}
