import { join } from 'node:path';
import Database from 'better-sqlite3';
import { tablasQueViajan } from '#servidor/db/cambios.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { sumasQueNoDan } from './sumas.ts';

/** What may differ: keys, which never leave the main PC, and when it last heard of each register. */
const LO_SUYO: Readonly<Record<string, string>> = {
  ajustes: `SELECT rowid, clave, actualizado FROM ajustes
            WHERE clave NOT IN ('copias_nube', 'celular', 'calcos_vehiculos', 'preventa', 'arca_acceso',
                                'desbloqueo', 'restaurada')`,
  puestos: 'SELECT id, nombre, creado, activo, confirmado FROM puestos',
};

/** The tables in which a register's copy isn't what the main PC has, with the first row that tells. */
export function diferenciasConLaCopia(principal: Base, carpetaDeLaCaja: string): string[] {
  const copia = new Database(join(carpetaDeLaCaja, 'copia-de-la-principal', 'tvl.db'), { readonly: true });
  try {
    const diferencias = tablasQueViajan(principal).flatMap((tabla) => {
      const consulta = `${LO_SUYO[tabla] ?? `SELECT rowid, * FROM ${tabla}`} ORDER BY 1`;
      const [aca, alla] = [principal, copia].map((db) =>
        db
          .prepare(consulta)
          .raw()
          .all()
          .map((fila) => JSON.stringify(fila)),
      );
      const i = Math.max(aca?.length ?? 0, alla?.length ?? 0);
      for (let n = 0; n < i; n++) {
        if (aca?.[n] !== alla?.[n]) return [`${tabla}: ${aca?.[n]} es ${alla?.[n]} en la copia`];
      }
      return [];
    });
    return [...diferencias, ...sumasQueNoDan(copia).map((fila) => JSON.stringify(fila))];
  } finally {
    copia.close();
  }
}
