/*
 * Counts the open work orders for the home screen. One query brings them all and the counters are
 * filtered from that list in memory, so they agree with each other. They overlap: an order in the
 * workshop can also be delayed and have its inspection today. Service reminders and inspections
 * stay at 0 unless their function is on.
 */
import { dentroDe } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { ESTADOS_ABIERTOS, type EstadoOrden, estaDemorada } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, lista, sql } from '../../../db/sql.ts';
import { avisosService } from '../service.ts';

interface ResumenTaller {
  enTaller: number;
  paraRetirar: number;
  faltaAprobar: number;
  esperando: number;
  demoradas: number;
  servicePorAvisar: number;
  inspeccionesHoy: number;
}

/** The workshop's counters on the home screen. */
export async function resumenTaller(db: Base, funciones: ReadonlySet<Funcion>): Promise<ResumenTaller> {
  // Asks for 7 days instead of the default of `avisosService`, and skips that reading without the
  // function.
  const avisos = funciones.has('aviso_service') ? await avisosService(db, 7) : [];
  const hoy = dentroDe(0);
  const abiertas = filas<{ estado: EstadoOrden; prometido: string | null; inspeccion: string | null }>(
    db,
    sql`SELECT estado, prometido, inspeccion FROM ordenes_trabajo
        WHERE estado IN (${lista(ESTADOS_ABIERTOS)}) AND activo = 1`,
  );
  const en = (estado: EstadoOrden) => abiertas.filter((o) => o.estado === estado).length;
  return {
    enTaller: en('en_taller'),
    paraRetirar: en('terminada'),
    faltaAprobar: en('presupuesto'),
    esperando: en('esperando'),
    demoradas: abiertas.filter((o) => estaDemorada(o, hoy)).length,
    servicePorAvisar: avisos.filter((a) => !a.avisado).length,
    inspeccionesHoy: funciones.has('siniestros') ? abiertas.filter((o) => o.inspeccion === hoy).length : 0,
  };
}
