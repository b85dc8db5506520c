import type { Base } from '#servidor/db/conexion.ts';
import { columna, ejecutar, filas, nombre, sql, transaccion } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import type { OpcionesVenta } from '#servidor/lib/ventas/contexto.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { registrarVenta } from '#servidor/lib/ventas/registrar.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Permisos } from '#shared/permisos.ts';
import { AUTOR, TODAS } from './catalogo.ts';

/** A sale of one line, `dias` ago, straight into the tables; a negative quantity came back. */
export function venta(db: Base, varianteId: number, dias: number, cantidad = 1, estado = 'cerrada'): void {
  const fecha = new Date(Date.now() - dias * 86_400_000).toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ventas (numero, fecha, estado, subtotal_centavos, total_centavos)
        SELECT COUNT(*) + 1, ${fecha}, ${estado}, 0, 0 FROM ventas`,
  );
  ejecutar(
    db,
    sql`INSERT INTO venta_items
          (venta_id, variante_id, producto_id, nombre, cantidad, precio_unitario_centavos, total_centavos)
        SELECT ${id}, id, producto_id, '', ${cantidad}, 0, 0 FROM variantes WHERE id = ${varianteId}`,
  );
}

/** Many sales without lines, one at each instant. Their totals and customers repeat, in no order. */
export function ventasEn(db: Base, fechas: readonly string[]): void {
  ejecutar(
    db,
    sql`INSERT INTO ventas (numero, fecha, cliente, subtotal_centavos, total_centavos)
        SELECT (SELECT COUNT(*) FROM ventas) + key + 1, value, json_array(NULL, 'ZOE', 'ÑATO', 'ANA') ->> (key % 4),
               0, key * 37 % 101
        FROM json_each(${JSON.stringify(fechas)})`,
  );
}

export const DUENO: Permisos = { ventas: 'editar', fiado: 'editar', cuenta_corriente: 'editar' };
export const CAJERO: Permisos = { ventas: 'ver' };

/** A sale through the till, by the owner and with every feature on unless said. */
export function vender(
  db: Base,
  entrada: Campos,
  { permisos = DUENO, funciones = TODAS, ...opciones }: OpcionesVenta & Partial<QuienVende> = {},
): Venta {
  return registrarVenta(db, entrada, AUTOR, permisos, funciones, opciones);
}

interface QuienVende {
  permisos: Permisos;
  funciones: ReadonlySet<Funcion>;
}

/** What a sale comes to without surcharges: sells it, looks and takes everything back. */
export function cuantoSale(db: Base, entrada: Campos, opciones: OpcionesVenta = {}): number {
  const soloProbaba = new Error();
  let total = 0;
  try {
    transaccion(db, () => {
      const { totalCentavos, recargoCentavos } = vender(db, entrada, opciones);
      total = totalCentavos - recargoCentavos;
      throw soloProbaba;
    });
  } catch (error) {
    if (error !== soloProbaba) throw error;
  }
  return total;
}

/** What a refusal says and how to go on; fails when there was none. */
export function rechazo(hacer: () => unknown): string {
  try {
    hacer();
  } catch (error) {
    if (!(error instanceof ErrorUsuario)) throw error;
    return [error.message, error.comoSeguir].filter(Boolean).join(' ');
  }
  throw new Error('No lo rechazó');
}

/** Everything that a refused operation must leave as it was. */
export function foto(db: Base): string {
  const tablas = columna<string>(
    db,
    sql`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE '%busqueda%' ORDER BY name`,
  );
  return JSON.stringify(tablas.map((t) => [t, filas(db, sql`SELECT * FROM ${nombre(t)}`)]));
}
