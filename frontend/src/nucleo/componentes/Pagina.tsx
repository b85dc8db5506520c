import { Group, Stack, Text, Title } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useLocation } from 'wouter';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { BotonIcono } from './Boton.tsx';
import clases from './Pagina.module.css';
import { irse } from './salida.ts';

interface Props {
  titulo: ReactNode;
  subtitulo?: ReactNode;
  /** The address that Escape and the arrow go back to. */
  volver?: string;
  acciones?: ReactNode;
  /** What is typed in it goes with it: whoever leaves is asked first. */
  porGuardar?: boolean;
  children: ReactNode;
}

/** A screen. A `Lista` in it takes the height that is left; anything longer scrolls under the title. */
export function Pagina({ titulo, subtitulo, volver, acciones, porGuardar, children }: Props) {
  const [, ir] = useLocation();
  const alVolver = volver === undefined ? undefined : () => irse(() => ir(volver));
  useAtajos({ Escape: alVolver });
  return (
    <div className={clases.pagina}>
      <Group justify="space-between" gap="xs" className={clases.cabecera}>
        <Group gap="xs" wrap="nowrap" miw={0}>
          {alVolver && <BotonIcono icono={IconArrowLeft} titulo="Volver" size="lg" onClick={alVolver} />}
          <div>
            <Title order={1}>{titulo}</Title>
            {subtitulo && (
              <Text component="div" size="sm" c="dimmed">
                {subtitulo}
              </Text>
            )}
          </div>
        </Group>
        <Group gap="xs">{acciones}</Group>
      </Group>
      <div className={clases.cuerpo} data-por-guardar={porGuardar}>
        {children}
      </div>
    </div>
  );
}

interface PropsTarjeta {
  titulo?: ReactNode;
  ayuda?: ReactNode;
  acciones?: ReactNode;
  children?: ReactNode;
}

/** One subject of a page. */
export function Tarjeta({ titulo, ayuda, acciones, children }: PropsTarjeta) {
  return (
    <Stack component="section" className="tarjeta" p="md" gap="sm" miw={0}>
      {titulo && (
        <Group justify="space-between" align="start" gap="xs">
          <div className={clases.titulo}>
            <Title order={2}>{titulo}</Title>
            {ayuda && (
              <Text size="sm" c="dimmed">
                {ayuda}
              </Text>
            )}
          </div>
          {acciones && <Group gap="xs">{acciones}</Group>}
        </Group>
      )}
      {children}
    </Stack>
  );
}

/** As many columns as fit, each at least `minimo` rem wide: for fields, figures and cards. */
export function Columnas({ minimo = 12, children }: { minimo?: number; children: ReactNode }) {
  const gridTemplateColumns = `repeat(auto-fit, minmax(min(${minimo}rem, 100%), 1fr))`;
  const columnas = useRef<HTMLDivElement>(null);
  // Of two figures side by side the longer one would be written smaller, and look the lesser: they share one size.
  useLayoutEffect(() => {
    const renglones = columnas.current?.querySelectorAll(
      '[data-valor]:not(:has(*)), [data-valor] :not(:has(*))',
    );
    const largos = Array.from(renglones ?? [], (renglon) => renglon.textContent?.length ?? 0);
    columnas.current?.style.setProperty('--largo', String(Math.max(1, ...largos)));
  });
  return (
    <div ref={columnas} className={clases.columnas} style={{ gridTemplateColumns }}>
      {children}
    </div>
  );
}
