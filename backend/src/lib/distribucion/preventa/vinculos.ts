/*
 * Gives each linked phone a kind and ties that kind to what the business has switched on and what
 * the user may see. Reads go through leerPreventa, which settles the kind of each link, and
 * changes build on that same reading. tipoActivo asks about the business, puede about the person.
 */
import { alcanza } from '#shared/permisos.ts';
import { CLASES_DE_VINCULO, PREVENTA_ETIQUETA_PIN, type TipoVinculo } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import { campos } from '../../nucleo/entrada.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { configServicio } from '../../nucleo/servicioEnLinea.ts';
import {
  cambiarVinculados,
  type Familia,
  leerVinculados,
  separarVigentes,
  type Vinculados,
  type Vinculo as VinculoComun,
} from '../../nucleo/telefonos/vinculos.ts';
import { type FilaUsuario, permisosEfectivos } from '../../nucleo/usuarios.ts';

/** The record of the presellers' and drivers' phones, and which of them still hold. */

export const PREVENTA: Familia = {
  ajuste: 'preventa',
  api: '/api/v1/preventa',
  segundos: 30,
  etiquetaPin: PREVENTA_ETIQUETA_PIN,
};

export interface Vinculo extends VinculoComun {
  tipo: TipoVinculo;
}

interface Preventa extends Vinculados<Vinculo> {
  ultimaBusqueda: string | null;
}

/**
 * The null comes first in the spread, so a stored value wins over it. A link saved with no kind,
 * or an unknown one, reads as 'preventista'.
 */
export function leerPreventa(db: Base): Preventa {
  const guardada = { ultimaBusqueda: null, ...leerVinculados(db, PREVENTA) };
  return { ...guardada, vinculos: guardada.vinculos.map((v) => ({ ...v, tipo: tipoDe(campos(v)) })) };
}

/**
 * The change receives the links with their kinds already filled in, and returns just the fields it
 * alters.
 */
export function cambiarPreventa(db: Base, cambios: (actual: Preventa) => Partial<Preventa>): void {
  cambiarVinculados(db, PREVENTA, () => cambios(leerPreventa(db)));
}

/**
 * Doesn't check that the link still holds; that takes revisarPreventa.
 */
export const buscarVinculo = (db: Base, id: number) => leerPreventa(db).vinculos.find((v) => v.id === id);

export function revisarPreventa(db: Base) {
  return separarVigentes(db, leerPreventa(db).vinculos, (persona, { tipo }) => puede(persona, tipo));
}

// --- Which kinds, and whose ----------------------------------------------------------------------

export const tipoDe = ({ tipo }: { tipo?: unknown }): TipoVinculo =>
  tipo === 'chofer' ? 'chofer' : 'preventista';

/**
 * Needs both the kind's own function and 'panel_celular': without the latter, neither kind is
 * active.
 */
export function tipoActivo(db: Base, tipo: TipoVinculo): boolean {
  const activas = funcionesActivas(db);
  return activas.has(CLASES_DE_VINCULO[tipo].funcion) && activas.has('panel_celular');
}

export const preventaActiva = (db: Base) => tipoActivo(db, 'preventista');
export const choferActivo = (db: Base) => tipoActivo(db, 'chofer');

/** How to reach the service, while the business has phones of either kind. */
export function servicioDeCelulares(db: Base) {
  return preventaActiva(db) || choferActivo(db) ? configServicio(db) : undefined;
}

export function puede(persona: FilaUsuario, tipo: TipoVinculo): boolean {
  return alcanza(permisosEfectivos(persona)[CLASES_DE_VINCULO[tipo].modulo], 'ver');
}
