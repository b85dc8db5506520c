import type { Base } from '../../db/conexion.ts';
import { ejecutar, fila, filas, sql } from '../../db/sql.ts';
import { conLosQueSiguen } from '../catalogo/productos/costos.ts';
import { type CambioDePrecios, cambiarPrecios } from '../catalogo/productos/precios.ts';
import { type Salida, salidasDeStock } from '../catalogo/salidas.ts';
import { controlarStockMaximo, moverStock } from '../catalogo/stock.ts';
import { anotarLote, vaciarLotes } from '../catalogo/vencimientos.ts';
import type { RenglonValido } from './renglones.ts';

/** What a receipt does to the catalogue: stock, lots, costs and prices. All inside the receipt's transaction. */

/** How the stock ledger tells of it. */
export interface PorLaCompra {
  compraId: number;
  motivo: string;
  autorId: number;
  /** The instant at which it came, where that is known to be another. */
  llego?: string | undefined;
}

const causaDe = (tipo: 'compra' | 'anulacion', { compraId, motivo, autorId }: PorLaCompra) => ({
  tipo,
  motivo,
  usuarioId: autorId,
  referencia: `compra:${compraId}` as const,
});

/** Puts the line's goods where a sale takes them from. Gives the lot that it made, if any. */
export function ingresarRenglon(db: Base, renglon: RenglonValido, por: PorLaCompra): number | null {
  const { vencimiento, nombre } = renglon;
  const entradas = entradasDe(db, renglon);
  const causa = causaDe('compra', por);
  const [entra] = entradas;
  const suelto = vencimiento && entra && articuloSuelto(db, renglon);
  const loteId = suelto ? anotarLote(db, entra.varianteId, vencimiento, entra.cantidad) : null;
  if (suelto)
    ejecutar(db, sql`UPDATE productos SET controla_vencimiento = 1 WHERE id = ${suelto.productoId}`);
  for (const { varianteId: cual, cantidad: cuanto } of entradas) {
    controlarStockMaximo(cuanto, `Revisá la cantidad de ${nombre}.`);
    moverStock(db, cual, cuanto, { ...causa, ocurrio: por.llego });
  }
  return loteId;
}

/** Down to the articles that keep their own stock. */
export const entradasDe = (db: Base, { varianteId, cantidad, compuesto }: RenglonValido): Salida[] =>
  compuesto ? salidasDeStock(db, varianteId, cantidad) : [{ varianteId, cantidad }];

/**
 * Takes out what the ledger says that the purchase put in: its packs and kits may hold something else by now. With
 * `seDeshace` it never came: what was counted since stays.
 */
export function retirarMercaderia(db: Base, por: PorLaCompra, seDeshace: boolean): void {
  const causa = causaDe('anulacion', por);
  for (const { varianteId, cantidad, llego } of filas<Salida & { llego: string }>(
    db,
    sql`SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS cantidad, COALESCE(ocurrio, MIN(fecha)) AS llego
        FROM movimientos_stock
        WHERE referencia = ${causa.referencia} AND tipo IN ('compra', 'anulacion')
        GROUP BY variante_id, ocurrio HAVING cantidad <> 0 ORDER BY MIN(id)`,
  )) {
    moverStock(db, varianteId, -cantidad, { ...causa, ocurrio: seDeshace ? llego : undefined });
  }
  vaciarLotes(db, sql`(SELECT lote_id FROM compra_items WHERE compra_id = ${por.compraId})`);
}

/** `precios` is by product. */
export function actualizarPrecios(
  db: Base,
  renglones: readonly RenglonValido[],
  precios: ReadonlyMap<number, number>,
): CambioDePrecios {
  const costos = costosNuevos(db, renglones);
  const ids = new Set([...costos.keys(), ...precios.keys()]);
  return cambiarPrecios(
    db,
    new Map(Array.from(ids, (id) => [id, { costo: costos.get(id), precio: precios.get(id) }])),
  );
}

/**
 * A product costs what its latest purchase did, of two lines the later one; goods that came free say nothing. A pack
 * also tells what each of its units costs, and with those all that is made of them.
 */
export function costosNuevos(db: Base, renglones: readonly RenglonValido[]): Map<number, number> {
  const costos = new Map<number, number>();
  for (const renglon of renglones.filter((r) => r.costoCentavos > 0)) {
    costos.set(renglon.productoId, renglon.costoCentavos);
    const suelto = articuloSuelto(db, renglon);
    if (suelto) costos.set(suelto.productoId, Math.round(renglon.costoCentavos / suelto.cuantos));
  }
  return conLosQueSiguen(db, costos, 'compra');
}

/** What was bought: the packs, and what they bring. */
export const comprados = (db: Base, renglones: readonly RenglonValido[]): number[] =>
  renglones.flatMap((r) => [r.productoId, articuloSuelto(db, r)?.productoId ?? r.productoId]);

/** The one article that a line is made of, through packs within packs, and how many of it. A kit has no such one. */
function articuloSuelto(
  db: Base,
  renglon: RenglonValido,
): { productoId: number; cuantos: number } | undefined {
  if (!renglon.compuesto) return { productoId: renglon.productoId, cuantos: 1 };
  // The catalogue doesn't keep anybody from putting a box into itself.
  const vistos = new Set<number>();
  for (let id = renglon.varianteId, cuantos = 1; !vistos.has(id); ) {
    vistos.add(id);
    const caja = fila<{ productoId: number; esKit: 0 | 1; adentro: number | null; trae: number | null }>(
      db,
      sql`SELECT p.id AS productoId, p.es_kit AS esKit, p.pack_variante_id AS adentro, p.pack_cantidad AS trae
          FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${id}`,
    );
    if (!caja) break;
    if (caja.adentro === null) return caja.esKit ? undefined : { productoId: caja.productoId, cuantos };
    id = caja.adentro;
    cuantos *= caja.trae ?? 1;
  }
  return undefined;
}
