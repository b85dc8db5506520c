/** Calls to a party that the online service speaks to for the shop: Mercado Pago, the stores. */
import { type Campos, campos, esRegistro } from '#shared/tablas.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { ErrorRestaurando, vigilarBase } from '../nucleo/restaurando.ts';
import {
  configServicio,
  conversar,
  ESTADO_REEMPLAZADA,
  nuncaSalio,
  sinConexion,
} from '../nucleo/servicioEnLinea.ts';

export type Frase = readonly [mensaje: string, comoSeguir?: string];

/** Where a party's calls go, and the words for their failures. */
export interface Tercero {
  /** "/api/v1/mp" */
  prefijo: string;
  /** For each address that is tried, unless the call has its own. */
  segundos: number;
  /** The hint on a PC without the service. */
  dondeSeManeja: string;
  sinConexion: Frase;
  /** By the service's status, given its `error`. The screen gets the same status, but 400 for 422. */
  rechazos: Readonly<Record<number, (error: string | undefined) => Frase | undefined>>;
  /** For any other status, and for a success that can't be read. */
  otroFallo: Frase;
}

export interface Llamada<T> {
  metodo?: 'GET' | 'POST';
  datos?: object;
  segundos?: number;
  /** What the caller takes from the answer; undefined when it lacks something that the caller can't do without. */
  leer(cuerpo: Campos): T | undefined;
}

/** The `leer` of a call of whose answer nothing is used. It may be empty, but not a wifi portal's page. */
export const sinLeer = () => null;

export class FalloDeTercero extends ErrorUsuario {
  /** The call may have arrived, and nothing readable came back: what it asked for may have been done. */
  readonly incierto: boolean;

  constructor([mensaje, comoSeguir]: Frase, estado: number, incierto: boolean) {
    super(mensaje, comoSeguir, estado);
    this.incierto = incierto;
  }
}

/** A party's client. Whatever goes wrong on the way or at the other end is a `FalloDeTercero`. */
export function clienteDe(tercero: Tercero) {
  function exigirServicio(db: Base): Config {
    const config = configServicio(db);
    if (config) return config;
    const frase = ['Esta PC no está conectada al servicio de Torvelo.', tercero.dondeSeManeja] as const;
    throw new FalloDeTercero(frase, 400, false);
  }

  async function pedir<T>(db: Base, ruta: string, llamada: Llamada<T>): Promise<T> {
    const { metodo = 'GET', datos, segundos = tercero.segundos, leer } = llamada;
    const config = exigirServicio(db);
    const sonLosMismosDatos = vigilarBase(db);
    const respuesta = await conversar(config, metodo, tercero.prefijo + ruta, datos, segundos).catch(
      (error) => {
        throw sinConexion(error) ? new FalloDeTercero(tercero.sinConexion, 503, !nuncaSalio(error)) : error;
      },
    );
    if (!sonLosMismosDatos()) throw new ErrorRestaurando();

    const cuerpo = leerJson(respuesta.escrito);
    if (!respuesta.ok) throw rechazo(tercero, respuesta.estado, cuerpo);
    const leido = esRegistro(cuerpo) || respuesta.escrito.trim() === '' ? leer(campos(cuerpo)) : undefined;
    if (leido === undefined) throw new FalloDeTercero(tercero.otroFallo, 502, true);
    return leido;
  }

  return { exigirServicio, pedir };
}

const REEMPLAZADA: Frase = [
  'Otra PC recuperó este comercio.',
  'Si el comercio sigue en esta, tocá «Seguir en esta PC» en Configuración → Copias de seguridad.',
];

function rechazo({ rechazos, otroFallo }: Tercero, estado: number, cuerpo: unknown): FalloDeTercero {
  if (estado === ESTADO_REEMPLAZADA) return new FalloDeTercero(REEMPLAZADA, 409, false);
  // Somebody on the way, or the party itself, gave the service no good answer. 503 is the service's own refusal.
  const incierto = estado >= 500 && estado !== 503;
  const frase = rechazos[estado]?.(textoONulo(campos(cuerpo).error) || undefined);
  if (!frase) return new FalloDeTercero(otroFallo, 502, incierto);
  return new FalloDeTercero(frase, estado === 422 ? 400 : estado, incierto);
}

/** The `leer` of a call to link an account: the whole answer, if it says where its holder agrees. */
export function conEnlace(cuerpo: Campos): (Campos & { url: string }) | undefined {
  const { url } = cuerpo;
  return typeof url === 'string' && /^https?:\/\//.test(url) ? { ...cuerpo, url } : undefined;
}
