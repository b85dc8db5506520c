/*
 * Builds the router that lists, exports, looks up, issues and annuls vouchers. A feature gate
 * covers the whole router, then every route checks a right on sales before its handler hands the
 * database and the parsed request to the voucher functions. Issuing has one step more, which
 * depends on the kind of voucher in the body.
 */
import { texto } from '#shared/formato.ts';
import { CON_VALES } from '#shared/funciones/grupos.ts';
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { anularVale, emitirVale, exportarVales, listarVales, obtenerVale } from '../lib/ventas/vales.ts';
import { algunaFuncion, requiere, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Gift cards and exchange vouchers. */
export function rutasVales(db: Base): Router {
  const r = Router();
  const ver = requiere('ventas', 'ver', 'ver los vales');
  const consultar = requiere('ventas', 'ver', 'consultar vales');
  const emitir = requiere('ventas', 'ver', 'emitir vales');
  const anular = requiere('ventas', 'editar', 'anular vales');
  const autor = (p: Peticion) => usuarioDe(p).id;
  const conSaldo = (p: Peticion) => p.query.todos !== '1';

  // Stays above the routes: Express runs handlers in the order they were added.
  r.express.use(etapa(algunaFuncion(db, ...CON_VALES)));
  r.get('/', ver, (p) => listarVales(db, conSaldo(p)));
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Vales', await crearLibro(exportarVales(db, conSaldo(p), p.query.solo))),
  );
  r.get('/consultar/:codigo', consultar, (p) => obtenerVale(db, texto(p.params.codigo)));
  r.post('/', emitir, daCambios, (p) =>
    creado(emitirVale(db, funcionesActivas(db), campos(p.body), autor(p)).vale),
  );
  r.post('/:id/anular', anular, (p) => {
    const id = idDelCamino(p.params.id);
    // Annul first, then read again, so the answer carries the voucher as it was left.
    anularVale(db, id, autor(p));
    return obtenerVale(db, id);
  });
  return r;
}

/** A gift card brings its money in; an exchange voucher gives the shop's away. */
function daCambios(p: Peticion): void {
  // Issuing itself asks just for "ver", so an exchange needs this second check: `tipo: 'cambio'`
  // from somebody with "ver" ends in a 403.
  if (campos(p.body).tipo !== 'cambio' || alcanza(usuarioDe(p).permisos.ventas, 'editar')) return;
  throw new ErrorUsuario(
    'No tenés permiso para dar vales de cambio.',
    'Pedile al dueño que te habilite "Vender: ver y cambiar".',
    403,
  );
}
