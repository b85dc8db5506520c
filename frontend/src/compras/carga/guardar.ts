/*
 * Posts a draft and, on success, empties it and goes to the page of what was saved; on failure the
 * draft stays for another try.
 */
import { useLocation } from 'wouter';
import type { Compra } from '#servidor/lib/compras/ficha.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { noSeGuardo } from '@/nucleo/api/cliente.ts';
import type { Celda } from '@/nucleo/celda.ts';
import { type Borrador, cambiar, VACIO } from './borrador.ts';

interface Opciones {
  camino: string;
  datos(borrador: Borrador): object;
  aviso(compra: Compra): string;
  alGuardar?(): void;
}

/** Sends a draft once, and shows what came of it. Until an answer comes, the draft remembers that it was sent. */
export function useGuardar(borrador: Celda<Borrador>, { camino, datos, aviso, alGuardar }: Opciones) {
  const [, ir] = useLocation();
  return useAccion(
    async (api) => {
      // Read before the mark below, since the catch needs the earlier `enDuda`.
      const antes = borrador.leer();
      cambiar(borrador, () => ({ enDuda: true }));
      try {
        return await api.post<Compra>(camino, datos(antes));
      } catch (error) {
        // Goes back to the earlier value, not to false: if a first try got no answer and a second
        // is refused, the first may still have been saved.
        if (noSeGuardo(error)) cambiar(borrador, () => ({ enDuda: antes.enDuda }));
        throw error;
      }
    },
    {
      aviso,
      deshacer: true,
      enFormulario: true,
      alTerminar({ id }) {
        alGuardar?.();
        borrador.poner(VACIO);
        ir(`/compras/${id}`, { replace: true });
      },
    },
  );
}
