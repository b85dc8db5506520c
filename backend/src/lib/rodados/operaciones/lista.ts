/*
 * Finds operations for the list, its spreadsheet and the check on what a customer owes, and shares
 * its conditions with other queries. Each filter becomes an SQL fragment that relies on the
 * aliases `o`, `u` and `c` of `leerOperaciones`, which runs the query and works out the amounts.
 * The spreadsheet takes its rows from the same list, so both obey the same filters and limit.
 */
import { dentroDe, finDia, inicioDia, texto } from '#shared/formato.ts';
import {
  DIAS_DE_ANTICIPACION,
  formatearDominio,
  LIMITE,
  NOMBRE_A_CARGO,
  NOMBRE_ESTADO_OPERACION,
  NOMBRE_MONEDA,
  normalizarDominio,
} from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Sql, sql, unir } from '../../../db/sql.ts';
import { type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { contiene } from '../../nucleo/comparar.ts';
import { type Campos, idDe } from '../../nucleo/entrada.ts';
import { esFecha, hoy } from '../entrada.ts';
import { hojaConMonedas } from '../hoja.ts';
import { leerOperaciones, type Operacion, valorDeTomas } from './ficha.ts';

/** Whether `o` was delivered, and its buyer or the lender still has something to pay. */
export const ENTREGADA_SIN_COBRAR = sql`(
  o.estado = 'entregada'
  AND o.precio_centavos + IIF(o.gastos_a_cargo = 'comprador', o.gastos_transferencia_centavos, 0)
      > o.financiado_centavos
        + (SELECT TOTAL(valor_centavos) FROM operacion_tomas WHERE operacion_id = o.id AND activo = 1)
        + (SELECT TOTAL(equivalente_centavos) FROM operacion_pagos WHERE operacion_id = o.id AND activo = 1))`;

/**
 * A delivered sale stays among the open ones until its money is in. That condition counts outside
 * credit only once it is paid, so a sale with `faltaCentavos` at 0 and 30,000 still due from the
 * lender is listed.
 */
const POR_ESTADO = {
  abiertas: sql`(o.estado IN ('reservada', 'boleto') OR ${ENTREGADA_SIN_COBRAR})`,
  sinCobrar: ENTREGADA_SIN_COBRAR,
  todas: sql`TRUE`,
};

/** The summary counts each kind, and the list shows it. */
export function reservasConAviso() {
  // Built on each call, because the fragments carry today's date. A date before today is overdue
  // and today's is still about to expire, so no reservation falls into both; one without a date
  // falls into neither.
  const pronto = dentroDe(DIAS_DE_ANTICIPACION.reserva);
  return {
    vencida: sql`o.estado = 'reservada' AND o.reserva_hasta < ${hoy()}`,
    porVencer: sql`o.estado = 'reservada' AND o.reserva_hasta BETWEEN ${hoy()} AND ${pronto}`,
  };
}

/** `filtro` is {q, estado, aviso, desde, hasta, clienteId}. Newest first. */
export function listarOperaciones(db: Base, filtro: Campos, conCostos: boolean): Operacion[] {
  const estado = texto(filtro.estado) || 'abiertas';
  const q = texto(filtro.q).trim();
  const avisos = reservasConAviso();
  // The condition on the state is always there, so the WHERE is never left empty. A value that
  // isn't a key above is compared with the column as it came, which is how `anulada` works. Dates
  // that aren't valid are ignored, and the last day is included through an exclusive bound at its
  // end.
  const condiciones = [
    esClaveDe(POR_ESTADO, estado) ? POR_ESTADO[estado] : sql`o.estado = ${estado}`,
    ...(esFecha(filtro.desde) ? [sql`o.fecha >= ${inicioDia(filtro.desde)}`] : []),
    ...(esFecha(filtro.hasta) ? [sql`o.fecha < ${finDia(filtro.hasta)}`] : []),
    ...(esClaveDe(avisos, filtro.aviso) ? [avisos[filtro.aviso]] : []),
    ...(q ? [buscandoOperacion(q, 3)] : []),
    ...(filtro.clienteId === undefined ? [] : [sql`o.cliente_id = ${idDe(filtro.clienteId)}`]),
  ];
  const cuales = sql`WHERE ${unir(condiciones, ' AND ')} ORDER BY o.id DESC LIMIT ${LIMITE.operaciones}`;
  return leerOperaciones(db, cuales, conCostos);
}

/** For a customer's record: a unit that was handed over, or a plan that runs. */
export function debeDeUnidades(db: Base, clienteId: number): string | undefined {
  const suyas = sql`WHERE o.cliente_id = ${clienteId} AND o.estado <> 'anulada'`;
  // A plan with a balance is a debt even before the delivery; without one, only a delivered unit
  // is. Since `faltaCentavos` takes pending outside credit as covered, what the lender owes isn't
  // held against the customer.
  const conDeuda = leerOperaciones(db, suyas, false).find(
    (o) => o.plan?.saldoCentavos || (o.estado === 'entregada' && o.faltaCentavos > 0),
  );
  return conDeuda && `una parte de la operación N.º ${conDeuda.numero} (${conDeuda.unidad})`;
}

/** By buyer `c`, unit `u` or the number of `o`; by plate from that many letters and digits on. */
export function buscandoOperacion(q: string, largoDeDominio: number): Sql {
  const dominio = normalizarDominio(q);
  // A part that doesn't apply becomes null, and a comparison with NULL matches nothing. With a
  // minimum of 3, "2" is looked up as a number but not as a plate, while "AB 123" loses its space
  // and finds AB123CD.
  return sql`(o.numero = ${/^\d+$/.test(q) ? Number(q) : null}
              OR instr(u.dominio, ${dominio.length >= largoDeDominio ? dominio : null}) > 0
              OR ${contiene(sql`c.nombre || ' ' || u.marca || ' ' || u.modelo`, q)})`;
}

export function exportarOperaciones(db: Base, filtro: Campos, conCostos: boolean): HojaXlsx[] {
  // The column is recognised by identity, so `COLUMNAS` has to contain this very constant and not
  // a copy of it.
  const columnas = COLUMNAS.filter((columna) => conCostos || columna !== GANANCIA);
  return [hojaConMonedas('Operaciones', columnas, listarOperaciones(db, filtro, conCostos))];
}

/**
 * Has to stand before `COLUMNAS`, which reads it as the module loads.
 */
const GANANCIA: Columna<Operacion> = [
  'Ganancia estimada',
  'dinero',
  15,
  (o) => pesosXlsx(o.gananciaCentavos),
];

/**
 * "Crédito" is the whole credit agreed, while "Cobrado" includes what the lender has paid of it,
 * so the two overlap and shouldn't be added up.
 */
const COLUMNAS: readonly Columna<Operacion>[] = [
  ['N.º', 'numero', 7, (o) => o.numero],
  ['Fecha', 'fechaHora', 16, (o) => o.fecha],
  ['Comprador', 'texto', 26, (o) => o.cliente],
  ['Documento', 'texto', 14, (o) => o.documento],
  ['Unidad', 'texto', 30, (o) => o.unidad],
  ['Dominio', 'texto', 11, (o) => formatearDominio(o.dominio)],
  ['Estado', 'texto', 11, (o) => NOMBRE_ESTADO_OPERACION[o.estado]],
  ['Moneda', 'texto', 9, (o) => NOMBRE_MONEDA[o.moneda]],
  ['Precio', 'dinero', 15, (o) => pesosXlsx(o.precioCentavos)],
  ['Gastos de transferencia', 'dinero', 14, (o) => pesosXlsx(o.gastosTransferenciaCentavos)],
  ['A cargo de', 'texto', 11, (o) => NOMBRE_A_CARGO[o.gastosACargo]],
  ['Usados tomados', 'dinero', 15, (o) => pesosXlsx(valorDeTomas(o.tomas))],
  ['Crédito', 'dinero', 14, (o) => pesosXlsx(o.creditoTerceroCentavos)],
  ['Cobrado', 'dinero', 14, (o) => pesosXlsx(o.pagadoCentavos)],
  ['Falta', 'dinero', 14, (o) => pesosXlsx(o.faltaCentavos)],
  GANANCIA,
  ['Boleto', 'fecha', 11, (o) => o.boletoFecha],
  ['Entrega', 'fecha', 11, (o) => o.entrega?.fecha],
];
