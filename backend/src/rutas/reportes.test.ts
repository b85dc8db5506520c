/*
 * Checks the report routes at their edges: which periods and months are accepted, how the
 * accountant's switch and the sellers' goals are stored, and which right opens which route.
 * Refusals are compared as a status and message in one string, so a wrong reason fails as surely
 * as a wrong status. Where a refusal must leave no trace, a snapshot of the database is compared
 * before and after.
 */
import { expect, test } from 'vitest';
import { descargada } from '#pruebas/planillas.ts';
import { comercioDePrueba, type Respuesta } from '#pruebas/servidor.ts';
import { foto } from '#pruebas/ventas.ts';

/**
 * Gives '400 Elegí el mes.' for a refusal and plain '200' for a success, where the trim drops the
 * space left by the empty message. The optional chaining allows for a null body.
 */
const dice = ({ estado, cuerpo }: Respuesta) => `${estado} ${cuerpo?.error?.mensaje ?? ''}`.trim();

test('a period is two instants, or it is refused', async () => {
  const { dueno } = await comercioDePrueba();
  // A bare plus sign in a query is read as a space, so it is written `%2B`. The 30th of February
  // has the right shape but doesn't exist, and must be refused instead of rolling over into March.
  const malos = [
    '',
    'ayer',
    '2026-02-30',
    '2026-02-30T10:00Z',
    '2026-03-01T25:00',
    '1899-12-31',
    '%2B012026-03-01',
  ];
  // The first two are within range as written but not once converted: midnight at +03:00 is 21:00
  // UTC on 1899-12-31, and 23:00 at -03:00 falls in the year 10000. The third repeats both
  // parameters, so that neither is a single value.
  malos.push(
    '1900-01-01T00:00%2B03:00',
    '9999-12-31T23:00-03:00',
    '2026-03-01&desde=2026-03-02&hasta=2026-03-02',
  );
  for (const ruta of ['', '/indicadores', '/vendedores', '/exportar']) {
    const pedir = async (query: string) => dice(await dueno.get(`/reportes${ruta}?${query}`));
    // The ten bad values are tried at each end of the period, with a good date at the other. With
    // the empty query that makes 21 requests per route.
    for (const query of [
      '',
      ...malos.flatMap((m) => [`desde=${m}&hasta=2026-04-01`, `desde=2026-03-01&hasta=${m}`]),
    ]) {
      expect(await pedir(query), `${ruta} ${query}`).toBe('400 Elegí el período.');
    }
    expect(await pedir('desde=1900-01-01&hasta=9999-12-31T23:59:59.999Z')).toBe('200');
    // A period whose end comes before its start is accepted.
    expect(await pedir('desde=2026-04-01&hasta=2026-03-01')).toBe('200');
  }
  // A date alone is midnight UTC, and a time with an offset is converted, so 00:00 at -03:00 comes
  // back as 03:00 UTC. The average ticket with no sales is 0, not the result of a division by
  // zero.
  expect((await dueno.get('/reportes?desde=2026-03-01&hasta=2026-03-02T00:00-03:00')).cuerpo).toMatchObject({
    desde: '2026-03-01T00:00:00.000Z',
    hasta: '2026-03-02T03:00:00.000Z',
    ventas: 0,
    ticketPromedioCentavos: 0,
    porDia: [],
    porTalle: null,
    unidades: null,
  });
});

test('the accountant’s file is named after its month, and its switch takes only a true', async () => {
  const comercio = await comercioDePrueba();
  const { dueno } = comercio;
  // The month needs two digits, must exist and may be given once. 1999-12 and 2201-01 are well
  // formed but outside the accepted years.
  for (const mes of ['', '2026-13', '2026-3', '1999-12', '2201-01', '2026-03&mes=2026-04']) {
    expect(dice(await dueno.get(`/reportes/contador?mes=${mes}`)), mes).toBe('400 Elegí el mes.');
  }
  expect((await descargada(comercio, '/reportes/contador?mes=2024-02')).nombre).toBe(
    'Para el contador - febrero 2024.xlsx',
  );
  const guardar = async (sinFactura: unknown) =>
    (await dueno.put('/reportes/contador/ajuste', { sinFactura })).cuerpo;
  // The array is evaluated in order: the initial value, then a real true, then the text 'true',
  // which doesn't keep the switch on but stores false.
  expect([
    (await dueno.get('/reportes/contador/ajuste')).cuerpo,
    await guardar(true),
    await guardar('true'),
  ]).toEqual([false, true, false].map((sinFactura) => ({ sinFactura })));
});

test('a commission and a goal are numbers within their limits, or nothing changes', async () => {
  const { db, dueno, empleado } = await comercioDePrueba();
  const beto = await empleado({}, 'Abel Ruiz');
  const poner = (datos: object, id: unknown = beto.id) =>
    dueno.put(`/reportes/vendedores/metas/${id}`, datos);
  // A number written as text is accepted. The percentage is rounded to two decimals, 3.125 to
  // 3.13, and the goal to whole cents, 1000.5 to 1001.
  const puesta = await poner({ comisionPorcentaje: '3.125', objetivoCentavos: 1000.5 });
  expect([puesta.cambio, puesta.cuerpo]).toEqual([
    null,
    [
      { usuarioId: dueno.id, nombre: 'ANA GÓMEZ', esDueno: true, comisionPorcentaje: 0, objetivoCentavos: 0 },
      {
        usuarioId: beto.id,
        nombre: 'ABEL RUIZ',
        esDueno: false,
        comisionPorcentaje: 3.13,
        objetivoCentavos: 1001,
      },
    ],
  ]);
  expect((await beto.get('/reportes/mi-mes')).cuerpo).toMatchObject({
    netoCentavos: 0,
    objetivoCentavos: 1001,
  });

  const antes = foto(db);
  // A plain `Number()` would turn true into 1, `[3]` into 3 and `[]` into 0, so these prove that
  // the type is checked before the value.
  for (const malo of [-1, 'dos', true, [3], [], {}, 1e11 + 1]) {
    expect([
      dice(await poner({ comisionPorcentaje: malo })),
      dice(await poner({ objetivoCentavos: malo })),
    ]).toEqual(['400 Revisá el porcentaje de comisión.', '400 Revisá el objetivo del mes.']);
  }
  // The percentage has its own ceiling of 100, far below the one for the goal.
  expect((await poner({ comisionPorcentaje: 100.01 })).estado).toBe(400);
  for (const id of [0, 'x', 99]) expect(dice(await poner({}, id))).toBe('404 No encontramos ese usuario.');
  expect(foto(db)).toBe(antes);

  // Null is accepted where the values above were refused. With the goal left out as well, the
  // seller has no month to show and the body is null.
  await poner({ comisionPorcentaje: null });
  expect((await beto.get('/reportes/mi-mes')).cuerpo).toBeNull();
});

test('seeing the reports, setting the accountant’s switch and setting goals are three rights', async () => {
  const { empleado, nadie } = await comercioDePrueba();
  const [mira, jefe] = [
    await empleado({ reportes: 'ver' }),
    await empleado({ usuarios: 'editar' }, 'Caro Gil'),
  ];
  for (const ruta of [
    '',
    '/indicadores',
    '/vendedores',
    '/vendedores/metas',
    '/exportar',
    '/contador',
    '/contador/ajuste',
  ]) {
    // One query carries the parameters of all these routes, and each reads the ones it needs.
    const camino = `/reportes${ruta}?desde=2026-03-01&hasta=2026-04-01&mes=2026-03`;
    expect([dice(await mira.get(camino)), dice(await jefe.get(camino))]).toEqual([
      '200',
      '403 No tenés permiso para ver los reportes.',
    ]);
  }
  const meta = `/reportes/vendedores/metas/${mira.id}`;
  // The three requests run together, but `Promise.all` keeps their order, so the answers line up
  // with the expected list.
  const respuestas = [mira.put('/reportes/contador/ajuste', {}), mira.put(meta, {}), jefe.put(meta, {})];
  expect((await Promise.all(respuestas)).map(dice)).toEqual([
    '403 No tenés permiso para cambiar qué incluye el archivo para el contador.',
    '403 No tenés permiso para poner comisiones y objetivos.',
    '200',
  ]);
  // An employee with no report rights could read this route in the test above, but without a
  // session it is refused.
  expect((await nadie.get('/reportes/mi-mes')).estado).toBe(401);
});
