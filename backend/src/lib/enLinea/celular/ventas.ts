import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { sql } from '../../../db/sql.ts';
import type { Periodo } from '../../nucleo/respiro.ts';
import {
  articulosVendidos,
  contadas,
  costoVendido,
  gananciaDe,
  IMPORTE,
  QUIEN_VENDIO,
  sumarPorTramos,
  totalesVendidos,
} from '../../ventas/sumas.ts';

/** The sales of a period as a phone shows them. The figures are the reports' own. */

export async function totales(db: Base, periodo: Periodo) {
  const vendido = await totalesVendidos(db, periodo);
  return {
    ventas: vendido.ventas,
    totalCentavos: vendido.totalCentavos,
    mediaCentavos: vendido.promedioCentavos,
    gananciaCentavos: gananciaDe(vendido, await costoVendido(db, periodo)),
  };
}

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

export async function porVendedor(db: Base, periodo: Periodo) {
  const todos = await sumarPorTramos<{
    id: number | null;
    nombre: string;
    ventas: number;
    totalCentavos: number;
  }>(
    db,
    periodo,
    (tramo) => sql`SELECT u.id, COALESCE(u.nombre, 'AUTOMÁTICO') AS nombre, COUNT(*) AS ventas,
                          TOTAL(${IMPORTE}) AS totalCentavos
                   FROM ventas v LEFT JOIN usuarios u ON u.id = ${QUIEN_VENDIO}
                   WHERE ${contadas(tramo)} GROUP BY u.id`,
    { por: ({ id }) => id, sumar: ['ventas', 'totalCentavos'] },
  );
  return todos
    .sort((a, b) => b.totalCentavos - a.totalCentavos)
    .slice(0, 15)
    .map(({ id: _, ...vendedor }) => vendedor);
}
