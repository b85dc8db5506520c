import { normalizarBusqueda } from '#shared/formato.ts';
import { raizDeColor } from '#shared/palabras.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { VARIANTE_DICHA } from '../../catalogo/codigos.ts';
import { Parecidos } from '../../catalogo/parecido.ts';
import { recorrer, type Trabajo } from '../../nucleo/trabajo.ts';

/** The catalogue as a supplier's rows are held against it: read once for a whole file. */

export interface Articulo {
  varianteId: number;
  productoId: number;
  /** With its size and colour. */
  nombre: string;
  costoCentavos: number;
  precioCentavos: number;
  unidad: Unidad;
  conVencimiento: boolean;
  /** It is the article in whatever size: the variant is one of them. */
  sinTalle?: boolean;
}

/** As it was read: of thousands, few come to be an `Articulo`. */
export interface DelCatalogo {
  id: number;
  productoId: number;
  producto: string;
  /** With its size and colour. */
  nombre: string;
  talle: string | null;
  color: string | null;
  costoCentavos: number;
  precioCentavos: number;
  unidad: string;
  conVencimiento: 0 | 1;
  /** The size that its code says; null where it stands for several. */
  dicha: number | null;
}

export const aArticulo = (de: DelCatalogo): Articulo => ({
  varianteId: de.id,
  productoId: de.productoId,
  nombre: de.nombre,
  costoCentavos: de.costoCentavos,
  precioCentavos: de.precioCentavos,
  unidad: unidadDe(de.unidad),
  conVencimiento: de.conVencimiento === 1,
});

/** As rows without a column for the colour are held against it: they write that with any ending. */
export const nombreComparable = ({ producto, talle, color, nombre }: DelCatalogo) =>
  color ? etiquetaVariante(producto, talle, raizDeColor(color)) : nombre;

export interface Catalogo {
  porVariante: ReadonlyMap<number, DelCatalogo>;
  porCodigo: ReadonlyMap<string | null, DelCatalogo>;
  /** In search form; the oldest of those that share a name. */
  porNombre: ReadonlyMap<string, DelCatalogo>;
  /** One of each product's, by the name that they share. */
  porProducto: ReadonlyMap<string, DelCatalogo>;
  /** Of a product, in all its sizes and colours. */
  variantesDe(productoId: number): readonly DelCatalogo[];
  /** Look-alikes by the whole name or by the product's alone, filed when a row first needs them. */
  parecidos(por: Comparado): Trabajo<Parecidos<DelCatalogo>>;
}

type Comparado = 'nombre' | 'producto';

export function* leerCatalogo(db: Base): Trabajo<Catalogo> {
  const porVariante = new Map<number, DelCatalogo>();
  const porNombre = new Map<string, DelCatalogo>();
  const porProducto = new Map<string, DelCatalogo>();
  const deCadaUno = new Map<number, DelCatalogo[]>();
  yield* recorrerVariantes(db, (uno) => {
    uno.nombre = etiquetaVariante(uno.producto, uno.talle, uno.color);
    porVariante.set(uno.id, uno);
    const nombre = normalizarBusqueda(uno.nombre);
    if (!porNombre.has(nombre)) porNombre.set(nombre, uno);
    const suyas = deCadaUno.get(uno.productoId);
    if (suyas) suyas.push(uno);
    else {
      deCadaUno.set(uno.productoId, [uno]);
      const producto = uno.nombre === uno.producto ? nombre : normalizarBusqueda(uno.producto);
      if (!porProducto.has(producto)) porProducto.set(producto, uno);
    }
  });

  const porCodigo = new Map<string, DelCatalogo>();
  yield* recorrerCodigos(db, ({ codigo, varianteId }) => {
    const suyo = porVariante.get(varianteId);
    if (suyo) porCodigo.set(codigo, suyo);
  });

  const fichados: { [Por in Comparado]?: Parecidos<DelCatalogo> } = {};
  return {
    porVariante,
    porCodigo,
    porNombre,
    porProducto,
    variantesDe: (productoId) => deCadaUno.get(productoId) ?? [],
    *parecidos(por) {
      return (fichados[por] ??= yield* fichar(porVariante.values(), por));
    },
  };
}

function* fichar(todos: Iterable<DelCatalogo>, por: Comparado): Trabajo<Parecidos<DelCatalogo>> {
  const parecidos = new Parecidos<DelCatalogo>();
  for (const uno of todos) {
    parecidos.agregar(uno, por === 'producto' ? uno.producto : nombreComparable(uno));
    yield;
  }
  return parecidos;
}

/** The active variants of the active products, each by its product's name. */
function recorrerVariantes(db: Base, hacer: (variante: DelCatalogo) => void): Trabajo<void> {
  return recorrer(
    (ultimo, cuantas) =>
      filas<DelCatalogo>(
        db,
        sql`SELECT v.id, p.id AS productoId, p.nombre AS producto, p.nombre, v.talle, v.color, p.unidad,
                   p.costo_centavos AS costoCentavos, p.precio_centavos AS precioCentavos,
                   p.controla_vencimiento AS conVencimiento, ${VARIANTE_DICHA} AS dicha
            FROM variantes v CROSS JOIN productos p ON p.id = v.producto_id
            WHERE v.id > ${ultimo} AND v.activo = 1 AND p.activo = 1 ORDER BY v.id LIMIT ${cuantas}`,
      ),
    hacer,
  );
}

export interface FilaCodigo {
  id: number;
  codigo: string;
  tipo: string;
  varianteId: number;
  productoId: number;
  /** The size that it says; null where it stands for several. */
  dicha: number | null;
}

/** The active codes, whoever holds them. */
export function recorrerCodigos(db: Base, hacer: (codigo: FilaCodigo) => void): Trabajo<void> {
  return recorrer(
    (ultimo, cuantas) =>
      filas<FilaCodigo>(
        db,
        sql`SELECT c.id, c.codigo, c.tipo, v.id AS varianteId, v.producto_id AS productoId, ${VARIANTE_DICHA} AS dicha
            FROM codigos c CROSS JOIN variantes v ON v.id = c.variante_id
            WHERE c.id > ${ultimo} AND +c.activo = 1 ORDER BY c.id LIMIT ${cuantas}`,
      ),
    hacer,
  );
}
