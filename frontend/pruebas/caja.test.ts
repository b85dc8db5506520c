/*
 * Works the cash register's pages as a cashier or as the owner: opening and counting a shift,
 * annulling sales, reading the history. Sales are mostly made through the API, because here they
 * only supply the amounts that the pages must show, or must hide. The sums are chosen so that each
 * wrong result would read differently. Keys go to whatever has the focus, so a step waits for its
 * text before the next key is sent.
 */
import { expect, test } from 'vitest';
import type { Persona } from '#pruebas/servidor.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/** A kiosk with 50 packets of yerba at $ 1.237, a price that shows in no other sum by chance. */
async function kiosco() {
  const comercio = await comercioConPantallas('kiosco');
  const alta = { nombre: 'Yerba', precioCentavos: 123_700, stockInicial: 50 };
  const { cuerpo: yerba } = await comercio.dueno.post('/productos', alta);
  return {
    ...comercio,
    // Pays the exact amount, so the cash expected in the drawer grows by just the price of what
    // was sold. Gives back the sale's id, from which its scannable code can be made.
    async vender(quien: Persona, cantidad: number, medio = 'efectivo'): Promise<number> {
      const items = [{ varianteId: yerba.variantes[0].id, cantidad }];
      return (await quien.post('/ventas', { items, pagos: [{ medio, importeCentavos: cantidad * 123_700 }] }))
        .cuerpo.id;
    },
    // Asks the server again at every call, and as the owner, so it also works in a test whose page
    // belongs to a cashier with fewer permissions.
    stock: async () => (await comercio.dueno.get(`/productos/${yerba.id}`)).cuerpo.variantes[0].stock,
  };
}

test('a top-up is charged once its telephone was asked for', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  await pagina.getByRole('button', { name: 'Recarga' }).waitFor();
  await pulsar('Alt+r');
  await pagina.getByRole('dialog', { name: /^Recarga/ }).waitFor();
  // One string fills three steps, each ended by its Enter: the company, the amount and the
  // telephone.
  await teclear('claro\n1000\n1155551234\n');
  await dice(pagina.getByLabel('Avisos')).toMatch(/Cobraste \$ 1\.000,00.*1155551234/);
});

test('a cashier keeps a shift by keyboard and counts it blind, and only the owner learns the difference', async () => {
  const comercio = await kiosco();
  const { dueno, vender, stock } = comercio;
  await dueno.put('/ventas/ticket', { whatsappDueno: '11 5555-1234' });
  const cajera = await comercio.empleado({ ventas: 'editar', caja: 'editar' });
  const { pagina, pulsar, teclear, escanear, impreso, barreras } = await puestoDe(comercio, cajera, '/caja');
  // Locators are looked up anew at each use, so `dialogo` stands for whichever dialog is last at
  // that moment and not for one that was open here.
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];

  await dice(pantalla).toContain('La caja está cerrada');
  await pulsar('F2');
  await teclear('10000');
  await pulsar('Enter');
  await dice(pantalla).toContain('Al abrir');

  await vender(cajera, 3);
  await vender(cajera, 4, 'debito');
  // The third sale, a cash one that is annulled further down. Its 1.237 must therefore be missing
  // from the expected cash.
  const repetida = await vender(cajera, 1);
  await pulsar('F4');
  await teclear('2000');
  // A scan in the middle of it is neither the amount nor the Enter.
  await escanear('7790001234567');
  await pulsar('Tab');
  await teclear('Hielo');
  await pulsar('Enter');
  await dice(pantalla).toContain('Hielo');

  await escanear(codigoDeVenta(repetida));
  await dice(dialogo).toContain('Venta N.º 3');
  await pulsar('Delete');
  await teclear('Repetida');
  await pulsar('Enter');
  await dice(dialogo).toContain('Venta anulada');
  await pulsar('Escape');
  // 50 − 3 − 4: the packet of the annulled sale is back.
  expect(await stock()).toBe(43);

  // The cash sale, the total sold, what should be there, and the difference.
  const secretos = /3\.711|8\.659|11\.711|211,00/;
  // The debit total may be seen, as it says nothing about what the drawer should hold.
  await dice(pantalla).toMatch(/Anulada.*\$ 4\.948,00/s);
  expect(await pantalla.innerText()).not.toMatch(secretos);
  expect(await barreras()).toEqual([]);

  // Counts note by note. An Enter on an empty field passes over that value, so the three ones fall
  // on 10.000, 1.000 and 500, which makes 11.500.
  await pulsar('F9', 'F4', 'Enter', '1', 'Enter', 'Enter', '1', 'Enter', '1');
  await dice(pagina.getByLabel('Total contado')).toContain('$ 11.500,00');
  await pulsar('Control+Enter');
  await dice(dialogo).toContain('¿Cerrar la caja?');
  expect(await dialogo.innerText()).not.toMatch(secretos);
  // Collects every refused request from here on. After closing, the cashier's page must not ask
  // the server for anything that her permissions deny.
  const rechazos: string[] = [];
  pagina.on('response', (r) => r.status() >= 400 && rechazos.push(r.url()));
  // F3 leaves in the drawer what the shift was opened with, here 10.000 of the 11.500.
  await pulsar('F3', 'Enter');
  await dice(dialogo).toContain('Tu conteo quedó guardado');
  await dice(pantalla).toContain('Últimos cierres');
  // A refused request could still be on its way, so the list is read once the network is quiet.
  await pagina.waitForLoadState('networkidle');
  expect(rechazos).toEqual([]);
  const papel = await impreso(() => pulsar('Control+p'));
  expect(papel).toContain('$ 11.500,00');
  await pulsar('Alt+w');
  await expect.poll(() => pagina.getByLabel('Celular').inputValue()).toBe('11 5555-1234');
  // `textContent` also includes text that is in the page but hidden, which `innerText` would leave
  // out. The figures may not be there either.
  expect(papel + (await pagina.locator('body').textContent())).not.toMatch(secretos);

  // The owner does get the difference: 1.150.000 − 1.171.100 = −21.100 cents.
  expect((await dueno.get('/caja/historial')).cuerpo.cajas).toMatchObject([
    {
      diferenciaCentavos: -21_100,
      dejadoCentavos: 1_000_000,
      conteo: { 10000: 1, 1000: 1, 500: 1 },
      anuladas: 1,
    },
  ]);
});

test('a count whose answer is lost closes its own shift, and not the next one', async () => {
  const comercio = await kiosco();
  const { dueno, vender } = comercio;
  // Nothing opens a shift here explicitly: the sale brings one with it, and the sale after the
  // first closing does so again.
  await vender(dueno, 1);
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/caja');
  const dialogo = pagina.getByRole('dialog').last();
  await dice(pagina.getByRole('main')).toContain('$ 1.237,00');
  await pulsar('F9');
  await teclear('1237');
  // A closed shift never opens again: the second one is too soon for what the first one brought.
  await teclear('\n\n');
  await dice(dialogo).toContain('Coincide justo');
  // The request reaches the server, which closes the shift, but the page gets a failure in place
  // of the answer. Only the first attempt is hit, so the repeated one goes through.
  await interceptar(pagina, '**/api/caja/cerrar', (ruta) => ruta.fetch().then(() => ruta.abort()), {
    times: 1,
  });
  await pulsar('Enter');
  await dice(pagina.getByRole('main')).toContain('La caja está cerrada');
  await vender(dueno, 1);
  await pulsar('Enter');
  await dice(dialogo).toMatch(/Caja cerrada.*Coincide justo/s);
  // Both shifts sold 1.237, so the dialog's text would fit either of them. What proves that the
  // repeated count went to the first one is that shift 2 is still open with its sale.
  expect((await dueno.get('/caja')).cuerpo).toMatchObject({ actual: { id: 2, ventas: 1 }, anteriores: [{}] });
});

test('the owner finds a sale by its amount, reprints it, annuls it and takes that back later', async () => {
  const comercio = await kiosco();
  const { dueno, vender, stock } = comercio;
  for (const cantidad of [1, 2, 3]) await vender(dueno, cantidad);
  await dueno.put('/ventas/ticket', {
    ancho: 58,
    pie: 'Volvé pronto',
    qr: 'https://example.com',
    color: '#AA0000',
  });
  const { pagina, pulsar, teclear, impreso, barreras } = await puestoDe(comercio, dueno, '/ventas');
  const detalle = pagina.getByRole('dialog').last();

  // 1.237 + 2.474 + 3.711. Since the three amounts differ, the one searched for below can only be
  // the second sale.
  await dice(pagina.getByRole('main')).toContain('Vendido $ 7.422,00');
  expect(await barreras()).toEqual([]);
  await teclear('2.474');
  await pulsar('Enter');
  await dice(detalle).toContain('Venta N.º 2');
  expect(await barreras()).toEqual([]);
  const ticket = await impreso(() => pulsar('Control+p'));
  for (const parte of [
    'width: 58mm',
    '#AA0000',
    '$ 2.474,00',
    'Volvé pronto',
    'class="qr"',
    'no válido como factura',
    codigoDeVenta(2),
  ]) {
    expect(ticket).toContain(parte);
  }

  await pulsar('Delete', 'Enter');
  await dice(detalle).toContain('Venta anulada');
  expect(await stock()).toBe(46);
  // After a reload the page remembers nothing of the annulment, so undoing it has to rest on what
  // the server knows.
  await pagina.reload();
  await dice(detalle).toContain('Deshacer la anulación');
  await pulsar('F7');
  await dice(detalle).toContain('Cambio o devolución');
  // All six packets are out again, and below the drawer expects the full 7.422.
  expect(await stock()).toBe(44);
  expect((await dueno.get('/caja')).cuerpo.actual.efectivoEsperadoCentavos).toBe(742_200);
});

test('an evening shift stands on its own day in the history', async () => {
  const comercio = await comercioConPantallas();
  const { db, dueno } = comercio;
  // In UTC each of these falls on the next calendar day or, for the last, on the same one: 22:30
  // on the 31st is 01:30 on 1 April. Days counted in UTC would pick the first shift. The third
  // starts exactly where the 31st ends, and must stay out.
  for (const [abierta, contadoCentavos] of [
    ['2026-03-30T22:30-03:00', 100],
    ['2026-03-31T22:30-03:00', 200],
    ['2026-04-01T00:00-03:00', 400],
  ] as const) {
    const { id } = (await dueno.post('/caja/abrir', { inicialCentavos: 0 })).cuerpo;
    await dueno.post('/caja/cerrar', { contadoCentavos });
    // Shifts open at the present moment, so the opening time is rewritten afterwards, in UTC as
    // `toISOString` gives it.
    ejecutar(db, sql`UPDATE cajas SET abierta = ${new Date(abierta).toISOString()} WHERE id = ${id}`);
  }
  const { pagina } = await puestoDe(comercio, dueno, '/caja/historial', {
    timezoneId: 'America/Argentina/Buenos_Aires',
  });
  await pagina.getByLabel('Período').selectOption('Entre fechas');
  for (const extremo of ['Desde', 'Hasta']) await pagina.getByLabel(extremo).fill('31/3/26');
  // Opened with nothing, each shift has its whole count left over. As 100, 200 and 400 add up
  // differently in every combination, $ 2,00 can only be the second shift by itself.
  await dice(pagina.getByRole('main')).toMatch(/31\/03\/2026 22:30.*1 cierre.*Sobraron \$ 2,00/s);
});

test('what a shift opened with can stay in the drawer, and an opening far from that is asked about', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  await dueno.post('/caja/abrir', { inicialCentavos: 3_000_000 });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/caja');
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];

  await dice(pantalla).toContain('Al abrir');
  await pulsar('F9');
  await teclear('30000\n');
  await dice(dialogo).toContain('¿Cerrar la caja?');
  await pulsar('F3', 'Enter');
  await dice(dialogo).toContain('Caja cerrada');
  await pulsar('Escape');

  await dice(pantalla).toContain('La caja está cerrada');
  await pulsar('F2');
  await dice(dialogo).toContain('El turno anterior dejó $ 30.000');
  // One zero too many: 300.000 against the 30.000 left behind, hence the 270.000 in the question.
  await teclear('300000');
  await pulsar('Enter');
  await dice(dialogo).toMatch(/¿Abrir la caja con \$ 300\.000.*sobran \$ 270\.000/s);
  // Escape returns to the amount and opens nothing.
  await pulsar('Escape');
  await dice(dialogo).toContain('Cuánto hay en el cajón');
  // One more, before it can be read, answers no question.
  await teclear('\n\n');
  await dice(dialogo).toContain('¿Abrir la caja');
  await pulsar('Enter');
  await dice(pantalla).toContain('Al abrir');

  // An opening can be undone at once, which leaves the register closed again.
  await pulsar('Control+z');
  await dice(pantalla).toContain('La caja está cerrada');
});
