import { REF_MAX } from '#shared/preventa.ts';
import type { Campos } from '#shared/tablas.ts';
import { type Base, instante } from './base.ts';
import { leerHex, leerLista, leerSellado, leerTexto, noExiste, Rechazo } from './entrada.ts';
import { coincide, fueReemplazada, huella, type Instalacion } from './identidad.ts';
import { PINES_ERRADOS_MAX, type Tipo } from './vinculos.ts';

/** What a linked phone asks of the service. */

export interface Credenciales {
  /** The link's one-time code, until the phone has claimed it. */
  codigo: unknown;
  /** A secret that the phone makes up itself, so that a claim whose answer got lost can be repeated. */
  pase: unknown;
  /** Made of the PIN and the link's key, neither of which the service ever sees. */
  verificador: unknown;
}

/** The `motivo` of a refusal that the pages explain. */
export type Motivo = 'desvinculado' | 'reemplazada' | 'vencido' | 'usado' | 'bloqueado' | 'pin';

export interface Telefono {
  id: number;
  tipo: Tipo;
}

interface Vinculo extends Telefono {
  instalacion_id: Instalacion;
  vence: string;
  codigo_huella: string;
  pin_huella: string;
  pase_huella: string | null;
  pines_errados: number;
}

/**
 * The first phone that brings the code and the PIN gets the link. Only a PIN that comes with the code, or from
 * that phone, counts as a try: a stranger can't lock anybody out.
 */
export function reconocerTelefono(db: Base, id: number, credenciales: Credenciales): Telefono {
  const pase = leerHex(credenciales.pase, 'pase', 64);
  const verificador = leerHex(credenciales.verificador, 'verificador', 64);
  const vinculo = db.fila<Vinculo>`SELECT * FROM vinculos WHERE id = ${id}`;
  if (!vinculo) throw desvinculado();
  exigirQueSeaSuyo(vinculo, credenciales);
  // The key is the old PC's: the one in charge can neither read this phone nor write to it.
  if (fueReemplazada(db, vinculo.instalacion_id))
    throw rechazo(423, 'reemplazada', 'El comercio cambió de PC.');
  exigirPin(db, vinculo, verificador);
  // Phones ask all day: their last use is written once a minute.
  db.ejecutar`
    UPDATE vinculos SET pase_huella = ${huella(pase)}, pines_errados = 0, ultimo_uso = ${instante()}
    WHERE id = ${id} AND (pase_huella IS NULL OR pines_errados > 0 OR ultimo_uso < ${instante(-1)})`;
  return { id, tipo: vinculo.tipo };
}

export interface Novedades {
  /** Of the sealed data; null while the PC has sent none. */
  sellado: { version: number; subido: string } | null;
  /** When the PC took each of the messages that the phone asked about, by its ref. */
  tomados: Record<string, string>;
}

/** Small, so that a phone can ask often and download only what is new. */
export function novedades(db: Base, { id }: Telefono, datos: Campos): Novedades {
  const refs = leerLista(datos.refs ?? [], 'refs', 5000).map((ref) => leerTexto(ref, 'refs', REF_MAX));
  const tomados = db.filas<{ ref: string; tomado: string }>`
    SELECT ref, tomado FROM mensajes
    WHERE vinculo_id = ${id} AND ref IN (SELECT value FROM json_each(${JSON.stringify(refs)})) AND tomado IS NOT NULL`;
  return {
    sellado: db.fila`SELECT version, subido FROM sellados WHERE vinculo_id = ${id}` ?? null,
    tomados: Object.fromEntries(tomados.map(({ ref, tomado }) => [ref, tomado])),
  };
}

export function datosSellados(db: Base, { id }: Telefono): Buffer {
  const sellado = db.fila<{ datos: Buffer }>`SELECT datos FROM sellados WHERE vinculo_id = ${id}`;
  if (!sellado) throw noExiste('datos para este celular');
  return sellado.datos;
}

/** An order of 300 lines with a new customer's photo takes two thirds of it. */
export const MENSAJE_MAX = 400_000;
const EN_ESPERA_MAX = 1000;

/** However often a ref comes, also after the PC took it, it is one message. */
export function dejarMensaje(db: Base, { id, tipo }: Telefono, datos: Campos): void {
  if (tipo === 'dueno') throw new Rechazo(403, 'Este celular sólo mira: no manda nada al comercio.');
  const ref = leerTexto(datos.ref, 'ref', REF_MAX);
  if (ref.includes(':')) throw new Rechazo(400, 'La referencia no puede llevar dos puntos.');
  const sellado = leerSellado(datos.datos, MENSAJE_MAX);
  if (db.fila`SELECT 1 FROM mensajes WHERE vinculo_id = ${id} AND ref = ${ref}`) return;
  if (db.cifra`SELECT count(*) FROM mensajes WHERE vinculo_id = ${id} AND tomado IS NULL` >= EN_ESPERA_MAX) {
    throw new Rechazo(429, 'La PC del comercio tiene demasiados mensajes sin traer.');
  }
  // It may have been unlinked while the message came in.
  const { cambios } = db.ejecutar`
    INSERT INTO mensajes (vinculo_id, ref, datos) SELECT id, ${ref}, ${sellado} FROM vinculos WHERE id = ${id}`;
  if (cambios === 0) throw desvinculado();
}

function exigirQueSeaSuyo(vinculo: Vinculo, { codigo, pase }: Credenciales): void {
  if (vinculo.pase_huella && coincide(pase, vinculo.pase_huella)) return;
  if (!coincide(codigo, vinculo.codigo_huella)) throw desvinculado();
  if (vinculo.pase_huella) throw rechazo(403, 'usado', 'Este enlace ya se usó en otro celular.');
  if (vinculo.vence <= instante()) throw rechazo(410, 'vencido', 'Este enlace venció.');
}

function exigirPin(db: Base, vinculo: Vinculo, verificador: string): void {
  let quedan = PINES_ERRADOS_MAX - vinculo.pines_errados;
  if (quedan > 0) {
    if (coincide(verificador, vinculo.pin_huella)) return;
    db.ejecutar`UPDATE vinculos SET pines_errados = pines_errados + 1 WHERE id = ${vinculo.id}`;
    quedan--;
  }
  if (quedan <= 0) throw rechazo(423, 'bloqueado', 'Este celular quedó bloqueado.');
  throw rechazo(
    401,
    'pin',
    `Ese no es tu PIN. Te ${quedan === 1 ? 'queda 1 intento' : `quedan ${quedan} intentos`}.`,
  );
}

const rechazo = (estado: number, motivo: Motivo, frase: string) => new Rechazo(estado, frase, { motivo });

const desvinculado = () => rechazo(404, 'desvinculado', 'Este celular ya no está vinculado.');
