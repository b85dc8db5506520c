/*
 * A percentage field with one decimal, in error while `esRebaja` refuses its value; an empty one
 * is tested as 0. The caller's props come last and win.
 */
import { esRebaja } from '#shared/liquidacion.ts';
import { CampoPorcentaje, type PropsCampo } from '@/nucleo/componentes/Campos.tsx';

export function CampoDescuento(props: PropsCampo<number>) {
  return <CampoPorcentaje decimales={1} error={!esRebaja(props.valor ?? 0)} {...props} />;
}
