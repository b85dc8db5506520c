/*
 * Writes workbooks in memory and checks them as raw XML or as the rows they are read back into,
 * and feeds the readers files put together by hand. One helper unzips a single part of a workbook;
 * two others zip XML written in the test, for forms that the module's own writer doesn't produce.
 * The tests share only these helpers and no state, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { FilasEmpacadas } from './filasEmpacadas.ts';
import { abrirPlanilla, crearLibro, crearXlsx, leerCsv, leerPlanilla, leerXlsx, pesosXlsx } from './index.ts';
import { abrirZip, crearZip } from './zip.ts';

/**
 * `nombre` must be in lower case, as `abrirZip` keys its parts. A part that isn't there gives an
 * empty text instead of an error.
 */
async function parte(libro: Buffer, nombre: string): Promise<string> {
  let texto = '';
  for await (const trozo of (await abrirZip(libro)).get(nombre)?.() ?? []) texto += trozo;
  return texto;
}

/** A workbook as another program would write it. */
const ajeno = (partes: Record<string, string>) =>
  crearZip(Object.entries(partes).map(([nombre, texto]) => [nombre, [texto]] as const));

/**
 * It has no index, relationships or styles, so the reader has to find the sheet by its path.
 */
const hojaAjena = (filas: string) =>
  ajeno({ 'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${filas}</sheetData></worksheet>` });

test('each cell is written by its column: money, dates, numbers, texts', async () => {
  // 46112 is the day number of 2026-03-31, and .473739849534 of a day is 11:22:11.123, three hours
  // behind the UTC text. February 30 is no day and stays plain text, like other values that don't
  // suit their column. Null, NaN and the empty text add nothing to the list.
  const filas = [
    ['Día', 'Cambio', 'Precio', 'Stock', 2026],
    ['2026-03-31', '2026-03-31T14:22:11.123Z', pesosXlsx(123456), 2.5, 1234.5678901],
    ['2026-02-30', 'Llega el 5', 4336813967.39, -0.0000004, ''],
    [46112, null, 'a convenir', Number.NaN, 'fin'],
  ];
  const formatos = ['fecha', 'fechaHora', 'dinero', 'numero', 'texto'] as const;
  // Gives "reference style value"; a cell without a style leaves two blanks, as in "E2
  // 1234.56789". `monedas` counts from the first row below the titles.
  const celdas = async (monedas?: string[]) => {
    const hoja = await parte(
      await crearLibro([{ nombre: 'Hoja', filas, formatos, monedas }]),
      'xl/worksheets/sheet1.xml',
    );
    // Takes one digit for the row and one for the style, so it serves only sheets of up to nine
    // rows.
    const patron = /<c r="([A-Z]+\d)"(?: s="(\d)")?(?: t="inlineStr")?>.*?>([^<]+)</g;
    return [...hoja.matchAll(patron)].map(([, referencia, estilo = '', valor]) =>
      [referencia, estilo, valor].join(' '),
    );
  };

  expect(await celdas()).toEqual([
    ...['A1 1 Día', 'B1 1 Cambio', 'C1 1 Precio', 'D1 1 Stock', 'E1 1 2026'],
    ...['A2 4 46112', 'B2 5 46112.473739849534', 'C2 2 1234.56', 'D2 3 2.5', 'E2  1234.56789'],
    ...['A3  2026-02-30', 'B3  Llega el 5', 'C3 2 4336813967.39', 'D3 3 0'],
    ...['A4 4 46112', 'C4  a convenir', 'E4  fin'],
  ]);
  // With currencies, money shows its sign; rows beyond the list are in pesos.
  expect((await celdas(['USD'])).filter((celda) => /^C[23]/.test(celda))).toEqual([
    'C2 6 1234.56',
    'C3 7 4336813967.39',
  ]);
});

test('texts come back as they were, less what would make the workbook unreadable', async () => {
  // Includes what looks like an escape already, `_x0041_` and `&amp;`: unless the writer escapes
  // these too, they come back as "A" and "&".
  const textos = ['<b>"Ñandú" & \'hijos\'</b>', ' a\n\tb ', '🍫', 'AB_x0041_x0042_', '&amp;'];
  // First what is written, then what is read: the two control characters and the lone half of an
  // emoji are dropped.
  const deLector = ['Alfajor\u0000 tri\u001dple\ud83c', 'Alfajor triple'] as const;
  const libro = await crearXlsx([textos, [], [deLector[0], null, 7]]);
  expect(await leerXlsx(libro)).toEqual([textos, [], [deLector[1], null, 7]]);
});

test('sheets have names that Excel takes, filters over all they hold, and their titles on each page', async () => {
  // 28 columns end at AB (26 + 2). The second row has a single cell, so the ranges must follow the
  // widest row, not the last.
  const ancha = [Array.from({ length: 28 }, (_, i) => i), ['x']];
  const libro = await crearLibro([
    { nombre: "Ventas: d'abril/mayo", filas: ancha },
    { nombre: 'x'.repeat(40), filas: [['a']] },
    { nombre: '', filas: [], anchos: [30] },
  ]);
  const indice = await parte(libro, 'xl/workbook.xml');
  const nombres = [...indice.matchAll(/<sheet name="([^"]*)"/g)].map(([, nombre]) => nombre);
  // The colon and the slash each become a blank, 40 letters are cut to Excel's 31, and a sheet
  // without a name gets its position.
  expect(nombres).toEqual(["Ventas  d'abril mayo", 'x'.repeat(31), 'Hoja 3']);
  // Within a reference the name is quoted, so its own apostrophe is doubled.
  expect(indice).toContain("'Ventas  d''abril mayo'!$A$1:$AB$2<");
  expect(indice).toContain(`Print_Titles" localSheetId="0">'Ventas  d''abril mayo'!$1:$1<`);
  expect(await parte(libro, 'xl/worksheets/sheet1.xml')).toContain('<autoFilter ref="A1:AB2"/>');
  expect(await parte(libro, 'xl/worksheets/sheet3.xml')).toContain(
    '<cols><col min="1" max="1" width="30" customWidth="1"/></cols><sheetData></sheetData><autoFilter ref="A1:A1"/>',
  );
});

test('a column is as wide as it was asked, unless that would cut what it holds', async () => {
  const filas = [
    ['Total', 'Percepciones e impuestos', 'Unidad', 'Vendido', 'Fecha', 'Notas'],
    [1, null, 'Renault Kangoo 1.6 Confort', 1_234_567_890.5, '2026-12-26T07:45:00.000Z', 'x'.repeat(400)],
  ];
  // Packed rows must give the same widths as plain ones.
  for (const suyas of [filas, new FilasEmpacadas(filas)]) {
    const formatos = ['numero', 'dinero', 'texto', 'dinero', 'fechaHora', 'texto'] as const;
    const anchos = [14, 16, 12, 14, 16, 20];
    const libro = await crearLibro([{ nombre: 'Hoja', filas: suyas, anchos, formatos }]);
    const hoja = await parte(libro, 'xl/worksheets/sheet1.xml');
    // The 24 letters of the second title raise 16 to 26, the 26 of the van raise 12 to 31, and the
    // note of 400 stops at 45. Where all fits, the width stays as asked.
    expect(hoja.match(/(?<= width=")\d+/g)).toEqual(['14', '26', '31', '18', '16', '45']);
  }
});

test('reads the ways in which other programs write a sheet', async () => {
  const libro = await ajeno({
    'xl/SharedStrings.xml': `<?xml version="1.0"?><x:sst xmlns:x="m">
      <x:si><x:t>Precio</x:t></x:si>
      <x:si><x:r><x:rPr><x:b/></x:rPr><x:t xml:space="preserve">Yerba </x:t></x:r><x:r><x:t>&#x31; kg</x:t></x:r>
        <x:rPh sb="0" eb="1"><x:t>guía</x:t></x:rPh></x:si>
      <x:si><x:t/></x:si><x:si><x:t><![CDATA[A&B]]><!-- > --> _x000D_</x:t></x:si></x:sst>`,
    'xl/workbook.xml': `<workbook><sheets><sheet name='a > b' sheetId='7' d3:id='rId9' /></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships><Relationship Target="styles.xml" Id="rId1"/>
      <Relationship Target = '/xl/worksheets/datos.xml' Id = 'rId9'/></Relationships>`,
    'xl/worksheets/datos.xml': `<x:worksheet xmlns:x="m"><x:cols><x:col min="1"/></x:cols><x:sheetData>
      <x:row><x:c t="s"><x:v>0</x:v></x:c><x:c t="s"><x:v>1</x:v></x:c><x:c t="s"><x:v>2</x:v></x:c>
        <x:c t="s"><x:v>3</x:v></x:c><x:c t="s"><x:v>99</x:v></x:c></x:row>
      <x:row r="2" />
      <x:row r='4'><x:c t='b' r='C4'><x:v>1</x:v></x:c><x:c s='1'/><x:c><x:f>1&lt;2</x:f><x:v>1.5E2</x:v></x:c></x:row>
      <x:row r="5"><x:c r="A5"><x:v>1</x:v></x:c></x:row>
      <x:row r="5"><x:c r="A5" t="e"><x:v>#DIV/0!</x:v></x:c><x:c r="B5" t="str"><x:v>0x10</x:v></x:c></x:row>
      <x:row r="1048576" ht="15"><x:c r="A1048576" s="3"/></x:row>
      </x:sheetData><x:controls><xdr:row>9</xdr:row></x:controls></x:worksheet>`,
  });
  // The line break after the ZIP must not matter. Text 99 doesn't exist and reads as empty; the
  // phonetic guide is left out. Row 3 is missing but keeps its place, and cells without a
  // reference follow the one before: after C4 come D4 and E4. Of the two rows numbered 5 the later
  // one wins, and the last row, which has only a style, adds nothing.
  expect(await leerXlsx(Buffer.concat([libro, Buffer.from('\r\n')]))).toEqual([
    ['Precio', 'Yerba 1 kg', '', 'A&B \r', ''],
    [],
    [],
    [null, null, 'SI', null, 150],
    ['#DIV/0!', '0x10'],
  ]);
});

test('of a workbook only the visible sheets with rows are offered, first the one with titles', async () => {
  const hoja = (texto: string) =>
    `<worksheet><sheetData>${texto && `<row><c t="str"><v>${texto}</v></c></row>`}</sheetData></worksheet>`;
  const libro = await ajeno({
    'xl/workbook.xml': `<workbook><sheets><sheet name="Vieja" state="hidden" r:id="a"/><sheet name="Tapa" r:id="b"/>
      <sheet name="Gráfico" r:id="c"/><sheet name="Vacía" r:id="d"/><sheet name="Lista" r:id="e"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships>${Object.entries({ a: 1, b: 2, d: 4, e: 5 })
      .map(([id, n]) => `<Relationship Id="${id}" Target="worksheets/sheet${n}.xml"/>`)
      .join('')}<Relationship Id="c" Target="chartsheets/sheet1.xml"/></Relationships>`,
    'xl/chartsheets/sheet1.xml': '<chartsheet/>',
    'xl/worksheets/sheet1.xml': hoja('Nombre'),
    'xl/worksheets/sheet2.xml': hoja('Mi negocio'),
    'xl/worksheets/sheet4.xml': hoja(''),
    'xl/worksheets/sheet5.xml': hoja('Nombre'),
  });
  // "Lista" scores 1 and passes "Tapa", which scores 0 though it stands earlier. "Vieja" has the
  // title too but is hidden; the chart and the empty sheet aren't offered.
  const { filas, hojas } = await abrirPlanilla(libro, 'a.xlsx', ([fila]) => Number(fila?.[0] === 'Nombre'));
  expect([filas, hojas.map((h) => h.nombre)]).toEqual([[['Nombre']], ['Lista', 'Tapa']]);
});

test('a number that is shown as a percentage is read as it is shown', async () => {
  const celdas = [0.1, 0.1, 0.12125, 10, 10, 0.07].map((v, s) => `<c s="${s}"><v>${v}</v></c>`);
  // A cell's `s` is a position in this list. The extra `xf` under `cellStyleXfs` must not count,
  // or every style would shift by one.
  const estilos = [0, 9, 164, 165, 166, 10].map((id) => `<xf numFmtId="${id}"><alignment/></xf>`);
  const libro = await ajeno({
    'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="0.000\\ %"/>
      <numFmt numFmtId="165" formatCode="0&quot; %&quot;"/><numFmt numFmtId="166" formatCode="0\\%"/></numFmts>
      <cellStyleXfs><xf numFmtId="9"/></cellStyleXfs><cellXfs>${estilos.join('')}</cellXfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row>${celdas.join('')}</row></sheetData></worksheet>`,
  });
  // A quoted or escaped percent sign is mere text, so those 10s stay numbers. 0.07 * 100 gives
  // 7.000000000000001 in floating point and still has to read "7%".
  expect(await leerXlsx(libro)).toEqual([[0.1, '10%', '12,125%', 10, 10, '7%']]);
});

test('a file that cannot be read says what to do', async () => {
  const bueno = await crearXlsx([['Precio'], [1500]]);
  // One that says it inflates to 3 GB, and one whose content is no longer what was saved.
  const bomba = await hojaAjena('<row/>');
  // Copied before `bomba` is altered, so that each file has just one fault.
  const danado = Buffer.from(bomba);
  // The ZIP's closing record takes the last 22 bytes when it has no comment, and holds the
  // directory's offset at its byte 16. In a directory entry, the checksum is at byte 16 and the
  // inflated size at 24.
  const directorio = bomba.readUInt32LE(bomba.length - 6);
  bomba.writeUInt32LE(3_000_000_000, directorio + 24);
  danado.writeUInt32LE(1, directorio + 16);

  // Small on disk: one long text that thousands of cells name.
  const repetida = await ajeno({
    'xl/sharedStrings.xml': `<sst><si><t>${'x'.repeat(200_000)}</t></si></sst>`,
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${'<row><c t="s"><v>0</v></c></row>'.repeat(20_000)}</sheetData></worksheet>`,
  });

  const viejo = 'Ese es un formato viejo de Excel (.xls).';
  const otroTipo = 'Ese tipo de archivo no lo podemos leer.';
  const roto = 'No pudimos abrir ese archivo de Excel.';
  const sinHojas = 'El archivo no tiene ninguna hoja con datos.';
  const enorme = 'Esa planilla es demasiado grande.';
  // The name is judged before the content: a good workbook called .XLS is refused. Row 1048577 and
  // column XFE are one past Excel's limits, and a thousand rows reaching XFD would be 16 million
  // cells, though all are empty.
  for (const [nombre, bytes, mensaje] of [
    ['LISTA.XLS', bueno, viejo],
    ['lista.pdf', Buffer.from('%PDF'), otroTipo],
    ['lista.xlsx', Buffer.from('hola'), roto],
    ['lista.xlsx', bueno.subarray(0, 900), roto],
    ['lista.xlsx', danado, roto],
    ['lista.ods', await ajeno({ 'content.xml': '<office/>' }), sinHojas],
    ['lista.xlsx', bomba, enorme],
    ['lista.xlsx', repetida, enorme],
    ['lista.xlsx', await hojaAjena('<row r="1048577"><c><v>1</v></c></row>'), enorme],
    ['lista.xlsx', await hojaAjena('<row><c r="XFE1"><v>1</v></c></row>'), enorme],
    ['lista.xlsx', await hojaAjena('<row><c r="XFD1"/></row>'.repeat(1000)), enorme],
    ['lista.csv', Buffer.alloc(20_000, ';'), enorme],
  ] as const) {
    const lectura = leerPlanilla(bytes, nombre);
    await expect(lectura, `${nombre}: ${mensaje}`).rejects.toThrow(mensaje);
    await expect(lectura).rejects.toBeInstanceOf(ErrorUsuario);
  }
  // Shows that `bueno` can be read, so its refusal above was due to the name alone.
  expect(await leerPlanilla(bueno, 'lista.xlsm')).toEqual([['Precio'], [1500]]);
});

test('reads CSV with any separator, quoting and encoding', async () => {
  // A blank line between others gives `[null]`, while a last line of bare separators is dropped. A
  // quote inside an unquoted field is an ordinary character.
  for (const [texto, filas] of [
    [
      'a;b,c\n1;2',
      [
        ['a', 'b,c'],
        ['1', '2'],
      ],
    ],
    ['a\tb\tc;d\r\n', [['a', 'b', 'c;d']]],
    ['Sur, Lanús\n\na;b,c\n1;2\n;;\n', [['Sur, Lanús'], [null], ['a', 'b,c'], ['1', '2']]],
    ['\ufeffa,b\r\r\n , "x ""y"", z"  ,', [['a', 'b'], [null], [null, 'x "y", z', null]]],
    ['caño 1/2" ;"dos\r\nlíneas"', [['caño 1/2"', 'dos\r\nlíneas']]],
    ['a;"sin cerrar;b\n', [['a', 'sin cerrar;b']]],
    ['="0012";"=""0013""";=""', [['0012', '0013', null]]],
    ['', []],
  ] as const) {
    expect(await leerCsv(Buffer.from(texto)), texto).toEqual(filas);
  }
  // Byte 0x80 is the euro sign in Windows-1252, but invalid here as UTF-8 and a control character
  // in Latin-1.
  const windows = Buffer.from('Ñoquis;\x80 5', 'latin1');
  expect(await leerPlanilla(windows, 'Lista.TXT')).toEqual([['Ñoquis', '€ 5']]);
  const unicode = Buffer.from('\ufeffÑoquis\t€ 5', 'utf16le');
  expect(await leerPlanilla(unicode, 'lista.txt')).toEqual([['Ñoquis', '€ 5']]);
});

test('the till is served while a big sheet is written and read', async () => {
  // Counts the turns of the event loop that `trabajo` leaves to others. Work done in one go would
  // leave hardly any.
  const vueltasDurante = async <T>(trabajo: Promise<T>) => {
    let vueltas = 0;
    let espera = setImmediate(function contar() {
      vueltas++;
      // Kept up to date so that `clearImmediate` stops the latest one; otherwise the count would
      // go on after the work.
      espera = setImmediate(contar);
    });
    const resultado = await trabajo;
    clearImmediate(espera);
    return { resultado, vueltas };
  };
  const filas = Array.from({ length: 10_000 }, (_, i) => [i, 'Yerba', i * 1.5, 'Almacén']);
  const escrito = await vueltasDurante(crearXlsx(filas));
  const leido = await vueltasDurante(leerXlsx(escrito.resultado));
  expect(leido.resultado).toEqual(filas);
  expect(Math.min(escrito.vueltas, leido.vueltas)).toBeGreaterThan(20);
});
