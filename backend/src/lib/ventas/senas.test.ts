/*
 * Exercises layaways against a database built fresh in each test. The first test runs a long
 * random series of reservations, payments, pick-ups, annulments, cancellations, undos and
 * catalogue changes, and after each step compares stock and deposits with its own record of what
 * customers hold. That record comes from what each garment took when it was reserved, so later
 * catalogue changes must not alter it. The other two tests follow fixed amounts through a pick-up
 * annulled after a cancellation, a stale deposit figure and a garment paid for twice.
 */
import { expect, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, ejecutar, filas, sql } from '../../db/sql.ts';
import { devolverCobro } from '../caja/devueltos.ts';
import { type Salida, salidasDeStock } from '../catalogo/salidas.ts';
import { leerStock } from '../catalogo/stock.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { anularVenta } from './anular.ts';
import { registrarVenta } from './registrar.ts';
import {
  cancelarSena,
  crearSena,
  obtenerSena,
  pagarSena,
  type Sena,
  senaDisponible,
  valorQueQueda,
} from './senas.ts';

const HABIA = 1000;

test('whatever happens to layaways, every garment and every deposit is somewhere exactly once', () => {
  const db = baseConDueno();
  // The defaults come before the spread, so an article can replace its price or starting stock.
  const crear = (nombre: string, datos = {}) =>
    unica(producto(db, nombre, { precioCentavos: 300_000, stockInicial: HABIA, ...datos }));
  const remera = crear('Remera');
  const puntilla = crear('Puntilla', { unidad: 'm', precioCentavos: 333 });
  const medias = crear('Medias');
  const pack = crear('Medias x 3', { packVarianteId: medias, packCantidad: 3, stockInicial: 0 });
  const conjunto = crear('Conjunto', {
    stockInicial: 0,
    kit: [
      { varianteId: remera, cantidad: 1 },
      { varianteId: medias, cantidad: 2 },
      { varianteId: pack, cantidad: 1 },
    ],
  });
  const arreglo = crear('Arreglo', { controlaStock: false, stockInicial: 0 });
  const conStock = [remera, puntilla, medias, pack, conjunto, arreglo];
  // Read before any step runs; every later comparison is against these figures.
  const habia = new Map(conStock.map((id) => [id, leerStock(db, id)]));

  const uno = eleccion(20_260_331);
  /** What each garment took when it was put aside. */
  const tomo = new Map<number, Salida[]>();
  // Queries on each call, so a step gets a layaway that is open at that moment.
  const abierta = () => uno(columna<number>(db, sql`SELECT id FROM senas WHERE estado = 'apartada'`));
  // Each count goes up only after its call returned, so refused steps don't count.
  const hechos = { ventas: 0, anuladas: 0, deshechos: 0 };

  const pasos = {
    reservar() {
      const items = Array.from({ length: uno([1, 2, 3]) }, () => {
        const varianteId = uno(conStock);
        return { varianteId, cantidad: varianteId === puntilla ? uno([0.7, 1.5]) : uno([1, 1, 2]) };
      });
      // Worked out before anything is reserved, with the pack and kit contents of this moment.
      // Every other article takes its own stock, even when nobody keeps it, as `apartar` does.
      const salidas = items.map((i) =>
        [pack, conjunto].includes(i.varianteId) ? salidasDeStock(db, i.varianteId, i.cantidad) : [i],
      );
      // Some of these are meant to be refused: 0.7 m of puntilla at 333 is worth about 233, so
      // alone it admits only the deposit of 100.
      const senaCentavos = uno([100, 200_000, 300_000]);
      const datos = { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos };
      const { sena } = crearSena(db, TODAS, datos, AUTOR);
      // Matching by position works because the garments are inserted in the order of `items` and
      // read back by id. A refused reservation throws before this and records nothing.
      for (const [i, { id }] of sena.items.entries()) tomo.set(id, salidas[i] ?? []);
    },
    pagar() {
      pagarSena(db, TODAS, abierta(), { medio: 'debito', importeCentavos: uno([100, 150_000]) }, AUTOR);
    },
    retirar() {
      const id = abierta();
      const reservadas = filas<Sena['items'][number]>(
        db,
        sql`SELECT id, variante_id AS varianteId, cantidad, precio_centavos AS precioCentavos
            FROM sena_items WHERE sena_id = ${id} AND retirado_venta_id IS NULL`,
      );
      // Everything, only the first garment, or all but the first; with one garment left the last
      // choice is empty.
      const lleva = uno([reservadas, reservadas.slice(0, 1), reservadas.slice(1)]);
      const llevadas = lleva.map((i) => i.id);
      // The value of what is being taken: with two garments of 300000 left and one taken, 600000 -
      // 300000 = 300000.
      const vale = valorQueQueda(db, id) - valorQueQueda(db, id, llevadas);
      // The part of the deposit that the garments staying behind can't absorb. With 400000 left
      // and a garment of 300000 staying, it is 100000; it is negative when the deposit is worth
      // less than what stays.
      const usable = senaDisponible(db, id) - valorQueQueda(db, id, llevadas);
      // The occasional extra centavo can ask for more than the deposit holds when everything is
      // taken, which must never end up in a closed sale.
      const conSena = Math.max(0, Math.min(vale, usable + uno([0, 0, 0, 1])));
      const { id: ventaId } = registrarVenta(
        db,
        {
          items: lleva.map((i) => ({ varianteId: i.varianteId, cantidad: 1, senaItemId: i.id })),
          pagos: [
            ...(conSena > 0 ? [{ medio: 'sena', refId: id, importeCentavos: conSena }] : []),
            { medio: 'efectivo', importeCentavos: vale - conSena },
          ],
        },
        AUTOR,
        { ventas: 'editar' },
        TODAS,
      );
      expect(ventaId).toBeGreaterThan(0);
      hechos.ventas++;
    },
    anular() {
      const venta = uno(columna<number>(db, sql`SELECT id FROM ventas WHERE estado = 'cerrada'`));
      anularVenta(db, venta, '', AUTOR);
      hechos.anuladas++;
    },
    cancelar() {
      cancelarSena(db, TODAS, abierta(), { devolver: uno([true, false]) }, AUTOR);
    },
    deshacer() {
      // Only changes not undone yet qualify, and the latest 30 keep the undo near the current
      // state.
      const recientes = sql`SELECT id FROM auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL
                              AND entidad IN ('sena', 'sena_cancelada', 'cobro', 'venta_anulada')
                            ORDER BY id DESC LIMIT 30`;
      deshacer(db, uno(columna<number>(db, recientes)), AUTOR);
      hechos.deshechos++;
    },
    cambiarCatalogo() {
      // Garments already reserved must still give back what they took: a pack put aside with 3
      // medias returns 3, even if packs hold 6 by then.
      ejecutar(db, sql`UPDATE productos SET pack_cantidad = ${uno([2, 3, 6])} WHERE pack_cantidad > 0`);
      ejecutar(db, sql`UPDATE kit_componentes SET cantidad = ${uno([1, 2])} WHERE variante_id = ${medias}`);
      const controla = uno([0, 1]);
      ejecutar(
        db,
        sql`UPDATE productos SET controla_stock = ${controla}
            WHERE id IN (SELECT producto_id FROM variantes WHERE id IN (${arreglo}, ${puntilla}))`,
      );
    },
  };

  for (let i = 0; i < 1000; i++) {
    const paso = uno(Object.values(pasos));
    try {
      paso();
    } catch (error) {
      // A refusal meant for the user is a normal outcome here. The checks below run after it too,
      // so a refused step that left half its writes behind would show.
      if (!(error instanceof ErrorUsuario)) throw error;
    }
    const fuera = new Map(conStock.map((id) => [id, 0]));
    for (const prenda of prendasFuera(db)) {
      for (const { varianteId, cantidad } of tomo.get(prenda) ?? []) {
        fuera.set(varianteId, (fuera.get(varianteId) ?? 0) + cantidad);
      }
    }
    for (const id of conStock) {
      // Shelf plus customers must equal the start: with 2 remeras out, 998 + 2 = 1000. The
      // comparison is approximate because puntilla moves in fractions such as 0.7.
      expect(leerStock(db, id) + (fuera.get(id) ?? 0)).toBeCloseTo(habia.get(id) ?? 0, 2);
    }
    expect(senasQueNoCierran(db)).toEqual([]);
  }
  // Without this the run could pass with nearly all its sales, annulments or undos refused.
  expect(Math.min(...Object.values(hechos))).toBeGreaterThan(30);
});

/** With a customer: reserved, or taken home in a sale that stands. */
const prendasFuera = (db: Base) =>
  columna<number>(
    db,
    sql`SELECT i.id FROM sena_items i JOIN senas s ON s.id = i.sena_id
        LEFT JOIN ventas v ON v.id = i.retirado_venta_id
        WHERE v.estado = 'cerrada' OR (i.retirado_venta_id IS NULL AND s.estado = 'apartada')`,
  );

/** Picked up with a garment left, open with none, or with more of the deposit used or given back than was paid. */
const senasQueNoCierran = (db: Base) =>
  filas(
    db,
    sql`WITH pagado AS (SELECT ref_id AS id, SUM(importe_centavos) AS suma FROM cobros
                        WHERE tipo LIKE 'sena%' AND activo = 1 GROUP BY ref_id),
             usado AS (SELECT p.ref_id AS id, SUM(p.importe_centavos) AS suma
                       FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
                       WHERE p.medio = 'sena' AND v.estado = 'cerrada' GROUP BY p.ref_id),
             queda AS (SELECT sena_id AS id, COUNT(*) AS prendas FROM sena_items
                       WHERE retirado_venta_id IS NULL GROUP BY sena_id)
        SELECT s.id, s.estado, queda.prendas, pagado.suma AS pagado, usado.suma AS usado
        FROM senas s LEFT JOIN pagado USING (id) LEFT JOIN usado USING (id) LEFT JOIN queda USING (id)
        WHERE (s.estado = 'retirada') <> (queda.prendas IS NULL)
           OR COALESCE(pagado.suma, 0) < COALESCE(usado.suma, 0)`,
  );

test('a pick-up that is annulled after the rest was cancelled leaves a deposit that can be given back', () => {
  const db = baseConDueno();
  const item = {
    varianteId: unica(producto(db, 'Remera', { precioCentavos: 3000, stockInicial: 9 })),
    cantidad: 1,
  };
  const datos = { cliente: 'Ana Paz', items: [item, item], medio: 'efectivo', senaCentavos: 5000 };
  const { id, items } = crearSena(db, TODAS, datos, AUTOR).sena;
  // The garment costs 3000: 2000 comes from the deposit and 1000 by qr, which leaves 3000 of the
  // 5000 deposit.
  const retiro = vender(db, {
    items: [{ ...item, senaItemId: items[0]?.id }],
    pagos: [
      { medio: 'sena', refId: id, importeCentavos: 2000 },
      { medio: 'qr', importeCentavos: 1000 },
    ],
  });
  const cancelada = cancelarSena(db, TODAS, id, { devolver: true }, AUTOR).sena;
  // Paid 5000, returned 3000, used 2000: nothing is left over.
  expect(cancelada.sobraCentavos).toBe(0);
  anularVenta(db, retiro.id, '', AUTOR);
  // An annulled sale no longer counts as using the deposit, so its 2000 is left over in a layaway
  // that stays cancelled.
  expect(obtenerSena(db, id).sobraCentavos).toBe(2000);
  // No amount is given, and 2000 goes back although the payment named here was of 5000.
  const cambioId = devolverCobro(db, TODAS, cancelada.pagos[0]?.id ?? 0, { medio: 'efectivo' }, AUTOR);
  expect(obtenerSena(db, id)).toMatchObject({
    sobraCentavos: 0,
    pagos: [{}, {}, { importeCentavos: -2000 }],
  });
  deshacer(db, cambioId, AUTOR);
  expect(senaDisponible(db, id)).toBe(2000);
});

test('what a layaway gives back is what its screen showed, and what was paid twice is given back too', () => {
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Campera', { precioCentavos: 6000, stockInicial: 9 }));
  const reservar = () => {
    const items = [{ varianteId, cantidad: 1 }];
    return crearSena(db, TODAS, { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos: 2000 }, AUTOR)
      .sena;
  };
  const pagar = (id: number, importeCentavos: number) =>
    pagarSena(db, TODAS, id, { medio: 'efectivo', importeCentavos }, AUTOR);

  // Keeps the 2000 paid so far; the next payment makes it an outdated figure.
  const { id, pagadoCentavos: senaCentavos } = reservar();
  pagar(id, 1000);
  const cancelar = (datos: object) => cancelarSena(db, TODAS, id, { devolver: true, ...datos }, AUTOR);
  expect(() => cancelar({ senaCentavos })).toThrow('La seña ahora es de $ 30,00.');
  // The refusal must leave the layaway open, so that cancelling with the right figure still works.
  expect(obtenerSena(db, id).estado).toBe('apartada');
  expect(cancelar({ senaCentavos: 3000 }).sena.pagos.at(-1)?.importeCentavos).toBe(-3000);

  const otra = reservar();
  pagar(otra.id, 4000);
  // The layaway already holds 2000 + 4000 = 6000, the full price, yet the sale uses 2000 of it and
  // charges 4000 again in cash. That leaves 4000 to give back.
  vender(db, {
    items: [{ varianteId, cantidad: 1, senaItemId: otra.items[0]?.id }],
    pagos: [
      { medio: 'sena', refId: otra.id, importeCentavos: 2000 },
      { medio: 'efectivo', importeCentavos: 4000 },
    ],
  });
  expect(obtenerSena(db, otra.id)).toMatchObject({ estado: 'retirada', sobraCentavos: 4000 });
  // This first payment was only of 2000, yet up to 4000 can be returned through it: the limit is
  // what the whole layaway has left.
  const cobroId = obtenerSena(db, otra.id).pagos[0]?.id ?? 0;
  const devolver = (importeCentavos: number) =>
    devolverCobro(db, TODAS, cobroId, { medio: 'efectivo', importeCentavos }, AUTOR);
  expect(() => devolver(4001)).toThrow('Quedan $ 40,00 para devolver.');
  devolver(4000);
  expect(obtenerSena(db, otra.id).sobraCentavos).toBe(0);
});
