import { Checkbox } from '@mantine/core';

interface Props {
  titulo?: string;
  valor: boolean;
  alCambiar(valor: boolean): void;
}

/** What the shop pays has VAT; a file may tell it without. */
export function SumarIva({ titulo = 'Sumar 21 % de IVA', valor, alCambiar }: Props) {
  return (
    <Checkbox
      label={titulo}
      checked={valor}
      onChange={({ currentTarget }) => alCambiar(currentTarget.checked)}
    />
  );
}
