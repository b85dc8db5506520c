/** The copy of the database on which a register sells while it has no connection. */
import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readdir, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { extraerAparte } from '../../db/aparte.ts';
import type { Base } from '../../db/conexion.ts';
import { borrarBases } from '../../db/copias.ts';
import { dato, nombre, sql } from '../../db/sql.ts';
import { Respuesta } from '../../rutas/router.ts';
import { ENCABEZADO_VERSION, TIPO_CIFRADO } from '../protocolo.ts';

const CAMBIAN = ['auditoria', 'ventas', 'movimientos_stock', 'caja_movimientos', 'cobros', 'cajas'];

/** Another one after every change that matters to a register: each of those adds a row to one of these tables. */
export function versionBase(db: Base): string {
  return CAMBIAN.map((tabla) => dato<number>(db, sql`SELECT MAX(id) FROM ${nombre(tabla)}`) ?? 0).join('.');
}

/**
 * Takes out the keys that selling doesn't need, and the mark of the last restore, which a register knows better. The
 * two tables are emptied and filled again, because a page that is only changed may keep old bytes between its rows.
 */
const SIN_SECRETOS = `
  CREATE TEMP TABLE ajustes_limpios AS SELECT * FROM ajustes
    WHERE clave NOT IN ('copias_nube', 'celular', 'calcos_vehiculos', 'preventa', 'arca_acceso', 'desbloqueo',
                        'restaurada');
  UPDATE ajustes_limpios SET valor = IIF(json_valid(valor), json_remove(valor, '$.huella', '$.clavePem'), 'null')
    WHERE clave IN ('rescate', 'arca');
  CREATE TEMP TABLE puestos_limpios AS SELECT * FROM puestos;
  UPDATE puestos_limpios SET clave = '';
  DELETE FROM ajustes;
  DELETE FROM puestos;
  DELETE FROM sesiones;
  INSERT INTO ajustes SELECT * FROM ajustes_limpios;
  INSERT INTO puestos SELECT * FROM puestos_limpios;`;

const PREFIJO = 'tvl-copia-caja-';

export function enviarCopia(db: Base): Respuesta {
  return new Respuesta(async (res) => {
    const archivo = join(tmpdir(), `${PREFIJO}${randomBytes(6).toString('hex')}.db`);
    const version = versionBase(db);
    await writeFile(archivo, '', { flag: 'wx', mode: 0o600 });
    try {
      await extraerAparte(db.name, archivo, SIN_SECRETOS);
      res.type(TIPO_CIFRADO).set(ENCABEZADO_VERSION, version);
      await pipeline(createReadStream(archivo), res, { end: false });
    } finally {
      await borrarBases(archivo);
    }
    res.end();
  });
}

/** The folder is everybody's: a file that was written to since a minute before this start may be another service's. */
const OLVIDADA_ANTES_DE = performance.timeOrigin - 60_000;

/** Those that a power cut left behind. It never fails: what can't be read is somebody else's. */
export async function borrarCopiasOlvidadas(): Promise<void> {
  const nombres = await readdir(tmpdir()).catch(() => []);
  for (const archivo of nombres.filter((n) => n.startsWith(PREFIJO)).map((n) => join(tmpdir(), n))) {
    const datos = await stat(archivo).catch(() => undefined);
    if (datos && datos.mtimeMs < OLVIDADA_ANTES_DE) await borrarBases(archivo);
  }
}
