/*
 * Checks promotions against a fresh database with two products: what a save keeps and refuses,
 * what is in force on a given day, how changes are undone and what the sheet shows. The tests
 * share one path: `datos` builds a valid request, each test overrides a few of its fields, and
 * `guardar` saves it. Days matter throughout, since the common request ends on 2026-03-31.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { foto, rechazo } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { deshacer, listarActividad } from '../nucleo/auditoria.ts';
import type { Campos } from '../nucleo/entrada.ts';
import {
  activarPromocion,
  exportarPromociones,
  guardarPromocion,
  listarPromociones,
  obtenerPromocion,
  promocionesVigentes,
} from './promociones.ts';

let db: Base;
let agua: number;
let alfajor: number;

// 'alfajor' is made before 'Agua', so a list that gives 'Agua' first is ordered by name and not by
// id.
beforeEach(() => {
  db = baseConDueno();
  alfajor = producto(db, 'alfajor', { precioCentavos: 1000, costoCentavos: 600 }).id;
  agua = producto(db, 'Agua', { precioCentavos: 2000, costoCentavos: 100 }).id;
});

const guardar = (datos: Campos, id: number | null = null) => guardarPromocion(db, id, datos, AUTOR);

/** A valid one, with every field that some kind uses. */
const datos = (cambios: Campos = {}) => ({
  nombre: ' 2x1   en alfajores ',
  tipo: 'nxm',
  lleva: 2,
  paga: 1,
  porcentaje: 12.25,
  precioCentavos: 900.5,
  desde: '31/03/2026',
  hasta: '2026-03-31',
  productos: [{ productoId: alfajor, cantidad: 3 }],
  ...cambios,
});

test.each([
  ['nxm', { lleva: 2, paga: 1 }, [1, 1]],
  ['segunda', { porcentaje: 12.3 }, [1, 1]],
  ['cantidad', { lleva: 2, precioCentavos: 901 }, [1, 1]],
  // The article named twice counts for both times.
  ['combo', { precioCentavos: 901 }, [1, 5]],
])('of a promotion %s only what its kind uses is kept', (tipo, regla, cantidades) => {
  // Four entries that come down to two products: the -1 counts as 1, the id 0 is dropped, and
  // alfajor adds 3 + 2 = 5 in a combo but stays at 1 in the other kinds.
  const productos = [
    { productoId: alfajor, cantidad: 3 },
    { productoId: agua, cantidad: -1 },
    { productoId: alfajor, cantidad: 2 },
    { productoId: 0 },
  ];
  const { promocion } = guardar(datos({ tipo, productos }));
  // The day-first `desde` of the common request ends as null without a refusal. The four rule
  // fields start as null here, so one kept from another kind would fail the match.
  expect(promocion).toMatchObject({
    nombre: '2x1 en alfajores',
    desde: null,
    hasta: '2026-03-31',
    activa: true,
    ...{ lleva: null, paga: null, porcentaje: null, precioCentavos: null, ...regla },
  });
  expect(promocion.productos.map((p) => [p.nombre, p.cantidad])).toEqual([
    ['Agua', cantidades[0]],
    ['alfajor', cantidades[1]],
  ]);
});

test('a promotion that makes no sense is refused whole', () => {
  const nxm = 'Revisá cuántos lleva y cuántos paga. Por ejemplo: lleva 2 y paga 1 (2x1), o lleva 3 y paga 2.';
  const segunda = 'Revisá el descuento de la segunda unidad. Entre 1 % y 100 %.';
  const cantidad = 'Revisá la cantidad y el precio. Por ejemplo: desde 3 unidades, $ 900 cada una.';
  const combo = 'Revisá el combo. Un combo lleva al menos dos {productos} (o dos unidades) y su precio.';
  const nadie = 'Puede que alguien lo haya cambiado. Actualizá la pantalla.';
  // A case without a `tipo` is an 'nxm', as in the common request. Each message is the error's
  // text followed by its hint, where it has one.
  const casos: [Campos, string][] = [
    [{ tipo: 'regalo' }, 'Elegí el tipo de promoción.'],
    [{ productos: 'todos' }, 'Elegí al menos un {producto} para la promoción.'],
    [{ lleva: 21 }, nxm],
    [{ paga: 2 }, nxm],
    [{ paga: '' }, nxm],
    [{ tipo: 'segunda', porcentaje: 0.04 }, segunda],
    [{ tipo: 'segunda', porcentaje: 101 }, segunda],
    [{ tipo: 'cantidad', lleva: 1 }, cantidad],
    [{ tipo: 'cantidad', lleva: Number.POSITIVE_INFINITY }, cantidad],
    [{ tipo: 'cantidad', precioCentavos: 100_000_000_001 }, cantidad],
    [{ tipo: 'combo', productos: [{ productoId: alfajor }] }, combo],
    [{ tipo: 'combo', precioCentavos: 0 }, combo],
    [
      { nombre: ' ' },
      'Poné un nombre a la promoción. Es lo que sale en el ticket, por ejemplo "2x1 en alfajores".',
    ],
    [{ desde: '2026-04-01' }, 'La fecha de fin es anterior a la de inicio.'],
    [
      { productos: [{ productoId: alfajor }, { productoId: 99 }] },
      `No encontramos uno de los {productos}. ${nadie}`,
    ],
  ];
  // Some cases fail only inside the transaction, such as the unknown product 99, so the data is
  // compared before and after to show that nothing was left behind.
  const antes = foto(db);
  for (const [cambios, mensaje] of casos) {
    // The changes go into both sides of the comparison so that a failure shows which case it was.
    expect([cambios, rechazo(() => guardar(datos(cambios)))]).toEqual([cambios, mensaje]);
  }
  expect(rechazo(() => guardar(datos(), 99))).toBe(`No encontramos esa promoción. ${nadie}`);
  expect(foto(db)).toBe(antes);
});

test('the till applies what is in force on this day of the shop, oldest first', () => {
  // One minute before the end of 31 March, as months count from 0: the last day of the common
  // request must still be in force.
  enElMomento(new Date(2026, 2, 31, 23, 59));
  // By position: 0 and 4 are in force, 1 is paused, 2 ended the day before, and 3 starts the day
  // after and has no end.
  const ids = [{}, { activa: false }, { hasta: '2026-03-30' }, { desde: '2026-04-01', hasta: '' }, {}].map(
    (cambios) => guardar(datos(cambios)).promocion.id,
  );
  const vigentes = () => promocionesVigentes(db, TODAS).map((p) => p.id);
  expect(vigentes()).toEqual([ids[0], ids[4]]);
  // Without 'promociones' among the shop's functions nothing applies, whatever is stored.
  expect(promocionesVigentes(db, new Set(['nucleo']))).toEqual([]);
  // The full list takes no notice of dates; the paused one goes last in spite of its lower id.
  expect(listarPromociones(db).map((p) => p.id)).toEqual([ids[0], ids[2], ids[3], ids[4], ids[1]]);
  // Midnight ends 0 and 4 and starts 3, with no change to the stored rows.
  vi.setSystemTime(new Date(2026, 3, 1));
  expect(vigentes()).toEqual([ids[3]]);
});

test('a change is undone with its articles, unless another came after it', () => {
  const { promocion: primera, cambioId: alta } = guardar(datos());
  const { id } = primera;
  const { cambioId } = guardar(datos({ tipo: 'combo', productos: [{ productoId: agua, cantidad: 2 }] }), id);
  // A newer change on the same promotion. It blocks the undoing of the edit before it until it is
  // undone itself.
  const pausa = activarPromocion(db, id, false, AUTOR);
  expect(rechazo(() => deshacer(db, cambioId, AUTOR))).toBe(
    'La promoción se cambió después de esto. Para volver atrás, deshacé primero los cambios más nuevos de la lista.',
  );
  expect(deshacer(db, pausa, AUTOR).descripcion).toBe('Deshizo: Pausó la promoción "2x1 en alfajores"');
  expect(obtenerPromocion(db, id)).toMatchObject({ activa: true, tipo: 'combo' });
  deshacer(db, cambioId, AUTOR);
  // Compared whole: the kind, the rule and the article that the combo had replaced must all be
  // back.
  expect(obtenerPromocion(db, id)).toEqual(primera);
  // A promotion that was made can only be paused, so nobody is offered more.
  expect(listarActividad(db).find((a) => a.id === alta)?.sePuedeDeshacer).toBe(false);
  expect(rechazo(() => deshacer(db, alta, AUTOR))).toContain('Ese movimiento no se puede deshacer.');
});

test('the list to download says how each promotion works and which articles lose money', () => {
  // The 2x1 takes 1000 for two alfajores that cost 2 × 600 = 1200, so alfajor is listed as under
  // cost. The combo takes 300,000 for goods that cost 2 × 600 + 100 = 1300. It is saved second but
  // comes first, because the other is paused.
  const productos = [{ productoId: alfajor, cantidad: 2 }, { productoId: agua }];
  guardar(datos({ activa: false }));
  guardar(datos({ nombre: 'Merienda', tipo: 'combo', precioCentavos: 300_000, productos }));
  expect(exportarPromociones(db)[0]?.filas).toEqual([
    ['Promoción', 'Cómo es', 'Productos', 'Desde', 'Hasta', 'Estado', 'Bajo costo'],
    ['Merienda', 'Combo a $ 3.000,00', 'Agua, 2 × alfajor', null, '2026-03-31', 'Activa', null],
    ['2x1 en alfajores', 'Llevás 2, pagás 1', 'alfajor', null, '2026-03-31', 'Pausada', 'alfajor'],
  ]);
});
