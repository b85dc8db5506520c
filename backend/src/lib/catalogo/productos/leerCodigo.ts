import type { Funcion } from '#shared/funciones.ts';
import type { LecturaBalanza } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, lista, sql } from '../../../db/sql.ts';
import { leerEtiquetaBalanza, quienTieneElCodigo } from '../codigos.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';

export interface CodigoLeido {
  producto: FichaProducto | null;
  /** What the weighing scale printed beside the article number. */
  balanza?: LecturaBalanza;
}

/** The product of a scanned or typed code: the article of a weighing scale's label first, then the whole code. */
export function leerCodigo(db: Base, codigo: string, funciones: ReadonlySet<Funcion>): CodigoLeido {
  const balanza = leerEtiquetaBalanza(db, codigo, funciones);
  if (balanza) {
    const { codigoArticulo } = balanza;
    const id = productoActivo(db, codigoArticulo) ?? productoDeBalanza(db, codigoArticulo);
    if (id !== undefined) return { producto: obtenerProducto(db, id), balanza };
  }
  const id = productoActivo(db, codigo);
  return { producto: id === undefined ? null : obtenerProducto(db, id) };
}

function productoActivo(db: Base, codigo: string): number | undefined {
  const portador = quienTieneElCodigo(db, codigo);
  return portador?.activo ? portador.productoId : undefined;
}

/** Scales print "01234" for the article that somebody loaded as 1234, or the other way round. */
function productoDeBalanza(db: Base, codigoArticulo: string): number | undefined {
  const sinCeros = codigoArticulo.replace(/^0+/, '');
  const conCeros = Array.from({ length: 41 - sinCeros.length }, (_, ceros) => '0'.repeat(ceros) + sinCeros);
  return dato<number>(
    db,
    sql`SELECT p.id
        FROM codigos c JOIN variantes v ON v.id = c.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE c.activo = 1 AND c.codigo IN (${lista(conCeros)}) AND c.tipo = 'balanza' AND p.activo = 1
        ORDER BY c.id LIMIT 1`,
  );
}
