/*
 * Sends odd values to the dealership's routes and checks that they end in a default or a clean
 * refusal. A table of writes supplies a good body and the further fields of each; the test swaps
 * in one odd value at a time, inside a transaction that is rolled back. Lists and ids get the same
 * treatment through the query and the path.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba, rechazo } from '#pruebas/rodados.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { columna, sql } from '../db/sql.ts';

test('another kind of business has none of it', async () => {
  const { dueno } = await comercioDePrueba('kiosco');
  for (const camino of [
    'unidades',
    'operaciones',
    'rodados/config',
    'interesados',
    'tramites',
    'financiacion/planes',
  ]) {
    // The owner is the one asking, so the 404 comes from the kind of business and not from a
    // missing permission.
    expect(rechazo(await dueno.get(`/${camino}`))).toBe('404 Esa pantalla no está disponible.');
  }
});

/**
 * These reach different slips: 1e300 and 2 ** 60 are beyond exact integers, and 'constructor'
 * exists on plain objects, so a careless lookup by key would find something.
 */
const RAROS = [null, { a: 1 }, [[]], 1e300, 2 ** 60, -1, 'constructor', true];
const PAGO = { medio: 'efectivo', moneda: 'USD', importeCentavos: 1, cotizacion: 10 };
const AUTO = { marca: 'A', modelo: 'B', dominio: 'BBB222' };

/** For each write, a body that is accepted and the other fields that it reads. */
const ESCRITURAS = [
  [
    'put',
    '/unidades/1',
    AUTO,
    'tipo anio km puertas origen origenClienteId origenProveedorId costoCentavos precioMinimoCentavos ingreso papeles',
  ],
  ['post', '/unidades/1/estado', { estado: 'baja' }, 'detalle'],
  ['post', '/unidades/1/gastos', { detalle: 'x', importeCentavos: 1 }, 'moneda fecha deCaja'],
  ['put', '/unidades/1/consignacion', { comisionTipo: 'fija', comisionValor: 1 }, 'vence'],
  [
    'post',
    '/operaciones',
    { unidadId: 1, clienteId: 1 },
    'comprador moneda precioCentavos creditoTerceroCentavos reservaHasta tomas sena',
  ],
  ['post', '/operaciones/1/pagos', PAGO, 'tipo'],
  ['post', '/operaciones/1/tomas', { ...AUTO, valorCentavos: 1 }, 'origenNombre precioCentavos'],
  ['put', '/operaciones/1/condiciones', {}, 'precioCentavos gastosTransferenciaCentavos gastosACargo notas'],
  ['post', '/operaciones/1/reserva', { hasta: '2026-04-01' }, ''],
  ['post', '/operaciones/1/boleto', { comprador: { documento: '1' } }, 'fecha'],
  ['post', '/operaciones/2/entrega', { conSaldo: true }, 'fecha km llaves detalle'],
  ['post', '/operaciones/1/anular', { motivo: 'x' }, 'pagos tomas'],
  [
    'post',
    '/financiacion/planes',
    { operacionId: 1, cuotas: 2, primerVencimiento: '2026-04-01', garantia: 'pagares' },
    'capitalCentavos frecuencia metodo tasa moraDiaria pagaresCantidad',
  ],
  ['post', '/financiacion/planes/1/cobrar', PAGO, 'moraCentavos'],
  [
    'post',
    '/financiacion/planes/1/cancelar',
    { moneda: 'USD', cotizacion: 10 },
    'importeCentavos moraCentavos',
  ],
  ['put', '/financiacion/planes/1/garantia', { garantia: 'pagares' }, 'pagaresCantidad garantiaLiberada'],
  ['put', '/financiacion/config', {}, 'moraDiaria diasAviso'],
  ['post', '/financiacion/avisos', { cuotas: RAROS.concat(1) }, ''],
  [
    'post',
    '/interesados',
    { nombre: 'x' },
    'clienteId tipo anioDesde presupuestoCentavos estado origen entregaUsado',
  ],
  ['put', '/tramites/1', {}, 'pasos prenda costoGestorCentavos gastosCentavos terminado'],
  ['put', '/tramites/feriados', { feriados: RAROS }, ''],
  ['put', '/rodados/cotizacion', { valor: 1 }, ''],
  ['put', '/rodados/textos', {}, 'boleto'],
] as const;

test('whatever a field or a query holds, it is a default or a refusal that writes nothing', async () => {
  const { db, dueno, unidad, operacion, firmar, plan } = await agenciaDePrueba();
  // The paths in `ESCRITURAS` name rows by number, so this order matters: the second operation is
  // the signed one, with a plan and paperwork, while the first stays unsigned.
  await unidad({ origen: 'consignacion' });
  await operacion();
  await firmar(await operacion());
  await plan({ operacionId: 2 });
  await dueno.post('/tramites/operacion/2');

  const TABLAS = [
    'unidades',
    'unidad_gastos',
    'operaciones',
    'operacion_pagos',
    'plan_pagos',
    'interesados',
    'tramites',
  ];
  // The full contents as one string, with the settings, the audit trail and the cash registers
  // added, so a stray write in those shows too.
  const estado = () =>
    JSON.stringify(
      [...TABLAS, 'ajustes', 'auditoria', 'cajas'].map((t) => db.prepare(`SELECT * FROM ${t}`).all()),
    );
  // Asks SQLite which columns are declared INTEGER, so a column added later is covered without
  // touching the test.
  const enteros = (tabla: string) =>
    columna<string>(db, sql`SELECT name FROM pragma_table_info(${tabla}) WHERE type = 'INTEGER'`);
  // Finds rows with an integer column beyond 9e15, just under 2^53, where JavaScript stops being
  // exact. The column list joins with commas, and `MAX` with several arguments compares within the
  // row. It gives NULL if one argument is NULL, hence the `IFNULL`.
  const noEnteros = TABLAS.map((t) =>
    db.prepare(`SELECT * FROM ${t} WHERE MAX(${enteros(t).map((c) => `IFNULL(ABS(${c}), 0)`)}) > 9e15`),
  );
  const antes = estado();

  for (const [metodo, camino, bueno, otros] of ESCRITURAS) {
    // One body per field and odd value: the unit's state has two fields and there are eight
    // values, so 16 bodies. An empty list of other fields splits into one empty name, which adds a
    // field called ''.
    const raros = [...Object.keys(bueno), ...otros.split(' ')].flatMap((campo) =>
      RAROS.map((raro) => ({ [campo]: raro })),
    );
    // The leading null spreads to nothing and sends the good body alone. It must succeed, or the
    // refusals that follow would prove nothing about the odd field.
    for (const raro of [null, ...raros]) {
      db.exec('BEGIN');
      const respuesta = await dueno[metodo](camino, { ...bueno, ...raro });
      const caso = `${camino} ${JSON.stringify(raro)}`;
      expect(respuesta.estado, caso).toBeLessThan(raro ? 500 : 300);
      // Compared while the transaction is still open, since after the rollback a half-done write
      // could no longer be seen.
      if (respuesta.estado >= 400) expect(estado(), caso).toBe(antes);
      expect(
        noEnteros.flatMap((consulta) => consulta.all()),
        caso,
      ).toEqual([]);
      // Takes back what an accepted body wrote, so each case starts from the same rows and `antes`
      // stays valid.
      db.exec('ROLLBACK');
    }
  }

  // Repeated and nested parameters arrive as lists or objects instead of text, `%00` is a null
  // character, and 400 nines overflow to Infinity as a number.
  const consultas = [
    'q=a&q=b&estado=x&estado=y&tipo[a]=1&desde=1&desde=2',
    'estado=constructor&orden=__proto__&q=%00',
    `q=${'9'.repeat(400)}`,
  ];
  for (const lista of ['unidades', 'operaciones', 'interesados', 'financiacion/planes']) {
    for (const consulta of consultas) expect((await dueno.get(`/${lista}?${consulta}`)).estado).toBe(200);
    // 1e999 is Infinity once converted and 0 belongs to no row, so both must end as not found,
    // like a word.
    for (const id of ['1e999', 'constructor', '0'])
      expect((await dueno.get(`/${lista}/${id}`)).estado).toBe(404);
  }
});
