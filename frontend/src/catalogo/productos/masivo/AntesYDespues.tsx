import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Renglon {
  id: number;
  nombre: string;
  antes: string;
  despues: string;
}

interface Props {
  renglones: readonly Renglon[] | undefined;
  consulta?: Pick<Consulta<unknown>, 'error' | 'refetch'>;
  vacio: ReactNode;
  pie?: ReactNode;
  /** In rem, of each of the two values. */
  ancho?: number;
}

/** What a change would do, before it is made. */
export function AntesYDespues({ renglones, ancho = 7.5, ...resto }: Props) {
  const { decir } = useSesion();
  return (
    <Lista
      nombre="Cómo quedan"
      filas={renglones}
      clave={(r) => r.id}
      columnas={[
        {
          titulo: decir('{Producto}'),
          celda: (r) => (
            <Text inherit lineClamp={2} lh={1.2} style={{ whiteSpace: 'normal' }}>
              {r.nombre}
            </Text>
          ),
        },
        {
          titulo: 'Ahora',
          ancho,
          numero: true,
          celda: (r) => (
            <Text span inherit c="dimmed">
              {r.antes}
            </Text>
          ),
        },
        { titulo: 'Queda', ancho: ancho + 0.25, numero: true, celda: (r) => <b>{r.despues}</b> },
      ]}
      {...resto}
    />
  );
}
