/*
 * Tops up the example near its end: it asks the same lists and summaries the program uses what is
 * absent, and makes one case of each. Deals are reserved and, where needed, signed through the
 * ordinary functions, so they leave the same records as any other.
 */
import { sql } from '#servidor/db/sql.ts';
import { guardarContrato } from '#servidor/lib/rodados/consignaciones.ts';
import { resumenInteresados } from '#servidor/lib/rodados/interesados.ts';
import { listarOperaciones } from '#servidor/lib/rodados/operaciones/lista.ts';
import { resumenTramites } from '#servidor/lib/rodados/tramites.ts';
import { listarUnidades } from '#servidor/lib/rodados/unidades/lista.ts';
import { dentroDe } from '#shared/formato.ts';
import type { Tienda } from '../../tienda.ts';
import { alguno, faltanDias } from './comun.ts';
import { anotarInteresado, recibirUnidad } from './unidades.ts';
import { firmar, reservar } from './ventas.ts';

/** The last days bring whatever chance left out, so that the home screen has something of each kind. */
export function completarPendientes(t: Tienda): void {
  // This is the opposite of the guard in seguirOperaciones, which has stopped by then and so
  // doesn't move on the deals made here.
  if (faltanDias(t, 4)) return;
  const { db } = t;
  const faltanOperaciones = (filtro: Record<string, string>) =>
    listarOperaciones(db, filtro, false).length === 0;
  // A previous owner may have signed the 08 long before the sale.
  const vender = (diasDel08: number) => {
    // With no suitable unit or client there is no deal, and the step is skipped.
    const operacion = reservar(t);
    if (operacion) firmar(t, operacion, dentroDe(-diasDel08));
  };

  if (faltanOperaciones({ aviso: 'vencida' })) reservar(t, dentroDe(0));
  if (faltanOperaciones({ aviso: 'porVencer' }) || !faltanDias(t, 3)) reservar(t, dentroDe(3));
  // The summary is read again for the next check, since this sale may have changed it.
  if (resumenTramites(db).tramitesVencidos === 0) vender(55);
  if (resumenTramites(db).tramitesPorVencer === 0) vender(34);
  if (faltanOperaciones({ estado: 'boleto' })) vender(0);

  const consignada = alguno(t, sql`unidades WHERE origen = 'consignacion' AND estado = 'disponible'`);
  if (consignada && listarUnidades(db, { aviso: 'consignacion' }, false).length === 0) {
    guardarContrato(db, consignada, { comisionValor: 5, vence: dentroDe(5) }, t.dueno.id);
  }
  if (resumenInteresados(db).coincidenciasNuevas < 2) {
    // The unit goes in first, dated yesterday and so already for sale, for the interested person
    // to be matched with.
    recibirUnidad(t, 1);
    anotarInteresado(t, true);
  }
}
