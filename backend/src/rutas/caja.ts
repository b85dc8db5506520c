/*
 * Maps the till's requests onto the library, which does the calculating and storing. Each route
 * passes a permission guard first, and the user behind the request then decides how much of the
 * answer is shown. Summaries go through `estadoCaja` or `comoLaVe` with the owner flag, and
 * movements through `sinCostos`. Closed shifts and the history also need permission to see
 * reports.
 */
import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import {
  abrirCaja,
  anotarCajonAbierto,
  cerrarCaja,
  cerrarCajaQuitada,
  comoLaVe,
  estadoCaja,
  listarMovimientos,
  movimientoCaja,
  sacadosAMano,
} from '../lib/caja/caja.ts';
import { exportarHistorialCajas, type FiltroHistorial, historialCajas } from '../lib/caja/historialCajas.ts';
import { resumenCaja } from '../lib/caja/resumenCaja.ts';
import { intentarCopia } from '../lib/copias/enEstaPc.ts';
import { campos, idDelCamino, textoOpcional } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';
import { sinCostos } from '../lib/rodados/costos.ts';
import { listarVentas } from '../lib/ventas/ficha.ts';
import { requiere, requiereDueno, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

/** Till shifts: one open per work-station. */
export function rutasCaja(db: Base): Router {
  const r = Router();
  const ver = requiere('caja', 'ver', 'ver la caja');
  const abrir = requiere('caja', 'editar', 'abrir la caja');
  const mover = requiere('caja', 'editar', 'registrar ingresos y retiros');
  const cajon = requiere('caja', 'editar', 'abrir el cajón');
  const cerrar = requiere('caja', 'editar', 'cerrar la caja');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/', ver, (p) => {
    const estado = estadoCaja(db, usuarioDe(p).esDueno);
    // The state comes with its movements, so these are replaced by the version this user may see
    // before it is sent.
    return { ...estado, movimientos: sinCostos(db, estado.movimientos, usuarioDe(p)) };
  });
  r.get('/sacados', ver, (p) => sacadosAMano(db, usuarioDe(p).esDueno));
  // This path and the two around it are registered before `/:id`, which would otherwise take the
  // word `historial` for an id.
  r.get('/historial', ver, verHistorial, (p) => historialCajas(db, filtro(p)));
  r.get('/historial/exportar', ver, verHistorial, async (p) =>
    enviarXlsx('Historial de cajas', await crearLibro(await exportarHistorialCajas(db, filtro(p)))),
  );
  r.get('/:id', ver, (p) => detalleCaja(db, p));
  r.post('/abrir', abrir, (p) => abrirCaja(db, campos(p.body), autor(p)));
  r.post('/movimiento', mover, (p) => creado(movimientoCaja(db, campos(p.body), autor(p))));
  r.post('/cajon', cajon, (p) => anotarCajonAbierto(db, autor(p)), hecho);
  r.post('/cerrar', cerrar, (p) => {
    const cierre = cerrarCaja(db, campos(p.body), autor(p));
    // The backup attempt waits until the response is closed, so the cashier doesn't wait for it. A
    // count that is refused throws on the line before and never gets here. `res` may be absent, in
    // which case no attempt is scheduled.
    p.res?.once('close', () => intentarCopia(db, 'cierre'));
    return cierre;
  });
  r.post('/:id/cerrar', requiereDueno('Sólo el dueño puede cerrar la caja de otra PC.'), (p) =>
    cerrarCajaQuitada(db, idDelCamino(p.params.id), campos(p.body), autor(p)),
  );
  return r;
}

const veReportes = (p: Peticion) => alcanza(usuarioDe(p).permisos.reportes, 'ver');

/**
 * Works as a second guard after `ver`: returning lets the request go on, throwing ends it with a
 * 403.
 */
function verHistorial(p: Peticion): void {
  if (veReportes(p)) return;
  throw new ErrorUsuario(
    'El historial de cajas lo ve el dueño.',
    'Pedile que te dé permiso para ver reportes.',
    403,
  );
}

/**
 * Only the exact value `1` turns on the filter for differences; `true` or a missing parameter
 * leaves it off.
 */
const filtro = ({ query }: Peticion): FiltroHistorial => ({
  desde: textoOpcional(query.desde, 30),
  hasta: textoOpcional(query.hasta, 30),
  soloDiferencias: query.soloDiferencias === '1',
});

function detalleCaja(db: Base, p: Peticion) {
  const caja = resumenCaja(db, idDelCamino(p.params.id));
  // An open shift can be seen by whoever may see the till, because cashiers work with it. Once
  // `cerrada` is set, permission for reports is needed as well.
  if (caja.cerrada !== null && !veReportes(p)) {
    throw new ErrorUsuario('El detalle de las cajas cerradas lo ve el dueño.', undefined, 403);
  }
  // The summary, the movements and at most 500 sales of the one shift, with the first two cut down
  // to what this user may see.
  return {
    caja: comoLaVe(db, caja, usuarioDe(p).esDueno),
    movimientos: sinCostos(db, listarMovimientos(db, caja.id), usuarioDe(p)),
    ventas: listarVentas(db, { cajaId: caja.id, limite: 500 }),
  };
}
