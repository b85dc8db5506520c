/*
 * Drives the quotes' routes through a test shop and checks prices, expiry, customers, refusals,
 * permissions and annulment. Every test begins with `ferreteria`, which freezes the clock and
 * creates three products, so dates, numbers and ids can be compared exactly. Most steps go through
 * HTTP as the owner or an employee. Direct SQL and library calls are used to set up data, to alter
 * a price behind a quote's back, or to look at what was stored.
 */
import { expect, test, vi } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { dato, ejecutar, sql } from '../db/sql.ts';
import { exportarPresupuestos, obtenerPresupuesto } from '../lib/ventas/presupuestos.ts';

const DIA = 86_400_000;
const AHORA = Date.parse('2026-03-31T15:00:00.000Z');

/** A hardware store on a day of March, with cable by the metre, a lamp, and a service without a price. */
async function ferreteria() {
  // The clock is set before the shop is created, so that nothing in it carries the real date.
  enElMomento(AHORA);
  const comercio = await comercioDePrueba('ferreteria');
  const crear = (nombre: string, precioCentavos: number, unidad = 'u') =>
    unica(producto(comercio.db, nombre, { precioCentavos, unidad }));
  // The order of creation matters: the cable comes first, and the tests rely on its product having
  // id 1.
  return {
    ...comercio,
    cable: crear('Cable', 333, 'm'),
    lampara: crear('Lámpara', 120_000),
    armado: crear('Armado', 0),
    // Adds to the current fake time, so calls accumulate: `pasan(7)` and then `pasan(1)` leave the
    // clock eight days on.
    pasan: (dias: number) => vi.setSystemTime(Date.now() + dias * DIA),
  };
}

test('a quote keeps its prices, says what they are today, and expires', async () => {
  const { db, dueno, cable, lampara, pasan } = await ferreteria();
  // The cable comes to 2.5 × 333 = 832.5, rounded to 833, less 100 = 733. The lamps add 2 ×
  // 110_000 = 220_000. The general discount of 733 then leaves a total of 220_000.
  const { estado, cuerpo } = await dueno.post('/presupuestos', {
    cliente: ' Carla   Núñez ',
    telefono: '341 555-0101',
    notas: ' Retira el lunes \n',
    items: [
      { varianteId: cable, cantidad: 2.5, precioUnitarioCentavos: 333, descuentoCentavos: 100 },
      { varianteId: lampara, cantidad: 2, precioUnitarioCentavos: 110_000 },
    ],
    descuentoCentavos: 733,
  });
  expect(estado).toBe(201);
  const [metros] = cuerpo.items;
  // No validity was sent, so the quote lasts seven days, from 31 March to 7 April. The name comes
  // back in capitals with its spaces collapsed, and the notes trimmed.
  expect(cuerpo).toEqual({
    id: 1,
    numero: 1,
    fecha: '2026-03-31T15:00:00.000Z',
    vence: '2026-04-07',
    vencido: false,
    estado: 'abierto',
    ventaNumero: null,
    clienteId: null,
    cliente: 'CARLA NÚÑEZ',
    telefono: '341 555-0101',
    listaId: null,
    descuentoCentavos: 733,
    totalCentavos: 220_000,
    notas: 'Retira el lunes',
    usuario: 'ANA GÓMEZ',
    items: [
      {
        id: metros.id,
        varianteId: cable,
        productoId: 1,
        nombre: 'Cable',
        unidad: 'm',
        cantidad: 2.5,
        precioCentavos: 333,
        descuentoCentavos: 100,
        totalCentavos: 733,
        precioHoyCentavos: 333,
      },
      expect.objectContaining({ totalCentavos: 220_000, precioHoyCentavos: 120_000 }),
    ],
  });
  expect(await dueno.ultimaActividad()).toBe('Hizo el presupuesto N.º 1 para CARLA NÚÑEZ por $ 2.200,00');

  const descarga = await dueno.get('/presupuestos/exportar');
  expect(descarga.encabezados.get('content-disposition')).toContain('Presupuestos%2031-03-2026.xlsx');

  // Changes the catalogue without touching the quote: only `precioHoyCentavos` may follow it to
  // 400.
  ejecutar(db, sql`UPDATE productos SET precio_centavos = 400 WHERE nombre = 'Cable'`);
  pasan(7);
  // Seven days on it is 7 April, the very day in `vence`, and the quote is still good. It expires
  // the day after.
  expect(obtenerPresupuesto(db, 1).vencido).toBe(false);
  pasan(1);
  // Expiry does not change the stored state: the quote stays `abierto` with `vencido` beside it,
  // while the spreadsheet shows the single word `Vencido`.
  expect(obtenerPresupuesto(db, 1)).toMatchObject({
    vencido: true,
    estado: 'abierto',
    items: [{ precioHoyCentavos: 400 }, {}],
  });
  // The total leaves in pesos, 2200, not in centavos, and the items are joined into one text with
  // their quantities.
  expect(exportarPresupuestos(db, true)[0]?.filas[1]).toEqual([
    1,
    '2026-03-31T15:00:00.000Z',
    '2026-04-07',
    'CARLA NÚÑEZ',
    '341 555-0101',
    '2.5 × Cable, 2 × Lámpara',
    2200,
    'Vencido',
    null,
    'ANA GÓMEZ',
    'Retira el lunes',
  ]);
});

test("a customer's quote carries the customer, and the prices of the list it was made with", async () => {
  const { db, dueno, cable } = await ferreteria();
  const { id: clienteId } = ejecutar(
    db,
    sql`INSERT INTO clientes (nombre, creado, actualizado) VALUES ('OBRAS SUR', '2026-01-01', '2026-01-01')`,
  );
  const { id: listaId } = ejecutar(db, sql`INSERT INTO listas_precio (nombre, orden) VALUES ('Gremio', 2)`);
  // The cable costs 300 in this list and 333 outside it, so the price that comes back tells which
  // of the two was used.
  ejecutar(db, sql`INSERT INTO precios (producto_id, lista_id, precio_centavos) VALUES (1, ${listaId}, 300)`);
  const items = [{ varianteId: cable, cantidad: 1, precioUnitarioCentavos: 300 }];

  const { cuerpo } = await dueno.post('/presupuestos', { items, clienteId, listaId });
  expect(cuerpo).toMatchObject({
    clienteId,
    cliente: 'OBRAS SUR',
    listaId,
    items: [{ precioHoyCentavos: 300 }],
  });
  // A name typed by hand wins over the customer's own, but the quote stays linked to that
  // customer.
  const aNombreDe = await dueno.post('/presupuestos', { items, clienteId, cliente: 'Ing. Paz' });
  expect(aNombreDe.cuerpo).toMatchObject({ clienteId, cliente: 'ING. PAZ' });
  expect((await dueno.post('/presupuestos', { items, clienteId: 99 })).cuerpo.error.mensaje).toBe(
    'No encontramos ese cliente.',
  );

  // Deleting the list must not break the quote. It loses its `listaId` and keeps the 300 it
  // promised, while today's price falls back to the product's own 333.
  await dueno.post(`/catalogos/listas/${listaId}/borrar`);
  expect((await dueno.get(`/presupuestos/${cuerpo.id}`)).cuerpo).toMatchObject({
    listaId: null,
    items: [{ precioCentavos: 300, precioHoyCentavos: 333 }],
  });
});

test('a quote that is refused leaves nothing behind', async () => {
  const { db, dueno, cable, lampara } = await ferreteria();
  const linea = { varianteId: lampara, cantidad: 1, precioUnitarioCentavos: 120_000 };
  const cantidades = 'Revisá las cantidades.';
  // Each entry is laid over a valid quote of one lamp, so only what it replaces can cause the
  // refusal. The lamp is sold by the unit, which is why 1.5 is refused here while 2.5 metres of
  // cable pass in the first test. In the case of the lost centavos, 100_000 × 100_000_000_000 is
  // 10^16, above the 2^53 up to which a number holds integers exactly.
  const casos: [Record<string, unknown>, string][] = [
    [{ items: [] }, 'El presupuesto está vacío.'],
    [{ dias: 121 }, 'Revisá la validez.'],
    [{ dias: 0 }, 'Revisá la validez.'],
    [{ descuentoCentavos: 'mucho' }, 'Revisá el descuento.'],
    [{ descuentoCentavos: 100_000_000_001 }, 'Revisá el descuento.'],
    [{ items: [linea, { ...linea, cantidad: 0.0004 }] }, cantidades],
    [{ items: [{ ...linea, cantidad: 1.5 }] }, cantidades],
    [{ items: [{ ...linea, varianteId: cable, cantidad: 100_001 }] }, cantidades],
    // Each figure passes; centavos would get lost in their product.
    [{ items: [{ ...linea, cantidad: 100_000, precioUnitarioCentavos: 100_000_000_000 }] }, cantidades],
    [{ items: [linea, { ...linea, varianteId: 99 }] }, 'No encontramos ese artículo.'],
    [{ items: [{ ...linea, precioUnitarioCentavos: null }] }, 'Revisá el precio de Lámpara.'],
    [{ items: [{ ...linea, precioUnitarioCentavos: -1 }] }, 'Revisá el precio de Lámpara.'],
    [{ items: [{ ...linea, descuentoCentavos: 'x' }] }, 'Revisá el descuento de Lámpara.'],
  ];
  for (const [datos, mensaje] of casos) {
    const { cuerpo } = await dueno.post('/presupuestos', { items: [linea], ...datos });
    // `datos` sits on both sides so that a failure shows which case it was.
    expect([datos, cuerpo.error?.mensaje]).toEqual([datos, mensaje]);
  }
  // Also covers the quotes whose first line was good and whose second was refused: no quote may
  // remain from them.
  expect(dato(db, sql`SELECT COUNT(*) FROM presupuestos`)).toBe(0);
});

test('whoever may not change prices quotes those of the catalogue', async () => {
  const { empleado, dueno, lampara, armado } = await ferreteria();
  // These two mirror each other. The seller may make quotes but not modify sales, which is what
  // changing prices asks for; the other may modify sales but only look at quotes.
  const vendedor = await empleado({ ventas: 'ver', presupuestos: 'editar' });
  const mira = await empleado({ ventas: 'editar', presupuestos: 'ver' }, 'Carla Paz');
  const linea = { varianteId: lampara, cantidad: 1, precioUnitarioCentavos: 120_000 };
  // The catalogue has this service at 0, that is, without a price, so the seller may write 55_000
  // for it. The lamp does have one and must go at exactly 120_000.
  const deArmado = { varianteId: armado, cantidad: 1, precioUnitarioCentavos: 55_000 };

  expect((await vendedor.post('/presupuestos', { items: [linea, deArmado] })).estado).toBe(201);
  // Each entry departs from the catalogue in one way only: another list, a discount on the whole,
  // a price one centavo lower, or a discount on the line. Even a single centavo must be refused.
  for (const datos of [
    { listaId: 1 },
    { descuentoCentavos: 1 },
    { items: [{ ...linea, precioUnitarioCentavos: 119_999 }] },
    { items: [{ ...linea, descuentoCentavos: 1 }] },
  ]) {
    const { estado, cuerpo } = await vendedor.post('/presupuestos', { items: [linea], ...datos });
    expect([datos, estado, cuerpo.error]).toEqual([
      datos,
      403,
      {
        mensaje: 'No tenés permiso para cambiar precios ni hacer descuentos.',
        comoSeguir: 'Pedile al dueño que te habilite "Ventas" para modificar, o que haga él el presupuesto.',
      },
    ]);
  }

  expect((await mira.get('/presupuestos/1')).estado).toBe(200);
  expect((await mira.post('/presupuestos/1/anular')).cuerpo.error.mensaje).toBe(
    'No tenés permiso para armar presupuestos.',
  );
  // Switching the feature off closes the routes to the owner as well, whatever the permissions
  // say.
  await dueno.put('/comercio/funciones', { funcion: 'presupuestos', usar: false });
  expect((await dueno.get('/presupuestos')).cuerpo.error.mensaje).toBe('Esa pantalla no está disponible.');
});

test('an annulled quote keeps its number and comes back whole', async () => {
  const { dueno, lampara } = await ferreteria();
  const items = [{ varianteId: lampara, cantidad: 1, precioUnitarioCentavos: 120_000 }];
  const hacer = () => dueno.post('/presupuestos', { items });
  const abiertos = async () =>
    (await dueno.get('/presupuestos')).cuerpo.map((p: { numero: number }) => p.numero);

  await hacer();
  const segundo = await hacer();
  const anulacion = await dueno.post('/presupuestos/2/anular');
  expect(anulacion.cuerpo.estado).toBe('anulado');
  // Annulling is not repeatable: a second attempt is refused instead of logging another change.
  expect((await dueno.post('/presupuestos/2/anular')).cuerpo.error.mensaje).toBe(
    'Ese presupuesto ya está cerrado.',
  );
  // The new quote takes number 3, since 2 still belongs to the annulled one. That is what lets the
  // undo below bring 2 back without a clash.
  await hacer();
  expect(await abiertos()).toEqual([3, 1]);
  // An annulled quote is missing from the closed list too, not just from the open one.
  expect((await dueno.get('/presupuestos?cerrados=1')).cuerpo).toEqual([]);
  await dueno.deshacer(anulacion.cambio);
  expect(await abiertos()).toEqual([3, 2, 1]);
  // This undoes the making of the quote, not its annulment, so number 2 leaves the list again.
  await dueno.deshacer(segundo.cambio);
  expect(await abiertos()).toEqual([3, 1]);
});
