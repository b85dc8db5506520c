/** What a restore must not take back: the service hands no order over twice, and the stores go on showing today. */
import type { Base } from '../../../db/conexion.ts';
import { columna, ejecutar, filas, sql } from '../../../db/sql.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { leerCodigos } from './publicaciones.ts';
import { guardarVentaTienda } from './traer.ts';
import { obtenerVentaOnline } from './ventas.ts';

/** The orders that are still to leave and the stores' own cancellations, as the service told them. */
export function avisosVigentes(viva: Base): Campos[] {
  const abiertas = columna<number>(
    viva,
    sql`SELECT id FROM ventas_online WHERE estado IN ('nueva', 'preparada') ORDER BY id`,
  );
  // One that was cancelled here is the shop's doing, which the restore undoes like any other.
  const canceladas = filas<Campos>(
    viva,
    sql`SELECT tienda, ext_id AS extId, 'cancelada' AS estado FROM ventas_online o
        WHERE cancelada_en_tienda = 1 OR (estado = 'cancelada' AND NOT EXISTS (
          SELECT 1 FROM auditoria
          WHERE entidad = 'tiendas_online' AND entidad_id = o.id AND descripcion LIKE 'Canceló %'))`,
  );
  return [...abiertas.map((id) => comoLlego(viva, id)), ...canceladas];
}

function comoLlego(viva: Base, id: number): Campos {
  const venta = obtenerVentaOnline(viva, id);
  return {
    ...venta,
    estado: 'pagada',
    comprador: { ...venta, nombre: venta.comprador },
    envio: { tipo: venta.envio, direccion: venta.direccion },
    items: filas(
      viva,
      sql`SELECT ext_producto AS extProducto, ext_variante AS extVariante, sku, nombre_tienda AS nombre, cantidad,
                 precio_centavos AS precioCentavos
          FROM ventas_online_items WHERE venta_online_id = ${id} ORDER BY id`,
    ),
  };
}

/** Their lines are matched anew, since the copy's articles may have other ids. */
export function repetirAvisos(copia: Base, avisos: readonly Campos[]): void {
  if (avisos.length === 0) return;
  const codigos = deCorrido(leerCodigos(copia));
  for (const venta of avisos) guardarVentaTienda(copia, venta, codigos);
}

/** The next sync then sends every listing. */
export function olvidarLoMandado(copia: Base): void {
  ejecutar(copia, sql`UPDATE tienda_publicaciones SET ultimo_stock = NULL, ultimo_precio = NULL`);
}
