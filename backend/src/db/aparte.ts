/** Work on whole database files, which takes seconds: another thread does it while this one serves the till. */
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

/** Writes an image of `origen`, which may be in use, as the one file `destino`. Says whether it passes the check. */
export const copiarAparte = (origen: string, destino: string) => encargar('copiar', [origen, destino]);

/** Runs statements, one after another, on a file that nobody else uses. Once `senal` says so, no more of them. */
export async function ejecutarAparte(
  archivo: string,
  sentencias: readonly string[],
  senal: AbortSignal,
): Promise<void> {
  await encargar('ejecutar', [archivo, ...sentencias], senal);
}

/** Whether the file, which may be in use, is a sound database of this system. */
export const revisar = (archivo: string) => encargar('revisar', [archivo]);

/** Whether no table is damaged. It takes minutes in a large shop, unless `senal` says that nobody wants it any more. */
export const sinDanos = (archivo: string, senal: AbortSignal) => encargar('sinDanos', [archivo], senal);

/** Puts `origen` in place of all that `destino` holds, in one transaction. Its connections stay open and follow. */
export async function reemplazarAparte(origen: string, destino: string): Promise<void> {
  await encargar('reemplazar', [origen, destino]);
}

// The installed program has it beside its archive, with SQLite's binary.
const HILO = join(import.meta.dirname.replace(/\.asar$/, '.asar.unpacked'), 'hiloAparte.cjs');

type Contestacion = { resultado: boolean } | { falla: { message: string; code?: string } };

function encargar(
  orden: 'copiar' | 'ejecutar' | 'revisar' | 'sinDanos' | 'reemplazar',
  datos: readonly string[],
  senal?: AbortSignal,
): Promise<boolean> {
  return new Promise((listo, fallo) => {
    const hilo = new Worker(HILO, { workerData: [orden, ...datos], execArgv: [] });
    const cortar = () => hilo.terminate();
    senal?.addEventListener('abort', cortar);
    hilo
      .once('message', (contestacion: Contestacion) => {
        if ('resultado' in contestacion) listo(contestacion.resultado);
        else fallo(Object.assign(new Error(contestacion.falla.message), { code: contestacion.falla.code }));
      })
      .once('error', fallo)
      .once('exit', () => {
        senal?.removeEventListener('abort', cortar);
        fallo(new Error(`El hilo terminó sin ${orden}`));
      });
  });
}
