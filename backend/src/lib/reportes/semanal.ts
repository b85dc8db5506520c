/*
 * Builds the summary of the last whole week, Monday to Sunday in local time: what was sold against
 * the week before and, as far as the reader may see them, the profit, the articles that earned
 * most, the customers who stopped buying and the stock to replenish. Dates are worked out first;
 * then every query runs one after another on the same frozen view. The helpers below each turn one
 * query's result into a block.
 */
import { dentroDe, inicioDiaLocal } from '#shared/formato.ts';
import type { ResumenSemanal } from '#shared/semanal.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { paraReponer } from '../catalogo/productos/lista.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import type { Periodo } from '../nucleo/respiro.ts';
import {
  type ArticuloVendido,
  articulosVendidos,
  costoVendido,
  dejaronDeComprar,
  gananciaDe,
  sinCostoDe,
  type TotalesVendidos,
  totalesVendidos,
} from '../ventas/sumas.ts';

/** Which of the optional blocks the reader may see. */
interface PermisosSemanal {
  /**
   * Guards both the profit and the list of articles that left most.
   */
  reportes: boolean;
  clientes: boolean;
  productos: boolean;
}

/** At 00:00 of the PC's time. */
export function lunesSemanaPasada(ahora = new Date()): Date {
  // getDay has Sunday as 0; the shift makes Monday 0 and Sunday 6, so a Sunday still belongs to
  // the week that began six days earlier.
  const desdeElLunes = (ahora.getDay() + 6) % 7;
  return new Date(inicioDiaLocal(dentroDe(-desdeElLunes - 7, ahora)));
}

/** The last whole week against the one before, read in turns and all of one moment. */
export function resumenSemanal(viva: Base, ve: PermisosSemanal, ahora = new Date()): Promise<ResumenSemanal> {
  const lunes = lunesSemanaPasada(ahora);
  // The end is the start of the day after the last one, so neighbouring periods share an edge
  // without sharing a sale.
  const dias = (de: number, a: number): Periodo => ({
    desde: inicioDiaLocal(dentroDe(de, lunes)),
    hasta: inicioDiaLocal(dentroDe(a, lunes)),
  });
  const semana = dias(0, 7);
  // Everything inside has to read through db: a query on viva would see sales booked between two
  // awaits, and the blocks would disagree.
  return enUnMomento(viva, async (db) => {
    const vendido = await totalesVendidos(db, semana);
    const anterior = await totalesVendidos(db, dias(-7, 0));
    return {
      desde: dentroDe(0, lunes),
      hasta: dentroDe(6, lunes),
      vendido: {
        ventas: vendido.ventas,
        totalCentavos: vendido.totalCentavos,
        mediaCentavos: vendido.promedioCentavos,
        gananciaCentavos: null,
        ...(ve.reportes && (await ganancia(db, semana, vendido))),
      },
      anterior: { ventas: anterior.ventas, totalCentavos: anterior.totalCentavos },
      ...(ve.reportes && { masGanancia: await masGanancia(db, semana) }),
      ...(ve.clientes && { dejaron: await dejaron(db, dias(-28, 0)) }),
      ...(ve.productos && { reponer: await reponer(db) }),
    };
  });
}

/** The report's own figures, unless under 80 % of what was sold has a known cost: they would flatter. */
async function ganancia(db: Base, semana: Periodo, vendido: TotalesVendidos) {
  const costo = await costoVendido(db, semana);
  const { renglonesCentavos, conCostoCentavos } = costo;
  // Multiplying both sides avoids a division, and a week without lines counts as unknown. For
  // example, 7900 of 10,000 fails and 8000 passes.
  const seConoce = renglonesCentavos > 0 && conCostoCentavos * 100 >= renglonesCentavos * 80;
  // When the cost is not known well enough this is false, which spreads to nothing and leaves the
  // caller's null in place.
  return seConoce && { gananciaCentavos: gananciaDe(vendido, costo), sinCostoCentavos: sinCostoDe(costo) };
}

async function masGanancia(db: Base, semana: Periodo) {
  const mejores = await articulosVendidos(db, semana, (sumas) =>
    sumas
      .filter((a) => loQueDejo(a) > 0)
      .sort(porGanancia)
      .slice(0, 3),
  );
  // Sorted again here, so the result does not depend on the order in which the trimmed sums come
  // back.
  return mejores.sort(porGanancia).map((a) => ({ nombre: a.nombre, gananciaCentavos: loQueDejo(a) }));
}

type Suma = Pick<ArticuloVendido, 'varianteId' | 'conCostoCentavos' | 'costo'>;

/** Without goods that were sold before their cost was known, which would look like all profit. */
const loQueDejo = ({ conCostoCentavos, costo }: Suma) => entero(conCostoCentavos - costo);

/**
 * Equal profits fall back on the variant id, so that the same data gives the same order.
 */
const porGanancia = (a: Suma, b: Suma) => loQueDejo(b) - loQueDejo(a) || a.varianteId - b.varianteId;

const EN_LA_LISTA = 5;

async function dejaron(db: Base, compraban: Periodo) {
  // The total counts everybody, before the list is cut, so the message can say how many more there
  // are.
  const todos = await dejaronDeComprar(db, compraban);
  const clientes = todos.slice(0, EN_LA_LISTA).map(({ nombre, ultima }) => ({ nombre, ultima }));
  return { total: todos.length, clientes };
}

async function reponer(db: Base) {
  const { total, productos } = await paraReponer(db, EN_LA_LISTA);
  return { total, articulos: productos.map(({ nombre, stock, unidad }) => ({ nombre, stock, unidad })) };
}
