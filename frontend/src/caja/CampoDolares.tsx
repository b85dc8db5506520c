import { CampoDinero, type PropsCampo } from '@/componentes/Campos.tsx';

/** `valor` is in US cents. */
export function CampoDolares(props: PropsCampo<number>) {
  return <CampoDinero leftSection="US$" leftSectionWidth="3rem" {...props} />;
}
