/*
 * Follows a customer's order through a hardware store's API: written down with a deposit, changed,
 * moved from state to state, undone, deleted and exported. The clock is fixed and moves only when
 * a test moves it, so the timestamps and the order of the lists can be compared exactly. What
 * matters most is the money: a deposit goes into the takings, and neither an undo nor a deletion
 * may take it out again. Some checks read the database or call the library directly, next to the
 * requests.
 */
import { expect, test, vi } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import type { Base } from '../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../db/sql.ts';
import { guardarAdjunto } from '../lib/archivos/adjuntos.ts';
import { exportarEncargos, listarEncargos, resumenEncargos } from '../lib/ventas/encargos.ts';

const HORA = 3_600_000;
const AHORA = Date.parse('2026-03-31T15:00:00.000Z');

/** A hardware store on a day of March, where every order is written an hour after the last one. */
async function ferreteria() {
  // The clock is set before the shop exists, so nothing in it is dated by the real one.
  enElMomento(AHORA);
  const comercio = await comercioDePrueba('ferreteria');
  const { dueno } = comercio;
  return {
    ...comercio,
    // The fields given replace the defaults, so a case names only what it is about.
    anotar: async (datos: Record<string, unknown> = {}) => {
      const respuesta = await dueno.post('/encargos', {
        cliente: 'Carla Núñez',
        descripcion: 'Canilla como la de la foto',
        ...datos,
      });
      // The clock moves after the answer, even a refused one: the first order is dated 15:00 and
      // whatever comes next 16:00.
      vi.setSystemTime(Date.now() + HORA);
      return respuesta;
    },
    cambiar: (id: number, datos: Record<string, unknown>) => dueno.patch(`/encargos/${id}`, datos),
    ponerEn: (id: number, estado: string) => dueno.post(`/encargos/${id}/estado`, { estado }),
  };
}

/**
 * In the order they were collected, so a test can compare the whole list and notice a payment too
 * many.
 */
const cobros = (db: Base) =>
  filas(db, sql`SELECT tipo, ref_id, concepto, medio, importe_centavos AS importe FROM cobros ORDER BY id`);

test('an order is written down with its deposit, which only grows, into the till', async () => {
  const { db, dueno, anotar, cambiar } = await ferreteria();
  producto(db, 'Canilla monocomando');
  ejecutar(db, sql`INSERT INTO proveedores (nombre, creado, actualizado) VALUES ('Grifería Sur', '', '')`);
  // The input is untidy on purpose: spaces to be collapsed in the name and a supplier id sent as
  // text, which comes back as the number 1.
  const { estado, cuerpo } = await anotar({
    cliente: ' Carla   Núñez ',
    telefono: '341 555-0101',
    cantidad: '2 cajas',
    producto_id: 1,
    proveedor_id: '1',
    sena_centavos: 500_000,
    medio: 'transferencia',
    llega: '2026-04-10',
  });
  expect(estado).toBe(201);
  expect(cuerpo).toEqual({
    id: 1,
    cliente: 'CARLA NÚÑEZ',
    telefono: '341 555-0101',
    descripcion: 'Canilla como la de la foto',
    cantidad: '2 cajas',
    productoId: 1,
    producto: 'Canilla monocomando',
    proveedorId: 1,
    proveedor: 'Grifería Sur',
    llega: '2026-04-10',
    senaCentavos: 500_000,
    senaDisponibleCentavos: 500_000,
    cobroId: 1,
    estado: 'pendiente',
    notas: null,
    creado: '2026-03-31T15:00:00.000Z',
    actualizado: '2026-03-31T15:00:00.000Z',
    foto: null,
    fotos: 0,
  });
  expect(await dueno.ultimaActividad()).toBe(
    'Anotó un encargo de CARLA NÚÑEZ: Canilla como la de la foto (seña de $ 5.000,00 en transferencia)',
  );

  // The amount sent is the new total, not what is added. From 500,000 to 800,000 only the 300,000
  // in between is collected, in cash because this change names no means of payment.
  expect((await cambiar(1, { sena_centavos: 800_000 })).cuerpo.senaCentavos).toBe(800_000);
  // The refusal leaves the 800,000 standing, as the two payments compared below show.
  expect((await cambiar(1, { sena_centavos: 400_000 })).cuerpo.error).toEqual({
    mensaje: 'La seña no puede bajar.',
    comoSeguir: 'Si le devolviste plata al cliente, anotalo como retiro en la caja.',
  });
  const concepto = 'Seña del encargo de CARLA NÚÑEZ';
  const seniado = [
    { tipo: 'sena_encargo', ref_id: 1, concepto, medio: 'transferencia', importe: 500_000 },
    { tipo: 'sena_encargo', ref_id: 1, concepto, medio: 'efectivo', importe: 300_000 },
  ];
  expect(cobros(db)).toEqual(seniado);

  // A date that can't be read becomes null instead of a refusal. The answer also points at the
  // second payment, and its time is 16:00 because writing the order down moved the clock an hour.
  const { cuerpo: otro, cambio } = await cambiar(1, { llega: 'pronto', notas: 'Avisar por la tarde' });
  expect([cambio !== null, otro]).toEqual([
    true,
    {
      ...cuerpo,
      senaCentavos: 800_000,
      senaDisponibleCentavos: 800_000,
      cobroId: 2,
      llega: null,
      notas: 'Avisar por la tarde',
      actualizado: '2026-03-31T16:00:00.000Z',
    },
  ]);
  const foto = { nombre: 'canilla.png', tipo: 'image/png', datos: Buffer.from('foto') };
  // The photo is stored directly through the library, and the order then shows its address and the
  // count.
  guardarAdjunto(db, { entidad: 'encargo', entidadId: 1, ...foto }, dueno.id);
  expect((await dueno.get('/encargos/1')).cuerpo).toMatchObject({
    foto: expect.stringContaining('/api/adjuntos/1/archivo?m=1'),
    fotos: 1,
  });
  // Saved again as it was.
  expect((await cambiar(1, { notas: 'Avisar por la tarde' })).cambio).toBeNull();
  // Deleting the order doesn't touch the till: both payments remain, since the money did come in.
  expect((await dueno.post('/encargos/1/borrar')).cuerpo).toEqual({ ok: true });
  expect(cobros(db)).toEqual(seniado);
});

test('an order that is refused leaves neither a line nor a peso', async () => {
  const { db, anotar } = await ferreteria();
  // Each case is what is sent, the status and the message. 'Al' is too short once trimmed, and
  // 'cuenta' is refused as a way to pay a deposit.
  const casos: [Record<string, unknown>, number, string][] = [
    [{ cliente: ' Al ' }, 400, 'Escribí el nombre del cliente.'],
    [{ descripcion: ' ' }, 400, 'Escribí qué encargó.'],
    [{ producto_id: 99 }, 404, 'No encontramos ese artículo.'],
    [{ proveedor_id: 'x' }, 404, 'No encontramos ese proveedor.'],
    [{ sena_centavos: 1000, medio: 'cuenta' }, 400, 'Elegí cómo te pagan.'],
    [{ sena_centavos: 100_000_000_001 }, 400, 'Revisá el importe.'],
  ];
  for (const [datos, estado, mensaje] of casos) {
    const respuesta = await anotar(datos);
    // The data sent is part of the comparison so that a failure shows which case it was.
    expect([datos, respuesta.estado, respuesta.cuerpo.error?.mensaje]).toEqual([datos, estado, mensaje]);
  }
  // Checked once at the end, for all the cases together: a deposit that was collected before its
  // order was refused would appear here.
  expect([dato(db, sql`SELECT COUNT(*) FROM encargos`), cobros(db)]).toEqual([0, []]);
});

test('an order goes from state to state, and the list shows first what calls for somebody', async () => {
  const { db, dueno, anotar, ponerEn } = await ferreteria();
  // One at a time, because the ids from 1 to 5 and the hours between them depend on the sequence.
  for (const cliente of ['Uno', 'Dos', 'Tres', 'Cuatro', 'Cinco']) await anotar({ cliente });
  await ponerEn(1, 'avisado');
  await ponerEn(4, 'llego');
  expect(await dueno.ultimaActividad()).toBe('Encargo de CUATRO: llegó');
  await ponerEn(5, 'entregado');
  const ids = (abiertos: boolean) => listarEncargos(db, abiertos).map((e) => e.id);
  // Open orders start with 4, which has arrived, then 2 and 3, still to be ordered, the older one
  // first, and last 1, whose customer has been told. Number 5 was delivered and is in the closed
  // list alone.
  expect([ids(true), ids(false)]).toEqual([[4, 2, 3, 1], [5]]);
  // Number 4 is the one that arrived, and 2 and 3 are the two nobody has ordered yet.
  expect(resumenEncargos(db)).toEqual({ llegaron: 1, sinPedir: 2 });

  // Repeating the state an order is already in records no change, so there is nothing to undo.
  expect((await ponerEn(4, 'llego')).cambio).toBeNull();
  expect((await ponerEn(4, 'perdido')).cuerpo.error.mensaje).toBe('Elegí en qué está el encargo.');
  // A delivered order can be opened again.
  expect((await ponerEn(5, 'pendiente')).cuerpo.estado).toBe('pendiente');
  await ponerEn(5, 'cancelado');
  expect((await dueno.get('/encargos?cerrados=1')).cuerpo).toMatchObject([{ id: 5, estado: 'cancelado' }]);
  // After 61 days the cancelled order has dropped out of the closed list.
  vi.setSystemTime(Date.now() + 61 * 24 * HORA);
  expect(ids(false)).toEqual([]);
});

test('a change is undone unless money came in with it', async () => {
  const { dueno, anotar, cambiar, ponerEn } = await ferreteria();
  const cobrado = {
    mensaje: 'Ese cambio cobró una seña: no se puede deshacer.',
    comoSeguir: 'Si hace falta devolver la plata, hacé un retiro de caja y corregí la seña del encargo.',
  };
  // Number 1 has no deposit and number 2 has one, which is all that separates what can be undone
  // from what can't.
  const sinSena = await anotar();
  const conSena = await anotar({ sena_centavos: 1000 });
  const estado = await ponerEn(1, 'pedido');
  // Saving it as it is changes nothing that an undo would lose.
  vi.setSystemTime(Date.now() + HORA);
  await cambiar(1, {});
  expect((await dueno.deshacer(estado.cambio)).estado).toBe(200);
  expect((await dueno.get('/encargos/1')).cuerpo.estado).toBe('pendiente');
  // Undoing the writing down removes the order altogether, so asking for it gives the same answer
  // as an id that never was.
  await dueno.deshacer(sinSena.cambio);
  expect((await dueno.get('/encargos/1')).cuerpo.error.mensaje).toBe('No encontramos ese encargo.');

  expect((await dueno.deshacer(conSena.cambio)).cuerpo.error).toEqual(cobrado);
  // The rule covers a deposit that grows later too: these 500 centavos were collected by the
  // change itself.
  const crece = await cambiar(2, { sena_centavos: 1500 });
  expect((await dueno.deshacer(crece.cambio)).cuerpo.error).toEqual(cobrado);
  const borrado = await dueno.post('/encargos/2/borrar');
  expect((await cambiar(2, { notas: 'x' })).estado).toBe(404);
  // A deletion collected nothing, so it can be undone even with a deposit on the order, which
  // returns with its 1,500 centavos.
  await dueno.deshacer(borrado.cambio);
  expect((await dueno.get('/encargos')).cuerpo).toMatchObject([{ id: 2, senaCentavos: 1500 }]);
});

test('the orders as a sheet', async () => {
  const { db, dueno, anotar, ponerEn } = await ferreteria();
  producto(db, 'Canilla monocomando');
  await anotar({ producto_id: 1, sena_centavos: 150_050, cantidad: '2', llega: '2026-04-10' });
  await anotar({ cliente: 'Beto Ruiz' });
  await ponerEn(1, 'llego');
  const [hoja] = exportarEncargos(db, true);
  // The first row holds the headings. Joining each value to its heading lets a failure name the
  // column.
  const [titulos = [], ...renglones] = hoja?.filas ?? [];
  // The article's name stands in for the description when there is one. The deposit goes from
  // centavos to pesos, 150,050 to 1500.5, and the last change is at 17:00 because two orders moved
  // the clock two hours from 15:00.
  expect(renglones.map((r) => Object.fromEntries(titulos.map((t, i) => [t, r[i]])))).toEqual([
    {
      Anotado: '2026-03-31T15:00:00.000Z',
      Cliente: 'CARLA NÚÑEZ',
      Teléfono: null,
      'Qué pidió': 'Canilla monocomando',
      Cantidad: '2',
      Proveedor: null,
      Llega: '2026-04-10',
      Seña: 1500.5,
      Estado: 'Llegó: avisar',
      'Último cambio': '2026-03-31T17:00:00.000Z',
      Notas: null,
    },
    expect.objectContaining({
      'Qué pidió': 'Canilla como la de la foto',
      Seña: null,
      Estado: 'Falta pedirlo',
    }),
  ]);
  const descarga = await dueno.get('/encargos/exportar?cerrados=1');
  // The day in the name comes from the test's clock.
  expect(descarga.encabezados.get('content-disposition')).toContain('Encargos%2031-03-2026.xlsx');
});

test('who may see and write down orders', async () => {
  const { dueno, empleado, anotar } = await ferreteria();
  await anotar();
  const mira = await empleado({ encargos: 'ver' });
  // Being able to sell gives no right to see the orders.
  const cajero = await empleado({ ventas: 'editar' }, 'Carla Paz');
  expect((await mira.get('/encargos/1')).estado).toBe(200);
  // The requests run one after another while the list is being built. An empty change is refused
  // too, so the permission is asked for before the body matters.
  for (const [respuesta, que] of [
    [await cajero.get('/encargos'), 'ver los encargos'],
    [await cajero.get('/encargos/exportar'), 'ver los encargos'],
    [await mira.patch('/encargos/1', {}), 'anotar encargos'],
    [await mira.post('/encargos/1/estado', { estado: 'llego' }), 'anotar encargos'],
    [await mira.post('/encargos/1/borrar'), 'anotar encargos'],
  ] as const) {
    expect(respuesta.cuerpo.error?.mensaje).toBe(`No tenés permiso para ${que}.`);
  }
  // With the feature off, not even the owner gets in.
  await dueno.put('/comercio/funciones', { funcion: 'encargos', usar: false });
  expect((await dueno.get('/encargos')).cuerpo.error.mensaje).toBe('Esa pantalla no está disponible.');
});
