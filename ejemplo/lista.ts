import type { Unidad } from '#shared/productos.ts';

/**
 * How the price lists of `rubros/` are written. Each line of a shelf is a family of articles:
 *
 *     Gaseosa cola | Burbuja Real, Tamarí | 500 ml 1.900 / 1,5 L 3.400 / 2,25 L 4.600 | pack 6
 *
 * that is what, of which brands (each cheaper than the one before it), in which sizes with their prices in pesos, and
 * what else there is to say: "pack 6" also sells it by the six, "rollo 100" buys it in rolls, "suelto 15" also sells
 * it loose out of the bag of 15 kg, and "S M L · negro, azul" are its sizes and colours.
 */
export interface Estante {
  categoria: string;
  /** Who brings it and what it earns, in percent of its cost; work that the shop does itself has neither. */
  proveedor?: string;
  gana?: number;
  /** In percent, off the prices of the list. */
  rebaja?: number;
  /** Of the articles that the shop sells, the part that comes from this shelf, compared with the others. 0: none is sold over the counter. */
  sale: number;
  unidad?: Unidad;
  /** The most that people usually take of one article. */
  lleva?: number;
  vence?: boolean;
  /** Made on the spot: nobody counts it. */
  servicio?: boolean;
  lista: string;
}

export interface Articulo {
  nombre: string;
  marca: string | null;
  estante: Estante;
  /** In pesos. */
  precio: number;
  talles: readonly string[];
  colores: readonly string[];
  pack?: number;
  rollo?: number;
  suelto?: number;
}

const SURTIDO_MINIMO = 150;

/**
 * Everything on the lists, or as many articles as asked for: fewer are taken from all over the shelves, more are the
 * same goods of other brands.
 */
export function surtido(estantes: readonly Estante[], cantidad?: number): Articulo[] {
  const familias = estantes.flatMap(leerFamilias);
  const propios = familias.flatMap((f) => f.marcas.flatMap((marca, i) => articulosDe(f, marca, i)));
  const cuantos = cantidad ?? Math.max(propios.length, SURTIDO_MINIMO);
  const salto = propios.length / cuantos;
  if (salto >= 1) return propios.filter((_, i) => Math.floor(i / salto) !== Math.floor((i - 1) / salto));

  const conMarca = familias.filter((f) => f.marcas[0] !== null);
  for (const marca of otrasMarcas()) {
    for (const familia of conMarca) {
      propios.push(...articulosDe(familia, marca, propios.length % 4));
      if (propios.length >= cuantos) return propios.slice(0, cuantos);
    }
  }
  return propios;
}

interface Familia {
  nombre: string;
  marcas: readonly (string | null)[];
  presentaciones: readonly { nombre: string; precio: number }[];
  aclaracion: string;
  estante: Estante;
}

function leerFamilias(estante: Estante): Familia[] {
  const renglones = estante.lista.split('\n').filter((renglon) => renglon.trim());
  return renglones.map((renglon) => {
    const [nombre = '', marcas = '', precios = '', aclaracion = ''] = renglon.split('|').map((t) => t.trim());
    return {
      nombre,
      marcas: marcas ? marcas.split(', ') : [null],
      presentaciones: precios.split(' / ').map((escrita) => leerPresentacion(escrita, renglon)),
      aclaracion,
      estante,
    };
  });
}

function leerPresentacion(escrita: string, renglon: string): { nombre: string; precio: number } {
  const [, nombre = '', precio = ''] = /^(.*?)\s*(\d{1,3}(?:\.\d{3})*)$/.exec(escrita) ?? [];
  if (!precio) throw new Error(`Falta un precio en "${renglon.trim()}"`);
  return { nombre, precio: Number(precio.replaceAll('.', '')) };
}

function articulosDe(familia: Familia, marca: string | null, puesto: number): Articulo[] {
  const { nombre, presentaciones, aclaracion, estante } = familia;
  return presentaciones.map((presentacion) => ({
    nombre: [nombre, marca, presentacion.nombre].filter(Boolean).join(' '),
    marca,
    estante,
    precio: precioRedondo(presentacion.precio * 0.91 ** puesto * (1 - (estante.rebaja ?? 0) / 100)),
    ...leerAclaracion(aclaracion),
  }));
}

function leerAclaracion(
  aclaracion: string,
): Pick<Articulo, 'talles' | 'colores' | 'pack' | 'rollo' | 'suelto'> {
  const [, que, cuanto] = /^(pack|rollo|suelto) (\d+)$/.exec(aclaracion) ?? [];
  if (que) return { talles: [], colores: [], [que]: Number(cuanto) };
  const [talles = '', colores = ''] = aclaracion.split('·').map((t) => t.trim());
  return { talles: talles.split(' ').filter(Boolean), colores: colores.split(', ').filter(Boolean) };
}

/** As a shop writes it on the shelf. */
export function precioRedondo(pesos: number): number {
  const paso = pesos < 100 ? 1 : pesos < 1000 ? 10 : pesos < 10_000 ? 50 : pesos < 100_000 ? 100 : 1000;
  return Math.max(1, Math.round(pesos / paso)) * paso;
}

// biome-ignore format: the lists read better as paragraphs than one name to a line
const APELLIDOS = [
  'Almandoz', 'Bertolotti', 'Cardigni', 'Dalmasso', 'Echarri', 'Fontanarrosa', 'Garmendi', 'Huidobro', 'Iturbe',
  'Jaunarena', 'Kessler', 'Larralde', 'Mainardi', 'Navone', 'Olascoaga', 'Pellizari', 'Quagliotti', 'Rebagliati',
  'Sandoval', 'Tassistro', 'Urquizú', 'Vaccarezza', 'Weinbaum', 'Yrigoitía', 'Zanabria', 'Arizmendi', 'Bruschetti',
  'Cavallaro', 'Derqui', 'Etcheverry', 'Ferrarotti', 'Goyeneche', 'Herrmann', 'Inchauspe', 'Lombardero',
  'Montenegrino', 'Nardelli', 'Oyarzábal', 'Piñeyro', 'Rossini', 'Scarpelli', 'Tagliaferro', 'Uriburu', 'Villafañe',
];

function* otrasMarcas(): Generator<string> {
  const formas = [
    (a: string) => a,
    (a: string) => `Don ${a}`,
    (a: string) => `Casa ${a}`,
    (a: string) => `${a} Hnos.`,
    (a: string) => `Valle ${a}`,
    (a: string) => `${a} e Hijos`,
    (a: string) => `Puerto ${a}`,
    (a: string) => `${a} del Sur`,
    (a: string) => `Nueva ${a}`,
    (a: string) => `${a} Plus`,
    (a: string) => `Estancia ${a}`,
    (a: string) => `${a} Norte`,
    (a: string) => `Paso ${a}`,
    (a: string) => `${a} Oro`,
    (a: string) => `Villa ${a}`,
    (a: string) => `${a} & Cía.`,
  ];
  for (const forma of formas) for (const apellido of APELLIDOS) yield forma(apellido);
}
