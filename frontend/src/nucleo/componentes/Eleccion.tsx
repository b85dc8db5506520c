import { Group, Radio } from '@mantine/core';
import type { ReactNode } from 'react';

export interface PropsEleccion<T> {
  titulo: ReactNode;
  ayuda?: string;
  opciones: readonly { valor: T; titulo: string; detalle?: string }[];
  /** The first thing to answer on its page. */
  conFoco?: boolean;
  /** What stands there is no answer yet: Enter stops here once. */
  ofrece?: boolean;
  valor: T;
  alCambiar(valor: NoInfer<T>): void;
}

/** One among a few, all in sight. */
export function Eleccion<const T extends string | number | boolean | null>({
  titulo,
  ayuda,
  opciones,
  conFoco,
  ofrece,
  valor,
  alCambiar,
}: PropsEleccion<T>) {
  return (
    <Radio.Group
      label={titulo}
      description={ayuda}
      value={String(valor)}
      onChange={(elegido) => {
        const opcion = opciones.find((o) => String(o.valor) === elegido);
        if (opcion) alCambiar(opcion.valor);
      }}
    >
      <Group gap="0.5rem 1.25rem" my="0.375rem" align="start">
        {opciones.map((opcion, lugar) => (
          <Radio
            key={opcion.titulo}
            value={String(opcion.valor)}
            label={opcion.titulo}
            description={opcion.detalle}
            autoFocus={conFoco && opcion.valor === valor}
            // What has no answer yet waits for one.
            required={lugar === 0 && !opciones.some((o) => o.valor === valor)}
            data-ofrece={(ofrece && opcion.valor === valor) || undefined}
          />
        ))}
      </Group>
    </Radio.Group>
  );
}
