/*
 * Drives the regular-customer benefits, the reminders and the monthly statements through the HTTP
 * routes, as an owner and as employees with narrow permissions. Every test starts its own shop,
 * and its steps build on each other: points are given, spent and then undone, or a debt is
 * reminded and then leaves the list. Refusals are checked by their message as well, which tells
 * which guard answered.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { movimiento } from '#pruebas/clientes.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { mesAnterior } from '../lib/clientes/resumenMes.ts';

// Points follow one path here: the owner switches them on, gives some by hand, a sale spends and
// earns some, and the manual gift is undone last.
test('the benefits of regular customers, as the screens use them', async () => {
  const { db, dueno, empleado } = await comercioDePrueba('kiosco');
  const config = await dueno.put('/clientes/frecuentes/config', { puntos: { activo: true } });
  expect(config.cuerpo.puntos).toMatchObject({ activo: true, puntosParaCanje: 100 });
  expect((await dueno.get('/clientes/frecuentes/config')).cuerpo).toEqual(config.cuerpo);

  const { cuerpo: carla } = await dueno.post('/clientes', { nombre: 'Carla Paz', nacimiento: hoy() });
  const ajuste = await dueno.post(`/clientes/${carla.id}/puntos`, { puntos: 250, detalle: 'Promo' });
  expect(ajuste.cuerpo).toMatchObject({ nombre: 'CARLA PAZ', puntos: 250 });
  // 250 points at 100 per redemption make two, with 50 left over.
  expect((await dueno.get(`/clientes/${carla.id}/beneficios`)).cuerpo).toMatchObject({ canjesPosibles: 2 });
  expect((await dueno.get(`/clientes/${carla.id}/puntos`)).cuerpo).toMatchObject([{ usuario: 'ANA GÓMEZ' }]);
  expect((await dueno.get('/clientes/cumpleanos')).cuerpo).toMatchObject([{ nombre: 'CARLA PAZ' }]);

  const item = { varianteId: unica(producto(db, 'Yerba', { precioCentavos: 2_000_000 })), cantidad: 1 };
  // One redemption is worth 500,000 centavos in this shop, so a sale of 2,000,000 comes down to
  // 1,500,000.
  const canje = { descuentoCentavos: 500_000, beneficio: { tipo: 'puntos', canjes: 1 } };
  const venta = await dueno.post('/ventas', { items: [item], clienteId: carla.id, ...canje });
  expect(venta.cuerpo).toMatchObject({ totalCentavos: 1_500_000, beneficio: { centavos: 500_000 } });
  // The 250 given, less the 100 redeemed, plus 15 earned on the 1,500,000 centavos really paid:
  // 165.
  expect((await dueno.get(`/clientes/${carla.id}/beneficios`)).cuerpo.puntos).toBe(250 - 100 + 15);
  await dueno.deshacer(ajuste.cambio);
  // Undoing the gift takes its 250 back even though part was spent, so the balance may go below
  // zero: 165 - 250 = -85.
  expect((await dueno.get(`/clientes/${carla.id}/beneficios`)).cuerpo.puntos).toBe(-85);

  // Selling is enough to read a customer's benefits, but not to see points movements or birthdays,
  // adjust points or change the settings.
  const cajero = await empleado({ ventas: 'editar' });
  expect((await cajero.get(`/clientes/${carla.id}/beneficios`)).estado).toBe(200);
  for (const [respuesta, que] of [
    [await cajero.put('/clientes/frecuentes/config', {}), 'cambiar los beneficios'],
    [await cajero.get('/clientes/cumpleanos'), 'ver los clientes'],
    [await cajero.get(`/clientes/${carla.id}/puntos`), 'ver los clientes'],
    [
      await cajero.post(`/clientes/${carla.id}/puntos`, { puntos: 9, detalle: 'Porque sí' }),
      'ajustar puntos',
    ],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  // A feature switched off answers 404 even to the owner: the route is gone, not forbidden.
  await dueno.put('/comercio/funciones', { funcion: 'clientes_frecuentes', usar: false });
  expect((await dueno.get('/clientes/frecuentes/config')).estado).toBe(404);
});

test('a new customer costs the shop nothing that its cashier may not give', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const activo = { activo: true };
  await dueno.put('/clientes/frecuentes/config', { cumpleanos: activo, descuentoFijo: activo });
  const cajero = await empleado({ ventas: 'ver' });
  // Each condition goes in alone, so all three have to trigger the refusal by themselves.
  for (const dado of [{ descuentoPorcentaje: 50 }, { listaId: 1 }, { topeCentavos: 9_000_000 }]) {
    expect((await cajero.post('/clientes', { nombre: 'Un amigo', ...dado })).cuerpo.error.mensaje).toBe(
      'No tenés permiso para ponerle descuento, lista de precios ni tope a un cliente.',
    );
  }
  // What a form sends when those fields are left blank. For a new customer it decides nothing, so
  // the cashier may save it.
  const nada = { descuentoPorcentaje: null, topeCentavos: '', listaId: null };
  const { cuerpo: amigo } = await cajero.post('/clientes', {
    nombre: 'Un amigo',
    nacimiento: hoy(),
    ...nada,
  });
  const beneficios = async () => (await cajero.get(`/clientes/${amigo.id}/beneficios`)).cuerpo;
  // Today is the birthday, yet the discount is withheld: someone without the right to give
  // discounts wrote that date today, and `cumpleDesdeHoy` says so.
  expect(await beneficios()).toMatchObject({ cumpleanos: null, cumpleDesdeHoy: true, descuentoFijo: null });
  // A save by someone who may set conditions brings in the birthday discount along with the fixed
  // 5 %.
  await dueno.put(`/clientes/${amigo.id}`, { nombre: 'Un amigo', descuentoPorcentaje: 5 });
  expect(await beneficios()).toMatchObject({
    cumpleanos: { porcentaje: 10 },
    descuentoFijo: { porcentaje: 5 },
  });

  // What else is written in the record takes nothing away.
  const ficha = await empleado({ clientes: 'editar' });
  const cambiar = (datos: object) => ficha.patch(`/clientes/${amigo.id}`, datos);
  await cambiar({ telefono: '11 5555-4444' });
  expect(await beneficios()).toMatchObject({ cumpleanos: { porcentaje: 10 } });
  // Clearing the birthday and writing the same one again must not bring back the state of a date
  // first written today.
  await cambiar({ nacimiento: null });
  await cambiar({ nacimiento: hoy() });
  expect(await beneficios()).toMatchObject({ cumpleanos: { porcentaje: 10 } });
});

test('reminders and statements, as the screens use them', async () => {
  const { db, dueno, empleado } = await comercioDePrueba('kiosco');
  const { cuerpo: carla } = await dueno.post('/clientes', { nombre: 'Carla Paz' });
  // A debt 65 days old, in milliseconds per day. It is well past the default 30 days, and old
  // enough to appear in last month's closing balance.
  movimiento(db, carla.id, new Date(Date.now() - 65 * 86_400_000), 100_000);

  const { cuerpo: antes } = await dueno.get('/clientes/recordatorios');
  expect(antes).toMatchObject({
    config: { activo: true, dias: 30, cada: 7 },
    lista: [{ clienteId: carla.id, dias: 65 }],
  });
  // Switched off, and with 66 days, one more than the debt has. The list in the same answer is
  // already empty.
  const cambio = { activo: false, dias: 66, cada: 7 };
  expect((await dueno.put('/clientes/recordatorios', cambio)).cuerpo).toEqual({ config: cambio, lista: [] });
  // The defaults go back first; otherwise the empty list after the reminder would prove nothing.
  await dueno.put('/clientes/recordatorios', antes.config);
  expect((await dueno.post(`/clientes/${carla.id}/recordado`)).cuerpo).toEqual({ ok: true });
  expect((await dueno.get('/clientes/recordatorios')).cuerpo.lista).toEqual([]);

  // Without a month in the query the statements are those of the previous one, so marking that
  // same month is what makes `enviado` change from null to a date.
  const mes = mesAnterior(new Date());
  const enviar = { clienteId: carla.id, mes };
  expect((await dueno.get('/clientes/resumen-mes')).cuerpo).toMatchObject([
    { clienteId: carla.id, enviado: null },
  ]);
  expect((await dueno.post('/clientes/resumen-mes/enviado', enviar)).cuerpo).toEqual({ ok: true });
  expect((await dueno.get(`/clientes/resumen-mes?mes=${mes}`)).cuerpo).toMatchObject([
    { nombre: 'CARLA PAZ', saldoCierreCentavos: 100_000, enviado: expect.any(String) },
  ]);
  // An empty month is refused, unlike a missing one, which falls back to the default.
  expect((await dueno.get('/clientes/resumen-mes?mes=')).cuerpo.error).toEqual({ mensaje: 'Elegí el mes.' });

  // Seeing accounts is enough to note that a customer was reminded; changing the reminder settings
  // needs the right to edit them.
  const cobra = await empleado({ fiado: 'ver' });
  expect((await cobra.post(`/clientes/${carla.id}/recordado`)).estado).toBe(200);
  expect((await cobra.put('/clientes/recordatorios', cambio)).cuerpo.error.mensaje).toBe(
    'No tenés permiso para cambiar los clientes.',
  );
  const cajero = await empleado({ ventas: 'editar' }, 'Dora Sosa');
  expect((await cajero.get('/clientes/resumen-mes')).cuerpo.error.mensaje).toBe(
    'No tenés permiso para ver los clientes.',
  );
});

/** As people write it: 25/3. */
function hoy(): string {
  const ahora = new Date();
  // `getMonth` counts from 0, hence the + 1. Neither number is padded and no year is given.
  return `${ahora.getDate()}/${ahora.getMonth() + 1}`;
}
