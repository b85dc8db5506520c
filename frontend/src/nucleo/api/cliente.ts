import { celda } from '@/nucleo/celda.ts';
import { marcaConocida, notarRestauracion } from './restauracion.ts';

/** A refusal in the service's own words; `estado` 0 when it didn't answer at all. */
export class ErrorApi extends Error {
  override readonly name = 'ErrorApi';
  readonly comoSeguir: string | undefined;
  readonly estado: number;
  /** What was asked of somebody outside surely didn't happen, whatever the status. */
  readonly sinEfecto: boolean;
  /** A collection whose till was counted: its money can be given back out of today's. */
  cobroId: number | undefined;

  constructor(mensaje: string, comoSeguir?: string, estado = 400, sinEfecto = false) {
    super(mensaje);
    this.comoSeguir = comoSeguir;
    this.estado = estado;
    this.sinEfecto = sinEfecto;
  }
}

/** No answer, a locked screen, a restore under way: the same request will do in a moment. */
export class ErrorPasajero extends ErrorApi {}

/** Only the main PC can do that, and this register can't reach it. */
export class ErrorSinConexion extends ErrorApi {
  constructor(mensaje: string, comoSeguir = 'Esperá a que vuelva la conexión.') {
    super(mensaje, comoSeguir, 503);
  }
}

/** The service said no, or had no room on its disk: nothing was written. After any other failure, nobody knows. */
export const noSeGuardo = (error: unknown): boolean =>
  error instanceof ErrorSinConexion ||
  (error instanceof ErrorApi &&
    (error.sinEfecto || (error.estado >= 400 && error.estado < 500) || error.estado === 507));

/** The line between a register and its main PC broke with the request on its way. */
export const quedoEnDuda = (error: unknown): boolean => error instanceof ErrorApi && error.estado === 504;

/** Of the address: `true` travels as 1, lists with commas, and what is empty or false not at all. */
export type Parametros = Readonly<
  Record<string, string | number | boolean | readonly (string | number)[] | null | undefined>
>;

type Escribir = <T = unknown>(camino: string, cuerpo?: unknown, encabezados?: HeadersInit) => Promise<T>;

export interface Api {
  get<T>(camino: string, parametros?: Parametros, senal?: AbortSignal): Promise<T>;
  post: Escribir;
  put: Escribir;
  patch: Escribir;
  delete: Escribir;
}

export const conexion = celda<'bien' | 'caida' | 'restaurando'>('bien');

/** On a register: the latest answer came from its copy, and not from the main PC. */
export const sinConexion = celda(false);

/** Part of the shop's data, or all of them, can't be read. Never so on a register. */
export const datosDanados = celda(false);

/** The sign-in outlives a reload of the page, and not the window. */
export const token = celda(sessionStorage.getItem('token'));
/** The service ended the last one: whoever was at work hasn't left, and wonders why they are asked for their PIN. */
export const sesionTerminada = celda(false);
token.escuchar(() => {
  const actual = token.leer();
  if (actual) sessionStorage.setItem('token', actual);
  else sessionStorage.removeItem('token');
  if (actual) sesionTerminada.poner(false);
});

/** `alCambiar` hears of each change that the service wrote into the activity log. */
export function crearApi(alCambiar?: (cambioId: number) => void): Api {
  const escribir =
    (method: string): Escribir =>
    async (camino, cuerpo = {}, encabezados) => {
      const headers = new Headers(encabezados);
      headers.set('Content-Type', 'application/json');
      const respuesta = await pedir(camino, { method, headers, body: JSON.stringify(cuerpo) });
      const cambio = respuesta.headers.get('Tvl-Cambio');
      if (cambio) alCambiar?.(Number(cambio));
      return respuesta.json();
    };
  return {
    get: async (camino, parametros, signal) =>
      (await pedir(direccion(camino, parametros), { signal })).json(),
    post: escribir('POST'),
    put: escribir('PUT'),
    patch: escribir('PATCH'),
    delete: escribir('DELETE'),
  };
}

export const api = crearApi();

/** For what the service takes whole: the rest goes as it is stored now, not as it was when somebody opened it. */
export const cambiarGuardado = async <T>(con: Api, camino: string, cambios: object): Promise<T> =>
  con.put<T>(camino, { ...(await con.get<object>(camino)), ...cambios });

let anterior: Promise<unknown> = Promise.resolve();

/** For what saves itself: what is read to be written whole must already have the change before it. */
export function enOrden<T>(guardar: () => Promise<T>): Promise<T> {
  const este = anterior.then(guardar);
  anterior = este.catch(() => undefined);
  return este;
}

/** Saves a file that the service makes, under the name it gives it. */
export async function descargar(camino: string, parametros?: Parametros): Promise<void> {
  const respuesta = await pedir(direccion(camino, parametros), {});
  const [, nombre = ''] =
    respuesta.headers.get('Content-Disposition')?.split(/filename(?:\*=UTF-8''|=)/) ?? [];
  const enlace = document.createElement('a');
  enlace.href = URL.createObjectURL(await respuesta.blob());
  enlace.download = decodeURIComponent(nombre);
  enlace.click();
  setTimeout(() => URL.revokeObjectURL(enlace.href), 60_000);
}

export function direccion(camino: string, parametros: Parametros = {}): string {
  const consulta = new URLSearchParams();
  for (const [clave, valor] of Object.entries(parametros)) {
    const escrito = valor === true ? '1' : valor === false ? '' : String(valor ?? '');
    if (escrito !== '') consulta.set(clave, escrito);
  }
  return consulta.size > 0 ? `${camino}?${consulta}` : camino;
}

async function pedir(camino: string, peticion: RequestInit): Promise<Response> {
  const usado = token.leer();
  const headers = new Headers(peticion.headers);
  if (usado) headers.set('Authorization', `Bearer ${usado}`);
  const marca = marcaConocida();
  if (marca !== null) headers.set('tvl-restaurada', marca);
  const respuesta = await fetch(`/api${camino}`, { ...peticion, headers, cache: 'no-store' }).catch(
    (error) => {
      if (peticion.signal?.aborted) throw error;
      conexion.poner('caida');
      throw new ErrorPasajero('Torvelo no responde.', 'Esperá unos segundos y probá de nuevo.', 0);
    },
  );
  conexion.poner(respuesta.headers.has('tvl-restaurando') ? 'restaurando' : 'bien');
  notarRestauracion(respuesta.headers.get('tvl-restaurada'));
  // A register answers for its own link, whichever database is behind it.
  if (!camino.startsWith('/caja-conectada')) {
    sinConexion.poner(respuesta.headers.has('tvl-sin-conexion'));
    datosDanados.poner(respuesta.headers.has('tvl-danos'));
  }
  if (respuesta.ok) return respuesta;

  const rechazo = await leerRechazo(respuesta);
  // A wrong PIN is a 401 too, and so is a late answer to whoever was signed in before.
  if (usado && SIN_SESION.includes(rechazo.message) && token.leer() === usado) {
    sesionTerminada.poner(true);
    token.poner(null);
  }
  throw rechazo;
}

const SIN_SESION = ['Tu sesión terminó.', 'Volvé a entrar con tu PIN.'];

async function leerRechazo(respuesta: Response): Promise<ErrorApi> {
  const { status, headers } = respuesta;
  const cuerpo: { error?: { mensaje: string; comoSeguir?: string; sinEfecto?: boolean } } = await respuesta
    .json()
    .catch(() => ({}));
  const { mensaje = 'Algo no salió bien.', comoSeguir, sinEfecto } = cuerpo.error ?? {};
  if (status === 503 && headers.has('tvl-sin-conexion')) return new ErrorSinConexion(mensaje, comoSeguir);
  const pasa = headers.has('tvl-restaurando') || SIN_SESION.includes(mensaje);
  const rechazo = new (pasa ? ErrorPasajero : ErrorApi)(mensaje, comoSeguir, status, sinEfecto);
  rechazo.cobroId = Number(headers.get('tvl-cobro')) || undefined;
  return rechazo;
}

/** What the person reads of any failure: never a stack, nor the browser's English. */
export function comoRechazo(error: unknown): ErrorApi {
  if (error instanceof ErrorApi) return error;
  console.error(error);
  return Object.assign(new ErrorApi('Algo no salió bien.', 'Probá de nuevo.', 500), { cause: error });
}
