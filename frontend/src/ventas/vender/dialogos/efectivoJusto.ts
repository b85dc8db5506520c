import { useRef } from 'react';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { DE_MEMORIA_MS } from '../mostrador/adelantadas.ts';
import { cobrar } from '../mostrador/cobro.tsx';

/** F9 pressed for the sale while a dialog still waits for what it brings to it. What this gives charges it then. */
export function useEfectivoJusto(): () => void {
  const pedido = useRef(Number.NEGATIVE_INFINITY);
  useAtajos({ F9: () => void (pedido.current = performance.now()) }, { siempre: true });
  return () => {
    if (performance.now() - pedido.current <= DE_MEMORIA_MS) cobrar({ justo: true });
  };
}
