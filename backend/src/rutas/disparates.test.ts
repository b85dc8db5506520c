/*
 * Sends made-up requests to the routes of a shop of each kind, as its owner. Each round builds a
 * path, a query and a body for a route, and the answer must not be a 500. A second connection to
 * the same database tells whether a refusal wrote something.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { conTodas, disparate, RUBROS } from '#pruebas/rutas.ts';

/** How often each route is asked. */
const VUELTAS = 6;

test.each(RUBROS)('%s: nonsense gets a refusal that writes nothing, and never a fault', async (rubro) => {
  const { rutas, leidosDe, pedir, dueno, carpeta } = await conTodas(rubro);
  const uno = eleccion(RUBROS.indexOf(rubro));
  const sensatos = [1, 2, 100, true, 'efectivo', 'ARS', 'u', 'Ana', '2026-12-20', '2026-12-20T15:00:00.000Z'];
  const ids = [1, 1, 1, 2, 'abc', '-1', '1.5', '9'.repeat(30), '__proto__', '../..', '\0'];
  const otraConexion = new Database(join(carpeta, 'tvl.db'), { readonly: true });
  onTestFinished(() => void otraConexion.close());
  // SQLite moves data_version when another connection commits, so it has to be read here and not
  // on the connection that does the writing.
  const escrituras = () => otraConexion.pragma('data_version', { simple: true });

  for (let vuelta = 0; vuelta < VUELTAS; vuelta++) {
    for (const ruta of rutas) {
      const { cuerpo, query } = leidosDe(ruta);
      const busqueda = new URLSearchParams();
      for (const campo of query.keys()) {
        // An empty list leaves the field out of the query, and two values repeat it.
        for (const valor of uno<unknown[]>([[], [uno(sensatos)], [uno(ids)], ['a', 'b']])) {
          busqueda.append(campo, String(valor));
        }
      }
      // Encoding keeps '../..' and the null character inside their own segment of the path.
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
