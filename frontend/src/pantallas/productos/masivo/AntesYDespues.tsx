/*
 * A preview table that sets the current value of each product beside the one it would have. It
 * calculates nothing: the caller supplies the rows, and the rest of the props go straight to
 * Lista.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Consulta } from '@/api/consultas.ts';
import { Lista } from '@/componentes/Lista.tsx';
import { useSesion } from '@/sesion/sesion.ts';

/**
 * Both values arrive as formatted text, so the same table serves for any kind of change.
 */
export interface Renglon {
  id: number;
  nombre: string;
  antes: string;
  despues: string;
}

interface Props {
  /**
   * Undefined means there is nothing worked out yet, unlike an empty array, which is a result
   * without rows.
   */
  renglones: readonly Renglon[] | undefined;
  /**
   * Asks only for the error and the retry, so a query with any type of data fits. It can be left
   * out when the rows do not come from a query.
   */
  consulta?: Pick<Consulta<unknown>, 'error' | 'refetch'>;
  vacio: ReactNode;
  pie?: ReactNode;
  altoMaximo: number;
}

/** What a change would do, before it is made. */
export function AntesYDespues({ renglones, ...resto }: Props) {
  const { decir } = useSesion();
  return (
    <Lista
      nombre="Cómo quedan"
      filas={renglones}
      clave={(r) => r.id}
      columnas={[
        { titulo: decir('{Producto}'), celda: (r) => r.nombre },
        {
          titulo: 'Ahora',
          ancho: 8,
          numero: true,
          celda: (r) => (
            <Text span inherit c="dimmed">
              {r.antes}
            </Text>
          ),
        },
        { titulo: 'Queda', ancho: 8.5, numero: true, celda: (r) => <b>{r.despues}</b> },
      ]}
      {...resto}
    />
  );
}
