import '@mantine/charts/styles.layer.css';
import { BarChart } from '@mantine/charts';
import { Paper, Text } from '@mantine/core';
import { aPesos, formatearNumero } from '#shared/formato.ts';
import { Dinero } from '../Cifras.tsx';
import type { Punto } from './serie.ts';

/** The only module that takes the chart library, which weighs half as much as the whole till. */
export default function Dibujo({ puntos, bajo }: { puntos: readonly Punto[]; bajo: boolean }) {
  // The roundest steps can leave half the height empty, which a low drawing hasn't to spare.
  const marcas = bajo ? { tickCount: 3 } : ({ niceTicks: 'snap125' } as const);
  return (
    <BarChart
      h="100%"
      pl="xs"
      pt="xs"
      data={[...puntos]}
      dataKey="etiqueta"
      series={[{ name: 'centavos', color: 'var(--mantine-color-indigo-text)' }]}
      getBarColor={(centavos) => `var(--mantine-color-${centavos < 0 ? 'red' : 'indigo'}-text)`}
      maxBarWidth={44}
      barProps={{ radius: [3, 3, 0, 0] }}
      tickLine="none"
      strokeDasharray={0}
      gridColor="var(--linea)"
      textColor="var(--mantine-color-dimmed)"
      cursorFill="var(--resalte)"
      yAxisProps={{ width: 'auto', ...marcas, interval: 0, tickFormatter: abreviar }}
      xAxisProps={{ minTickGap: 8, interval: 'equidistantPreserveEnd' }}
      referenceLines={[{ y: 0, color: 'var(--mantine-color-dimmed)' }]}
      // The table beside it is for the keyboard and for screen readers.
      accessibilityLayer={false}
      tooltipProps={{ content: ({ label }) => <Globo punto={puntos.find((p) => p.etiqueta === label)} /> }}
    />
  );
}

/** "$ 850", "$ 12 mil", "$ 1,5 M" */
function abreviar(centavos: number): string {
  const pesos = Math.abs(aPesos(centavos));
  const [escala, sufijo] = pesos >= 1e6 ? [1e6, ' M'] : pesos >= 1e4 ? [1e3, ' mil'] : [1, ''];
  // With blanks that don't break, or the axis would put it on two lines.
  return `${centavos < 0 ? '-' : ''}$ ${formatearNumero(pesos / escala, 2)}${sufijo}`.replaceAll(
    ' ',
    '\u00a0',
  );
}

function Globo({ punto }: { punto: Punto | undefined }) {
  if (!punto) return null;
  return (
    <Paper withBorder shadow="md" px="sm" py={6} fz="sm">
      <Text inherit c="dimmed">
        {punto.titulo}
      </Text>
      <Dinero centavos={punto.centavos} fw={650} /> {punto.detalle && `· ${punto.detalle}`}
    </Paper>
  );
}
