import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Opciones } from '#servidor/config.ts';

/** The real service in a process of its own, which has no address until it listens. */
export function lanzar(carpeta: string, urlServicio = '', opciones?: Opciones) {
  const programa = opciones
    ? [join(import.meta.dirname, 'servicio.ts'), JSON.stringify(opciones)]
    : [join(import.meta.dirname, '../src/sinVentana.ts')];
  const proceso = spawn(process.execPath, ['--import', 'tsx', ...programa], {
    env: {
      ...process.env,
      TVL_DATOS: carpeta,
      TVL_PUERTO: '0',
      TVL_DOCUMENTOS: '',
      TVL_SERVICIO_URL: urlServicio,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const muerto = once(proceso, 'exit');
  async function direccion(): Promise<string> {
    for await (const linea of createInterface(proceso.stdout)) {
      const [url] = /http:\/\/127\.0\.0\.1:\d+/.exec(linea) ?? [];
      if (!url) continue;
      proceso.stdout.resume();
      return url;
    }
    throw new Error('El servicio no arrancó');
  }
  return {
    url: direccion(),
    async matar() {
      proceso.kill('SIGKILL');
      await muerto;
    },
  };
}
