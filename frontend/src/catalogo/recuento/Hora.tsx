import { TextInput } from '@mantine/core';
import { dentroDe } from '#shared/formato.ts';
import { leerHora } from '@/nucleo/componentes/escritura.ts';

interface Props {
  valor: string;
  alCambiar(hora: string): void;
}

/** What was written on paper was counted then: what was sold since is gone from it. */
export function HoraDeLaHoja({ valor, alCambiar }: Props) {
  return (
    <TextInput
      w="9rem"
      label="Contaste a las"
      placeholder="Recién"
      inputMode="numeric"
      maxLength={5}
      error={valor !== '' && !instanteDe(valor) && 'Revisá la hora.'}
      value={valor}
      onChange={(evento) => alCambiar(evento.currentTarget.value)}
      onBlur={() => alCambiar(leerHora(valor))}
    />
  );
}

/** The last time that it was that hour; null for none. */
export function instanteDe(hora: string): string | null {
  const [hoy = Number.NaN, ayer = Number.NaN] = [0, -1].map((dias) =>
    Date.parse(`${dentroDe(dias)}T${leerHora(hora)}`),
  );
  const instante = hoy > Date.now() ? ayer : hoy;
  return Number.isNaN(instante) ? null : new Date(instante).toISOString();
}
