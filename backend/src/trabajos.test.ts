/*
 * Checks which jobs each kind of PC runs by itself, and when. The scheduling functions are wrapped
 * so that the real timing logic runs on a fake clock, while the work is replaced by a note in
 * turnos. encender prepares a database on disk and builds a server over it; the tests then move
 * the clock by an hour and compare the notes. iniciar is not called, because the jobs are
 * scheduled as soon as the server is built.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { baseMigrada } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import type { Opciones } from './config.ts';
import { abrirBase } from './db/conexion.ts';
import { guardarAjuste } from './lib/nucleo/ajustes.ts';
import * as periodico from './lib/nucleo/periodico.ts';
import { conModoRestaurando } from './lib/nucleo/restaurando.ts';
import { guardarEnlace } from './red/terminal/enlace.ts';
import { Terminal } from './red/terminal/terminal.ts';
import { crearServidor } from './servidor.ts';

/** What the service does by itself, by the clock: the turns are real, the work in them is only noted. */

const turnos = new Map<string, number[]>();
let inicio = 0;

/**
 * Notes the seconds since inicio under the job's name: a turn 60,000 ms after the start adds 60.
 */
function anotar(trabajo: string): void {
  turnos.set(trabajo, [...(turnos.get(trabajo) ?? []), (Date.now() - inicio) / 1000]);
}

beforeEach(() => {
  turnos.clear();
  // The real functions are taken before the spies replace them. Calling them through periodico
  // inside a mock would call the mock again, without end.
  const { programarPeriodico, programarEnLinea } = periodico;
  vi.spyOn(periodico, 'programarPeriodico').mockImplementation((db, horario) =>
    programarPeriodico(db, horario, () => anotar(horario.nombre)),
  );
  vi.spyOn(periodico, 'programarEnLinea').mockImplementation((db, horario) =>
    programarEnLinea(db, horario, () => anotar(horario.nombre)),
  );
  // Just the clock and the timers are faked; the rest of Node's scheduling stays real, so file
  // work and promises still finish.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  inicio = Date.now();
  // Vitest runs a function returned by beforeEach after the test, which brings the real clock
  // back.
  return () => void vi.useRealTimers();
});

/**
 * Timers due exactly at the end also fire, so a turn at 3600 seconds falls within the first hour.
 */
const pasaUnaHora = () => vi.advanceTimersByTimeAsync(3_600_000);

/**
 * The example mark and the link to a main PC are written before the server is built, since it
 * reads them while it is being set up. The database is closed in between, so the server opens the
 * file by itself.
 */
function encender(opciones: Opciones = {}, { deEjemplo = false, esCaja = false } = {}) {
  const carpetaDatos = carpetaDePrueba();
  const archivo = join(carpetaDatos, 'tvl.db');
  writeFileSync(archivo, baseMigrada());
  const db = abrirBase(archivo);
  guardarAjuste(db, 'base_de_ejemplo', deEjemplo);
  db.close();
  if (esCaja) {
    const enlace = {
      direccion: '127.0.0.1',
      puerto: 1,
      puestoId: 2,
      clave: 'ab'.repeat(32),
      nombre: 'Caja 2',
    };
    guardarEnlace(
      { carpetaDatos },
      { ...enlace, comercio: '', equipo: '', conectada: '', verificacion: null },
    );
  }
  // The given options come last, so a row can replace the address of the online service with null.
  const servidor = crearServidor({ carpetaDatos, urlServicio: 'http://127.0.0.1:1', ...opciones });
  // Closes the server even when an expectation fails. The first test also closes it by hand, so
  // there cerrar runs twice.
  onTestFinished(() => servidor.cerrar());
  return servidor;
}

/** The seconds from the start to the first turn, and to the second. */
const PRECIOS = { 'el fin de las liquidaciones': [1, 60] };
const COPIAS = { 'la copia diaria': [20, 3600] };
const FACTURAS = { 'el envío de las facturas': [60, 120] };
const EN_LINEA = {
  'la copia en la nube': [180, 3600],
  'el envío de reportes y sugerencias': [180, 3600],
  'el envío al celular': [60, 300],
  'la búsqueda de pedidos': [45, 60],
  'el envío de los catálogos': [45, 300],
  'el envío de los calcos': [60, 600],
  'la búsqueda de ventas online': [60, 120],
  'la puesta al día de las tiendas': [50, 120],
  'la revisión de los cobros abiertos': [5, 60],
};

test.each<[string, Parameters<typeof encender>, Record<string, number[]>]>([
  ['a main PC', [], { ...PRECIOS, ...COPIAS, ...EN_LINEA, ...FACTURAS }],
  ['an example business', [{}, { deEjemplo: true }], { ...PRECIOS, ...EN_LINEA, ...FACTURAS }],
  ['a PC without backups', [{ sinCopiasAutomaticas: true }], { ...PRECIOS, ...EN_LINEA, ...FACTURAS }],
  [
    'a PC without automatic online work',
    [{ sinServicioAutomatico: true }],
    { ...PRECIOS, ...COPIAS, ...FACTURAS },
  ],
  ['a PC without an online service', [{ urlServicio: null }], { ...PRECIOS, ...COPIAS, ...FACTURAS }],
  ['a connected register', [{}, { esCaja: true }], { 'la revisión de la principal': [0.2, 5] }],
])('what runs by itself on %s, until it stops', async (_, [opciones, pc], esperados) => {
  // The connected register's check is noted instead of done, as there is no main PC behind its
  // link.
  vi.spyOn(Terminal.prototype, 'revisar').mockImplementation(async () =>
    anotar('la revisión de la principal'),
  );
  const servidor = encender(opciones, pc);
  await pasaUnaHora();
  // Keeps the first two turns of each job: one at 60, 120, 180 and so on becomes [60, 120]. The
  // whole object is compared, so a job that should not run fails the test as much as one that is
  // missing.
  const primeros = Array.from(turnos, ([trabajo, cuando]) => [trabajo, cuando.slice(0, 2)]);
  expect(Object.fromEntries(primeros)).toEqual(esperados);

  await servidor.cerrar();
  expect(vi.getTimerCount()).toBe(0);
});

test('no job has a turn while a backup is being restored, and each goes on afterwards', async () => {
  const { db } = encender();
  await pasaUnaHora();
  const trabajos = [...turnos.keys()];
  turnos.clear();
  // The hour passes inside the restoring mode. An hour is enough to tell, because no job waits
  // longer than that between turns.
  await conModoRestaurando(db, pasaUnaHora);
  expect([...turnos.keys()]).toEqual([]);
  await pasaUnaHora();
  expect([...turnos.keys()].sort()).toEqual(trabajos.sort());
});
