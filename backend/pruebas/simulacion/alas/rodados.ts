/*
 * Runs a vehicle agency at random: units come in, are reserved, signed for, financed, delivered,
 * paid to their owners, and much of that is annulled or undone. Small helpers draw the amounts and
 * pick recent rows, mostly ones in a fitting state but now and then others, so that steps also
 * meet operations and plans that are already closed. Steps share nothing but the database, which
 * is why each looks up its own unit, operation or plan. The queries at the end tie the tables
 * together: units to operations, payments to cobros, plans to instalments, and settlements to what
 * the owner was due.
 */
import { sql, transaccion } from '#servidor/db/sql.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { guardarCotizacion } from '#servidor/lib/rodados/config.ts';
import {
  devolverLiquidacion,
  guardarContrato,
  pagarLiquidacion,
} from '#servidor/lib/rodados/consignaciones.ts';
import { marcarAvisos } from '#servidor/lib/rodados/financiacion/cobranza.ts';
import { cancelarPlan, cobrarCuotas } from '#servidor/lib/rodados/financiacion/cobrar.ts';
import { filaPlan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { anularPlan, crearPlan, guardarGarantia } from '#servidor/lib/rodados/financiacion/planes.ts';
import { guardarInteresado } from '#servidor/lib/rodados/interesados.ts';
import { anularOperacion } from '#servidor/lib/rodados/operaciones/anular.ts';
import { cambiarReserva, entregarUnidad, firmarBoleto } from '#servidor/lib/rodados/operaciones/avance.ts';
import { cambiarCondiciones } from '#servidor/lib/rodados/operaciones/condiciones.ts';
import { excesoDe, obtenerOperacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { registrarPagoOperacion } from '#servidor/lib/rodados/operaciones/pagos.ts';
import { crearOperacion } from '#servidor/lib/rodados/operaciones/reservar.ts';
import { agregarToma } from '#servidor/lib/rodados/operaciones/tomas.ts';
import { resumenRodados } from '#servidor/lib/rodados/resumen.ts';
import { guardarTramite, iniciarTramite } from '#servidor/lib/rodados/tramites.ts';
import { cambiarEstadoUnidad } from '#servidor/lib/rodados/unidades/estado.ts';
import { agregarGasto, quitarGasto } from '#servidor/lib/rodados/unidades/gastos.ts';
import { guardarUnidad } from '#servidor/lib/rodados/unidades/guardar.ts';
import { dentroDe } from '#shared/formato.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { aVecesConVuelta, conVuelta } from '../conVuelta.ts';
import {
  clientesActivos,
  ids,
  importe,
  medio,
  persona,
  type Uno,
  ultimoId,
  ultimos,
  unaDeCada,
} from '../elegir.ts';
import { seDevolvio } from '../usado.ts';

/**
 * Pesos twice as often as dollars.
 */
const moneda = (uno: Uno) => uno(['ARS', 'ARS', 'USD']);
/**
 * A rate of 3.333 brings rounding into play: 100 US cents make 333.3 centavos, stored as whole
 * ones. That is why the invariant comparing a payment with its cobro lets them differ by a hair
 * over half a centavo.
 */
const cotizacion = (uno: Uno) => uno([1, 3.333, 12.5]);
/**
 * Zero is among the prices, and the odd last centavo of 50,000,001 makes percentages and
 * instalments come out uneven.
 */
const precio = (uno: Uno) => uno([0, 2_000_000, 20_000_000, 50_000_001]);
const conCostos = (uno: Uno) => !unaDeCada(uno, 4);
const pago = (uno: Uno) => ({
  medio: medio(uno),
  moneda: moneda(uno),
  importeCentavos: importe(uno),
  cotizacion: cotizacion(uno),
});

/** Of few plates, so that they meet. */
const vehiculo = (uno: Uno) => ({
  marca: 'Fiat',
  modelo: 'Uno',
  dominio: `AAA1${uno([1, 2, 3, 4])}${uno([1, 2, 3, 4, 5])}`,
});
/**
 * A used vehicle has two amounts, drawn separately: what it is taken for, and the price asked for
 * it afterwards.
 */
const usado = (uno: Uno) => ({ ...vehiculo(uno), valorCentavos: importe(uno), precioCentavos: precio(uno) });

/**
 * The condition is SQL placed after the table name, so callers can narrow the choice with
 * subqueries. Passing undefined is the same as leaving it out: the default applies and units in
 * any state qualify.
 */
const unidad = ({ db, uno }: Tienda, cuales = sql`TRUE`) => uno(ultimos(db, sql`unidades WHERE ${cuales}`));
const consignada = (t: Tienda) => unidad(t, sql`origen = 'consignacion' AND activo = 1`);
/**
 * The drawn 1 or 0 goes into the OR: with 1 each plan qualifies, annulled and finished ones too,
 * and with 0 only those in force.
 */
const plan = ({ db, uno }: Tienda) =>
  uno(ultimos(db, sql`planes_financiacion WHERE estado = 'vigente' OR ${unaDeCada(uno, 4) ? 1 : 0}`, 4));

/** Mostly one that is under way. */
function operacion({ db, uno }: Tienda): number {
  // The occasional unfiltered draw lets steps run into operations already delivered or annulled.
  const cuales = unaDeCada(uno, 5) ? sql`TRUE` : sql`estado IN ('reservada', 'boleto')`;
  return uno(ultimos(db, sql`operaciones WHERE ${cuales}`, 6));
}

/**
 * The invariants select offending rows, so an empty result is the good one. In the one on units
 * and operations, IS NOT compares nulls as values: an available unit without an operation gives
 * NULL on both sides and passes, while one with two live operations gives something like
 * 'boleto,reservada', which matches no state and is returned. Elsewhere refunds count as negative
 * amounts, so 500 paid and 500 given back add up to 0, which is allowed, and one centavo more
 * given back is not.
 */
export const RODADOS: Ala = {
  pasos: [
    {
      nombre: 'cambiar la cotización',
      peso: 1,
      hacer: ({ db, uno }) => guardarCotizacion(db, cotizacion(uno)),
    },
    conVuelta('cargar una unidad', 2, ({ db, uno }) => {
      // The minimum price may be higher than the price itself, which can be 0.
      const datos = {
        ...vehiculo(uno),
        estado: 'disponible',
        origen: uno(['compra', 'consignacion']),
        moneda: moneda(uno),
        precioCentavos: precio(uno),
        costoCentavos: importe(uno),
        precioMinimoCentavos: uno([null, 300_000]),
      };
      // Null in place of an id enters a new unit; the correction step below passes an existing id
      // and only the fields that change.
      guardarUnidad(db, null, datos, AUTOR, conCostos(uno));
    }),
    {
      nombre: 'corregir una unidad',
      peso: 1,
      hacer(t) {
        // All three candidates are built before one is chosen, so each consumes its random draws
        // even when it is discarded. Adding a candidate therefore shifts the draws that follow.
        const cambio = t.uno([vehiculo(t.uno), { moneda: moneda(t.uno) }, { precioCentavos: precio(t.uno) }]);
        guardarUnidad(t.db, unidad(t), cambio, AUTOR, conCostos(t.uno));
      },
    },
    conVuelta('cambiar el estado de una unidad', 1, (t) =>
      cambiarEstadoUnidad(
        t.db,
        unidad(t),
        { estado: t.uno(['disponible', 'preparacion', 'baja', 'devuelta']) },
        AUTOR,
      ),
    ),
    conVuelta('anotar un gasto de una unidad', 1, (t) => {
      // Currency and rate are drawn separately, so an amount in pesos may also carry a rate other
      // than 1.
      const datos = {
        ...pago(t.uno),
        detalle: 'Service',
        deCaja: t.uno([true, false]),
        descuentaDueno: t.uno([true, false]),
      };
      agregarGasto(t.db, unidad(t), datos, AUTOR);
    }),
    {
      nombre: 'quitar un gasto de una unidad',
      peso: 1,
      hacer(t) {
        // The unit must have an expense, as the next line draws one from that unit's own. Neither
        // query looks at activo, so an expense already removed may be drawn again.
        const id = unidad(t, sql`id IN (SELECT unidad_id FROM unidad_gastos)`);
        quitarGasto(t.db, id, t.uno(ids(t.db, sql`unidad_gastos WHERE unidad_id = ${id}`)), AUTOR);
      },
    },
    {
      // Step by step, few sales would get far enough for what comes after them.
      nombre: 'recibir una unidad y venderla',
      peso: 2,
      hacer: ({ db, uno }) =>
        transaccion(db, () => {
          // One more than the last unit's id, taken before anything is entered, so that the
          // buyer's name and the plate below differ from one run of the step to the next.
          const serie = ultimoId(db, sql`unidades`) + 1;
          const clienteId = guardarCliente(
            db,
            null,
            { nombre: `Comprador ${serie}`, documento: '1' },
            AUTOR,
          ).id;
          // The fixed plate comes after the spread and so replaces the drawn one. It runs from
          // VVV100 to VVV999, apart from the few AAA plates that are meant to collide. After 900
          // units it repeats: serie 5 and serie 905 both give VVV105.
          const datos = {
            ...vehiculo(uno),
            dominio: `VVV${100 + (serie % 900)}`,
            origen: 'consignacion',
            moneda: moneda(uno),
          };
          const unidadId = guardarUnidad(db, null, { ...datos, precioCentavos: 50_000_001 }, AUTOR, true).id;
          // The terms with the owner are agreed before the sale, since the step that pays owners
          // only picks units that have a commission type.
          guardarContrato(db, unidadId, { comisionValor: 5 }, AUTOR);
          const { id } = crearOperacion(db, { unidadId, clienteId, sena: pago(uno) }, AUTOR, TODAS, true);
          if (uno([true, false])) firmarBoleto(db, id, {}, AUTOR, true);
          // The first instalment falls due with no days to spare, so it can become overdue once
          // time moves on in the simulation.
          const financiado = {
            operacionId: id,
            capitalCentavos: 9_000_000,
            cuotas: 5,
            primerVencimiento: dentroDe(0),
            tasa: 60,
          };
          // Drawn apart from the signing above, so there are four outcomes: only reserved, signed,
          // financed, or both.
          if (uno([true, false])) crearPlan(db, financiado, AUTOR);
        }),
    },
    {
      nombre: 'reservar una unidad',
      peso: 2,
      hacer(t) {
        const { db, uno } = t;
        // One time in five the unit comes without a filter and may already be taken or gone. The
        // price may be null as well as a number, and one reservation in three brings a used
        // vehicle from the start.
        const datos = {
          unidadId: unidad(
            t,
            unaDeCada(uno, 5) ? undefined : sql`activo = 1 AND estado IN ('preparacion', 'disponible')`,
          ),
          clienteId: uno(clientesActivos(db)),
          moneda: moneda(uno),
          precioCentavos: uno([null, precio(uno)]),
          gastosTransferenciaCentavos: uno([0, 12_345]),
          tomas: uno([[], [], [usado(uno)]]),
          sena: uno([null, pago(uno)]),
        };
        crearOperacion(db, datos, AUTOR, TODAS, conCostos(uno));
      },
    },
    conVuelta('cobrar una operación', 2, (t) => {
      // The spread supplies means, currency, amount and rate, and only the kind is added.
      // Whichever kind is drawn, the payment must end up with a cobro of the same amount, means
      // and currency, as the invariants require.
      const datos = { ...pago(t.uno), tipo: t.uno(['pago', 'credito']) };
      registrarPagoOperacion(t.db, operacion(t), datos, AUTOR, TODAS, true);
    }),
    conVuelta('tomar un usado', 1, (t) =>
      agregarToma(t.db, operacion(t), usado(t.uno), AUTOR, conCostos(t.uno)),
    ),
    conVuelta('extender una reserva', 1, (t) =>
      cambiarReserva(t.db, operacion(t), dentroDe(t.uno([0, 9])), AUTOR, true),
    ),
    {
      nombre: 'cambiar las condiciones de una operación',
      peso: 1,
      hacer(t) {
        // The lender's name is sent even when its credit is 0, so a name without an amount is also
        // tried.
        const datos = {
          precioCentavos: precio(t.uno),
          creditoTerceroCentavos: t.uno([0, 99_999]),
          creditoTerceroEntidad: 'Banco',
        };
        cambiarCondiciones(t.db, operacion(t), datos, AUTOR, conCostos(t.uno));
      },
    },
    conVuelta('firmar un boleto', 2, (t) =>
      firmarBoleto(t.db, operacion(t), { comprador: { documento: '30111222' } }, AUTOR, true),
    ),
    conVuelta('entregar una unidad', 1, (t) =>
      entregarUnidad(t.db, operacion(t), { conSaldo: true, km: 5 }, AUTOR, true, true),
    ),
    {
      nombre: 'anular una operación',
      peso: 1,
      hacer(t) {
        // Each of the five answers is drawn on its own, which gives 32 combinations, including odd
        // ones such as returning the payments but keeping the used vehicle.
        const datos = {
          motivo: 'Desistió',
          pagos: t.uno(['devolver', 'no']),
          credito: t.uno(['devolver', 'no']),
          cuotas: t.uno(['devolver', 'no']),
          tomas: t.uno(['devolver', 'no']),
          liquidacion: t.uno(['devolver', 'no']),
        };
        // The last argument is true two times in three.
        anularOperacion(t.db, operacion(t), datos, AUTOR, true, t.uno([true, true, false]));
      },
    },
    conVuelta('financiar una operación', 2, (t) => {
      const { uno } = t;
      // A capital of 100,001 doesn't divide evenly: in 3 instalments it is 33,333.67 each, in 7 it
      // is 14,285.86, so the remainder has to land somewhere. A rate of 0 and a single instalment
      // are the edges of the same sums.
      const datos = {
        operacionId: operacion(t),
        capitalCentavos: uno([null, 100_001]),
        cuotas: uno([1, 3, 7]),
        frecuencia: uno(['mensual', 'semanal']),
        primerVencimiento: dentroDe(uno([0, 5])),
        metodo: uno(['frances', 'directo']),
        tasa: uno([0, 4.5, 49]),
        garantia: uno(['prenda', 'ninguna']),
      };
      // The invariants admit one plan that isn't annulled on a live operation and none on an
      // annulled one. The operation drawn may already have its plan, so this call also meets that
      // case.
      crearPlan(t.db, datos, AUTOR);
    }),
    {
      nombre: 'anular un plan de la agencia',
      peso: 1,
      hacer(t) {
        // The operation is needed as well as the plan, because what was overpaid on it decides
        // below whether the annulment may be tried there and back.
        const { id, operacion_id } = filaPlan(t.db, plan(t));
        // What was paid on an annulled plan still counts as financed, less the interest,
        // instalment by instalment and never below 0. With 2,000 of interest, an instalment with
        // 12,000 paid leaves 10,000, and one with 1,500 paid leaves nothing.
        const anular = () => anularPlan(t.db, id, AUTOR, t.uno([true, false]));
        // Where a little too much was paid, what is missing afterwards is less than the plan, which can't come back.
        return excesoDe(obtenerOperacion(t.db, operacion_id)) > 0 ? anular() : aVecesConVuelta(t, anular);
      },
    },
    conVuelta('cobrar cuotas de un plan de la agencia', 3, (t) =>
      cobrarCuotas(t.db, plan(t), { ...pago(t.uno), moraCentavos: t.uno([null, 0]) }, AUTOR, TODAS),
    ),
    conVuelta('cancelar un plan de la agencia', 1, (t) =>
      cancelarPlan(t.db, plan(t), { ...pago(t.uno), importeCentavos: null }, AUTOR, TODAS),
    ),
    {
      nombre: 'acordar una consignación',
      peso: 1,
      hacer: (t) =>
        guardarContrato(
          t.db,
          consignada(t),
          { comisionTipo: t.uno(['fija', 'porcentaje']), comisionValor: 7.5 },
          AUTOR,
        ),
    },
    conVuelta('pagarle al dueño de una unidad', 1, (t) => {
      // Only consigned units with agreed terms that were sold, delivered or given back. The last
      // kind matters because an invariant forbids an owner to hold both the unit and a positive
      // balance of money for it.
      const id = unidad(
        t,
        sql`consig_comision_tipo IS NOT NULL AND estado IN ('vendida', 'entregada', 'devuelta')`,
      );
      pagarLiquidacion(t.db, id, { medio: t.uno(['efectivo', 'transferencia']), aunqueFalte: true }, AUTOR);
    }),
    conVuelta('cobrarle al dueño lo que se le pagó', 1, (t) => {
      // Only units with a settlement still active, so there is something to take back from the
      // owner.
      const id = unidad(t, sql`id IN (SELECT unidad_id FROM consignacion_liquidaciones WHERE activo = 1)`);
      devolverLiquidacion(t.db, id, { medio: t.uno(['efectivo', 'transferencia']) }, AUTOR);
    }),
    {
      nombre: 'hacer el papeleo de la agencia',
      peso: 2,
      hacer(t) {
        const { db, uno } = t;
        // The list holds functions, and only the chosen one is called, by the parentheses at its
        // end. The rows the others would need are not looked up, unlike in a list of ready-made
        // values.
        return uno<() => unknown>([
          () => guardarGarantia(db, plan(t), { garantiaLiberada: uno([null, dentroDe(0)]) }, AUTOR),
          () => marcarAvisos(db, ultimos(db, sql`plan_cuotas`, 3)),
          () =>
            guardarInteresado(
              db,
              uno([null, 1]),
              { nombre: persona(uno), presupuestoCentavos: precio(uno) },
              AUTOR,
            ),
          () => iniciarTramite(db, operacion(t), { firma08: dentroDe(0) }, AUTOR),
          () => guardarTramite(db, uno(ids(db, sql`tramites`)), { pasos: { entregado: dentroDe(0) } }, AUTOR),
          () => resumenRodados(db),
        ])();
      },
    },
    {
      // Among all wings' changes, those of one sale would soon be out of reach.
      nombre: 'deshacer algo de la agencia',
      peso: 2,
      hacer({ db, uno }) {
        // Undo entries and changes already undone are left out, so each row drawn is a change
        // still standing. In GLOB the underscore is an ordinary character, so 'plan_*' needs it
        // literally, where LIKE would accept any character there.
        const suyos = sql`auditoria WHERE accion <> 'deshacer' AND deshecha_por IS NULL AND (
          entidad GLOB 'unidad*' OR entidad GLOB 'operacion*' OR entidad GLOB 'plan_*' OR entidad GLOB 'consignacion*')`;
        // Drawn from the last 25 and not just the newest, so a change may be undone while later
        // ones rest on it.
        deshacer(db, uno(ultimos(db, suyos, 25)), AUTOR);
      },
    },
  ],

  hay: {
    unidad: sql`SELECT id, estado, costo_centavos, activo AS cuanto FROM unidades`,
    gastado: sql`SELECT id, importe_centavos * activo AS cuanto FROM unidad_gastos`,
    operacion: sql`
      SELECT id, estado, reserva_hasta, financiado_centavos,
             precio_centavos
               - (SELECT TOTAL(equivalente_centavos) FROM operacion_pagos WHERE operacion_id = o.id AND activo = 1)
               - (SELECT TOTAL(valor_centavos) FROM operacion_tomas WHERE operacion_id = o.id AND activo = 1) AS cuanto
      FROM operaciones o`,
    cuotaDeAgencia: sql`
      SELECT q.id, p.estado, q.mora_desde, q.importe_centavos - q.pagado_centavos - q.quita_centavos AS cuanto
      FROM plan_cuotas q JOIN planes_financiacion p ON p.id = q.plan_id WHERE p.estado <> 'anulado'`,
  },

  invariantes: {
    'ningún dominio está dos veces en el local': sql`
      SELECT dominio FROM unidades
      WHERE activo = 1 AND estado IN ('preparacion', 'disponible', 'reservada', 'vendida') AND dominio IS NOT NULL
      GROUP BY dominio HAVING COUNT(*) > 1`,
    'una unidad tiene a lo sumo una operación sin anular, y sus estados coinciden': sql`
      SELECT u.id, u.activo, u.estado, group_concat(o.estado) AS operaciones
      FROM unidades u LEFT JOIN operaciones o ON o.unidad_id = u.id AND o.estado <> 'anulada'
      GROUP BY u.id
      HAVING operaciones IS NOT CASE u.estado WHEN 'vendida' THEN 'boleto' WHEN 'reservada' THEN 'reservada'
                                              WHEN 'entregada' THEN 'entregada' END
          OR (operaciones IS NOT NULL AND u.activo = 0)`,
    'un usado vale en su operación mientras existe la unidad': sql`
      SELECT t.id FROM operacion_tomas t JOIN unidades u ON u.id = t.unidad_id WHERE t.activo <> u.activo`,
    'cada pago, devolución y recibo de la agencia tiene su cobro, por la misma plata': sql`
      SELECT p.*
      FROM (SELECT id, cobro_id, activo, medio, moneda, cotizacion, operacion_id AS ref_id,
                   IIF(tipo = 'devolucion', 'unidad_devolucion', 'unidad') AS tipo,
                   IIF(tipo = 'devolucion', -importe_centavos, importe_centavos) AS importe
            FROM operacion_pagos
            UNION ALL
            SELECT r.id, cobro_id, activo, medio, r.moneda, cotizacion,
                   IIF(tipo = 'devolucion', operacion_id, plan_id),
                   IIF(tipo = 'devolucion', 'unidad_devolucion', 'cuota'),
                   IIF(tipo = 'devolucion', -importe_centavos, importe_centavos)
            FROM plan_pagos r JOIN planes_financiacion p ON p.id = r.plan_id) p
      LEFT JOIN cobros c ON c.id = p.cobro_id
      WHERE (c.activo AND NOT ${seDevolvio(sql`c.id`)}, c.tipo, c.ref_id, c.medio, c.moneda, COALESCE(c.importe_moneda_centavos, c.importe_centavos))
              IS NOT (p.activo, p.tipo, p.ref_id, p.medio, p.moneda, p.importe)
         OR ABS(c.importe_centavos - p.importe * IIF(p.moneda = 'USD', p.cotizacion, 1)) > 0.5001`,
    'ningún cobro de unidades o de cuotas queda sin su pago': sql`
      SELECT id, concepto FROM cobros
      WHERE tipo IN ('unidad', 'unidad_devolucion', 'cuota') AND id NOT IN (
        SELECT cobro_id FROM operacion_pagos UNION SELECT cobro_id FROM plan_pagos
        UNION SELECT cobro_id FROM cuotas_pagos WHERE cobro_id IS NOT NULL
        UNION SELECT antes ->> 'devolucionId' FROM auditoria WHERE entidad = 'cobro_devuelto' AND accion = 'crear')`,
    'de una operación nunca se devuelve más de lo que se pagó': sql`
      SELECT operacion_id, SUM(IIF(tipo = 'devolucion', -equivalente_centavos, equivalente_centavos)) AS pagado
      FROM operacion_pagos WHERE activo = 1 GROUP BY operacion_id HAVING pagado < 0
      UNION ALL
      SELECT plan_id, SUM(IIF(tipo = 'devolucion', -equivalente_centavos, equivalente_centavos)) AS pagado
      FROM plan_pagos WHERE activo = 1 GROUP BY plan_id HAVING pagado < 0`,
    'lo financiado de una operación es el capital de su plan, y de los que se anularon lo que se pagó': sql`
      SELECT o.id, o.financiado_centavos
      FROM operaciones o JOIN planes_financiacion p ON p.operacion_id = o.id
      GROUP BY o.id
      HAVING SUM(p.estado <> 'anulado') > (o.estado <> 'anulada')
          OR o.financiado_centavos <> IIF(o.estado = 'anulada', 0, TOTAL(IIF(p.estado <> 'anulado', p.capital_centavos,
               (SELECT SUM(MAX(0, pagado_centavos - interes_centavos)) FROM plan_cuotas WHERE plan_id = p.id))))`,
    'una cuota tiene lo que le aplicaron y le quitaron los recibos, y nunca más que su importe': sql`
      SELECT q.id, q.pagado_centavos, q.quita_centavos FROM plan_cuotas q
      WHERE q.pagado_centavos + q.quita_centavos > q.importe_centavos
         OR (q.pagado_centavos, q.quita_centavos) <> (
           SELECT TOTAL(a.value ->> 'importeCentavos'), TOTAL(a.value ->> 'quitaCentavos')
           FROM plan_pagos r, json_each(r.aplicado, '$.aplicado') a
           WHERE r.plan_id = q.plan_id AND r.activo = 1 AND a.value ->> 'cuota' = q.numero)`,
    'un plan está pagado cuando no le queda saldo, y sólo entonces': sql`
      SELECT p.id, p.estado FROM planes_financiacion p JOIN plan_cuotas q ON q.plan_id = p.id
      WHERE p.estado <> 'anulado' GROUP BY p.id
      HAVING (p.estado IN ('terminado', 'cancelado')) <> (SUM(importe_centavos - pagado_centavos - quita_centavos) = 0)`,
    'nadie se lleva su unidad con lo que cobró por ella': sql`
      SELECT u.id FROM unidades u JOIN consignacion_liquidaciones l ON l.unidad_id = u.id AND l.activo = 1
      WHERE u.estado = 'devuelta' AND u.origen = 'consignacion' GROUP BY u.id HAVING SUM(l.neto_centavos) > 0`,
    'lo que el dueño de una unidad cobró, menos lo que pagó, es lo que le tocaba la última vez': sql`
      SELECT unidad_id, SUM(neto_centavos) AS cobro,
             (SELECT precio_centavos - comision_centavos - gastos_centavos FROM consignacion_liquidaciones u
              WHERE u.unidad_id = l.unidad_id AND activo = 1 ORDER BY id DESC LIMIT 1) AS le_tocaba
      FROM consignacion_liquidaciones l WHERE activo = 1 GROUP BY unidad_id
      HAVING COUNT(DISTINCT moneda) = 1 AND ABS(cobro - le_tocaba) > IIF(moneda = 'USD', 100, 0)`,
  },
};
