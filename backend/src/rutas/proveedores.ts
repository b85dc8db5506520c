/*
 * Exposes suppliers for listing, download, creation, partial change and deletion. Reading needs
 * the view permission and writing the edit one, and writes carry the user's id as their author. No
 * feature switch applies here.
 */
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import {
  borrarProveedor,
  exportarProveedores,
  guardarProveedor,
  listarProveedores,
} from '../lib/compras/proveedores.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { creado, hecho, type Peticion, Router } from './router.ts';

/** The suppliers' records. Their accounts are with the purchases. */
export function rutasProveedores(db: Base): Router {
  const r = Router();
  const ver = requiere('proveedores', 'ver', 'ver los proveedores');
  const cambiar = requiere('proveedores', 'editar', 'cambiar proveedores');
  // Names the supplier in the not-found message; "abc" gets the same 404 as an unknown id.
  const id = (p: Peticion) => idDelCamino(p.params.id, 'ese proveedor');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/', ver, () => listarProveedores(db));
  r.get('/exportar', ver, async (p) =>
    enviarXlsx('Proveedores', await crearLibro(exportarProveedores(db, p.query.solo))),
  );
  // Creation and change share one save, told apart by the null id. Both answer with the id alone,
  // so a caller wanting the cleaned record has to read the list again.
  r.post('/', cambiar, (p) => creado({ id: guardarProveedor(db, null, campos(p.body), autor(p)) }));
  r.patch('/:id', cambiar, (p) => ({ id: guardarProveedor(db, id(p), campos(p.body), autor(p)) }));
  r.post('/:id/borrar', cambiar, (p) => borrarProveedor(db, id(p), autor(p)), hecho);
  return r;
}
