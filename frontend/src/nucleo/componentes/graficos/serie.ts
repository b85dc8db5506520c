import { diasEntreFechas, diaYMes, enMayuscula, sumarDias } from '#shared/formato.ts';
import { nombreDeMes } from '#shared/reportes.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import { diaEnPalabras, formatearCuantos } from '@/nucleo/formato.ts';
import { lunesDe } from '../periodo.ts';

/** One column of a chart. */
export interface Punto {
  /** Under it, and no other's: "31/03". */
  etiqueta: string;
  /** In full: "Martes 31 de marzo". */
  titulo: string;
  centavos: number;
  /** Beside the amount: "12 ventas". */
  detalle?: string;
}

interface Vendido {
  ventas: number;
  totalCentavos: number;
}

export function puntoDeVentas(etiqueta: string, titulo: string, vendido: readonly Vendido[]): Punto {
  const ventas = sumarPor(vendido, (v) => v.ventas);
  const centavos = sumarPor(vendido, (v) => v.totalCentavos);
  return { etiqueta, titulo, centavos, detalle: formatearCuantos(ventas, 'venta') };
}

export type Paso = keyof typeof PASOS;

/** The longest step that still shows how so many days went. */
export function pasoPara(primero: string, ultimo: string): Paso {
  const dias = diasEntreFechas(primero, ultimo) + 1;
  if (dias <= 62) return 'día';
  return dias <= 200 ? 'semana' : 'mes';
}

/** A report's days from the first to the last, both included, with a zero where nothing was sold. */
export function serieDeVentas(
  porDia: readonly (Vendido & { dia: string })[],
  primero: string,
  ultimo: string,
  paso = pasoPara(primero, ultimo),
): Punto[] {
  const { claveDe, nombrar } = PASOS[paso];
  const vendido = agruparPor(porDia, (d) => claveDe(d.dia));
  const dias = Array.from({ length: diasEntreFechas(primero, ultimo) + 1 }, (_, i) => sumarDias(primero, i));
  return Array.from(agruparPor(dias, claveDe), ([clave, [desde = primero, ...resto]]) =>
    puntoDeVentas(...nombrar(desde, resto.at(-1) ?? desde), vendido.get(clave) ?? []),
  );
}

type Nombres = [etiqueta: string, titulo: string];

const PASOS = {
  día: {
    claveDe: (dia: string) => dia,
    nombrar: (dia: string): Nombres => [diaYMes(dia), enMayuscula(diaEnPalabras(new Date(`${dia}T12:00`)))],
  },
  semana: {
    claveDe: lunesDe,
    nombrar: (desde: string, hasta: string): Nombres => [
      diaYMes(desde),
      `Del ${diaYMes(desde)} al ${diaYMes(hasta)}`,
    ],
  },
  mes: {
    claveDe: (dia: string) => dia.slice(0, 7),
    nombrar(dia: string): Nombres {
      const nombre = nombreDeMes(dia.slice(0, 7));
      return [`${nombre.slice(0, 3)} ${nombre.slice(-2)}`, enMayuscula(nombre)];
    },
  },
};
