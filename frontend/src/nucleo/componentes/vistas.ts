import { useState } from 'react';
import { useSearchParams } from 'wouter';
import { esClaveDe } from '#shared/tablas.ts';

/** How an address opens a list on a part of it. It is read once: opening a record changes the address, not the list. */

/** Which of its views a list shows. Another screen points at one with `?ver=`. */
export function useVista<Vistas extends object>(vistas: Vistas, primera: keyof Vistas & string) {
  const pedida = useSearchParams()[0].get('ver');
  return useState(esClaveDe(vistas, pedida) ? pedida : primera);
}

/** By their name in the address: what the list says of itself ("Sólo los vencidos"), and which rows stay. */
export type Recortes<T> = Readonly<Record<string, readonly [titulo: string, entra: (fila: T) => boolean]>>;

export interface Recorte<T> {
  /** undefined while the list is whole. */
  titulo: string | undefined;
  recortar(filas: readonly T[] | undefined): readonly T[] | undefined;
  /** For `Exportar`, whose workbook holds what the list shows: also where the screen itself chose among `todas`. */
  ids<Fila>(
    filas: readonly Fila[] | undefined,
    id: (fila: Fila) => number,
    todas?: readonly Fila[],
  ): number[] | undefined;
  quitar(): void;
}

/**
 * The rows that `?solo=` names, for whoever came from a counter to see just those. The `Lista` takes it, says so, and
 * offers the way out. It also ends when `busqueda` changes: whatever the person then looks for must be found.
 */
export function useRecorte<T>(recortes: Recortes<T> | undefined, busqueda: unknown): Recorte<T> {
  const [pedido, setPedido] = useState({ cual: useSearchParams()[0].get('solo'), busqueda });
  const quitar = () => setPedido({ cual: null, busqueda });
  if (pedido.cual !== null && pedido.busqueda !== busqueda) quitar();
  const [titulo, entra] = (recortes && esClaveDe(recortes, pedido.cual) && recortes[pedido.cual]) || [];
  return {
    titulo,
    recortar: (filas) => (entra ? filas?.filter(entra) : filas),
    ids: (filas = [], id, todas = filas) =>
      entra || filas.length < todas.length ? filas.map(id) : undefined,
    quitar,
  };
}
