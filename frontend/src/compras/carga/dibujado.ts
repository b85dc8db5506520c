import { useIntersection } from '@mantine/hooks';
import { useState } from 'react';

const DE_ENTRADA = 20;

/** A screen ahead, so that Tab always finds the next row's fields. */
const CERCA = { threshold: 0, scrollMargin: '100%' };

/**
 * The fields of 500 rows take seconds to draw, so a row gets them when it comes near the view or is `buscado`.
 * Unlike those of a virtual list they then stay, with whatever is half typed in them. `ref` goes on the row.
 */
export function useDibujado(posicion: number, buscado = false) {
  const { ref, entry } = useIntersection<HTMLElement>(CERCA);
  const [dibujado, setDibujado] = useState(posicion < DE_ENTRADA);
  if (!dibujado && (buscado || entry?.isIntersecting)) setDibujado(true);
  return { dibujado, ref: dibujado ? undefined : ref };
}
