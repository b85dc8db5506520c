/*
 * Runs garments on trial through the HTTP routes, and through the library where a sale charges
 * them, against a clothing shop with known stock. Stock drops when garments go out, returns with
 * them, and stays down when they are bought; a trial closes once none of its garments is outside.
 * Most checks therefore compare the three stock figures with the open and closed lists. Tests that
 * depend on due times freeze the clock first with `reloj`, before the shop is made.
 */
import { expect, test, vi } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { contarVencidas, venderItemDePrueba, volverAPrueba } from '../lib/catalogo/aPrueba.ts';
import { leerStock } from '../lib/catalogo/stock.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';

const HORA = 3_600_000;
const AHORA = Date.parse('2026-03-31T15:00:00.000Z');

/** A clothing shop with 3 shirts of size M, 1 of size L and 2.5 metres of lace. */
async function tiendaDeRopa() {
  const comercio = await comercioDePrueba('ropa');
  const remera = producto(comercio.db, 'Remera', {
    precioCentavos: 1_500_000,
    variantes: [
      { talle: 'M', color: 'negro', stock: 3 },
      { talle: 'L', color: 'negro', stock: 1 },
    ],
  });
  const puntilla = producto(comercio.db, 'Puntilla', { unidad: 'm', stockInicial: 2.5 });
  // The order of the ids follows the order of creation: M and L of the shirt, then the lace's
  // single variant. The zeros only satisfy the types.
  const [m = 0, l = 0, metro = 0] = [...remera.variantes, ...puntilla.variantes].map((v) => v.id);
  // Figures come as M, L and metres, so the shop starts at [3, 1, 2.5].
  const stock = () => [m, l, metro].map((id) => leerStock(comercio.db, id));
  return { ...comercio, m, l, metro, stock };
}

/**
 * Freezes the time at `AHORA`. The function it returns counts from there and not from the last
 * call: `pasan(2)` is two hours after `AHORA`, however often it is called.
 */
function reloj(): (horas: number) => void {
  enElMomento(AHORA);
  return (horas) => vi.setSystemTime(AHORA + horas * HORA);
}

test('garments leave the stock, come back or are bought, and the last one closes the trial', async () => {
  reloj();
  const { dueno, m, l, stock } = await tiendaDeRopa();
  // The untidy name shows the clean-up: outer spaces go, inner runs shrink to one and the letters
  // become capitals. The second item has no quantity, which counts as 1.
  const salida = await dueno.post('/pruebas', {
    cliente: ' Carla   Núñez ',
    telefono: '341 555-0101',
    items: [{ varianteId: m, cantidad: 2 }, { varianteId: l }],
  });
  expect(salida.estado).toBe(201);
  const [dos, una] = salida.cuerpo.items;
  expect(salida.cuerpo).toEqual({
    id: 1,
    cliente: 'CARLA NÚÑEZ',
    telefono: '341 555-0101',
    sale: new Date(AHORA).toISOString(),
    vence: new Date(AHORA + 48 * HORA).toISOString(),
    cerrada: null,
    notas: null,
    usuario_id: dueno.id,
    vencida: false,
    items: [
      {
        id: dos.id,
        varianteId: m,
        productoId: 1,
        nombre: 'Remera · M · Negro',
        cantidad: 2,
        precioCentavos: 1_500_000,
        estado: 'afuera',
      },
      expect.objectContaining({ varianteId: l, cantidad: 1 }),
    ],
  });
  // The activity counts lines and not units: three shirts went out, in two lines.
  expect(await dueno.ultimaActividad()).toBe('CARLA NÚÑEZ se llevó 2 prendas a prueba');
  expect(stock()).toEqual([1, 0, 2.5]);

  const resolver = (item: { id: number }, estado: string) =>
    dueno.post(`/pruebas/items/${item.id}`, { estado });
  // The trial stays open because the two M shirts are still outside.
  expect((await resolver(una, 'vendida')).cuerpo.cerrada).toBeNull();
  expect(await dueno.ultimaActividad()).toBe('CARLA NÚÑEZ compró Remera · L · Negro, que tenía a prueba');
  const vuelta = await resolver(dos, 'devuelta');
  expect(vuelta.cuerpo).toMatchObject({ cerrada: new Date(AHORA).toISOString(), vencida: false });
  expect(await dueno.ultimaActividad()).toBe('Remera · M · Negro volvió de prueba (CARLA NÚÑEZ)');
  // The returned shirts bring M from 1 back to 3, while the L that was bought stays at 0.
  expect(stock()).toEqual([3, 0, 2.5]);
  expect((await dueno.get('/pruebas')).cuerpo).toEqual({
    abiertas: [],
    cerradas: [vuelta.cuerpo],
    horas: 48,
  });
  expect((await resolver(dos, 'devuelta')).cuerpo.error.mensaje).toBe('Esa prenda ya se cerró.');

  // Undoing the return takes the two M shirts out again and reopens the trial.
  await dueno.deshacer(vuelta.cambio);
  expect(stock()).toEqual([1, 0, 2.5]);
  expect((await dueno.get('/pruebas')).cuerpo.abiertas).toHaveLength(1);
  // The M shirts are outside again, but the L is still sold, and that alone keeps the whole outing
  // from being undone.
  expect((await dueno.deshacer(salida.cambio)).cuerpo.error).toEqual({
    mensaje: 'No se puede deshacer: alguna prenda ya volvió o se vendió.',
    comoSeguir: 'Deshacé primero eso, desde Actividad.',
  });
});

test('a trial written down by mistake is undone whole', async () => {
  const { dueno, m, metro, stock } = await tiendaDeRopa();
  const items = [{ varianteId: m }, { varianteId: metro, cantidad: 1.25 }];
  const { cambio } = await dueno.post('/pruebas', { cliente: 'Ana Paz', items });
  // Lace is sold by the metre, so a fraction may go out: 2.5 less 1.25 leaves 1.25.
  expect(stock()).toEqual([2, 1, 1.25]);
  await dueno.deshacer(cambio);
  expect(stock()).toEqual([3, 1, 2.5]);
  const { abiertas, cerradas } = (await dueno.get('/pruebas')).cuerpo;
  expect(abiertas).toEqual([]);
  // An undone trial isn't erased: it moves to the closed list with its garments marked `anulada`.
  expect(cerradas[0].items).toMatchObject([{ estado: 'anulada' }, { estado: 'anulada' }]);
});

test('a trial that is refused leaves everything in the shop', async () => {
  const { dueno, m, l, metro, stock } = await tiendaDeRopa();
  const falta = ['Revisá las prendas: falta alguna cantidad.'];
  const plazo = ['Revisá el plazo.', 'Entre 1 hora y 30 días.'];
  // Each case holds the fields that replace those of a valid request, then the message and, where
  // there is one, the advice expected with it. The limit of 30 days is 720 hours, so 721 is the
  // first whole hour beyond it.
  const casos: [Record<string, unknown>, string[]][] = [
    [{ cliente: ' Al ' }, ['Escribí el nombre del cliente.', 'Nombre y apellido, así lo encontrás después.']],
    [{ horas: 0.5 }, plazo],
    [{ horas: 721 }, plazo],
    [{ horas: 'dos' }, plazo],
    [
      { items: [] },
      ['Agregá al menos una prenda.', 'Pasá el lector por la etiqueta o buscala por el nombre.'],
    ],
    [{ items: [{ varianteId: m }, { varianteId: 'M' }] }, falta],
    [{ items: [{ varianteId: m, cantidad: '' }] }, falta],
    [{ items: [{ varianteId: m, cantidad: -1 }] }, falta],
    [{ items: [{ varianteId: metro, cantidad: 0.001 }] }, falta],
    [
      { items: [{ varianteId: m, cantidad: 0.5 }] },
      [
        'La cantidad va sin decimales porque se vende por unidad.',
        'Si se vende por metro o por kilo, cambiá la unidad.',
      ],
    ],
    [{ items: [{ varianteId: m, cantidad: 4 }] }, ['No hay stock de Remera · M · Negro.', 'Quedan 3.']],
    [
      { items: [{ varianteId: m }, { varianteId: l }, { varianteId: l }] },
      ['No hay stock de Remera · L · Negro.', 'Revisá el talle y el color, o corregí su stock en Artículos.'],
    ],
  ];
  for (const [datos, [mensaje, comoSeguir]] of casos) {
    const { estado, cuerpo } = await dueno.post('/pruebas', {
      cliente: 'Ana Paz',
      items: [{ varianteId: m }],
      ...datos,
    });
    // The case's own data stand on both sides, so that a failure shows which one it was.
    expect([datos, estado, cuerpo.error]).toEqual([
      datos,
      400,
      { mensaje, ...(comoSeguir && { comoSeguir }) },
    ]);
  }
  // The cases share one shop, so anything that a refused trial took would show here. The last one
  // matters most: its M and first L are in stock, and only the second L is lacking.
  expect(stock()).toEqual([3, 1, 2.5]);
  expect((await dueno.get('/pruebas')).cuerpo).toMatchObject({ abiertas: [], cerradas: [] });
});

test('the time to bring the garments back, and more of it', async () => {
  const pasan = reloj();
  const { db, dueno, m } = await tiendaDeRopa();
  const salir = async (horas?: number) =>
    (await dueno.post('/pruebas', { cliente: 'Ana Paz', items: [{ varianteId: m }], horas })).cuerpo;
  const extender = (id: number, horas: unknown) => dueno.post(`/pruebas/${id}/extender`, { horas });
  // Gives each open trial as its id, the hours from `AHORA` to its due time, and whether it is
  // overdue.
  const vencen = async () =>
    (await dueno.get('/pruebas')).cuerpo.abiertas.map(
      (p: { id: number; vence: string; vencida: boolean }) => [
        p.id,
        (Date.parse(p.vence) - AHORA) / HORA,
        p.vencida,
      ],
    );

  const larga = await salir();
  // Hours are rounded to whole ones, here 71.6 to 72. The empty value that follows is refused and
  // leaves the 72 in place, as the next trial shows.
  expect((await dueno.put('/pruebas/horas', { horas: 71.6 })).cuerpo).toEqual({ horas: 72 });
  expect((await dueno.put('/pruebas/horas', { horas: '' })).estado).toBe(400);
  await salir();
  const corta = await salir(1.5);
  pasan(2);
  // The list goes by due time, the earliest first. The first trial keeps its 48 hours although the
  // default changed after it went out.
  expect(await vencen()).toEqual([
    [corta.id, 1.5, true],
    [larga.id, 48, false],
    [2, 72, false],
  ]);
  expect(contarVencidas(db)).toBe(1);

  // From now for the overdue one, from its own day for the other.
  const { cambio } = await extender(corta.id, 24);
  await extender(larga.id, 24);
  // The overdue one gets 2 + 24 = 26 hours, counted from the present. The other gets 48 + 24 = 72,
  // counted from its own due time.
  expect(await vencen()).toEqual([
    [corta.id, 26, false],
    [larga.id, 72, false],
    [2, 72, false],
  ]);
  // It is no longer overdue, so this hour is added to its due time: 26 + 1 = 27.
  const otraVez = await extender(corta.id, 1);
  await dueno.deshacer(cambio);
  // Undoing the older extension doesn't touch the later one: the due time stays at 27 until that
  // is undone too, and then goes back to 26.
  expect((await vencen())[0]).toEqual([corta.id, 27, false]);
  await dueno.deshacer(otraVez.cambio);
  expect((await vencen())[0]).toEqual([corta.id, 26, false]);

  await dueno.post(`/pruebas/items/${corta.items[0].id}`, { estado: 'devuelta' });
  // Its only garment came back, which closed the trial, and a closed one takes no more time.
  expect((await extender(corta.id, 24)).cuerpo.error.mensaje).toBe('Esa salida ya está cerrada.');
  expect((await extender(99, 24)).cuerpo.error.mensaje).toBe('No encontramos esa salida a prueba.');
});

test('a sale charges a garment only as it went out, and its annulment gives it back on trial', async () => {
  reloj();
  const { db, dueno, m, l, stock } = await tiendaDeRopa();
  const { cuerpo } = await dueno.post('/pruebas', {
    cliente: 'Ana Paz',
    items: [{ varianteId: m, cantidad: 2 }],
  });
  const [{ id }] = cuerpo.items;
  const instante = '2026-03-31T12:00:00.000Z';
  const noFigura = (comoSeguir: string, talle = 'M') =>
    new ErrorUsuario(`Remera · ${talle} · Negro ya no figura como prenda a prueba.`, comoSeguir);
  // Returns a function instead of charging at once, because `toThrow` has to make the call itself.
  const cobrar = (item: number, variante: number, cuantas: number) => () =>
    venderItemDePrueba(db, item, variante, cuantas, instante);
  // The item, its variant and its whole quantity must all match: one shirt too few, one too many,
  // another size and an unknown item are refused alike.
  for (const [item, variante, cuantas] of [
    [id, m, 1],
    [id, m, 3],
    [id, l, 2],
    [99, m, 2],
  ] as const) {
    expect(cobrar(item, variante, cuantas)).toThrow(
      noFigura('Sacala de la venta y pasala de nuevo con el lector.', variante === l ? 'L' : 'M'),
    );
  }

  const { cambio } = await dueno.post(`/pruebas/items/${id}`, { estado: 'devuelta' });
  // The advice depends on what became of the garment: one that came back and one already charged
  // each get their own.
  expect(cobrar(id, m, 2)).toThrow(noFigura('Ya volvió: sacala de la venta.'));
  await dueno.deshacer(cambio);
  cobrar(id, m, 2)();
  expect(cobrar(id, m, 2)).toThrow(noFigura('Ya se cobró en otra venta: sacala de esta.'));
  // The trial closes at the instant handed over by the sale, 12:00, and not at the frozen clock's
  // 15:00.
  expect((await dueno.get('/pruebas')).cuerpo).toMatchObject({
    abiertas: [],
    cerradas: [{ cerrada: instante }],
  });
  volverAPrueba(db, id);
  expect((await dueno.get('/pruebas')).cuerpo.abiertas[0].items).toMatchObject([{ id, estado: 'afuera' }]);
  // M is still at 1, as when the shirts went out: neither the charge nor its annulment moves the
  // stock, since the garments had already left it.
  expect(stock()).toEqual([1, 1, 2.5]);
});

test('who may see and write down garments on trial', async () => {
  const { dueno, empleado, m } = await tiendaDeRopa();
  const mira = await empleado({ a_prueba: 'ver' }, 'Carla Paz');
  // Being allowed to sell doesn't include seeing the garments on trial.
  const cajero = await empleado({ ventas: 'editar' }, 'Beto Ruiz');
  const anota = await empleado({ a_prueba: 'editar' }, 'Dora Sosa');
  const salida = { cliente: 'Ana Paz', items: [{ varianteId: m }] };

  expect((await mira.get('/pruebas')).estado).toBe(200);
  expect((await anota.post('/pruebas', salida)).estado).toBe(201);
  // The last case shows that the default time isn't covered by `a_prueba`: whoever writes trials
  // down still can't change it.
  for (const [respuesta, que] of [
    [await cajero.get('/pruebas'), 'ver las prendas a prueba'],
    [await mira.post('/pruebas', salida), 'anotar prendas a prueba'],
    [await mira.post('/pruebas/items/1', { estado: 'devuelta' }), 'anotar prendas a prueba'],
    [await mira.post('/pruebas/1/extender', { horas: 1 }), 'anotar prendas a prueba'],
    [await anota.put('/pruebas/horas', { horas: 24 }), 'cambiar el plazo'],
  ] as const) {
    expect([respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([
      403,
      `No tenés permiso para ${que}.`,
    ]);
  }
  // An id of 0 is turned down while the path is read, with a general message instead of the one
  // for a garment.
  expect((await dueno.post('/pruebas/items/0', { estado: 'devuelta' })).cuerpo.error).toEqual({
    mensaje: 'No encontramos eso.',
  });

  // With the function switched off the screen is gone for the owner too, whatever the permissions
  // say.
  await dueno.put('/comercio/funciones', { funcion: 'a_prueba', usar: false });
  expect(await dueno.get('/pruebas')).toMatchObject({
    estado: 404,
    cuerpo: { error: { mensaje: 'Esa pantalla no está disponible.' } },
  });
});
