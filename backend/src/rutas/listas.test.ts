/*
 * Takes supplier price lists from spreadsheet to shop: a sheet is analysed and saved, its rows are
 * tied to articles, and the tests check the cost changes, comparisons, new articles and undos that
 * follow. `comercio` supplies the shared steps, all bound to one shop and, unless told otherwise,
 * to the supplier Sur. Sheets carry whole currency units while the application answers in cents,
 * so a 12 in a row comes back as 1200. Loading again for the same supplier replaces the list in
 * force, so later expectations in a test depend on the loads before them.
 */
import { expect, test } from 'vitest';
import { articulo, conCodigo, planilla, proveedor } from '#pruebas/planillas.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { diaArgentino } from '#shared/formato.ts';
import type { Rubro } from '#shared/rubros.ts';
import { ejecutar, sql } from '../db/sql.ts';
import type { Fila } from '../lib/archivos/planilla/index.ts';
import { variantesConPrecioNuevo } from '../lib/catalogo/etiquetas.ts';
import type { AnalisisCompra } from '../lib/compras/importacionCompras/analisis.ts';
import { type OpcionProveedor, opcionesPorVariante } from '../lib/compras/listasProveedor/comparar.ts';
import { crearDesdeLista, type GrupoACrear } from '../lib/compras/listasProveedor/crear.ts';
import type { RenglonLista } from '../lib/compras/listasProveedor/renglones.ts';
import { deCorrido } from '../lib/nucleo/trabajo.ts';

/**
 * Rows follow this column order and may stop early: `['T8', 'TARUGO N8', 1200]` leaves the last
 * four columns out.
 */
const TITULOS = ['Código', 'Descripción', 'Precio', 'Sugerido', 'EAN', 'Talle', 'Color'];

async function comercio(rubro: Rubro = 'ferreteria') {
  const c = await comercioDePrueba(rubro);
  const { dueno } = c;
  const sur = await proveedor(dueno, 'Sur');
  return {
    ...c,
    sur,
    // Loading takes two requests: the analysis returns an id and the field recognised for each
    // header, and saving sends both back. Spreading the array into an object keys the fields by
    // column number, as in `{ 0: ..., 1: ... }`. `datos` is spread last, so it can add to or
    // replace what is sent. A refused list comes back as the error body.
    async cargar(filas: readonly Fila[], proveedorId = sur, datos: object = {}, titulos = TITULOS) {
      const archivo = await planilla([titulos, ...filas]);
      const { id, encabezados }: AnalisisCompra = (
        await dueno.post('/listas/analizar', { ...archivo, proveedorId })
      ).cuerpo;
      return (
        await dueno.post('/listas/guardar', { id, mapeo: { ...encabezados.map((e) => e.campo) }, ...datos })
      ).cuerpo;
    },
    renglones: async (consulta = ''): Promise<RenglonLista[]> =>
      (await dueno.get(`/listas/${sur}/renglones?${consulta}`)).cuerpo.renglones,
    ficha: async (id: number) => (await dueno.get(`/productos/${id}`)).cuerpo,
    deshacer: async (cambio: string | null) => (await dueno.deshacer(cambio)).cuerpo.descripcion,
  };
}

test('a list remembers the one before, and what was tied or separated by hand', async () => {
  const { dueno, cargar, renglones, sur } = await comercio();
  const { varianteId } = await articulo(dueno, 'Tarugo de 8');
  await cargar([
    ['T8', 'TARUGOS 8 MM', 1000],
    [null, 'LIJA 100%', 50],
    [null, 'MECHA', 70],
  ]);
  const [tarugos] = await renglones();
  const camino = `/listas/renglon/${tarugos?.id}`;
  expect((await dueno.get(`${camino}/sugerencias`)).cuerpo).toMatchObject([{ varianteId, parecido: 0.67 }]);
  // The multiplier is how many units the row's price covers, and the price is divided by it to get
  // a unit cost, so 0 can't be accepted.
  expect((await dueno.put(camino, { varianteId, multiplicador: 0 })).estado).toBe(400);
  expect((await dueno.put(camino, { varianteId, multiplicador: 100 })).cuerpo.como).toBe('a_mano');

  const segunda: Fila[] = [
    ['T8', 'TARUGO N8', 1200],
    [null, 'Lija 100%', 50],
    [null, 'Pinza', 70],
  ];
  expect(await cargar(segunda)).toMatchObject({ renglones: 3, unidos: 1, aRevisar: 1, tipo: 'lista' });
  // The previous cost is found by code for T8, although its description changed, and by
  // description for the sandpaper, whatever its case. Pinza wasn't in the first list, so it has
  // none.
  expect((await renglones()).map((r) => r.costoAnteriorCentavos)).toEqual([100_000, 5000, null]);
  const consultas = [
    'filtro=cambiaron',
    'filtro=sin_unir',
    'buscar=%25',
    'buscar=_',
    'buscar=a+a+a+a+a+t8+zz',
    'pagina=99999999999',
  ];
  // `fila` is the row in the sheet, where the headers take row 1. Only row 2 changed its price,
  // from 1000 to 1200. `%` finds just the description that contains it and `_` finds nothing, so
  // neither acts as a wildcard. The long search still finds row 2 although no row contains `zz`,
  // and a page far past the end is empty rather than an error.
  const filas = await Promise.all(consultas.map(async (c) => (await renglones(c)).map((r) => r.fila)));
  expect(filas).toEqual([[2], [3, 4], [3], [], [2], []]);

  const [unido] = await renglones('filtro=unidos');
  // The tie made by hand in the first list carried over through the supplier's code, with its
  // multiplier of 100.
  expect(unido).toMatchObject({ articulo: 'Tarugo de 8', multiplicador: 100, como: 'codigo_proveedor' });
  await dueno.delete(`/listas/renglon/${unido?.id}`);
  // Untying the row also forgets the stored equivalence, so the next list wouldn't tie T8 through
  // it.
  expect((await dueno.get(`/compras/equivalencias/${sur}`)).cuerpo).toEqual([]);
  // `consultar` is no number, which leaves the only row without a price and the whole list
  // refused.
  expect((await cargar([['T8', 'TARUGO', 'consultar']])).error.mensaje).toBe(
    'La lista no tiene renglones con precio.',
  );
});

test('what a list would change, product by product', async () => {
  const { dueno, cargar, renglones, sur, ficha } = await comercio();
  const de = { costoCentavos: 1000, precioCentavos: 1500 };
  await articulo(dueno, 'alambre', { ...de, ...conCodigo('A') });
  await articulo(dueno, 'Bisagra', { ...de, ...conCodigo('B'), proveedorNuevo: 'Norte' });
  const clavo = await articulo(dueno, 'Clavo', { ...de, ...conCodigo('C') });
  const oeste = await proveedor(dueno, 'Oeste');
  const comprarAlOeste = () =>
    dueno.post('/compras', {
      proveedorId: oeste,
      renglones: [{ varianteId: clavo.varianteId, cantidad: 1, costoCentavos: 1000 }],
    });
  // Elsewhere for once.
  await comprarAlOeste();
  await articulo(dueno, 'Disco', { ...de, ...conCodigo('D') });
  const { varianteId } = await articulo(dueno, 'Enchufe', de);
  // Alambre gets three rows: 13 each, 120 for ten, which is 12 each, and one without a price. The
  // lowest unit cost above zero wins, hence 1200. Clavo has only a suggested price, so its cost
  // stays at 1000. Disco repeats the cost and price it already has and isn't reported.
  await cargar([
    ['A', 'alambre suelto', 13],
    ['A', 'alambre caja x 10', 120],
    ['A', 'alambre sin precio', 0],
    ['B', 'bisagra', 21],
    ['C', 'clavo', 0, 18],
    ['D', 'disco', 10, 15],
    ['E', 'mal unido', 5000],
  ]);
  // 500_000 cents divided by 1e-9 gives 5e14, an impossible cost; the article is left out of the
  // changes instead of being offered with it.
  await dueno.put(`/listas/renglon/${(await renglones()).at(-1)?.id}`, { varianteId, multiplicador: 1e-9 });
  // Matching an array also checks its length, so Disco and Enchufe must be absent. A cost going
  // from 1000 to 2100 is marked `dudoso`, one going to 1200 isn't. Alambre's margin of 50 % on
  // 1200 gives 1800, suggested as 2000 after rounding up.
  expect((await dueno.get(`/listas/${sur}/cambios`)).cuerpo).toMatchObject([
    {
      nombre: 'alambre',
      costoNuevoCentavos: 1200,
      precioSugeridoCentavos: 2000,
      dudoso: false,
      esSuProveedor: true,
    },
    { nombre: 'Bisagra', costoNuevoCentavos: 2100, dudoso: true, esSuProveedor: false },
    {
      nombre: 'Clavo',
      costoNuevoCentavos: 1000,
      precioSugeridoCentavos: 1800,
      precioListaCentavos: 1800,
      esSuProveedor: true,
    },
  ]);
  // The product's page already names Oeste after a single purchase, yet the changes above still
  // treat Clavo as belonging to this supplier.
  expect((await ficha(clavo.id)).proveedor).toBe('Oeste');
  // Whoever it is bought from again and again is its supplier.
  await comprarAlOeste();
  expect((await dueno.get(`/listas/${sur}/cambios`)).cuerpo[2]).toMatchObject({ esSuProveedor: false });
});

test('applying a list moves kits too; its undo spares what was changed since, and asks for labels again', async () => {
  const { dueno, db, cargar, ficha, deshacer, sur, empleado } = await comercio();
  const de = { costoCentavos: 1000, precioCentavos: 1500 };
  const [a, b, c] = [
    await articulo(dueno, 'Alambre', de),
    await articulo(dueno, 'Bisagra', de),
    await articulo(dueno, 'Clavo', de),
  ];
  const kit = await articulo(dueno, 'Kit', {
    precioCentavos: 100,
    kit: [{ varianteId: a.varianteId, cantidad: 2 }],
  });
  await cargar(['Alambre', 'Bisagra', 'Clavo', 'Kit'].map((nombre) => [null, nombre, 12, 30]));
  // `quien` lets the same request be sent by an employee instead of the owner.
  const aplicar = (elegidos: unknown, quien = dueno) => quien.post(`/listas/${sur}/aplicar`, { elegidos });
  const todos = [a, b, c, kit].map(({ id }) => ({ productoId: id, costo: true, precioCentavos: 3000 }));

  // An article with neither cost nor price counts as not chosen, and 999 doesn't exist, so the
  // first request is left with nothing. In the second, one price out of range rejects the valid
  // ones too. In the third, being allowed to edit lists isn't enough to change costs and prices.
  const rechazos = [
    await aplicar([{ productoId: a.id }, { productoId: 999, costo: true }]),
    await aplicar([...todos, { productoId: b.id, precioCentavos: 1e10 }]),
    await aplicar(todos, await empleado({ listas_proveedor: 'editar' })),
  ];
  expect(rechazos.map((r) => r.cuerpo.error.mensaje)).toEqual([
    'No elegiste nada para actualizar.',
    'Revisá el precio de Bisagra.',
    'No tenés permiso para cambiar costos y precios.',
  ]);
  const { cuerpo, cambio } = await aplicar(todos);
  // Four articles were chosen but only three costs are written: the kit's cost follows from its
  // parts, 2 × 1200 = 2400, so it counts for its price alone.
  expect(cuerpo).toEqual({ costos: 3, precios: 4 });
  expect(await ficha(kit.id)).toMatchObject({ costoCentavos: 2400, proveedorId: sur });

  await dueno.patch(`/productos/${b.id}`, { precioCentavos: 3100 });
  // Sets each label as printed after the last price change, so no article is waiting for one.
  // Those found waiting further down are there because of the undo.
  ejecutar(db, sql`UPDATE productos SET precio_actualizado = '2022', etiqueta_impresa = '2023'`);
  expect(await deshacer(cambio)).toBe(
    'Deshizo: Aplicó la lista de Sur: 3 costos y 4 precios de venta (1 no se tocaron porque se cambiaron después)',
  );
  // Bisagra was edited after the list was applied, so it keeps 1200 and 3100 while the others go
  // back, though its supplier is empty like the kit's. The kit returns to 2 × 1000 = 2000.
  expect(await Promise.all([a, b, kit].map(({ id }) => ficha(id)))).toMatchObject([
    de,
    { costoCentavos: 1200, precioCentavos: 3100, proveedorId: null },
    { costoCentavos: 2000, precioCentavos: 100, proveedorId: null },
  ]);
  // Bisagra is missing here because the undo didn't touch its price.
  expect(variantesConPrecioNuevo(db)).toEqual([a, c, kit].map((p) => p.varianteId));
  expect((await dueno.get('/listas')).cuerpo).toMatchObject([{ aplicada: null, aRevisar: 4 }]);
});

test('a list also shows the kits that get dearer with what it changes, and each keeps its own cost', async () => {
  const { dueno, cargar, ficha, sur } = await comercio();
  const flexible = await articulo(dueno, 'Flexible', { costoCentavos: 100_000, precioCentavos: 150_000 });
  const kit = await articulo(dueno, 'Kit', {
    precioCentavos: 250_000,
    kit: [{ varianteId: flexible.varianteId, cantidad: 2 }],
  });
  await cargar([[null, 'Flexible', 1500]]);
  const cambios = async () => (await dueno.get(`/listas/${sur}/cambios`)).cuerpo;
  // Without `precioCentavos` the request asks for the cost alone, and the selling price stays as
  // it is.
  const aplicar = (id: number, precioCentavos?: number) =>
    dueno.post(`/listas/${sur}/aplicar`, { elegidos: [{ productoId: id, costo: true, precioCentavos }] });
  // The list never mentions the kit; it appears because two Flexible at 150_000 make 300_000. Both
  // suggestions keep the current margin: 50 % for Flexible, and 25 % for the kit, 300_000 × 1.25 =
  // 375_000.
  expect(await cambios()).toMatchObject([
    { nombre: 'Flexible', costoNuevoCentavos: 150_000, precioSugeridoCentavos: 225_000 },
    {
      nombre: 'Kit',
      costoActualCentavos: 200_000,
      costoNuevoCentavos: 300_000,
      precioSugeridoCentavos: 375_000,
    },
  ]);
  // Although `costo` is true, choosing the kit alone moves only its price. Its cost waits until
  // Flexible itself goes up, two lines below.
  await aplicar(kit.id, 375_000);
  expect(await ficha(kit.id)).toMatchObject({ costoCentavos: 200_000, precioCentavos: 375_000 });
  await aplicar(flexible.id);
  expect(await ficha(kit.id)).toMatchObject({ costoCentavos: 300_000, precioCentavos: 375_000 });
  expect(await cambios()).toEqual([]);
});

test('a pack that the list names costs what the list says of it, or stays, whatever its units cost', async () => {
  const { dueno, cargar, ficha, sur } = await comercio('kiosco');
  const lata = await articulo(dueno, 'Lata', { costoCentavos: 100_000, precioCentavos: 150_000 });
  // The pack has a cost of its own, 550_000, below the 600_000 that six cans cost. Nothing may
  // overwrite it with a multiple of the can.
  const pack = await articulo(dueno, 'Seis latas', {
    costoCentavos: 550_000,
    precioCentavos: 800_000,
    packVarianteId: lata.varianteId,
    packCantidad: 6,
  });
  const aplicar = (...ids: number[]) =>
    dueno.post(`/listas/${sur}/aplicar`, {
      elegidos: ids.map((productoId) => ({ productoId, costo: true })),
    });
  const costos = async () => [(await ficha(lata.id)).costoCentavos, (await ficha(pack.id)).costoCentavos];
  const listar = (deLata: number, delPack: number) =>
    cargar([
      [null, 'LATA', deLata],
      [null, 'SEIS LATAS', delPack],
    ]);

  await listar(1200, 5500);
  // The pack is listed at exactly what it costs now, so only the can has changed. Worked out from
  // the cans it would be 6 × 1200 = 7200 and would show up here.
  expect((await dueno.get(`/listas/${sur}/cambios`)).cuerpo).toMatchObject([{ nombre: 'Lata' }]);
  const { cambio } = await aplicar(lata.id);
  expect(await costos()).toEqual([120_000, 550_000]);
  await dueno.deshacer(cambio);
  expect(await costos()).toEqual([100_000, 550_000]);
  // Now the pack does have a new cost in the list, but applying the can alone must still leave it
  // at 550_000 until it is chosen itself.
  await listar(1200, 6600);
  await aplicar(lata.id);
  expect(await costos()).toEqual([120_000, 550_000]);
  await aplicar(pack.id);
  expect(await costos()).toEqual([120_000, 660_000]);
});

test('suppliers are compared by the unit, each with its list in force; a quote counts on its last day', async () => {
  const { dueno, db, cargar } = await comercio();
  const { id, varianteId } = await articulo(dueno, 'Cinta', conCodigo('C'));
  // The day in Argentina, so many days from now. The validity of a quote is counted in those days,
  // so the test can't use fixed dates.
  const dia = (dias: number) => diaArgentino(new Date(Date.now() + dias * 86_400_000));
  // Replaced by the next load from the same supplier: its price of 1 must not appear in any
  // comparison.
  await cargar([['C', 'CINTA VIEJA', 1]]);
  await cargar([
    ['C', 'CINTA', 100],
    ['C', 'CINTA X 10', 900],
  ]);
  // Ten for 900 makes 9000 cents each, which beats the single one at 10000, so Sur is represented
  // by its best row. `masBarato` stays false while there is no other supplier to be cheaper than.
  expect(opcionesPorVariante(db).get(varianteId)).toMatchObject([{ costoCentavos: 9000, masBarato: false }]);
  await cargar([['C', 'CINTA', 80]], await proveedor(dueno, 'Hoy'), {
    tipo: 'presupuesto',
    valeHasta: dia(0),
  });
  await cargar([['C', 'CINTA', 70]], await proveedor(dueno, 'Ayer'), {
    tipo: 'presupuesto',
    valeHasta: dia(-1),
  });
  await cargar([['C', 'CINTA', 0]], await proveedor(dueno, 'Sin precio'));
  const borrado = await proveedor(dueno, 'Borrado');
  await cargar([['C', 'CINTA', 60]], borrado);
  await dueno.post(`/proveedores/${borrado}/borrar`);

  const ver = async (camino: string) =>
    (await dueno.get(camino)).cuerpo.map(
      (o: OpcionProveedor) => `${o.proveedor} ${o.costoCentavos}${o.masBarato ? '!' : ''}`,
    );
  // Comparing for one article leaves out the expired quote, the row without a price and the
  // deleted supplier, even though two of those would be cheaper than Hoy.
  expect(await ver(`/listas/articulo/${id}`)).toEqual(['Hoy 8000!', 'Sur 9000']);
  // The search lists rows rather than suppliers: Sur appears twice, the deleted supplier is
  // included and the row without a price goes last. The expired quote is left out here too. An
  // accent in the query makes no difference.
  expect(await ver('/listas/buscar?q=cínta')).toEqual([
    'Borrado 6000',
    'Hoy 8000',
    'Sur 9000',
    'Sur 10000',
    'Sin precio 0',
  ]);
  expect([await ver('/listas/buscar?q=c'), await ver('/listas/buscar?q=%25%25')]).toEqual([[], []]);
  // An empty list of variants means none of them, whereas leaving the argument out means all.
  expect(opcionesPorVariante(db, []).size).toBe(0);
});

test('rows become products; a refused one skips itself, and an undo frees the codes of the unused', async () => {
  const { dueno, cargar, renglones, deshacer, ficha, sur } = await comercio();
  await articulo(dueno, 'Lija fina');
  // A deleted product keeps its code, which is what later stops Mecha from being created with the
  // same one.
  const borrado = await articulo(dueno, 'Viejo', conCodigo('77900002'));
  await dueno.post(`/productos/${borrado.id}/borrar`);
  await cargar([
    ['1', 'CAJA X 12 TARUGO LARGO', 120, null, '77900001'],
    ['2', 'MECHA', 10, null, '77900002'],
    ['3', 'CAJA X 50 LIJA FINA', 500],
    ['4', 'CABLE ROJO ROLLO X 100 MTS', 5000],
    [null, '*** PINTURAS ***', 0],
  ]);
  // The margin goes in as text with a decimal comma, which has to be accepted just like a number.
  const crear = (datos: object, vista = '') =>
    dueno.post(`/listas/${sur}/crear${vista}`, { todos: true, margen: '40,0', ...datos });
  for (const mal of [{ margen: -1 }, { categoriaId: 999 }, { todos: 'sí', itemIds: 'x' }]) {
    expect((await crear(mal)).estado).toBe(400);
  }
  // Packaging is taken off the name and turned into the multiplier. 120 for a box of 12 gives 1000
  // cents each; 40 % on top makes 1400, rounded up to 2000. The cable becomes an article sold by
  // the metre, 5000 for 100 metres being 5000 cents a metre.
  expect((await crear({}, '/vista')).cuerpo).toMatchObject([
    { nombre: 'Tarugo largo', multiplicador: 12, costoCentavos: 1000, precioCentavos: 2000 },
    { nombre: 'Mecha', existente: null },
    { nombre: 'Lija fina', existente: 'Lija fina' },
    { nombre: 'Cable rojo', unidad: 'm', multiplicador: 100, costoCentavos: 5000 },
    { costoCentavos: 0, precioCentavos: 0 },
  ]);
  const { cuerpo, cambio } = await crear({});
  // Tarugo largo and Cable rojo are created and Lija fina is tied to the one the shop has, which
  // makes three rows. The other two are skipped with their reason and don't stop the rest.
  expect(cuerpo).toEqual({
    creados: 2,
    unidos: 1,
    renglones: 3,
    saltados: [
      { descripcion: 'Mecha', motivo: 'El código 77900002 ya lo tiene "Viejo" (borrado).' },
      { descripcion: '*** pinturas ***', motivo: 'No tiene precio en la lista.' },
    ],
  });
  // Only the two rows that can't be created are left, and a run that achieves nothing is an error
  // rather than a result of zero.
  expect((await crear({})).cuerpo.error.mensaje).toBe('No se pudo crear ninguno.');

  const cable = (await renglones()).at(-2);
  expect((await ficha(cable?.productoId ?? 0)).proveedorId).toBe(sur);
  const venta = {
    items: [{ varianteId: cable?.varianteId, cantidad: 1 }],
    pagos: [{ medio: 'efectivo', importeCentavos: 7000 }],
  };
  // The sale makes the cable a used article, so the undo has to keep it and its tie.
  expect((await dueno.post('/ventas', venta)).estado).toBe(201);
  expect(await deshacer(cambio)).toBe(
    'Deshizo: Creó 2 artículos desde la lista de Sur y unió 1 que ya existían (1 quedó porque ya se usó)',
  );
  expect((await renglones()).map((r) => r.articulo)).toEqual([null, null, null, 'Cable rojo', null]);
  // Creating Tarugo largo again works only because the undo freed its code 77900001. Lija fina
  // lost its tie in the undo and is joined once more.
  expect((await crear({})).cuerpo).toMatchObject({ creados: 1, unidos: 1 });
});

test('a first list makes no second article of what the shop has, and cuts no measure for a pack', async () => {
  const { dueno, cargar, renglones, sur } = await comercio();
  await articulo(dueno, 'Raza adulto 15kg', { costoCentavos: 5_000_000, precioCentavos: 8_015_000 });
  await articulo(dueno, 'Tornillo 4 x 40', conCodigo('1001'));
  // Code 1001 is also that of the shop's Tornillo 4 x 40, but the names have nothing in common, so
  // the row stays untied and a Tubo is created from it. The numbers after an X are measures here
  // and must not divide the price.
  await cargar([
    ['1001', 'TUBO 20 X 20 X 1,2', 14_500],
    ['1002', 'TORNILLO 6 X 110', 40],
    ['1003', 'COLA 2,25 X 8', 16_000],
    ['1004', 'RAZA ADULTO 15 KGS', 42_000],
    ['1005', 'TORNILLO 4 X 50', 30],
  ]);
  const ver = async (datos: object) => {
    const { cuerpo } = await dueno.post(`/listas/${sur}/crear/vista`, { margen: 40, ...datos });
    // Writes each group as one line: the similar article as a question if there is one, then the
    // name and the cost in whole units.
    return cuerpo.map((g: GrupoACrear) =>
      [g.parecido && `¿${g.parecido}?`, g.nombre, g.costoCentavos / 100].filter(Boolean).join(' '),
    );
  };
  const comoVienen = [
    'Tubo 20 x 20 x 1,2 14500',
    'Tornillo 6 x 110 40',
    'Cola 2,25 x 8 16000',
    '¿Raza adulto 15kg? Raza adulto 15 kgs 42000',
    'Tornillo 4 x 50 30',
  ];
  const [tubo, , cola, raza] = (await renglones()).map((r) => r.id);
  expect(await ver({ todos: true })).toEqual(comoVienen);
  // Told that rows come as packs, the 8 in `X 8` is read as a quantity: 16000 / 8 = 2000, and it
  // disappears from the name.
  expect(await ver({ todos: true, vienenVarios: true })).toContain('Cola 2,25 2000');
  // `salvo` turns the general answer round for the rows it names: only Cola is read as a pack, and
  // the other four lines stay as they were.
  expect(await ver({ todos: true, salvo: [cola] })).toEqual(comoVienen.with(2, 'Cola 2,25 2000'));
  // A row picked by its id carries no question about a similar article, since somebody has chosen
  // it on purpose.
  expect(await ver({ itemIds: [raza] })).toEqual(['Raza adulto 15 kgs 42000']);

  expect((await dueno.post(`/listas/${sur}/crear`, { todos: true })).cuerpo).toMatchObject({
    creados: 4,
    saltados: [{ descripcion: 'Raza adulto 15 kgs', motivo: expect.stringContaining('Raza adulto 15kg') }],
  });
  expect((await dueno.get(`/listas/renglon/${raza}/sugerencias`)).cuerpo).toMatchObject([
    { nombre: 'Raza adulto 15kg' },
  ]);
  expect((await dueno.post(`/listas/${sur}/crear`, { itemIds: [raza] })).cuerpo.creados).toBe(1);
  expect((await renglones()).find((r) => r.id === tubo)?.articulo).toBe('Tubo 20 x 20 x 1,2');
});

test('of a new distributor every article is created that is none of the shop, and somebody may say so of the rest', async () => {
  const { dueno, cargar, sur } = await comercio('supermercado');
  for (const nombre of ['Yerba Playadito 1 kg', 'Arroz Marolio 1 kg', 'Atún al natural 170 g'])
    await articulo(dueno, nombre);
  // This supplier's sheet has two columns and no codes, so its own headers are passed and names
  // are all there is to compare.
  await cargar(
    [
      ['ARROZ GALLO 1 KG', 10],
      ['HARINA PUREZA 1 KG', 20],
      ['ARROZ PLAYADITO 1 KG', 25],
      ['YERBA MATE PLAYAD. 1KG', 30],
      ['ARROZ MARLIO LARGO FINO 1 KG', 40],
      ['ATUN AL NATURAL CUMANA 170 G', 50],
    ],
    sur,
    {},
    ['Artículo', 'Precio'],
  );
  const ver = async (datos: object): Promise<GrupoACrear[]> =>
    (await dueno.post(`/listas/${sur}/crear/vista`, { todos: true, ...datos })).cuerpo;
  const grupos = await ver({});
  // The first three share at most a product or a brand with an article. ARROZ PLAYADITO takes one
  // word from each of two different articles and so resembles neither. The last three match on
  // both in spite of an abbreviation, a misspelling or an extra word.
  expect(grupos.map((g) => g.parecido)).toEqual([
    null,
    null,
    null,
    'Yerba Playadito 1 kg',
    'Arroz Marolio 1 kg',
    'Atún al natural 170 g',
  ]);
  const sonOtros = grupos.at(-1)?.itemIds;
  expect((await ver({ sonOtros })).at(-1)?.parecido).toBe(null);
  // Three rows resembled nothing and one was declared to be different, which makes four. The other
  // two similar ones stay out.
  expect((await dueno.post(`/listas/${sur}/crear`, { todos: true, sonOtros })).cuerpo.creados).toBe(4);
});

test('a price of 100 g makes articles that are sold by weight, and says nothing of a piece', async () => {
  const { dueno, cargar, sur, ficha, renglones } = await comercio('supermercado');
  const pieza = await articulo(dueno, 'Salamín', { costoCentavos: 0, precioCentavos: 300_000 });
  const horma = await articulo(dueno, 'Queso', {
    costoCentavos: 500_000,
    precioCentavos: 900_000,
    unidad: 'kg',
  });
  const filas = [
    ['SALAMIN', 2000],
    ['QUESO', 600],
    ['JAMON BARRA X 5 KG', 900],
  ];
  // The header says the price is for 100 g, so it is multiplied by ten to get a kilo: 600 becomes
  // 6000, or 600_000 cents.
  await cargar(filas, sur, {}, ['Artículo', 'Precio x 100gr']);
  const cambian = async () =>
    (await dueno.get(`/listas/${sur}/cambios`)).cuerpo.map(
      (c: { productoId: number; costoNuevoCentavos: number }) => [c.productoId, c.costoNuevoCentavos],
    );
  // Salamín is sold by the piece, and a price by weight doesn't tell what a piece costs, so only
  // Queso gets a new cost.
  expect(await cambian()).toEqual([[horma.id, 600_000]]);
  await dueno.post(`/listas/${sur}/crear`, { todos: true, margen: 50 });
  const [suyo, , jamon] = await renglones();
  // 900 for 100 g is 900_000 cents a kilo, and 50 % more makes 1_350_000. The `X 5 KG` of the name
  // doesn't divide the price.
  expect(await ficha(jamon?.productoId ?? 0)).toMatchObject({
    unidad: 'kg',
    costoCentavos: 900_000,
    precioCentavos: 1_350_000,
  });

  // Four of them make a kilo.
  const union = { varianteId: pieza.varianteId, multiplicador: 4 };
  // 2000 for 100 g is 20_000 a kilo; divided among four pieces that is 5000 each, or 500_000
  // cents.
  await dueno.put(`/listas/renglon/${suyo?.id}`, union);
  expect(await cambian()).toContainEqual([pieza.id, 500_000]);
});

test('of two creations that overlap, the later creates nothing twice', async () => {
  const { dueno, db, cargar, sur } = await comercio();
  await cargar([[null, 'MECHA', 10]]);
  const crear = () => crearDesdeLista(db, sur, { todos: true }, dueno.id);
  // The creation is a generator: nothing runs until `next()`, which takes it to its first pause.
  // The second one then runs to its end in between, so when the first resumes, the row it was
  // going to use is already taken and it must fail instead of making a duplicate.
  const demorada = crear();
  demorada.next();
  expect(deCorrido(crear()).creados).toBe(1);
  expect(() => deCorrido(demorada)).toThrow('No se pudo crear ninguno.');
});

test('the sizes of one name and cost become one product, each row tied to its own', async () => {
  const { dueno, cargar, renglones, sur } = await comercio('ropa');
  await cargar([
    [null, 'REMERA LISA', 100, null, null, 's', 'NEGRO'],
    [null, 'REMERA LISA', 100, null, null, 'M', 'NEGRO'],
    [null, 'REMERA LISA', 120, null, null, 'XXL', 'NEGRO'],
  ]);
  // S and M share name and cost and become one product with two variants. XXL costs 120 instead of
  // 100, so it becomes a product of its own. The small `s` of the sheet is stored as S.
  expect((await dueno.post(`/listas/${sur}/crear`, { todos: true, margen: 100 })).cuerpo.creados).toBe(2);
  expect((await renglones()).map((r) => `${r.productoId} ${r.articulo}`)).toEqual([
    '1 Remera lisa · S NEGRO',
    '1 Remera lisa · M NEGRO',
    '2 Remera lisa · XXL NEGRO',
  ]);
});

test("a price is the whole article's: a row for each model needs no size, and makes no second article", async () => {
  const { dueno, db, cargar, renglones, sur } = await comercio('ropa');
  const talles = (...cuales: string[]) => ({ variantes: cuales.map((talle) => ({ talle })) });
  const buzo = await articulo(dueno, 'Buzo canguro', { costoCentavos: 1000, ...talles('S', 'M') });
  const gorra = await articulo(dueno, 'Gorra', { costoCentavos: 1000 });
  // The first two rows name no size and are still tied by their name, even though Buzo canguro has
  // two. The last one asks for an XXL that the article doesn't have, so it waits.
  await cargar([
    ['B1', 'BUZO CANGURO', 12],
    ['G1', 'GORRA', 13],
    ['C1', 'CAMPERA', 90],
    ['B9', 'CAJA X 6 BUZO CANGURO', 60, null, null, 'XXL'],
  ]);
  const unidos = async () => (await renglones()).map((r) => `${r.articulo} ${r.como}`);
  expect(await unidos()).toEqual([
    'Buzo canguro nombre_exacto',
    'Gorra nombre_exacto',
    'null null',
    'null null',
  ]);
  const { cuerpo, cambio } = await dueno.post(`/listas/${sur}/crear`, { todos: true });
  // Only Campera is new. The box of six goes to the Buzo canguro that exists rather than making a
  // second article with that name.
  expect(cuerpo).toMatchObject({ creados: 1, unidos: 1 });
  expect((await unidos()).slice(2)).toEqual(['Campera a_mano', 'Buzo canguro a_mano']);
  await dueno.deshacer(cambio);
  expect((await unidos()).slice(2)).toEqual(['null null', 'null null']);

  // Each of its sizes costs that, also those that come later.
  await dueno.patch(`/productos/${gorra.id}`, talles('Chica', 'Grande'));
  const costos = async ({ id }: { id: number }) => {
    const { variantes } = (await dueno.get(`/productos/${id}`)).cuerpo;
    const opciones = opcionesPorVariante(db);
    return variantes.map((v: { id: number }) => opciones.get(v.id)?.[0]?.costoCentavos);
  };
  // Buzo costs 12 in both sizes; the box at 60 / 6 = 10 would be cheaper, but the undo untied it.
  // Gorra was tied before it had sizes, and the ones added afterwards get its 1300 as well.
  expect([await costos(buzo), await costos(gorra)]).toEqual([
    [1200, 1200],
    [1300, 1300, 1300],
  ]);
  expect((await dueno.get(`/listas/${sur}/cambios`)).cuerpo).toMatchObject([
    { nombre: 'Buzo canguro', costoNuevoCentavos: 1200 },
    { nombre: 'Gorra', costoNuevoCentavos: 1300 },
  ]);
});

test('a type of customer that pays less than an article costs by now is named wherever its cost rises', async () => {
  const { dueno, cargar, sur } = await comercio();
  const { id } = (await dueno.post('/catalogos/listas', { nombre: 'Gremio' })).cuerpo;
  // `precios` holds a special price for each type of customer, by its id. At 604_600 it is still
  // above the cost of 500_000, so nothing is reported yet.
  const pinza = await articulo(dueno, 'Pinza', {
    costoCentavos: 500_000,
    precioCentavos: 900_000,
    precios: { [id]: 604_600 },
  });
  const conPocaGanancia = async () => (await dueno.get('/productos?margenBajo=1')).cuerpo.productos;
  expect(await conPocaGanancia()).toEqual([]);
  // The new cost of 657_200 stays under the normal price of 900_000 but goes over the 604_600 that
  // Gremio pays.
  await cargar([[null, 'Pinza', 6572]]);
  const menorPorTipo = { tipo: 'Gremio', precioCentavos: 604_600 };
  const renglones = [{ varianteId: pinza.varianteId, cantidad: 1, costoCentavos: 657_200 }];
  // The warning has to come before the cost is accepted, both when looking at the list and when
  // checking the prices of a purchase.
  expect((await dueno.get(`/listas/${sur}/cambios`)).cuerpo).toMatchObject([{ menorPorTipo }]);
  expect((await dueno.post('/compras/revisar-precios', { renglones })).cuerpo).toMatchObject([
    { menorPorTipo },
  ]);

  // Registering the purchase is what raises the cost. From then on the article is listed as low on
  // margin, while the special price itself is left unchanged.
  await dueno.post('/compras', { renglones });
  expect(await conPocaGanancia()).toMatchObject([{ nombre: 'Pinza', menorPorTipo }]);
  expect((await dueno.get(`/productos/${pinza.id}`)).cuerpo.precios).toEqual({ [id]: 604_600 });
  // Nobody pays it while the feature is off.
  await dueno.put('/comercio/funciones', { funcion: 'listas_por_cliente', usar: false });
  expect(await conPocaGanancia()).toEqual([]);
});
