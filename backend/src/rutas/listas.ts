/*
 * Puts the suppliers' price lists behind HTTP: each route checks a permission, reads the id, the
 * body and the author off the request through small helpers, and hands them with the database to
 * the list functions. Much of the work goes through `enTurnos`, whose result is awaited first
 * where it still has to be wrapped by `creado` or `listaLarga`. Creating or applying from a list
 * asks for rights over products as well as over lists.
 */
import type { Base } from '../db/conexion.ts';
import { aplicarLista, cambiosDeCosto } from '../lib/compras/listasProveedor/aplicar.ts';
import { buscarEnListas, opcionesDeProducto } from '../lib/compras/listasProveedor/comparar.ts';
import { crearDesdeLista, prepararCreacion } from '../lib/compras/listasProveedor/crear.ts';
import { guardarLista, listarListas } from '../lib/compras/listasProveedor/listas.ts';
import {
  desunirRenglon,
  renglonesLista,
  sugerenciasRenglon,
  unirRenglon,
} from '../lib/compras/listasProveedor/renglones.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { enTurnos } from '../lib/nucleo/trabajo.ts';
import { requiere, requiereFuncion, usuarioDe } from '../middleware/guardias.ts';
import { analizar } from './importacionCompras.ts';
import { creado, etapa, hecho, listaLarga, type Peticion, Router } from './router.ts';

/** `:id` is a supplier, unless the path says otherwise. */
export function rutasListas(db: Base): Router {
  const r = Router();
  const ver = requiere('listas_proveedor', 'ver', 'ver las listas de los proveedores');
  const editar = requiere('listas_proveedor', 'editar', 'importar listas de proveedores');
  const cambiarPrecios = requiere('productos', 'editar', 'cambiar costos y precios');
  const crear = requiere('productos', 'editar', 'crear {productos}');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const autor = (p: Peticion) => usuarioDe(p).id;
  const datos = (p: Peticion) => campos(p.body);
  // Middleware runs in the order it is mounted, so this stays above the routes: one registered
  // before it would answer even with the feature off.
  r.express.use(etapa(requiereFuncion(db, 'listas_proveedor')));

  r.get('/', ver, () => enTurnos(db, listarListas(db)));
  r.get('/buscar', ver, (p) => enTurnos(db, buscarEnListas(db, p.query.q)));
  r.get('/articulo/:id', ver, (p) => opcionesDeProducto(db, id(p)));
  r.post('/analizar', editar, (p) => analizar(db, p, 'Elegí el archivo de la lista.', { lista: true }));
  r.post('/guardar', editar, async (p) => creado(await enTurnos(db, guardarLista(db, datos(p), autor(p)))));

  r.get('/renglon/:id/sugerencias', ver, (p) => enTurnos(db, sugerenciasRenglon(db, id(p))));
  r.put('/renglon/:id', editar, (p) => unirRenglon(db, id(p), datos(p), autor(p)));
  r.delete('/renglon/:id', editar, (p) => desunirRenglon(db, id(p), autor(p)), hecho);

  r.get('/:id/renglones', ver, (p) => renglonesLista(db, id(p), p.query));
  r.get('/:id/cambios', ver, async (p) => listaLarga(await enTurnos(db, cambiosDeCosto(db, id(p)))));
  // Both rights are needed: `editar` covers the lists alone, while applying one reaches into costs
  // and prices.
  r.post('/:id/aplicar', editar, cambiarPrecios, (p) => aplicarLista(db, id(p), datos(p).elegidos, autor(p)));
  // Takes the same body as the creation below, but no author, and its answer isn't marked as
  // created.
  r.post('/:id/crear/vista', editar, crear, (p) => enTurnos(db, prepararCreacion(db, id(p), datos(p))));
  r.post('/:id/crear', editar, crear, async (p) =>
    creado(await enTurnos(db, crearDesdeLista(db, id(p), datos(p), autor(p)))),
  );
  return r;
}
