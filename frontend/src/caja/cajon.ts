import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { leerMembrete } from '@/nucleo/comercio.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';

/** After money changed hands by these methods: opens the drawer if this PC's setting says so. Never fails. */
export async function abrirCajonTras(medios: readonly string[]): Promise<void> {
  if (!escritorio) return;
  try {
    const { cajon, impresora } = (await leerMembrete()).ticket;
    if (cajon === 'siempre' || (cajon === 'efectivo' && medios.includes('efectivo')))
      await abrirCajon(impresora);
  } catch (error) {
    // The money is booked all the same, and the drawer has a key.
    avisarFalla(error);
  }
}

/** The drawer hangs from the ticket printer. */
export async function abrirCajon(impresora: string): Promise<void> {
  const respuesta = await escritorio?.abrirCajon(impresora);
  if (!respuesta?.ok) throw new ErrorApi('No se pudo abrir el cajón.', respuesta?.error);
}
