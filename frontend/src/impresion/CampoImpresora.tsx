import { NativeSelect } from '@mantine/core';
import { useQuery } from '@tanstack/react-query';
import { escritorio } from '@/escritorio.ts';

interface Props {
  /** null: the print dialog asks each time. */
  valor: string | null;
  alCambiar(impresora: string | null): void;
}

/** One of this PC's printers. A browser doesn't tell its printers, and shows no field. */
export function CampoImpresora({ valor, alCambiar }: Props) {
  const { data } = useQuery({ queryKey: ['impresoras'], queryFn: () => escritorio?.impresoras() ?? [] });
  if (!escritorio) return null;
  const nombres = data?.map(({ nombre }) => nombre) ?? [];
  return (
    <NativeSelect
      label="Impresora"
      value={valor ?? ''}
      onChange={(evento) => alCambiar(evento.currentTarget.value || null)}
    >
      <option value="">Preguntar cada vez</option>
      {valor && !nombres.includes(valor) && (
        <option value={valor}>{data ? `${valor} (no está en esta PC)` : valor}</option>
      )}
      {nombres.map((nombre) => (
        <option key={nombre}>{nombre}</option>
      ))}
    </NativeSelect>
  );
}
