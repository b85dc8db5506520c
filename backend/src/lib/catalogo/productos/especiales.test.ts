/*
 * Runs the special kinds of product against a real database: kits, packs, loose sale from a bag,
 * and rolls with remnants. Most tests build a few products that depend on each other, change one,
 * look at what the others cost or hold, and then undo the last change to see the earlier state
 * return. Since ultimoCambio takes the latest audit entry, an undo must come right after the
 * change that it is meant for.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { dato, sql } from '../../../db/sql.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { leerStock, moverStock } from '../stock.ts';
import { agregarLote, lotesDelProducto } from '../vencimientos.ts';
import { abrirBolsa } from './bolsas.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';
import { cambiarActivo, modificarProducto } from './guardar.ts';
import { componentesKit } from './kit.ts';
import { pasarARetazo } from './retazos.ts';
import { rollosConRetazo } from './rollo.ts';

test('a kit costs what its components cost, after every change and every undo', () => {
  const db = baseConDueno();
  const a = producto(db, 'Arroz', { costoCentavos: 1000, precioCentavos: 1500, stockInicial: 5 });
  const b = producto(db, 'Bolsa', {
    unidad: 'kg',
    costoCentavos: 333,
    precioCentavos: 500,
    stockInicial: 10,
  });
  // Arroz is listed twice on purpose: the two lines become one part with a quantity of 2.
  const kit = [
    { varianteId: unica(a), cantidad: 1 },
    { varianteId: unica(b), cantidad: 0.5 },
    { varianteId: unica(a), cantidad: 1 },
  ];
  const canasta = producto(db, 'Canasta', { kit, packVarianteId: unica(a), packCantidad: 6 });
  // The cost is 2 × 1000 + 0.5 × 333 = 2166.5, rounded to 2167, and the parts sold apart make 2 ×
  // 1500 + 0.5 × 500 = 3250. Five of Arroz are enough for two kits. The pack given along with the
  // kit is dropped.
  expect(canasta).toMatchObject({
    costoCentavos: 2167,
    controlaStock: false,
    pack: null,
    kit: {
      componentes: [{ nombre: 'Arroz', cantidad: 2 }, { nombre: 'Bolsa' }],
      disponibles: 2,
      precioPorSeparadoCentavos: 3250,
    },
  });

  const costo = () => obtenerProducto(db, canasta.id).costoCentavos;
  modificarProducto(db, a.id, { costoCentavos: 2000 }, AUTOR, TODAS);
  // 2 × 2000 + 166.5, rounded.
  expect(costo()).toBe(4167);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(costo()).toBe(2167);

  // What it is made of comes back with it, so that it goes on moving stock.
  modificarProducto(db, canasta.id, { kit: null, controlaStock: false }, AUTOR, TODAS);
  // Once it is no kit it keeps its own stock, even though the same change asked for the opposite.
  expect(obtenerProducto(db, canasta.id)).toMatchObject({ kit: null, controlaStock: true });
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(componentesKit(db, canasta.id)).toEqual([
    { variante_id: unica(a), cantidad: 2 },
    { variante_id: unica(b), cantidad: 0.5 },
  ]);
  // The undo made it a kit again, and a kit keeps no stock of its own, whatever is asked.
  expect(modificarProducto(db, canasta.id, { controlaStock: true }, AUTOR, TODAS).controlaStock).toBe(false);
});

test('a pack costs what its units do now, also in a box and in a kit, until somebody says another cost', () => {
  const db = baseConDueno();
  const lata = producto(db, 'Lata', { costoCentavos: 500 });
  const pack = producto(db, 'Pack', { packVarianteId: unica(lata), packCantidad: 6 });
  const caja = producto(db, 'Caja', { packVarianteId: unica(pack), packCantidad: 4 });
  const kit = producto(db, 'Picada', { kit: [{ varianteId: unica(pack), cantidad: 2 }] });
  const costos = () => [lata, pack, caja, kit].map(({ id }) => obtenerProducto(db, id).costoCentavos);
  const costear = ({ id }: FichaProducto, costoCentavos: number) =>
    modificarProducto(db, id, { costoCentavos }, AUTOR, TODAS);
  expect(costos()).toEqual([500, 3000, 12_000, 6000]);
  costear(pack, 3301);
  // The box and the kit follow the typed cost: 4 × 3301 and 2 × 3301.
  expect(costos()).toEqual([500, 3301, 13_204, 6602]);
  costear(lata, 600);
  // A new cost of the can replaces the one typed for the pack, 6 × 600, and goes on from there to
  // the box and the kit.
  expect(costos()).toEqual([600, 3600, 14_400, 7200]);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(costos()).toEqual([500, 3301, 13_204, 6602]);
  costear(lata, 400);
  expect(costos()).toEqual([400, 2400, 9600, 4800]);
  // Nobody knows any more what one costs.
  costear(lata, 0);
  // With the can at 0 the pack keeps its 2400, because a sum of zero is not written to a pack. For
  // the same reason the box stays at 9600 when the pack goes to 0, while a kit takes its sum even
  // then.
  costear(pack, 0);
  expect(costos()).toEqual([0, 0, 9600, 0]);
});

test.each([
  ['what its units do', { costoCentavos: 1000 }, {}, 6000],
  ['what is typed with it', { costoCentavos: 1000 }, { costoCentavos: 5500 }, 5500],
  ['what it did, if nobody knows what they cost', {}, {}, 5000],
])('an article that turns out to be a pack costs %s', (_, unidad, escrito, costo) => {
  const db = baseConDueno();
  const suelto = producto(db, 'Alfajor', unidad);
  const { id } = producto(db, 'Alfajor x 6', { costoCentavos: 5000 });
  const esPack = { packVarianteId: unica(suelto), packCantidad: 6 };
  // The units make 6 × 1000 = 6000, but a cost typed in the same change wins. Where they cost
  // nothing, the sum of zero is ignored and the 5000 stay.
  expect(modificarProducto(db, id, { ...esPack, ...escrito }, AUTOR, TODAS).costoCentavos).toBe(costo);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(obtenerProducto(db, id).costoCentavos).toBe(5000);
});

test('a kit follows the cost of what is inside a pack of another kit, and is never inside itself', () => {
  const db = baseConDueno();
  const vino = producto(db, 'Vino', { costoCentavos: 500 });
  const estuche = producto(db, 'Estuche', { kit: [{ varianteId: unica(vino), cantidad: 2 }] });
  const caja = producto(db, 'Caja', { packVarianteId: unica(estuche), packCantidad: 6 });
  const regalo = producto(db, 'Regalo', { kit: [{ varianteId: unica(caja), cantidad: 1 }] });
  modificarProducto(db, vino.id, { costoCentavos: 600 }, AUTOR, TODAS);
  // The change passes through three levels: 2 × 600 = 1200 for the case, 6 × 1200 = 7200 for the
  // box, and the same for the gift.
  expect(obtenerProducto(db, regalo.id).costoCentavos).toBe(7200);
  const enSiMismo = { kit: [{ varianteId: unica(caja), cantidad: 1 }] };
  // The case would hold a box of six of itself. That is not a direct loop, so it is the cost that
  // stops it: it grows sixfold each time around until it passes the maximum.
  expect(() => modificarProducto(db, estuche.id, enSiMismo, AUTOR, TODAS)).toThrow(
    'El costo de Caja queda demasiado grande.',
  );
});

test('what is sold loose follows the cost of its bag, and its undo, unless it has one of its own', () => {
  const db = baseConDueno();
  const bolsa = producto(db, 'Bolsa', { costoCentavos: 30_000 });
  const deLaBolsa = { unidad: 'kg', sueltoDeVarianteId: unica(bolsa), sueltoCantidad: 15 };
  // A bag of 30,000 with 15 kg makes 2000 a kilo, so the first one costs what its bag says and the
  // second has a cost of its own.
  const sueltos = [2000, 2500].map((costoCentavos) =>
    producto(db, `Suelto a ${costoCentavos}`, { ...deLaBolsa, costoCentavos }),
  );
  const costos = () => sueltos.map(({ id }) => obtenerProducto(db, id).costoCentavos);
  modificarProducto(db, bolsa.id, { costoCentavos: 45_000 }, AUTOR, TODAS);
  // 45,000 / 15 = 3000 for the one that follows.
  expect(costos()).toEqual([3000, 2500]);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(costos()).toEqual([2000, 2500]);
});

test('what was sold for weeks before it was tied to its bag or its units costs what they do, and leaves no ghosts', () => {
  const db = baseConDueno();
  const bolsa = producto(db, 'Bolsa', { costoCentavos: 30_000 });
  const alPaso = { controlaStock: false, alPaso: true };
  const suelto = producto(db, 'Suelto', { unidad: 'kg', ...alPaso });
  const deLaBolsa = { sueltoDeVarianteId: unica(bolsa), sueltoCantidad: 15 };
  expect(producto(db, 'Otro suelto', { unidad: 'kg', ...deLaBolsa }).costoCentavos).toBe(2000);
  // It had no cost, so it takes that of its part of the bag; the undo brings back the zero.
  expect(modificarProducto(db, suelto.id, deLaBolsa, AUTOR, TODAS).costoCentavos).toBe(2000);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(obtenerProducto(db, suelto.id).costoCentavos).toBe(0);

  const yogur = producto(db, 'Yogur', { stockInicial: 8 });
  const pack = producto(db, 'Yogur x 4', alPaso);
  // The pack gets a batch of its own while it is still a plain product.
  agregarLote(db, unica(pack), '2999-01-01', 3, AUTOR);
  const quedan = () => [leerStock(db, unica(yogur)), lotesDelProducto(db, pack.id).map((l) => l.queda)];
  modificarProducto(db, pack.id, { packVarianteId: unica(yogur), packCantidad: 4 }, AUTOR, TODAS);
  // As a pack it has no stock of its own, so nothing may be left in its batch; the 8 units inside
  // are not touched.
  expect(quedan()).toEqual([8, [0]]);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(quedan()).toEqual([8, [3]]);
});

test('the special kinds refuse what can never work', () => {
  const db = baseConDueno();
  const a = unica(producto(db, 'Arroz'));
  const kit = producto(db, 'Canasta', { kit: [{ varianteId: a, cantidad: 2 }] });
  // Each change goes to the same kit, which must come out of all of them as it was. The 41 lines
  // are valid one by one, so what is refused there is their number.
  const refusadas: [Record<string, unknown>, string][] = [
    [{ packVarianteId: 99, packCantidad: 6 }, 'No encontramos el {producto} que trae el pack.'],
    [{ packVarianteId: a, packCantidad: 1 }, 'Escribí cuántas unidades trae el pack.'],
    [{ packVarianteId: unica(kit), packCantidad: 6 }, 'Un pack no puede contenerse a sí mismo.'],
    [{ sueltoDeVarianteId: unica(kit), sueltoCantidad: 6 }, 'El suelto no puede llenarse con sí mismo.'],
    [{ sueltoDeVarianteId: a, sueltoCantidad: 0.0004 }, 'Escribí cuánto trae cada bolsa.'],
    [{ kit: [{ varianteId: unica(kit), cantidad: 1 }] }, 'Un kit no puede contenerse a sí mismo.'],
    [{ kit: [{ varianteId: a, cantidad: 0 }] }, 'Revisá cuánto lleva de Arroz.'],
    [{ kit: Array(41).fill({ varianteId: a, cantidad: 1 }) }, 'Revisá los {productos} del kit.'],
    [{ rollo: { largo: 0 } }, 'Escribí cuánto trae cada rollo.'],
    [{ rollo: { largo: 10, retazoMinimo: 10 } }, 'Revisá desde cuánto es un retazo.'],
  ];
  for (const [datos, mensaje] of refusadas) {
    // The second argument of expect names the case in the report when one fails.
    expect(() => modificarProducto(db, kit.id, datos, AUTOR, TODAS), mensaje).toThrow(mensaje);
  }
  expect(() => producto(db, 'Otra', { kit: [{ varianteId: unica(kit), cantidad: 1 }] })).toThrow(
    'Canasta ya es un kit.',
  );
  expect(obtenerProducto(db, kit.id)).toEqual(kit);
});

test('no kit ends inside another, not even by an undo', () => {
  const db = baseConDueno();
  const arroz = producto(db, 'Arroz');
  const canasta = producto(db, 'Canasta', { kit: [{ varianteId: unica(arroz), cantidad: 2 }] });
  // `taza` is declared further down, which works because this function is first called after that
  // line.
  const armarArroz = () =>
    modificarProducto(db, arroz.id, { kit: [{ varianteId: unica(taza), cantidad: 1 }] }, AUTOR, TODAS);
  const taza = producto(db, 'Taza');
  expect(armarArroz).toThrow('Arroz es parte de otro kit.');

  modificarProducto(db, canasta.id, { kit: null }, AUTOR, TODAS);
  const desarmar = ultimoCambio(db);
  // Allowed now, because Canasta no longer contains Arroz. Undoing that would put one kit inside
  // another, so the undo has to make the same check as a change.
  armarArroz();
  expect(() => deshacer(db, desarmar, AUTOR)).toThrow('Arroz es parte de otro kit.');
});

test('what others are sold from is not deleted before them', () => {
  const db = baseConDueno();
  const bolsa = producto(db, 'Bolsa', { stockInicial: 2 });
  const varianteId = unica(bolsa);
  const creacion = ultimoCambio(db);
  const otros = [
    producto(db, 'Pack', { packVarianteId: varianteId, packCantidad: 6 }),
    producto(db, 'Kit', { kit: [{ varianteId, cantidad: 1 }] }),
    producto(db, 'Suelto', { unidad: 'kg', sueltoDeVarianteId: varianteId, sueltoCantidad: 15 }),
  ];
  const borrar = (id: number) => cambiarActivo(db, id, false, AUTOR);
  expect(() => borrar(bolsa.id)).toThrow('Todavía se usa en Kit, Pack, Suelto.');
  // To undo the creation is to delete the bag, so the same rule holds.
  expect(() => deshacer(db, creacion, AUTOR)).toThrow('Todavía se usa en Kit, Pack, Suelto.');
  for (const { id } of otros) borrar(id);
  borrar(bolsa.id);
  // The rule also works in the other direction: none of them comes back while the bag is switched
  // off.
  for (const { id } of otros) {
    expect(() => cambiarActivo(db, id, true, AUTOR)).toThrow('Se vende con Bolsa, que está borrado.');
  }
});

test('what is left of a roll goes to its remnants, and comes back with an undo', () => {
  const db = baseConDueno();
  const cable = producto(db, 'Cable', {
    unidad: 'm',
    precioCentavos: 1000,
    ivaAlicuota: 10.5,
    stockInicial: 250.5,
    rollo: { largo: 100, retazoMinimo: 60 },
  });
  // 250.5 m are two whole rolls of 100 and 50.5 m of a started one, which is below the 60 that
  // make a remnant.
  expect(rollosConRetazo(db)).toEqual([cable.id]);
  const { producto: despues } = pasarARetazo(db, cable.id, {}, AUTOR, TODAS);
  expect(despues.rollo).toMatchObject({
    rollosEnteros: 2,
    empezado: 0,
    retazos: { stock: 50.5, precioCentavos: 500 },
  });
  // The remnants are a product apart, and it takes over the tax rate of the roll.
  expect(obtenerProducto(db, despues.rollo?.retazos?.productoId ?? 0).ivaAlicuota).toBe(10.5);
  expect(dato(db, sql`SELECT descripcion FROM auditoria WHERE id = ${ultimoCambio(db)}`)).toBe(
    'Pasó a retazos lo que quedaba del rollo de Cable: 50,5 m',
  );
  // The 200 m that remain are exactly two whole rolls.
  expect(() => pasarARetazo(db, cable.id, {}, AUTOR, TODAS)).toThrow('No hay un rollo empezado.');

  deshacer(db, ultimoCambio(db), AUTOR);
  // The product for the remnants outlives the undo, with no stock.
  expect(obtenerProducto(db, cable.id).rollo).toMatchObject({ empezado: 50.5, retazos: { stock: 0 } });
  // With this destination the rest leaves the stock without becoming a remnant, so both end at 0.
  pasarARetazo(db, cable.id, { destino: 'baja' }, AUTOR, TODAS);
  expect(obtenerProducto(db, cable.id).rollo).toMatchObject({ empezado: 0, retazos: { stock: 0 } });
});

test('closed bags fill the loose product, as many as there are', () => {
  const db = baseConDueno();
  const bolsa = unica(producto(db, 'Alimento 15 kg', { stockInicial: 3 }));
  const suelto = producto(db, 'Alimento suelto', {
    unidad: 'kg',
    sueltoDeVarianteId: bolsa,
    sueltoCantidad: 15,
  });
  // Refused before anything moves, so the three bags are still there for the next call.
  expect(() => abrirBolsa(db, suelto.id, 4, AUTOR)).toThrow('Quedan 3 bolsas cerradas.');
  expect(abrirBolsa(db, suelto.id, 2, AUTOR).producto).toMatchObject({
    stock: 30,
    suelto: { bolsasEnStock: 1, nombre: 'Alimento 15 kg' },
  });
  moverStock(db, unica(suelto), -20, causa('venta'));
  deshacer(db, ultimoCambio(db), AUTOR);
  // The sale leaves 10 of the 30 kg and the undo still takes out all 30, which gives -20, while
  // both bags return. The sale was moved without an audit entry, so the last change is still the
  // opening.
  expect([leerStock(db, bolsa), leerStock(db, unica(suelto))]).toEqual([3, -20]);
  expect(() => abrirBolsa(db, suelto.id, 0, AUTOR)).toThrow('Elegí cuántas bolsas abrís.');
});
