/*
 * Walks a car dealer's screens through a whole sale, from loading the car to closing the till, and
 * then checks what a seller without access to costs gets to see. In the first test each step feeds
 * the next: the deposit and the trade-in lower what is owed, the rest becomes a plan, and the
 * plan's first instalment is the peso cash the till expects. The order of the steps therefore
 * matters, and a changed amount has to be carried through to the end.
 */
import { expect, test } from 'vitest';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a car is loaded, sold with a trade-in, dollars and instalments, and the till closes right in both currencies', async () => {
  const comercio = await comercioConPantallas('rodados');
  const { pagina, pulsar, teclear, impreso, barreras } = await puestoDe(
    comercio,
    comercio.dueno,
    '/unidades',
  );
  // Locators are looked up again at each use, so `dialogo` is whichever dialog is last in the page
  // at that moment, not the one open now.
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];
  const llenar = async (campos: Record<string, string>) => {
    for (const [titulo, valor] of Object.entries(campos))
      await dialogo.getByLabel(titulo, { exact: true }).fill(valor);
  };

  await dice(pantalla).toContain('No hay unidades en el local');
  await pulsar('F2');
  await llenar({
    Marca: 'Fiat',
    Modelo: 'Cronos',
    Dominio: 'ae123cd',
    'N.º de chasis': '8ap359',
    'Precio de venta': '20000000',
    'Lo que pagaste': '16543210',
  });
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(dialogo).toMatch(/FIAT CRONOS · AE 123 CD.*Disponible/s);

  await pulsar('F4');
  await dice(dialogo).toContain('Va a faltar $ 20.000.000,00');
  await teclear('Marta Ríos');
  // The option has to be on show before the arrow key is pressed, or there would be nothing to
  // move to.
  await pagina.getByRole('option', { name: /^Agregar a MARTA/ }).waitFor();
  await pulsar('ArrowDown', 'Enter');
  await llenar({ 'DNI o CUIT': '30111222' });
  await dialogo.getByRole('radiogroup', { name: 'Paga en' }).getByLabel('Dólares').check();
  await llenar({ Seña: '1000', 'Cotización del dólar': '1250' });
  // 1,000 dollars at 1,250 pesos each.
  await dice(dialogo).toContain('Equivale a $ 1.250.000,00');
  await pulsar('F6');
  await llenar({ Marca: 'Ford', Modelo: 'Ka', Dominio: 'kkk111', 'En cuánto se toma': '6750000' });
  await pulsar('Enter');
  // 20,000,000 less the deposit of 1,250,000 and the 6,750,000 of the trade-in leaves 12,000,000.
  await dice(dialogo).toContain('Va a faltar $ 12.000.000,00');
  expect(await barreras()).toEqual([]);
  await pulsar('Control+Enter');
  await dice(dialogo).toMatch(/^Recibo de seña.*Imprimir/s);
  await pulsar('Escape');
  await dice(dialogo).toMatch(/Operación N.º 1 · MARTA RÍOS.*Falta cobrar\s+\$ 12\.000\.000,00/s);

  await pulsar('F6');
  await dice(dialogo).toContain('Financiar en cuotas');
  // Twelve instalments at 60 % a year, which is 5 % a month: 12,000,000 × 0.05 / (1 − 1.05^−12) =
  // 1,353,904.92. Compounded over a year, 1.05^12 − 1 gives the 79.59 % that the contract must
  // state.
  await teclear('12\n60');
  await dice(dialogo).toContain('12 cuotas mensuales de $ 1.353.904,92');
  await pulsar('Enter');
  await dice(dialogo).toContain('No falta cobrar nada');
  expect(await barreras()).toEqual([]);

  await pulsar('F8', 'Enter');
  await dice(dialogo).toMatch(/^Boleto de compraventa.*Imprimir/s);
  const boleto = await impreso(() => pulsar('Control+p'));
  for (const dato of [
    '30111222',
    '8AP359',
    'FORD KA · KKK 111',
    'US$ 1.000,00',
    '$ 1.353.904,92',
    '79,59 %',
    'SEXTA:',
  ]) {
    expect(boleto).toContain(dato);
  }
  // What the dealer paid for the car must not reach a paper the buyer takes home.
  expect(boleto).not.toContain('16.543.210');
  await dialogo.getByRole('button', { name: 'Listo' }).click();
  await dice(dialogo).toContain('Boleto firmado, falta entregar');
  await pulsar('F9');
  await teclear('41200');
  await pulsar('Enter');
  await dice(dialogo).toMatch(/^Recibo de entrega.*Imprimir/s);
  // Escape closes the receipt, and only then can P reach the operation below and open the plan.
  await pulsar('Escape', 'p');

  await dice(dialogo).toContain('Plan de MARTA RÍOS');
  await pulsar('F4');
  await dice(dialogo).toContain('Va a la cuota 1 de 12.');
  await pulsar('Enter');
  await dice(dialogo).toContain('Recibo N.º 1');
  expect(await impreso(() => pulsar('Control+p'))).toMatch(/Cuota 1 de 12.*\$ 1\.353\.904,92/);

  await pagina.goto(`${comercio.url}/caja`);
  await dice(pantalla).toContain('US$ 1.000,00');
  await pulsar('F9');
  // The pesos are the one instalment collected. The deposit came in as dollars and is counted
  // apart, and the traded-in car is no cash at all.
  await llenar({ 'Cuánto contaste': '1353904,92', 'Dólares que contaste': '1000' });
  await pulsar('Enter');
  await dice(dialogo).toContain('¿Cerrar la caja?');
  await pulsar('Enter');
  await dice(pantalla).toContain('Últimos cierres');
  // An array has to match in length too, so exactly one closing may exist. Its amounts are in
  // centavos: 1,353,904.92 pesos and 1,000.00 dollars.
  expect((await comercio.dueno.get('/caja')).cuerpo.anteriores).toMatchObject([
    {
      efectivoEsperadoCentavos: 135_390_492,
      diferenciaCentavos: 0,
      dolares: { esperadoCentavos: 100_000, diferenciaCentavos: 0 },
    },
  ]);
});

test('a seller sees no cost, and meets the owner’s floor', async () => {
  const comercio = await comercioConPantallas('rodados');
  // In centavos: a cost of 7,770.00 and a floor of 8,880.00, figures that appear nowhere else in
  // this test and so can be searched for.
  const costos = { costoCentavos: 777_000, precioMinimoCentavos: 888_000 };
  await comercio.dueno.post('/unidades', {
    marca: 'Honda',
    modelo: 'Wave',
    dominio: 'A123BCD',
    precioCentavos: 999_000,
    ...costos,
  });
  await comercio.dueno.post('/clientes', { nombre: 'Marta Ríos' });
  const vendedor = await comercio.empleado({ unidades: 'editar', operaciones: 'editar', ventas: 'ver' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, vendedor, '/unidades/1');
  const dialogo = pagina.getByRole('dialog').last();
  // Looks for both amounts as the screen would write them, and also for the labels, which would
  // give away that there is something hidden.
  const secretos = /7\.770|8\.880|pagaste|mínimo|Invertido|Ganancia/i;

  await dice(dialogo).toContain('$ 9.990,00');
  await pulsar('F3');
  await dice(dialogo).toContain('Precio de venta');
  // Reads the whole body, not just the dialog, so the list behind it is covered as well.
  expect(await pagina.locator('body').innerText()).not.toMatch(secretos);
  await pulsar('Escape', 'F4');
  await dice(dialogo).toContain('Va a faltar');
  await teclear('marta');
  await pulsar('Enter');
  await dice(dialogo).toContain('Domicilio');
  const precio = dialogo.getByLabel('Precio', { exact: true });
  // One peso under the floor. The message has to refuse it without naming the figure, which the
  // last check of this test confirms for the dialog.
  await precio.fill('8879');
  await pulsar('Enter');
  await dice(dialogo).toContain('Ese precio está por debajo de lo que autorizó el dueño.');
  // Below the list price of 9,990 but above the floor, so the seller may agree to it.
  await precio.fill('9000');
  await pulsar('Enter');
  await dice(dialogo).toContain('Operación N.º 1');
  expect(await dialogo.innerText()).not.toMatch(secretos);
});
