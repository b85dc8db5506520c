import { redondear } from '#shared/formato.ts';
import { columnaAIndice } from './columnas.ts';
import { type Celda, type Fila, Grilla, MAXIMO_CELDAS } from './grilla.ts';
import { demasiadoGrande, sinHojas } from './rechazos.ts';
import { type ContarTitulos, FILAS_DE_TITULOS } from './titulos.ts';
import { atributo, lectorXml, type Oyente } from './xml.ts';
import { abrirZip, type Leido, type Partes } from './zip.ts';

/** A sheet of a workbook that holds rows. */
export interface Hoja {
  nombre: string;
  /**
   * Formulas give their stored results, dates their serial number, and percentages the text that people see: a
   * discount of "10%" is stored as 0.1.
   */
  leer(): Promise<Fila[]>;
}

/** The rows of a workbook's first sheet. */
export async function leerXlsx(bytes: Buffer): Promise<Fila[]> {
  const [primera] = await abrirLibro(bytes);
  return primera ? primera.leer() : [];
}

/** The visible sheets with rows, those without titles after the others. */
export async function abrirLibro(bytes: Buffer, contarTitulos: ContarTitulos = () => 0): Promise<Hoja[]> {
  const partes = await abrirZip(bytes);
  const hojas = await hojasALaVista(partes);
  if (hojas.length === 0) throw sinHojas();
  const comunes = { cadenas: await leerCadenas(partes), porcentajes: await estilosDePorcentaje(partes) };
  const conFilas: (Hoja & { titulos: number })[] = [];
  const leido = { bytes: 0 };
  for (const { nombre, parte } of hojas) {
    const leer = (alcance?: Alcance) => leerHoja(partes, parte, comunes, alcance);
    // The only one is read whatever it holds.
    const primeras = hojas.length > 1 ? await leer({ hasta: FILAS_DE_TITULOS, leido }) : [];
    if (hojas.length > 1 && primeras.length === 0) continue;
    conFilas.push({ nombre, leer: () => leer(), titulos: Math.sign(contarTitulos(primeras)) });
  }
  return conFilas.sort((a, b) => b.titulos - a.titulos);
}

interface Comunes {
  cadenas: readonly string[];
  porcentajes: ReadonlySet<number>;
}

interface Alcance {
  /** No more rows than about these are needed. */
  hasta?: number;
  leido?: Leido;
}

async function leerHoja(
  partes: Partes,
  parte: string,
  { cadenas, porcentajes }: Comunes,
  { hasta = Number.POSITIVE_INFINITY, leido }: Alcance = {},
): Promise<Fila[]> {
  const grilla = new Grilla();
  await recorrer(
    partes,
    parte,
    new LectorHoja(grilla, cadenas, porcentajes),
    () => grilla.filas.length > hasta,
    leido,
  );
  return grilla.terminar();
}

async function recorrer(
  partes: Partes,
  nombre: string,
  oyente: Oyente,
  alcanza = () => false,
  leido?: Leido,
): Promise<void> {
  const leer = partes.get(nombre);
  if (!leer) return;
  const recibir = lectorXml(oyente);
  for await (const trozo of leer(leido)) {
    recibir(trozo);
    if (alcanza()) return;
  }
}

/** In the workbook's order. One that doesn't say which it has shows the first that there is. */
async function hojasALaVista(partes: Partes): Promise<{ nombre: string; parte: string }[]> {
  const hojas: { nombre: string; id: string | undefined }[] = [];
  await recorrer(partes, 'xl/workbook.xml', {
    abre(elemento, atributos) {
      if (elemento !== 'sheet' || /hidden/i.test(atributo(atributos, 'state') ?? '')) return;
      hojas.push({ nombre: atributo(atributos, 'name') ?? '', id: atributo(atributos, 'id') });
    },
  });
  const destinos = new Map<string | undefined, string>();
  await recorrer(partes, 'xl/_rels/workbook.xml.rels', {
    abre(elemento, atributos) {
      const destino = elemento === 'Relationship' && atributo(atributos, 'Target');
      if (destino) destinos.set(atributo(atributos, 'Id'), ubicar(destino).toLowerCase());
    },
  });
  const halladas = hojas.flatMap(({ nombre, id }) => {
    const parte = destinos.get(id) ?? '';
    return partes.has(parte) && !SIN_CELDAS.test(parte) ? [{ nombre, parte }] : [];
  });
  const suelta = partes.has('xl/worksheets/sheet1.xml')
    ? 'xl/worksheets/sheet1.xml'
    : [...partes.keys()].find((parte) => /^xl\/worksheets\/[^/]+\.xml$/.test(parte));
  return halladas.length > 0 || !suelta ? halladas : [{ nombre: '', parte: suelta }];
}

/** A chart can have a sheet of its own. */
const SIN_CELDAS = /^xl\/(chart|dialog|macro)sheets\//;

/** A relationship's target counts from the workbook's folder, or from the package's root. */
function ubicar(destino: string): string {
  return destino.startsWith('/') ? destino.slice(1) : `xl/${destino.replace(/^\.\//, '')}`;
}

/** Most programs keep the texts of all sheets in one table, and cells name them by position. */
async function leerCadenas(partes: Partes): Promise<string[]> {
  const cadenas: string[] = [];
  const rico = new TextoRico();
  await recorrer(partes, 'xl/sharedstrings.xml', {
    abre: (elemento) => rico.abre(elemento),
    texto: (texto) => rico.texto(texto),
    cierra(elemento) {
      rico.cierra(elemento);
      if (elemento !== 'si') return;
      if (cadenas.length === MAXIMO_CELDAS) throw demasiadoGrande();
      cadenas.push(rico.tomar());
    },
  });
  return cadenas;
}

/** The looks that show a number as a percentage. Cells name theirs by position. */
async function estilosDePorcentaje(partes: Partes): Promise<Set<number>> {
  // These two formats are built in.
  const formatos = new Set<string | undefined>(['9', '10']);
  const estilos = new Set<number>();
  let dentroDe = '';
  let posicion = 0;
  await recorrer(partes, 'xl/styles.xml', {
    abre(elemento, atributos) {
      if (elemento === 'numFmts' || elemento === 'cellXfs') dentroDe = elemento;
      else if (elemento === 'numFmt' && dentroDe === 'numFmts') {
        // In quotes or escaped, the sign is only printed after the number as it is.
        const signos = atributo(atributos, 'formatCode')?.replace(/"[^"]*"|[\\_*]./g, '');
        if (signos?.includes('%')) formatos.add(atributo(atributos, 'numFmtId') ?? '');
      } else if (elemento === 'xf' && dentroDe === 'cellXfs') {
        if (formatos.has(atributo(atributos, 'numFmtId'))) estilos.add(posicion);
        posicion++;
      }
    },
    cierra(elemento) {
      if (elemento === dentroDe) dentroDe = '';
    },
  });
  return estilos;
}

/** A text in runs of different looks. The phonetic guides that some programs add are no part of it. */
class TextoRico implements Oyente {
  private junto = '';
  private enTexto = false;
  private enGuia = false;

  abre(elemento: string): void {
    if (elemento === 't') this.enTexto = !this.enGuia;
    else if (elemento === 'rPh') this.enGuia = true;
  }

  texto(texto: string): void {
    if (this.enTexto) this.junto += texto;
  }

  cierra(elemento: string): void {
    if (elemento === 't') this.enTexto = false;
    else if (elemento === 'rPh') this.enGuia = false;
  }

  tomar(): string {
    const texto = decodificar(this.junto);
    this.junto = '';
    return texto;
  }
}

/** Excel writes the characters that XML can't hold by their code: a carriage return is _x000D_. */
function decodificar(texto: string): string {
  if (!texto.includes('_x')) return texto;
  return texto.replace(/_x([\dA-F]{4})_/gi, (_, codigo: string) =>
    String.fromCharCode(Number.parseInt(codigo, 16)),
  );
}

class LectorHoja implements Oyente {
  private readonly grilla: Grilla;
  private readonly cadenas: readonly string[];
  private readonly porcentajes: ReadonlySet<number>;
  private readonly rico = new TextoRico();
  private enDatos = false;
  private enValor = false;
  private columna = 0;
  private tipo: string | undefined;
  private esPorcentaje = false;
  private valor: string | undefined;

  constructor(grilla: Grilla, cadenas: readonly string[], porcentajes: ReadonlySet<number>) {
    this.grilla = grilla;
    this.cadenas = cadenas;
    this.porcentajes = porcentajes;
  }

  abre(elemento: string, atributos: string): void {
    // Drawings and controls, after the data, have rows of their own.
    if (elemento === 'sheetData') this.enDatos = true;
    if (!this.enDatos) return;
    if (elemento === 'c') this.abrirCelda(atributos);
    else if (elemento === 'v') {
      this.enValor = this.valor === undefined;
      this.valor ??= '';
    } else if (elemento === 'row') {
      const numero = Number(atributo(atributos, 'r'));
      this.grilla.abrirFila(numero >= 1 ? Math.floor(numero) - 1 : undefined);
    } else this.rico.abre(elemento);
  }

  texto(texto: string): void {
    if (this.enValor) this.valor += texto;
    else this.rico.texto(texto);
  }

  cierra(elemento: string): void {
    if (elemento === 'v') this.enValor = false;
    else if (elemento === 'c' && this.enDatos) this.grilla.poner(this.leerCelda(), this.columna);
    else if (elemento === 'sheetData') this.enDatos = false;
    else this.rico.cierra(elemento);
  }

  private abrirCelda(atributos: string): void {
    const referencia = atributo(atributos, 'r');
    this.columna = referencia === undefined ? this.grilla.siguiente : columnaAIndice(referencia);
    this.tipo = atributo(atributos, 't');
    this.esPorcentaje = this.porcentajes.size > 0 && this.porcentajes.has(Number(atributo(atributos, 's')));
    this.valor = undefined;
  }

  private leerCelda(): Celda {
    const { tipo, valor } = this;
    const rico = this.rico.tomar();
    if (tipo === 'inlineStr') return rico;
    if (tipo === 'b') return valor === '1' ? 'SI' : 'NO';
    if (valor === undefined) return null;
    if (tipo === 's') return this.cadenas[Number.parseInt(valor, 10)] ?? '';
    if (tipo === 'str' || tipo === 'e') return decodificar(valor);
    if (valor === '') return null;
    const numero = DECIMAL.test(valor) ? Number(valor) : Number.NaN;
    if (!Number.isFinite(numero)) return valor;
    return this.esPorcentaje ? `${redondear(numero * 100, 6)}%`.replace('.', ',') : numero;
  }
}

const DECIMAL = /^\s*[-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[-+]?\d+)?\s*$/i;
