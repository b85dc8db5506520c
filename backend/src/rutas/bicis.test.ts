/*
 * Exercises the bicycle shop over HTTP and through direct sales: bikes sold with their frame
 * numbers and free service, used bikes taken as payment, the shop's own instalment plans and the
 * workshop. Every test starts from bicicleteria, which gives it a fresh shop, so ids and plan
 * numbers can be written out as 1, 2, 3. Many checks undo or void an operation and compare with
 * the state before it. Sales that need a past date go through vender, the others through the
 * routes.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { foto, vender } from '#pruebas/ventas.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { ejecutar, fila, sql } from '../db/sql.ts';
import { buscarIds } from '../lib/catalogo/busqueda.ts';
import { leerStock } from '../lib/catalogo/stock.ts';

async function bicicleteria() {
  const comercio = await comercioDePrueba('bicicleteria');
  const { db, dueno } = comercio;
  const clienteId = cliente(db, 'JUAN PÉREZ');
  ejecutar(db, sql`UPDATE clientes SET telefono = '1155550000'`);
  const ficha = producto(db, 'Bici rodado 29', { precioCentavos: 100, stockInicial: 9 });
  await dueno.put(`/bicis/producto/${ficha.id}`, { modo: 'cuadro' });
  const varianteId = unica(ficha);
  const items = [{ varianteId, cantidad: 1 }];
  // The first argument changes the terms of the plan, the second the payment around it. As it
  // stands, 100 at 5% a month over 3 months owes 115.
  const enCuotas = (plan: object = {}, pago: object = {}) => ({
    medio: 'plan',
    refId: clienteId,
    importeCentavos: 100,
    plan: { cuotas: 3, primerVencimiento: dentroDe(30), interesMensual: '5', ...plan },
    ...pago,
  });
  return {
    ...comercio,
    clienteId,
    productoId: ficha.id,
    varianteId,
    items,
    enCuotas,
    leer: async (camino: string) => (await dueno.get(`/bicis${camino}`)).cuerpo,
    anular: (id: number) => dueno.post(`/ventas/${id}/anular`),
    /** A plan of 38, 38 and 39 whose first instalment fell due that many days ago. */
    planAtrasado: (dias: number) =>
      vender(
        db,
        { items, pagos: [enCuotas({ primerVencimiento: dentroDe(-dias) })] },
        { fecha: haceDias(dias + 20) },
      ),
  };
}

test('the frame numbers of a variant go to its bikes in turn, and follow the sale', async () => {
  const { dueno, varianteId, clienteId, leer, anular } = await bicicleteria();
  const dos = { varianteId, cantidad: 2 };
  // Two lines of two make four bikes. The null is dropped and holds no place, so bike 1 gets AB 12
  // C, bike 2 the entry without a number, bike 3 Z9, and bike 4 finds the list used up.
  const bicis = [{ varianteId, cuadro: ' ab 12  c ' }, null, { varianteId }, { varianteId, cuadro: 'z9' }];
  const venta = (await dueno.post('/ventas', { items: [dos, dos], bicis, clienteId })).cuerpo;
  const cuadros = async (consulta = '') =>
    (await leer(`/vendidas${consulta}`)).map((b: { cuadro: string }) => b.cuadro);
  // The list runs from the newest bike to the oldest, so it reads 4, 3, 2, 1.
  expect(await cuadros()).toEqual([null, 'Z9', null, 'AB 12 C']);
  // The search ignores the spaces of a frame number, and below it finds PÉREZ without the accent.
  expect(await cuadros('?q=ab12c')).toEqual(['AB 12 C']);
  expect(await cuadros('?q=perez&filtro=sin_cuadro')).toEqual([null, null]);

  const anotado = await dueno.put('/bicis/vendidas/2/cuadro', { cuadro: 'k1' });
  expect(await leer('/resumen')).toEqual({ servicePorAvisar: 0, sinCuadro: 1 });
  const anulada = await anular(venta.id);
  expect(await cuadros()).toEqual([]);
  // While its sale is void the bike counts as not found, so no number can be written to it.
  expect((await dueno.put('/bicis/vendidas/2/cuadro', {})).estado).toBe(404);
  await dueno.deshacer(anulada.cambio);
  // K1 was written before the sale was voided and comes back with it; undoing the void does not
  // reset the bike.
  expect(await cuadros()).toEqual([null, 'Z9', 'K1', 'AB 12 C']);
  await dueno.deshacer(anotado.cambio);
  expect(await cuadros()).toEqual([null, 'Z9', null, 'AB 12 C']);

  // One of the first two comes back: nobody is called about it any more.
  const devuelveItemId = venta.renglones[0].id;
  // The first line holds bikes 1 and 2. No bike is named, and the one without a frame number
  // leaves.
  const vuelta = await dueno.post('/ventas', { items: [{ varianteId, cantidad: -1, devuelveItemId }] });
  expect(await cuadros()).toEqual([null, 'Z9', 'AB 12 C']);
  await anular(vuelta.cuerpo.id);
  expect(await cuadros()).toHaveLength(4);

  // The one that somebody says comes back.
  const suyas = await leer(`/vendidas?ventaItemId=${devuelveItemId}`);
  expect(suyas).toMatchObject([{ cuadro: null }, { cuadro: 'AB 12 C' }]);
  // Naming the bike overrides that choice: now AB 12 C leaves and its unnumbered companion stays.
  const esa = await dueno.post('/ventas', {
    items: [{ varianteId, cantidad: -1, devuelveItemId }],
    bicis: [{ biciId: suyas[1].id }],
  });
  expect(await cuadros()).toEqual([null, 'Z9', null]);
  // Voiding this return brings AB 12 C back, which frees the line for the second return, that of
  // the other bike.
  const sinVolver = await anular(esa.cuerpo.id);
  await dueno.post('/ventas', {
    items: [{ varianteId, cantidad: -1, devuelveItemId }],
    bicis: [{ biciId: suyas[0].id }],
  });
  expect(await cuadros()).toEqual([null, 'Z9', 'AB 12 C']);
  // Undoing the void puts the first return in force again beside the second, so both bikes of that
  // line are gone.
  await dueno.deshacer(sinVolver.cambio);
  expect(await cuadros()).toEqual([null, 'Z9']);
});

test('marking an article as a bike brings its sales whose free service is still to come', async () => {
  const { db, dueno, clienteId, leer, anular } = await bicicleteria();
  const { cuerpo: playera } = await dueno.post('/productos/desde-caja', {
    nombre: 'Playera',
    precioCentavos: 70,
  });
  const items = [{ varianteId: unica(playera), cantidad: 2 }];
  // Two bikes per sale. Only the sale of 40 days ago is still within the service window; those of
  // 91 and 400 days ago are past it and bring no bikes.
  for (const hace of [400, 91, 40]) vender(db, { items, clienteId }, { fecha: haceDias(hace) });
  // Voided before the article is marked, so marking it must not list this sale's bikes. Once the
  // void is undone further down, its two bikes do appear.
  const anulada = await anular(vender(db, { items }).id);
  const bicis = async () => (await leer('/vendidas')).map((b: { estadoService: string }) => b.estadoService);
  expect(await bicis()).toEqual([]);

  const marcada = await dueno.put(`/bicis/producto/${playera.id}`, { modo: 'cuadro' });
  expect(await bicis()).toEqual(['avisar', 'avisar']);
  expect(await leer('/resumen')).toEqual({ servicePorAvisar: 2, sinCuadro: 2 });
  await dueno.deshacer(anulada.cambio);
  expect(await bicis()).toEqual(['falta', 'falta', 'avisar', 'avisar']);
  // The fourth and last is the oldest, one of the two sold 40 days ago.
  const [, , , primera] = await leer('/vendidas');
  await dueno.put(`/bicis/vendidas/${primera.id}/cuadro`, { cuadro: 'p1' });
  // Undoing the mark takes away the bikes it brought, except the one that has since been given a
  // frame number, as that was typed in by hand.
  await dueno.deshacer(marcada.cambio);
  expect(await leer('/vendidas')).toMatchObject([{ cuadro: 'P1' }]);
  // Marking again fills in the three that were missing and does not repeat P1. In this mode a
  // missing frame number is not counted, so sinCuadro is 0.
  await dueno.put(`/bicis/producto/${playera.id}`, { modo: 'si' });
  expect(await bicis()).toHaveLength(4);
  expect(await leer('/resumen')).toMatchObject({ sinCuadro: 0 });
});

test('the free service is told within its window, and limits hide no bike', async () => {
  const { db, dueno, items, varianteId, clienteId, leer } = await bicicleteria();
  vender(db, { items, bicis: [{ varianteId, cuadro: 'viejo' }] }, { fecha: haceDias(900) });
  vender(db, { items }, { fecha: haceDias(40) });
  for (const hace of [91, 90, 30, 29]) vender(db, { items, clienteId }, { fecha: haceDias(hace) });
  const estados = async (consulta = '') =>
    (await leer(`/vendidas${consulta}`)).map((b: { estadoService: string }) => b.estadoService);
  // Newest first: 29 days is too early, 30 and 90 are the two ends of the window, and 91 is past
  // it. The sale of 40 days ago is inside it but has no customer to call, so it stays at 'falta'.
  expect(await estados()).toEqual(['falta', 'avisar', 'falta', 'avisar', 'vencido', 'vencido']);
  expect(await estados('?filtro=avisar')).toEqual(['avisar', 'avisar']);
  // Bike 4 is the one sold 90 days ago, as ids follow the order in which the sales were made.
  const marcar = async (que: unknown) => (await dueno.post('/bicis/vendidas/4/service', { que })).cuerpo;
  for (const que of ['avisado', 'hecho']) expect((await marcar(que)).estadoService).toBe(que);
  // Every plain object inherits a toString, so looking the word up in a table without checking its
  // own keys would accept it.
  expect((await marcar('toString')).error.mensaje).toBe('No entendimos qué marcar.');
  expect((await marcar('deshacer')).estadoService).toBe('avisar');

  // A line brings at most 50 bikes, whatever its quantity: 70 lines of 80 make 3500, not 5600. The
  // summary below adds the 2 already due and the 5 earlier ones without a frame number, giving
  // 3502 and 3505.
  const cincuenta = Array.from({ length: 70 }, () => ({ varianteId, cantidad: 80 }));
  vender(db, { items: cincuenta, clienteId }, { fecha: haceDias(35) });
  // The list stops at 300, but the search runs before the cut: the oldest bike is still found by
  // its number.
  expect(await estados('?q=rodado')).toHaveLength(300);
  expect(await estados('?q=VIEJO')).toEqual(['vencido']);
  expect(await leer('/resumen')).toEqual({ servicePorAvisar: 3502, sinCuadro: 3505 });

  // A decimal comma is read and the rate is kept to three decimals. Settings that are not sent,
  // such as dias and diasAviso, keep their values.
  const apagado = await dueno.put('/bicis/config', {
    service: { activo: false },
    cuotas: { moraDiaria: '0,1234' },
  });
  expect(apagado.cuerpo).toMatchObject({
    service: { dias: 30 },
    cuotas: { moraDiaria: 0.123, diasAviso: 3 },
  });
  expect([await estados('?q=viejo'), await estados('?filtro=avisar')]).toEqual([['sin_service'], []]);
  await dueno.deshacer(apagado.cambio);
  expect(await estados('?q=viejo')).toEqual(['vencido']);
});

test('a used bike enters the stock with its sale, and once sold again keeps that sale in force', async () => {
  const { db, dueno, items, anular } = await bicicleteria();
  const usado = { descripcion: 'Playera roja', cuadro: 'px 7' };
  // The used bike covers 40 of the 100, and those 40 become its cost when it enters the stock.
  const pagos = [
    { medio: 'usado', importeCentavos: 40, usado },
    { medio: 'efectivo', importeCentavos: 60 },
  ];
  const venta = (await dueno.post('/ventas', { items, pagos })).cuerpo;
  const [productoId] = buscarIds(db, 'playera');
  const { cuerpo: ficha } = await dueno.get(`/productos/${productoId}`);
  expect(ficha).toMatchObject({
    nombre: 'Bici usada Playera roja',
    costoCentavos: 40,
    notas: 'Entró en parte de pago en la venta N.º 1. Número de cuadro: PX 7.',
  });
  const varianteId = unica(ficha);
  // The repeated id, the object and the unknown 99 fall out, leaving one answer for the one real
  // bike.
  expect(
    (await dueno.post('/bicis/en-venta', { varianteIds: [varianteId, {}, varianteId, 99] })).cuerpo,
  ).toEqual([{ varianteId, nombre: ficha.nombre, modo: 'cuadro', cuadroSugerido: 'PX 7' }]);

  // With the used bike sold, voiding the first sale would take out of stock something that is no
  // longer there. It is refused until the resale is voided and no kit uses the bike.
  const reventa = vender(db, { items: [{ varianteId, cantidad: 1, precioUnitarioCentavos: 70 }] });
  expect((await anular(venta.id)).cuerpo.error.mensaje).toBe(
    'La bici usada que dejó el cliente (Playera roja) ya se vendió.',
  );
  await anular(reventa.id);
  const conCasco = producto(db, 'Bici con casco', { kit: [{ varianteId, cantidad: 1 }] });
  expect((await anular(venta.id)).cuerpo.error.mensaje).toBe('Todavía se usa en Bici con casco.');
  await dueno.post(`/productos/${conCasco.id}/borrar`);
  const anulada = await anular(venta.id);
  expect([leerStock(db, varianteId), buscarIds(db, 'playera')]).toEqual([0, []]);
  await dueno.deshacer(anulada.cambio);
  // The same article comes back with its id, not a copy of it.
  expect([leerStock(db, varianteId), buscarIds(db, 'playera')]).toEqual([1, [productoId]]);
});

test('a wrong payment, collection or setting is refused in words, and nothing is written', async () => {
  const { db, dueno, items, enCuotas, planAtrasado } = await bicicleteria();
  // Plan 1, with 115 owed, gives the collection cases below something to be refused on.
  planAtrasado(10);
  const conPagos = (...pagos: object[]) => dueno.post('/ventas', { items, pagos });
  const cobrar = (cuerpo: object) => dueno.post('/bicis/cuotas/1/cobrar', { medio: 'efectivo', ...cuerpo });
  const configurar = (cuerpo: object) => dueno.put('/bicis/config', cuerpo);
  const antes = foto(db);
  // All the requests start while this list is being built and the loop only awaits them, so no
  // case may depend on another. Several sit just past a limit, such as 116 against a debt of 115.
  for (const [respuesta, mensaje] of [
    [
      conPagos({ medio: 'usado', importeCentavos: 100, usado: [] }),
      'Escribí qué bici usada deja el cliente.',
    ],
    [conPagos(enCuotas({}, { refId: 99 })), 'No encontramos ese cliente.'],
    [conPagos(enCuotas({}, { plan: null })), 'Revisá la cantidad de cuotas.'],
    [conPagos(enCuotas({ cuotas: 25 })), 'Revisá la cantidad de cuotas.'],
    [conPagos(enCuotas({ primerVencimiento: '2099-02-30' })), 'Elegí cuándo vence la primera cuota.'],
    [
      conPagos(enCuotas({ primerVencimiento: dentroDe(-1) })),
      'La primera cuota no puede vencer antes de hoy.',
    ],
    [conPagos(enCuotas({ primerVencimiento: dentroDe(121) })), 'La primera cuota vence muy lejos.'],
    [conPagos(enCuotas({ interesMensual: 30.004 })), 'Revisá el interés por mes.'],
    [conPagos(enCuotas(), enCuotas({}, { importeCentavos: 0 })), 'Revisá los importes del cobro.'],
    [cobrar({}), 'Revisá el importe.'],
    [cobrar({ importeCentavos: 9, moraCentavos: -1 }), 'Revisá el importe.'],
    [cobrar({ moraCentavos: 1e300 }), 'Revisá el importe.'],
    [cobrar({ importeCentavos: 116 }), 'Es más de lo que debe.'],
    [cobrar({ importeCentavos: 9, medio: 'plan' }), 'Elegí cómo te pagan.'],
    [dueno.post('/bicis/cuotas/1/deshacer'), 'Ese plan no tiene cobros para deshacer.'],
    [dueno.get('/bicis/cuotas/x'), 'No encontramos ese plan de cuotas.'],
    [dueno.put('/bicis/producto/99', { modo: 'si' }), 'No encontramos ese artículo.'],
    [configurar({ service: { dias: null } }), 'Revisá a los cuántos días se avisa el service gratis.'],
    [configurar({ cuotas: { interesMensual: {} } }), 'Revisá el interés por mes de las cuotas.'],
    [configurar({ cuotas: { moraDiaria: '5,1' } }), 'Revisá el interés por atraso.'],
    [configurar({ cuotas: { diasAviso: 16 } }), 'Revisá los días de aviso de las cuotas.'],
  ] as const) {
    expect((await respuesta).cuerpo.error?.mensaje).toBe(mensaje);
  }
  // One comparison covers all the refusals: a single row written by any of them would change the
  // snapshot.
  expect(foto(db)).toBe(antes);
});

test('collections go to the oldest instalments and the till, and come back newest first', async () => {
  const { db, dueno, empleado, leer, anular, planAtrasado } = await bicicleteria();
  // The plan takes its late rate from the settings at the time of the sale. Putting the rate back
  // to 0 afterwards does not touch it: 38 at 5% a day for 10 days still gives 19.
  await dueno.put('/bicis/config', { cuotas: { moraDiaria: 5 } });
  const venta = planAtrasado(10);
  await dueno.put('/bicis/config', { cuotas: { moraDiaria: 0 } });
  const alPrincipio = await leer('/cuotas/1');
  expect(alPrincipio).toMatchObject({
    totalCentavos: 115,
    atrasadoCentavos: 38,
    diasAtraso: 10,
    moraCentavos: 19,
  });

  const cobrar = (importeCentavos: number, moraCentavos = 0) =>
    dueno.post('/bicis/cuotas/1/cobrar', { importeCentavos, moraCentavos, medio: 'efectivo' });
  const enCaja = () =>
    fila(
      db,
      sql`SELECT SUM(importe_centavos) AS importe, SUM(ganancia_centavos) AS ganancia, MIN(concepto) AS concepto
          FROM cobros WHERE activo = 1`,
    );
  // Of the 50, 38 settle the first instalment and 12 go to the second. The 3 of late interest pay
  // off no instalment, but they do enter the till, which holds 53.
  const primero = await cobrar(50, 3);
  expect(primero.cuerpo.cuadro).toMatchObject([
    { estado: 'pagada' },
    { pagadoCentavos: 12 },
    { estado: 'pendiente' },
  ]);
  expect(enCaja()).toEqual({
    importe: 53,
    ganancia: 10,
    concepto: 'JUAN PÉREZ: cuotas 1 a 2 del plan N.º 1',
  });
  // The general undo refuses a collection; it has its own route, which takes back the newest
  // first.
  expect((await dueno.deshacer(primero.cambio)).estado).toBe(400);
  // 115 less 50 leaves 65, which settles the plan. From here on only this last collection can be
  // undone.
  expect((await cobrar(65)).cuerpo).toMatchObject({
    estado: 'pagado',
    proximoVencimiento: null,
    pagos: [{ deshacible: true }, { deshacible: false }],
  });
  expect((await cobrar(0, 1)).cuerpo.error.mensaje).toBe('Ese plan ya está pagado.');
  expect((await anular(venta.id)).cuerpo.error.mensaje).toMatch(
    /N.º 1 de esta venta ya tiene cuotas cobradas/,
  );

  const volver = (quien = dueno) => quien.post('/bicis/cuotas/1/deshacer');
  expect((await volver(await empleado({ cuotas: 'ver' }))).cuerpo.error.mensaje).toBe(
    'No tenés permiso para cobrar cuotas.',
  );
  const [{ id: pagoId }] = (await leer('/cuotas/1')).pagos;
  // The same undo sent twice, as when the first answer is lost. Naming the payment makes the
  // second one fail instead of taking back the collection before it.
  const sinRespuesta = () => dueno.post('/bicis/cuotas/1/deshacer', { pagoId });
  await sinRespuesta();
  expect((await sinRespuesta()).cuerpo.error.mensaje).toBe('Ese ya no es el último cobro del plan.');
  // Without a pagoId it takes back whichever is last, here the first collection, and the plan is
  // exactly as it began.
  expect((await volver()).cuerpo).toEqual(alPrincipio);
  expect(enCaja()).toMatchObject({ importe: null });
  const anulada = await anular(venta.id);
  expect(await leer('/cuotas/1')).toMatchObject({ estado: 'anulado', saldoCentavos: 0, moraCentavos: 0 });
  await dueno.deshacer(anulada.cambio);
  expect(await leer('/cuotas/1')).toEqual(alPrincipio);

  // The first instalment still owes 18, so 10 days at 5% make a late charge of 9. Closing the till
  // then fixes this collection in place.
  await cobrar(20);
  await dueno.post('/caja/cerrar', { contadoCentavos: 20 });
  expect((await volver()).cuerpo.error.mensaje).toBe('Ese cobro es de una caja que ya se cerró.');
  expect(await leer('/cuotas/1')).toMatchObject({ moraCentavos: 9, pagos: [{ deshacible: false }] });
});

test('a late plan comes first however old, and is told again every three days', async () => {
  const { db, dueno, items, enCuotas, leer, planAtrasado } = await bicicleteria();
  planAtrasado(5);
  // With the late plan these make 512: one due in 3 days and 510 due in 4.
  for (const faltan of [3, ...Array(510).fill(4)]) {
    vender(db, { items, pagos: [enCuotas({ primerVencimiento: dentroDe(faltan) })] });
  }
  const planes = await leer('/cuotas?estado=vigente');
  expect(planes).toHaveLength(500);
  // The cut at 500 comes after sorting by due date, so the late plan is kept although it is the
  // oldest. Among equal dates the newest goes first, hence 512.
  expect(planes.slice(0, 3)).toMatchObject([
    { numero: 1, articulos: 'Bici rodado 29' },
    { numero: 2 },
    { numero: 512 },
  ]);
  // A number is matched whole: 13 and 30 are not brought up.
  expect(await leer('/cuotas?q=3')).toMatchObject([{ numero: 3 }]);
  // Two notices: the late instalment and the one due in 3 days. Those due in 4 are still outside
  // the notice period.
  expect(await leer('/cuotas/resumen')).toEqual({
    atrasadas: 1,
    atrasadoCentavos: 38,
    avisos: 2,
    cartera: 512 * 115,
  });
  expect(await leer('/cuotas/avisos')).toMatchObject([{ cuotaId: 1, diasAtraso: 5, de: 3 }, { planId: 2 }]);

  // Each plan has three instalments, so 1 and 4 are the first ones of plans 1 and 2. The other
  // values are no ids and are dropped.
  expect((await dueno.post('/bicis/cuotas/avisos', { ids: [1, 0, 'x', null, 4] })).cuerpo).toEqual({
    marcados: 2,
  });
  // Moves the last notice back in time: after 2 days nobody is told again, after 3 both are.
  for (const [hace, avisos] of [
    [2, 0],
    [3, 2],
  ] as const) {
    ejecutar(
      db,
      sql`UPDATE cuotas_plan_cuotas SET ultimo_aviso = ${haceDias(hace)} WHERE ultimo_aviso IS NOT NULL`,
    );
    expect(await leer('/cuotas/avisos')).toHaveLength(avisos);
  }
});

test('the same words bring up the same bike for the workshop', async () => {
  const { dueno, clienteId, leer } = await bicicleteria();
  const traer = async (descripcion: unknown, de: unknown = clienteId) =>
    (await dueno.post('/bicis/taller/bici', { clienteId: de, descripcion })).cuerpo;
  const negra = await traer('RODADO 29 NEGRA');
  expect(negra).toMatchObject({ marca: 'Bici', patente: null, cliente: 'JUAN PÉREZ' });
  // Equal down to the id, so case and extra spaces do not create a second bike. The customer's
  // list at the end holds just two.
  expect(await traer(' rodado  29 negra')).toEqual(negra);
  await traer('Playera');
  expect((await traer('x')).error.mensaje).toBe('Escribí cómo es la bici.');
  expect((await traer('Playera', {})).error.mensaje).toBe('Elegí el cliente que trae la bici.');
  expect(await leer(`/taller/cliente/${clienteId}`)).toMatchObject([
    { descripcion: 'Playera' },
    { vehiculoId: negra.id },
  ]);
});
