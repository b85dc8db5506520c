/*
 * These tests drive the prospects feature mostly through HTTP calls on a test dealership, covering
 * matching, saving with undo, and list order. The tests depend on creation order: units and
 * prospects get ids from 1 upwards, and the expected arrays name those ids. In the matching test
 * each search also saves a prospect, so later counts include the earlier ones.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba, bien, rechazo } from '#pruebas/rodados.ts';
import { guardarInteresado } from './interesados.ts';

test('a prospect meets the available units that suit', async () => {
  const { dueno, unidad, cotizar, leer } = await agenciaDePrueba();
  await unidad({
    marca: 'Citroen',
    modelo: 'C3',
    version: 'Live 1.2',
    anio: 2020,
    precioCentavos: 550,
    ingreso: '2026-02-22',
  });
  // A quad answers a search for "moto", because a searched type can cover several unit types.
  await unidad({ tipo: 'cuatriciclo', precioCentavos: 551, ingreso: '2026-02-23' });
  await unidad({ tipo: 'otro', moneda: 'USD', precioCentavos: 1 });
  await unidad({ estado: 'preparacion', precioCentavos: 1 });
  const sirven = async (busca: object) =>
    bien(await dueno.post('/interesados', { nombre: 'Leo', ...busca })).coincidencias.map(
      (c: { unidadId: number }) => c.unidadId,
    );

  expect(await sirven({ tipo: 'moto', proximoContacto: '2026-03-02' })).toEqual([2]);
  expect(await sirven({ marca: 'citroën', modelo: 'c3 live', anioDesde: 2020 })).toEqual([1]);
  // Both saved prospects have a match, but only unit 2 counts as new: unit 1 came in a day
  // earlier, just outside the week.
  expect(await leer('/rodados/resumen')).toMatchObject({ interesadosHoy: 1, coincidenciasNuevas: 1 });
  expect(await leer('/unidades?aviso=buscadas')).toHaveLength(1);
  expect(await sirven({ anioDesde: 2021 })).toEqual([]);
  expect(await sirven({ estado: 'perdido' })).toEqual([]);
  // A budget of 500 reaches 550, so unit 1 fits and unit 2, at 551, doesn't. Unit 3 is in dollars
  // and has no rate yet, so its price counts as 0.
  expect(await sirven({ presupuestoCentavos: 500 })).toEqual([3, 1]);
  await cotizar(1000);
  // At a rate of 1000, unit 3's single dollar cent becomes 1000 in pesos, over the 550 ceiling.
  expect(await sirven({ presupuestoCentavos: 500 })).toEqual([1]);
  expect((await leer('/unidades/1/interesados')).map((i: { busca: string }) => i.busca)).toEqual([
    'Cualquier unidad',
    'Cualquier unidad',
    'CITROËN C3 LIVE desde 2020',
  ]);
});

test('saving is lenient, keeps what it leaves out, and is undone', async () => {
  const { dueno, anotado, deshacer, leer } = await agenciaDePrueba();
  const raro = {
    tipo: 'constructor',
    estado: 'x',
    origen: 'x',
    anioDesde: 1e300,
    proximoContacto: '2026-02-30',
    clienteId: -1,
  };
  const anotada = await dueno.post('/interesados', {
    nombre: 'lía  paz',
    telefono: '341',
    entregaUsado: 1,
    ...raro,
  });
  expect(anotada.cuerpo).toMatchObject({
    nombre: 'LÍA PAZ',
    tipo: null,
    estado: 'nuevo',
    origen: 'otro',
    anioDesde: null,
    proximoContacto: null,
  });
  // A null name means "not sent" and keeps the stored one, while the blank name below is refused.
  const visita = await dueno.put('/interesados/1', { estado: 'visito', nombre: null });
  expect(visita.cuerpo).toEqual({ ...anotada.cuerpo, estado: 'visito' });
  expect(anotado()).toBe('LÍA PAZ: vino a ver');

  // Ids 0 and "nueva" must end in not found, never in a new prospect.
  for (const [id, datos, respuesta] of [
    [1, { nombre: '' }, '400 Escribí el nombre.'],
    [1, { presupuestoCentavos: 1e13 + 1 }, '400 Revisá el presupuesto.'],
    [1, { clienteId: 99 }, '404 No encontramos ese cliente.'],
    [0, { nombre: 'Otra' }, '404 No encontramos ese interesado.'],
    ['nueva', { nombre: 'Otra' }, '404 No encontramos ese interesado.'],
  ] as const) {
    expect(rechazo(await dueno.put(`/interesados/${id}`, datos))).toBe(respuesta);
  }
  await deshacer(visita);
  expect(await leer('/interesados')).toEqual([anotada.cuerpo]);
  await deshacer(anotada);
  expect(await leer('/interesados?todos=1')).toEqual([]);
});

test('whom to call comes first, and the search reaches beyond the list’s end', async () => {
  const { db, dueno, leer } = await agenciaDePrueba();
  const anotar = (datos: Record<string, unknown>) => guardarInteresado(db, null, datos, dueno.id);
  anotar({ nombre: 'Último', marca: 'Peugeot' });
  // With 500 dated prospects, the undated one sorts last and falls off the list, yet the search
  // still finds it.
  for (let i = 0; i < 500; i++)
    anotar({ nombre: `Otro ${i}`, proximoContacto: i === 7 ? '2026-03-01' : '2026-04-01' });
  const lista = await leer('/interesados');
  expect([lista.length, lista[0].nombre, lista.at(-1).proximoContacto]).toEqual([
    500,
    'OTRO 7',
    '2026-04-01',
  ]);
  expect(await leer('/interesados?q=ultimo')).toMatchObject([{ marca: 'PEUGEOT' }]);
});
