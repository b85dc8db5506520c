/*
 * Writes a business's price list into the database and returns what the days can sell, each with
 * its share of the sales. The shares are drawn first, since stock and minimums follow from how
 * much an article is expected to sell. Each article is then written with its sizes and colours,
 * and only afterwards its pack and its loose version, which refer to the first variant's id. A
 * single numbering function goes along with all of them, so that its counters run on across the
 * whole list. Prices are handled in pesos and multiplied by 100 when stored.
 */
import type { Base } from '#servidor/db/conexion.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { crearProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import type { Funcion } from '#shared/funciones.ts';
import { digitoVerificadorEan, type TipoCodigo, UNIDADES } from '#shared/productos.ts';
import type { Azar } from './azar.ts';
import { type Articulo, type Estante, precioRedondo, surtido } from './lista.ts';
import type { Negocio } from './negocio.ts';

/** A size and colour of a product, as the days sell it. */
export interface EnVenta {
  varianteId: number;
  /** The most that people usually take of it. */
  lleva: number;
  /** The part that it has in all that is sold. */
  peso: number;
}

/**
 * What every writing step shares. The numbering keeps counters, so one load must use the same one
 * throughout or codes would repeat.
 */
interface Carga {
  db: Base;
  azar: Azar;
  funciones: ReadonlySet<Funcion>;
  autorId: number;
  numerar: Numerador;
}

/** When the story begins, what suppliers bring costs as it did before their last increases. */
const PRECIO_AL_EMPEZAR = 0.93;
/**
 * Days of expected sales on the shelf at the start: at 0.4 a day, 10 units, plus one to three more
 * if it isn't expensive.
 */
const DIAS_DE_STOCK = 25;
/**
 * Days of sales that the minimum covers: at 0.4 a day, 2.4, rounded up to 3.
 */
const DIAS_DE_MINIMO = 6;
const TECLAS = 24;

/** Writes the price list into the catalogue, with stock for the first weeks. */
export function cargarCatalogo(
  db: Base,
  negocio: Negocio,
  cuantos: number | undefined,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
  azar: Azar,
): EnVenta[] {
  const carga: Carga = { db, azar, funciones, autorId, numerar: numerador(funciones) };
  const articulos = surtido(negocio.estantes, cuantos);
  const pesos = repartirVentas(articulos, azar);
  // Lines on all the day's tickets, plus those of orders where the business has them: 100 sales of
  // 2.5 lines are 250, and an article with a share of 0.01 gets 2.5.
  const renglonesPorDia = negocio.ventasPorDia * negocio.renglones + (negocio.renglonesPedidos ?? 0);
  let teclas = 0;
  return articulos.flatMap((articulo, i) => {
    const peso = pesos[i] ?? 0;
    // The counter stands last so that it moves only for unbranded articles that aren't sold by the
    // metre; the first 24 of those get a quick key.
    const teclaRapida = articulo.marca === null && articulo.estante.unidad !== 'm' && ++teclas <= TECLAS;
    return cargar(carga, articulo, peso, renglonesPorDia * peso, teclaRapida);
  });
}

/** What stands first on a shelf's list sells most, and now and then something doesn't at all. All parts add up to 1. */
function repartirVentas(articulos: readonly Articulo[], azar: Azar): number[] {
  const estantes = new Map<Estante, { articulos: number; gusto: number }>();
  const gustos = articulos.map(({ estante }) => {
    const suyo = estantes.get(estante) ?? { articulos: 0, gusto: 0 };
    // The place on the shelf counts as 1 / (place + 5), from 0: the first gets 1/5 and the sixth
    // 1/10. Chance then bends it, and one in twenty drops to a hundredth.
    const gusto = (Math.exp(azar.campana() / 2) * (azar.pasa(0.05) ? 0.01 : 1)) / (suyo.articulos + 5);
    estantes.set(estante, { articulos: suyo.articulos + 1, gusto: suyo.gusto + gusto });
    return gusto;
  });
  // Only shelves that got an article count, so the parts still add up to 1 with a short list.
  // Shelves selling 3 and 1 share out 0.75 and 0.25.
  const total = [...estantes.keys()].reduce((suma, estante) => suma + estante.sale, 0);
  return articulos.map(
    ({ estante }, i) => ((gustos[i] ?? 0) / (estantes.get(estante)?.gusto ?? 1)) * (estante.sale / total),
  );
}

function cargar(
  carga: Carga,
  articulo: Articulo,
  peso: number,
  renglonesPorDia: number,
  teclaRapida: boolean,
): EnVenta[] {
  const { db, azar, funciones, autorId, numerar } = carga;
  const { nombre, marca, estante, rollo } = articulo;
  const { categoria, proveedor, gana, unidad = 'u', lleva = 1, servicio = false, vence } = estante;
  const precio = precioRedondo(articulo.precio * (proveedor ? PRECIO_AL_EMPEZAR : 1));
  const combinaciones = combinar(articulo);
  // From lines to units, taking (lleva + 2) / 3 for each line: 1 when people take one, 2 when they
  // take up to four. The sizes and colours split it evenly.
  const porDia = (renglonesPorDia * (lleva + 2)) / 3 / combinaciones.length;
  // Of what is expensive there is one to show, and the next comes when it is sold.
  const caro = precio > 200_000;
  const stock = servicio ? 0 : Math.ceil(porDia * DIAS_DE_STOCK) + (caro ? 0 : azar.entre(1, 3));

  // The cost is 97 to 100 % of the price without its markup. The factor of 97 to 100 already turns
  // pesos into centavos: a price of 1000 with a markup of 25 gives 1000 × 97 / 1.25 = 77,600.
  // Stock and codes go to each variant if there are sizes or colours, and otherwise to the
  // product.
  const ficha = crearProducto(
    db,
    {
      nombre,
      marca,
      categoriaNueva: categoria,
      proveedorNuevo: proveedor,
      unidad,
      costoCentavos:
        gana === undefined ? 0 : Math.round((precio * (97 + azar.entre(0, 3))) / (1 + gana / 100)),
      precioCentavos: precio * 100,
      stockMinimo: servicio || caro ? 0 : Math.ceil(porDia * DIAS_DE_MINIMO),
      controlaStock: !servicio,
      controlaVencimiento: vence,
      teclaRapida,
      ...(rollo && { rollo: { largo: rollo, retazoMinimo: 3 } }),
      ...(articulo.talles.length + articulo.colores.length > 0
        ? { variantes: combinaciones.map((c) => ({ ...c, stock, codigos: [numerar(articulo)] })) }
        : { codigos: [numerar(articulo)], stockInicial: stock }),
    },
    autorId,
    funciones,
  );
  // Dividing the share keeps a product's total the same however many variants it has.
  const enVenta = ficha.variantes.map((v) => ({
    varianteId: v.id,
    lleva,
    peso: peso / ficha.variantes.length,
  }));
  return [
    ...enVenta,
    ...cargarPack(carga, articulo, ficha, peso),
    ...cargarSuelto(carga, articulo, ficha, peso),
  ];
}

interface Combinacion {
  talle?: string;
  color?: string;
}

/**
 * Three sizes in two colours give six. With neither there is one empty combination, so the list is
 * never empty and the expected sales can be divided by its length.
 */
function combinar({ talles, colores }: Articulo): Combinacion[] {
  const conTalle: Combinacion[] = talles.length > 0 ? talles.map((talle) => ({ talle })) : [{}];
  return colores.length > 0 ? conTalle.flatMap((c) => colores.map((color) => ({ ...c, color }))) : conTalle;
}

/** "Pack x 6", a little cheaper than six. */
function cargarPack(carga: Carga, articulo: Articulo, { variantes }: FichaProducto, peso: number): EnVenta[] {
  const { db, funciones, autorId, numerar } = carga;
  const [contenido] = variantes;
  const { pack, nombre, marca, precio, estante } = articulo;
  if (!pack || !contenido || !funciones.has('packs')) return [];
  // With units of 100, a markup of 25 and six to the pack, the cost is 100 × 6 × 90 / 1.25 =
  // 43,200 centavos, and the price 524.52 pesos before rounding.
  const ficha = crearProducto(
    db,
    {
      nombre: `Pack x ${pack} ${nombre}`,
      marca,
      categoriaNueva: estante.categoria,
      proveedorNuevo: estante.proveedor,
      costoCentavos: Math.round((precio * pack * 90) / (1 + (estante.gana ?? 0) / 100)),
      precioCentavos: precioRedondo(precio * PRECIO_AL_EMPEZAR * pack * 0.94) * 100,
      packVarianteId: contenido.id,
      packCantidad: pack,
      codigos: [numerar(articulo)],
    },
    autorId,
    funciones,
  );
  return ficha.variantes.map((v) => ({ varianteId: v.id, lleva: 1, peso: peso / 8 }));
}

/** Out of the bag, by the kilo. */
function cargarSuelto(
  carga: Carga,
  articulo: Articulo,
  { variantes }: FichaProducto,
  peso: number,
): EnVenta[] {
  const { db, funciones, autorId, numerar } = carga;
  const [bolsa] = variantes;
  const { suelto, nombre, marca, precio, estante } = articulo;
  if (!suelto || !bolsa || !funciones.has('alimento_suelto')) return [];
  // A kilo costs a quarter more than in the bag: 20 kg at 40,000 give 2000 × 1.25 × 0.93 = 2325
  // before rounding.
  const porKilo = precioRedondo((precio / suelto) * 1.25 * PRECIO_AL_EMPEZAR);
  // The weight at the end of the name is cut off, and the stock begins with the kilos of one bag.
  // Numbering it without its brand gives it one of the shop's codes instead of a barcode.
  const ficha = crearProducto(
    db,
    {
      nombre: `${nombre.replace(/ \d+ kg$/, '')} suelto`,
      marca,
      categoriaNueva: 'Alimento suelto',
      proveedorNuevo: estante.proveedor,
      unidad: 'kg',
      costoCentavos: Math.round((porKilo * 100) / (1.25 * (1 + (estante.gana ?? 0) / 100))),
      precioCentavos: porKilo * 100,
      stockMinimo: 5,
      stockInicial: suelto,
      sueltoDeVarianteId: bolsa.id,
      sueltoCantidad: suelto,
      codigos: [numerar({ ...articulo, marca: null })],
    },
    autorId,
    funciones,
  );
  return ficha.variantes.map((v) => ({ varianteId: v.id, lleva: 3, peso: peso * 1.5 }));
}

type Numerador = (articulo: Articulo) => { codigo: string; tipo: TipoCodigo };

/** A brand's articles carry its barcode; what the shop weighs, the scale's number; the rest, a short one of the shop's. */
function numerador(funciones: ReadonlySet<Funcion>): Numerador {
  const marcas = new Map<string, { numero: number; ultimo: number }>();
  let propio = 1000;
  return ({ marca, estante }) => {
    // The shop's own numbers share one counter, whatever their type, and the first is 01001.
    if (marca === null || UNIDADES[estante.unidad ?? 'u'].decimales > 0) {
      const codigo = String(++propio).padStart(5, '0');
      return { codigo, tipo: estante.unidad === 'kg' && funciones.has('balanza') ? 'balanza' : 'interno' };
    }
    let suya = marcas.get(marca);
    if (!suya) marcas.set(marca, (suya = { numero: 1207 + marcas.size * 7, ultimo: 0 }));
    // 779, four digits for the brand and five for the article make twelve, and the check digit
    // completes the thirteen. The first brand gets 1207, the second 1214.
    const sinControl = `779${suya.numero}${String(++suya.ultimo).padStart(5, '0')}`;
    return { codigo: `${sinControl}${digitoVerificadorEan(sinControl)}`, tipo: 'barras' };
  };
}
