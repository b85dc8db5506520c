import { enMayuscula, esDia, finDia, inicioDia, sumarDias } from '#shared/formato.ts';
import { mesesDespues, nombreDeMes } from '#shared/reportes.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import type { Periodo } from '../nucleo/respiro.ts';

/** A day alone is its midnight in UTC, and a time without an offset is this PC's. */
export function leerPeriodo({ desde, hasta }: Campos): Periodo {
  return { desde: leerInstante(desde), hasta: leerInstante(hasta) };
}

const ISO = /^(\d{4}-\d\d-\d\d)(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/;

function leerInstante(valor: unknown): string {
  // `Date` would take 30 February for a day of March.
  if (typeof valor === 'string' && esDia(ISO.exec(valor)?.[1])) {
    const instante = new Date(valor);
    const anio = instante.getUTCFullYear();
    if (anio >= 1900 && anio <= 9999) return instante.toISOString();
  }
  throw new ErrorUsuario('Elegí el período.');
}

/** A calendar month in business days. */
export interface PeriodoMes extends Periodo {
  primero: string;
  ultimo: string;
  /** "marzo 2026" */
  nombre: string;
  titulo: string;
}

export function periodoMes(mes: unknown): PeriodoMes {
  if (typeof mes !== 'string' || !/^(2[01]\d\d|2200)-(0[1-9]|1[0-2])$/.test(mes)) {
    throw new ErrorUsuario('Elegí el mes.');
  }
  const primero = `${mes}-01`;
  const ultimo = sumarDias(`${mesesDespues(mes, 1)}-01`, -1);
  const nombre = nombreDeMes(mes);
  return {
    primero,
    ultimo,
    desde: inicioDia(primero),
    hasta: finDia(ultimo),
    nombre,
    titulo: enMayuscula(nombre),
  };
}
