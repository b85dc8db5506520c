/** Going back to a copy: all of it is made ready in a working file, and the live database changes in one step. */
import { chmod, copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Config } from '../../config.ts';
import { reemplazarAparte, revisar } from '../../db/aparte.ts';
import { dejarDeSeguir } from '../../db/cambios.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { borrarBases, rutaParcial } from '../../db/copias.ts';
import { correrMigraciones } from '../../db/migraciones.ts';
import { ejecutar, filas, lista, nombre, sql, transaccion, unir, type Valor } from '../../db/sql.ts';
import { retenerPendientes } from '../arca/cola.ts';
import { programarBusqueda } from '../catalogo/busqueda.ts';
import { olvidarPaginas } from '../enLinea/calcos/estado.ts';
import { AJUSTE_PENDIENTES } from '../enLinea/reportesDeError.ts';
import { avisosVigentes, olvidarLoMandado, repetirAvisos } from '../enLinea/tiendas/restaurada.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { campos, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario, esDiscoLleno } from '../nucleo/errores.ts';
import { completarPermisosSumados } from '../nucleo/permisosSumados.ts';
import { registro } from '../nucleo/registro.ts';
import { conModoRestaurando, marcarRestaurada, releerMarca } from '../nucleo/restaurando.ts';
import { AJUSTE_COPIAS, carpetaCopias, hallarCopia, turnoDeRestaurar } from './enEstaPc.ts';
import { AJUSTE_NUBE } from './nube/estado.ts';
import { sobreSellado } from './nube/sobre.ts';

type Carpetas = Pick<Config, 'carpetaCopias'>;

/** They tell how this PC stands today, and not how the shop stood. */
export const SE_CONSERVAN = [
  'rubro',
  AJUSTE_COPIAS,
  'rescate',
  AJUSTE_NUBE,
  'red_local',
  AJUSTE_PENDIENTES,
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
  if (!(await hallarCopia(carpeta, soloNombre, 'copias'))) {
    throw new ErrorUsuario('No encontramos esa copia.', 'Actualizá la lista y elegila de nuevo.');
  }
  const elegida = join(carpeta, soloNombre);
  const enObra = rutaEnObra(config);
  await sobreSellado(db);

  // From before the guard copy: a sale made during it would be in neither database.
  await conModoRestaurando(db, () =>
    turnoDeRestaurar(db, elegida, async (resguardar) => {
      try {
        await traer(elegida, enObra);
        await resguardar();
        await ponerEnUso(db, enObra, (copia) => conservar(db, copia));
      } finally {
        await borrarBases(enObra);
      }
    }),
  );
  registro.info(`Se restauró la copia ${soloNombre}`);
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
  releerMarca(db);
  programarBusqueda(db);
}

function conservar(viva: Base, copia: Base): void {
  for (const clave of SE_CONSERVAN) {
    const valor = siSeLee(() => leerAjuste(viva, clave));
    if (valor !== undefined) guardarAjuste(copia, clave, valor);
  }

  const puestos = siSeLee(() => filas<Record<string, Valor>>(viva, sql`SELECT * FROM puestos`)) ?? [];
  // A register that only the copy knows stays for the shifts that name it, but doesn't get in. Where none is known the
  // copy's are the shop's: this PC took the place of the main one, and they may have sales waiting for it.
  if (puestos.length > 0) ejecutar(copia, sql`UPDATE puestos SET activo = 0`);
  for (const puesto of puestos) {
    const columnas = unir(Object.keys(puesto).map(nombre), ', ');
    ejecutar(copia, sql`REPLACE INTO puestos (${columnas}) VALUES (${lista(Object.values(puesto))})`);
  }

  repetirAvisos(copia, siSeLee(() => avisosVigentes(viva, copia)) ?? []);
}

/** What a damaged database no longer gives can't be kept. */
function siSeLee<T>(leer: () => T): T | undefined {
  try {
    return leer();
  } catch (error) {
    if (String(campos(error).code).startsWith('SQLITE_CORRUPT')) return undefined;
    throw error;
  }
}
