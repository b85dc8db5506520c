/*
 * Keeps a throwaway shop in a temporary database file and runs single steps against it.
 * abrirTienda builds the file and replaces the clock, darPaso wraps the open shop in the tools
 * that a step receives, and cerrar undoes it all. The clock and pasarDias share one offset, so
 * days only pass when a step asks. Whoever opens a shop must close it, or the changed clock and
 * the folder stay behind.
 */
import assert from 'node:assert/strict';
import { closeSync, mkdtempSync, openSync, readSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { unirAlas } from '#servidor/alas.ts';
import { type Base, registrarFunciones } from '#servidor/db/conexion.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { conPuesto } from '#servidor/lib/nucleo/peticion.ts';
import { baseConDueno } from '../catalogo.ts';
import { cambiarReloj } from '../reloj.ts';
import { cerrarServicioSimulado } from '../servicioSimulado.ts';
import type { Paso, Tienda } from './ala.ts';
import { ALAS } from './alas/index.ts';
import type { Uno } from './elegir.ts';
import { loQueHay } from './orden.ts';
import { venderAlAzar } from './venta.ts';

/** A second work-station, with shifts of its own. */
const OTRA_CAJA = 7;

export interface TiendaAbierta {
  db: Base;
  /** Grows with each transaction that wrote something. */
  escrituras(): number;
  pasarDias(dias: number): void;
  cerrar(): Promise<void>;
}

/** An empty shop with every wing's settings. In a file, since its header counts the writes. */
export function abrirTienda(): TiendaAbierta {
  const carpeta = mkdtempSync(join(tmpdir(), 'simulacion-'));
  const archivo = join(carpeta, 'negocio.db');
  const db = crearBase(archivo);
  ejecutar(
    db,
    sql`INSERT INTO puestos (id, nombre, clave, creado) VALUES (${OTRA_CAJA}, 'Caja 2', '', '2026-01-01')`,
  );
  for (const ala of ALAS) ala.preparar?.(db);
  const contador = Buffer.alloc(4);
  const abierto = openSync(archivo, 'r');
  let adelanto = 0;
  // The function reads adelanto at each call, so pasarDias(2) moves the clock 172_800_000 ms on
  // without replacing it again.
  const devolverReloj = cambiarReloj((real) => real + adelanto);
  return {
    db,
    pasarDias(dias) {
      adelanto += dias * 86_400_000;
    },
    escrituras() {
      // Bytes 24 to 27 of a SQLite file are its change counter, big-endian. In WAL mode it would
      // not grow with each transaction.
      readSync(abierto, contador, 0, 4, 24);
      return contador.readUInt32BE();
    },
    async cerrar() {
      // The simulated service goes first, while its database is still open, and the folder last,
      // once nothing holds the file.
      await cerrarServicioSimulado(db);
      devolverReloj();
      closeSync(abierto);
      db.close();
      rmSync(carpeta, { recursive: true });
    },
  };
}

/** Somebody does it, mostly at the main PC. */
export function darPaso({ db, pasarDias }: TiendaAbierta, uno: Uno, paso: Paso): unknown {
  const tienda: Tienda = {
    db,
    uno,
    pasarDias,
    vender: (opciones) => venderAlAzar(tienda, opciones?.sinConexion),
    recordarAfuera() {
      const vueltas = ALAS.map((ala) => ala.recordarAfuera?.(db));
      return () => {
        for (const volver of vueltas) volver?.();
      };
    },
    idaYVuelta: (ida, vuelta) => idaYVuelta(db, ida, vuelta),
  };
  // One entry in four is the second work-station; null stands for the main PC.
  return conPuesto(uno([null, null, null, OTRA_CAJA]), () => paso.hacer(tienda));
}

/** Nobody misses it if the power goes. */
function crearBase(archivo: string): Base {
  writeFileSync(archivo, baseConDueno().serialize());
  const db = new Database(archivo);
  db.pragma('journal_mode = MEMORY');
  db.pragma('synchronous = OFF');
  db.pragma('foreign_keys = ON');
  registrarFunciones(db);
  unirAlas(db);
  return db;
}

function idaYVuelta(db: Base, ida: () => unknown, vuelta: () => unknown): void {
  const antes = loQueHay(db);
  ida();
  try {
    vuelta();
  } catch (error) {
    // A refusal on the way back becomes a plain Error, so it cannot pass for an ordinary refusal
    // of the step. One from ida goes out unchanged.
    throw error instanceof ErrorUsuario ? new Error(`Lo rechazó: ${error.message}`) : error;
  }
  assert.deepEqual(loQueHay(db), antes);
}
