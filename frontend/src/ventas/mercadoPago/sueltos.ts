/*
 * Lists the charges that were paid without ending up in a sale this till knows of. The service's
 * answer, refreshed by polling, is filtered against the sale on the counter, the unconfirmed ones,
 * and the ids remembered in `dejados` and `marcadosAMano`.
 */
import type { CobroSuelto } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { type Borrador, esBorrador } from '@/ventas/vender/cuentas/borrador.ts';
import { useSinConfirmar } from '@/ventas/vender/mostrador/sinConfirmar.ts';
import { dejados, marcadosAMano } from './recordados.ts';
import { cobroDe } from './reglas.ts';

/** The service doesn't know of those that are in a sale not yet registered, unless it is on hold. */
export function useSueltos(venta: Borrador, preguntar: boolean): CobroSuelto[] {
  const { data = [] } = useConsulta<CobroSuelto[]>(
    preguntar ? '/mercadopago/cobros-sueltos' : null,
    undefined,
    { cada: 15_000 },
  );
  const enDuda = useSinConfirmar(data.length > 0 && Boolean(puesto.leer()?.sinConfirmar));
  const seFueron = useCelda(dejados);
  // Until the unconfirmed sales are read, a charge inside one of them would look loose, so nothing
  // is reported yet.
  if (enDuda.isLoading) return [];
  const apartadas = (enDuda.data ?? []).map((una) => una.borrador).filter(esBorrador);
  const enUso = [venta, ...apartadas].flatMap(({ pagos }) => pagos.map(cobroDe));
  const deOtraVenta = [...enUso, ...seFueron, ...marcadosAMano.leer()];
  return data.filter(({ id }) => !deOtraVenta.includes(id));
}
