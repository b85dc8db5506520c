/*
 * Serves the linking, listing and unlinking of phones, plus an on-demand fetch of their orders.
 * Requests concern either a preventista or a chofer, and that kind, read from the query or the
 * body, picks both the feature check and, where there is one, the permission check. The library
 * functions receive the user and settle whose phone it is.
 */
import type { Base } from '../db/conexion.ts';
import { enviarPreventa } from '../lib/distribucion/preventa/enviar.ts';
import { informesTraidos } from '../lib/distribucion/preventa/mensajes.ts';
import {
  desvincularPreventa,
  listarPreventa,
  vincularPreventa,
} from '../lib/distribucion/preventa/telefonos.ts';
import { traerPedidos } from '../lib/distribucion/preventa/traer.ts';
import { tipoDe } from '../lib/distribucion/preventa/vinculos.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { algunaFuncion, requiere, usuarioDe } from '../middleware/guardias.ts';
import { etapa, hecho, type Peticion, Router } from './router.ts';

/** The phones of presellers and drivers. Linking and unlinking ask for no permission: they look at whose phone it is. */
export function rutasPreventa(db: Base): Router {
  const r = Router();
  const deLaConsulta = (p: Peticion) => tipoDe(p.query);
  const delCuerpo = (p: Peticion) => tipoDe(campos(p.body));
  const funcion = {
    preventista: algunaFuncion(db, 'preventistas', 'reparto'),
    chofer: algunaFuncion(db, 'reparto'),
  };
  const ver = {
    preventista: requiere('pedidos', 'ver', 'ver los pedidos'),
    chofer: requiere('reparto', 'ver', 'ver el reparto'),
  };

  // Runs before any route, so it must look in both places: chofer in the query settles the kind,
  // otherwise the body decides. A chofer needs reparto, while a preventista gets by with either
  // feature.
  r.express.use(etapa((p) => funcion[deLaConsulta(p) === 'chofer' ? 'chofer' : delCuerpo(p)](p)));
  r.get(
    '/',
    (p) => ver[deLaConsulta(p)](p),
    (p) => listarPreventa(db, usuarioDe(p), deLaConsulta(p)),
  );
  r.post('/', (p) => vincularPreventa(db, usuarioDe(p), campos(p.body)));
  r.delete(
    '/:id',
    (p) => desvincularPreventa(db, usuarioDe(p), idDelCamino(p.params.id, 'ese celular')),
    hecho,
  );
  r.post(
    '/traer',
    (p) => ver[delCuerpo(p)](p),
    () => traerAhora(db),
  );
  return r;
}

/**
 * Derived from the function, so the type follows whatever the handler really answers.
 */
export type Traido = Awaited<ReturnType<typeof traerAhora>>;

async function traerAhora(db: Base) {
  // Awaited first, so the reports below are read once the orders are in.
  const cargados = await traerPedidos(db);
  // Deliberately not awaited: the answer does not wait for the sending to end.
  void enviarPreventa(db, true);
  return { cargados, informes: informesTraidos(db) };
}
