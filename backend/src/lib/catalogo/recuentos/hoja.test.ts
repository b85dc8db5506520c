/*
 * Follows the counting sheet from print to load: which number each article gets, how a written
 * line finds its article, what is suggested when it finds none, and how the quantities end up in
 * the count. Each test builds its own shop. The ones about matching, suggesting and loading start
 * from the same fixture, which has an earlier count with remembered texts and a second one whose
 * sheet was already read for its numbers.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../../db/conexion.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { crearDesdeCaja } from '../productos/desdeCaja.ts';
import { obtenerProducto } from '../productos/ficha.ts';
import { cambiarActivo, modificarProducto } from '../productos/guardar.ts';
import { leerStock, moverStock } from '../stock.ts';
import { aplicarRecuento } from './aplicar.ts';
import { contar } from './contar.ts';
import { crearRecuento, detalleRecuento } from './ficha.ts';
import { cargarLeido, hojaRecuento, resolverRecuento } from './hoja.ts';

const abrir = (db: Base, datos: Campos = {}) => crearRecuento(db, datos, AUTOR).id;
const renglones = (db: Base, id: number) => hojaRecuento(db, id).renglones.map((r) => [r.numero, r.nombre]);
/**
 * Articles still to count come along with null, so comparing the whole object also shows that
 * nothing else was counted. Names are the keys, so they have to differ within a test.
 */
const contados = async (db: Base, id: number) =>
  Object.fromEntries((await detalleRecuento(db, id)).items.map((i) => [i.nombre, i.contado]));

test('printed again, the sheet keeps every number and puts what is new at the end', () => {
  const db = baseConDueno();
  // In lower case on purpose: it has to land between Arroz and Yerba, where an order by character
  // code would put it last.
  const fideos = producto(db, 'fideos', { categoriaNueva: 'Almacén' });
  const { categoriaId } = fideos;
  const yerba = producto(db, 'Yerba', { categoriaId, codigos: [{ codigo: '779' }], unidad: 'kg' });
  const arroz = producto(db, 'Arroz', { categoriaId });
  // Of another category, so it must not show on this sheet.
  producto(db, 'Jabón', { categoriaNueva: 'Limpieza' });
  const id = abrir(db, { categoriaId });
  expect(hojaRecuento(db, id)).toEqual({
    nombre: 'Almacén',
    creado: expect.any(String),
    renglones: [
      { numero: 1, varianteId: unica(arroz), nombre: 'Arroz', codigo: null, unidad: 'u' },
      { numero: 2, varianteId: unica(fideos), nombre: 'fideos', codigo: null, unidad: 'u' },
      { numero: 3, varianteId: unica(yerba), nombre: 'Yerba', codigo: '779', unidad: 'kg' },
    ],
  });

  // Number 2 goes with it and is not given to anybody else, since papers already printed may carry
  // it.
  cambiarActivo(db, fideos.id, false, AUTOR);
  // The new name changes what is printed beside number 3, not the number.
  modificarProducto(db, yerba.id, { nombre: 'Azafrán' }, AUTOR, TODAS);
  // By name Aceite would come first, yet it gets 4 and 5. Among the new ones the usual order
  // holds: L before M, although M was given first.
  producto(db, 'Aceite', { categoriaId, variantes: [{ talle: 'M' }, { talle: 'L' }] });
  const reimpresa = [
    [1, 'Arroz'],
    [3, 'Azafrán'],
    [4, 'Aceite · L'],
    [5, 'Aceite · M'],
  ];
  expect(renglones(db, id)).toEqual(reimpresa);
  // A second reading with nothing changed must not hand out numbers again.
  expect(renglones(db, id)).toEqual(reimpresa);

  // The only article of its category keeps no stock, so there is nothing to print and the sheet is
  // refused.
  const servicios = producto(db, 'Envío', { categoriaNueva: 'Servicios', controlaStock: false });
  const vacio = abrir(db, { categoriaId: servicios.categoriaId });
  expect(() => hojaRecuento(db, vacio)).toThrow('En este sector no hay {productos} que controlen stock.');
});

/** A shop with its printed sheet, and what the same hand meant by "la de siempre" before. */
function conHoja() {
  const db = baseConDueno();
  const variantes = [{ talle: 'M', color: 'Negro', codigos: [{ codigo: '7791' }], stock: 4 }];
  const remera = unica(producto(db, 'Remera lisa', { variantes }));
  const cafe = unica(producto(db, 'Café La Morenita 500 g', { codigos: [{ codigo: '7792' }] }));
  const yerba = unica(producto(db, 'Yerba Playadito 1 kg'));
  // Has a code but keeps no stock, so neither its code nor its name may lead to it.
  producto(db, 'Envío', { controlaStock: false, codigos: [{ codigo: '7793' }] });
  const anterior = abrir(db);
  const recordar = (varianteId: number, texto: string) => ({
    varianteId,
    cantidad: 1,
    texto,
    recordar: true,
  });
  // All three texts point to the yerba. The first differs from what is written later in spaces,
  // capitals and accent, the second is very long, and the third is the name of the remera, which
  // lets a test tell a remembered text from a matching name.
  cargarLeido(db, anterior, {
    renglones: [
      recordar(yerba, ' LA DE Siémpre'),
      recordar(yerba, 'x'.repeat(200)),
      recordar(yerba, 'remera lisa · m · negro'),
    ],
  });
  // Another count than the one that learnt the texts: what was remembered must outlive it.
  const id = abrir(db);
  const numeros = new Map(hojaRecuento(db, id).renglones.map((r) => [r.nombre, r.numero]));
  const numero = (nombre: string) => numeros.get(nombre);
  return { db, id, remera, cafe, yerba, numero };
}

test('what was loaded at the till is on the sheet, and stays untouched until somebody counts it', async () => {
  const db = baseConDueno();
  const { id: productoId, variantes } = crearDesdeCaja(
    db,
    { nombre: 'Turrón', precioCentavos: 300 },
    AUTOR,
    TODAS,
  );
  const varianteId = variantes[0]?.id ?? 0;
  // Stock moves although the article does not control it yet, which gives the later zeroing
  // something it could wrongly erase.
  moverStock(db, varianteId, 24, causa('compra'));
  const { id } = crearRecuento(db, {}, AUTOR);
  expect(renglones(db, id)).toEqual([[1, 'Turrón']]);
  expect(await detalleRecuento(db, id)).toMatchObject({ sinContar: 1, items: [{ empieza: true }] });

  contar(db, id, { varianteId: unica(producto(db, 'Yerba')), cantidad: 1 });
  // Only the yerba was counted. Even when asked to set the uncounted to zero, the Turrón must keep
  // its 24 and go on without stock control.
  aplicarRecuento(db, id, { conMovido: true, sinContarEnCero: true }, AUTOR);
  expect([leerStock(db, varianteId), obtenerProducto(db, productoId).controlaStock]).toEqual([24, false]);
});

test('a written line is matched by its number, its code, what it meant before, and its name, in that order', async () => {
  const { db, id, remera, cafe, yerba, numero } = conHoja();
  const nRemera = numero('Remera lisa · M · Negro');
  // A number wins over a code when the description is missing or resembles the article, and "rem"
  // is enough for that. With "la de siempre" it does not fit, so the code decides, spaces and all,
  // and with an unknown code the remembered text. A remembered text also beats an identical name.
  // An unknown number does not get in the way of the name.
  const casos: [Campos, [number, string] | null][] = [
    [{ numero: nRemera, codigo: '7792' }, [remera, 'numero']],
    [{ numero: String(nRemera), descripcion: 'remera lisa negra' }, [remera, 'numero']],
    [{ numero: nRemera, descripcion: 'rem' }, [remera, 'numero']],
    [{ numero: nRemera, descripcion: 'la de siempre', codigo: '77 92' }, [cafe, 'codigo']],
    [{ numero: nRemera, descripcion: 'La de siempre', codigo: '99' }, [yerba, 'recordado']],
    [{ descripcion: 'x'.repeat(200) }, [yerba, 'recordado']],
    [{ descripcion: 'Remera lisa · M · Negro' }, [yerba, 'recordado']],
    [{ numero: 99, descripcion: 'CAFE la morenita 500 g' }, [cafe, 'nombre']],
    [{ descripcion: 'Envío', codigo: '7793' }, null],
    [{ numero: 99 }, null],
    [{}, null],
  ];
  const leidos = await resolverRecuento(
    db,
    id,
    casos.map(([leido]) => leido),
  );
  expect(leidos.map((r) => r.articulo && [r.articulo.varianteId, r.articulo.como])).toEqual(
    casos.map(([, esperado]) => esperado),
  );
  // Lines left without an article get no suggestions here either, not even the one that names
  // Envío exactly.
  expect(leidos.flatMap((r) => r.sugerencias)).toEqual([]);
});

test('what nobody recognises comes with the articles it may be, the one of its number first', async () => {
  const { db, id, remera, numero } = conHoja();
  for (const sabor of ['suave', 'fuerte', 'torrado', 'molido', 'descafeinado']) producto(db, `Café ${sabor}`);
  contar(db, id, { varianteId: remera, cantidad: 3 });
  const medias = producto(db, 'Medias', { codigos: [{ codigo: '7794' }] });
  // Once the product is split in two sizes its code no longer tells which one was meant, so both
  // are suggested and neither is chosen.
  modificarProducto(db, medias.id, { variantes: [{ talle: 'S' }, { talle: 'L' }] }, AUTOR, TODAS);
  const [conNumero, sinNumero, sinTalle] = await resolverRecuento(db, id, [
    { numero: numero('Remera lisa · M · Negro'), descripcion: ' café suelto ', cantidad: '2,5' },
    { descripcion: 'café molido bueno', cantidad: '??' },
    { descripcion: 'medias', codigo: '7794' },
  ]);
  // The description comes back trimmed and the decimal comma is read: "2,5" is 2.5.
  expect(conNumero).toMatchObject({ fila: 1, texto: 'café suelto', cantidad: 2.5, articulo: null });
  expect(conNumero?.sugerencias[0]).toEqual({
    varianteId: remera,
    nombre: 'Remera lisa · M · Negro',
    unidad: 'u',
    sistema: 4,
    contado: 3,
  });
  const sugeridos = (renglon: typeof conNumero) => renglon?.sugerencias.map((s) => s.nombre);
  expect([sinTalle?.articulo, sugeridos(sinTalle)]).toEqual([null, ['Medias · L', 'Medias · S']]);
  // The article of the number takes the first place and three cafés follow, out of six whose name
  // begins with that word.
  expect(sugeridos(conNumero)?.slice(1)).toEqual(['Café descafeinado', 'Café fuerte', 'Café molido']);
  expect(sinNumero).toMatchObject({ fila: 2, numero: null, cantidad: null });
  // Café molido shares two words with the line; the cafés that share only the first are not
  // offered.
  expect(sugeridos(sinNumero)).toEqual(['Café molido']);
});

test('loading adds up the lines of an article, replaces what was counted and skips what has no quantity', async () => {
  const { db, id, remera, cafe, yerba } = conHoja();
  contar(db, id, { varianteId: remera, cantidad: 4 });
  contar(db, id, { varianteId: yerba, cantidad: 9 });
  const cargar = (lineas: unknown) => cargarLeido(db, id, { renglones: lineas });
  // None of these is a quantity: the last is one above the million accepted at one go. The yerba
  // must therefore keep its 9.
  const sinCantidad = [undefined, null, '', ' ', 'x', -1, 1_000_001].map((cantidad) => ({
    varianteId: yerba,
    cantidad,
  }));
  const dos = [
    { varianteId: remera, cantidad: 2 },
    { varianteId: remera, cantidad: 3 },
  ];
  // The remera gets 2 + 3 = 5 in place of its 4, not on top of it. A written 0 is a count, so the
  // café is loaded too. The result tells articles, not lines: 2.
  expect(cargar([...dos, { varianteId: cafe, cantidad: 0 }, { cantidad: 7 }, null, ...sinCantidad])).toEqual({
    cargados: 2,
  });
  const cargado = { 'Remera lisa · M · Negro': 5, 'Café La Morenita 500 g': 0, 'Yerba Playadito 1 kg': 9 };
  expect(await contados(db, id)).toEqual(cargado);

  for (const nada of [undefined, [], sinCantidad]) {
    expect(() => cargar(nada)).toThrow('No hay nada para cargar.');
  }
  // Each line is acceptable alone, but together they make 1,200,000. The café's 1 in the same load
  // must not stay behind: it is still 0 afterwards.
  const demasiado = { varianteId: yerba, cantidad: 600_000 };
  expect(() => cargar([{ varianteId: cafe, cantidad: 1 }, demasiado, demasiado])).toThrow(
    'Revisá la cantidad.',
  );
  expect(await contados(db, id)).toEqual(cargado);
});
