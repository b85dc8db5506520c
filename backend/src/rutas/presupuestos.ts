/*
 * Builds the router for quotes: listing, workbook download, single record, creation and voiding.
 * Handlers check permission, turn the request into plain values and hand these to the sales
 * library. The feature switch sits in front of them all, so a shop without quotes reaches none of
 * these routes.
 */
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import {
  anularPresupuesto,
  crearPresupuesto,
  exportarPresupuestos,
  listarPresupuestos,
  obtenerPresupuesto,
} from '../lib/ventas/presupuestos.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Quotes. The sale that takes one over goes through the sales' routes. */
export function rutasPresupuestos(db: Base): Router {
  const r = Router();
  const ver = requiere('presupuestos', 'ver', 'ver los presupuestos');
  const armar = requiere('presupuestos', 'editar', 'armar presupuestos');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  // True unless the query carries exactly cerrados=1; cerrados=true still counts as open. List and
  // download share it, so both cover the same set.
  const abiertos = (p: Peticion) => p.query.cerrados !== '1';

  r.express.use(etapa(requiereFuncion(db, 'presupuestos')));
  r.get('/', ver, (p) => listarPresupuestos(db, abiertos(p)));
  // Must stay ahead of /:id, which would otherwise take "exportar" for an id.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Presupuestos', await crearLibro(exportarPresupuestos(db, abiertos(p), p.query.solo))),
  );
  r.get('/:id', ver, (p) => obtenerPresupuesto(db, id(p)));
  r.post('/', armar, (p) => {
    const { id: autorId, permisos } = usuarioDe(p);
    // The right to change prices comes from the sales permission, so someone may edit quotes and
    // still lack it.
    const cambiaPrecios = alcanza(permisos.ventas, 'editar');
    return creado(crearPresupuesto(db, campos(p.body), autorId, cambiaPrecios).presupuesto);
  });
  r.post('/:id/anular', armar, (p) => {
    anularPresupuesto(db, id(p), usuarioDe(p).id);
    // Read again after voiding, so the answer carries the quote as it now stands.
    return obtenerPresupuesto(db, id(p));
  });
  return r;
}
