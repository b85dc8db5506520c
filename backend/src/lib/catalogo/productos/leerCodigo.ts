import type { Funcion } from '#shared/funciones.ts';
import type { LecturaBalanza } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, lista, sql } from '../../../db/sql.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { leerEtiquetaBalanza, quienTieneElCodigo, VARIANTE_DICHA } from '../codigos.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';

/** What a code says. Whoever takes codes goes by this; where the size is missing, a person is asked. */
interface Dicho {
  productoId: number;
  /** Null where the code stands for several sizes or colours. */
  varianteId: number | null;
  /** What the weighing scale printed beside the article number. */
  balanza?: LecturaBalanza;
}

export interface CodigoLeido extends Pick<Dicho, 'balanza'> {
  producto: FichaProducto | null;
  varianteId: number | null;
}

/** For the screens: with the whole record of the product. */
export function leerCodigo(db: Base, codigo: string, funciones: ReadonlySet<Funcion>): CodigoLeido {
  const dicho = queDice(db, codigo, funciones);
  if (!dicho) return { producto: null, varianteId: null };
  const { productoId, ...resto } = dicho;
  return { producto: obtenerProducto(db, productoId), ...resto };
}

/** Of a scanned or typed code, among the products on sale: the article of a scale's label first, then the whole code. */
export function queDice(db: Base, codigo: string, funciones = funcionesActivas(db)): Dicho | undefined {
  const balanza = leerEtiquetaBalanza(db, codigo, funciones);
  // Typed by hand it is shorter than any barcode.
  const tecleado = funciones.has('balanza') && /^\d{1,7}$/.test(codigo) ? codigo : undefined;
  const numero = balanza?.codigoArticulo ?? tecleado;
  const numerado = numero && (enVenta(db, numero) ?? sinSusCeros(db, numero));
  return numerado ? { ...numerado, balanza } : enVenta(db, codigo);
}

function enVenta(db: Base, codigo: string): Dicho | undefined {
  const portador = quienTieneElCodigo(db, codigo);
  return portador?.activo ? { productoId: portador.productoId, varianteId: portador.varianteId } : undefined;
}

/** Scales print "00715" for the article that somebody loaded as 715, or the other way round. */
function sinSusCeros(db: Base, codigoArticulo: string): Dicho | undefined {
  const sinCeros = codigoArticulo.replace(/^0+/, '');
  const conCeros = Array.from({ length: 41 - sinCeros.length }, (_, ceros) => '0'.repeat(ceros) + sinCeros);
  return fila<Dicho>(
    db,
    sql`SELECT p.id AS productoId, ${VARIANTE_DICHA} AS varianteId
        FROM codigos c JOIN variantes v ON v.id = c.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE c.activo = 1 AND c.codigo IN (${lista(conCeros)}) AND p.activo = 1
        ORDER BY c.tipo = 'balanza' DESC, c.id LIMIT 1`,
  );
}
