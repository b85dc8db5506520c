/*
 * Lists the collections of a shift, records top-ups, keeps their settings and gives collections
 * back. Handlers read the id, the body and the user from the request and leave the rules to the
 * till library.
 */
import type { Base } from '../db/conexion.ts';
import { cajaAbierta } from '../lib/caja/caja.ts';
import { type Cobro, cobrarRecarga, guardarRecargas, listarCobros } from '../lib/caja/cobros.ts';
import { cobroPorDevolver, devolverCobro } from '../lib/caja/devueltos.ts';
import { campos, estaVacio, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { algunaFuncion, requiere, usuarioDe } from '../middleware/guardias.ts';
import { configurador } from './configurar.ts';
import { creado, hecho, Router } from './router.ts';

/** Money that enters the till outside a sale. */
export function rutasCobros(db: Base): Router {
  const r = Router();
  const ver = requiere('caja', 'ver', 'ver la caja');
  const cobrar = requiere('ventas', 'ver', 'cobrar recargas');
  const conRecargas = algunaFuncion(db, 'recargas_servicios');

  r.get('/', ver, (p) => cobrosDeCaja(db, p.query.cajaId));
  // The permission is checked before the feature, so a cashier without it hears about the
  // permission first.
  r.post('/recarga', cobrar, conRecargas, (p) =>
    creado(cobrarRecarga(db, funcionesActivas(db), campos(p.body), usuarioDe(p).id)),
  );
  // The feature check goes first; `configurador` supplies the remaining steps, from the name used
  // in the refusal and the function that saves.
  r.put(
    '/recargas/config',
    conRecargas,
    ...configurador(db)('las recargas', (p) => guardarRecargas(db, campos(p.body))),
  );
  // Each kind of paper says who may.
  r.get('/:id/devolucion', (p) => cobroPorDevolver(db, idDelCamino(p.params.id), usuarioDe(p).id));
  r.post(
    '/:id/devolucion',
    (p) => devolverCobro(db, funcionesActivas(db), idDelCamino(p.params.id), campos(p.body), usuarioDe(p).id),
    hecho,
  );
  return r;
}

/** Of the open shift, unless the request names another. */
function cobrosDeCaja(db: Base, pedida: unknown): Cobro[] {
  // A shop with no open shift leaves this undefined, and the answer is an empty list instead of an
  // error.
  const cajaId = estaVacio(pedida) ? cajaAbierta(db)?.id : idDelCamino(pedida);
  return cajaId === undefined ? [] : listarCobros(db, { cajaId });
}
