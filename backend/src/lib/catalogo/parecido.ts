import { normalizarBusqueda } from '#shared/formato.ts';

/** How alike two ways of naming an article are: a supplier's against the shop's, a handwritten one against the list's. */

/** From this likeness on, two names may well mean the same article. */
export const PARECIDO_MINIMO = 0.34;

/** A text taken apart once, to compare it with many. */
export interface TextoPreparado {
  readonly palabras: readonly string[];
  readonly numeros: readonly string[];
}

/** From 0 to 1: how many words of `a` are in `b` too, out of the words of the longer one. */
export function parecido(a: string, b: string): number {
  return parecidoEntre(prepararTexto(a), prepararTexto(b));
}

export function prepararTexto(texto: string, vistas?: Map<string, readonly string[]>): TextoPreparado {
  const todas = palabras(texto, vistas);
  return { palabras: todas, numeros: todas.filter((palabra) => /\d/.test(palabra)) };
}

export function parecidoEntre(a: TextoPreparado, b: TextoPreparado): number {
  if (a.palabras.length === 0 || b.palabras.length === 0 || otraMedida(a, b)) return 0;
  const comunes = a.palabras.filter((de) => b.palabras.some((otra) => mismaPalabra(de, otra)));
  return comunes.length / Math.max(a.palabras.length, b.palabras.length);
}

interface Anotado<Cosa> {
  readonly cosa: Cosa;
  readonly texto: TextoPreparado;
  /** The last word looked for that found a partner here, and how many of its text did. */
  ultima: number;
  comunes: number;
}

/** Many names filed by their words: a text is compared only with those that have a word of it. */
export class Parecidos<Cosa> {
  /** By the first three letters, which partners always share. */
  private readonly porRaiz = new Map<string, Map<string, Anotado<Cosa>[]>>();
  private readonly vistas = new Map<string, readonly string[]>();
  private buscadas = 0;

  agregar(cosa: Cosa, nombre: string): void {
    const anotado = { cosa, texto: prepararTexto(nombre, this.vistas), ultima: 0, comunes: 0 };
    for (const palabra of anotado.texto.palabras) {
      const raiz = palabra.slice(0, 3);
      const familia = this.porRaiz.get(raiz) ?? new Map<string, Anotado<Cosa>[]>();
      this.porRaiz.set(raiz, familia);
      const conElla = familia.get(palabra);
      if (conElla) conElla.push(anotado);
      else familia.set(palabra, [anotado]);
    }
  }

  /** Those whose `parecido(nombre, theirs)` reaches `minimo`, which is above 0. */
  buscar(nombre: string, minimo: number): { cosa: Cosa; parecido: number }[] {
    const texto = prepararTexto(nombre, this.vistas);
    const hallados: { cosa: Cosa; parecido: number }[] = [];
    for (const { cosa, texto: suyo, comunes } of this.contarComunes(texto, minimo)) {
      const parecido = comunes / Math.max(texto.palabras.length, suyo.palabras.length);
      if (parecido >= minimo && !otraMedida(texto, suyo)) hallados.push({ cosa, parecido });
    }
    return hallados;
  }

  /**
   * Those that may have `minimo` of the words, each with how many it has. Whoever has that many has one of the rarest,
   * so that the words of half the catalogue bring nobody by themselves.
   */
  private contarComunes({ palabras }: TextoPreparado, minimo: number): Anotado<Cosa>[] {
    const anteriores = this.buscadas;
    const conAlguna: Anotado<Cosa>[] = [];
    const deMenosAMas = palabras
      .map((palabra) => this.losQueTienen(palabra))
      .sort((a, b) => a.total - b.total);
    const traen = palabras.length - Math.ceil(minimo * palabras.length - 1e-9) + 1;
    for (const [i, { grupos }] of deMenosAMas.entries()) {
      const esta = ++this.buscadas;
      for (const anotados of grupos) {
        for (const anotado of anotados) {
          if (anotado.ultima <= anteriores) {
            if (i >= traen) continue;
            anotado.comunes = 0;
            conAlguna.push(anotado);
          }
          if (anotado.ultima !== esta) anotado.comunes++;
          anotado.ultima = esta;
        }
      }
    }
    return conAlguna;
  }

  private losQueTienen(palabra: string): { grupos: Anotado<Cosa>[][]; total: number } {
    const grupos: Anotado<Cosa>[][] = [];
    let total = 0;
    for (const [otra, anotados] of this.porRaiz.get(palabra.slice(0, 3)) ?? []) {
      if (!mismaPalabra(palabra, otra)) continue;
      grupos.push(anotados);
      total += anotados.length;
    }
    return { grupos, total };
  }
}

/** 1 kg and 500 g of the same thing are two articles. */
function otraMedida(a: TextoPreparado, b: TextoPreparado): boolean {
  return a.numeros.length > 0 && b.numeros.length > 0 && !a.numeros.some((n) => b.numeros.includes(n));
}

/** The same, or one of them cut short: "choc" and "chocolate". */
function mismaPalabra(a: string, b: string): boolean {
  return a === b || (a.length >= 3 && b.length >= 3 && (a.startsWith(b) || b.startsWith(a)));
}

const UNIDADES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ml: ['cc'],
    g: ['gr', 'grs', 'grm', 'gramos'],
    l: ['lt', 'lts', 'litro', 'litros'],
    kg: ['kilo', 'kilos', 'kgs'],
    u: ['un', 'unid', 'unidades', 'uds'],
    m: ['mts', 'mt', 'metro', 'metros'],
  }).flatMap(([unidad, escritas]) => escritas.map((escrita) => [escrita, unidad])),
);

const VACIAS = new Set(['de', 'del', 'la', 'el', 'los', 'las', 'en', 'x', 'y', 'p', 'para']);

/** "Harina s/TACC 1,5kg" is harina, sin, tacc, 1_5, kg. `vistas` spares a catalogue taking the same pieces apart again. */
export function palabras(texto: string, vistas = new Map<string, readonly string[]>()): string[] {
  let todo = normalizarBusqueda(texto);
  if (todo.includes('/')) todo = todo.replace(/\bs\s*\//g, ' sin ').replace(/\bc\s*\//g, ' con ');
  return todo.split(/\s+/).flatMap((pedazo) => {
    let suyas = vistas.get(pedazo);
    if (!suyas) vistas.set(pedazo, (suyas = palabrasDe(pedazo)));
    return suyas;
  });
}

const palabrasDe = (pedazo: string) =>
  pedazo
    .replace(/(?<![a-z])cm3(?![a-z\d])/g, ' ml ')
    .replace(/(?<=\d)(?=[a-z])|(?<=[a-z])(?=\d)/g, ' ')
    .replace(/(?<=\d)[.,](?=\d)/g, '_')
    .split(/[^a-z\d_]+/)
    .map((palabra) => UNIDADES.get(palabra) ?? palabra)
    .filter((palabra) => palabra !== '' && !VACIAS.has(palabra));
