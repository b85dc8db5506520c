import { NativeSelect, Text, Title } from '@mantine/core';
import type { ReactNode } from 'react';
import { dentroDe, formatearDia, formatearNumero, juntar } from '#shared/formato.ts';
import { formatearDominio } from '#shared/rodados.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos } from '@/nucleo/componentes/Estados.tsx';
import { opcionesDe } from '@/nucleo/componentes/formulario.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';

/** What the dealership's screens have in common. */

/** Whether the service tells this person what units cost. */
export const veCostos = () => puede('reportes');

export const hoy = () => dentroDe(0);

export const conDominio = ({ unidad, dominio }: { unidad: string; dominio: string | null }) =>
  juntar(unidad, formatearDominio(dominio));

export const diaONada = (dia: string | null | undefined) => dia && formatearDia(dia);

interface PropsCuantas {
  cuantas: number;
  nombres: readonly [uno: string, varios: string];
  /** Where the service cut the list, if it did. */
  cortadaEn?: number | false;
}

/** Under a list. */
export function Cuantas({ cuantas, nombres: [uno, varios], cortadaEn }: PropsCuantas) {
  return (
    <span>
      {formatearNumero(cuantas)} {cuantas === 1 ? uno : varios}
      {cortadaEn && ` · se muestran hasta ${formatearNumero(cortadaEn)}: puede haber más`}
    </span>
  );
}

interface PropsVista<Vista> {
  vistas: Readonly<Record<string, string>>;
  valor: Vista;
  alCambiar(vista: NoInfer<Vista>): void;
}

/** For more views than fit in sight. */
export function ElegirVista<Vista extends string>({ vistas, valor, alCambiar }: PropsVista<Vista>) {
  const esVista = (elegida: string): elegida is Vista => Object.hasOwn(vistas, elegida);
  return (
    <NativeSelect
      aria-label="Mostrar"
      data={opcionesDe(vistas)}
      value={valor}
      onChange={({ currentTarget: { value } }) => esVista(value) && alCambiar(value)}
    />
  );
}

/** `verTodas` widens the search, where the list shows only some. */
export function NoEncontramos({ buscado, verTodas }: { buscado: string; verTodas?: (() => void) | false }) {
  return (
    <SinHallazgos buscado={buscado} texto="Probá con menos letras, o en otra lista.">
      {verTodas && (
        <Boton tecla="Enter" onClick={verTodas}>
          Buscar en todas
        </Boton>
      )}
    </SinHallazgos>
  );
}

/** One subject of a record or of a form. */
export function Parte({ titulo, children }: { titulo: string; children?: ReactNode }) {
  return (
    <section>
      <Title order={3}>{titulo}</Title>
      {children}
    </section>
  );
}

export function Nota({ color = 'dimmed', children }: { color?: string; children: ReactNode }) {
  return (
    <Text size="sm" c={color}>
      {children}
    </Text>
  );
}

/** What is late, or needs to be looked at. */
export function EnRojo({ si, children }: { si: boolean; children: ReactNode }) {
  return (
    <Text span inherit c={si ? 'red' : undefined} fw={si ? 600 : undefined}>
      {children}
    </Text>
  );
}
