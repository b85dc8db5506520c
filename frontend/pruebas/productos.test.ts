/*
 * Drives the product screens in a browser and compares what they show with what the service has
 * stored. Each test opens a shop of its own, of the trade whose behaviour it needs, so the ids and
 * lists it reads depend on nothing but its own steps. Records are often prepared through `dueno`,
 * changed through the page and read back through `dueno` again. Where the screen gives no sign
 * that a change is done, the reading is polled.
 */
import { expect, test } from 'vitest';
import type { ServicioLavadero } from '#servidor/lib/oficios/lavadero/fila.ts';
import { dentroDe } from '#shared/formato.ts';
import { esperarQueCalle } from './calma.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a supplier raises its prices, its notice is kept, and the increase is undone', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  // Gaseosa comes from another supplier, to show that an increase for Dulces del Sur leaves it
  // alone.
  for (const [nombre, proveedorNuevo, costoCentavos, precioCentavos] of [
    ['Alfajor', 'Dulces del Sur', 60_000, 99_900],
    ['Caramelo', 'Dulces del Sur', 3_000, 5_000],
    ['Gaseosa', 'Bebidas Norte', 100_000, 150_000],
  ]) {
    await dueno.post('/productos', { nombre, proveedorNuevo, costoCentavos, precioCentavos });
  }
  // Caramelo has id 2 because it is the second product loaded into a new shop.
  const [caramelo] = (await dueno.get('/productos/2')).cuerpo.variantes;
  // Tira is a pack of ten Caramelos and is given no cost: it has to come from them, 10 × 3,000 =
  // 30,000 centavos.
  const deCaramelos = { packVarianteId: caramelo.id, packCantidad: 10 };
  await dueno.post('/productos', { nombre: 'Tira', precioCentavos: 45_000, ...deCaramelos });
  // Pairs of cost and price in the order of the service's list, so that one comparison covers all
  // the products at once.
  const precios = async () => {
    const { productos } = (await dueno.get('/productos')).cuerpo;
    return productos.map((p: Record<string, number>) => [p.costoCentavos, p.precioCentavos]);
  };
  const antes = await precios();

  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/productos');
  await dice(pagina.getByRole('grid')).toContain('$ 999,00');
  expect(await barreras()).toEqual([]);
  // Whoever can't see the list hears the row that the search box came to, and what each box marks.
  await pulsar('ArrowDown');
  // The focus stays in the search box while the arrows move through the rows; this attribute is
  // what tells a screen reader which row is current.
  const actual = await pagina.getByRole('searchbox').getAttribute('aria-activedescendant');
  await dice(pagina.locator(`[id="${actual}"]`)).toContain('Caramelo');
  await pagina.getByRole('checkbox', { name: 'Marcar Caramelo' }).waitFor();
  await pagina.getByRole('button', { name: 'Aumentar precios' }).click();
  await pagina.getByRole('combobox', { name: 'Proveedor' }).selectOption('Dulces del Sur');
  await pagina.getByLabel('Porcentaje').focus();
  await teclear('12,5');

  // A kiosk rounds up to the peso: 999 and 12.5 % are 1,123.875.
  const vista = pagina.getByRole('grid', { name: 'Cómo quedan' });
  // Caramelo goes from 50 to 56.25, which is rounded up to 57.
  await dice(vista).toMatch(/Caramelo\s+\$ 50,00\s+\$ 57,00\s+Alfajor\s+\$ 999,00\s+\$ 1\.124,00\s+Tira/);
  // It is of no supplier, and costs what the sweets do.
  await dice(vista).toMatch(/Tira\s+Sigue a su costo.*\s+\$ 450,00\s+\$ 507,00$/);
  // The preview has stored nothing so far.
  expect(await precios()).toEqual(antes);
  expect(await barreras()).toEqual([]);

  await pagina.getByRole('button', { name: 'Aumentar', exact: true }).click();
  await pagina.getByText('Aumentaste 3 precios un 12,5 %').waitFor();
  // Prices are rounded up to the peso but costs are not: Caramelo's cost becomes 3,375 centavos.
  // Tira's becomes ten times that, 33,750, and its price goes from 450 to 506.25, rounded up to
  // 507. Gaseosa is as it was.
  expect(await precios()).toEqual([
    [67_500, 112_400],
    [3_375, 5_700],
    [100_000, 150_000],
    [33_750, 50_700],
  ]);

  const aviso = { name: 'lista.txt', mimeType: 'text/plain', buffer: Buffer.from('Aumenta un 12,5 %') };
  await pagina.locator('input[type=file]').setInputFiles(aviso);
  await pagina.getByRole('button', { name: 'Ver lista.txt' }).waitFor();
  // The notice is counted on the increase's own entry, which stands second in the activity at this
  // point.
  expect((await dueno.get('/actividad')).cuerpo[1]).toMatchObject({
    entidad: 'aumento_precios',
    adjuntos: 1,
  });

  await pagina.getByRole('button', { name: 'Deshacer el aumento' }).click();
  // Undoing restores costs as well as prices, including those of the pack, which had only
  // followed.
  await expect.poll(precios).toEqual(antes);

  await pagina.getByRole('combobox', { name: 'Proveedor' }).selectOption('Dulces del Sur');
  await pagina.getByLabel('Porcentaje').fill('10');
  await dice(vista).toContain('Alfajor');
  await pagina.getByRole('button', { name: 'Aumentar', exact: true }).click();
  await pagina.getByRole('button', { name: 'Ver las etiquetas viejas' }).click();
  const etiquetas = pagina.getByRole('grid', { name: 'Etiquetas para imprimir' });
  await dice(etiquetas).toMatch(/Alfajor.*Caramelo/s);
  // This is read once, so it has to come after the wait for Alfajor and Caramelo: a grid that was
  // still empty would pass too.
  expect(await etiquetas.innerText()).not.toContain('Gaseosa');

  // The cursor is in the percentage, and leaving afterwards loses nothing.
  await pagina.goto(`${comercio.url}/productos/aumento`);
  await pagina.getByLabel('Porcentaje').waitFor();
  await teclear('10');
  // With no supplier chosen the increase reaches every supplier's products, so Gaseosa is in the
  // preview this time.
  await dice(vista).toContain('Gaseosa');
  await pulsar('Enter');
  await pagina.getByText(/^Aumentaste/).waitFor();
  await pulsar('Escape');
  await pagina.getByRole('searchbox').waitFor();
});

test('a garment is loaded with its sizes and their codes, and its price and stock are put right', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(
    comercio,
    comercio.dueno,
    '/productos',
  );
  // Finds the article by the code scanned for size S, so it also fails if that code was not
  // stored.
  const guardada = async () => (await comercio.dueno.get('/productos/leer-codigo?c=5550001')).cuerpo.producto;
  await pagina.getByText('Todavía no hay artículos').waitFor();

  await pulsar('F2');
  await pagina.getByRole('dialog', { name: 'Nuevo artículo' }).waitFor();
  await teclear('Chomba');
  await pulsar('Tab');
  await teclear('25000');
  await pagina.getByPlaceholder('Con comas: S, M, L').focus();
  // Typed in lower case and with M first; they are stored further down as S and then M.
  await teclear('m,s,');
  await pagina.getByLabel('Stock · S').fill('3');
  await pagina.getByLabel('Stock · M').fill('4');
  // With the caret in a stock: none of the reader's digits may stay there.
  await escanear('5550001', '5550002');
  await pagina.getByText('Código 5550002 leído').waitFor();
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(pagina.getByRole('grid')).toContain('Chomba');
  // The two codes went to the sizes in their order, one each. Stocks of exactly 3 and 4 show that
  // no digit of a code stayed in the field that had the caret.
  expect((await guardada()).variantes).toMatchObject([
    { talle: 'S', stock: 3, codigos: [{ codigo: '5550001' }] },
    { talle: 'M', stock: 4, codigos: [{ codigo: '5550002' }] },
  ]);

  await pulsar('F3');
  await teclear('27500');
  await pulsar('Enter');
  await dice(pagina.getByRole('grid')).toContain('$ 27.500,00');

  // Scanning a code from the list opens its article at that very size, hence the M on the button.
  await escanear('5550002');
  await pagina.getByRole('button', { name: 'Ajustar · M: hay 4' }).click();
  await pagina.getByRole('dialog', { name: 'Ajustar el stock' }).waitFor();
  await pulsar('Space', 'Enter');
  // This is the quantity there is, not a difference: M goes from 4 to 3, and with the 3 of S the
  // article's stock ends at 6.
  await teclear('3');
  await pulsar('Tab');
  // Only the choice says what was typed.
  await teclear('Llegó rota');
  await pagina.getByRole('button', { name: 'Ajustar a 3' }).waitFor();
  await pulsar('Enter');
  await pagina.getByRole('button', { name: 'Ajustar · M: hay 3' }).waitFor();
  expect(await barreras()).toEqual([]);
  await pagina.getByRole('tab', { name: 'Historial de stock' }).click();
  await dice(pagina.getByRole('grid', { name: 'Movimientos de stock' })).toContain('Llegó rota · M');
  expect(await guardada()).toMatchObject({ precioCentavos: 2_750_000, stock: 6 });

  await pagina.goto(`${comercio.url}/productos/nuevo`);
  await pagina.getByRole('dialog', { name: 'Nuevo artículo' }).waitFor();
  // The name is taken whatever its capitals. Adding " lisa" to it is enough to make it a new one.
  await teclear('chomba');
  await pagina.getByText('Ya hay un artículo con ese nombre.').waitFor();
  await teclear(' lisa');
  await pulsar('Tab');
  await teclear('1000');
  await pulsar('Control+Enter');
  await pagina.getByRole('button', { name: 'Deshacer' }).click();
  await pagina.getByText('Se deshizo el cambio').waitFor();
  // An array has to match in length as well, so this fails if the undone article is still in the
  // list.
  expect((await comercio.dueno.get('/productos')).cuerpo.productos).toMatchObject([{ nombre: 'Chomba' }]);
});

test('an article that was loaded in a hurry gets its stock, and later its sizes out of it', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const remera = (await dueno.post('/productos/desde-caja', { nombre: 'Remera', precioCentavos: 1_500_000 }))
    .cuerpo;
  // The total comes first, then each variant with its size. A null size is the stock that belongs
  // to no size, such as `[10, [null, 10]]`.
  const hay = async () => {
    const { stock, variantes } = (await dueno.get(`/productos/${remera.id}`)).cuerpo;
    return [stock, ...variantes.map((v: Record<string, unknown>) => [v.talle, v.stock])];
  };
  const direccion = `/productos/${remera.id}/editar`;
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, direccion);
  await pagina.getByLabel('Llevar el stock').press('Space');
  await pagina.getByLabel('Precio de venta').focus();
  await pulsar('Enter');
  // Enter in the price moves on to the stock field that has just appeared. Waiting for the focus
  // keeps the 10 from being typed into the price.
  await pagina.getByLabel('Stock', { exact: true }).and(pagina.locator(':focus')).waitFor();
  await teclear('10');
  await pulsar('Enter');
  await expect.poll(hay).toEqual([10, [null, 10]]);

  await pagina.goto(comercio.url + direccion);
  await pagina.getByPlaceholder('Con comas: S, M, L').focus();
  await teclear('s,m,');
  const grilla = pagina.getByRole('table', { name: 'Stock de cada talle y color' });
  await dice(grilla).toMatch(/Sin talle\s+S\s+M\s+Stock\s+10/);
  // What is given to a size is taken out of what has none: 10 − 4 leaves 6.
  await pagina.getByLabel('Stock · S').fill('4');
  await dice(grilla).toMatch(/Stock\s+6/);
  expect(await barreras()).toEqual([]);
  await pulsar('Control+Enter');
  await pagina.getByRole('button', { name: 'Ajustar: hay 6' }).waitFor();
  // Splitting the stock neither creates nor loses any: 6 + 4 + 0 is still 10.
  expect(await hay()).toEqual([10, [null, 6], ['S', 4], ['M', 0]]);
  await pagina.getByRole('button', { name: 'Deshacer' }).click();
  await expect.poll(hay).toEqual([10, [null, 10]]);
});

test('services are loaded one after another, each with its own prices by size', async () => {
  const comercio = await comercioConPantallas('lavadero');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/productos/nuevo');
  await pagina.getByRole('dialog', { name: 'Nuevo artículo' }).waitFor();
  await teclear('Lavado completo');
  await pulsar('Tab');
  await teclear('15000');
  await pagina.getByLabel('Llevar el stock').press('Space');
  await pagina.getByLabel('Grande').fill('18000');
  await pulsar('F2');
  await pagina.getByText('Ya cargaste 1').waitFor();
  await teclear('Encerado');
  await pulsar('Tab');
  await teclear('30000');
  // A key too many throws nothing away, and the form that follows holds nothing yet.
  await pulsar('Escape');
  await pagina.getByRole('dialog', { name: '¿Salir sin guardar?' }).waitFor();
  // Escape closes only the question, and F2 then saves the form with what it held. The Escape
  // after that meets an empty form, which closes without asking.
  await pulsar('Escape', 'F2');
  await pagina.getByText('Ya cargaste 2').waitFor();
  await pulsar('Escape');
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(0);
  const servicios: ServicioLavadero[] = (await comercio.dueno.get('/lavadero/servicios')).cuerpo;
  // Encerado has no prices by size, so the 18,000 typed for the first service did not stay in the
  // form for the second. The list is not in the order of loading.
  expect(servicios.map((s) => [s.nombre, s.preciosTamano])).toEqual([
    ['Encerado', {}],
    ['Lavado completo', { grande: 1_800_000 }],
  ]);
});

test('what a list lacks is added with the name that it was looked for by', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/productos');
  // Waits until the field with exactly this label has the focus, so that what is typed next lands
  // there.
  const enCampo = (nombre: string) =>
    pagina.getByLabel(nombre, { exact: true }).and(pagina.locator(':focus')).waitFor();
  await pagina.getByRole('searchbox').waitFor();
  await teclear('turrón');
  await pagina.getByRole('button', { name: 'Cargar «turrón»' }).waitFor();
  await pulsar('F2');
  // The name is already filled in from the search, so the focus goes straight to the price.
  await enCampo('Precio de venta');
  await teclear('900\n');
  await dice(pagina.getByRole('grid')).toMatch(/Turrón.*\$ 900,00/s);

  await pagina.getByRole('link', { name: 'Fiado' }).click();
  await pagina.getByRole('searchbox').waitFor();
  await teclear('rosa díaz');
  await pagina.getByText('No encontramos a ese cliente').waitFor();
  await pulsar('F2');
  await dice(pagina.getByRole('dialog')).toContain('Nuevo cliente');
  // Nothing else is typed: the name that was searched for is enough to save the customer.
  await pulsar('Control+Enter');
  await pagina.getByRole('dialog', { name: 'ROSA DÍAZ' }).waitFor();
  await pulsar('Escape');

  await pagina.getByRole('link', { name: 'Proveedores' }).click();
  await pagina.getByRole('searchbox').waitFor();
  await teclear('distri sur');
  await pagina.getByRole('button', { name: 'Agregar «Distri sur»' }).waitFor();
  await pulsar('F2', 'Control+Enter');
  await pagina.getByText('Guardaste Distri sur').waitFor();
});

test('a stock that is typed in the list goes to no size in particular of an article that has just got them', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { id } = (await dueno.post('/productos', { nombre: 'Remera', stockInicial: 20 })).cuerpo;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/productos');
  const quieta = esperarQueCalle(pagina, []);
  await dice(pagina.getByRole('grid')).toContain('Remera');
  await pulsar('F4');
  // The sizes arrive behind the page's back, while its stock entry is open for an article that had
  // none when the list was read.
  await dueno.patch(`/productos/${id}`, { variantes: [{ talle: 'M' }, { talle: 'L' }] });
  await teclear('7\n');
  await pagina.getByText('Remera ahora viene en talles o colores.').waitFor();
  await quieta();
  // The 7 neither replaced the 20 nor was added to it; the page gave its notice instead.
  expect((await dueno.get(`/productos/${id}`)).cuerpo.stock).toBe(20);
  // The same key now opens the article with its sizes, because the list has caught up with the
  // change.
  await pulsar('F4');
  await dice(pagina.getByRole('dialog', { name: 'Remera' })).toMatch(/L\s+M|M\s+L/);
});

test('what expired is written off once, and the good ones beside it stay', async () => {
  const comercio = await comercioConPantallas('petshop');
  const { dueno } = comercio;
  const { id, variantes } = (await dueno.post('/productos', { nombre: 'Alimento', stockInicial: 13 })).cuerpo;
  const lote = { vencimiento: dentroDe(-2), cantidad: 4 };
  // An article without sizes still has one variant, and the lot hangs from that.
  await dueno.post(`/productos/variantes/${variantes[0].id}/lotes`, lote);
  const { pagina, teclear } = await puestoDe(comercio, dueno, `/productos/${id}`);
  const ficha = pagina.getByRole('dialog', { name: 'Alimento' });
  await dice(ficha).toContain('quedarían 4');
  const darDeBaja = ficha.getByRole('button', { name: 'Dar de baja' });
  await darDeBaja.click();
  await pagina.getByLabel('Cuánto sale').waitFor();
  await teclear('4\n');
  await dice(ficha).toContain('ya se dieron de baja');
  // With the button gone the lot can't be written off twice. The 13 left are the opening stock:
  // the lot's 4 had come on top of it, and 4 went out.
  expect([await darDeBaja.count(), (await dueno.get(`/productos/${id}`)).cuerpo.stock]).toEqual([0, 13]);
  await pagina.getByRole('button', { name: 'Deshacer' }).click();
  // Undoing brings the expired lot back, still waiting to be written off.
  await dice(ficha).toContain('quedarían 4');
});
