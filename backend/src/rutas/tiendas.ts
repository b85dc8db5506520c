/*
 * Ties the requests about online stores to the functions that do the work, handing them the
 * database, the ids from the path, the body and, where needed, who is asking. A request first
 * passes the check that `tiendas_online` is turned on, then the right its route asks for, and then
 * reaches its handler. The rights are split by subject: accounts and listings go by
 * `configuracion`, products by `productos` and orders by `ventas_online`. The small readers at the
 * top turn a request into arguments, so that the routes share one way of reading an id.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { guardarConfigTiendas } from '../lib/enLinea/tiendas/ajustes.ts';
import {
  articuloEnTiendas,
  marcarArticuloTienda,
  publicarEnTiendanube,
} from '../lib/enLinea/tiendas/articulos.ts';
import { conectarTienda, desconectarTienda, estadoTiendas } from '../lib/enLinea/tiendas/cuentas.ts';
import {
  cancelacionRevisada,
  cancelarVentaOnline,
  despacharVentaOnline,
  elegirArticuloRenglon,
  prepararVentaOnline,
  volverANuevaVentaOnline,
} from '../lib/enLinea/tiendas/despachar.ts';
import {
  leerPublicacionesTienda,
  listarParaVincular,
  vincularPublicacion,
} from '../lib/enLinea/tiendas/publicaciones.ts';
import { sincronizarTiendas } from '../lib/enLinea/tiendas/sincronizar.ts';
import { traerVentasTiendas } from '../lib/enLinea/tiendas/traer.ts';
import { listarVentasOnline, obtenerVentaOnline } from '../lib/enLinea/tiendas/ventas.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { etapa, hecho, type Peticion, Router } from './router.ts';

/** The online stores: their accounts and listings, a product in them, and their orders. */
export function rutasTiendas(db: Base): Router {
  const r = Router();
  const configurar = requiere('configuracion', 'editar', 'configurar las tiendas online');
  const ver = requiere('ventas_online', 'ver', 'ver las ventas online');
  const editar = requiere('ventas_online', 'editar', 'manejar las ventas online');
  // The second argument names the thing for the message when the id is no good, so each kind of id
  // has its own reader.
  const publicacion = (p: Peticion) => idDelCamino(p.params.id, 'esa publicación');
  const articulo = (p: Peticion) => idDelCamino(p.params.id, 'ese {producto}');
  const venta = (p: Peticion) => idDelCamino(p.params.id, 'esa venta online');
  const renglon = (p: Peticion) => idDelCamino(p.params.renglon, 'ese renglón');
  const datos = (p: Peticion) => campos(p.body);
  const quien = (p: Peticion) => usuarioDe(p).id;
  // Serves as the whole answer when a product is read and as the last step after it is marked, so
  // both give the same shape.
  const enTiendas = (p: Peticion) => articuloEnTiendas(db, articulo(p));

  // Has to stay above the routes: Express runs handlers in the order they were added, and a route
  // placed before this line would answer with the function turned off.
  r.express.use(etapa(requiereFuncion(db, 'tiendas_online')));
  // Only the exact text `1` counts as yes; `sinEsperar=true` is taken as no.
  r.get('/', requiere('configuracion', 'ver', 'ver la configuración'), (p) =>
    estadoTiendas(db, p.query.sinEsperar === '1'),
  );
  r.put('/config', configurar, (p) => guardarConfigTiendas(db, datos(p), quien(p)));
  r.post('/:tienda/conectar', configurar, (p) => conectarTienda(db, p.params.tienda));
  r.post('/:tienda/desconectar', configurar, (p) => desconectarTienda(db, p.params.tienda, quien(p)), hecho);
  r.post('/:tienda/leer', configurar, (p) => leerPublicacionesTienda(db, p.params.tienda));
  r.post('/sincronizar', configurar, () => sincronizarTiendas(db, true));
  r.get('/para-vincular', configurar, (p) => listarParaVincular(db, p.query.todas === '1'));
  r.put(
    '/publicaciones/:id',
    configurar,
    (p) => vincularPublicacion(db, publicacion(p), datos(p).varianteId, quien(p)),
    hecho,
  );

  r.get('/articulos/:id', requiere('productos', 'ver', 'ver los {productos}'), enTiendas);
  // The mark is saved first and `enTiendas` then reads the product again, so the answer shows the
  // state after the change. A body without `marcado` counts as false.
  r.put(
    '/articulos/:id/marca',
    requiere('productos', 'editar', 'cambiar los {productos}'),
    (p) => marcarArticuloTienda(db, articulo(p), Boolean(datos(p).marcado), quien(p)),
    enTiendas,
  );
  // Two guards in a row: publishing takes the right to edit online orders and the right to edit
  // products.
  r.post('/articulos/:id/publicar', editar, requiere('productos', 'editar', 'publicar {productos}'), (p) =>
    publicarEnTiendanube(db, articulo(p), datos(p), quien(p)),
  );

  // A query value may be missing, or a list when it is repeated in the address, so both pass
  // through `texto` first.
  r.get('/ventas', ver, ({ query }) => listarVentasOnline(db, { ver: texto(query.ver), q: texto(query.q) }));
  // Although it is a POST, the right to see the orders is enough to fetch them.
  r.post('/ventas/traer', ver, () => traerVentasTiendas(db));
  r.get('/ventas/:id', ver, (p) => obtenerVentaOnline(db, venta(p)));
  r.put('/ventas/:id/renglones/:renglon', editar, (p) =>
    elegirArticuloRenglon(db, venta(p), renglon(p), datos(p), quien(p)),
  );
  r.post('/ventas/:id/preparar', editar, (p) => prepararVentaOnline(db, venta(p), quien(p)));
  r.post('/ventas/:id/nueva', editar, (p) => volverANuevaVentaOnline(db, venta(p)));
  // Unlike the other steps of an order, this one also gets the rights of the user and the
  // functions turned on. Those are read at each request, so a function switched off counts from
  // the next dispatch on.
  r.post('/ventas/:id/despachar', editar, (p) =>
    despacharVentaOnline(db, venta(p), datos(p), quien(p), usuarioDe(p).permisos, funcionesActivas(db)),
  );
  r.post('/ventas/:id/cancelar', editar, (p) => cancelarVentaOnline(db, venta(p), quien(p)));
  r.post('/ventas/:id/revisada', editar, (p) => cancelacionRevisada(db, venta(p), quien(p)));
  return r;
}
