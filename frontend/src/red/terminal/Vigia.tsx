import { useEffect } from 'react';
import { useCelda } from '@/nucleo/celda.ts';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { notarPuesto, puesto } from '@/nucleo/puesto/estado.ts';

const Franja = diferido(() => import('./Franja.tsx'));

const CADA_MS = 1000;

/** Follows a register's link. Any other PC is asked once, and loads nothing more of it. */
export function Vigia() {
  const esCaja = useCelda(puesto) !== null;
  useEffect(() => {
    const reloj = setInterval(mirar, CADA_MS);
    // Not through `api`: this answer comes from in front of the database, and knows nothing of a restore.
    async function mirar(): Promise<void> {
      try {
        const respuesta = await fetch('/api/caja-conectada', { cache: 'no-store' });
        if (respuesta.ok) notarPuesto(await respuesta.json());
        if (!esCaja) clearInterval(reloj);
      } catch {
        // The frame tells of a service that doesn't answer.
      }
    }
    mirar();
    return () => clearInterval(reloj);
  }, [esCaja]);
  return esCaja && <Franja />;
}
