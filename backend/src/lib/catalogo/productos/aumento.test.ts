import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, filas, sql } from '../../../db/sql.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { guardarEsteticaProducto, type PreciosTamano, preciosPorTamano } from '../../oficios/estetica.ts';
import { aumentoMasivo, type DatosAumento } from './aumento.ts';
import { modificarProducto } from './guardar.ts';

const cambiosEnActividad = (db: Base) => dato<number>(db, sql`SELECT COUNT(*) FROM auditoria`);
const deshacerAumento = (db: Base) =>
  deshacer(
    db,
    dato<number>(db, sql`SELECT MAX(id) FROM auditoria WHERE entidad = 'aumento_precios'`) ?? 0,
    AUTOR,
  ).descripcion;

/** {name: [cost, price]} */
const precios = (db: Base) =>
  Object.fromEntries(
    filas<{ nombre: string; costo: number; precio: number }>(
      db,
      sql`SELECT nombre, costo_centavos AS costo, precio_centavos AS precio FROM productos`,
    ).map((p) => [p.nombre, [p.costo, p.precio]]),
  );

test.each<[number, unknown, unknown, number]>([
  [123_456, 8, undefined, 133_332],
  [123_456, 8, 'peso', 133_400],
  [123_456, 8, 'diez', 134_000],
  [123_456, '8,5', 'nada', 133_950],
  [100_500, -10, 'diez', 91_000],
  // What computers add to a product of decimals must not reach the next step.
  [100_000, 10, 'diez', 110_000],
  [50, 15, 'nada', 58],
  [100, 0.3, 'peso', 100],
  [123_456, 8, 'mil', 133_332],
  [0, 50, 'cien', 0],
])('%d centavos and %s %% rounded to %s are %d', (precioCentavos, porcentaje, redondeo, despues) => {
  const db = baseConDueno();
  producto(db, 'Yerba', { precioCentavos });
  const { ejemplos } = aumentoMasivo(db, { porcentaje, redondeo }, AUTOR, true);
  expect(ejemplos).toEqual([{ id: 1, nombre: 'Yerba', antes: precioCentavos, despues }]);
  expect(precios(db)).toEqual({ Yerba: [0, despues] });
});

test('only what was chosen changes, and a preview changes nothing', () => {
  const db = baseConDueno();
  for (let i = 9; i > 0; i--) {
    producto(db, `Fideos ${i}`, { categoriaNueva: 'Pastas', proveedorNuevo: 'Molino', precioCentavos: 100 });
  }
  producto(db, 'Ravioles', { categoriaNueva: 'Pastas', precioCentavos: 100 });
  producto(db, 'Aceite', { proveedorNuevo: 'Molino', precioCentavos: 100 });
  const antes = precios(db);
  const hechos = cambiosEnActividad(db);
  const cantidad = (datos: DatosAumento, aplicar = false) =>
    aumentoMasivo(db, { porcentaje: 10, ...datos }, AUTOR, aplicar).cantidad;

  expect(cantidad({})).toBe(11);
  expect(cantidad({ categoriaId: 1 })).toBe(10);
  expect(cantidad({ categoriaId: 1, proveedorId: 1 })).toBe(9);
  expect(cantidad({ productos: [1, 2, 99] })).toBe(2);
  expect(cantidad({ categoriaId: 'pastas' }, true)).toBe(0);
  expect(cantidad({ categoriaId: 77 }, true)).toBe(0);
  expect(aumentoMasivo(db, { porcentaje: 10 }, AUTOR).ejemplos.map((e) => e.nombre)).toEqual([
    'Aceite',
    ...[1, 2, 3, 4, 5, 6, 7].map((i) => `Fideos ${i}`),
  ]);
  expect([precios(db), cambiosEnActividad(db)]).toEqual([antes, hechos]);

  cantidad({ categoriaId: 1, proveedorId: 1 }, true);
  expect(precios(db)).toMatchObject({ 'Fideos 1': [0, 110], Ravioles: [0, 100], Aceite: [0, 100] });
});

test('the preview begins with what the rounding changes most, and counts it', () => {
  const db = baseConDueno();
  const precios = { Alicate: 1_000_000, Broca: 101_000, Clavo: 2_500, Tarugo: 4_000 };
  for (const [nombre, precioCentavos] of Object.entries(precios)) producto(db, nombre, { precioCentavos });
  const { ejemplos, cambianDeMas } = aumentoMasivo(db, { porcentaje: 3, redondeo: 'cincuenta' }, AUTOR);
  expect(ejemplos.map((e) => [e.nombre, e.despues])).toEqual([
    ['Clavo', 5_000],
    ['Tarugo', 5_000],
    ['Broca', 105_000],
    ['Alicate', 1_030_000],
  ]);
  expect(cambianDeMas).toBe(2);
});

test('the undo puts everything back but what somebody priced since, kits included', () => {
  const db = baseConDueno();
  const pan = producto(db, 'Pan', { costoCentavos: 1_005, precioCentavos: 2_000 });
  const queso = producto(db, 'Queso', { costoCentavos: 5_000, precioCentavos: 9_000 });
  producto(db, 'Picada', {
    precioCentavos: 15_000,
    kit: [
      { varianteId: unica(pan), cantidad: 3 },
      { varianteId: unica(queso), cantidad: 1 },
    ],
  });
  const antes = precios(db);
  const aumentar = () => aumentoMasivo(db, { porcentaje: 10, incluirCosto: true }, AUTOR, true);

  aumentar();
  expect(precios(db)).toEqual({ Pan: [1_106, 2_200], Queso: [5_500, 9_900], Picada: [8_818, 16_500] });
  expect(deshacerAumento(db)).toBe('Deshizo: Aumentó un 10 % los precios de 3 productos');
  expect(precios(db)).toEqual(antes);

  aumentar();
  modificarProducto(db, queso.id, { costoCentavos: 6_000 }, AUTOR, TODAS);
  modificarProducto(db, pan.id, { precioCentavos: 2_500 }, AUTOR, TODAS);
  expect(deshacerAumento(db)).toMatch(/ \(1 no se tocaron porque se cambiaron después\)$/);
  expect(precios(db)).toEqual({ Pan: [1_106, 2_500], Queso: [6_000, 9_000], Picada: [9_318, 15_000] });
});

test('of two raises, the first is undone once the second is', () => {
  const db = baseConDueno();
  producto(db, 'Pan', { precioCentavos: 1_000 });
  const [primero, segundo] = [1, 2].map(() => {
    aumentoMasivo(db, { porcentaje: 10 }, AUTOR, true);
    return ultimoCambio(db);
  });
  const volver = (cambio = 0) => deshacer(db, cambio, AUTOR);
  expect(() => volver(primero)).toThrow('El precio de esos {productos} se cambió después de esto.');
  volver(segundo);
  volver(primero);
  expect(precios(db)).toEqual({ Pan: [0, 1_000] });
});

test('what is sold loose follows the cost of its bag, unless it was given another', () => {
  const db = baseConDueno();
  const bolsas = [0, 30_000].map((costoCentavos) => {
    const bolsa = producto(db, `Bolsa a ${costoCentavos}`, { costoCentavos, precioCentavos: 50_000 });
    producto(db, `Suelto de ${costoCentavos}`, {
      ...{ unidad: 'kg', sueltoDeVarianteId: unica(bolsa), sueltoCantidad: 15 },
      costoCentavos: costoCentavos / 15 || 1_500,
    });
    return bolsa.id;
  });
  const sueltos = () => Object.values(precios(db)).flatMap(([costo], i) => (i % 2 ? [costo] : []));
  const aumentar = (incluirCosto: boolean) =>
    aumentoMasivo(db, { porcentaje: 10, productos: bolsas, incluirCosto }, AUTOR, true);
  aumentar(false);
  expect(sueltos()).toEqual([1_500, 2_000]);
  aumentar(true);
  expect(sueltos()).toEqual([1_500, 2_200]);
  deshacerAumento(db);
  expect(sueltos()).toEqual([1_500, 2_000]);
});

test('what is sold loose still follows its bag after both were raised', () => {
  const db = baseConDueno();
  const bolsa = producto(db, 'Bolsa', { costoCentavos: 700_000 });
  producto(db, 'Suelto', { unidad: 'kg', sueltoDeVarianteId: unica(bolsa), sueltoCantidad: 15 });
  for (const productos of [undefined, [bolsa.id]])
    aumentoMasivo(db, { porcentaje: 10, productos, incluirCosto: true }, AUTOR, true);
  expect(precios(db)).toEqual({ Bolsa: [847_000, 0], Suelto: [56_467, 0] });
});

test('what is made of the chosen ones gets dearer with them, and keeps its profit', () => {
  const db = baseConDueno();
  const bolsa = producto(db, 'Bolsa', { costoCentavos: 3_000_000, precioCentavos: 4_500_000 });
  const deBolsa = {
    Kit: { kit: [{ varianteId: unica(bolsa), cantidad: 1 }], precioCentavos: 4_600_000 },
    Pack: { packVarianteId: unica(bolsa), packCantidad: 2, precioCentavos: 8_000_000 },
    Suelto: { unidad: 'kg', sueltoDeVarianteId: unica(bolsa), sueltoCantidad: 15, precioCentavos: 300_000 },
  };
  for (const [nombre, datos] of Object.entries(deBolsa)) producto(db, nombre, datos);
  const antes = precios(db);
  const datos = { porcentaje: 8, productos: [bolsa.id], incluirCosto: true, redondeo: 'cien' };
  expect(aumentoMasivo(db, datos, AUTOR)).toMatchObject({
    cantidad: 4,
    ejemplos: [{ nombre: 'Bolsa', despues: 4_860_000 }],
    siguen: [
      { nombre: 'Kit', antes: 4_600_000, despues: 4_970_000 },
      { nombre: 'Pack', antes: 8_000_000, despues: 8_640_000 },
      { nombre: 'Suelto', antes: 300_000, despues: 330_000 },
    ],
  });
  for (let i = 0; i < 4; i++) aumentoMasivo(db, datos, AUTOR, true);
  // What follows is rounded once, and not at each raise anew.
  expect(precios(db)).toEqual({
    Bolsa: [4_081_467, 6_130_000],
    Kit: [4_081_467, 6_260_000],
    Pack: [8_162_934, 10_890_000],
    Suelto: [272_098, 410_000],
  });
  for (let i = 0; i < 4; i++) {
    const enPie = sql`SELECT MAX(id) FROM auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL`;
    deshacer(db, dato<number>(db, enPie) ?? 0, AUTOR);
  }
  expect(precios(db)).toEqual(antes);
});

test('what a service costs by size of vehicle rises with it, and goes back where nobody changed it', () => {
  const db = baseConDueno();
  const servicio = (nombre: string, precioCentavos: number, preciosTamano: PreciosTamano) => {
    const { id } = producto(db, nombre, { precioCentavos, controlaStock: false });
    guardarEsteticaProducto(db, id, { preciosTamano }, AUTOR);
    return id;
  };
  const lavado = servicio('Lavado', 1_500_000, { grande: 1_900_000, moto: 800_000 });
  const pulido = servicio('Pulido', 0, { grande: 9_000_000 });
  const precios = () => preciosPorTamano(db, [lavado, pulido]);
  const antes = precios();
  const datos = { porcentaje: 20, productos: [lavado], redondeo: 'cien' };
  expect(aumentoMasivo(db, datos, AUTOR)).toMatchObject({
    cantidad: 1,
    porTamano: [
      { id: lavado, nombre: 'Lavado', tamano: 'moto', antes: 800_000, despues: 960_000 },
      { id: lavado, nombre: 'Lavado', tamano: 'grande', antes: 1_900_000, despues: 2_280_000 },
    ],
  });
  expect(precios()).toEqual(antes);
  aumentoMasivo(db, datos, AUTOR, true);
  expect(precios().get(lavado)).toEqual({ grande: 2_280_000, moto: 960_000 });
  expect(precios().get(pulido)).toEqual({ grande: 9_000_000 });
  deshacerAumento(db);
  expect(precios()).toEqual(antes);

  aumentoMasivo(db, { porcentaje: 10 }, AUTOR, true);
  guardarEsteticaProducto(db, lavado, { preciosTamano: { grande: 2_000_000 } }, AUTOR);
  expect(deshacerAumento(db)).toMatch(/ \(1 no se tocaron porque se cambiaron después\)$/);
  expect([...precios().values()]).toEqual([{ grande: 2_000_000 }, { grande: 9_000_000 }]);
});

test.each([5_000, 6_000, 7_000])('a pack of six at 1000 bought at %d rises by what was asked', (costo) => {
  const { db, articulo, recibir } = tiendaQueCompra();
  const lata = articulo('Lata');
  const deLatas = { packVarianteId: lata.varianteId, packCantidad: 6 };
  const pack = articulo('Pack', { costoCentavos: 4_000, precioCentavos: 8_000, ...deLatas });
  producto(db, 'Caja', { precioCentavos: 15_000, packVarianteId: pack.varianteId, packCantidad: 2 });
  // Its price is left.
  recibir([pack.renglon(1, costo), lata.renglon(1, 1_000)]);
  aumentoMasivo(db, { porcentaje: 10, productos: [lata.id], incluirCosto: true }, AUTOR, true);
  expect(precios(db)).toEqual({
    Lata: [1_100, 1_650],
    Pack: [(costo * 11) / 10, 8_800],
    Caja: [(costo * 22) / 10, 16_500],
  });
});

test.each([undefined, null, '', 'mucho', 0, -91, 501])('%s is no percentage', (porcentaje) => {
  expect(() => aumentoMasivo(baseConDueno(), { porcentaje }, AUTOR)).toThrow(
    'Escribí el porcentaje de aumento.',
  );
});

test('a price that would leave the range of prices stops the whole change', () => {
  const db = baseConDueno();
  producto(db, 'Pan', { precioCentavos: 2_000 });
  producto(db, 'Yate', { costoCentavos: 9_000_000_000 });
  const antes = precios(db);
  const aumentar = () => aumentoMasivo(db, { porcentaje: 50, incluirCosto: true }, AUTOR, true);
  expect(aumentar).toThrow('El precio de compra de Yate es demasiado alto.');
  expect(precios(db)).toEqual(antes);
});
