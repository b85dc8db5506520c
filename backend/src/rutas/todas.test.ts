/*
 * Calls the routes that `conTodas` lists, in each trade, and compares the ones that answer with
 * fixed lists. The results gather in sets across the trades, so a route that several trades share
 * counts once. A new route that answers without a right, or to an id that is none, breaks a test
 * until it is guarded or listed on purpose.
 */
import { expect, test } from 'vitest';
import { conTodas, RUBROS } from '#pruebas/rutas.ts';

/** What holds of every route, whoever wrote it. */

const PARA_CUALQUIERA = [
  'GET /api/estado',
  'POST /api/primera-configuracion',
  'GET /api/rescate',
  'POST /api/rescate/codigo',
  'POST /api/rescate/pedido',
  'POST /api/rescate/soporte',
  'POST /api/nube/reporte',
  'GET /api/nube/reporte/ultimo',
  'POST /api/nube/recuperar/buscar',
  'POST /api/nube/recuperar',
  // By a link that expires.
  'GET /api/adjuntos/:id/archivo',
];

/**
 * Open to an employee who has signed in but holds no right at all. A route that is open without
 * signing in belongs in the list above and not here as well.
 */
const PARA_QUIEN_TRABAJA_ACA = [
  'GET /api/contexto',
  'POST /api/mi-pin',
  'POST /api/mi-vista',
  'POST /api/mi-menu',
  'POST /api/mi-recorrido',
  'GET /api/sugerencias',
  'POST /api/sugerencias',
  'GET /api/inicio/asistente',
  'GET /api/inicio/revisar',
  'GET /api/reportes/mi-mes',
  'GET /api/nube/novedades',
  'POST /api/nube/novedades/vistas',
  'GET /api/comercio/redondeo',
  'GET /api/comercio/cuotas',
  'GET /api/comercio/margen-minimo',
  'GET /api/ventas/hoy',
  'GET /api/ventas/medios',
  'GET /api/ventas/membrete',
  'GET /api/bicis/config',
  'GET /api/pedidos/autorizan',
  'GET /api/pedidos/comprometido',
  // These look at what they are asked about.
  'GET /api/adjuntos',
  'POST /api/adjuntos',
  'POST /api/preventa',
  'DELETE /api/preventa/:id',
];

test('without signing in, and without a right, only what is meant for everybody answers', async () => {
  const sinEntrar = new Set<string>();
  const sinDerechos = new Set<string>();
  for (const rubro of RUBROS) {
    const { rutas, pedir, empleado } = await conTodas(rubro);
    const { token } = await empleado({});
    // To a wrong PIN, signing in answers as to no token.
    for (const ruta of rutas.filter(({ camino }) => camino !== '/api/ingresar')) {
      const nombre = `${ruta.metodo} ${ruta.camino}`;
      // Anything but 401 counts as open, even a 400 for an empty body, because the request got
      // past the sign-in. Only the closed routes are tried again with the token, where 403 or 404
      // means that the missing right stopped it or nothing was shown.
      if ((await pedir(ruta, '')) !== 401) sinEntrar.add(nombre);
      else if (![403, 404].includes(await pedir(ruta, token))) sinDerechos.add(nombre);
    }
  }
  // Equality works both ways: a route that newly answers fails the test, and so does a listed one
  // that no longer does.
  expect([...sinEntrar].sort()).toEqual(PARA_CUALQUIERA.toSorted());
  expect([...sinDerechos].sort()).toEqual(PARA_QUIEN_TRABAJA_ACA.toSorted());
});

test('an id that is none names nothing, and not the row beside it', async () => {
  const contestan = new Set<string>();
  for (const rubro of RUBROS) {
    const { rutas, pedir, dueno } = await conTodas(rubro);
    // Keeps the paths with at least one parameter that is an id. Those whose only parameters begin
    // with `tienda` or `patente` are left out, as these hold words.
    for (const ruta of rutas.filter(({ camino }) => /:(?!tienda|patente)/.test(camino))) {
      // Cut to a whole number, 1.5 would be 1 and would name a real row. The owner asks, so that
      // no missing right hides the answer.
      const estado = await pedir(ruta, dueno.token, ruta.camino.replace(/:\w+/g, '1.5'));
      if (estado !== 404) contestan.add(`${ruta.metodo} ${ruta.camino} ${estado}`);
    }
  }
  // A link that nobody signed opens nothing, whatever it names.
  expect([...contestan]).toEqual(['GET /api/adjuntos/:id/archivo 403']);
});
