import { isUtf8 } from 'node:buffer';
import { crearRespiro, type Respiro } from '../../nucleo/respiro.ts';
import { type Fila, Grilla } from './grilla.ts';
import { type ContarTitulos, FILAS_DE_TITULOS } from './titulos.ts';

/** The rows of a CSV or TXT file, as Excel and the suppliers' programs write them. */
export async function leerCsv(bytes: Buffer, contarTitulos: ContarTitulos = () => 0): Promise<Fila[]> {
  const respirar = crearRespiro();
  const texto = await decodificar(bytes, respirar);
  return separar(texto, await elegirSeparador(texto, contarTitulos, respirar), respirar);
}

/** The separator under which the first rows name most titles; with none, the one that cuts most of them alike. */
async function elegirSeparador(
  texto: string,
  contarTitulos: ContarTitulos,
  respirar: Respiro,
): Promise<string> {
  let elegido = { separador: ';', titulos: 0, orden: 0 };
  for (const separador of [';', '\t', ',']) {
    const primeras = await separar(texto, separador, respirar, FILAS_DE_TITULOS);
    const esta = { separador, titulos: contarTitulos(primeras), orden: ordenDe(primeras) };
    if ((esta.titulos - elegido.titulos || esta.orden - elegido.orden) > 0) elegido = esta;
  }
  return elegido.separador;
}

/** How many cells stand in rows of the same length, if that is more than one. */
function ordenDe(filas: readonly Fila[]): number {
  const porLargo = new Map<number, number>();
  for (const { length } of filas) if (length > 1) porLargo.set(length, (porLargo.get(length) ?? 0) + length);
  return Math.max(0, ...porLargo.values());
}

/** ="00123": so programs write a code that Excel would make a number of. */
const TEXTO_EN_FORMULA = /^="([^"]*)"$/;

/** `hasta`: no more rows than these are needed. */
async function separar(
  texto: string,
  separador: string,
  respirar: Respiro,
  hasta = Number.POSITIVE_INFINITY,
): Promise<Fila[]> {
  const grilla = new Grilla();
  let campo = '';
  let enBlanco = true; // nothing but white space in the field so far
  let enComillas = false;
  let filaNueva = true;

  const agregar = (parte: string) => {
    campo += parte;
    enBlanco &&= parte.trim() === '';
  };
  const terminarCampo = () => {
    if (filaNueva) grilla.abrirFila();
    grilla.poner(campo.trim().replace(TEXTO_EN_FORMULA, '$1') || null);
    campo = '';
    enBlanco = true;
    filaNueva = false;
  };

  for (let i = 0, pasos = 1; i < texto.length; pasos++) {
    if (pasos % 1000 === 0) await respirar();
    if (enComillas) {
      const comilla = texto.indexOf('"', i);
      const fin = comilla < 0 ? texto.length : comilla;
      agregar(texto.slice(i, fin));
      const doble = texto[fin + 1] === '"';
      if (doble) agregar('"');
      else enComillas = false;
      i = fin + (doble ? 2 : 1);
      continue;
    }
    const fin = finDeCorrida(texto, i, separador);
    if (fin > i) agregar(texto.slice(i, fin));
    const signo = texto[fin];
    i = fin + 1;
    if (signo === separador) terminarCampo();
    else if (signo === '"') {
      if (enBlanco) enComillas = true;
      else agregar(signo);
    } else if (signo !== undefined) {
      terminarCampo();
      filaNueva = true;
      if (grilla.filas.length === hasta) return grilla.filas;
      if (signo === '\r' && texto[i] === '\n') i++;
    }
  }
  if (campo || !filaNueva) terminarCampo();
  return grilla.terminar();
}

const TROZO = 256 * 1024;

async function decodificar(bytes: Buffer, respirar: Respiro): Promise<string> {
  const decodificador = new TextDecoder(codificacion(bytes));
  let texto = '';
  for (let i = 0; i < bytes.length; i += TROZO) {
    texto += decodificador.decode(bytes.subarray(i, i + TROZO), { stream: true });
    await respirar();
  }
  return texto + decodificador.decode();
}

/** Excel saves "Texto Unicode" as UTF-16, and its plain CSV in the code page of Windows. */
function codificacion(bytes: Buffer): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  return isUtf8(bytes) ? 'utf-8' : 'windows-1252';
}

/** Where the run of ordinary characters that begins at `desde` ends. */
function finDeCorrida(texto: string, desde: number, separador: string): number {
  const corte = separador.charCodeAt(0);
  for (let i = desde; i < texto.length; i++) {
    const signo = texto.charCodeAt(i);
    if (signo === corte || signo === 0x22 || signo === 0x0a || signo === 0x0d) return i;
  }
  return texto.length;
}
