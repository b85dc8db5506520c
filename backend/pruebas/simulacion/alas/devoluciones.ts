/*
 * Sells something, brings all of it back by a random route and compares the shop's accounts before
 * and after. The route may include a dearer catalogue, an instalment, a partial return and an
 * exchange, and the last return takes whatever is left. Because the comparison covers the whole
 * shop, nothing unrelated that moves customers' money may happen in between.
 */
import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, lista, type Sql, sql } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { cobrarCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/cobros.ts';
import { obtenerPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { obtenerVenta } from '#servidor/lib/ventas/ficha.ts';
import { dentroDe } from '#shared/formato.ts';
import { MEDIOS } from '#shared/ventas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { cuantoSale, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { clientesActivos, importe, variantes } from '../elegir.ts';
import { aumentar } from './catalogo.ts';
import { comprarPackYUnidades } from './compras.ts';

/** Sales of which everything comes back in the end, with the ways to pay and the invoices of all wings. */
export const DEVOLUCIONES: Ala = {
  pasos: [{ nombre: 'vender algo, y que vuelva todo', peso: 6, hacer: venderYQueVuelvaTodo }],
};

/**
 * However it was paid and however it comes back: at once, by parts or through an exchange. The shop keeps surcharges
 * and interest at most, and nobody goes on owing what they don't have.
 */
function venderYQueVuelvaTodo(tienda: Tienda): void {
  const { db, uno } = tienda;
  const clienteId = uno(clientesActivos(db));
  const antes = cuentasDe(db);
  const deQuien = { clienteId, facturar: uno([true, false]) };
  // The till is asked for the total first, and the payments are made to match it. A negative
  // total, when things only come back, ends up with no payments.
  const comprar = (items: Campos[], mas: Campos = {}) => {
    const entrada = { ...deQuien, ...mas, items };
    return vender(db, { ...entrada, pagos: pagosPor(tienda, cuantoSale(db, entrada), clienteId) }).id;
  };

  // Reassigned after an exchange, because what remains to be returned is then in the new sale.
  let venta = comprar(llevar(tienda), { descuentoCentavos: uno([0, 0, 777]) });
  // Between sale and return, so that a refund reckoned at today's prices would differ from what
  // was paid.
  if (uno([true, false])) encarecer(tienda);
  try {
    if (uno([true, false])) pagarUnaCuota(db, venta);
    // Half of each line, rounded up: 3 units bring back 2, and a single unit comes back whole.
    if (uno([true, false])) comprar(loQueVuelve(db, venta, (queda) => Math.ceil(queda / 2)));
    if (uno([true, false])) {
      const vuelve = loQueVuelve(db, venta);
      // The partial return may have taken everything already, and then there is nothing to
      // exchange.
      if (vuelve.length > 0) venta = comprar([...vuelve, ...llevar(tienda)]);
    }
    const resto = loQueVuelve(db, venta);
    const reintegro = uno([null, { medio: 'efectivo' }, { medio: 'credito' }, { medio: 'cuenta' }]);
    if (resto.length > 0) comprar(resto, { reintegro });
  } catch (error) {
    // A refusal to take things back is a failure here, so it stops being an `ErrorUsuario`. The
    // first sale is outside the `try`, and its refusal keeps its type.
    throw error instanceof ErrorUsuario ? new Error(`No lo dejó volver: ${error.message}`) : error;
  }

  const ahora = cuentasDe(db);
  // Money and debt are added, so a sale on account that is fully returned gives 0. If 1000 was
  // paid with a surcharge of 100 and only the 1000 goes back, 100 stays.
  const quedo = ahora.entro + ahora.saldos - antes.entro - antes.saldos;
  assert(quedo >= 0, `Se devolvieron ${-quedo} centavos de más`);
  assert(
    ahora.deben <= antes.deben,
    `Se siguen debiendo ${ahora.deben - antes.deben} centavos de lo que volvió`,
  );
}

/** Everything costs something else by now, unless there is nothing to buy. */
function encarecer(tienda: Tienda): void {
  try {
    tienda.uno([comprarPackYUnidades, aumentar])(tienda);
  } catch (error) {
    if (!(error instanceof ErrorUsuario)) throw error;
  }
}

function llevar({ db, uno }: Tienda): Campos[] {
  return Array.from({ length: uno([1, 2, 3]) }, () => ({
    varianteId: uno(variantes(db)),
    cantidad: uno([1, 2, 3, 700]),
    precioUnitarioCentavos: uno([null, importe(uno)]),
    descuentoCentavos: uno([0, 0, 333]),
  }));
}

/**
 * Only lines with units left: 3 sold and 1 returned gives 2 to `cuanto`. The returned lines of an
 * exchange have negative quantities and drop out by the same test.
 */
export function loQueVuelve(db: Base, ventaId: number, cuanto = (queda: number) => queda): Campos[] {
  return obtenerVenta(db, ventaId)
    .renglones.filter((r) => r.cantidad > r.devueltoCantidad)
    .map(({ id, varianteId, cantidad, devueltoCantidad }) => ({
      varianteId,
      devuelveItemId: id,
      cantidad: cuanto(cantidad - devueltoCantidad),
    }));
}

function pagosPor({ uno }: Tienda, total: number, clienteId: number): Campos[] {
  const plan = {
    cuotas: 3,
    frecuencia: 'mensual',
    primerVencimiento: dentroDe(7),
    interesMensual: uno([0, 4.35]),
  };
  // All in one way, or a third and the rest: 1000 becomes 333 and 667. The filter removes parts
  // that aren't above zero.
  const parte = uno([total, total, Math.floor(total / 3)]);
  return [
    {
      ...uno<Campos>([
        { medio: 'efectivo' },
        { medio: 'credito' },
        { medio: 'cuenta', refId: clienteId, superarTope: true },
        { medio: 'plan', refId: clienteId, plan },
      ]),
      importeCentavos: parte,
    },
    { medio: uno(['efectivo', 'credito']), importeCentavos: total - parte },
  ].filter((pago) => pago.importeCentavos > 0);
}

function pagarUnaCuota(db: Base, ventaId: number): void {
  // A sale not paid by plan has no rows, and nothing is collected.
  for (const id of columna<number>(db, sql`SELECT id FROM cuotas_planes WHERE venta_id = ${ventaId}`)) {
    // At least one centavo, so that the payment is never for zero.
    const importeCentavos = Math.max(1, obtenerPlanPropio(db, id).cuotaCentavos);
    cobrarCuotasPropias(db, id, { importeCentavos, medio: 'efectivo' }, AUTOR, TODAS);
  }
}

/** The money that came in, less the vouchers that the shop still has to honour, and what customers owe it. */
function cuentasDe(db: Base): { entro: number; saldos: number; deben: number } {
  const suma = (consulta: Sql) => dato<number>(db, consulta) ?? 0;
  const planes = suma(sql`
    SELECT TOTAL(importe_centavos - pagado_centavos) FROM cuotas_plan_cuotas
    WHERE plan_id IN (SELECT id FROM cuotas_planes WHERE estado = 'vigente')`);
  const cuentas = sql`SELECT SUM(importe_centavos) AS saldo FROM cuenta_movimientos WHERE activo = 1 GROUP BY cliente_id`;
  // Credit balances lower `saldos` but not `deben`: with customers at 500 and -200, the first gets
  // 300 and the second 500. Otherwise one customer's credit could hide another's debt.
  return {
    entro: suma(sql`
      SELECT (SELECT TOTAL(p.importe_centavos + p.recargo_centavos)
              FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
              WHERE v.estado = 'cerrada' AND p.medio IN (${lista(MEDIOS)}))
           + (SELECT TOTAL(importe_centavos) FROM cobros WHERE activo = 1)
           - (SELECT TOTAL(saldo_centavos) FROM vales WHERE activo = 1)`),
    saldos: planes + suma(sql`SELECT TOTAL(saldo) FROM (${cuentas})`),
    deben: planes + suma(sql`SELECT TOTAL(MAX(0, saldo)) FROM (${cuentas})`),
  };
}
