/*
 * Gives past operations a dollar quote: the latest one paid at by the day of `boleto_fecha`, else
 * the first after it, else the one in the settings. Operations without that date stay null.
 */
import type { Migracion } from '../herramientas.ts';

export const m083: Migracion = {
  id: '083-cotizacion-de-la-venta',
  descripcion: 'La venta de una unidad guarda a cuánto estaba el dólar',
  aplicar(db, { existeColumna, agregarColumna }) {
    // Another run would write over the quotes that operations have stored since.
    if (existeColumna('operaciones', 'cotizacion')) return;
    agregarColumna('operaciones', 'cotizacion', 'REAL');
    // What was paid in dollars tells the quotes of then.
    db.exec(`
      WITH cotizadas AS MATERIALIZED (
        SELECT strftime('%Y-%m-%d', fecha, 'localtime') AS dia, fecha, cotizacion FROM cobros WHERE cotizacion > 0
      )
      UPDATE operaciones SET cotizacion = COALESCE(
        (SELECT cotizacion FROM cotizadas WHERE dia <= boleto_fecha ORDER BY fecha DESC LIMIT 1),
        (SELECT cotizacion FROM cotizadas WHERE dia > boleto_fecha ORDER BY fecha LIMIT 1),
        (SELECT valor ->> '$.valor' FROM ajustes WHERE clave = 'rodados_cotizacion'))
      WHERE boleto_fecha IS NOT NULL`);
  },
};
