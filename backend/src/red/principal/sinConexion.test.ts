/*
 * Checks how the main PC books the sales that a register made without connection, by sending them
 * as the register would and reading the result back as the owner. What was charged is kept even
 * where the shop's settings have changed, and some mismatches are listed for somebody to look at.
 * Malformed sales are refused without a trace. Most tests start from `local`, whose helpers send
 * one sale or send it and fetch it; those on orders and work orders build a shop of their own
 * kind.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { negativa } from '#pruebas/copias.ts';
import { mayorista } from '#pruebas/distribucion.ts';
import { type CajaAMano, cajaAMano, principalDePrueba } from '#pruebas/red.ts';
import { foto } from '#pruebas/ventas.ts';
import { columna, sql } from '../../db/sql.ts';
import { RUTAS } from '../protocolo.ts';

// One test moves the clock, and the next must not inherit it.
afterEach(() => void vi.useRealTimers());

/**
 * The employee may only look at sales, and the product is charged at 900,00 though it is listed at
 * 1000,00. A total of 900,00 therefore shows that the price sent was used.
 */
async function local() {
  const principal = await principalDePrueba();
  const { dueno, db } = principal;
  const caja = await cajaAMano(principal);
  const beto = await principal.empleado({ ventas: 'ver' });
  const yerba = (await dueno.post('/productos', { nombre: 'Yerba', precioCentavos: 1000_00 })).cuerpo;
  const items = [{ varianteId: yerba.variantes[0].id, cantidad: 1, precioUnitarioCentavos: 900_00 }];
  let ids = 0;
  // Each call takes a new id, so two sends are two sales unless `datos` repeats an `idLocal`.
  // `datos` is spread last and can replace any field, even the whole `entrada`.
  const mandar = (entrada: object = {}, datos: object = {}, desde: CajaAMano = caja) =>
    desde.pedir('POST', RUTAS.ventaSinConexion, {
      idLocal: `venta-${++ids}`,
      usuarioId: beto.id,
      entrada: { items, ...entrada },
      ...datos,
    });
  const anotada = async (entrada?: object, datos?: object) =>
    (await dueno.get(`/ventas/${(await mandar(entrada, datos)).cuerpo.ventaId}`)).cuerpo;
  return { principal, dueno, db, caja, beto, items, mandar, anotada };
}

test('a sale is booked once for each register and id, whichever way it came first', async () => {
  const { principal, dueno, caja, items, mandar } = await local();
  await caja.entrar();
  // Online, the register's id for the sale travels in a header instead of the body.
  const enLinea = (id: string) => caja.pedir('POST', '/api/ventas', { items }, { 'tvl-id-venta': id });

  expect(await mandar({}, { idLocal: 'a' })).toMatchObject({ estado: 201, cuerpo: { numero: 1 } });
  expect(await mandar({}, { idLocal: 'a' })).toMatchObject({
    estado: 200,
    cuerpo: { numero: 1, repetida: true },
  });
  // The two ways share their ids: 'a' came first without connection and 'b' first online, and each
  // stays one sale.
  expect((await enLinea('a')).cuerpo.numero).toBe(1);
  expect((await enLinea('b')).cuerpo.numero).toBe(2);
  expect((await mandar({}, { idLocal: 'b' })).cuerpo).toMatchObject({ numero: 2, repetida: true });
  const otra = await cajaAMano(principal, { nombre: 'Caja 3' });
  // The same id from another register is another sale. The exact match also shows that it isn't
  // marked as repeated.
  expect((await mandar({}, { idLocal: 'a' }, otra)).cuerpo).toEqual({ ventaId: 3, numero: 3 });

  expect((await dueno.get('/caja')).cuerpo.otras).toMatchObject([
    { puesto: 'Caja 2', ventas: 2 },
    { puesto: 'Caja 3', ventas: 1 },
  ]);
});

test('what was charged stands, whatever the shop has changed since', async () => {
  const { dueno, db, caja, beto, items, anotada } = await local();
  await dueno.put('/ventas/medios', [
    { id: 'efectivo', activo: true, recargo: 0 },
    { id: 'credito', activo: true, recargo: 25 },
    { id: 'debito', activo: false, recargo: 5 },
  ]);
  await dueno.patch(`/usuarios/${beto.id}`, { activo: false });
  // 900,00 less 100,00 of discount leaves 800,00, which the payments split as 300, 400 and 100.
  // Their surcharges add -30 + 40 + 0, so the total is 810,00. In cash 270,00 was due and 500,00
  // received, hence 230,00 of change. The shop's 25 % on credit plays no part.
  const pagos = [
    { medio: 'efectivo', importeCentavos: 300_00, recargoCentavos: -30_00, recibidoCentavos: 500_00 },
    { medio: 'credito', importeCentavos: 400_00, recargoCentavos: 40_00, cuotas: 6 },
    { medio: 'debito', importeCentavos: 100_00, recargoCentavos: 0 },
  ];
  const venta = await anotada({ descuentoCentavos: 100_00, pagos, autorizacion: { usuarioId: dueno.id } });
  expect(venta).toMatchObject({ sinConexion: true, totalCentavos: 810_00, pagos });
  expect(venta.pagos[0].vueltoCentavos).toBe(230_00);
  expect(columna(db, sql`SELECT descripcion FROM auditoria WHERE entidad = 'venta_autorizada'`)).toEqual([
    'Cobró la venta N.º 1 ($ 810,00) con precios o descuentos que autorizó ANA GÓMEZ',
  ]);

  await anotada({ items: [{ ...items[0], cantidad: 0.5 }] });
  // Neither the disabled payment method nor the half unit stops a sale: each leaves a line to look
  // at. The price, the discount and the surcharges leave none.
  expect(columna(db, sql`SELECT detalle FROM diferencias_sin_conexion ORDER BY id`)).toEqual([
    'Se cobró con un medio de pago que ya estaba apagado: Débito.',
    'Yerba ya se vendía por unidad, y se vendió 0,5.',
  ]);

  // The counterpart: in an ordinary sale the surcharge sent as 0 doesn't count, and the shop's 25
  // % makes 900,00 into 1125,00.
  await caja.entrar();
  const conTarjeta = {
    medio: 'credito',
    importeCentavos: 900_00,
    recargoCentavos: 0,
    recargoCobradoCentavos: 0,
  };
  const comun = await caja.pedir('POST', '/api/ventas', { items, pagos: [conTarjeta] });
  expect(comun.cuerpo).toMatchObject({ sinConexion: false, totalCentavos: 1125_00 });
});

test('a sale keeps its instant, unless the register could not have made it then', async () => {
  const { anotada } = await local();
  const en = (minutos: number) => new Date(Date.now() + minutos * 60_000).toISOString();
  // Puts the setup an hour in the past: 59 minutes ago the register existed, 70 minutes ago it
  // didn't. The clock then stands still, so `en(0)` is exactly the instant of booking.
  vi.setSystemTime(en(60));
  for (const [fecha, esperada] of [
    [en(-59), en(-59)],
    [en(-70), en(0)],
    [en(1), en(0)],
    ['ayer', en(0)],
    [Date.parse(en(-5)), en(0)],
  ]) {
    expect((await anotada({}, { fecha })).fecha).toBe(esperada);
  }
});

test('a malformed sale is refused in words and leaves nothing, so it can be sent again', async () => {
  const { db, caja, items, mandar } = await local();
  // A first request goes before the snapshot, so that whatever it writes is already in it.
  await caja.pedir('GET', RUTAS.ping);
  const antes = foto(db);
  const pago = (cambios: object) => ({ pagos: [{ medio: 'efectivo', importeCentavos: 900_00, ...cambios }] });
  // What changes in `entrada`, what changes around it, and the status and words expected. The
  // discount of 900,01 is a cent more than the payment it belongs to, and a payment of one cent
  // doesn't cover 900,00.
  const casos: [object, object, string][] = [
    [{}, { idLocal: '' }, '400 Faltan datos de la venta.'],
    [{}, { entrada: null }, '400 Faltan datos de la venta.'],
    [{}, { entrada: 'algo' }, '400 La venta está vacía.'],
    [{}, { usuarioId: 99 }, '400 No encontramos a la persona que hizo la venta.'],
    [{ items: [{ varianteId: 99, cantidad: 1 }] }, {}, '404 No encontramos ese producto.'],
    [{ items: [{ ...items[0], cantidad: 'x' }] }, {}, '400 Revisá la cantidad de Yerba.'],
    [{ clienteId: 99 }, {}, '404 No encontramos ese cliente.'],
    [pago({ recargoCentavos: 'x' }), {}, '400 Revisá los importes del cobro.'],
    [pago({ recargoCentavos: -900_01 }), {}, '400 Revisá los importes del cobro.'],
    [pago({ importeCentavos: 1 }), {}, '400 Falta cobrar una parte.'],
  ];
  for (const [entrada, datos, esperado] of casos) {
    expect(negativa(await mandar(entrada, { idLocal: 'a', ...datos }))).toBe(esperado);
  }
  expect(foto(db)).toBe(antes);
  // The refused sales used this same id, so a refusal doesn't use it up.
  expect((await mandar({}, { idLocal: 'a' })).estado).toBe(201);
});

test('a sale tied to what a restore took away is booked without the tie', async () => {
  const { items, anotada } = await local();
  // None of these ids exists. Unlike an unknown product or customer, which gets the sale refused,
  // these are dropped and the sale stands.
  const nombradas = {
    listaId: 99,
    vendedorId: 99,
    mascotaId: 99,
    pedidoId: 99,
    turnoId: 99,
    autorizacion: { usuarioId: 99 },
  };
  // A deposit that is no longer there still counts as payment in full.
  for (const medio of ['sena', 'sena_encargo']) {
    const pagos = [{ medio, refId: 99, importeCentavos: 900_00 }];
    const venta = await anotada({ ...nombradas, items: [{ ...items[0], senaItemId: 99 }], pagos });
    expect(venta.totalCentavos).toBe(900_00);
  }
});

test('an order that the main PC delivered or cancelled meanwhile is among what has to be looked at', async () => {
  const principal = await principalDePrueba('distribuidora');
  const { dueno, db } = principal;
  const caja = await cajaAMano(principal);
  const { cerveza, almacen, preparado } = mayorista(db);
  const [entregado, cancelado, abierto] = [preparado(), preparado(), preparado()];
  await dueno.post(`/pedidos/${entregado}/entregar`);
  await dueno.post(`/pedidos/${cancelado}/cancelar`, { motivo: 'No lo quiere' });
  for (const pedidoId of [entregado, cancelado, abierto]) {
    const items = [{ varianteId: cerveza, cantidad: 10, precioUnitarioCentavos: 1000 }];
    const entrada = { items, clienteId: almacen, pedidoId };
    const datos = { idLocal: `pedido-${pedidoId}`, usuarioId: dueno.id, entrada };
    expect((await caja.pedir('POST', RUTAS.ventaSinConexion, datos)).estado).toBe(201);
  }
  // Delivering the first order made sale 1, so the register's are 2, 3 and 4. The list has just
  // two entries: sale 4, for the order still open, raises nothing. The amount is 10 × 1000 =
  // 10.000 cents.
  expect((await dueno.get('/inicio/revisar')).cuerpo.diferencias).toMatchObject([
    {
      ventaNumero: 2,
      detalle:
        'El pedido N.º 1 también se entregó con la venta N.º 1. Si es la misma mercadería, anulá una de las dos.',
      importeCentavos: 10_000,
    },
    { ventaNumero: 3, detalle: 'El pedido N.º 2 ya estaba cancelado. Fijate que no se cobre dos veces.' },
  ]);
});

test('a work order that was paid without connection is paid, whoever wrote a note in it meanwhile', async () => {
  const principal = await principalDePrueba('taller');
  const { dueno, db } = principal;
  const caja = await cajaAMano(principal);
  const vehiculo = await dueno.post('/vehiculos', { clienteId: cliente(db, 'EVA PAZ'), patente: 'AB123CD' });
  const renglones = [
    { descripcion: 'Frenos', precioCentavos: 5000 },
    { descripcion: 'Lavado', precioCentavos: 1000 },
  ];
  const { id } = (await dueno.post('/ordenes', { vehiculoId: vehiculo.cuerpo.id, renglones })).cuerpo;
  for (const estado of ['en_taller', 'terminada']) await dueno.post(`/ordenes/${id}/estado`, { estado });
  // Read before the edit, as a register would have it in its copy when the connection went.
  const { items, clienteId } = (await dueno.get(`/ordenes/${id}/caja`)).cuerpo;

  // The lines go back reversed and without ids, yet come out as 2 and 1. They kept their identity,
  // so the items read earlier still fit the order.
  const cambiados = renglones.toReversed().map((r) => ({ ...r, mecanico: 'Raúl' }));
  const guardada = await dueno.put(`/ordenes/${id}`, { renglones: cambiados, observaciones: 'Avisar' });
  expect(guardada.cuerpo.renglones).toMatchObject([{ id: 2, mecanico: 'RAÚL' }, { id: 1 }]);
  const entrada = { items, clienteId, ordenId: id };
  await caja.pedir('POST', RUTAS.ventaSinConexion, { idLocal: 'orden', usuarioId: dueno.id, entrada });
  expect((await dueno.get(`/ordenes/${id}`)).cuerpo).toMatchObject({ estado: 'entregada', ventaNumero: 1 });
  // A mechanic's name and a note change nothing that was charged, so there is nothing to look at.
  expect((await dueno.get('/inicio/revisar')).cuerpo.diferencias).toEqual([]);
});
