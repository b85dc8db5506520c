/*
 * Connects the bicycle shop's calls to the library, in two routers: one for bikes, workshop and
 * settings, and one for instalment plans, mounted under /cuotas. A request first passes the gate
 * of the whole router, then in nearly every route the guards for its function and permission, and
 * only then is its input read and handed on. The routers keep no state beyond the database they
 * are given.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { campos, idDe, idDelCamino, idsDe } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { guardarConfigBicis, leerConfigBicis } from '../lib/oficios/bicis/config.ts';
import { bicisEnVenta, guardarModoBici, modoBiciProducto } from '../lib/oficios/bicis/modo.ts';
import { biciParaOrden, bicisDelCliente } from '../lib/oficios/bicis/taller.ts';
import { guardarCuadro, listarBicis, marcarService, resumenBicis } from '../lib/oficios/bicis/vendidas.ts';
import {
  avisosCuotas,
  marcarAvisosCuotas,
  resumenCuotasPropias,
} from '../lib/oficios/cuotasPropias/avisos.ts';
import { cobrarCuotasPropias, deshacerCobroCuotas } from '../lib/oficios/cuotasPropias/cobros.ts';
import { listarPlanesPropios, obtenerPlanPropio } from '../lib/oficios/cuotasPropias/planes.ts';
import { algunaFuncion, requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, type Peticion, Router } from './router.ts';

/**
 * The small readers here and inside the routers keep the handling of input in one place, so the
 * routes pass on values that have already been through it.
 */
const datos = (p: Peticion) => campos(p.body);
const autor = (p: Peticion) => usuarioDe(p).id;
const buscado = ({ query }: Peticion) => ({ q: texto(query.q), clienteId: idDe(query.clienteId) });

/** The bicycle shop. */
export function rutasBicis(db: Base): Router {
  const r = Router();
  const configurar = requiere('configuracion', 'editar', 'cambiar la configuración de la bicicletería');
  const conBicis = requiereFuncion(db, 'bicis');
  // Function and permission travel together in one list, function first, and are spread into each
  // route that needs both.
  const verArticulos = [conBicis, requiere('productos', 'ver', 'ver los {productos}')];
  const cambiarArticulos = [conBicis, requiere('productos', 'editar', 'cambiar los {productos}')];
  const vender = [conBicis, requiere('ventas', 'ver', 'vender')];
  const ver = [conBicis, requiere('ventas', 'ver', 'ver las bicis vendidas')];
  const conTaller = requiereFuncion(db, 'taller_bicis');
  const verTaller = [conTaller, requiere('ordenes', 'ver', 'ver el taller')];
  const abrirOrdenes = [conTaller, requiere('ordenes', 'editar', 'abrir órdenes del taller')];
  const articulo = (p: Peticion) => idDelCamino(p.params.id, 'ese {producto}');
  const bici = (p: Peticion) => idDelCamino(p.params.id, 'esa bici');
  const cliente = (p: Peticion) => idDelCamino(p.params.id, 'ese cliente');

  // Any one of the four functions opens the router, because they can be active separately. This
  // gate alone does not protect a bike or workshop route; each of those adds the guard of its own
  // function.
  r.express.use(etapa(algunaFuncion(db, 'bicis', 'taller_bicis', 'cuotas_propias', 'bici_usada')));
  // Has no guard beyond the gate above, so whoever gets through it can read the settings, while
  // changing them takes the configuration permission.
  r.get('/config', () => leerConfigBicis(db));
  r.put('/config', configurar, (p) => guardarConfigBicis(db, datos(p), autor(p)));
  r.get('/producto/:id', ...verArticulos, (p) => ({ modo: modoBiciProducto(db, articulo(p)) }));
  r.put('/producto/:id', ...cambiarArticulos, (p) => ({
    modo: guardarModoBici(db, articulo(p), datos(p).modo, autor(p)),
  }));
  r.post('/en-venta', ...vender, (p) => bicisEnVenta(db, idsDe(datos(p).varianteIds)));
  r.get('/vendidas', ...ver, (p) =>
    listarBicis(db, {
      ...buscado(p),
      filtro: texto(p.query.filtro),
      ventaItemId: idDe(p.query.ventaItemId),
    }),
  );
  r.get('/resumen', ...ver, () => resumenBicis(db));
  r.put('/vendidas/:id/cuadro', ...ver, (p) => guardarCuadro(db, bici(p), datos(p).cuadro, autor(p)));
  r.post('/vendidas/:id/service', ...ver, (p) => marcarService(db, bici(p), datos(p).que));
  r.get('/taller/cliente/:id', ...verTaller, (p) => bicisDelCliente(db, cliente(p)));
  r.post('/taller/bici', ...abrirOrdenes, (p) => biciParaOrden(db, datos(p)));
  // Hangs on its own function and not on conBicis, so plans work in a shop that has them without
  // bikes.
  r.usar('/cuotas', requiereFuncion(db, 'cuotas_propias'), rutasCuotas(db));
  return r;
}

/** The shop's own instalment plans. */
function rutasCuotas(db: Base): Router {
  const r = Router();
  const ver = requiere('cuotas', 'ver', 'ver las cuotas');
  const cobrar = requiere('cuotas', 'editar', 'cobrar cuotas');
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese plan de cuotas');

  r.get('/', ver, (p) => listarPlanesPropios(db, { ...buscado(p), estado: texto(p.query.estado) }));
  // This route and /avisos must stay above /:id. Routes are tried in order, and the words would
  // otherwise be read as plan ids and refused.
  r.get('/resumen', ver, () => resumenCuotasPropias(db));
  r.get('/avisos', ver, () => avisosCuotas(db));
  r.post('/avisos', cobrar, (p) => ({ marcados: marcarAvisosCuotas(db, idsDe(datos(p).ids)) }));
  r.get('/:id', ver, (p) => obtenerPlanPropio(db, id(p)));
  // The active functions are read on every call, so a change in them counts from the next
  // collection.
  r.post('/:id/cobrar', cobrar, (p) =>
    cobrarCuotasPropias(db, id(p), datos(p), autor(p), funcionesActivas(db)),
  );
  // The pagoId is optional: with it, a repeated request is refused once that payment is no longer
  // the last; without it, the last one is taken back.
  r.post('/:id/deshacer', cobrar, (p) => deshacerCobroCuotas(db, id(p), autor(p), datos(p).pagoId));
  return r;
}
