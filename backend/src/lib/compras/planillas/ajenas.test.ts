/*
 * Runs invented spreadsheets through the real import code against a fresh database for each test,
 * from the bytes of the file to the rows that end up stored. The small builders at the top make
 * CSV and Excel files, and the small formatters turn reviews and products into short strings that
 * the tables can state literally. The tables come first: CASOS for whole product imports, and two
 * lists that check only which column is read as which field. The longer tests after them cover
 * totals, headings, people, purchase discounts, dollars, prices by weight and undoing. Amounts in
 * the files are in pesos and those in the database in centavos.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, TODAS, ultimoCambio } from '#pruebas/catalogo.ts';
import type { Rubro } from '#shared/rubros.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, filas, sql } from '../../../db/sql.ts';
import { crearLibro, crearXlsx, type Fila } from '../../archivos/planilla/index.ts';
import { leerCatalogos, obtenerOCrearCategoria, obtenerOCrearProveedor } from '../../catalogo/catalogos.ts';
import { cambiarActivo, modificarProducto } from '../../catalogo/productos/guardar.ts';
import { moverStock } from '../../catalogo/stock.ts';
import { primeraVariante } from '../../catalogo/variantes.ts';
import { guardarAjuste } from '../../nucleo/ajustes.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { obtenerUsuario } from '../../nucleo/usuarios.ts';
import { analizarArchivo, reanalizar } from '../importacion/analisis.ts';
import { aplicarImportacion } from '../importacion/aplicar.ts';
import { analizarPlanillaCompra, reanalizarPlanillaCompra } from '../importacionCompras/analisis.ts';
import { analizarPersonas } from '../importacionPersonas/analisis.ts';
import { aplicarPersonas } from '../importacionPersonas/aplicar.ts';
import type { Revision } from './revision.ts';

/** Spreadsheets as other programs and people write them: the file, what is said of it, and what comes in. */

type Archivo = readonly [nombre: string, bytes: Buffer | Promise<Buffer>];

/**
 * The encoding is a parameter because the importer is given only bytes and a name: a case in
 * latin1 checks that accents and ñ are recognised without being told. The bytes are ready at once
 * here and a promise in `xlsx`, so the tests await both alike.
 */
const csv = (texto: string, codificacion: BufferEncoding = 'utf8'): Archivo => [
  'lista.csv',
  Buffer.from(texto, codificacion),
];
/**
 * One sheet goes through the simple writer; with several, each gets the name "Hoja 1", "Hoja 2"
 * and so on by its position in the file. The expectations under `hojas` use these names, and they
 * count from one even when a sheet is empty.
 */
const xlsx = (...hojas: Fila[][]): Archivo => [
  'lista.xlsx',
  hojas.length === 1
    ? crearXlsx(hojas[0] ?? [])
    : crearLibro(hojas.map((suyas, i) => ({ nombre: `Hoja ${i + 1}`, filas: suyas }))),
];

/**
 * A database of its own for each call, with an owner and the given trade. The trade matters to
 * what is expected: a kiosco has no use for a column of sizes, and a ropa shop keeps no customer
 * accounts.
 */
function comercio(rubro: Rubro): Base {
  const db = baseConDueno();
  guardarAjuste(db, 'rubro', rubro);
  return db;
}

/**
 * The imports of people take the whole user and not the id. Throwing here rules out undefined for
 * the callers and names the cause if the base comes without its owner.
 */
function duenoDe(db: Base) {
  const dueno = obtenerUsuario(db, AUTOR);
  if (!dueno) throw new Error('El comercio no tiene dueño');
  return dueno;
}

/**
 * Gives one string for each row, as "row state: text", with the warning after " | ". The text is
 * the message if there is one, or else the changes. A row that changes nothing therefore reads "4
 * igual: " with a space at its end, and with a warning "3 igual:  | ..." with two; the
 * expectations need those spaces.
 */
const dicho = ({ filas: revisadas }: Revision) =>
  revisadas.map((f) =>
    [`${f.fila} ${f.estado}: ${f.mensaje ?? f.cambios.join('; ')}`, f.aviso].filter(Boolean).join(' | '),
  );

/**
 * The mapping that the review proposes, from column index to field, in the shape that reanalizar
 * takes back. Tests spread it and replace single columns, as a person does who corrects one choice
 * and leaves the rest.
 */
const mapeoDe = ({ encabezados }: Pick<Revision, 'encabezados'>) =>
  Object.fromEntries(encabezados.map(({ indice, campo }) => [indice, campo]));

/** Each field that several columns fit, and what these say. */
const disputado = ({ disputas }: Pick<Revision, 'disputas'>) =>
  disputas.map(
    ({ campo, columnas }) =>
      `${campo}: ${columnas.map((c) => `${c.titulo} ${c.muestra.join('; ')}`).join(' | ')}`,
  );

/** What the shop has: the name, size and colour, the price in pesos, the stock and the codes. */
const productos = (db: Base) =>
  filas<object>(
    db,
    sql`SELECT p.nombre, v.talle, v.color, p.precio_centavos / 100.0 AS precio, v.stock, c.nombre AS categoria,
               (SELECT GROUP_CONCAT(codigo, ' ') FROM (
                  SELECT codigo FROM codigos WHERE variante_id = v.id AND activo = 1 ORDER BY id)) AS codigos
        FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        LEFT JOIN categorias c ON c.id = p.categoria_id WHERE p.activo = 1 ORDER BY v.id`,
  ).map((p) => Object.values(p).join('|'));

/**
 * One product import and everything that is expected of it. The optional lists are compared as
 * empty when they are left out, so a case that doesn't mention `disputas` states that there are
 * none.
 */
interface Caso {
  archivo: Archivo;
  rubro?: Rubro;
  /**
   * Prepares what the shop has before the file is read. Its result is ignored, so a case may write
   * it as a single expression.
   */
  antes?(db: Base): unknown;
  dice: string[];
  hojas?: string[];
  /**
   * Written as "title: example con sign", where the sign is the one taken for decimals. "Precio:
   * 1.234 con ," means that the comma marks decimals, so the point marks thousands and the price
   * is $ 1.234,00.
   */
  dudas?: string[];
  disputas?: string[];
  noSeUsan?: string[];
  /** What the person says of columns that may hold the same amount: the rest is what it comes to then. */
  responde?: Record<number, string>;
  /** When it differs from what is said, or to see it whole. */
  entra: string[];
}

/**
 * The key is the name of the test. Row numbers count the rows of the sheet from 1, with
 * letterheads and blank rows included, but a line break within quotes starts no new row. In the
 * first case the titles are in row 4, "Llave francesa" takes two lines of text and is still row 6,
 * and TOTAL is row 7.
 */
const CASOS: { [que: string]: Caso } = {
  'titles below a letterhead, in Latin-1, with a total at the end': {
    archivo: csv(
      'Ferretería Ñandú, Av. Mitre 1234, Lanús\r\n\r\n;;\r\nCódigo;Descripción;Precio\r\n1;Caño 1/2";1.234,50\r\n2;"Llave\r\nfrancesa";900\r\nTOTAL;;2.134,50\r\n;Total general;2.134,50\r\n;;\r\n;;\r\n',
      'latin1',
    ),
    dice: [
      '5 nuevo: precio $ 1.234,50',
      '6 nuevo: precio $ 900,00',
      '7 error: Es un total de la planilla.',
      '8 error: Es un total de la planilla.',
    ],
    entra: ['Caño 1/2"|||1234.5|0||1', 'Llave francesa|||900|0||2'],
  },
  'commas between columns and in thousands, under a title': {
    archivo: csv('Lista de precios\n\nEAN,Producto,PVP\n7790001000017,Yerba,"1,234.56"\n,Mate,"2,500"\n'),
    dice: ['4 nuevo: precio $ 1.234,56', '5 nuevo: precio $ 2.500,00'],
    entra: ['Yerba|||1234.56|0||7790001000017', 'Mate|||2500|0||'],
  },
  'a column that writes its decimals in two ways': {
    archivo: csv('Nombre\tPrecio\tStock\nYerba\t1.234\t2,5\nMate\t850.50\t1.000\nBombilla\t99,9\t5\n'),
    rubro: 'supermercado',
    dudas: ['Precio: 1.234 con ,'],
    dice: [
      '2 nuevo: precio $ 1.234,00 | El stock va sin decimales porque se vende por unidad.',
      '3 nuevo: precio $ 850,50; stock 1.000',
      '4 nuevo: precio $ 99,90; stock 5',
    ],
    entra: ['Yerba|||1234|0||', 'Mate|||850.5|1000||', 'Bombilla|||99.9|5||'],
  },
  'thousands, and a point where there is no price': {
    archivo: csv('Nombre;Precio\nYerba;1.545\nMate;.\n'),
    dudas: ['Precio: 1.545 con ,'],
    dice: ['2 nuevo: precio $ 1.545,00', '3 nuevo: sin precio: completalo después'],
    entra: ['Yerba|||1545|0||', 'Mate|||0|0||'],
  },
  'thousands of pieces, under prices that tell how the sheet writes them': {
    archivo: csv('Nombre;Precio;Stock\nArandela;"1,234.50";"2,706"\nBulón;80.00;12\n'),
    dudas: ['Stock: 2,706 con .'],
    dice: ['2 nuevo: precio $ 1.234,50; stock 2.706', '3 nuevo: precio $ 80,00; stock 12'],
    entra: ['Arandela|||1234.5|2706||', 'Bulón|||80|12||'],
  },
  'cells that say nothing, or nothing that can be read': {
    archivo: xlsx([
      ['Nombre', 'Código', 'Precio', 'Stock', 'Mínimo', 'Unidad', 'Rubro', 'Proveedor'],
      ['Clavo', '-', 'consultar', -3, 2.5, 'UNI', '-', 'S/D'],
      ['Soga', 'N#4', 100, 2.5, 1.5, 'Mts.', 1, 'N/A'],
      ['Arena', 'S/C', 50, 10, null, 'docena', 'PLOMERIA', '-'],
      ['A', null, 10],
    ]),
    // The category exists with its accent, and the file says "PLOMERIA". The row of Arena has to
    // find this one, which `entra` shows by the name "Plomería".
    antes: (db) => obtenerOCrearCategoria(db, 'Plomería', AUTOR),
    dice: [
      '2 nuevo: sin precio: completalo después | Precio de venta: "consultar" no es un número. Stock: "-3" no es un número. El stock mínimo va sin decimales porque se vende por unidad.',
      '3 nuevo: precio $ 100,00; stock 2,5 | El código "N#4" tiene caracteres raros. Rubro: "1" es muy corto.',
      '4 nuevo: precio $ 50,00; stock 10 | No entendemos la unidad "docena". Usá unidad, metro, kilo o litro.',
      '5 error: El nombre "A" es muy corto.',
    ],
    entra: ['Clavo|||0|0||', 'Soga|||100|2.5||', 'Arena|||50|10|Plomería|'],
  },
  'one row for each size, under one code or each with its own': {
    rubro: 'ropa',
    archivo: xlsx([
      ['Código', 'Artículo', 'Talle', 'Color', 'Precio', 'Cant'],
      ['R100', 'Remera lisa', 'S', 'Rojo', 9000, 3],
      ['R100', 'Remera lisa', 'M', 'Rojo', 9000, 5],
      ['7790001000017', 'Media', '35-38', null, 2000, 10],
      ['7790001000024', 'MEDIA', '39-42', null, 2500, 12],
      ['R100', 'Remera lisa', 'm', 'ROJO', 9000, 5],
    ]),
    dice: [
      '2 nuevo: precio $ 9.000,00; stock 3; talles S; colores Rojo',
      '3 nuevo: se suma a la fila 2; precio $ 9.000,00; stock 5; talles M; colores Rojo',
      '4 nuevo: precio $ 2.000,00; stock 10; talles 35-38',
      '5 nuevo: se suma a la fila 4; precio $ 2.500,00; stock 12; talles 39-42 | Todos los talles llevan el precio y el costo de la fila 4.',
      '6 error: El código R100 ya aparece en la fila 3.',
    ],
    entra: [
      'Remera lisa|S|Rojo|9000|3||',
      'Remera lisa|||9000|0||R100',
      'Remera lisa|M|Rojo|9000|5||',
      'Media|35-38||2000|10||7790001000017',
      'Media|39-42||2000|12||7790001000024',
    ],
  },
  'one row for all the sizes, and new sizes of what the shop has': {
    rubro: 'ropa',
    // 100 centavos are the $ 1 that the file gives, and size S has the same stock and code, so the
    // row of B-S comes out as "igual". The row of B-M names the same article in another size, and
    // is added to it as a new variant.
    antes: (db) =>
      producto(db, 'Buzo', {
        precioCentavos: 100,
        variantes: [{ talle: 'S', stock: 1, codigos: [{ codigo: 'B-S' }] }],
      }),
    archivo: xlsx([
      ['Código', 'Nombre', 'Talles', 'Stock', 'Precio'],
      ['P7', 'Pantalón', '38 al 40, 42 y 44', 9, 100],
      ['B-M', 'BUZO', 'M', 4, 1],
      ['B-S', 'Buzo', 'S', 1, 1],
    ]),
    dice: [
      '2 nuevo: precio $ 100,00; talles 38 al 40, 42, 44 | Falta cargar cuánto hay de cada talle, en su ficha. Si cada uno tiene su código de barras, poné una fila por talle.',
      '3 actualiza: agrega M; código B-M; stock 4',
      '4 igual: ',
    ],
    entra: [
      'Buzo|S||1|1||B-S',
      'Pantalón|38 al 40||100|0||',
      'Pantalón|42||100|0||',
      'Pantalón|44||100|0||',
      'Pantalón|||100|0||P7',
      'Buzo|M||1|4||B-M',
    ],
  },
  'sizes with a barcode each beside the number of the article, one of them twice': {
    rubro: 'ropa',
    archivo: xlsx([
      ['Código', 'EAN', 'Artículo', 'Talle', 'Precio'],
      ['R1', '7790001000017', 'Remera', 'S', 9],
      ['R1', '7790001000024', 'Remera', 'M', 9],
      ['R1', '7790001000024', 'Remera', 'M', 9],
    ]),
    dice: [
      '2 nuevo: precio $ 9,00; talles S',
      '3 nuevo: se suma a la fila 2; precio $ 9,00; talles M',
      '4 error: El código 7790001000024 ya aparece en la fila 3.',
    ],
    entra: ['Remera|S||9|0||7790001000017', 'Remera|||9|0||R1', 'Remera|M||9|0||7790001000024'],
  },
  'new barcodes beside namesakes': {
    rubro: 'kiosco',
    // The two products differ in that only Yerba Monte has a barcode. Rows with another barcode
    // are then other articles of that name, and both come in as new.
    antes(db) {
      producto(db, 'Yerba Monte', { precioCentavos: 150_000, codigos: [{ codigo: '7790001000111' }] });
      // Without a code of its own, this one is taken by the first Mate of the file, which gives it
      // its barcode and moves it from $ 10 to $ 20. The second has another barcode and is new, and
      // the third has none and repeats the name, so it is an error.
      producto(db, 'Mate', { precioCentavos: 1000 });
    },
    archivo: xlsx([
      ['Código', 'Nombre', 'Precio'],
      [7790001000222, 'YERBA MONTE', 3000],
      [7790001000333, 'Yerba Monte', 900],
      [7790001000444, 'Mate', 20],
      [7790001000555, 'Mate', 30],
      [null, 'Mate', 40],
    ]),
    dice: [
      '2 nuevo: precio $ 3.000,00',
      '3 nuevo: precio $ 900,00',
      '4 actualiza: precio $ 10,00 → $ 20,00; código 7790001000444',
      '5 nuevo: precio $ 30,00',
      '6 error: "Mate" ya aparece en la fila 4.',
    ],
    entra: [
      'Yerba Monte|||1500|0||7790001000111',
      'Mate|||20|0||7790001000444',
      'YERBA MONTE|||3000|0||7790001000222',
      'Yerba Monte|||900|0||7790001000333',
      'Mate|||30|0||7790001000555',
    ],
  },
  'two columns of codes, and titles in two rows': {
    archivo: xlsx([
      ['Código', 'Código de barras', 'Artículo', 'Precio', null, 'Rubro'],
      [null, null, null, 'Compra', 'Venta'],
      [101, '7790001000017', 'Clavo', 10, 25, 'Bulonería'],
      [102, null, 'Tuerca', 20, 45, 'BULONERIA'],
    ]),
    dice: ['3 nuevo: precio $ 25,00; costo $ 10,00', '4 nuevo: precio $ 45,00; costo $ 20,00'],
    entra: ['Clavo|||25|0|Bulonería|7790001000017 101', 'Tuerca|||45|0|Bulonería|102'],
  },
  'two columns for a price, the stock beside what it must not fall under, and amounts that end in a dash': {
    archivo: csv(
      'Cod. Barra;Artículo;Precio s/IVA;Precio c/IVA;Existencia mínima;Existencia\r\n7790001000017;Caño;$ 1.350.-;1.633,50;5;42\r\n7790001000024;Codo;1.350,-;1.633,50;5;5\r\n7790001000031;Cupla;850.-;1.028,50;6;0\r\n',
      'latin1',
    ),
    disputas: ['precio: Precio s/IVA $ 1.350.-; 1.350,-; 850.- | Precio c/IVA 1.633,50; 1.633,50; 1.028,50'],
    responde: { 2: 'precio' },
    dice: [
      '2 nuevo: precio $ 1.350,00; stock 42',
      '3 nuevo: precio $ 1.350,00; stock 5',
      '4 nuevo: precio $ 850,00; stock 0',
    ],
    entra: ['Caño|||1350|42||7790001000017', 'Codo|||1350|5||7790001000024', 'Cupla|||850|0||7790001000031'],
  },
  'titles merged down beside one that is merged across two prices': {
    archivo: xlsx([
      ['Ferretería Ñandú', null, null, null],
      ['Código', 'Artículo', 'Precio', null],
      [null, null, 'Contado', '30 días'],
      ['A1', 'Caño', 100, 120],
      ['A2', 'Codo', 50, 60],
    ]),
    disputas: ['precio: Precio Contado 100; 50 | Precio 30 días 120; 60'],
    responde: { 2: 'precio' },
    dice: ['4 nuevo: precio $ 100,00', '5 nuevo: precio $ 50,00'],
    entra: ['Caño|||100|0||A1', 'Codo|||50|0||A2'],
  },
  "an old program's report: titles in two rows on every page, and a subtotal for each group": {
    rubro: 'petshop',
    archivo: xlsx([
      ['DATOS', null, 'STOCK', 'PRECIOS', null],
      ['Código', 'Artículo', 'Actual', 'Costo', 'Venta'],
      ['G1', 'Balanceado gato', 10, 100, 150],
      [null, 'Subtotal gatos', 10, 1000, 1500],
      ['DATOS', null, 'STOCK', 'PRECIOS', null],
      ['Código', 'Artículo', 'Actual', 'Costo', 'Venta'],
      ['P1', 'Balanceado perro', 5, 200, 300],
      ['SUB-TOTAL', 'Perros', 5, 1000, 1500],
      [null, 'TOTAL GENERAL', 15, 2000, 3000],
    ]),
    dice: [
      '3 nuevo: precio $ 150,00; costo $ 100,00; stock 10',
      '4 error: Es un total de la planilla.',
      '7 nuevo: precio $ 300,00; costo $ 200,00; stock 5',
      '8 error: Es un total de la planilla.',
      '9 error: Es un total de la planilla.',
    ],
    entra: ['Balanceado gato|||150|10||G1', 'Balanceado perro|||300|5||P1'],
  },
  'totals that have their word in one column, and their group where others have their name': {
    archivo: xlsx([
      ['Código', 'Artículo', 'Stock', 'Precio'],
      ['G1', 'Balanceado gato', 10, 150],
      ['Subtotal:', 'Gatos', 10, 1500],
      ['Total rubro:', 'Mascotas', 10, 1500],
      ['TOTAL:', 'General', 10, 1500],
    ]),
    dice: [
      '2 nuevo: precio $ 150,00; stock 10',
      '3 error: Es un total de la planilla. | El código "Subtotal:" tiene caracteres raros.',
      '4 error: Es un total de la planilla. | El código "Totalrubro:" tiene caracteres raros.',
      '5 error: Es un total de la planilla. | El código "TOTAL:" tiene caracteres raros.',
    ],
    entra: ['Balanceado gato|||150|10||G1'],
  },
  'titles that say more than the usual words': {
    archivo: xlsx([
      [
        'Artículo',
        'Unidades por bulto',
        'Cantidad disponible',
        'Precio de compra c/IVA',
        'Precio de venta c/IVA',
      ],
      ['Caño', 24, 5, 100, 150],
    ]),
    dice: ['2 nuevo: precio $ 150,00; costo $ 100,00; stock 5'],
    entra: ['Caño|||150|5||'],
  },
  'a code and a name under a merged title that says what they are about': {
    archivo: xlsx([
      ['ARTÍCULO', null, null, 'PRECIO', null, 'STOCK'],
      ['Código', 'Descripción', 'Presentación', 'Costo', 'Venta', null],
      ['A1', 'Caño', 'x 6 m', 100, 150, 12],
    ]),
    dice: ['3 nuevo: precio $ 150,00; costo $ 100,00; stock 12'],
    entra: ['Caño|||150|12||A1'],
  },
  "a supplier's own prices, which are no selling price": {
    archivo: xlsx([
      ['Código', 'Artículo', 'PRECIOS', null, null],
      [null, null, 'Lista', 'Bonif.', 'Neto'],
      ['A1', 'Caño', 1000, 10, 900],
    ]),
    disputas: ['costo: Precio Lista 1000 | Precio Neto 900'],
    dice: ['3 nuevo: sin precio: completalo después'],
    entra: ['Caño|||0|0||A1'],
  },
  "a supplier's own prices beside the one for the public": {
    archivo: xlsx([
      ['Código', 'Artículo', 'PRECIOS', null, null],
      [null, null, 'Lista', 'Neto', 'Público'],
      ['A1', 'Caño', 1000, 900, 1500],
    ]),
    disputas: ['costo: Precio Lista 1000 | Precio Neto 900'],
    responde: { 3: 'costo' },
    dice: ['3 nuevo: precio $ 1.500,00; costo $ 900,00'],
    entra: ['Caño|||1500|0||A1'],
  },
  'prices of 100 g, also of what the shop sells by the piece': {
    rubro: 'supermercado',
    // This one is sold by the piece at $ 1. A price for 100 g can't be turned into one for a
    // piece, so it stays at $ 1 with a warning, while the new Salame gets ten times its 2450, that
    // is $ 24.500 a kilo.
    antes: (db) => producto(db, 'Salamín', { precioCentavos: 100, variantes: [{ stock: 5 }] }),
    archivo: xlsx([
      ['Artículo', 'Precio x 100gr'],
      ['Salame', 2450],
      ['Salamín', 1000],
    ]),
    dice: ['2 nuevo: precio $ 24.500,00', '3 igual:  | El precio es por peso, y no se vende por kilo.'],
    entra: ['Salamín|||1|5||', 'Salame|||24500|0||'],
  },
  'amounts of which another column says that some are in dollars': {
    rubro: 'ferreteria',
    archivo: xlsx([
      ['Artículo', 'Costo', 'P. Venta', 'Moneda'],
      ['Taladro', 85, 120, 'U$S'],
      ['Mecha', 900, 1500, '$'],
    ]),
    dice: [
      '2 nuevo: sin precio: completalo después | El precio está en dólares. El costo está en dólares.',
      '3 nuevo: precio $ 1.500,00; costo $ 900,00',
    ],
    entra: ['Taladro|||0|0||', 'Mecha|||1500|0||'],
  },
  'articles that only a column of measures tells apart, where another one is sold by the metre': {
    rubro: 'ferreteria',
    archivo: csv(
      'CODART;DESCRI;MEDIDA;PVENTA\n1001;Llave;1/2";8840\n1002;Llave;2";33150\n1003;Soga;MTS;900\n',
    ),
    dice: ['2 nuevo: precio $ 8.840,00', '3 nuevo: precio $ 33.150,00', '4 nuevo: precio $ 900,00'],
    entra: ['Llave 1/2"|||8840|0||1001', 'Llave 2"|||33150|0||1002', 'Soga|||900|0||1003'],
  },
  'a column that tells some articles apart, beside those that the shop has without it': {
    rubro: 'kiosco',
    // Both are stored under their bare names. "Esponja Doble" is the only Esponja of the file and
    // updates the one here. Of the two Trapo rows, the one with an empty presentation updates this
    // one and the grey one becomes a product of its own.
    antes: (db) => {
      for (const nombre of ['Esponja', 'Trapo']) producto(db, nombre, { precioCentavos: 100 });
    },
    archivo: csv(
      'Artículo;Presentación;Precio\nJabón;Chico;2\nJabón;Grande;3\nEsponja;Doble;4\nTrapo;;5\nTrapo;Gris;6\n',
    ),
    dice: [
      '2 nuevo: precio $ 2,00',
      '3 nuevo: precio $ 3,00',
      '4 actualiza: precio $ 1,00 → $ 4,00',
      '5 actualiza: precio $ 1,00 → $ 5,00',
      '6 nuevo: precio $ 6,00',
    ],
    entra: [
      'Esponja|||4|0||',
      'Trapo|||5|0||',
      'Jabón Chico|||2|0||',
      'Jabón Grande|||3|0||',
      'Trapo Gris|||6|0||',
    ],
  },
  'articles that got their names with a column that tells nothing apart any more': {
    rubro: 'kiosco',
    // No name repeats in this file, so the rows alone wouldn't show that the presentation belongs
    // to the name. This product does: without it, "Jabón" would come in as a second article. The
    // column then counts for each row, hence "Trapo Gris".
    antes: (db) => {
      producto(db, 'Jabón Chico', { precioCentavos: 100 });
    },
    archivo: csv('Artículo;Presentación;Precio\nJabón;Chico;2\nTrapo;Gris;3\n'),
    dice: ['2 actualiza: precio $ 1,00 → $ 2,00', '3 nuevo: precio $ 3,00'],
    entra: ['Jabón Chico|||2|0||', 'Trapo Gris|||3|0||'],
  },
  'a cover before the sheet of articles, and another one after it': {
    rubro: 'kiosco',
    archivo: xlsx(
      [['Lista del mayorista'], ['Vale hasta agotar stock']],
      [
        ['Nombre', 'Precio', 'Talle'],
        ['Yerba', 100],
      ],
      [
        ['Nombre', 'Precio'],
        ['Azúcar', 50],
      ],
      [],
    ),
    hojas: ['Hoja 2', 'Hoja 3', 'Hoja 1'],
    noSeUsan: ['Talle: tu comercio no usa talles ni colores'],
    dice: ['2 nuevo: precio $ 100,00'],
    entra: ['Yerba|||100|0||'],
  },
};

/** Semicolons, and the letters of an old Windows. "¿?" is left to the person. */
test.each<['productos' | 'lista' | 'clientes', string, string]>([
  ['productos', 'Código;Nombre;Precio Lista 1;Costo', 'precio=Precio Lista 1 costo=Costo'],
  ['productos', 'Cód.;Artículo;U.M.;Costo s/IVA;P. Lista 1;P. Lista 2', 'costo=Costo s/IVA precio=¿?'],
  ['productos', 'Código;Nombre;Lista', 'costo=Lista'],
  ['productos', 'Código;Nombre;Costo;Precio lista', 'costo=Costo precio=Precio lista'],
  ['productos', 'Artículo;Descripción;Ult. Costo;Precio Vta.', 'costo=Ult. Costo precio=Precio Vta.'],
  ['productos', 'Código;Nombre;Precio;Stock anterior;Stock actual', 'precio=Precio stock=Stock actual'],
  ['productos', 'Cod_Art;Nombre;PCompra;PVenta;Stk;Stk Min', 'costo=PCompra precio=PVenta stock=Stk'],
  [
    'productos',
    'Artículo;Descripción;P. Compra;P. Vta.;Exist.',
    'costo=P. Compra precio=P. Vta. stock=Exist.',
  ],
  ['productos', 'Código;Nombre;Costo U$S;Precio US$;Precio', 'precio=Precio'],
  ['lista', 'Código;Descripción;Precio anterior;Nuevo precio', 'costo=Nuevo precio'],
  ['lista', 'Código;Descripción;Precio actual;Nuevo precio', 'costo=Nuevo precio'],
  ['lista', 'Código;Descripción;Lista nueva;Lista anterior', 'costo=Lista nueva'],
  [
    'lista',
    'Código;Descripción;Precio vigente;Precio sugerido',
    'costo=Precio vigente sugerido=Precio sugerido',
  ],
  ['lista', 'Artículo;Descripción;Precio hasta 30/9;Precio desde 1/10', 'costo=¿?'],
  ['lista', 'Artículo;Descripción;Precio s/IVA;Precio c/IVA', 'costo=¿?'],
  ['clientes', 'Cliente;C.U.I.T.;Debe;Haber;Saldo', 'saldo=Saldo'],
  ['clientes', 'Cuenta;Cliente;Saldo anterior;Debe;Haber;Saldo actual', 'saldo=Saldo actual'],
  ['clientes', 'Cliente;Compró;Pagó;Debe', 'saldo=Debe'],
  ['clientes', 'Cliente;Saldo al 30/9;Saldo al 31/10', 'saldo=¿?'],
  // What was bought and what was paid: neither is owed.
  ['clientes', 'Cliente;Debe;Haber', 'saldo=¿?'],
])('%s: "%s" is read as %s', async (que, titulos, dice) => {
  const db = comercio('ferreteria');
  const columnas = titulos.split(';');
  // One row is enough, because here the titles are what is tried. Columns that name something get
  // a word and the others a number that differs by column: "Código;Nombre;Lista" is filled with
  // 10, Caño and 12.
  const fila = columnas.map((titulo, i) =>
    /cliente|nombre|artículo|descripción/i.test(titulo) ? 'Caño' : 10 + i,
  );
  // Latin-1 turns each accented letter of the titles into a single byte, so "Descripción" is only
  // recognised if the encoding is guessed first.
  const [nombre, bytes] = csv(`${titulos}\r\n${fila.join(';')}\r\n`, 'latin1');
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  // The three analyses are wrapped in functions so that only the one picked by `que` runs. The
  // object is built anew for each row of the table, and without the wrapping each test would
  // analyse its file in all three ways.
  const { encabezados, disputas } = await {
    productos: async () => analizarArchivo(db, await bytes, nombre),
    lista: async () => analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: true }),
    clientes: async () => analizarPersonas(db, 'clientes', await bytes, nombre, duenoDe(db)),
  }[que]();
  // Codes and names are left out, since this table is about amounts. What remains follows the
  // order of the columns in the file, so "costo" may come before "precio" in the expected text.
  const leidas = encabezados.flatMap(({ campo, titulo }) =>
    campo && /precio|costo|stock|saldo|sugerido/.test(campo) ? `${campo}=${titulo}` : [],
  );
  // A disputed field is in no heading, so it is added at the end whatever its column. That is why
  // a row of the table reads "costo=Costo s/IVA precio=¿?".
  const sinDecir = disputas.map(({ campo }) => `${campo}=¿?`);
  expect([...leidas, ...sinDecir].join(' ')).toBe(dice);
});

/**
 * One barcode is written as text and one as a number, as a spreadsheet may hold either. The third
 * is missing, and conEan decides what stands in its place.
 */
const EANS = ['7790001000019', 7790001000026, null];
/**
 * Without `otro` the third code stays empty, so whatever the column holds is a barcode. With "A1"
 * it becomes mixed: under "Código" it is then read as the supplier's own code, while under a title
 * that says nothing, such as "Lector", it still counts as barcodes.
 */
const conEan = (titulos: string[], otro: unknown = null): Fila[] => [
  titulos,
  ...['Yerba', 'Mate', 'Pan'].map(
    (nombre, i): Fila => [EANS[i] ?? (otro ? String(otro) : null), nombre, 100],
  ),
];
/**
 * The first column counts 1, 2, 3 in each use, and the prices go down from 100 to 98. The same
 * numbers are a mere row count under "Item" and real codes under "Código", where "Item" is then
 * the name. The last row is a remark with a single cell, which mustn't upset the reading.
 */
const numeradas = (...titulos: string[]): Fila[] => [
  titulos,
  ...['Caño', 'Codo', 'Cupla'].map((nombre, i): Fila => [i + 1, nombre, 100 - i]),
  ['Son tres artículos'],
];
/**
 * The first tax number column holds a dash and a blank, and the first telephone column is empty.
 * Their titles fit as well as those of the columns beside them, so the choice has to come from the
 * cells. Norte lacks a tax number altogether, which shows that a column needn't be full to be
 * chosen.
 */
const personas: Fila[] = [
  ['Nombre', 'C.U.I.T', 'Nro CUIT', 'Teléfono', 'Celular'],
  ['Sur', '-', '30-71234567-1', null, '11 5555 1234'],
  ['Norte', null, null, null, '11 5555 5678'],
];
/**
 * Puts a description before the figures of each line and closes with a lone "Total". The letter
 * comes from 'ABC', so it names up to three lines; a fourth would be called "Artículo undefined".
 */
const factura = (titulos: string, ...renglones: Fila[]): Fila[] => [
  ['Detalle', ...titulos.split(';')],
  ...renglones.map((cifras, i): Fila => [`Artículo ${'ABC'[i]}`, ...cifras]),
  ['Total'],
];

/** All that is read of them. "¿?" is left to the person. */
test.each<[string, 'productos' | 'lista' | 'compra' | 'clientes' | 'proveedores', Fila[], string]>([
  [
    'the rows have numbers',
    'lista',
    numeradas('Item', 'Artículo', 'Precio'),
    'descripcion=Artículo costo=Precio',
  ],
  [
    'the rows have numbers',
    'productos',
    numeradas('Item', 'Detalle', 'P.V.P.'),
    'nombre=Detalle precio=P.V.P.',
  ],
  [
    'the articles have numbers',
    'productos',
    numeradas('Código', 'Item', 'Precio'),
    'codigo=Código nombre=Item precio=Precio',
  ],
  ['an empty column is none', 'clientes', personas, 'nombre=Nombre documento=Nro CUIT telefono=Celular'],
  ['an empty column is none', 'proveedores', personas, 'nombre=Nombre cuit=Nro CUIT telefono=Celular'],
  [
    'barcodes under a strange title',
    'productos',
    conEan(['Lector', 'Item', 'Precio'], 'A1'),
    'barras=Lector nombre=Item precio=Precio',
  ],
  [
    'barcodes as codes',
    'lista',
    conEan(['Código', 'Detalle', 'Precio']),
    'codigoBarras=Código descripcion=Detalle costo=Precio',
  ],
  [
    'barcodes among codes',
    'lista',
    conEan(['Código', 'Detalle', 'Precio'], 'A1'),
    'codigoProveedor=Código descripcion=Detalle costo=Precio',
  ],
  [
    'a name of several brands and measures',
    'lista',
    [
      ['Artículo', 'Marca', 'Contenido', 'Precio', 'Estado', 'Variación'],
      ['Yerba', 'Playadito', '500 g', 1900, 'Disponible', 'Subió'],
      ['Yerba', 'Playadito', '1 kg', 3500, 'Agotado', 'Igual'],
      ['Yerba', 'Amanda', '1 kg', 3400, 'Disponible', 'Subió'],
    ],
    'descripcion=Artículo medida=Marca medida=Contenido costo=Precio',
  ],
  [
    'one article that stands twice among many',
    'lista',
    [
      ['Artículo', 'Línea', 'Precio'],
      ...Array.from({ length: 25 }, (_, i): Fila => [`Caño ${i}`, 'Obra', 900]),
      ['Caño 3', 'Ofertas', 900],
    ],
    'descripcion=Artículo costo=Precio',
  ],
  [
    'a name in several sizes',
    'productos',
    [
      ['Código', 'Artículo', 'Tamaño', 'Precio', 'Rubro'],
      ['A1', 'Maceta', 20, 900, 'Jardín'],
      ['A2', 'Maceta', 30, 1500, 'Ofertas'],
    ],
    'codigo=Código nombre=Artículo medida=Tamaño precio=Precio categoria=Rubro',
  ],
  [
    'measures, before a name repeats',
    'lista',
    [
      ['Artículo', 'Cont. neto', 'Precio'],
      ['Yerba', '500g', 900],
      ['Aceite', '1,5 L', 900],
    ],
    'descripcion=Artículo medida=Cont. neto costo=Precio',
  ],
  [
    'two lots of one article',
    'compra',
    [
      ['Cód', 'Detalle', 'Ingreso', 'Lote', 'Envase', 'Cant', 'Precio'],
      ['Y1', 'Yerba', 'Norte', 'L2301', 'Bolsa', 5, 900],
      ['Y1', 'Yerba', 'Sur', 'L2302', 'Bolsa', 7, 900],
      [null, 'Mate', 'Sur', 'L1', 'Caja', 7, 900],
      [null, 'Mate', 'Sur', 'LT 23', 'Caja', 7, 900],
    ],
    'codigoProveedor=Cód descripcion=Detalle cantidad=Cant costo=Precio',
  ],
  [
    'how each is sold',
    'productos',
    [
      ['Detalle', 'Uni', 'Precio', 'Stock Mín.', 'Stock Act.'],
      ['Cable', 'MT', 100, 40, 50.5],
      ['Clavo', 'KG', 200, 2, 3],
      ['Juego de llaves', 'JGO', 300, 0, 1],
    ],
    'nombre=Detalle unidad=Uni precio=Precio minimo=Stock Mín. stock=Stock Act.',
  ],
  [
    'how each is sold, and not how many there are',
    'productos',
    [
      ['Detalle', 'Unidades', 'Precio', 'Cant.'],
      ['Cable', 'MT', 100, 50.5],
      ['Martillo', 'UN', 200, 3],
    ],
    'nombre=Detalle unidad=Unidades precio=Precio stock=Cant.',
  ],
  [
    'a discount that comes later',
    'lista',
    [
      ['Detalle', 'Precio', 'Dto 1', 'Dto 2'],
      ['Caño', 100, 10],
    ],
    'descripcion=Detalle costo=Precio descuento=Dto 1 descuento=Dto 2',
  ],
  [
    'units at the price of one',
    'compra',
    factura('Bultos;Unid. x Bulto;Total Unid.;P. Unit.;Total', [2, 12, 24, 100, 2400], [1, 10, 10, 50, 500]),
    'descripcion=Detalle cantidad=Total Unid. costo=P. Unit. subtotal=Total',
  ],
  [
    'units or boxes',
    'compra',
    factura('Bultos;Unid. x Bulto;Total Unid.;P. Unit.', [2, 12, 24, 100], [1, 10, 10, 50]),
    'descripcion=Detalle costo=P. Unit. cantidad=¿?',
  ],
  [
    'units beside the price of a box',
    'compra',
    factura('Cajas;Cant.;Precio;Importe', [2, 24, 1200, 2400], [3, 30, 500, 1500]),
    'descripcion=Detalle costo=Precio subtotal=Importe cantidad=¿?',
  ],
  [
    'what is paid, under a strange title',
    'compra',
    factura('Cant;Precio lista;Dto;Final;Monto;Importe', [2, 100, 20, 85, 9, 170], [3, 50, 20, 45, 9, 135]),
    'descripcion=Detalle cantidad=Cant descuento=Dto costo=Final subtotal=Importe',
  ],
  [
    'kilos beside pieces, written as text',
    'compra',
    factura(
      'Bultos;Kgs;Precio;Importe',
      ['1', '9,345', '5.200,00', '48.594,00'],
      ['2', '3,120', '800', '2.496'],
    ),
    'descripcion=Detalle cantidad=Kgs costo=Precio subtotal=Importe',
  ],
  [
    'a discount under a strange title, in one row of many',
    'compra',
    factura('Cant;Precio;Cond;Total', [2, 100, 0, 200], [1, 50, 20, 40], [4, 50, null, 200]),
    'descripcion=Detalle cantidad=Cant costo=Precio descuento=Cond subtotal=Total',
  ],
  [
    'two discounts of different titles',
    'compra',
    factura('Cant;Precio;Dto;Bon.;Total', [2, 100, 10, 5, 171], [3, 100, 0, 5, 285]),
    'descripcion=Detalle cantidad=Cant costo=Precio descuento=Dto descuento=Bon. subtotal=Total',
  ],
  [
    'a price with VAT and one without',
    'compra',
    factura('Cant;Precio s/IVA;Precio c/IVA;Importe', [2, 100, 121, 200], [3, 50, 60.5, 150]),
    'descripcion=Detalle cantidad=Cant subtotal=Importe costo=¿?',
  ],
])('cells tell: %s (%s)', async (_, que, hoja, dice) => {
  const db = comercio('kiosco');
  const [nombre, bytes] = xlsx(hoja);
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  // A price list and a purchase share one function and differ in the flag, which is why the same
  // titles may give other fields: a purchase looks for a quantity and an amount.
  const { encabezados, disputas } = await (que === 'productos'
    ? analizarArchivo(db, await bytes, nombre)
    : que === 'lista' || que === 'compra'
      ? analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: que === 'lista' })
      : analizarPersonas(db, que, await bytes, nombre, duenoDe(db)));
  // Unlike the test above, this keeps each field that was recognised, so a column taken by mistake
  // also fails. A field may come twice, as `medida` or `descuento` do when two columns make it up.
  const leidas = encabezados.flatMap(({ campo, titulo }) => (campo ? `${campo}=${titulo}` : []));
  // The figures of the invoices are chosen to fit only one reading. With units at the price of
  // one, 24 × 100 gives the 2400 of the total, so the quantity is the units and not the 2 boxes.
  // In the one with "Final", 2 × 85 is 170, while the list price less 20 % would be 80. When the
  // total is missing nothing settles it, and the quantity is left open.
  expect([...leidas, ...disputas.map(({ campo }) => `${campo}=¿?`)].join(' ')).toBe(dice);
});

test.each(Object.entries(CASOS))('%s', async (_, caso) => {
  // Cases that name no trade run as a ferreteria.
  const db = comercio(caso.rubro ?? 'ferreteria');
  caso.antes?.(db);
  const [nombre, bytes] = caso.archivo;
  const leida = await analizarArchivo(db, await bytes, nombre);
  // The answers of the person go last and win over the proposal for the same column; the other
  // columns keep theirs.
  const mapeo = { ...mapeoDe(leida), ...caso.responde };
  // Only a case with answers is analysed again. The others go on with the first review, so what
  // they expect is what a person sees right after choosing the file.
  const revision = caso.responde ? deCorrido(reanalizar(db, { id: leida.id, mapeo })) : leida;
  expect(dicho(revision)).toEqual(caso.dice);
  expect(revision.hojas).toEqual(caso.hojas ?? []);
  expect(revision.dudas.map((d) => `${d.titulo}: ${d.ejemplo} con ${d.decimal}`)).toEqual(caso.dudas ?? []);
  expect(disputado(revision)).toEqual(caso.disputas ?? []);
  expect(revision.noSeUsan.map((c) => `${c.titulo}: ${c.motivo}`)).toEqual(caso.noSeUsan ?? []);

  // What the review promised is applied, and the same file changes nothing afterwards.
  const { creados, actualizados, afuera } = aplicarImportacion(db, { id: revision.id, mapeo }, AUTOR);
  const { resumen } = revision;
  // The created are only checked to be some, because several "nuevo" rows can be sizes of one
  // product: the shirt in two sizes takes two rows. Updates and rejected rows must match the
  // counts that the review gave.
  expect([creados > 0, actualizados, afuera.length]).toEqual([true, resumen.actualiza, resumen.errores]);
  // This is the whole catalogue in order of variant, with what `antes` put there first. Each
  // string is name, size, colour, price, stock, category and codes; a null leaves its place empty,
  // as in "Mate|||2500|0||".
  expect(productos(db)).toEqual(caso.entra);
  const { id } = await analizarArchivo(db, await bytes, nombre);
  // Stock is compared as well this time, so a stock that was read but not stored would show up as
  // an update. Rows that were errors may remain errors: only "nuevo" and "actualiza" are ruled
  // out.
  const otraVez = deCorrido(reanalizar(db, { id, mapeo, actualizarStock: true }));
  expect(dicho(otraVez).filter((d) => /nuevo|actualiza/.test(d))).toEqual([]);
});

test('what begins with "Total" is a sum until somebody says that it is a name, unless the shop has it', async () => {
  const db = comercio('lubricentro');
  // The shop sells this one, so the row of that name in the file is an update, although it begins
  // with "Total".
  producto(db, 'Total Quartz 5000', { precioCentavos: 100 });
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const [nombre, bytes] = xlsx([
    ['Código', 'Artículo', 'Precio'],
    ['Q5', 'Total Quartz 5000', 2],
    ['Q7', 'TOTAL QUARTZ 7000', 3],
    [null, 'Subtotal aceites', 5],
  ]);
  const revision = await analizarArchivo(db, await bytes, nombre);
  // The same file, once the person has said that such rows are articles.
  const conTotales = deCorrido(reanalizar(db, { id: revision.id, conTotales: true }));
  const estados = ({ filas: revisadas }: Revision) => revisadas.map((f) => f.estado);
  // The row of Q7 is held back as an error and offered as a doubt. "Subtotal aceites" is an error
  // too, but it isn't offered, as it can be nothing else.
  expect([revision.quizasTotales, estados(revision)]).toEqual([
    ['TOTAL QUARTZ 7000'],
    ['actualiza', 'error', 'error'],
  ]);
  // The answer turns Q7 into a new product and leaves the subtotal out as before. The doubt is
  // still listed, so the person can go back on it.
  expect([conTotales.quizasTotales, estados(conTotales)]).toEqual([
    ['TOTAL QUARTZ 7000'],
    ['actualiza', 'nuevo', 'error'],
  ]);

  const lista = await analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: true });
  const mapeo = mapeoDe(lista);
  const entera = deCorrido(reanalizarPlanillaCompra(db, { id: lista.id, mapeo, conTotales: true }));
  // In a supplier's list a total doesn't appear among the rows at all, instead of being marked as
  // an error. Q5 is there both times, and Q7 only after the answer.
  expect([lista, entera].map((l) => l.renglones.map((r) => r.codigoProveedor))).toEqual([
    ['Q5'],
    ['Q5', 'Q7'],
  ]);
  // Only the doubtful row is reported as left out, with its name; the plain subtotal below it goes
  // without a word.
  expect(lista.omitidas).toEqual([{ fila: 3, motivo: 'TOTAL QUARTZ 7000: es un total.' }]);

  const clientes = xlsx([
    ['Cta', 'Cliente'],
    [null, 'Total Austral S.A.'],
    [null, 'Subtotal zona norte'],
    ['Subtotal', 'Zona sur'],
  ]);
  const personas = await analizarPersonas(db, 'clientes', await clientes[1], clientes[0], duenoDe(db));
  // With people the same rule holds: the company whose name begins with "Total" is the one doubt,
  // given in capitals. The three rows count as errors, among them the last, whose word stands in
  // the account column and not in that of the name.
  expect([personas.quizasTotales, personas.resumen.errores]).toEqual([['TOTAL AUSTRAL S.A.'], 3]);
});

test('what has nothing beside its name comes in to be completed, until somebody says that it is a heading', async () => {
  const db = comercio('kiosco');
  // Three rows have nothing beside their name, or only zeros, and may be headings. Each of the
  // others has something that speaks for an article: a price, the word "consultar", a code or a
  // stock.
  const [nombre, bytes] = xlsx([
    ['Código', 'Producto', 'Precio', 'Stock'],
    [null, 'GOLOSINAS'],
    [null, 'Alfajor', 100],
    [null, 'Turrón', 'consultar'],
    ['7', 'Chicle'],
    [null, '*** BEBIDAS ***', 0, 0],
    [null, 'Agua', null, 3],
    [null, 'Precios sujetos a cambio sin previo aviso'],
  ]);
  const revision = await analizarArchivo(db, await bytes, nombre);
  const sinTitulos = deCorrido(reanalizar(db, { id: revision.id, sinTitulos: true }));
  const titulos = ['GOLOSINAS', '*** BEBIDAS ***', 'Precios sujetos a cambio sin previo aviso'];
  // Until the person answers, the seven rows under the titles all come in as new, headings
  // included. The doubt only names the three that may not be articles.
  expect([revision.quizasTitulos, revision.resumen.nuevos]).toEqual([titulos, 7]);
  // After the answer those three and no others are errors, so Turrón, Chicle and Agua, which have
  // no price either, still come in.
  expect(sinTitulos.filas.filter((f) => f.estado === 'error').map((f) => f.nombre)).toEqual(titulos);

  // Here no row has anything beside its name, so that tells nothing: it is a plain list of
  // articles, and no heading is suggested.
  const soloNombres = Buffer.from('Producto;Precio\nAlfajor;\nAgua;\n');
  expect((await analizarArchivo(db, soloNombres, 'nombres.csv')).quizasTitulos).toEqual([]);
});

test('people: debts in both notations, a total, and a column that this shop has no use for', async () => {
  const hoja = csv(
    'Mi negocio\nCliente,Saldo,CUIT\nJuan Paz,"1,234.50",-\nEva Luna,$ 900,\nTito,algo,\nTOTAL,"2,134.50",\nJuan Paz,5,\n',
  );
  const [nombre, bytes] = hoja;
  // The same file is read by a shop that keeps no customer accounts and by one that does.
  const sinCuentas = comercio('ropa');
  const conCuentas = comercio('kiosco');
  const revisar = async (db: Base) => analizarPersonas(db, 'clientes', await bytes, nombre, duenoDe(db));
  expect((await revisar(sinCuentas)).noSeUsan).toEqual([
    { titulo: 'Saldo', motivo: 'tu comercio no lleva la cuenta de lo que debe cada cliente' },
  ]);
  // What is owed to suppliers isn't kept even where customers have accounts: the supplier comes in
  // and its balance is listed as unused.
  const suyos = await analizarPersonas(
    conCuentas,
    'proveedores',
    Buffer.from('Proveedor;Saldo\nSur;250.000,00\n'),
    'proveedores.csv',
    duenoDe(conCuentas),
  );
  expect([suyos.resumen.nuevos, suyos.noSeUsan.map((c) => c.titulo)]).toEqual([1, ['Saldo']]);
  const revision = await revisar(conCuentas);
  // The shop's name takes row 1 and the titles row 2, so the first customer is in row 3.
  // "1,234.50" and "$ 900" are both read as amounts. An amount that can't be read only gives a
  // warning and the person comes in without a debt, while the second Juan Paz is rejected.
  expect(dicho(revision)).toEqual([
    '3 nuevo: debe $ 1.234,50',
    '4 nuevo: debe $ 900,00',
    '5 nuevo:  | Lo que debe: "algo" no es un número.',
    '6 error: Es un total de la planilla.',
    '7 error: Ya aparece en la fila 3.',
  ]);
  expect(aplicarPersonas(conCuentas, 'clientes', { id: revision.id }, duenoDe(conCuentas)).creados).toBe(3);
  // Read again after applying, the three people are the same as in the file, debts included. The
  // total and the repeated name stay as the two errors.
  expect((await revisar(conCuentas)).resumen).toEqual({ nuevos: 0, actualiza: 0, iguales: 3, errores: 2 });
});

test('people: surnames in a column of their own, and what they bought beside what they owe', async () => {
  const db = comercio('kiosco');
  // For each person Debe less Haber gives Saldo: 150.000 - 120.000 = 30.000. Debe is thus what was
  // bought and not what is owed, though elsewhere a column of that title is read as the balance.
  const [nombre, bytes] = csv(
    'Apellido;Nombre;Debe;Haber;Saldo\r\nPaz;Juan;150.000,00;120.000,00;30.000,00\r\nLuna;Juan;900,00;0,00;900,00\r\nGil;-;10,00;0,00;10,00\r\nSur S.A.;;5,00;0,00;5,00\r\n',
    'latin1',
  );
  const revision = await analizarPersonas(db, 'clientes', await bytes, nombre, duenoDe(db));
  // The figures settle the matter, so the person isn't asked to choose between Debe and Saldo.
  expect(disputado(revision)).toEqual([]);
  aplicarPersonas(db, 'clientes', { id: revision.id }, duenoDe(db));
  // Gives a row for each account movement, so a customer with two would appear twice and fail. The
  // names show how the columns are joined: first name before surname, and the surname alone when
  // the other cell is empty or a dash, as for Gil and the company.
  expect(
    filas(
      db,
      sql`SELECT nombre, saldo FROM clientes c JOIN (
                    SELECT cliente_id, importe_centavos / 100 AS saldo FROM cuenta_movimientos) ON cliente_id = c.id`,
    ),
  ).toEqual([
    { nombre: 'JUAN PAZ', saldo: 30_000 },
    { nombre: 'JUAN LUNA', saldo: 900 },
    { nombre: 'GIL', saldo: 10 },
    { nombre: 'SUR S.A.', saldo: 5 },
  ]);
});

test.each<[string, Fila[], string[]]>([
  [
    'off a list price, one after the other',
    [
      ['Descripción', 'Cant', 'Precio', 'Desc.', 'Importe'],
      ['Alfajor', 10, 10_000, '10+5', 85_500],
      ['Turrón', 2, 100, '10 %', 180],
      ['Chicle', 3, 100, '2x1', 300],
    ],
    ['8550', '90', '100 No entendemos el descuento "2x1": va sin él.'],
  ],
  [
    'off a list price, in a column for each',
    [
      ['Descripción', 'Cant', 'Precio', 'Dto', 'Dto 2', 'Dto 3', 'Importe'],
      ['Alfajor', 10, 10_000, 10, 5, 2, 83_790],
      ['Turrón', 2, 100, '10 %', '-', null, 180],
      ['Chicle', 3, 100, 10, 'ver', null, 300],
    ],
    ['8379', '90', '100 No entendemos el descuento "ver": va sin él.'],
  ],
  [
    'of which only the person knows the one that they get',
    [
      ['Descripción', 'Cant', 'Precio', 'Dto 30 días', 'Dto 60 días'],
      ['Alfajor', 10, 10_000, 10, 5],
    ],
    ['9000'],
  ],
  [
    'that the price has already, as the amounts tell',
    [
      ['Detalle', 'Cant. pedida', 'Cant. entregada', 'Precio', 'Dto', 'Importe'],
      ['Alfajor', 10, 10, 9000, 10, 90_000],
      ['Turrón', 3, 3, 333, 10, 1000],
      ['Chicle', 100, 60, 50, 10, 3000],
    ],
    ['9000', '333', '50 100 × $ 50,00 son $ 5.000,00, y el importe dice $ 3.000,00.'],
  ],
  [
    'between the list price and the net one, under one title',
    [
      ['Detalle', 'Cant', 'PRECIOS', null, null],
      [null, null, 'Lista', 'Desc.', 'Neto'],
      ['Alfajor', 10, 10_000, 10, 9000],
    ],
    ['9000'],
  ],
  [
    'that the price has already, as its title says',
    [
      ['Detalle', 'Cant', '% Bonif.', 'Precio neto'],
      ['Alfajor', 10, 10, 9000],
    ],
    ['9000'],
  ],
  [
    'that the amount has already, with no price at all',
    [
      ['Detalle', 'Cant', 'Dto', 'Importe'],
      ['Alfajor', 10, 10, 90_000],
    ],
    ['9000'],
  ],
  [
    'that makes a unit free, whether or not the other prices have theirs already',
    [
      ['Detalle', 'Cant', 'Precio', 'Dto', 'Importe'],
      ['Alfajor', 12, 9000, 10, 108_000],
      ['Alfajor', 1, 10_000, '100%', 0],
      ['Turrón', 1, 300, 100, null],
    ],
    ['9000', '0', '0'],
  ],
])('a purchase with a discount %s', async (_, hoja, costos) => {
  const db = comercio('kiosco');
  const [nombre, bytes] = xlsx(hoja);
  const leido = await analizarPlanillaCompra(
    db,
    await bytes,
    nombre,
    obtenerOCrearProveedor(db, 'Sur', AUTOR),
  );
  // Of the columns that may be the same, the person takes the first.
  const mapeo = mapeoDe(leido);
  // For "Dto 30 días" and "Dto 60 días" this takes the first, so 10.000 less 10 % is 9000. For the
  // two quantities it takes the one asked for: 100 × 50 is 5000 and not the 3000 of the amount,
  // which brings the warning in that case. The -1 only satisfies the type for a dispute without
  // columns.
  for (const { campo, columnas } of leido.disputas) mapeo[columnas[0]?.indice ?? -1] = campo;
  const { renglones } = deCorrido(reanalizarPlanillaCompra(db, { id: leido.id, mapeo }));
  // Centavos become pesos, and a warning follows after a space. In the first case "10+5" comes off
  // in turn: 10.000 × 0,90 × 0,95 = 8550, and ten of them make the 85.500 of the amount. Where the
  // price times the quantity already gives the amount, as 9000 × 10 = 90.000, nothing is taken
  // off.
  expect(renglones.map((r) => [String(r.costoCentavos / 100), r.aviso].filter(Boolean).join(' '))).toEqual(
    costos,
  );
});

test('a price list tells by its net prices whether its discounts come off', async () => {
  const db = comercio('ferreteria');
  // The net column agrees with the discounts taken off in turn: 8000 × 0,90 × 0,95 = 6840. The
  // brush has no discount, and its net price is the same as the list one.
  const [nombre, bytes] = xlsx([
    ['Código', 'Descripción', 'Precio Lista', 'Dto 1', 'Dto 2', 'Neto'],
    ['E1', 'Esmalte', 10_000, 10, 0, 9000],
    ['B1', 'Barniz', 8000, 10, 5, 6840],
    ['P1', 'Pincel', 500, 0, 0, 500],
  ]);
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const leida = await analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: true });
  // Each cost has to be the net one and come without a warning. Taking the discounts off the net
  // price as well would give 8100 for the first.
  expect(leida.renglones.map((r) => [r.costoCentavos / 100, r.aviso])).toEqual([
    [9000, undefined],
    [6840, undefined],
    [500, undefined],
  ]);
});

test("a supplier's prices in dollars are none until somebody says that they are in pesos", async () => {
  const db = comercio('ferreteria');
  // Dollars are told in two ways: by the currency column, in two spellings, or within the price
  // cell itself, as for Sierra, whose currency is empty.
  const [nombre, bytes] = xlsx([
    ['Descripción', 'Costo', 'Moneda'],
    ['Taladro', 85, 'USD'],
    ['Mecha', 900, 'ARS'],
    ['Sierra', 'U$S 40', null],
    ['Lima', 7, 'U$'],
  ]);
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const leida = await analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: true });
  // Column 2 is the currency. Taking it out of the mapping is how the person says that it doesn't
  // count.
  const mapeo = { ...mapeoDe(leida), 2: null };
  const enPesos = deCorrido(reanalizarPlanillaCompra(db, { id: leida.id, mapeo }));
  // Without that column Taladro and Lima are plain numbers and come in as pesos. Sierra stays out
  // both times, because its own cell says "U$S 40".
  expect([leida, enPesos].map((l) => l.renglones.map((r) => r.descripcion))).toEqual([
    ['Mecha'],
    ['Taladro', 'Mecha', 'Lima'],
  ]);
  // The row number may be any here; what matters is that each one left out is named together with
  // what to do about it.
  expect(leida.omitidas).toEqual(
    ['Taladro', 'Sierra', 'Lima'].map((que) => ({
      fila: expect.any(Number),
      motivo: `${que}: está en dólares. Pasalo a pesos en la planilla.`,
    })),
  );
});

test('an invoice with prices of 100 g tells what a kilo cost, or a piece by what they came to', async () => {
  const db = comercio('supermercado');
  const [nombre, bytes] = xlsx([
    ['Detalle', 'Cant', 'Precio x 100 g', 'Importe'],
    ['Queso', 2.5, 600, 15_000],
    ['Salamín', 5, 2000, 25_000],
    ['Jamón', 3, 900, null],
  ]);
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const { renglones } = await analizarPlanillaCompra(db, await bytes, nombre, sur);
  // Ten times the price of 100 g is the price of a kilo. For Queso 600 gives 6000, and 2,5 × 6000
  // is the amount of 15.000, so it was bought by weight. For Salamín 5 × 20.000 is far from
  // 25.000, so the 5 are pieces and each cost 25.000 / 5 = 5000. Jamón has no amount to check
  // against and is taken as sold by the kilo.
  expect(renglones.map((r) => [r.costoCentavos / 100, r.porKilo, r.aviso])).toEqual([
    [6000, true, undefined],
    [5000, undefined, undefined],
    [9000, true, undefined],
  ]);
});

test("a supplier's articles are found and created with the measure that stands beside them", async () => {
  const db = comercio('ferreteria');
  // The shop has one pipe with its measure in the name and another without, so that a wrong match
  // with the shorter name is possible.
  for (const suyo of ['Caño PVC 110', 'Caño PVC', 'Codo']) producto(db, suyo);
  const [nombre, bytes] = xlsx([
    ['Código', 'Descripción', 'Medida', 'Precio'],
    [1, 'CAÑO PVC', 40, 5200],
    [2, 'CAÑO PVC', 110, 14_500],
    [3, 'SOGA', 'MTS', 900],
    [4, 'CODO', 40, 300],
  ]);
  const sur = obtenerOCrearProveedor(db, 'Sur', AUTOR);
  const { renglones } = await analizarPlanillaCompra(db, await bytes, nombre, sur, { lista: true });
  // The measure joins the description, but "MTS" is a unit and doesn't. Pipe 40 is left unmatched
  // although "Caño PVC" exists, as the file has two pipes of that name.
  expect(renglones.map((r) => [r.descripcion, r.articulo?.nombre])).toEqual([
    ['CAÑO PVC 40', undefined],
    ['CAÑO PVC 110', 'Caño PVC 110'],
    ['SOGA', undefined],
    // There is no other of that name.
    ['CODO 40', 'Codo'],
  ]);
});

test("a supplier's list: its sheet among others, an expiry as a serial, a doubt that the person decides", async () => {
  const db = comercio('kiosco');
  const sur = obtenerOCrearProveedor(db, 'Bulonera Pacífico', AUTOR);
  // Capitals, a missing accent and a doubled space make no other supplier: the same id has to come
  // back.
  expect(obtenerOCrearProveedor(db, 'BULONERA  PACIFICO', AUTOR)).toBe(sur);
  const [nombre, bytes] = xlsx(
    [['Bulonera Pacífico'], ['Condiciones de venta']],
    [
      ['Cód', 'Descripción', 'Cant', 'Precio de venta al público sugerido', 'Precio', 'Vto'],
      ['A7', 'ALFAJOR', '2', 2500, '1.500', 46_500],
      [null, 'Totales', 2, null, '3.000'],
    ],
  );
  const leido = await analizarPlanillaCompra(db, await bytes, nombre, sur);
  // The sheet that was read goes first in `hojas`, before the cover that precedes it in the file.
  // Only the price is in doubt, since "1.500" may be fifteen hundred or one and a half; the comma
  // is assumed for decimals.
  expect([leido.hojas, leido.dudas]).toMatchObject([
    ['Hoja 2', 'Hoja 1'],
    [{ titulo: 'Precio', ejemplo: '1.500', decimal: ',' }],
  ]);
  // 1500 pesos are 150.000 centavos, and the serial 46.500 is 23 April 2027. The array must also
  // have the same length, so this checks that the row of totals was dropped.
  expect(leido.renglones).toMatchObject([
    { costoCentavos: 150_000, sugeridoCentavos: 250_000, vencimiento: '2027-04-23' },
  ]);
  const mapeo = mapeoDe(leido);
  // The answer is keyed by the index of the column: the price is the fifth one, hence 4. With the
  // point for decimals "1.500" is 1,50 pesos, that is 150 centavos.
  const otra = deCorrido(reanalizarPlanillaCompra(db, { id: leido.id, mapeo, decimales: { 4: '.' } }));
  expect(otra.renglones).toMatchObject([{ costoCentavos: 150 }]);
});

test('a file that brings nothing, or something else, is told as such; empty rows are no rows', async () => {
  const db = comercio('kiosco');
  // A real workbook, used below under a name that ends in .csv, to check that the contents are
  // looked at and not just the name.
  const libro = await crearXlsx([['Nombre']]);
  // Nothing at all and a lone line break are an empty file, whatever its extension. Ten rows of
  // bare separators are a readable sheet without cells, and that gets another message.
  for (const [nombre, bytes, dice] of [
    ['lista.csv', Buffer.alloc(0), 'Ese archivo está vacío.'],
    ['lista.xlsx', Buffer.from('\r\n'), 'Ese archivo está vacío.'],
    ['lista.csv', libro, 'Ese archivo no es de texto, aunque se llame así.'],
    ['lista.xlsx', Buffer.from('Nombre;Precio'), 'No pudimos abrir ese archivo de Excel.'],
    ['lista.csv', Buffer.from(';;\n'.repeat(10)), 'La planilla está vacía.'],
  ] as const) {
    // The expected text is also given as the message of the assertion, so a failure tells which
    // file of the loop it was.
    await expect(analizarArchivo(db, bytes, nombre), dice).rejects.toThrow(dice);
  }
  // Spreadsheets may be saved with a long tail of blank rows. The 120.000 here mustn't count
  // towards any limit or be reviewed as articles: only Yerba is new.
  const larga = Buffer.from(`Nombre;Precio;\nYerba;1;\n${';;\n'.repeat(120_000)}`);
  expect((await analizarArchivo(db, larga, 'lista.csv')).resumen.nuevos).toBe(1);
});

test('an import is taken back some days later without what the shop did since, and what comes back scans', async () => {
  const db = comercio('ferreteria');
  // Builds the workbook anew for each import, so both start from the same contents. Tornillos and
  // Sur are each shared by two articles, while Llaves belongs to Quieto alone.
  const hoja = async () =>
    crearXlsx([
      ['Código', 'Nombre', 'Precio', 'Stock', 'Rubro', 'Proveedor'],
      ['V', 'Vendido', 10, 5, 'Tornillos', 'Sur'],
      ['R', 'Remarcado', 10, 5, 'Clavos', 'Sur'],
      ['Q', 'Quieto', 10, 5, 'Llaves', 'Norte'],
      ['O', 'Otro quieto', 10, 5, 'Tornillos', 'Norte'],
    ]);
  const importar = async () =>
    aplicarImportacion(db, { id: (await analizarArchivo(db, await hoja(), 'lista.xlsx')).id }, AUTOR);
  // The codes are the last field of each string that `productos` gives, and inactive products
  // aren't in it.
  const codigos = () => productos(db).map((p) => p.split('|').at(-1));
  await importar();
  const cambio = ultimoCambio(db);
  // The ids follow the order in which the import created the products, which is that of the file.
  // The fourth one isn't needed.
  const [vendido = 0, remarcado = 0, quieto = 0] = columna<number>(
    db,
    sql`SELECT id FROM productos ORDER BY id`,
  );
  // One article is sold and another gets a new price of 2000 centavos. These are the two things
  // that must keep an article from being taken back; the other two stay untouched.
  moverStock(db, primeraVariante(db, vendido) ?? 0, -1, causa('venta'));
  modificarProducto(db, remarcado, { precioCentavos: 2000 }, AUTOR, TODAS);
  expect(deshacer(db, cambio, AUTOR).descripcion).toMatch(
    '(2 no se tocaron porque se usaron o cambiaron después)',
  );
  // The two that were used since stay on sale, and those of Norte are gone. The categories and
  // suppliers go with them only when nothing else needs them: Tornillos remains for Vendido, while
  // Llaves and Norte disappear.
  expect(codigos()).toEqual(['V', 'R']);
  const { categorias, proveedores } = leerCatalogos(db);
  expect([categorias, proveedores].map((c) => c.map(({ nombre }) => nombre))).toEqual([
    ['Clavos', 'Tornillos'],
    ['Sur'],
  ]);

  // An article that was taken back can be put on sale again by hand, and then its code must be
  // found as before.
  cambiarActivo(db, quieto, true, AUTOR);
  expect(codigos()).toEqual(['V', 'R', 'Q']);
  // Otro quieto counts as created, since it isn't in the catalogue. Remarcado is the one updated,
  // because the shop has it at $ 20 and the file at $ 10. Vendido has one unit less than the file
  // says, and that alone is no update here.
  expect(await importar()).toMatchObject({ creados: 1, actualizados: 1 });
  expect(codigos()).toEqual(['V', 'R', 'Q', 'O']);
});
