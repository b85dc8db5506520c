/*
 * Tests the sales routes through clients signed in as the owner and as employees with chosen
 * rights. The tests cover selling and annulling, prices freed by a PIN, the history, the settings
 * of the sales screens, the quick keys and sales put aside. Every test opens its own shop, so ids,
 * sale numbers and day totals start afresh. Many check both the answer and what a later read gives
 * back, since a refused change must leave the stored data alone.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { foto, venta } from '#pruebas/ventas.ts';

/** A kiosk with two things to sell, for $ 10 and $ 20. */
async function kiosco() {
  // Both ids are kept because the routes differ: sales and quick keys go by the variant, the
  // product routes by the product.
  const comercio = await comercioDePrueba('kiosco');
  const alta = async (nombre: string, precioCentavos: number) => {
    const { cuerpo } = await comercio.dueno.post('/productos', { nombre, precioCentavos, stockInicial: 50 });
    return { id: cuerpo.id as number, variante: cuerpo.variantes[0].id as number };
  };
  return { ...comercio, pan: await alta('Pan', 1000), hielo: await alta('Hielo', 2000) };
}

test('a sale is made, seen, counted in the day, and annulled', async () => {
  const { dueno, empleado, pan } = await kiosco();
  // The right to look at sales is enough to make one, but not to annul it, as the 403 further down
  // shows.
  const cajero = await empleado({ ventas: 'ver' });
  const vendida = await cajero.post('/ventas', {
    items: [{ varianteId: pan.variante, cantidad: 2 }],
    pagos: [{ medio: 'efectivo', importeCentavos: 2000 }],
  });
  expect([vendida.estado, vendida.cuerpo.totalCentavos]).toEqual([201, 2000]);
  const { id } = vendida.cuerpo;
  expect((await cajero.get(`/ventas/${id}`)).cuerpo).toEqual(vendida.cuerpo);
  expect((await cajero.get('/ventas?limite=5')).cuerpo).toEqual([vendida.cuerpo]);
  // A till that doesn't exist gives an empty list, not an error.
  expect((await cajero.get('/ventas?cajaId=99')).cuerpo).toEqual([]);
  expect((await cajero.get('/ventas/hoy')).cuerpo).toEqual({ ventas: 1, totalCentavos: 2000 });
  // The list holds who has sold so far, so the owner isn't in it yet.
  expect((await dueno.get('/ventas/vendedores')).cuerpo).toEqual([{ id: cajero.id, nombre: 'BETO RUIZ' }]);
  expect((await cajero.post('/ventas/precios', { variantes: [pan.variante] })).cuerpo).toEqual({
    [pan.variante]: 1000,
  });

  expect((await cajero.post(`/ventas/${id}/anular`)).estado).toBe(403);
  const anulada = await dueno.post(`/ventas/${id}/anular`, { motivo: 'Se equivocó' });
  expect(anulada.cuerpo).toMatchObject({ estado: 'anulada', anulada: { motivo: 'Se equivocó' } });
  // An annulled sale leaves both the day's count and its total: from 1 and 2000 to 0 and 0.
  expect((await cajero.get('/ventas/hoy')).cuerpo).toEqual({ ventas: 0, totalCentavos: 0 });
});

test("a supervisor's PIN frees the prices and discounts of one sale, and nothing else", async () => {
  const { db, dueno, empleado, pan } = await kiosco();
  const cajero = await empleado({ ventas: 'ver' });
  // Those who may authorise are listed without the cashier who asks.
  expect((await cajero.get('/ventas/autorizan')).cuerpo).toEqual([{ id: dueno.id, nombre: 'ANA GÓMEZ' }]);

  // Two at 900 make 1800, less 100 on the line and 200 on the sale: 1500. The listed price of 1000
  // is what makes this need a permission.
  const rebajada = {
    items: [{ varianteId: pan.variante, cantidad: 2, precioUnitarioCentavos: 900, descuentoCentavos: 100 }],
    descuentoCentavos: 200,
  };
  const autorizacion = { usuarioId: dueno.id, pin: '1234' };
  const { cuerpo: vendida } = await cajero.post('/ventas', { ...rebajada, autorizacion });
  expect(vendida).toMatchObject({ totalCentavos: 1500, usuario: 'BETO RUIZ' });
  expect(JSON.stringify((await dueno.get('/actividad')).cuerpo)).toContain(
    'Cobró la venta N.º 1 ($ 15,00) con precios o descuentos que autorizó ANA GÓMEZ',
  );
  // Taken after the one sale that was authorised, so that it can show that the refused ones below
  // write nothing.
  const antes = foto(db);
  // The PIN must not end up stored with the sale or its activity. The optional backslash also
  // catches it inside JSON kept as text within JSON.
  expect(antes).not.toMatch(/\\?"1234\\?"/);

  // Points at the line sold above and asks for cash back. A valid PIN doesn't stretch to that.
  const devolucion = {
    items: [{ varianteId: pan.variante, cantidad: 1, devuelveItemId: vendida.renglones[0].id }],
    reintegro: { medio: 'efectivo' },
  };
  // The PIN counts for the one sale it came with: the same discount without it is refused again.
  // Sending `autorizada: true` from outside has no effect, and neither does a cashier who names
  // themself as supervisor.
  for (const [entrada, mensaje] of [
    [rebajada, 'No tenés permiso para cambiar el precio de Pan.'],
    [{ ...rebajada, autorizada: true }, 'No tenés permiso para cambiar el precio de Pan.'],
    [{ ...rebajada, autorizacion: { ...autorizacion, pin: '4321' } }, 'El PIN no es correcto.'],
    [
      { ...rebajada, autorizacion: { usuarioId: cajero.id, pin: '5678' } },
      'BETO RUIZ no tiene permiso para autorizarlo.',
    ],
    [{ ...devolucion, autorizacion }, 'Devolver la plata lo hace el dueño o quien puede anular ventas.'],
  ] as const) {
    const { estado, cuerpo } = await cajero.post('/ventas', entrada);
    expect([estado, cuerpo.error.mensaje]).toEqual([403, mensaje]);
  }
  expect(foto(db)).toBe(antes);
});

test('the history is searched and downloaded by whoever may see the reports', async () => {
  const { dueno, empleado, pan } = await kiosco();
  // Even the right to edit sales doesn't open the history, as the refusals at the end of this test
  // show.
  const cajero = await empleado({ ventas: 'editar' });
  await cajero.post('/ventas', {
    items: [{ varianteId: pan.variante, cantidad: 2 }],
    pagos: [{ medio: 'efectivo', importeCentavos: 2000 }],
  });
  expect((await dueno.get('/ventas/buscar?q=pan')).cuerpo.ventas).toMatchObject([{ articulos: 'Pan x 2' }]);
  expect((await dueno.get('/ventas/buscar?q=hielo')).cuerpo.total).toBe(0);
  // The two quotes belong to the header's encoded form of a file name, which is why the space
  // arrives as `%20`.
  expect((await dueno.get('/ventas/exportar')).encabezados.get('content-disposition')).toMatch(
    /''Ventas%20\d\d-\d\d-\d{4}\.xlsx$/,
  );
  for (const que of ['buscar', 'exportar']) {
    expect((await cajero.get(`/ventas/${que}`)).cuerpo.error.mensaje).toBe(
      `No tenés permiso para ${que} ventas.`,
    );
  }
});

test('the screens get what they sell with, as far as the business uses it', async () => {
  const { dueno, empleado, pan } = await kiosco();
  const config = async () => (await dueno.get('/ventas/config')).cuerpo;
  // With this cost the promotion sells at a loss: two for the price of one makes 500 each, under
  // 600. That puts one entry in `bajoCosto` for the owner.
  await dueno.patch(`/productos/${pan.id}`, { costoCentavos: 600 });
  const promocion = await dueno.post('/promociones', {
    nombre: '2x1',
    tipo: 'nxm',
    lleva: 2,
    paga: 1,
    productos: [{ productoId: pan.id }],
  });
  await dueno.put('/ventas/facturacion', { modo: 'siempre' });
  expect(await config()).toMatchObject({
    cuotas: [],
    comercio: { nombre: 'Kiosco La Esquina' },
    promociones: [promocion.cuerpo],
    facturacion: 'siempre',
    listas: [],
    recargas: { comision: 0 },
    logo: null,
    vendedores: [{ id: dueno.id, nombre: 'ANA GÓMEZ' }],
  });
  // The cashier gets the same promotion with the cost as 0 and `bajoCosto` empty, so the response
  // doesn't give away what the shop pays.
  const [deCaja] = (await (await empleado({ ventas: 'ver' })).get('/ventas/config')).cuerpo.promociones;
  expect([promocion.cuerpo, deCaja].map((p) => [p.productos[0].costoCentavos, p.bajoCosto.length])).toEqual([
    [600, 1],
    [0, 0],
  ]);
  expect((await dueno.put('/ventas/facturacion', { modo: 'a veces' })).cuerpo.error.mensaje).toBe(
    'Elegí cómo querés facturar.',
  );

  // What is switched off must vanish from the settings even though it was set up before: the
  // promotion still exists and invoicing was saved as "siempre".
  for (const funcion of ['promociones', 'recargas_servicios', 'factura_electronica']) {
    await dueno.put('/comercio/funciones', { funcion, usar: false });
  }
  expect(await config()).toMatchObject({ promociones: [], facturacion: null, recargas: null });
});

test('what each way to pay adds or takes off', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  const medios = async () =>
    (await dueno.get('/ventas/config')).cuerpo.medios.map((m: { recargo: number; activo: boolean }) => [
      m.recargo,
      m.activo,
    ]);
  // Ways to pay that aren't sent keep what they had. For cash, the new name and the switching off
  // are ignored, so it stays active as "Efectivo"; its discount is taken.
  const guardado = await dueno.put('/ventas/medios', [
    { id: 'efectivo', recargo: -50, activo: false, nombre: 'Plata' },
    { id: 'credito', recargo: 12.25 },
    { id: 'qr', recargo: 100, activo: false },
  ]);
  expect(guardado.cuerpo[0]).toEqual({ id: 'efectivo', nombre: 'Efectivo', recargo: -50, activo: true });
  // In the order the settings list them: cash first, credit third, QR fifth. The 12.25 was rounded
  // to one decimal, 12.3.
  const elegidos = [
    [-50, true],
    [0, true],
    [12.3, true],
    [0, true],
    [100, false],
    [0, true],
  ];
  expect(await medios()).toEqual(elegidos);

  // One tenth beyond either end, and a text. The ends themselves, -50 and 100, were accepted
  // above.
  for (const recargo of [-50.1, 100.1, 'mucho']) {
    const { estado, cuerpo } = await dueno.put('/ventas/medios', [{ id: 'debito', recargo }]);
    expect([estado, cuerpo.error]).toEqual([
      400,
      {
        mensaje: 'Revisá el porcentaje de Débito.',
        comoSeguir: 'Entre -50 % (descuento) y 100 % (recargo).',
      },
    ]);
  }
  // While the feature is off, surcharges read as 0, and the screen may save those zeros back. That
  // must not wipe the real ones, which have to return once it is on again.
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: false });
  expect((await medios()).map(([recargo]: [number]) => recargo)).toEqual([0, 0, 0, 0, 0, 0]);
  await dueno.put('/ventas/medios', (await dueno.get('/ventas/config')).cuerpo.medios);
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true });
  expect(await medios()).toEqual(elegidos);
});

test('the quick keys keep their order and the mark on each product, also when undone', async () => {
  const { dueno, pan, hielo } = await kiosco();
  const teclas = async () =>
    (await dueno.get('/ventas/teclas')).cuerpo.map((t: { nombre: string }) => t.nombre);
  const marcas = async () =>
    Promise.all([pan, hielo].map(async (p) => (await dueno.get(`/productos/${p.id}`)).cuerpo.teclaRapida));

  // The 0 and the repeated variant are dropped without an error, which leaves a single key.
  const { cuerpo } = await dueno.put('/ventas/teclas', { variantes: [hielo.variante, 0, hielo.variante] });
  expect(cuerpo).toEqual([
    {
      productoId: hielo.id,
      varianteId: hielo.variante,
      nombre: 'Hielo',
      unidad: 'u',
      precioCentavos: 2000,
      foto: null,
    },
  ]);
  const cambio = await dueno.put('/ventas/teclas', { variantes: [pan.variante, hielo.variante] });
  expect([await teclas(), await marcas()]).toEqual([
    ['Pan', 'Hielo'],
    [true, true],
  ]);
  // The undo has to restore both the list and the mark on each product, as the two are read
  // through different routes.
  await dueno.deshacer(cambio.cambio);
  expect([await teclas(), await marcas()]).toEqual([['Hielo'], [false, true]]);

  // Unlike 0, a variant that doesn't exist refuses the whole list, and the saved keys stay as they
  // were.
  const conUnoQueNoEsta = await dueno.put('/ventas/teclas', { variantes: [pan.variante, 99] });
  expect([conUnoQueNoEsta.estado, conUnoQueNoEsta.cuerpo.error.mensaje]).toEqual([
    404,
    'No encontramos uno de los productos.',
  ]);
  expect(await teclas()).toEqual(['Hielo']);
});

test('what sold most, without what came back, was annulled or is gone', async () => {
  const { db, dueno, pan, hielo } = await kiosco();
  const { cuerpo: viejo } = await dueno.post('/productos', { nombre: 'Viejo' });
  // The numbers are how many days ago and how many were sold. Ice adds up to 3 + 0.5 = 3.5, since
  // the line of -3 isn't counted at all. Of the bread, the annulled 9 never count, and the 100 of
  // the deleted product drop out with it.
  venta(db, hielo.variante, 1, 3);
  venta(db, hielo.variante, 2, 0.5);
  venta(db, hielo.variante, 1, -3);
  venta(db, pan.variante, 1, 9, 'anulada');
  venta(db, pan.variante, 29, 1);
  venta(db, pan.variante, 31, 4);
  venta(db, pan.variante, 91, 40);
  venta(db, viejo.variantes[0].id, 1, 100);
  await dueno.post(`/productos/${viejo.id}/borrar`);
  const vendidos = async (dias: string) =>
    (await dueno.get(`/ventas/mas-vendidos?dias=${dias}`)).cuerpo.map(
      (a: { nombre: string; cantidad: number }) => [a.nombre, a.cantidad],
    );
  // In the usual window the bread sold 29 days ago counts and that of 31 days ago doesn't, which
  // leaves 1.
  const delMes = [
    ['Hielo', 3.5],
    ['Pan', 1],
  ];
  // Empty, unreadable and zero days all fall back to the usual window.
  expect([await vendidos(''), await vendidos('abc'), await vendidos('0')]).toEqual([delMes, delMes, delMes]);
  // Asking for a year doesn't give one: the bread comes to 1 + 4 = 5, without the 40 sold 91 days
  // ago. It is now ahead of the ice, as the order goes by quantity.
  expect(await vendidos('365')).toEqual([
    ['Pan', 5],
    ['Hielo', 3.5],
  ]);
  expect(await vendidos('-5')).toEqual([]);
});

test('a sale put aside is taken back once, by anybody', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const cajero = await empleado({ ventas: 'ver' });
  const datos = { renglones: [{ varianteId: 1, cantidad: 2 }], cliente: 'Ana' };
  const puesta = await cajero.post('/ventas/espera', { nombre: ' la   señora ', datos });
  const { id } = puesta.cuerpo;
  // Sent with no name and no data, this one gets a default name and an empty object instead of a
  // refusal.
  await cajero.post('/ventas/espera', {});
  expect(puesta.estado).toBe(201);
  // The owner sees what the cashier put aside, oldest first. Spaces around and inside the name
  // have been tidied.
  expect((await dueno.get('/ventas/espera')).cuerpo).toEqual([
    { id, nombre: 'la señora', creado: expect.any(String), datos },
    { id: id + 1, nombre: 'Venta en espera', creado: expect.any(String), datos: {} },
  ]);
  // Taking a sale back also removes it, so two tills can't both go on with it: the second call
  // gets a 404.
  const retomar = () => dueno.post(`/ventas/espera/${id}/retomar`);
  expect((await retomar()).cuerpo).toEqual({ datos });
  expect(await retomar()).toMatchObject({
    estado: 404,
    cuerpo: { error: { mensaje: 'No encontramos esa venta en espera.' } },
  });

  // Its JSON has two quotes more.
  expect((await cajero.post('/ventas/espera', { datos: 'a'.repeat(199_998) })).estado).toBe(201);
  // One letter more makes 199,999 + 2 = 200,001 characters, just past the limit of 200,000.
  expect((await cajero.post('/ventas/espera', { datos: 'a'.repeat(199_999) })).cuerpo.error.mensaje).toBe(
    'La venta es demasiado grande para dejarla en espera.',
  );
});

test('a held sale nested thousands deep is too large, also where it could just be written', async () => {
  const { url, dueno } = await comercioDePrueba('kiosco');
  // Each repeat opens an object and a list, so half as many repeats give the wanted depth. At 7
  // characters per repeat even 30,000 levels come to about 105,000, well under the size limit; it
  // is the depth that gets refused. The body is put together as text because writing out so deep a
  // value could itself exhaust the stack.
  for (const niveles of [2000, 30_000]) {
    const respuesta = await fetch(`${url}/api/ventas/espera`, {
      method: 'POST',
      headers: { authorization: `Bearer ${dueno.token}`, 'content-type': 'application/json' },
      body: `{"datos":${'{"":['.repeat(niveles / 2)}${']}'.repeat(niveles / 2)}}`,
    });
    expect([respuesta.status, await respuesta.json()]).toEqual([
      400,
      { error: { mensaje: 'La venta es demasiado grande para dejarla en espera.' } },
    ]);
  }
});

test('every path has its guard', async () => {
  const { dueno, empleado } = await comercioDePrueba('ropa');
  const nadie = await empleado({ clientes: 'ver' }, 'Carla Paz');
  const cajero = await empleado({ ventas: 'editar' });
  // The day's totals are open to somebody who has no right on sales at all.
  expect((await nadie.get('/ventas/hoy')).estado).toBe(200);
  // No sale has been made here, so a 403 for sale 1 shows that the guard runs before the lookup.
  // The cashier's rows are those where editing sales isn't enough.
  const casos = [
    [nadie, 'get', '/config', 'vender'],
    [nadie, 'get', '/teclas', 'vender'],
    [nadie, 'get', '/sin-ticket/1', 'vender'],
    [nadie, 'get', '/mas-vendidos', 'vender'],
    [nadie, 'post', '/precios', 'vender'],
    [nadie, 'post', '', 'vender'],
    [nadie, 'get', '/espera', 'vender'],
    [nadie, 'post', '/espera', 'vender'],
    [nadie, 'post', '/espera/1/retomar', 'vender'],
    [nadie, 'get', '', 'ver las ventas'],
    [nadie, 'get', '/1', 'ver las ventas'],
    [nadie, 'post', '/1/anular', 'anular ventas'],
    [cajero, 'get', '/vendedores', 'buscar ventas'],
    [cajero, 'put', '/teclas', 'armar las teclas rápidas'],
    [cajero, 'put', '/medios', 'cambiar los medios de pago'],
    [cajero, 'put', '/ticket', 'cambiar el ticket'],
    [cajero, 'put', '/facturacion', 'cambiar la facturación'],
  ] as const;
  for (const [quien, metodo, camino, que] of casos) {
    const { estado, cuerpo } = await quien[metodo](`/ventas${camino}`);
    // The path is on both sides so that a failure names the case it came from.
    expect([camino, estado, cuerpo.error?.mensaje]).toEqual([camino, 403, `No tenés permiso para ${que}.`]);
  }

  const { cuerpo: remera } = await dueno.post('/productos', { nombre: 'Remera', precioCentavos: 1000 });
  const sinTicket = () => cajero.get(`/ventas/sin-ticket/${remera.variantes[0].id}`);
  expect((await sinTicket()).cuerpo).toMatchObject({ precioCentavos: 1000, ultimaVenta: null });
  // Asked as the owner, so no right can be in the way: zero, a word and a fraction aren't ids, and
  // the answer is a 404.
  for (const camino of ['/0', '/abc', '/sin-ticket/1.5']) {
    expect((await dueno.get(`/ventas${camino}`)).estado, camino).toBe(404);
  }
  // The cashier's right hasn't changed; the route closes because its feature was switched off.
  await dueno.put('/comercio/funciones', { funcion: 'cambio_sin_ticket', usar: false });
  expect((await sinTicket()).estado).toBe(404);
});
