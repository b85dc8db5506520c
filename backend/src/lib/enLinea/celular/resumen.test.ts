/*
 * Checks the phone summary against a small shop with two products, its clock held at one Tuesday
 * afternoon. Sales are made through the ordinary sale code with the clock moved to their hour, and
 * some rows are then altered by SQL to reach states such as a voided sale or one without a seller.
 * The tests cover the edges of each period, the blocks that each permission opens, when the weekly
 * block appears, and the totals for debtors and restocking.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { vender } from '#pruebas/ventas.ts';
import type { Funcion } from '#shared/funciones.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { crearUsuario, obtenerFilaUsuario } from '../../nucleo/usuarios.ts';
import { armarResumen, cifrasDe } from './resumen.ts';

/** A Tuesday. */
const AHORA = new Date(2026, 2, 31, 15);

function almacen() {
  enElMomento(AHORA);
  const db = baseConDueno();
  const yerba = unica(producto(db, 'Yerba', { precioCentavos: 1000, costoCentavos: 600 }));
  const queso = unica(producto(db, 'Queso', { precioCentavos: 9000, costoCentavos: 5001, unidad: 'kg' }));
  /** On that day of March, in cash. */
  const venderEl = (dia: number, hora: number, total: number, items: Campos[]) => {
    // The clock stays at the hour of the last sale, which is why the summaries are given `AHORA`
    // explicitly.
    vi.setSystemTime(new Date(2026, 2, dia, hora));
    return vender(db, { items, pagos: [{ medio: 'efectivo', importeCentavos: total }] }).id;
  };
  return {
    db,
    queso,
    yerba,
    venderEl,
    yerbas: (dia: number, hora: number, cantidad: number) =>
      venderEl(dia, hora, cantidad * 1000, [{ varianteId: yerba, cantidad }]),
    contratar: (nombre: string, permisos: Campos = {}) =>
      crearUsuario(db, { nombre, pin: '5678', permisos }, AUTOR).id,
    // By default each call gets fresh figures, so it sees what was changed since the one before.
    // Passing `cifras` shares them instead, as a run over several phones does.
    resumen(id = AUTOR, funciones: ReadonlySet<Funcion> = TODAS, cifras = cifrasDe(db, AHORA)) {
      const persona = obtenerFilaUsuario(db, id);
      if (!persona) throw new Error('No está esa persona');
      return armarResumen(db, persona, funciones, AHORA, cifras);
    },
  };
}

test('today stands against the same hours of last week, beside the best sellers and who sold', async () => {
  const { db, yerba, queso, yerbas, venderEl, contratar, resumen } = almacen();
  expect(await resumen()).toMatchObject({
    hoy: { ventas: 0, mediaCentavos: 0 },
    masVendidos: { hoy: [], semana: [] },
    vendedores: { hoy: [], semana: [] },
  });
  // Tuesday the 24th is the same weekday one week back. Its sale at midnight is inside the
  // compared hours and gives the 7000 of `anterior`.
  yerbas(24, 0, 7);
  // At 15:00 sharp, the end of the compared hours, which is left out. The sale on the 31st at
  // 15:00 is left out of today in the same way.
  yerbas(24, 15, 50);
  // The first instant of the seven days that end today: the 25th counts for the week, and the 24th
  // doesn't.
  const sinNadie = yerbas(25, 0, 20);
  const conRecargo = yerbas(31, 0, 3);
  // Half a kilo at 9000 is 4500, less 1000 for the packet handed back: 3500.
  const cambio = venderEl(31, 10, 3500, [
    { varianteId: queso, cantidad: 0.5 },
    { varianteId: yerba, cantidad: -1, sinTicket: true },
  ]);
  const anulada = yerbas(31, 11, 90);
  yerbas(31, 15, 80);
  // With neither user nor seller the sale goes to AUTOMÁTICO. The next one keeps its user, who
  // gets the credit for lack of a seller.
  ejecutar(db, sql`UPDATE ventas SET usuario_id = NULL, vendedor_id = NULL WHERE id = ${sinNadie}`);
  ejecutar(db, sql`UPDATE ventas SET recargo_centavos = 301, vendedor_id = NULL WHERE id = ${conRecargo}`);
  ejecutar(db, sql`UPDATE ventas SET vendedor_id = ${contratar('Beto Ruiz')} WHERE id = ${cambio}`);
  ejecutar(db, sql`UPDATE ventas SET estado = 'anulada' WHERE id = ${anulada}`);

  const { hoy, masVendidos, vendedores, persona } = await resumen();
  // The total is 3000 + 301 + 3500 = 6801, and its half, 3400.5, rounds up to 3401. The profit
  // leaves out the surcharge: 6500 - 1200 - 2500.5 = 2799.5, which rounds to 2800.
  expect(hoy).toEqual({
    ventas: 2,
    totalCentavos: 6801,
    mediaCentavos: 3401,
    // 6500 sold; two packets at 600 and half a kilo at 5001.
    gananciaCentavos: 2800,
    sinCostoCentavos: 0,
    anterior: { ventas: 1, totalCentavos: 7000 },
  });
  const medioKilo = { nombre: 'Queso', unidad: 'kg', cantidad: 0.5, totalCentavos: 4500 };
  // The packet handed back doesn't lower Yerba's figures: three today, and 20 + 3 = 23 in the
  // week.
  expect(masVendidos).toEqual({
    hoy: [{ nombre: 'Yerba', unidad: 'u', cantidad: 3, totalCentavos: 3000 }, medioKilo],
    semana: [{ nombre: 'Yerba', unidad: 'u', cantidad: 23, totalCentavos: 23_000 }, medioKilo],
  });
  const deHoy = [
    { nombre: 'BETO RUIZ', ventas: 1, totalCentavos: 3500 },
    { nombre: persona, ventas: 1, totalCentavos: 3301 },
  ];
  expect(vendedores).toEqual({
    hoy: deHoy,
    semana: [{ nombre: 'AUTOMÁTICO', ventas: 1, totalCentavos: 20_000 }, ...deHoy],
  });
});

test("each person gets the blocks that their permissions reach, and only an owner the drawer's cash", async () => {
  const { db, yerbas, contratar, resumen } = almacen();
  yerbas(31, 9, 2);
  // Shared by the calls below, so the owner's drawer and the cashier's must be kept apart within
  // the same figures.
  const cifras = cifrasDe(db, AHORA);
  const de = (id: number, funciones = TODAS) => resumen(id, funciones, cifras);
  // Skips the four keys that come first in each summary (`formato`, `generado`, `comercio`,
  // `persona`), so it depends on the order in which `armarResumen` writes them.
  const bloques = async (...quien: Parameters<typeof de>) =>
    Object.keys(await de(...quien))
      .slice(4)
      .join(' ');
  const cajero = contratar('Caro Sosa', { caja: 'editar', clientes: 'ver' });
  expect(await bloques(AUTOR)).toBe('hoy masVendidos vendedores caja reponer fiado');
  expect(await bloques(AUTOR, new Set())).toBe('hoy masVendidos vendedores caja reponer');
  expect(await bloques(contratar('Beto Ruiz', { reportes: 'ver' }))).toBe('hoy masVendidos vendedores');
  // Either credit function is enough for `fiado`; the owner above loses the block when there is
  // none.
  expect(await bloques(cajero, new Set(['cuenta_corriente']))).toBe('caja fiado');
  expect(await bloques(contratar('Dani Paz'))).toBe('');

  const abierta = { nombre: 'Caja principal', ventas: 1, totalCentavos: 2000 };
  expect((await de(AUTOR)).caja).toMatchObject({
    abiertas: [{ ...abierta, efectivoCentavos: 2000 }],
    ultimoCierre: null,
  });
  expect((await de(cajero)).caja?.abiertas).toMatchObject([{ ...abierta, efectivoCentavos: null }]);

  const cerrada = AHORA.toISOString();
  ejecutar(
    db,
    sql`UPDATE cajas SET cerrada = ${cerrada}, usuario_cierre = ${cajero}, esperado_centavos = 2000, contado_centavos = 1500`,
  );
  // Needs fresh figures, since the shared ones still hold the open till. The difference is counted
  // less expected: 1500 - 2000 = -500.
  expect((await resumen()).caja).toEqual({
    abiertas: [],
    ultimoCierre: { nombre: 'Caja principal', usuario: 'CARO SOSA', cerrada, diferenciaCentavos: -500 },
  });
});

test('last week comes once there is one, with no more of it than the person may see', async () => {
  const { yerbas, contratar, resumen } = almacen();
  // A Sunday, one day before the two weeks that are compared: the 16th to the 22nd, and the 23rd
  // to the 29th.
  yerbas(15, 12, 1);
  expect(await resumen()).not.toHaveProperty('semana');
  yerbas(16, 12, 4);
  expect((await resumen()).semana).toMatchObject({
    desde: '2026-03-23',
    anterior: { totalCentavos: 4000 },
    mensaje: expect.stringContaining('Resumen de la semana del 23/03 al 29/03'),
    dejaron: { total: 0 },
    reponer: { total: 0 },
  });
  const { semana } = await resumen(contratar('Beto Ruiz', { reportes: 'ver', productos: 'ver' }));
  expect([semana?.dejaron, semana?.reponer?.total]).toEqual([undefined, 0]);
});

test('every debtor is counted and added up, however many there are, and what is at its minimum is to restock', async () => {
  const { db, resumen } = almacen();
  const desde = new Date(2026, 1, 3);
  // Customer i owes i cents, so the debts add up to 600 × 601 / 2 = 180,300. Of the five with a
  // limit of 3 only those owing 4 and 5 are over it; owing exactly 3 is not.
  for (let i = 1; i <= 600; i++)
    movimiento(db, cliente(db, `CLIENTE ${i}`, i <= 5 ? { tope: 3 } : {}), desde, i);
  // A balance in the customer's favour is neither counted nor subtracted from the total.
  movimiento(db, cliente(db, 'A FAVOR'), desde, -900);
  const justo = unica(producto(db, 'Arroz', { stockMinimo: 4 }));
  ejecutar(db, sql`UPDATE variantes SET stock = 4 WHERE id = ${justo}`);

  const { fiado, reponer } = await resumen();
  expect(fiado).toMatchObject({
    clientes: 600,
    totalCentavos: 180_300,
    pasados: 2,
    deudores: { length: 10 },
  });
  expect(fiado?.deudores[0]).toEqual({
    nombre: 'CLIENTE 600',
    saldoCentavos: 600,
    desde: desde.toISOString(),
  });
  expect(reponer).toEqual({ total: 1, articulos: [{ nombre: 'Arroz', stock: 4, minimo: 4, unidad: 'u' }] });
});
