/*
 * Drives the sale screen in a real browser by its keys, against a service whose answers each test
 * can cut, silence or replace, and checks what is then on the screen, in `mp_cobros` and in
 * `venta_pagos`. `enElMostrador` builds the whole scene and gives back the steps the tests share:
 * `venderCon` stops at the chosen way to pay, `cobrar` starts the charge, and `cliente` settles
 * the newest one. They work in that order, since each waits for the dialog that the next one
 * needs. Amounts on the screen are in pesos and carry the QR's 10 %; those in the tables are in
 * centavos.
 */
import { expect, test } from 'vitest';
import { cajaDePrueba } from '#pruebas/cajaConectada.ts';
import { conectarMp } from '#pruebas/mercadoPago.ts';
import { direccionMuerta, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { columna, filas, sql } from '#servidor/db/sql.ts';
import { revisarCobrosAbiertos } from '#servidor/lib/enLinea/mercadoPago/abiertos.ts';
import { registrarServicio } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { RUTAS } from '#servidor/red/protocolo.ts';
import { FRAGMENTO_PANTALLA_CLIENTE } from '#shared/escritorio.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { interceptar } from './navegador.ts';
import { dice, puestoDe } from './puesto.ts';

/** A kiosk with its account linked, QR at 10 % more, and a yerba of $ 5.000 on the counter. */
async function enElMostrador({ enOtraCaja = false } = {}) {
  // Its `intervenir` is what a test sets to meddle with the calls to the online service; while it
  // gives undefined, they go on as usual.
  const servicio = await servicioEnLineaIntervenido({ simular: true });
  const comercio = await comercioDePrueba('kiosco', {
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: servicio.url,
    sinServicioAutomatico: true,
  });
  const { db, dueno } = comercio;
  const resolver = await conectarMp(db);
  await dueno.put('/ventas/medios', [{ id: 'qr', recargo: 10 }]);
  const yerba = await cargar(dueno, 'Yerba', 5000, '7790001000011');
  const caja = enOtraCaja ? await cajaDePrueba(comercio, { carpetaPantalla: CARPETA_PANTALLA }) : undefined;
  // A terminal of its own, which the charge of this register must name later. Without `enOtraCaja`
  // there is no `caja`, and these three lines do nothing.
  await caja?.dueno.put('/mercadopago/point', { id: 'SIMULADO-2' });
  await caja?.dueno.post('/mi-recorrido');
  await caja?.revisar();
  const puesto = await puestoDe(caja ?? comercio, caja?.dueno ?? dueno, '/vender');
  const mostrador = mirarMostrador(puesto.pagina);
  // Looked up again at each use, so it is whichever dialog comes last in the page at that moment,
  // also when one opens over another.
  const dialogo = puesto.pagina.getByRole('dialog').last();
  await mostrador.listo();

  // Returns only when the dialog tells how it will charge, so that an Enter pressed next starts
  // the charge and isn't lost on the question before.
  async function elegir(letra: string) {
    await mostrador.dialogo('¿Cómo paga?');
    await puesto.pulsar(letra);
    await dice(dialogo).toContain('Se cobra con el');
  }

  return {
    ...{ ...puesto, comercio, caja, db, servicio, mostrador, dialogo, yerba, elegir },
    // Needs an empty counter: the total has to be that of a single yerba before Enter goes on to
    // the payment. Nothing has been charged yet when it returns.
    async venderCon(letra: string) {
      await puesto.escanear(yerba.codigo);
      await mostrador.total('$ 5.000,00');
      await puesto.pulsar('Enter');
      await elegir(letra);
    },
    // Needs a service that answers. Where it is silent, the wait for the payment never shows, so
    // those tests press Enter themselves.
    async cobrar() {
      await puesto.pulsar('Enter');
      await dice(dialogo).toContain('Esperando el pago');
    },
    /** What the customer does with the latest charge. */
    cliente: (desenlace?: 'rechazado') =>
      resolver(columna<number>(db, sql`SELECT MAX(id) FROM mp_cobros`)[0] ?? 0, desenlace),
    // One row for each charge, the failed ones included, oldest first: "qr 550000 pagado" is $
    // 5.500,00 paid by QR.
    cobros: () =>
      columna(db, sql`SELECT tipo || ' ' || importe_centavos || ' ' || estado FROM mp_cobros ORDER BY id`),
    // Only what ended up in a registered sale. A dash stands for a payment without a mark of
    // Mercado Pago.
    pagos: () =>
      columna(db, sql`SELECT medio || ' ' || COALESCE(mp_marca, '-') FROM venta_pagos ORDER BY id`),
  };
}

test('by keyboard: a QR sale through a reload, its annulment and its refund', async () => {
  const m = await enElMostrador();
  const { pagina, pulsar, barreras, mostrador, dialogo, servicio, comercio } = m;
  // The wait for the popup has to be in place before the window opens, or its event could be
  // missed. `void` keeps `evaluate` from trying to bring the window back as a result.
  const [visor] = await Promise.all([
    pagina.waitForEvent('popup'),
    pagina.evaluate((fragmento) => void window.open(`/${fragmento}`), FRAGMENTO_PANTALLA_CLIENTE),
  ]);
  await pagina.bringToFront();

  await m.venderCon('q');
  await m.cobrar();
  await dice(dialogo).toContain('$ 5.500,00');
  expect(await barreras()).toEqual([]);
  // The reload falls between the charge and its payment: the dialog has to come back waiting for
  // the same charge, not ask for a new one.
  await pagina.reload();
  await dice(dialogo).toContain('Esperando el pago');
  // The code's label serves as its name on the customer's screen, which proves that both show the
  // same QR.
  const qr = (await dialogo.locator('.qr').getAttribute('aria-label')) ?? '';
  await visor.getByRole('img', { name: qr }).waitFor();
  await dice(visor.locator('main')).toMatch(/A pagar\s+\$ 5\.500,00/);
  await m.cliente();
  await mostrador.registrada(1);
  await dice(visor.locator('main')).toContain('¡Gracias por tu compra!');
  // 5.000 plus 10 % is 5.500, or 550000 centavos. A single row means that the reload started no
  // second charge.
  expect([m.cobros(), m.pagos()]).toEqual([['qr 550000 pagado'], ['qr pagado']]);
  expect(await pagina.locator('body').innerText()).not.toContain('quedó sin venta');

  await pagina.goto(`${comercio.url}/ventas`);
  await dice(pagina.locator('main')).toContain('Yerba');
  await pulsar('Enter');
  await dice(dialogo).toContain('QR (Mercado Pago)');
  await pulsar('Delete');
  await dice(dialogo).toContain('Devolver $ 5.500,00 por Mercado Pago');
  expect(await dialogo.innerText()).not.toContain('Devolvele');
  // The refund is cut on its way, after which the sale still has to say what is owed to the
  // customer.
  servicio.intervenir = () => 'corte';
  await pulsar('Enter');
  await dice(dialogo).toContain('Falta devolver $ 5.500,00 por Mercado Pago.');
  await dice(pagina.locator('body')).toContain('Mercado Pago no confirmó la devolución');
  expect(await barreras()).toEqual([]);
  servicio.intervenir = () => undefined;
  // Asks for the refund again, now that the service answers.
  await pulsar('F9');
  await dice(dialogo).toContain('QR (devuelto por Mercado Pago)');
  // The same charge changes its state instead of getting a second row, and the yerba sold goes
  // back to the 20 it started with.
  expect([m.cobros(), await m.yerba.stock()]).toEqual([['qr 550000 devuelto'], 20]);
});

test('a rejected card is tried again, and a customer who beats the cancellation has paid', async () => {
  const m = await enElMostrador();
  const { pulsar, teclear, mostrador, dialogo, servicio } = m;
  await m.venderCon('d');
  await teclear('2000');
  await m.cobrar();
  // The rejection leaves the way and the amount as they were, so the next `cobrar` needs neither
  // `elegir` nor the 2000 typed again.
  await m.cliente('rechazado');
  await pulsar('F6');
  await dice(dialogo).toContain('Mercado Pago rechazó el pago.');
  await m.cobrar();
  await m.cliente();
  // The card covered 2.000 of the 5.000, so the question comes back for the other 3.000, which by
  // QR are 3.300.
  await m.elegir('q');
  await m.cobrar();
  await pulsar('Escape');
  await m.elegir('q');

  // With every GET unanswered, the till can't learn of the payment by asking. Only the
  // cancellation, which isn't a GET, can find out that the customer was faster.
  servicio.intervenir = ({ metodo }) => (metodo === 'GET' ? 'silencio' : undefined);
  await m.cobrar();
  await m.cliente();
  // The same key that cancelled the charge before registers the sale here, because the money had
  // already come in.
  await pulsar('Escape');
  await mostrador.registrada(1);
  expect(m.cobros()).toEqual([
    'point 200000 rechazado',
    'point 200000 pagado',
    'qr 330000 cancelado',
    'qr 330000 pagado',
  ]);
  // Of the four charges only the two that were paid reach the sale.
  expect(m.pagos()).toEqual(['debito pagado', 'qr pagado']);
});

test('a refused sale never charges again, its payment is offered to the next, and the cashier can always go on', async () => {
  const m = await enElMostrador();
  const { pagina, pulsar, mostrador, dialogo, servicio, db } = m;
  const json = { error: { mensaje: 'Ahora no.' } };
  // Only the first attempt is refused, and it never gets to the service; that is why the sale that
  // goes through later is number 1.
  await interceptar(pagina, '**/api/ventas', (ruta) => ruta.fulfill({ status: 400, json }), { times: 1 });
  await m.venderCon('q');
  await m.cobrar();
  await m.cliente();
  await mostrador.dialogo('No queda nada por cobrar');
  await dice(dialogo).toContain('Ahora no.');
  // Taking the payment out of the sale gives no money back. It stays without a sale, and is
  // offered as soon as QR is chosen again.
  await pulsar('Delete');
  await dice(pagina.locator('body')).toContain('no se le devolvió');
  await m.elegir('q');
  await dice(dialogo).toContain('Pagos que entraron y quedaron sin venta');
  await pulsar('F7');
  await mostrador.registrada(1);
  // The whole table is one row: the payment was used again, and nothing was charged twice.
  expect(filas(db, sql`SELECT venta_id FROM mp_cobros`)).toEqual([{ venta_id: 1 }]);

  servicio.intervenir = () => 'silencio';
  await m.venderCon('q');
  // Not `cobrar`, which would wait for a charge that the silent service never confirms. F8 then
  // lets the cashier finish, and the payment is kept as `a_mano`.
  await pulsar('Enter');
  await dice(dialogo).toContain('Preparando el cobro');
  await pulsar('F8');
  await mostrador.registrada(2);
  expect(m.pagos()).toEqual(['qr pagado', 'qr a_mano']);
});

test('nobody is charged an amount that another till changed while they were asked how to pay', async () => {
  const m = await enElMostrador();
  await m.venderCon('q');
  // The price goes up after the dialog offered $ 5.500,00, so the next Enter may only show the new
  // amount, 6.000 plus 10 %. It takes a second one to charge it.
  await m.comercio.dueno.patch(`/productos/${m.yerba.id}`, { precioCentavos: 600_000 });
  await m.pulsar('Enter');
  await dice(m.dialogo).toMatch(/\$ 6\.600,00.*Ya no son \$ 5\.500,00/s);
  expect(m.cobros()).toEqual([]);
  await m.cobrar();
  await m.cliente();
  await m.mostrador.registrada(1);
  expect(m.cobros()).toEqual(['qr 660000 pagado']);
});

test('a charge that the till lost is not paid twice: without its answer, with the program, or in a sale on hold', async () => {
  const m = await enElMostrador();
  const { pagina, pulsar, teclear, mostrador, dialogo, servicio } = m;
  const avisos = pagina.getByRole('region', { name: 'Avisos' });
  await m.venderCon('d');
  const { config } = m.comercio;
  // Nothing listens at this address, so the charge can't have arrived, and the dialog mustn't
  // suggest that it did.
  registrarServicio(m.db, { ...config, urlServicio: await direccionMuerta() });
  await pulsar('Enter');
  await dice(dialogo).toContain('No hay conexión con Mercado Pago.');
  expect(await dialogo.innerText()).not.toContain('pudo llegar igual');
  registrarServicio(m.db, config);
  // Here the request does reach the service and only its answer is replaced, so the till can't
  // know whether the Point is already charging.
  servicio.intervenir = (_, pasar) => pasar().then(() => PORTAL);
  await pulsar('Enter');
  await dice(dialogo).toContain('El cobro pudo llegar igual al Point.');
  await pulsar('Escape');
  await dice(avisos).toContain('Puede haber quedado abierto un cobro de Mercado Pago.');

  servicio.intervenir = () => undefined;
  await m.elegir('q');
  // What is typed includes the surcharge: 2.200 by QR pay 2.000 of the price, which leaves the
  // 3.000 seen further down.
  await teclear('2200');
  await m.cobrar();
  // The sale on the counter dies with the program, and the next one has another port and so an empty storage.
  await pagina.goto(`${m.comercio.url}/api/estado`);
  // Done away from the sale screen, which could otherwise write its sale back. Only `venta` goes
  // from the session, so the person stays signed in.
  await pagina.evaluate("sessionStorage.removeItem('venta'); localStorage.clear()");
  await m.cliente();
  await pagina.goto(`${m.comercio.url}/vender`);
  await dice(avisos).toContain('Entró un pago de $ 2.200,00');
  await m.venderCon('q');
  await dice(dialogo).toContain('Pagos que entraron y quedaron sin venta');
  await pulsar('F7');
  await dice(dialogo).toContain('$ 3.000,00');
  await pulsar('Escape');
  // F7 uses a payment while the dialog is open and puts the sale on hold once it is closed, so the
  // dialog has to be gone first.
  await mostrador.sinDialogo();
  await pulsar('F7');
  await mostrador.dialogo('Dejar la venta en espera');
  await pulsar('Enter');
  await pagina.getByRole('button', { name: 'Retomar (1)' }).waitFor();

  // One that is free shows that the list has been read.
  const { id } = (await m.comercio.dueno.post('/mercadopago/cobros', { importeCentavos: 110_000 })).cuerpo;
  await m.cliente();
  await m.comercio.dueno.get(`/mercadopago/cobros/${id}`);
  await m.venderCon('q');
  await dice(dialogo).toContain('$ 1.100,00');
  // That payment belongs to the sale on hold and mustn't be offered to anybody else.
  await dice(dialogo).not.toContain('$ 2.200,00');
});

test('what was paid for a sale on hold goes to whichever till takes it back, and never to another customer', async () => {
  const m = await enElMostrador();
  const { pagina, comercio, dialogo } = m;
  const caja = await cajaDePrueba(comercio, { carpetaPantalla: CARPETA_PANTALLA });
  await caja.dueno.post('/mi-recorrido');
  await caja.revisar();
  // The sale is held at the main PC's screen in both rounds, and taken back first at another
  // screen of the same PC, then at a connected register.
  for (const [donde, quien] of [
    [comercio, comercio.dueno],
    [caja, caja.dueno],
  ] as const) {
    await m.venderCon('q');
    await m.teclear('2200');
    await m.cobrar();
    await m.cliente();
    await dice(dialogo).toContain('$ 3.000,00');
    await m.pulsar('Escape');
    await m.mostrador.sinDialogo();
    // The other till hasn't heard of it yet when somebody takes it up there.
    const otra = await puestoDe(donde, quien, '/vender');
    const dialogoDeLaOtra = otra.pagina.getByRole('dialog').last();
    await mirarMostrador(otra.pagina).listo();
    await m.pulsar('F7', 'Enter');
    await pagina.getByRole('button', { name: 'Retomar (1)' }).waitFor();
    await otra.pulsar('F8');
    await otra.pagina.getByRole('row', { name: /Yerba/ }).waitFor();
    await otra.pulsar('Enter');
    // 5.000 less the 2.000 already paid: the payment came along with the sale.
    await mirarMostrador(otra.pagina).total('$ 3.000,00');

    // From then on, no answer is the earlier page's.
    await pagina.reload({ waitUntil: 'commit' });
    await pagina.waitForResponse(/cobros-sueltos/);
    await m.venderCon('q');
    await dice(dialogo).not.toContain('quedaron sin venta');
    await m.pulsar('Escape');
    await m.mostrador.sinDialogo();
    // Empties the counter, since the next round's `venderCon` expects the total of one yerba.
    await m.pulsar('F10', 'x');

    // Whoever has the sale can still use it for another.
    await otra.pulsar('F10', 'x');
    await dice(otra.pagina.locator('body')).toContain('no se le devolvió');
    await otra.escanear(m.yerba.codigo);
    await otra.pulsar('Enter');
    await mirarMostrador(otra.pagina).dialogo('¿Cómo paga?');
    await otra.pulsar('q');
    await dice(dialogoDeLaOtra).toContain('Pagos que entraron y quedaron sin venta');
    // The payment covers 2.000, and the rest is paid another way. The heading is matched without
    // its number, which changes from round to round.
    await otra.pulsar('F7', 'e', 'Enter');
    await otra.pagina.getByRole('heading', { name: /registrada/ }).waitFor();
  }
});

test('a charge that was paid while the power was out is told at the till, which remembers nothing of it', async () => {
  const m = await enElMostrador();
  const { pagina, pulsar, mostrador, dialogo } = m;
  await m.venderCon('q');
  await m.cobrar();
  await pagina.goto(`${m.comercio.url}/api/estado`);
  await pagina.evaluate("sessionStorage.removeItem('venta')");
  await pagina.context().clearCookies();
  await m.cliente();
  // No screen is left asking about this charge, so the check of open charges is run by hand to
  // find that it was paid.
  await revisarCobrosAbiertos(m.db, Date.now());
  await pagina.goto(`${m.comercio.url}/vender`);
  await dice(pagina.getByRole('region', { name: 'Avisos' })).toContain('Entró un pago de $ 5.500,00');
  await m.venderCon('q');
  await dice(dialogo).toContain('Pagos que entraron y quedaron sin venta');
  await pulsar('F7');
  await mostrador.registrada(1);
  expect(m.cobros()).toEqual(['qr 550000 pagado']);
});

test('a connected register charges with its own Point, and starts no charge without its main PC', async () => {
  const m = await enElMostrador({ enOtraCaja: true });
  const { pagina, pulsar, mostrador, dialogo, servicio, caja, db } = m;
  await m.venderCon('d');
  await m.cobrar();
  await m.cliente();
  await mostrador.registrada(1);
  // Counts the charges that were started at the online service, whatever became of them.
  const empezados = () => servicio.llamadas.filter(({ camino }) => camino.endsWith('/mp/cobros'));
  expect(empezados()).toMatchObject([
    { cuerpo: { caja: caja?.puestoId, cajaNombre: 'Caja 2', terminal: 'SIMULADO-2' } },
  ]);
  expect(filas(db, sql`SELECT puesto_id, venta_id FROM mp_cobros`)).toEqual([
    { puesto_id: caja?.puestoId, venta_id: 1 },
  ]);

  await m.venderCon('q');
  await m.cobrar();
  // The line drops with a charge still open, so the register can't tell whether it was paid.
  await caja?.linea.cortar();
  await caja?.revisar();
  await dice(dialogo).toContain('no se sabe si entró el pago');
  await pulsar('Escape');
  await mostrador.dialogo('¿Cómo paga?');
  await pulsar('q');
  await dice(dialogo).toContain('Sin conexión con la PC principal no se cobra con Mercado Pago');
  await pulsar('Enter');
  await pagina.getByText('Venta sin conexión registrada').waitFor();
  await caja?.linea.reponer();
  await caja?.revisar();
  // Polled, because the sale made offline reaches the main PC some time after the line is back.
  // Its QR has no mark: no charge of Mercado Pago stands behind it.
  await expect.poll(m.pagos).toEqual(['debito pagado', 'qr -']);
  expect(empezados()).toHaveLength(2);
  // The charge left open by the cut isn't the one that paid that sale, and ends up cancelled.
  await expect.poll(m.cobros).toContain('qr 550000 cancelado');

  // Refused and entered again, it was paid already: also if the owner takes its payment out and chooses the way anew.
  await caja?.linea.cortar();
  await m.escanear(m.yerba.codigo);
  await pulsar('F9');
  await pagina.getByText('1 venta espera').waitFor();
  // The main PC refuses the offline sale when the line returns, which is what makes the register
  // offer to enter it again.
  caja?.linea.fallar(({ sellar }) => sellar(400, {}), { ruta: RUTAS.ventaSinConexion });
  await caja?.linea.conectar();
  await caja?.revisar();
  await pulsar('Alt+c');
  await pagina.getByRole('button', { name: 'Cargar de nuevo' }).click();
  await pagina.getByText('Ya se cobró').waitFor();
  await pulsar('F9');
  await mostrador.dialogo('No queda nada por cobrar');
  await pulsar('Delete');
  await mostrador.dialogo('¿Cómo paga?');
  await pulsar('d', 'Enter');
  await mostrador.registrada(3);
  // Still the two from before the cut. The debit chosen anew was registered without a charge on
  // the Point, as the customer had already paid.
  expect(empezados()).toHaveLength(2);
});
