import type { Base } from '../../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { campos } from '../../nucleo/entrada.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';

/** The record of the vehicles' decals. */

export interface Calco {
  /** The name of its page at the service. */
  id: string;
  /** In the clear: it is printed on the vehicle, and a copy restored on another PC must go on writing that page. */
  clave: string;
  creado: string;
  /** Of the last page that the service took. */
  ultimoHash: string | null;
  ultimoEnvio: string | null;
}

interface Calcos {
  porVehiculo: Readonly<Record<string, Calco>>;
  /** Dropped, with their pages still up. */
  pendientesBorrar: string[];
  ultimoError: string | null;
  /**
   * The shop's deed to its pages, made with the first decal. It travels in every copy, so the service lets whichever PC
   * has the shop now go on with them.
   */
  titulo?: string;
}

const AJUSTE = 'calcos_vehiculos';
const SIN_NADA: Calcos = { porVehiculo: {}, pendientesBorrar: [], ultimoError: null };

export function calcosActivos(db: Base): boolean {
  const activas = funcionesActivas(db);
  return activas.has('calco_vehiculo') && activas.has('panel_celular');
}

export function leerCalcos(db: Base): Calcos {
  return { ...SIN_NADA, ...campos(leerAjuste(db, AJUSTE)) };
}

/** On the record as it stands now: somebody else may have changed it during a wait. */
export function cambiarCalcos(db: Base, cambios: (actual: Calcos) => Partial<Calcos>): void {
  const actual = leerCalcos(db);
  guardarAjuste(db, AJUSTE, { ...actual, ...cambios(actual) });
}

export function cambiarCadaCalco(db: Base, cambio: (calco: Calco) => Calco): void {
  cambiarCalcos(db, ({ porVehiculo }) => ({
    porVehiculo: Object.fromEntries(Object.entries(porVehiculo).map(([id, calco]) => [id, cambio(calco)])),
  }));
}

/** Their pages are queued for deletion. */
export function quitarCalcos(db: Base, vehiculos: readonly number[]): void {
  if (vehiculos.length === 0) return;
  const salen = new Set(vehiculos.map(String));
  cambiarCalcos(db, ({ porVehiculo, pendientesBorrar }) => ({
    porVehiculo: Object.fromEntries(Object.entries(porVehiculo).filter(([id]) => !salen.has(id))),
    pendientesBorrar: [
      ...new Set([...pendientesBorrar, ...vehiculos.flatMap((id) => porVehiculo[id]?.id ?? [])]),
    ],
  }));
}

/** For a copy that is being restored: since it was made, its pages may have been changed or deleted. */
export function olvidarPaginas(copia: Base): void {
  if (leerAjuste(copia, AJUSTE)) cambiarCadaCalco(copia, (calco) => ({ ...calco, ultimoHash: null }));
}
