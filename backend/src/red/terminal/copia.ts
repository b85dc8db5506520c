import { existsSync, readFileSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Express } from 'express';
import { unirAlas } from '../../alas.ts';
import { armarApi } from '../../api.ts';
import type { Config } from '../../config.ts';
import { seguirCambios } from '../../db/cambios.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { cerrarLectoresDe } from '../../db/lectores.ts';
import { correrMigraciones, vieneDeUnaMasNueva } from '../../db/migraciones.ts';
import { antesDeEscribir } from '../../db/sql.ts';
import { registrarFacturacion } from '../../lib/arca/configuracion.ts';
import { programarBusqueda } from '../../lib/catalogo/busqueda.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { campos, textoONulo } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { escribirEntero } from '../../lib/nucleo/escribirEntero.ts';
import { completarPermisosSumados } from '../../lib/nucleo/permisosSumados.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { decirRechazo } from '../../lib/nucleo/rubro.ts';
import { Sesiones } from '../../lib/nucleo/sesiones.ts';
import type { TramoDeCopia } from '../protocolo.ts';
import {
  type AlDia,
  abrirObra,
  completarCopia,
  dejarElDiario,
  estaRota,
  hacerCopia,
  type Pedir,
  ponerAlDia,
  ultimaVarianteDe,
  vaciarElDiario,
} from './obra.ts';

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

/** The main PC's database as it was a moment ago, with the whole API over it. */
export class Copia {
  readonly #config: Config;
  readonly #archivo: string;
  /** One that is being made to take its place, which may take several days. */
  readonly #nueva: string;
  #meta: Meta;
  #abierta: CopiaAbierta | undefined;
  #version: string | null = null;
  #enUso = 0;
  #cambio: Promise<void> | undefined;
  #cerrada = false;
  #deUnaMasNueva = false;

  constructor(config: Config, carpeta: string) {
    this.#archivo = join(carpeta, 'tvl.db');
    this.#nueva = join(carpeta, 'nueva.db');
    this.#config = {
      ...config,
      archivoBase: this.#archivo,
      carpetaCopias: carpeta,
      urlServicio: null,
      urlsServicioRespaldo: [],
    };
    this.#meta = leerMeta(join(carpeta, 'copia.json'));
  }

  get meta(): Readonly<Meta> {
    return this.#meta;
  }

  /** The main PC has a later version than this register. */
  get deUnaMasNueva(): boolean {
    return this.#deUnaMasNueva;
  }

  existe(): boolean {
    return existsSync(this.#archivo);
  }

  /** The main PC's, while the copy is that and nothing else. Nobody knows that of one found at the start. */
  get version(): string | null {
    return this.#version;
  }

  /** Whatever its version says: it holds a sale that the main PC may never get, or the main PC has been restored. */
  marcarVencida(): void {
    this.#version = null;
  }

  anotarMeta(cambios: Partial<Meta>): void {
    this.#meta = { ...this.#meta, ...cambios };
    escribirEntero(join(this.#config.carpetaCopias, 'copia.json'), JSON.stringify(this.#meta));
  }

  /**
   * Runs `f` on the copy, if there is one. It waits for a swap in progress, and the next one waits for it. What is refused
   * there leaves with the shop's words, as from the API.
   */
  async usar<T>(f: (copia: CopiaAbierta | undefined) => T | Promise<T>): Promise<T> {
    while (this.#cambio) await this.#cambio.catch(() => {});
    this.#enUso++;
    let copia: CopiaAbierta | undefined;
    try {
      copia = this.#abrirCopia();
      return await f(copia);
    } catch (error) {
      throw copia && error instanceof ErrorUsuario ? decirRechazo(copia.db, error) : error;
    } finally {
      this.#enUso--;
    }
  }

  /**
   * Brings it to what the main PC has now. A copy that can't follow serves on until a new one is whole; `todaviaSirve`
   * says at the last moment whether that may take its place.
   */
  async renovar(pedir: Pedir, todaviaSirve: () => boolean, senal: AbortSignal): Promise<void> {
    const comienzo = existsSync(this.#nueva) ? undefined : await this.#seguir(pedir, senal);
    if (!comienzo && !existsSync(this.#nueva)) return;
    const alDia = await hacerCopia(this.#nueva, comienzo, pedir, senal);
    // Not for ever: sales may be waiting for the next check.
    for (let vueltas = 0; this.#enUso > 0 && vueltas < 250; vueltas++) await setTimeout(20);
    if (!alDia || this.#enUso > 0 || !todaviaSirve()) return;
    this.#cambio = this.#cambiar(alDia);
    await this.#cambio.finally(() => {
      this.#cambio = undefined;
    });
  }

  /** Gives the beginning of a new copy if there is none, or if it can't follow the main PC any more. */
  async #seguir(pedir: Pedir, senal: AbortSignal): Promise<TramoDeCopia | undefined> {
    let obra: Base | undefined;
    try {
      const copia = this.#abrirCopia();
      if (!copia) return await pedir({});
      obra = abrirObra(this.#archivo);
      // Whoever sells in the copy goes first: then the main PC is out of reach anyway.
      antesDeEscribir(copia.db, () => obra?.close());
      const hecha = await ponerAlDia(obra, pedir, senal);
      if (!hecha || !('pedida' in hecha)) return hecha;
      this.#notarAlDia(copia, hecha);
      await vaciarElDiario(obra, senal);
    } catch (error) {
      if (!estaRota(error)) throw error;
      registro.aviso('La copia de la PC principal se hace de nuevo', error);
      return pedir({});
    } finally {
      obra?.close();
    }
    return undefined;
  }

  #notarAlDia(copia: CopiaAbierta, { version, pedida }: AlDia): void {
    Object.assign(copia, { pedida, ultimaVariante: ultimaVarianteDe(copia.db) });
    this.#version = version;
    this.anotarMeta({ version, fecha: new Date().toISOString() });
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
  async #cambiar(alDia: AlDia): Promise<void> {
    this.#soltar();
    this.#juntarElDiario();
    for (const fin of ['-wal', '-shm']) await rm(this.#archivo + fin, { force: true });
    await rename(this.#nueva, this.#archivo);
    const copia = this.#abrirCopia();
    if (copia) this.#notarAlDia(copia, alDia);
  }

  /** A log that a power cut left is part of the old copy, which must stay whole until the new one has its name. */
  #juntarElDiario(): void {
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
    dejarElDiario(db);
    try {
      correrMigraciones(db);
      completarCopia(db);
      this.#deUnaMasNueva = vieneDeUnaMasNueva(db);
      unirAlas(db);
      completarPermisosSumados(db);
      registrarFacturacion(db, { desarrollo: config.modo === 'desarrollo' });
      programarBusqueda(db);
      seguirCambios(db);
      const sesiones = new Sesiones(db, config.secreto);
      this.#abierta = {
        db,
        sesiones,
        app: armarApi(db, config, sesiones),
        pedida: 0,
        ultimaVariante: ultimaVarianteDe(db),
      };
      return this.#abierta;
    } catch (error) {
      db.close();
      throw error;
    }
  }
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
