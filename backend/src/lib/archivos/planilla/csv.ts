import { isUtf8 } from 'node:buffer';
import { crearRespiro, type Respiro } from '../../nucleo/respiro.ts';
import { type Fila, Grilla } from './grilla.ts';

const SEPARADORES = [';', '\t', ','] as const;

/** The rows of a CSV or TXT file, as Excel and the suppliers' programs write them. */
export async function leerCsv(bytes: Buffer): Promise<Fila[]> {
  const respirar = crearRespiro();
  const texto = await decodificar(bytes, respirar);
  const separador = elegirSeparador(texto);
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
    grilla.poner(campo.trim() || null);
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
      if (signo === '\r' && texto[i] === '\n') i++;
    }
  }
  if (campo || !filaNueva) terminarCampo();
  return grilla.filas;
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

/** The one that splits the first line into most pieces. */
function elegirSeparador(texto: string): string {
  const fin = texto.indexOf('\n');
  const linea = fin < 0 ? texto : texto.slice(0, fin);
  let elegido: string = SEPARADORES[0];
  let maximo = 0;
  for (const separador of SEPARADORES) {
    const veces = contar(linea, separador);
    if (veces > maximo) [elegido, maximo] = [separador, veces];
  }
  return elegido;
}

function contar(linea: string, separador: string): number {
  let veces = 0;
  for (let i = linea.indexOf(separador); i >= 0; i = linea.indexOf(separador, i + 1)) veces++;
  return veces;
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
