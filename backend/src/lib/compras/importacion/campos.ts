import { aCentavos, enMayuscula, texto } from '#shared/formato.ts';
import { CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import type { Funcion } from '#shared/funciones.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { leerUnidad, type Unidad } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import type { Celda, Fila } from '../../archivos/planilla/index.ts';
import { ALFABETO_CODIGO } from '../../catalogo/codigos.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { vocabularioDe } from '../../nucleo/rubro.ts';
import {
  celdaVacia,
  citar,
  codigoDeCelda,
  conMedida,
  diceNada,
  ES_TOTAL,
  enDolares,
  esSubtotal,
  esTotal,
  quizasTotal,
  textoDeCelda,
} from '../planillas/celdas.ts';
import { type Cifras, porElIva } from '../planillas/cifras.ts';
import { MONEDA, TITULOS_DE_BARRAS } from '../planillas/columnas.ts';
import { type Columnas, columnasOfrecidas, type Ofrecidos } from '../planillas/revision.ts';

/** What a row of a sheet of products says. Money is in centavos. */
export interface DatosFila {
  nombre?: string;
  /** Without what other columns add to it. */
  soloNombre?: string;
  /** The barcode, or whatever code the article goes by. */
  codigo?: string;
  /** The shop's own number, where the sheet has both. */
  otroCodigo?: string;
  precio?: number;
  costo?: number;
  stock?: number;
  minimo?: number;
  categoria?: string;
  proveedor?: string;
  marca?: string;
  unidad?: Unidad;
  /** As they are written: one size, or several. */
  talles?: string;
  colores?: string;
  /** Its name or its code begins with "Total". */
  quizasTotal?: boolean;
}

/** A measure in a column of its own is part of the name. */
export type CampoProducto =
  Exclude<keyof DatosFila, 'soloNombre' | 'otroCodigo' | 'quizasTotal'> | 'barras' | 'medida' | 'moneda';

// biome-ignore format: the words read better as paragraphs than one to a line
export const CAMPOS: Ofrecidos<CampoProducto> = [
  ['nombre', ['nombre', 'descri', 'producto', '=articulo', 'articulo', 'detalle', '=item', 'denominacion', '=servicio'], 'Nombre'],
  ['medida', ['medida'], 'Sigue al nombre'],
  ['barras', TITULOS_DE_BARRAS, 'Código de barras'],
  ['codigo', ['codigo', 'cod', 'cod art', 'codart', 'cod int', 'cod prod', 'sku', 'plu', '=articulo'], 'Código'],
  ['precio', ['precio', 'pvp', 'pvp ', 'venta', 'p venta', 'pventa', 'p vta', 'pvta', 'lista ', 'p lista '], 'Precio de venta'],
  ['costo', ['costo', 'precio costo', 'p costo', 'pcosto', 'ultimo costo', 'ult costo', 'compra', 'precio compra', 'p compra',
    'pcompra', 'neto', '=neto', 'precio neto', '=precio neto', '=precio lista', '=lista', '=p lista'], 'Precio de compra'],
  ['moneda', MONEDA, 'Moneda'],
  ['stock', ['stock', 'stk', 'cant', 'exist', 'unidades'], 'Stock'],
  ['minimo', ['minimo', 'stock min', 'stk min', 'exist min', 'existencia min', 'min', 'punto pedido'], 'Stock mínimo'],
  ['categoria', ['categoria', 'rubro', 'familia', 'seccion', 'grupo', 'linea', 'subrubro'], 'Categoría'],
  ['proveedor', ['proveedor', 'prov', 'distribuidor'], 'Proveedor'],
  ['marca', ['marca', 'fabricante'], 'Marca'],
  ['unidad', ['unidad', 'um', 'se vende por'], 'Se vende por'],
  ['talles', ['talle', 'talla', 'numeracion', 'numeros'], 'Talles'],
  ['colores', ['color'], 'Colores'],
];

/** In the shop's own words. */
export function camposDe(db: Base): Columnas<CampoProducto> {
  const funciones = funcionesActivas(db);
  const { categoria } = vocabularioDe(db);
  const campos = CAMPOS.map(
    ([campo, palabras, nombre]) =>
      [campo, palabras, campo === 'categoria' ? enMayuscula(categoria) : nombre] as const,
  );
  return columnasOfrecidas(campos, (campo) => {
    if (campo === 'talles' || campo === 'colores')
      return !funciones.has('variantes') && 'tu comercio no usa talles ni colores';
    if (campo === 'unidad') return !seFracciona(funciones) && 'en tu comercio todo se vende por unidad';
    return false;
  });
}

const seFracciona = (funciones: ReadonlySet<Funcion>) => CON_FRACCIONES.some((f) => funciones.has(f));

export const esCifra = (campo: string) =>
  campo === 'precio' || campo === 'costo' || campo === 'stock' || campo === 'minimo';

/** The columns that hold amounts. */
export const cifrasDe = (columnas: readonly (readonly [CampoProducto, number])[]) =>
  columnas.flatMap(([campo, indice]) =>
    esCifra(campo) ? [{ indice, deDinero: campo === 'precio' || campo === 'costo' }] : [],
  );

export interface FilaLeida {
  datos: DatosFila;
  /** Why the row stays out. */
  error?: string;
  /** What of it can't be read, and so doesn't come in. */
  avisos?: string[];
}

const LO_NOMBRAN: readonly CampoProducto[] = ['nombre', 'codigo', 'barras'];

/** One bad cell keeps only itself out. */
export function leerFilaDatos(
  celdas: Fila,
  columnas: readonly (readonly [CampoProducto, number])[],
  cifras: Cifras,
  ofrecidos: Ofrecidos<CampoProducto>,
  sumarIva: boolean,
): FilaLeida {
  const leida: FilaLeida = { datos: {} };
  const { datos } = leida;
  const celdaDe = (buscado: CampoProducto) =>
    celdas[columnas.find(([campo]) => campo === buscado)?.[1] ?? -1];
  for (const [campo, indice] of columnas) {
    const celda = celdas[indice] ?? null;
    if (celdaVacia(celda)) continue;
    const iva = porElIva(sumarIva && campo === 'costo');
    const cifra = esCifra(campo) ? cifras.leer(indice, celda) * iva : Number.NaN;
    const aviso = leerCelda(datos, campo, celda, cifra, ofrecidos);
    if (aviso) (leida.avisos ??= []).push(aviso);
    // As it is written: "Total:" is no code.
    const comoSeLlama = LO_NOMBRAN.includes(campo) ? texto(celda).trim() : '';
    datos.quizasTotal ||= quizasTotal(comoSeLlama);
    if (esTotal(comoSeLlama)) leida.error = ES_TOTAL;
  }
  for (const campo of enDolares(celdaDe('moneda')) ? (['precio', 'costo'] as const) : []) {
    if (datos[campo] === undefined) continue;
    delete datos[campo];
    (leida.avisos ??= []).push(`El ${campo} está en dólares.`);
  }
  for (const [campo, indice] of columnas) {
    if (campo !== 'medida') continue;
    const medida = celdas[indice];
    if (datos.nombre) {
      datos.soloNombre ??= datos.nombre;
      datos.nombre = conMedida(datos.nombre, medida).slice(0, 120);
    }
    // Under that title some write how it is sold.
    if (ofrecidos.some(([otro]) => otro === 'unidad')) datos.unidad ??= leerUnidad(textoDeCelda(medida, 40));
  }
  if (esSubtotal(celdas)) leida.error = ES_TOTAL;
  else if (datos.nombre?.length === 1) leida.error ??= `El nombre "${datos.nombre}" es muy corto.`;
  return leida;
}

const nombreDe = (campo: CampoProducto, ofrecidos: Ofrecidos<CampoProducto>) =>
  ofrecidos.find(([id]) => id === campo)?.[2] ?? campo;

/** Into `datos`; gives what is wrong with it, if anything. */
function leerCelda(
  datos: DatosFila,
  campo: CampoProducto,
  celda: Celda,
  cifra: number,
  ofrecidos: Ofrecidos<CampoProducto>,
): string | undefined {
  switch (campo) {
    case 'medida':
    case 'moneda':
      return undefined;
    case 'nombre':
      datos.nombre = textoDeCelda(celda, 120);
      return undefined;
    case 'barras':
    case 'codigo': {
      const codigo = codigoDeCelda(celda);
      if (diceNada(codigo) || /^0+$/.test(codigo)) return undefined;
      if (!ALFABETO_CODIGO.test(codigo)) return `El código "${codigo.slice(0, 20)}" tiene caracteres raros.`;
      ponerCodigo(datos, codigo, campo === 'barras');
      return undefined;
    }
    case 'categoria':
    case 'proveedor':
    case 'marca': {
      const escrito = textoDeCelda(celda, 60);
      if (diceNada(escrito)) return undefined;
      // A brand is only a word beside the name; the others have records of their own.
      if (escrito.length < 2 && campo !== 'marca')
        return `${nombreDe(campo, ofrecidos)}: ${citar(celda)} es muy corto.`;
      datos[campo] = escrito;
      return undefined;
    }
    case 'talles':
    case 'colores': {
      const escrito = textoDeCelda(celda, 1000);
      if (!diceNada(escrito)) datos[campo] = escrito;
      return undefined;
    }
    case 'unidad': {
      const escrita = textoDeCelda(celda, 40);
      const unidad = leerUnidad(escrita);
      if (unidad) datos.unidad = unidad;
      return unidad || diceNada(escrita)
        ? undefined
        : `No entendemos la unidad ${citar(celda)}. Usá unidad, metro, kilo o litro.`;
    }
    default: {
      if (!(cifra >= 0))
        return diceNada(texto(celda))
          ? undefined
          : `${nombreDe(campo, ofrecidos)}: ${citar(celda)} no es un número.`;
      if (campo === 'stock' || campo === 'minimo') {
        datos[campo] = cifra;
        return undefined;
      }
      const centavos = aCentavos(cifra);
      if (centavos > PRECIO_MAXIMO)
        return `${nombreDe(campo, ofrecidos)}: ${citar(celda)} es demasiado alto.`;
      datos[campo] = centavos;
      return undefined;
    }
  }
}

/** Where the sheet has both, the barcode is the one that the article goes by. */
function ponerCodigo(datos: DatosFila, codigo: string, esDeBarras: boolean): void {
  const otro = datos.codigo;
  if (otro === codigo) return;
  datos.codigo = otro === undefined || esDeBarras ? codigo : otro;
  if (otro !== undefined) datos.otroCodigo = esDeBarras ? otro : codigo;
}

/**
 * "s, m y xl" is S, M and XL. Where each row brings one size (`deAUno`), "S/M" and "35-38" are the name of one.
 */
export function separarLista(escrito: string | undefined, largo: number, deAUno: boolean): string[] {
  const distintos = new Map<string, string>();
  for (const parte of (escrito ?? '').split(deAUno ? /[,;|]/ : /[,;/|-]|\sy\s/i)) {
    const uno = parte.trim().slice(0, largo);
    if (!uno || distintos.has(uno.toLowerCase())) continue;
    distintos.set(uno.toLowerCase(), uno.length <= 3 ? uno.toUpperCase() : enMayuscula(uno));
  }
  return [...distintos.values()].slice(0, 30);
}
