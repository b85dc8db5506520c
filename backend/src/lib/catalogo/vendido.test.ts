/*
 * Checks what counts as sold in a period: the quantities added up per variant, and the products
 * with nothing sold since a given day. Sales are placed so many days back and the queries are
 * asked with different starting days. The last test makes goods leave inside packs, kits and
 * opened bags, undoes some of it, and expects the sales report to agree with `noVendidos`.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { vender, venta } from '#pruebas/ventas.ts';
import { haceDias } from '#shared/formato.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { reporte } from '../reportes/reporteVentas.ts';
import { anularVenta } from '../ventas/anular.ts';
import { abrirBolsa } from './productos/bolsas.ts';
import type { FichaProducto } from './productos/ficha.ts';
import { noVendidos, vendidoPorVariante } from './vendido.ts';

test('an article is added up over all the stretches of the period', async () => {
  const db = baseConDueno();
  const [pan, sal] = [unica(producto(db, 'Pan')), unica(producto(db, 'Sal'))];
  // The sales spread over almost twelve days. Two of every three are of pan: 800 sales of 2 make
  // 1600, and the other 400 make 800.
  for (let i = 0; i < 1200; i++) venta(db, i % 3 ? pan : sal, i / 100, 2);
  // One day outside the period, so it must not count.
  venta(db, pan, 31);
  // Within the period but cancelled: its 5 units must not count either.
  venta(db, pan, 1, 5, 'anulada');
  expect(Object.fromEntries(await vendidoPorVariante(db, haceDias(30), sql`TRUE`))).toEqual({
    [pan]: 1600,
    [sal]: 800,
  });
});

test('what is unsold goes by the day of each sale, not by when it was written down', async () => {
  const db = baseConDueno();
  const [pan, sal, te] = [producto(db, 'Pan'), producto(db, 'Sal'), producto(db, 'Té')];
  const sinVender = (dias: number) => noVendidos(db, haceDias(dias), [pan.id, sal.id, te.id]);
  venta(db, unica(pan), 2);
  // As those that a register without a connection sends later.
  venta(db, unica(sal), 40);
  venta(db, unica(te), 20);
  // The last sales were 2, 40 and 20 days ago, so a single day back finds none of them.
  expect(await sinVender(1)).toEqual([pan.id, sal.id, te.id]);
  // Sal was written down just now, like the others, but its sale belongs to 40 days ago.
  expect(await sinVender(30)).toEqual([sal.id]);
  expect(await sinVender(50)).toEqual([]);
});

test('what goes out inside something else is sold, though no sale names it', async () => {
  const db = baseConDueno();
  const articulo = (nombre: string) => producto(db, nombre, { stockInicial: 50 });
  const [lata, clavo, tarugo] = [articulo('Lata'), articulo('Clavo'), articulo('Tarugo')];
  const [bolsa, saco] = [articulo('Bolsa'), articulo('Saco')];
  const pack = producto(db, 'Six pack', { packVarianteId: unica(lata), packCantidad: 6 });
  const kit = producto(db, 'Kit', { kit: [{ varianteId: unica(clavo), cantidad: 4 }] });
  const otro = producto(db, 'Otro kit', { kit: [{ varianteId: unica(tarugo), cantidad: 4 }] });
  // Sells one unit and returns the id of the sale, which the cancelling needs.
  const cobrar = (que: FichaProducto) => vender(db, { items: [{ varianteId: unica(que), cantidad: 1 }] }).id;
  cobrar(pack);
  cobrar(kit);
  // A cancelled kit gives its parts back, so Tarugo is unsold while Clavo, from the other kit, is
  // not.
  anularVenta(db, cobrar(otro), '', AUTOR);
  // Opens one bag into a new product sold by the kilo, and returns the id of the change so that it
  // can be undone.
  const abrir = (cual: FichaProducto) => {
    const suelto = { unidad: 'kg', sueltoDeVarianteId: unica(cual), sueltoCantidad: 15 };
    return abrirBolsa(db, producto(db, `${cual.nombre} suelto`, suelto).id, 1, AUTOR).cambioId;
  };
  abrir(bolsa);
  deshacer(db, abrir(saco), AUTOR);

  const todos = [lata, clavo, tarugo, bolsa, saco].map((p) => p.id);
  // Lata went out in the pack, Clavo in the kit and Bolsa by being opened. The other two had their
  // movement reversed.
  expect(await noVendidos(db, haceDias(30), todos)).toEqual([tarugo.id, saco.id]);
  const [manana, pasado] = [haceDias(-1), haceDias(-2)];
  ejecutar(db, sql`UPDATE productos SET creado = ''`);
  const quietos = async (desde: string, hasta: string) =>
    (await reporte(db, desde, hasta, false)).noSeVende.articulos.map((a) => a.nombre).sort();
  // Bolsa suelto joins the list: opening the bag gave it stock, but nobody has bought any.
  expect(await quietos(haceDias(30), manana)).toEqual(['Bolsa suelto', 'Saco', 'Tarugo']);
  // From tomorrow on nothing has been sold, so Lata, Clavo and Bolsa appear as well.
  expect(await quietos(manana, pasado)).toEqual(['Bolsa', 'Bolsa suelto', 'Clavo', 'Lata', 'Saco', 'Tarugo']);
});
