/*
 * Serves the sales reports, the accountant's file and the sellers' goals. Handlers turn the query
 * into a period or pass on the month, look up which features the shop has on, and call the report
 * functions; exports then wrap the resulting sheets in a workbook. Three separate guards split
 * reading, the accountant's setting and the goals.
 */
import type { Funcion } from '#shared/funciones.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import type { Base } from '../db/conexion.ts';
import { crearLibro } from '../lib/archivos/planilla/index.ts';
import { campos, idDelCamino } from '../lib/nucleo/entrada.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import {
  archivoContador,
  guardarAjusteContador,
  leerAjusteContador,
} from '../lib/reportes/contador/index.ts';
import { exportarReporte } from '../lib/reportes/exportarReporte.ts';
import { indicadores } from '../lib/reportes/indicadores/index.ts';
import { leerPeriodo } from '../lib/reportes/periodo.ts';
import { reporte } from '../lib/reportes/reporteVentas.ts';
import { guardarMeta, listarMetas, miMes, vendedoresDelPeriodo } from '../lib/reportes/vendedores.ts';
import { requiere, usuarioDe } from '../middleware/guardias.ts';
import { enviarXlsx } from './descargas.ts';
import { type Peticion, Router } from './router.ts';

export function rutasReportes(db: Base): Router {
  const r = Router();
  const ver = requiere('reportes', 'ver', 'ver los reportes');
  const ajustar = requiere('reportes', 'editar', 'cambiar qué incluye el archivo para el contador');
  // Goals hang from the right to edit users, so someone who can read the reports still can't set
  // them.
  const ponerMetas = requiere('usuarios', 'editar', 'poner comisiones y objetivos');
  // The features are looked up at each call, so switching one on or off shows in the next report.
  const hay = (funcion: Funcion) => funcionesActivas(db).has(funcion);
  // Returned as a fixed pair so that it can be spread into the two date arguments. A bad period is
  // refused here, before any report is computed.
  const periodo = (p: Peticion) => {
    const { desde, hasta } = leerPeriodo(p.query);
    return [desde, hasta] as const;
  };

  r.get('/', ver, (p) =>
    reporte(db, ...periodo(p), hay('variantes'), hay('operaciones_unidades'), hay('turnos_peluqueria')),
  );
  r.get('/exportar', ver, async (p) => {
    const hojas = await exportarReporte(db, ...periodo(p), hay('variantes'), NOMBRE_MEDIO);
    return enviarXlsx('Reporte de ventas', await crearLibro(hojas));
  });
  r.get('/indicadores', ver, (p) => indicadores(db, ...periodo(p), funcionesActivas(db)));

  r.get('/vendedores', ver, (p) => vendedoresDelPeriodo(db, ...periodo(p)));
  r.get('/vendedores/metas', ver, () => listarMetas(db));
  r.put('/vendedores/metas/:id', ponerMetas, (p) =>
    guardarMeta(db, idDelCamino(p.params.id, 'ese usuario'), campos(p.body)),
  );
  // There is no permission guard because the id comes from the session and not from the request:
  // users can reach their own month and nobody else's.
  r.get('/mi-mes', (p) => miMes(db, usuarioDe(p).id));

  r.get('/contador', ver, async (p) => {
    // The file name and the sheets come from one call, so the month in the name is the one that
    // was asked for.
    const { nombre, hojas } = await archivoContador(db, p.query.mes);
    return enviarXlsx(nombre, await crearLibro(hojas), false);
  });
  r.get('/contador/ajuste', ver, () => leerAjusteContador(db));
  // The second function writes and the last one reads the setting back, so the answer is what was
  // stored: sending the text 'true' answers false.
  r.put(
    '/contador/ajuste',
    ajustar,
    (p) => guardarAjusteContador(db, p.body),
    () => leerAjusteContador(db),
  );
  return r;
}
