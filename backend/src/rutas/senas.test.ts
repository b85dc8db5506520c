/*
 * Runs the layaway routes over HTTP against a test shop, with the clock fixed at one moment. Each
 * test builds its own shop with `tiendaDeRopa`, whose helpers reserve through the API but take
 * garments home through `registrarVenta` directly. The checks then follow three things together:
 * the stock, the deposit still available, and the state of the layaway. Ids such as `/senas/1`
 * rely on the layaways being numbered from 1 in the order in which the test creates them, so
 * inserting a reservation shifts the ones after it.
 */
import { expect, test, vi } from 'vitest';
import { producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { cerrarCaja } from '../lib/caja/caja.ts';
import { leerStock } from '../lib/catalogo/stock.ts';
import { anularVenta } from '../lib/ventas/anular.ts';
import { registrarVenta } from '../lib/ventas/registrar.ts';
import { contarSenasVencidas, exportarSenas, listarSenas, senaDisponible } from '../lib/ventas/senas.ts';

/**
 * One day in milliseconds, the unit in which `vi.setSystemTime` takes its argument.
 */
const DIA = 86_400_000;
/**
 * The due dates below are counted from this day: 31 March plus the 15 days of a reservation that
 * names no term gives 15 April.
 */
const AHORA = Date.parse('2026-03-31T15:00:00.000Z');

/** A clothing shop with coats at $ 30, shirts at $ 20 and lace at $ 3,33 the metre. */
async function tiendaDeRopa() {
  // Comes before the shop is created, because the tests compare stored timestamps with `AHORA` to
  // the millisecond.
  enElMomento(AHORA);
  const comercio = await comercioDePrueba('ropa');
  const { db, dueno } = comercio;
  // Prices are in centavos, so 3000 is $ 30. Every article starts with 10 in stock unless `datos`
  // says otherwise.
  const crear = (nombre: string, precioCentavos: number, datos = {}) =>
    unica(producto(db, nombre, { precioCentavos, stockInicial: 10, ...datos }));
  // The coat has to be created first: a test below expects it to have `productoId` 1.
  const [campera, remera] = [crear('Campera', 3000), crear('Remera', 2000)];
  const puntilla = crear('Puntilla', 333, { unidad: 'm' });
  return {
    ...comercio,
    campera,
    remera,
    puntilla,
    // Always in the order coat, shirt, lace; `[9, 9, 10]` means that one coat and one shirt are
    // gone from the shelf.
    stock: () => [campera, remera, puntilla].map((id) => leerStock(db, id)),
    /** Puts a coat and a shirt aside. */
    reservar: (datos = {}) =>
      dueno.post('/senas', {
        cliente: 'Ana Paz',
        items: [{ varianteId: campera }, { varianteId: remera }],
        medio: 'efectivo',
        senaCentavos: 2500,
        ...datos,
      }),
    /** The customer takes a garment home, and pays so much of it with the deposit. */
    retirar: (senaId: number, prenda: { id: number; varianteId: number }, vale: number, conSena: number) =>
      registrarVenta(
        db,
        {
          items: [{ varianteId: prenda.varianteId, cantidad: 1, senaItemId: prenda.id }],
          pagos: [
            { medio: 'sena', refId: senaId, importeCentavos: conSena },
            { medio: 'efectivo', importeCentavos: vale - conSena },
          ],
        },
        dueno.id,
        { ventas: 'editar' },
        TODAS,
      ),
    /** That many days later, with the owner signed in again. */
    pasan(dias: number): Promise<Persona> {
      // Counts from `AHORA` and not from the current fake time, so `pasan(2)` followed by
      // `pasan(3)` lands on the third day, not the fifth.
      vi.setSystemTime(AHORA + dias * DIA);
      return comercio.entrar(dueno.id, '1234');
    },
  };
}

// Follows one layaway from the reservation to its closing, and then back to the start by annulling
// both sales.
test('garments are put aside, paid bit by bit and taken home in parts', async () => {
  const { db, dueno, campera, remera, stock, reservar, retirar } = await tiendaDeRopa();
  // The stray spaces and the lower case are deliberate: the answer must carry the name as `CARLA
  // NÚÑEZ`.
  const { estado, cuerpo } = await reservar({ cliente: ' Carla   Núñez ', telefono: '341 555-0101' });
  expect(estado).toBe(201);
  const [abrigo, otra] = cuerpo.items;
  const efectivo = { fecha: new Date(AHORA).toISOString(), medio: 'efectivo', usuario: 'ANA GÓMEZ' };
  const reservada = {
    id: 1,
    cliente: 'CARLA NÚÑEZ',
    telefono: '341 555-0101',
    fecha: new Date(AHORA).toISOString(),
    vence: '2026-04-15',
    estado: 'apartada',
    notas: null,
    vencida: false,
    items: [
      {
        id: abrigo.id,
        varianteId: campera,
        productoId: 1,
        nombre: 'Campera',
        cantidad: 1,
        precioCentavos: 3000,
        foto: null,
      },
      expect.objectContaining({ varianteId: remera, precioCentavos: 2000 }),
    ],
    retiradas: [],
    pagos: [{ ...efectivo, id: 1, importeCentavos: 2500 }],
    totalCentavos: 5000,
    pagadoCentavos: 2500,
    faltaCentavos: 2500,
    sobraCentavos: 0,
  };
  // The total is 3000 + 2000 = 5000; with 2500 paid, 2500 is missing and nothing is left over.
  expect(cuerpo).toEqual(reservada);
  expect(await dueno.ultimaActividad()).toBe(
    'Reservó 2 prendas para CARLA NÚÑEZ con una seña de $ 25,00 (efectivo)',
  );
  // Stock goes down when the garments are put aside, not when they are taken home.
  expect(stock()).toEqual([9, 9, 10]);

  // The shirt stays and keeps $ 20 of the deposit.
  expect(() => retirar(1, abrigo, 3000, 501)).toThrow('La seña es más de lo que se puede usar ahora.');
  // Of the 2500 paid, 2000 must stay to cover the shirt, so 500 is the most that the coat can use.
  // The other 2500 of its price is paid in cash.
  const venta = retirar(1, abrigo, 3000, 500);
  // Selling a garment that was put aside takes nothing more from the stock, since the reservation
  // already did.
  expect(stock()).toEqual([9, 9, 10]);
  const enParte = (await dueno.get('/senas/1')).cuerpo;
  // Only what is still waiting counts here: the shirt is worth 2000, and 2500 - 500 = 2000 of the
  // deposit covers it completely.
  expect(enParte).toMatchObject({
    estado: 'apartada',
    items: [otra],
    retiradas: [{ id: abrigo.id, nombre: 'Campera', cantidad: 1, precioCentavos: 3000, ventaNumero: 1 }],
    totalCentavos: 2000,
    pagadoCentavos: 2000,
    faltaCentavos: 0,
  });
  // Nothing is missing any more, so even a single centavo is refused.
  expect((await dueno.post('/senas/1/pago', { medio: 'efectivo', importeCentavos: 1 })).cuerpo.error).toEqual(
    {
      mensaje: 'Es más de lo que falta.',
      comoSeguir: 'Falta $ 0,00.',
    },
  );

  // Taking the last garment closes the layaway by itself: it leaves the default list and appears
  // only with `cerradas=1`.
  const ultima = retirar(1, otra, 2000, 2000);
  expect((await dueno.get('/senas')).cuerpo).toEqual([]);
  expect((await dueno.get('/senas?cerradas=1')).cuerpo).toMatchObject([{ estado: 'retirada', items: [] }]);
  // Sent without a body, and still the answer is about the closed layaway and not about the absent
  // amount.
  expect((await dueno.post('/senas/1/pago')).cuerpo.error.mensaje).toBe('Esa reserva ya está cerrada.');

  // The sales are annulled last first. Each annulment must restore exactly the state seen before
  // that sale: first `enParte`, open again with the shirt waiting, and then `reservada`.
  anularVenta(db, ultima.id, '', dueno.id);
  expect((await dueno.get('/senas/1')).cuerpo).toEqual(enParte);
  anularVenta(db, venta.id, '', dueno.id);
  expect((await dueno.get('/senas')).cuerpo).toEqual([reservada]);
  const pago = await dueno.post('/senas/1/pago', { medio: 'transferencia', importeCentavos: 2500 });
  expect(pago.cuerpo).toMatchObject({ pagadoCentavos: 5000, faltaCentavos: 0 });
  expect(await dueno.ultimaActividad()).toBe('CARLA NÚÑEZ pagó $ 25,00 de su reserva (transferencia)');
});

// Covers both values of `devolver`, and a cancellation combined with an annulled sale and an undo.
test('a cancelled layaway gives back what is left of the deposit, or leaves it to the shop', async () => {
  const { db, dueno, stock, reservar, retirar } = await tiendaDeRopa();
  const { items } = (await reservar()).cuerpo;
  retirar(1, items[0], 3000, 500);
  const cancelada = await dueno.post('/senas/1/cancelar', { devolver: true });
  // The coat used 500 of the 2500, so 2000 goes back. The refund is a payment of its own with a
  // negative amount, and the original deposit stays in the list.
  expect(cancelada.cuerpo).toMatchObject({
    estado: 'cancelada',
    pagos: [{ importeCentavos: 2500 }, { medio: 'efectivo', importeCentavos: -2000 }],
  });
  expect(await dueno.ultimaActividad()).toBe(
    'Canceló la reserva de ANA PAZ: las prendas volvieron al stock y se devolvieron $ 20,00',
  );
  // Only the shirt returns to the shelf; the coat was sold.
  expect(stock()).toEqual([9, 10, 10]);
  expect((await dueno.post('/senas/1/cancelar')).cuerpo.error.mensaje).toBe('Esa reserva ya está cerrada.');

  // The coat was taken home, and the sale that says so can still be annulled.
  anularVenta(db, 1, '', dueno.id);
  // The layaway is cancelled by now, so the coat from the annulled sale goes back to the shelf
  // instead of being put aside again.
  expect(stock()).toEqual([10, 10, 10]);
  // Undoing the cancellation reserves both garments, the coat included because its sale no longer
  // stands. The refund disappears too, which brings the paid amount back to 2500.
  await dueno.deshacer(cancelada.cambio);
  expect(stock()).toEqual([9, 9, 10]);
  expect((await dueno.get('/senas/1')).cuerpo).toMatchObject({ estado: 'apartada', pagadoCentavos: 2500 });

  await dueno.post('/senas/1/cancelar', { devolver: false });
  expect(await dueno.ultimaActividad()).toBe(
    'Canceló la reserva de ANA PAZ: las prendas volvieron al stock; la seña de $ 25,00 quedó para el comercio',
  );
  // Nothing was refunded this time, so the amount remains 2500 although the layaway is closed.
  expect(senaDisponible(db, 1)).toBe(2500);
});

// Undoing the reservation itself is possible only while nothing has been taken home, the layaway
// is open and the till that took the money has not been closed.
test('a layaway is undone with all that was paid for it, while that money is still in the till', async () => {
  const { db, dueno, stock, reservar, retirar } = await tiendaDeRopa();
  const mal = await reservar();
  const pago = await dueno.post('/senas/1/pago', { medio: 'debito', importeCentavos: 100 });
  await dueno.deshacer(mal.cambio);
  // Both the deposit of 2500 and the later payment of 100 are gone, not just the one that belonged
  // to the undone change.
  expect((await dueno.get('/senas/1')).cuerpo).toMatchObject({ estado: 'cancelada', pagos: [] });
  expect(stock()).toEqual([10, 10, 10]);
  // This is the answer from before the undo: 5000 - 2500 - 100 = 2400.
  expect(pago.cuerpo.faltaCentavos).toBe(2400);

  const retirada = await reservar();
  // Uses none of the deposit, to show that a garment taken home is enough to block the undo,
  // whatever it was paid with.
  retirar(2, retirada.cuerpo.items[0], 3000, 0);
  expect((await dueno.deshacer(retirada.cambio)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: ya se retiró una parte de la reserva.',
  );
  const cancelada = await reservar();
  // This change is the cancellation with its refund. It is kept to be undone after the till
  // closes, in the loop below.
  const { cambio } = await dueno.post('/senas/3/cancelar', { devolver: true });
  expect((await dueno.deshacer(cancelada.cambio)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: la reserva ya se cerró.',
  );

  const anterior = await reservar();
  // From here on the money of layaways 3 and 4 belongs to a closed till, so neither the deposit
  // nor the refund can be taken back by an undo.
  cerrarCaja(db, { contadoCentavos: 0 }, dueno.id);
  // Whoever takes back that it was given back gives it no second time.
  for (const [cambioId, comoSeguir] of [
    [anterior.cambio, 'Para devolver la plata, hacé un retiro en la caja de hoy.'],
    [cambio, 'Ya se había devuelto. Si te la vuelven a dar, cobrala de nuevo.'],
  ] as const) {
    // The message is the same for both, but the advice depends on the direction of the money: a
    // deposit has to be handed back, a refund has to be collected again.
    expect((await dueno.deshacer(cambioId)).cuerpo.error).toEqual({
      mensaje: 'Ese cobro es de una caja que ya se cerró.',
      comoSeguir,
    });
  }
  // Layaways 2 and 4 each hold a coat and a shirt, or sold the coat; 1 and 3 gave theirs back. The
  // two refused undos moved nothing.
  expect(stock()).toEqual([8, 8, 10]);
});

// Each case spoils one field of a valid reservation of one coat, and after all of them neither
// stock nor till may show a trace.
test('a layaway that is refused leaves the garments and the till alone', async () => {
  const { db, dueno, campera, remera, puntilla, stock, reservar } = await tiendaDeRopa();
  // Priced so high that 11 of them come to 109,999,999,989 centavos, which is refused as a problem
  // of quantity.
  const anillo = unica(producto(db, 'Anillo', { precioCentavos: 9_999_999_999 }));
  // Switched off in the database, so the shirt exists but cannot be reserved. Its message differs
  // from that of id 99, which does not exist at all.
  ejecutar(db, sql`UPDATE variantes SET activo = 0 WHERE id = ${remera}`);
  const plazo = ['Revisá el plazo.', 'Entre 1 y 180 días.'];
  const importe = ['Revisá el importe.', 'Escribí sólo números, por ejemplo 5.000.'];
  const cantidades = ['Revisá las cantidades.'];
  // Pairs the changed fields with the expected message and, where there is one, the hint. The
  // limits are tried just outside: 0 and 181 days, or 3001 centavos for a coat of 3000.
  const casos: [Record<string, unknown>, string[]][] = [
    [{ cliente: ' Al ' }, ['Escribí el nombre del cliente.']],
    [{ dias: 0 }, plazo],
    [{ dias: 181 }, plazo],
    [{ dias: 'diez' }, plazo],
    [{ items: [] }, ['Agregá al menos una prenda.']],
    [{ medio: 'vale' }, ['Elegí cómo te pagan.', 'Efectivo, débito, transferencia o el que uses.']],
    [{ senaCentavos: 0 }, importe],
    [{ senaCentavos: -100 }, importe],
    [{ items: [{ varianteId: campera, cantidad: 0.0004 }] }, cantidades],
    [{ items: [{ varianteId: campera, cantidad: 1.5 }] }, cantidades],
    [{ items: [{ varianteId: puntilla, cantidad: 100_001 }] }, cantidades],
    [{ items: [{ varianteId: anillo, cantidad: 11 }] }, cantidades],
    [{ items: [{ varianteId: remera }] }, ['No encontramos esa prenda.']],
    [{ items: [{ varianteId: 99 }] }, ['No encontramos ese artículo.']],
    [
      { items: [{ varianteId: campera }], senaCentavos: 3001 },
      ['La seña es mayor que el total.', 'El total es $ 30,00.'],
    ],
  ];
  for (const [datos, [mensaje, comoSeguir]] of casos) {
    // `datos` is spread last so that a case can replace the garments too.
    const { cuerpo } = await reservar({ items: [{ varianteId: campera }], ...datos });
    // The case is compared along with the error so that a failure shows which one it was.
    expect([datos, cuerpo.error]).toEqual([
      datos,
      expect.objectContaining({ mensaje, ...(comoSeguir && { comoSeguir }) }),
    ]);
  }
  expect(stock()).toEqual([10, 10, 10]);
  // A refused reservation does not open the till either.
  expect((await dueno.get('/caja')).cuerpo.actual).toBeNull();

  // Each line is rounded before the sum.
  const items = [{ varianteId: puntilla, cantidad: 1.5 }, { varianteId: campera }];
  // The lace is 1.5 × 333 = 499.5, rounded to 500, and the coat adds 3000. A deposit equal to the
  // total is accepted, as are fractions of an article sold by the metre.
  expect((await reservar({ items, senaCentavos: 3500 })).cuerpo).toMatchObject({
    totalCentavos: 3500,
    faltaCentavos: 0,
  });
});

// Layaway 1 is due on 30 April and layaway 2 on 2 April, so the one created later is the first to
// expire.
test('layaways past their day are counted, listed first and extended from today', async () => {
  const { db, reservar, pasan } = await tiendaDeRopa();
  await reservar({ dias: 30 });
  await reservar({ dias: 2 });
  const vencen = () => listarSenas(db).map((s) => [s.id, s.vence, s.vencida]);
  await pasan(2);
  // On the due day itself a layaway is not yet overdue; it is from the day after.
  expect(contarSenasVencidas(db)).toBe(0);
  const dueno = await pasan(3);
  expect(contarSenasVencidas(db)).toBe(1);
  expect(vencen()).toEqual([
    [2, '2026-04-02', true],
    [1, '2026-04-30', false],
  ]);

  // Without `dias` the extension is 7 days.
  const extender = (id: number, dias?: unknown) => dueno.post(`/senas/${id}/extender`, { dias });
  const primera = await extender(2);
  expect(await dueno.ultimaActividad()).toBe('Extendió 7 días la reserva de ANA PAZ');
  await extender(1, 10);
  // The overdue one counts from today, 3 April + 7 = 10 April. The other still had time left and
  // counts from its due date, 30 April + 10 = 10 May.
  expect(vencen()).toEqual([
    [2, '2026-04-10', false],
    [1, '2026-05-10', false],
  ]);
  for (const dias of [0, 91, 'uno']) {
    expect((await extender(1, dias)).cuerpo.error).toEqual({ mensaje: 'Revisá los días.' });
  }

  // Extensions of one layaway are undone last first: the earlier one is refused while a later one
  // stands on top of it, and works once that is gone.
  const segunda = await extender(2, 1);
  expect((await dueno.deshacer(primera.cambio)).cuerpo.error.mensaje).toBe(
    'El plazo de la reserva se cambió después de esto.',
  );
  await dueno.deshacer(segunda.cambio);
  await dueno.deshacer(primera.cambio);
  expect(vencen()[0]).toEqual([2, '2026-04-02', true]);
});

// Checks the rows of the sheet directly, and the route only for the name of the download.
test('the list of layaways as a spreadsheet', async () => {
  const { db, puntilla, reservar, retirar, pasan } = await tiendaDeRopa();
  // With no layaways the sheet still has its heading row, which is why the checks below skip the
  // first row.
  expect(exportarSenas(db, true)[0]?.filas).toHaveLength(1);
  await reservar({ items: [{ varianteId: puntilla, cantidad: 1.5 }], senaCentavos: 100, notas: 'Con caja' });
  const { items } = (await reservar({ telefono: '341 555-0101' })).cuerpo;
  retirar(2, items[0], 3000, 500);
  // One day past the due date of 15 April, so both are shown as `Vencida`. The name of the file
  // carries this day as well.
  const dueno = await pasan(16);
  const fecha = new Date(AHORA).toISOString();
  // Amounts are in pesos here, not centavos. The second row shows what remains after the coat was
  // taken: a shirt of 20, covered by the 20 left of the deposit.
  expect(exportarSenas(db, true)[0]?.filas.slice(1)).toEqual([
    [fecha, '2026-04-15', 'ANA PAZ', null, '1.5 × Puntilla', null, 5, 1, 4, 'Vencida', 'Con caja'],
    [fecha, '2026-04-15', 'ANA PAZ', '341 555-0101', '1 × Remera', '1 × Campera', 20, 20, 0, 'Vencida', null],
  ]);
  retirar(2, items[1], 2000, 1000);
  // Once closed, the row goes back to the whole layaway: 50 for both garments and 25 paid, with
  // the missing amount left blank.
  expect(exportarSenas(db, false)[0]?.filas[1]?.slice(6)).toEqual([50, 25, null, 'Retirada', null]);
  const { encabezados } = await dueno.get('/senas/exportar');
  expect(encabezados.get('content-disposition')).toContain('Apartados%2016-04-2026.xlsx');
});

// Seeing sales is enough to reserve, charge and extend, but cancelling needs the right to edit
// them.
test('who may put garments aside', async () => {
  const { dueno, empleado, reservar } = await tiendaDeRopa();
  await reservar();
  const cajero = await empleado({ ventas: 'ver' }, 'Beto Ruiz');
  const ajeno = await empleado({ productos: 'editar' }, 'Carla Paz');
  // `cajero` has only `ver` on sales, and that suffices here.
  expect((await cajero.post('/senas/1/extender')).estado).toBe(200);
  for (const [respuesta, que] of [
    [await ajeno.get('/senas'), 'ver las reservas'],
    [await ajeno.post('/senas', {}), 'apartar prendas'],
    [await cajero.post('/senas/1/cancelar'), 'cancelar reservas'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  // 0 is not a valid id and is refused with a general message; 9 is valid but belongs to no
  // layaway.
  expect((await dueno.get('/senas/0')).cuerpo.error).toEqual({ mensaje: 'No encontramos eso.' });
  expect((await dueno.get('/senas/9')).cuerpo.error.mensaje).toBe('No encontramos esa reserva.');
  // Switching the function off closes the routes to everybody, the owner included.
  await dueno.put('/comercio/funciones', { funcion: 'senas_apartados', usar: false });
  expect((await dueno.get('/senas')).cuerpo.error).toEqual({ mensaje: 'Esa pantalla no está disponible.' });
});
