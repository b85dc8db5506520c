import { useEffect, useState } from 'react';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { estaEmpezada } from '@/ventas/vender/cuentas/borrador.ts';
import { tareas } from '@/ventas/vender/mostrador/cola.ts';
import { borrador } from '@/ventas/vender/mostrador/estado.ts';

/** Long enough to read the change and hand it over. */
const CALMA_MS = 30_000;

/**
 * Without the main PC a person sells before they have chosen their PIN or seen the tour. When the line returns, those
 * wait on until no sale is being made and nobody has touched anything for a while.
 */
export function useSinPrincipalNiCalma(): boolean {
  const sinPrincipal = useCelda(sinConexion);
  const [sinCalma, setSinCalma] = useState(sinPrincipal);
  useEffect(() => {
    if (sinPrincipal) setSinCalma(true);
    if (sinPrincipal || !sinCalma) return;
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
  }, [sinPrincipal, sinCalma]);
  return sinPrincipal || sinCalma;
}

const estaVendiendo = () => estaEmpezada(borrador.leer()) || tareas.leer().length > 0;
