import { Chip, Group, Input } from '@mantine/core';
import { useId } from 'react';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { nombreMedio, useMedios } from '@/nucleo/comercio.ts';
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
  const delComercio = useMedios();
  const medios: MedioCobro[] = delComercio ? mediosOfrecidos(delComercio) : [valor];
  if (conCheque && tiene('cheques') && !medios.includes('cheque')) medios.push('cheque');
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
