import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { onTestFinished } from 'vitest';

/** The service as `npm run en-linea` starts it, for a test that ends it with a signal. */
export async function enSuProceso(carpeta: string) {
  const proceso = spawn(process.execPath, ['scripts/correr.mjs', 'en-linea/src/iniciar.ts'], {
    cwd: fileURLToPath(new URL('../..', import.meta.url)),
    env: { ...process.env, TVL_DATOS: carpeta, TVL_PUERTO: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const fin = once(proceso, 'exit');
  /** Gives the exit code. */
  const terminar = async (senal: NodeJS.Signals): Promise<number | null> => {
    proceso.kill(senal);
    return (await fin)[0];
  };
  onTestFinished(async () => void (await terminar('SIGKILL')));
  for await (const linea of createInterface(proceso.stdout)) {
    const [, url] = linea.split('Servicio en línea listo en ');
    if (url) return { url, terminar };
  }
  throw new Error('El servicio en línea no llegó a estar listo');
}
