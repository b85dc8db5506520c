/*
 * Checks what a customer gets back when sold goods return: how much, by which way of payment, and
 * what that does to accounts, plans, points and profit. The tests buy through vender, pass the
 * resulting sale to vuelve to build the returning line, and mostly read the outcome with devuelto.
 * They start from a database of their own with two products and two adjusted ways of paying.
 * Amounts are centavos, grouped so that 10_000_00 reads as 10,000.00.
 */
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { CAJERO, DUENO, vender } from '#pruebas/ventas.ts';
import { dentroDe } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { modificarProducto } from '../catalogo/productos/guardar.ts';
import { registrarPagoCliente } from '../clientes/cuenta.ts';
import { obtenerCliente } from '../clientes/ficha.ts';
import { beneficiosCliente, guardarConfigFrecuentes } from '../clientes/frecuentes.ts';
import { guardarCliente } from '../clientes/guardar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { SIEMPRE } from '../nucleo/respiro.ts';
import { cobrarCuotasPropias, deshacerCobroCuotas } from '../oficios/cuotasPropias/cobros.ts';
import { obtenerPlanPropio } from '../oficios/cuotasPropias/planes.ts';
import { ordenParaCaja } from '../oficios/ordenes/cobro.ts';
import { cambiarEstadoOrden } from '../oficios/ordenes/estados.ts';
import { crearOrden } from '../oficios/ordenes/guardar.ts';
import { guardarVehiculo } from '../oficios/vehiculos.ts';
import { anularVenta } from './anular.ts';
import type { OpcionesVenta } from './contexto.ts';
import type { Venta } from './ficha.ts';
import { guardarPromocion } from './promociones.ts';
import { costoVendido, gananciaDe, totalesVendidos } from './sumas.ts';

let db: Base;
let camisa: number;
let media: number;

beforeEach(() => {
  db = baseConDueno();
  camisa = unica(producto(db, 'Camisa', { precioCentavos: 10_000_00, stockInicial: 50 }));
  media = unica(producto(db, 'Media', { precioCentavos: 4000_00, stockInicial: 50 }));
  // Cash takes 10% off and credit adds 15%, so 10,000.00 is charged as 9000.00 or 11,500.00. The
  // expected amounts below rest on these two rates.
  guardarAjuste(db, 'medios_pago', [
    { id: 'efectivo', recargo: -10 },
    { id: 'credito', recargo: 15 },
  ]);
});

const lleva = (varianteId: number, cantidad = 1) => ({ varianteId, cantidad });
const vuelve = ({ renglones }: Venta, cantidad = 1, lugar = 0) => ({
  varianteId: renglones[lugar]?.varianteId,
  cantidad,
  devuelveItemId: renglones[lugar]?.id,
});
const con = (...pagos: [medio: string, importeCentavos: number, mas?: Campos][]) =>
  pagos.map(([medio, importeCentavos, mas]) => ({ medio, importeCentavos, ...mas }));
const efectivo = { reintegro: { medio: 'efectivo' } };
/**
 * Pairs each way of payment with what was really charged, after discount or surcharge; money given
 * back is negative.
 */
const devuelto = ({ pagos }: Venta) => pagos.map((p) => [p.medio, p.cobradoCentavos]);

// Half and half, the 5000.00 in cash earned 500.00 off and the 5000.00 by card paid 750.00 more.
// The surcharge doesn't offset the discount, so 9500.00 comes back.
test.each<[string, Campos[], number]>([
  ['in cash, with its discount', con(['efectivo', 10_000_00]), 9000_00],
  ['by card, whose surcharge stays', con(['credito', 10_000_00]), 10_000_00],
  ['half and half: only the discount counts', con(['efectivo', 5000_00], ['credito', 5000_00]), 9500_00],
])('paid %s, a shirt brings back what was paid for it', (_, pagos, centavos) => {
  const enPlata = () =>
    vender(db, { items: [vuelve(vender(db, { items: [lleva(camisa)], pagos }))], ...efectivo });
  // The line returns at its full 10,000.00. The discount once given shows up as a positive
  // surcharge on the negative payment, which is how -10,000.00 becomes -9000.00 in the cash case.
  expect(enPlata()).toMatchObject({
    totalCentavos: -centavos,
    renglones: [{ totalCentavos: -10_000_00 }],
    pagos: [
      { importeCentavos: -10_000_00, recargoCentavos: 10_000_00 - centavos, cobradoCentavos: -centavos },
    ],
  });
  const compra = vender(db, { items: [lleva(camisa)], pagos });
  // With no way of refund chosen, the same amount goes out as a voucher.
  expect(vender(db, { items: [vuelve(compra)] })).toMatchObject({
    totalCentavos: -centavos,
    valeEmitido: { importeCentavos: centavos },
  });
  const cliente = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const otra = vender(db, { items: [lleva(camisa)], pagos });
  vender(db, { items: [vuelve(otra)], reintegro: { medio: 'cuenta' }, clienteId: cliente });
  // A negative balance is money in the customer's favour.
  expect(obtenerCliente(db, cliente).saldoCentavos).toBe(-centavos);
});

test('an exchange in between keeps the discount, however the goods come back after it', () => {
  const compra = vender(db, { items: [lleva(camisa, 2)] });
  const cambio = vender(db, { items: [vuelve(compra), lleva(media)], ...efectivo });
  // At list price the difference is 10,000.00 - 4000.00 = 6000.00, less 10% is 5400.00. Of the
  // shirt's 1000.00 discount, 600.00 is settled here and 400.00 passes to the sock, which is why
  // it later brings 3600.00.
  expect(devuelto(cambio)).toEqual([['efectivo', -5400_00]]);
  expect(devuelto(vender(db, { items: [vuelve(cambio, 1, 1)], ...efectivo }))).toEqual([
    ['efectivo', -3600_00],
  ]);
  // With something to pay, the discount of today's payment joins that of the first.
  const mejor = vender(db, { items: [vuelve(compra), lleva(media, 5)] });
  // Five socks are 20,000.00 less a shirt of 10,000.00, so 10,000.00 is left to pay, 9000.00 in
  // cash. The socks then carry 1000.00 of discount from the shirt and 1000.00 from today, and
  // bring back 18,000.00.
  expect(mejor.totalCentavos).toBe(9000_00);
  expect(devuelto(vender(db, { items: [vuelve(mejor, 5, 1)], ...efectivo }))).toEqual([
    ['efectivo', -18_000_00],
  ]);
});

test('many units bring no more than they cost, by parts or without a ticket', () => {
  const tornillo = unica(producto(db, 'Tornillo', { precioCentavos: 1235, stockInicial: 5000 }));
  // Each call makes a new sale, so the whole return and the one by parts don't share a ticket. A
  // unit comes to 1111.5 centavos, which rounds to 1112; a thousand of those would be 1,112,000,
  // 500 more than was paid.
  const compra = () =>
    vender(db, {
      items: [{ ...lleva(tornillo, 1000), descuentoCentavos: 123_500 }],
      pagos: con(['qr', 1_111_500]),
    });
  const total = (entrada: Campos) => vender(db, { items: [entrada] }).totalCentavos;
  expect(total(vuelve(compra(), 1000))).toBe(-1_111_500);
  expect(total({ ...lleva(tornillo, 1000), sinTicket: true })).toBe(-1_111_500);
  const porPartes = compra();
  expect(total(vuelve(porPartes, 999))).toBe(-1112 * 999);
  // 999 units at 1112 took 1,110,888, so the last one gets just the 612 centavos that are left.
  expect(total(vuelve(porPartes, 1))).toBe(-1_111_500 + 1112 * 999);
});

test('without a ticket it is worth what the last sale took off it too', () => {
  // Product 1 is the shirt, the first one created in beforeEach.
  const promo = { nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId: 1 }] };
  guardarPromocion(db, null, promo, AUTOR);
  vender(db, { items: [lleva(camisa, 2)] });
  const vuelta = vender(db, { items: [{ ...lleva(camisa), sinTicket: true }], ...efectivo });
  // Two shirts went out for the price of one, so each is worth 5000.00, and the 10% of the cash
  // payment leaves 4500.00.
  expect([vuelta.renglones[0]?.totalCentavos, vuelta.totalCentavos]).toEqual([-5000_00, -4500_00]);
});

// The last case reuses vuelve but clears the link to the sold line, so the cost and price have to
// be found without the ticket.
test.each<[string, OpcionesVenta, (venta: Venta, cantidad: number, lugar: number) => Campos]>([
  ['with their ticket', {}, vuelve],
  ['with it, on a register without connection', { sinConexion: true }, vuelve],
  ['without one', {}, (...de) => ({ ...vuelve(...de), devuelveItemId: undefined, sinTicket: true })],
])('goods that come back %s leave no profit, whatever they cost by now', async (_, opciones, volver) => {
  const kit = producto(db, 'Conjunto', { precioCentavos: 15_000_00, kit: [lleva(camisa), lleva(media)] });
  const pack = producto(db, 'Pack', { precioCentavos: 9000_00, packVarianteId: media, packCantidad: 3 });
  const costear = (costoCentavos: number) => {
    // The kit isn't given a cost of its own here: only its components, products 1 and 2, and the
    // pack are.
    for (const id of [1, 2, pack.id]) modificarProducto(db, id, { costoCentavos }, AUTOR, TODAS);
  };
  costear(1000_00);
  const venta = vender(db, { items: [lleva(camisa, 4), lleva(unica(kit)), lleva(unica(pack), 2)] });
  // The cost goes up between sale and return. If the four shirts came back at 1200.00 after
  // leaving at 1000.00, they alone would show a profit of 800.00.
  costear(1200_00);
  const vueltas = [volver(venta, 3, 0), volver(venta, 1, 1), volver(venta, 2, 2)];
  // All that was sold comes back, but in two sales, so the cost also has to be right for a partial
  // return of the first line.
  for (const items of [[volver(venta, 1, 0)], vueltas]) vender(db, { items, ...efectivo }, opciones);
  expect(gananciaDe(await totalesVendidos(db, SIEMPRE), await costoVendido(db, SIEMPRE))).toBe(0);
});

test('what an account still owes for the goods comes off it first, whoever the sale is for', () => {
  const [ana, seguro] = ['Ana Paz', 'Sur Seguros'].map(
    (nombre) => guardarCliente(db, null, { nombre }, AUTOR).id,
  );
  // Ana is the customer of the sale, yet the 12,000.00 is owed by the account named in refId; that
  // is the one the returns have to lower.
  const compra = vender(db, {
    clienteId: ana,
    items: [lleva(camisa, 2)],
    pagos: con(['cuenta', 12_000_00, { refId: seguro }], ['qr', 8000_00]),
  });
  // Cash was asked for, but the 12,000.00 debt is larger than the shirt's 10,000.00 and takes all
  // of it, leaving 2000.00 owed.
  expect(devuelto(vender(db, { items: [vuelve(compra)], ...efectivo }))).toEqual([['cuenta', -10_000_00]]);
  // Not even a cashier gives a voucher for it.
  const cambio = vender(db, { items: [vuelve(compra), lleva(media)] }, { permisos: CAJERO });
  // The difference is 10,000.00 - 4000.00 = 6000.00. The remaining 2000.00 of debt goes first, and
  // only the other 4000.00 becomes a voucher.
  expect(cambio).toMatchObject({
    pagos: [{ medio: 'cuenta', cobradoCentavos: -2000_00, aCuentaDe: 'SUR SEGUROS' }],
    valeEmitido: { importeCentavos: 4000_00 },
  });
  expect(obtenerCliente(db, seguro ?? 0).saldoCentavos).toBe(0);
  // Nothing is owed for these goods any more, so the sock's value goes out in cash, and without a
  // cash discount, since none was given when it was bought.
  expect(devuelto(vender(db, { items: [vuelve(cambio, 1, 1)], ...efectivo }))).toEqual([
    ['efectivo', -4000_00],
  ]);
});

test('what comes back of several tickets comes off what each of them owes', () => {
  const refId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const fiar = (items: Campos[], centavos: number) =>
    vender(db, { items, pagos: con(['cuenta', centavos, { refId }]) });
  const [fiada, otra] = [fiar([lleva(media)], 4000_00), fiar([lleva(camisa, 3)], 30_000_00)];
  const pagada = vender(db, { items: [lleva(media)], pagos: con(['qr', 4000_00]) });
  const juntas = vender(db, { items: [vuelve(pagada), vuelve(fiada), vuelve(otra)], ...efectivo });
  // The sock on credit and one shirt take 4000.00 + 10,000.00 off the account. The sock paid by qr
  // goes out in cash although the shirts' sale still owes 20,000.00: one ticket's money doesn't
  // settle another's debt.
  expect(devuelto(juntas)).toEqual([
    ['cuenta', -14_000_00],
    ['efectivo', -4000_00],
  ]);
  expect(devuelto(vender(db, { items: [vuelve(otra, 2)], ...efectivo }))).toEqual([['cuenta', -20_000_00]]);
  expect(obtenerCliente(db, refId).saldoCentavos).toBe(0);
});

test('what comes back of an insured repair is the insurer’s first, also when it has paid', () => {
  const [ana, seguro] = ['Ana Paz', 'Sur Seguros'].map(
    (nombre) => guardarCliente(db, null, { nombre, aseguradora: true }, AUTOR).id,
  );
  const franquiciaCentavos = 8000_00;
  const { id: vehiculoId } = guardarVehiculo(db, null, { patente: 'AB123CD', clienteId: ana }, AUTOR);
  const orden = crearOrden(
    db,
    {
      vehiculoId,
      renglones: [{ ...lleva(camisa, 4), precioCentavos: 10_000_00 }],
      siniestro: { aseguradoraId: seguro, franquiciaCentavos },
    },
    AUTOR,
    TODAS,
  );
  cambiarEstadoOrden(db, orden.id, { estado: 'terminada' }, AUTOR, TODAS);
  const { items } = ordenParaCaja(db, orden.id, AUTOR, TODAS);
  // The repair costs 40,000.00 and is owed by two accounts, 8000.00 by the owner and 32,000.00 by
  // the insurer. The order of the returns below shows which of them goes down first.
  const arreglo = vender(db, {
    ordenId: orden.id,
    clienteId: ana,
    items,
    pagos: con(['cuenta', franquiciaCentavos, { refId: ana }], ['cuenta', 32_000_00, { refId: seguro }]),
  });
  const deben = () => [ana, seguro].map((id) => obtenerCliente(db, id ?? 0).saldoCentavos);
  vender(db, { items: [vuelve(arreglo)], ...efectivo });
  expect(deben()).toEqual([8000_00, 22_000_00]);
  registrarPagoCliente(db, TODAS, seguro ?? 0, { medio: 'transferencia', importeCentavos: 22_000_00 }, AUTOR);
  // The insurer owes nothing by now, yet the 10,000.00 still goes to its account and leaves it in
  // credit, instead of leaving the till as cash.
  expect(devuelto(vender(db, { items: [vuelve(arreglo)], ...efectivo }))).toEqual([['cuenta', -10_000_00]]);
  expect(deben()).toEqual([8000_00, -10_000_00]);
  // Two shirts are 20,000.00, but only 12,000.00 of the insurer's 32,000.00 is left after the two
  // earlier returns. The other 8000.00 comes off the owner's franchise.
  const ultima = vender(db, { items: [vuelve(arreglo, 2)], ...efectivo });
  expect(deben()).toEqual([0, -22_000_00]);

  // The last one took off the franchise, which is owed again before the insurer's part is.
  expect(() => anularVenta(db, ultima.id - 1, '', AUTOR)).toThrow(`algo en la venta N.º ${ultima.numero}`);
  // Returns the id of the audit entry the annulment left, which deshacer needs later. It has to be
  // read before another sale is annulled.
  const anular = (id: number) => {
    anularVenta(db, id, '', AUTOR);
    return Number(db.prepare("SELECT MAX(id) FROM auditoria WHERE entidad = 'venta_anulada'").pluck().get());
  };
  // The array is evaluated from left to right, so the last return is annulled first, as the check
  // above demands.
  const [deLaUltima, deLaAnterior] = [anular(ultima.id), anular(ultima.id - 1)];
  expect(deben()).toEqual([8000_00, 0]);
  // With the earlier return still annulled, 22,000.00 of the insurer's part is left, enough for
  // the whole 20,000.00. The stored split of 12,000.00 and 8000.00 no longer fits, so the
  // annulments have to be undone in the opposite order.
  expect(() => deshacer(db, deLaUltima, AUTOR)).toThrow('lo que paga el seguro de ese arreglo cambió');
  deshacer(db, deLaAnterior, AUTOR);
  deshacer(db, deLaUltima, AUTOR);
  expect(deben()).toEqual([0, -22_000_00]);
});

test('a return that was annulled brings no centavo more than was paid, once others took its place', () => {
  const compra = vender(db, {
    items: [{ ...lleva(camisa, 2), precioUnitarioCentavos: 1000_00, descuentoCentavos: 1 }],
    pagos: con(['qr', 1999_99]),
  });
  const una = vender(db, { items: [vuelve(compra)], ...efectivo });
  // Half of 1999.99 is 999.995, which rounds up to 1000.00. Two returns at that price would give
  // back one centavo too much.
  expect(una.totalCentavos).toBe(-1000_00);
  anularVenta(db, una.id, '', AUTOR);
  const anulacion = ultimoCambio(db);
  const otra = vender(db, { items: [vuelve(compra)], ...efectivo });
  // The number of shirts would still fit, but 1000.00 twice exceeds the 1999.99 paid. Once the
  // other return is annulled the undo goes through, and the second shirt brings 999.99.
  expect(() => deshacer(db, anulacion, AUTOR)).toThrow('ya se cambió en otra');
  anularVenta(db, otra.id, '', AUTOR);
  deshacer(db, anulacion, AUTOR);
  expect(vender(db, { items: [vuelve(compra)], ...efectivo }).totalCentavos).toBe(-999_99);
});

test('a plan goes down with the goods, and only what was paid of it leaves the till', () => {
  const refId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const plan = { cuotas: 4, frecuencia: 'mensual', primerVencimiento: dentroDe(30), interesMensual: 5 };
  const compra = vender(db, { items: [lleva(camisa, 4)], pagos: con(['plan', 40_000_00, { refId, plan }]) });
  const { cuotaCentavos, totalCentavos } = obtenerPlanPropio(db, 1);
  cobrarCuotasPropias(db, 1, { importeCentavos: cuotaCentavos, medio: 'qr' }, AUTOR, TODAS);

  const una = vender(db, { items: [vuelve(compra)], ...efectivo });
  // The refund counts the price of the goods, without interest, whereas devueltoCentavos below is
  // a quarter of the plan's total with interest.
  expect(devuelto(una)).toEqual([['plan', -10_000_00]]);
  const conUnaMenos = obtenerPlanPropio(db, 1);
  // The last instalments, with their interest.
  expect(conUnaMenos).toMatchObject({
    pagadoCentavos: cuotaCentavos,
    devueltoCentavos: Math.round(totalCentavos / 4),
    cuotasPagadas: 2,
    devoluciones: [{ ventaNumero: una.numero }],
  });
  expect(() => deshacerCobroCuotas(db, 1, AUTOR)).toThrow('Después de ese cobro volvió mercadería');

  const resto = vender(db, { items: [vuelve(compra, 3)], ...efectivo });
  // Of the 40,000.00 financed, 10,000.00 came off with the first shirt and the paid instalment
  // stands for another 10,000.00. That leaves 20,000.00 to cancel in the plan and 10,000.00 to
  // give back in cash.
  expect(devuelto(resto)).toEqual([
    ['plan', -20_000_00],
    ['efectivo', -10_000_00],
  ]);
  expect(obtenerPlanPropio(db, 1)).toMatchObject({ estado: 'pagado', saldoCentavos: 0 });
  anularVenta(db, resto.id, '', AUTOR);
  // Annulling has to restore the whole plan exactly as it was between the two returns, not just
  // its balance.
  expect(obtenerPlanPropio(db, 1)).toEqual(conUnaMenos);
  const anulacion = db.prepare("SELECT MAX(id) FROM auditoria WHERE entidad = 'venta_anulada'").pluck().get();
  deshacer(db, Number(anulacion), AUTOR);
  expect(obtenerPlanPropio(db, 1).estado).toBe('pagado');
});

test('a plan takes no centavo more than what is left of it, so that none is owed elsewhere', () => {
  const refId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const plan = { cuotas: 3, primerVencimiento: dentroDe(30), interesMensual: 4.35 };
  const items = [
    { ...lleva(camisa, 2), precioUnitarioCentavos: 1000_00 },
    { ...lleva(media), precioUnitarioCentavos: 1 },
  ];
  const compra = vender(db, { items, pagos: con(['plan', 2000_01, { refId, plan }]) });
  // A shirt and the one-centavo sock take 1000.01 off the 2000.01, which leaves 1000.00 on the
  // plan.
  vender(db, { items: [vuelve(compra), vuelve(compra, 1, 1)] });
  const pagos = con(['cuenta', 19_000_00, { refId }]);
  // Two shirts at 10,000.00 less the returned 1000.00 leave 19,000.00 for the account. As there is
  // something to pay, the plan isn't lowered here; its 1000.00 passes to the shirts that go out.
  const cambio = vender(db, { items: [vuelve(compra), lleva(camisa, 2)], pagos });
  expect(devuelto(vender(db, { items: [vuelve(cambio, 2, 1)] }))).toEqual([
    ['plan', -1000_00],
    ['cuenta', -19_000_00],
  ]);
});

test('a plan that went down by parts is still there for the last centavo of its goods', () => {
  const refId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const plan = { cuotas: 1, primerVencimiento: dentroDe(30), interesMensual: 10 };
  const items = [
    { ...lleva(camisa, 3), precioUnitarioCentavos: 1003_37 },
    { ...lleva(media), precioUnitarioCentavos: 1 },
  ];
  // A shirt with 10% on top is 1103.707. Rounded to 1103.71 and taken three times it makes
  // 3311.13, already all of 3010.12 with its interest, so rounding part by part could leave
  // nothing for the sock's centavo.
  const compra = vender(db, { items, pagos: con(['plan', 3010_12, { refId, plan }]) });
  for (const _ of [1, 2, 3]) vender(db, { items: [vuelve(compra)] });
  expect(devuelto(vender(db, { items: [vuelve(compra, 1, 1)], ...efectivo }))).toEqual([['plan', -1]]);
  expect(obtenerPlanPropio(db, 1)).toMatchObject({ estado: 'pagado', saldoCentavos: 0 });
});

test('what was paid for goods that came back stays paid, also when nothing was owed any more', () => {
  const refId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const plan = { cuotas: 1, primerVencimiento: dentroDe(30) };
  const compra = vender(db, { items: [lleva(camisa)], pagos: con(['plan', 10_000_00, { refId, plan }]) });
  cobrarCuotasPropias(db, 1, { importeCentavos: 10_000_00, medio: 'qr' }, AUTOR, TODAS);
  // An even exchange: no money moves, but the new shirt now stands on what was paid for the first
  // one.
  const cambio = vender(db, { items: [vuelve(compra), lleva(camisa)] });
  const vuelta = vender(db, { items: [vuelve(cambio, 1, 1)], ...efectivo });
  // The plan was fully paid, so this return doesn't lower any debt. It still blocks undoing the
  // payment, because its money has gone out of the till; annulling the return lifts the block.
  expect(() => deshacerCobroCuotas(db, 1, AUTOR)).toThrow('Después de ese cobro volvió mercadería');
  anularVenta(db, vuelta.id, '', AUTOR);
  expect(deshacerCobroCuotas(db, 1, AUTOR)).toMatchObject({ estado: 'vigente', pagadoCentavos: 0 });
});

test('goods that come back take their points along, and what goes out for them earns it again', () => {
  guardarConfigFrecuentes(db, { puntos: { activo: true } }, AUTOR);
  const clienteId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  const puntos = () => beneficiosCliente(db, clienteId).puntos;
  const compra = vender(db, { clienteId, items: [lleva(camisa, 3)] });
  expect(puntos()).toBe(30);
  const cambio = vender(db, { clienteId, items: [vuelve(compra), lleva(camisa)] });
  // A shirt earns 10 points. The one that comes back and the one that goes out cancel each other,
  // so the exchange earns 0 and the balance stays at 30.
  expect([cambio.puntosGanados, puntos()]).toEqual([0, 30]);
  // No customer is named in this sale, so the 20 points have to be taken from whoever earned them
  // on the original tickets.
  vender(db, { items: [vuelve(compra), vuelve(cambio, 1, 1)] });
  expect(puntos()).toBe(10);
  // They were exchanged meanwhile.
  db.exec(
    `INSERT INTO puntos_movimientos (cliente_id, fecha, tipo, puntos) VALUES (${clienteId}, '', 'canje', -7)`,
  );
  vender(db, { items: [vuelve(compra)] }, { permisos: DUENO });
  // With 10 - 7 = 3 points left, the last shirt would take 10. The balance stops at 0 instead of
  // going to -7.
  expect(puntos()).toBe(0);
});
