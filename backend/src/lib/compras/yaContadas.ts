import { redondear } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, filas, sql } from '../../db/sql.ts';
import { sobraronHacePoco } from '../catalogo/recuentosCerrados.ts';
import { moverStock } from '../catalogo/stock.ts';
import { nombreVariante } from '../catalogo/variantes.ts';
import type { Salida } from '../ventas/salidas.ts';
import { causaDe, entradasDe, type PorLaCompra } from './mercaderia.ts';
import { validarRenglones } from './renglones.ts';

/** Goods that a stock count found on the shelf before their purchase was entered would be there twice. */

export interface YaContada {
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  llegan: number;
  /** How many more the count found. */
  sobraron: number;
}

/** Those that may be: only whoever received them knows. */
export function quizasYaContadas(db: Base, valor: unknown): YaContada[] {
  const llegan = validarRenglones(db, valor, { admiteCero: true }).flatMap((r) => entradasDe(db, r));
  const sobraron = sobraronHacePoco(
    db,
    llegan.map((s) => s.varianteId),
  );
  return Array.from(sobraron, ([varianteId, cuantos]) => {
    const { etiqueta, unidad } = nombreVariante(db, varianteId);
    const suyas = llegan.filter((s) => s.varianteId === varianteId);
    const cantidad = redondear(sumarPor(suyas, (s) => s.cantidad));
    return { varianteId, nombre: etiqueta, unidad, llegan: cantidad, sobraron: cuantos };
  }).filter((y) => y.llegan > 0);
}

/** The purchase explains what the count found: its goods are in the stock already. */
export function descontarYaContadas(db: Base, varianteIds: readonly number[], por: PorLaCompra): void {
  const { referencia, usuarioId } = causaDe('compra', por);
  for (const { varianteId, cantidad } of filas<Salida>(
    db,
    sql`SELECT variante_id AS varianteId, SUM(cantidad) AS cantidad FROM movimientos_stock
        WHERE referencia = ${referencia} AND tipo = 'compra' AND variante_id IN ${conjunto(varianteIds)}
        GROUP BY variante_id`,
  )) {
    const motivo = `${por.motivo}: ya estaba contada`;
    moverStock(db, varianteId, -cantidad, { tipo: 'recuento', motivo, usuarioId, referencia });
  }
}
