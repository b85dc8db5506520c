/*
 * Routes works and delivery notes to the distribution library, checking features and permissions
 * on the way. Works need the `presupuesto_obra` feature on every route, while for notes only
 * making one asks for a feature, `remitos`. Both creating routes wrap their result in `creado`.
 */
import type { Base } from '../db/conexion.ts';
import { anularRemito, entregarObra, listarObras, obtenerObra } from '../lib/distribucion/obras.ts';
import { crearRemitoVenta, obtenerRemito, remitosDeVenta } from '../lib/distribucion/remitos.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { creado, type Peticion, Router } from './router.ts';

/** Works and delivery notes. A note that was made can be read and annulled whatever features are left. */
export function rutasObras(db: Base): Router {
  const r = Router();
  const conObras = requiereFuncion(db, 'presupuesto_obra');
  const ver = requiere('ventas', 'ver', 'ver las obras y los remitos');
  const editar = requiere('ventas', 'editar', 'hacer entregas y remitos');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/remitos/:id', ver, (p) => obtenerRemito(db, id(p)));
  // The literal `/remitos` has to be added before `/:id`, which would otherwise match it and take
  // `remitos` for the id of a work. The sale comes in the query here, and goes through the same id
  // check.
  r.get('/remitos', ver, (p) => remitosDeVenta(db, idDelCamino(p.query.ventaId)));
  r.post('/remitos', requiereFuncion(db, 'remitos'), editar, (p) => {
    const datos = campos(p.body);
    return creado(crearRemitoVenta(db, idDelCamino(datos.ventaId), datos, autor(p)));
  });
  r.post('/remitos/:id/anular', editar, (p) => anularRemito(db, id(p), autor(p)));
  r.get('/', conObras, ver, (p) => listarObras(db, p.query.estado));
  r.get('/:id', conObras, ver, (p) => obtenerObra(db, id(p)));
  r.post('/:id/entregas', conObras, editar, (p) => creado(entregarObra(db, id(p), campos(p.body), autor(p))));
  return r;
}
