/*
 * Plays dated histories of one customer's account against a database and checks which charges are
 * left unpaid, and by how much. Each row of the table has a name, the events with their day, and
 * the debts expected, newest first. The loop moves the clock to the day of each event and hands it
 * to the same functions the rest of the backend has for it, so events must be listed in the order
 * they happened.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { CHEQUE } from '#pruebas/distribucion.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { vender } from '#pruebas/ventas.ts';
import { devolverCobro } from '../caja/devueltos.ts';
import { cambiarEstadoCheque } from '../distribucion/cheques.ts';
import { registrarPagoCliente } from './cuenta.ts';
import { impagosDeCada } from './deuda.ts';

/**
 * The loop tells the variants apart by their key. `devuelto` and `rechazado` are passed on as ids,
 * so they count from 1 in a new database, while `de` is an index into `compras` and counts from 0.
 */
type Hecho =
  | { compra: number; enPagosDe?: number }
  | { paga: number }
  /** A payment, by its place among them, is given back. */
  | { devuelto: number }
  | { cheque: number }
  /** A cheque, by its place among them, and what the bank charged for it. */
  | { rechazado: number; gastos: number }
  /** So much of what that purchase, by its place among them, took. */
  | { vuelve: number; de: number };

// In the sale charged in two parts, 300 and 200, the 400 that came back cancel the first part and
// 100 of the second. With the older 300 that makes 400 owed; paying 350 settles the oldest first
// and leaves 50 of day 40.
test.each<[string, [dia: number, Hecho][], [dia: number, importe: number][]]>([
  [
    'each month paid in the next',
    [
      [1, { compra: 600 }],
      [35, { compra: 400 }],
      [40, { paga: 600 }],
      [66, { compra: 200 }],
      [70, { paga: 400 }],
    ],
    [[66, 200]],
  ],
  [
    'a part of the oldest paid',
    [
      [1, { compra: 600 }],
      [35, { compra: 400 }],
      [40, { paga: 100 }],
    ],
    [
      [35, 400],
      [1, 500],
    ],
  ],
  [
    'new goods that came back and an old debt that stayed',
    [
      [1, { compra: 300 }],
      [40, { compra: 500 }],
      [41, { vuelve: 500, de: 1 }],
    ],
    [[1, 300]],
  ],
  [
    'some goods back of a sale that was charged in two parts',
    [
      [1, { compra: 300 }],
      [40, { compra: 500, enPagosDe: 300 }],
      [41, { vuelve: 400, de: 1 }],
      [42, { paga: 350 }],
    ],
    [[40, 50]],
  ],
  [
    'money in their favour that the next purchase used',
    [
      [1, { compra: 300 }],
      [2, { paga: 500 }],
      [50, { compra: 300 }],
    ],
    [[50, 100]],
  ],
  [
    'an old debt whose payment was given back',
    [
      [1, { compra: 300 }],
      [20, { compra: 100 }],
      [25, { paga: 350 }],
      [40, { devuelto: 1 }],
    ],
    [
      [20, 100],
      [1, 300],
    ],
  ],
  [
    'an old debt whose cheque bounced',
    [
      [1, { compra: 300 }],
      [20, { compra: 100 }],
      [25, { cheque: 350 }],
      [60, { rechazado: 1, gastos: 30 }],
    ],
    [
      [60, 30],
      [20, 100],
      [1, 300],
    ],
  ],
])('a debt is what nobody paid: %s', (_, hechos, impagos) => {
  enElMomento();
  const db = baseConDueno();
  const ana = cliente(db, 'ANA');
  // At one centavo each, the quantity sold is also the amount charged.
  const cal = unica(producto(db, 'Cal', { precioCentavos: 1 }));
  const compras: number[] = [];
  // Days run on past January: day 35 is 4 February and day 66 is 7 March.
  const dia = (n: number) => new Date(2026, 0, n, 10);
  for (const [cuando, hecho] of hechos) {
    vi.setSystemTime(dia(cuando));
    if ('paga' in hecho) {
      registrarPagoCliente(db, TODAS, ana, { medio: 'efectivo', importeCentavos: hecho.paga }, AUTOR);
    } else if ('cheque' in hecho) {
      const cheque = { ...CHEQUE, importeCentavos: hecho.cheque };
      registrarPagoCliente(db, TODAS, ana, { medio: 'cheque', cheque }, AUTOR);
    } else if ('rechazado' in hecho) {
      const datos = { estado: 'rechazado', gastosCentavos: hecho.gastos };
      cambiarEstadoCheque(db, hecho.rechazado, datos, AUTOR);
    } else if ('devuelto' in hecho) {
      devolverCobro(db, TODAS, hecho.devuelto, { medio: 'efectivo' }, AUTOR);
    } else if ('vuelve' in hecho) {
      // A return is a sale with a negative quantity that points at the line it gives back,
      // refunded to the account and not in cash.
      const items = [{ varianteId: cal, cantidad: -hecho.vuelve, devuelveItemId: compras[hecho.de] }];
      vender(db, { items, clienteId: ana, reintegro: { medio: 'cuenta' } });
    } else {
      const { compra, enPagosDe = compra } = hecho;
      // Without `enPagosDe` the second part is 0 and is dropped, leaving a single charge.
      const pagos = [enPagosDe, compra - enPagosDe]
        .filter((importe) => importe > 0)
        .map((importeCentavos) => ({ medio: 'cuenta', refId: ana, importeCentavos }));
      const venta = vender(db, { items: [{ varianteId: cal, cantidad: compra }], clienteId: ana, pagos });
      // The id of the line, not of the sale, because returns refer to lines. Returns add nothing
      // here, so places count purchases alone.
      compras.push(venta.renglones[0]?.id ?? 0);
    }
  }
  expect(impagosDeCada(db, [ana]).get(ana)).toEqual(
    impagos.map(([cuando, importeCentavos]) => ({ fecha: dia(cuando).toISOString(), importeCentavos })),
  );
});
