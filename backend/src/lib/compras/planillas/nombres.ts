import { normalizarBusqueda } from '#shared/formato.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { codigoDeCelda, diceNada, textoDeCelda } from './celdas.ts';
import { columnasDe, filasConDatos, type HojaConTitulos, limpiarEncabezado, type Mapeo } from './columnas.ts';
import { esDeTotales, valoresDe } from './contenido.ts';

/** "Yerba" in one column, and in another one "500 g" and "1 kg". */

const DEL_NOMBRE = new Set(['nombre', 'descripcion', 'medida', 'talle', 'talles', 'color', 'colores']);
const CODIGOS = new Set(['barras', 'codigo', 'codigoBarras', 'codigoProveedor']);

/** Under these stands another of its codes, where an article is filed, or what is true of it today. */
const DICE_OTRA_COSA =
  /\b(cod\w*|ref\w*|(sub)?rubro|categoria|familia|seccion|grupo|proveedor|lote|partida|serie|despacho|pedido|remito|ubicacion|deposito|sucursal|estado|stock|disponib\w*|oferta|promo\w*|obs\w*|notas?|fecha|vigencia|iva|activ\w*|usuario|imagen|fotos?|cuenta)\b/;

/** Under these a number is a measure. */
const DICE_CUANTO =
  /^(contenido|tamano|present|gramaje|peso|capacidad|volumen|diam|largo|ancho|espesor|calibre)/;

/** "Playadito", "500 g", "x 6", "1/2": no lot, such as "L2301", and no answer to a question. */
const SON_PALABRAS =
  /^(?!(si|no|true|false|verdadero|falso)$).*([a-z]{2}|\d ?[glmuwv"'](?![a-z\d])|x ?\d|\d\/(2|4|8|16)\b)/;

/** "500 g", "1,5 L". */
const ES_MEDIDA = /^\d+([.,]\d+)? ?(grs?|g|kgs?|ml|cc|cm3|lts?|l|cm|mm|mts?|m)\.?$/;

/**
 * The columns that nobody has said anything of, and that tell apart articles of one name. Rows of one code are one
 * article, whatever else they say: two lots of it, or a free unit. A supplier's measures do so sooner or later; in the
 * shop's own list, its articles may have come in without them.
 */
export function* columnasDelNombre(hoja: HojaConTitulos, mapeo: Mapeo<string>): Trabajo<number[]> {
  const columnas = columnasDe(mapeo);
  const delNombre = columnas.flatMap(([campo, indice]) => (DEL_NOMBRE.has(campo) ? indice : []));
  const deCodigo = columnas.flatMap(([campo, indice]) => (CODIGOS.has(campo) ? indice : []));
  const porNombre = new Map<string, Map<string, Fila>>();
  for (const [fila, celdas] of filasConDatos(hoja)) {
    yield;
    const nombre = delNombre.map((indice) => normalizarBusqueda(textoDeCelda(celdas[indice], 160))).join('|');
    if (!/[a-z]/.test(nombre) || esDeTotales(celdas)) continue;
    const codigo = deCodigo
      .map((indice) => codigoDeCelda(celdas[indice]))
      .find((uno) => uno && !diceNada(uno));
    const tocayos = porNombre.get(nombre) ?? new Map<string, Fila>();
    porNombre.set(nombre, tocayos.set(codigo || `fila ${fila}`, celdas));
  }
  const repetidos = Array.from(porNombre.values(), (tocayos) => [...tocayos.values()]).filter(
    (tocayos) => tocayos.length > 1,
  );
  let juntos = repetidos;
  const deProveedor = columnas.some(([campo]) => campo === 'descripcion');
  const primeras = hoja.filas.slice(hoja.filaEncabezado + 1, hoja.filaEncabezado + 200);
  const delNombreTambien: number[] = [];
  for (const [indice, escrito] of hoja.titulos.entries()) {
    const titulo = limpiarEncabezado(escrito);
    if (mapeo[indice] !== undefined || DICE_OTRA_COSA.test(titulo)) continue;
    const loDice = (dicho: string) => (DICE_CUANTO.test(titulo) ? dicho !== '' : SON_PALABRAS.test(dicho));
    const dichos = deProveedor ? valoresDe(primeras, indice) : [];
    const medidas = dichos.filter((dicho) => ES_MEDIDA.test(dicho.toLowerCase()));
    const sonMedidas = 2 * medidas.length > dichos.length;
    const dichoEn = (celdas: Fila) => {
      const dicho = normalizarBusqueda(textoDeCelda(celdas[indice], 40));
      return loDice(dicho) ? dicho : '';
    };
    // By chance, any column differs between some namesakes, and a list has an article twice.
    let faltan = sonMedidas ? 0 : Math.max(1, repetidos.length / 5, porNombre.size / 20);
    for (const tocayos of repetidos) {
      if (faltan <= 0) break;
      yield;
      if (new Set(tocayos.map(dichoEn).filter(Boolean)).size > 1) faltan--;
    }
    if (faltan > 0) continue;
    const separados: Fila[][] = [];
    let separa = sonMedidas;
    for (const tocayos of juntos) {
      yield;
      const porDicho = agruparPor(tocayos, dichoEn);
      separa ||= porDicho.size > 1;
      separados.push(...porDicho.values());
    }
    // What the columns before it tell apart needs no other one.
    if (!separa) continue;
    juntos = separados.filter((tocayos) => tocayos.length > 1);
    delNombreTambien.push(indice);
  }
  return delNombreTambien;
}
