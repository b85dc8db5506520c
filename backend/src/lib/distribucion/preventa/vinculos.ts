import { alcanza } from '#shared/permisos.ts';
import { CLASES_DE_VINCULO, type TipoVinculo } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { campos } from '../../nucleo/entrada.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { abrirSellado } from '../../nucleo/sellado.ts';
import { configServicio, llamarAlServicio } from '../../nucleo/servicioEnLinea.ts';
import { type FilaUsuario, obtenerFilaUsuario, permisosEfectivos } from '../../nucleo/usuarios.ts';

/** The record of the linked phones, and which of them still hold. */

export const API_PREVENTA = '/api/v1/preventa';

export interface Vinculo {
  /** Given by the service. */
  id: number;
  tipo: TipoVinculo;
  usuarioId: number;
  nombre: string;
  /** The link's key, sealed for this installation. */
  clave: string;
  /** The person's PIN hash on the day of the link. */
  pinHuella: string;
  creado: string;
  /** Of the last catalogue that the service took. */
  ultimoHash: string | null;
  ultimoEnvio: string | null;
}

interface Preventa {
  vinculos: Vinculo[];
  /** Gone from here, and not yet from the service. */
  pendientesBorrar: number[];
  /** What went wrong with the last upload. */
  ultimoError: string | null;
  ultimaBusqueda: string | null;
}

const AJUSTE = 'preventa';
const SIN_NADA: Preventa = { vinculos: [], pendientesBorrar: [], ultimoError: null, ultimaBusqueda: null };

export function leerPreventa(db: Base): Preventa {
  const guardada = { ...SIN_NADA, ...campos(leerAjuste(db, AJUSTE)) };
  return { ...guardada, vinculos: guardada.vinculos.map((v) => ({ ...v, tipo: tipoDe(v) })) };
}

/** On the record as it stands now: somebody else may have changed it during a wait. */
export function cambiarPreventa(db: Base, cambios: (actual: Preventa) => Partial<Preventa>): void {
  const actual = leerPreventa(db);
  guardarAjuste(db, AJUSTE, { ...actual, ...cambios(actual) });
}

export const buscarVinculo = (db: Base, id: number) => leerPreventa(db).vinculos.find((v) => v.id === id);

/** `borrar` queues them for deletion at the service. */
export function quitarVinculos(db: Base, ids: readonly number[], { borrar }: { borrar: boolean }): void {
  if (ids.length === 0) return;
  cambiarPreventa(db, ({ vinculos, pendientesBorrar }) => ({
    vinculos: vinculos.filter((v) => !ids.includes(v.id)),
    pendientesBorrar: borrar ? [...new Set([...pendientesBorrar, ...ids])] : pendientesBorrar,
  }));
}

/** Those that the service doesn't confirm wait for the next upload. */
export async function borrarEnServicio(db: Base, ids: readonly number[]): Promise<void> {
  if (ids.length === 0) return;
  const config = configServicio(db);
  const sigue = vigilarBase(db);
  const quedan: number[] = [];
  for (const id of ids) {
    const respuesta =
      config &&
      (await llamarAlServicio(config, 'DELETE', `${API_PREVENTA}/vinculos/${id}`).catch(() => undefined));
    if (!respuesta?.ok && respuesta?.estado !== 404) quedan.push(id);
  }
  if (!sigue()) return;
  cambiarPreventa(db, ({ pendientesBorrar }) => ({
    pendientesBorrar: [...new Set([...pendientesBorrar.filter((id) => !ids.includes(id)), ...quedan])],
  }));
}

// --- Which kinds, and whose ----------------------------------------------------------------------

export const tipoDe = ({ tipo }: { tipo?: unknown }): TipoVinculo =>
  tipo === 'chofer' ? 'chofer' : 'preventista';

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

// --- Whether a link still holds ------------------------------------------------------------------

export interface Vigente {
  vinculo: Vinculo;
  persona: FilaUsuario;
  clave: Buffer;
}

export function vigentes(db: Base): Vigente[] {
  return leerPreventa(db).vinculos.flatMap((vinculo) => comoVigente(db, vinculo) ?? []);
}

/** The ids of the others. */
export function caidos(db: Base): number[] {
  return leerPreventa(db).vinculos.flatMap((vinculo) => (comoVigente(db, vinculo) ? [] : vinculo.id));
}

function comoVigente(db: Base, vinculo: Vinculo): Vigente | undefined {
  const persona = obtenerFilaUsuario(db, vinculo.usuarioId);
  const clave = claveDe(db, vinculo);
  return persona && clave && !porQueNoVale(vinculo, persona) ? { vinculo, persona, clave } : undefined;
}

export function porQueNoVale(vinculo: Vinculo, persona: FilaUsuario): string | undefined {
  if (!persona.activo) return 'Esa persona no está habilitada.';
  if (persona.pin_hash !== vinculo.pinHuella) return 'Cambió el PIN después de vincular el celular.';
  return puede(persona, vinculo.tipo) ? undefined : 'Ya no tiene el permiso para usar el celular.';
}

/** None in a database that came from another installation. */
export function claveDe(db: Base, { clave }: Vinculo): Buffer | undefined {
  const abierta = abrirSellado(configServicio(db)?.secreto, 'vinculo', clave);
  return abierta ? Buffer.from(abierta, 'hex') : undefined;
}
