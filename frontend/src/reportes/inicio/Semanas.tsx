/*
 * Charts sales week by week, from seven weeks before `lunes` up to today. It asks for one report
 * over the whole span and lets serieDeVentas group its days into weeks.
 */
import { Box } from '@mantine/core';
import { dentroDe, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import { Falla } from '@/nucleo/componentes/Estados.tsx';
import { Grafico } from '@/nucleo/componentes/graficos/Grafico.tsx';
import { serieDeVentas } from '@/nucleo/componentes/graficos/serie.ts';
import { Subtitulo } from './partes.tsx';
import { useReporte } from './reporte.ts';

const ANTERIORES = 7;
/** In rem. */
const ALTO = 7.5;

/** What was sold in the week that began on `lunes`, in those before it, and in this one so far. */
export function Semanas({ lunes }: { lunes: string }) {
  // Seven weeks are 49 days, so a Monday leads back to a Monday and the first column is a whole
  // week.
  const primero = sumarDias(lunes, -7 * ANTERIORES);
  // The report ends where tomorrow begins, so that today's sales are in.
  const { data, error, refetch } = useReporte(inicioDiaLocal(primero), inicioDiaLocal(dentroDe(1)));
  // The empty box holds 7.5 + 2.75 = 10.25rem, so that what lies below hardly moves when the chart
  // comes.
  if (!data) return error ? <Falla error={error} reintentar={refetch} /> : <Box h={`${ALTO + 2.75}rem`} />;
  if (data.ventas === 0) return null;
  // Indexes 0 to 6 are the earlier weeks and 7 is the one of `lunes`. Index 8 is the unfinished
  // current week, renamed so that its lower column isn't read as a fall.
  const puntos = serieDeVentas(data.porDia, primero, dentroDe(0), 'semana').map((punto, i) =>
    i > ANTERIORES ? { ...punto, etiqueta: 'Esta', titulo: 'Esta semana, hasta ahora' } : punto,
  );
  return (
    <div>
      <Subtitulo>Semana a semana</Subtitulo>
      <Grafico nombre="Vendido por semana" puntos={puntos} alto={ALTO} />
    </div>
  );
}
