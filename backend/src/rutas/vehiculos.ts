/*
 * Routes requests about customers' vehicles to the functions that list, save, price and retire
 * them. The whole router sits behind the vehicles feature; after that, most routes check a right
 * of the user, and some a further feature. Small readers turn the path's id and the signed-in user
 * into arguments, so that handlers stay one call long. The fixed paths are added before `/:id`,
 * which would otherwise take "avisos" or "abonos" for an id.
 */
import { texto } from '#shared/formato.ts';
import type { Base } from '../db/conexion.ts';
import { esMercaderia } from '../lib/catalogo/variantes.ts';
import { bajaCalco, crearCalco, estadoCalco } from '../lib/enLinea/calcos/calco.ts';
import { campos, diasPedidos, idDelCamino, idOpcional } from '../lib/nucleo/entrada.ts';
import { listarAbonos, marcarAvisoAbono } from '../lib/oficios/abonos.ts';
import {
  guardarEsteticaProducto,
  leerEsteticaProducto,
  precioParaVehiculo,
} from '../lib/oficios/estetica.ts';
import { historialVehiculo } from '../lib/oficios/ordenes/ficha.ts';
import { loDeLaUltimaVez } from '../lib/oficios/ordenes/ultimaVez.ts';
import { avisosService, marcarAvisoService } from '../lib/oficios/service.ts';
import {
  anotarTamano,
  bajaVehiculo,
  guardarVehiculo,
  listarVehiculos,
  obtenerVehiculo,
  vehiculosDe,
} from '../lib/oficios/vehiculos.ts';
import { agrega, elige, requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { creado, etapa, hecho, type Peticion, Router } from './router.ts';

/** By what is typed, or one customer's. */
const buscaUno = ({ query }: Peticion) => Boolean(texto(query.q).trim() || query.clienteId);

/** Customers' vehicles, and what goes by them: services that fall due, size prices, wash subscriptions, decals. */
export function rutasVehiculos(db: Base): Router {
  const r = Router();
  const ver = requiere('clientes', 'ver', 'ver los vehículos');
  const editar = requiere('clientes', 'editar', 'cambiar los vehículos');
  // `buscaUno` tells this guard whether the request names a search text or a customer, as against
  // asking for the whole list.
  const elegir = elige('vehiculos', 'ver los vehículos', buscaUno);
  const agregar = agrega('vehiculos', 'cambiar los vehículos');
  const verArticulos = requiere('productos', 'ver', 'ver los {productos}');
  const editarArticulos = requiere('productos', 'editar', 'cambiar los {productos}');
  const conAbonos = requiereFuncion(db, 'abonos_lavado');
  const conOrdenes = requiereFuncion(db, 'ordenes_trabajo');
  // The three readers take the same `:id` but pass on a different name for what it stands for.
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese vehículo');
  const abono = (p: Peticion) => idDelCamino(p.params.id, 'ese abono');
  const articulo = (p: Peticion) => idDelCamino(p.params.id, 'ese {producto}');
  const quien = (p: Peticion) => usuarioDe(p).id;

  r.express.use(etapa(requiereFuncion(db, 'vehiculos')));
  r.get('/', elegir, (p) => {
    // A customer wins over the search text: with both in the query, `q` is ignored.
    const clienteId = idOpcional(p.query.clienteId);
    return clienteId === null ? listarVehiculos(db, p.query.q) : vehiculosDe(db, clienteId);
  });
  // A null id makes a new vehicle; the PUT below calls the same function with the id of an
  // existing one.
  r.post('/', agregar, (p) => creado(guardarVehiculo(db, null, campos(p.body), quien(p))));

  r.get('/avisos', ver, requiereFuncion(db, 'aviso_service'), (p) =>
    avisosService(db, diasPedidos(p.query.dias, 15, 60)),
  );
  r.get('/abonos', elegir, conAbonos, (p) =>
    listarAbonos(db, { clienteId: idOpcional(p.query.clienteId), todos: p.query.todos === '1' }),
  );
  r.post('/abonos/:id/avisado', ver, conAbonos, (p) => marcarAvisoAbono(db, abono(p)), hecho);
  r.get('/estetica/producto/:id', verArticulos, (p) => leerEsteticaProducto(db, articulo(p)));
  r.put('/estetica/producto/:id', editarArticulos, (p) =>
    guardarEsteticaProducto(db, articulo(p), campos(p.body), quien(p)),
  );

  r.get('/:id', elegir, (p) => obtenerVehiculo(db, id(p)));
  r.put('/:id', editar, (p) => guardarVehiculo(db, id(p), campos(p.body), quien(p)));
  // Guarded like adding a vehicle, not like editing one, so whoever takes vehicles in can note a
  // size without the right to change customers.
  r.post('/:id/tamano', agregar, (p) => anotarTamano(db, id(p), campos(p.body).tamano, quien(p)));
  r.post('/:id/baja', editar, (p) => bajaVehiculo(db, id(p), quien(p)), hecho);
  r.get('/:id/historial', ver, (p) => historialVehiculo(db, id(p)));
  r.post('/:id/avisado', ver, (p) => marcarAvisoService(db, id(p)), hecho);
  // Asks for the work orders feature but no right of the user, so any signed-in role can get a
  // price here.
  r.get('/:id/precio/:varianteId', conOrdenes, (p) => {
    const varianteId = idDelCamino(p.params.varianteId, 'ese {producto}');
    const precioCentavos = precioParaVehiculo(db, varianteId, id(p));
    // `tipo` is sent just for merchandise; its absence tells the caller that this is a service.
    return esMercaderia(db, varianteId) ? { precioCentavos, tipo: 'articulo' } : { precioCentavos };
  });
  r.get('/:id/ultima-vez', elegir, conOrdenes, (p) => loDeLaUltimaVez(db, id(p)));

  const calco = (p: Peticion) => estadoCalco(db, id(p));
  r.get('/:id/calco', ver, calco);
  r.post('/:id/calco', editar, (p) => crearCalco(db, id(p), quien(p)));
  // `calco` comes after the removal, so it reads the state that the removal left.
  r.delete('/:id/calco', editar, (p) => bajaCalco(db, id(p), quien(p)), calco);
  return r;
}
