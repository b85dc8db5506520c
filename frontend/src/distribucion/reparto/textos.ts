/*
 * Puts the state of a sheet, its stops and the driver's report into words for screen and paper.
 * The functions are pure and build on one another: the report's sentence takes in the wording of
 * payments and containers.
 */
import type { HojaDeRuta, Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import {
  type CobroDeParada,
  type InformeChofer,
  motivoDevolucion,
  NOMBRE_ESTADO_PEDIDO,
  RESULTADOS_PARADA,
} from '#shared/distribuidora.ts';
import { formatearDinero, formatearImporte, formatearNumero, juntar } from '#shared/formato.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { decirEnvases } from './envases.ts';

export const tituloDe = ({ numero }: HojaDeRuta) => `Hoja de ruta N.º ${numero}`;

/**
 * "pendiente" is answered first because it isn't a result to look up in RESULTADOS_PARADA.
 */
export const estadoDeParada = ({ resultado }: Parada) =>
  resultado === 'pendiente' ? 'Sin rendir' : RESULTADOS_PARADA[resultado].nombre;

/** An order stays on a sheet that is being built whatever becomes of it, and keeps the load from closing. */
export const noPuedeSalir = ({ estado }: HojaDeRuta, { pedidoEstado }: Parada) =>
  estado === 'armando' &&
  pedidoEstado !== 'preparado' &&
  `No puede salir: está ${NOMBRE_ESTADO_PEDIDO[pedidoEstado].toLowerCase()}`;

/** "Efectivo $ 500,00 · Cheque $ 900,00" */
export function decirCobros(cobros: readonly CobroDeParada[]): string {
  return cobros.map((c) => `${NOMBRE_MEDIO[c.medio]} ${formatearDinero(c.importeCentavos)}`).join(' · ');
}

/**
 * Above zero there is money over, below zero it is short.
 */
export function decirDiferencia(centavos: number): string {
  return centavos === 0
    ? 'Sin diferencia'
    : `${centavos > 0 ? 'Sobran' : 'Faltan'} ${formatearImporte(centavos)}`;
}

/** All that confirming it would book. */
export function decirInforme(
  { resultado, cobros, vuelven = [], motivo, notas }: InformeChofer,
  { items, vacios }: Parada,
): string {
  // An item that isn't among the stop's own is still told, under a generic name.
  const vueltas = vuelven.map(
    (v) =>
      `vuelve ${formatearNumero(v.cantidad)} × ${items.find((i) => i.id === v.itemId)?.nombre ?? decir('otro {producto}')} (${motivoDevolucion(v.motivo)?.nombre.toLowerCase()})`,
  );
  // Parts that don't apply are false or empty, for juntar to leave out. With no payments
  // decirCobros gives '', so "no cobró" is said instead. A missing reason counts as "cerrado", the
  // same default that rendicionDe starts from.
  const partes = [
    RESULTADOS_PARADA[resultado].nombre,
    resultado === 'no_entregado' &&
      `${motivoDevolucion(motivo ?? 'cerrado')?.nombre.toLowerCase()}, sale de nuevo`,
    ...vueltas,
    decirCobros(cobros) || 'no cobró',
    vacios && `devolvió ${decirEnvases({ envases: vacios })}`,
    notas && `«${notas}»`,
  ];
  return juntar(...partes);
}
