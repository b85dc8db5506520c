import type { CampoCompraImportada } from '#shared/compras.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { leerCifras } from '../planillas/cifras.ts';
import { da, quedaTras } from './precio.ts';

const BASTAN = 30;

/** Three columns of an invoice, of which the third is what the others come to. */
type Cuenta = readonly [cantidad: number, precio: number, importe: number];

interface Renglon {
  /** By column; 0 where there is none. */
  cifras: readonly number[];
  /** What the discounts leave of each peso. */
  queda: number;
}

/**
 * Quantity times price is the amount: two columns that are named tell the third, and which of several is meant. The
 * person is asked where more units are named than have that price (boxes, or what was ordered beside what came), and
 * which price to take with VAT beside one without.
 */
export function segunLaCuenta(posibles: Map<string, number[]>, primeras: readonly Fila[]): void {
  const de = (campo: CampoCompraImportada) => posibles.get(campo) ?? [];
  const [cantidades, precios, importes] = [de('cantidad'), de('costo'), de('subtotal')];
  const renglones = leerRenglones(primeras.slice(0, BASTAN), de('descuento'));
  const todas = [...(renglones[0]?.cifras.keys() ?? [])];
  const cuantas = (indice: number) => sumarPor(renglones, ({ cifras }) => cifras[indice] ?? 0);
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

function leerRenglones(filas: readonly Fila[], descuentos: readonly number[]): Renglon[] {
  const columnas = Array.from({ length: Math.max(0, ...filas.map((fila) => fila.length)) }, (_, indice) => ({
    indice,
    deDinero: true,
  }));
  const { leer } = deCorrido(leerCifras({ filas, filaEncabezado: -1, titulos: [] }, columnas, undefined));
  return filas.map((fila) => ({
    cifras: columnas.map(({ indice }) => leer(indice, fila[indice] ?? null) || 0),
    queda: descuentos.reduce((resto, indice) => resto * quedaTras(fila[indice] ?? null), 1),
  }));
}

const combinar = (cantidades: readonly number[], precios: readonly number[], importes: readonly number[]) =>
  cantidades.flatMap((cantidad) =>
    precios.flatMap((precio) => importes.map((importe): Cuenta => [cantidad, precio, importe])),
  );

function cuadra(renglones: readonly Renglon[], [deCantidad, dePrecio, deImporte]: Cuenta): boolean {
  const pruebas = renglones.flatMap(({ cifras, queda }) => {
    const [cantidad = 0, precio = 0, importe = 0] = [cifras[deCantidad], cifras[dePrecio], cifras[deImporte]];
    // One of something costs what it comes to, in whatever column that stands.
    if (cantidad * precio * importe === 0 || cantidad === 1) return [];
    const escrito = { cantidad, precio, importe, queda };
    return da(escrito, precio) || da(escrito, precio * queda);
  });
  return 5 * pruebas.filter(Boolean).length > 4 * pruebas.length;
}

const IVAS = [1.105, 1.21, 1.27];

const esConIva = (renglones: readonly Renglon[], dePrecio: number, deOtro: number) =>
  renglones.every(({ cifras }) => {
    const [precio = 0, otro = 0] = [cifras[dePrecio], cifras[deOtro]];
    return IVAS.some((iva) => Math.abs(precio * iva - otro) <= 0.002 * otro);
  });
