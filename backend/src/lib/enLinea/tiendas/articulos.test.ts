/*
 * Tests publication in Tiendanube on a shop whose service is simulated: `respuestas` sets what it
 * answers and `llamadas` gives the requests that it got. The first test follows a success through
 * the request, the saved listings, the activity log and the photo's limits. The second goes
 * through refusals and failures and checks that the product stays unmarked and publishable. Each
 * test makes its own shop, and the ids written as plain numbers depend on the order in which
 * things are created.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { comercioConTiendas, publicada } from '#pruebas/tiendas.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { guardarAdjunto } from '../../archivos/adjuntos.ts';
import { fotoArticulo, publicarEnTiendanube } from './articulos.ts';

/**
 * The variants get ids 1, 2 and 3 in this order. S has a barcode listed before its internal code,
 * to show that the internal one becomes the SKU; only M has a color, so the others need a filler
 * value.
 */
const REMERA = {
  marca: 'Sur',
  precioCentavos: 12_345,
  variantes: [
    {
      talle: 'S',
      stock: 4,
      codigos: [
        { codigo: '7790000000010', tipo: 'barras' },
        { codigo: 'R-S', tipo: 'interno' },
      ],
    },
    { talle: 'M', color: 'Rojo', stock: 1 },
    { talle: 'L', stock: 6, codigos: [{ codigo: 'R-L', tipo: 'interno' }] },
  ],
};

test('a product is published once, with its sizes and its photo, and no undo of that switches it off', async () => {
  const { db, dueno, respuestas, llamadas } = await comercioConTiendas();
  const { id } = producto(db, 'Remera', REMERA);
  // Leaves M without an active code, so its SKU has to be made from its id: 'TVL-2'.
  ejecutar(db, sql`UPDATE codigos SET activo = 0 WHERE variante_id = 2`);
  const datos = Buffer.from('una foto');
  guardarAdjunto(
    db,
    { entidad: 'producto', entidadId: id, nombre: 'a.png', tipo: 'image/png', datos },
    dueno.id,
  );
  // The product isn't marked yet, and even so it must go out with its stock, not as one that the
  // stores shouldn't sell.
  await dueno.put('/tiendas/config', { soloMarcados: true });
  // The second is missing, and the store rewrote the SKU of the first.
  const variantes = [
    { sku: 'r_s', extVariante: 51 },
    { sku: 'R-L', extVariante: 53 },
  ];
  respuestas.publicar = () => ({ cuerpo: { extProducto: 5, variantes } });

  const publicar = () => publicarEnTiendanube(db, id, { descripcion: ' De algodón ' }, dueno.id);
  // Two calls at once must share one run: the list of requests below has a single body.
  const [articulo] = await Promise.all([publicar(), publicar()]);
  expect(llamadas('publicar').map(({ cuerpo }) => cuerpo)).toEqual([
    {
      nombre: 'Remera · Sur',
      descripcion: 'De algodón',
      atributos: ['Talle', 'Color'],
      variantes: [
        { valores: ['S', 'Único'], sku: 'R-S', precioCentavos: 13_000, stock: 3 },
        { valores: ['M', 'Rojo'], sku: 'TVL-2', precioCentavos: 13_000, stock: 0 },
        { valores: ['L', 'Único'], sku: 'R-L', precioCentavos: 13_000, stock: 5 },
      ],
      imagen: datos.toString('base64'),
      imagenExtension: 'png',
    },
  ]);
  // M gets no listing. 'r_s' matches no SKU sent and stands first, so it goes to S; 'R-L' belongs
  // to L by its SKU although it stands second, in M's place.
  expect(articulo).toMatchObject({
    marcado: true,
    puedePublicarTiendanube: false,
    publicaciones: [
      { varianteId: 1, nombre: 'Remera · Sur · S · Único', ultimoStock: 3 },
      { varianteId: 3, ultimoStock: 5, ultimoPrecioCentavos: 13_000 },
    ],
  });
  expect((await dueno.post(`/tiendas/articulos/${id}/publicar`)).cuerpo.error.mensaje).toBe(
    'Ese artículo ya está en Tiendanube.',
  );

  await dueno.put(`/tiendas/articulos/${id}/marca`, {});
  const cambios = (await dueno.get('/actividad')).cuerpo.slice(0, 2);
  expect(cambios).toMatchObject([
    { descripcion: 'Desmarcó "Remera" para las tiendas online', sePuedeDeshacer: false },
    { descripcion: 'Publicó "Remera" en Tiendanube', sePuedeDeshacer: false },
  ]);
  for (const cambio of cambios) expect((await dueno.deshacer(cambio.id)).estado).toBe(400);

  // One byte over the limit. Afterwards the size is within it again, so that null comes from a
  // file that can't be read.
  ejecutar(db, sql`UPDATE adjuntos SET tamano = 9000001`);
  expect(await fotoArticulo(db, id)).toBeNull();
  ejecutar(db, sql`UPDATE adjuntos SET tamano = 8, huella = ${'0'.repeat(64)}`);
  expect(await fotoArticulo(db, id)).toBeNull();
});

test('a publication that fails leaves no listing and no mark, and can be tried again', async () => {
  const { dueno, respuestas, llamadas, articulo, leer } = await comercioConTiendas();
  // The brand differs from the start of the name only in case, so the name sent below must not
  // repeat it.
  articulo('A', { marca: 'ARTÍCULO', controlaStock: false, stockInicial: 0 });
  articulo('GRATIS', { precioCentavos: 0 });
  // A listing in the other store must survive the failures and not prevent publishing in
  // Tiendanube.
  await leer([publicada('A')], 'mercadolibre');
  expect((await dueno.post('/tiendas/articulos/2/publicar')).cuerpo.error.mensaje).toBe(
    'El artículo no tiene precio.',
  );
  expect((await dueno.post('/tiendas/articulos/x/publicar')).estado).toBe(404);
  expect(llamadas('publicar')).toEqual([]);

  // A page that isn't the service's, an answer without the product's id, one without variants, and
  // a cut connection. After each one the product must be as before.
  for (const contestacion of [
    PORTAL,
    { cuerpo: { variantes: [] } },
    { cuerpo: { extProducto: '5' } },
    'corte',
  ] as const) {
    respuestas.publicar = () => contestacion;
    expect((await dueno.post('/tiendas/articulos/1/publicar')).estado).toBeGreaterThan(500);
    expect((await dueno.get('/tiendas/articulos/1')).cuerpo).toMatchObject({
      marcado: false,
      publicaciones: [{ tienda: 'mercadolibre' }],
      puedePublicarTiendanube: true,
    });
  }
  // No description, attributes or photo: what is empty is left out of the request.
  expect(llamadas('publicar')[0]?.cuerpo).toEqual({
    nombre: 'Artículo A',
    variantes: [{ valores: [], sku: 'A', precioCentavos: 100_000, stock: 0 }],
  });
});
