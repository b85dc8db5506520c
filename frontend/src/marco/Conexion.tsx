/*
 * Shows a strip and polls the service while the shared `conexion` cell holds anything but 'bien'.
 * The answers aren't used here: the strip goes away only when the cell changes.
 */
import { Group, Loader, Text } from '@mantine/core';
import { useEffect } from 'react';
import { api, conexion } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';

const ESTADOS = {
  caida: {
    fondo: 'red.7',
    texto: 'Torvelo no responde. Seguimos probando; si no vuelve, cerralo y abrilo de nuevo.',
  },
  restaurando: {
    fondo: 'orange.7',
    texto: 'Torvelo está restaurando una copia de seguridad. Enseguida podés seguir.',
  },
};

/** Says so while the service is away, keeps asking for it, and reads everything again when it is back. */
export function Conexion() {
  const estado = useCelda(conexion);
  const bien = estado === 'bien';
  useEffect(() => {
    if (bien) return;
    const reloj = setInterval(() => {
      api.get('/estado').catch(() => {
        // Not yet.
      });
    }, 1500);
    // Belongs to the run that started the clock, so a start with a good connection refreshes
    // nothing. Passing from 'caida' to 'restaurando' leaves `bien` false, and the same clock goes
    // on.
    return () => {
      clearInterval(reloj);
      refrescar();
    };
  }, [bien]);

  if (bien) return null;
  return (
    <Group
      role="alert"
      bg={ESTADOS[estado].fondo}
      c="white"
      p="0.375rem"
      gap="xs"
      justify="center"
      wrap="nowrap"
    >
      <Loader size="xs" color="white" />
      <Text size="sm" fw={600}>
        {ESTADOS[estado].texto}
      </Text>
    </Group>
  );
}
