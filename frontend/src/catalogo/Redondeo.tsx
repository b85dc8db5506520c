import { NativeSelect } from '@mantine/core';
import { esRedondeo, REDONDEOS, type Redondeo } from '@shared/redondeos.ts';
import { useConsulta } from '@/api/consultas.ts';

/** How the owner wants proposed prices rounded; undefined until it is known. */
export function useRedondeo(): Redondeo | undefined {
  return useConsulta<{ redondeo: Redondeo }>('/comercio/redondeo').data?.redondeo;
}

export function CampoRedondeo({ valor, alCambiar }: { valor: Redondeo; alCambiar(valor: Redondeo): void }) {
  return (
    <NativeSelect
      label="Redondeo"
      description={valor !== 'nada' && 'Para arriba'}
      data={Object.entries(REDONDEOS).map(([value, { nombre }]) => ({ value, label: nombre }))}
      value={valor}
      onChange={({ currentTarget: { value } }) => esRedondeo(value) && alCambiar(value)}
    />
  );
}
