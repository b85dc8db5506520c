/*
 * Moves a sale through its states, `reservada` to `boleto` to `entregada`, and takes each step
 * back. Each step works inside one transaction: it reads the operation through a guard of
 * ficha.ts, checks it, writes its columns, carries the unit's state along where that changes, adds
 * a log entry and returns the operation read afresh. The `antes` of that entry is what the
 * matching undo receives. An undo goes on only from the state its step left, so steps have to be
 * undone newest first.
 */
import { formatearMoneda } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, transaccion } from '../../../db/sql.ts';
import { obtenerCliente } from '../../clientes/ficha.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, enteroDe, idDe, loEscrito, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { cotizacionDolar } from '../config.ts';
import { esFecha, fechaAr, fechaONada, hoy, kilometros } from '../entrada.ts';
import { anotarEstado } from '../unidades/estado.ts';
import { yaAvanzo } from './condiciones.ts';
import {
  type Entrega,
  escribirOperacion,
  type Operacion,
  obtenerOperacion,
  operacionAbierta,
  operacionSinEntregar,
} from './ficha.ts';
import { actualizarComprador } from './reservar.ts';

/** From the reservation through the contract to the delivery; the unit's state goes along. */

export function cambiarReserva(
  db: Base,
  id: number,
  hasta: unknown,
  autorId: number,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const { estado, numero, reservaHasta } = operacionAbierta(db, id);
    if (estado !== 'reservada') throw new ErrorUsuario('Sólo se extiende una reserva.');
    // Dates compare as text, which works because year, month and day come in that order. Today
    // itself is accepted.
    if (!esFecha(hasta) || hasta < hoy()) throw new ErrorUsuario('Elegí hasta cuándo queda reservada.');
    escribirOperacion(db, id, { reserva_hasta: hasta });
    // `reservaHasta` was read before the write above, so the entry holds the date that
    // `deshacerReserva` puts back.
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'operacion_reserva',
      entidadId: id,
      descripcion: `Extendió la reserva de la operación N.º ${numero} hasta el ${fechaAr(hasta)}`,
      antes: { id, hasta: reservaHasta },
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

/** `datos` is {comprador, fecha}. */
export function firmarBoleto(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const { estado, numero, unidadId, unidad, clienteId, cliente } = operacionSinEntregar(db, id);
    if (estado === 'boleto') throw new ErrorUsuario('El boleto ya está firmado.');
    // The buyer's data is saved before the document is checked, so a document sent together with
    // the contract counts. The customer is then read again, since the operation above was loaded
    // before this change.
    actualizarComprador(db, clienteId, datos.comprador, autorId);
    if (!obtenerCliente(db, clienteId).documento) {
      throw new ErrorUsuario(
        'Falta el DNI o CUIT del comprador.',
        'Cargalo en su ficha de cliente: va en el boleto.',
      );
    }
    // An impossible date such as 2026-02-30 becomes today instead of being refused. The day's
    // quote is stored with the contract so that the profit doesn't drift with later ones; it is
    // null when there is no quote.
    escribirOperacion(db, id, {
      estado: 'boleto',
      boleto_fecha: fechaONada(datos.fecha) ?? hoy(),
      cotizacion: cotizacionDolar(db)?.valor ?? null,
    });
    anotarEstado(db, unidadId, 'vendida', `Boleto de la operación N.º ${numero}`, autorId);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'operacion_boleto',
      entidadId: id,
      descripcion: `Firmó el boleto de la operación N.º ${numero} (${unidad} para ${cliente})`,
      antes: { id },
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

/** `datos` is {fecha, km, llaves, conPapeles, detalle, conSaldo}. */
export function entregarUnidad(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
  puedeConSaldo: boolean,
): Operacion {
  return transaccion(db, () => {
    const { estado, numero, unidadId, unidad, cliente, faltaCentavos, moneda } = operacionAbierta(db, id);
    if (estado === 'entregada') throw new ErrorUsuario('La unidad ya se entregó.');
    if (estado === 'reservada') throw new ErrorUsuario('Primero firmá el boleto.');
    // Either false or the formatted amount, so it serves as the condition and as the text. Outside
    // credit that the lender still owes counts as covered, and doesn't hold up the delivery.
    const saldo = faltaCentavos > 0 && formatearMoneda(faltaCentavos, moneda);
    if (saldo && !(puedeConSaldo && datos.conSaldo === true)) {
      throw new ErrorUsuario(
        `Falta cobrar ${saldo}.`,
        puedeConSaldo
          ? 'Si igual la entregás, marcá "Entregar con saldo pendiente".'
          : 'Cobralo antes de entregar, o pedile al dueño que autorice la entrega con saldo.',
      );
    }

    // An impossible mileage throws here, before anything is written. The unit takes over the
    // mileage further down only if one was given.
    const entrega = leerEntrega(datos);
    escribirOperacion(db, id, { estado: 'entregada', entrega: JSON.stringify(entrega) });
    if (entrega.km !== null) actualizar(db, 'unidades', unidadId, { km: entrega.km });
    const conSaldo = saldo ? ` con saldo de ${saldo}` : '';
    anotarEstado(db, unidadId, 'entregada', `Entregada a ${cliente}${conSaldo}`, autorId);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'operacion_entrega',
      entidadId: id,
      descripcion: `Entregó ${unidad} a ${cliente} (operación N.º ${numero})${conSaldo && `,${conSaldo}`}`,
      antes: { id },
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

function leerEntrega(datos: Campos): Entrega {
  // Text that isn't a number, such as "dos", gives NaN and is kept as null: a bad count of keys
  // doesn't stop the delivery.
  const llaves = enteroDe(loEscrito(datos.llaves));
  return {
    fecha: fechaONada(datos.fecha) ?? hoy(),
    km: kilometros(datos.km),
    llaves: Number.isNaN(llaves) ? null : llaves,
    conPapeles: Boolean(datos.conPapeles),
    detalle: textoOpcional(datos.detalle, 500),
  };
}

/** The operation that a change of the log was made to. */
export const operacionDelCambio = (db: Base, antes: unknown) => obtenerOperacion(db, idDe(campos(antes).id));

/**
 * After the contract the date no longer matters, so it is restored only while the operation is
 * still reserved. It becomes null if there was none before.
 */
export const deshacerReserva: Deshacedor = (db, { antes }) => {
  const { id, estado } = operacionDelCambio(db, antes);
  if (estado !== 'reservada') throw yaAvanzo();
  escribirOperacion(db, id, { reserva_hasta: fechaONada(campos(antes).hasta) });
};

/**
 * The contract's quote goes together with its date. If it stayed, the profit of a mere reservation
 * would still be held at that day's quote.
 */
export const deshacerBoleto: Deshacedor = (db, { antes }, quien) => {
  const { id, estado, unidadId } = operacionDelCambio(db, antes);
  if (estado !== 'boleto') throw yaAvanzo();
  escribirOperacion(db, id, { estado: 'reservada', boleto_fecha: null, cotizacion: null });
  anotarEstado(db, unidadId, 'reservada', 'Se deshizo el boleto', quien);
};

/**
 * The unit returns to `vendida`, the state that the contract gave it, and not to `reservada`.
 */
export const deshacerEntrega: Deshacedor = (db, { antes }, quien) => {
  const { id, estado, unidadId } = operacionDelCambio(db, antes);
  if (estado !== 'entregada') throw new ErrorUsuario('La operación cambió después.');
  escribirOperacion(db, id, { estado: 'boleto', entrega: null });
  anotarEstado(db, unidadId, 'vendida', 'Se deshizo la entrega', quien);
};
