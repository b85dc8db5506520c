import { randomBytes } from 'node:crypto';
import { texto } from '#shared/formato.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Campos, campos, idDe, textoONulo } from '../entrada.ts';
import { ErrorUsuario } from '../errores.ts';
import { vigilarBase } from '../restaurando.ts';
import { sellar } from '../sellado.ts';
import { configServicio, llamarAlServicio } from '../servicioEnLinea.ts';
import { type FilaUsuario, obtenerFilaUsuario } from '../usuarios.ts';
import { enlaceA, verificadorPin } from './sobre.ts';
import { cambiarVinculados, type Familia, leerVinculados, quitarVinculos, type Vinculo } from './vinculos.ts';

/** Keeps the record of the links and the online service's in step. */

interface Alta {
  /** As it was read when the PIN was checked. */
  persona: FilaUsuario;
  pin: string;
  nombre: string;
  /** Told to the service and kept with the link, in a family that has more than one. */
  tipo?: string;
  pagina: string;
  /** The refusal when the service has no room for another. */
  sinLugar: ErrorUsuario;
  /** The hint when it fails otherwise. */
  siFalla: string;
}

/** A phone as a person sees it. */
export interface TelefonoVisto {
  id: number;
  nombre: string;
  persona: string;
  usuarioId: number;
  creado: string;
  /** A phone has opened the link. */
  vinculado: boolean;
  ultimoUso: string | null;
  /** By wrong PINs. */
  bloqueado: boolean;
}

export interface ConEnlace<V = TelefonoVisto> {
  vinculo: V;
  /** It holds the key, and is never given again. */
  link: string;
  vence: string | null;
}

/** Nothing is stored until the service has answered with a link. */
export async function vincular(
  db: Base,
  config: Config,
  familia: Familia,
  alta: Alta,
): Promise<ConEnlace<Vinculo>> {
  const { persona, nombre, tipo } = alta;
  const clave = randomBytes(32);
  const { id, codigo, vence } = await darDeAlta(config, familia, alta, clave);
  const vinculo = {
    id,
    tipo,
    usuarioId: persona.id,
    nombre,
    clave: sellar(config.secreto, 'vinculo', clave.toString('hex')),
    pinHuella: persona.pin_hash,
    creado: new Date().toISOString(),
    ultimoHash: null,
    ultimoEnvio: null,
  };
  // A service that started afresh gives its ids again.
  cambiarVinculados(db, familia, ({ vinculos, pendientesBorrar }) => ({
    vinculos: [...vinculos.filter((v) => v.id !== id), vinculo],
    pendientesBorrar: pendientesBorrar.filter((otro) => otro !== id),
  }));
  return { vinculo, link: enlaceA(config, alta.pagina, { v: String(id), c: codigo }, clave), vence };
}

async function darDeAlta(config: Config, familia: Familia, alta: Alta, clave: Buffer) {
  const { ok, estado, cuerpo } = await llamar(config, familia, 'POST', '/vinculos', {
    nombre: alta.nombre,
    persona: alta.persona.nombre,
    verificador: verificadorPin(clave, familia.etiquetaPin, alta.pin),
    tipo: alta.tipo,
  }).catch(() => {
    throw new ErrorUsuario(
      'No hay conexión a internet.',
      'Para vincular el celular, esta PC tiene que estar conectada. La venta sigue igual.',
    );
  });
  if (estado === 409) throw alta.sinLugar;
  const id = idDe(cuerpo.id);
  const codigo = textoONulo(cuerpo.codigo);
  if (ok && id > 0 && codigo) return { id, codigo, vence: textoONulo(cuerpo.vence) };
  throw new ErrorUsuario('No se pudo vincular el celular.', alta.siFalla);
}

export async function desvincular(db: Base, familia: Familia, id: number): Promise<void> {
  quitarVinculos(db, familia, [id], { borrar: true });
  await borrarEnServicio(db, familia, [id]);
}

/** Those that the service doesn't confirm wait for the next upload. */
export async function borrarEnServicio(db: Base, familia: Familia, ids: readonly number[]): Promise<void> {
  if (ids.length === 0) return;
  const config = configServicio(db);
  const sigue = vigilarBase(db);
  const quedan: number[] = [];
  for (const id of ids) {
    const respuesta =
      config && (await llamar(config, familia, 'DELETE', `/vinculos/${id}`).catch(() => undefined));
    if (!respuesta?.ok && respuesta?.estado !== 404) quedan.push(id);
  }
  if (!sigue()) return;
  cambiarVinculados(db, familia, ({ pendientesBorrar }) => ({
    pendientesBorrar: [...new Set([...pendientesBorrar.filter((id) => !ids.includes(id)), ...quedan])],
  }));
}

// --- The service's list --------------------------------------------------------------------------

/** What the service says of each link, by its id. */
type Remotos = ReadonlyMap<number, Campos>;

/** Nothing unless it gave a whole list: what a list lacks is dropped. */
export async function vinculosDelServicio(config: Config, familia: Familia): Promise<Remotos | undefined> {
  const respuesta = await llamar(config, familia, 'GET', '/vinculos').catch(() => undefined);
  const vinculos = respuesta?.ok && respuesta.cuerpo.vinculos;
  if (!Array.isArray(vinculos)) return undefined;
  const remotos = vinculos.map(campos).map((remoto) => [idDe(remoto.id), remoto] as const);
  return remotos.every(([id]) => id > 0) ? new Map(remotos) : undefined;
}

/** Asks for the list, and each side drops what the other lacks. It can't know of a link made during the wait. */
export async function conciliar(db: Base, config: Config, familia: Familia): Promise<Remotos | undefined> {
  const conocidos = leerVinculados(db, familia).vinculos.map((v) => v.id);
  const sigue = vigilarBase(db);
  const remotos = await vinculosDelServicio(config, familia);
  if (!remotos || !sigue()) return undefined;
  const perdidos = conocidos.filter((id) => !remotos.has(id));
  quitarVinculos(db, familia, perdidos, { borrar: false });
  await borrarHuerfanos(db, familia, remotos);
  return remotos;
}

/** The service's answer to a linking may still be on its way for this long. */
const RECIEN_CREADO_MS = 5 * 60_000;

export async function borrarHuerfanos(db: Base, familia: Familia, remotos: Remotos): Promise<void> {
  const locales = new Set(leerVinculados(db, familia).vinculos.map((v) => v.id));
  const huerfanos = [...remotos]
    .filter(
      ([id, { creado }]) => !locales.has(id) && Date.parse(texto(creado)) < Date.now() - RECIEN_CREADO_MS,
    )
    .map(([id]) => id);
  await borrarEnServicio(db, familia, huerfanos);
}

export function verTelefono(
  db: Base,
  { id, nombre, usuarioId, creado }: Vinculo,
  remoto: Campos = {},
): TelefonoVisto {
  const ultimoUso = textoONulo(remoto.ultimoUso);
  return {
    id,
    nombre,
    persona: obtenerFilaUsuario(db, usuarioId)?.nombre ?? '',
    usuarioId,
    creado,
    vinculado: remoto.vinculado === true,
    ultimoUso: ultimoUso && Date.parse(ultimoUso) ? ultimoUso : null,
    bloqueado: remoto.bloqueado === true,
  };
}

export function llamar(
  config: Config,
  { api, segundos }: Familia,
  metodo: 'GET' | 'POST' | 'DELETE',
  camino: string,
  datos?: object,
) {
  return llamarAlServicio(config, metodo, api + camino, datos, segundos);
}
