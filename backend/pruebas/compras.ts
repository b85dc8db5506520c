/*
 * Gives purchase tests a shop whose helpers act through the real services and read the outcome
 * back. A test creates an article, builds lines with its `renglon`, passes them to `recibir`, and
 * then looks at stock, prices, batches, the supplier's balance or the till. The readers query the
 * database at each call, so they show the state after the latest step.
 */
import { dato, filas, sql } from '#servidor/db/sql.ts';
import { cajaAbierta, cerrarCaja } from '#servidor/lib/caja/caja.ts';
import { resumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import { saldoProveedor } from '#servidor/lib/compras/cuentas.ts';
import { guardarProveedor } from '#servidor/lib/compras/proveedores.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { deshacer, listarActividad } from '#servidor/lib/nucleo/auditoria.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { AUTOR, baseConDueno, producto, unica } from './catalogo.ts';

/** A shop with one supplier, Distribuidora Sur, and what its tests look at. */
export function tiendaQueCompra(db = baseConDueno()) {
  const sur = guardarProveedor(db, null, { nombre: 'Distribuidora Sur' }, AUTOR);
  // A function, so that the newest entry is read anew each time.
  const ultimo = () => listarActividad(db, 1)[0];
  return {
    db,
    sur,
    /** A product that costs $ 10 and sells at $ 15 unless said. */
    articulo(nombre: string, datos: DatosProducto = {}) {
      const ficha = producto(db, nombre, { costoCentavos: 1000, precioCentavos: 1500, ...datos });
      const varianteId = unica(ficha);
      return {
        id: ficha.id,
        varianteId,
        // The arguments are `unknown` so that a test can also send values of the wrong type.
        renglon: (cantidad: unknown, costoCentavos?: unknown, vencimiento?: unknown) => ({
          varianteId,
          cantidad,
          costoCentavos,
          vencimiento,
        }),
        stock: () => leerStock(db, varianteId),
        /** Its cost and its price. */
        precios: () =>
          JSON.parse(
            dato<string>(
              db,
              sql`SELECT json_array(costo_centavos, precio_centavos) FROM productos WHERE id = ${ficha.id}`,
            ) ?? '',
          ),
      };
    },
    // `datos` comes last, so it can replace even the supplier or the lines.
    recibir: (renglones: unknown, datos: Campos = {}) =>
      recibirCompra(db, { proveedorId: sur, renglones, ...datos }, AUTOR),
    saldo: () => saldoProveedor(db, sur),
    // Each batch becomes a plain array in the order of the SELECT, such as [5, '2030-01-31', 12];
    // changing the columns changes what tests compare. Used-up batches are left out.
    lotes: () =>
      filas<{ variante_id: number; vencimiento: string; cantidad: number }>(
        db,
        sql`SELECT variante_id, vencimiento, cantidad FROM lotes WHERE cantidad <> 0 ORDER BY id`,
      ).map(Object.values),
    /** What the open shift should hold. */
    enCaja() {
      // With no open shift the answer is 0, the same as for an empty till.
      const abierta = cajaAbierta(db);
      return abierta ? resumenCaja(db, abierta.id).efectivoEsperadoCentavos : 0;
    },
    cerrarLaCaja: () => cerrarCaja(db, { contadoCentavos: 0 }, AUTOR),
    // The id to hand to `deshacer`; 0 if nothing has been logged.
    ultimoCambio: () => ultimo()?.id ?? 0,
    ultimaActividad: () => ultimo()?.descripcion,
    deshacer: (cambioId: number) => deshacer(db, cambioId, AUTOR).descripcion,
  };
}
