import { normalizarBusqueda } from '#shared/formato.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { marcarMasBarato } from '#shared/listas.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { ARTICULO, COSTO_UNITARIO, conLasPalabras, paraComparar } from './tablas.ts';

/** Who sells it cheapest, by the lists in force. Costs are of one of the shop's units. */

export interface OpcionProveedor {
  proveedorId: number;
  proveedor: string;
  /** In the supplier's words. */
  descripcion: string;
  costoCentavos: number;
  /** When its list was loaded. */
  fecha: string;
  masBarato: boolean;
}

type Oferta = Omit<OpcionProveedor, 'masBarato'>;

export interface HalladoEnListas extends Oferta {
  id: number;
  codigoProveedor: string | null;
  articulo: string | null;
  productoId: number | null;
}

const HALLADOS = 60;

/** The cheapest first, and rows without a price last. */
export function* buscarEnListas(db: Base, buscado: unknown): Trabajo<HalladoEnListas[]> {
  if (normalizarBusqueda(buscado).trim().length < 2) return [];
  const hallados: HalladoEnListas[] = [];
  for (const listaId of columna<number>(
    db,
    sql`SELECT l.id FROM proveedor_listas l WHERE ${paraComparar()}`,
  )) {
    const deLaLista = filas<HalladoEnListas>(
      db,
      sql`SELECT i.id, pr.id AS proveedorId, pr.nombre AS proveedor, i.codigo_proveedor AS codigoProveedor,
                 i.descripcion, i.unitario AS costoCentavos, l.fecha, ${ARTICULO} AS articulo,
                 p.id AS productoId
          FROM (SELECT *, ${COSTO_UNITARIO} AS unitario FROM proveedor_lista_items i
                WHERE lista_id = ${listaId} AND ${conLasPalabras(buscado)} AND unitario <= ${PRECIO_MAXIMO}
                ORDER BY unitario = 0, unitario, id LIMIT ${HALLADOS}) i
          JOIN proveedor_listas l ON l.id = i.lista_id JOIN proveedores pr ON pr.id = l.proveedor_id
          LEFT JOIN variantes v ON v.id = i.variante_id LEFT JOIN productos p ON p.id = v.producto_id`,
    );
    hallados.push(...deLaLista);
    yield;
  }
  const lugar = ({ costoCentavos }: Oferta) => costoCentavos || PRECIO_MAXIMO + 1;
  return hallados.sort((a, b) => lugar(a) - lugar(b) || a.id - b.id).slice(0, HALLADOS);
}

/** In one query; without `variantes`, of every one that some list offers. A variant without offers isn't in it. */
export function opcionesPorVariante(db: Base, variantes?: readonly number[]): Map<number, OpcionProveedor[]> {
  const porVariante = agruparPor(leerOfertas(db, variantes), (oferta) => oferta.varianteId);
  return new Map(Array.from(porVariante, ([id, ofertas]) => [id, unaPorProveedor(ofertas)]));
}

export function opcionesDeProducto(db: Base, productoId: number): OpcionProveedor[] {
  const variantes = columna<number>(db, sql`SELECT id FROM variantes WHERE producto_id = ${productoId}`);
  return unaPorProveedor(leerOfertas(db, variantes));
}

/**
 * What is offered of the whole product is offered in each of its sizes. At 0 a row has no price, and a mistaken
 * multiplier can take it beyond what any article costs.
 */
function leerOfertas(db: Base, variantes: readonly number[] | undefined) {
  return filas<Oferta & { varianteId: number }>(
    db,
    sql`SELECT suya.id AS varianteId, pr.id AS proveedorId, pr.nombre AS proveedor, i.descripcion,
               ${COSTO_UNITARIO} AS costoCentavos, l.fecha
        FROM variantes suya CROSS JOIN variantes v ON v.producto_id = suya.producto_id
        CROSS JOIN proveedor_lista_items i ON i.variante_id = v.id
          AND (v.id = suya.id OR i.sin_talle = 1 OR concat(v.talle, v.color) = '')
        CROSS JOIN proveedor_listas l ON l.id = i.lista_id CROSS JOIN proveedores pr ON pr.id = l.proveedor_id
        WHERE ${variantes ? sql`suya.id IN ${conjunto(variantes)}` : sql`1`}
          AND +i.lista_id IN (SELECT l.id FROM proveedor_listas l WHERE ${paraComparar()})
          AND pr.activo = 1 AND costoCentavos BETWEEN 1 AND ${PRECIO_MAXIMO}
        ORDER BY costoCentavos, i.id`,
  );
}

/** Of offers that come cheapest first. */
function unaPorProveedor(ofertas: ReturnType<typeof leerOfertas>): OpcionProveedor[] {
  const primeras = new Map<number, Oferta>();
  for (const { varianteId: _, ...oferta } of ofertas) {
    if (!primeras.has(oferta.proveedorId)) primeras.set(oferta.proveedorId, oferta);
  }
  return marcarMasBarato([...primeras.values()]);
}
