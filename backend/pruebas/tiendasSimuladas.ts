/** The stores' side of the simulated online service: their owner's consent, their listings, their buyers. */
import type { Base } from '#servidor/db/conexion.ts';
import { conectarTienda, refrescarEstado } from '#servidor/lib/enLinea/tiendas/cuentas.ts';
import { type Publicacion, TIENDAS, type Tienda } from '#shared/tiendas.ts';
import { servicioSimulado, tocar } from './servicioSimulado.ts';

export type TiendasSimuladas = Awaited<ReturnType<typeof conectarTiendas>>;

export async function conectarTiendas(db: Base) {
  const servicio = await servicioSimulado(db);
  // Each connection gives an address for the board. The last one is kept, and every later call to
  // the board goes through it.
  let tablero = '';
  for (const tienda of TIENDAS) {
    ({ url: tablero } = await conectarTienda(db, tienda));
    // Consent must be given for each store before `refrescarEstado` below, which is what brings
    // the result to the shop's side.
    await tocar(tablero, `/cuentas/${tienda}/autorizar`);
  }
  await refrescarEstado(db);
  return {
    servicio,
    /** What the buyers see. */
    vidriera: () => servicio.db.filas<Publicacion & { id: number; tienda: Tienda }>`
      SELECT id, tienda, ext_producto AS extProducto, ext_variante AS extVariante, sku, nombre,
        precio_centavos AS precioCentavos, stock FROM sim_publicaciones ORDER BY id`,
    // Price and stock travel as text, like the fields of a form. Every listing starts with 5
    // units, so a purchase of 2 should be checked against that.
    publicar: (tienda: Tienda, nombre: string, sku: string) =>
      tocar(tablero, `/tiendas/${tienda}/publicaciones`, { nombre, sku, precio: '25000', stock: '5' }),
    comprar: ({ id, tienda }: { id: number; tienda: Tienda }, cantidad = 1) =>
      tocar(tablero, `/publicaciones/${id}/comprar`, { tienda, cantidad: String(cantidad) }),
    cancelar: (numero: string) => tocar(tablero, `/ventas/${numero}/cancelar`),
  };
}
