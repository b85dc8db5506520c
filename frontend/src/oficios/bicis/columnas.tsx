/*
 * Defines the columns shared by the lists of sold bikes, so that a bike reads the same on the
 * general page and under its client. The service cell is a component of its own, which SERVICE
 * wraps.
 */
import { Text } from '@mantine/core';
import type { BiciVendida, EstadoService } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { formatearDia } from '#shared/formato.ts';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { Insignia, type NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';

/**
 * Partial on purpose of the lookup: a state without an entry gets no badge, and Service then shows
 * the starting date.
 */
const ESTADOS: Partial<Record<EstadoService, NombreEstado>> = {
  avisar: 'Para avisar',
  avisado: 'Cliente avisado',
  hecho: 'Hecho',
  vencido: 'Sin usar',
};

/**
 * The badge wins over the date, and with neither a state listed above nor a serviceDesde the cell
 * stays blank.
 */
export function Service({ bici: { estadoService, serviceDesde } }: { bici: BiciVendida }) {
  const estado = ESTADOS[estadoService];
  return estado ? <Insignia estado={estado} /> : serviceDesde && `Desde el ${formatearDia(serviceDesde)}`;
}

const FALTA = (
  <Text span inherit c="orange" fw={600}>
    Falta el número de cuadro
  </Text>
);

export const BICI: Columna<BiciVendida> = {
  titulo: 'Bici',
  minimo: 16,
  // The warning needs conCuadro, so a bike sold without asking for a number is not reported as
  // lacking one.
  celda: (b) => (
    <Doble entero detalle={b.cuadro ? `Cuadro ${b.cuadro}` : b.conCuadro && FALTA}>
      {b.articulo}
    </Doble>
  ),
};

export const VENDIDA: Columna<BiciVendida> = {
  titulo: 'Vendida',
  ancho: 8,
  prescindible: true,
  celda: (b) => <Doble detalle={tituloVenta({ numero: b.ventaNumero })}>{formatearFecha(b.fecha)}</Doble>,
};

export const SERVICE: Columna<BiciVendida> = {
  titulo: 'Service gratis',
  ancho: 11,
  celda: (b) => <Service bici={b} />,
};
