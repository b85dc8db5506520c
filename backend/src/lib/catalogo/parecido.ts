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

export function prepararTexto(texto: string): TextoPreparado {
  const todas = palabras(texto);
  return { palabras: todas, numeros: todas.filter(tieneNumeros) };
}

const tieneNumeros = (palabra: string) => /\d/.test(palabra);

export function parecidoEntre(a: TextoPreparado, b: TextoPreparado): number {
  if (a.palabras.length === 0 || b.palabras.length === 0 || otraMedida(a, b)) return 0;
  return comunes(a, b) / Math.max(a.palabras.length, b.palabras.length);
}

const comunes = (a: TextoPreparado, b: TextoPreparado) =>
  a.palabras.filter((de) => b.palabras.some((otra) => mismaPalabra(de, otra))).length;

/** Whether one of them says all that the other does, and maybe more: "TORN. 4X50 CAJA X 100" and "Tornillo 4 x 50". */
export function seCorresponden(a: string, b: string): boolean {
  const [una, otra] = [prepararTexto(a), prepararTexto(b)];
  const menos = Math.min(una.palabras.length, otra.palabras.length);
  return parecidoEntre(una, otra) > 0 && Math.min(comunes(una, otra), comunes(otra, una)) >= menos;
}

interface Anotado<Cosa> {
  readonly cosa: Cosa;
  /** How many words its name has. */
  readonly largo: number;
  readonly numeros: readonly string[];
  /** The last word looked for that found a partner here, and how many of its text did. */
  ultima: number;
  comunes: number;
}

/** A word, and the names that have it. */
interface Entrada<Cosa> {
  readonly palabra: string;
  readonly esNumero: boolean;
  readonly anotados: Anotado<Cosa>[];
}

/** Many names filed by their words: a text is compared only with those that have a word of it. */
export class Parecidos<Cosa> {
  /** By the first three letters, which partners always share. */
  private readonly porRaiz = new Map<string, Entrada<Cosa>[]>();
  private readonly porPalabra = new Map<string, Entrada<Cosa>>();
  /** A catalogue says the same things over and over: each piece of a name is taken apart once. */
  private readonly porPedazo = new Map<string, readonly Entrada<Cosa>[]>();
  private buscadas = 0;

  agregar(cosa: Cosa, nombre: string): void {
    const entradas: Entrada<Cosa>[] = [];
    for (const pedazo of pedazosDe(nombre)) {
      let suyas = this.porPedazo.get(pedazo);
      if (!suyas)
        this.porPedazo.set(pedazo, (suyas = palabrasDe(pedazo).map((palabra) => this.entradaDe(palabra))));
      for (const entrada of suyas) entradas.push(entrada);
    }
    const numeros = entradas.filter((e) => e.esNumero).map((e) => e.palabra);
    const anotado = { cosa, largo: entradas.length, numeros, ultima: 0, comunes: 0 };
    for (const { anotados } of entradas) anotados.push(anotado);
  }

  private entradaDe(palabra: string): Entrada<Cosa> {
    const hay = this.porPalabra.get(palabra);
    if (hay) return hay;
    const nueva = { palabra, esNumero: tieneNumeros(palabra), anotados: [] };
    this.porPalabra.set(palabra, nueva);
    const raiz = palabra.slice(0, 3);
    const familia = this.porRaiz.get(raiz);
    if (familia) familia.push(nueva);
    else this.porRaiz.set(raiz, [nueva]);
    return nueva;
  }

  /** Whether some name has it, be it cut short here. */
  conoce(palabra: string): boolean {
    return (this.porRaiz.get(palabra.slice(0, 3)) ?? []).some((entrada) =>
      entrada.palabra.startsWith(palabra),
    );
  }

  /** Those whose `parecido(nombre, theirs)` reaches `minimo`, which is above 0. */
  buscar(nombre: string, minimo: number): { cosa: Cosa; parecido: number }[] {
    const texto = prepararTexto(nombre);
    const hallados: { cosa: Cosa; parecido: number }[] = [];
    for (const anotado of this.contarComunes(texto, minimo)) {
      const parecido = anotado.comunes / Math.max(texto.palabras.length, anotado.largo);
      if (parecido >= minimo && !otraMedida(texto, anotado)) hallados.push({ cosa: anotado.cosa, parecido });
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
    for (const { palabra: otra, anotados } of this.porRaiz.get(palabra.slice(0, 3)) ?? []) {
      if (!mismaPalabra(palabra, otra)) continue;
      grupos.push(anotados);
      total += anotados.length;
    }
    return { grupos, total };
  }
}

/** 1 kg and 500 g of the same thing are two articles, as are 4 x 40 and 4 x 50. One may say more than the other. */
const otraMedida = (a: Pick<TextoPreparado, 'numeros'>, b: Pick<TextoPreparado, 'numeros'>) =>
  !estan(a.numeros, b.numeros) && !estan(b.numeros, a.numeros);

const estan = (unos: readonly string[], otros: readonly string[]) => unos.every((n) => otros.includes(n));

/** The same, or one of them cut short: "choc" and "chocolate". */
export function mismaPalabra(a: string, b: string): boolean {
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

/** "Harina s/TACC 1,5kg" is harina, sin, tacc, 1_5, kg. The inches of 3/8 are one word too, and those of 1.1/2 are two. */
export const palabras = (texto: string): string[] => pedazosDe(texto).flatMap(palabrasDe);

const MEDIDAS = new Set([...UNIDADES.values(), 'cm', 'mm', 'w', 'v']);

/** "Harina s/TACC 1,5kg" is harina, sin, tacc. */
export const palabrasSinMedidas = (texto: string): string[] =>
  palabras(texto).filter((palabra) => !tieneNumeros(palabra) && !MEDIDAS.has(palabra));

/** What stands between blanks, which no word goes across. */
function pedazosDe(texto: string): string[] {
  const todo = normalizarBusqueda(texto);
  return (todo.includes('/') ? todo.replace(/\bs\s*\//g, ' sin ').replace(/\bc\s*\//g, ' con ') : todo).split(
    ' ',
  );
}

const palabrasDe = (pedazo: string): string[] =>
  pedazo
    .replace(/(?<![a-z])cm3(?![a-z\d])/g, ' ml ')
    .replace(/(?<=\d)(?=[a-z])|(?<=[a-z])(?=\d)/g, ' ')
    .replace(/(?<=\d)\/(?=(?:2|4|8|16|32|64)(?!\d))/g, '__')
    .replace(/(?<=\d)[.,](?=\d+(?!\d|__))/g, '_')
    .split(/[^a-z\d_]+/)
    .map((palabra) => UNIDADES.get(palabra) ?? palabra)
    .filter((palabra) => palabra !== '' && !VACIAS.has(palabra));
