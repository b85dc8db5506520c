/*
 * Starts the service as a child process and finds its address by reading what it prints. Port 0
 * lets the system choose a free one, so the printed line is the only way to know it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Opciones } from '#servidor/config.ts';
import { deUnaPieza } from './deUnaPieza.ts';

/** The real service in a process of its own, which has no address until it listens. */
export function lanzar(carpeta: string, urlServicio = '', opciones?: Opciones) {
  const programa = opciones ? 'servicio.ts' : '../src/sinVentana.ts';
  const proceso = deUnaPieza(join(import.meta.dirname, programa)).then((archivo) =>
    spawn(process.execPath, [archivo, JSON.stringify(opciones ?? {})], {
      env: {
        ...process.env,
        TVL_DATOS: carpeta,
        TVL_PUERTO: '0',
        TVL_DOCUMENTOS: '',
        TVL_SERVICIO_URL: urlServicio,
      },
      stdio: ['ignore', 'pipe', 'inherit'],
    }),
  );
  // Listens from the start: if the process ended before `matar` was called, a listener added there
  // would wait forever.
  const muerto = proceso.then((suyo) => once(suyo, 'exit'));
  async function direccion(): Promise<string> {
    const { stdout } = await proceso;
    for await (const linea of createInterface(stdout)) {
      const [url] = /http:\/\/127\.0\.0\.1:\d+/.exec(linea) ?? [];
      if (!url) continue;
      // Leaving the loop closes the reader and pauses the stream. Unless it flows again, a full
      // pipe could block the child.
      stdout.resume();
      return url;
    }
    throw new Error('El servicio no arrancó');
  }
  return {
    url: direccion(),
    async matar() {
      (await proceso).kill('SIGKILL');
      await muerto;
    },
  };
}
