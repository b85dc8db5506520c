import { formatearImporte } from '#shared/formato.ts';
import {
  calcularPagos,
  entero,
  esMedio,
  esMedioEspecial,
  type Medio,
  type MedioPago,
  type MedioVenta,
  NOMBRE_MEDIO,
  type PagoCalculado,
} from '#shared/ventas.ts';
import { ejecutar, fila, sql } from '../../db/sql.ts';
import { leerCuotas } from '../caja/cuotas.ts';
import { type Campos, campos, centavosDe, estaVacio, idDe, listaDe, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { oAnotar, type VentaEnCurso } from './contexto.ts';
import { controlarPermisoFiar, ESPECIALES, noHabilitado, type VentaAnotada } from './especiales.ts';
import type { Renglon } from './renglones.ts';

/** How a sale is paid. */

interface PagoIndicado {
  medio: MedioVenta;
  importeCentavos: number;
  recibidoCentavos: number | undefined;
  cuotas: number;
  recargoCobradoCentavos: number | undefined;
  /** As the till sent it. */
  datos: Campos;
}

/** The payments that the till sent, each one allowed. */
export function leerPagos(v: VentaEnCurso, medios: readonly MedioPago[]): PagoIndicado[] {
  return listaDe(v.entrada.pagos).flatMap((datos) => {
    const { medio } = datos;
    if (esMedioEspecial(medio)) ESPECIALES[medio].controlar?.(v, datos);
    else if (!esMedio(medio)) return [];
    else if (!estaHabilitado(medios, medio)) {
      oAnotar(
        v,
        noHabilitado(),
        `Se cobró con un medio de pago que ya estaba apagado: ${NOMBRE_MEDIO[medio]}.`,
      );
    }

    const importeCentavos = centavosDe(datos.importeCentavos);
    const recibidoCentavos = estaVacio(datos.recibidoCentavos)
      ? undefined
      : centavosDe(datos.recibidoCentavos);
    const recargoCobradoCentavos =
      v.opciones.sinConexion && !estaVacio(datos.recargoCentavos)
        ? centavosDe(datos.recargoCentavos)
        : undefined;
    const cobrado = importeCentavos + (recargoCobradoCentavos ?? 0);
    if (!(importeCentavos >= 0 && cobrado >= 0) || Number.isNaN(recibidoCentavos)) {
      throw new ErrorUsuario('Revisá los importes del cobro.');
    }
    if (medio === 'cuenta') controlarPermisoFiar(v, datos);
    const cuotas = numeroDe(datos.cuotas ?? 0);
    return [{ medio, importeCentavos, recibidoCentavos, cuotas, recargoCobradoCentavos, datos }];
  });
}

export interface Pago extends PagoCalculado {
  medio: MedioVenta;
  datos: Campos;
}

/** Surcharges, cash and change. Together the payments make up exactly what there is to charge. */
export function cobrar(
  v: VentaEnCurso,
  aCobrar: number,
  indicados: readonly PagoIndicado[],
  medios: readonly MedioPago[],
): { pagos: Pago[]; recargos: number } {
  // A till that says nothing was paid in cash, with the right amount.
  const enEfectivo = { medio: 'efectivo' as const, importeCentavos: aCobrar, datos: {} };
  const elegidos = aCobrar === 0 ? [] : indicados.length > 0 ? indicados : [enEfectivo];
  const planes = v.funciones.has('precio_cuotas') ? leerCuotas(v.db) : [];
  const { pagos, cubierto, falta, recargos } = calcularPagos<
    Pick<PagoIndicado, 'medio' | 'importeCentavos'> & Partial<PagoIndicado>
  >(aCobrar, elegidos, medios, planes);
  if (falta > 0) throw new ErrorUsuario('Falta cobrar una parte.', `Faltan ${formatearImporte(falta)}.`);
  if (cubierto > aCobrar) {
    throw new ErrorUsuario(
      'Los pagos suman más que el total.',
      'Si te pagaron de más en efectivo, ponelo en "Pagó con" y te calculamos el vuelto.',
    );
  }
  return { pagos: pagos.map((pago, i) => ({ ...pago, datos: elegidos[i]?.datos ?? {} })), recargos };
}

/** An insurer pays a repair, never the part of it that its customer took on. */
export function controlarFranquicia(
  v: VentaEnCurso,
  aCobrar: number,
  indicados: readonly PagoIndicado[],
  renglones: readonly Renglon[],
): void {
  if (v.ordenId === null || !v.funciones.has('siniestros')) return;
  const orden = fila<{ aseguradora: number | null; franquicia: number | null }>(
    v.db,
    sql`SELECT aseguradora_id AS aseguradora, franquicia_centavos AS franquicia
        FROM ordenes_trabajo WHERE id = ${v.ordenId}`,
  );
  if (!orden) return;
  const franquicia = orden.franquicia ?? 0;
  const paga = sumaDe(indicados, orden.aseguradora);
  const sinDescuentos = renglones
    .filter((r) => r.cantidad > 0)
    .reduce((total, r) => total + entero(r.precio * r.cantidad), 0);
  const descuento = Math.max(0, sinDescuentos - aCobrar);
  // A repair that costs less than that is its customer's alone.
  if (paga <= Math.max(0, aCobrar - Math.max(0, franquicia - descuento))) return;
  throw new ErrorUsuario(
    'La aseguradora no paga la franquicia.',
    `La franquicia de ${formatearImporte(franquicia)} la paga el cliente${
      descuento > 0 ? ' (menos el descuento, si es para él)' : ''
    }.`,
  );
}

/** What is charged to that customer's account. */
export function sumaDe(
  pagos: readonly { medio: string; importeCentavos: number; datos: Campos }[],
  clienteId: number | null,
): number {
  return pagos
    .filter((p) => p.medio === 'cuenta' && idDe(p.datos.refId) === clienteId)
    .reduce((total, p) => total + p.importeCentavos, 0);
}

export function anotarPago(v: VentaEnCurso, venta: VentaAnotada, pago: Pago): void {
  const { medio, datos } = pago;
  const refId = esMedioEspecial(medio) ? ESPECIALES[medio].usar(v, venta, pago) : null;
  const mp =
    datos.mercadoPago && !v.opciones.sinConexion
      ? v.vecinos.mercadoPago.validarPagoMp(v.db, { ...pago, mercadoPago: datos.mercadoPago })
      : undefined;
  ejecutar(
    v.db,
    sql`INSERT INTO venta_pagos
          (venta_id, medio, importe_centavos, recargo_centavos, recibido_centavos, vuelto_centavos, cuotas, ref_id,
           mp_cobro_id, mp_marca)
        VALUES
          (${venta.id}, ${medio}, ${pago.importeCentavos}, ${pago.recargoCentavos}, ${pago.recibidoCentavos},
           ${pago.vueltoCentavos}, ${pago.cuotas}, ${refId}, ${mp?.cobroId ?? null}, ${mp?.marca ?? null})`,
  );
  if (mp?.cobroId != null) v.vecinos.mercadoPago.atarCobroMp(v.db, mp.cobroId, venta.id);
  if (v.opciones.sinConexion) apartarCobro(v, pago);
}

function apartarCobro({ db, vecinos, diferencias }: VentaEnCurso, { datos, cobradoCentavos }: Pago): void {
  const cobroId = idDe(campos(datos.mercadoPago).cobroId);
  if (!(cobroId > 0) || vecinos.mercadoPago.apartarCobroMp(db, cobroId) !== false) return;
  diferencias.push({
    detalle: 'Se cobró con un pago de Mercado Pago que ya se había usado en otra venta.',
    importe: cobradoCentavos,
  });
}

export function estaHabilitado(medios: readonly MedioPago[], medio: Medio): boolean {
  return medios.some((m) => m.id === medio && m.activo);
}
