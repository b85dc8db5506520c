import { type Letra, netoDe } from '#shared/arca.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, filas, sql } from '../../db/sql.ts';
import { noEncontrado } from '../nucleo/errores.ts';

/** What a voucher is for, and how much of it is VAT. Prices have their VAT in them. */

export interface Importes {
  total: number;
  neto: number;
  iva: number;
  /** The highest rate first. A voucher C has none. */
  detalle: Alicuota[];
}

export interface Alicuota {
  alicuota: number;
  netoCentavos: number;
  ivaCentavos: number;
}

const ALICUOTA_GENERAL = 21;

/** What was charged, plus what came back in it and has a credit note of its own. */
export function importesVenta(db: Base, ventaId: number, letra: Letra): Importes {
  const cobrado = dato<number>(
    db,
    sql`SELECT total_centavos + recargo_centavos FROM ventas WHERE id = ${ventaId}`,
  );
  if (cobrado === undefined) throw noEncontrado('esa venta');
  const alicuotas = filas<{ alicuota: number; suma: number; conNota: number }>(
    db,
    sql`SELECT iva AS alicuota, SUM(IIF(con_nota, 0, total_centavos)) AS suma,
               SUM(IIF(con_nota, total_centavos, 0)) AS conNota
        FROM (SELECT iva, total_centavos, id IN ${conjunto([...itemsConNota(db, ventaId)])} AS con_nota
              FROM venta_items WHERE venta_id = ${ventaId})
        GROUP BY iva ORDER BY iva DESC`,
  );
  const total = cobrado - sumar(alicuotas.map((a) => a.conNota));
  const vendidas = alicuotas.filter((a) => a.suma > 0);
  const entre = vendidas.length > 0 ? vendidas : [{ alicuota: ALICUOTA_GENERAL, suma: 1 }];
  const partes = repartir(
    total,
    entre.map((a) => a.suma),
  );
  return discriminar(
    letra,
    entre.map(({ alicuota }, i) => ({ alicuota, suma: partes[i] ?? 0 })),
  );
}

export function totalFacturable(db: Base, ventaId: number): number {
  return importesVenta(db, ventaId, 'C').total;
}

/** Of lines that came back, as positive amounts. */
export function importesDevueltos(db: Base, itemIds: readonly number[], letra: Letra): Importes {
  return discriminar(
    letra,
    filas(
      db,
      sql`SELECT iva AS alicuota, -SUM(total_centavos) AS suma FROM venta_items
          WHERE id IN ${conjunto(itemIds)} GROUP BY iva ORDER BY iva DESC`,
    ),
  );
}

/** The lines of an exchange that one of its partial credit notes covers. */
export function itemsConNota(db: Base, ventaId: number): Set<number> {
  return new Set(
    columna<number>(
      db,
      sql`SELECT renglon.value ->> 'itemId' FROM comprobantes c, json_each(c.detalle) renglon
          WHERE c.venta_id = ${ventaId} AND c.clase = 'nota_credito' AND c.estado <> 'descartado'`,
    ),
  );
}

/** Whole parts that add up to the total; the centavos left over go to the largest remainders, the earlier first. */
export function repartir(total: number, pesos: readonly number[]): number[] {
  const suma = sumar(pesos);
  if (suma === 0) return pesos.map((_, i) => (i === 0 ? total : 0));
  const partes = pesos.map((peso) => {
    const entera = Math.floor((peso * total) / suma);
    return { entera, resto: peso * total - entera * suma };
  });
  const faltan = total - sumar(partes.map((p) => p.entera));
  const conUnoMas = new Set(partes.toSorted((a, b) => b.resto - a.resto).slice(0, faltan));
  return partes.map((parte) => parte.entera + (conUnoMas.has(parte) ? 1 : 0));
}

function discriminar(letra: Letra, partes: readonly { alicuota: number; suma: number }[]): Importes {
  const total = sumar(partes.map((p) => p.suma));
  if (letra === 'C') return { total, neto: total, iva: 0, detalle: [] };
  // The agency refuses a rate with nothing in it.
  const detalle = partes
    .filter(({ suma }) => suma !== 0)
    .map(({ alicuota, suma }) => {
      const netoCentavos = netoDe(suma, alicuota);
      return { alicuota, netoCentavos, ivaCentavos: suma - netoCentavos };
    });
  const neto = sumar(detalle.map((a) => a.netoCentavos));
  return { total, neto, iva: total - neto, detalle };
}

const sumar = (valores: readonly number[]) => valores.reduce((suma, valor) => suma + valor, 0);
