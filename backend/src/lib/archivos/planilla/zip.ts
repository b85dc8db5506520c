import { Readable } from 'node:stream';
import { crc32 } from 'node:zlib';
import { type Entry, fromBufferPromise, type ZipFile as ZipLeido } from 'yauzl';
import { ZipFile } from 'yazl';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { demasiadoGrande, ilegible } from './rechazos.ts';

/**
 * The files inside a ZIP, by name in lower case (not every program writes the same capitals). Those that are read with
 * the same `leido` share what one alone may inflate to: a small ZIP can have hundreds of names for a huge part.
 */
export type Partes = ReadonlyMap<string, (leido?: Leido) => AsyncIterable<string>>;

export interface Leido {
  bytes: number;
}

// A sheet of 100,000 rows and 30 columns inflates to about half of this.
const MAXIMO_INFLADO = 256 * 1024 * 1024;
const TROZO = 64 * 1024;

export async function abrirZip(bytes: Buffer): Promise<Partes> {
  const partes = new Map<string, (leido?: Leido) => AsyncIterable<string>>();
  try {
    const zip = await fromBufferPromise(sinCola(bytes));
    for await (const entrada of zip.eachEntry()) {
      partes.set(entrada.fileName.toLowerCase(), (leido = { bytes: 0 }) => leerParte(zip, entrada, leido));
    }
  } catch {
    // Whatever the library objects to, the file is at fault and the person can save it again.
    throw ilegible();
  }
  return partes;
}

/** Web pages that make the file for its download often leave a line break after it, which the library refuses. */
function sinCola(bytes: Buffer): Buffer {
  const fin = bytes.lastIndexOf('PK\x05\x06');
  if (fin < 0) return bytes;
  const comentario = bytes.readUInt16LE(fin + 20);
  return bytes.subarray(0, fin + 22 + comentario);
}

async function* leerParte(zip: ZipLeido, entrada: Entry, leido: Leido): AsyncGenerator<string> {
  // The library stops where the content turns out longer than it says here.
  if (entrada.uncompressedSize > MAXIMO_INFLADO - leido.bytes) throw demasiadoGrande();
  const respirar = crearRespiro();
  const utf8 = new TextDecoder();
  let suma = 0;
  try {
    const contenido: AsyncIterable<Buffer> = await zip.openReadStreamPromise(entrada);
    for await (const bytes of contenido) {
      // What was stored without compression comes in one piece.
      for (let i = 0; i < bytes.length; i += TROZO) {
        const trozo = bytes.subarray(i, i + TROZO);
        suma = crc32(trozo, suma);
        leido.bytes += trozo.length;
        yield utf8.decode(trozo, { stream: true });
        await respirar();
      }
    }
  } catch {
    throw ilegible();
  }
  // A damaged file can inflate all the same, with another price in it.
  if (suma !== entrada.crc32) throw ilegible();
}

/** A ZIP of texts, each put together while it is compressed. */
export async function crearZip(partes: readonly (readonly [string, Iterable<string>])[]): Promise<Buffer> {
  const zip = new ZipFile();
  const fallo = new Promise<never>((_, rechazar) => {
    for (const [nombre, trozos] of partes) {
      const contenido = Readable.from(trozos).on('error', rechazar);
      zip.addReadStream(contenido, nombre, { forceDosTimestamp: true });
    }
  });
  zip.end();
  return juntar(await Promise.race([Readable.from(zip.outputStream).toArray(), fallo]));
}

/** In turns: the sales of a year are tens of megabytes. */
async function juntar(trozos: readonly Buffer[]): Promise<Buffer> {
  const respirar = crearRespiro();
  const todo = Buffer.alloc(trozos.reduce((largo, trozo) => largo + trozo.length, 0));
  let escrito = 0;
  for (const trozo of trozos) {
    escrito += trozo.copy(todo, escrito);
    await respirar();
  }
  return todo;
}
