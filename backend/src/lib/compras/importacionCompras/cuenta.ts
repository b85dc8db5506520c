import type { CampoCompraImportada } from '#shared/compras.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import { deCorrido, type Trabajo } from '../../nucleo/trabajo.ts';
import { type Cifras, leerCifras } from '../planillas/cifras.ts';
import { columnasDe, type HojaConTitulos, type Mapeo } from '../planillas/columnas.ts';
import { esDeTotales } from '../planillas/contenido.ts';
import { da, quedaTras } from './precio.ts';

const BASTAN = 30;

/** Three columns of an invoice, of which the third is what the others come to. */
type Cuenta = readonly [cantidad: number, precio: number, importe: number];

interface Renglon {
  /** By column; 0 where there is none. */
  cifras: readonly number[];
  /** The same, where they aren't money: "9,345" kilos. */
  cantidades: readonly number[];
  /** What the discounts leave of each peso. */
  queda: number;
  /** And what each column would leave, if it were one. */
  quedaria: readonly number[];
}

/**
 * Quantity times price is the amount: two columns that are named tell the third, and which of several is meant. The
 * person is asked where more units are named than have that price (boxes, or what was ordered beside what came), and
 * which price to take with VAT beside one without.
 */
export function segunLaCuenta(posibles: Map<string, number[]>, primeras: readonly Fila[]): void {
  const de = (campo: CampoCompraImportada) => posibles.get(campo) ?? [];
  const [cantidades, precios, importes] = [de('cantidad'), de('costo'), de('subtotal')];
  const renglones = deCorrido(leerRenglones(primeras.slice(0, BASTAN), de('descuento')));
  const todas = [...(renglones[0]?.cifras.keys() ?? [])];
  const cuantas = (indice: number) => sumarPor(renglones, (r) => r.cantidades[indice] ?? 0);
  const [cuenta] = [
    ...combinar(cantidades, precios, todas),
    ...combinar(cantidades, todas, importes),
    ...combinar(todas, precios, importes),
  ]
    .filter((posible) => cuadra(renglones, posible))
    .toSorted(([una], [otra]) => cuantas(otra) - cuantas(una));
  if (!cuenta) return;
  const [cantidad, precio, importe] = cuenta;
  const hayMas = cantidades.some((otra) => cuantas(otra) > cuantas(cantidad));
  const conIva = precios.filter((otro) => otro !== precio && esConIva(renglones, precio, otro));
  posibles.set('cantidad', hayMas ? [...new Set([...cantidades, cantidad])] : [cantidad]);
  posibles.set('costo', [precio, ...conIva]);
  posibles.set('subtotal', [importe]);
}

/** Where quantity times price isn't the amount, a discount is missing: a column that nobody has said anything of, and that makes it so. */
export function* descuentosQueFaltan(
  { filas, filaEncabezado }: HojaConTitulos,
  mapeo: Mapeo<CampoCompraImportada>,
): Trabajo<number[]> {
  const todasDe = (cual: CampoCompraImportada) =>
    columnasDe(mapeo).flatMap(([campo, indice]) => (campo === cual ? indice : []));
  const [cuenta] = combinar(todasDe('cantidad'), todasDe('costo'), todasDe('subtotal'));
  const primeras = filas.slice(filaEncabezado + 1, filaEncabezado + 200).filter((f) => !esDeTotales(f));
  if (!cuenta) return [];
  let renglones = yield* leerRenglones(primeras, todasDe('descuento'));
  const faltan: number[] = [];
  for (const indice of renglones[0]?.quedaria.keys() ?? []) {
    if (mapeo[indice] !== undefined || !esElQueFalta(renglones, cuenta, indice)) continue;
    faltan.push(indice);
    renglones = renglones.map((renglon) => conDescuento(renglon, indice));
  }
  return faltan;
}

const conDescuento = (renglon: Renglon, columna: number): Renglon => ({
  ...renglon,
  queda: renglon.queda * (renglon.quedaria[columna] ?? 1),
});

function* leerRenglones(filas: readonly Fila[], descuentos: readonly number[]): Trabajo<Renglon[]> {
  const columnas = [...Array(Math.max(0, ...filas.map((fila) => fila.length))).keys()];
  const hoja = { filas, filaEncabezado: -1, titulos: [] };
  const como = (deDinero: boolean) => columnas.map((indice) => ({ indice, deDinero }));
  const dinero = yield* leerCifras(hoja, como(true), undefined);
  const cantidades = yield* leerCifras(hoja, como(false), undefined);
  const renglones: Renglon[] = [];
  for (const fila of filas) {
    const con = ({ leer }: Cifras) => columnas.map((indice) => leer(indice, fila[indice] ?? null) || 0);
    const quedaria = columnas.map((indice) => quedaTras(fila[indice] ?? null));
    const queda = descuentos.reduce((resto, indice) => resto * (quedaria[indice] ?? 1), 1);
    renglones.push({ cifras: con(dinero), cantidades: con(cantidades), queda, quedaria });
    yield;
  }
  return renglones;
}

const combinar = (cantidades: readonly number[], precios: readonly number[], importes: readonly number[]) =>
  cantidades.flatMap((cantidad) =>
    precios.flatMap((precio) => importes.map((importe): Cuenta => [cantidad, precio, importe])),
  );

const casiTodas = (pruebas: readonly boolean[]) => 5 * pruebas.filter(Boolean).length > 4 * pruebas.length;

/** One of something costs what it comes to, in whatever column that stands. */
const cuadra = (renglones: readonly Renglon[], cuenta: Cuenta) =>
  casiTodas(renglones.flatMap((r) => (r.cantidades[cuenta[0]] === 1 ? [] : (daEn(r, cuenta) ?? []))));

/** With that column as one more discount, the rows that don't come to their amount do. */
const esElQueFalta = (renglones: readonly Renglon[], cuenta: Cuenta, columna: number) =>
  casiTodas(
    renglones
      .filter((renglon) => daEn(renglon, cuenta) === false)
      .map((renglon) => daEn(conDescuento(renglon, columna), cuenta) === true),
  );

/** Nothing where the row can't tell. */
function daEn({ cifras, cantidades, queda }: Renglon, cuenta: Cuenta): boolean | undefined {
  const [deCantidad, dePrecio, deImporte] = cuenta;
  const [cantidad = 0, precio = 0, importe = 0] = [
    cantidades[deCantidad],
    cifras[dePrecio],
    cifras[deImporte],
  ];
  if (cantidad * precio * importe === 0) return undefined;
  const escrito = { cantidad, precio, importe, queda };
  return da(escrito, precio) || da(escrito, precio * queda);
}

const IVAS = [1.105, 1.21, 1.27];

const esConIva = (renglones: readonly Renglon[], dePrecio: number, deOtro: number) =>
  renglones.every(({ cifras }) => {
    const [precio = 0, otro = 0] = [cifras[dePrecio], cifras[deOtro]];
    return IVAS.some((iva) => Math.abs(precio * iva - otro) <= 0.002 * otro);
  });
