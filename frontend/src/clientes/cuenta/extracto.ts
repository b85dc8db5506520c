import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import type { MovimientoMes, ResumenMes } from '#servidor/lib/clientes/resumenMes.ts';
import { dentroDe, formatearDia, formatearDinero, formatearImporte } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { tituloSaldo } from '@/clientes/saldo.ts';
import { formatearDiaYMes, nombreAmable } from '@/nucleo/formato.ts';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';

/** A stretch of an account as the customer gets it, oldest first. The service makes those of a month. */
export interface Extracto
  extends Pick<ResumenMes, 'nombre' | 'saldoAnteriorCentavos' | 'movimientos' | 'saldoCierreCentavos'> {
  /** Its last day. */
  hasta: string;
}

/** What an account, which comes newest first, has since that instant. */
export function extractoDe(nombre: string, cuenta: readonly MovimientoCuenta[], desde: string): Extracto {
  const cuantos = cuenta.filter((m) => m.fecha >= desde).length;
  return {
    nombre,
    hasta: dentroDe(0),
    saldoAnteriorCentavos: cuenta[cuantos]?.saldoCentavos ?? 0,
    movimientos: cuenta.slice(0, cuantos).reverse(),
    saldoCierreCentavos: cuenta[0]?.saldoCentavos ?? 0,
  };
}

export function conceptoDe({ tipo, detalle }: MovimientoMes): string {
  if (tipo === 'compra') return detalle ?? 'Compra';
  return [tipo === 'pago' ? 'Pago' : 'Ajuste', detalle].filter(Boolean).join(': ');
}

/** Beyond these nobody reads a chat message. */
const RENGLONES_DE_UN_MENSAJE = 25;

/** `que` completes "Te mandamos": "el resumen de marzo de 2026 de tu cuenta en La Esquina". */
export function mensajeDeExtracto(extracto: Extracto, que: string): string {
  const {
    nombre,
    hasta,
    saldoAnteriorCentavos: anterior,
    movimientos,
    saldoCierreCentavos: cierre,
  } = extracto;
  const con = (renglones: readonly { titulo: string; centavos: number }[]) => [
    `${tituloSaldo(anterior, 'Saldo anterior')}: ${formatearImporte(anterior)}`,
    ...renglones.map(({ titulo, centavos }) => `${titulo}: ${formatearDinero(centavos)}`),
    `*${tituloSaldo(cierre)} al ${formatearDia(hasta)}: ${formatearImporte(cierre)}*`,
  ];
  const enTotales = con(totalesDe(movimientos));
  return redactar(
    [`¡Hola, ${nombreAmable(nombre)}! Te mandamos ${que}.`],
    lista(
      movimientos.length > RENGLONES_DE_UN_MENSAJE ? enTotales : con(movimientos.map(renglonDe)),
      enTotales,
    ),
  );
}

/** Of each kind of movement that there was. */
export function totalesDe(movimientos: readonly MovimientoMes[]) {
  return Object.entries({ compra: 'Compras', pago: 'Pagos', ajuste: 'Ajustes' }).flatMap(([tipo, titulo]) => {
    const suyos = movimientos.filter((m) => m.tipo === tipo);
    return suyos.length > 0 ? { titulo, centavos: sumarPor(suyos, (m) => m.importeCentavos) } : [];
  });
}

const renglonDe = (m: MovimientoMes) => ({
  titulo: `${formatearDiaYMes(m.fecha)} ${conceptoDe(m)}`,
  centavos: m.importeCentavos,
});
