/*
 * Turns the three kinds of record of a shift into rows of one shape, `Hecho`, so that a single
 * list can sort, search and draw them. `hechosDe` is the way in, with one converter per kind. Each
 * converter makes the drawn amount and its searchable text together, because hiding one without
 * the other would give the amount away.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import type { MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import type { Cobro } from '#servidor/lib/caja/cobros.ts';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero, formatearMoneda, juntar } from '#shared/formato.ts';
import { nombrarMedios, Oculto, TotalVenta } from '@/caja/venta/celdas.tsx';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { MOVIMIENTOS } from './Movimiento.tsx';
import { nombreCobro } from './secciones.ts';

/**
 * The answer of `/caja/:id`. Collections aren't in it: they come from a query of their own.
 */
export interface DetalleCaja {
  caja: ResumenCaja;
  movimientos: MovimientoCaja[];
  ventas: Venta[];
}

/** A sale, a movement or a collection, as one list shows them all. */
interface Hecho {
  /**
   * The kind is part of it, because ids may repeat between kinds: "venta 7" and "movimiento 7" are
   * different rows.
   */
  clave: string;
  clase: 'venta' | 'movimiento' | 'cobro';
  fecha: string;
  usuario: string;
  que: string;
  detalle: string | null;
  medio: string;
  importe: ReactNode;
  /** The amount as it can be searched for; empty when it is hidden. */
  escrito: string;
  ventaId?: number;
}

/** Newest first. `aCiegas` hides every amount that was taken in cash. */
export function hechosDe(
  { ventas, movimientos }: DetalleCaja,
  cobros: readonly Cobro[],
  aCiegas: boolean,
): Hecho[] {
  // Dates are compared as text, which gives the order in time only while all three kinds write
  // them in the same sortable format.
  return [
    ...ventas.map((venta) => deVenta(venta, aCiegas)),
    ...movimientos.map(deMovimiento),
    ...cobros.map((cobro) => deCobro(cobro, aCiegas)),
  ].sort((a, b) => b.fecha.localeCompare(a.fecha));
}

/** Found whether it is typed with its thousands dots or without. */
const paraBuscar = (centavos: number) =>
  `${formatearDinero(centavos)} ${formatearDinero(centavos).replaceAll('.', '')}`;

function deVenta(venta: Venta, aCiegas: boolean): Hecho {
  const medios = venta.pagos.map((pago) => pago.medio);
  // One cash payment among several hides the whole total, since the rest of the payments could be
  // subtracted from it.
  const oculto = aCiegas && medios.includes('efectivo');
  const llegoDespues = venta.sinConexion && !venta.provisoria;
  return {
    clave: `venta ${venta.id}`,
    clase: 'venta',
    fecha: venta.fecha,
    usuario: venta.usuario,
    que: juntar(tituloVenta(venta), llegoDespues && 'Sin conexión', venta.cliente),
    detalle: venta.renglones.map((renglon) => renglon.nombre).join(', '),
    medio: nombrarMedios(medios),
    importe: <TotalVenta {...venta} oculto={oculto} />,
    escrito: oculto ? '' : paraBuscar(venta.totalCentavos),
    ventaId: venta.id,
  };
}

/**
 * Takes no `aCiegas`: movements stay visible in a blind count, as do their sums in `seccionesDe`.
 */
function deMovimiento({ id, tipo, fecha, usuario, motivo, importeCentavos, moneda }: MovimientoCaja): Hecho {
  // Only an ingreso is positive; a retiro and a gasto are drawn negative, hence in red. The
  // searchable text has no sign, so a withdrawal of 1.500,00 is found by typing just the figure.
  return {
    clave: `movimiento ${id}`,
    clase: 'movimiento',
    fecha,
    usuario,
    que: MOVIMIENTOS[tipo].nombre,
    detalle: motivo,
    medio: nombreMedio(moneda ? 'efectivo_usd' : 'efectivo'),
    importe: <Plata centavos={tipo === 'ingreso' ? importeCentavos : -importeCentavos} moneda={moneda} />,
    escrito: paraBuscar(importeCentavos),
  };
}

function deCobro(cobro: Cobro, aCiegas: boolean): Hecho {
  // The amount in the collection's own currency if it has one, otherwise `importeCentavos`;
  // `Plata` then formats it with that same currency.
  const centavos = cobro.importeMonedaCentavos ?? cobro.importeCentavos;
  const oculto = aCiegas && cobro.medio === 'efectivo';
  return {
    clave: `cobro ${cobro.id}`,
    clase: 'cobro',
    fecha: cobro.fecha,
    usuario: cobro.usuario,
    que: cobro.concepto,
    detalle: nombreCobro(cobro.tipo),
    medio: nombreMedio(cobro.medio),
    importe: oculto ? <Oculto /> : <Plata centavos={centavos} moneda={cobro.moneda} />,
    escrito: oculto ? '' : paraBuscar(centavos),
  };
}

/**
 * Without `moneda` the amount gets the formatter's default currency.
 */
function Plata({ centavos, moneda }: { centavos: number; moneda?: 'USD' }) {
  return (
    <Text span inherit fw={600} c={centavos < 0 ? 'red' : undefined}>
      {formatearMoneda(centavos, moneda)}
    </Text>
  );
}
