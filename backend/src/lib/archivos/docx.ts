import { MAXIMO_TEXTO_LECTURA } from '#shared/lectura.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { lectorXml, type Oyente } from './planilla/xml.ts';
import { abrirZip } from './planilla/zip.ts';

/** The text of a Word document, as far as anybody reads: a line for each paragraph, and for each row of a table. */
export async function textoDeDocx(bytes: Buffer): Promise<string> {
  const texto = new TextoDeWord();
  try {
    const leer = (await abrirZip(bytes)).get('word/document.xml');
    if (!leer) throw new Error('The file holds no document');
    const recibir = lectorXml(texto);
    for await (const trozo of leer()) {
      recibir(trozo);
      if (texto.largo >= MAXIMO_TEXTO_LECTURA) break;
    }
  } catch {
    // Whatever the readers object to, the file is at fault.
    throw new ErrorUsuario('No pudimos abrir ese Word.', 'Guardalo como PDF y probá de nuevo.');
  }
  return texto.terminar();
}

class TextoDeWord implements Oyente {
  private readonly renglones: string[] = [];
  private largoRenglones = 0;
  private renglon = '';
  private enTexto = false;
  /** How many table cells we are in: tables hold tables. */
  private celdas = 0;
  private corte = '';

  get largo(): number {
    return this.largoRenglones + this.renglon.length;
  }

  terminar(): string {
    this.terminarRenglon();
    return this.renglones.join('\n');
  }

  abre(elemento: string, atributos: string): void {
    if (elemento === 't') this.enTexto = true;
    // With attributes it is a stop of the paragraph's ruler, which nobody reads.
    else if (elemento === 'tab' && !atributos.includes('=')) this.renglon += '\t';
    else if (elemento === 'br') this.cortar();
    else if (elemento === 'tc') this.celdas++;
  }

  // Positions of pictures and deleted words are text to XML too.
  texto(texto: string): void {
    if (!this.enTexto) return;
    this.renglon += this.corte + texto;
    this.corte = '';
  }

  cierra(elemento: string): void {
    if (elemento === 't') this.enTexto = false;
    else if (elemento === 'p') this.cortar();
    else if (elemento === 'tr') this.terminarRenglon();
    else if (elemento === 'tc') {
      this.celdas--;
      this.corte = '';
      this.renglon += '\t';
    }
  }

  /** The paragraphs of a cell stay together, or its row would fall apart. */
  private cortar(): void {
    if (this.celdas > 0) this.corte = ' ';
    else this.terminarRenglon();
  }

  private terminarRenglon(): void {
    const renglon = this.renglon.trim();
    this.renglon = '';
    this.corte = '';
    if (renglon === '') return;
    this.renglones.push(renglon);
    this.largoRenglones += renglon.length + 1;
  }
}
