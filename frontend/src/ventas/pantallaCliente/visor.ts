import { useEffect, useState } from 'react';
import type { Cuenta } from '@/caja/venta/cuentas.ts';

/** What the till tells the customer's display, which is another window and has no sign-in. */

export interface Visor {
  renglones: { clave: number; nombre: string; detalle: string; totalCentavos: number }[];
  /** The line that was touched last. */
  ultimo?: number;
  /** Promotions, discounts, surcharges and what is paid already: what stands between the lines and the total. */
  ajustes: Cuenta[];
  /** Negative when the shop owes it. */
  totalCentavos: number;
  /** What the customer is to pay right now, surcharge included, and how. */
  pagar?: { centavos: number; indicacion: string; qr: string | null };
  /** Once it is charged. */
  cobrada?: { vueltoCentavos: number; puntos: number };
}

/** null while nothing is being sold. */
type Mensaje = { visor: Visor | null } | 'pregunta';

const CANAL = 'tvl-pantalla-cliente';

/** The till's end. It also answers a display that opens in the middle of a sale. */
export function abrirVisor(): (visor: Visor | null) => void {
  const canal = new BroadcastChannel(CANAL);
  let ultimo: Mensaje = { visor: null };
  canal.onmessage = ({ data }: MessageEvent<Mensaje>) => {
    if (data === 'pregunta') canal.postMessage(ultimo);
  };
  return (visor) => {
    ultimo = { visor };
    canal.postMessage(ultimo);
  };
}

/** For a sale that is gone without the till having ended it. */
export function vaciarVisor(): void {
  const canal = new BroadcastChannel(CANAL);
  canal.postMessage({ visor: null } satisfies Mensaje);
  canal.close();
}

/** The display's end. */
export function useVisor(): Visor | null {
  const [visor, setVisor] = useState<Visor | null>(null);
  useEffect(() => {
    const canal = new BroadcastChannel(CANAL);
    canal.onmessage = ({ data }: MessageEvent<Mensaje>) => {
      if (data !== 'pregunta') setVisor(data.visor);
    };
    canal.postMessage('pregunta' satisfies Mensaje);
    return () => canal.close();
  }, []);
  return visor;
}
