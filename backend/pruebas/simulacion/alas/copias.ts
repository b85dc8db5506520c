/*
 * Makes a manual copy of a simulated shop's database on one run and, on the next, goes back to it
 * and demands that the compared rows are there again. What the database held is remembered beside
 * the copy, together with a way to reset whatever is kept outside the database. After going back,
 * the step may return once more through the copy labelled as taken before a restore, so both
 * directions go through the same check.
 */
import assert from 'node:assert/strict';
import { dirname, join } from 'node:path';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, filas, nombre, sql } from '#servidor/db/sql.ts';
import { type Copia, hacerCopia, listarCopias } from '#servidor/lib/copias/enEstaPc.ts';
import { restaurarCopia, SE_CONSERVAN } from '#servidor/lib/copias/restaurar.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { completarPermisosSumados } from '#servidor/lib/nucleo/permisosSumados.ts';
import type { Ala, Tienda } from '../ala.ts';
import { unaDeCada } from '../elegir.ts';

/** What going back to a copy must bring back. */
interface Momento {
  datos: ReturnType<typeof datosDe>;
  deLasTiendas: string[];
  volverAfuera(): void;
}

const ultimas = new WeakMap<Base, Momento & { copia: Copia }>();

export const COPIAS: Ala = {
  preparar(db) {
    guardarAjuste(db, 'copias_auto', { carpeta: join(dirname(db.name), 'copias') });
    completarPermisosSumados(db);
  },

  pasos: [
    {
      nombre: 'hacer una copia, o volver a la última',
      peso: 1,
      async hacer(tienda) {
        const { db, uno } = tienda;
        // Taken before anything else moves, because it serves either as what the new copy must
        // give back or as what the second restore must return to.
        const ahora = momento(tienda);
        const ultima = ultimas.get(db);
        if (!ultima) return ultimas.set(db, { ...ahora, copia: await hacerCopia(db, 'manual') });
        // Forgotten before the restore, so each copy is used once and the next run makes a new
        // one.
        ultimas.delete(db);
        await volver(db, ultima.copia, ultima);
        // Mostly the owner thinks better of it: the other steps need a shop that gets somewhere.
        if (!unaDeCada(uno, 3)) await volver(db, await resguardo(db), ahora);
      },
    },
  ],
};

const carpetas = (db: Base) => ({ carpetaCopias: dirname(db.name) });

const momento = ({ db, recordarAfuera }: Tienda): Momento => ({
  datos: datosDe(db),
  deLasTiendas: ventasOnline(db),
  volverAfuera: recordarAfuera(),
});

async function volver(
  db: Base,
  copia: Copia | undefined,
  { datos, deLasTiendas, volverAfuera }: Momento,
): Promise<void> {
  // Read before the restore: orders still in these two states must survive it even if the copy
  // lacks them. With A and B in the copy and B and C pending now, the list expected below is A, B,
  // C.
  const porDespachar = ventasOnline(db, sql`estado IN ('nueva', 'preparada')`);
  // A refusal of any kind becomes a failed assertion here.
  await restaurarCopia(db, carpetas(db), copia?.archivo, copia?.carpeta).catch(assert.ifError);
  // Memory kept outside the database has to go back too, or it would speak of sales that the
  // restored database doesn't have.
  volverAfuera();
  assert.deepEqual(datosDe(db), datos);
  assert.deepEqual(ventasOnline(db), [...new Set([...deLasTiendas, ...porDespachar])]);
}

const ventasOnline = (db: Base, cuales = sql`1`) =>
  columna<string>(db, sql`SELECT tienda || ' ' || ext_id FROM ventas_online WHERE ${cuales} ORDER BY id`);

async function resguardo(db: Base): Promise<Copia | undefined> {
  return (await listarCopias(db, carpetas(db))).find(({ motivo }) => motivo === 'antes-de-restaurar');
}

/**
 * Every row of every table, but for the settings and online orders that a restore keeps, its own mark, the reason why
 * a voucher waits, and what the stores are known to show.
 */
function datosDe(db: Base) {
  const tablas = columna<string>(
    db,
    sql`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'ventas_online%' ORDER BY name`,
  );
  return tablas.map((tabla) => ({
    tabla,
    filas: filas<Record<string, unknown>>(db, sql`SELECT * FROM ${nombre(tabla)}`)
      .filter(({ clave }) => tabla !== 'ajustes' || ![...SE_CONSERVAN, 'restaurada'].includes(String(clave)))
      .map((fila) =>
        tabla === 'comprobantes' && (fila.estado === 'pendiente' || fila.estado === 'rechazado')
          ? { ...fila, error: '', proximo_intento: '' }
          : fila,
      )
      .map((fila) =>
        tabla === 'tienda_publicaciones'
          ? { ...fila, ultimo_stock: null, ultimo_precio: null, actualizado: '' }
          : fila,
      ),
  }));
}
