/*
 * Receives a supplier's spreadsheet or photo and returns the rows of a purchase to be looked over,
 * and also manages the remembered equivalences and the switch of the assistant. New material and
 * material already held share the same paths: an `id` in the body means going on with what was
 * uploaded before. `analizar` is exported, with the missing-file message and the options as
 * parameters, so that another route can reuse it.
 */
import type { Base } from '../db/conexion.ts';
import { activarLectura, estadoLectura } from '../lib/archivos/lectura.ts';
import {
  analizarOtraHojaCompra,
  analizarPlanillaCompra,
  planillaModeloCompra,
  reanalizarPlanillaCompra,
} from '../lib/compras/importacionCompras/analisis.ts';
import { borrarEquivalencia, listarEquivalencias } from '../lib/compras/importacionCompras/equivalencias.ts';
import { leerCompra, releerCompra } from '../lib/compras/importacionCompras/lectura.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { enTurnos } from '../lib/nucleo/trabajo.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { archivoSubido } from './archivoSubido.ts';
import { enviarXlsx } from './descargas.ts';
import { conListaLarga, hecho, type Peticion, Router } from './router.ts';

/** Under /compras, before the purchases' own routes: a supplier's files, and the assistant that reads them. */
export function rutasImportacionCompras(db: Base): Router {
  const r = Router();
  const ver = requiere('proveedores', 'ver', 'ver las compras');
  const editar = requiere('proveedores', 'editar', 'cargar compras');
  const id = (p: Peticion) => idDelCamino(p.params.id);

  // The state is refreshed unless the query says exactly `no`.
  r.get('/lectura', ver, (p) => estadoLectura(db, { refrescar: p.query.refrescar !== 'no' }));
  // No `requiere` stands ahead, so the whole user is handed over for `activarLectura` to judge.
  // The second function answers with the state as it is after the change.
  r.put(
    '/lectura',
    (p) => activarLectura(db, campos(p.body).activa, usuarioDe(p)),
    () => estadoLectura(db),
  );

  r.post('/importar/analizar', editar, (p) => analizar(db, p, 'Elegí el archivo de Excel.'));
  r.post('/importar/leer', editar, (p) => {
    const datos = campos(p.body);
    // An `id` shows a held reading again, with or without VAT; without one, a new reading is made
    // from the file in the body.
    return datos.id ? enTurnos(db, releerCompra(db, datos.id, datos.sumarIva)) : leerCompra(db, datos);
  });
  r.get('/importar/plantilla', ver, async () =>
    enviarXlsx('Planilla modelo de compra', await planillaModeloCompra(), false),
  );

  r.get('/equivalencias/:id', ver, (p) => listarEquivalencias(db, id(p)));
  r.delete(
    '/equivalencias/:id/:eq',
    editar,
    (p) => borrarEquivalencia(db, id(p), idDelCamino(p.params.eq)),
    hecho,
  );
  return r;
}

/** A new file, or with `id` the one that is held, with other columns or from another `hoja`. */
export async function analizar(db: Base, p: Peticion, sinArchivo: string, opciones?: { lista: boolean }) {
  const datos = campos(p.body);
  // `hoja` is looked at first because it comes together with an `id`; the other way round, the
  // chosen sheet would be ignored. Only a body with neither needs a file, so `sinArchivo` and
  // `opciones` matter in that last case alone.
  const analisis = datos.hoja
    ? analizarOtraHojaCompra(db, datos.id, datos.hoja)
    : datos.id
      ? enTurnos(db, reanalizarPlanillaCompra(db, datos))
      : analizarPlanillaCompra(db, ...(await archivoSubido(datos, sinArchivo)), datos.proveedorId, opciones);
  // A single `await` serves the three branches, whether they give a value or a promise, so a
  // failure in any of them rejects here, before a response is built.
  return conListaLarga('renglones', await analisis);
}
