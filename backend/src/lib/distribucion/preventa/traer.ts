import type { Base } from '../../../db/conexion.ts';
import { enviarPreventa } from './enviar.ts';
import { recibirMensajes } from './mensajes.ts';

/**
 * Brings what the phones left at the service, and shows them what came of it. Gives how many of the presellers'
 * messages were loaded; never fails.
 */
export async function traerPedidos(db: Base): Promise<number> {
  const recibido = await recibirMensajes(db);
  if (recibido?.tomados) void enviarPreventa(db, true);
  return recibido?.cargados ?? 0;
}
