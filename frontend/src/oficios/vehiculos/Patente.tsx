/*
 * Shows a plate in bold, or a dimmed "Sin patente" when there is none; the caller's text props
 * come last and override those defaults.
 */
import { Text, type TextProps } from '@mantine/core';
import { mostrarPatente } from '#shared/vehiculos.ts';

/** As it is read out. */
export function Patente({ patente, ...resto }: { patente: string | null } & TextProps) {
  return (
    <Text
      span
      inherit
      className="cifra"
      fw={patente ? 700 : undefined}
      c={patente ? undefined : 'dimmed'}
      {...resto}
    >
      {mostrarPatente(patente) || 'Sin patente'}
    </Text>
  );
}
