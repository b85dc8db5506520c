/*
 * Exercises the shop's own settings over HTTP: its profile, price rounding, minimum margin, card
 * instalments and the features it uses. The usual pattern is to save, look at the answer, and read
 * again to prove what was really kept, above all after a refusal. Defaults come from the kind of
 * shop until the owner chooses. The last test sets apart three kinds of user: one who sells, one
 * who may look at the configuration and one who may edit it.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';

/**
 * The profile in the form it is stored, so tests can send messier input and compare the result
 * with this.
 */
const COMPLETO = {
  nombre: 'Kiosco La Esquina',
  cuit: '20-12345678-6',
  condicionIva: 'Monotributo',
  domicilio: 'San Martín 450, Rosario',
  telefono: '341 555-0101',
};

const leer = async (persona: Persona) => (await persona.get('/comercio')).cuerpo.comercio;
test('the profile changes field by field, and a change can be undone', async () => {
  const { dueno } = await comercioDePrueba();
  expect((await dueno.get('/comercio')).cuerpo).toEqual({
    comercio: {
      nombre: 'Kiosco La Esquina',
      cuit: null,
      condicionIva: null,
      domicilio: null,
      telefono: null,
    },
    condicionesIva: ['Monotributo', 'Responsable inscripto', 'Exento'],
  });

  // The tax number is sent with spaces and comes back with hyphens. The phone goes in a second
  // request by itself, which must leave the other fields alone; its extra spaces are trimmed and
  // squeezed into one.
  await dueno.patch('/comercio', { ...COMPLETO, cuit: '20 12345678 6', telefono: null });
  await dueno.patch('/comercio', { telefono: '  341   555-0101 ' });
  expect(await leer(dueno)).toEqual(COMPLETO);

  // An empty text, a lone space and null all end up as null, so a cleared field has a single
  // stored form.
  const vaciado = { nombre: 'Lo de Ana', cuit: '', condicionIva: null, domicilio: ' ', telefono: null };
  const { cuerpo, cambio } = await dueno.patch('/comercio', vaciado);
  expect(cuerpo).toEqual({ ...vaciado, cuit: null, domicilio: null });
  expect(await leer(dueno)).toEqual(cuerpo);

  // One undo brings back all five fields, because they were changed in one request.
  await dueno.deshacer(cambio);
  expect(await leer(dueno)).toEqual(COMPLETO);
  const { cuerpo: actividad } = await dueno.get('/actividad');
  expect(actividad[0].descripcion).toBe('Deshizo: Cambió los datos del comercio');
});

test('a refused save says what is wrong and changes nothing', async () => {
  const { dueno } = await comercioDePrueba();
  await dueno.patch('/comercio', COMPLETO);
  const sinNombre = { mensaje: 'Escribí el nombre del comercio.' };
  // The message counts the digits found, so the rows below with 10 and 12 share its wording.
  const sobraOFalta = (cuantos: number) => ({
    mensaje: `El CUIT tiene 11 números y acá hay ${cuantos}.`,
    comoSeguir: 'Revisá que no falte ni sobre ninguno.',
  });
  // One case per rule: a name too short, a tax number with 10 or 12 digits, one with 11 whose last
  // digit fails the check (6 would be right for those first ten), and a tax condition that differs
  // from the list in its capital letter.
  const casos = [
    [{ nombre: ' ' }, sinNombre],
    [{ nombre: 'K' }, sinNombre],
    [{ cuit: '20-1234567-6' }, sobraOFalta(10)],
    [{ cuit: '201234567866' }, sobraOFalta(12)],
    [
      { cuit: '20-12345678-5' },
      {
        mensaje: 'Ese CUIT no es válido.',
        comoSeguir: 'Revisalo en tu constancia de ARCA: puede haber un número cambiado.',
      },
    ],
    [{ condicionIva: 'monotributo' }, { mensaje: 'Elegí la condición frente al IVA de la lista.' }],
  ] as const;
  for (const [cambios, error] of casos) {
    // A valid phone travels with each bad field. If saving were done field by field it would stay
    // as `0`, and the last comparison would catch it.
    const { estado, cuerpo } = await dueno.patch('/comercio', { telefono: '0', ...cambios });
    expect([estado, cuerpo.error]).toEqual([400, error]);
  }
  expect(await leer(dueno)).toEqual(COMPLETO);
});

// The kind of shop, its starting rounding and its starting minimum margin.
test.each<[Rubro, string, number]>([
  ['kiosco', 'peso', 20],
  ['ferreteria', 'diez', 20],
  ['distribuidora', 'diez', 10],
])(
  'a %s rounds to "%s" and wants to earn %d % until its owner chooses',
  async (rubro, redondeo, porcentaje) => {
    const { dueno } = await comercioDePrueba(rubro);
    // Joins both answers in one object, so a single comparison covers the two settings.
    const ajustes = async () => ({
      ...(await dueno.get('/comercio/redondeo')).cuerpo,
      ...(await dueno.get('/comercio/margen-minimo')).cuerpo,
    });
    expect(await ajustes()).toEqual({ redondeo, porcentaje });

    // A distribuidora would start with 10 %; the owner's choice holds, even one equal to the general 20 %.
    expect((await dueno.put('/comercio/redondeo', { redondeo: 'cincuenta' })).cuerpo).toEqual({
      redondeo: 'cincuenta',
    });
    expect((await dueno.put('/comercio/margen-minimo', { porcentaje: 20 })).cuerpo).toEqual({
      porcentaje: 20,
    });
    // Changing the kind of shop must not bring that kind's defaults over what the owner has
    // already chosen.
    await dueno.post('/rubro', { rubro: 'distribuidora' });
    expect(await ajustes()).toEqual({ redondeo: 'cincuenta', porcentaje: 20 });
  },
);

test('only a rounding of the list and a margin from 0 to 95 % are taken', async () => {
  const { dueno } = await comercioDePrueba();
  // A text as a screen might show it, a name every object inherits, an empty text and nothing at
  // all. `toString` would pass a check that merely looked the value up in a plain object.
  for (const redondeo of ['A $ 10', 'toString', '', undefined]) {
    const { estado, cuerpo } = await dueno.put('/comercio/redondeo', { redondeo });
    expect([estado, cuerpo.error?.mensaje]).toEqual([400, 'Elegí cómo redondear los precios.']);
  }
  // 95.06 is refused while 95.04 further down is taken as 95, as happens when the value is rounded
  // to one decimal before the limit is applied: 95.1 is over, 95.0 is not.
  for (const porcentaje of [95.06, -1, '', null, 'mucho']) {
    const { estado, cuerpo } = await dueno.put('/comercio/margen-minimo', { porcentaje });
    expect([porcentaje, estado, cuerpo.error]).toEqual([
      porcentaje,
      400,
      { mensaje: 'Revisá el porcentaje.', comoSeguir: 'Entre 0 y 95 %.' },
    ]);
  }
  // After all those refusals the starting values are still in place.
  expect((await dueno.get('/comercio/redondeo')).cuerpo).toEqual({ redondeo: 'peso' });
  expect((await dueno.get('/comercio/margen-minimo')).cuerpo).toEqual({ porcentaje: 20 });

  expect((await dueno.put('/comercio/margen-minimo', { porcentaje: 95.04 })).cuerpo).toEqual({
    porcentaje: 95,
  });
});

test('the card instalments are kept in order, rounded, and six at most', async () => {
  const { dueno } = await comercioDePrueba();
  const plan = (cuotas: unknown, recargo: unknown) => ({ cuotas, recargo });
  // What a new shop starts with: three instalments without surcharge and six at 15 %.
  const sembradas = [plan(3, 0), plan(6, 15)];
  expect((await dueno.get('/comercio/cuotas')).cuerpo).toEqual(sembradas);

  // An empty surcharge is a forgotten one: taken as 0 %, the shop would pay for it.
  for (const malas of [
    [plan(40, 10)],
    [plan(12, '')],
    [plan(12, null)],
    [plan(1, 0), plan(3, 300.1), 'tres'],
  ]) {
    // None of these lists holds a usable plan: 40 is over 36, 1 is under 2, 300.1 is over 300, and
    // `tres` is no plan at all. The whole list is refused.
    const { estado, cuerpo } = await dueno.put('/comercio/cuotas', malas);
    expect([estado, cuerpo.error?.mensaje]).toEqual([
      400,
      'Revisá las cuotas: entre 2 y 36, con un recargo de 0 a 300 %.',
    ]);
  }
  expect((await dueno.get('/comercio/cuotas')).cuerpo).toEqual(sembradas);

  // What is sent, next to what is kept. When some plans are good, the bad one (40 instalments) is
  // dropped without an error. Texts with a decimal comma are understood, 30.25 rounds to 30.3, and
  // the order is by number of instalments.
  const casos = [
    [
      [plan(12, 30.25), plan('6', '15,5'), plan(3, 0), plan(40, 1)],
      [plan(3, 0), plan(6, 15.5), plan(12, 30.3)],
    ],
    [[9, 8, 7, 6, 5, 4, 3, 2].map((n) => plan(n, n)), [2, 3, 4, 5, 6, 7].map((n) => plan(n, n))],
    [[], []],
  ];
  for (const [enviadas, guardadas] of casos) {
    expect((await dueno.put('/comercio/cuotas', enviadas)).cuerpo).toEqual(guardadas);
    expect((await dueno.get('/comercio/cuotas')).cuerpo).toEqual(guardadas);
  }
});

test('the owner switches features off and on, with what depends on them', async () => {
  const { dueno, empleado } = await comercioDePrueba('distribuidora');
  const cambiar = (funcion: string, usar: unknown) => dueno.put('/comercio/funciones', { funcion, usar });
  const apagadas = async () => {
    // What the owner switched off and what went off as a result are kept as separate lists.
    const { apagadas, porDependencia } = (await dueno.get('/comercio/funciones')).cuerpo;
    return [apagadas, porDependencia];
  };
  const dependientes = ['pedidos', 'reparto', 'preventistas'];

  // Current accounts are the one feature switched off by hand; the other three follow because they
  // depend on it, and so vanish from the context that the screens read.
  const apagar = await cambiar('cuenta_corriente', false);
  expect(apagar.cuerpo).toMatchObject({ apagadas: ['cuenta_corriente'], porDependencia: dependientes });
  expect((await dueno.get('/contexto')).cuerpo.funciones).not.toContain('pedidos');

  // "pedidos" isn't off by itself, so there is nothing to switch on, nor to undo.
  expect(await cambiar('pedidos', true)).toMatchObject({ cuerpo: apagar.cuerpo, cambio: null });

  // The dependents were never switched off themselves, so undoing the single change brings all
  // four back.
  await dueno.deshacer(apagar.cambio);
  expect(await apagadas()).toEqual([[], []]);

  // None of these can be switched by the owner; the request is refused as bad input.
  for (const funcion of ['nucleo', 'mascotas', 'toString']) {
    expect((await cambiar(funcion, false)).estado).toBe(400);
  }
  // The right to edit the configuration isn't enough here: features are for the owner alone, so
  // the refusal has its own message instead of naming a missing permission.
  const encargado = await empleado({ configuracion: 'editar' });
  expect(await encargado.put('/comercio/funciones', { funcion: 'cheques', usar: false })).toMatchObject({
    estado: 403,
    cuerpo: { error: { mensaje: 'Esto lo elige el dueño del comercio.' } },
  });
  // Still empty: neither the bad names nor the refused employee changed anything.
  expect(await apagadas()).toEqual([[], []]);
});

test('who may see and change what', async () => {
  const { nadie, empleado } = await comercioDePrueba();
  const cajero = await empleado({ ventas: 'editar' }, 'Beto Ruiz');
  const mira = await empleado({ configuracion: 'ver' }, 'Carla Paz');
  const encargado = await empleado({ configuracion: 'editar' }, 'Dora Sosa');

  // The till needs these three whoever sells.
  for (const camino of ['redondeo', 'cuotas', 'margen-minimo']) {
    expect((await cajero.get(`/comercio/${camino}`)).estado).toBe(200);
    // Without a session the answer is 401; the refusals further down, for users who are known but
    // lack the permission, are 403.
    expect((await nadie.get(`/comercio/${camino}`)).estado).toBe(401);
  }
  for (const [camino, que] of [
    ['/comercio', 'ver los datos del comercio'],
    ['/comercio/funciones', 'ver la configuración'],
  ] as const) {
    // Looking at the configuration opens both pages, while the right to sell, even to edit sales,
    // opens neither.
    expect((await mira.get(camino)).estado).toBe(200);
    const { estado, cuerpo } = await cajero.get(camino);
    expect([estado, cuerpo.error?.mensaje]).toEqual([403, `No tenés permiso para ${que}.`]);
  }
  // Every row is sent twice with the same valid body, first by the user who may just look and then
  // by the one who may edit. The second answer of 200 shows that the 403 came from the permission
  // and not from the data.
  for (const [metodo, camino, cuerpo, que] of [
    ['patch', '/comercio', { telefono: '1' }, 'cambiar los datos del comercio'],
    ['put', '/comercio/redondeo', { redondeo: 'cien' }, 'cambiar el redondeo de precios'],
    ['put', '/comercio/cuotas', [], 'cambiar las cuotas'],
    ['put', '/comercio/margen-minimo', { porcentaje: 30 }, 'cambiar la ganancia mínima'],
  ] as const) {
    const negado = await mira[metodo](camino, cuerpo);
    expect([negado.estado, negado.cuerpo.error?.mensaje]).toEqual([403, `No tenés permiso para ${que}.`]);
    expect((await encargado[metodo](camino, cuerpo)).estado).toBe(200);
  }
});
