import type { Base } from '../../db/conexion.ts';
import { columna, dato, sql } from '../../db/sql.ts';
import { deAUna } from '../nucleo/deAUna.ts';
import { programarPeriodico } from '../nucleo/periodico.ts';
import { registro } from '../nucleo/registro.ts';
import { crearRespiro } from '../nucleo/respiro.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { servicio } from './conexion.ts';
import { faltaParaFacturar, leerConfigArca } from './configuracion.ts';
import { ambientePropio, emitir, PAUSA_MAXIMA_MIN } from './emitir.ts';
import { filasDonde, NUNCA, retener } from './tabla.ts';
import { ErrorConexionArca } from './tipos.ts';

/** Vouchers go to the agency one by one, in passes of which there is never more than one. Nobody who sells waits for it. */

export interface Pasada {
  autorizadas: number;
  pendientes: number;
}

/** Only the service's own database sends by itself: an example's or a register's copy never does. */
const estados = new WeakMap<Base, 'en marcha' | 'detenida'>();

/** Stopping waits for nothing: the next start asks what became of a request that was on its way. */
export function programarFacturacion(db: Base): () => void {
  estados.set(db, 'en marcha');
  const detener = programarPeriodico(db, { nombre: 'el envío de las facturas', cadaMs: 60_000 }, () =>
    procesarPendientes(db),
  );
  return () => {
    estados.set(db, 'detenida');
    detener();
  };
}

/** Asks for a pass, which begins once the transaction in course is over. */
export function avisarNuevaFactura(db: Base): void {
  if (estados.get(db) !== 'en marcha') return;
  procesarPendientes(db, true).catch((error) => registro.error('Falló el envío de las facturas', error));
}

/** Forced, it sees the vouchers as they are now: the pass that is running chose its own before. */
export const procesarPendientes = deAUna(async (db): Promise<Pasada> => {
  const mismaBase = vigilarBase(db);
  const sigue = () => estados.get(db) !== 'detenida' && mismaBase();
  const autorizadas = sigue() && faltaParaFacturar(db).length === 0 ? await enviarTodos(db, sigue) : 0;
  return { autorizadas, pendientes: mismaBase() ? contarPendientes(db) : 0 };
});

/** Test vouchers that wait for an environment which the shop has left are nobody's worry. */
export function contarPendientes(db: Base, cuales = sql`TRUE`): number {
  const { ambiente } = leerConfigArca(db);
  const todos =
    dato<number>(db, sql`SELECT COUNT(*) FROM comprobantes c WHERE c.estado = 'pendiente' AND ${cuales}`) ??
    0;
  const deOtraPrueba = filasDonde(
    db,
    sql`c.estado = 'pendiente' AND c.ambiente NOT IN ('produccion', ${ambiente})
        AND COALESCE(c.numero_intentado, c.asociado_id) IS NOT NULL AND ${cuales}`,
  ).filter((c) => ambientePropio(db, c) === c.ambiente);
  return todos - deOtraPrueba.length;
}

/**
 * For a database that comes from a backup, before it is put to use; any connection to it will do. What was pending or
 * rejected then may have been authorised since, so none of it is sent until somebody retries it. Gives how many wait.
 */
export function retenerPendientes(db: Base): number {
  return retener(db, sql`estado IN ('pendiente', 'rechazado') AND proximo_intento IS NOT ${NUNCA}`);
}

async function enviarTodos(db: Base, sigue: () => boolean): Promise<number> {
  const { ambiente } = leerConfigArca(db);
  const arca = servicio(db);
  const respirar = crearRespiro();
  const ahora = Date.now();
  // A pause that ends later than any could was noted by a clock that ran ahead.
  const limite = new Date(ahora + PAUSA_MAXIMA_MIN * 60_000).toISOString();
  const ids = columna<number>(
    db,
    sql`SELECT id FROM comprobantes
        WHERE estado = 'pendiente' AND proximo_intento IS NOT ${NUNCA}
          AND (COALESCE(proximo_intento, '') <= ${new Date(ahora).toISOString()} OR proximo_intento > ${limite})
        ORDER BY id`,
  );
  let autorizadas = 0;
  try {
    for (const id of ids) {
      if (await emitir(db, arca, { id }, sigue)) autorizadas++;
      await respirar();
      if (!sigue() || leerConfigArca(db).ambiente !== ambiente) break;
    }
  } catch (error) {
    // The voucher says what happened, and the others needn't each wait for a time-out.
    if (!(error instanceof ErrorConexionArca)) throw error;
  }
  return autorizadas;
}
