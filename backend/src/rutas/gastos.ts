/*
 * Connects the expense screens with the library: expenses, their categories, their totals and the
 * reading of a receipt. Two permissions divide it, one to look and one to load, and the second
 * also covers categories, edits and removals. Small helpers take the id, body and author out of
 * the request, so each route is one call.
 */
import type { Base } from '../db/conexion.ts';
import { estadoLectura } from '../lib/archivos/lectura.ts';
import { cambiarCategoria, crearCategoria, listarCategorias } from '../lib/compras/gastos/categorias.ts';
import { cambiarGasto, crearGasto, quitarGasto } from '../lib/compras/gastos/guardar.ts';
import { leerGasto } from '../lib/compras/gastos/lectura.ts';
import { listarGastos, obtenerGasto, periodo, resumenGastos } from '../lib/compras/gastos/lista.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { creado, type Peticion, Router } from './router.ts';

export function rutasGastos(db: Base): Router {
  const r = Router();
  const ver = requiere('gastos', 'ver', 'ver los gastos');
  const cargar = requiere('gastos', 'editar', 'cargar gastos');
  const id = (p: Peticion) => idDelCamino(p.params.id);
  const datos = (p: Peticion) => campos(p.body);
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/', ver, (p) => {
    // The period is worked out once so that the list and the totals cover the same days. The
    // category narrows the list only; the summary remains that of the whole period.
    const dias = periodo(p.query);
    return { gastos: listarGastos(db, dias, p.query.categoriaId), resumen: resumenGastos(db, dias) };
  });
  r.get('/resumen', ver, (p) => resumenGastos(db, periodo(p.query)));

  // Only the exact text `1` asks for all of them; `true` or an empty value doesn't.
  r.get('/categorias', ver, (p) => listarCategorias(db, p.query.todas === '1'));
  r.post('/categorias', cargar, (p) => creado(crearCategoria(db, datos(p), autor(p))));
  r.put('/categorias/:id', cargar, (p) => cambiarCategoria(db, id(p), datos(p), autor(p)));

  r.get('/lectura', ver, () => estadoLectura(db));
  r.post('/leer', cargar, (p) => leerGasto(db, datos(p)));

  r.post('/', cargar, (p) => creado(crearGasto(db, datos(p), autor(p))));
  // Kept below `/resumen`, `/categorias` and `/lectura`, which have the same shape and would
  // otherwise be taken for ids.
  r.get('/:id', ver, (p) => obtenerGasto(db, id(p)));
  r.put('/:id', cargar, (p) => cambiarGasto(db, id(p), datos(p), autor(p)));
  r.delete('/:id', cargar, (p) => quitarGasto(db, id(p), autor(p)));
  return r;
}
