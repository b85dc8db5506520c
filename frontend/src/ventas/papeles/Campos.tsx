import { Textarea, type TextareaProps } from '@mantine/core';
import { dentroDe } from '#shared/formato.ts';
import { CampoNumero, type PropsCampo } from '@/nucleo/componentes/Campos.tsx';
import { diaEnPalabras } from '@/nucleo/formato.ts';

interface PropsDias extends PropsCampo<number> {
  /** The day that they count from, if it is still to come. */
  desde?: string;
}

/** So many days, with the day that they end on. */
export function CampoDias({ desde, ...campo }: PropsDias) {
  const inicio = new Date(Math.max(Date.now(), desde ? Date.parse(`${desde}T12:00:00`) : 0));
  const ultimo = campo.valor ? new Date(`${dentroDe(campo.valor, inicio)}T12:00:00`) : null;
  return (
    <CampoNumero
      sufijo="días"
      rightSectionWidth="3rem"
      maxLength={3}
      description={ultimo && `Hasta el ${diaEnPalabras(ultimo)}`}
      {...campo}
    />
  );
}

export function CampoNotas(props: TextareaProps) {
  return <Textarea label="Notas" autosize minRows={2} maxRows={6} {...props} />;
}
