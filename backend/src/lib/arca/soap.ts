import { Agent, request } from 'undici';
import { desescapar } from '../archivos/planilla/xml.ts';
import { ErrorConexionArca, RechazoArca, sinConexionConArca } from './tipos.ts';

/** How the agency is spoken to. Its answers are few and flat, so they are read by the names of their elements. */

export const ESPERA_MS = 25_000;

// None with DHE: the production host offers a group too short to be accepted, and the handshake would end there.
const CIFRADOS = [
  'ECDHE-RSA-AES128-GCM-SHA256',
  'ECDHE-RSA-AES256-GCM-SHA384',
  'ECDHE-ECDSA-AES128-GCM-SHA256',
  'ECDHE-ECDSA-AES256-GCM-SHA384',
  'ECDHE-RSA-AES128-SHA256',
  'ECDHE-RSA-AES256-SHA384',
  'ECDHE-RSA-AES128-SHA',
  'ECDHE-RSA-AES256-SHA',
  'AES128-GCM-SHA256',
  'AES256-GCM-SHA384',
].join(':');

const cliente = new Agent({
  connect: { ciphers: CIFRADOS, rejectUnauthorized: true },
  maxResponseSize: 256 * 1024,
});

/** Faults that somebody, or time, puts right: until then the vouchers wait. */
const SE_ARREGLAN: readonly [cual: RegExp, mensaje: string][] = [
  [
    /alreadyAuthenticated|ya posee un TA/i,
    'ARCA todavía tiene abierto un acceso anterior. Se reintenta en unos minutos.',
  ],
  [
    /generationTime|expirationTime/i,
    'Esta PC tiene mal la fecha o la hora. Ponela en hora, y la factura sale sola.',
  ],
  [
    /cert\.expired/i,
    'El certificado de ARCA venció. Cargá uno nuevo en Configuración → Factura electrónica, y la factura sale sola.',
  ],
];

/** The text of the answer. A fault is a rejection or a passing failure, as its code and its words tell. */
export async function soap(direccion: string, accion: string, cuerpo: string): Promise<string> {
  const { estado, xml } = await enviar(direccion, accion, cuerpo);
  const codigo = valor(xml, 'faultcode') ?? '';
  const motivo = valor(xml, 'faultstring');
  const seArregla = SE_ARREGLAN.find(([cual]) => cual.test(`${codigo} ${motivo}`));
  if (seArregla) throw new ErrorConexionArca(seArregla[1]);
  if (motivo) {
    throw esPasajera(estado, codigo, motivo) ? conUnProblema(motivo) : new RechazoArca([motivo]);
  }
  if (estado < 200 || estado > 299) throw respondioMal(estado);
  return xml;
}

export const conUnProblema = (cual: string) =>
  new ErrorConexionArca(`ARCA respondió con un problema: ${cual}`);
export const respondioMal = (estado: number) =>
  new ErrorConexionArca(`ARCA no respondió bien (código ${estado}).`);

/** The content of the first element of that name, whatever its prefix. One that closes itself has none. */
export function etiqueta(xml: string, nombre: string): string | undefined {
  return etiquetas(xml, nombre)[0];
}

export function etiquetas(xml: string, nombre: string): string[] {
  const abre = new RegExp(`<(?:[\\w-]+:)?${nombre}(?:\\s[^<>]*)?(?<!/)>`, 'g');
  const cierra = new RegExp(`</(?:[\\w-]+:)?${nombre}\\s*>`, 'g');
  const contenidos: string[] = [];
  while (abre.test(xml)) {
    cierra.lastIndex = abre.lastIndex;
    const cierre = cierra.exec(xml);
    if (!cierre) break;
    contenidos.push(xml.slice(abre.lastIndex, cierre.index));
    abre.lastIndex = cierra.lastIndex;
  }
  return contenidos;
}

/** The text of an element; nothing when it is missing or empty. */
export function valor(xml: string, nombre: string): string | undefined {
  return desescapar(etiqueta(xml, nombre) ?? '').trim() || undefined;
}

async function enviar(direccion: string, accion: string, cuerpo: string) {
  try {
    const { statusCode, body } = await request(direccion, {
      method: 'POST',
      headers: { 'Content-Type': 'text/xml; charset=utf-8', SOAPAction: accion },
      body:
        '<?xml version="1.0" encoding="utf-8"?>' +
        `<soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/"><soap:Body>${cuerpo}</soap:Body></soap:Envelope>`,
      dispatcher: cliente,
      signal: AbortSignal.timeout(ESPERA_MS),
    });
    return { estado: statusCode, xml: await body.text() };
  } catch (error) {
    throw sinConexionConArca(error);
  }
}

function esPasajera(estado: number, codigo: string, motivo: string): boolean {
  if (/(^|:)(wsaa\.|wsn\.unavailable)/.test(codigo)) return true;
  if (/(^|:)coe\.notAuthorized/.test(codigo)) return false;
  return estado >= 500 && !/cms|cert|token|sign|autoriz/i.test(`${codigo} ${motivo}`);
}
