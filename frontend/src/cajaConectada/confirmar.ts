/*
 * Keeps trying to settle the sales in doubt while the till goes on working. A timer starts passes
 * over the shared list, and each pass posts its sales one by one. A confirmed sale leaves the
 * list; a refused one stays there with its reason, and later passes skip it.
 */
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { api, comoRechazo, noSeGuardo, sinConexion } from '@/api/cliente.ts';
import { refrescar } from '@/api/consultas.ts';
import { esPasajero } from '@/api/insistir.ts';
import { avisar } from '@/componentes/Avisos.tsx';
import { enDuda, yaNoEstaEnDuda } from '@/pantallas/vender/mostrador/enDuda.ts';
import { puede } from '@/sesion/sesion.ts';
import { nombrarVenta } from '@/venta/cuentas.ts';
import { puesto } from './estado.ts';

const REINTENTO_MS = 5000;

/**
 * A pass can outlast the interval; the ticks that fall meanwhile do nothing.
 */
let enCurso = false;

/** Sends the sales in doubt again under their ids, out of the cashier's way, until what it gives is called. */
export function confirmarLasEnDuda(): () => void {
  const reloj = setInterval(pasar, REINTENTO_MS);
  pasar();
  // It stops further passes, but one already running goes on to its end.
  return () => clearInterval(reloj);
}

async function pasar(): Promise<void> {
  if (enCurso || !puede('ventas')) return;
  enCurso = true;
  for (const { venta, rechazo } of enDuda.leer())
    if (!rechazo) await confirmar(venta.id, venta.envio?.cuerpo);
  enCurso = false;
}

async function confirmar(id: string, cuerpo: object | undefined): Promise<void> {
  try {
    const venta = await api.post<Venta>('/ventas', cuerpo, { 'tvl-id-venta': id });
    yaNoEstaEnDuda(id);
    avisar('Se confirmó la venta que había quedado apartada', {
      detalle: `Es la ${nombrarVenta(venta)}, por ${formatearDinero(venta.totalCentavos)}. Su ticket está en Ventas.`,
    });
    refrescar();
  } catch (error) {
    // Only the main PC's own refusal says that it doesn't have the sale.
    const esSuyo = !sinConexion.leer() && !puesto.leer()?.quitada;
    // Whatever leaves here stays unmarked, so the next pass sends it again under the same id.
    if (!esSuyo || esPasajero(error) || !noSeGuardo(error)) return;
    const rechazo = comoRechazo(error).message;
    // Read anew, since the list may have changed during the request.
    enDuda.poner(enDuda.leer().map((una) => (una.venta.id === id ? { ...una, rechazo } : una)));
  }
}
