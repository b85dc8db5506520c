/*
 * Checks the undoing of audited changes against a real test database. A kind of change is
 * registered either with a description of its table, whose columns are put back from the recorded
 * state, or with a handler that reverses it in its own way. The tests then record changes with
 * `registrar` and undo them with `deshacer`, which refuses when the row has moved on, when the
 * change was already undone, or when its kind can't be undone. Registrations are shared by the
 * whole module, so each test kind has its own name.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { ultimoCambio } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../db/sql.ts';
import {
  type Deshacedor,
  deshacer,
  leerFila,
  listarActividad,
  registrar,
  registrarVueltas,
} from './auditoria.ts';
import { ErrorUsuario } from './errores.ts';
import { crearUsuario } from './usuarios.ts';

const CUALQUIERA = () => true;

// `columnaActivo` is what undoing a creation uses: the row is switched off instead of deleted.
registrarVueltas({
  nota: [
    CUALQUIERA,
    {
      nombreVisible: 'la nota',
      tabla: 'categorias',
      columnas: ['nombre', 'activo', 'actualizado'],
      columnaActivo: 'activo',
    },
  ],
});

/** A business with an owner (id 1) and one entity whose changes are audited. */
function preparar() {
  const db = baseDePrueba();
  crearUsuario(db, { nombre: 'Ana Gómez', pin: '1234', esDueno: true }, null);
  // `actualizado` starts as '0' so that `renombrar` can add 1 to it and leave a different value
  // after each change.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO categorias (nombre, creado, actualizado) VALUES ('UNO', '', '0')`,
  );
  registrar(db, {
    usuarioId: 1,
    accion: 'crear',
    entidad: 'nota',
    entidadId: id,
    descripcion: 'Creó UNO',
    despues: leerFila(db, 'nota', id),
  });
  return { db, id, creacion: ultimoCambio(db) };
}

/**
 * The row is read before and after the update inside one transaction, so the recorded states are
 * exactly those around this change.
 */
function renombrar(db: Base, id: number, nombre: string): number {
  return transaccion(db, () => {
    const antes = leerFila(db, 'nota', id);
    ejecutar(
      db,
      sql`UPDATE categorias SET nombre = ${nombre}, actualizado = actualizado + 1 WHERE id = ${id}`,
    );
    const despues = leerFila(db, 'nota', id);
    return registrar(db, {
      usuarioId: 1,
      accion: 'modificar',
      entidad: 'nota',
      entidadId: id,
      descripcion: `Cambió a ${nombre}`,
      antes,
      despues,
    });
  });
}

test('changes are undone from the newest back, each once, and a creation switches off', () => {
  const { db, id, creacion } = preparar();
  const aDos = renombrar(db, id, 'DOS');
  const aTres = renombrar(db, id, 'TRES');

  // The row says TRES, no longer the DOS that this change left, so undoing it would overwrite the
  // later change. Once TRES is undone the row matches again and the same call succeeds.
  expect(() => deshacer(db, aDos, 1)).toThrow('La nota se cambió después de esto.');
  expect(deshacer(db, aTres, 1).descripcion).toBe('Deshizo: Cambió a TRES');
  deshacer(db, aDos, 1);
  expect(leerFila(db, 'nota', id)).toMatchObject({ nombre: 'UNO', activo: 1 });
  expect(() => deshacer(db, aDos, 1)).toThrow('Ese cambio ya se deshizo.');

  // The creation has no earlier state to go back to, so the name stays and only `activo` drops to
  // 0.
  deshacer(db, creacion, 1);
  expect(leerFila(db, 'nota', id)).toMatchObject({ nombre: 'UNO', activo: 0 });
  // The newest entry is the last undo, which can't be undone itself. The three marked entries are
  // the creation and both renamings.
  const [deshecho, ...resto] = listarActividad(db);
  expect(deshecho).toMatchObject({ usuario: 'ANA GÓMEZ', accion: 'deshacer', sePuedeDeshacer: false });
  expect(resto.filter((a) => a.deshecha)).toHaveLength(3);
});

test('columns that the change did not know do not spoil its undo', () => {
  const { db, id } = preparar();
  const cambio = renombrar(db, id, 'DOS');
  // Imitates an entry recorded before the column existed. The column then changes in the row, and
  // the undo must compare only what the entry knows.
  ejecutar(
    db,
    sql`UPDATE auditoria SET despues = json_remove(despues, '$.actualizado') WHERE id = ${cambio}`,
  );
  ejecutar(db, sql`UPDATE categorias SET actualizado = 'otro' WHERE id = ${id}`);
  deshacer(db, cambio, 1);
  expect(leerFila(db, 'nota', id)).toMatchObject({ nombre: 'UNO' });
});

test('a handler reverses its own kind of change, and its refusal leaves nothing behind', () => {
  const { db, id } = preparar();
  // It writes first and refuses afterwards on purpose, so that the refusal has something to roll
  // back.
  const destachar: Deshacedor = (base, { antes, entidadId }) => {
    ejecutar(base, sql`UPDATE categorias SET nombre = ${JSON.stringify(antes)} WHERE id = ${entidadId}`);
    if (antes === 'no') throw new ErrorUsuario('No se puede deshacer: ya no.');
    return 'quedó como estaba';
  };
  registrarVueltas({ tachado: [CUALQUIERA, 'quedan', destachar] });
  const anotar = (antes: string) =>
    registrar(db, {
      usuarioId: null,
      accion: 'modificar',
      entidad: 'tachado',
      entidadId: id,
      descripcion: 'Tachó',
      antes,
    });

  // The text that the handler returns is added in brackets to the description of the undo.
  expect(deshacer(db, anotar('sí'), 1).descripcion).toBe('Deshizo: Tachó (quedó como estaba)');
  const filas = ultimoCambio(db);
  const rechazado = anotar('no');
  expect(() => deshacer(db, rechazado, 1)).toThrow('No se puede deshacer: ya no.');
  // The quotes come from `JSON.stringify` in the handler. The value is still that of the
  // successful undo, so the write of the refused one was rolled back.
  expect(leerFila(db, 'nota', id)).toMatchObject({ nombre: '"sí"' });
  // Only the entry made by `anotar('no')` was added; a refused undo leaves no entry of its own.
  expect(ultimoCambio(db)).toBe(filas + 1);
  // The first owner, whom nobody took on.
  expect(() => deshacer(db, 1, 1)).toThrow('Ese movimiento no se puede deshacer.');
  expect(() => deshacer(db, 999, 1)).toThrow('No encontramos ese cambio.');
});
