/*
 * Exercises the product and catalogue routes over HTTP against a fresh test shop per test, whose
 * trade (kiosco, ropa, ferreteria) affects wording and available features. The owner prepares the
 * data, and employees with narrow permissions show what is trimmed or refused. Steps within a test
 * build on each other, so stock and prices asserted late depend on the earlier calls.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { leerXlsx } from '../lib/archivos/planilla/index.ts';

test('the catalogue is loaded, changed, and a change is undone, from the screens', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  const alta = await dueno.post('/productos', {
    nombre: 'Gaseosa cola 500 ml',
    precioCentavos: 120_000,
    costoCentavos: 80_000,
    categoriaNueva: 'Bebidas',
    stockInicial: 24,
    codigos: [{ codigo: '7790895000997' }],
  });
  // A write answers with a change id besides its body; deshacer takes that id further down.
  expect([alta.estado, alta.cambio]).toEqual([201, expect.any(String)]);
  const { id, variantes } = alta.cuerpo;

  expect((await dueno.get('/productos/leer-codigo?c=7790895000997')).cuerpo.producto.id).toBe(id);
  // The letters are swapped on purpose: the search has to forgive a typo and still find "Gaseosa".
  expect((await dueno.get('/productos?q=gaesosa')).cuerpo).toMatchObject({ total: 1, productos: [{ id }] });
  expect((await dueno.get('/productos?q=nada')).cuerpo).toEqual({ total: 0, productos: [] });

  const cambio = await dueno.patch(`/productos/${id}`, { precioCentavos: 150_000 });
  expect(cambio.cuerpo).toMatchObject({ precioCentavos: 150_000, stock: 24 });
  // Undoing puts the price back to 120,000, the base for the raise that follows.
  await dueno.deshacer(cambio.cambio);
  expect((await dueno.get(`/productos/${id}`)).cuerpo.precioCentavos).toBe(120_000);

  // Without aplicar this is only a preview: 120,000 plus 10% gives 132,000, and the null change
  // shows that nothing was recorded.
  const vista = await dueno.post('/productos/aumento', { porcentaje: 10 });
  expect([vista.cuerpo.ejemplos[0].despues, vista.cambio]).toEqual([132_000, null]);
  const aumento = await dueno.post('/productos/aumento', { porcentaje: 10, aplicar: true });
  expect(aumento.cambio).not.toBeNull();

  const ajuste = await dueno.post(`/productos/variantes/${variantes[0].id}/ajuste`, { stock: '' });
  expect([ajuste.estado, ajuste.cuerpo.error.mensaje]).toEqual([
    400,
    'Revisá la cantidad: tiene que ser un número.',
  ]);
  // 132,000 proves the raise was applied once and the preview did not count; 24 proves the refused
  // adjustment wrote nothing.
  expect((await dueno.get('/productos')).cuerpo).toMatchObject({
    productos: [{ stock: 24, precioCentavos: 132_000 }],
    sinPrecio: 0,
    paraCompletar: 0,
  });
});

test('whoever only sells can load what the queue is waiting for, and complete it later', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  // Seeing sales is the only permission given, which is enough for the till's routes but not for
  // the catalogue.
  const cajero = await empleado({ ventas: 'ver' });
  const datos = { codigo: '779123', nombre: 'Turrón', precioCentavos: 50_000 };
  const { estado, cuerpo } = await cajero.post('/productos/desde-caja', datos);
  // A product born at the till is marked for completion and does not control stock, since nobody
  // has counted it yet.
  expect([estado, cuerpo.paraCompletar, cuerpo.controlaStock]).toEqual([201, true, false]);
  expect((await cajero.get('/productos/tipicos?q=alfajor')).cuerpo.length).toBeGreaterThan(0);
  expect((await cajero.get('/productos')).estado).toBe(403);

  // The patch both fills in a field and closes the pending mark; afterwards the property is gone
  // from the record rather than false.
  const completo = await dueno.patch(`/productos/${cuerpo.id}`, { marca: 'Sur', completado: true });
  expect(completo.cuerpo).toMatchObject({ marca: 'Sur' });
  expect(completo.cuerpo).not.toHaveProperty('paraCompletar');
});

test("a product's stock is explained by its movements, and what was switched off can be found", async () => {
  const { dueno, empleado } = await comercioDePrueba('ropa');
  const alta = async (nombre: string, variantes: object[]) =>
    (await dueno.post('/productos', { nombre, variantes })).cuerpo;
  const remera = await alta('Remera', [
    { talle: 'S', stock: 3 },
    { talle: 'M', stock: 5 },
  ]);
  const buzo = await alta('Buzo', [{ talle: 'L', stock: 1 }]);
  // The adjustment states the counted total, not a difference: S goes from 3 to 1, which is logged
  // as -2.
  await dueno.post(`/productos/variantes/${remera.variantes[0].id}/ajuste`, {
    stock: 1,
    motivo: 'Manchadas',
  });

  // Three movements exist: the opening 3 of S, the opening 5 of M and the adjustment. The total
  // ignores the limit of 2, and the newest comes first.
  expect((await dueno.get(`/productos/${remera.id}/movimientos?limite=2`)).cuerpo).toMatchObject({
    total: 3,
    movimientos: [
      { talle: 'S', cantidad: -2, stockResultante: 1, motivo: 'Manchadas', usuario: 'ANA GÓMEZ' },
      { talle: 'M', cantidad: 5, stockResultante: 5, tipo: 'inicial' },
    ],
  });
  // Skipping the two newest leaves the oldest, the opening stock of S.
  const resto = await dueno.get(`/productos/${remera.id}/movimientos?desde=2`);
  expect(resto.cuerpo.movimientos).toMatchObject([{ talle: 'S', cantidad: 3 }]);

  await dueno.post(`/productos/${buzo.id}/borrar`);
  // Deleting only switches the product off: it is still listed here with its unit of stock.
  expect((await dueno.get('/productos/borrados')).cuerpo).toMatchObject([{ nombre: 'Buzo', stock: 1 }]);

  // Even editing sales opens neither the deleted products nor the movements; both belong to the
  // products permission.
  const cajero = await empleado({ ventas: 'editar' });
  expect((await cajero.get('/productos/borrados')).estado).toBe(403);
  expect((await cajero.get(`/productos/${remera.id}/movimientos`)).estado).toBe(403);
});

test('every path has its guard', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const encargado = await empleado({ productos: 'editar' });
  // Rows are who asks, the path, the status and the message. A word and a zero are equally invalid
  // ids. The size curve is refused to the owner too, because this shop lacks that feature, and
  // valuation is refused even to someone who may edit products.
  const respuestas = [
    [dueno, '/productos/cero', 404, 'No encontramos ese producto.'],
    [dueno, '/productos/0', 404, 'No encontramos ese producto.'],
    [dueno, '/productos/curva-talles', 404, 'Esa pantalla no está disponible.'],
    [encargado, '/productos/valuacion', 403, 'Cuánto vale el stock lo ve el dueño.'],
    [encargado, '/productos/valuacion/exportar', 403, 'Cuánto vale el stock lo ve el dueño.'],
  ] as const;
  for (const [quien, camino, estado, mensaje] of respuestas) {
    const respuesta = await quien.get(camino);
    // The path goes along as the assertion's message, so a failure names its row.
    expect([respuesta.estado, respuesta.cuerpo.error.mensaje], camino).toEqual([estado, mensaje]);
  }
  // Editing products covers categories but not price lists, which ask for another permission.
  const lista = await encargado.post('/catalogos/listas', { nombre: 'Mayorista' });
  expect(lista.cuerpo.error.mensaje).toBe('No tenés permiso para cambiar las listas de precios.');
  expect((await encargado.post('/catalogos/categorias', { nombre: 'Bebidas' })).estado).toBe(201);
  expect((await encargado.get('/catalogos/categorias')).cuerpo).toMatchObject([{ nombre: 'Bebidas' }]);
});

test('the catalogue and its value leave as workbooks in the words of the business', async () => {
  const { dueno, url } = await comercioDePrueba('ferreteria');
  // The name hides a control character, which XML does not admit in a workbook; the exported row
  // below must read "Cable rojo".
  await dueno.post('/productos', {
    nombre: 'Cable \u0002rojo',
    unidad: 'm',
    precioCentavos: 12_350,
    costoCentavos: 10_000,
    stockInicial: 2.5,
    categoriaNueva: 'Electricidad',
  });
  const bajar = async (camino: string) => {
    const respuesta = await fetch(`${url}/api${camino}`, {
      headers: { authorization: `Bearer ${dueno.token}` },
    });
    // The file name follows the two quotes of the extended header form and is percent-encoded,
    // hence the decoding before "Artículos" can be matched.
    const nombre = decodeURIComponent(respuesta.headers.get('content-disposition')?.split("''")[1] ?? '');
    return { nombre, filas: await leerXlsx(Buffer.from(await respuesta.arrayBuffer())) };
  };
  const productos = await bajar('/productos/exportar');
  expect(productos.nombre).toMatch(/^Artículos \d\d-\d\d-\d{4}\.xlsx$/);
  expect(productos.filas.map((f) => f.slice(1, 3))).toEqual([
    ['Nombre', 'Rubro'],
    ['Cable rojo', 'Electricidad'],
  ]);
  // Money leaves in whole units: 10,000 cents become 100 and 12,350 become 123.5. Fractional stock
  // is kept.
  expect(productos.filas[1]?.slice(5)).toEqual([100, 123.5, 2.5, null, 'Metro']);
  const valor = await bajar('/productos/valuacion/exportar');
  expect(valor.nombre).toMatch(/^Valor del stock /);
  // 2.5 m at a cost of 100 is 250, at a price of 123.5 is 308.75, and the difference is 58.75.
  expect(valor.filas[1]).toEqual(['Electricidad', 1, 250, 308.75, 58.75]);
});
