/*
 * Works out the indicators that apply to any business: articles and lines per sale, discounts,
 * annulments, weekdays, profits, concentration and losses. Two queries, one over sales and one
 * over their lines, give the counts for the averages and the two halves of the discounts. The rest
 * comes from the hours sold and from the articles that the caller has already read, which must be
 * those of the same period.
 */
import { redondear } from '#shared/formato.ts';
import { porcentajeDe } from '#shared/reportes.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { sql } from '../../../db/sql.ts';
import { enSuTurno, type Periodo } from '../../nucleo/respiro.ts';
import { contadas, RENGLONES, totalPorTramos } from '../../ventas/sumas.ts';
import {
  type Articulo,
  anuladasDelPeriodo,
  horasVendidas,
  mayores,
  porCategoria,
  porTotal,
  segunElReloj,
  type Vendido,
} from '../desglose.ts';
import { type Perdidas, perdidas } from './perdidas.ts';

export interface Generales {
  /** Those above zero: neither a plain return nor a gift. */
  ventas: number;
  /**
   * Counts only what is sold by the unit, as kilos or metres can't be added to units. Null when
   * there were no sales or none had units.
   */
  articulosPorVenta: number | null;
  renglonesPorVenta: number | null;
  /**
   * Those of the whole sale, those of promotions and those of each line.
   */
  descuentosCentavos: number;
  anuladas: { cantidad: number; totalCentavos: number };
  /** 0 is Sunday. */
  porDiaSemana: (Vendido & { dia: number })[];
  /**
   * Ten at most. Here vendidoCentavos is only the part sold with a known cost, so it can be less
   * than all that was sold of the article.
   */
  masGanancia: Ganancia[];
  /**
   * Twelve at most, over all that the category sold, with or without a cost.
   */
  categorias: Ganancia[];
  /** So many `articulos`, out of those `vendidos`, make 80 % of the sales. */
  concentracion: { articulos: number; vendidos: number } | null;
  perdidas: Perdidas | null;
}

export interface Ganancia {
  nombre: string;
  vendidoCentavos: number;
  gananciaCentavos: number;
  margen: number;
}

export async function generales(
  db: Base,
  periodo: Periodo,
  articulos: readonly Articulo[],
): Promise<Generales> {
  // The filter sits on the count and not on the WHERE, so discounts also take in sales that came
  // to zero.
  const { ventas, descuentos } = await totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT COUNT(*) FILTER (WHERE v.total_centavos > 0) AS ventas,
                          TOTAL(v.descuento_centavos + v.promo_centavos) AS descuentos
                   FROM ventas v WHERE ${contadas(tramo)}`,
    { ventas: 0, descuentos: 0 },
  );
  // Returned lines are left out by their quantity. The counts also ask for a sale above zero, so
  // that they match the `ventas` they are divided by, while discounts don't.
  const renglones = await totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT COUNT(*) FILTER (WHERE v.total_centavos > 0) AS cuantos,
                          TOTAL(i.cantidad) FILTER (WHERE v.total_centavos > 0 AND i.unidad = 'u') AS unidades,
                          TOTAL(i.descuento_centavos) AS descuentos
                   FROM ${RENGLONES} WHERE ${contadas(tramo)} AND i.cantidad > 0`,
    { cuantos: 0, unidades: 0, descuentos: 0 },
  );
  const horas = await horasVendidas(db, periodo);
  return {
    ventas,
    articulosPorVenta: ventas && renglones.unidades ? redondear(renglones.unidades / ventas, 1) : null,
    renglonesPorVenta: ventas ? redondear(renglones.cuantos / ventas, 1) : null,
    descuentosCentavos: descuentos + renglones.descuentos,
    anuladas: await anuladasDelPeriodo(db, periodo),
    porDiaSemana: segunElReloj(horas, (reloj) => reloj.getUTCDay()).map(([dia, v]) => ({ dia, ...v })),
    // Goods that were sold without a cost would look like all profit.
    masGanancia: await enSuTurno(() =>
      mayoresGanancias(
        articulos.map(({ nombre, conCostoCentavos, costo }) => ({
          nombre,
          totalCentavos: conCostoCentavos,
          costo,
        })),
        10,
      ),
    ),
    categorias: await enSuTurno(() => mayoresGanancias(porCategoria(articulos), 12)),
    concentracion: await enSuTurno(() => concentracion(articulos)),
    perdidas: await perdidas(db, periodo),
  };
}

/**
 * The most profitable first. The order uses the exact profit, which is only made whole for
 * showing.
 */
function mayoresGanancias(
  vendidos: readonly Pick<Articulo, 'nombre' | 'totalCentavos' | 'costo'>[],
  cuantos: number,
): Ganancia[] {
  // What sold for nothing, or came back in full, has no margin to speak of, and would leave zero
  // as the divisor.
  const conVentas = vendidos.filter((v) => v.totalCentavos > 0);
  return mayores(conVentas, (v) => v.totalCentavos - v.costo, cuantos).map(
    ({ nombre, totalCentavos, costo }) => ({
      nombre,
      vendidoCentavos: totalCentavos,
      gananciaCentavos: entero(totalCentavos - costo),
      margen: porcentajeDe(totalCentavos - costo, totalCentavos),
    }),
  );
}

function concentracion(articulos: readonly Articulo[]): Generales['concentracion'] {
  const conVentas = articulos.filter((a) => a.totalCentavos > 0);
  // With fewer than ten articles sold, the share of a few says little.
  if (conVentas.length < 10) return null;
  const total = sumarPor(conVentas, porTotal);
  let llevan = 0;
  const elQueCruza = mayores(conVentas, porTotal).findIndex(({ totalCentavos }) => {
    llevan += totalCentavos;
    // The same as reaching 80 %, in whole numbers and without the rounding of 0,8. With ten
    // articles of 50, 20, 10, 5, 5, 2, 2, 2, 2 and 2, the sum runs 50, 70, 80 and stops at the
    // third: 80 * 5 = 400 = 100 * 4. The result is 3 out of 10.
    return llevan * 5 >= total * 4;
  });
  // The index starts at 0, hence the 1. One is always found, since the last article brings the sum
  // up to the total.
  return { articulos: elQueCruza + 1, vendidos: conVentas.length };
}
