/*
 * Draws the two tax fields, CUIT and IVA condition, for a form that keeps their values: each
 * arrives as a ready binding that is spread over its input. An empty value stands for a condition
 * not indicated.
 */
import { NativeSelect, TextInput } from '@mantine/core';
import type { Comercio, CondicionIva } from '#servidor/lib/nucleo/comercio.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

type Campo = ReturnType<Formulario<Comercio>['texto']>;

export function CamposFiscales(props: {
  condiciones: readonly CondicionIva[];
  cuit: Campo;
  condicion: Campo;
}) {
  return (
    <Columnas minimo={14}>
      <TextInput label="CUIT" inputMode="numeric" placeholder="11 números" {...props.cuit} />
      <NativeSelect
        label="Condición frente al IVA"
        data={[{ value: '', label: 'Sin indicar' }, ...props.condiciones]}
        {...props.condicion}
      />
    </Columnas>
  );
}
