/** One instance for each user folder: the first listens on a local socket, and any other knocks there. */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { esWindows, salioBien } from '../sistema.ts';

export async function tomarInstancia(carpeta: string, alRepetir: () => void): Promise<boolean> {
  mkdirSync(carpeta, { recursive: true });
  const puerta = puertaDe(carpeta);
  const atenderla = () => {
    const servidor = createServer((visita) => {
      visita.destroy();
      alRepetir();
    });
    return once(servidor.listen(puerta).unref(), 'listening');
  };
  if (await salioBien(atenderla())) return true;
  const visita = connect(puerta);
  if (await salioBien(once(visita, 'connect'))) {
    visita.destroy();
    return false;
  }
  // Whoever had it has just ended. Of several that wait for that, one takes it.
  if (ES_MAC) rmSync(puerta, { force: true });
  return salioBien(atenderla());
}

const ES_MAC = process.platform === 'darwin';

/** It ends with its process; on a Mac alone it is a file, which one that was killed leaves behind. */
function puertaDe(carpeta: string): string {
  if (ES_MAC) return join(carpeta, 'instancia');
  const nombre = `torvelo-${createHash('sha256').update(carpeta).digest('hex')}`;
  return esWindows() ? `\\\\.\\pipe\\${nombre}` : `\0${nombre}`;
}
