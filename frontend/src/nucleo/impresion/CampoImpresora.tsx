import { NativeSelect } from '@mantine/core';
import { useQuery } from '@tanstack/react-query';
import { escritorio } from '@/nucleo/escritorio.ts';

interface Props {
  titulo?: string;
  /** Empty: the print dialog asks each time. */
  valor: string;
  alCambiar(impresora: string): void;
}

/** One of this PC's printers. A browser doesn't tell its printers, and shows no field. */
export function CampoImpresora({ titulo = 'Impresora', valor: impresora, alCambiar }: Props) {
  const { data: instaladas, isError } = useQuery({
    queryKey: ['impresoras'],
    queryFn: () => escritorio?.impresoras() ?? [],
    // The system may take seconds to list them: once for each visit, not after each change.
    staleTime: 'static',
    gcTime: 0,
  });
  if (!escritorio) return null;
  const falta = impresora !== '' && !instaladas?.some(({ nombre }) => nombre === impresora);
  return (
    <NativeSelect
      label={titulo}
      description={instaladas?.length === 0 && 'Esta PC no tiene impresoras instaladas.'}
      error={
        isError
          ? 'No pudimos ver las impresoras de esta PC.'
          : instaladas && falta && 'Esa impresora ya no está en esta PC.'
      }
      value={impresora}
      onChange={(evento) => alCambiar(evento.currentTarget.value)}
    >
      <option value="">Elegirla cada vez</option>
      {falta && <option value={impresora}>{impresora}</option>}
      {instaladas?.map(({ nombre, predeterminada }) => (
        <option key={nombre} value={nombre}>
          {predeterminada ? `${nombre} (la predeterminada)` : nombre}
        </option>
      ))}
    </NativeSelect>
  );
}
