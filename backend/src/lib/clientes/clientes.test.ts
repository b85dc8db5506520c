/*
 * Runs the customer code against real tables: searching and ordering, saving and clearing fields,
 * switching off, undoing and reviewing. A test takes a database of its own from `baseConDueno`,
 * fills it through `agregar` or plain SQL, and then reads it back through `listarClientes` or
 * `obtenerCliente`. Refusals are compared by the text the user would read, so rewording a message
 * breaks its row here. `bajaCliente` returns the id of its change, and for other actions
 * `ultimoCambio` finds it; that id is what `deshacer` takes.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, ultimoCambio } from '#pruebas/catalogo.ts';
import { movimiento } from '#pruebas/clientes.ts';
import { rechazo } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, ejecutar, sql } from '../../db/sql.ts';
import { deshacer, listarActividad } from '../nucleo/auditoria.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { clientesCelularSinRevisar, listarClientes, obtenerCliente } from './ficha.ts';
import { bajaCliente, cambiarCliente, guardarCliente, marcarClienteRevisado } from './guardar.ts';

/**
 * Passing null as the id makes a new customer. `datos` is spread after the name, so a row such as
 * { nombre: ' Al ' } replaces the valid name it was given.
 */
const agregar = (db: Base, nombre: string, datos: Campos = {}) =>
  guardarCliente(db, null, { nombre, ...datos }, AUTOR);

/**
 * Months count from zero, so the 2 is March: dia(5) is 2026-03-05 at midnight UTC, whatever the
 * time zone of the machine.
 */
const dia = (n: number) => new Date(Date.UTC(2026, 2, n));

// The customers get their ids in this order, from 1, and overlap on purpose: 1045 is in one's
// name, begins another's number and sits inside the document of a third.
test('a customer is found by number, by words in any order and by digits', () => {
  const db = baseConDueno();
  agregar(db, 'Gómez, María José', { codigo: '7' });
  agregar(db, 'María Gómez', { codigo: '70', documento: '20.104.533' });
  agregar(db, 'Kiosco 1045', { codigo: 'c-9', telefono: '(0341) 555-7070' });
  agregar(db, 'Ana Paz', { codigo: '10451' });
  // She has the words of the first search but is switched off, so she would show up in the results
  // if the condition on `activo` were lost.
  bajaCliente(db, agregar(db, 'María Gómez Baja').id, AUTOR);

  const buscar = (q: string) => listarClientes(db, { q }).map((c) => c.codigo);
  // The order counts too. "7" doesn't bring number 70, because a number is matched by its
  // beginning from two digits on, and phones and documents from three. For "1045" the match in a
  // name comes first, and the other two tie behind it. "41555" is found across the bracket and the
  // space of (0341) 555-7070.
  for (const [q, encontrados] of [
    [' maria  gomez ', ['70', '7']],
    ['gomez jose', ['7']],
    ['7', ['7']],
    ['70', ['70']],
    ['C-9', ['C-9']],
    ['1045', ['C-9', '10451', '70']],
    ['41555', ['C-9']],
    ['nadie', []],
  ] as const) {
    // The query stands on both sides so that a failure shows which row it was.
    expect([q, buscar(q)]).toEqual([q, encontrados]);
  }
  // One wrong key in a word finds them too, where nobody is called so.
  for (const [q, codigos, parecidos] of [
    ['gomes, maria', ['70', '7'], true],
    ['goemz mara jose', ['7'], true],
    ['gomez', ['70', '7'], false],
    ['gmez ramon', [], false],
  ] as const) {
    // Every word has to match somebody, exactly or nearly: "gmez" is close to Gómez, but nobody
    // has anything like "ramon", so that row finds nobody.
    expect([q, buscar(q)]).toEqual([q, codigos]);
    expect(listarClientes(db, { q }).some((c) => c.parecido)).toBe(parecidos);
  }
  // Customer 4 is Ana Paz, with number 10451. The names were already read by the searches above,
  // so this proves that a change of name makes the search take them apart again.
  guardarCliente(db, 4, { nombre: 'Ana Gomez' }, AUTOR);
  expect(buscar('gomez')).toEqual(['10451', '70', '7']);
});

// `distancia` decides this order among customers who all match, so these names differ in where the
// typed letters fall.
test('whoever is called what was typed comes first, and then those whose names begin so', () => {
  const db = baseConDueno();
  for (const nombre of [
    'José Luis García',
    'Luis García',
    'Ana Pérez',
    'Ana Ruiz',
    'Mariana Ríos',
    'Roxana R',
  ]) {
    agregar(db, nombre);
  }
  const buscar = (q: string) => listarClientes(db, { q }).map((c) => c.nombre);
  expect(buscar('luis garcia')).toEqual(['LUIS GARCÍA', 'JOSÉ LUIS GARCÍA']);
  expect(buscar('garcia, luis')[0]).toBe('LUIS GARCÍA');
  // All four have "ana" in one word and an "r" in another, Pérez in its middle. Whole words and
  // beginnings therefore have to win over letters found further in.
  expect(buscar('ana r')).toEqual(['ANA RUIZ', 'ANA PÉREZ', 'ROXANA R', 'MARIANA RÍOS']);
  // An order that is asked for outranks closeness: by name, José comes before Luis.
  expect(listarClientes(db, { q: 'luis garcia', orden: 'nombre' })[0]?.nombre).toBe('JOSÉ LUIS GARCÍA');
});

test('the lists: their orders, the debtors and since when they owe', () => {
  const db = baseConDueno();
  // `map` gives a plain number[], and the cast tells the compiler that there are four, so the
  // names below aren't possibly undefined.
  const [ana, beto, caro, dani] = ['Ana Paz', 'Beto Ruiz', 'Caro Sosa', 'Dani Gil'].map(
    (n) => agregar(db, n).id,
  ) as [number, number, number, number];
  // Ana paid everything off on the 3rd and owes again since the 5th; Caro has money in her favour.
  for (const [d, importe] of [
    [1, 1000],
    [3, -1000],
    [5, 300],
    [6, 200],
    [7, -100],
  ] as const) {
    movimiento(db, ana, dia(d), importe);
  }
  movimiento(db, beto, dia(2), 900);
  movimiento(db, caro, dia(8), -50);
  // Writes the sale straight into the table, numbered one more than the sales already there. They
  // carry no amount, so the balances come from the account movements alone.
  const comprar = (cliente: number, d: number, estado = 'cerrada') =>
    ejecutar(
      db,
      sql`INSERT INTO ventas (numero, fecha, estado, subtotal_centavos, total_centavos, cliente_id)
          SELECT COUNT(*) + 1, ${dia(d).toISOString()}, ${estado}, 0, 0, ${cliente} FROM ventas`,
    );
  comprar(dani, 4);
  comprar(dani, 5);
  comprar(beto, 6);
  // An annulled sale is no purchase: though it has the latest date, Caro comes last when ordered
  // by purchase.
  comprar(caro, 9, 'anulada');

  const nombres = (filtro: Parameters<typeof listarClientes>[1]) =>
    listarClientes(db, filtro).map((c) => c.nombre.split(' ')[0]);
  expect(nombres({})).toEqual(['ANA', 'BETO', 'CARO', 'DANI']);
  // The balances are 900 for Beto, 400 for Ana, 0 for Dani and -50 for Caro.
  expect(nombres({ orden: 'saldo' })).toEqual(['BETO', 'ANA', 'DANI', 'CARO']);
  // By latest movement: the 8th, the 7th and the 2nd, and then Dani, who has none.
  expect(nombres({ orden: 'movimiento' })).toEqual(['CARO', 'ANA', 'BETO', 'DANI']);
  expect(nombres({ orden: 'compra' })).toEqual(['BETO', 'DANI', 'ANA', 'CARO']);
  // Dani bought twice and Beto once; the limit cuts the list after it is ordered.
  expect(nombres({ orden: 'compras', limite: 2 })).toEqual(['DANI', 'BETO']);
  // An unknown order isn't refused. Among debtors it leaves the largest debt first, where the
  // names would have put Ana ahead.
  expect(nombres({ conDeuda: true, orden: 'otro' })).toEqual(['BETO', 'ANA']);

  // Ana's debt starts on the 5th because her balance was back at 0 on the 3rd. The payment of the
  // 7th lowered it from 500 to 400 without moving that date.
  expect(listarClientes(db, { conDeuda: true })).toMatchObject([
    { saldoCentavos: 900, debeDesde: dia(2).toISOString(), compras: 1 },
    { saldoCentavos: 400, debeDesde: dia(5).toISOString(), ultimoMovimiento: dia(7).toISOString() },
  ]);
  // For somebody who owes nothing the field is absent, not null.
  expect(listarClientes(db, { q: 'caro' })[0]).not.toHaveProperty('debeDesde');
});

test('a customer keeps what was written, cleaned, and an edit clears only what it always sends', () => {
  const db = baseConDueno();
  ejecutar(db, sql`INSERT INTO listas_precio (id, nombre) VALUES (9, 'Mayorista')`);
  // Nearly every value here needs cleaning: 5000.4 becomes 5000, 12.34 becomes 12.3, and of the
  // visiting days the repeated 5, the 7 and the 2.5 are dropped and the rest sorted.
  const { id } = agregar(db, ' josé   Ñandú ', {
    telefono: ' 341  555 ',
    documento: '20-12345678-6',
    condicionIva: 1,
    topeCentavos: 5000.4,
    notas: ' una\ndos ',
    nacimiento: '25/3',
    descuentoPorcentaje: 12.34,
    frecuente: true,
    talle: ' xl ',
    listaId: 9,
    zona: ' Centro ',
    diasVisita: [5, 1, 5, 7, 2.5],
    preventistaId: AUTOR,
    facturaSiempre: true,
  });
  const opcionales = {
    condicionIva: 1,
    nacimiento: '03-25',
    descuentoPorcentaje: 12.3,
    frecuente: true,
    talle: 'XL',
    listaId: 9,
    zona: 'Centro',
    diasVisita: [1, 5],
    preventistaId: AUTOR,
    facturaSiempre: true,
  };
  // The whole customer is compared, so a field that `obtenerCliente` starts to return with a value
  // has to be added here. No number was given, and 1000 was assigned.
  expect(obtenerCliente(db, id)).toEqual({
    ...opcionales,
    id,
    codigo: '1000',
    nombre: 'JOSÉ ÑANDÚ',
    telefono: '341 555',
    documento: '20-12345678-6',
    direccion: null,
    topeCentavos: 5000,
    notas: 'una\ndos',
    saldoCentavos: 0,
    ultimoMovimiento: null,
    activo: true,
    puntos: 0,
    ultimaCompra: null,
    compras: 0,
    mascotas: [],
    celularRevisar: false,
    ubicacion: null,
  });
  // Just the name is sent. The phone, document, limit and notes are taken as emptied, while the
  // fields in `opcionales` and the number stay as they were.
  expect(guardarCliente(db, id, { nombre: 'José Ñandú' }, AUTOR)).toMatchObject({
    ...opcionales,
    codigo: '1000',
    telefono: null,
    documento: null,
    topeCentavos: null,
    notas: null,
  });
  // An optional field is cleared by sending it empty, in whatever form a form gives: 0, an empty
  // text, a blank or null. Visiting days that aren't a list become an empty list.
  const vacios = { condicionIva: 0, nacimiento: '', descuentoPorcentaje: 0, talle: ' ', listaId: null };
  expect(
    guardarCliente(db, id, { nombre: 'José Ñandú', ...vacios, diasVisita: 'lunes' }, AUTOR),
  ).toMatchObject({
    condicionIva: null,
    nacimiento: null,
    descuentoPorcentaje: null,
    talle: null,
    listaId: null,
    diasVisita: [],
  });
});

// The second column is either what gets stored or the refusal. Stored dates have the month before
// the day, with the year in front if there is one; a year of two digits is refused.
test.each([
  ['5/11/1990', '1990-11-05'],
  ['1990-02-31', '1990-02-31'],
  ['03-25', '03-25'],
  ['31/13', 'Revisá el cumpleaños: esa fecha no existe.'],
  ['marzo', 'Revisá el cumpleaños. Por ejemplo 25/03, o con el año: 25/03/1990.'],
  ['5/11/90', 'Revisá el cumpleaños. Por ejemplo 25/03, o con el año: 25/03/1990.'],
])('the birthday %s: %s', (nacimiento, queda) => {
  const db = baseConDueno();
  // Kept as a function because `rechazo` has to make the call itself to catch what it throws.
  const guardar = () => agregar(db, 'Ana Paz', { nacimiento }).nacimiento;
  expect(queda.startsWith('Revisá') ? rechazo(guardar) : guardar()).toBe(queda);
});

test('what a customer can’t be saved with, and that nothing stays of it', () => {
  const db = baseConDueno();
  agregar(db, 'María Gómez', { codigo: '1045' });
  const tope = 'Revisá el tope. Escribí cuánto le podés fiar como máximo, o dejalo vacío para no poner tope.';
  const descuento = 'Revisá el descuento del cliente. Entre 0 % y 50 %.';
  const faltaCuit =
    'Para esa condición frente al IVA, en Documento poné el CUIT. Son 11 números, por ejemplo 30-71234567-1.';
  // Each row spoils a customer that would otherwise be accepted. The second shows that names clash
  // without regard to accents or capitals. The CUIT ending in 5 fails on its last digit: ending in
  // 6, the same number is accepted in an earlier test.
  for (const [datos, dice] of [
    [{ nombre: ' Al ' }, 'Escribí el nombre del cliente. Nombre y apellido, por ejemplo: MARÍA GÓMEZ.'],
    [
      { nombre: 'maria gomez' },
      'Ya hay un cliente MARÍA GÓMEZ. Buscalo en la lista, o agregá algo para diferenciarlo (por ejemplo el barrio).',
    ],
    [{ topeCentavos: -1 }, tope],
    [{ topeCentavos: 'mucho' }, tope],
    [{ topeCentavos: 100_000_000_001 }, tope],
    [{ descuentoPorcentaje: 50.05 }, descuento],
    [{ descuentoPorcentaje: 'x' }, descuento],
    [{ condicionIva: 99 }, 'Elegí la condición frente al IVA.'],
    [{ condicionIva: 1, documento: '20123456' }, faltaCuit],
    [{ condicionIva: 5, documento: '20-12345678-5' }, 'Ese CUIT no es válido: revisá los números.'],
    [{ listaId: 99 }, 'Esa lista de precios ya no existe.'],
    [{ preventistaId: 99 }, 'Ese preventista ya no está.'],
    [
      { codigo: '1045' },
      'El número 1045 ya es de MARÍA GÓMEZ. Elegí otro, o dejalo vacío para que se asigne solo.',
    ],
  ] as const) {
    expect(rechazo(() => agregar(db, 'Ana Paz', datos))).toBe(dice);
  }
  expect(columna(db, sql`SELECT nombre FROM clientes`)).toEqual(['MARÍA GÓMEZ']);
  // The same document that condition 1 refused is fine with condition 5, which doesn't demand a
  // CUIT.
  expect(agregar(db, 'Ana Paz', { condicionIva: 5, documento: '20123456' }).condicionIva).toBe(5);
});

test('names and numbers come free with a switched-off customer, and its undo asks for the number back', () => {
  const db = baseConDueno();
  const { id } = agregar(db, 'María Gómez', { codigo: '1045' });
  const baja = bajaCliente(db, id, AUTOR);
  // The name and the number are both taken again, which is possible because their holder is
  // switched off.
  const otra = agregar(db, 'maría gómez', { codigo: '1045' });
  expect(otra.nombre).toBe('MARÍA GÓMEZ');
  expect(rechazo(() => deshacer(db, baja, AUTOR))).toBe(
    'El número 1045 ya es de MARÍA GÓMEZ. Cambiale el número a ese cliente y volvé a deshacer.',
  );
  // An empty number asks for a new one, 1046 here, and so frees 1045 for the undo that was just
  // refused.
  expect(guardarCliente(db, otra.id, { nombre: 'Otra Gómez', codigo: '' }, AUTOR).codigo).toBe('1046');
  deshacer(db, baja, AUTOR);
  expect(listarClientes(db).map((c) => c.codigo)).toEqual(['1045', '1046']);
});

test('nobody who owes is switched off, not even by an undo', () => {
  const db = baseConDueno();
  const { id } = agregar(db, 'Ana Paz');
  // The change that created her. Undoing it switches her off, so it must meet the same check as
  // `bajaCliente`.
  const alta = ultimoCambio(db);
  movimiento(db, id, dia(1), 1);
  const debe = 'ANA PAZ todavía debe $ 0,01. Registrá el pago o hacé un ajuste antes de darlo de baja.';
  expect(rechazo(() => bajaCliente(db, id, AUTOR))).toBe(debe);
  expect(rechazo(() => deshacer(db, alta, AUTOR))).toBe(debe);
  // The balance goes from 1 to -499: money in the customer's favour doesn't prevent switching off.
  movimiento(db, id, dia(2), -500);
  deshacer(db, bajaCliente(db, id, AUTOR), AUTOR);
  expect(obtenerCliente(db, id).activo).toBe(true);
  deshacer(db, alta, AUTOR);
  // Undoing the creation leaves the customer readable, but inactive.
  expect(obtenerCliente(db, id).activo).toBe(false);
});

test('a customer from a preseller’s phone waits until somebody reviews or saves it', () => {
  const db = baseConDueno();
  const ids = ['Ana Paz', 'Beto Ruiz'].map((n) => agregar(db, n).id);
  // The defaults are there for the compiler, to which an element of an array may be undefined.
  const [ana = 0, beto = 0] = ids;
  ejecutar(db, sql`UPDATE clientes SET celular_revisar = 1`);
  const esperan = () => listarClientes(db, { celular: true }).map((c) => c.id);
  expect([esperan(), clientesCelularSinRevisar(db)]).toEqual([ids, 2]);

  const revisada = { ...obtenerCliente(db, ana), celularRevisar: false };
  expect(marcarClienteRevisado(db, ana, AUTOR)).toEqual(revisada);
  // Marking her again must write no second change, so the latest one has to remain this one.
  const marca = ultimoCambio(db);
  marcarClienteRevisado(db, ana, AUTOR);
  expect(ultimoCambio(db)).toBe(marca);
  // An ordinary save counts as a review, even with the same name.
  guardarCliente(db, beto, { nombre: 'Beto Ruiz' }, AUTOR);
  expect(esperan()).toEqual([]);

  // The mark kept no state to go back to: undoing it must not take her for a new customer.
  expect(listarActividad(db).find((a) => a.id === marca)?.sePuedeDeshacer).toBe(false);
  expect(rechazo(() => deshacer(db, marca, AUTOR))).toMatch('Ese movimiento no se puede deshacer.');
  expect(obtenerCliente(db, ana)).toEqual(revisada);
});

test('two people who save a customer at once each change only their own part', () => {
  const db = baseConDueno();
  const datos = { telefono: '11 5555 1234', topeCentavos: 5000, documento: '30-71234567-1', condicionIva: 1 };
  const { id } = guardarCliente(db, null, { nombre: 'Rosa Díaz', ...datos }, AUTOR);
  cambiarCliente(db, id, { telefono: '11 4444 0000' }, AUTOR);
  // The phone saved just before survives, because a field that isn't sent is left alone. A null
  // that is sent does clear: the limit goes.
  expect(cambiarCliente(db, id, { notas: 'Paga los viernes', topeCentavos: null }, AUTOR)).toMatchObject({
    ...{ nombre: 'ROSA DÍAZ', telefono: '11 4444 0000', notas: 'Paga los viernes', topeCentavos: null },
    ...{ documento: '30-71234567-1', condicionIva: 1 },
  });
  // What is sent is checked together with what is stored: the document alone would pass, but the
  // saved condition 1 demands a CUIT.
  expect(() => cambiarCliente(db, id, { documento: '12345678' }, AUTOR)).toThrow('poné el CUIT');
});
