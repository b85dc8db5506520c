import {
  aCentavos,
  enMayuscula,
  leerNumero,
  normalizarBusqueda,
  normalizarEspacios,
} from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import type { Celda, Fila } from '../../archivos/planilla/index.ts';
import { ALFABETO_CODIGO } from '../../catalogo/codigos.ts';
import { codigoDeCelda } from '../planillas/columnas.ts';
import { celdaVacia, type Ofrecidos } from '../planillas/revision.ts';

/** What a row of a sheet of products says. Money is in centavos. */
export interface DatosFila {
  nombre?: string;
  codigo?: string;
  precio?: number;
  costo?: number;
  stock?: number;
  minimo?: number;
  categoria?: string;
  proveedor?: string;
  marca?: string;
  unidad?: Unidad;
  talles?: string[];
  colores?: string[];
}

export type CampoProducto = keyof DatosFila;

// biome-ignore format: the words read better as paragraphs than one to a line
export const CAMPOS: Ofrecidos<CampoProducto> = [
  ['nombre', ['nombre', 'descripcion', 'producto', 'articulo', 'detalle', 'item', 'denominacion'], 'Nombre'],
  ['codigo', ['codigo', 'cod', 'cod barras', 'codigo de barras', 'codigo barras', 'ean', 'barcode', 'sku', 'plu'],
    'Código'],
  ['precio', ['precio', 'precio venta', 'precio de venta', 'pvp', 'venta', 'precio final', 'precio unitario',
    'p venta', 'precio publico', 'precio al publico'], 'Precio de venta'],
  ['costo', ['costo', 'precio costo', 'precio de costo', 'compra', 'precio compra', 'precio de compra', 'p costo',
    'neto', 'precio lista', 'lista'], 'Precio de compra'],
  ['stock', ['stock', 'cantidad', 'existencia', 'cant', 'stock actual', 'unidades'], 'Stock'],
  ['minimo', ['minimo', 'stock minimo', 'min', 'punto de pedido'], 'Stock mínimo'],
  ['categoria', ['categoria', 'rubro', 'familia', 'seccion', 'grupo', 'linea', 'subrubro'], 'Categoría'],
  ['proveedor', ['proveedor', 'prov', 'distribuidor'], 'Proveedor'],
  ['marca', ['marca', 'fabricante'], 'Marca'],
  ['unidad', ['unidad', 'um', 'unidad de medida', 'medida', 'se vende por'], 'Se vende por'],
  ['talles', ['talles', 'talle', 'talla', 'tallas', 'numeracion', 'numeros'], 'Talles'],
  ['colores', ['colores', 'color'], 'Colores'],
];

const UNIDADES_ESCRITAS: readonly (readonly [Unidad, readonly string[]])[] = [
  ['u', ['u', 'un', 'unidad', 'unid']],
  ['m', ['m', 'mt', 'mts', 'metro', 'metros']],
  ['kg', ['kg', 'kilo', 'kilos', 'k']],
  ['l', ['l', 'lt', 'litro', 'litros']],
];

/** A row with an error keeps what was read before it. */
export function leerFilaDatos(
  celdas: Fila,
  columnas: readonly (readonly [CampoProducto, number])[],
): { datos: DatosFila; error?: string } {
  const datos: DatosFila = {};
  for (const [campo, indice] of columnas) {
    const celda = celdas[indice] ?? null;
    const error = celdaVacia(celda) ? undefined : leerCelda(datos, campo, celda);
    if (error) return { datos, error };
  }
  if (datos.codigo === undefined || ALFABETO_CODIGO.test(datos.codigo)) return { datos };
  return { datos, error: `El código "${datos.codigo.slice(0, 20)}" tiene caracteres raros.` };
}

/** Into `datos`; gives what is wrong with it, if anything. */
function leerCelda(datos: DatosFila, campo: CampoProducto, celda: Celda): string | undefined {
  const escrito = normalizarEspacios(celda);
  switch (campo) {
    case 'nombre':
      datos.nombre = escrito.slice(0, 120);
      return;
    case 'codigo':
      datos.codigo = codigoDeCelda(celda);
      return;
    case 'categoria':
    case 'proveedor':
    case 'marca':
      datos[campo] = escrito.slice(0, 60);
      return;
    case 'talles':
    case 'colores':
      datos[campo] = separarLista(escrito, campo === 'talles' ? 20 : 30);
      return;
    case 'unidad': {
      const palabra = normalizarBusqueda(escrito).replace(/\.$/, '');
      datos.unidad = UNIDADES_ESCRITAS.find(([, palabras]) => palabras.includes(palabra))?.[0];
      return datos.unidad
        ? undefined
        : `No entendemos la unidad "${escrito}". Usá unidad, metro, kilo o litro.`;
    }
    default: {
      const numero = leerNumero(celda);
      if (!(numero >= 0 && Number.isFinite(numero))) {
        return `${CAMPOS.find(([id]) => id === campo)?.[2]}: "${escrito}" no es un número.`;
      }
      datos[campo] = campo === 'precio' || campo === 'costo' ? aCentavos(numero) : numero;
      return;
    }
  }
}

/** "s, m y xl" is S, M and XL. */
function separarLista(escrito: string, largo: number): string[] {
  const distintos = new Map<string, string>();
  for (const parte of escrito.split(/[,;/|-]|\sy\s/i)) {
    const uno = parte.trim().slice(0, largo);
    if (!uno || distintos.has(uno.toLowerCase())) continue;
    distintos.set(uno.toLowerCase(), uno.length <= 3 ? uno.toUpperCase() : enMayuscula(uno));
  }
  return [...distintos.values()].slice(0, 30);
}
