import { useEffect, useState } from 'react';
import { estaEmpezada } from '@/ventas/vender/cuentas/borrador.ts';
import { tareas } from '@/ventas/vender/mostrador/cola.ts';
import { borrador } from '@/ventas/vender/mostrador/estado.ts';

/** Long enough to read the change and hand it over. */
const CALMA_MS = 30_000;

/**
 * For what takes the screen: a PIN to choose, the tour. Once somebody works without it, because the main PC was out of
 * reach or the owner has only now given them another PIN, it waits until no sale is being made and nobody has touched
 * anything for a while.
 */
export function useHastaLaCalma(trabaja: boolean): boolean {
  const [sinCalma, setSinCalma] = useState(trabaja);
  useEffect(() => {
    if (trabaja) setSinCalma(true);
    if (trabaja || !sinCalma) return;
    let reloj: ReturnType<typeof setTimeout>;
    const esperar = () => {
      clearTimeout(reloj);
      reloj = setTimeout(() => (estaVendiendo() ? esperar() : setSinCalma(false)), CALMA_MS);
    };
    esperar();
    const toques = ['keydown', 'pointerdown'] as const;
    for (const toque of toques) window.addEventListener(toque, esperar, { capture: true });
    return () => {
      clearTimeout(reloj);
      for (const toque of toques) window.removeEventListener(toque, esperar, { capture: true });
    };
  }, [trabaja, sinCalma]);
  return trabaja || sinCalma;
}

const estaVendiendo = () => estaEmpezada(borrador.leer()) || tareas.leer().length > 0;
