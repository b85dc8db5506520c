/*
 * Checks when the shop is told that a customer's bag of pet food is about to run out. Each test
 * sells food on chosen days in a fresh database and looks at what recompras returns: from the
 * rhythm of the purchases or from what the bag says, and across a change of food, a notice already
 * given, a cancelled sale and a removed customer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { vender } from '#pruebas/ventas.ts';
import { dentroDe, haceDias, sumarDias } from '#shared/formato.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { guardarMascota } from './mascotas.ts';
import { avisoRecompra, recompras, resumenAvisosMascotas } from './recompra.ts';
import { crearRecordatorio } from './recordatorios.ts';

/**
 * `datos` overrides the bag's own fields, so a case can change its unit, category or attributes.
 * `comprar` sells one bag, the default one unless another is given, so many days ago.
 */
function petshop(datos = {}) {
  const db = baseConDueno();
  const clienteId = cliente(db, 'MARÍA');
  const alimento = (nombre: string, suyos = {}) =>
    producto(db, nombre, { categoriaNueva: 'ALIMENTOS de perro', precioCentavos: 100, ...suyos });
  const bolsa = alimento('Bolsa', datos);
  const comprar = (hace: number, cual = bolsa) =>
    vender(db, { clienteId, items: [{ varianteId: unica(cual), cantidad: 1 }] }, { fecha: haceDias(hace) });
  return { db, clienteId, bolsa, alimento, comprar };
}

// The numbers are days before today, and `faltan` is the rhythm minus the days since the last
// purchase: 83, 53 and 23 are 30 apart, and 30 - 23 leaves 7. For the last six, 60 to 10 makes 50
// days over five gaps, so 10; the purchase at 300 would have stretched that. Without a rhythm
// `cadaDias` is null, and the bag lasts what it says, or else 30 days.
test.each<[string, number[], object, { cadaDias: number | null; faltan: number } | undefined]>([
  ['its rhythm, a week before', [83, 53, 23], {}, { cadaDias: 30, faltan: 7 }],
  ['not eight days before', [82, 52, 22], {}, undefined],
  ['three weeks after', [111, 81, 51], {}, { cadaDias: 30, faltan: -21 }],
  ['no longer than that', [112, 82, 52], {}, undefined],
  ['a day counts once', [40, 20, 20], {}, { cadaDias: 20, faltan: 0 }],
  ['never under five days', [5, 3, 0], {}, { cadaDias: 5, faltan: 5 }],
  ['by the last six purchases', [300, 60, 50, 40, 30, 20, 10], {}, { cadaDias: 10, faltan: 0 }],
  ['within four hundred days', [401, 30], {}, { cadaDias: null, faltan: 0 }],
  ['by what the bag says', [45], { atributos: { Dura: '45 días' } }, { cadaDias: null, faltan: 0 }],
  ['unless that is absurd', [30], { atributos: { dura: '500' } }, { cadaDias: null, faltan: 0 }],
  ['loose food is no bag', [30], { unidad: 'kg' }, undefined],
  ['a toy is no food', [30], { categoriaNueva: 'Juguetes' }, undefined],
])('when a bag runs out: %s', async (_, compras, datos, esperado) => {
  const { db, comprar } = petshop(datos);
  for (const hace of compras) comprar(hace);
  const hoy = dentroDe(0);
  // An expected empty list also fails on any extra entry, because toMatchObject compares the
  // length of arrays.
  expect(await recompras(db)).toMatchObject(
    esperado ? [{ cadaDias: esperado.cadaDias, seTermina: sumarDias(hoy, esperado.faltan) }] : [],
  );
});

test('two purchases of one evening are one, also past midnight in Greenwich', async () => {
  // At three hours behind UTC the two sales fall at 20:30 and 21:30 on the first of March. Read as
  // UTC days they would be two purchases and yield a rhythm.
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { db, clienteId, bolsa } = petshop();
  const items = [{ varianteId: unica(bolsa), cantidad: 1 }];
  for (const fecha of ['2026-03-01T23:30:00.000Z', '2026-03-02T00:30:00.000Z'])
    vender(db, { clienteId, items }, { fecha });
  expect(await recompras(db, 7, new Date('2026-03-28T15:00:00Z'))).toMatchObject([{ cadaDias: null }]);
});

test.each([
  ['bought again and again are two', 'perro', [50, 20], ['Bolsa', 'Otra']],
  ['of which one is new are a change', 'perro', [20], ['Otra']],
  ['of which one is new, but for a cat, are two', 'gato', [20], ['Bolsa', 'Otra']],
])('two foods %s', async (_, especie, compras, avisa) => {
  const { db, alimento, comprar } = petshop();
  // Bolsa has a rhythm of 30 days with 5 left, so within the 15 days asked for below it is missing
  // only if the other food has replaced it.
  for (const hace of [85, 55, 25]) comprar(hace);
  const otra = alimento('Otra', { categoriaNueva: `Alimentos de ${especie}`, atributos: { dura: '25' } });
  for (const hace of compras) comprar(hace, otra);
  expect((await recompras(db, 15)).map((r) => r.producto).sort()).toEqual(avisa);
});

test('a notice holds until the next purchase, and another food ends the old one', async () => {
  const { db, clienteId, bolsa, alimento, comprar } = petshop();
  const { id: mascotaId } = guardarMascota(db, null, { clienteId, nombre: 'Toby' }, AUTOR);
  // Long overdue, so it stays counted as 1 while the repurchase count changes.
  crearRecordatorio(db, { mascotaId, proxima: '2020-01-01' }, AUTOR);
  comprar(29);
  expect(await resumenAvisosMascotas(db)).toEqual({ recordatorios: 1, recompras: 1 });
  avisoRecompra(db, clienteId, bolsa.id);
  expect(await resumenAvisosMascotas(db)).toEqual({ recordatorios: 1, recompras: 0 });
  // Moves the notice to the day before the purchase of 29 days ago. A notice older than the last
  // purchase no longer holds, so the customer is listed again with `avisado` null.
  ejecutar(db, sql`UPDATE recompra_avisos SET avisado = ${haceDias(30)}`);
  expect(await recompras(db)).toMatchObject([{ cliente: 'MARÍA', mascotas: ['TOBY'], avisado: null }]);

  // The new food still has weeks left and the old one is dropped, hence an empty list. Cancelling
  // that sale brings the old one back.
  const otra = comprar(2, alimento('Otra bolsa'));
  expect(await recompras(db)).toEqual([]);
  anularVenta(db, otra.id, '', AUTOR);
  expect(await recompras(db)).toHaveLength(1);
  ejecutar(db, sql`UPDATE clientes SET activo = 0`);
  expect(await recompras(db)).toEqual([]);
});
