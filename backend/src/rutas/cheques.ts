/*
 * Serves the cheques for viewing, exporting and changing their state; there is no route that
 * creates one. The whole router depends on the `cheques` function being in use, and each route
 * then asks for view or edit permission. The list and the workbook read their filter from the same
 * query parameters, so both accept the same selection.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import {
  cambiarEstadoCheque,
  exportarCheques,
  type FiltroCheques,
  listarCheques,
  obtenerCheque,
  resumenCheques,
} from '../lib/distribucion/cheques.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { etapa, type Peticion, Router } from './router.ts';

/** The cheque portfolio. A cheque enters it through a customer's payment. */
export function rutasCheques(db: Base): Router {
  const r = Router();
  const ver = requiere('cheques', 'ver', 'ver los cheques');
  const editar = requiere('cheques', 'editar', 'cambiar los cheques');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese cheque');

  r.express.use(etapa(requiereFuncion(db, 'cheques')));
  r.get('/', ver, (p) => listarCheques(db, filtro(p)));
  // Has to come before `/:id`, as does `/resumen`; otherwise the word would be taken for a
  // cheque's id.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Cheques', await crearLibro([exportarCheques(db, filtro(p))])),
  );
  r.get('/resumen', ver, () => resumenCheques(db));
  r.get('/:id', ver, (p) => obtenerCheque(db, id(p)));
  r.post('/:id/estado', editar, (p) => cambiarEstadoCheque(db, id(p), campos(p.body), usuarioDe(p).id));
  return r;
}

/**
 * An empty `estado` becomes undefined, which means no state was asked for. The other fields stay
 * as text.
 */
function filtro({ query }: Peticion): FiltroCheques {
  return {
    estado: texto(query.estado) || undefined,
    plazo: texto(query.plazo),
    q: texto(query.q),
    desde: texto(query.desde),
    hasta: texto(query.hasta),
  };
}
