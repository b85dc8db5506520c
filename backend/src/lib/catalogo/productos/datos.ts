import { enMayuscula, leerNumero, normalizarEspacios } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { esUnidad, type Unidad } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, nombre, sql } from '../../../db/sql.ts';
import { campos, idDe, numeroDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { esaCategoria } from '../catalogos.ts';

/**
 * What a product is created or changed with. The values come from a screen or a spreadsheet, so nobody has
 * checked them; a change leaves alone whatever is absent.
 */
export interface DatosProducto {
  nombre?: unknown;
  marca?: unknown;
  categoriaId?: unknown;
  /** The name of a category to find or create; it wins over `categoriaId`. */
  categoriaNueva?: unknown;
  proveedorId?: unknown;
  proveedorNuevo?: unknown;
  unidad?: unknown;
  costoCentavos?: unknown;
  precioCentavos?: unknown;
  ivaAlicuota?: unknown;
  stockMinimo?: unknown;
  controlaStock?: unknown;
  /** It was loaded in a hurry: that it keeps no stock is nobody's decision. */
  alPaso?: unknown;
  controlaVencimiento?: unknown;
  teclaRapida?: unknown;
  /** Up to 20 pairs of words: {Material: "Algodón"}. */
  atributos?: unknown;
  notas?: unknown;
  /** Of a product without sizes or colours, when it starts to keep its stock. */
  stockInicial?: unknown;
  /** [{codigo, tipo}], of a product without sizes or colours. */
  codigos?: unknown;
  /** [{talle, color, stock, codigos}] */
  variantes?: unknown;
  /** [{vencimiento, cantidad}], of a product without sizes or colours, when it starts to keep its stock. */
  lotes?: unknown;
  /** {list id: centavos} */
  precios?: unknown;

  // The special kinds: null takes it away.
  packVarianteId?: unknown;
  packCantidad?: unknown;
  sueltoDeVarianteId?: unknown;
  sueltoCantidad?: unknown;
  /** [{varianteId, cantidad}] */
  kit?: unknown;
  /** {largo, retazoMinimo} */
  rollo?: unknown;
}

/** `que` names the field: "el precio de venta". */
export function dinero(valor: unknown, que: string): number {
  const centavos = numeroDe(valor);
  if (!(centavos >= 0))
    throw new ErrorUsuario(`Revisá ${que}: tiene que ser un número igual o mayor a cero.`);
  if (centavos > PRECIO_MAXIMO) throw new ErrorUsuario(`${enMayuscula(que)} es demasiado alto.`);
  return Math.round(centavos);
}

export function limpiarNombreProducto(valor: unknown): string {
  return normalizarEspacios(valor).slice(0, 120);
}

/** Without a feature for loose sale, everything is sold by the piece. */
export function limpiarUnidad(valor: unknown, funciones: ReadonlySet<Funcion>): Unidad {
  const unidad = valor ?? 'u';
  if (!esUnidad(unidad)) {
    throw new ErrorUsuario('Elegí cómo se vende: por unidad, metro, kilo o litro.');
  }
  return funciones.has('unidades_fraccionadas') || funciones.has('balanza') ? unidad : 'u';
}

export function limpiarIva(valor: unknown): number {
  const alicuota = leerNumero(valor);
  if (!(alicuota >= 0 && alicuota <= 100)) throw new ErrorUsuario('Revisá el IVA.', 'Por ejemplo 21 o 10,5.');
  return alicuota;
}

/** JSON text of the first 20 pairs. */
export function limpiarAtributos(valor: unknown): string {
  const pares = Object.entries(campos(valor))
    .slice(0, 20)
    .map(([clave, suValor]) => [textoOpcional(clave, 40), textoOpcional(suValor, 80)]);
  return JSON.stringify(Object.fromEntries(pares.filter(([clave, suValor]) => clave && suValor)));
}

/** The id of a category or supplier that exists, or null for none. One that was switched off stays with its products. */
export function enlace(db: Base, tabla: 'categorias' | 'proveedores', valor: unknown): number | null {
  if (valor == null || valor === '' || valor === 0) return null;
  const id = idDe(valor);
  if (dato(db, sql`SELECT 1 FROM ${nombre(tabla)} WHERE id = ${id}`) === undefined) {
    throw tabla === 'categorias'
      ? new ErrorUsuario(`${enMayuscula(esaCategoria(db))} ya no existe.`, 'Elegí otra de la lista.')
      : new ErrorUsuario('Ese proveedor ya no existe.', 'Elegí otro de la lista.');
  }
  return id;
}
