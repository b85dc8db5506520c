import { join } from 'node:path';
import type { Opciones } from './config.ts';
import { registro } from './lib/nucleo/registro.ts';
import { crearServidor } from './servidor.ts';

/** Runs the service as this process's whole work, until somebody stops it. Gives its address. */
export async function servir(opciones: Opciones): Promise<string> {
  const servidor = crearServidor(opciones);
  // This runs from a clone: what is tried out stays away from the person's real documents.
  process.env.TVL_DOCUMENTOS ||= join(servidor.config.carpetaDatos, 'documentos');
  let cierre: Promise<void> | undefined;
  const terminar = async (codigo: number) => {
    await (cierre ??= servidor.cerrar());
    process.exit(codigo);
  };
  // Whoever stops npm may be heard twice, and the second time mustn't cut off the close.
  for (const aviso of ['SIGTERM', 'SIGINT'] as const) process.on(aviso, () => terminar(0));
  try {
    return (await servidor.iniciar()).url;
  } catch (error) {
    registro.error('El servicio no pudo empezar a escuchar', error);
    return terminar(1);
  }
}
