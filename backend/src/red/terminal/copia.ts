import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate, setTimeout } from 'node:timers/promises';
import type { Express } from 'express';
import { unirAlas } from '../../alas.ts';
import { armarApi } from '../../api.ts';
import type { Config } from '../../config.ts';
import { revisar } from '../../db/aparte.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { borrarBases } from '../../db/copias.ts';
import { cerrarLectoresDe } from '../../db/lectores.ts';
import { correrMigraciones } from '../../db/migraciones.ts';
import { dato, sql } from '../../db/sql.ts';
import { registrarFacturacion } from '../../lib/arca/configuracion.ts';
import { programarBusqueda } from '../../lib/catalogo/busqueda.ts';
import { guardarAjuste, leerAjuste, leerJson } from '../../lib/nucleo/ajustes.ts';
import { campos, textoONulo } from '../../lib/nucleo/entrada.ts';
import { escribirEntero } from '../../lib/nucleo/escribirEntero.ts';
import { completarPermisosSumados } from '../../lib/nucleo/permisosSumados.ts';
import { Sesiones } from '../../lib/nucleo/sesiones.ts';

export interface CopiaAbierta {
  db: Base;
  app: Express;
  sesiones: Sesiones;
  /** When it was asked for, by `performance.now()`. It knows whatever the main PC did before. */
  pedida: number;
  /** Those after it were made in the copy, like a bike taken in part payment: at the main PC their ids are others'. */
  ultimaVariante: number;
}

/** `copia.json`. */
interface Meta {
  version: string | null;
  fecha: string | null;
  /** The main PC's mark of its last restore, as last heard. */
  restaurada?: string | undefined;
}

export interface Descarga {
  contenido: Buffer;
  version: string | null;
  pedida: number;
}

/** The main PC's database as it was a moment ago, with the whole API over it. */
export class Copia {
  readonly #config: Config;
  readonly #archivo: string;
  #meta: Meta;
  #abierta: CopiaAbierta | undefined;
  #pedida = 0;
  /** The main PC's version, while the copy is that and nothing else. Nobody knows that of one found at the start. */
  #igualA: string | null = null;
  #enUso = 0;
  #cambio: Promise<void> | undefined;
  #cerrada = false;

  constructor(config: Config, carpeta: string) {
    this.#archivo = join(carpeta, 'tvl.db');
    this.#config = {
      ...config,
      archivoBase: this.#archivo,
      carpetaCopias: carpeta,
      urlServicio: null,
      urlsServicioRespaldo: [],
    };
    this.#meta = leerMeta(this.#en('copia.json'));
    for (const nombre of readdirSync(carpeta)) {
      if (nombre.startsWith('bajando-')) rmSync(this.#en(nombre), { force: true });
    }
  }

  get meta(): Readonly<Meta> {
    return this.#meta;
  }

  existe(): boolean {
    return existsSync(this.#archivo);
  }

  estaAlDia(version: string): boolean {
    return this.#igualA === version;
  }

  /** Whatever its version says: it holds a sale that the main PC may never get, or the main PC has been restored. */
  marcarVencida(): void {
    this.#igualA = null;
  }

  anotarMeta(cambios: Partial<Meta>): void {
    this.#meta = { ...this.#meta, ...cambios };
    escribirEntero(this.#en('copia.json'), JSON.stringify(this.#meta));
  }

  /** Runs `f` on the copy, if there is one. It waits for a swap in progress, and the next one waits for it. */
  async usar<T>(f: (copia: CopiaAbierta | undefined) => T | Promise<T>): Promise<T> {
    while (this.#cambio) await this.#cambio.catch(() => {});
    this.#enUso++;
    try {
      return await f(this.#abrirCopia());
    } finally {
      this.#enUso--;
    }
  }

  /** Checks a download and swaps it in, unless `todaviaSirve` says no at the last moment. */
  async reemplazar(descarga: Descarga, todaviaSirve: () => boolean): Promise<void> {
    const bajada = this.#en(`bajando-${randomBytes(4).toString('hex')}.db`);
    try {
      await writeFile(bajada, descarga.contenido, { mode: 0o600, flush: true });
      if (!(await revisar(bajada))) throw new Error('La copia llegó dañada');
      // Not for ever: sales may be waiting for the next check.
      for (let vueltas = 0; this.#enUso > 0 && vueltas < 250; vueltas++) await setTimeout(20);
      if (this.#enUso > 0 || !todaviaSirve()) return;
      this.#cambio = this.#cambiarPor(bajada, descarga);
      await this.#cambio;
    } finally {
      this.#cambio = undefined;
      await borrarBases(bajada);
    }
  }

  /** For good: from now on there is no copy. */
  cerrar(): void {
    this.#cerrada = true;
    this.#soltar();
  }

  #soltar(): void {
    if (!this.#abierta) return;
    cerrarLectoresDe(this.#abierta.db);
    this.#abierta.db.close();
    this.#abierta = undefined;
  }

  /** Off the thread, since freeing a large file takes its time. Killed at any point, it leaves one copy or the other. */
  async #cambiarPor(bajada: string, { version, pedida }: Descarga): Promise<void> {
    this.#soltar();
    this.#vaciarElDiario();
    for (const fin of ['-wal', '-shm']) await rm(this.#archivo + fin, { force: true });
    await rename(bajada, this.#archivo);
    this.#pedida = pedida;
    this.anotarMeta({ version, fecha: new Date().toISOString() });
    // Both wait for the disk, and a scan shouldn't wait for both.
    await setImmediate();
    this.#abrirCopia();
    this.#igualA = version;
  }

  /** A log that a power cut left is part of the old copy, which must stay whole until the new one has its name. */
  #vaciarElDiario(): void {
    try {
      if (existsSync(`${this.#archivo}-wal`)) abrirBase(this.#archivo).close();
    } catch {
      // Then it is of no use anyway, and is about to be replaced.
    }
  }

  /** Nothing is registered for it that would call the tax agency or the online service. */
  #abrirCopia(): CopiaAbierta | undefined {
    if (this.#abierta || this.#cerrada || !this.existe()) return this.#abierta;
    const config = this.#config;
    const db = abrirBase(this.#archivo);
    try {
      correrMigraciones(db);
      unirAlas(db);
      completarPermisosSumados(db);
      registrarFacturacion(db, { desarrollo: config.modo === 'desarrollo' });
      programarBusqueda(db);
      const sesiones = new Sesiones(db, config.secreto);
      this.#abierta = {
        db,
        sesiones,
        app: armarApi(db, config, sesiones),
        pedida: this.#pedida,
        ultimaVariante: ultimaVarianteDe(db),
      };
      return this.#abierta;
    } catch (error) {
      db.close();
      throw error;
    }
  }

  #en(nombre: string): string {
    return join(this.#config.carpetaCopias, nombre);
  }
}

/** As it was when the copy was first opened. */
function ultimaVarianteDe(db: Base): number {
  const anotada = leerAjuste(db, 'ultima_variante_de_la_principal');
  if (typeof anotada === 'number') return anotada;
  const ultima = dato<number>(db, sql`SELECT MAX(id) FROM variantes`) ?? 0;
  guardarAjuste(db, 'ultima_variante_de_la_principal', ultima);
  return ultima;
}

function leerMeta(archivo: string): Meta {
  try {
    const { version, fecha, restaurada } = campos(leerJson(readFileSync(archivo, 'utf8')));
    return {
      version: textoONulo(version),
      fecha: textoONulo(fecha),
      restaurada: textoONulo(restaurada) ?? undefined,
    };
  } catch {
    return { version: null, fecha: null };
  }
}
