import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Aumento, CambioDePrecio } from '#servidor/lib/catalogo/productos/aumento.ts';
import { formatearDinero } from '#shared/formato.ts';
import { NOMBRE_TAMANO } from '#shared/vehiculos.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Renglon {
  id: number;
  nombre: string;
  /** Why it is there, where nobody chose it, or which of its prices this is. */
  detalle?: string;
  antes: string;
  despues: string;
}

export const enPesos = ({ antes, despues, ...cambio }: CambioDePrecio) => ({
  ...cambio,
  antes: formatearDinero(antes),
  despues: formatearDinero(despues),
});

/**
 * What changes with the chosen ones: packs, kits and what is sold loose, whose cost rises with theirs, and what services
 * cost by size of vehicle.
 */
export const losQueVanConEllos = ({ siguen, porTamano }: Pick<Aumento, 'siguen' | 'porTamano'>) => [
  ...siguen.map((cambio) => ({ ...enPesos(cambio), detalle: 'Sigue a su costo' })),
  ...porTamano.map(({ tamano, ...cambio }) => ({ ...enPesos(cambio), detalle: NOMBRE_TAMANO[tamano] })),
];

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
      clave={(r) => `${r.id} ${r.detalle}`}
      columnas={[
        {
          titulo: decir('{Producto}'),
          celda: (r) => (
            <Text inherit lineClamp={3} lh={1.2} style={{ whiteSpace: 'normal' }}>
              {r.nombre}
              {r.detalle && (
                <Text span display="block" size="xs" c="dimmed">
                  {r.detalle}
                </Text>
              )}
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
