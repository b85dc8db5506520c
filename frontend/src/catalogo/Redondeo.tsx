/*
 * Reads the shop's rounding from the server and offers the field to choose another. The field
 * holds no state: the value comes from its parent, and a choice goes back only after `esRedondeo`
 * has narrowed the plain string.
 */
import { NativeSelect } from '@mantine/core';
import { esRedondeo, REDONDEOS, type Redondeo } from '#shared/redondeos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';

/** How the owner wants proposed prices rounded; undefined until it is known. */
export function useRedondeo(): Redondeo | undefined {
  return useConsulta<{ redondeo: Redondeo }>('/comercio/redondeo').data?.redondeo;
}

/**
 * The filter is there for its type guard: `Object.keys` gives plain strings, and this turns them
 * into `Redondeo[]`.
 */
export const TODOS_LOS_REDONDEOS = Object.keys(REDONDEOS).filter(esRedondeo);

interface Props {
  valor: Redondeo;
  alCambiar(valor: Redondeo): void;
  ofrecidos?: readonly Redondeo[];
}

export function CampoRedondeo({ valor, alCambiar, ofrecidos = TODOS_LOS_REDONDEOS }: Props) {
  return (
    <NativeSelect
      label="Redondeo"
      description={valor !== 'nada' && 'Para arriba'}
      value={valor}
      onChange={({ currentTarget: { value } }) => esRedondeo(value) && alCambiar(value)}
    >
      {ofrecidos.map((redondeo) => (
        <option key={redondeo} value={redondeo}>
          {REDONDEOS[redondeo].nombre}
        </option>
      ))}
    </NativeSelect>
  );
}
