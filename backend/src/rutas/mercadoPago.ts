/*
 * Builds the router through which the business links its Mercado Pago account and charges with it.
 * A request first passes the feature gate, then its route's permission check, and only then a
 * handler that hands the database, the cleaned body and the ids to the library functions. The ids
 * and the user are read by small helpers, so that the handlers stay one call long. The router
 * keeps no state of its own.
 */
import type { Base } from '../db/conexion.ts';
import {
  cancelarCobroMp,
  cobrarMp,
  cobrosSueltosMp,
  consultarCobroMp,
} from '../lib/enLinea/mercadoPago/cobros.ts';
import {
  cartelMp,
  conectarMercadoPago,
  corregirDireccionMp,
  desconectarMercadoPago,
  elegirPointMp,
  estadoMercadoPago,
  guardarModoMp,
  terminalesMp,
} from '../lib/enLinea/mercadoPago/cuenta.ts';
import { devolverVentaMp } from '../lib/enLinea/mercadoPago/devolver.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, hecho, type Peticion, Router } from './router.ts';

/** The account, and the charges of whichever till asks. The sale that uses one goes through the sales' routes. */
export function rutasMercadoPago(db: Base): Router {
  const r = Router();
  const configurar = requiere('configuracion', 'editar', 'configurar Mercado Pago');
  const cobrar = requiere('ventas', 'ver', 'cobrar');
  const devolver = requiere('ventas', 'editar', 'devolver la plata de una venta');
  const cobro = (p: Peticion) => idDelCamino(p.params.id, 'ese cobro');
  const venta = (p: Peticion) => idDelCamino(p.params.id, 'esa venta');
  const autor = (p: Peticion) => usuarioDe(p).id;

  // Middleware runs in the order it was added, so this has to stay above the routes: a route added
  // before it would answer without asking for the `mercado_pago` feature.
  r.express.use(etapa(requiereFuncion(db, 'mercado_pago')));
  r.get('/', requiere('configuracion', 'ver', 'ver la configuración'), () => estadoMercadoPago(db));
  r.post('/conectar', configurar, (p) => conectarMercadoPago(db, campos(p.body)));
  r.put('/direccion', configurar, (p) => corregirDireccionMp(db, campos(p.body)));
  r.post('/desconectar', configurar, (p) => desconectarMercadoPago(db, autor(p)), hecho);
  r.put('/modo', configurar, (p) => guardarModoMp(db, campos(p.body)), hecho);
  r.get('/terminales', configurar, () => terminalesMp(db));
  r.put('/point', configurar, (p) => elegirPointMp(db, campos(p.body)), hecho);
  r.get('/cartel', requiere('configuracion', 'ver', 'imprimir el cartel del QR'), () => cartelMp(db));

  r.post('/cobros', cobrar, (p) => cobrarMp(db, autor(p), campos(p.body)));
  r.get('/cobros-sueltos', cobrar, () => cobrosSueltosMp(db));
  // Only the exact text `1` in `ahora` turns the flag on; `true`, an empty value or a repeated
  // parameter leaves it off.
  r.get('/cobros/:id', cobrar, (p) => consultarCobroMp(db, cobro(p), p.query.ahora === '1'));
  r.post('/cobros/:id/cancelar', cobrar, (p) => cancelarCobroMp(db, cobro(p)));
  r.post('/ventas/:id/devolver', devolver, (p) => devolverVentaMp(db, venta(p), autor(p)));
  return r;
}
