import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';

/** The folder of backups and attachments. It names the files itself: nothing from outside becomes a path. */
export class Deposito {
  readonly carpeta: string;
  readonly #entrando: string;

  constructor(carpetaDatos: string) {
    this.carpeta = join(carpetaDatos, 'archivos');
    this.#entrando = join(carpetaDatos, 'entrando');
    // What was on its way when the process died.
    rmSync(this.#entrando, { recursive: true, force: true });
    for (const carpeta of [this.carpeta, this.#entrando]) mkdirSync(carpeta, { recursive: true });
  }

  /** `anotar` gets the file's name once it is whole on the disk. If either fails, nothing stays. */
  async recibir<T>(contenido: Readable, anotar: (archivo: string) => T): Promise<T> {
    const archivo = randomUUID();
    const provisorio = join(this.#entrando, archivo);
    try {
      await asentar(provisorio, contenido);
      await rename(provisorio, join(this.carpeta, archivo));
      // Windows can't open a folder, and keeps its names safe by itself.
      if (process.platform !== 'win32') await asentar(this.carpeta);
      return anotar(archivo);
    } catch (error) {
      await Promise.all([rm(provisorio, { force: true }), this.borrar(archivo)]);
      throw error;
    }
  }

  /** At the start: files that a power cut left without anybody who names them, or that it kept from being deleted. */
  limpiar(enUso: ReadonlySet<string>): void {
    for (const archivo of readdirSync(this.carpeta)) {
      if (!enUso.has(archivo)) rmSync(join(this.carpeta, archivo), { force: true });
    }
  }

  borrar(archivo: string): Promise<void> {
    return rm(join(this.carpeta, archivo), { force: true });
  }
}

/** Writes the content, if there is one, and waits until the disk itself has it. */
async function asentar(ruta: string, contenido?: Readable): Promise<void> {
  const abierto = await open(ruta, contenido ? 'wx' : 'r', 0o600);
  try {
    // A disk that fails must not take the connection with it: the caller is still to be told.
    if (contenido) await writeFile(abierto, contenido.iterator({ destroyOnReturn: false }));
    await abierto.sync();
  } finally {
    await abierto.close();
  }
}
