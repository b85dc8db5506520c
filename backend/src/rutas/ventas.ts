/*
 * Maps the HTTP routes for selling to the functions in lib/ventas and its neighbours, all working
 * on the one database handed in. A request passes its permission guard where the route names one,
 * then has its path, query or body turned into plain values, and the library function's result
 * becomes the answer. Routes that create something wrap that result in creado. Settings are
 * written through configurar, which supplies the handlers that go with such a change. Route order
 * matters, because the paths with a parameter come last.
 */
import { texto } from '#shared/formato.ts';
import { veLaLista } from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { guardarMediosPago } from '../lib/caja/medios.ts';
import { refrescarMpDeFondo } from '../lib/enLinea/mercadoPago/cuenta.ts';
import { quienesAutorizan } from '../lib/nucleo/autorizacion.ts';
import { campos, enteroDe, estaVacio, idDe, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { anularVenta } from '../lib/ventas/anular.ts';
import {
  configVentas,
  guardarFacturacion,
  mediosDeCobro,
  membrete,
  quienesVendieron,
} from '../lib/ventas/configVentas.ts';
import { registrarVentaDeCaja } from '../lib/ventas/deCaja.ts';
import { listarVentas, obtenerVenta } from '../lib/ventas/ficha.ts';
import { buscarVentas, exportarVentas, filtroDesdeQuery } from '../lib/ventas/historialVentas.ts';
import {
  guardarEspera,
  guardarTeclas,
  leerEspera,
  listarEspera,
  masVendidos,
  resumenDia,
  retomarEspera,
  teclasRapidas,
} from '../lib/ventas/mostrador.ts';
import { promocionParaVender } from '../lib/ventas/promociones.ts';
import { deudasParaMostrar } from '../lib/ventas/reintegro.ts';
import { precioSinTicket, preciosEnLista, sinCambioSinTicket } from '../lib/ventas/renglones.ts';
import { guardarTicket } from '../lib/ventas/ticket.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { configurador } from './configurar.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, type Peticion, Router } from './router.ts';

export function rutasVentas(db: Base): Router {
  const r = Router();
  // The last text says what the person was trying to do. Here vender and ver ask for the same
  // permission, as do buscar and exportar further down, so each pair differs in that text alone.
  const vender = requiere('ventas', 'ver', 'vender');
  const ver = requiere('ventas', 'ver', 'ver las ventas');
  const anular = requiere('ventas', 'editar', 'anular ventas');
  const buscar = requiere('reportes', 'ver', 'buscar ventas');
  const exportar = requiere('reportes', 'ver', 'exportar ventas');
  const configurar = configurador(db);
  const armarTeclas = requiere('productos', 'editar', 'armar las teclas rápidas');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;

  // A paper is the shop's, whoever prints it.
  r.get('/membrete', () => membrete(db));
  r.get('/medios', () => mediosDeCobro(db));
  r.get('/config', vender, (p) => {
    // Nothing waits for this refresh, so the configuration below is read as it stands at this
    // moment.
    refrescarMpDeFondo(db);
    const config = configVentas(db);
    // Whoever may see the list of products gets the promotions whole. For the others each one goes
    // through promocionParaVender, on a spread copy, so the object that configVentas gave is left
    // as it was.
    if (veLaLista('productos', usuarioDe(p).permisos)) return config;
    return { ...config, promociones: config.promociones.map(promocionParaVender) };
  });
  r.put(
    '/medios',
    ...configurar('los medios de pago', (p) => guardarMediosPago(db, p.body, funcionesActivas(db))),
  );
  r.put('/ticket', ...configurar('el ticket', (p) => guardarTicket(db, campos(p.body))));
  r.put('/facturacion', ...configurar('la facturación', (p) => guardarFacturacion(db, campos(p.body).modo)));

  r.get('/teclas', vender, () => teclasRapidas(db));
  r.put('/teclas', armarTeclas, (p) => guardarTeclas(db, campos(p.body).variantes, autor(p)));
  r.get('/mas-vendidos', vender, (p) => masVendidos(db, p.query.dias, 16));
  r.get('/hoy', () => resumenDia(db));

  r.get('/espera', vender, () => listarEspera(db));
  // The basket is read from the body together with its author, and the tvl-id-venta header travels
  // beside it instead of inside it. Registering a sale below takes the same header.
  r.post('/espera', vender, (p) =>
    creado({ id: guardarEspera(db, leerEspera(campos(p.body), autor(p)), p.get('tvl-id-venta')) }),
  );
  r.post('/espera/:id/retomar', vender, (p) => ({ datos: retomarEspera(db, id(p)) }));

  r.get('/autorizan', vender, () => quienesAutorizan(db, 'ventas', 'editar'));
  r.post('/precios', vender, (p) => preciosEnLista(db, campos(p.body)));
  r.get('/sin-ticket/:varianteId', vender, (p) => {
    // The feature is checked before the price is looked up, so a shop that has it switched off
    // gets the 404 whatever the variant.
    if (!funcionesActivas(db).has('cambio_sin_ticket')) throw sinCambioSinTicket(404);
    return precioSinTicket(db, idDelCamino(p.params.varianteId));
  });
  // The two lists are paired by position: items=5,8 with valores=1000,2500 gives item 5 at 1000
  // centavos and item 8 at 2500. Both must keep the same order, since nothing else ties a value to
  // its item. An importe that does not come out as a number counts as 0.
  r.get('/deudas', vender, ({ query: { items, valores, importe } }) => {
    const valen = texto(valores).split(',');
    const vueltas = texto(items)
      .split(',')
      .map((item, i) => ({ itemId: idDe(item), valorCentavos: enteroDe(valen[i]) }));
    return deudasParaMostrar(db, vueltas, enteroDe(importe) || 0);
  });
  // Registering takes the whole user, where parking a basket or voiding a sale takes just the id.
  r.post('/', vender, (p) =>
    creado(registrarVentaDeCaja(db, campos(p.body), usuarioDe(p), p.get('tvl-id-venta'))),
  );

  // An empty cajaId means no filter by register, so it must become undefined before idDe gets to
  // read it as an id.
  r.get('/', ver, ({ query: { cajaId, limite } }) =>
    listarVentas(db, { cajaId: estaVacio(cajaId) ? undefined : idDe(cajaId), limite }),
  );
  // This path and the next two must stay above /:id, which would otherwise match first and take
  // "vendedores" or "buscar" for the id of a sale.
  r.get('/vendedores', buscar, () => quienesVendieron(db));
  r.get('/buscar', buscar, (p) => buscarVentas(db, filtroDesdeQuery(p.query)));
  // Uses the same query filter as /buscar, so a search and its export choose sales by the same
  // conditions.
  r.get('/exportar', exportar, async (p) =>
    enviarXlsx('Ventas', await crearLibro(await exportarVentas(db, filtroDesdeQuery(p.query), true))),
  );
  r.get('/:id', ver, (p) => obtenerVenta(db, id(p)));
  r.post('/:id/anular', anular, (p) => anularVenta(db, id(p), campos(p.body).motivo, autor(p)));
  return r;
}
