/*
 * Checks the queue that sends invoices to ARCA, against a simulated agency or its book of
 * vouchers. Most tests make invoices, script the agency's next answers with `laProxima` or a
 * mocked call, run passes, and compare the rows here with what the agency holds. What they guard
 * is that a sale ends with one voucher there, whatever is lost, late, restored or changed while a
 * call is under way. `pasar` tries even what is in a pause, while a plain `procesarPendientes`
 * respects it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  type Contestacion,
  errores,
  falla,
  type Guion,
  type Operacion,
  resultado,
  SIN_LLEGAR,
  SIN_RESPUESTA,
} from '#pruebas/arca/agencia.ts';
import { comercioConectado, comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { descuadres } from '#pruebas/arca/cuadre.ts';
import { EMPRESA } from '#pruebas/arca/datos.ts';
import { CUIT_DE_BAJA } from '#pruebas/arca/libro.ts';
import { AUTOR, ultimoCambio } from '#pruebas/catalogo.ts';
import { rechazo, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { conModoRestaurando } from '../nucleo/restaurando.ts';
import { anularVenta } from '../ventas/anular.ts';
import { buscarVentas } from '../ventas/historialVentas.ts';
import { avisarNuevaFactura, procesarPendientes, programarFacturacion, retenerPendientes } from './cola.ts';
import { guardarConfigArca } from './configuracion.ts';
import { descartar } from './descartar.ts';
import { corregirReceptor, crearFactura, facturarMarcadas, reintentar } from './facturas.ts';
import { resumenFacturas } from './libro.ts';
import { pedirNotaCredito } from './notas.ts';
import { obtenerFila } from './tabla.ts';

// Some tests stop the clock, and the next one must not inherit it.
afterEach(() => void vi.useRealTimers());

/**
 * In the order of the ids given, with null for those that have no number yet.
 */
const numeros = (db: Base, ...ids: number[]) => ids.map((id) => obtenerFila(db, id).numero);

/** Something happens while the agency has the call. */
const mientras =
  (pasa: () => unknown): Guion =>
  async (atender) => {
    await pasa();
    return atender();
  };

// The last value is how many times the first invoice is sent. One that never arrived goes again,
// so 2; one that was authorised is found by asking, so 1.
test.each([
  ['never arrived', SIN_LLEGAR, 2],
  ['was authorised', SIN_RESPUESTA, 1],
])('a request that %s, and got no answer, ends as one invoice', async (_, guion, solicitudes) => {
  const { db, agencia, libro, facturar, pasar } = await comercioConectado();
  facturar();
  facturar({ receptor: EMPRESA });
  agencia.laProxima('FECAESolicitar', (atender) => {
    // The number is reserved and committed before the call leaves. Otherwise a lost answer would
    // leave no trace of which number to ask about.
    expect([db.inTransaction, obtenerFila(db, 1).numero_intentado]).toEqual([false, 1]);
    return guion(atender);
  });
  // Losing the connection ends the pass, so the second invoice wasn't even tried.
  expect(await pasar()).toEqual({ autorizadas: 0, pendientes: 2 });
  expect(obtenerFila(db, 1)).toMatchObject({ numero_intentado: 1, error: 'No hay conexión con ARCA.' });
  // While a number is reserved the agency may already hold the voucher, so it can be neither
  // discarded nor altered.
  expect(rechazo(() => descartar(db, 1, AUTOR))).toContain('se está mandando');
  expect(rechazo(() => corregirReceptor(db, 1, EMPRESA, AUTOR))).toContain('se está mandando');

  // The other doesn't wait for its pause.
  expect(await procesarPendientes(db)).toEqual({ autorizadas: 1, pendientes: 1 });
  // The reservation belongs to point of sale 3, so the invoice must be settled there even though
  // new ones would use 9.
  guardarConfigArca(db, { puntoVenta: 9 });
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });
  expect(obtenerFila(db, 1)).toMatchObject({
    numero: 1,
    punto_venta: 3,
    error: null,
    numero_intentado: null,
  });
  expect(agencia.cuantas('FECAESolicitar')).toBe(solicitudes + 1);
  expect(descuadres(db, 'produccion', libro)).toEqual([]);
});

// The first request is authorised and its answer lost. Then six kinds of failure hit each of the
// two queries that could clear it up, and none of them proves that number 1 is free.
test('whatever fails while a lost answer is looked for, the reservation stays', async () => {
  const { db, agencia, libro, facturar, pasar } = await comercioConectado();
  facturar();
  agencia.laProxima('FECAESolicitar', SIN_RESPUESTA);
  await pasar();
  for (const operacion of ['FECompUltimoAutorizado', 'FECompConsultar'] as const) {
    const respuestas: Contestacion[] = [
      'corte',
      { estado: 200, xml: '<html>Acceso bloqueado</html>' },
      resultado(operacion, '<Events />'),
      resultado(operacion, `<CbteNro>0</CbteNro>${errores(501, 'Error interno')}`),
      resultado(operacion, errores(600, 'Token vencido')),
      falla('Client', 'Token inválido'),
    ];
    for (const respuesta of respuestas) {
      agencia.laProxima(operacion, () => respuesta);
      await pasar();
      expect(obtenerFila(db, 1), JSON.stringify(respuesta)).toMatchObject({
        estado: 'pendiente',
        numero_intentado: 1,
        error: expect.any(String),
        proximo_intento: expect.any(String),
      });
    }
  }
  await pasar();
  // A single entry shows that the voucher was recognised and not sent twice.
  expect(libro.asientos).toHaveLength(1);
  expect(descuadres(db, 'produccion', libro)).toEqual([]);
});

test.each<[Operacion, string]>([
  ['FECAESolicitar', 'before it is repeated'],
  ['FECompUltimoAutorizado', 'after its number was said to be free'],
])('a request that arrives late is recognised (%s: %s)', async (operacion) => {
  const { db, agencia, libro, facturar, pasar } = await comercioConectado();
  facturar();
  // Holds the first request, undelivered, so that the test can let it in when it chooses.
  let llegar = async (): Promise<unknown> => undefined;
  agencia.laProxima('FECAESolicitar', (atender) => {
    llegar = atender;
    return 'corte';
  });
  await pasar();
  agencia.laProxima(operacion, async (atender) => {
    // For the query, the answer is taken before the late request gets in, so it says that the
    // number is free when it no longer is. For the repeated request, the late one goes in just
    // ahead of it.
    const respuesta = operacion === 'FECAESolicitar' ? undefined : await atender();
    await llegar();
    return respuesta ?? atender();
  });
  // The first look at the voucher is lost too, so the reservation has to last until the next pass.
  agencia.laProxima('FECompConsultar', SIN_LLEGAR);
  await pasar();
  expect(obtenerFila(db, 1)).toMatchObject({ estado: 'pendiente', numero_intentado: 1 });
  await pasar();
  expect(libro.asientos).toHaveLength(1);
  expect(descuadres(db, 'produccion', libro)).toEqual([]);
});

// Invoice 1 reserves number 1 and never arrives; invoice 2, sent while the first is in its pause,
// gets that number. Invoice 1 must then move on to 2 instead of taking the other's voucher for its
// own. Where the answer to invoice 2 is lost as well, only the total or the VAT tells whose it is.
test.each([
  ['is alike and has it already', 121_000, 21, undefined],
  ['has another total', 500, 21, SIN_RESPUESTA],
  ['differs in its VAT alone', 121_000, 10.5, SIN_RESPUESTA],
])("a reserved number isn't taken from a voucher that %s", async (_, precio, alicuota, guion) => {
  const { db, agencia, libro, facturar, pasar, articulo } = await comercioConectado();
  facturar();
  agencia.laProxima('FECAESolicitar', SIN_LLEGAR, guion ?? ((atender) => atender()));
  await pasar();
  facturar({ items: [{ varianteId: articulo('Otro', precio, alicuota), cantidad: 1 }] });
  // A plain pass, so that invoice 1 stays in its pause and the other goes first.
  await procesarPendientes(db);
  await pasar();
  expect(numeros(db, 1, 2)).toEqual([2, 1]);
  expect(descuadres(db, 'produccion', libro)).toEqual([]);
});

test("a number that these books already hold isn't asked for again", async () => {
  const { db, libro, facturar, pasar } = comercioQueFactura();
  facturar();
  await pasar();
  // The agency forgets everything and would offer number 1 again, which invoice 1 already has
  // here.
  libro.asientos.length = 0;
  facturar();
  await pasar();
  expect(obtenerFila(db, 2)).toMatchObject({
    estado: 'rechazado',
    error: expect.stringContaining('0003-00000001'),
  });
  expect(libro.asientos).toEqual([]);
});

// Two failures come before there is a number and seven after it. The first three pauses are of 1
// minute, since the count begins with the reservation; then they double to 2, 4, 8 and 16, and
// stop at 30 where 32 would follow.
test('the pause grows with each reservation, and not before', async () => {
  const { db, libro, facturar, pasar } = comercioQueFactura();
  // Only the date stands still, so each pause comes out in exact minutes while real timers go on
  // working.
  vi.useFakeTimers({ toFake: ['Date'] });
  facturar();
  vi.spyOn(libro, 'ultimoAutorizado').mockRejectedValueOnce(new Error()).mockRejectedValueOnce(new Error());
  vi.spyOn(libro, 'solicitarCae').mockRejectedValue(new TypeError());
  const pausas = [];
  for (let vez = 0; vez < 9; vez++) {
    await pasar();
    pausas.push((Date.parse(obtenerFila(db, 1).proximo_intento ?? '') - Date.now()) / 60_000);
  }
  expect(pausas).toEqual([1, 1, 1, 2, 4, 8, 16, 30, 30]);
  expect(obtenerFila(db, 1).error).toBe('No se pudo hablar con ARCA.');
});

test('a pause that a wrong clock noted ends with that clock', async () => {
  const { db, libro, facturar } = comercioQueFactura();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2028-03-10T15:00Z') });
  facturar();
  // As the login does while the clock is ahead.
  vi.spyOn(libro, 'ultimoAutorizado').mockRejectedValueOnce(new Error());
  expect((await procesarPendientes(db)).pendientes).toBe(1);
  // The next attempt was noted for 2028. With the clock back in 2027 it would be a year away, yet
  // this plain pass doesn't wait for it.
  vi.setSystemTime('2027-03-10T15:00Z');
  expect(await procesarPendientes(db)).toEqual({ autorizadas: 1, pendientes: 0 });
});

test('a rejection waits for a person, and the pass goes on', async () => {
  const { db, facturar, pasar } = await comercioConectado();
  facturar({ receptor: { docTipo: 80, docNro: CUIT_DE_BAJA } });
  // Authorised with an observation.
  facturar({ receptor: { ...EMPRESA, condicionIva: 6 } });
  // The rejected one no longer counts as pending, and its number is released for others.
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });
  expect(obtenerFila(db, 1)).toMatchObject({
    estado: 'rechazado',
    numero_intentado: null,
    error: 'ARCA dice: El DocNro no se encuentra registrado en los padrones.',
  });
});

// Dates are those of the shop, three hours behind UTC: 01:30Z on the 10th is still the 9th. The
// date of the sale holds up to five days later, as from the 10th to the 15th; on the sixth the day
// of sending takes its place. So it does when the month has changed, even after three days.
test.each([
  ['2027-03-01T15:00Z', '2027-03-03T15:00Z', '2027-03-01'],
  ['2027-03-10T01:30Z', '2027-03-10T15:00Z', '2027-03-09'],
  ['2027-03-10T15:00Z', '2027-03-16T02:00Z', '2027-03-10'],
  ['2027-03-10T15:00Z', '2027-03-16T15:00Z', '2027-03-16'],
  ['2027-03-30T15:00Z', '2027-04-02T15:00Z', '2027-04-02'],
])(
  'sold at %s and sent at %s, it is dated %s, and no later one goes before it',
  async (vendida, enviada, fecha) => {
    const { db, yerba, pasar } = comercioQueFactura();
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(enviada) });
    const venderEl = (instante: number) =>
      vender(
        db,
        { items: [{ varianteId: yerba, cantidad: 1 }], facturar: true },
        { fecha: new Date(instante).toISOString() },
      );
    venderEl(Date.parse(vendida));
    await pasar();
    expect(obtenerFila(db, 1).fecha).toBe(fecha);
    // A sale of the day before, sent afterwards. Its own date would go behind that of the voucher
    // already authorised, so it has to be authorised with another.
    venderEl(Date.parse(vendida) - 86_400_000);
    await pasar();
    expect(obtenerFila(db, 2).estado).toBe('autorizado');
  },
);

test('a voucher goes as it is after each wait, or not at all', async () => {
  const { db, agencia, libro, facturar, pasar } = await comercioConectado();
  for (let i = 0; i < 4; i++) facturar();
  // The first call is for invoice 1. During the second, invoice 2 changes recipient and so goes
  // from type 6 to type 1, whose last number the third call asks for. During the fourth, invoice 3
  // is discarded just as the agency fails, and that failure must not be written on it.
  agencia.laProxima(
    'FECompUltimoAutorizado',
    (atender) => atender(),
    mientras(() => {
      corregirReceptor(db, 2, EMPRESA, AUTOR);
      descartar(db, 4, AUTOR);
    }),
    (atender) => atender(),
    () => {
      descartar(db, 3, AUTOR);
      return resultado('FECompUltimoAutorizado', errores(600, 'Token vencido'));
    },
  );
  await pasar();
  expect(libro.asientos.map((a) => [a.tipo, a.numero, a.docNro])).toEqual([
    [6, 1, '0'],
    [1, 1, '30712345671'],
  ]);
  expect([3, 4].map((id) => obtenerFila(db, id))).toMatchObject(
    Array(2).fill({ estado: 'descartado', error: null }),
  );
});

test.each<[string, (db: Base) => unknown]>([
  ['the environment changes', (db) => guardarConfigArca(db, { ambiente: 'homologacion' })],
  ['a backup is restored', (db) => conModoRestaurando(db, async () => {})],
  ['the service stops', (db) => programarFacturacion(db)()],
  ['the database closes', (db) => db.close()],
])('a pass ends when %s', async (_, pasa) => {
  const { db, agencia, facturar, pasar } = await comercioConectado();
  facturar();
  facturar();
  agencia.laProxima(
    'FECompUltimoAutorizado',
    mientras(() => pasa(db)),
  );
  expect((await pasar()).autorizadas).toBe(0);
  // One query and no request: nothing is sent after the interruption, and the second invoice isn't
  // looked at.
  expect([agencia.cuantas('FECompUltimoAutorizado'), agencia.cuantas('FECAESolicitar')]).toEqual([1, 0]);
});

test('wake-ups during a pass get one more, and there are never two at once', async () => {
  const { db, agencia, facturar } = await comercioConectado();
  const detener = programarFacturacion(db);
  facturar();
  agencia.laProxima(
    'FECAESolicitar',
    mientras(() => {
      facturar();
      avisarNuevaFactura(db);
      avisarNuevaFactura(db);
    }),
  );
  const primera = procesarPendientes(db);
  // Whoever asks for a pass while one is running gets the promise of that same one.
  expect(procesarPendientes(db)).toBe(primera);
  // The invoice made meanwhile is left for the next pass, which the notices bring about without
  // anybody calling for it.
  expect(await primera).toEqual({ autorizadas: 1, pendientes: 1 });
  await expect.poll(() => numeros(db, 1, 2)).toEqual([1, 2]);
  await procesarPendientes(db, true);
  // One query for each of the two invoices; the last pass found nothing to send.
  expect(agencia.cuantas('FECompUltimoAutorizado')).toBe(2);
  detener();
});

test('what an annulled return adds to the invoice of its sale leaves at once', async () => {
  const { db, facturar, pasar, yerba } = await comercioConectado();
  const venta = facturar({ items: [{ varianteId: yerba, cantidad: 2 }], facturar: false });
  const vuelve = { varianteId: yerba, cantidad: 1, devuelveItemId: venta.renglones[0]?.id };
  const devolucion = facturar({ items: [vuelve], reintegro: { medio: 'efectivo' } });
  crearFactura(db, venta.id, null, AUTOR);
  await pasar();
  const detener = programarFacturacion(db);
  anularVenta(db, devolucion.id, '', AUTOR);
  // Nobody calls for a pass here: annulling the return has to wake the scheduler by itself.
  await expect.poll(() => numeros(db, 2, 3)).toEqual([1, 2]);
  detener();
});

test('changing the environment makes no real voucher a test, and no test note real', async () => {
  const { db, agencia, facturar, pasar, certificarEn } = await comercioConectado();
  facturar();
  await certificarEn('homologacion');
  facturar();
  const reservada = facturar({ receptor: EMPRESA });
  agencia.laProxima('FECAESolicitar', (atender) => atender(), SIN_RESPUESTA);
  // Invoice 2 is authorised as a test. Invoice 3 loses its answer and keeps its reservation, and
  // invoice 1, made in production, is held back.
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 2 });
  expect(obtenerFila(db, 1).error).toContain('es real');
  // From here on 4 is the note for invoice 2, 5 the one for the annulled sale of invoice 3, and 6
  // a new invoice not yet tried anywhere.
  pedirNotaCredito(db, 2, AUTOR);
  anularVenta(db, reservada.id, '', AUTOR);
  facturar();

  await certificarEn('produccion');
  expect(await pasar()).toEqual({ autorizadas: 2, pendientes: 0 });
  // Invoices 1 and 6 get the real numbers 1 and 2. Invoice 3 has a number reserved in the test
  // environment, and 4 and 5 undo test vouchers, so these three wait.
  expect(numeros(db, 1, 3, 4, 5, 6)).toEqual([1, null, null, null, 2]);
  expect(obtenerFila(db, 3)).toMatchObject({
    numero_intentado: 1,
    error: expect.stringContaining('es de prueba'),
  });

  agencia.homologacion.tickets.clear();
  await certificarEn('homologacion');
  // Back in the test environment, the three that waited go through.
  expect(await pasar()).toEqual({ autorizadas: 3, pendientes: 0 });
  for (const ambiente of ['homologacion', 'produccion'] as const) {
    expect(descuadres(db, ambiente, agencia[ambiente].libro)).toEqual([]);
  }
});

test('a replacement invoice waits for its note, and is discarded with it', async () => {
  const { db, agencia, libro, facturar, pasar, yerba } = await comercioConectado();
  const devuelveItemId = facturar().renglones[0]?.id;
  await pasar();
  const cambio = facturar({
    items: [{ varianteId: yerba, cantidad: 1, devuelveItemId }],
    reintegro: { medio: 'efectivo' },
  });
  // The note, row 2, is lost on its first try and refused on the second. Since its number is
  // reserved when the exchange is annulled, it can't just be dropped, and row 3 is made to invoice
  // again what it credits.
  agencia.laProxima('FECAESolicitar', SIN_LLEGAR, () => resultado('FECAESolicitar', errores(10_001, 'No')));
  await pasar();
  anularVenta(db, cambio.id, '', AUTOR);
  // The one pending is the invoice: with its note refused there is nothing for it to replace yet,
  // so it isn't sent.
  expect(await pasar()).toEqual({ autorizadas: 0, pendientes: 1 });
  descartar(db, 2, AUTOR);
  expect(obtenerFila(db, 3)).toMatchObject({ clase: 'factura', estado: 'descartado' });
  expect(libro.asientos).toHaveLength(1);
});

test('what was pending in a backup waits until somebody retries or discards it', async () => {
  const { db, libro, facturar, pasar } = comercioQueFactura();
  facturar();
  facturar();
  // Invoice 1 thus has number 1 reserved when the backup is taken up, which is why its message
  // names that number and the other's doesn't.
  vi.spyOn(libro, 'solicitarCae').mockRejectedValueOnce(new Error());
  await pasar();
  expect(retenerPendientes(db)).toBe(2);
  // Neither a correction nor a discard that is undone lets a held invoice go; the new invoice is
  // the only one that leaves in the next pass.
  corregirReceptor(db, 2, EMPRESA, AUTOR);
  descartar(db, 1, AUTOR);
  deshacer(db, ultimoCambio(db), AUTOR);
  facturar();
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 2 });
  expect(obtenerFila(db, 1).error).toContain('si está con un número que no sea el 1, descartalo');
  expect(obtenerFila(db, 2).error).toMatch(/copia de seguridad.*si está, descartalo/);
  // Asking for it again is what releases it, and only this one: the first stays held.
  reintentar(db, 2);
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 1 });
});

// The agency may have authorised the invoice after the backup was made, without these books
// knowing. A substitute that went out by itself could invoice the same sale twice, so each of
// these ways has to leave the agency's book empty.
test.each<[string, (db: Base) => unknown]>([
  [
    'discarded, and every marked sale is then invoiced',
    (db) => {
      descartar(db, 1, AUTOR);
      return facturarMarcadas(db, AUTOR);
    },
  ],
  [
    'annulled with its sale, and brought back',
    (db) => {
      anularVenta(db, 1, '', AUTOR);
      deshacer(db, ultimoCambio(db), AUTOR);
    },
  ],
  [
    'discarded, and its sale is then invoiced by hand',
    (db) => {
      descartar(db, 1, AUTOR);
      crearFactura(db, 1, null, AUTOR);
    },
  ],
  [
    'discarded, and the one made for its sale has to be corrected',
    (db) => {
      descartar(db, 1, AUTOR);
      corregirReceptor(db, crearFactura(db, 1, { condicionIva: 1 }, AUTOR, true).id, EMPRESA, AUTOR);
    },
  ],
])('nor does another go in its place when it is %s', async (_, hacer) => {
  const { db, libro, facturar, pasar } = comercioQueFactura();
  facturar();
  retenerPendientes(db);
  await hacer(db);
  await pasar();
  expect(libro.asientos).toEqual([]);
});

test('one that was rejected in a backup may have been mended since, so mending it again sends nothing', async () => {
  const { db, libro, facturar, pasar } = comercioQueFactura();
  // An invoice for this condition needs a recipient with more data, so it is rejected here without
  // being sent.
  facturar({ receptor: { condicionIva: 1 } });
  retenerPendientes(db);
  expect(obtenerFila(db, 1).error).toMatch(/^Para la factura A hace falta .* copia de seguridad/);
  // The correction makes it pending but still held, and the pass below must send nothing until it
  // is retried.
  expect(corregirReceptor(db, 1, EMPRESA, AUTOR)).toMatchObject({
    estado: 'pendiente',
    retenido: true,
    error: expect.stringMatching(/^Volvió con una copia/),
  });
  await pasar();
  expect(libro.asientos).toEqual([]);
  reintentar(db, 1);
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });
});

test('a sale lacks no invoice that the agency turned out to have, nor one that somebody had credited', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  // The summary and the sales history each tell whether an invoice is missing, and they must
  // agree.
  const leFalta = async () => [
    (await resumenFacturas(db)).ventasSinFactura,
    (await buscarVentas(db)).ventas[0]?.faltaFactura,
  ];
  facturar();
  retenerPendientes(db);
  // Discarding a held invoice is how somebody says that the agency has it, so the sale isn't
  // missing one.
  descartar(db, 1, AUTOR);
  expect(await leFalta()).toEqual([0, false]);
  // The substitute for a discarded held invoice comes out held as well, so it takes a retry to
  // send it.
  reintentar(db, crearFactura(db, 1, null, AUTOR).id);
  await pasar();
  // Crediting the invoice was somebody's decision, so the sale doesn't go back among those that
  // lack one.
  pedirNotaCredito(db, 2, AUTOR);
  expect(await leFalta()).toEqual([0, false]);
  // Whoever asks for that very sale gets another; given up, it is missing again.
  descartar(db, crearFactura(db, 1, null, AUTOR).id, AUTOR);
  expect(await leFalta()).toEqual([1, true]);
});
