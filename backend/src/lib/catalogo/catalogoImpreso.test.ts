/*
 * Checks the customers' catalogue and the counter's price list, each test on the database it gets
 * from `baseConDueno`. Most rows come through the `producto` helper; plain SQL is used for bulk
 * rows and for the photo, which need no more than a few columns. `foto` stands in for the builder
 * of photo addresses, so an expected photo is simply its attachment id in words. `nombres` reduces
 * a catalogue to its names, which is enough to check choice and order.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { datosCatalogo, type FiltroCatalogo, listaMostrador } from './catalogoImpreso.ts';
import { cambiarActivo } from './productos/guardar.ts';

const foto = (id: number) => `foto ${id}`;
const nombres = (db: Base, filtro: FiltroCatalogo) => datosCatalogo(db, filtro, foto).map((p) => p.nombre);

test('a catalogue of what there is goes past hundreds of products that ran out', () => {
  const db = baseConDueno();
  // The names start with "Agotado" and sort before "Zapatilla", so a limit applied ahead of the
  // stock filter would fill up with these 400 and never reach it.
  ejecutar(
    db,
    sql`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 400)
        INSERT INTO productos (id, nombre, creado, actualizado) SELECT i, 'Agotado ' || i, '', '' FROM n`,
  );
  // Runs before "Zapatilla" exists, so the 400 products get one variant each and no stock.
  ejecutar(
    db,
    sql`INSERT INTO variantes (producto_id, creado, actualizado) SELECT id, '', '' FROM productos`,
  );
  producto(db, 'Zapatilla', { stockInicial: 1 });
  expect(nombres(db, { soloConStock: true })).toEqual(['Zapatilla']);
  // Unfiltered, 401 products qualify and the list is cut at its maximum of 300.
  expect(nombres(db, {})).toHaveLength(300);
});

test('a product comes with its photo and its sizes, and only with those there are if so asked', () => {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', {
    marca: 'Sur',
    categoriaNueva: 'Ropa',
    precioCentavos: 800,
    variantes: [
      { talle: 'M', color: 'Negro', stock: 2 },
      { talle: 'S', color: 'Negro' },
    ],
  });
  ejecutar(
    db,
    sql`INSERT INTO adjuntos (id, entidad, entidad_id, nombre, tipo, tamano, huella, extension, principal, creado)
        VALUES (7, 'producto', ${remera.id}, '', 'image/png', 1, '', 'png', 1, '')`,
  );
  producto(db, 'Estampa a pedido', { controlaStock: false, variantes: [{ talle: 'S' }] });
  const negra = (talle: string, stock: number) => ({ talle, color: 'Negro', stock });
  const enCatalogo = {
    id: remera.id,
    nombre: 'Remera',
    marca: 'Sur',
    categoria: 'Ropa',
    precioCentavos: 800,
    foto: 'foto 7',
    stock: 2,
    variantes: [negra('M', 2), negra('S', 0)],
  };
  // "Estampa a pedido" has no category, and SQLite sorts NULL first, so it comes ahead of "Remera"
  // in "Ropa".
  const [estampa, entera] = datosCatalogo(db, {}, foto);
  expect(entera).toEqual(enCatalogo);
  expect(estampa).toMatchObject({ nombre: 'Estampa a pedido', foto: null });
  // Nobody counts the sizes of what is made to order, so none of them has run out.
  expect(datosCatalogo(db, { soloConStock: true }, foto)).toEqual([
    estampa,
    { ...enCatalogo, variantes: [negra('M', 2)] },
  ]);
});

test('the catalogue and the price list choose and order by category', async () => {
  const db = baseConDueno();
  const precioCentavos = 100;
  const cola = producto(db, 'cola', { categoriaNueva: 'bebidas', precioCentavos });
  // A pack has a price of its own: the price list shows it, the catalogue doesn't.
  producto(db, 'Pack de cola', { packVarianteId: unica(cola), packCantidad: 6, precioCentavos });
  const vaso = producto(db, 'Vaso', { precioCentavos });
  producto(db, 'Agua', { categoriaId: cola.categoriaId, precioCentavos });
  // Without a price it still appears in the catalogue, but not in the price list.
  producto(db, 'Alfajor', { categoriaNueva: 'Golosinas' });
  cambiarActivo(db, producto(db, 'Borrado', { precioCentavos }).id, false, AUTOR);
  const bebidas = cola.categoriaId ?? 0;

  expect(nombres(db, {})).toEqual(['Vaso', 'Agua', 'cola', 'Alfajor']);
  expect(nombres(db, { categoriaId: bebidas })).toEqual(['Agua', 'cola']);
  // Ids win over the category: "Vaso" has none and is still given, while the unknown 999 is passed
  // over.
  expect(nombres(db, { categoriaId: bebidas, ids: [vaso.id, 999] })).toEqual(['Vaso']);
  // NaN is not `undefined`, so the category condition still applies and matches nothing, instead
  // of giving the whole catalogue.
  expect(nombres(db, { categoriaId: Number.NaN })).toEqual([]);

  const lista = async (categorias: number[], sinCategoria: boolean) =>
    (await listaMostrador(db, { categorias, sinCategoria })).map((p) => p.nombre);
  // With no categories chosen nothing is filtered by them, and products without one go last, the
  // opposite of the catalogue.
  expect(await lista([], true)).toEqual(['Agua', 'cola', 'Pack de cola', 'Vaso']);
  expect(await lista([bebidas], false)).toEqual(['Agua', 'cola']);
  expect(await lista([bebidas], true)).toEqual(['Agua', 'cola', 'Pack de cola', 'Vaso']);
  expect((await listaMostrador(db, { categorias: [bebidas], sinCategoria: false }))[1]).toEqual({
    id: cola.id,
    nombre: 'cola',
    unidad: 'u',
    precio: 100,
    categoria: 'bebidas',
  });
});
