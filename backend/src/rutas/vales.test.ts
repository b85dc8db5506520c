/*
 * Follows vouchers from being given to being spent, voided, expired or exported, both gift cards
 * that are paid for and exchange vouchers that come from a return. `tiendaDeRopa` fixes the clock
 * and gives helpers to sell shirts, pay with a code and sell a card. Amounts are in centavos, and
 * the tests keep comparing the voucher with the collections in the till, which have to move
 * together for gift cards. Some steps go through the routes and others call the functions
 * directly, where a refusal is an exception.
 */
import { expect, test, vi } from 'vitest';
import { producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { cerrarCaja } from '../lib/caja/caja.ts';
import { anularVenta } from '../lib/ventas/anular.ts';
import { registrarVenta } from '../lib/ventas/registrar.ts';
import { emitirVale, exportarVales, listarVales, obtenerVale, usarVale } from '../lib/ventas/vales.ts';

/**
 * A 31st on purpose or not, it decides the dates below: six months on would be 31 February 2027,
 * which runs over by three days to 3 March.
 */
const AHORA = Date.parse('2026-08-31T15:00:00.000Z');

/** A clothing shop that sells shirts at $ 1.000. */
async function tiendaDeRopa() {
  // Set before the shop is made, so that everything in it is dated by this clock.
  enElMomento(AHORA);
  const comercio = await comercioDePrueba('ropa');
  const { db, dueno } = comercio;
  const remera = unica(producto(db, 'Remera', { precioCentavos: 100_000, stockInicial: 50 }));
  // Calls the function and not the route, so a refused sale throws and is checked with `toThrow`.
  const vender = (items: object[], pagos: object[] = []) =>
    registrarVenta(db, { items, pagos }, dueno.id, { ventas: 'editar' }, TODAS);
  return {
    ...comercio,
    remera,
    vender,
    /** Sells so many shirts, paid with a voucher. */
    gastar: (codigo: unknown, cantidad: number) =>
      vender(
        [{ varianteId: remera, cantidad }],
        [{ medio: 'vale', codigo, importeCentavos: cantidad * 100_000 }],
      ),
    // A card of $ 5.000 paid by debit unless told otherwise. `datos` comes last and can replace
    // the type as well, which the test of refusals uses.
    regalar: (datos = {}) =>
      dueno.post('/vales', { tipo: 'regalo', importeCentavos: 500_000, medio: 'debito', ...datos }),
  };
}

test('a gift card is sold, found however its code is typed, and spent bit by bit', async () => {
  const { db, dueno, regalar, gastar } = await tiendaDeRopa();
  const venta = await regalar({ cliente: ' Carla   Núñez ', meses: 6 });
  expect(venta.estado).toBe(201);
  const { codigo } = venta.cuerpo;
  // Two groups of four without I, O, 0 or 1, which are easily mistaken for each other.
  expect(codigo).toMatch(/^[A-HJ-NP-Z2-9]{4}-[A-HJ-NP-Z2-9]{4}$/);
  expect(venta.cuerpo).toEqual({
    id: 1,
    codigo,
    tipo: 'regalo',
    importeCentavos: 500_000,
    saldoCentavos: 500_000,
    cliente: 'CARLA NÚÑEZ',
    emitido: new Date(AHORA).toISOString(),
    vence: '2027-03-03',
    vencido: false,
    activo: true,
    usos: [],
    dio: 'ANA GÓMEZ',
  });
  expect(await dueno.ultimaActividad()).toBe(`Vendió la tarjeta de regalo ${codigo} de $ 5.000,00 (débito)`);
  // Selling the card is when the money comes in, so it is recorded as a collection that points to
  // the voucher.
  const [cobro] = (await dueno.get('/cobros')).cuerpo;
  expect(cobro).toMatchObject({
    tipo: 'vale',
    refId: 1,
    concepto: `Tarjeta de regalo ${codigo}`,
    medio: 'debito',
    importeCentavos: 500_000,
  });

  // The same code in small letters with a space for the dash, as somebody might type it.
  const enMinuscula = codigo.toLowerCase().replace('-', ' ');
  const consultar = async (escrito: string) =>
    (await dueno.get(`/vales/consultar/${encodeURIComponent(escrito)}`)).cuerpo;
  for (const escrito of [codigo, enMinuscula, codigo.replace('-', '')]) {
    expect(await consultar(escrito)).toEqual(venta.cuerpo);
  }
  expect((await consultar('1')).error).toEqual({
    mensaje: 'No encontramos ese vale.',
    comoSeguir: 'Revisá el código: son 8 letras y números, por ejemplo K7QM-9X2C.',
  });
  // The id of the voucher is no code.
  expect(() => usarVale(db, 1, 100)).toThrow('No encontramos ese vale.');

  // Three shirts take 300,000 of the 500,000, which leaves 200,000.
  const primera = gastar(enMinuscula, 3);
  expect(await consultar(codigo)).toMatchObject({
    saldoCentavos: 200_000,
    usos: [{ fecha: new Date(AHORA).toISOString(), ventaNumero: 1, importeCentavos: 300_000 }],
  });
  // Three more shirts would need 300,000. The voucher does not pay just a part of the amount
  // asked: the whole sale is refused and the 200,000 stay.
  expect(() => gastar(codigo, 3)).toThrow(`Al vale ${codigo} le quedan $ 2.000,00.`);
  // Once something was spent, the card can be neither voided nor have its sale undone.
  expect((await dueno.post('/vales/1/anular')).cuerpo.error.mensaje).toBe('Ese vale ya se usó.');
  expect((await dueno.deshacer(venta.cambio)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: el vale ya se usó.',
  );
  gastar(codigo, 2);
  expect((await dueno.get('/vales')).cuerpo).toEqual([]);
  expect((await dueno.get('/vales?todos=1')).cuerpo).toMatchObject([{ saldoCentavos: 0, usos: [{}, {}] }]);

  // Gives back the 300,000 of the first sale and removes that use, while the use in sale 2
  // remains.
  anularVenta(db, primera.id, '', dueno.id);
  expect((await dueno.get('/vales')).cuerpo).toMatchObject([
    { saldoCentavos: 300_000, usos: [{ ventaNumero: 2 }] },
  ]);
});

test('the money of a gift card leaves the till with it, and comes back with it', async () => {
  const { db, dueno, regalar, gastar } = await tiendaDeRopa();
  const cobrado = async () => (await dueno.get('/cobros')).cuerpo.length;
  const { cuerpo, cambio: emision } = await regalar();
  const { cuerpo: anulado, cambio } = await dueno.post('/vales/1/anular');
  expect(anulado).toEqual({ ...cuerpo, activo: false });
  expect(await dueno.ultimaActividad()).toBe(`Anuló el vale ${cuerpo.codigo} de $ 5.000,00`);
  // Voiding takes the collection away too, so the till no longer counts the money.
  expect([await cobrado(), listarVales(db, false)]).toEqual([0, []]);
  expect(() => gastar(cuerpo.codigo, 1)).toThrow(`El vale ${cuerpo.codigo} está anulado.`);
  // Voiding twice and undoing the sale of a voided card come to the same thing and get the same
  // refusal.
  for (const otraVez of [await dueno.post('/vales/1/anular'), await dueno.deshacer(emision)]) {
    expect(otraVez.cuerpo.error).toEqual({ mensaje: 'Ese vale ya está anulado.' });
  }

  // Brings back the collection and the voucher just as they were. Only then can the sale of the
  // card be undone, which leaves the voucher stored but not active.
  await dueno.deshacer(cambio);
  expect([await cobrado(), obtenerVale(db, 1)]).toEqual([1, cuerpo]);
  await dueno.deshacer(emision);
  expect([await cobrado(), obtenerVale(db, 1).activo]).toEqual([0, false]);

  const anterior = await regalar();
  // This card is voided while the till is open, so that undoing the void can be tried after it
  // closes.
  const anuladoAntes = await regalar();
  const { cambio: anulacion } = await dueno.post(`/vales/${anuladoAntes.cuerpo.id}/anular`);
  // From here on the collections belong to a closed till. Voiding, undoing the sale and undoing
  // the void would each add or remove one, so all three are refused and the vouchers stay as they
  // were.
  cerrarCaja(db, { contadoCentavos: 0 }, dueno.id);
  for (const rechazo of [
    await dueno.post(`/vales/${anterior.cuerpo.id}/anular`),
    await dueno.deshacer(anterior.cambio),
    await dueno.deshacer(anulacion),
  ]) {
    expect(rechazo.cuerpo.error.mensaje).toBe('Ese cobro es de una caja que ya se cerró.');
  }
  expect(listarVales(db).map((v) => v.id)).toEqual([anterior.cuerpo.id]);
});

test('an exchange gives a voucher, which stands and falls with its sale', async () => {
  const { db, dueno, remera, vender } = await tiendaDeRopa();
  const { renglones } = vender([{ varianteId: remera, cantidad: 2 }]);
  // Gives back one of the two shirts and takes nothing in exchange, so the shop owes 100,000,
  // which becomes the voucher.
  const cambio = vender([{ varianteId: remera, cantidad: 1, devuelveItemId: renglones[0]?.id }]);
  const [vale] = listarVales(db);
  expect(vale).toMatchObject({
    tipo: 'cambio',
    importeCentavos: 100_000,
    saldoCentavos: 100_000,
    vence: '2027-03-03',
  });
  // No money came in for this voucher, unlike a gift card, so there is no collection.
  expect((await dueno.get('/cobros')).cuerpo).toEqual([]);

  // The order matters: the voucher is voided by hand first and its sale after it. Undoing the
  // first step would then revive a voucher whose sale no longer stands.
  const anulacion = await dueno.post('/vales/1/anular');
  anularVenta(db, cambio.id, '', dueno.id);
  expect((await dueno.deshacer(anulacion.cambio)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: la venta que dio ese vale se anuló.',
  );
  expect(listarVales(db)).toEqual([]);
});

test('a voucher works until the end of its last day', async () => {
  const { db, dueno, gastar } = await tiendaDeRopa();
  const dar = (meses: unknown) =>
    emitirVale(db, TODAS, { tipo: 'cambio', importeCentavos: 500_000, notas: 'Falla', meses }, dueno.id).vale;
  // Nothing, zero and text that is no number all mean a voucher that does not expire.
  for (const sinVencimiento of [undefined, null, '', 0, 'seis']) expect(dar(sinVencimiento).vence).toBeNull();
  // 1.4 counts as one month. That would be 31 September, which runs over to 1 October.
  expect(dar(1.4).vence).toBe('2026-10-01');
  expect(dar(60).vence).toBe('2031-08-31');
  // The range ends at 60 months, so 60.5 is refused and not cut down to 60.
  for (const meses of [-1, 60.5]) expect(() => dar(meses)).toThrow('Revisá el vencimiento.');

  const { codigo, vence } = dar(6);
  // Without a `Z` the time is read as local, so the last day ends at local midnight. One minute
  // before it the voucher pays, and one minute after it does not.
  vi.setSystemTime(new Date(`${vence}T23:59:00`));
  gastar(codigo, 1);
  vi.setSystemTime(new Date('2027-03-04T00:01:00'));
  expect(() => gastar(codigo, 1)).toThrow(`El vale ${codigo} venció el 03/03/2027.`);
  // An expired voucher stays in the list with what is left: 500,000 less one shirt of 100,000.
  expect(listarVales(db)[0]).toMatchObject({ codigo, vencido: true, saldoCentavos: 400_000 });
});

test('a voucher that is refused leaves nothing, and who may give one', async () => {
  const { db, dueno, empleado, regalar } = await tiendaDeRopa();
  const cambio = { tipo: 'cambio', notas: 'Devolvió un pantalón' };
  const importe = { mensaje: 'Revisá el importe del vale.' };
  // The first two rows are gift cards and the rest exchange vouchers. 0.4 is less than one
  // centavo, the long number is one above 100,000,000,000, and a reason made of a space counts as
  // none.
  for (const [datos, error] of [
    [{ medio: 'vale' }, { mensaje: 'Elegí cómo te pagan.' }],
    [{ importeCentavos: 0 }, { mensaje: 'Revisá el importe.' }],
    [{ ...cambio, importeCentavos: 0.4 }, importe],
    [{ ...cambio, importeCentavos: 'mil' }, importe],
    [{ ...cambio, importeCentavos: 100_000_000_001 }, importe],
    [{ ...cambio, notas: ' ' }, { mensaje: 'Escribí el motivo del vale.' }],
  ] as const) {
    // The data stand on both sides only so that a failure shows which row it was.
    expect([datos, (await regalar(datos)).cuerpo.error]).toEqual([datos, expect.objectContaining(error)]);
  }
  expect(listarVales(db, false)).toEqual([]);
  // The refused sales did not open a till either.
  expect((await dueno.get('/caja')).cuerpo.actual).toBeNull();

  const cajero = await empleado({ ventas: 'ver' }, 'Beto Ruiz');
  const ajeno = await empleado({ productos: 'editar' }, 'Carla Paz');
  const tarjeta = { importeCentavos: 100, medio: 'efectivo' };
  expect((await cajero.post('/vales', tarjeta)).estado).toBe(201);
  // The body lacks both amount and reason, yet the answer is about the right, so that is checked
  // first. With `ventas: 'ver'` one can sell a gift card but not give an exchange voucher.
  expect(await cajero.post('/vales', { tipo: 'cambio' })).toMatchObject({
    estado: 403,
    cuerpo: {
      error: {
        mensaje: 'No tenés permiso para dar vales de cambio.',
        comoSeguir: 'Pedile al dueño que te habilite "Vender: ver y cambiar".',
      },
    },
  });
  for (const [respuesta, que] of [
    [await ajeno.get('/vales'), 'ver los vales'],
    [await ajeno.get('/vales/consultar/A'), 'consultar vales'],
    [await ajeno.post('/vales', tarjeta), 'emitir vales'],
    [await cajero.post('/vales/1/anular'), 'anular vales'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  // Either function keeps the vouchers reachable: with gift cards turned off the list still
  // answers, and only with returns off as well does it go away.
  const usar = (funcion: string) => dueno.put('/comercio/funciones', { funcion, usar: false });
  await usar('vales_regalo');
  expect((await dueno.get('/vales')).estado).toBe(200);
  await usar('cambios_devoluciones');
  expect((await dueno.get('/vales')).cuerpo.error).toEqual({ mensaje: 'Esa pantalla no está disponible.' });
});

test('the list of vouchers as a spreadsheet', async () => {
  const { db, dueno, regalar, gastar } = await tiendaDeRopa();
  const tarjeta = (await regalar({ cliente: 'Carla Núñez', meses: 6 })).cuerpo.codigo;
  const vale = await dueno.post('/vales', { tipo: 'cambio', importeCentavos: 100_000, notas: 'Falla' });
  // One shirt uses up the whole exchange voucher, so it ends with a balance of 0 and one use.
  gastar(vale.cuerpo.codigo, 1);
  const emitido = new Date(AHORA).toISOString();
  // Takes the first sheet without its heading row.
  const hoja = (conSaldo: boolean, solo?: string) => exportarVales(db, conSaldo, solo)[0]?.filas.slice(1);
  // The cells that stay the same through the test; the state and who gave it are added below.
  // Amounts are in pesos here, so 500,000 centavos read 5000.
  const regalo = [tarjeta, 'Tarjeta de regalo', 'CARLA NÚÑEZ', emitido, '2027-03-03', 5000, 5000, 0];
  const usado = [vale.cuerpo.codigo, 'Vale de cambio', null, emitido, null, 1000, 0, 1, 'Usado', 'ANA GÓMEZ'];
  expect(hoja(true)).toEqual([[...regalo, 'Con saldo', 'ANA GÓMEZ']]);
  // The day before the clock of the test. It is written directly, which expires the card without
  // moving the date that the file name takes at the end.
  ejecutar(db, sql`UPDATE vales SET vence = '2026-08-30' WHERE codigo = ${tarjeta}`);
  // `with` gives a copy with the cell at index 4, the expiry, replaced. With `false` the used
  // voucher appears too, ahead of the older card.
  expect(hoja(false)).toEqual([usado, [...regalo.with(4, '2026-08-30'), 'Vencido', 'ANA GÓMEZ']]);
  // The id goes in as text and narrows the sheet to that one voucher.
  expect(hoja(false, `${vale.cuerpo.id}`)).toEqual([usado]);
  const { encabezados } = await dueno.get('/vales/exportar');
  // `%20` is the encoded space of the file name.
  expect(encabezados.get('content-disposition')).toContain('Vales%2031-08-2026.xlsx');
});
