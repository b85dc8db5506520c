/*
 * Drives a bicycle shop's screens mostly by keyboard and scanner, against a real server and
 * database, and compares what a page or paper shows with what the API then answers. Each test sets
 * up its own shop through the owner's API calls, opens a page as some person with `puestoDe`, and
 * sends keys to it. Keys go to whatever has the focus, so nearly every step first waits for a
 * dialog, a total or a focused field. Without those waits the next keys could land in the previous
 * step.
 */
import { expect, test } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { dentroDe, formatearDia } from '#shared/formato.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a bike is sold for a used one, cash and instalments, one of them is collected late, and it is repaired', async () => {
  // The last day of March has no counterpart in April, June or September, so the due dates further
  // down are taken from the plan that the server answers and aren't written out here.
  enElMomento('2026-03-31T12:00');
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno, db } = comercio;
  const bici = await cargar(dueno, 'Bici rodado 29', 500_000, '7790001000019');
  // From here on the product asks for a frame number whenever it is sold, which is why the first
  // Enter below leads to that question and not to the payment.
  await dueno.put(`/bicis/producto/${bici.id}`, { modo: 'cuadro' });
  await dueno.put('/bicis/config', { cuotas: { interesMensual: 5 } });
  await dueno.post('/clientes', { nombre: 'Juan Pérez' });

  // A seller, who may not see the plans, still has this one signed.
  const vendedor = await comercio.empleado({ ventas: 'editar', clientes: 'ver', ordenes: 'editar' });
  const { pagina, pulsar, teclear, escanear, impreso, barreras } = await puestoDe(
    comercio,
    vendedor,
    '/vender',
  );
  const { listo, total, dialogo, registrada } = mirarMostrador(pagina);
  await listo();
  await escanear(bici.codigo);
  await total('500.000');
  await pulsar('Enter');
  await dialogo('Número de cuadro');
  await escanear('QB2400123');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // The payment is built up in three parts: 120.000 for the used bike and 80.000 in cash leave
  // 500.000 − 200.000 = 300.000 for the instalments.
  await pulsar('u');
  await teclear('120000\n');
  await dialogo('Bici usada por $ 120.000,00');
  await teclear('Playera roja');
  await pulsar('Tab');
  await teclear('px 7\n');
  await dice(pagina.getByLabel('Ya pagado')).toContain('Bici usada');
  await teclear('80000\n');
  await pulsar('p');
  await teclear('juan');
  await pagina.getByRole('option', { name: /JUAN PÉREZ/ }).waitFor();
  await pulsar('Enter');
  await pagina.getByText('Paga en cuotas JUAN PÉREZ').waitFor();
  // Their prices are still being read.
  await pagina.locator('button[data-loading]').waitFor({ state: 'detached' });
  await pulsar('Enter');
  await dialogo('$ 300.000,00 en cuotas');
  await teclear('6');
  // Kept from before the sale is confirmed, to be held against the signed paper later: what the
  // customer was shown and what they sign have to agree.
  const previsto = await pagina.getByLabel('Vencimientos').innerText();
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await registrada(1);

  const firmado = await impreso(() => pulsar('Alt+p'));
  const plan = (await dueno.get('/bicis/cuotas/1')).cuerpo;
  // The 5 % a month is charged on the whole amount for each of the 6 months: 300.000 × 1,30 =
  // 390.000, and a sixth of that is 65.000, or 6.500.000 cents.
  expect(plan).toMatchObject({ cliente: 'JUAN PÉREZ', cuotas: 6, cuotaCentavos: 6_500_000 });
  for (const papel of [previsto, firmado]) {
    expect(papel.match(/\$\s65\.000,00/g)).toHaveLength(6);
    for (const { vencimiento } of plan.cuadro) expect(papel).toContain(formatearDia(vencimiento));
  }
  expect((await dueno.get('/bicis/vendidas')).cuerpo).toMatchObject([
    { cuadro: 'QB2400123', cliente: 'JUAN PÉREZ' },
  ]);
  // The used bike has entered the stock as a product of its own, and what was allowed for it,
  // 120.000, is its cost.
  expect((await dueno.get('/productos?q=playera')).cuerpo.productos).toMatchObject([
    { nombre: 'Bici usada Playera roja', costoCentavos: 12_000_000 },
  ]);

  // The first instalment is made ten days late directly in the database, as the plan was signed
  // only a moment ago.
  ejecutar(db, sql`UPDATE cuotas_plan_cuotas SET vencimiento = ${dentroDe(-10)} WHERE numero = 1`);
  // The owner collects on a page of their own. The seller's page stays open meanwhile and is used
  // again for the repair.
  const caja = await puestoDe(comercio, dueno, '/cuotas');
  const ventana = (name: string) => caja.pagina.getByRole('dialog', { name, exact: true });
  await caja.pagina.getByText('Hace 10 días').waitFor();
  await caja.pulsar('Enter');
  await ventana('JUAN PÉREZ').waitFor();
  await caja.pulsar('F4');
  // The instalment of 65.000 plus 650 for being late, which is 1 % of it.
  await dice(ventana('Cobrarle a JUAN PÉREZ')).toContain('$ 65.650,00');
  await caja.teclear('20000\n');
  await ventana('Recibo de JUAN PÉREZ').waitFor();
  // The 20.000 come off the debt in full: 390.000 − 20.000 = 370.000. In the same way the first
  // instalment goes from 65.000 to 45.000.
  expect(await caja.impreso(() => caja.pulsar('Control+p'))).toContain('$ 370.000,00');

  // The late interest that was just paid isn't proposed again.
  await caja.pulsar('Escape');
  await dice(ventana('JUAN PÉREZ')).toContain('Faltan $ 45.000,00');
  expect(await caja.barreras()).toEqual([]);
  await caja.pulsar('F4');
  // On the 45.000 that are left, the same 1 % would be 450. It is shown as paid already, so the
  // amount proposed is the bare 45.000. The `s` flag lets the pattern run across the lines of the
  // dialog.
  await dice(ventana('Cobrarle a JUAN PÉREZ')).toMatch(/ya pagó \$ 450,00.*A cobrar\s+\$ 45\.000,00/s);

  // Its owner's whole name is enough, and it isn't the bike that the workshop knows of him.
  await dueno.post('/bicis/taller/bici', { clienteId: plan.clienteId, descripcion: 'Plegable' });
  await pagina.getByRole('link', { name: 'Taller' }).click();
  // Waits for the field to have the focus and not just to be visible, since the keys that follow
  // go wherever the focus is.
  const enCampo = (nombre: string) => pagina.getByLabel(nombre).and(pagina.locator(':focus')).waitFor();
  await pagina.getByText('No hay órdenes abiertas').waitFor();
  await pulsar('F2');
  await enCampo('Cliente');
  await teclear('juan pérez');
  await pagina.getByRole('option', { name: /JUAN PÉREZ/ }).waitFor();
  await pulsar('Enter');
  // The customer's known bike is offered first. The arrow moves away from it, and only then does
  // Tab lead to the field that describes another one.
  await pagina.getByLabel('Plegable').press('ArrowRight');
  await pulsar('Tab');
  await enCampo('Cómo es la bici');
  await teclear('Rodado 29\n');
  await enCampo('Qué pide el cliente');
  await pulsar('F2');
  await teclear('Purgar los frenos\n15000\n\n');
  const orden = pagina.getByRole('dialog').last();
  await dice(orden).toContain('En el taller');
  await pulsar('t');
  await enCampo('Días de garantía');
  await teclear('30\n');
  await dice(orden).toContain('Trabajo listo');
  // The order keeps the bike in a field called `vehiculo`, as the last check shows, but no word
  // about cars may reach this screen.
  expect(await orden.innerText()).not.toMatch(/patente|kilómetros|vehículo/i);
  await pulsar('F4');
  await total('15.000');
  await pulsar('F9');
  await registrada(2);
  // Nobody marks the order as delivered: charging it as sale 2 does that.
  expect((await dueno.get('/ordenes/1')).cuerpo).toMatchObject({
    estado: 'entregada',
    clienteId: plan.clienteId,
    vehiculo: 'Bici Rodado 29',
  });
});

test('a bike is received with Enter alone, from somebody new and when it comes back', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const mecanico = await comercio.empleado({ ordenes: 'editar' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, mecanico, '/ordenes');
  const enCampo = (nombre: string) => pagina.getByLabel(nombre).and(pagina.locator(':focus')).waitFor();
  await pagina.getByText('No hay órdenes abiertas').waitFor();

  await pulsar('F2');
  await enCampo('Cliente');
  await teclear('Marta Sol\n');
  await enCampo('Celular');
  // The telephone can be left empty. Enter on the blank field simply goes on.
  await pulsar('Enter');
  await enCampo('Cómo es la bici');
  await teclear('Playera roja\n');
  await enCampo('Qué pide el cliente');

  // The order is left before it is saved, yet the customer is found by name right after: they were
  // stored on the way.
  await pulsar('Escape', 'F2');
  await enCampo('Cliente');
  await teclear('marta');
  await pagina.getByRole('option', { name: /MARTA SOL/ }).waitFor();
  await pulsar('Enter');
  // For a customer whose bike is known, the description becomes optional, so a bare Enter must
  // pass without an alert.
  await enCampo('Si es otra, cómo es');
  expect(await pagina.getByRole('alert').count()).toBe(0);
  await pulsar('Enter');
  await enCampo('Qué pide el cliente');
});

test('of two bikes on one line, whoever takes one back says which', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno } = comercio;
  const { id: varianteId } = await cargar(dueno, 'Bici rodado 29', 500_000, '7790001000019');
  const { id: productoId } = (await dueno.get('/productos?q=rodado')).cuerpo.productos[0];
  await dueno.put(`/bicis/producto/${productoId}`, { modo: 'cuadro' });
  // Three frames sold on a single line of three units, so the line alone can't tell which bikes
  // come back.
  const bicis = ['QB1', 'QB2', 'QB3'].map((cuadro) => ({ varianteId, cuadro }));
  await dueno.post('/ventas', { items: [{ varianteId, cantidad: 3 }], bicis });
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(comercio, dueno, '/ventas/1');
  const { dialogo, registrada } = mirarMostrador(pagina);
  await dialogo(/^Venta N/);
  await pagina.getByRole('button', { name: /Cambio o devolución/ }).waitFor();
  await pulsar('F4');
  await dialogo(/¿Qué vuelve de la venta/);
  await teclear('2\n');
  // Two of the three at 500.000 each.
  await dice(pagina.locator('[aria-label=Cobro]').getByLabel('A favor del cliente')).toContain('1.000.000');
  await pulsar('Enter');
  await dialogo('¿Cuál es la que vuelve?');
  expect(await barreras()).toEqual([]);
  // Typed in lower case, it still finds QB1. A bike that was chosen is no longer offered for the
  // second place.
  await escanear('qb1');
  await pulsar('Enter');
  await pagina.getByRole('radio', { name: 'QB1' }).waitFor({ state: 'detached' });
  // QB2 and QB3 are left. The arrow passes over QB2 and takes QB3, so QB2 is the one that remains
  // sold.
  await pulsar('ArrowDown', 'Enter');
  await dialogo('¿Cómo se lo devolvés?');
  await pulsar('e', 'Enter');
  await registrada(2);
  expect((await dueno.get('/bicis/vendidas')).cuerpo).toMatchObject([{ cuadro: 'QB2' }]);
});
