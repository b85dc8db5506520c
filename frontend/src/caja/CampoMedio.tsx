import { Chip, Group, Input } from '@mantine/core';
import { useId } from 'react';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { MEDIOS_POR_DEFECTO } from '#shared/ventas.ts';
import { nombreMedio, useConfigVentas } from '@/nucleo/comercio.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { mediosOfrecidos } from './medios.ts';

interface Props {
  valor: MedioCobro;
  alCambiar(medio: MedioCobro): void;
  label?: string;
  /** Also a cheque, where the business takes them. */
  conCheque?: boolean;
}

/** How a deposit, a debt or a gift card is paid: the methods that the shop takes, chosen with the arrows. */
export function CampoMedio({ valor, alCambiar, label = 'Cómo paga', conCheque }: Props) {
  const id = useId();
  const { tiene } = useSesion();
  const { data, isError } = useConfigVentas();
  // Where the shop's own can't be read, the service still refuses one that it doesn't take.
  const delComercio = data?.medios ?? MEDIOS_POR_DEFECTO.filter((m) => isError || m.id === valor);
  const medios: MedioCobro[] = mediosOfrecidos({ ...data, medios: delComercio });
  if (conCheque && tiene('cheques')) medios.push('cheque');
  return (
    <Input.Wrapper label={label} labelElement="div" labelProps={{ id }}>
      <Group gap="0.375rem" mt="0.25rem" role="radiogroup" aria-labelledby={id}>
        {medios.map((medio) => (
          <Chip
            key={medio}
            type="radio"
            name={id}
            checked={medio === valor}
            onChange={() => alCambiar(medio)}
          >
            {nombreMedio(medio)}
          </Chip>
        ))}
      </Group>
    </Input.Wrapper>
  );
}
