import { createServer } from 'node:http';
import { dirname } from 'node:path';
import { text } from 'node:stream/consumers';
import { cargarConfig } from '#servidor/config.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { campos } from '#servidor/lib/nucleo/entrada.ts';
import { registrarServicio } from '#servidor/lib/nucleo/servicioEnLinea.ts';

/**
 * Gives the shop an online service that answers by the last word of the path. It shares the shop's thread, so it does
 * as little as it can: the real one's work would count as the till's wait.
 */
export async function servicioLiviano(
  db: Base,
  respuestas: Readonly<Record<string, (direccion: URL, escrito: string) => object>>,
): Promise<void> {
  const http = createServer(async (p, res) => {
    const direccion = new URL(p.url ?? '', 'http://127.0.0.1');
    const contestar = respuestas[direccion.pathname.split('/').at(-1) ?? ''];
    const escrito = await text(p);
    res.end(JSON.stringify(contestar?.(direccion, escrito) ?? {}));
  }).unref();
  await new Promise<void>((listo) => http.listen(0, '127.0.0.1', listo));
  const urlServicio = `http://127.0.0.1:${campos(http.address()).port}`;
  registrarServicio(db, cargarConfig({ carpetaDatos: dirname(db.name), urlServicio }));
}
