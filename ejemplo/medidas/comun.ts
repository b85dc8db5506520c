import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { obtenerUsuario, type Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import { DIAS, llenarEjemplo } from '../index.ts';
import type { Local, Tamano } from './ala.ts';

/** The shop of whoever needs no other. */
export function supermercado({ productos, ventas }: Tamano): Local {
  return {
    nombre: `${productos}-${ventas}`,
    descripcion: `Un supermercado con ${productos} productos y ${ventas} ventas`,
    dias: DIAS,
    llenar: (db) => llenarEjemplo(db, { rubro: 'supermercado', productos, ventas }),
  };
}

export function duenoDe(db: Base): Usuario {
  const dueno = obtenerUsuario(db, 1);
  if (!dueno) throw new Error('El ejemplo no tiene dueño');
  return dueno;
}

export function codigosDe(db: Base): string[] {
  return columna<string>(db, sql`SELECT codigo FROM codigos WHERE activo = 1 ORDER BY id`);
}

/** Five articles, other ones each time. */
export function canastos(db: Base): (vez: number) => { varianteId: number; cantidad: number }[] {
  const variantes = columna<number>(
    db,
    sql`SELECT v.id FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.activo = 1 AND p.activo = 1 AND p.unidad = 'u' ORDER BY v.id`,
  );
  return (vez) => [0, 1, 2, 3, 4].map((i) => ({ varianteId: salteado(variantes, vez * 5 + i), cantidad: 1 }));
}

/** Another one each time, far from the last, so that no cache flatters. */
export function salteado<T>(lista: readonly T[], vez: number): T {
  const elegido = lista[(vez * 7919) % lista.length];
  if (elegido === undefined) throw new Error('No hay de dónde elegir');
  return elegido;
}

/** For floors: whole rows of a table by their ids, or by those of what they belong to. */
export function filasDe<Fila>(db: Base, tabla: string, columnaId = 'id'): (ids: readonly number[]) => Fila[] {
  const consulta = db.prepare<[string], Fila>(
    `SELECT * FROM ${tabla} WHERE ${columnaId} IN (SELECT value FROM json_each(?))`,
  );
  return (ids) => consulta.all(JSON.stringify(ids));
}

type Fila = Record<string, unknown>;

/** For floors: writes those rows again, with some columns changed, and gives their new ids. */
export function copiarFilas(db: Base, tabla: string, donde: string): (cambios: Fila) => (number | bigint)[] {
  const filas = db.prepare<[], Fila>(`SELECT * FROM ${tabla} WHERE ${donde}`).all();
  if (filas.length === 0) return () => [];
  const columnas = Object.keys(filas[0] ?? {}).filter((c) => c !== 'id');
  const insertar = db.prepare(
    `INSERT INTO ${tabla} (${columnas.join(', ')}) VALUES (${columnas.map((c) => `@${c}`).join(', ')})`,
  );
  return (cambios) => filas.map((f) => insertar.run({ ...f, ...cambios }).lastInsertRowid);
}
