import { type Letra, letraDeTipo, netoDe } from '#shared/arca.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import { repartir } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, filas, sql } from '../../db/sql.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { loQueQueda } from '../ventas/devoluciones.ts';
import { buscarFila, type FilaComprobante, importesDe, NOTA_DE_CAMBIO, SE_FACTURA } from './tabla.ts';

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

/** What an invoice of the sale is for. Its own notes stay in what `factura` says, one that it has already. */
export function importesVenta(
  db: Base,
  ventaId: number,
  letra: Letra,
  factura?: Pick<FilaComprobante, 'id'>,
): Importes {
  const aFacturar = dato<number>(db, sql`SELECT ${SE_FACTURA} FROM ventas v WHERE v.id = ${ventaId}`);
  if (aFacturar === undefined) throw noEncontrado('esa venta');
  if (!factura) return repartirPorAlicuota(db, ventaId, letra, aFacturar);
  // A sale that ended with something in the customer's favour takes nothing off what its notes credit.
  return repartirPorAlicuota(db, ventaId, letra, Math.max(0, aFacturar) + acreditado(db, factura.id));
}

/** The same amount under another letter, by what the customer still has of each rate. */
export function repartirPorAlicuota(db: Base, ventaId: number, letra: Letra, total: number): Importes {
  const quedan = loQueQueda(db, [ventaId]);
  const renglones = filas<{ id: number; alicuota: number; suma: number }>(
    db,
    sql`SELECT id, iva AS alicuota, total_centavos AS suma FROM venta_items
        WHERE venta_id = ${ventaId} AND id NOT IN ${conjunto([...itemsConNota(db, ventaId)])} ORDER BY iva DESC`,
  );
  const porAlicuota = (cuanto: (renglon: (typeof renglones)[number]) => number) =>
    [...agruparPor(renglones, (r) => r.alicuota)]
      .map(([alicuota, suyos]) => ({ alicuota, suma: sumarPor(suyos, cuanto) }))
      .filter((a) => a.suma > 0);
  const vendidas = [
    porAlicuota(({ id, suma }) => quedan.get(id)?.valorCentavos ?? suma),
    porAlicuota((r) => r.suma),
    [{ alicuota: ALICUOTA_GENERAL, suma: 1 }],
  ];
  return entreAlicuotas(letra, total, vendidas.find((cuales) => cuales.length > 0) ?? []);
}

export function totalFacturable(db: Base, ventaId: number): number {
  return importesVenta(db, ventaId, 'C').total;
}

/** Of lines that came back, as positive amounts, without the discount with which they were paid. */
export function importesDevueltos(db: Base, itemIds: readonly number[], letra: Letra, hasta = Infinity) {
  const partes = filas<{ alicuota: number; suma: number }>(
    db,
    sql`SELECT iva AS alicuota, -SUM(total_centavos + descuento_pago_centavos) AS suma FROM venta_items
        WHERE id IN ${conjunto(itemIds)} GROUP BY iva ORDER BY iva DESC`,
  );
  const total = sumarPor(partes, (p) => p.suma);
  return total <= hasta ? discriminar(letra, partes) : entreAlicuotas(letra, hasta, partes);
}

/** How much the notes of exchanges took off an invoice, without what was invoiced again since. */
export function acreditado(db: Base, facturaId: number): number {
  return sumarPor(notasDeCambio(db, facturaId), (n) => n.signo * n.total);
}

/** What a note can still credit of an invoice. */
export function importesQueQuedan(db: Base, factura: FilaComprobante): Importes {
  const suyos = importesDe(factura);
  const letra = letraDeTipo(factura.tipo);
  const deLaAlicuota = (detalle: readonly Alicuota[], alicuota: number) =>
    sumarPor(detalle, (a) => (a.alicuota === alicuota ? a.netoCentavos + a.ivaCentavos : 0));
  const repuesta = originalDe(db, factura);
  if (repuesta) {
    // What it invoices again may have come back since, with a note on the first invoice.
    const { total } = importesQueQuedan(db, repuesta);
    const alicuotas = suyos.detalle.map(({ alicuota }) => ({
      alicuota,
      suma: deLaAlicuota(suyos.detalle, alicuota),
    }));
    return total < suyos.total ? entreAlicuotas(letra, total, alicuotas) : suyos;
  }
  const notas = notasDeCambio(db, factura.id);
  if (notas.length === 0) return suyos;
  const quedan = suyos.detalle.map(({ alicuota }) => {
    const volvio = sumarPor(notas, (n) => n.signo * deLaAlicuota(JSON.parse(n.detalle), alicuota));
    return { alicuota, suma: Math.max(0, deLaAlicuota(suyos.detalle, alicuota) - volvio) };
  });
  const total = Math.max(0, suyos.total - sumarPor(notas, (n) => n.signo * n.total));
  return entreAlicuotas(letra, total, quedan);
}

/** Of an invoice that took a partial note back: the one that the note was for. */
export function originalDe(db: Base, factura: FilaComprobante): FilaComprobante | undefined {
  if (factura.clase !== 'factura') return undefined;
  return buscarFila(db, buscarFila(db, factura.asociado_id)?.asociado_id ?? null);
}

/** With what was invoiced again of each since, which takes off, and what was credited of that in turn. */
function notasDeCambio(db: Base, facturaId: number) {
  return filas<{ signo: 1 | -1; total: number; detalle: string; items: string }>(
    db,
    sql`WITH RECURSIVE cadena (id, signo, total, detalle, items) AS (
          SELECT n.id, 1, n.total_centavos, n.iva_detalle, n.detalle FROM comprobantes n
          WHERE n.asociado_id = ${facturaId} AND ${NOTA_DE_CAMBIO}
          UNION ALL
          SELECT c.id, -signo, c.total_centavos, c.iva_detalle, items
          FROM cadena JOIN comprobantes c ON c.asociado_id = cadena.id WHERE c.estado <> 'descartado')
        SELECT signo, total, detalle, items FROM cadena`,
  );
}

/** The lines that came back and that the invoice's notes have credited. */
export function itemsAcreditados(db: Base, facturaId: number): Set<number> {
  const renglones = notasDeCambio(db, facturaId).flatMap(({ signo, items }) =>
    JSON.parse(items).map(({ itemId }: { itemId: number }) => ({ itemId, signo })),
  );
  const porItem = agruparPor<{ itemId: number; signo: number }, number>(renglones, (r) => r.itemId);
  return new Set([...porItem].flatMap(([id, suyas]) => (sumarPor(suyas, (r) => r.signo) > 0 ? [id] : [])));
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

function entreAlicuotas(
  letra: Letra,
  total: number,
  alicuotas: readonly { alicuota: number; suma: number }[],
): Importes {
  const partes = repartir(
    total,
    alicuotas.map((a) => a.suma),
  );
  if (partes.length === 0) return discriminar(letra, [{ alicuota: ALICUOTA_GENERAL, suma: total }]);
  return discriminar(
    letra,
    alicuotas.map(({ alicuota }, i) => ({ alicuota, suma: partes[i] ?? 0 })),
  );
}

function discriminar(letra: Letra, partes: readonly { alicuota: number; suma: number }[]): Importes {
  const total = sumarPor(partes, (p) => p.suma);
  if (letra === 'C') return { total, neto: total, iva: 0, detalle: [] };
  // The agency refuses a rate with nothing in it.
  const detalle = partes
    .filter(({ suma }) => suma !== 0)
    .map(({ alicuota, suma }) => {
      const netoCentavos = netoDe(suma, alicuota);
      return { alicuota, netoCentavos, ivaCentavos: suma - netoCentavos };
    });
  const neto = sumarPor(detalle, (a) => a.netoCentavos);
  return { total, neto, iva: total - neto, detalle };
}
