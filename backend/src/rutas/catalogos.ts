/*
 * Two routers over the same catalogue functions. The first lets somebody who is loading products
 * get the id of a category or supplier by its name. The second is for upkeep: listing, renaming
 * and deleting categories, and managing price lists. Category changes are guarded by the products
 * permission and record their author, while price lists go through `configurador`.
 */
import type { Base } from '../db/conexion.ts';
import {
  borrarCategoria,
  borrarLista,
  crearListaPrecio,
  listarCategorias,
  obtenerOCrearCategoria,
  obtenerOCrearProveedor,
  renombrarCategoria,
  renombrarLista,
} from '../lib/catalogo/catalogos.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { configurador } from './configurar.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

/**
 * Hands the name on just as it came in the body. Nothing is checked here, so that is left to the
 * function receiving it.
 */
const nombreDe = (p: Peticion) => campos(p.body).nombre;

/** What whoever loads products or purchases creates on the way. */
export function rutasCatalogos(db: Base): Router {
  const r = Router();
  const cargar = requiere('productos', 'editar', 'cargar {categorias} y proveedores');
  r.post('/categorias', cargar, (p) =>
    creado({ id: obtenerOCrearCategoria(db, nombreDe(p), usuarioDe(p).id) }),
  );
  r.post('/proveedores', cargar, (p) =>
    creado({ id: obtenerOCrearProveedor(db, nombreDe(p), usuarioDe(p).id) }),
  );
  return r;
}

/** The upkeep of categories and price lists. */
export function rutasCatalogosAdmin(db: Base): Router {
  const r = Router();
  const ver = requiere('productos', 'ver', 'ver los {productos}');
  const categorias = requiere('productos', 'editar', 'cambiar {categorias}');
  // `configurador` returns a list of handlers with the change among them, which is why the routes
  // below spread the result into their arguments.
  const conListas = (cambiar: (p: Peticion) => unknown) => configurador(db)('las listas de precios', cambiar);
  const categoria = (p: Peticion) => idDelCamino(p.params.id, 'esa categoría');
  const lista = (p: Peticion) => idDelCamino(p.params.id, 'esa lista');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/categorias', ver, () => listarCategorias(db));
  r.patch(
    '/categorias/:id',
    categorias,
    (p) => renombrarCategoria(db, categoria(p), nombreDe(p), autor(p)),
    hecho,
  );
  r.post('/categorias/:id/borrar', categorias, (p) => borrarCategoria(db, categoria(p), autor(p)), hecho);

  // The answer carries the new id, so `hecho` isn't added here as it is to the renaming and
  // deleting routes.
  r.post('/listas', ...conListas((p) => creado({ id: crearListaPrecio(db, nombreDe(p)) })));
  r.patch('/listas/:id', ...conListas((p) => renombrarLista(db, lista(p), nombreDe(p))), hecho);
  r.post('/listas/:id/borrar', ...conListas((p) => borrarLista(db, lista(p))), hecho);
  return r;
}
