/*
 * Works out what is due between the agency and the owner of a consigned unit, records each payment
 * as a row of consignacion_liquidaciones, and takes payments back. An account is either read from
 * a row that still stands or computed from the price, the commission, the expenses and the earlier
 * payments. Taking a payment back sets its row's activo to 0, and the next account leaves it out.
 * Each row also keeps the unit's cost from before it, so rows have to be taken back newest first.
 * The audit entries written along the way hold in `antes` what the undo functions at the end need.
 */
import { type Contrato, comisionConsignacion } from '#shared/agencia.ts';
import { redondear } from '#shared/formato.ts';
import { IMPORTE_MAXIMO_RODADOS } from '#shared/limites.ts';
import {
  convertirSiSePuede,
  formatearMoneda,
  loQueSePide,
  type Moneda,
  nombreUnidad,
} from '#shared/rodados.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { actualizar, columna, dato, fila, filas, insertar, sql, transaccion } from '../../db/sql.ts';
import { moverEfectivo } from '../caja/caja.ts';
import { devolverALaCaja } from '../caja/salidas.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  idDe,
  idsDe,
  leerDecimal,
  leerEntero,
  numeroDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { convertirAlDia, cotizacionDolar } from './config.ts';
import { DEVOLVIO_EL_DUENO, deshaceConCostos } from './costos.ts';
import { ahora, fechaAr, fechaONada } from './entrada.ts';
import { leerOperaciones, type Operacion, obtenerOperacion } from './operaciones/ficha.ts';
import { SU_OPERACION } from './unidades/ficha.ts';
import { contratoDe, type FilaUnidad, filaUnidad, unidadActiva } from './unidades/fila.ts';
import { listarGastos } from './unidades/gastos.ts';
import { AL_DIA, SIN_LIQUIDAR } from './unidades/lista.ts';

/** Units that their owners leave to be sold: the agreement with each, and what the owner is paid afterwards. */

/** In the unit's currency, or in the one it was paid in; only what the buyer owes is in the operation's. */
export interface Liquidacion {
  unidadId: number;
  unidad: string;
  dueno: string | null;
  /**
   * Null while no sale is in force, unless a payment from an annulled sale is still being shown.
   */
  operacionId: number | null;
  operacionNumero: number | null;
  moneda: Moneda;
  /**
   * 0 when there is no operation, as for a unit that went back to its owner.
   */
  precioVentaCentavos: number;
  comisionCentavos: number;
  gastosCentavos: number;
  /** Today's, also once it is paid. */
  gastos: { detalle: string; importeCentavos: number }[];
  /**
   * What the owner kept of an earlier sale that was annulled, or got before this one's price or their expenses changed.
   * It comes off what is due now.
   */
  yaCobradoCentavos: number;
  /** Below zero, what the owner owes. */
  netoCentavos: number;
  /** What the owner got of this sale. */
  deEstaVentaCentavos: number;
  /**
   * Adds the balance of the payment plan, if there is one, to what is missing from the operation
   * itself.
   */
  faltaCobrarCentavos: number;
  /** Sold, and the buyer owes nothing. */
  lista: boolean;
  /**
   * Null while the account is still to be paid; then the figures above are computed and not read
   * from a row.
   */
  pagada: { id: number; fecha: string; medio: MedioAlDueno; usuario: string; netoCentavos: number } | null;
}

/**
 * Cash goes through the till and leaves a movement to reverse later; a transfer leaves none.
 */
export type MedioAlDueno = 'efectivo' | 'transferencia';

/** `datos` is {comisionTipo, comisionValor, vence}. */
export function guardarContrato(db: Base, id: number, datos: Campos, autorId: number): Contrato {
  return transaccion(db, () => {
    const unidad = unidadConsignada(db, id);
    // Whatever isn't 'fija' is taken as a percentage. The two are read differently: a fixed amount
    // is a whole number up to IMPORTE_MAXIMO_RODADOS, a percentage may have decimals and stops at
    // 50.
    const esFija = datos.comisionTipo === 'fija';
    const revisar = 'Revisá la comisión.';
    const valor = esFija
      ? leerEntero(
          datos.comisionValor,
          [0, IMPORTE_MAXIMO_RODADOS],
          revisar,
          'El importe que cobra la agencia.',
        )
      : leerDecimal(datos.comisionValor, [0, 50], revisar, 'Un porcentaje entre 0 y 50.');
    const contrato: Contrato = {
      comisionTipo: esFija ? 'fija' : 'porcentaje',
      comisionValor: redondear(valor, 2),
      vence: fechaONada(datos.vence),
    };
    actualizar(db, 'unidades', id, { ...columnasDe(contrato), actualizado: ahora() });

    const comision = esFija
      ? formatearMoneda(contrato.comisionValor, unidad.moneda)
      : `${String(valor).replace('.', ',')} %`;
    const hasta = contrato.vence ? `, hasta el ${fechaAr(contrato.vence)}` : '';
    // `unidad` was read before the update, so contratoDe(unidad) still gives the former agreement,
    // which deshacerContrato writes back.
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'consignacion_contrato',
      entidadId: id,
      descripcion: `Acuerdo de consignación de ${nombreUnidad(unidad)}: comisión ${comision}${hasta}`,
      antes: { id, contrato: contratoDe(unidad) },
    });
    return contrato;
  });
}

/**
 * Chooses between two accounts: the stored one, when a payment still stands for the sale, and a
 * computed one otherwise. pagarLiquidacion and devolverLiquidacion call it again at the end to
 * return the new state.
 */
export function liquidacion(db: Base, id: number): Liquidacion {
  const unidad = unidadConsignada(db, id);
  const pagadas = filasPagadas(db, id);
  const vigente = dato<number>(db, sql`SELECT ${SU_OPERACION} FROM unidades u WHERE u.id = ${id}`) ?? null;
  // Of a sale that was annulled it stands as it was, until the unit is sold again or goes back.
  const sigueEnVenta = vigente === null && unidad.estado !== 'devuelta';
  // The rows come newest first, so this takes the last payment, of whichever sale while the unit
  // is for sale, or else of the sale in force. For a returned unit `vigente` is null and matches
  // the rows that were saved without an operation.
  const ultima = sigueEnVenta ? pagadas[0] : pagadas.find((p) => p.operacion_id === vigente);
  // A payment that is no longer up to date with its sale isn't shown as paid. It still goes to
  // cuentaAlDia as `ultima`, which takes its quote and perhaps its commission from it.
  const pagada = ultima && (sigueEnVenta || ultima.al_dia) ? ultima : undefined;
  const operacionId = vigente ?? pagada?.operacion_id;
  const operacion = operacionId ? obtenerOperacion(db, operacionId) : null;
  return {
    unidadId: id,
    unidad: nombreUnidad(unidad),
    dueno: unidad.origen_nombre,
    operacionId: operacion?.id ?? null,
    operacionNumero: operacion?.numero ?? null,
    ...(pagada ? cuentaPagada(db, pagada, pagadas) : cuentaAlDia(db, unidad, operacion, pagadas, ultima)),
    deEstaVentaCentavos: sumarPor(
      pagadas.filter((p) => p.operacion_id === operacionId),
      (p) => p.neto_centavos,
    ),
    faltaCobrarCentavos: operacion ? deudaDelComprador(operacion) : 0,
    lista: operacion ? estaLista(operacion) : unidad.estado === 'devuelta',
  };
}

/**
 * Whoever owes the other pays: mostly the dealership. `datos` is {medio, notas, aunqueFalte}. What the owner got for the
 * sale becomes the unit's cost.
 */
export function pagarLiquidacion(db: Base, id: number, datos: Campos, autorId: number): Liquidacion {
  return transaccion(db, () => {
    // Read before anything is written: its cost is saved below as costo_anterior_centavos, and
    // quitarLiquidacion needs the value from before this payment.
    const consignada = unidadConsignada(db, id);
    // A returned unit can be settled without an agreement, since with no sale there is no
    // commission to work out.
    if (!contratoDe(consignada) && consignada.estado !== 'devuelta') {
      throw new ErrorUsuario(
        'Falta el acuerdo con el dueño.',
        'Cargá la comisión en "Consignación" antes de liquidar.',
      );
    }
    // Computed inside the transaction and not taken from `datos`, so the amount paid is the one
    // the database gives now.
    const cuenta = liquidacion(db, id);
    const { unidad, dueno, moneda, yaCobradoCentavos, operacionId } = cuenta;
    const operacion = operacionId === null ? null : obtenerOperacion(db, operacionId);
    verificarPagable(cuenta, consignada, operacion, datos.aunqueFalte === true);

    // Cash is the default: a missing or unknown `medio` goes through the till.
    const deCaja = datos.medio !== 'transferencia';
    // The sign is taken off here and put back two lines below, so that loQueSePide gets a positive
    // amount. An account of -30000 gives debe = -1 and cuanto = 30000, and the row is saved with a
    // negative neto.
    const [debe, le] = cuenta.netoCentavos < 0 ? [-1, 'del'] : [1, 'al'];
    const cuanto = Math.abs(cuenta.netoCentavos);
    const netoCentavos = debe * (deCaja ? (loQueSePide(cuanto, moneda, moneda) ?? cuanto) : cuanto);
    const motivo = `Liquidación ${le} dueño de ${unidad}${dueno ? ` (${dueno})` : ''}`;
    // A second payment for the same sale reuses the quote of the one before, so what was already
    // settled isn't converted again at another rate.
    const anterior = filasPagadas(db, id).find((p) => p.operacion_id === operacionId);
    // The till movement is made while these values are being built, before the row is inserted,
    // because the row needs its id. gasto_ids lists the expenses settled so far, and cuentaAlDia
    // reads it to tell them from the ones added later.
    const liquidacionId = insertar(db, 'consignacion_liquidaciones', {
      unidad_id: id,
      operacion_id: operacionId,
      precio_operacion_centavos: operacion?.precioCentavos ?? null,
      gasto_ids: JSON.stringify(gastosDelDueno(db, id).map((g) => g.id)),
      cotizacion: anterior?.cotizacion ?? cotizacionDolar(db)?.valor ?? null,
      fecha: ahora(),
      moneda,
      precio_centavos: cuenta.precioVentaCentavos,
      comision_centavos: cuenta.comisionCentavos,
      gastos_centavos: cuenta.gastosCentavos,
      neto_centavos: netoCentavos,
      medio: deCaja ? 'efectivo' : 'transferencia',
      caja_movimiento_id: deCaja ? pagarDeLaCaja(db, netoCentavos, moneda, motivo, autorId) : null,
      costo_anterior_centavos: consignada.costo_centavos,
      notas: textoOpcional(datos.notas, 200),
      usuario_id: autorId,
    });
    // Only a sale changes the cost; settling the expenses of a returned unit leaves it alone. With
    // 850000 paid before and 180000 now, the cost becomes 1030000. If the owner gives back 200000
    // instead, it becomes 650000.
    if (operacion) {
      // No unit costs less than nothing.
      const costo = Math.max(0, yaCobradoCentavos + netoCentavos);
      actualizar(db, 'unidades', id, { costo_centavos: costo, actualizado: ahora() });
    }
    const plata = formatearMoneda(Math.abs(netoCentavos), moneda);
    const quien = dueno ?? 'su dueño';
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'consignacion_liquidacion',
      entidadId: liquidacionId,
      descripcion:
        netoCentavos < 0
          ? `Cobró lo que debía ${quien} por ${unidad}: ${plata} (${deCaja ? 'a la caja' : 'por transferencia'})`
          : `Pagó la liquidación de ${unidad} a ${quien}: ${plata} (${deCaja ? 'de la caja' : 'por transferencia'})`,
      antes: { id: liquidacionId },
    });
    return liquidacion(db, id);
  });
}

/**
 * Of a sale that is being annulled. The owner gives back what it brought, or keeps it on account of the next one. Says
 * which. Inside the caller's transaction, which audits it.
 */
export function resolverLiquidacion(
  db: Base,
  { id, unidadId, unidad, numero }: Operacion,
  devolver: boolean,
  autorId: number,
): string | null {
  const pagadas = filasPagadas(db, unidadId).filter((p) => p.operacion_id === id);
  if (pagadas.length === 0) return null;
  // The rows stay active, so the account of the next sale finds them and subtracts them as
  // yaCobradoCentavos.
  if (!devolver) return 'lo que cobró el dueño queda a cuenta de la próxima venta';
  const motivo = `${DEVOLVIO_EL_DUENO}${unidad} (operación N.º ${numero})`;
  // Newest first matters, because each row puts back the cost from before it. If the cost was 0
  // before the first payment and 850000 before the second, the second row restores 850000 and then
  // the first restores 0. In the opposite order it would end at 850000.
  for (const pagada of pagadas) {
    // Only payments that moved cash are reversed in the till. The minus sign turns a withdrawal
    // into an income, and the other way round where the owner had paid.
    if (pagada.caja_movimiento_id !== null) {
      pagarDeLaCaja(db, -pagada.neto_centavos, pagada.moneda, motivo, autorId);
    }
    quitarLiquidacion(db, pagada);
  }
  return `el dueño devolvió ${sumaDe(pagadas)}`;
}

/**
 * All that the owner was paid for it, also for sales that were annulled, comes back: today's till gets it, or the bank.
 * `datos` is {medio}.
 */
export function devolverLiquidacion(db: Base, id: number, datos: Campos, autorId: number): Liquidacion {
  return transaccion(db, () => {
    // Read before the rows are taken back, because the audit entry needs the cost as it was.
    const consignada = unidadConsignada(db, id);
    const pagadas = filasPagadas(db, id);
    if (sumarPor(pagadas, (p) => p.neto_centavos) <= 0) {
      throw new ErrorUsuario('El dueño no cobró nada por esa unidad.');
    }
    const unidad = nombreUnidad(consignada);
    const deCaja = datos.medio !== 'transferencia';
    // One movement for each payment, in that payment's currency. `medio` says how the money comes
    // back now, which may differ from how it was paid. Payments of 0 give null, and those are
    // filtered out of the audit entry.
    const movimientos = deCaja
      ? pagadas.map((p) =>
          pagarDeLaCaja(db, -p.neto_centavos, p.moneda, `${DEVOLVIO_EL_DUENO}${unidad}`, autorId),
        )
      : [];
    // In the order of filasPagadas, newest first, so the cost ends as it was before the oldest
    // payment.
    for (const pagada of pagadas) quitarLiquidacion(db, pagada);
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'consignacion_devuelta',
      entidadId: id,
      descripcion:
        `${consignada.origen_nombre ?? 'El dueño'} devolvió ${sumaDe(pagadas)} que había cobrado por ${unidad} ` +
        `(${deCaja ? 'a la caja' : 'por transferencia'})`,
      antes: {
        liquidaciones: pagadas.map((p) => p.id),
        movimientos: movimientos.filter((m) => m !== null),
        costo: consignada.costo_centavos,
      },
    });
    return liquidacion(db, id);
  });
}

/** Whoever takes the unit back hasn't sold it. */
export function controlarQueNoCobro(db: Base, unidad: FilaUnidad, autorId: number): void {
  const pagadas = filasPagadas(db, unidad.id);
  if (sumarPor(pagadas, (p) => p.neto_centavos) <= 0) return;
  // The amount goes into the message only when deshaceConCostos allows it for this user.
  const cuanto = deshaceConCostos(db, autorId) ? ` ${sumaDe(pagadas)}` : '';
  throw new ErrorUsuario(
    `${unidad.origen_nombre ?? 'El dueño'} ya cobró${cuanto} por esa unidad.`,
    'Antes de llevársela tiene que devolver la plata: se anota en "Consignación".',
  );
}

/** Below zero it comes in. Gives the cash movement. */
function pagarDeLaCaja(
  db: Base,
  centavos: number,
  moneda: Moneda,
  motivo: string,
  autorId: number,
): number | null {
  // A settlement of 0 is still saved as a row, but with no till movement.
  if (centavos === 0) return null;
  const tipo = centavos > 0 ? 'retiro' : 'ingreso';
  return moverEfectivo(db, { tipo, importeCentavos: Math.abs(centavos), moneda, motivo }, autorId).id;
}

/** "$ 900,00", or "$ 900,00 y US$ 20,00". */
function sumaDe(pagadas: readonly FilaPagada[]): string {
  // Currencies are totalled apart and not converted, so the text tells what was paid in each.
  const porMoneda = agruparPor(pagadas, (p) => p.moneda);
  return Array.from(porMoneda, ([moneda, suyas]) =>
    formatearMoneda(
      sumarPor(suyas, (p) => p.neto_centavos),
      moneda,
    ),
  ).join(' y ');
}

/**
 * The count of the same list that unidadesParaPagar gives, so the two can't disagree.
 */
export function liquidacionesPendientes(db: Base): number {
  return unidadesParaPagar(db).length;
}

/** Those to be settled with their owner now. A sale that waits for the quote can't be. */
export function unidadesParaPagar(db: Base): number[] {
  // Without a dollar quote, only sales that need no conversion stay: the operation is in the
  // unit's currency, and so is each active expense charged to the owner. A unit in pesos with one
  // such expense in dollars is left out until there is a quote.
  const seSabeCuanto = cotizacionDolar(db)
    ? sql`TRUE`
    : sql`o.moneda = u.moneda AND NOT EXISTS (
            SELECT 1 FROM unidad_gastos
            WHERE unidad_id = u.id AND activo = 1 AND descuenta_dueno = 1 AND moneda <> u.moneda)`;
  const vendidas = sql`SELECT ${SU_OPERACION} FROM unidades u WHERE u.activo = 1 AND ${SIN_LIQUIDAR}`;
  const devueltas = sql`SELECT id FROM unidades u WHERE u.activo = 1 AND u.estado = 'devuelta' AND ${SIN_LIQUIDAR}`;
  // The debt includes the plan's balance, so readiness is checked on the loaded operations and not
  // in the SQL. Returned units have no buyer to wait for and are added without that check.
  return leerOperaciones(db, sql`WHERE o.id IN (${vendidas}) AND ${seSabeCuanto}`, false)
    .filter(estaLista)
    .map((o) => o.unidadId)
    .concat(columna<number>(db, devueltas));
}

/**
 * Entry check for the functions that get a unit's id from outside. It returns the row, so callers
 * needn't read it again.
 */
function unidadConsignada(db: Base, id: number): FilaUnidad {
  const unidad = unidadActiva(db, id);
  if (unidad.origen === 'consignacion') return unidad;
  throw new ErrorUsuario(
    'Esa unidad no está en consignación.',
    'En la ficha, en "Cómo entró", elegí "En consignación".',
  );
}

/**
 * An operation without a plan counts 0 for it. With 300 missing and a plan balance of 700, the
 * buyer owes 1000.
 */
const deudaDelComprador = (o: Operacion) => o.faltaCentavos + (o.plan?.saldoCentavos ?? 0);

/**
 * A reserved operation isn't ready even when nothing is owed, which agrees with the refusal in
 * verificarPagable.
 */
const estaLista = (o: Operacion) => o.estado !== 'reservada' && deudaDelComprador(o) <= 0;

/**
 * Only expenses marked to be taken off the owner's money; the others don't enter the account.
 */
const gastosDelDueno = (db: Base, unidadId: number) =>
  listarGastos(db, unidadId).filter((g) => g.descuentaDueno);

/**
 * Refused while it takes a quote that is missing: an expense counted as 0 would be paid to the owner. What `ultima`
 * settled of the same sale stays as it was.
 */
function cuentaAlDia(
  db: Base,
  unidad: FilaUnidad,
  operacion: Operacion | null,
  anteriores: readonly FilaPagada[],
  ultima: FilaPagada | undefined,
) {
  const { moneda } = unidad;
  // Expenses that the last payment settled are converted at its quote. Those added since get null
  // in its place, so they don't inherit an old rate.
  const liquidados = idsDe(JSON.parse(ultima?.gasto_ids ?? '[]'));
  const deEntonces = ultima?.cotizacion;
  const gastos = gastosDelDueno(db, unidad.id).map((g) => ({
    detalle: g.detalle,
    importeCentavos: convertirAlDia(
      db,
      g.importeCentavos,
      g.moneda,
      moneda,
      liquidados.includes(g.id) ? deEntonces : null,
    ),
  }));
  const gastosCentavos = sumarPor(gastos, (g) => g.importeCentavos);
  const precio = operacion
    ? convertirAlDia(db, operacion.precioCentavos, operacion.moneda, moneda, deEntonces)
    : 0;
  // Takes in each active payment of the unit, not just those of this sale, so money kept from an
  // annulled one is counted. Negative rows, where the owner paid, lower the sum.
  const yaCobrado = sumarPor(anteriores, (p) => convertirAlDia(db, p.neto_centavos, p.moneda, moneda));
  const contrato = contratoDe(unidad);
  const acordada = operacion && contrato ? comisionConsignacion(contrato, precio) : 0;
  // While the price hasn't changed, the commission already settled stays, even if the agreement
  // was edited later. Once the price changes it is worked out again from the current agreement.
  const comision = ultima?.precio_centavos === precio ? ultima.comision_centavos : acordada;
  // A price of 1000000 with a commission of 100000, expenses of 50000 and nothing paid gives a
  // neto of 850000. If the price then rises to 1200000 and the commission to 120000, the 850000
  // comes off too and 180000 is left to pay.
  return {
    moneda,
    precioVentaCentavos: precio,
    comisionCentavos: comision,
    gastosCentavos,
    gastos,
    yaCobradoCentavos: yaCobrado,
    netoCentavos: precio - comision - gastosCentavos - yaCobrado,
    pagada: null,
  };
}

/**
 * A row as filasPagadas gives it: `usuario` and `al_dia` are added by that query and aren't stored
 * with the payment.
 */
interface FilaPagada {
  id: number;
  unidad_id: number;
  operacion_id: number | null;
  fecha: string;
  moneda: Moneda;
  precio_centavos: number;
  comision_centavos: number;
  gastos_centavos: number;
  /**
   * Above zero, the owner was paid; below zero, the owner paid the agency.
   */
  neto_centavos: number;
  medio: MedioAlDueno;
  caja_movimiento_id: number | null;
  /**
   * The unit's cost just before this payment, put back when the payment is taken back. When null,
   * the cost is left as it is.
   */
  costo_anterior_centavos: number | null;
  activo: 0 | 1;
  usuario: string;
  /**
   * A JSON array of expense ids.
   */
  gasto_ids: string;
  /**
   * The quote used for this sale, or null if there was none when it was paid.
   */
  cotizacion: number | null;
  al_dia: 0 | 1;
}

/** Newest first: one for each sale, and another each time that its price or the owner's expenses changed. */
function filasPagadas(db: Base, unidadId: number): FilaPagada[] {
  return filas<FilaPagada>(
    db,
    sql`SELECT l.*, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, ${AL_DIA} AS al_dia
        FROM consignacion_liquidaciones l LEFT JOIN usuarios u ON u.id = l.usuario_id
        WHERE l.unidad_id = ${unidadId} AND l.activo = 1 ORDER BY l.id DESC`,
  );
}

/**
 * Reads the amounts as they were saved. Unlike cuentaAlDia it must be able to show a paid account
 * without a quote, so what can't be converted is skipped and not refused.
 */
function cuentaPagada(db: Base, pagada: FilaPagada, pagadas: readonly FilaPagada[]) {
  const { id, fecha, moneda, medio, usuario, neto_centavos: netoCentavos } = pagada;
  // Ids grow with each payment, so a lower id means an earlier one. Later rows weren't part of
  // this account.
  const anteriores = pagadas.filter((p) => p.id < id);
  const cotizacion = cotizacionDolar(db)?.valor;
  return {
    moneda,
    precioVentaCentavos: pagada.precio_centavos,
    comisionCentavos: pagada.comision_centavos,
    gastosCentavos: pagada.gastos_centavos,
    gastos: gastosDelDueno(db, pagada.unidad_id).flatMap((g) => {
      // The list is built from today's expenses and quote, so it may not add up to the saved
      // gastosCentavos. An expense that can't be converted is dropped from it.
      const importeCentavos = convertirSiSePuede(g.importeCentavos, g.moneda, moneda, cotizacion);
      return importeCentavos === null ? [] : { detalle: g.detalle, importeCentavos };
    }),
    yaCobradoCentavos: sumarPor(
      anteriores,
      (p) => convertirSiSePuede(p.neto_centavos, p.moneda, moneda, pagada.cotizacion) ?? 0,
    ),
    netoCentavos,
    pagada: { id, fecha, medio, usuario, netoCentavos },
  };
}

function verificarPagable(
  cuenta: Liquidacion,
  unidad: FilaUnidad,
  operacion: Operacion | null,
  aunqueFalte: boolean,
): void {
  if (cuenta.pagada) throw new ErrorUsuario('Esa liquidación ya se pagó.');
  if (!operacion) {
    // A neto of 0 can still need settling: with expenses of 50 and an earlier payment of -50, the
    // account is 0 - 50 + 50 = 0, and yaCobradoCentavos is what shows there is something to close.
    const hayAlgo = cuenta.netoCentavos !== 0 || cuenta.yaCobradoCentavos !== 0;
    if (unidad.estado === 'devuelta' && hayAlgo) return;
    throw new ErrorUsuario('La unidad todavía no se vendió.');
  }
  if (operacion.estado === 'reservada') {
    throw new ErrorUsuario('Primero firmá el boleto.', 'Se liquida al dueño cuando la venta está hecha.');
  }
  // The buyer's debt only holds back money going out. Collecting from an owner who owes needs no
  // confirmation.
  if (cuenta.faltaCobrarCentavos > 0 && cuenta.netoCentavos > 0 && !aunqueFalte) {
    throw new ErrorUsuario(
      `El comprador todavía debe ${formatearMoneda(cuenta.faltaCobrarCentavos, operacion.moneda)}.`,
      'Si igual querés pagarle al dueño, confirmalo.',
    );
  }
  // Above this limit whole numbers are no longer exact in JavaScript, and the amounts saved could
  // be off.
  if (Math.max(cuenta.precioVentaCentavos, cuenta.gastosCentavos) > Number.MAX_SAFE_INTEGER) {
    throw new ErrorUsuario('Revisá el importe.', 'Mirá el precio, los gastos y la cotización del dólar.');
  }
}

/**
 * Takes unknown values because it serves both a new agreement and one read back from an audit
 * entry. A commission that isn't a number is stored as null.
 */
function columnasDe({ comisionTipo, comisionValor, vence }: Partial<Record<keyof Contrato, unknown>>) {
  return {
    consig_comision_tipo: textoOpcional(comisionTipo, 20),
    consig_comision_valor: typeof comisionValor === 'number' ? comisionValor : null,
    consig_vence: fechaONada(vence),
  };
}

export const deshacerContrato: Deshacedor = (db, { antes }) => {
  const { id, contrato } = campos(antes);
  actualizar(db, 'unidades', idDe(id), columnasDe(campos(contrato)));
};

export const deshacerLiquidacion: Deshacedor = (db, { antes }) => {
  const pagada = fila<FilaPagada>(
    db,
    sql`SELECT * FROM consignacion_liquidaciones WHERE id = ${idDe(campos(antes).id)}`,
  );
  // A payment already undone or given back is left alone, so its cash isn't reversed twice.
  if (!pagada?.activo) return;
  // Only the unit's newest active payment can be undone. An older one would put back a cost from
  // before the later payment, while that payment still stands.
  if (filasPagadas(db, pagada.unidad_id)[0]?.id !== pagada.id) {
    throw new ErrorUsuario('Después se le pagó al dueño otra venta.', 'Deshacé primero ese pago.');
  }
  devolverALaCaja(db, pagada.caja_movimiento_id, 'Si el dueño la devolvió, anotalo en "Consignación".');
  return quitarLiquidacion(db, pagada);
};

/**
 * Puts back the payments that devolverLiquidacion took out, along with the cash and the cost. The
 * checks come before the writes: a unit already taken by its owner, or paid again since, is
 * refused, because the restored rows and cost would clash with what happened later.
 */
export const deshacerLiquidacionDevuelta: Deshacedor = (db, { entidadId, antes }) => {
  const { liquidaciones, movimientos, costo } = campos(antes);
  const unidad = unidadActiva(db, idDe(entidadId));
  if (unidad.estado === 'devuelta') throw new ErrorUsuario('Esa unidad ya se la llevó su dueño.');
  if (filasPagadas(db, unidad.id).length > 0) {
    throw new ErrorUsuario('Después se le volvió a pagar al dueño.', 'Deshacé primero ese pago.');
  }
  for (const id of idsDe(movimientos)) {
    devolverALaCaja(db, id, 'Si se lo volviste a dar, pagale de nuevo en "Consignación".');
  }
  // The same rows become active again with their original ids, so their order and their saved
  // costs still hold.
  for (const id of idsDe(liquidaciones)) actualizar(db, 'consignacion_liquidaciones', id, { activo: 1 });
  actualizar(db, 'unidades', unidad.id, { costo_centavos: numeroDe(costo) });
};

/** As if it had never been paid. Says what is left to look at. */
function quitarLiquidacion(db: Base, pagada: FilaPagada): string | undefined {
  const { id, unidad_id, costo_anterior_centavos: costo } = pagada;
  actualizar(db, 'consignacion_liquidaciones', id, { activo: 0 });
  // The saved cost is in the currency of the payment. If the unit has changed currency since, the
  // number would mean another amount, so the cost is left alone and the text says so. The row is
  // already inactive by then.
  if (filaUnidad(db, unidad_id)?.moneda !== pagada.moneda)
    return 'la unidad cambió de moneda: revisá su costo';
  if (costo !== null) actualizar(db, 'unidades', unidad_id, { costo_centavos: costo });
}
