/*
 * Builds the Express application that answers under `/api`. A request first has its body parsed,
 * then passes three middlewares that concern the whole service, and then goes to one shared router
 * where each area of the business has its prefix. Most prefixes put the same sign-in guard before
 * their routes; the few that don't are mounted without it on purpose of their position in the
 * list. What no route answers becomes a 404 error, and errors fall through to the handlers
 * registered last. Order is therefore part of the behaviour, both among the middlewares and among
 * routes that share a prefix.
 */
import express, { type Express } from 'express';
import type { Config } from './config.ts';
import type { Base } from './db/conexion.ts';
import { ErrorUsuario } from './lib/nucleo/errores.ts';
import { conPuesto, PUESTO_DEL_PEDIDO } from './lib/nucleo/peticion.ts';
import type { Sesiones } from './lib/nucleo/sesiones.ts';
import { notarDanos } from './middleware/danos.ts';
import { decirRechazos, manejarErrores } from './middleware/errores.ts';
import { soltarSiSeVa } from './middleware/espera.ts';
import { autenticar } from './middleware/guardias.ts';
import { frenarSiRestaura } from './middleware/restaurando.ts';
import { rutasActividad } from './rutas/actividad.ts';
import { enviarAdjunto, rutasAdjuntos } from './rutas/adjuntos.ts';
import { rutasPruebas } from './rutas/aPrueba.ts';
import { rutasArca } from './rutas/arca.ts';
import { rutasBicis } from './rutas/bicis.ts';
import { rutasCaja } from './rutas/caja.ts';
import { rutasCatalogos, rutasCatalogosAdmin } from './rutas/catalogos.ts';
import { rutasCelular } from './rutas/celular.ts';
import { rutasCheques } from './rutas/cheques.ts';
import { rutasClientes } from './rutas/clientes.ts';
import { rutasCobros } from './rutas/cobros.ts';
import { rutasComercio } from './rutas/comercio.ts';
import { rutasCompras } from './rutas/compras.ts';
import { rutasEncargos } from './rutas/encargos.ts';
import { rutasEnvases } from './rutas/envases.ts';
import { rutasCopias } from './rutas/equipo.ts';
import { rutasFacturas } from './rutas/facturas.ts';
import { rutasFinanciacion } from './rutas/financiacion.ts';
import { rutasGastos } from './rutas/gastos.ts';
import { rutasImportacionCompras } from './rutas/importacionCompras.ts';
import { rutasImportaciones } from './rutas/importaciones.ts';
import { rutasInicio } from './rutas/inicio.ts';
import { rutasLavadero } from './rutas/lavadero.ts';
import { rutasLiquidacion } from './rutas/liquidacion.ts';
import { rutasListas } from './rutas/listas.ts';
import { rutasMascotas } from './rutas/mascotas.ts';
import { rutasMercadoPago } from './rutas/mercadoPago.ts';
import { rutasNube } from './rutas/nube.ts';
import { rutasObras } from './rutas/obras.ts';
import { rutasOrdenes } from './rutas/ordenes.ts';
import { rutasPedidos } from './rutas/pedidos.ts';
import { rutasPresupuestos } from './rutas/presupuestos.ts';
import { rutasPreventa } from './rutas/preventa.ts';
import { rutasProductos } from './rutas/productos.ts';
import { rutasPromociones } from './rutas/promociones.ts';
import { rutasProveedores } from './rutas/proveedores.ts';
import { rutasRecuentos } from './rutas/recuentos.ts';
import { rutasReparto } from './rutas/reparto.ts';
import { rutasReportes } from './rutas/reportes.ts';
import {
  rutasInteresados,
  rutasOperaciones,
  rutasRodados,
  rutasTramites,
  rutasUnidades,
} from './rutas/rodados.ts';
import { type Peticion, Router } from './rutas/router.ts';
import { rutasSenas } from './rutas/senas.ts';
import { rutasSistema } from './rutas/sistema.ts';
import { rutasTiendas } from './rutas/tiendas.ts';
import { rutasTurnos } from './rutas/turnos.ts';
import { rutasUsuarios } from './rutas/usuarios.ts';
import { rutasVales } from './rutas/vales.ts';
import { rutasVehiculos } from './rutas/vehiculos.ts';
import { rutasVentas } from './rutas/ventas.ts';

/** 40 MB: photos and spreadsheets travel inside JSON. */
export const leerCuerpo = () => express.json({ limit: '40mb' });

/**
 * The API over one database. Requests reach it from the screens and, relayed, from connected registers,
 * so it reads bodies itself. `extra` mounts its routes before all others.
 */
export function armarApi(db: Base, config: Config, sesiones: Sesiones, extra?: (r: Router) => void): Express {
  const app = express();
  // Express would otherwise name itself in a header of its responses.
  app.disable('x-powered-by');
  // Stands before the routes because they expect a parsed body. Malformed JSON, or a body over the
  // limit, becomes an error here: no route runs, and Express goes straight to the error handlers
  // at the end.
  app.use(leerCuerpo());
  app.use(frenarSiRestaura(db));
  // `seguir` is handed to `conPuesto` instead of being called here, so the rest of the request is
  // started from inside it. A request that carries no such value passes null, not undefined.
  app.use((p: Peticion, _res, seguir) => conPuesto(p[PUESTO_DEL_PEDIDO] ?? null, seguir));
  app.use(soltarSiSeVa);

  // One guard, built once and shared by the lines below. Nothing applies it by default: a new
  // prefix has to name it before its routes, or they are reached without it.
  const entrar = autenticar(db, sesiones);
  const r = Router();
  // Called on the bare router, so the guard isn't in front of these routes unless `extra` puts one
  // there itself.
  extra?.(r);
  // Mounted at the root and without `entrar`, so these routes are reached before any sign-in. They
  // share the root with every prefix below and come first: a path added there can take the place
  // of one further down.
  r.usar('/', rutasSistema(db, config, sesiones));
  r.usar('/usuarios', entrar, rutasUsuarios(db));
  r.usar('/actividad', entrar, rutasActividad(db));
  r.usar('/inicio', entrar, rutasInicio(db));
  r.usar('/comercio', entrar, rutasComercio(db));
  r.usar('/productos', entrar, rutasProductos(db));
  r.usar('/catalogos', entrar, rutasCatalogos(db));
  // Same prefix as the line above, with a router of its own. What the first one leaves unanswered
  // comes on to this one and passes the guard again.
  r.usar('/catalogos', entrar, rutasCatalogosAdmin(db));
  r.usar('/ventas', entrar, rutasVentas(db));
  r.usar('/caja', entrar, rutasCaja(db));
  r.usar('/liquidacion', entrar, rutasLiquidacion(db));
  r.usar('/pruebas', entrar, rutasPruebas(db));
  r.usar('/encargos', entrar, rutasEncargos(db));
  r.usar('/recuentos', entrar, rutasRecuentos(db));
  r.usar('/clientes', entrar, rutasClientes(db));
  r.usar('/cobros', entrar, rutasCobros(db));
  r.usar('/unidades', entrar, rutasUnidades(db));
  r.usar('/operaciones', entrar, rutasOperaciones(db));
  r.usar('/rodados', entrar, rutasRodados(db));
  r.usar('/interesados', entrar, rutasInteresados(db));
  r.usar('/tramites', entrar, rutasTramites(db));
  r.usar('/financiacion', entrar, rutasFinanciacion(db));
  r.usar('/senas', entrar, rutasSenas(db));
  r.usar('/vales', entrar, rutasVales(db));
  r.usar('/promociones', entrar, rutasPromociones(db));
  r.usar('/presupuestos', entrar, rutasPresupuestos(db));
  r.usar('/importaciones', entrar, rutasImportaciones(db));
  r.usar('/listas', entrar, rutasListas(db));
  // `/compras` is mounted a second time further down. This one comes first, so where both would
  // match a path, the import routes answer it.
  r.usar('/compras', entrar, rutasImportacionCompras(db));
  r.usar('/proveedores', entrar, rutasProveedores(db));
  r.usar('/vehiculos', entrar, rutasVehiculos(db));
  r.usar('/ordenes', entrar, rutasOrdenes(db));
  r.usar('/turnos', entrar, rutasTurnos(db));
  r.usar('/lavadero', entrar, rutasLavadero(db));
  r.usar('/mascotas', entrar, rutasMascotas(db));
  r.usar('/bicis', entrar, rutasBicis(db));
  r.usar('/compras', entrar, rutasCompras(db));
  r.usar('/gastos', entrar, rutasGastos(db));
  r.usar('/arca', entrar, rutasArca(db));
  r.usar('/facturas', entrar, rutasFacturas(db));
  r.usar('/pedidos', entrar, rutasPedidos(db));
  r.usar('/reparto', entrar, rutasReparto(db));
  r.usar('/preventa', entrar, rutasPreventa(db));
  r.usar('/envases', entrar, rutasEnvases(db));
  r.usar('/cheques', entrar, rutasCheques(db));
  r.usar('/obras', entrar, rutasObras(db));
  r.usar('/celular', entrar, rutasCelular(db));
  r.usar('/mercadopago', entrar, rutasMercadoPago(db));
  r.usar('/tiendas', entrar, rutasTiendas(db));
  r.usar('/reportes', entrar, rutasReportes(db));
  r.usar('/copias', entrar, rutasCopias(db, config));
  // No `entrar` in front here: the routes receive `sesiones` themselves.
  r.usar('/nube', rutasNube(db, sesiones, config));
  // Has to stay above the guarded `/adjuntos` line. Below it, a request for the file would meet
  // `entrar` first, and one without a session would not get as far as `enviarAdjunto`.
  r.get('/adjuntos/:id/archivo', enviarAdjunto(db));
  r.usar('/adjuntos', entrar, rutasAdjuntos(db));

  // Express takes the prefix off before the router sees the path: the routes of `/ventas` answer
  // at `/api/ventas`.
  app.use('/api', r.express);
  // Reached when the router has answered nothing. Express catches what a handler throws, so the
  // 404 takes the same way out as other errors. Placed above the router, it would refuse every
  // call to the API.
  app.use('/api', () => {
    throw new ErrorUsuario('Esa función no existe.', undefined, 404);
  });
  // Express looks for error handlers only further down than where the error arose, so these three
  // stay below the routes. They are tried in this order, which lets the first two come before
  // `manejarErrores`.
  app.use(notarDanos(db));
  app.use(decirRechazos(db));
  app.use(manejarErrores);
  return app;
}
