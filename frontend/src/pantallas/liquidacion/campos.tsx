/*
 * Two inputs for setting up a clearance sale, a markdown percentage and a rounding, each checked
 * against the shared rules.
 */
import { NativeSelect } from '@mantine/core';
import { esRebaja, REDONDEOS_LIQUIDACION } from '@shared/liquidacion.ts';
import { esRedondeo, REDONDEOS, type Redondeo } from '@shared/redondeos.ts';
import { CampoPorcentaje, type PropsCampo } from '@/componentes/Campos.tsx';

/**
 * An empty field is judged as 0. The props are spread last, so a caller can replace the decimals
 * or the error.
 */
export function CampoRebaja(props: PropsCampo<number>) {
  return <CampoPorcentaje decimales={1} error={!esRebaja(props.valor ?? 0)} {...props} />;
}

/**
 * The select hands back a plain string, and esRedondeo narrows it before alCambiar sees it.
 */
export function CampoRedondeo({ valor, alCambiar }: { valor: Redondeo; alCambiar(valor: Redondeo): void }) {
  return (
    <NativeSelect
      label="Redondear para arriba"
      data={REDONDEOS_LIQUIDACION.map((value) => ({ value, label: REDONDEOS[value].nombre }))}
      value={valor}
      onChange={({ currentTarget: { value } }) => esRedondeo(value) && alCambiar(value)}
    />
  );
}
