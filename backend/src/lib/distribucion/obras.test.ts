/*
 * Exercises works and delivery notes from sale to reversal, checking the stock and the work's
 * state after each step. The obra helper sells one work and hands back shortcuts bound to its
 * database, and each test calls it anew, so ids and note numbers start again at 1. Steps within a
 * test build on each other: quantities left, returned or cancelled carry over to the next
 * expectation. Refused calls sit between successful ones, so later figures also show that a
 * refusal left nothing behind.
 */
import { expect, test } from 'vitest';
import { AUTOR } from '#pruebas/catalogo.ts';
import { mayorista } from '#pruebas/distribucion.ts';
import { vender } from '#pruebas/ventas.ts';
import { cerrarCaja } from '../caja/caja.ts';
import { anularVenta } from '../ventas/anular.ts';
import { obtenerVenta } from '../ventas/ficha.ts';
import { anularRemito, entregarObra, listarObras, obtenerObra } from './obras.ts';
import { crearRemitoVenta, remitosDeVenta } from './remitos.ts';

/** Four packs (line 1) and six kilos (line 2), sold as a work. */
function obra() {
  const m = mayorista();
  const items = [
    { varianteId: m.pack, cantidad: 4 },
    { varianteId: m.queso, cantidad: 6 },
  ];
  const venta = vender(m.db, { items, cliente: 'Paz', obra: { nombre: ' Casa  Paz', direccion: 'Mitre 5' } });
  // Each pair is a work line's id and the quantity that leaves; the work is always the one just
  // sold, with id 1.
  const entregar = (...renglones: [number, number][]) =>
    entregarObra(
      m.db,
      1,
      { items: renglones.map(([obraItemId, cantidad]) => ({ obraItemId, cantidad })) },
      AUTOR,
    );
  return { ...m, items, venta, entregar };
}

test('goods leave with each note, and a note gives back what it took', () => {
  const { db, cerveza, queso, venta, entregar, stock, dicho, deshacer, rechaza } = obra();
  expect([venta.obra, stock(cerveza)]).toEqual([{ id: 1, nombre: 'Casa Paz', estado: 'abierta' }, 100]);
  // The line is named twice, so 3 + 2 = 5 is weighed against the 4 sold; neither entry alone would
  // fail.
  expect(rechaza(() => entregar([1, 3], [1, 2]))).toBe('De Cerveza x12 quedan por entregar 4.');
  expect(rechaza(() => entregar([1, 2.5]))).toBe('Cerveza x12 se entrega por unidad.');
  // A zero quantity and an unknown line are both dropped, which leaves nothing to deliver.
  expect(rechaza(() => entregar([1, 0], [9, 1]))).toContain('Elegí qué se entrega.');

  expect(entregar([1, 1], [2, 2], [1, 2])).toMatchObject({
    remito: {
      numero: 1,
      cliente: 'PAZ',
      direccion: 'Mitre 5',
      renglones: [{ cantidad: 3, faltaDespues: 1 }, { faltaDespues: 4 }],
    },
    obra: { avance: 0.5 },
  });
  expect(entregar([1, 1], [2, 4]).obra.estado).toBe('entregada');
  // Four packs of 12 take 48 beers from 100, and six kilos leave 14 of 20. The list is empty
  // because it shows open works by default.
  expect([stock(cerveza), stock(queso), listarObras(db)]).toEqual([52, 14, []]);
  deshacer();
  expect(rechaza(() => anularVenta(db, venta.id, '', AUTOR))).toContain('Esta obra ya tiene entregas.');

  // Note 1 took 36 beers when a pack held 12. Changing the pack to 6 shows that those 36 return,
  // not 18.
  db.exec('UPDATE productos SET pack_cantidad = 6');
  anularRemito(db, 1, AUTOR);
  expect([dicho(), stock(cerveza), stock(queso)]).toEqual([
    'Anuló el remito N.º 1 de la obra Casa Paz',
    100,
    20,
  ]);
  expect(rechaza(() => anularRemito(db, 1, AUTOR))).toBe('Ese remito ya está anulado.');
  anularVenta(db, venta.id, '', AUTOR);
  expect([stock(cerveza), rechaza(() => entregar([1, 1]))]).toEqual([
    100,
    'La venta de esta obra está anulada.',
  ]);
  deshacer();
  // The annulled note no longer counts as a last delivery, and reviving the sale reopens the work.
  expect(obtenerObra(db, 1)).toMatchObject({ estado: 'abierta', avance: 0, ultimaEntrega: null });
});

test('only what was delivered comes back, and then stays delivered', () => {
  const { db, queso, venta, entregar, stock, ultimoCambio, deshacer, rechaza } = obra();
  const devolver = (cantidad: number) =>
    vender(db, { items: [{ varianteId: queso, cantidad, devuelveItemId: venta.renglones[1]?.id }] });
  entregar([2, 2]);
  expect(rechaza(() => devolver(3))).toBe('De Queso se pueden cambiar hasta 2.');
  const cambio = devolver(1);
  // 20 kilos less 2 delivered plus 1 returned.
  expect(stock(queso)).toBe(19);
  // The note took 2 kilos but only 1 of them is still with the work, so it can't be given back
  // whole.
  expect(rechaza(() => anularRemito(db, 1, AUTOR))).toBe('Parte de este remito ya volvió en un cambio.');
  anularVenta(db, cambio.id, '', AUTOR);
  const anulacion = ultimoCambio();
  anularRemito(db, 1, AUTOR);
  // With the note annulled nothing counts as delivered, so the exchange that returned 1 kilo can't
  // be revived.
  expect(rechaza(() => deshacer(anulacion))).toContain('No se puede deshacer: lo que volvió en esta venta');
});

test('what was paid and never delivered is given back from a later till, and no longer owed to the work', () => {
  const { db, cerveza, pack, queso, venta, entregar, stock, ultimoCambio, deshacer, rechaza } = obra();
  const deLaObra = (varianteId: number, lugar: number, cantidad: number, sinEntregar = true) => ({
    varianteId,
    cantidad,
    devuelveItemId: venta.renglones[lugar]?.id,
    sinEntregar,
  });
  const devolver = (...items: object[]) => vender(db, { items, reintegro: { medio: 'efectivo' } });
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  entregar([2, 2]);
  // Of 6 kilos 2 were delivered, so at most 4 can be cancelled as undelivered.
  expect(rechaza(() => devolver(deLaObra(queso, 1, 5)))).toBe('De Queso se pueden cambiar hasta 4.');

  // Cancels all that is pending, 4 packs and 4 kilos, and also returns 1 of the 2 delivered kilos.
  const cancelada = devolver(deLaObra(pack, 0, 4), deLaObra(queso, 1, 4), deLaObra(queso, 1, 1, false));
  const porEntregado = vender(db, { items: [{ varianteId: queso, cantidad: 1 }] }).totalCentavos;
  // Five of the six kilos are refunded along with the packs, so the refund is the whole sale less
  // one kilo.
  expect(cancelada.totalCentavos).toBe(porEntregado - venta.totalCentavos);
  // Only what had left comes back to the shelf, and one was sold.
  expect([stock(cerveza), stock(queso)]).toEqual([100, 18]);
  // Progress leaves cancelled goods out: 2 delivered of the 2 kilos that were still wanted. The
  // kilo that came back stays counted in entregada.
  expect(obtenerObra(db, 1)).toMatchObject({
    estado: 'entregada',
    avance: 1,
    items: [{ cancelada: 4 }, { entregada: 2, cancelada: 4, falta: 0 }],
  });
  expect(obtenerVenta(db, venta.id).renglones).toMatchObject([{ sinEntregar: 0 }, { sinEntregar: 0 }]);
  expect(rechaza(() => entregar([1, 1]))).toBe('De Cerveza x12 quedan por entregar 0.');

  anularVenta(db, cancelada.id, '', AUTOR);
  const anulacion = ultimoCambio();
  expect(obtenerObra(db, 1)).toMatchObject({ estado: 'abierta', items: [{ falta: 4 }, { falta: 4 }] });
  deshacer(anulacion);
  expect(obtenerObra(db, 1).estado).toBe('entregada');
  anularVenta(db, cancelada.id, '', AUTOR);
  const otra = ultimoCambio();
  entregar([1, 1]);
  // Restoring the cancellation of 4 packs after delivering 1 would account for 5 of the 4 sold.
  expect(rechaza(() => deshacer(otra))).toContain('lo que se había cancelado de la obra ya se entregó');
});

test('what comes back restocks what its notes took, whatever the pack holds by now', () => {
  const { db, cerveza, pack, venta, entregar, stock } = obra();
  const vuelve = (cantidad: number) => ({
    varianteId: pack,
    cantidad,
    devuelveItemId: venta.renglones[0]?.id,
  });
  const cambiarPack = (trae: number) => db.exec(`UPDATE productos SET pack_cantidad = ${trae}`);
  entregar([1, 2]);
  cambiarPack(6);
  entregar([1, 1]);
  cambiarPack(24);
  // Two notes now hold packs of different sizes: 2 packs took 24 beers and the third took 6,
  // leaving 70 on the shelf.
  expect(obtenerVenta(db, venta.id).renglones).toMatchObject([{ sinEntregar: 1 }, { sinEntregar: 6 }]);
  // The first pack back is matched to the oldest note, so it restocks 12: 70 + 12 = 82.
  vender(db, { items: [vuelve(1)] });
  expect(stock(cerveza)).toBe(82);
  // These two span both notes: the other pack of the first gives 12 and the one of the second
  // gives 6, which restores 100.
  vender(db, { items: [vuelve(2)] });
  expect(stock(cerveza)).toBe(100);
});

test("a plain sale's note lists its goods, moves none, and shares the works' numbers", () => {
  const { db, cerveza, items, venta, entregar, stock, rechaza } = obra();
  entregar([2, 1]);
  const { id } = vender(db, { items });
  expect(crearRemitoVenta(db, id, { recibe: 'Juan' }, AUTOR)).toMatchObject({
    numero: 2,
    renglones: [{ cantidad: 4, faltaDespues: null }, { unidad: 'kg' }],
  });
  // The plain sale itself took the 48 beers, so annulling its note leaves the stock at 52.
  anularRemito(db, 2, AUTOR);
  expect([stock(cerveza), remitosDeVenta(db, id), remitosDeVenta(db, venta.id)]).toMatchObject([
    52,
    [{ anulado: true, renglones: 2 }],
    [],
  ]);
  expect(rechaza(() => crearRemitoVenta(db, venta.id, {}, AUTOR))).toContain('Esta venta es una obra.');
  expect(rechaza(() => vender(db, { items, obra: { nombre: ' ' } }))).toContain(
    'Escribí el nombre de la obra.',
  );
  anularVenta(db, id, '', AUTOR);
  expect(rechaza(() => crearRemitoVenta(db, id, {}, AUTOR))).toBe('Esa venta está anulada.');
});
