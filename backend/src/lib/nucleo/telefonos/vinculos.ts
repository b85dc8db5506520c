import type { Base } from '../../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../ajustes.ts';
import { campos } from '../entrada.ts';
import { abrirSellado } from '../sellado.ts';
import { configServicio } from '../servicioEnLinea.ts';
import { type FilaUsuario, obtenerFilaUsuario } from '../usuarios.ts';

/** The record of the phones that are linked for one purpose, and which of them still hold. */

export interface Vinculo {
  /** Given by the service. */
  id: number;
  usuarioId: number;
  nombre: string;
  /** The link's key, sealed for this installation. */
  clave: string;
  /** The person's PIN hash on the day of the link. */
  pinHuella: string;
  creado: string;
  /** Of the last data that the service took. */
  ultimoHash: string | null;
  ultimoEnvio: string | null;
}

export interface Vinculados<V extends Vinculo = Vinculo> {
  vinculos: V[];
  /** Gone from here, and not yet from the service. */
  pendientesBorrar: number[];
  /** What went wrong with the last upload. */
  ultimoError: string | null;
}

/** The phones that share a record and a set of calls: the owners', or those of the street. */
export interface Familia {
  ajuste: string;
  api: string;
  /** What each call is given. */
  segundos: number;
  etiquetaPin: string;
}

const SIN_NADA: Vinculados = { vinculos: [], pendientesBorrar: [], ultimoError: null };

export function leerVinculados(db: Base, { ajuste }: Familia): Vinculados {
  return { ...SIN_NADA, ...campos(leerAjuste(db, ajuste)) };
}

/** On the record as it stands now: somebody else may have changed it during a wait. */
export function cambiarVinculados(
  db: Base,
  familia: Familia,
  cambios: (actual: Vinculados) => Partial<Vinculados>,
): void {
  const actual = leerVinculados(db, familia);
  guardarAjuste(db, familia.ajuste, { ...actual, ...cambios(actual) });
}

/** `borrar` queues them for deletion at the service. */
export function quitarVinculos(
  db: Base,
  familia: Familia,
  ids: readonly number[],
  { borrar }: { borrar: boolean },
): void {
  if (ids.length === 0) return;
  cambiarVinculados(db, familia, ({ vinculos, pendientesBorrar }) => ({
    vinculos: vinculos.filter((v) => !ids.includes(v.id)),
    pendientesBorrar: borrar ? [...new Set([...pendientesBorrar, ...ids])] : pendientesBorrar,
  }));
}

// --- Whether a link still holds ------------------------------------------------------------------

export interface Vigente<V extends Vinculo = Vinculo> {
  vinculo: V;
  persona: FilaUsuario;
  clave: Buffer;
}

/** Those that hold, and the ids of the others. `puede` is the permission that a link needs. */
export function separarVigentes<V extends Vinculo>(
  db: Base,
  vinculos: readonly V[],
  puede: (persona: FilaUsuario, vinculo: V) => boolean,
): { vigentes: Vigente<V>[]; fuera: number[] } {
  const vigentes: Vigente<V>[] = [];
  const fuera: number[] = [];
  for (const vinculo of vinculos) {
    const persona = obtenerFilaUsuario(db, vinculo.usuarioId);
    const clave = claveDe(db, vinculo);
    if (persona && clave && !porQueNoVale(vinculo, persona, puede(persona, vinculo)))
      vigentes.push({ vinculo, persona, clave });
    else fuera.push(vinculo.id);
  }
  return { vigentes, fuera };
}

export function porQueNoVale(
  vinculo: Vinculo,
  persona: FilaUsuario,
  conPermiso: boolean,
): string | undefined {
  if (!persona.activo) return 'Esa persona no está habilitada.';
  if (persona.pin_hash !== vinculo.pinHuella) return 'Cambió el PIN después de vincular el celular.';
  return conPermiso ? undefined : 'Ya no tiene el permiso para usar el celular.';
}

/** None in a database that came from another installation. */
export function claveDe(db: Base, { clave }: Vinculo): Buffer | undefined {
  const abierta = abrirSellado(configServicio(db)?.secreto, 'vinculo', clave);
  return abierta ? Buffer.from(abierta, 'hex') : undefined;
}

// --- What it was last sent -----------------------------------------------------------------------

/** Data that haven't changed go up again after `minutos`. */
export function estaAlDia(vinculo: Vinculo, hash: string, ahora: Date, minutos: number): boolean {
  const { ultimoHash, ultimoEnvio } = vinculo;
  return (
    hash === ultimoHash &&
    ultimoEnvio !== null &&
    ahora.getTime() - Date.parse(ultimoEnvio) < minutos * 60_000
  );
}

/** `hashes` has what each link was sent. */
export function conEnvios(
  vinculos: readonly Vinculo[],
  hashes: ReadonlyMap<number, string>,
  ahora: Date,
): Vinculo[] {
  return vinculos.map((v) => {
    const ultimoHash = hashes.get(v.id);
    return ultimoHash ? { ...v, ultimoHash, ultimoEnvio: ahora.toISOString() } : v;
  });
}
