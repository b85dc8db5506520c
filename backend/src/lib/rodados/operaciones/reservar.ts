/*
 * Opens a sale as a reservation, in one transaction that leaves nothing behind if a step fails.
 * The unit, buyer, currency and price are settled first, because the operation's row needs them.
 * Trade-ins and the deposit hang from that row, and the trade-ins go in before the deposit so that
 * it is measured against what they leave to pay. The total is checked once everything is recorded,
 * and the audit entry describes that final state.
 */
import type { Funcion } from '#shared/funciones.ts';
import { DIAS_DE_RESERVA, estaLibre, formatearMoneda, sumarDiasHabiles } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, insertar, sql, transaccion } from '../../../db/sql.ts';
import { obtenerCliente } from '../../clientes/ficha.ts';
import { guardarCliente } from '../../clientes/guardar.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, numeroDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import { convertirAlDia } from '../config.ts';
import { ahora, conCambios, fechaONada, hoy, importe } from '../entrada.ts';
import { monedaPermitida, validarPago } from '../pago.ts';
import { anotarEstado } from '../unidades/estado.ts';
import { type FilaUnidad, filaUnidad } from '../unidades/fila.ts';
import { leerCondiciones, verificarPiso } from './condiciones.ts';
import { excesoDe, type Operacion, obtenerOperacion } from './ficha.ts';
import { anotarPago } from './pagos.ts';
import { agregarTomaInterna, superaElPrecio } from './tomas.ts';

/**
 * Every sale starts as a reservation. `datos` is {unidadId, clienteId, comprador, moneda, precioCentavos, its other
 * conditions, reservaHasta, tomas, sena}.
 */
export function crearOperacion(
  db: Base,
  datos: Campos,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    // Checked inside the transaction that later marks the unit as reserved, so the check and the
    // change of state stand or fall together.
    const unidad = unidadEnVenta(db, datos.unidadId);
    const clienteId = compradorElegido(db, datos.clienteId);
    actualizarComprador(db, clienteId, datos.comprador, autorId);
    const moneda = monedaPermitida(funciones, datos.moneda ?? unidad.moneda);
    // A function, so the conversion to the sale's currency happens only when no price was sent. A
    // unit without a list price passes its empty value on to `importe`.
    const deLista = () =>
      unidad.precio_centavos && convertirAlDia(db, unidad.precio_centavos, unidad.moneda, moneda);
    // `??` keeps a price of 0 that was sent explicitly, instead of replacing it with the list
    // price.
    const precio = importe(datos.precioCentavos ?? deLista(), 'el precio');
    // The price floor applies to users who cannot see costs; those who can are not held to it.
    if (!conCostos) {
      verificarPiso(
        db,
        unidad,
        precio,
        moneda,
        'Pedile que haga la operación o que te diga hasta cuánto podés bajar.',
      );
    }

    // One reading of the clock serves the sale date and both timestamps, so they are identical.
    const fecha = ahora();
    const id = insertar(db, 'operaciones', {
      numero: siguienteNumero(db, 'operaciones'),
      fecha,
      unidad_id: unidad.id,
      cliente_id: clienteId,
      moneda,
      precio_centavos: precio,
      ...leerCondiciones(datos, 'los gastos de transferencia'),
      reserva_hasta: leerFinDeReserva(datos.reservaHasta),
      usuario_id: autorId,
      creado: fecha,
      actualizado: fecha,
    });
    // Read back for its number and the buyer's name. Its balances date from before the trade-ins
    // and the deposit.
    const reserva = obtenerOperacion(db, id);
    anotarEstado(db, unidad.id, 'reservada', `Operación N.º ${reserva.numero} (${reserva.cliente})`, autorId);
    // Anything other than a list counts as no trade-ins.
    for (const toma of Array.isArray(datos.tomas) ? datos.tomas : []) {
      agregarTomaInterna(db, reserva, campos(toma), autorId, conCostos);
    }
    const sena = campos(datos.sena);
    // An amount that is not above zero means no deposit, and no payment is recorded.
    if (numeroDe(sena.importeCentavos) > 0) {
      // The operation is read again because `reserva` predates the trade-ins. With a price of
      // 10000000 and a trade-in of 4000000, the deposit has to be weighed against 6000000.
      const debe = { moneda, saldan: [obtenerOperacion(db, id).faltaCentavos] };
      anotarPago(db, reserva, 'sena', validarPago(db, funciones, sena, debe), autorId);
    }

    const operacion = obtenerOperacion(db, id, conCostos);
    // Trade-ins and deposit may each fit the price and still exceed it together, so the check
    // waits for both. Throwing here rolls back the whole reservation, including the unit's state
    // and the buyer's new details.
    if (excesoDe(operacion) > 0) throw superaElPrecio('Revisá el valor del usado y la seña.');
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'operacion',
      entidadId: id,
      descripcion: describirReserva(operacion),
      antes: { id },
    });
    return operacion;
  });
}

/** `datos` is {documento, telefono, direccion}: what a sale learns of its buyer. The rest of the customer stays. */
export function actualizarComprador(db: Base, clienteId: number, datos: unknown, autorId: number): void {
  // The name, limit and notes are read only to be handed back unchanged to guardarCliente along
  // with the new details.
  const { nombre, topeCentavos, notas, documento, telefono, direccion } = obtenerCliente(db, clienteId);
  const guardados = { documento, telefono, direccion };
  const escritos = conCambios(guardados, campos(datos));
  const nuevos = {
    documento: textoOpcional(escritos.documento, 20),
    telefono: textoOpcional(escritos.telefono, 40),
    direccion: textoOpcional(escritos.direccion, 120),
  };
  // The text comparison depends on `nuevos` and `guardados` listing their keys in the same order.
  // When nothing changed, the customer is not saved.
  if (JSON.stringify(nuevos) === JSON.stringify(guardados)) return;
  guardarCliente(db, clienteId, { nombre, topeCentavos, notas, ...nuevos }, autorId);
}

/**
 * A missing unit and an inactive one give the same error; a unit that exists but is taken gets one
 * naming its state.
 */
function unidadEnVenta(db: Base, id: unknown): FilaUnidad {
  const unidad = filaUnidad(db, idDe(id));
  if (!unidad?.activo) throw new ErrorUsuario('Elegí la unidad que se vende.');
  if (estaLibre(unidad.estado)) return unidad;
  throw new ErrorUsuario(
    `Esa unidad está ${unidad.estado === 'reservada' ? 'reservada' : 'vendida'}.`,
    'Buscá la operación en Operaciones.',
  );
}

/**
 * Returns the id found in the table, so an inactive customer is refused just like an unknown one.
 */
function compradorElegido(db: Base, id: unknown): number {
  const clienteId = dato<number>(db, sql`SELECT id FROM clientes WHERE id = ${idDe(id)} AND activo = 1`);
  if (!clienteId) throw new ErrorUsuario('Elegí el comprador.', 'Buscalo por nombre o cargalo nuevo.');
  return clienteId;
}

/**
 * Without a date, the reservation runs DIAS_DE_RESERVA working days from today. Dates are compared
 * as text, which needs them written year first; today itself is accepted.
 */
function leerFinDeReserva(valor: unknown): string {
  const hasta = fechaONada(valor) ?? sumarDiasHabiles(hoy(), DIAS_DE_RESERVA);
  if (hasta < hoy()) throw new ErrorUsuario('La reserva tiene que vencer hoy o después.');
  return hasta;
}

/**
 * Takes the first payment as the deposit, which suits a reservation that has just been created.
 * With no payments, `sena` is undefined and the phrase is left out.
 */
function describirReserva({
  unidad,
  cliente,
  precioCentavos,
  moneda,
  numero,
  pagos: [sena],
}: Operacion): string {
  const precio = formatearMoneda(precioCentavos, moneda);
  const conSena = sena ? ` con seña de ${formatearMoneda(sena.importeCentavos, sena.moneda)}` : '';
  return `Reservó ${unidad} para ${cliente} por ${precio}${conSena} (operación N.º ${numero})`;
}
