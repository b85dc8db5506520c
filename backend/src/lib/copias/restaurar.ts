/** Going back to a copy: all of it is made ready in a working file, and the live database changes in one step. */
import { chmod, copyFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import type { Config } from '../../config.ts';
import { reemplazarAparte, revisar } from '../../db/aparte.ts';
import { dejarDeSeguir } from '../../db/cambios.ts';
import { abrirBase, type Base, registrarFunciones } from '../../db/conexion.ts';
import { borrarBases, rutaParcial } from '../../db/copias.ts';
import { correrMigraciones } from '../../db/migraciones.ts';
import { columna, ejecutar, filas, lista, nombre, sql, transaccion, unir, type Valor } from '../../db/sql.ts';
import { retenerPendientes } from '../arca/cola.ts';
import { programarBusqueda } from '../catalogo/busqueda.ts';
import { PREVENTA } from '../distribucion/preventa/vinculos.ts';
import { olvidarPaginas } from '../enLinea/calcos/estado.ts';
import { CELULAR } from '../enLinea/celular/vinculos.ts';
import { AJUSTE_PENDIENTES } from '../enLinea/reportesDeError.ts';
import { avisosVigentes, olvidarLoMandado, repetirAvisos } from '../enLinea/tiendas/restaurada.ts';
import { AJUSTE_ADELANTADAS } from '../enLinea/tiendas/traer.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { datosApartados, estaDanada, olvidarDano } from '../nucleo/danos.ts';
import { campos, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario, esDiscoLleno, siSeLee } from '../nucleo/errores.ts';
import { completarPermisosSumados } from '../nucleo/permisosSumados.ts';
import { registro } from '../nucleo/registro.ts';
import { conModoRestaurando, marcarRestaurada, releerMarca } from '../nucleo/restaurando.ts';
import { estaVacia, rutaApartada } from './apartar.ts';
import { AJUSTE_COPIAS, carpetaCopias, hallarCopia, turnoDeRestaurar } from './enEstaPc.ts';
import { AJUSTE_NUBE } from './nube/estado.ts';
import { sobreSellado } from './nube/sobre.ts';

type Carpetas = Pick<Config, 'carpetaCopias'>;

/** "Varias cajas". */
const AJUSTE_RED = 'red_local';

/** They tell how this PC stands today, and not how the shop stood. */
export const SE_CONSERVAN = [
  'rubro',
  AJUSTE_COPIAS,
  'rescate',
  AJUSTE_NUBE,
  AJUSTE_RED,
  // The messages of a phone that the shop didn't know would be taken for nobody's.
  PREVENTA.ajuste,
  CELULAR.ajuste,
  AJUSTE_PENDIENTES,
  AJUSTE_ADELANTADAS,
  // The agency gives no other ticket for as long as this one lasts.
  'arca_acceso',
];

export async function restaurarCopia(
  db: Base,
  config: Carpetas,
  archivo: unknown,
  cual: unknown,
): Promise<void> {
  const carpeta = cual === 'programa' ? config.carpetaCopias : carpetaCopias(db);
  const soloNombre = textoONulo(archivo)?.split(/[\\/]/).at(-1) ?? '';
  await restaurarArchivo(db, config, join(carpeta, soloNombre));
}

/** `exigir` may refuse the copy once it has been found sound. */
export async function restaurarArchivo(
  db: Base,
  config: Carpetas,
  elegida: string,
  exigir?: (copia: Base) => void,
): Promise<void> {
  if (!(await hallarCopia(dirname(elegida), basename(elegida), 'copias'))) {
    throw new ErrorUsuario('No encontramos esa copia.', 'Actualizá la lista y elegila de nuevo.');
  }
  const enObra = rutaEnObra(config);
  await sobreSellado(db);

  // From before the guard copy: a sale made during it would be in neither database.
  await conModoRestaurando(db, () =>
    turnoDeRestaurar(db, elegida, async (resguardar) => {
      try {
        await traer(elegida, enObra);
        if (exigir) leerOtra(enObra, exigir);
        await guardarLoQueHay(db, resguardar);
        await ponerEnUso(db, enObra, (copia) =>
          conLoDeAntes(db, (antes) => antes && conservar(antes, copia)),
        );
      } finally {
        await borrarBases(enObra);
      }
    }),
  );
  registro.info(`Se restauró la copia ${basename(elegida)}`);
}

export const rutaEnObra = (config: Carpetas) => rutaParcial(config.carpetaCopias, 'restauracion');

/** The chosen file is only ever read, and once: what is checked is what will be restored. */
async function traer(elegida: string, enObra: string): Promise<void> {
  const danada = new ErrorUsuario('Esa copia está dañada y no se puede usar.', 'Probá con otra más vieja.');
  await borrarBases(enObra);
  await copyFile(elegida, enObra).catch((error) => {
    throw esDiscoLleno(error) ? error : danada;
  });
  await chmod(enObra, 0o600);
  if (!(await revisar(enObra))) throw danada;
}

/** In restore mode. Brings the working file up to date, lets `ajustar` write in it, and makes it the shop's data. */
export async function ponerEnUso(db: Base, enObra: string, ajustar: (copia: Base) => void): Promise<void> {
  const copia = abrirBase(enObra);
  try {
    correrMigraciones(copia);
    transaccion(copia, () => {
      ajustar(copia);
      completarPermisosSumados(copia);
      retenerPendientes(copia);
      olvidarPaginas(copia);
      olvidarLoMandado(copia);
      dejarDeSeguir(copia);
      marcarRestaurada(copia);
    });
    copia.pragma('journal_mode = DELETE');
  } finally {
    copia.close();
  }
  await reemplazarAparte(enObra, db.name);
  olvidarDano(db);
  releerMarca(db);
  programarBusqueda(db);
}

/** Damaged data are kept as they are, and not among the copies that one may go back to. */
async function guardarLoQueHay(db: Base, resguardar: () => Promise<unknown>): Promise<void> {
  if (siSeLee(() => datosApartados(db))) return;
  if (!estaDanada(db)) return void (await resguardar());
  const apartada = rutaApartada(db.name);
  for (const lateral of ['', '-wal']) await copyFile(db.name + lateral, apartada + lateral);
}

/** What this PC had: the live database, or the damaged one that it stands in for, if there is anything in that. */
export function conLoDeAntes(db: Base, usar: (antes: Base | undefined) => void): void {
  const apartada = siSeLee(() => datosApartados(db));
  if (!apartada) usar(db);
  else if (estaVacia(apartada)) usar(undefined);
  else leerOtra(apartada, usar);
}

function leerOtra(archivo: string, usar: (otra: Base) => void): void {
  const otra = new Database(archivo, { readonly: true });
  try {
    registrarFunciones(otra);
    usar(otra);
  } finally {
    otra.close();
  }
}

type Puesto = Record<string, Valor> & { id: number; clave: string };

function conservar(antes: Base, copia: Base): void {
  const puestos = siSeLee(() => filas<Puesto>(antes, sql`SELECT * FROM puestos`));
  const seAbre =
    campos(leerAjuste(copia, AJUSTE_RED)).activa === true && puestos && traeCajas(copia, puestos);
  for (const clave of SE_CONSERVAN) {
    const valor = siSeLee(() => leerAjuste(antes, clave));
    if (valor !== undefined) guardarAjuste(copia, clave, valor);
  }
  if (seAbre) guardarAjuste(copia, AJUSTE_RED, { activa: true });
  for (const puesto of puestos ?? []) conservarPuesto(copia, puesto);
  repetirAvisos(copia, siSeLee(() => avisosVigentes(antes, copia)) ?? []);
}

/**
 * Registers that this PC doesn't know were another one's, whose place it takes: they look for it, and may have sales
 * waiting. Only its key tells a register, since every PC gives out the same numbers.
 */
function traeCajas(copia: Base, conocidas: readonly Puesto[]): boolean {
  const claves = new Set(conocidas.map(({ clave }) => clave));
  return columna<string>(copia, sql`SELECT clave FROM puestos WHERE activo = 1`).some((c) => !claves.has(c));
}

/**
 * As it is today: one that was removed doesn't get in again. Where its number is another's in the copy, which has its
 * shifts under it, it has to be connected again.
 */
function conservarPuesto(copia: Base, puesto: Puesto): void {
  const columnas = unir(Object.keys(puesto).map(nombre), ', ');
  ejecutar(
    copia,
    sql`REPLACE INTO puestos (${columnas}) SELECT ${lista(Object.values(puesto))}
        WHERE NOT EXISTS (SELECT 1 FROM puestos WHERE id = ${puesto.id} AND clave <> ${puesto.clave})`,
  );
}
