import { haceDias } from '#shared/formato.ts';
import { sinConfirmar } from '#shared/mercadoPago.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { FalloDeTercero } from '../terceros.ts';
import { consultarCobroMp } from './cobros.ts';

/** A till asks about its charge every second or two. */
const NADIE_PREGUNTA_MS = 60_000;

/** A till that lost its power, or its page, may not remember the charge that the customer went on to pay. */
export function programarCobrosAbiertos(db: Base): () => void {
  const arranque = Date.now();
  const horario = { nombre: 'la revisión de los cobros abiertos', primeraMs: 5000, cadaMs: 60_000 };
  return programarEnLinea(db, horario, () => revisarCobrosAbiertos(db, arranque));
}

/** What was paid is from then on a loose payment of its till. Of those from before the start it asks at once. */
export async function revisarCobrosAbiertos(db: Base, arranque = 0): Promise<void> {
  const callados = new Date(Math.max(Date.now() - NADIE_PREGUNTA_MS, arranque)).toISOString();
  const recientes = filas<{ id: number; estado: string }>(
    db,
    sql`SELECT id, estado FROM mp_cobros
        WHERE creado >= ${haceDias(7)} AND actualizado < ${callados} AND venta_id IS NULL ORDER BY id DESC`,
  );
  const abiertos = recientes.filter(({ estado }) => sinConfirmar(estado)).slice(0, 20);
  await Promise.all(abiertos.map(({ id }) => consultarCobroMp(db, id, true).catch(hastaLaProxima)));
}

function hastaLaProxima(error: unknown): void {
  if (!(error instanceof FalloDeTercero)) throw error;
}
