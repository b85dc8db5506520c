/*
 * Checks that annulling a sale gives back what the sale took, that undoing the annulment applies
 * it again, and that both are refused once something later depends on the result. The tests work
 * through the real modules on a database made anew for each one, and compare snapshots of it or
 * the message of the refusal. Many expected figures rest on the product and the customer that are
 * set up before each test. The order of the steps matters within a test, since sale numbers and
 * the last change depend on it.
 */
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { loQueHay } from '#pruebas/simulacion/orden.ts';
import { foto, rechazo, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { cerrarCaja } from '../caja/caja.ts';
import { crearPrueba, resolverItem } from '../catalogo/aPrueba.ts';
import { modificarProducto } from '../catalogo/productos/guardar.ts';
import { aplicarRecuento } from '../catalogo/recuentos/aplicar.ts';
import { contar } from '../catalogo/recuentos/contar.ts';
import { crearRecuento } from '../catalogo/recuentos/ficha.ts';
import { leerStock } from '../catalogo/stock.ts';
import { ajustarPuntos, configFrecuentes, guardarConfigFrecuentes } from '../clientes/frecuentes.ts';
import { bajaCliente, guardarCliente } from '../clientes/guardar.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularVenta } from './anular.ts';
import { cambiarEstadoEncargo, guardarEncargo } from './encargos.ts';
import { obtenerVenta } from './ficha.ts';
import { cancelarSena, crearSena, pagarSena, type Sena } from './senas.ts';
import { anularVale, emitirVale } from './vales.ts';

let db: Base;
let remera: number;
let cliente: number;

// The sums below rest on this product: it costs 1000_00 and starts with 10 in stock.
beforeEach(() => {
  db = baseConDueno();
  remera = unica(producto(db, 'Remera', { precioCentavos: 1000_00, stockInicial: 10 }));
  cliente = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
});

/** Undoes the last change that can be undone. */
function deshacerUltimo(): void {
  // Without these two conditions a second call could pick the undoing itself, or a change that is
  // already undone.
  const id = dato<number>(
    db,
    sql`SELECT MAX(id) FROM auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL`,
  );
  deshacer(db, id ?? 0, AUTOR);
}

test('an annulment takes back all that a sale did, and undoing it does it all again', () => {
  guardarConfigFrecuentes(db, { puntos: { ...configFrecuentes(db).puntos, activo: true } }, AUTOR);
  const funciones = TODAS;
  const gorra = unica(producto(db, 'Gorra', { precioCentavos: 500_00, stockInicial: 8 }));
  const pack = producto(db, 'Pack x3', { precioCentavos: 2500_00, packVarianteId: remera, packCantidad: 3 });
  const kit = producto(db, 'Conjunto', {
    precioCentavos: 1400_00,
    kit: [
      { varianteId: remera, cantidad: 1 },
      { varianteId: gorra, cantidad: 2 },
    ],
  });
  // Gives the big sale a line to return: one of these two caps comes back in it.
  const anterior = vender(db, { items: [{ varianteId: gorra, cantidad: 2 }] });
  const { vale } = emitirVale(db, funciones, { importeCentavos: 900_00, medio: 'efectivo' }, AUTOR);
  const encargo = guardarEncargo(
    db,
    null,
    { cliente: 'Ana Paz', descripcion: 'Campera', sena_centavos: 300_00 },
    AUTOR,
    funciones,
  );
  const { sena } = crearSena(
    db,
    funciones,
    { cliente: 'Ana Paz', items: [{ varianteId: remera }], medio: 'efectivo', senaCentavos: 400_00 },
    AUTOR,
  );
  const prueba = crearPrueba(db, { cliente: 'Ana Paz', items: [{ varianteId: gorra, cantidad: 1 }] }, AUTOR);

  const estadoEncargo = () => dato(db, sql`SELECT estado FROM encargos`);
  // Taken once the voucher, the order, the reservation and the trial exist, so that the annulment
  // must bring them back to this point and not to an empty shop.
  const antes = loQueHay(db);
  // The lines add up to 2500_00 + 2800_00 + 1000_00 + 500_00 - 500_00 = 6300_00, which the five
  // payments cover exactly. The pack takes 3 shirts and the two kits take 2 shirts and 4 caps; the
  // reserved shirt and the cap on trial move no stock here.
  const venta = vender(db, {
    clienteId: cliente,
    items: [
      { varianteId: unica(pack), cantidad: 1 },
      { varianteId: unica(kit), cantidad: 2 },
      { varianteId: remera, cantidad: 1, senaItemId: sena.items[0]?.id },
      { varianteId: gorra, cantidad: 1, pruebaItemId: prueba.items[0]?.id },
      { varianteId: gorra, cantidad: 1, devuelveItemId: anterior.renglones[0]?.id, perdida: 'Manchada' },
    ],
    pagos: [
      { medio: 'vale', codigo: vale.codigo, importeCentavos: 700_00 },
      { medio: 'sena', refId: sena.id, importeCentavos: 400_00 },
      { medio: 'sena_encargo', refId: encargo.id, importeCentavos: 300_00 },
      { medio: 'cuenta', refId: cliente, importeCentavos: 1000_00 },
      { medio: 'efectivo', importeCentavos: 3900_00 },
    ],
  });
  const vendida = loQueHay(db);
  // If the snapshot didn't notice the sale, the comparisons further down would prove nothing.
  expect(vendida).not.toEqual(antes);

  // What the catalogue says by now doesn't matter.
  modificarProducto(db, pack.id, { packCantidad: 6 }, AUTOR, funciones);
  // Going by the new catalogue, the annulment would bring back 6 shirts for the pack and 18 caps
  // for the kits, instead of 3 shirts, and 2 shirts with 4 caps.
  modificarProducto(db, kit.id, { kit: [{ varianteId: gorra, cantidad: 9 }] }, AUTOR, funciones);
  expect(anularVenta(db, venta.id, ' se  arrepintió ', AUTOR).anulada).toMatchObject({
    usuario: 'ANA',
    motivo: 'se arrepintió',
  });
  expect(loQueHay(db)).toEqual(antes);
  expect(estadoEncargo()).toBe('avisado');
  // The annulment is the latest change by now, so this is the one that gets undone, not the edits
  // of the products.
  deshacerUltimo();
  expect(loQueHay(db)).toEqual(vendida);
  expect(estadoEncargo()).toBe('entregado');
  // The whole record must match what the sale returned at first, so no trace of the annulment may
  // stay in it.
  expect(obtenerVenta(db, venta.id)).toEqual(venta);
});

test('a sale that others have built on, or whose till is counted, stays', () => {
  const items = [{ varianteId: remera, cantidad: 2 }];
  const original = vender(db, { items });
  const vuelve = { varianteId: remera, cantidad: 1, devuelveItemId: original.renglones[0]?.id };
  // Sale 2 returns a shirt and takes nothing else, so the 1000_00 in the customer's favour comes
  // out as a voucher.
  const cambio = vender(db, { items: [vuelve] });
  expect(rechazo(() => anularVenta(db, original.id, '', AUTOR))).toBe(
    'No se puede anular: parte de esta venta volvió en el cambio de la venta N.º 2. Anulá primero la venta N.º 2.',
  );
  const codigo = cambio.valeEmitido?.codigo;
  // One cent is enough for the voucher to count as used: 1 + 1999_99 make up the 2000_00 of the
  // two shirts.
  vender(db, {
    items,
    pagos: [
      { medio: 'vale', codigo, importeCentavos: 1 },
      { medio: 'qr', importeCentavos: 1999_99 },
    ],
  });
  expect(rechazo(() => anularVenta(db, cambio.id, '', AUTOR))).toBe(
    `No se puede anular: el vale ${codigo} de este cambio ya se usó.`,
  );
  const otra = vender(db, { items });
  anularVenta(db, otra.id, '', AUTOR);
  expect(rechazo(() => anularVenta(db, otra.id, '', AUTOR))).toBe('Esa venta ya está anulada.');
  const deAnulada = { varianteId: remera, cantidad: 1, devuelveItemId: otra.renglones[0]?.id };
  // The refused attempts took no number, so the annulled sale is number 4.
  expect(rechazo(() => vender(db, { items: [deAnulada] }))).toMatch(/^La venta N\.º 4 está anulada/);
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  expect(rechazo(deshacerUltimo)).toMatch(/./);
  // The return in sale 2 still stands and would also block this, but the closed till is what gets
  // reported.
  expect(rechazo(() => anularVenta(db, original.id, '', AUTOR))).toMatch(
    /^Esa venta es de una caja que ya se cerró\./,
  );
});

test('an annulment can only be undone while what the sale used is still there', () => {
  const items = [{ varianteId: remera, cantidad: 1 }];
  const conVale = () => emitirVale(db, TODAS, { importeCentavos: 1000_00, medio: 'efectivo' }, AUTOR).vale;
  const pagaVale = (codigo: string) => ({
    items,
    pagos: [{ medio: 'vale', codigo, importeCentavos: 1000_00 }],
  });
  const original = vender(db, { items });
  const vuelve = { items: [{ varianteId: remera, cantidad: 1, devuelveItemId: original.renglones[0]?.id }] };
  // Two vouchers, because one case spends its voucher again and another annuls it.
  const vale = conVale();
  const otroVale = conVale();
  const { sena } = crearSena(
    db,
    TODAS,
    { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos: 1000_00 },
    AUTOR,
  );
  const retira = ({ id, items: [prenda] }: Sena) => ({
    items: [{ varianteId: remera, cantidad: 1, senaItemId: prenda?.id }],
    pagos: [{ medio: 'sena', refId: id, importeCentavos: 1000_00 }],
  });
  const prueba = crearPrueba(db, { cliente: 'Ana Paz', items }, AUTOR);
  const pruebaItemId = prueba.items[0]?.id ?? 0;
  const otraSena = crearSena(
    db,
    TODAS,
    { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos: 400_00 },
    AUTOR,
  ).sena;
  // Brings the deposit from 400_00 to the 1000_00 that the sale uses. The id of this change lets a
  // case undo the payment later, which leaves too little.
  const { cambioId: pago } = pagarSena(
    db,
    TODAS,
    otraSena.id,
    { medio: 'efectivo', importeCentavos: 600_00 },
    AUTOR,
  );
  const encargo = { cliente: 'Ana Paz', descripcion: 'Campera', sena_centavos: 1000_00 };
  const [uno, otro] = [1, 2].map(() => guardarEncargo(db, null, encargo, AUTOR, TODAS).id);
  const retiraEncargo = (refId = 0) => ({
    items,
    pagos: [{ medio: 'sena_encargo', refId, importeCentavos: 1000_00 }],
  });

  // Each case has a sale, what happens after its annulment, and the reason for which that
  // annulment can't be undone any more. They run in order on the same database, so each needs a
  // voucher, reservation or order of its own.
  const casos: [venta: Parameters<typeof vender>[1], despues: () => unknown, mensaje: RegExp][] = [
    [vuelve, () => vender(db, vuelve), /ya se cambió en otra/],
    [pagaVale(vale.codigo), () => vender(db, pagaVale(vale.codigo)), /el vale con que se pagó ya se usó/],
    [
      pagaVale(otroVale.codigo),
      () => anularVale(db, otroVale.id, AUTOR),
      /el vale con que se pagó está anulado/,
    ],
    [
      { items: [{ varianteId: remera, cantidad: 1, pruebaItemId }] },
      () => resolverItem(db, pruebaItemId, 'devuelta', AUTOR),
      /la prenda cambió después/,
    ],
    [
      { items, pagos: [{ medio: 'cuenta', refId: cliente, importeCentavos: 1000_00 }] },
      () => bajaCliente(db, cliente, AUTOR),
      /ANA PAZ está dado de baja/,
    ],
    [
      retira(sena),
      () => cancelarSena(db, TODAS, sena.id, { devolver: true }, AUTOR),
      /la reserva de esta venta ya se retiró/,
    ],
    [retira(otraSena), () => deshacer(db, pago, AUTOR), /la seña con que se pagó ya no está/],
    [retiraEncargo(uno), () => vender(db, retiraEncargo(uno)), /el encargo ya se entregó en otra venta/],
    [
      retiraEncargo(otro),
      () => {
        // The order is set back to pending after the second sale, so its state alone no longer
        // tells that it was delivered: the refusal has to come from the other sale.
        vender(db, retiraEncargo(otro));
        cambiarEstadoEncargo(db, otro ?? 0, 'pendiente', AUTOR);
      },
      /el encargo ya se entregó en otra venta/,
    ],
  ];
  for (const [entrada, despues, mensaje] of casos) {
    const { id } = vender(db, entrada);
    anularVenta(db, id, '', AUTOR);
    // Kept before the next step, which writes changes of its own, so the annulment would no longer
    // be the last one.
    const anulacion = ultimoCambio(db);
    despues();
    const antes = foto(db);
    expect(rechazo(() => deshacer(db, anulacion, AUTOR))).toMatch(mensaje);
    // A refusal must leave the database as it was, with nothing half redone.
    expect(foto(db)).toBe(antes);
  }
});

test('a count in between changes nothing of what an annulment brings back, nor of what undoing it takes', () => {
  const items = [3, 1].map((cantidad) => ({ varianteId: remera, cantidad }));
  // Two lines of the same product, 3 and 1, leave 6 of the 10; the count then sets the stock to 8.
  const { id: ventaId } = vender(db, { items });
  const { id } = crearRecuento(db, {}, AUTOR);
  contar(db, id, { varianteId: remera, cantidad: 8 });
  aplicarRecuento(db, id, { conMovido: true }, AUTOR);
  anularVenta(db, ventaId, '', AUTOR);
  // The annulment adds the 4 sold to the 8 counted, rather than going back to the 10 from before
  // the sale. Undoing it takes the same 4 and leaves 8.
  expect(leerStock(db, remera)).toBe(12);
  deshacerUltimo();
  expect(leerStock(db, remera)).toBe(8);
});

test('annulling a sale gives a voucher back no more than it had paid', () => {
  const { vale } = emitirVale(db, TODAS, { importeCentavos: 500_00, medio: 'efectivo' }, AUTOR);
  const entrada = {
    items: [{ varianteId: remera, cantidad: 1 }],
    pagos: [{ medio: 'vale', codigo: vale.codigo, importeCentavos: 1000_00 }],
  };
  // This sale goes through although it charges 1000_00 to a voucher that holds 500_00. The voucher
  // could only give 500_00, so that is all the annulment may put back.
  const { id } = vender(db, entrada, { sinConexion: true });
  anularVenta(db, id, '', AUTOR);
  expect(dato(db, sql`SELECT saldo_centavos FROM vales WHERE id = ${vale.id}`)).toBe(500_00);
});

test('a customer who is switched off never owes anything, whatever is annulled or undone', () => {
  const [renglon] = vender(db, {
    items: [{ varianteId: remera, cantidad: 1 }],
    pagos: [{ medio: 'cuenta', refId: cliente, importeCentavos: 1000_00 }],
  }).renglones;
  // Refunding to the account cancels the 1000_00 owed, so the customer is switched off with no
  // debt. Annulling this return would bring the debt back.
  const devolucion = vender(db, {
    items: [{ varianteId: remera, cantidad: 1, devuelveItemId: renglon?.id }],
    clienteId: cliente,
    reintegro: { medio: 'cuenta' },
  });
  bajaCliente(db, cliente, AUTOR);
  expect(rechazo(() => anularVenta(db, devolucion.id, '', AUTOR))).toBe(
    'No se puede anular: ANA PAZ está dado de baja.',
  );
});

test('an annulment made by mistake can be undone also when the customer’s points are below zero', () => {
  guardarConfigFrecuentes(db, { puntos: { ...configFrecuentes(db).puntos, activo: true } }, AUTOR);
  const items = [{ varianteId: remera, cantidad: 1 }];
  ajustarPuntos(db, cliente, { puntos: 150, detalle: 'Tarjeta' }, AUTOR);
  // The discount equals the price of the shirt, so the sale is paid with points alone and needs no
  // payments.
  const canje = { items, clienteId: cliente, descuentoCentavos: 1000_00, beneficio: { tipo: 'puntos' } };
  const { id } = vender(db, canje);
  ajustarPuntos(db, cliente, { puntos: -100, detalle: 'Tarjeta' }, AUTOR);
  // Once the redeemed points are back the balance is 150 - 100 = 50, less than the sale used.
  // Undoing the annulment takes them again and goes below zero, which must be allowed: the test
  // fails if the call throws.
  anularVenta(db, id, '', AUTOR);
  deshacerUltimo();

  // Not when they were exchanged again.
  anularVenta(db, id, '', AUTOR);
  // Raises the balance from 50 to 100, enough to redeem again in another sale.
  ajustarPuntos(db, cliente, { puntos: 50, detalle: 'Tarjeta' }, AUTOR);
  // The adjustment of points wrote the last change, so the annulment is the one just before it.
  const anulacion = dato<number>(db, sql`SELECT MAX(id) - 1 FROM auditoria`) ?? 0;
  vender(db, canje);
  expect(rechazo(() => deshacer(db, anulacion, AUTOR))).toMatch(/los puntos que canjeó ya se usaron/);
});
