/*
 * Settles the stops of a sheet that is en_calle and then closes the sheet against the cash
 * counted. rendirParada does a stop's work in one transaction: outcome, return sale, payments,
 * order, crates, and at last the stop's row and the audit. confirmarInformeChofer turns a driver's
 * report into the same input and goes down the same path. The sheet closes once no stop is left to
 * settle. Undoing goes the other way, the closing before the stops, and two checks keep a payment
 * or a return from being undone apart from its stop.
 */
import {
  type CobroDeParada,
  corregirSinDeshacer,
  ESTADOS_PEDIDO_ENTREGABLES,
  type InformeChofer,
  MEDIOS_REPARTO,
  medioDeReparto,
  motivoDevolucion,
  proximoDiaEntrega,
  RESULTADOS_PARADA,
  type ResultadoParada,
  siSeEntregoAnulada,
} from '#shared/distribuidora.ts';
import { cuantos, formatearImporte, redondear } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { registrarPagoCliente } from '../../clientes/cuenta.ts';
import { type Deshacedor, deshacer, registrar } from '../../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  cantidadDe,
  enteroDe,
  idDe,
  leerImporte,
  listaDe,
  loEscrito,
  notaOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { obtenerVenta, type RenglonDeVenta, type Venta } from '../../ventas/ficha.ts';
import { validarCheque } from '../cheques.ts';
import { controlarUnidades } from '../entrada.ts';
import { insertarEnvases, quitarMovimientosEnvases } from '../envases.ts';
import { venderSinPromociones } from '../pedidos/entregar.ts';
import {
  anotarEntregado,
  cambiarPedido,
  type FilaPedido,
  filaPedido,
  huellaDePedido,
  yaSiguioSuCamino,
} from '../pedidos/filas.ts';
import { type Quien, sumarNota } from '../pedidos/guardar.ts';
import {
  type CobroGuardado,
  cobrosDe,
  type HojaDeRuta,
  informeDe,
  obtenerHoja,
  seContoSuCaja,
  vaciosAnotados,
} from './ficha.ts';
import { cambiarHoja, type FilaHoja, filaHoja } from './hojas.ts';

/** The truck is back: each stop becomes its return, its payments and its crates, and then the cash is counted. */

interface FilaParada {
  id: number;
  hoja_id: number;
  pedido_id: number;
  /**
   * Filled by the load; a stop without it can't be settled.
   */
  venta_id: number | null;
  /**
   * 'pendiente' until it is settled, and again after that is undone.
   */
  resultado: ResultadoParada | 'pendiente';
  /**
   * The driver's report as JSON text, read through informeDe and written by guardarInforme.
   */
  informe_chofer: string | null;
}

/** A stop while it is being settled. */
interface Rendicion {
  db: Base;
  hoja: FilaHoja;
  /**
   * The order as read before the settlement. Later steps write to the table and not to this
   * object, so its `entrega` is still the old date when the picture for the undo is made.
   */
  pedido: FilaPedido;
  venta: Venta;
  quien: Quien;
  funciones: ReadonlySet<Funcion>;
}

/**
 * All that deshacerRendicionDeParada needs to take the settlement apart again.
 */
interface FotoRendicion {
  paradaId: number;
  pedidoId: number;
  ventaId: number;
  /**
   * The return sale, or null if nothing came back.
   */
  devolucionId: number | null;
  /** The audit rows of its payments. */
  cambios: number[];
  estadoAntes: 'reparto';
  /**
   * Kept because rescheduling replaces the delivery date.
   */
  entregaAntes: string;
  /**
   * Ids of the crate movements, to remove exactly those.
   */
  envases: number[];
  /** Of the order as the settlement left it. */
  huella: string;
}

/**
 * `datos` is {resultado, vuelven: [{itemId, cantidad, motivo}], cobros: [{medio, importeCentavos, cheque}],
 * envases: [{envaseId, cantidad}], reprogramar, notas, vista}; `vista`, the `fecha` of the driver's report that it was
 * typed from, or null.
 */
export function rendirParada(
  db: Base,
  hojaId: number,
  paradaId: number,
  datos: Campos,
  quien: Quien,
  funciones: ReadonlySet<Funcion>,
): HojaDeRuta {
  return transaccion(db, () => {
    const hoja = filaHoja(db, hojaId);
    // A sheet that isn't en_calle is either too early or too late, and the message says which.
    if (hoja.estado !== 'en_calle') throw hoja.estado === 'armando' ? primeroLaCarga() : yaSeRindio();
    const { pedido, venta, informe } = paradaPorRendir(db, hojaId, paradaId);
    const resultado = leerResultado(datos.resultado, venta, informe !== null);
    const r: Rendicion = { db, hoja, pedido, venta, quien, funciones };

    const vueltas = loQueVuelve(resultado, listaDe(datos.vuelven), venta);
    // With nothing back there is no return sale, and the stop stores null.
    const devolucionId = vueltas.length > 0 ? devolver(r, vueltas) : null;
    // cobrar gives an empty list for a row without an amount, and flatMap drops it.
    const cobros = listaDe(datos.cobros).flatMap((cobro) => cobrar(r, cobro));
    cerrarPedido(r, resultado, vueltas, datos.reprogramar === true);
    const envases = recibirEnvases(r, datos.envases);
    // One instant for both uses: when the stop was settled, and when a report was found to be
    // late.
    const rendida = new Date().toISOString();
    ejecutar(
      db,
      sql`UPDATE hoja_paradas SET resultado = ${resultado}, devolucion_venta_id = ${devolucionId},
                                  cobros = ${JSON.stringify(cobros)}, notas = ${notaOpcional(datos.notas, 200)},
                                  rendida = ${rendida}
          WHERE id = ${paradaId}`,
    );
    // It came while the settlement was being typed.
    const sinVer = informe && datos.vista !== undefined && datos.vista !== informe.fecha;
    // Has to come after the stop is saved, because esLoRendido compares the report with the stored
    // row. A report that comes to the same isn't marked; a different one gets `tarde` and waits
    // for verCorreccion. If `vista` wasn't sent, nothing is compared.
    if (sinVer && !esLoRendido(db, paradaId, informe))
      guardarInforme(db, paradaId, { ...informe, tarde: rendida });

    // The fingerprint must be taken after cerrarPedido has changed the order. Taken earlier, it
    // wouldn't match at undo time, and the undo would be refused.
    const antes: FotoRendicion = {
      paradaId,
      pedidoId: pedido.id,
      ventaId: venta.id,
      devolucionId,
      cambios: cobros.map((c) => c.cambioId),
      estadoAntes: 'reparto',
      entregaAntes: pedido.entrega,
      envases: envases.ids,
      huella: huellaDePedido(db, pedido.id),
    };
    const descripcion = describir(r, resultado, cobros, envases.partes);
    registrar(db, {
      usuarioId: quien.id,
      accion: 'modificar',
      entidad: 'rendicion_parada',
      entidadId: paradaId,
      descripcion,
      antes,
    });
    return obtenerHoja(db, hojaId);
  });
}

/**
 * Settles the stop as the driver noted it, with the empties that the office had. What wasn't delivered goes out again.
 * `vista` is the `fecha` of the report that the person has in front of them: they don't confirm a correction unseen.
 */
export function confirmarInformeChofer(
  db: Base,
  hojaId: number,
  paradaId: number,
  quien: Quien,
  funciones: ReadonlySet<Funcion>,
  vista?: unknown,
): HojaDeRuta {
  // Reads the report that is stored now, which may be newer than the one on the person's screen.
  const informe = informeDe(filaParada(db, hojaId, paradaId).informe_chofer);
  if (!informe) {
    throw new ErrorUsuario(
      'El chofer todavía no anotó esa parada en el celular.',
      'Rendila a mano con "Rendir".',
    );
  }
  // The order matters: a changed report is refused before anything is settled. Without `vista` the
  // stored report is taken as it is.
  if (vista !== undefined && vista !== informe.fecha) {
    throw new ErrorUsuario(
      `${informe.chofer} acaba de corregir esa parada.`,
      'Mirá qué anotó ahora y confirmalo.',
    );
  }
  const { resultado, cobros, vuelven, motivo, notas } = informe;
  // A stop without noted empties isn't in the map, and settles with none.
  const vacios = vaciosAnotados(db, hojaId).get(paradaId) ?? [];
  // For no_entregado the report has one reason for the whole stop. It goes as a single row without
  // item, and loQueVuelve applies it to each line. `reprogramar` has an effect only with that
  // outcome.
  const datos = {
    resultado,
    cobros,
    vuelven: resultado === 'no_entregado' ? [{ motivo }] : vuelven,
    envases: vacios.map(({ envaseId, saldo: cantidad }) => ({ envaseId, cantidad })),
    reprogramar: true,
    notas: `Anotado por el chofer en el celular${notas ? `: ${notas}` : ''}`,
  };
  return rendirParada(db, hojaId, paradaId, datos, quien, funciones);
}

/** Somebody has looked at what the driver noted otherwise, `vista` being its `fecha`: a later one goes on waiting. */
export function verCorreccion(db: Base, hojaId: number, paradaId: number, vista?: unknown): HojaDeRuta {
  const informe = informeDe(filaParada(db, hojaId, paradaId).informe_chofer);
  // If a newer report has arrived, nothing is written and the sheet is returned with the
  // correction still waiting.
  if (informe && (vista === undefined || vista === informe.fecha)) {
    // JSON.stringify leaves out undefined values, so the mark disappears from the stored report.
    guardarInforme(db, paradaId, { ...informe, tarde: undefined });
  }
  return obtenerHoja(db, hojaId);
}

/**
 * Replaces the whole report, so callers spread the old one to keep its other fields.
 */
export function guardarInforme(db: Base, paradaId: number, informe: InformeChofer): void {
  actualizar(db, 'hoja_paradas', paradaId, { informe_chofer: JSON.stringify(informe) });
}

/** Whether to settle the stop by this report would come to the same goods and money. */
export function esLoRendido(db: Base, paradaId: number, informe: InformeChofer): boolean {
  const rendida = fila<{ resultado: string; cobros: string | null }>(
    db,
    sql`SELECT resultado, cobros FROM hoja_paradas WHERE id = ${paradaId}`,
  );
  // A return is stored with negative quantities: -3 in the table is 3 units back, as the report
  // counts them. A stop without a return gives no rows.
  const vuelven = filas<{ itemId: number; cantidad: number; motivo: string | null }>(
    db,
    sql`SELECT i.devuelve_item_id AS itemId, -i.cantidad AS cantidad, i.motivo_devolucion AS motivo
        FROM hoja_paradas s JOIN venta_items i ON i.venta_id = s.devolucion_venta_id WHERE s.id = ${paradaId}`,
  );
  // Both sides become text through loQuePaso, and equal text means the same outcome. A stop that
  // doesn't exist is never equal.
  return (
    rendida !== undefined &&
    loQuePaso({ ...rendida, cobros: cobrosDe(rendida), vuelven }) === loQuePaso(informe)
  );
}

/**
 * Reduces a settlement or a report to the facts that count, in a fixed order, so that two of them
 * can be compared as strings.
 */
function loQuePaso({
  resultado,
  cobros,
  vuelven = [],
}: {
  resultado: string;
  cobros: readonly CobroDeParada[];
  vuelven?: readonly { itemId: number; cantidad: number; motivo: string | null }[] | undefined;
}): string {
  // Payments are added up by medio: 1000 and 500 in cash equal one payment of 1500. Returned lines
  // count only for parcial, sorted so that their order doesn't matter. Of the reason only `aStock`
  // is compared, so two reasons with the same effect on stock are equal.
  return JSON.stringify([
    resultado,
    MEDIOS_REPARTO.map((medio) => sumarPor(cobros, (c) => (c.medio === medio ? c.importeCentavos : 0))),
    resultado === 'parcial'
      ? vuelven.map((v) => [v.itemId, v.cantidad, motivoDevolucion(v.motivo)?.aStock]).sort()
      : [],
  ]);
}

/** Only notes the count: each collection entered the till with its stop. `datos` is {efectivoEntregadoCentavos, notas}. */
export function cerrarRendicion(db: Base, id: number, datos: Campos, usuarioId: number): HojaDeRuta {
  return transaccion(db, () => {
    // `aRendir` is worked out from the sheet as it stands, so it has to be read in the same
    // transaction that stores it.
    const { numero, estado, paradas, rendidas, aRendir, notas } = obtenerHoja(db, id);
    if (estado !== 'en_calle') throw estado === 'rendida' ? yaSeRindio() : primeroLaCarga();
    // With 3 of 5 stops settled, the message asks for the remaining 2.
    if (rendidas < paradas) throw new ErrorUsuario(`Faltan rendir ${cuantos(paradas - rendidas, 'parada')}.`);
    const contado = loEscrito(datos.efectivoEntregadoCentavos);
    const entregado = leerImporte(contado, 0, 'Escribí cuánto efectivo entregó el chofer.');

    // The expected cash is stored beside the counted one, which fixes the comparison at this
    // moment. A closing note is joined to those the sheet already had.
    cambiarHoja(db, id, {
      estado: 'rendida',
      rendida: new Date().toISOString(),
      efectivo_esperado_centavos: aRendir.efectivoCentavos,
      efectivo_entregado_centavos: entregado,
      notas: sumarNota(notas, notaOpcional(datos.notas, 200)),
    });
    // Counted minus expected: 48000 against 50000 gives -2000, and a negative result is worded as
    // "faltan".
    const sobra = entregado - aRendir.efectivoCentavos;
    const como =
      sobra === 0 ? ', sin diferencia' : ` (${sobra > 0 ? 'sobran' : 'faltan'} ${formatearImporte(sobra)})`;
    const descripcion = `Cerró la rendición de la hoja de ruta N.º ${numero}: ${formatearImporte(entregado)} en efectivo${como}`;
    // The id is all the undo needs, since it sets the columns back to fixed values.
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'hoja_rendida',
      entidadId: id,
      descripcion,
      antes: { id },
    });
    return obtenerHoja(db, id);
  });
}

const primeroLaCarga = () => new ErrorUsuario('Primero cerrá la carga.');
const yaSeRindio = () => new ErrorUsuario('Esa hoja ya se rindió.');

// --- A stop's steps ------------------------------------------------------------------------------

function filaParada(db: Base, hojaId: number, id: number): FilaParada {
  // The sheet is part of the condition, so a stop's id given with another sheet's counts as not
  // found.
  const parada = fila<FilaParada>(
    db,
    sql`SELECT * FROM hoja_paradas WHERE id = ${id} AND hoja_id = ${hojaId}`,
  );
  if (!parada) throw noEncontrado('esa parada');
  return parada;
}

/**
 * Gathers the order, the sale and the report of a stop that is still pendiente. A settled one must
 * be undone first, or its goods and money would be booked twice.
 */
function paradaPorRendir(db: Base, hojaId: number, id: number) {
  const { resultado, pedido_id, venta_id, informe_chofer } = filaParada(db, hojaId, id);
  if (resultado !== 'pendiente') {
    throw new ErrorUsuario(
      'Esa parada ya se rindió.',
      'Si te equivocaste, deshacé la rendición de esa parada y cargala de nuevo.',
    );
  }
  if (venta_id === null) throw new ErrorUsuario('Esa parada no tiene venta.');
  return {
    pedido: filaPedido(db, pedido_id),
    venta: obtenerVenta(db, venta_id),
    informe: informeDe(informe_chofer),
  };
}

/**
 * The outcome must be a key of RESULTADOS_PARADA. An annulled sale accepts only no_entregado; the
 * advice then depends on whether its till was closed and whether the driver reported.
 */
function leerResultado(resultado: unknown, venta: Venta, conInforme: boolean): ResultadoParada {
  if (!esClaveDe(RESULTADOS_PARADA, resultado)) throw new ErrorUsuario('Elegí qué pasó en esa parada.');
  // Nobody is charged for it any more: delivered, it would be a gift.
  if (venta.estado === 'anulada' && resultado !== 'no_entregado') {
    throw new ErrorUsuario(
      'La venta de esa parada está anulada.',
      siSeEntregoAnulada({ cajaContada: venta.cajaCerrada, conInforme }),
    );
  }
  return resultado;
}

/**
 * One line coming back: the sold line itself, a positive quantity, and the reason already looked
 * up.
 */
interface Vuelta {
  renglon: RenglonDeVenta;
  cantidad: number;
  motivo: NonNullable<ReturnType<typeof motivoDevolucion>>;
}

function loQueVuelve(resultado: ResultadoParada, indicadas: readonly Campos[], venta: Venta): Vuelta[] {
  // An annulled sale has no charge left to credit, so no return is made even though its goods came
  // back.
  if (resultado === 'entregado' || venta.estado === 'anulada') return [];
  if (resultado === 'no_entregado') {
    // Only what is still out comes back: of 10 sold with 3 already returned, 7. A line that was
    // returned in full drops out, so it gets no empty return. Without a reason, 'cerrado' applies.
    return venta.renglones
      .map((renglon) => ({ renglon, cantidad: redondear(renglon.cantidad - renglon.devueltoCantidad) }))
      .filter(({ cantidad }) => cantidad > 0)
      .map((vuelta) => ({
        ...vuelta,
        motivo: leerMotivo(indicadas[0]?.motivo || 'cerrado', vuelta.renglon),
      }));
  }
  // Rows left at zero are ignored; if none remains, a partial delivery makes no sense and is
  // refused.
  const conCantidad = indicadas.filter((i) => cantidadDe(i.cantidad) > 0);
  if (conCantidad.length === 0)
    throw new ErrorUsuario('Anotá qué volvió.', 'Si se entregó todo, elegí "Entregado".');
  return conCantidad.map((indicada) => {
    // The line is taken from the sale's own list and not copied, because cerrarPedido later
    // matches it by identity.
    const renglon = venta.renglones.find((r) => r.id === idDe(indicada.itemId));
    if (!renglon) throw new ErrorUsuario('Un renglón de lo que volvió no es de esa venta.');
    const motivo = leerMotivo(indicada.motivo, renglon);
    const cantidad = cantidadDe(indicada.cantidad);
    controlarUnidades(renglon, cantidad);
    return { renglon, cantidad, motivo };
  });
}

/**
 * An unknown reason is refused with the product's name, so that the person finds the row.
 */
function leerMotivo(id: unknown, { nombre }: RenglonDeVenta): Vuelta['motivo'] {
  const motivo = motivoDevolucion(id);
  if (!motivo) throw new ErrorUsuario(`Elegí por qué volvió ${nombre}.`);
  return motivo;
}

/** A sale of returns alone, credited to the account. */
function devolver(
  { db, hoja, pedido, venta, quien, funciones }: Rendicion,
  vueltas: readonly Vuelta[],
): number {
  // Quantities go negative, and each line points at the sold line that it returns. A reason with
  // `aStock` passes no loss; any other passes its name as the loss. The refund goes to the
  // account, so no cash leaves.
  const entrada = {
    items: vueltas.map(({ renglon, cantidad, motivo }) => ({
      varianteId: renglon.varianteId,
      cantidad: -cantidad,
      devuelveItemId: renglon.id,
      perdida: motivo.aStock ? null : motivo.nombre,
    })),
    cliente: venta.cliente,
    clienteId: pedido.cliente_id,
    pedidoId: pedido.id,
    vendedorId: pedido.preventista_id,
    reintegro: { medio: 'cuenta' },
    notas: `Volvió del reparto (hoja N.º ${hoja.numero}, pedido N.º ${pedido.numero})`,
  };
  const devolucion = venderSinPromociones(db, entrada, quien, funciones, true);
  // Relies on the new sale's lines coming in the order of `vueltas`, since they are matched by
  // position. The stored reason is what esLoRendido compares, and what controlarVentaDelReparto
  // looks for when a sale is to stand again.
  devolucion.renglones.forEach(({ id }, i) => {
    ejecutar(
      db,
      sql`UPDATE venta_items SET motivo_devolucion = ${vueltas[i]?.motivo.id ?? null} WHERE id = ${id}`,
    );
  });
  return devolucion.id;
}

/** A payment of the customer's account; none for a row that was left empty. */
function cobrar({ db, hoja, pedido, quien, funciones }: Rendicion, indicado: Campos): CobroGuardado[] {
  const medio = medioDeReparto(indicado.medio);
  const cheque = medio === 'cheque' ? validarCheque(indicado.cheque) : undefined;
  // For a cheque the amount is the cheque's own, and the one typed beside it is not used.
  const importeCentavos = cheque?.importeCentavos ?? enteroDe(indicado.importeCentavos);
  // Written as a negation so that NaN is dropped too, along with zero and negative amounts.
  if (!(importeCentavos > 0)) return [];
  const cobro = { medio, importeCentavos, ...(cheque && { cheque }) };
  const detalle = `Cobrado en el reparto (hoja N.º ${hoja.numero})`;
  const { cambioId } = registrarPagoCliente(
    db,
    funciones,
    pedido.cliente_id,
    { ...cobro, detalle },
    quien.id,
  );
  // `cambioId` is stored with the payment on the stop: the undo goes through it, and
  // controlarPagoDelReparto searches for it.
  return [{ ...cobro, cambioId }];
}

function cerrarPedido(
  { db, pedido, venta }: Rendicion,
  resultado: ResultadoParada,
  vueltas: readonly Vuelta[],
  reprogramar: boolean,
): void {
  // The order is prepared and free again with a new delivery date, so another sheet can take it.
  // Only the order lets go of the sale; the stop keeps its venta_id, which the undo puts back.
  if (resultado === 'no_entregado' && reprogramar) {
    cambiarPedido(db, pedido.id, {
      estado: 'preparado',
      venta_id: null,
      hoja_id: null,
      entrega: proximoDiaEntrega(),
    });
    anotarEntregado(db, pedido.id, null);
    return;
  }
  // Sold minus all that came back of that line: 12 sold with rows of 2 and 1 returned leaves 9.
  // One line may appear in several rows.
  const entregada = (renglon: RenglonDeVenta) =>
    redondear(renglon.cantidad - sumarPor(vueltas, (v) => (v.renglon === renglon ? v.cantidad : 0)));
  // The outcome's name is also the order's new state. For no_entregado the quantities below are
  // set to 0 outright: an annulled sale has no `vueltas`, and the subtraction would show
  // everything as delivered.
  cambiarPedido(db, pedido.id, { estado: resultado });
  // The load sold the order line by line.
  anotarEntregado(
    db,
    pedido.id,
    venta.renglones.map((renglon) => (resultado === 'no_entregado' ? 0 : entregada(renglon))),
  );
}

/**
 * For a person without the envases function the crates sent are ignored, not refused. The empty
 * result has both lists, so the caller needn't tell the cases apart.
 */
function recibirEnvases({ db, hoja, pedido, quien, funciones }: Rendicion, items: unknown) {
  if (!funciones.has('envases')) return { ids: [], partes: [] };
  const detalle = `Rendición de la hoja de ruta N.º ${hoja.numero}`;
  return insertarEnvases(
    db,
    pedido.cliente_id,
    { tipo: 'devuelve', items, detalle, hojaId: hoja.id },
    quien.id,
  );
}

function describir(
  { db, hoja, pedido }: Rendicion,
  resultado: ResultadoParada,
  cobros: readonly CobroGuardado[],
  envases: readonly string[],
): string {
  const cliente = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${pedido.cliente_id}`);
  const cobrado = sumarPor(cobros, (c) => c.importeCentavos);
  // Parts that don't apply are false, and are filtered out before joining.
  const que = [
    RESULTADOS_PARADA[resultado].dicho,
    cobrado > 0 && `cobró ${formatearImporte(cobrado)}`,
    envases.length > 0 && `devolvió ${envases.join(', ')}`,
  ];
  return `Rindió la parada de ${cliente} (hoja N.º ${hoja.numero}): ${que.filter(Boolean).join(', ')}`;
}

// --- Undoing -------------------------------------------------------------------------------------

export const deshacerRendicionDeParada: Deshacedor = (db, cambio, quien) => {
  const { paradaId, pedidoId, ventaId, devolucionId, cambios, entregaAntes, envases, huella } =
    cambio.antes as FotoRendicion;
  // The sheet is found through the stop, as the picture doesn't hold its id.
  const hoja = filaHoja(db, idDe(dato(db, sql`SELECT hoja_id FROM hoja_paradas WHERE id = ${paradaId}`)));
  // A closed sheet has its expected cash stored; undoing a stop now would leave that figure
  // without its payments.
  if (hoja.estado === 'rendida')
    throw new ErrorUsuario(
      'No se puede deshacer: la rendición de la hoja ya se cerró.',
      'Deshacé antes ese cierre.',
    );
  // A different fingerprint means that the order changed after the settlement, and restoring it
  // would overwrite that.
  if (huellaDePedido(db, pedidoId) !== huella) {
    const { numero, hoja_id } = filaPedido(db, pedidoId);
    // Looks for a sheet still being built that has since taken the order, in which case the
    // message can say how to free it. An order without a sheet matches nothing here.
    const otra = sql`SELECT numero FROM hojas_ruta WHERE id = ${hoja_id} AND id <> ${hoja.id} AND estado = 'armando'`;
    const enOtra = dato<number>(db, otra);
    const comoSeguir = `Anulá primero la hoja de ruta N.º ${enOtra}, o sacalo de ahí.`;
    throw yaSiguioSuCamino(numero, enOtra === undefined ? undefined : comoSeguir);
  }

  // Once the till that counted the stop is closed, its money can't be taken out; the message tells
  // how to correct it instead, naming the order only if its state still allows delivery.
  if (seContoSuCaja(db, paradaId)) {
    const { numero, estado } = filaPedido(db, pedidoId);
    const sigueEnPie = ESTADOS_PEDIDO_ENTREGABLES.includes(estado);
    throw new ErrorUsuario(
      'No se puede deshacer: la caja en la que se rindió ya se cerró.',
      `Si fue de otra manera, ${corregirSinDeshacer(sigueEnPie ? `el pedido N.º ${numero}` : null)}.`,
    );
  }

  // The stop lets go first: while it holds its payments and its return, nobody may take them back.
  ejecutar(
    db,
    sql`UPDATE hoja_paradas SET resultado = 'pendiente', devolucion_venta_id = NULL, cobros = NULL, notas = NULL,
                                rendida = NULL
        WHERE id = ${paradaId}`,
  );
  // Last payment first, so each undo finds the account as its payment left it.
  for (const cambioId of cambios.toReversed()) deshacer(db, cambioId, quien);
  quitarMovimientosEnvases(db, envases);
  if (devolucionId !== null) anularVenta(db, devolucionId, 'Se deshizo la rendición del reparto', quien);
  // Back to how the load left it. A rescheduled order had lost its sale, its sheet and its date,
  // so all four columns are written.
  cambiarPedido(db, pedidoId, {
    estado: 'reparto',
    venta_id: ventaId,
    hoja_id: hoja.id,
    entrega: entregaAntes,
  });
  // The load sold each line whole, so the order counts as fully delivered again.
  anotarEntregado(db, pedidoId, 'todo');
  return undefined;
};

/**
 * Reopens the sheet and leaves its stops settled; from here each can be undone on its own, or the
 * sheet closed again with another count.
 */
export const deshacerCierreDeRendicion: Deshacedor = (db, { antes }) => {
  cambiarHoja(db, idDe(campos(antes).id), {
    estado: 'en_calle',
    rendida: null,
    efectivo_esperado_centavos: null,
    efectivo_entregado_centavos: null,
  });
  return undefined;
};

// --- What goes only with its stop ----------------------------------------------------------------

/** Alone, the undo of a stop's payment would leave the sheet expecting money that no account got. */
export function controlarPagoDelReparto(db: Base, cambioId: number): void {
  // instr is a quick filter on the text and can match too much: 12 is also found inside 312. The
  // EXISTS then compares the exact cambioId. A stop that was undone has null `cobros` and never
  // matches.
  const hoja = dato<number>(
    db,
    sql`SELECT h.numero FROM hoja_paradas s JOIN hojas_ruta h ON h.id = s.hoja_id
        WHERE instr(s.cobros, ${String(cambioId)})
          AND EXISTS (SELECT 1 FROM json_each(s.cobros) WHERE value ->> 'cambioId' = ${cambioId})`,
  );
  if (hoja !== undefined)
    throw parteDeUnaRendicion(`Deshacé la rendición de esa parada de la hoja de ruta N.º ${hoja}.`);
}

/**
 * Before a sale is annulled, or stands again with `reaplicar`. A stop's return does neither by itself; nor is an
 * exchange at the till annulled that a stop counted on when it took back the rest.
 */
export function controlarVentaDelReparto(db: Base, ventaId: number, reaplicar: boolean): void {
  // To stand again, a return is held back if it has a reason, as devolver writes. To be annulled,
  // a closed one is held back if it is the stop's own return, or if the stop was no_entregado:
  // with 3 of 10 exchanged at the till the stop took back 7, and annulling the 3 would leave them
  // unreturned.
  const laAta = reaplicar
    ? sql`d.motivo_devolucion IS NOT NULL`
    : sql`dv.estado = 'cerrada' AND (s.devolucion_venta_id = dv.id OR s.resultado = 'no_entregado')`;
  // Goes from the sale's return lines to the lines they return, then to that sale and its stop. A
  // sale that returns nothing has no such path and passes.
  const hoja = dato<number>(
    db,
    sql`SELECT h.numero FROM ventas dv JOIN venta_items d ON d.venta_id = dv.id
        JOIN venta_items i ON i.id = d.devuelve_item_id JOIN ventas v ON v.id = i.venta_id
        JOIN hoja_paradas s ON s.pedido_id = v.pedido_id AND s.venta_id = v.id JOIN hojas_ruta h ON h.id = s.hoja_id
        WHERE dv.id = ${ventaId} AND ${laAta}`,
  );
  if (hoja === undefined) return;
  // To annul, the settlement must be undone; to bring the return back, the stop must be settled
  // anew, which makes a new one.
  const hacer = reaplicar ? 'Rendí de nuevo' : 'Deshacé la rendición de';
  throw parteDeUnaRendicion(`${hacer} esa parada de la hoja de ruta N.º ${hoja}.`);
}

const parteDeUnaRendicion = (comoSeguir: string) =>
  new ErrorUsuario('Eso es parte de una rendición del reparto.', comoSeguir);
