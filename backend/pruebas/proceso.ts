import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';
import type { Opciones } from '#servidor/config.ts';

/** The real service in a process of its own. */
export async function arrancar(carpeta: string, urlServicio = '', opciones?: Opciones) {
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
  onTestFinished(() => void proceso.kill('SIGKILL'));
  let url = '';
  for await (const linea of createInterface(proceso.stdout)) {
    url = /http:\/\/127\.0\.0\.1:\d+/.exec(linea)?.[0] ?? '';
    if (url) break;
  }
  proceso.stdout.resume();
  return {
    url,
    // biome-ignore lint/suspicious/noExplicitAny: what is missing in an answer fails the test.
    async pedir(camino: string, cuerpo: object | undefined, token = ''): Promise<any> {
      const respuesta = await fetch(`${url}/api${camino}`, {
        method: cuerpo ? 'POST' : 'GET',
        headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
        body: JSON.stringify(cuerpo),
      });
      if (!respuesta.ok) throw new Error(await respuesta.text());
      return respuesta.json();
    },
    async matar() {
      const muerto = once(proceso, 'exit');
      proceso.kill('SIGKILL');
      await muerto;
    },
  };
}
