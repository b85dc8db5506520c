import { leerMedida, leerNumero, redondear } from '#shared/formato.ts';
import { UNIDADES, type Unidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Material, Trabajo } from './trabajos.ts';

/** A wall or a floor, in metres. */
export interface Pano {
  largo: number | null;
  lado: number | null;
}

/** What is typed for a job. */
export interface Planteo {
  panos: readonly Pano[];
  /** Doors and windows, in m². */
  aberturas: number | null;
  opcion: number;
  medidas: readonly (number | null)[];
  desperdicio: number | null;
}

export const PANO_VACIO: Pano = { largo: null, lado: null };

export function planteoInicial({ medidas, desperdicio }: Trabajo): Planteo {
  return {
    panos: [PANO_VACIO],
    aberturas: null,
    opcion: 0,
    medidas: medidas.map((m) => m.inicial),
    desperdicio,
  };
}

export function superficieDe({ panos, aberturas }: Planteo): number {
  const entera = sumarPor(panos, ({ largo, lado }) => (largo ?? 0) * (lado ?? 0));
  return Math.max(0, redondear(entera - (aberturas ?? 0), 2));
}

const DECIMALES = { u: 0, l: 1, kg: 1, m: 1, 'm²': 2, 'm³': 2 };

/** With the waste, and never short. Nothing while a measure is missing. */
export function calcular(trabajo: Trabajo, planteo: Planteo): Material[] {
  const superficie = superficieDe(planteo);
  const medidas = planteo.medidas.map((medida) => medida ?? 0);
  if (superficie === 0 || medidas.includes(0)) return [];
  const conDesperdicio = 1 + (planteo.desperdicio ?? 0) / 100;
  return trabajo.lleva({ superficie, medidas, opcion: planteo.opcion }).map((material) => ({
    ...material,
    cantidad: paraArriba(material.cantidad * conDesperdicio, DECIMALES[material.unidad]),
  }));
}

/** 20 × 1.1 is 22.000000000000004, and no reason to sell one more. */
function paraArriba(valor: number, decimales: number): number {
  const escala = 10 ** decimales;
  return Math.ceil(redondear(valor * escala, 6)) / escala;
}

/** How much to sell of an article that brings `trae` of the material in each of its units. */
export function cuantoVender(material: Material, unidad: Unidad, trae: number): number {
  return paraArriba(material.cantidad / trae, UNIDADES[unidad].decimales);
}

const NUMERO = String.raw`(\d+(?:[.,]\d+)?)`;
const conMedida = (palabras: string) => new RegExp(`${NUMERO} ?(?:${palabras})(?![a-z0-9²³])`, 'i');
const CONTENIDOS: Record<Material['unidad'], RegExp> = {
  l: conMedida('l|lts?|litros?'),
  kg: conMedida('kgs?|k|kilos?'),
  m: conMedida('m|mts?|metros?'),
  'm²': conMedida('m2|m²'),
  'm³': conMedida('m3|m³'),
  // "12 x 18 x 33" is a brick's size, not a box of them.
  u: new RegExp(
    `(?:caja|bolsa|paquete|pallet) (?:x|de|por) ?${NUMERO}|${NUMERO} ?(?:u|unid|unidades)\\b`,
    'i',
  ),
};

/** What one of the article brings, as its name tells: "Látex 20 L". null when somebody has to say. */
export function contenidoDe(
  material: Pick<Material, 'unidad'>,
  nombre: string,
  unidad: Unidad,
): number | null {
  if (unidad !== 'u') return unidad === material.unidad ? 1 : null;
  const escrito = CONTENIDOS[material.unidad].exec(nombre)?.slice(1).find(Boolean);
  return material.unidad === 'u' ? leerNumero(escrito) || 1 : leerMedida(escrito) || null;
}
