/*
 * Holds the small pieces that the home cards share: a row with a mark, a subheading and a trend.
 * The row looks the same whether it leads to an address, runs a function or does nothing; only the
 * element around it changes.
 */
import { Text, ThemeIcon, Title, UnstyledButton } from '@mantine/core';
import { IconChevronRight, IconTrendingDown, IconTrendingUp } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { Link } from 'wouter';
import clases from './Inicio.module.css';

/** What Inicio's cards are made of. */

interface PropsLinea {
  /** A number or an icon. */
  marca: ReactNode;
  /**
   * A colour name from the Mantine theme, for the mark alone.
   */
  color: string;
  /** An address, or what to do. */
  hacer: string | (() => void) | null;
  /**
   * Smaller text under the main one. A `false` leaves it out, so callers can pass a condition
   * directly.
   */
  detalle?: ReactNode;
  children: ReactNode;
}

export function Linea({ marca, color, hacer, detalle, children }: PropsLinea) {
  // Built once and spread over whichever element is chosen below, so the three kinds of row can't
  // drift apart. The arrow is drawn only when the row leads somewhere.
  const comunes = {
    className: clases.linea,
    children: (
      <>
        <ThemeIcon
          component="span"
          variant="light"
          color={color}
          w="auto"
          miw="2.5rem"
          px={4}
          fz="sm"
          fw={700}
        >
          {marca}
        </ThemeIcon>{' '}
        <Text span inherit flex={1}>
          {children}
          {detalle && (
            <Text span display="block" size="xs" c="dimmed">
              {detalle}
            </Text>
          )}
        </Text>
        {hacer && <IconChevronRight size="1rem" className={clases.flecha} aria-hidden />}
      </>
    ),
  };
  // A row with nothing to do must not be a button or a link, or the keyboard would stop on it for
  // no reason.
  if (hacer === null) return <div {...comunes} />;
  // An address becomes a real link, which the browser can open in another tab; a function needs a
  // button.
  return typeof hacer === 'string' ? (
    <Link href={hacer} {...comunes} />
  ) : (
    <UnstyledButton onClick={hacer} {...comunes} />
  );
}

export function Subtitulo({ children }: { children: ReactNode }) {
  return (
    <Title order={3} fz="xs" c="dimmed" mb={2}>
      {children}
    </Title>
  );
}

/** A rise or a fall, told in words and not by its colour alone. What stayed the same is neither. */
export function Tendencia({ cambio, children }: { cambio: number; children: ReactNode }) {
  // Returned bare, without colour, weight or icon. Below this point the change is either above or
  // below zero.
  if (cambio === 0) return children;
  const Icono = cambio > 0 ? IconTrendingUp : IconTrendingDown;
  return (
    <Text span inherit c={cambio > 0 ? 'green' : 'red'} fw={600}>
      <Icono size="1.15em" style={{ verticalAlign: '-0.2em' }} aria-hidden /> {children}
    </Text>
  );
}
