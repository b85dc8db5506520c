/*
 * Checks the money that enters the till outside a sale: mobile top-ups, the rules for a valid
 * payment, the settings for top-ups and the payments of a layaway. Most steps go through the HTTP
 * routes, while layaways, sales and payment validation call the library directly. Undoing is the
 * common thread: a collection can be taken back while its shift is open and nothing has used it,
 * and is refused afterwards with a message that says why.
 */
import { expect, test } from 'vitest';
import { producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { vender } from '#pruebas/ventas.ts';
import { validarCobro } from '../lib/caja/cobros.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';
import { crearSena, pagarSena } from '../lib/ventas/senas.ts';

/**
 * The refusal expected when the shift of a collection has been closed: its count is final, so the
 * money has to leave through today's till.
 */
const SIN_CAJA = {
  mensaje: 'Ese cobro es de una caja que ya se cerró.',
  comoSeguir: 'Para devolver la plata, hacé un retiro en la caja de hoy.',
};

test('a top-up leaves the shop its commission, and can be undone until the till is counted', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  expect((await dueno.get('/cobros')).cuerpo).toEqual([]);
  await dueno.put('/cobros/recargas/config', { empresas: [], comision: 2.5 });
  // The spaces around the company name are there to be trimmed: the concept below starts with a
  // clean `Claro`.
  const recargar = (datos = {}) =>
    dueno.post('/cobros/recarga', {
      empresa: ' Claro ',
      medio: 'qr_otro',
      importeCentavos: 100_000,
      ...datos,
    });
  const una = await recargar({ referencia: '341 555-0101' });
  // The commission of 2.5 % on 100,000 centavos leaves 2,500. The reference is joined to the
  // company in `concepto`.
  expect(una).toMatchObject({
    estado: 201,
    cuerpo: {
      id: 1,
      fecha: expect.any(String),
      tipo: 'recarga',
      refId: null,
      concepto: 'Claro · 341 555-0101',
      medio: 'qr_otro',
      importeCentavos: 100_000,
      gananciaCentavos: 2500,
      usuario: 'ANA GÓMEZ',
      cajaId: 1,
    },
  });
  const otra = await recargar();
  const descripciones = (await dueno.get('/actividad')).cuerpo.map(
    (a: { descripcion: string }) => a.descripcion,
  );
  // Newest first, and the reference shows up in brackets just for the top-up that has one.
  expect(descripciones.slice(0, 2)).toEqual([
    'Cobró Claro: $ 1.000,00 en otro qr',
    'Cobró Claro (341 555-0101): $ 1.000,00 en otro qr',
  ]);
  expect((await dueno.get('/cobros')).cuerpo).toEqual([otra.cuerpo, una.cuerpo]);

  const deshacer = (cambio: string | null) => dueno.deshacer(cambio);
  await deshacer(una.cambio);
  expect((await dueno.get('/cobros?cajaId=1')).cuerpo).toEqual([otra.cuerpo]);
  const cierre = await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  // The top-up undone before closing is not in the count, so 100,000 remain instead of 200,000.
  expect(cierre.cuerpo.porMedio).toEqual({ qr_otro: 100_000 });
  expect((await deshacer(otra.cambio)).cuerpo.error).toEqual(SIN_CAJA);
  // The refused undo left the collection where it was; a closed shift can still be listed by its
  // id.
  expect((await dueno.get('/cobros?cajaId=1')).cuerpo).toEqual([otra.cuerpo]);

  expect((await recargar({ empresa: ' ' })).cuerpo.error).toEqual({
    mensaje: 'Elegí la empresa o el servicio.',
  });
  expect((await recargar({ medio: 'vale' })).estado).toBe(400);
  // With the shift closed and none open, the list without a shift id is empty instead of an error.
  expect((await dueno.get('/cobros')).cuerpo).toEqual([]);
  // Zero is not an empty value, so it isn't taken as the open shift; it is looked at as an id and
  // refused.
  expect((await dueno.get('/cobros?cajaId=0')).cuerpo.error).toEqual({ mensaje: 'No encontramos eso.' });
});

test('how a collection can be paid', async () => {
  const { db } = await comercioDePrueba('kiosco');
  // Switches one payment method off, so that the `qr` row fails although the method exists.
  guardarAjuste(db, 'medios_pago', [{ id: 'qr', recargo: 10, activo: false }]);
  const medio = 'Elegí cómo te pagan.';
  const importe = 'Revisá el importe.';
  // Each row holds the method, the amount and what comes out: the cleaned pair, or the text of the
  // error. Amounts round to whole centavos (1500.5 gives 1501), digits in a string are accepted,
  // and the top of 100,000,000,000 is included, with one more refused.
  const casos: [unknown, unknown, unknown][] = [
    ['efectivo', 1500.5, { medio: 'efectivo', importe: 1501 }],
    ['debito', '100000000000', { medio: 'debito', importe: 100_000_000_000 }],
    ['cheque', 100, { medio: 'cheque', importe: 100 }],
    ['qr', 100, medio],
    ['cuenta', 100, medio],
    [undefined, 100, medio],
    ['efectivo', 0, importe],
    ['efectivo', -100, importe],
    ['efectivo', 'cien', importe],
    ['efectivo', 100_000_000_001, importe],
  ];
  for (const [como, cuanto, esperado] of casos) {
    const validar = () => validarCobro(db, TODAS, como, cuanto);
    // The amount given as second argument labels a failure, so the row can be told from the
    // others.
    if (typeof esperado === 'string') expect(validar, String(cuanto)).toThrow(esperado);
    else expect(validar()).toEqual(esperado);
  }
  // The same cheque accepted above is refused when the shop has no features on.
  expect(() => validarCobro(db, new Set(), 'cheque', 100)).toThrow(medio);
});

test('what the shop tops up, and who decides it', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const guardar = (datos: unknown) => dueno.put('/cobros/recargas/config', datos);
  const muchas = Array.from({ length: 35 }, (_, i) => `Empresa ${i}`);
  // Names are trimmed before they are compared, so the two `Luz` become one; blanks and null are
  // dropped. 50 is still an allowed commission.
  expect((await guardar({ empresas: ['Luz', ' Luz ', '', null, 'Gas'], comision: 50 })).cuerpo).toEqual({
    empresas: ['Luz', 'Gas'],
    comision: 50,
  });
  // The list is cut to its first 30 names, and a missing commission counts as 0.
  expect((await guardar({ empresas: muchas })).cuerpo).toEqual({
    empresas: muchas.slice(0, 30),
    comision: 0,
  });
  for (const comision of [51, -1, 'mucho']) {
    expect((await guardar({ empresas: [], comision })).cuerpo.error).toEqual({
      mensaje: 'Revisá la comisión.',
      comoSeguir: 'Entre 0 % y 50 %.',
    });
  }

  // Seeing the till gives neither the right to take top-ups nor to change their settings.
  const cajero = await empleado({ caja: 'ver' });
  for (const [respuesta, mensaje] of [
    [await cajero.post('/cobros/recarga'), 'No tenés permiso para cobrar recargas.'],
    [await cajero.put('/cobros/recargas/config'), 'No tenés permiso para cambiar las recargas.'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error.mensaje]).toEqual([403, mensaje]);
  }
  await dueno.put('/comercio/funciones', { funcion: 'recargas_servicios', usar: false });
  // Even the owner is told the screen isn't available once the feature is off.
  expect((await guardar({})).cuerpo.error).toEqual({ mensaje: 'Esa pantalla no está disponible.' });
});

test('the payment of a layaway stays once a sale used it', async () => {
  const { db, dueno } = await comercioDePrueba('ropa');
  const varianteId = unica(producto(db, 'Campera', { precioCentavos: 100_000, stockInicial: 3 }));
  // A deposit of 40,000 plus a payment of 60,000 covers the 100,000 of the jacket, so the layaway
  // is ready to be handed over.
  const reservar = () => {
    const datos = { cliente: 'Carla Paz', items: [{ varianteId }], medio: 'efectivo', senaCentavos: 40_000 };
    const { sena } = crearSena(db, TODAS, datos, dueno.id);
    const pago = pagarSena(db, TODAS, sena.id, { medio: 'efectivo', importeCentavos: 60_000 }, dueno.id);
    return { sena, deshacerPago: () => dueno.deshacer(pago.cambioId) };
  };
  const usada = reservar();
  // The sale pays with the layaway itself, all 100,000 of it, and that is what locks its payments.
  vender(db, {
    items: [{ varianteId, cantidad: 1, senaItemId: usada.sena.items[0]?.id }],
    pagos: [{ medio: 'sena', refId: usada.sena.id, importeCentavos: 100_000 }],
  });
  expect((await usada.deshacerPago()).cuerpo.error).toEqual({
    mensaje: 'No se puede deshacer: esa seña ya se usó o se devolvió.',
  });

  expect((await reservar().deshacerPago()).estado).toBe(200);
  // 100,000 from the used layaway plus the 40,000 deposit of the second one, whose 60,000 payment
  // was undone.
  expect((await dueno.get('/caja')).cuerpo.actual.cobrosPorTipo).toEqual({ sena: 140_000 });
});
