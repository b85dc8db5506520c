/*
 * Fills the place of the lines while the sale has none: a notice if the till is closed, a hint on
 * how to add the first article, and how many sales there were today. Each piece depends on its own
 * query or cell, so the hint is there from the start and the others join it when their data
 * arrives.
 */
import { Alert, Group, Text } from '@mantine/core';
import { IconBarcode } from '@tabler/icons-react';
import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import { AbrirCaja } from '@/caja/AbrirCaja.tsx';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useVentasDeHoy } from '@/ventas/hoy.ts';
import { abrir } from './mostrador/dialogo.ts';

/** The till before a sale: what to do first. */
export function SinRenglones() {
  const { decir, puede } = useSesion();
  // Whoever may not edit the till passes null instead of a path. The notice asks for `actual ===
  // null` exactly, so missing data, which is undefined, doesn't pass for a closed till.
  const { data: caja } = useConsulta<EstadoCaja>(puede('caja', 'editar') ? '/caja' : null);
  const { data: hoy } = useVentasDeHoy();
  // Only the main PC opens it, and the first sale does so by itself.
  const sinPrincipal = useCelda(sinConexion);
  return (
    <>
      {caja?.actual === null && !sinPrincipal && (
        <Alert color="orange" m="xs" mb={0} p="xs">
          <Group gap="xs" wrap="nowrap" justify="space-between">
            <span>
              <b>La caja está cerrada.</b> Abrila con la plata que hay, o se abre sola con la primera venta.
            </span>
            <Boton tecla="F2" flex="none" onClick={() => abrir(AbrirCaja)}>
              Abrir la caja
            </Boton>
          </Group>
        </Alert>
      )}
      <Vacio
        icono={IconBarcode}
        titulo={decir('Pasá el primer {producto} por el lector')}
        texto={
          <>
            O escribí su nombre y apretá Enter. Si lleva tres, antes escribí <b>3*</b>.
          </>
        }
      />
      {hoy && hoy.ventas > 0 && (
        <Text size="sm" c="dimmed" ta="center" p="xs">
          Hoy: {formatearCuantos(hoy.ventas, 'venta')}
        </Text>
      )}
    </>
  );
}
