import { Group, NativeSelect, Text } from '@mantine/core';
import type { DeLaHoja as Dicho } from '#servidor/lib/compras/planillas/revision.ts';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';

type Duda = Dicho['dudas'][number];

/** From a column's index to what stands before its decimals. */
export type Decimales = Readonly<Record<number, Duda['decimal']>>;

interface Props {
  leido: Pick<Dicho, 'hojas' | 'dudas'> & Partial<Dicho>;
  decimales: Decimales;
  alElegirHoja(hoja: string): void;
  alDecidir(decimales: Decimales): void;
}

/** What a file leaves to the person before its rows are looked at; nothing for most of them. */
export function DeLaHoja({ leido, decimales, alElegirHoja, alDecidir }: Props) {
  const { hojas, dudas, noSeUsan = [] } = leido;
  if (hojas.length + dudas.length + noSeUsan.length === 0) return null;
  return (
    <Group className="tarjeta" px="sm" py="xs" gap="0.5rem 2rem" align="start">
      {hojas.length > 0 && (
        <NativeSelect
          size="xs"
          label={`Hoja del archivo: hay ${hojas.length} con datos`}
          data={hojas}
          value={hojas[0]}
          onChange={({ currentTarget }) => alElegirHoja(currentTarget.value)}
        />
      )}
      {dudas.map(({ indice, titulo, ejemplo, decimal }) => (
        <Eleccion
          key={indice}
          titulo={`¿Cuánto es "${ejemplo}" en la columna ${titulo || indice + 1}?`}
          opciones={[
            { valor: ejemplo.includes(',') ? '.' : ',', titulo: ejemplo.replace(/[.,]/, '') },
            {
              valor: ejemplo.includes(',') ? ',' : '.',
              titulo: `${ejemplo.replace('.', ',')}, con decimales`,
            },
          ]}
          valor={decimales[indice] ?? decimal}
          alCambiar={(elegido) => alDecidir({ ...decimales, [indice]: elegido })}
        />
      ))}
      {noSeUsan.length > 0 && (
        <Text size="xs" flex="1 1 12rem">
          {noSeUsan.map(({ titulo, motivo }) => `"${titulo}" no se importa: ${motivo}.`).join(' ')}
        </Text>
      )}
    </Group>
  );
}
