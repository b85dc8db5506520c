/*
 * Makes, annuls and secures instalment plans, and undoes each of these, keeping the operation's
 * financed amount in step. Making a plan adds its capital to that amount; annulling takes off only
 * the capital nobody has paid, and undoing the annulment adds it back. Each request runs in one
 * transaction, which also records what its undo needs, and ends by reading the plan again. The
 * undo functions open no transaction themselves.
 */
import { calcularPlan, type DatosPlan, frecuenciaDe, NOMBRE_GARANTIA } from '#shared/financiacion.ts';
import { formatearMoneda, LIMITES_DE_PLAN } from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, type Columnas, dato, insertar, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  estaVacio,
  idDe,
  leerDecimal,
  leerEntero,
  loEscrito,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { ahora, conCambios, esFecha, fechaONada, hoy } from '../entrada.ts';
import { filaGuardada } from '../instantanea.ts';
import {
  escribirOperacion,
  type Operacion,
  obtenerOperacion,
  operacionAbierta,
} from '../operaciones/ficha.ts';
import { configFinanciacion, validarMora } from './config.ts';
import { capitalSinPagar, cuotasDe } from './cuotas.ts';
import { type FilaPlan, filaPlan, type Garantia, garantiaDe, obtenerPlan, type Plan } from './ficha.ts';

/** A plan's capital counts as covered in its operation; once the plan is annulled, only what was paid of it. */

/**
 * `datos` is {operacionId, capitalCentavos, cuotas, frecuencia, primerVencimiento, metodo, tasa, moraDiaria, garantia
 * and its fields, notas}.
 */
export function crearPlan(db: Base, datos: Campos, autorId: number): Plan {
  return transaccion(db, () => {
    const operacion = operacionAbierta(db, idDe(datos.operacionId));
    const { numero, cliente, moneda, totalCentavos } = operacion;
    // Checked before the terms are read: a plan usually leaves nothing to finance, and the user
    // would be told about the balance instead of the plan.
    if (operacion.plan) {
      throw new ErrorUsuario(
        'Esa operación ya tiene un plan de cuotas.',
        'Para cambiarlo, anulá el plan (si no tiene cobros) y armalo de nuevo.',
      );
    }
    const pactado = leerPactado(datos, operacion);
    const { capitalCentavos: capital, cuotas, frecuencia } = pactado;
    // Only an empty rate takes the configured one. A written 0 is a choice and stays 0. Either way
    // the number is copied into the plan, so later changes to the settings don't reach it.
    const mora = estaVacio(datos.moraDiaria)
      ? configFinanciacion(db).moraDiaria
      : validarMora(datos.moraDiaria);
    // An unknown or missing kind counts as no guarantee and doesn't stop the sale.
    const garantia = validarGarantia(
      esClaveDe(NOMBRE_GARANTIA, datos.garantia) ? datos.garantia : 'ninguna',
      datos,
    );
    const plan = calcularPlan(pactado);

    const fecha = ahora();
    // The down payment is all that isn't financed, whether collected or not: a price of 1000 with
    // 600 financed gives 400.
    const id = insertar(db, 'planes_financiacion', {
      operacion_id: operacion.id,
      fecha,
      moneda,
      contado_centavos: totalCentavos,
      anticipo_centavos: totalCentavos - capital,
      capital_centavos: capital,
      cuotas,
      frecuencia,
      primer_vencimiento: pactado.primerVencimiento,
      metodo: pactado.metodo,
      tasa: pactado.tasa,
      tna: plan.tna,
      tea: plan.tea,
      cft: plan.cft,
      cuota_centavos: plan.cuotaCentavos,
      total_centavos: plan.totalCentavos,
      mora_diaria: mora,
      ...garantia,
      notas: textoOpcional(datos.notas, 500),
      usuario_id: autorId,
      actualizado: fecha,
    });
    // The instalments are stored, not worked out again on reading, so what the buyer agreed to
    // stays fixed. What was paid on them is later written to these same rows.
    for (const c of plan.cuotas) {
      insertar(db, 'plan_cuotas', {
        plan_id: id,
        numero: c.numero,
        vencimiento: c.vencimiento,
        capital_centavos: c.capitalCentavos,
        interes_centavos: c.interesCentavos,
        importe_centavos: c.importeCentavos,
      });
    }
    // Adds to what was financed before, which may still hold the paid capital of an annulled plan:
    // 22000 kept and 78000 now make 100000.
    escribirOperacion(db, operacion.id, { financiado_centavos: operacion.financiadoCentavos + capital });
    // The plural is made by adding the ending, as in 'mensual' and 'mensuales', so a new frequency
    // has to form its plural the same way.
    const como = `${cuotas} cuotas ${frecuencia}es de ${formatearMoneda(plan.cuotaCentavos, moneda)}`;
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'plan_financiacion',
      entidadId: id,
      descripcion: `Financió ${formatearMoneda(capital, moneda)} de la operación N.º ${numero} (${cliente}) en ${como}`,
      antes: { id },
    });
    return obtenerPlan(db, id);
  });
}

/** `cambios` is {garantia, its fields, garantiaLiberada}; what doesn't come stays. */
export function guardarGarantia(db: Base, id: number, cambios: Campos, autorId: number): Plan {
  return transaccion(db, () => {
    const plan = planSinAnular(db, id);
    const garantia = esClaveDe(NOMBRE_GARANTIA, cambios.garantia) ? cambios.garantia : plan.garantia;
    // Starts from the stored fields, so a request with only the release date passes the check
    // below with the other fields as they were.
    const datos = conCambios(garantiaDe(plan), cambios);
    const columnas = validarGarantia(garantia, datos);
    // A plan without a guarantee can't have one released, so changing the kind to 'ninguna' also
    // clears the date.
    const liberada = garantia === 'ninguna' ? null : fechaONada(datos.garantiaLiberada);
    // Works on text because dates are written year first, and lets today through.
    if (liberada && liberada > hoy()) {
      throw new ErrorUsuario('La fecha de liberación no puede ser posterior a hoy.');
    }
    escribirPlan(db, id, { ...columnas, garantia_liberada: liberada });

    const delPlan = `del plan de la operación N.º ${plan.operacion_numero}`;
    const { prenda_inscripcion, pagares_cantidad, pagares_numeracion, garantia_liberada } = plan;
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'plan_garantia',
      entidadId: id,
      descripcion:
        liberada && !garantia_liberada
          ? `${garantia === 'prenda' ? 'Levantó la prenda' : 'Devolvió los pagarés'} ${delPlan} (${plan.cliente})`
          : `Cambió la garantía ${delPlan}: ${NOMBRE_GARANTIA[garantia].toLowerCase()}`,
      antes: {
        id,
        garantia: plan.garantia,
        prenda_inscripcion,
        pagares_cantidad,
        pagares_numeracion,
        garantia_liberada,
      },
    });
    return obtenerPlan(db, id);
  });
}

/** The owner also ends one that was being paid: what it brought in stays in the sale. */
export function anularPlan(db: Base, id: number, autorId: number, esDueno: boolean): Plan {
  return transaccion(db, () => {
    const { estado, operacion_numero, cliente } = filaPlan(db, id);
    if (estado === 'anulado') throw new ErrorUsuario('El plan ya está anulado.');
    // Comes before the check on the state, so someone who isn't the owner hears about the
    // collections even when the plan is already paid in full.
    if (!esDueno) verificarSinCobros(db, id);
    if (estado !== 'vigente') throw new ErrorUsuario('El plan ya está pagado.');
    anularPlanInterno(db, id);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'plan_anulado',
      entidadId: id,
      descripcion: `Anuló el plan de cuotas de la operación N.º ${operacion_numero} (${cliente})`,
      antes: { id },
    });
    return obtenerPlan(db, id);
  });
}

/** Inside the caller's transaction, which audits it. The instalments stay, as history. */
export function anularPlanInterno(db: Base, id: number): void {
  const { estado, operacion_id } = filaPlan(db, id);
  // A second call must do nothing, or the unpaid capital would be taken off the operation twice.
  if (estado === 'anulado') return;
  escribirPlan(db, id, { estado: 'anulado' });
  // Of 80000 financed with 22000 of capital paid, 58000 comes off and the 22000 goes on counting
  // as covered.
  sumarFinanciado(db, operacion_id, -capitalSinPagar(cuotasDe(db, id)));
}

/**
 * Reads the operation again instead of taking the amount from the caller, so the sum starts from
 * what is stored now. `centavos` is negative when a plan is annulled.
 */
function sumarFinanciado(db: Base, operacionId: number, centavos: number): void {
  const { financiadoCentavos } = obtenerOperacion(db, operacionId);
  escribirOperacion(db, operacionId, { financiado_centavos: financiadoCentavos + centavos });
}

function verificarSinCobros(db: Base, planId: number): void {
  // Only receipts in force count. Those that were undone stay in the table and must not block the
  // annulment.
  if (dato(db, sql`SELECT 1 FROM plan_pagos WHERE plan_id = ${planId} AND activo = 1`) === undefined) return;
  throw new ErrorUsuario(
    'El plan ya tiene cuotas cobradas.',
    'Deshacé esos cobros desde Actividad, del último al primero, o pedile al dueño que lo anule.',
  );
}

/**
 * Lets paid plans through, since their guarantee is still to be handled.
 */
export function planSinAnular(db: Base, id: number): FilaPlan {
  const plan = filaPlan(db, id);
  if (plan.estado === 'anulado') throw new ErrorUsuario('El plan está anulado.');
  return plan;
}

export function escribirPlan(db: Base, id: number, columnas: Columnas): void {
  // The date goes last so that it wins over one in `columnas`, and every write made through here
  // is stamped.
  actualizar(db, 'planes_financiacion', id, { ...columnas, actualizado: ahora() });
}

// --- What a request gives ------------------------------------------------------------------------

function leerPactado(datos: Campos, { faltaCentavos, moneda }: Operacion): DatosPlan {
  if (faltaCentavos === 0) throw new ErrorUsuario('No queda saldo para financiar.');
  // With nothing written, it finances all that is missing. A written 0 is kept as written and
  // refused by the range.
  const capitalCentavos = leerEntero(
    loEscrito(datos.capitalCentavos) ?? faltaCentavos,
    [1, Infinity],
    'Escribí cuánto se financia.',
  );
  if (capitalCentavos > faltaCentavos) {
    throw new ErrorUsuario(
      `Se puede financiar hasta lo que falta cobrar (${formatearMoneda(faltaCentavos, moneda)}).`,
    );
  }
  const cuotas = leerEntero(
    datos.cuotas,
    [1, LIMITES_DE_PLAN.cuotas],
    'Revisá la cantidad de cuotas.',
    `Entre 1 y ${LIMITES_DE_PLAN.cuotas}.`,
  );
  const { primerVencimiento } = datos;
  if (!esFecha(primerVencimiento)) throw new ErrorUsuario('Elegí cuándo vence la primera cuota.');
  // The text comparison is sound only because `esFecha` has just accepted the value.
  if (primerVencimiento < hoy()) throw new ErrorUsuario('La primera cuota tiene que vencer hoy o después.');

  const metodo = datos.metodo === 'directo' ? 'directo' : 'frances';
  // A missing rate means a plan without interest. The upper limit depends on the method, because
  // one rate is yearly and the other monthly.
  const tasa = leerDecimal(
    datos.tasa ?? 0,
    [0, LIMITES_DE_PLAN[metodo]],
    'Revisá la tasa.',
    QUE_TASA[metodo],
  );
  return {
    capitalCentavos,
    cuotas,
    frecuencia: frecuenciaDe(datos.frecuencia),
    primerVencimiento,
    metodo,
    tasa,
  };
}

const QUE_TASA = {
  frances: 'Es la tasa nominal anual en %, por ejemplo 60.',
  directo: 'Es el porcentaje por mes sobre lo financiado, por ejemplo 4.',
};

/** The fields of the other kinds are cleared. */
function validarGarantia(garantia: Garantia, datos: Campos): Columnas {
  // For the other kinds the notes' fields are read from an empty object, so they end up null and a
  // wrong count left in the form raises no error.
  const pagares = garantia === 'pagares' ? datos : {};
  const cantidad = estaVacio(pagares.pagaresCantidad)
    ? null
    : leerEntero(pagares.pagaresCantidad, [1, 200], 'Revisá la cantidad de pagarés.');
  return {
    garantia,
    prenda_inscripcion: garantia === 'prenda' ? fechaONada(datos.prendaInscripcion) : null,
    pagares_cantidad: cantidad,
    pagares_numeracion: textoOpcional(pagares.pagaresNumeracion, 80),
  };
}

// --- Undoing -------------------------------------------------------------------------------------

export const deshacerPlan: Deshacedor = (db, { antes }) => {
  const id = idDe(campos(antes).id);
  // Collections made since then have to be undone first, whoever asks. Here the owner has no
  // exception, unlike in `anularPlan`.
  verificarSinCobros(db, id);
  anularPlanInterno(db, id);
};

export const deshacerPlanAnulado: Deshacedor = (db, { antes }) => {
  const { id, operacion_id } = filaPlan(db, idDe(campos(antes).id));
  // Worked out from the instalments, which the annulment left alone, so it is the same amount that
  // was taken off.
  const sinPagar = capitalSinPagar(cuotasDe(db, id));
  const { plan, estado, faltaCentavos } = obtenerOperacion(db, operacion_id);
  if (plan) throw new ErrorUsuario('La operación ya tiene otro plan.');
  if (estado === 'anulada') throw new ErrorUsuario('La operación está anulada.');
  // The balance may have been paid another way in the meantime. With 100000 to return and 99999
  // open, the operation would be covered beyond its price; an equal amount still fits.
  if (sinPagar > faltaCentavos) throw new ErrorUsuario('La operación cambió después: ya no queda ese saldo.');
  // Both writes are needed: the state makes the plan collectable again, and the sum makes its
  // unpaid capital count as covered in the operation.
  escribirPlan(db, id, { estado: 'vigente' });
  sumarFinanciado(db, operacion_id, sinPagar);
};

export const deshacerGarantia: Deshacedor = (db, { antes }) => {
  // The stored row holds every guarantee column, nulls included, so fields that the change filled
  // in are emptied again.
  const { id, columnas } = filaGuardada(antes);
  escribirPlan(db, id, columnas);
};
