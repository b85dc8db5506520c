import { formatearDinero } from '#shared/formato.ts';
import { type CobroMp, sinConfirmar } from '#shared/mercadoPago.ts';
import { api, comoRechazo } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { avisados, marcadosAMano, sinTerminar } from './recordados.ts';

/** The customer may still pay a charge that stays open: one that is left behind is cancelled, however long it takes. */

/** How long a cashier waits to hear whether the customer was quicker. */
const PACIENCIA_MS = 3000;

/** About a quarter of an hour, by when a charge has lapsed. */
const INTENTOS = 90;

export const pausa = (ms: number) => new Promise<void>((listo) => setTimeout(listo, ms));

export const conPaciencia = <T>(respuesta: Promise<T>) => Promise.race([respuesta, pausa(PACIENCIA_MS)]);

export const darPorTerminado = (id: number) =>
  sinTerminar.poner(sinTerminar.leer().filter((otro) => otro !== id));

const cancelando = new Set<number>();

/** Gives the charge as it ended; undefined when that couldn't be learnt. */
export async function insistirEnCancelar(id: number): Promise<CobroMp | undefined> {
  cancelando.add(id);
  try {
    for (let intento = 0; intento < INTENTOS; intento++) {
      try {
        const cobro = await api.post<CobroMp>(`/mercadopago/cobros/${id}/cancelar`);
        if (!sinConfirmar(cobro.estado)) return cobro;
      } catch (error) {
        // It is newer than the copy that was restored.
        if (comoRechazo(error).estado === 404) break;
      }
      await pausa(intento < 3 ? 1500 : 10_000);
    }
    return undefined;
  } finally {
    cancelando.delete(id);
    darPorTerminado(id);
  }
}

/** One that nobody follows any more: the page was reloaded, or the program died, before it ended. */
export async function cancelarOlvidado(id: number): Promise<void> {
  if (cancelando.has(id) || !sinTerminar.leer().includes(id)) return;
  const final = insistirEnCancelar(id);
  if (marcadosAMano.leer().includes(id)) return;
  if (!(await conPaciencia(final))) avisarSinCancelar();
  const cobro = await final;
  if (cobro?.estado === 'pagado') avisarSuelto(cobro);
}

export function avisarSinCancelar(): void {
  avisar('Puede haber quedado abierto un cobro de Mercado Pago.', {
    detalle: 'Antes de cobrar de nuevo, fijate en el celular del comercio que el cliente no lo haya pagado.',
    falla: true,
  });
}

export function avisarSuelto({
  id,
  tipo,
  importeCentavos,
}: Pick<CobroMp, 'id' | 'tipo' | 'importeCentavos'>): void {
  if (avisados.leer().includes(id)) return;
  avisados.poner([...avisados.leer().slice(-20), id]);
  avisar(`Entró un pago de ${formatearDinero(importeCentavos)} por Mercado Pago que quedó sin venta.`, {
    detalle: `No lo cobres de nuevo: cargá la venta, tocá «Cobrar» y elegí ${tipo === 'qr' ? 'QR' : 'la tarjeta'}. Ahí se ofrece.`,
    falla: true,
  });
  refrescar();
}
