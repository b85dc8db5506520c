/*
 * Follows customers through what they owe, their points, their discounts and their returns, as the
 * person at the counter would by keyboard and reader. The tests prepare customers and movements in
 * the database or through the owner's requests, act on the screen, and then mostly ask the service
 * what was really stored. Amounts are typed and shown in pesos but stored in centavos, so $
 * 7.500,00 on the screen is 750_000 in an answer. Messages are caught inside the page instead of
 * being sent.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/** Keeps WhatsApp from opening. What it gives says where the last message went, and what it said. */
async function espiarWhatsapp(pagina: Page) {
  // The replacement lives in the page's own window, so it has to be put there after the page is
  // open, and a full reload would lose it. Each call overwrites the address before it.
  await pagina.evaluate('window.open = (direccion) => { window.abierta = direccion }');
  // Decoded, so that the tests can match the phone number, accents and line breaks as plain text.
  // It is empty while nothing was opened.
  return async () => decodeURIComponent(await pagina.evaluate<string>("window.abierta ?? ''"));
}

test('a debt moves in from the paper notebook, is paid in part with its receipt, and a wrong payment is undone', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear, escanear, impreso, barreras } = await puestoDe(comercio, dueno, '/fiado');
  const dialogo = pagina.getByRole('dialog').last();

  await dice(pagina.getByRole('main')).toContain('Nadie te debe nada');
  await pulsar('F2');
  await teclear('Rosa Paz');
  await pulsar('Enter');
  await dice(dialogo).toContain('Todavía no hay nada anotado');
  await pulsar('F7');
  // The dot separates thousands: this is 12500 pesos, not twelve and a half.
  await teclear('12.500');
  await pulsar('Enter', 'Enter');
  await teclear('Libreta');
  await pulsar('Enter');
  await dice(dialogo).toContain('Ajuste: Libreta');
  await dice(dialogo).toContain('Debe $ 12.500,00');
  expect(await barreras()).toEqual([]);

  // A stray scan is neither an amount nor an Enter, and the whole debt paid by mistake leaves no receipt behind.
  await pulsar('F4');
  await escanear('77912345');
  // The amount offered is the whole debt. Had the scanned digits gone into the field, the rest
  // would no longer be nothing.
  await dice(dialogo).toContain('Queda al día');
  await pulsar('Enter');
  await dice(dialogo).toContain('Recibo de pago');
  await pulsar('Control+z');
  await dice(dialogo).toContain('Debe $ 12.500,00');
  // Undoing the payment brings the debt back to 12.500, so 5.000 now leaves 7.500.
  await teclear('5000');
  await dice(dialogo).toContain('Queda debiendo $ 7.500,00');
  await pulsar('Enter');
  await dice(dialogo).toContain('Recibo de pago');
  expect(await impreso(() => pulsar('Control+p'))).toMatch(
    /ROSA PAZ.*5\.000,00.*Efectivo.*12\.500,00.*7\.500,00/s,
  );

  expect((await dueno.get('/clientes')).cuerpo).toMatchObject([
    { nombre: 'ROSA PAZ', saldoCentavos: 750_000 },
  ]);
  // An array in `toMatchObject` must have the same length, so this also proves that the undone
  // payment of the whole debt is not among the payments.
  expect((await dueno.get('/cobros')).cuerpo).toMatchObject([
    { importeCentavos: 500_000, medio: 'efectivo' },
  ]);
});

test("an old debt gets its reminder and last month's statement by WhatsApp, and leaves both lists", async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { db, dueno } = comercio;
  const id = cliente(db, 'RAÚL SOSA');
  await dueno.put(`/clientes/${id}`, { nombre: 'Raúl Sosa', telefono: '0221 15 555-1234' });
  const hoy = new Date();
  // The debt is 90.000 from three months ago, less 20.000 paid last month, plus 5.000 of today:
  // 75.000 in the reminder. Last month's statement stops before today's movement, so it opens at
  // 90.000 and ends at 70.000. `Date` carries a negative month into the year before, so this holds
  // in January too.
  movimiento(db, id, new Date(hoy.getFullYear(), hoy.getMonth() - 3, 10), 9_000_000);
  movimiento(db, id, new Date(hoy.getFullYear(), hoy.getMonth() - 1, 10), -2_000_000);
  movimiento(db, id, hoy, 500_000);
  const cobradora = await comercio.empleado({ ventas: 'ver', cuenta_corriente: 'ver' });
  const { pagina, pulsar, barreras } = await puestoDe(comercio, cobradora, '/cuenta-corriente/recordatorios');
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];
  const mandado = await espiarWhatsapp(pagina);

  await dice(pantalla).toContain('RAÚL SOSA');
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await pulsar('Enter');
  await dice(pantalla).toContain('Hoy no hay a quién recordarle');
  // The number was saved as it is dialled locally. The message needs it in international form:
  // 0221 15 555-1234 becomes 5492215551234, without the 0 and the 15.
  expect(await mandado()).toMatch(/5492215551234.*Raúl Sosa.*\$ 75\.000,00/);

  await pulsar('Escape');
  await pagina.getByRole('button', { name: 'Resúmenes' }).click();
  await dice(pantalla).toContain('Falta mandar · 1');
  await pulsar('Enter', 'Alt+w');
  await dice(dialogo).toContain('Mandar por WhatsApp');
  await pulsar('Enter');
  await dice(pantalla).toContain('No falta mandar ninguno');
  // The final `$` in the pattern ties the balance to the end of the message, so nothing may follow
  // the 70.000.
  expect(await mandado()).toMatch(
    /anterior: \$ 90\.000,00\n10\/\d\d Pago: -\$ 20\.000,00\n.*\$ 70\.000,00\*$/,
  );
  // Sending is also stored, which keeps the statement off the list of those still to be sent.
  expect((await dueno.get('/clientes/resumen-mes')).cuerpo).toMatchObject([{ enviado: expect.any(String) }]);
});

test('whoever keeps the points and may not see the accounts still opens a record, and asks for nothing else', async () => {
  const comercio = await comercioConPantallas('supermercado');
  const id = cliente(comercio.db, 'ROSA PAZ');
  cliente(comercio.db, 'ANA LUNA');
  const cajero = await comercio.empleado({ ventas: 'ver', clientes: 'editar' });
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, cajero, '/frecuentes');
  const dialogo = pagina.getByRole('dialog').last();
  const rechazados: string[] = [];
  // Notes each answer from here on that isn't a success. The list must stay empty: the screen may
  // not ask for accounts that this employee would be refused.
  pagina.on('response', (respuesta) => respuesta.ok() || rechazados.push(respuesta.url()));

  await dice(pagina.getByRole('main')).toContain('2 clientes');
  expect(await barreras()).toEqual([]);
  await teclear('rosa');
  await pulsar('Enter');
  await dice(dialogo).toContain('ROSA PAZ');
  expect(await pagina.getByRole('tab').allInnerTexts()).toEqual(['Datos', 'Historial', 'Puntos', 'Archivos']);
  // Two steps to the right go from the first tab, Datos, to the third, Puntos.
  await pulsar('ArrowRight', 'ArrowRight', 'F7');
  await teclear('30');
  // The arrow switches the adjustment from adding to taking away, so the 30 that was typed ends as
  // -30. A balance below zero is accepted.
  await pulsar('Enter', 'ArrowRight', 'Enter');
  await teclear('Error');
  await pulsar('Enter');
  await dice(dialogo).toMatch(/^-30 puntos/m);

  expect((await comercio.dueno.get(`/clientes/${id}`)).cuerpo.cliente.puntos).toBe(-30);
  expect(rechazados).toEqual([]);
});

test('what a customer who owes it brings back comes off the account, and not out of the drawer', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { db, dueno } = comercio;
  // The article has no sizes or colours, and its id serves as the `varianteId` of the sale below.
  const { id: productoId } = (
    await dueno.post('/productos', { nombre: 'Taladro', precioCentavos: 9_000_000 })
  ).cuerpo;
  const clienteId = cliente(db, 'RAÚL SOSA');
  // Paid entirely on account, so the customer owes exactly the 9_000_000 that the return must take
  // off again.
  const venta = await dueno.post('/ventas', {
    clienteId,
    items: [{ varianteId: productoId, cantidad: 1 }],
    pagos: [{ medio: 'cuenta', importeCentavos: 9_000_000, refId: clienteId }],
  });
  const { pagina, pulsar } = await puestoDe(comercio, dueno, `/ventas/${venta.cuerpo.id}`);
  const dialogo = pagina.getByRole('dialog').last();
  await dice(dialogo).toContain('Cambio o devolución');
  await pulsar('F4');
  await dice(dialogo).toContain('Vuelve todo');
  await pulsar('F2');
  expect(await dialogo.getByRole('textbox').inputValue()).toBe('1');
  // One adds it, and the next, while the customer is still being read, goes on to the end.
  await pulsar('Enter', 'Enter');
  await dice(dialogo).toContain('Baja de lo que debe: RAÚL SOSA');
  // The button is enabled once the customer has been read. An Enter before that would have nothing
  // to submit.
  await dialogo.locator('button[type=submit]:enabled').waitFor();
  await pulsar('Enter');
  await expect.poll(async () => (await dueno.get('/clientes')).cuerpo).toMatchObject([{ saldoCentavos: 0 }]);
});

test('a discount is typed with the same keys for a customer who has benefits, which are one step back', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Pan', 1000, '7790000000017');
  await dueno.put('/clientes/frecuentes/config', { descuentoFijo: { activo: true } });
  const { id } = (await dueno.post('/clientes', { nombre: 'Ana Paz', descuentoPorcentaje: 10 })).cuerpo;
  const { pagina, escanear, pulsar } = await puestoDe(comercio, dueno, `/vender?cliente=${id}`);
  const { dialogo, total } = mirarMostrador(pagina);
  await dice(pagina.getByRole('main')).toContain('ANA PAZ');
  await escanear(codigo);
  await total('$ 900,00');
  await pulsar('F4');
  await dialogo('Descuento en toda la venta');
  await pagina.getByLabel('Beneficio de ANA PAZ').waitFor();
  // The 20 % comes on top of the customer's 10 %: 1.000 becomes 900, and 900 less a fifth is 720.
  await pulsar('2', '0', 'Enter');
  await total('$ 720,00');
  // One step back from the discount is the customer's benefit, and the arrow takes it away. The 20
  // % stays, now on the full 1.000: 800.
  await pulsar('F4', 'Shift+Tab', 'ArrowUp', 'Enter');
  await total('$ 800,00');
});

test('whoever owes it is told the total that their prices and their discount change, and none in between', async () => {
  const comercio = await comercioConPantallas('supermercado');
  const { dueno } = comercio;
  const { id, codigo } = await cargar(dueno, 'Yerba', 1000, '7790000000017');
  const { id: listaId } = (await dueno.post('/catalogos/listas', { nombre: 'Mayorista' })).cuerpo;
  // The list price is 800 and the customer's discount takes 10 % off that: 720. The notice must
  // compare it with the 1.000 that was on the screen, not with the 800 that the list alone would
  // give.
  await dueno.patch(`/productos/${id}`, { precios: { [listaId]: 800_00 } });
  await dueno.put('/clientes/frecuentes/config', { descuentoFijo: { activo: true } });
  await dueno.post('/clientes', { nombre: 'Rosa Díaz', listaId, descuentoPorcentaje: 10 });
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo);
  await total('$ 1.000,00');
  await pulsar('Enter', 'f');
  await pagina.getByLabel('A quién').waitFor();
  await teclear('rosa');
  await pulsar('Enter');
  await dice(pagina.getByRole('dialog')).toMatch(/\$ 720,00.*Ya no son \$ 1\.000,00/s);
});

test('a sale stays with the customer who was chosen, also where an earlier main PC sends all of them', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { db, dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Pan', 1000, '7790000000017');
  cliente(db, 'ANA PAZ');
  const id = cliente(db, 'RAÚL SOSA');
  const { pagina, escanear, pulsar } = await puestoDe(comercio, dueno, `/vender?cliente=${id}`);
  await dice(pagina.getByRole('main')).toContain('RAÚL SOSA');
  // From here on, a request for one customer is answered with the whole list. The other customer
  // comes along in it, so the screen has to look for the id it asked for and may not trust that
  // the answer holds just one.
  await interceptar(pagina, '**/api/clientes?id=*', (ruta) =>
    ruta.continue({ url: `${comercio.url}/api/clientes` }),
  );
  await escanear(codigo);
  await pulsar('F9');
  await mirarMostrador(pagina).registrada(1);
  // Asked of the service, because the sale must be stored under the chosen customer, not merely
  // show that name.
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([{ clienteId: id }]);
});
