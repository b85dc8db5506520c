/*
 * Checks what the start page asks of the server: the counters of what needs attention, the weekly
 * summary, the first steps of a shop and the notes after an update. The tests fill a shop through
 * its routes or helpers, move dates and states straight in the database where waiting is not
 * possible, and read the answer as the owner or as an employee with a few permissions. `revisar`,
 * `claves` and `hechos` cut that answer down to the counters, their names or the steps already
 * done.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { agenciaDePrueba, rechazo } from '#pruebas/rodados.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { ventasEn } from '#pruebas/ventas.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import type { Rubro } from '#shared/rubros.ts';
import { ejecutar, fila, sql } from '../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../lib/nucleo/ajustes.ts';
import { paraRevisar } from '../lib/reportes/paraRevisar.ts';
import type { PrimerosPasos } from '../lib/reportes/primerosPasos.ts';

const revisar = async (quien: Persona) => (await quien.get('/inicio/revisar')).cuerpo;
/**
 * The names are compared as one text, so the order in which the answer lists its keys is checked
 * too: a counter added in the middle breaks these tests.
 */
const claves = async (quien: Persona) => Object.keys(await revisar(quien)).join(' ');

const DEUDAS = 'fiado resumenFiado recordatorios';
const PRESUPUESTOS = 'presupuestos presupuestosVencidos';
const CATALOGO = 'margenBajo paraCompletar compras';

// biome-ignore format: one business to a line
test.each<[Rubro, string]>([
  ['kiosco', `sinVentas ${DEUDAS} promosBajoCosto ${PRESUPUESTOS} ${CATALOGO} cumpleanos ventasOnline`],
  ['ropa', `pruebasVencidas liquidacion terminadasSolas promosBajoCosto senasVencidas ${PRESUPUESTOS} paraCompletar compras cumpleanos ventasOnline`],
  ['ferreteria', `encargos ${DEUDAS} ${PRESUPUESTOS} retazos ${CATALOGO} ventasOnline`],
  ['petshop', `promosBajoCosto ${PRESUPUESTOS} ${CATALOGO} cumpleanos turnosHoy ventasOnline mascotas`],
  ['lavadero', `${DEUDAS} ${CATALOGO} cumpleanos lavadero abonosPorTerminar`],
  ['bicicleteria', `encargos ${DEUDAS} ${PRESUPUESTOS} ${CATALOGO} cumpleanos taller bicis cuotasPropias ventasOnline`],
  ['rodados', `${DEUDAS} ${PRESUPUESTOS} ${CATALOGO} rodados`],
  ['distribuidora', `${DEUDAS} ${PRESUPUESTOS} ${CATALOGO} cumpleanos pedidos ventasOnline clientesCelular cheques reparto`],
])('the counters of a %s', async (rubro, suyas) => {
  const { dueno, empleado } = await comercioDePrueba(rubro);
  // The counters of the business come first, and the same four close the owner's list in all
  // eight. An employee without permissions gets an empty object, not counters at zero.
  expect(await claves(dueno)).toBe(`${suyas} hoy cajasSinCerrar diferencias sinCopiaActualizar`);
  expect(await revisar(await empleado({}))).toEqual({});
});

test('each permission brings its own counters, and opens its own routes', async () => {
  const { db, dueno, empleado, nadie } = await comercioDePrueba('ropa');
  // Seeing sales brings `hoy`, and it takes the right to edit them to get `diferencias` as well.
  // The index gives each employee a name of their own within the shop.
  for (const [i, [permisos, suyas]] of (
    [
      [{ ventas: 'ver' }, 'senasVencidas hoy'],
      [{ ventas: 'editar' }, 'senasVencidas hoy diferencias'],
      [{ productos: 'ver', proveedores: 'ver' }, 'compras'],
      [{ productos: 'editar', temporadas: 'ver' }, 'liquidacion terminadasSolas paraCompletar'],
      // The shop has none of these features.
      [{ pedidos: 'editar', cheques: 'editar', ordenes: 'editar', unidades: 'editar' }, ''],
    ] as const
  ).entries()) {
    expect(await claves(await empleado(permisos, `Persona ${i}`))).toBe(suyas);
  }

  // The right to edit customers and products does not open these four: they hang on being the
  // owner or, for the week, on seeing the reports.
  const beto = await empleado({ ventas: 'ver', clientes: 'editar', productos: 'editar' });
  expect([
    rechazo(await beto.get('/inicio/semana')),
    rechazo(await beto.get('/inicio/primeros-pasos')),
    rechazo(await beto.put('/inicio/primeros-pasos', { cerrado: true })),
    rechazo(await beto.post('/inicio/diferencias/1/revisada')),
  ]).toEqual([
    '403 Esto lo ve el dueño o quien ve los reportes.',
    '403 Esto lo ve el dueño.',
    '403 Esto lo cambia el dueño.',
    '403 Esto lo revisa el dueño.',
  ]);
  expect((await beto.get('/inicio/asistente')).cuerpo).toMatchObject({ activa: false });
  expect((await nadie.get('/inicio/revisar')).estado).toBe(401);

  const { cuerpo } = await (await empleado({ reportes: 'ver', clientes: 'ver' }, 'Carla Paz')).get(
    '/inicio/semana',
  );
  expect(cuerpo.comercio).toBe('Kiosco La Esquina');
  expect(Object.keys(cuerpo.resumen).slice(4)).toEqual(['masGanancia', 'dejaron']);

  expect((await revisar(dueno)).sinCopiaActualizar).toBe(false);
  guardarAjuste(db, 'actualizacion_sin_copia', new Date().toISOString());
  expect((await revisar(dueno)).sinCopiaActualizar).toBe(true);
});

test("a dealership's instalments are counted only for whoever collects them, while it finances", async () => {
  const { dueno, vendedor, empleado, plan, llega } = await agenciaDePrueba();
  await plan();
  await llega('2026-03-20');
  const { rodados } = await revisar(dueno);
  expect(rodados).toMatchObject({ cuotasAtrasadas: 1, avisosCuotas: 1 });
  // Without the collection the two instalment counters are 0 instead of missing, and the rest of
  // the object stays as the owner sees it.
  const sinCobranza = { ...rodados, cuotasAtrasadas: 0, avisosCuotas: 0 };
  expect((await revisar(vendedor)).rodados).toEqual(sinCobranza);
  // Whoever does nothing else is told of them all the same, and of no more.
  const cobrador = await empleado({ cobranza: 'ver' }, 'Caro Sosa');
  // The right to `cobranza` works on its own: the overdue instalment is counted, while the units
  // stay at 0.
  expect((await revisar(cobrador)).rodados).toMatchObject({
    cuotasAtrasadas: 1,
    reservadas: 0,
    disponibles: 0,
  });
  await dueno.put('/comercio/funciones', { funcion: 'financiacion_propia', usar: false });
  expect((await revisar(dueno)).rodados).toEqual(sinCobranza);
});

test('the till sells while the counters are read, and they are of the moment when they were asked for', async () => {
  const { db, dueno } = await comercioDePrueba();
  const vender = () => ventasEn(db, [new Date().toISOString()]);
  const { usuario } = (await dueno.post('/mi-recorrido')).cuerpo;
  vender();
  // One sale is made before the counters are asked for, and more while `paraRevisar` is still
  // working. The expected 1 means that it counts as of the start; a higher figure would mix
  // several moments in one answer.
  const { hoy } = await enCadaRespiro(() => paraRevisar(db, usuario), vender);
  expect(hoy?.ventas).toBe(1);
});

test('a till that nobody closes for days asks for somebody', async () => {
  const { db, dueno, empleado } = await comercioDePrueba('kiosco');
  const cajero = await empleado({ caja: 'editar' });
  await cajero.post('/caja/abrir', { inicialCentavos: 0 });
  const sinCerrar = async () => [
    (await revisar(dueno)).cajasSinCerrar,
    (await revisar(cajero)).cajasSinCerrar,
  ];
  expect(await sinCerrar()).toEqual([0, 0]);
  // The route opens a till as of now, so the opening is moved three days back in the table. One
  // opened today does not count, and one open for three days does, for the owner and for the
  // cashier, until it is closed.
  ejecutar(db, sql`UPDATE cajas SET abierta = ${haceDias(3)}`);
  expect(await sinCerrar()).toEqual([1, 1]);
  await cajero.post('/caja/cerrar', { contadoCentavos: 0 });
  expect(await sinCerrar()).toEqual([0, 0]);
});

test('clearances count as one, and end on their day', async () => {
  const { db, dueno } = await comercioDePrueba('ropa');
  const liquidar = async (nombre: string, vence: string | null) => {
    const { id } = producto(db, nombre, { precioCentavos: 100_000 });
    const datos = { nombre, tipo: 'elegidos', productos: [{ productoId: id, porcentaje: 20 }], vence };
    expect((await dueno.post('/liquidacion/aplicar', datos)).cuerpo.error).toBeUndefined();
  };
  expect((await revisar(dueno)).liquidacion).toBeNull();
  await liquidar('Invierno', null);
  await liquidar('Hasta hoy', dentroDe(0));
  // Without an end date a clearance goes on, and `dentroDe(0)` ends today and still counts today.
  // With two of them the name becomes a count; once the dated one is moved to yesterday, the other
  // shows under its own name.
  expect((await revisar(dueno)).liquidacion).toEqual({ nombre: '2 liquidaciones', cantidad: 2 });
  ejecutar(db, sql`UPDATE liquidaciones SET vence = ${dentroDe(-1)} WHERE vence IS NOT NULL`);
  expect((await revisar(dueno)).liquidacion).toEqual({ nombre: 'Invierno', cantidad: 1 });
});

test('a quote counts as expired for thirty days', async () => {
  const { db, dueno } = await comercioDePrueba('ferreteria');
  const items = [{ varianteId: unica(producto(db, 'Pala')), cantidad: 1, precioUnitarioCentavos: 100 }];
  // The four dates mark the edges: a quote that ends today is still open, 1 and 30 days past count
  // as expired, and at 31 it drops out of both counters. Four quotes therefore give 1 and 2.
  for (const dias of [0, -1, -30, -31]) {
    const { id } = (await dueno.post('/presupuestos', { items })).cuerpo;
    ejecutar(db, sql`UPDATE presupuestos SET vence = ${dentroDe(dias)} WHERE id = ${id}`);
  }
  expect(await revisar(dueno)).toMatchObject({ presupuestos: 1, presupuestosVencidos: 2 });
});

test('differences come fifty at a time, and keep their first reviewer', async () => {
  const { db, dueno, empleado } = await comercioDePrueba('supermercado');
  const fecha = new Date().toISOString();
  ventasEn(db, [fecha]);
  for (let i = 1; i <= 51; i++) {
    ejecutar(
      db,
      sql`INSERT INTO diferencias_sin_conexion (fecha, venta_id, detalle, importe_centavos)
          VALUES (${fecha}, 1, 'Pasó su tope.', ${i})`,
    );
  }
  const { diferencias } = await revisar(dueno);
  expect([diferencias.length, diferencias[0]]).toEqual([
    50,
    { id: 1, fecha, ventaId: 1, ventaNumero: 1, detalle: 'Pasó su tope.', importeCentavos: 1 },
  ]);

  const beto = await empleado({ ventas: 'editar' });
  // Marking one answers with the list that remains, so number 51 moves up into the fiftieth place.
  // `cambio` is null, so this leaves no change to undo.
  const { cuerpo: quedan, cambio } = await beto.post('/inicio/diferencias/1/revisada');
  expect([quedan[0].id, quedan[49].id, cambio]).toEqual([2, 51, null]);
  // Neither a difference already marked nor an unknown number is an error, and the list comes back
  // the same. The owner's repeat of 1 does not replace the employee in `revisada_por`.
  for (const id of [1, 999])
    expect((await dueno.post(`/inicio/diferencias/${id}/revisada`)).cuerpo).toEqual(quedan);
  expect(fila(db, sql`SELECT revisada_por FROM diferencias_sin_conexion WHERE id = 1`)).toEqual({
    revisada_por: beto.id,
  });
  // Unlike 999, which just matches nothing, these are not accepted as ids and get 404.
  for (const id of [0, -2, 'x'])
    expect(rechazo(await dueno.post(`/inicio/diferencias/${id}/revisada`))).toBe('404 No encontramos eso.');
});

async function hechos(dueno: Persona): Promise<string> {
  const { pasos }: PrimerosPasos = (await dueno.get('/inicio/primeros-pasos')).cuerpo;
  return pasos.flatMap((paso) => (paso.hecho ? paso.id : [])).join(' ');
}

test('the first steps follow the data', async () => {
  const { db, dueno, empleado } = await comercioDePrueba('kiosco');
  // Saved as it came, the ticket hasn't been set up.
  expect((await dueno.put('/ventas/ticket', { ancho: 80 })).estado).toBe(200);
  // Sending a width of 80 leaves the ticket step open, where the 58 further down closes it.
  // `rescate` is done before anything else has been entered.
  expect(await hechos(dueno)).toBe('rescate');

  await dueno.patch('/comercio', { telefono: '341 555-0101' });
  await dueno.put('/ventas/ticket', { ancho: 58 });
  const varianteId = unica(producto(db, 'Yerba'));
  const proveedor = await dueno.post('/proveedores', { nombre: 'Molinos' });
  const renglones = [{ varianteId, cantidad: 1, costoCentavos: 100 }];
  await dueno.post('/compras/pedidos', { proveedorId: proveedor.cuerpo.id, renglones });
  const beto = await empleado({});
  ventasEn(db, [new Date().toISOString()]);
  expect(await hechos(dueno)).toBe('comercio ticket articulos proveedor empleados rescate venta');

  // A step once done does not stay done, as it is worked out from the data: annulling the purchase
  // reopens `proveedor`, and switching the employee off reopens `empleados`.
  ejecutar(db, sql`UPDATE compras SET estado = 'anulada'`);
  ejecutar(db, sql`UPDATE usuarios SET activo = 0 WHERE id = ${beto.id}`);
  // A dealership's goods are its units, and its sales their operations.
  guardarAjuste(db, 'rubro', 'rodados');
  expect(await hechos(dueno)).toBe('comercio ticket rescate');
});

test('a step is skipped and brought back, and the list closed', async () => {
  const { db, dueno } = await comercioDePrueba();
  // A wrong `omitir` refuses the whole request, so the `cerrado: true` sent with it is not saved
  // either. A list is wrong even if it holds a step that exists.
  for (const omitir of ['otro', null, 1, ['venta']]) {
    const respuesta = await dueno.put('/inicio/primeros-pasos', { omitir, cerrado: true });
    expect([rechazo(respuesta), leerAjuste(db, 'primeros_pasos')]).toEqual([
      '400 Ese paso no existe.',
      undefined,
    ]);
  }
  // The cases run in order on one shop, each from what the one before left. Skipping a step twice
  // adds nothing, an unknown `volver` is ignored, and a request without `cerrado` keeps it as it
  // was. In the last, `volver` wins over `omitir` for the same step, and null reopens the list.
  for (const [cambio, omitidos, cerrado] of [
    [{ omitir: 'venta' }, ['venta'], false],
    [{ omitir: 'comercio', volver: 'otro', cerrado: 1 }, ['venta', 'comercio'], true],
    [{ omitir: 'venta' }, ['venta', 'comercio'], true],
    [{ omitir: 'venta', volver: 'venta', cerrado: null }, ['comercio'], false],
  ] as const) {
    const lista: PrimerosPasos = (await dueno.put('/inicio/primeros-pasos', cambio)).cuerpo;
    expect(leerAjuste(db, 'primeros_pasos')).toEqual({ omitidos, cerrado });
    expect([lista.pasos.filter((p) => p.omitido).length, lista.cerrado]).toEqual([omitidos.length, cerrado]);
  }
});

test('the notes show after an update until somebody has seen them, and never on a new installation', async () => {
  const { db, config, empleado, nadie } = await comercioDePrueba();
  const { version } = config;
  const beto = await empleado({});
  const novedades = async () => (await beto.get('/nube/novedades')).cuerpo;
  // A new shop starts with its own version marked as seen, so there is nothing to show.
  expect([await novedades(), leerAjuste(db, 'novedades_vistas')]).toEqual([[], version]);

  guardarAjuste(db, 'novedades_vistas', '0.0.1');
  expect((await nadie.post('/nube/novedades/vistas')).estado).toBe(401);
  // Reading the notes does not mark them as seen: the second read still brings them, and it takes
  // the post to empty the list.
  await novedades();
  expect((await novedades()).at(-1)).toMatchObject({ version: '0.1.0' });
  expect((await beto.post('/nube/novedades/vistas')).cuerpo).toEqual({ ok: true });
  expect(await novedades()).toEqual([]);
});
