/*
 * Turns a list of product variants with quantities into a kit, takes it apart again, and reports
 * what it costs and how many can be assembled. A change enters through aplicarKit, which either
 * clears the kit or has the raw input checked, stores the rows and then marks the product. Both
 * readers require es_kit = 1 besides the rows, so the flag and kit_componentes have to change
 * together. Several statements run in a row and no transaction is opened here, so a caller who
 * wants all or nothing has to open one.
 */
import { redondear } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import { CANTIDAD_MINIMA, campos, leerCantidad } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { PRECIO, varianteALaVenta } from '../variantes.ts';
import type { DatosProducto } from './datos.ts';

/**
 * The fields carry the column names of kit_componentes, so selected rows fit without any mapping.
 */
export interface ComponenteKit {
  variante_id: number;
  cantidad: number;
}

/** What selling one of it takes; nothing when the product is no kit. */
export function componentesKit(db: Base, productoId: number): ComponenteKit[] {
  return filas<ComponenteKit>(
    db,
    sql`SELECT k.variante_id, k.cantidad
        FROM kit_componentes k JOIN productos p ON p.id = k.kit_id
        WHERE k.kit_id = ${productoId} AND p.es_kit = 1 ORDER BY k.variante_id`,
  );
}

export interface DetalleKit {
  componentes: {
    varianteId: number;
    productoId: number;
    nombre: string;
    cantidad: number;
    unidad: Unidad;
    stock: number;
    costoCentavos: number;
    precioCentavos: number;
  }[];
  /** How many can be put together with today's stock. */
  disponibles: number;
  costoCentavos: number;
  /**
   * What the components add up to at their own prices, to set beside the price of the kit.
   */
  precioPorSeparadoCentavos: number;
}

export function detalleKit(db: Base, productoId: number): DetalleKit | null {
  const componentes = filas<{
    varianteId: number;
    productoId: number;
    producto: string;
    talle: string | null;
    color: string | null;
    cantidad: number;
    unidad: string;
    stock: number;
    costoCentavos: number;
    precioCentavos: number;
    controlaStock: 0 | 1;
  }>(
    db,
    sql`SELECT v.id AS varianteId, p.id AS productoId, p.nombre AS producto, v.talle, v.color, k.cantidad,
               p.unidad, v.stock, p.costo_centavos AS costoCentavos,
               ${PRECIO} AS precioCentavos,
               p.controla_stock AS controlaStock
        FROM productos kit
        JOIN kit_componentes k ON k.kit_id = kit.id
        JOIN variantes v ON v.id = k.variante_id
        JOIN productos p ON p.id = v.producto_id
        WHERE kit.id = ${productoId} AND kit.es_kit = 1
        ORDER BY ${alfabetico(sql`p.nombre`)}, v.id`,
  );
  // A product that is no kit and a kit without rows both end here.
  if (componentes.length === 0) return null;

  // Components without stock control set no limit. The small addition makes up for floating point:
  // 0.3 / 0.1 gives 2.9999999999999996, which would be floored to 2 instead of 3.
  const alcanza = componentes
    .filter((c) => c.controlaStock)
    .map((c) => Math.floor((c.stock + 1e-9) / c.cantidad));
  // Rounds once, after adding up: 1.5 and 0.5 of something at 333 make 499.5 + 166.5 = 666, while
  // rounding each line first would give 667.
  const sumar = (que: 'costoCentavos' | 'precioCentavos') =>
    Math.round(componentes.reduce((total, c) => total + c.cantidad * c[que], 0));
  // With no component under stock control disponibles is 0, since Math.min of nothing would be
  // Infinity. Negative stock also gives 0.
  return {
    componentes: componentes.map(({ producto, talle, color, controlaStock: _, ...c }) => ({
      ...c,
      nombre: etiquetaVariante(producto, talle, color),
      unidad: unidadDe(c.unidad),
      stock: redondear(c.stock),
    })),
    disponibles: alcanza.length > 0 ? Math.max(0, Math.min(...alcanza)) : 0,
    costoCentavos: sumar('costoCentavos'),
    precioPorSeparadoCentavos: sumar('precioCentavos'),
  };
}

export function aplicarKit(
  db: Base,
  productoId: number,
  { kit }: DatosProducto,
  funciones: ReadonlySet<Funcion>,
): void {
  // An absent kit leaves the stored one as it is; only null or an empty list takes it apart.
  if (kit === undefined || !funciones.has('fracciones_kits')) return;
  if (kit === null || (Array.isArray(kit) && kit.length === 0)) {
    desarmarKit(db, productoId);
    return;
  }
  // The input is read in full before the old rows are deleted, so a bad line throws with the kit
  // still intact.
  escribirComponentes(db, productoId, leerComponentes(db, productoId, kit));
  ejecutar(
    db,
    sql`UPDATE productos SET es_kit = 1, pack_variante_id = NULL, pack_cantidad = NULL WHERE id = ${productoId}`,
  );
}

/** Replaces what the kit is made of. */
export function escribirComponentes(db: Base, kitId: number, componentes: readonly ComponenteKit[]): void {
  ejecutar(db, sql`DELETE FROM kit_componentes WHERE kit_id = ${kitId}`);
  for (const { variante_id, cantidad } of componentes) {
    ejecutar(
      db,
      sql`INSERT INTO kit_componentes (kit_id, variante_id, cantidad) VALUES (${kitId}, ${variante_id}, ${cantidad})`,
    );
  }
  // Selling a kit moves its components and goes no deeper: the articles of a kit inside it would never leave.
  const anidado = dato<string>(
    db,
    sql`SELECT p.nombre FROM kit_componentes afuera
        JOIN variantes v ON v.id = afuera.variante_id
        JOIN kit_componentes adentro ON adentro.kit_id = v.producto_id
        JOIN productos p ON p.id = v.producto_id
        WHERE afuera.kit_id = ${kitId} OR v.producto_id = ${kitId} LIMIT 1`,
  );
  // The query looks both ways: for a component that has components itself, and for this kit being
  // inside another. It goes by the rows, as es_kit may not be set yet. The new rows are already
  // written when this throws.
  if (anidado !== undefined) {
    throw new ErrorUsuario(`${anidado} es parte de otro kit.`, 'Un kit no puede llevar otro adentro.');
  }
}

function desarmarKit(db: Base, productoId: number): void {
  // Without this check, saving an ordinary product with an empty kit would switch its stock
  // control back on.
  if (dato(db, sql`SELECT 1 FROM productos WHERE id = ${productoId} AND es_kit = 1`) === undefined) return;
  ejecutar(db, sql`DELETE FROM kit_componentes WHERE kit_id = ${productoId}`);
  ejecutar(
    db,
    sql`UPDATE productos SET es_kit = 0, controla_stock = 1, sin_stock = 0 WHERE id = ${productoId}`,
  );
}

function leerComponentes(db: Base, kitId: number, kit: unknown): ComponenteKit[] {
  if (!Array.isArray(kit) || kit.length > 40) throw new ErrorUsuario('Revisá los {productos} del kit.');
  const componentes = new Map<number, number>();
  for (const elemento of kit) {
    const indicado = campos(elemento);
    const variante = varianteALaVenta(db, indicado.varianteId);
    if (!variante) {
      throw new ErrorUsuario(
        'No encontramos uno de los {productos} del kit.',
        'Buscalo de nuevo en la lista.',
      );
    }
    const { id, producto } = variante;
    // Comes before the esKit check, which would miss a product that is only now becoming a kit.
    if (variante.productoId === kitId) throw new ErrorUsuario('Un kit no puede contenerse a sí mismo.');
    if (variante.esKit) {
      throw new ErrorUsuario(`${producto} ya es un kit.`, 'Agregá sus {productos} uno por uno.');
    }
    const revisar = `Revisá cuánto lleva de ${producto}.`;
    const cantidad = leerCantidad(indicado.cantidad, [CANTIDAD_MINIMA, 10_000], revisar);
    // A variant listed twice becomes one row with the sum; 0.1 and 0.2 add up to
    // 0.30000000000000004 before redondear.
    componentes.set(id, redondear((componentes.get(id) ?? 0) + cantidad));
  }
  return Array.from(componentes, ([variante_id, cantidad]) => ({ variante_id, cantidad }));
}
