import type { Funcion } from '#shared/funciones.ts';
import type { LecturaBalanza } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { leerEtiquetaBalanza, quienEsEnLaBalanza, quienTieneElCodigo } from '../codigos.ts';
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
  const pesado = balanza && enVenta(quienEsEnLaBalanza(db, balanza.codigoArticulo));
  if (pesado) return { ...pesado, balanza };
  // A number of the scale that is typed by hand is shorter than any barcode.
  const tecleado = funciones.has('balanza') && /^\d{1,7}$/.test(codigo);
  return (
    enVenta(quienTieneElCodigo(db, codigo)) ??
    (tecleado ? enVenta(quienEsEnLaBalanza(db, codigo)) : undefined)
  );
}

const enVenta = (portador: ReturnType<typeof quienTieneElCodigo>): Dicho | undefined =>
  portador?.activo ? { productoId: portador.productoId, varianteId: portador.varianteId } : undefined;
