/*
 * Follows sales set aside on a register through the whole route: stored under `CAMINO`, listed,
 * and sent to `/ventas` with their id in the `tvl-id-venta` header. Each test starts its own main
 * PC and register with `localConCaja`. The first covers who may store, send and discard them; the
 * other two restore a backup on the main PC in between, when ids may have come to mean something
 * else.
 */
import { expect, test } from 'vitest';
import { localConCaja } from '#pruebas/cajaConectada.ts';
import { copiaManual } from '#pruebas/copias.ts';
import { bien } from '#pruebas/talleres.ts';

const CAMINO = '/caja-conectada/sin-confirmar';

test("a sale that was set aside stays its seller's, and holds the till until it arrives or the owner discards it", async () => {
  const { comercio, caja, alfajor, recibidas } = await localConCaja();
  const { id } = await comercio.empleado({ ventas: 'editar' });
  const beto = await caja.entrar(id, '5678');
  const de = (totalMostradoCentavos: unknown) => ({
    cuerpo: { items: [{ varianteId: alfajor, cantidad: 1 }], totalMostradoCentavos },
  });
  expect((await caja.nadie.put(`${CAMINO}/a`, de(1000))).estado).toBe(401);
  // Refused in turn for having no items, a total that is no number, and an oversized draft.
  for (const mala of [{}, de('mil'), { ...de(1000), borrador: 'x'.repeat(200_000) }]) {
    expect((await beto.put(`${CAMINO}/a`, mala)).estado).toBe(400);
  }
  await beto.put(`${CAMINO}/a`, de(1000));
  // The article costs 1000, so a shown total of 900 gets this sale refused later, while `a` goes
  // through.
  await beto.put(`${CAMINO}/b`, de(900));
  expect((await caja.nadie.get(CAMINO)).estado).toBe(401);

  // The owner sends what Beto sold. Success removes `a` from the list, and the refusal of `b` is
  // noted on it as its error.
  for (const venta of (await caja.dueno.get(CAMINO)).cuerpo) {
    await caja.dueno.post('/ventas', venta.cuerpo, { 'tvl-id-venta': venta.id });
  }
  expect(recibidas()).toMatchObject([{ id: 'a' }]);
  expect((await comercio.dueno.get('/ventas/1')).cuerpo.vendedor).toBe('BETO RUIZ');
  expect((await beto.get(CAMINO)).cuerpo).toMatchObject([
    { id: 'b', totalCentavos: 900, error: 'Cambió el total, y la venta no se registró.' },
  ]);
  expect((await caja.dueno.post('/caja/cerrar', { contadoCentavos: 1000 })).estado).toBe(409);
  // The owner passes the check for 403, and the 400 comes from `b`, which still waits.
  expect((await caja.dueno.post('/caja-conectada/desconectar')).estado).toBe(400);
  expect((await beto.delete(`${CAMINO}/b`)).estado).toBe(403);
  expect((await caja.dueno.delete(`${CAMINO}/b`)).cuerpo.sinConfirmar).toBe(0);
});

test('after a restore, a sale on account that was set aside is charged to nobody else', async () => {
  const { comercio, caja, alfajor } = await localConCaja();
  const { dueno } = comercio;
  const alta = async (nombre: string): Promise<number> =>
    (await bien(dueno.post('/clientes', { nombre }))).id;
  // Taken before EVA PAZ exists, so that restoring it frees her id for the next customer.
  const respaldo = await copiaManual(dueno);
  const refId = await alta('EVA PAZ');
  // Must come before the sale is set aside: what identifies its customer is taken from the
  // register's copy, which has to know her by then.
  await caja.revisar();
  const pagos = [{ medio: 'cuenta', refId, importeCentavos: 1000 }];
  const cuerpo = { items: [{ varianteId: alfajor, cantidad: 1 }], pagos, totalMostradoCentavos: 1000 };
  const enviar = async (id: string) => {
    await bien(caja.dueno.put(`${CAMINO}/${id}`, { cuerpo }));
    // The first of the list is the right one, since `a` left it on its 201 before `b` was stored.
    const [venta] = (await caja.dueno.get(CAMINO)).cuerpo;
    return caja.dueno.post('/ventas', venta.cuerpo, { 'tvl-id-venta': id });
  };
  expect((await enviar('a')).estado).toBe(201);

  await bien(dueno.post('/copias/restaurar', respaldo));
  expect(await alta('LUIS SOSA')).toBe(refId);
  expect((await enviar('b')).estado).toBe(400);
  // The restore took away `a` too, so an empty list shows that `b` charged nobody.
  expect((await dueno.get('/ventas')).cuerpo).toEqual([]);
  expect((await caja.dueno.get(CAMINO)).cuerpo).toMatchObject([{ error: /restauró/ }]);
});

test('after a restore, the invoice of a sale that was set aside waits for a person', async () => {
  const { comercio, caja, alfajor } = await localConCaja();
  const { dueno } = comercio;
  await dueno.put('/comercio/funciones', { funcion: 'factura_electronica', usar: true });
  const cuerpo = {
    items: [{ varianteId: alfajor, cantidad: 1 }],
    facturar: true,
    totalMostradoCentavos: 1000,
  };
  await bien(caja.dueno.put(`${CAMINO}/a`, { cuerpo }));
  const retenido = async () => {
    const [{ id, cuerpo }] = (await caja.dueno.get(CAMINO)).cuerpo;
    return (await bien(caja.dueno.post('/ventas', cuerpo, { 'tvl-id-venta': id }))).comprobantes[0].retenido;
  };
  // Sale `a` was set aside before this restore and `b` comes after it, so only the invoice of `a`
  // is held back.
  await bien(dueno.post('/copias/restaurar', await copiaManual(dueno)));
  expect(await retenido()).toBe(true);
  await bien(caja.dueno.put(`${CAMINO}/b`, { cuerpo }));
  expect(await retenido()).toBe(false);
});
