import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { exportarClientes } from '../lib/clientes/exportar.ts';

test('a customer’s day: added, charged, paid, seen, exported and switched off', async () => {
  const { db, dueno } = await comercioDePrueba('kiosco');
  const alta = await dueno.post('/clientes', { nombre: 'Ana Paz', nacimiento: '25/3' });
  expect([alta.estado, alta.cuerpo.nacimiento]).toEqual([201, '03-25']);
  const ana = `/clientes/${alta.cuerpo.id}`;

  const ajuste = await dueno.post(`${ana}/ajuste`, { importeCentavos: 5000, detalle: 'Libreta' });
  expect(ajuste.cuerpo.saldoCentavos).toBe(5000);
  const pago = await dueno.post(`${ana}/pago`, { medio: 'efectivo', importeCentavos: 2000 });
  expect(pago.cuerpo.saldoCentavos).toBe(3000);
  expect((await dueno.get('/clientes?conDeuda=1&q=paz')).cuerpo).toMatchObject([
    { nombre: 'ANA PAZ', saldoCentavos: 3000, debeDesde: expect.any(String) },
  ]);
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

  expect((await dueno.delete(ana)).cuerpo.error.mensaje).toBe('ANA PAZ todavía debe $ 30,00.');
  await dueno.deshacer(pago.cambio);
  await dueno.deshacer(ajuste.cambio);
  expect((await dueno.delete(ana)).cuerpo).toEqual({ ok: true });
  expect((await dueno.get('/clientes')).cuerpo).toEqual([]);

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
  const cajero = await empleado({ ventas: 'ver', clientes: 'editar' }, 'Beto Ruiz');
  const mira = await empleado({ fiado: 'ver' }, 'Caro Sosa');

  expect((await cajero.post('/clientes', { nombre: 'Dani Gil' })).estado).toBe(201);
  expect((await mira.get(`/clientes/${ana.id}`)).estado).toBe(200);
  expect((await mira.get('/clientes?q=ana')).cuerpo).toMatchObject([{ id: ana.id }]);
  const repone = await empleado({ productos: 'editar' }, 'Eva Luna');
  const cambio = { importeCentavos: 1, detalle: 'x' };
  for (const [respuesta, que] of [
    [await repone.get('/clientes'), 'buscar clientes'],
    [await mira.post('/clientes', {}), 'agregar clientes'],
    [await cajero.get(`/clientes/${ana.id}`), 'ver los clientes'],
    [await cajero.get('/clientes/exportar'), 'ver los clientes'],
    [await mira.put(`/clientes/${ana.id}`, {}), 'cambiar los clientes'],
    [await mira.delete(`/clientes/${ana.id}`), 'cambiar los clientes'],
    [await mira.post(`/clientes/${ana.id}/ajuste`, cambio), 'cambiar los clientes'],
    [await mira.post(`/clientes/${ana.id}/revisado`), 'cambiar los clientes'],
    [await cajero.post(`/clientes/${ana.id}/pago`, cambio), 'cobrar pagos de fiado'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  expect((await dueno.get('/clientes/0')).cuerpo.error).toEqual({ mensaje: 'No encontramos eso.' });

  await dueno.put('/comercio/funciones', { funcion: 'fiado', usar: false });
  expect((await cajero.put(`/clientes/${ana.id}`, { nombre: 'Ana Sosa' })).cuerpo.nombre).toBe('ANA SOSA');
  expect((await mira.get(`/clientes/${ana.id}`)).estado).toBe(403);
});
