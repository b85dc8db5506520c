import type { Codigo } from '#servidor/lib/catalogo/codigos.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { redondear, texto } from '#shared/formato.ts';
import { ordenarColores, ordenarTalles, type Unidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import type { CamposAgregados } from '../agregados.ts';

/** A product as its form holds it, and the requests that come out of it. */

export type Forma = 'comun' | 'pack' | 'kit' | 'rollo' | 'suelto';

interface Componente {
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number | null;
  costoCentavos: number;
  precioCentavos: number;
}

export interface Borrador extends CamposAgregados {
  nombre: string;
  marca: string;
  /** By name: one that doesn't exist yet is created with the product. */
  categoria: string;
  proveedor: string;
  unidad: Unidad;
  costoCentavos: number | null;
  precioCentavos: number | null;
  ivaAlicuota: number | null;
  precios: Readonly<Record<number, number | null>>;
  controlaStock: boolean;
  stock: number | null;
  stockMinimo: number | null;
  controlaVencimiento: boolean;
  lotes: readonly { vencimiento: string | null; cantidad: number | null }[];
  teclaRapida: boolean;
  codigos: readonly Codigo[];
  atributos: readonly { nombre: string; valor: string }[];
  notas: string;
  talles: readonly string[];
  colores: readonly string[];
  /** What was typed for each size and colour, by `claveDe`. */
  celdas: Readonly<Record<string, { stock?: number | null; codigo?: string }>>;
  forma: Forma;
  /** The article inside a pack, or the bag that is opened. */
  contenido: { varianteId: number; nombre: string } | null;
  /** How much is in the pack, the bag or the roll. */
  trae: number | null;
  retazoMinimo: number | null;
  kit: readonly Componente[];
}

export const VACIO: Borrador = {
  nombre: '',
  marca: '',
  categoria: '',
  proveedor: '',
  unidad: 'u',
  costoCentavos: null,
  precioCentavos: null,
  ivaAlicuota: 21,
  precios: {},
  controlaStock: true,
  stock: null,
  stockMinimo: null,
  controlaVencimiento: false,
  lotes: [],
  teclaRapida: false,
  codigos: [],
  atributos: [],
  notas: '',
  talles: [],
  colores: [],
  celdas: {},
  forma: 'comun',
  contenido: null,
  trae: null,
  retazoMinimo: null,
  kit: [],
};

/** Whoever loads one product after another is emptying one box or one shelf, or copying a list of services. */
export function elSiguiente(anterior: Borrador): Borrador {
  const { categoria, proveedor, unidad, ivaAlicuota, talles, controlaStock } = anterior;
  return { ...VACIO, categoria, proveedor, unidad, ivaAlicuota, talles, controlaStock };
}

export function borradorDe(p: FichaProducto): Borrador {
  const { pack, suelto, kit, rollo, variantes } = p;
  const forma = kit ? 'kit' : pack ? 'pack' : suelto ? 'suelto' : rollo ? 'rollo' : 'comun';
  const distintos = (valores: (string | null)[]) => [...new Set(valores.filter((v) => v !== null))];
  return {
    ...VACIO,
    nombre: p.nombre,
    marca: p.marca ?? '',
    categoria: p.categoria ?? '',
    proveedor: p.proveedor ?? '',
    unidad: p.unidad,
    costoCentavos: p.costoCentavos || null,
    precioCentavos: p.precioCentavos || null,
    ivaAlicuota: p.ivaAlicuota,
    precios: p.precios,
    controlaStock: p.controlaStock || sinStockPropio(forma),
    stockMinimo: p.stockMinimo || null,
    controlaVencimiento: p.controlaVencimiento,
    teclaRapida: p.teclaRapida,
    codigos: variantes.flatMap((v) => v.codigos),
    atributos: Object.entries(p.atributos).map(([nombre, valor]) => ({ nombre, valor: texto(valor) })),
    notas: p.notas ?? '',
    talles: ordenarTalles(distintos(variantes.map((v) => v.talle))),
    colores: ordenarColores(distintos(variantes.map((v) => v.color))),
    forma,
    contenido: pack ?? suelto,
    trae: (pack ?? suelto)?.cantidad ?? rollo?.largo ?? null,
    retazoMinimo: rollo?.retazoMinimo || null,
    kit: kit?.componentes ?? [],
  };
}

export const sinStockPropio = (forma: Forma) => forma === 'pack' || forma === 'kit';
export const llevaStock = (b: Borrador) => b.controlaStock && !sinStockPropio(b.forma);
export const conVariantes = (b: Borrador) => b.talles.length + b.colores.length > 0;
export const claveDe = (talle: string | null, color: string | null) => `${talle ?? ''}|${color ?? ''}`;

/** The sides of the grid; a side that is empty still has one line. */
export function ejes({ talles, colores }: Borrador) {
  return { talles: talles.length > 0 ? talles : [''], colores: colores.length > 0 ? colores : [''] };
}

export function combinaciones(b: Borrador): { talle: string; color: string }[] {
  const { talles, colores } = ejes(b);
  return conVariantes(b) ? colores.flatMap((color) => talles.map((talle) => ({ talle, color }))) : [];
}

/** The lots of a new product all go to its first article, so one with sizes gets them later, from its record. */
export const conLotes = (b: Borrador) => llevaStock(b) && b.controlaVencimiento && !conVariantes(b);

export function datosDeAlta(b: Borrador): DatosProducto {
  return Object.assign({}, ...grupos(b), {
    stockInicial: llevaStock(b) && !conLotes(b) ? (b.stock ?? 0) : 0,
    precios: preciosNuevos(b, VACIO),
    variantes: variantesNuevas(b, VACIO),
    lotes: conLotes(b) ? b.lotes : [],
  });
}

/** When what there is of a product expires, as it starts to keep its stock; what came with its day goes on with that. */
export const empiezaEnLotes = (
  b: Borrador,
  p: Pick<FichaProducto, 'controlaStock' | 'controlaVencimiento'>,
) => conLotes(b) && b.lotes.length > 0 && !p.controlaStock && !p.controlaVencimiento;

/** Only what was changed: the rest may have been changed by somebody else while the form was open. */
export function datosDeCambio(b: Borrador, antes: Borrador): DatosProducto {
  const estaban = new Set(grupos(antes).map((grupo) => JSON.stringify(grupo)));
  const cambiados = grupos(b).filter((grupo) => !estaban.has(JSON.stringify(grupo)));
  const variantes = variantesNuevas(b, antes);
  const precios = preciosNuevos(b, antes);
  return Object.assign(
    {},
    ...cambiados,
    variantes.length > 0 && { variantes },
    Object.keys(precios).length > 0 && { precios },
    empiezaEnLotes(b, { ...antes, controlaStock: llevaStock(antes) })
      ? { lotes: b.lotes }
      : llevaStock(b) && b.stock !== null && { stockInicial: b.stock },
  );
}

/** The fields of a request, together where the service reads them together. */
function grupos(b: Borrador): DatosProducto[] {
  // 0 is no article: the service says which one is missing, where null would quietly make it an ordinary product.
  const contenido = (forma: Forma) => (b.forma === forma ? (b.contenido?.varianteId ?? 0) : null);
  const trae = (forma: Forma) => (b.forma === forma ? b.trae : null);
  return [
    { nombre: b.nombre },
    { marca: b.marca },
    { categoriaId: null, categoriaNueva: b.categoria },
    { proveedorId: null, proveedorNuevo: b.proveedor },
    { unidad: b.unidad },
    { costoCentavos: b.costoCentavos ?? 0 },
    { precioCentavos: b.precioCentavos ?? 0 },
    { ivaAlicuota: b.ivaAlicuota ?? 0 },
    { controlaStock: llevaStock(b) },
    { stockMinimo: b.stockMinimo ?? 0 },
    { controlaVencimiento: b.controlaVencimiento },
    { teclaRapida: b.teclaRapida },
    { codigos: b.codigos },
    { atributos: Object.fromEntries(b.atributos.map((a) => [a.nombre, a.valor])) },
    { notas: b.notas },
    { packVarianteId: contenido('pack'), packCantidad: trae('pack') },
    { sueltoDeVarianteId: contenido('suelto'), sueltoCantidad: trae('suelto') },
    { kit: b.forma === 'kit' ? b.kit.map(({ varianteId, cantidad }) => ({ varianteId, cantidad })) : null },
    { rollo: b.forma === 'rollo' ? { largo: b.trae, retazoMinimo: b.retazoMinimo } : null },
  ];
}

/** An emptied list price is none: the article sells at its own there too. */
const preciosNuevos = (b: Borrador, antes: Borrador) =>
  Object.fromEntries(
    Object.entries(b.precios).filter(
      ([lista, centavos]) => centavos !== (antes.precios[Number(lista)] ?? null),
    ),
  );

/** Every cell of a new size or colour; of the gaps in the grid as it was, those that were given a stock. */
function variantesNuevas(b: Borrador, antes: Borrador) {
  const estaban = new Set(combinaciones(antes).map(({ talle, color }) => claveDe(talle, color)));
  return combinaciones(b).flatMap(({ talle, color }) => {
    const { stock = null, codigo = '' } = b.celdas[claveDe(talle, color)] ?? {};
    if (stock === null && estaban.has(claveDe(talle, color))) return [];
    return { talle, color, stock: llevaStock(b) ? (stock ?? 0) : 0, codigos: [{ codigo }] };
  });
}

/**
 * What stands without a size or a colour, once those that are being loaded have theirs: they come out of it, as far as
 * it reaches.
 */
export function sinSuTalle(
  b: Borrador,
  { variantes }: Pick<FichaProducto, 'variantes'>,
): Map<string, number> {
  const clave = (v: { talle: string | null; color: string | null }) => claveDe(v.talle, v.color);
  const deMenos = variantes.filter(
    (v) => (b.talles.length > 0 && !v.talle) || (b.colores.length > 0 && !v.color),
  );
  const hay = new Map(deMenos.filter((v) => v.stock !== 0).map((v) => [clave(v), v.stock]));
  const estaban = new Set(variantes.map(clave));
  for (const { talle, color } of combinaciones(b).filter((c) => !estaban.has(clave(c)))) {
    let faltan = b.celdas[claveDe(talle, color)]?.stock ?? 0;
    for (const de of [claveDe(talle, ''), claveDe('', color), claveDe('', '')]) {
      const habia = hay.get(de);
      if (habia === undefined || faltan <= 0) continue;
      hay.set(de, Math.max(0, redondear(habia - faltan)));
      faltan -= Math.max(0, habia);
    }
  }
  return hay;
}

export function conCodigo({ codigos }: Borrador, nuevo: Codigo): Partial<Borrador> {
  if (codigos.some(({ codigo }) => codigo === nuevo.codigo)) return {};
  return { codigos: [...codigos.filter(({ codigo }) => codigo.trim() !== ''), nuevo] };
}

/** A scanned code goes to the first size and colour without one. */
export function conCodigoDeTalle(b: Borrador, codigo: string): Partial<Borrador> {
  const claves = combinaciones(b).map(({ talle, color }) => claveDe(talle, color));
  const libre = claves.find((clave) => !b.celdas[clave]?.codigo);
  if (!libre || claves.some((clave) => b.celdas[clave]?.codigo === codigo)) return {};
  return { celdas: { ...b.celdas, [libre]: { ...b.celdas[libre], codigo } } };
}

/** One more of the article in the kit. */
export function conComponente({ kit }: Borrador, articulo: Articulo, cuantos = 1): Partial<Borrador> {
  const { producto, variante, nombre, precioCentavos } = articulo;
  const { unidad, costoCentavos } = producto;
  const i = kit.findIndex((c) => c.varianteId === variante.id);
  const cantidad = redondear((kit[i]?.cantidad ?? 0) + cuantos);
  const componente = { varianteId: variante.id, nombre, unidad, cantidad, costoCentavos, precioCentavos };
  return { kit: i < 0 ? [...kit, componente] : kit.with(i, componente) };
}

export function sumarKit(kit: readonly Componente[], que: 'costoCentavos' | 'precioCentavos'): number {
  return Math.round(sumarPor(kit, (c) => (c.cantidad ?? 0) * c[que]));
}
