/*
 * Lets customers pay off what they bought on credit, at about six payments for every ten such
 * sales, each by a random customer who still owes.
 */
import { filas, sql } from '#servidor/db/sql.ts';
import { registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import type { Ala } from '../ala.ts';
import type { Tienda } from '../tienda.ts';

export const CLIENTES: Ala = {
  sucesos: [{ hacer: cobrarDeuda, porFiado: 0.6 }],
};

/** All of it, or a round part. */
function cobrarDeuda({ azar, db, funciones, dueno }: Tienda): void {
  const deudores = filas<{ id: number; saldo: number }>(
    db,
    sql`SELECT cliente_id AS id, SUM(importe_centavos) AS saldo FROM cuenta_movimientos
        WHERE activo = 1 GROUP BY cliente_id HAVING saldo > 0`,
  );
  if (deudores.length === 0) return;
  const { id, saldo } = azar.elegir(deudores);
  // Rounds up to whole thousands of pesos: half of 730,000 centavos becomes 400,000. The minimum
  // below stops a small debt from being overpaid.
  const parte = Math.ceil((saldo * azar.elegir([0.3, 0.5, 1, 1])) / 100_000) * 100_000;
  const medio = azar.elegir(['efectivo', 'efectivo', 'transferencia']);
  const importeCentavos = Math.min(saldo, parte);
  registrarPagoCliente(db, funciones, id, { medio, importeCentavos }, dueno.id);
}
