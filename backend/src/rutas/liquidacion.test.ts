/*
 * Runs the clearance routes over HTTP as different users of a test shop. The first test follows
 * one article's price through start, removal, adding, undo and end. The second shows that a
 * running clearance blocks whatever would take the feature away from the shop, and the third sets
 * out which status and message each kind of user gets. Within a test the requests build on one
 * another, so their order can't be changed freely.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { obtenerProducto } from '../lib/catalogo/productos/ficha.ts';

test('a clearance from its preview to its end, with the undo that the screen offers', async () => {
  const { db, dueno } = await comercioDePrueba('ropa');
  // Amounts are in cents: 10 % off 100_000 gives the 90_000 expected as `liquidacion` and `actual`
  // below.
  const productoId = producto(db, 'Lino', { precioCentavos: 100_000 }).id;
  const datos = { tipo: 'elegidos', productos: [{ productoId, porcentaje: 10 }] };

  expect((await dueno.post('/liquidacion/vista', datos)).cuerpo).toMatchObject({ cantidad: 1 });
  const inicio = await dueno.post('/liquidacion/aplicar', datos);
  const { id } = inicio.cuerpo;
  // `fin: null` marks it as still running. The start, the list and the detail must all show it
  // this way.
  const liquidacion = { id, cantidad: 1, fin: null };
  expect(inicio).toMatchObject({ estado: 200, cuerpo: liquidacion });
  expect((await dueno.get('/liquidacion')).cuerpo).toMatchObject({
    activas: [liquidacion],
    activa: liquidacion,
    terminadas: [],
  });
  expect((await dueno.get(`/liquidacion/${id}`)).cuerpo).toMatchObject({
    liquidacion,
    articulos: [{ productoId, antes: 100_000, liquidacion: 90_000, actual: 90_000, porcentaje: 10 }],
  });

  // Taking out the only article leaves a clearance of zero articles that is still running, which
  // is why the next request can add to the same id.
  expect((await dueno.post(`/liquidacion/${id}/quitar`, { productoId })).cuerpo.cantidad).toBe(0);
  const suma = await dueno.post(`/liquidacion/${id}/agregar`, datos);
  expect(suma.cuerpo.cantidad).toBe(1);
  await dueno.deshacer(suma.cambio);
  expect(obtenerProducto(db, productoId).precioCentavos).toBe(100_000);

  // The undo above already emptied the clearance and gave the price back, so ending it has nothing
  // to restore and nothing to skip.
  const nada = { restaurados: 0, saltados: 0 };
  expect((await dueno.post(`/liquidacion/${id}/terminar`)).cuerpo).toEqual(nada);
  expect(await dueno.post('/liquidacion/terminar')).toMatchObject({
    estado: 400,
    cuerpo: { error: { mensaje: 'No hay ninguna liquidación en curso.' } },
  });
  expect((await dueno.get('/liquidacion')).cuerpo).toMatchObject({ activa: null, terminadas: [{ id }] });
});

test('no shop gives up the screen of a clearance that is running', async () => {
  const { db, dueno } = await comercioDePrueba('ropa');
  const usar = (funcion: string, usar: boolean) => dueno.put('/comercio/funciones', { funcion, usar });
  // Switched off and on again to get a `cambio` whose undo would switch the feature off. This has
  // to come before the clearance starts, because from then on switching it off is refused.
  await usar('temporadas', false);
  const { cambio } = await usar('temporadas', true);
  const productoId = producto(db, 'Lino', { precioCentavos: 100_000 }).id;
  const datos = { tipo: 'elegidos', nombre: 'Verano', productos: [{ productoId, porcentaje: 10 }] };
  await dueno.post('/liquidacion/aplicar', datos);

  // Kept as functions so that each request is sent in its turn in the loop. `variantes` belongs
  // here because clearances can't be used without it, as the refused undo at the end of this test
  // shows.
  const maneras = [
    () => usar('temporadas', false),
    () => usar('variantes', false),
    () => dueno.post(`/actividad/${cambio}/deshacer`),
    () => dueno.post('/rubro', { rubro: 'kiosco' }),
  ];
  for (const dejar of maneras) {
    expect((await dejar()).cuerpo.error).toMatchObject({
      mensaje: 'La liquidación "Verano" está en curso.',
      comoSeguir: 'Terminala primero en Liquidación, así los artículos vuelven a su precio.',
    });
  }
  expect((await usar('etiquetas', false)).estado).toBe(200);
  const fin = await dueno.post('/liquidacion/terminar');
  expect((await usar('variantes', false)).estado).toBe(200);
  // Undoing the end would bring a clearance back to a shop that has lost the feature along with
  // `variantes`.
  expect((await dueno.post(`/actividad/${fin.cambio}/deshacer`)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: ya no usás las liquidaciones.',
  );
});

test('who may see and run a clearance', async () => {
  const { dueno, empleado, nadie } = await comercioDePrueba('ropa');
  const mira = await empleado({ temporadas: 'ver' }, 'Carla Paz');
  const cajero = await empleado({ ventas: 'editar' }, 'Beto Ruiz');
  const kiosco = (await comercioDePrueba('kiosco')).dueno;
  const error = async (respuesta: Promise<{ estado: number; cuerpo: { error?: { mensaje: string } } }>) => {
    const { estado, cuerpo } = await respuesta;
    return [estado, cuerpo.error?.mensaje];
  };

  expect((await nadie.get('/liquidacion')).estado).toBe(401);
  expect(await error(kiosco.get('/liquidacion'))).toEqual([404, 'Esa pantalla no está disponible.']);
  expect(await error(cajero.get('/liquidacion'))).toEqual([403, 'No tenés permiso para ver la liquidación.']);
  expect((await mira.get('/liquidacion')).estado).toBe(200);
  // Clearance 1 doesn't exist and the body is empty, yet the answer is 403: permission is checked
  // before the id or the data.
  for (const accion of ['aplicar', 'terminar', '1/terminar', '1/agregar', '1/quitar']) {
    expect(await error(mira.post(`/liquidacion/${accion}`, {}))).toEqual([
      403,
      'No tenés permiso para armar liquidaciones.',
    ]);
  }
  // A text that is no id fails while it is read. A well-formed 7 gets as far as the lookup, hence
  // the other message.
  expect(await error(dueno.get('/liquidacion/otra'))).toEqual([404, 'No encontramos eso.']);
  expect(await error(dueno.get('/liquidacion/7'))).toEqual([404, 'No encontramos esa liquidación.']);
  expect(await error(dueno.post('/liquidacion/terminar', { id: 'x' }))).toEqual([404, 'No encontramos eso.']);
});
