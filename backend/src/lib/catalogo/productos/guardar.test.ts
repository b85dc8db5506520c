import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, dato, sql } from '../../../db/sql.ts';
import { leerAjuste } from '../../nucleo/ajustes.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { buscarIds } from '../busqueda.ts';
import { crearListaPrecio } from '../catalogos.ts';
import { obtenerProducto } from './ficha.ts';
import { cambiarActivo, crearProducto, marcarEtiquetasImpresas, modificarProducto } from './guardar.ts';

const cambios = (db: Base) => columna<string>(db, sql`SELECT descripcion FROM auditoria ORDER BY id`);
const deshacerUltimo = (db: Base) =>
  deshacer(
    db,
    dato<number>(
      db,
      sql`SELECT MAX(id) FROM auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL`,
    ) ?? 0,
    AUTOR,
  );

test('a garment comes in with its sizes, their codes and their stock', () => {
  const db = baseConDueno();
  const remera = producto(db, '  Remera   lisa ', {
    marca: 'Sur',
    precioCentavos: 1_500_000.4,
    categoriaNueva: 'Remeras',
    atributos: { Tela: 'algodón', Vacío: '', Lista: [1] },
    variantes: [
      { talle: 'm', color: 'rojo', stock: 2, codigos: [{ codigo: '111' }] },
      { talle: 'M', color: 'Rojo', stock: 9 },
      { talle: 'único', color: null, stock: 1 },
    ],
    stockInicial: 50,
  });
  expect(remera).toMatchObject({
    nombre: 'Remera lisa',
    precioCentavos: 1_500_000,
    categoria: 'Remeras',
    ivaAlicuota: 21,
    atributos: { Tela: 'algodón' },
    stock: 3,
    tallesConStock: ['M', 'Único'],
    coloresConStock: ['Rojo'],
    variantes: [
      { talle: 'M', color: 'Rojo', stock: 2, codigos: [{ codigo: '111', tipo: 'barras' }] },
      { talle: 'Único', color: null, stock: 1, codigos: [] },
    ],
  });

  // A shop without sizes has one variant, whatever the request says.
  const simple = crearProducto(
    db,
    { nombre: 'Taza', variantes: [{ talle: 'M' }], stockInicial: 4 },
    1,
    new Set(),
  );
  expect(simple.variantes).toMatchObject([{ talle: null, color: null, stock: 4 }]);
});

test.each([
  [{ lotes: [{ vencimiento: '2027-01-31', cantidad: 6 }], stockInicial: 50 }, 6, true],
  [{ lotes: [{ vencimiento: '2027-01-31', cantidad: 0 }], stockInicial: 50 }, 50, true],
  [{ lotes: [], stockInicial: 50 }, 50, false],
])('a new product with %o has %d', (datos, stock, controlaVencimiento) => {
  const db = baseConDueno();
  expect(producto(db, 'Leche', datos)).toMatchObject({ stock, controlaVencimiento });
});

test('lots of a shop that keeps no expiry days leave the initial stock alone', () => {
  const datos = { nombre: 'Leche', lotes: [{ vencimiento: '2027-01-31', cantidad: 6 }], stockInicial: 50 };
  expect(crearProducto(baseConDueno(), datos, AUTOR, new Set()).stock).toBe(50);
});

test.each<[Record<string, unknown>, string]>([
  [{ nombre: ' x ' }, 'Escribí el nombre del {producto}.'],
  [{ unidad: 'docena' }, 'Elegí cómo se vende: por unidad, metro, kilo o litro.'],
  [{ precioCentavos: -1 }, 'Revisá el precio de venta: tiene que ser un número igual o mayor a cero.'],
  [{ costoCentavos: 'caro' }, 'Revisá el precio de compra: tiene que ser un número igual o mayor a cero.'],
  [{ precioCentavos: 10_000_000_000 }, 'El precio de venta es demasiado alto.'],
  [{ categoriaId: 99, categoriaNueva: undefined }, 'Esa categoría ya no existe.'],
  [{ proveedorId: 'x' }, 'Ese proveedor ya no existe.'],
  [{ ivaAlicuota: 'normal' }, 'Revisá el IVA.'],
  [{ stockMinimo: -1 }, 'Revisá el stock mínimo: tiene que ser un número igual o mayor a cero.'],
  [{ stockInicial: 1.5 }, 'El stock va sin decimales porque se vende por unidad.'],
  [{ lotes: [{ vencimiento: '31/01/2027', cantidad: 1 }] }, 'Revisá la fecha de vencimiento.'],
  [{ codigos: [{ codigo: '500' }] }, 'El código 500 ya lo tiene "Vieja" (borrado).'],
])('a product with %o is refused and leaves nothing behind', (datos, mensaje) => {
  const db = baseConDueno();
  cambiarActivo(db, producto(db, 'Vieja', { codigos: [{ codigo: '500' }] }).id, false, AUTOR);
  const antes = cambios(db);
  expect(() => producto(db, 'Nuevo', { categoriaNueva: 'Nueva', ...datos })).toThrow(mensaje);
  expect(cambios(db)).toEqual(antes);
  expect(columna(db, sql`SELECT nombre FROM productos`)).toEqual(['Vieja']);
  expect(columna(db, sql`SELECT nombre FROM categorias`)).toEqual([]);
});

test('a change touches what it names, tells it, and is undone step by step', () => {
  const db = baseConDueno();
  const lista = crearListaPrecio(db, 'Mayorista');
  const { id } = producto(db, 'Cola', { precioCentavos: 100, codigos: [{ codigo: '1' }, { codigo: '2' }] });
  const cambiar = (datos: object) => modificarProducto(db, id, datos, AUTOR, TODAS);
  const original = obtenerProducto(db, id);

  expect(() => cambiar({ nombre: ' x ' })).toThrow('El nombre no puede quedar vacío.');
  cambiar({ precioCentavos: 100, nombre: 'Cola' });
  cambiar({ nombre: 'Cola 500', precioCentavos: 120, costoCentavos: 60 });
  cambiar({ codigos: [{ codigo: '2', tipo: 'interno' }, { codigo: '3' }] });
  cambiar({ precios: { [lista]: 90, 1: 5, 77: 5 } });
  cambiar({ variantes: [{ talle: 'xl', stock: 3 }, {}] });
  expect(cambiar({ codigos: [] })).toMatchObject({
    nombre: 'Cola 500',
    precios: { [lista]: 90 },
    variantes: [
      { talle: null, codigos: [{ codigo: '2', tipo: 'interno' }, { codigo: '3' }] },
      { talle: 'XL', stock: 3, codigos: [] },
    ],
  });
  expect(cambios(db).slice(1)).toEqual([
    'Cola 500: cambió nombre: Cola 500, precio de compra, precio de venta',
    'Cola 500: cambió códigos',
    'Cola 500: cambió datos',
    'Cola 500: cambió agregó XL',
  ]);

  for (let i = 0; i < 4; i++) deshacerUltimo(db);
  expect(obtenerProducto(db, id)).toEqual(original);
  expect(buscarIds(db, '3')).toEqual([]);
  deshacerUltimo(db);
  expect(obtenerProducto(db, id).activo).toBe(false);
});

test('an emptied list price is none, and not a price of nothing', () => {
  const db = baseConDueno();
  const lista = crearListaPrecio(db, 'Mayorista');
  const cola = producto(db, 'Cola', { precioCentavos: 100, precios: { [lista]: 90 } });
  expect(modificarProducto(db, cola.id, { precios: { [lista]: null } }, AUTOR, TODAS).precios).toEqual({});
  deshacerUltimo(db);
  expect(obtenerProducto(db, cola.id).precios).toEqual({ [lista]: 90 });
});

test('an undo neither takes a code from whoever has it now, nor steps over a later change', () => {
  const db = baseConDueno();
  const { id } = producto(db, 'Cola', { codigos: [{ codigo: '1' }] });
  modificarProducto(db, id, { codigos: [] }, AUTOR, TODAS);
  const quitarCodigo = ultimoCambio(db);
  const otra = producto(db, 'Otra', { codigos: [{ codigo: '1' }] });
  expect(() => deshacer(db, quitarCodigo, AUTOR)).toThrow('El código 1 ahora lo usa otro {producto}.');

  modificarProducto(db, otra.id, { codigos: [] }, AUTOR, TODAS);
  modificarProducto(db, id, { marca: 'Sur' }, AUTOR, TODAS);
  expect(() => deshacer(db, quitarCodigo, AUTOR)).toThrow('El {producto} se cambió después de esto.');
});

test('a mistyped price is undone alone, whatever else was corrected since', () => {
  const db = baseConDueno();
  const { id } = producto(db, 'Cola', { precioCentavos: 100 });
  const cambiar = (datos: object) => modificarProducto(db, id, datos, AUTOR, TODAS);
  cambiar({ precioCentavos: 10_000 });
  const precio = ultimoCambio(db);
  cambiar({ costoCentavos: 60, nombre: 'Cola 500', codigos: [{ codigo: '1' }] });
  expect(buscarIds(db, '500')).toEqual([id]);
  deshacer(db, precio, AUTOR);
  expect(obtenerProducto(db, id)).toMatchObject({
    ...{ nombre: 'Cola 500', precioCentavos: 100, costoCentavos: 60, codigo: '1' },
  });

  cambiar({ precioCentavos: 10_000 });
  const otra = ultimoCambio(db);
  cambiar({ precioCentavos: 120 });
  expect(() => deshacer(db, otra, AUTOR)).toThrow('El {producto} se cambió después de esto.');
});

test('a label printed with a price that was undone has to be printed again', () => {
  enElMomento();
  const db = baseConDueno();
  const { id } = producto(db, 'Cola', { precioCentavos: 100 });
  const despues = (hacer: () => void) => {
    vi.advanceTimersByTime(1000);
    hacer();
    return obtenerProducto(db, id).etiquetaDesactualizada;
  };
  const subir = () => modificarProducto(db, id, { precioCentavos: 120 }, AUTOR, TODAS);
  const imprimir = () => marcarEtiquetasImpresas(db, [id]);
  const deshacerlo = () => deshacerUltimo(db);
  expect([imprimir, subir, deshacerlo, subir, imprimir, deshacerlo].map(despues)).toEqual([
    false,
    true,
    false,
    true,
    false,
    true,
  ]);
});

test('a quick key follows its product off and back on, also through the undo', () => {
  const db = baseConDueno();
  const pan = producto(db, 'Pan', { teclaRapida: true });
  const leche = producto(db, 'Leche', { teclaRapida: true });
  const teclas = () => leerAjuste(db, 'teclas_rapidas');
  expect(teclas()).toEqual([unica(pan), unica(leche)]);
  cambiarActivo(db, pan.id, false, AUTOR);
  cambiarActivo(db, pan.id, false, AUTOR);
  expect(teclas()).toEqual([unica(leche)]);
  deshacerUltimo(db);
  expect(teclas()).toEqual([unica(leche), unica(pan)]);
  modificarProducto(db, leche.id, { teclaRapida: false }, AUTOR, TODAS);
  expect(teclas()).toEqual([unica(pan)]);
});
