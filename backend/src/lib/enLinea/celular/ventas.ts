/*
 * Shapes the shared sales sums for a phone: the totals with their profit, the best sellers and the
 * sales by person. Each function takes a period and runs its own queries, so the caller decides
 * which days are compared.
 */
import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import type { Periodo } from '../../nucleo/respiro.ts';
import {
  articulosVendidos,
  costoVendido,
  gananciaDe,
  sinCostoDe,
  totalesVendidos,
  vendidoPorPersona,
} from '../../ventas/sumas.ts';

/** The sales of a period as a phone shows them. The figures are the reports' own. */

export async function totales(db: Base, periodo: Periodo) {
  const vendido = await totalesVendidos(db, periodo);
  const costo = await costoVendido(db, periodo);
  return {
    ventas: vendido.ventas,
    totalCentavos: vendido.totalCentavos,
    mediaCentavos: vendido.promedioCentavos,
    gananciaCentavos: gananciaDe(vendido, costo),
    sinCostoCentavos: sinCostoDe(costo),
  };
}

/**
 * Ranked by quantity, then by amount: three packets for 3000 come before half a kilo for 4500. The
 * cut to ten must follow the sort.
 */
export async function masVendidos(db: Base, periodo: Periodo) {
  return (await articulosVendidos(db, periodo))
    .map(({ nombre, unidad, cantidad, totalCentavos }) => ({
      nombre,
      unidad,
      cantidad: redondear(cantidad),
      totalCentavos,
    }))
    .sort((a, b) => b.cantidad - a.cantidad || b.totalCentavos - a.totalCentavos)
    .slice(0, 10);
}

/**
 * Keeps the order in which `vendidoPorPersona` gives them and cuts it at fifteen.
 */
export async function porVendedor(db: Base, periodo: Periodo) {
  return (await vendidoPorPersona(db, periodo)).slice(0, 15);
}
