/*
 * Checks the automatic numbers of customers and suppliers against the real migrations, with the
 * same cases for both tables. `baseCon` stops just before the migration that brings the numbers,
 * loads old rows, and then runs the rest, so both the numbering of existing rows and that of new
 * ones are exercised. The cases then insert codes by hand or leave them empty, and read all of
 * them back in order of id.
 */
import { describe, expect, it } from 'vitest';
import { abrirBase } from './conexion.ts';
import { herramientas } from './herramientas.ts';
import { MIGRACIONES } from './migraciones/indice.ts';
import { transaccion } from './sql.ts';

/**
 * Migrations before this position run on an empty table, and from it onwards on the loaded one.
 */
const LA_QUE_NUMERA = MIGRACIONES.findIndex((m) => m.id === '047-codigo-clientes-proveedores');

describe.each(['clientes', 'proveedores'] as const)('los números de %s', (tabla) => {
  /** A database from before there were numbers, with that many rows, brought up to date. */
  function baseCon(existentes: number) {
    const db = abrirBase(':memory:');
    const h = herramientas(db);
    for (const m of MIGRACIONES.slice(0, LA_QUE_NUMERA)) m.aplicar(db, h);
    const viejo = db.prepare(`INSERT INTO ${tabla} (nombre, creado, actualizado) VALUES ('ANA', '', '')`);
    transaccion(db, () => {
      for (let i = 0; i < existentes; i++) viejo.run();
    });
    // Without one transaction around them all, each statement of the migrations would commit on
    // its own.
    transaccion(db, () => {
      for (const m of MIGRACIONES.slice(LA_QUE_NUMERA)) m.aplicar(db, h);
    });

    const alta = db.prepare(
      `INSERT INTO ${tabla} (nombre, codigo, activo, creado, actualizado) VALUES ('EVA', ?, ?, '', '')`,
    );
    return {
      agregar: (codigo: string | null, activo = 1) => alta.run(codigo, activo),
      codigos: () => db.prepare<[], string>(`SELECT codigo FROM ${tabla} ORDER BY id`).pluck().all(),
    };
  }

  it('van a los que ya estaban, por orden de carga, y siguen con los nuevos', () => {
    const { agregar, codigos } = baseCon(3);
    // A null code and an empty one both ask for the next number.
    agregar(null);
    agregar('');
    expect(codigos()).toEqual(['1000', '1001', '1002', '1003', '1004']);
  });

  it.each([
    { aMano: [], siguen: ['1000', '1001'] },
    { aMano: ['1500', 'A-12', '0042', '1145678901'], siguen: ['1501', '1502'] },
    { aMano: ['0042', '12 3', '-50', '0000000077'], siguen: ['43', '44'] },
    { aMano: ['999999998'], siguen: ['999999999', '1000000000', '1000000001'] },
    { aMano: ['999999999', '1000000000'], siguen: ['1000000001', '1000000002'] },
  ])('después de $aMano siguen $siguen', ({ aMano, siguen }) => {
    // 1145678901 is passed over because it isn't below 1e9, so 1500 leads to 1501. '0000000077'
    // has ten digits and leading zeros, so it has no value, and '0042' leads to 43. Once 999999999
    // is in use the ceiling rises, and 1000000000 follows.
    const { agregar, codigos } = baseCon(0);
    // The codes of inactive rows are still in use, so the numbering has to go on after them.
    const dadoDeBaja = 0;
    for (const codigo of aMano) agregar(codigo, dadoDeBaja);
    for (const _ of siguen) agregar(null);
    expect(codigos()).toEqual([...aMano, ...siguen]);
  });

  it('no se hacen esperar con 20.000 cargados', () => {
    const { agregar, codigos } = baseCon(20_000);
    // This lifts the ceiling of the query to 1e18, so the timing covers the numbering beyond nine
    // digits.
    agregar('999999999');
    // The quickest of many, which neither another program nor this one's memory held up.
    const masRapida = (codigo: (vez: number) => string | null) =>
      Math.min(
        ...Array.from({ length: 1000 }, (_, vez) => {
          const inicio = performance.now();
          agregar(codigo(vez));
          return performance.now() - inicio;
        }),
      );
    const conCodigo = masRapida((vez) => `A-${vez}`);
    // Measured against inserts that bring their own code, so the limit doesn't depend on how fast
    // the PC is.
    expect(masRapida(() => null) / conCodigo).toBeLessThan(20);
    // 20,000 old rows, the one with 999999999 and twice 1000 timed ones, with no code repeated.
    expect(new Set(codigos()).size).toBe(22_001);
  });
});
