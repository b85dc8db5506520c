/*
 * Turns a week's figures, already computed, into a chat message in Spanish. The comparison with
 * the week before is worked out first and goes in brackets after the sales. Optional parts become
 * empty lists that are spread into the lines, so an absent part leaves no blank line behind.
 */
import { diaYMes, enPesos, fechaLocalISO, formatearNumero } from './formato.ts';
import type { Unidad } from './productos.ts';

/** The last whole week, Monday to Sunday, against the one before. A block that the reader may not see is absent. */
export interface ResumenSemanal {
  desde: string;
  hasta: string;
  vendido: {
    ventas: number;
    totalCentavos: number;
    mediaCentavos: number;
    /**
     * null leaves the line out of the message; a gain of 0 is still printed.
     */
    gananciaCentavos: number | null;
    sinCostoCentavos?: number;
  };
  anterior: { ventas: number; totalCentavos: number };
  masGanancia?: { nombre: string; gananciaCentavos: number }[];
  /** Regular customers who stopped buying. */
  dejaron?: { total: number; clientes: { nombre: string; ultima: string }[] };
  /**
   * `total` may exceed the articles listed; the message then ends the block with how many are
   * left.
   */
  reponer?: { total: number; articulos: { nombre: string; stock: number; unidad: Unidad }[] };
}

interface Periodos {
  vendido: { totalCentavos: number };
  anterior: { totalCentavos: number };
}

/** "25 % más que la semana anterior"; null when the week before sold nothing, or took back more than it sold. */
export function comparacionSemanal({
  vendido,
  anterior,
}: Periodos): { texto: string; cambio: number } | null {
  // Zero can't be divided by, and a negative base would turn the sign round: from -100 to 100
  // would come out as -200 %, a fall.
  if (anterior.totalCentavos <= 0) return null;
  const cambio = Math.round(
    ((vendido.totalCentavos - anterior.totalCentavos) * 100) / anterior.totalCentavos,
  );
  // Changes that round to nothing end here, also a small fall, whose Math.round gives -0: the
  // result carries a plain 0.
  if (cambio === 0) return { texto: 'lo mismo que la semana anterior', cambio: 0 };
  // "más" or "menos" carries the sign, so the number goes without it: 80,000 after 100,000 is "20
  // % menos", with `cambio` -20.
  const texto = `${formatearNumero(Math.abs(cambio), 0)} % ${cambio > 0 ? 'más' : 'menos'} que la semana anterior`;
  return { texto, cambio };
}

/** The summary as a chat message: what stands between asterisks shows in bold. */
export function mensajeResumenSemanal(resumen: ResumenSemanal, comercio: string): string {
  const { desde, hasta, vendido, masGanancia = [], dejaron, reponer } = resumen;
  const { ventas, totalCentavos, mediaCentavos, gananciaCentavos } = vendido;
  const comparacion = comparacionSemanal(resumen);
  const cuantas = `${formatearNumero(ventas, 0)} ${ventas === 1 ? 'venta' : 'ventas'}`;
  return [
    `*Resumen de la semana del ${diaYMes(desde)} al ${diaYMes(hasta)}*${comercio && ` - ${comercio}`}`,
    '',
    `Vendido: ${enPesos(totalCentavos)} en ${cuantas}${comparacion ? ` (${comparacion.texto})` : ''}.`,
    ...(ventas > 0 ? [`Ticket promedio: ${enPesos(mediaCentavos)}.`] : []),
    ...(gananciaCentavos === null ? [] : [`Ganancia: ${enPesos(gananciaCentavos)}.`]),
    ...bloque(
      'Lo que más ganancia dejó',
      masGanancia.map((a, i) => `${i + 1}. ${a.nombre}: ${enPesos(a.gananciaCentavos)}`),
    ),
    ...bloque(
      'Dejaron de comprar',
      dejaron?.clientes.map(
        (c) => `- ${c.nombre} (última compra el ${diaYMes(fechaLocalISO(new Date(c.ultima)))})`,
      ),
      dejaron?.total,
    ),
    ...bloque(
      'Para reponer',
      reponer?.articulos.map((a) => `- ${a.nombre} (quedan ${cantidad(a.stock, a.unidad)})`),
      reponer?.total,
    ),
  ].join('\n');
}

/**
 * An absent block arrives as two undefined arguments, so the defaults make the total 0 and nothing
 * is printed. With 5 lines and a total of 12 it closes with "y 7 más."
 */
function bloque(titulo: string, lineas: readonly string[] = [], total = lineas.length): string[] {
  if (total === 0) return [];
  return [
    '',
    `*${titulo}*`,
    ...lineas,
    ...(total > lineas.length ? [`y ${total - lineas.length} más.`] : []),
  ];
}

/**
 * Pieces are shown whole and without a unit; the rest keep their decimals and name it.
 */
const cantidad = (stock: number, unidad: Unidad) =>
  unidad === 'u' ? formatearNumero(stock, 0) : `${formatearNumero(stock)} ${unidad}`;
