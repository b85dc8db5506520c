/** What a restore must not take back: the service hands no order over twice, and the stores go on showing today. */
import type { Base } from '../../../db/conexion.ts';
import { columna, ejecutar, filas, sql } from '../../../db/sql.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { deCorrido } from '../../nucleo/trabajo.ts';
import { leerCodigos } from './publicaciones.ts';
import { guardarVentaTienda } from './traer.ts';
import { obtenerVentaOnline } from './ventas.ts';

const SIN_DESPACHAR = sql`ventas_online WHERE estado IN ('nueva', 'preparada')`;

/** The orders that are still to leave and the stores' own cancellations, as the service told them. */
export function avisosVigentes(viva: Base, copia: Base): Campos[] {
  const abiertas = columna<number>(viva, sql`SELECT id FROM ${SIN_DESPACHAR} ORDER BY id`);
  const abiertasEnLaCopia = columna<string>(copia, sql`SELECT tienda || ' ' || ext_id FROM ${SIN_DESPACHAR}`);
  const alguien = (hizo: string) =>
    sql`EXISTS (SELECT 1 FROM auditoria WHERE entidad = 'tiendas_online' AND entidad_id = o.id AND descripcion LIKE ${`${hizo} %`})`;
  // A cancellation made here is the shop's doing, which the restore undoes like any other.
  const canceladas = filas<Campos>(
    viva,
    sql`SELECT tienda, ext_id AS extId, 'cancelada' AS estado FROM ventas_online o
        WHERE cancelada_en_tienda = 1
          OR (tienda || ' ' || ext_id IN (SELECT value FROM json_each(${JSON.stringify(abiertasEnLaCopia)}))
              AND ((estado = 'cancelada' AND NOT ${alguien('Canceló')})
                   OR (estado = 'despachada' AND ${alguien('Revisó')})))`,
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
