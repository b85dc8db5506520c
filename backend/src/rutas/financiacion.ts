/*
 * Serves the dealership's instalment plans: settings, the plans themselves, collection and the
 * portfolio. Permissions follow the work: `operaciones` draws up and annuls plans, `cobranza`
 * collects and sees the lists, and `configuracion` changes the settings. Each handler narrows its
 * id and body, adds the acting user where the operation needs one, and leaves the rules to the
 * library. The `financiacion_propia` check is mounted ahead of all the routes.
 */
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { cartera, exportarCartera } from '../lib/rodados/financiacion/cartera.ts';
import { cobranza, marcarAvisos } from '../lib/rodados/financiacion/cobranza.ts';
import { cancelarPlan, cobrarCuotas } from '../lib/rodados/financiacion/cobrar.ts';
import { configFinanciacion, guardarConfigFinanciacion } from '../lib/rodados/financiacion/config.ts';
import { exportarPlanes, listarPlanes, obtenerPlan } from '../lib/rodados/financiacion/ficha.ts';
import { anularPlan, crearPlan, guardarGarantia } from '../lib/rodados/financiacion/planes.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Guardia, type Peticion, Router } from './router.ts';

/** Both who sells and who collects need to see a plan. */
const verPlan: Guardia = (p) => {
  const { permisos } = usuarioDe(p);
  // Returning lets the request through and throwing refuses it. It is written by hand because
  // either permission is enough, while the `requiere` guards below name a single section each.
  if (alcanza(permisos.cobranza, 'ver') || alcanza(permisos.operaciones, 'ver')) return;
  throw new ErrorUsuario(
    'No tenés permiso para ver los planes de cuotas.',
    'Pedile al dueño que te lo dé.',
    403,
  );
};

/** The dealership's own instalment plans. */
export function rutasFinanciacion(db: Base): Router {
  const r = Router();
  const ver = requiere('cobranza', 'ver', 'ver la cobranza');
  const cobrar = requiere('cobranza', 'editar', 'cobrar cuotas');
  const armar = requiere('operaciones', 'editar', 'armar planes de cuotas');
  const configurar = requiere('configuracion', 'editar', 'cambiar el interés por mora');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese plan de cuotas');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.express.use(etapa(requiereFuncion(db, 'financiacion_propia')));
  // Reading the settings takes only the right to see a plan; changing them takes the
  // `configuracion` permission.
  r.get('/config', verPlan, () => configFinanciacion(db));
  r.put('/config', configurar, (p) => guardarConfigFinanciacion(db, campos(p.body)));
  r.get('/planes', ver, (p) => listarPlanes(db, p.query));
  // Must stay above `/planes/:id`, or `exportar` would be read as the id of a plan.
  r.get('/planes/exportar', ver, async (p) =>
    enviarXlsx('Planes de cuotas', await crearLibro(exportarPlanes(db, p.query))),
  );
  r.post('/planes', armar, (p) => creado(crearPlan(db, campos(p.body), autor(p))));
  r.get('/planes/:id', verPlan, (p) => obtenerPlan(db, id(p)));
  // The guard looks only at `operaciones`, so whether the user is the owner travels as a separate
  // argument for `anularPlan` to weigh.
  r.post('/planes/:id/anular', armar, (p) => anularPlan(db, id(p), autor(p), usuarioDe(p).esDueno));
  r.put('/planes/:id/garantia', cobrar, (p) => guardarGarantia(db, id(p), campos(p.body), autor(p)));
  // The active functions are asked for on each collection, not once when the router is built, so
  // the call doesn't work from a list taken at start-up.
  r.post('/planes/:id/cobrar', cobrar, (p) =>
    creado(cobrarCuotas(db, id(p), campos(p.body), autor(p), funcionesActivas(db))),
  );
  r.post('/planes/:id/cancelar', cobrar, (p) =>
    creado(cancelarPlan(db, id(p), campos(p.body), autor(p), funcionesActivas(db))),
  );
  r.get('/cobranza', ver, () => cobranza(db));
  r.post('/avisos', cobrar, (p) => ({ marcadas: marcarAvisos(db, campos(p.body).cuotas) }));
  r.get('/cartera', ver, () => cartera(db));
  // Two waits: the portfolio's rows have to arrive before the workbook can be built from them, and
  // the workbook before it can be sent.
  r.get('/cartera/exportar', ver, async () =>
    enviarXlsx('Cartera a cobrar', await crearLibro(await exportarCartera(db))),
  );
  return r;
}
