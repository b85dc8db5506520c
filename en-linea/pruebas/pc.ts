/*
 * Lets a test act as the shop's PC with HTTP calls and Node's crypto. `pcDePrueba` holds the
 * secret that identifies the shop, and `vincular` uses it to create a link and build the address
 * that a phone opens. From then on `subir` seals what the phone will read, and `traer` opens what
 * it sent. The keys of a link derive from one random `clave`, which travels in the address's
 * fragment and so isn't part of the page's request.
 */
import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import { encabezadosIdentidad, identidad } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { CELULAR_ETIQUETA_CIFRAR, CELULAR_ETIQUETA_PIN, celularAad } from '#shared/celular.ts';
import {
  PAGINA_DE_VINCULO,
  PREVENTA_ETIQUETA_CIFRAR,
  PREVENTA_ETIQUETA_PEDIDO,
  PREVENTA_ETIQUETA_PIN,
  preventaAadDatos,
  preventaAadPedido,
} from '#shared/preventa.ts';
import type { Tipo } from '../src/vinculos.ts';

/** A shop's PC as the service sees it: its calls and its sealing, without a shop behind them. */

// biome-ignore lint/suspicious/noExplicitAny: tests look into answers freely; what is missing fails the test.
type Cuerpo = any;

/**
 * A refusal comes back as `estado` instead of throwing. A `Buffer` is sent as raw bytes and
 * anything else as JSON; without `cuerpo`, `JSON.stringify` gives undefined and no body is sent,
 * as a GET requires.
 */
export async function llamar(
  url: string,
  metodo: string,
  encabezados: Record<string, string> = {},
  cuerpo?: unknown,
) {
  const respuesta = await fetch(url, {
    method: metodo,
    headers: encabezados,
    body: cuerpo instanceof Buffer ? new Uint8Array(cuerpo) : JSON.stringify(cuerpo),
  });
  const bytes = Buffer.from(await respuesta.arrayBuffer());
  const esJson = respuesta.headers.get('content-type')?.includes('json');
  const leido: Cuerpo = esJson ? JSON.parse(bytes.toString()) : bytes;
  return { estado: respuesta.status, cuerpo: leido };
}

export const hex = (bytes: number) => randomBytes(bytes).toString('hex');

export type Pc = ReturnType<typeof pcDePrueba>;

/**
 * Each call without `secreto` makes a different shop; passing the same one again gives the same
 * identity.
 */
export function pcDePrueba(url: string, secreto = hex(32)) {
  const pedir = (metodo: string) => (camino: string, cuerpo?: unknown) =>
    llamar(`${url}/api/v1${camino}`, metodo, encabezadosIdentidad({ secreto }), cuerpo);
  return {
    url,
    secreto,
    get: pedir('GET'),
    post: pedir('POST'),
    put: pedir('PUT'),
    delete: pedir('DELETE'),
    /** With its identity in the body. */
    firmar: (camino: string, cuerpo: object = {}) =>
      llamar(`${url}/api/v1${camino}`, 'POST', {}, { ...identidad({ secreto }), ...cuerpo }),
  };
}

/** Both are one shop, and the new one has recovered it. */
export async function reemplazar(vieja: Pc, nueva: Pc): Promise<void> {
  // Both PCs must send the same envelope, the old one first, so that the new one has something to
  // recover.
  const sobre = { buscador: hex(32), sal: hex(16), sobre: hex(60) };
  await vieja.firmar('/copias/sobre', sobre);
  await nueva.firmar('/copias/sobre', { ...sobre, recupera: true });
}

export const PIN = '2468';

export type Vinculo = Awaited<ReturnType<typeof vincular>>;

/** Links a phone whose person has `PIN`. */
export async function vincular(pc: Pc, tipo: Tipo = 'preventista') {
  // An owner's link has its own routes, labels and page. The other kinds share `/preventa` and are
  // told apart by the `tipo` sent.
  const deDueno = tipo === 'dueno';
  const familia = deDueno ? '/celular' : '/preventa';
  const clave = randomBytes(32);
  // The service gets this value instead of the PIN: an HMAC of the PIN under a key that itself
  // comes from `clave`.
  const verificador = derivar(
    derivar(clave, deDueno ? CELULAR_ETIQUETA_PIN : PREVENTA_ETIQUETA_PIN),
    PIN,
  ).toString('hex');
  const alta = { nombre: 'Celular', persona: 'BETO RUIZ', verificador, ...(!deDueno && { tipo }) };
  const { id, codigo }: { id: number; codigo: string } = (await pc.post(`${familia}/vinculos`, alta)).cuerpo;
  const pagina = deDueno ? familia : PAGINA_DE_VINCULO[tipo];
  return {
    id,
    codigo,
    verificador,
    clave,
    enlace: `${pc.url}${pagina}#v=${id}&c=${codigo}&k=${clave.toString('base64url')}`,
    subir(registro: object) {
      const datos = deDueno
        ? sellar(clave, CELULAR_ETIQUETA_CIFRAR, celularAad(id), registro)
        : sellar(clave, PREVENTA_ETIQUETA_CIFRAR, preventaAadDatos(id), registro);
      return pc.post(`${familia}/datos`, { vinculos: [{ id, datos }] });
    },
    /** Takes its messages, opened. */
    async traer(): Promise<{ ref: string; mensaje: Cuerpo }[]> {
      // The list isn't filtered by link, so an order sealed under another link's key would make
      // `abrir` throw. Orders are marked as taken before they are returned, so a second call
      // doesn't give them again.
      const pedidos: { id: number; ref: string; datos: string }[] = (await pc.get('/preventa/pedidos')).cuerpo
        .pedidos;
      await pc.post('/preventa/pedidos/tomados', { ids: pedidos.map((pedido) => pedido.id) });
      return pedidos.map(({ ref, datos }) => ({
        ref,
        mensaje: abrir(clave, PREVENTA_ETIQUETA_PEDIDO, preventaAadPedido(id), datos),
      }));
    },
    desvincular: () => pc.delete(`${familia}/vinculos/${id}`),
  };
}

/**
 * Gives 32 bytes, the key size of AES-256. A different label gives an unrelated key, which keeps
 * the uses of one `clave` apart.
 */
const derivar = (clave: Buffer, etiqueta: string) => createHmac('sha256', clave).update(etiqueta).digest();

/**
 * Gives base64 of 12 bytes of IV, the ciphertext and 16 bytes of tag. The IV is new each time
 * because GCM must not repeat one under the same key, and the tag can be read only after `final`,
 * so the order of the array matters.
 */
export function sellar(clave: Buffer, etiqueta: string, aad: string, registro: object): string {
  const iv = randomBytes(12);
  const cifra = createCipheriv('aes-256-gcm', derivar(clave, etiqueta), iv).setAAD(Buffer.from(aad));
  return Buffer.concat([
    iv,
    cifra.update(JSON.stringify(registro)),
    cifra.final(),
    cifra.getAuthTag(),
  ]).toString('base64');
}

/**
 * Undoes `sellar` by the same layout. `final` throws if the key, the label, the `aad` or a single
 * byte differs.
 */
function abrir(clave: Buffer, etiqueta: string, aad: string, sellado: string): Cuerpo {
  const bytes = Buffer.from(sellado, 'base64');
  const cifra = createDecipheriv('aes-256-gcm', derivar(clave, etiqueta), bytes.subarray(0, 12));
  cifra.setAAD(Buffer.from(aad)).setAuthTag(bytes.subarray(-16));
  return JSON.parse(Buffer.concat([cifra.update(bytes.subarray(12, -16)), cifra.final()]).toString());
}
