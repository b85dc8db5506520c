/** npm run ejemplo -- kiosco: a business that could be true. */
import { existsSync, renameSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { cargarConfig } from '#servidor/config.ts';
import { abrirBase } from '#servidor/db/conexion.ts';
import { correrMigraciones } from '#servidor/db/migraciones.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { esRubro, RUBROS_DISPONIBLES } from '#shared/rubros.ts';
import { leerOpciones } from '../scripts/opciones.ts';
import { llenarEjemplo } from './index.ts';

const USO = `Llena un negocio de ejemplo en datos-dev:
  npm run ejemplo -- RUBRO [--carpeta DIR] [--productos N] [--ventas N] [--semilla N]
Rubros: ${RUBROS_DISPONIBLES.join(', ')}`;

const { values, positionals } = leerOpciones(USO, {
  allowPositionals: true,
  options: {
    carpeta: { type: 'string' },
    productos: { type: 'string' },
    ventas: { type: 'string' },
    semilla: { type: 'string' },
  },
});
const [rubro] = positionals;
// salir never returns, so from here on the compiler takes rubro as a valid Rubro.
if (!esRubro(rubro)) salir(USO);

const carpeta = resolve(values.carpeta ?? `datos-dev/${rubro}`);
// Asked before anything is created or deleted, so a folder that already holds a business is left
// as it was.
if (existsSync(resolve(carpeta, 'tvl.db'))) salir(`En ${carpeta} ya hay una base. Elegí otra con --carpeta.`);

const opciones = {
  rubro,
  productos: numero('productos'),
  ventas: numero('ventas'),
  semilla: numero('semilla'),
};

// Under another name until it is whole: an interrupted run leaves no half-filled business behind.
const { archivoBase } = cargarConfig({ carpetaDatos: carpeta, modo: 'desarrollo' });
const enObra = `${archivoBase}.llenando`;
// What an interrupted run left goes first, with the two side files of SQLite, since an old log
// must not meet a new database. With force, a missing file is no error.
for (const resto of ['', '-wal', '-shm']) rmSync(enObra + resto, { force: true });
const db = abrirBase(enObra);
correrMigraciones(db);
const { comercio, personas, terminar } = llenarEjemplo(db, opciones);
// It still works on the database, so the lines that mark, close and rename have to wait for it.
await terminar();
// Nobody needs a copy of it every day.
guardarAjuste(db, 'base_de_ejemplo', true);
// Closing comes before the rename: the last connection to close brings what is in the -wal file
// into the main one, and only the main one is renamed.
db.close();
renameSync(enObra, archivoBase);

console.log(`
${comercio} está en ${carpeta}
Para abrirlo: TVL_DATOS=${JSON.stringify(carpeta)} npm start
Entran: ${personas.map(({ nombre, pin }) => `${nombre} (${pin})`).join(', ')}`);

/**
 * Undefined when the option is absent, so that llenarEjemplo applies its own default. Otherwise a
 * whole number from 1 to 9999999: "250" gives 250, while "0", "007", "1.5" and "-3" end the run
 * with a message.
 */
function numero(opcion: 'productos' | 'ventas' | 'semilla'): number | undefined {
  const escrito = values[opcion];
  if (escrito === undefined) return undefined;
  if (!/^[1-9]\d{0,6}$/.test(escrito)) salir(`--${opcion} lleva un número entero.`);
  return Number(escrito);
}

function salir(motivo: string): never {
  console.error(motivo);
  process.exit(1);
}
