/*
 * Checks what typed words and single letters do in the searches of the till and the calculator:
 * when they pick an article or a customer, when they choose an option of a dialog, and when they
 * must do nothing. Each test opens a shop and a page with comercioConPantallas and puestoDe, and
 * most follow the till through the helpers of mirarMostrador. Timing is part of what is tested, so
 * some answers are held back with demorar and one page is kept busy on purpose. What was really
 * sold or added is then read from the API.
 */
import { expect, test } from 'vitest';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('the size and colour that were typed choose it, and with several left only those are offered', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const variantes = ['S Negro', 'M Negro', 'M Blanco', 'L Blanco'].map((uno) => {
    const [talle, color] = uno.split(' ');
    return { talle, color };
  });
  await dueno.post('/productos', { nombre: 'Remera lisa', precioCentavos: 100_000, variantes });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, registrada, total } = mirarMostrador(pagina);
  await listo();

  // Size and colour leave one variant, so it goes on the ticket with no question. Without the
  // colour, as in the next search, M Negro and M Blanco are both left.
  await teclear('remera m blanco\n');
  await total('$ 1.000,00');
  await teclear('remera m\n');
  await dialogo('Remera lisa');
  // The first row is the heading. S Negro and L Blanco must be missing, though they are the same
  // article.
  expect(await pagina.getByRole('dialog').getByRole('row').allInnerTexts()).toEqual([
    expect.stringContaining('Talle'),
    expect.stringMatching(/^M\s+Negro/),
    expect.stringMatching(/^M\s+Blanco/),
  ]);
  // Enter takes the first row, M Negro, as the sale read at the end confirms.
  await pulsar('Enter');
  await total('$ 2.000,00');
  await pulsar('F9');
  await registrada(1);
  expect(await vendido(dueno)).toEqual(['1 Remera lisa · M · Blanco, 1 Remera lisa · M · Negro']);
});

test('what is typed over the word that a search opens with takes its place', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { pagina, teclear } = await puestoDe(comercio, comercio.dueno, '/calculadora');
  await pagina.getByLabel('Largo').fill('10');
  await pagina.getByLabel('Alto').fill('3');
  await pagina.getByRole('row', { name: /Látex interior/ }).click();
  const buscador = pagina.getByRole('dialog').getByRole('searchbox');
  // The search fills in its word after it opens; typing before that would prove nothing about what
  // gets replaced.
  await expect.poll(() => buscador.inputValue()).toBe('Látex interior');
  // Plain keys, not fill, since fill empties a field by itself and would pass even if the word
  // weren't selected.
  await teclear('tersuave');
  expect(await buscador.inputValue()).toBe('tersuave');
});

test('a customer is found with a wrong letter, and added only when that is chosen', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { codigo: pan } = await cargar(dueno, 'Pan', 100, '7790000000017');
  await dueno.post('/clientes', { nombre: 'González Eduardo' });
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, registrada, total, sinDialogo } = mirarMostrador(pagina);
  const nombres = async () => (await dueno.get('/clientes')).cuerpo.map((c: { nombre: string }) => c.nombre);
  await listo();
  await escanear(pan);
  await total('$ 100,00');

  await pulsar('F3');
  await dialogo('Cliente de la venta');
  // The record says González, with z and an accent; the search has to forgive both.
  await teclear('gonzales eduardo');
  // Enter takes the highlighted option, so the test waits until that is González.
  await pagina.locator('[role=option][data-combobox-selected]', { hasText: 'GONZÁLEZ' }).waitFor();
  await pulsar('Enter');
  await sinDialogo();
  await dice(pagina.getByRole('main')).toContain('GONZÁLEZ EDUARDO');

  // Nobody is called so: an Enter or two add nobody.
  await pulsar('F3');
  await teclear('ramona\n\n');
  await pagina.getByRole('option', { name: /^Agregar a RAMONA/ }).waitFor();
  await pulsar('Enter');
  // Three Enters by now, and the list of customers is as it was. Adding takes an ArrowDown onto
  // the option first.
  expect(await nombres()).toEqual(['GONZÁLEZ EDUARDO']);
  await pulsar('ArrowDown', 'Enter');
  await dice(pagina.getByLabel('Avisos')).toContain('Agregaste a RAMONA a tus clientes');
  await dice(pagina.getByRole('main')).toContain('RAMONA');
  // Undo takes RAMONA off the sale and out of the customers too.
  await pulsar('Control+z');
  await dice(pagina.getByRole('main')).toContain('Elegir el cliente');
  expect(await nombres()).toEqual(['GONZÁLEZ EDUARDO']);

  // F9 comes while the search is still looking.
  await pulsar('F3');
  await dialogo('Cliente de la venta');
  // Holds back the answer of the customer search, so that both the Enter and F9 come before it.
  // The sale must still carry the customer.
  const contestar = await demorar(pagina, '/clientes?*');
  await teclear('eduardo\n');
  await pulsar('F9');
  contestar();
  await registrada(1);
  expect((await dueno.get('/ventas/1')).cuerpo).toMatchObject({ cliente: 'GONZÁLEZ EDUARDO' });
});

test('a name typed while the till asks how it is paid or given back goes to the search, and charges nothing', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { codigo: pan, id } = await cargar(dueno, 'Pan', 100, '7790000000017');
  await cargar(dueno, 'Dulce de leche', 1000, '7790000000024');
  await cargar(dueno, 'Té', 500, '7790000000031');
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, registrada, total, sinDialogo } = mirarMostrador(pagina);
  await listo();

  await escanear(pan);
  await total('$ 100,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // "d" alone is debit, and "e" cash.
  await teclear('dulce\n');
  // 100 of bread and 1.000 of dulce de leche: the whole word went to the search, and its first
  // letter didn't charge by debit.
  await total('$ 1.100,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Typed without its accent, it still finds Té, and the total goes from 1.100 to 1.600.
  await teclear('te\n');
  await total('$ 1.600,00');

  // A letter, looked at, is still a choice; and one that is pressed again goes on to the next plan.
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('c', 'c');
  await dialogo('¿Cómo paga?');
  // The pause parts the two presses of c from the d that follows. Typed close together, letters
  // may be taken for a name.
  await pagina.waitForTimeout(600);
  await pulsar('d', 'Enter');
  await registrada(1);

  // A second sale, of one Pan, made through the API to have something to give back.
  await dueno.post('/ventas', { items: [{ varianteId: id, cantidad: 1 }] });
  await pulsar('F6', '2', 'Enter');
  await dialogo('¿Qué vuelve de la venta N.º 2?');
  await pulsar('F2', 'Enter', 'Enter');
  await dialogo('¿Cómo se lo devolvés?');
  await teclear('dulce\n');
  await sinDialogo();
  // The bread that comes back takes 100 off the 1.000 of the article just searched for. The ticket
  // stays open, and no third sale appears in the list below.
  await total('$ 900,00');
  expect(await vendido(dueno)).toEqual(['1 Pan, 1 Dulce de leche, 1 Té', '1 Pan']);
  // The d that was looked at before Enter did choose debit.
  expect((await dueno.get('/ventas/1')).cuerpo.pagos).toMatchObject([{ medio: 'debito' }]);
});

test('letters that choose something are no name, and Ctrl+Z after a scan still brings back the line', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno } = comercio;
  const { codigo: cubierta } = await cargar(dueno, 'Cubierta', 100, '7790000000017');
  const { codigo: casco } = await cargar(dueno, 'Casco', 1000, '7790000000024');
  await dueno.post('/clientes', { nombre: 'Rosa Paz' });
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, total } = mirarMostrador(pagina);
  await listo();
  await escanear(cubierta, casco);
  await total('$ 1.100,00');
  // Takes off Casco, the last line, which leaves 100; the scan that follows makes it 200.
  await pulsar('Delete');
  await escanear(cubierta);
  await total('$ 200,00');
  await pulsar('Control+z');
  // 200 and the 1.000 of Casco: undo reaches past the scan to the deleted line, and the scanned
  // piece stays.
  await total('$ 1.200,00');

  // The page is busy while she types: what P brings comes with the name right behind it.
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Not awaited here, so that the keys below arrive while this loop blocks the page for 800 ms.
  const ocupada = pagina.evaluate(
    'for (const hasta = performance.now() + 800; performance.now() < hasta; );',
  );
  // The p chooses the option and rosa is the name to look for; no letter may get lost between the
  // two.
  await teclear('prosa');
  await ocupada;
  await pagina.getByRole('option', { name: /ROSA PAZ/ }).waitFor();
  await pulsar('Enter');
  // Enter on a button that is still disabled would do nothing, so it waits for it to be enabled.
  await pagina.getByRole('button', { name: 'Armar el plan', disabled: false }).waitFor();
  await pulsar('Enter');
  const frecuencia = pagina.getByLabel('Frecuencia');
  await frecuencia.focus();
  // In a list of options the browser picks by first letters. These must reach it, and not be taken
  // for a name to search.
  await teclear('qu');
  expect(await frecuencia.locator('option:checked').innerText()).toBe('Quincenal');
  await pulsar('Escape');
  await dialogo('¿Cómo paga?');
});
