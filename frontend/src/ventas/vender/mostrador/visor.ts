/*
 * Turns the till's state into what the customer's display shows. While the draft has lines they
 * win; with none, the charged sale stays until its farewell is over, and then the display gets
 * null. Two shared cells, set from outside the hook, add the surcharge and the payment being
 * waited for to a sale in progress.
 */
import { useEffect, useState } from 'react';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { ajustesDe, type Cuenta, vueltoDe } from '@/caja/venta/cuentas.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { cuantoPorCuanto } from '@/nucleo/formato.ts';
import { abrirVisor, type Visor } from '@/ventas/pantallaCliente/visor.ts';
import { type Borrador, vuelve } from '../cuentas/borrador.ts';
import { precioDe, type Sumas, totalDelRenglon } from '../cuentas/sumas.ts';
import { desgloseDe } from '../cuentas/textos.ts';

/** The till's side of the customer's display. */

const mostrar = abrirVisor();
const DESPEDIDA_MS = 30_000;

/** What the way to pay that is being chosen adds to what is due, or takes off. */
export const recargoALaVista = celda<Cuenta | null>(null);

/** The payment that the till is waiting for. */
export const pagoALaVista = celda<Visor['pagar'] | null>(null);

export function useMostrarAlCliente(b: Borrador, sumas: Sumas, hecha: Venta | undefined): void {
  const recargo = useCelda(recargoALaVista);
  const pagar = useCelda(pagoALaVista) ?? undefined;
  const [despedida, setDespedida] = useState<number>();
  useEffect(() => {
    if (!hecha) return;
    // Counted from the sale's own date, so mounting again doesn't start the time over: a sale
    // charged 12 s ago stays 18 s more, and one older than 30 s goes at once.
    const reloj = setTimeout(setDespedida, Date.parse(hecha.fecha) + DESPEDIDA_MS - Date.now(), hecha.id);
    return () => clearTimeout(reloj);
  }, [hecha]);
  // Without a dependency list it runs after each render, so changes in the cells are sent too.
  useEffect(() => {
    if (b.renglones.length > 0) mostrar({ ...enCurso(b, sumas, recargo), pagar });
    else mostrar(hecha && hecha.id !== despedida ? terminada(hecha) : null);
  });
  // Kept apart, with an empty list, so that the display is cleared only on leaving the screen and
  // not between renders.
  useEffect(() => () => mostrar(null), []);
}

function enCurso({ actual }: Borrador, sumas: Sumas, recargo: Cuenta | null): Visor {
  const { renglones, totalCentavos, recargoCentavos, faltaCentavos } = sumas;
  // With 9000 still due and a surcharge of 500 being chosen, the total is 9500. A negative total
  // leaves both out: -2000 with a `recargoCentavos` of 100 gives -1900.
  return {
    renglones: renglones.map((r) => ({
      clave: r.clave,
      nombre: vuelve(r) ? `Vuelve: ${r.nombre}` : r.nombre,
      detalle: cuantoPorCuanto(r.cantidad, r.unidad, precioDe(r)),
      totalCentavos: totalDelRenglon(r),
    })),
    ultimo: actual,
    ajustes: [...desgloseDe(sumas), ...(recargo ? [recargo] : [])],
    totalCentavos:
      totalCentavos < 0 ? totalCentavos + recargoCentavos : faltaCentavos + (recargo?.centavos ?? 0),
  };
}

function terminada(venta: Venta): Visor {
  return {
    renglones: venta.renglones.map((r) => ({
      clave: r.id,
      nombre: r.nombre,
      detalle: cuantoPorCuanto(Math.abs(r.cantidad), r.unidad, r.precioUnitarioCentavos),
      totalCentavos: r.totalCentavos,
    })),
    ajustes: ajustesDe(venta),
    totalCentavos: venta.totalCentavos,
    cobrada: { vueltoCentavos: vueltoDe(venta), puntos: venta.puntosGanados },
  };
}
