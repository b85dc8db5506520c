import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { disparate, espiar, type Leidos, type Ruta, rutasDe } from '#pruebas/rutas.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { armarApi } from '../api.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from '../escuchar.ts';
import { Sesiones } from '../lib/nucleo/sesiones.ts';

/** What holds of every route, whoever wrote it. */

/** Between them they have every feature. */
const RUBROS: readonly Rubro[] = [
  'ropa',
  'ferreteria',
  'taller',
  'lavadero',
  'distribuidora',
  'rodados',
  'petshop',
  'bicicleteria',
];

async function conTodas(rubro: Rubro) {
  const comercio = await comercioDePrueba(rubro);
  const { db, config } = comercio;
  const leidos = new Map<string, { cuerpo: Leidos; query: Leidos }>();
  const leidosDe = ({ metodo, camino }: Ruta) => {
    const ruta = `${metodo} ${camino}`;
    const suyos = leidos.get(ruta) ?? { cuerpo: new Map(), query: new Map() };
    leidos.set(ruta, suyos);
    return suyos;
  };
  let pedida: Ruta = { metodo: '', camino: '' };
  const app = armarApi(db, config, new Sesiones(db, config.secreto), (r) => {
    r.express.use((p, _res, seguir) => {
      const { cuerpo, query } = leidosDe(pedida);
      p.body = espiar(p.body, cuerpo);
      Object.defineProperty(p, 'query', { value: espiar(p.query, query) });
      seguir();
    });
  });
  const http = await escuchar(app, 0, '127.0.0.1');
  onTestFinished(() => dejarDeEscuchar(http));

  async function pedir(
    ruta: Ruta,
    token: string,
    camino = ruta.camino.replace(/:\w+/g, '1'),
    cuerpo?: unknown,
  ) {
    pedida = ruta;
    const respuesta = await fetch(`http://127.0.0.1:${puertoDe(http)}${camino}`, {
      method: ruta.metodo,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: ruta.metodo === 'GET' ? undefined : JSON.stringify(cuerpo ?? {}),
    });
    await respuesta.arrayBuffer();
    return respuesta.status;
  }
  // Whoever signs out gets no further.
  const rutas = rutasDe(app).filter(({ camino }) => camino !== '/api/salir');
  expect(rutas.length).toBeGreaterThan(500);
  return { ...comercio, rutas, leidosDe, pedir };
}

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
      if ((await pedir(ruta, '')) !== 401) sinEntrar.add(nombre);
      else if (![403, 404].includes(await pedir(ruta, token))) sinDerechos.add(nombre);
    }
  }
  expect([...sinEntrar].sort()).toEqual(PARA_CUALQUIERA.toSorted());
  expect([...sinDerechos].sort()).toEqual(PARA_QUIEN_TRABAJA_ACA.toSorted());
});

test('an id that is none names nothing, and not the row beside it', async () => {
  const contestan = new Set<string>();
  for (const rubro of RUBROS) {
    const { rutas, pedir, dueno } = await conTodas(rubro);
    for (const ruta of rutas.filter(({ camino }) => /:(?!tienda|patente)/.test(camino))) {
      const estado = await pedir(ruta, dueno.token, ruta.camino.replace(/:\w+/g, '1.5'));
      if (estado !== 404) contestan.add(`${ruta.metodo} ${ruta.camino} ${estado}`);
    }
  }
  // A link that nobody signed opens nothing, whatever it names.
  expect([...contestan]).toEqual(['GET /api/adjuntos/:id/archivo 403']);
});

/** How often each route is asked. */
const VUELTAS = 6;

test.each(RUBROS)('%s: nonsense gets a refusal that writes nothing, and never a fault', async (rubro) => {
  const { rutas, leidosDe, pedir, dueno, carpeta } = await conTodas(rubro);
  const uno = eleccion(RUBROS.indexOf(rubro));
  const sensatos = [1, 2, 100, true, 'efectivo', 'ARS', 'u', 'Ana', '2026-12-20', '2026-12-20T15:00:00.000Z'];
  const ids = [1, 1, 1, 2, 'abc', '-1', '1.5', '9'.repeat(30), '__proto__', '../..', '\0'];
  const otraConexion = new Database(join(carpeta, 'tvl.db'), { readonly: true });
  onTestFinished(() => void otraConexion.close());
  const escrituras = () => otraConexion.pragma('data_version', { simple: true });

  for (let vuelta = 0; vuelta < VUELTAS; vuelta++) {
    for (const ruta of rutas) {
      const { cuerpo, query } = leidosDe(ruta);
      const busqueda = new URLSearchParams();
      for (const campo of query.keys()) {
        for (const valor of uno<unknown[]>([[], [uno(sensatos)], [uno(ids)], ['a', 'b']])) {
          busqueda.append(campo, String(valor));
        }
      }
      const camino = `${ruta.camino.replace(/:\w+/g, () => encodeURIComponent(uno(ids)))}?${busqueda}`;
      const datos = disparate(uno, cuerpo, sensatos);
      const que = `${ruta.metodo} ${camino} ${JSON.stringify(datos)}`;
      const rechazoEscribiendo = async () => {
        const antes = escrituras();
        const estado = await pedir(ruta, dueno.token, camino, datos);
        expect(estado, que).not.toBe(500);
        return estado >= 400 && escrituras() !== antes;
      };
      // What goes on behind an earlier answer writes too, but not twice at the same place.
      expect((await rechazoEscribiendo()) && (await rechazoEscribiendo()), que).toBe(false);
    }
  }
});
