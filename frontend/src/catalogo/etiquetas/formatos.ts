import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { esClaveDe } from '#shared/tablas.ts';

/** What labels are printed on, and how the shop likes them. Every length is in millimetres. */

export interface Formato {
  nombre: string;
  ancho: number;
  alto: number;
  /** Kept clear at the sides of each label. */
  borde: number;
  /** The labels of an A4 sheet, centred on it. A roll has none: each label is a page. */
  hoja?: { columnas: number; filas: number; calle: number; paraRecortar?: boolean };
}

const rollo = (ancho: number, alto: number): Formato => ({
  nombre: `Rollo de ${ancho} × ${alto} mm`,
  ancho,
  alto,
  borde: 1.5,
});

export const FORMATOS = {
  // It reaches the edges of the sheet, where no printer prints.
  'a4-3x8': {
    nombre: 'A4 con 24 (70 × 37 mm)',
    ancho: 70,
    alto: 37,
    borde: 5,
    hoja: { columnas: 3, filas: 8, calle: 0 },
  },
  'a4-2x7': {
    nombre: 'A4 con 14 (99 × 38 mm)',
    ancho: 99.1,
    alto: 38.1,
    borde: 3,
    hoja: { columnas: 2, filas: 7, calle: 2.5 },
  },
  'a4-4x10': {
    nombre: 'A4 con 40 (48 × 25 mm)',
    ancho: 48.5,
    alto: 25.4,
    borde: 2,
    hoja: { columnas: 4, filas: 10, calle: 0 },
  },
  'a4-5x13': {
    nombre: 'A4 con 65 (38 × 21 mm)',
    ancho: 38.1,
    alto: 21.2,
    borde: 1.5,
    hoja: { columnas: 5, filas: 13, calle: 2.5 },
  },
  gondola: {
    nombre: 'Góndola, 21 para recortar',
    ancho: 64,
    alto: 38,
    borde: 2.5,
    hoja: { columnas: 3, filas: 7, calle: 0, paraRecortar: true },
  },
  cartel: {
    nombre: 'Carteles, 8 para recortar',
    ancho: 96,
    alto: 68,
    borde: 4,
    hoja: { columnas: 2, filas: 4, calle: 0, paraRecortar: true },
  },
  'rollo-38x20': rollo(38, 20),
  'rollo-50x25': rollo(50, 25),
  'rollo-60x40': rollo(60, 40),
  'rollo-100x50': rollo(100, 50),
  rollo: { ...rollo(50, 30), nombre: 'Rollo de otra medida' },
} satisfies Record<string, Formato>;

export interface Opciones {
  formato: keyof typeof FORMATOS;
  /** Of a roll of another size. */
  anchoMm: number;
  altoMm: number;
  /** null: the print dialog asks. */
  impresora: string | null;
  conPrecio: boolean;
  conCodigo: boolean;
  conComercio: boolean;
}

/** The service keeps whatever it is given, so nothing is taken for granted. */
export function leerOpciones(guardadas: Campos): Opciones {
  const { formato, anchoMm, altoMm, impresora } = guardadas;
  const entre = (valor: unknown, minimo: number, maximo: number, siFalta: number) =>
    typeof valor === 'number' ? Math.min(maximo, Math.max(minimo, valor)) : siFalta;
  return {
    formato: esClaveDe(FORMATOS, formato) ? formato : 'a4-3x8',
    anchoMm: entre(anchoMm, 25, 110, FORMATOS.rollo.ancho),
    altoMm: entre(altoMm, 20, 150, FORMATOS.rollo.alto),
    impresora: typeof impresora === 'string' && impresora !== '' ? impresora : null,
    conPrecio: guardadas.conPrecio !== false,
    conCodigo: guardadas.conCodigo !== false,
    conComercio: guardadas.conComercio === true,
  };
}

export function formatoDe({ formato, anchoMm, altoMm }: Opciones): Formato {
  return formato === 'rollo' ? rollo(anchoMm, altoMm) : FORMATOS[formato];
}

export const porPagina = ({ hoja }: Formato) => (hoja ? hoja.columnas * hoja.filas : 1);

/** How the room of a label is shared out. The price takes what the rest leaves. */
export function repartir({ ancho, alto, borde }: Formato, { conPrecio, conCodigo, conComercio }: Opciones) {
  const bordeVertical = Math.min(borde, 4);
  const [anchoUtil, altoUtil] = [ancho - 2 * borde, alto - 2 * bordeVertical];
  const letra = Math.max(2.1, Math.min(altoUtil / 9.5, anchoUtil / 18));
  const textos = letra * 1.15 * (conComercio ? 2.8 : 2);
  const conNumero = altoUtil - textos >= (conPrecio ? 13 : 8);
  const resto = altoUtil - textos - (conNumero && conCodigo ? 3 : 0);
  const barras = conCodigo ? Math.min(14, conPrecio ? Math.max(5, resto * 0.36) : resto - 1) : 0;
  return { anchoUtil, bordeVertical, letra, barras, conNumero, precio: resto - barras };
}
