import type { Base } from '#servidor/db/conexion.ts';
import {
  conectarMercadoPago,
  elegirPointMp,
  estadoMercadoPago,
} from '#servidor/lib/enLinea/mercadoPago/cuenta.ts';
import { tocar } from './servicioSimulado.ts';

export const DIRECCION = { calle: 'Mitre', numero: 'S/N', localidad: 'Río Cuarto', provincia: 'Córdoba' };

/** What the customer does with a charge. false when it was no longer waiting. */
export type Cliente = (cobroId: number, desenlace?: 'pagado' | 'rechazado' | 'vencido') => Promise<boolean>;

/** Links the account of a shop whose online service simulates Mercado Pago, and gives this till a Point. */
export async function conectarMp(db: Base): Promise<Cliente> {
  const { url } = await conectarMercadoPago(db, { direccion: DIRECCION });
  await tocar(url, '/cuentas/mp/autorizar');
  await estadoMercadoPago(db);
  await elegirPointMp(db, { id: 'SIMULADO-1' });
  return (cobroId, desenlace = 'pagado') => tocar(url, `/cobros/${cobroId}/${desenlace}`);
}
