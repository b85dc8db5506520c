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
  // Left behind by one that was killed.
  rmSync(puerta, { force: true });
  await atenderla();
  return true;
}

function puertaDe(carpeta: string): string {
  if (!esWindows()) return join(carpeta, 'instancia');
  return `\\\\.\\pipe\\torvelo-${createHash('sha256').update(carpeta).digest('hex')}`;
}
