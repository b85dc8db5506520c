/*
 * Builds the router for wholesale orders: listing, exporting, preparing, authorising, cancelling
 * and delivering them. Handlers turn the request into plain values and leave the work to the
 * library functions, passing along the signed-in user where the action needs one. The list and its
 * spreadsheet share `filtroPedidos`, so one query string selects by the same fields in both. Lists
 * of ids go through `ids`, which caps their length. Fixed paths are registered before `/:id`,
 * which would otherwise take `resumen` or `zonas` for an order.
 */
import { PEDIDOS_POR_TANDA } from '#shared/distribuidora.ts';
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { comprometidoDe } from '../lib/distribucion/pedidos/comprometido.ts';
import { entregarPedido } from '../lib/distribucion/pedidos/entregar.ts';
import { obtenerPedido } from '../lib/distribucion/pedidos/ficha.ts';
import { autorizarPedido, cancelarPedido, guardarPedido } from '../lib/distribucion/pedidos/guardar.ts';
import {
  etapasPedidos,
  exportarPedidos,
  type FiltroPedidos,
  listarPedidos,
  resumenPedidos,
  zonasDeClientes,
} from '../lib/distribucion/pedidos/lista.ts';
import {
  cambiarEtapaPedido,
  exportarArmado,
  listaParaArmar,
  prepararPedidos,
} from '../lib/distribucion/pedidos/preparar.ts';
import { quienesAutorizan } from '../lib/nucleo/autorizacion.ts';
import { campos, idDe, idDelCamino, idsEscritos } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { elige, requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, etapa, type Peticion, Router } from './router.ts';

/** Wholesale orders. What the till needs of them, and consent with a PIN, ask for no permission. */
export function rutasPedidos(db: Base): Router {
  const r = Router();
  const ver = requiere('pedidos', 'ver', 'ver los pedidos');
  // A route sheet is made of those that are ready to go.
  const elegir = elige('pedidos', 'ver los pedidos', ({ query }) => query.ver === 'confirmados');
  const editar = requiere('pedidos', 'editar', 'cargar pedidos');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese pedido');

  // Comes before the routes so that it also covers those without a permission guard of their own,
  // such as `/comprometido` and `/autorizan`.
  r.express.use(etapa(requiereFuncion(db, 'pedidos')));
  r.get('/', elegir, (p) => listarPedidos(db, filtroPedidos(p)));
  // `solo` travels apart from the filter because only the export takes it, and it is passed on
  // exactly as it came in the query.
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Pedidos', await crearLibro([exportarPedidos(db, filtroPedidos(p), p.query.solo)])),
  );
  r.get('/resumen', ver, () => resumenPedidos(db));
  r.get('/etapas', ver, () => etapasPedidos(db));
  r.get('/armado', ver, (p) => listaParaArmar(db, ids(p.query.ids)));
  r.get('/armado/exportar', ver, async (p) =>
    enviarXlsx('Para armar', await crearLibro([exportarArmado(db, ids(p.query.ids))])),
  );
  r.get('/comprometido', (p) => comprometidoDe(db, ids(p.query.variantes)));
  // The list is of those who may edit `cuenta_corriente`, not of those who may edit orders.
  r.get('/autorizan', () => quienesAutorizan(db, 'cuenta_corriente', 'editar'));
  r.get('/zonas', ver, () => zonasDeClientes(db));
  r.get('/:id', ver, (p) => obtenerPedido(db, id(p)));
  r.post('/preparar', editar, (p) => prepararPedidos(db, campos(p.body), usuarioDe(p)));
  r.post('/:id/etapa', editar, (p) => cambiarEtapaPedido(db, id(p), campos(p.body).a, usuarioDe(p)));
  // A null id means a new order; the PUT below calls the same function with the id of an existing
  // one.
  r.post('/', editar, (p) => creado(guardarPedido(db, null, campos(p.body), usuarioDe(p))));
  r.put('/:id', editar, (p) => guardarPedido(db, id(p), campos(p.body), usuarioDe(p)));
  r.post('/:id/autorizar', (p) => autorizarPedido(db, id(p), campos(p.body), usuarioDe(p)));
  r.post('/:id/cancelar', editar, (p) => cancelarPedido(db, id(p), campos(p.body).motivo, usuarioDe(p).id));
  r.post('/:id/entregar', editar, (p) =>
    entregarPedido(db, id(p), campos(p.body), usuarioDe(p), funcionesActivas(db)),
  );
  return r;
}

/**
 * An empty `ver` or `preventista` becomes undefined, which leaves that field unset instead of
 * filtering by an empty value. `celular` is true only for the exact text `1`, so `?celular=true`
 * counts as false.
 */
function filtroPedidos({ query }: Peticion): FiltroPedidos {
  return {
    ver: texto(query.ver) || undefined,
    q: texto(query.q),
    desde: texto(query.desde),
    hasta: texto(query.hasta),
    zona: texto(query.zona),
    preventistaId: idDe(query.preventista) || undefined,
    ids: ids(query.ids),
    celular: query.celular === '1',
  };
}

/**
 * Ids beyond the cap are dropped without an error. The same limit serves order ids and the variant
 * ids of `/comprometido`. Being a `const`, it exists only once the module has loaded, which is
 * soon enough for handlers that run on a request.
 */
const ids = (valor: unknown) => idsEscritos(valor).slice(0, PEDIDOS_POR_TANDA);
