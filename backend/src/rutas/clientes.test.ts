/*
 * Follows one customer's account from start to finish, then checks which permissions open which
 * customer routes. Both tests work through requests against a shop of their own. The first also
 * changes the database directly, to bring back a customer that was switched off and to set fields
 * for the export. In the balances a positive figure is what the customer owes.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { exportarClientes } from '../lib/clientes/exportar.ts';

test('a customer’s day: added, charged, paid, seen, exported and switched off', async () => {
  const { db, dueno } = await comercioDePrueba('kiosco');
  const alta = await dueno.post('/clientes', { nombre: 'Ana Paz', nacimiento: '25/3' });
  // Day and month are typed as `25/3` and stored month first with two digits.
  expect([alta.estado, alta.cuerpo.nacimiento]).toEqual([201, '03-25']);
  const ana = `/clientes/${alta.cuerpo.id}`;

  // The adjustment puts 5,000 on the account and the payment takes off 2,000, which leaves the
  // 3,000 that the later expectations use.
  const ajuste = await dueno.post(`${ana}/ajuste`, { importeCentavos: 5000, detalle: 'Libreta' });
  expect(ajuste.cuerpo.saldoCentavos).toBe(5000);
  const pago = await dueno.post(`${ana}/pago`, { medio: 'efectivo', importeCentavos: 2000 });
  expect(pago.cuerpo.saldoCentavos).toBe(3000);
  expect((await dueno.get('/clientes?conDeuda=1&q=paz')).cuerpo).toMatchObject([
    { nombre: 'ANA PAZ', saldoCentavos: 3000, debeDesde: expect.any(String) },
  ]);
  // Newest first: the payment appears as −2,000 together with the balance it left, and the
  // adjustment comes after it.
  expect((await dueno.get(ana)).cuerpo).toMatchObject({
    cliente: { nombre: 'ANA PAZ', saldoCentavos: 3000 },
    movimientos: [{ importeCentavos: -2000, saldoCentavos: 3000, usuario: 'ANA GÓMEZ' }, { tipo: 'ajuste' }],
  });
  expect((await dueno.get(`${ana}/historial`)).cuerpo).toEqual({
    masComprados: [],
    encargos: [],
    presupuestos: [],
  });

  const planilla = await dueno.get('/clientes/exportar?conDeuda=1');
  expect(planilla.estado).toBe(200);
  expect(planilla.encabezados.get('content-disposition')).toMatch(/Clientes%20\d\d-\d\d-\d{4}\.xlsx$/);

  // A customer who owes money can't be deleted. Undoing the payment and then the adjustment brings
  // the balance from 3,000 to 5,000 and then to 0, and only then is the deletion accepted.
  expect((await dueno.delete(ana)).cuerpo.error.mensaje).toBe('ANA PAZ todavía debe $ 30,00.');
  await dueno.deshacer(pago.cambio);
  await dueno.deshacer(ajuste.cambio);
  expect((await dueno.delete(ana)).cuerpo).toEqual({ ok: true });
  expect((await dueno.get('/clientes')).cuerpo).toEqual([]);

  // The row still exists after the deletion, so setting `activo` is enough to bring the customer
  // back. The ceiling of 150 centavos shows that the sheet holds pesos: it comes out as 1.5.
  ejecutar(db, sql`UPDATE clientes SET activo = 1, condicion_iva = 5, tope_centavos = 150`);
  expect(await exportarClientes(db, {}, true, true)).toMatchObject([
    {
      nombre: 'Clientes',
      filas: [
        ['N.º', 'Nombre', 'Teléfono', 'Documento', 'Frente al IVA', 'Dirección', 'Tope', 'Saldo'].concat([
          'Último movimiento',
          'Compras',
          'Última compra',
          'Puntos',
          'Notas',
        ]),
        ['1000', 'ANA PAZ', null, null, 'Consumidor final', null, 1.5, 0, null, 0, null, 0, null],
      ],
      anchos: [9, 30, 16, 16, 26, 30, 13, 14, 16, 10, 14, 10, 40],
    },
  ]);
});

test('who may do what with customers depends on how the business gives credit', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const { cuerpo: ana } = await dueno.post('/clientes', { nombre: 'Ana Paz' });
  const suya = `/clientes/${ana.id}`;
  await dueno.post(`${suya}/ajuste`, { importeCentavos: 500, detalle: 'Cuaderno' });
  const cajero = await empleado({ ventas: 'ver' }, 'Beto Ruiz');
  const mira = await empleado({ fiado: 'ver' }, 'Caro Sosa');
  const lleva = await empleado({ clientes: 'editar' }, 'Dani Gil');
  const fia = await empleado({ fiado: 'editar' }, 'Fede Vera');
  const repone = await empleado({ productos: 'editar' }, 'Eva Luna');
  const aPrueba = await empleado({ encargos: 'editar' }, 'Gabi Rey');

  expect((await mira.get(suya)).cuerpo.movimientos).toHaveLength(1);
  // Editing customers doesn't include seeing the account: the card comes back with an empty list
  // of movements although one exists.
  expect((await lleva.get(suya)).cuerpo).toMatchObject({ cliente: { id: ana.id }, movimientos: [] });
  // Four different permissions each allow adding a customer. The index gives each one a different
  // name.
  for (const [quien, nombre] of [cajero, lleva, fia, aPrueba].map((q, i) => [q, `Nuevo ${i}`] as const)) {
    expect((await quien.post('/clientes', { nombre })).estado).toBe(201);
  }
  const corregido = await lleva.patch(suya, { telefono: '11 5555' });
  expect(corregido.cuerpo.telefono).toBe('11 5555');
  expect((await fia.post(`${suya}/pago`, { importeCentavos: 100, medio: 'efectivo' })).cuerpo).toMatchObject({
    saldoCentavos: 400,
  });

  const cambio = { importeCentavos: 1, detalle: 'x' };
  const condiciones = 'ponerle descuento, lista de precios ni tope a un cliente';
  // Each request is paired with the action named in its refusal. Some people may do only half of a
  // task: `aPrueba` can add customers but not search them, and `lleva` can correct a phone number
  // but not set credit terms. Sending `topeCentavos` as null counts as changing the terms too.
  for (const [respuesta, que] of [
    [await repone.get('/clientes?q=ana'), 'buscar clientes'],
    [await aPrueba.get('/clientes'), 'buscar clientes'],
    [await mira.post('/clientes', {}), 'agregar clientes'],
    [await cajero.get(suya), 'ver los clientes'],
    [await cajero.get('/clientes/exportar'), 'ver los clientes'],
    [await mira.patch(suya, {}), 'cambiar los clientes'],
    [await lleva.put(suya, {}), 'cambiar los clientes'],
    [await lleva.patch(suya, { topeCentavos: null }), condiciones],
    [await lleva.post('/clientes', { nombre: 'Nadia Sol', descuentoPorcentaje: 10 }), condiciones],
    [await mira.delete(suya), 'cambiar los clientes'],
    [await lleva.post(`${suya}/ajuste`, cambio), 'cambiar los clientes'],
    [await mira.post(`${suya}/revisado`), 'cambiar los clientes'],
    [await lleva.post(`${suya}/pago`, cambio), 'cobrar pagos de fiado'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  expect((await dueno.get('/clientes/0')).cuerpo.error).toEqual({ mensaje: 'No encontramos eso.' });

  // With credit switched off, `lleva` may use the same PUT that was refused above, while `mira`,
  // whose only permission is for credit, can no longer open the customer.
  await dueno.put('/comercio/funciones', { funcion: 'fiado', usar: false });
  expect((await lleva.put(suya, { nombre: 'Ana Sosa' })).cuerpo.nombre).toBe('ANA SOSA');
  expect((await mira.get(suya)).estado).toBe(403);
});
