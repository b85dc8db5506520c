import { columna, sql } from '#servidor/db/sql.ts';
import { darCalco } from '#servidor/lib/enLinea/calcos/calco.ts';
import { haceDias } from '#shared/formato.ts';
import type { Ala } from '../ala.ts';
import { quienPuede, type Tienda } from '../tienda.ts';

/** An example needs no online service: the pages of its decals go up once it is opened with one. */
export const CALCOS: Ala = {
  sucesos: [{ hacer: pegarUnCalco, porDia: 2, si: 'calco_vehiculo' }],
};

function pegarUnCalco(t: Tienda): void {
  const entregados = columna<number>(
    t.db,
    sql`SELECT v.id FROM ordenes_trabajo o JOIN vehiculos v ON v.id = o.vehiculo_id
        WHERE o.estado = 'entregada' AND o.entregado >= ${haceDias(0.5)} AND v.activo = 1 ORDER BY o.id`,
  );
  if (entregados.length > 0) darCalco(t.db, t.azar.elegir(entregados), quienPuede(t, 'clientes').id);
}
