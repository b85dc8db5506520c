import { aPesos, esDia } from '#shared/formato.ts';
import { anchoDeDinero, anchoDeTexto, type Medida, medir } from './anchos.ts';
import { indiceAColumna } from './columnas.ts';
import { FilasEmpacadas } from './filasEmpacadas.ts';
import type { Celda, Fila } from './grilla.ts';
import { escapar } from './xml.ts';
import { crearZip } from './zip.ts';

type Formato = 'texto' | 'dinero' | 'numero' | 'fecha' | 'fechaHora';

export interface HojaXlsx<Filas = readonly Fila[]> {
  nombre: string;
  /** The first one holds the titles. Money goes in pesos (`pesosXlsx`), dates as they are stored. */
  filas: Filas;
  /** By column, in characters; 18 where there is none. One too narrow for what it holds grows. */
  anchos?: readonly number[];
  /** By column. */
  formatos?: readonly Formato[];
  /** The currency of each row after the titles. With it, money shows its sign. */
  monedas?: readonly string[];
}

type Hoja = HojaXlsx<readonly Fila[] | FilasEmpacadas>;

/** A workbook of one sheet without column formats. */
export function crearXlsx(filas: readonly Fila[], nombre = 'Productos', anchos?: readonly number[]) {
  return crearLibro([{ nombre, filas, anchos }]);
}

/** The bytes of an XLSX file. */
export function crearLibro(hojas: readonly Hoja[]): Promise<Buffer> {
  return crearZip([
    ['[Content_Types].xml', [XML, tiposDeContenido(hojas.length)]],
    ['_rels/.rels', [XML, relaciones([['officeDocument', 'xl/workbook.xml']])]],
    ['xl/workbook.xml', [XML, indiceDeHojas(hojas)]],
    [
      'xl/_rels/workbook.xml.rels',
      [
        XML,
        relaciones([
          ...hojas.map((_, i) => ['worksheet', `worksheets/sheet${i + 1}.xml`] as const),
          ['styles', 'styles.xml'],
        ]),
      ],
    ],
    ['xl/styles.xml', [XML, ESTILOS]],
    ...hojas.map((hoja, i) => [`xl/worksheets/sheet${i + 1}.xml`, escribirHoja(hoja)] as const),
  ]);
}

/** The value of a money cell. */
export function pesosXlsx(centavos: number | null | undefined): number | null {
  return centavos == null ? null : aPesos(Math.round(centavos));
}

const INSTANTE = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[-+]\d\d:\d\d)$/;
const DIA_MS = 86_400_000;
const ARGENTINA_MS = -3 * 3_600_000;
const EPOCA = 25_569; // 1970-01-01

/** Days since 1899-12-30 on the Argentine clock, as spreadsheets count them; NaN for a text that is no date. */
export function serieExcel(texto: string): number {
  if (esDia(texto)) return Date.parse(texto) / DIA_MS + EPOCA;
  return INSTANTE.test(texto) ? (Date.parse(texto) + ARGENTINA_MS) / DIA_MS + EPOCA : Number.NaN;
}

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const PAQUETE = 'http://schemas.openxmlformats.org/package/2006';
const DOCUMENTO = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PLANILLA = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const CONTENIDO = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

function tiposDeContenido(hojas: number): string {
  const parte = (nombre: string, tipo: string) =>
    `<Override PartName="/xl/${nombre}.xml" ContentType="${CONTENIDO}.${tipo}+xml"/>`;
  return [
    `<Types xmlns="${PAQUETE}/content-types">`,
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    parte('workbook', 'sheet.main'),
    ...Array.from({ length: hojas }, (_, i) => parte(`worksheets/sheet${i + 1}`, 'worksheet')),
    parte('styles', 'styles'),
    '</Types>',
  ].join('');
}

function relaciones(destinos: readonly (readonly [tipo: string, destino: string])[]): string {
  const cada = destinos.map(
    ([tipo, destino], i) =>
      `<Relationship Id="rId${i + 1}" Type="${DOCUMENTO}/${tipo}" Target="${destino}"/>`,
  );
  return `<Relationships xmlns="${PAQUETE}/relationships">${cada.join('')}</Relationships>`;
}

function indiceDeHojas(hojas: readonly Hoja[]): string {
  const nombres = hojas.map(({ nombre }, i) => nombreDeHoja(nombre, i));
  const cada = nombres.map(
    (nombre, i) => `<sheet name="${escapar(nombre)}" sheetId="${i + 1}" r:id="rId${i + 1}"/>`,
  );
  // Without these hidden names LibreOffice shows no filters.
  const definidos = hojas.flatMap(({ filas }, i) => {
    const { columna, fila } = ultimaCelda(filas);
    const hoja = escapar(`'${nombres[i]?.replaceAll("'", "''")}'`);
    return [
      `<definedName name="_xlnm._FilterDatabase" localSheetId="${i}" hidden="1">${hoja}!$A$1:$${columna}$${fila}</definedName>`,
      // Its titles, again on each page of paper.
      `<definedName name="_xlnm.Print_Titles" localSheetId="${i}">${hoja}!$1:$1</definedName>`,
    ];
  });
  return [
    `<workbook xmlns="${PLANILLA}" xmlns:r="${DOCUMENTO}">`,
    `<sheets>${cada.join('')}</sheets><definedNames>${definidos.join('')}</definedNames></workbook>`,
  ].join('');
}

function nombreDeHoja(nombre: string, i: number): string {
  return nombre.replace(/[\\/?*[\]:]/g, ' ').slice(0, 31) || `Hoja ${i + 1}`;
}

/** Where the used range ends, for the filters. */
function ultimaCelda(filas: Hoja['filas']): { columna: string; fila: number } {
  return { columna: indiceAColumna(cuantasColumnas(filas) - 1), fila: Math.max(filas.length, 1) };
}

function cuantasColumnas(filas: Hoja['filas']): number {
  if (filas instanceof FilasEmpacadas) return Math.max(filas.medidas.length, 1);
  return filas.reduce((mayor, fila) => Math.max(mayor, fila.length), 1);
}

// Positions in `cellXfs` below.
const TITULO = 1;
const ESTILO = { texto: 0, dinero: 2, numero: 3, fecha: 4, fechaHora: 5 } as const;
const DOLARES = 6;
const PESOS = 7;

const ESTILOS = [
  `<styleSheet xmlns="${PLANILLA}">`,
  '<numFmts count="5">',
  '<numFmt numFmtId="164" formatCode="#,##0.00"/>',
  '<numFmt numFmtId="165" formatCode="dd/mm/yyyy"/>',
  '<numFmt numFmtId="166" formatCode="dd/mm/yyyy hh:mm"/>',
  '<numFmt numFmtId="167" formatCode="&quot;US$ &quot;#,##0.00"/>',
  '<numFmt numFmtId="168" formatCode="&quot;$ &quot;#,##0.00"/>',
  '</numFmts>',
  '<fonts count="2">',
  '<font><sz val="11"/><name val="Calibri"/></font>',
  '<font><b/><sz val="11"/><name val="Calibri"/></font>',
  '</fonts>',
  '<fills count="3">',
  '<fill><patternFill patternType="none"/></fill>',
  '<fill><patternFill patternType="gray125"/></fill>',
  '<fill><patternFill patternType="solid"><fgColor rgb="FFE9E8FC"/></patternFill></fill>',
  '</fills>',
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  '<cellXfs count="8">',
  '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
  '<xf numFmtId="0" fontId="1" fillId="2" borderId="0" xfId="0" applyFont="1" applyFill="1"/>',
  ...[164, 3, 165, 166, 167, 168].map(
    (id) => `<xf numFmtId="${id}" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>`,
  ),
  '</cellXfs>',
  '</styleSheet>',
].join('');

/** On A4, lying down: all its columns side by side, with lines between, on as many pages as its rows take. */
const EN_PAPEL = [
  '<printOptions gridLines="1"/>',
  '<pageMargins left="0.4" right="0.4" top="0.5" bottom="0.5" header="0.3" footer="0.3"/>',
  '<pageSetup paperSize="9" orientation="landscape" fitToHeight="0"/>',
].join('');

const TROZO = 32 * 1024;

/** Given out in pieces, so that a long sheet is never whole in memory nor made in one go. */
function* escribirHoja(hoja: Hoja): Generator<string> {
  const letras = Array.from({ length: cuantasColumnas(hoja.filas) }, (_, j) => indiceAColumna(j));
  const anchos = anchosDe(hoja);
  yield [
    `${XML}<worksheet xmlns="${PLANILLA}">`,
    '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
    '<sheetViews><sheetView workbookViewId="0">',
    '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>',
    '</sheetView></sheetViews><cols>',
    ...letras.map(
      (_, j) => `<col min="${j + 1}" max="${j + 1}" width="${anchos[j] ?? ANCHO}" customWidth="1"/>`,
    ),
    '</cols><sheetData>',
  ].join('');

  let trozo = '';
  let i = 0;
  for (const fila of hoja.filas) {
    trozo += `<row r="${i + 1}">`;
    for (const [j, valor] of fila.entries()) {
      trozo += escribirCelda(valor, `${letras[j]}${i + 1}`, hoja, i, j);
    }
    trozo += '</row>';
    i++;
    if (trozo.length > TROZO) {
      yield trozo;
      trozo = '';
    }
  }
  const { columna, fila } = ultimaCelda(hoja.filas);
  yield `${trozo}</sheetData><autoFilter ref="A1:${columna}${fila}"/>${EN_PAPEL}</worksheet>`;
}

const ANCHO = 18;

function anchosDe({ filas, anchos, formatos, monedas }: Hoja): number[] {
  const [titulos] = filas;
  const contenido = (medida: Medida, formato?: Formato) => {
    if (formato === 'dinero') return anchoDeDinero(medida, monedas !== undefined);
    // They are stored longer than they show.
    return formato === 'fecha' || formato === 'fechaHora' ? 0 : anchoDeTexto(medida);
  };
  const medidas = filas instanceof FilasEmpacadas ? filas.medidas : medir(filas);
  return Array.from({ length: cuantasColumnas(filas) }, (_, j) =>
    Math.max(
      anchos?.[j] ?? ANCHO,
      String(titulos?.[j] ?? '').length + 2,
      medidas[j] ? contenido(medidas[j], formatos?.[j]) : 0,
    ),
  );
}

function escribirCelda(valor: Celda, referencia: string, hoja: Hoja, i: number, j: number): string {
  if (valor == null || valor === '') return '';
  const formato = i === 0 ? undefined : hoja.formatos?.[j];
  if (typeof valor === 'number') {
    // One "NaN" and Excel takes the whole file for damaged.
    if (!Number.isFinite(valor)) return '';
    // Rounding by multiplying would give amounts of thousands of millions a stray last decimal.
    const redondo = Number(valor.toFixed(6)) + 0;
    return celdaNumero(referencia, redondo, i === 0 ? TITULO : estilo(formato, hoja.monedas, i));
  }
  if (formato === 'fecha' || formato === 'fechaHora') {
    const serie = serieExcel(valor);
    if (!Number.isNaN(serie)) return celdaNumero(referencia, serie, ESTILO[formato]);
  }
  const atributos = i === 0 ? ` s="${TITULO}"` : '';
  return `<c r="${referencia}"${atributos} t="inlineStr"><is><t xml:space="preserve">${escapar(proteger(valor))}</t></is></c>`;
}

function celdaNumero(referencia: string, valor: number, estilo: number): string {
  return `<c r="${referencia}"${estilo ? ` s="${estilo}"` : ''}><v>${valor}</v></c>`;
}

function estilo(formato: Formato | undefined, monedas: HojaXlsx['monedas'], i: number): number {
  if (!formato) return 0;
  if (formato === 'dinero' && monedas) return monedas[i - 1] === 'USD' ? DOLARES : PESOS;
  return ESTILO[formato];
}

/** A code such as AB_x0041_ would read as the character it seems to stand for: its first _ is written by code. */
function proteger(texto: string): string {
  return texto.includes('_x') ? texto.replace(/_(?=x[\dA-F]{4}_)/gi, '_x005F_') : texto;
}
