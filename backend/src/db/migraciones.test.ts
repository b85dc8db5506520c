/*
 * These tests run the real migrations on databases in memory and compare what is left. Most stop
 * at an earlier point of the list, insert rows in the shape the tables had then, and let
 * `correrMigraciones` do the rest. What is inserted therefore has to fit the schema of that stop
 * and not the current one. The later tests look at the runner itself: when it copies, what a
 * failure undoes and which names it refuses. They share `db` and `carpeta`, made anew for each
 * test.
 */
import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { abrirBase, type Base } from './conexion.ts';
import { herramientas, type Migracion } from './herramientas.ts';
import { MIGRACIONES } from './migraciones/indice.ts';
import { correrMigraciones } from './migraciones.ts';
import { columna, dato, filas, nombre, sql } from './sql.ts';

const IDS = MIGRACIONES.map((m) => m.id);
/**
 * Counts positions and doesn't look at ids: '013' becomes 13 and gives the first thirteen. It
 * holds only while the numbers in the list have no gaps and follow its order.
 */
const hasta = (numero: string) => MIGRACIONES.slice(0, Number(numero));

let carpeta: string;
let db: Base;

beforeEach(() => {
  carpeta = mkdtempSync(join(tmpdir(), 'migraciones-'));
  db = abrirBase(':memory:');
});

afterEach(() => {
  // A failed test gets here too, so its fixed clock doesn't pass to the next one.
  vi.useRealTimers();
  db.close();
  rmSync(carpeta, { recursive: true });
});

describe('a file of any earlier version', () => {
  // The body of a `describe` runs while tests are being collected, before any `beforeEach`, so
  // `db` doesn't exist yet and this needs a database of its own.
  const nueva = abrirBase(':memory:');
  correrMigraciones(nueva);
  const esquemaNuevo = esquema(nueva);
  nueva.close();

  test.each(['001', '006', '013', '019', '033', '046'])(
    'from %s ends with the schema of a new one',
    (numero) => {
      // From '006' the first run applies six, and the second must report exactly the others, from
      // the seventh on. A column added in another order also fails here, since the text of each
      // table is compared.
      correrMigraciones(db, null, hasta(numero));
      expect(correrMigraciones(db).aplicadas).toEqual(IDS.slice(Number(numero)));
      expect(esquema(db)).toEqual(esquemaNuevo);
    },
  );
});

test('a shop in use comes through every version with what it had', () => {
  correrMigraciones(db, null, hasta('006'));
  // Each product shows one case for the quick keys: pan has its first variant inactive, Leche is
  // plain, Agua has no key and Hielo is inactive. The margin is changed from its default to see
  // that no later default overwrites it.
  db.exec(`
    INSERT INTO usuarios (nombre, pin_hash, creado, actualizado) VALUES ('ANA', 'x', '', '');
    UPDATE ajustes SET valor = '35' WHERE clave = 'margen_minimo';
    INSERT INTO productos (id, nombre, tecla_rapida, activo, creado, actualizado) VALUES
      (1, 'pan', 1, 1, '', ''), (2, 'Leche', 1, 1, '', ''),
      (3, 'Agua', 0, 1, '', ''), (4, 'Hielo', 1, 0, '', '');
    INSERT INTO variantes (id, producto_id, activo, creado, actualizado) VALUES
      (10, 1, 0, '', ''), (11, 1, 1, '', ''), (12, 1, 1, '', ''),
      (20, 2, 1, '', ''), (30, 3, 1, '', ''), (40, 4, 1, '', '');
    INSERT INTO ventas (id, numero, fecha, subtotal_centavos, total_centavos) VALUES (7, 1, '', 100, 100)`);

  correrMigraciones(db, null, hasta('035'));
  // One deposit was collected with sale 7 and the other is still set aside, so only the item of
  // the first can be given a sale.
  db.exec(`
    INSERT INTO clientes (id, nombre, creado, actualizado) VALUES (1, 'EVA', '', ''), (2, 'LUIS', '', '');
    INSERT INTO senas (id, cliente, fecha, vence, total_centavos, estado, venta_id) VALUES
      (1, 'EVA', '', '', 100, 'retirada', 7), (2, 'LUIS', '', '', 100, 'apartada', NULL);
    INSERT INTO sena_items (sena_id, variante_id, nombre, cantidad, precio_centavos) VALUES
      (1, 11, 'pan', 1, 100), (2, 11, 'pan', 1, 100)`);

  correrMigraciones(db, null, hasta('045'));
  // The two orders differ in `hoja_id` alone: the one on a sheet must end as 'preparado', the
  // other as 'armar'. The search text has measures written together, and its rowid is that of
  // Agua.
  db.exec(`
    INSERT INTO pedidos (numero, fecha, cliente_id, entrega, hoja_id, creado, actualizado) VALUES
      (1, '', 1, '', 1, '', ''), (2, '', 1, '', NULL, '', '');
    INSERT INTO productos_busqueda (rowid, texto) VALUES (3, 'tornillo fix 4x40 m8 7791')`);

  correrMigraciones(db, null, hasta('081'));
  // Agua was priced at a cost of 700, and is bought from the second of two.
  db.exec(`
    INSERT INTO proveedores (id, nombre, creado, actualizado) VALUES (1, 'Sur', '', ''), (2, 'Norte', '', '');
    UPDATE productos SET costo_centavos = 900, precio_actualizado = '2026-01-02' WHERE id = 3;
    INSERT INTO compras (id, numero, estado, fecha, recibida, creado, proveedor_id) VALUES
      (1, 1, 'recibida', '', '2026-01-01', '', 1), (2, 2, 'recibida', '', '2026-01-03', '', 1),
      (3, 3, 'recibida', '', '2026-01-04', '', 2);
    INSERT INTO compra_items (compra_id, variante_id, producto_id, nombre, cantidad, costo_centavos, costo_anterior_centavos)
      VALUES (1, 30, 3, '', 1, 700, 500), (2, 30, 3, '', 1, 800, 700), (3, 30, 3, '', 1, 900, 800);
    INSERT INTO auditoria (fecha, accion, entidad, entidad_id, descripcion, antes) VALUES
      ('', 'crear', 'compra', 3, '', '{"proveedorDado":{"proveedorId":2,"productos":[3]}}')`);

  correrMigraciones(db);

  // The price dates from January 2, after the purchase received on the 1st at 700 and before the
  // one of the 3rd at 800. So 700 is the cost behind it, although the product now costs 900. The
  // supplier is that of purchase 3, the one its audit entry names.
  const agua = sql`SELECT proveedor_id, proveedor_de_compra, costo_del_precio FROM productos WHERE id = 3`;
  expect(filas(db, agua)).toEqual([{ proveedor_id: 2, proveedor_de_compra: 2, costo_del_precio: 700 }]);
  expect(ajuste('margen_minimo')).toBe(35);
  // Pan gives 11, since 10 is inactive, and Leche gives 20. Leche goes first although its product
  // id is higher; Agua and Hielo give nothing.
  expect(ajuste('teclas_rapidas')).toEqual([20, 11]);
  expect(ajuste('novedades_vistas')).toBe('1.24.0');
  expect(columna(db, sql`SELECT retirado_venta_id FROM sena_items ORDER BY id`)).toEqual([7, null]);
  expect(columna(db, sql`SELECT estado FROM pedidos ORDER BY id`)).toEqual(['preparado', 'armar']);
  // '4x40' and 'm8' are split between digits and letters, while '7791' stays whole. The last word
  // is the supplier of Agua.
  expect(columna(db, sql`SELECT texto FROM productos_busqueda`)).toEqual([
    'tornillo fix 4 x 40 m 8 7791 norte',
  ]);

  // Applied again, every step finds its own effect and leaves it alone.
  const antes = contenido(db);
  // With the ledger empty, every migration is pending again on a database that already has all of
  // them. `contenido` leaves the rows of this table out, because their times of application differ
  // between runs.
  db.exec('DELETE FROM _migraciones');
  correrMigraciones(db);
  expect(contenido(db)).toEqual(antes);
});

test('an older ledger keeps its losses, and an undo still finds them', () => {
  correrMigraciones(db, null, hasta('055'));
  // Movements come in pairs that look alike, where one is a loss and the other isn't. Number 1 has
  // a reason that begins like an undo but was never undone; 2 was undone by 3. Number 4 only
  // turned stock into remnants. Of the discarded remnants, 5 was undone by 7 and 6 stands. Import
  // 2 was undone and import 1 wasn't. Count 1 was applied, undone and applied again, which leaves
  // 12 and not 10.
  db.exec(`
    INSERT INTO productos (id, nombre, creado, actualizado) VALUES (1, 'Cable', '', '');
    INSERT INTO variantes (id, producto_id, creado, actualizado) VALUES (1, 1, '', '');
    INSERT INTO ventas (id, numero, fecha, subtotal_centavos, total_centavos, estado) VALUES
      (1, 1, '', 0, 0, 'cerrada'), (2, 2, '', 0, 0, 'anulada');
    INSERT INTO movimientos_stock
      (id, tipo, cantidad, motivo, referencia, variante_id, fecha, stock_resultante) VALUES
      (1, 'ajuste', -3, 'Deshacer no se pudo', NULL, 1, '', 0),
      (2, 'ajuste', -9, 'Mal contado', NULL, 1, '', 0),
      (3, 'ajuste', 9, 'Deshacer ajuste', NULL, 1, '', 0),
      (4, 'ajuste', -5, 'Pasó a retazos (5 m)', NULL, 1, '', 0),
      (5, 'ajuste', -6, 'Retazo dado de baja (6 m)', NULL, 1, '', 0),
      (6, 'ajuste', -7, 'Retazo dado de baja (7 m)', NULL, 1, '', 0),
      (7, 'ajuste', 6, 'Deshacer retazo', NULL, 1, '', 0),
      (8, 'ajuste', -4, 'Importación de stock.xlsx', 'importacion:1', 1, '', 0),
      (9, 'ajuste', -4, 'Importación de stock.xlsx', 'importacion:2', 1, '', 0),
      (10, 'recuento', -2, 'Recuento: Todo el local', 'recuento:1', 1, '', 0),
      (11, 'recuento', 2, 'Deshacer recuento', 'recuento:1', 1, '', 0),
      (12, 'recuento', -1, 'Recuento: Todo el local', 'recuento:1', 1, '', 0),
      (13, 'perdida', -1, 'Roto: devolución en la venta N.º 1', 'venta:1', 1, '', 0),
      (14, 'perdida', -1, 'Roto: devolución en la venta N.º 2', 'venta:2', 1, '', 0);
    INSERT INTO auditoria (id, accion, entidad, entidad_id, antes, deshecha_por, fecha, descripcion) VALUES
      (1, 'modificar', 'ajuste_stock', 1, NULL, NULL, '', ''),
      (3, 'deshacer', 'ajuste_stock', 2, NULL, NULL, '', ''),
      (2, 'modificar', 'ajuste_stock', 2, NULL, 3, '', ''),
      (4, 'modificar', 'retazo', 1, '{"variante":1,"cantidad":5,"retazos":8}', NULL, '', ''),
      (7, 'deshacer', 'retazo', 1, NULL, NULL, '', ''),
      (5, 'modificar', 'retazo', 1, '{"variante":1,"cantidad":6,"retazos":null}', 7, '', ''),
      (6, 'modificar', 'retazo', 1, '{"variante":1,"cantidad":7,"retazos":null}', NULL, '', ''),
      (8, 'deshacer', 'importacion', 2, NULL, NULL, '', ''),
      (9, 'deshacer', 'recuento', 1, NULL, NULL, '', '')`);

  correrMigraciones(db);
  expect(columna(db, sql`SELECT movimiento_id FROM perdidas WHERE activo = 1`)).toEqual([1, 6, 8, 12, 13]);
  // Sale 2 is void, so the loss from its return is kept but inactive; sale 1 is closed and its
  // loss, movement 13, counts.
  expect(columna(db, sql`SELECT referencia FROM perdidas WHERE activo = 0`)).toEqual(['venta:2']);
  // Entries 5 and 6 are tied to the movements of -6 and -7, which match their quantities. Entry 4
  // made remnants and entry 7 is itself an undo, so neither gets a movement.
  expect(columna(db, sql`SELECT antes ->> 'movimientoId' FROM auditoria WHERE entidad = 'retazo'`)).toEqual([
    null,
    5,
    6,
    null,
  ]);
});

test('what was said of a stock in an earlier version still stands, less what was taken back', () => {
  correrMigraciones(db, null, hasta('085'));
  // Variant 1 has an item in count 1 with the time its counting began; variant 2 has a movement
  // from that count but no item. Count 2 is still open. Adjustment 4 was undone by 5, and 9 is a
  // breakage, which says nothing of how much there is.
  db.exec(`
    INSERT INTO productos (id, nombre, creado, actualizado) VALUES (1, 'Cable', '', '');
    INSERT INTO variantes (id, producto_id, creado, actualizado) VALUES (1, 1, '', ''), (2, 1, '', '');
    INSERT INTO recuentos (id, nombre, estado, creado, cerrado) VALUES
      (1, 'Todo', 'aplicado', '2026-01-05', '2026-01-07'), (2, 'Otro', 'abierto', '2026-01-08', NULL);
    INSERT INTO recuento_items (recuento_id, variante_id, contado, actualizado, empezado) VALUES
      (1, 1, 4, '', '2026-01-06'), (2, 1, 4, '', '2026-01-09');
    INSERT INTO movimientos_stock
      (id, tipo, cantidad, stock_resultante, motivo, referencia, variante_id, fecha, ocurrio) VALUES
      (1, 'inicial', 9, 9, 'Stock inicial', NULL, 1, '2026-01-01', NULL),
      (2, 'compra', 9, 18, 'Compra', 'compra:1', 1, '2026-01-02', NULL),
      (3, 'ajuste', -8, 10, 'Lo conté', NULL, 1, '2026-01-03', NULL),
      (4, 'ajuste', -5, 5, 'Mal contado', NULL, 1, '2026-01-04', NULL),
      (5, 'ajuste', 5, 10, 'Deshacer ajuste', 'ajuste:4', 1, '2026-01-04', '2026-01-04'),
      (6, 'recuento', -6, 4, 'Recuento: Todo', 'recuento:1', 1, '2026-01-07', NULL),
      (7, 'recuento', -2, 0, 'Recuento: Todo', 'recuento:1', 2, '2026-01-07', NULL),
      (8, 'ajuste', 3, 7, 'Importación de a.xlsx', 'importacion:1', 1, '2026-01-08', NULL),
      (9, 'ajuste', -1, 6, 'Rotura', NULL, 1, '2026-01-08', NULL),
      (10, 'ajuste', 2, 2, 'Ya tiene su talle o color', 'producto:1', 2, '2026-01-08', NULL);
    INSERT INTO auditoria (id, accion, entidad, entidad_id, deshecha_por, fecha, descripcion) VALUES
      (1, 'modificar', 'ajuste_stock', 3, NULL, '', ''), (3, 'deshacer', 'ajuste_stock', 4, NULL, '', ''),
      (2, 'modificar', 'ajuste_stock', 4, 3, '', ''), (4, 'modificar', 'ajuste_stock', 9, NULL, '', '');
    INSERT INTO auditoria (accion, entidad, fecha, descripcion, antes) VALUES
      ('modificar', 'producto', '', '', '{"seguidos":[{"movimientos":[1,10],"empezo":1},{"movimientos":[]}]}'),
      ('crear', 'importacion', '', '', '{"seguidos":{"1":[{"movimientos":[8]}]}}')`);
  correrMigraciones(db);
  // The count of variant 1 takes the moment it began, January 6, and not the 7th, when it was
  // applied. Variant 2 has no such moment, so it takes the movement's date and `visto` is 0. The
  // purchase, the undone pair, the breakage, movement 10 and the open count leave no row. In the
  // audit, movements 1 and 8 leave their lists and come back as rows 1 and 5 of `dichos`; 10 stays
  // where it was.
  expect(
    filas(
      db,
      sql`SELECT concat_ws(' ', variante_id, instante, tipo, referencia, visto) AS d FROM dichos ORDER BY id`,
    ),
  ).toEqual([
    { d: '1 2026-01-01 inicial ajuste:1 1' },
    { d: '1 2026-01-03 ajuste ajuste:3 1' },
    { d: '1 2026-01-06 recuento recuento:1 1' },
    { d: '2 2026-01-07 recuento recuento:1 0' },
    { d: '1 2026-01-08 ajuste importacion:1 1' },
  ]);
  // Whoever undoes the change by which it was said takes that back, too.
  expect(columna(db, sql`SELECT antes FROM auditoria WHERE antes IS NOT NULL ORDER BY id`)).toEqual([
    '{"seguidos":[{"movimientos":[10],"empezo":1,"dichos":[1]},{"movimientos":[],"dichos":[]}]}',
    '{"seguidos":{"1":[{"movimientos":[],"dichos":[5]}]}}',
  ]);
});

test('a pack that stayed behind costs what its units do since they were bought, and so does a box of them', () => {
  correrMigraciones(db, null, hasta('055'));
  // The can was bought in February at 1440. Pack was last bought in January, before that; Pack
  // nuevo in March, after it; A mano was never bought. Caja holds four of Pack and has no cost
  // given.
  db.exec(`
    INSERT INTO productos (id, nombre, costo_centavos, creado, actualizado) VALUES (1, 'Lata', 1440, '', '');
    INSERT INTO variantes (id, producto_id, creado, actualizado) VALUES (1, 1, '', '');
    INSERT INTO productos
      (id, nombre, costo_centavos, pack_variante_id, pack_cantidad, creado, actualizado) VALUES
      (2, 'Pack', 6000, 1, 6, '', ''), (3, 'Pack nuevo', 9000, 1, 6, '', ''), (4, 'A mano', 5500, 1, 6, '', '');
    INSERT INTO variantes (id, producto_id, creado, actualizado) VALUES (2, 2, '', '');
    INSERT INTO productos (id, nombre, pack_variante_id, pack_cantidad, creado, actualizado) VALUES
      (5, 'Caja', 2, 4, '', '');
    INSERT INTO compras (id, numero, fecha, creado, recibida) VALUES
      (1, 1, '', '', '2026-01'), (2, 2, '', '', '2026-02'), (3, 3, '', '', '2026-03');
    INSERT INTO compra_items (compra_id, producto_id, variante_id, nombre, cantidad, costo_centavos) VALUES
      (1, 2, 2, '', 1, 6000), (2, 1, 1, '', 1, 1440), (3, 3, 1, '', 1, 9000)`);
  correrMigraciones(db);
  // Pack and A mano become 6 × 1440 = 8640, and Pack nuevo keeps its 9000. Caja is 4 × 8640 =
  // 34,560, so Pack has to be worked out before it: from the old 6000 it would be 24,000.
  expect(columna(db, sql`SELECT costo_centavos FROM productos ORDER BY id`)).toEqual([
    1440, 8640, 9000, 8640, 34_560,
  ]);
});

test("a supplier's list whose currency was of no use is read by it from now on, and apart from their invoices", () => {
  correrMigraciones(db, null, hasta('088'));
  // The first format left its 'Moneda' column unused, the second has a quantity as an invoice
  // does, and the third isn't JSON.
  db.exec(`
    INSERT INTO proveedores (id, nombre, creado, actualizado) VALUES (1, 'Sur', '', '');
    INSERT INTO proveedor_formatos (proveedor_id, titulos, mapeo, actualizado) VALUES
      (1, '["Detalle","Costo","Moneda","Otra"]', '{"0":"descripcion","1":"costo","2":null,"3":null}', ''),
      (1, '["Detalle","Cant"]', '{"0":"descripcion","1":"cantidad"}', ''),
      (1, 'x', 'x', '')`);
  correrMigraciones(db);
  // The leading digit is `lista`. Column 2 is now read as the currency and the unused column 3 is
  // dropped. Text that can't be parsed must come through unchanged and not stop the migration.
  expect(columna(db, sql`SELECT lista || mapeo FROM proveedor_formatos ORDER BY id`)).toEqual([
    '1{"0":"descripcion","1":"costo","2":"moneda"}',
    '0{"0":"descripcion","1":"cantidad"}',
    '1x',
  ]);
});

test('copies the database before changing it, and only then', () => {
  correrMigraciones(db, carpeta, hasta('013'));
  // The folder was given, but the database was new, and there is nothing in a new one to save.
  expect(readdirSync(carpeta)).toEqual([]);

  const { aplicadas, copia } = correrMigraciones(db, carpeta);
  expect(aplicadas).toEqual(IDS.slice(13));
  const anterior = abrirBase(copia ?? '');
  // The copy holds the first thirteen ids only, which shows that it was taken before any pending
  // migration ran.
  expect(columna(anterior, sql`SELECT id FROM _migraciones`)).toEqual(IDS.slice(0, 13));
  anterior.close();

  // A later version may have left ids that this one doesn't know.
  db.exec(`INSERT INTO _migraciones VALUES ('999-futura', 'De una versión más nueva', '')`);
  const copias = readdirSync(carpeta);
  // An unknown id in the ledger isn't pending, since only the ids of the list are looked up. With
  // nothing pending the run returns before it gets to the copy.
  expect(correrMigraciones(db, carpeta)).toEqual({ aplicadas: [], copia: null });
  expect(readdirSync(carpeta)).toEqual(copias);
});

test('without a copy it goes on only when there is one of the last half hour', () => {
  correrMigraciones(db, null, hasta('013'));
  // Months count from 0, so 2 is March, and the time gives the 20260331-140509 of the file name
  // below. Only `Date` is replaced; real timers keep running.
  vi.useFakeTimers({ now: new Date(2026, 2, 31, 14, 5, 9), toFake: ['Date'] });
  // A file that already has the name of the new copy makes the copy fail.
  const ocupada = join(carpeta, 'antes-de-actualizar-20260331-140509.db');
  writeFileSync(ocupada, '');
  // Sets the file's modification time, so one file can stand for an old copy and then for a recent
  // one.
  const deHace = (minutos: number) => {
    const fecha = new Date(Date.now() - minutos * 60_000);
    utimesSync(ocupada, fecha, fecha);
  };

  deHace(40);
  expect(() => correrMigraciones(db, carpeta)).toThrow('Ya existe la copia');
  // The copy is attempted before the first pending migration, so its failure leaves the ledger at
  // thirteen.
  expect(columna(db, sql`SELECT id FROM _migraciones`)).toEqual(IDS.slice(0, 13));

  deHace(10);
  // The copy fails again, but a file ten minutes old is accepted, and its path is returned in
  // place of a new one.
  expect(correrMigraciones(db, carpeta)).toEqual({ aplicadas: IDS.slice(13), copia: ocupada });
});

test('a migration that fails leaves nothing behind, and the next run begins with it', () => {
  let falla = true;
  const lista: Migracion[] = [
    ...hasta('001'),
    {
      id: '002-falla',
      descripcion: 'Falla la primera vez',
      // Throws after the table, the column and the setting are all made, so that the rollback has
      // each kind of change to undo.
      aplicar(_db, h) {
        h.crearTabla('a_medias', 'id INTEGER PRIMARY KEY');
        h.agregarColumna('usuarios', 'apodo', 'TEXT');
        h.ajustePorDefecto('a_medias', true);
        if (falla) throw new Error('Se cortó');
      },
    },
    { id: '003-sigue', descripcion: 'Nunca antes que la anterior', aplicar() {} },
  ];
  correrMigraciones(db, null, hasta('001'));
  const antes = esquema(db);

  expect(() => correrMigraciones(db, null, lista)).toThrow('Se cortó');
  // SQLite undoes changes of structure with the transaction, as it does rows. The error also ends
  // the loop, so '003-sigue' isn't reached or noted.
  expect(esquema(db)).toEqual(antes);
  expect(dato(db, sql`SELECT count(*) FROM ajustes`)).toBe(0);
  expect(columna(db, sql`SELECT id FROM _migraciones`)).toEqual(['001-base']);

  falla = false;
  // '001-base' was noted in its own transaction and isn't applied again.
  expect(correrMigraciones(db, null, lista).aplicadas).toEqual(['002-falla', '003-sigue']);
  expect(herramientas(db).existeColumna('usuarios', 'apodo')).toBe(true);
});

// A capital, a digit in front, a hyphen, and a whole statement hidden in a name.
test.each(['Ventas', '1ventas', 'ventas-viejas', 'ventas (id); DROP TABLE ventas; --'])(
  'refuses the name %s',
  (nombre) => {
    const h = herramientas(db);
    // No table exists here, so SQLite would complain as well. Expecting this exact text proves
    // that the name was refused before the statement ran.
    const error = `Nombre inválido en migración: ${nombre}`;
    expect(() => h.crearTabla(nombre, 'id INTEGER')).toThrow(error);
    expect(() => h.agregarColumna('ventas', nombre, 'TEXT')).toThrow(error);
    expect(() => h.crearIndice(nombre, 'ventas', 'id')).toThrow(error);
  },
);

/**
 * A key without a row gives null, the same as a stored JSON null.
 */
function ajuste(clave: string): unknown {
  return JSON.parse(dato<string>(db, sql`SELECT valor FROM ajustes WHERE clave = ${clave}`) ?? 'null');
}

/** Every object with the text that defines it; the text of a table holds its columns in order. */
function esquema(base: Base): unknown[] {
  return filas(base, sql`SELECT type, name, tbl_name, sql FROM sqlite_master ORDER BY type, name`);
}

/**
 * The structure and then every row of each table, read from the database's own list, so a table
 * added later is compared without changes here.
 */
function contenido(base: Base): unknown[] {
  const tablas = columna<string>(
    base,
    sql`SELECT name FROM sqlite_master WHERE type = 'table' AND name <> '_migraciones'`,
  );
  return [esquema(base), ...tablas.map((tabla) => [tabla, filas(base, sql`SELECT * FROM ${nombre(tabla)}`)])];
}
