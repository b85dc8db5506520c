/*
 * Takes, changes, authorises and cancels orders. Each operation runs in a transaction that
 * snapshots an existing order, writes the new state and leaves an audit entry with that snapshot,
 * from which an undo restores it. When an order is saved, what the request omits comes from the
 * order as it was or, for a new one, from the customer or a default. The credit limit is then
 * checked against the new total, before the order is written, and decides its state.
 */
import { ESTADOS_PEDIDO_ABIERTOS, proximoDiaEntrega } from '#shared/distribuidora.ts';
import { dentroDe, esDia, formatearImporte, juntar } from '#shared/formato.ts';
import { alcanza, type Modulo } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, lista, sql, transaccion } from '../../../db/sql.ts';
import { listaVigente } from '../../catalogo/catalogos.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { verificarAutorizacion } from '../../nucleo/autorizacion.ts';
import { type Campos, campos, idDe, notaOpcional, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import { obtenerFilaUsuario, type Usuario } from '../../nucleo/usuarios.ts';
import { sinOtraLista } from '../../ventas/contexto.ts';
import {
  type CuentaCliente,
  cuentaCliente,
  estaAbierto,
  obtenerPedido,
  type Pedido,
  yaEsta,
} from './ficha.ts';
import { cambiarPedido, type FilaPedido, type FotoPedido, fotoDePedido, ponerRenglones } from './filas.ts';
import { itemsEntrada, validarRenglones } from './renglones.ts';

/** Taking an order, changing it, letting it pass the customer's limit, and cancelling it. */

/** On whose behalf something is done. */
export type Quien = Pick<Usuario, 'id' | 'esDueno' | 'permisos'>;

/** Of an order that a preseller's phone sent. */
interface OrigenPedido {
  origen?: Pedido['origen'];
  /**
   * Stored only when the order is created; a later change ignores it.
   */
  refOrigen?: string;
}

/**
 * `datos` is {clienteId, items: [{varianteId, cantidad, precioCentavos, descuentoCentavos}], listaId, entrega,
 * preventistaId, notas} and, to pass the limit, `autorizacion` {usuarioId, pin} or `autorizar`. What a change leaves
 * out stays as it was.
 */
export function guardarPedido(
  db: Base,
  id: number | null,
  datos: Campos,
  quien: Quien,
  origen: OrigenPedido = {},
): Pedido {
  return transaccion(db, () => obtenerPedido(db, anotarPedido(db, id, datos, quien, origen)));
}

/** The same for whoever needs only its id: the whole record adds up every open order. */
export function anotarPedido(
  db: Base,
  id: number | null,
  datos: Campos,
  quien: Quien,
  origen: OrigenPedido = {},
): number {
  return transaccion(db, () => {
    // Taken before any write: ponerRenglones replaces the old lines, and the audit entry still
    // needs them.
    const foto = id === null ? undefined : fotoDePedido(db, id);
    const antes = foto?.fila;
    if (antes && !estaAbierto(antes)) {
      throw new ErrorUsuario(`El pedido N.º ${antes.numero} ${yaEsta(antes)}: no se puede cambiar.`);
    }
    const cliente = leerCliente(db, datos.clienteId ?? antes?.cliente_id);
    const lista = leerLista(db, datos, antes, cliente, quien);
    // The list as listaVigente resolves it is used both to validate the lines and to store,
    // instead of the raw choice.
    const listaId = dato<number | null>(db, sql`SELECT ${listaVigente(db, lista)}`) ?? null;
    const anteriores = antes ? itemsEntrada(db, antes.id) : [];
    // Without `items` in the request the order's own lines are validated again, so even a change
    // of notes recomputes the total. They are also passed as what the order had before.
    const renglones = validarRenglones(
      db,
      datos.items ?? anteriores,
      listaId,
      puede(quien, 'ventas'),
      anteriores,
    );
    const total = sumarPor(renglones, (r) => totalRenglon(r.precio, r.cantidad, r.descuento));
    const comun = {
      cliente_id: cliente.id,
      lista_id: listaId,
      total_centavos: total,
      entrega: leerEntrega(datos, antes),
      preventista_id: leerPreventista(db, datos, antes, cliente),
      notas: datos.notas === undefined ? (antes?.notas ?? null) : notaOpcional(datos.notas, 400),
    };
    const { credito, aclaracion } = controlarCredito(db, datos, antes, cliente, total, quien);

    // A new order is first inserted with a minimal row to get its id and number; the update below
    // then fills in the rest, the same way as for an existing one.
    const pedido = antes ?? crearFila(db, comun, quien, origen);
    cambiarPedido(db, pedido.id, { ...comun, ...credito });
    ponerRenglones(
      db,
      pedido.id,
      renglones.map(({ varianteId, nombre, cantidad, precio, descuento }) => ({
        variante_id: varianteId,
        nombre,
        cantidad,
        precio_centavos: precio,
        descuento_centavos: descuento,
        entregada: null,
      })),
    );
    const que = `el pedido N.º ${pedido.numero} de ${cliente.nombre} por ${formatearImporte(total)}${aclaracion}`;
    // A null `fila` marks a creation: registrarCambio logs it as 'crear', and deshacerPedido
    // deactivates the order instead of restoring it.
    registrarCambio(
      db,
      foto ?? { id: pedido.id, fila: null, items: [] },
      `${antes ? 'Cambió' : 'Anotó'} ${que}`,
      quien.id,
    );
    return pedido.id;
  });
}

/** By whoever may, or with the PIN of somebody who does: `datos` is {autorizacion}. */
export function autorizarPedido(db: Base, id: number, datos: Campos, quien: Quien): Pedido {
  return transaccion(db, () => {
    const foto = fotoDePedido(db, id);
    if (foto.fila.estado !== 'espera') throw new ErrorUsuario('Ese pedido no requiere autorización.');
    // A PIN is verified whenever one is sent, even if the user could authorise alone. Its owner is
    // then recorded as the authoriser, while the audit entry stays under the user who made the
    // request.
    const conPin = consentimiento(db, datos);
    if (!conPin && !puede(quien, 'cuenta_corriente')) {
      throw new ErrorUsuario(
        'No tenés permiso para autorizarlo.',
        'Que lo autorice el dueño con su PIN.',
        403,
      );
    }
    cambiarPedido(db, id, { estado: 'armar', ...autorizadoPor((conPin ?? quien).id) });
    const pedido = obtenerPedido(db, id);
    const como = conPin ? ` (con el PIN de ${conPin.nombre})` : '';
    const que = `el pedido N.º ${pedido.numero} de ${pedido.cliente} por encima del tope${como}`;
    registrarCambio(db, foto, `Autorizó ${que}`, quien.id);
    return pedido;
  });
}

/** One that is on a route sheet stays there until somebody takes it off. */
export function cancelarPedido(db: Base, id: number, motivo: unknown, usuarioId: number): Pedido {
  return transaccion(db, () => {
    const foto = fotoDePedido(db, id);
    if (!estaAbierto(foto.fila)) throw new ErrorUsuario(`El pedido ${yaEsta(foto.fila)}.`);
    const razon = textoOpcional(motivo, 120);
    // The reason is appended to the existing notes, so neither is lost.
    cambiarPedido(db, id, {
      estado: 'cancelado',
      notas: sumarNota(foto.fila.notas, razon && `Cancelado: ${razon}`),
    });
    const pedido = obtenerPedido(db, id);
    const porQue = razon ? ` (${razon})` : '';
    registrarCambio(
      db,
      foto,
      `Canceló el pedido N.º ${pedido.numero} de ${pedido.cliente}${porQue}`,
      usuarioId,
    );
    return pedido;
  });
}

export function registrarCambio(db: Base, antes: FotoPedido, descripcion: string, usuarioId: number): void {
  const accion = antes.fila ? 'modificar' : 'crear';
  registrar(db, { usuarioId, accion, entidad: 'pedido', entidadId: antes.id, descripcion, antes });
}

/**
 * An empty result becomes null, so the notes are never stored as an empty string.
 */
export function sumarNota(notas: string | null, otra: string | null): string | null {
  return juntar(notas, otra) || null;
}

// --- What a request gives ------------------------------------------------------------------------

type Cliente = CuentaCliente & { id: number };

const puede = ({ esDueno, permisos }: Quien, modulo: Modulo) =>
  esDueno || alcanza(permisos[modulo], 'editar');

function leerCliente(db: Base, valor: unknown): Cliente {
  const id = idDe(valor);
  if (!id) throw new ErrorUsuario('Elegí el cliente del pedido.', 'Con F9 lo buscás o lo agregás.');
  const cuenta = cuentaCliente(db, id);
  if (!cuenta.activo) throw new ErrorUsuario(`${cuenta.nombre} está dado de baja.`);
  return { ...cuenta, id };
}

function leerLista(db: Base, datos: Campos, antes: FilaPedido | undefined, cliente: Cliente, quien: Quien) {
  // An existing order keeps its own list even when the same request moves it to another customer.
  if (datos.listaId === undefined) return antes ? antes.lista_id : cliente.listaId;
  const id = idDe(datos.listaId) || null;
  // Without permission over sales one may still choose no list, the customer's own or the one the
  // order already has; the query below adds the principal list.
  if (id === null || id === cliente.listaId || id === antes?.lista_id || puede(quien, 'ventas')) return id;
  if (!dato(db, sql`SELECT 1 FROM listas_precio WHERE id = ${id} AND principal = 1`)) throw sinOtraLista();
  return id;
}

function leerEntrega({ entrega }: Campos, antes: FilaPedido | undefined): string {
  // Anything that isn't a valid day is passed over without an error, in favour of the old date or
  // the next delivery day.
  if (!esDia(entrega)) return antes?.entrega ?? proximoDiaEntrega();
  // Only a new order is refused a past day; a change may carry one, such as the order's own
  // overdue date.
  if (!antes && entrega < dentroDe(0)) {
    throw new ErrorUsuario('La fecha de entrega ya pasó.', 'Elegí hoy o un día que viene.');
  }
  return entrega;
}

/** Whoever took it stays with it after leaving the shop, but gets no other. */
function leerPreventista(db: Base, datos: Campos, antes: FilaPedido | undefined, cliente: Cliente) {
  const elDeSiempre = antes ? antes.preventista_id : cliente.preventistaId;
  const id = datos.preventistaId === undefined ? elDeSiempre : idDe(datos.preventistaId) || null;
  if (id === null || id === antes?.preventista_id || obtenerFilaUsuario(db, id)?.activo) return id;
  // Only a new order gets here, when the customer's usual preseller is no longer active: it is
  // taken without one. Somebody chosen explicitly is an error instead.
  if (datos.preventistaId === undefined) return null;
  throw new ErrorUsuario('Ese preventista ya no está.');
}

// --- The customer's limit ------------------------------------------------------------------------

/** The state and the authorisation that the order is left with, and what its audit row says about them. */
function controlarCredito(
  db: Base,
  datos: Campos,
  antes: FilaPedido | undefined,
  cliente: Cliente,
  total: number,
  quien: Quien,
): { credito: Partial<FilaPedido>; aclaracion: string } {
  // A change keeps 'preparado' and 'retira'; any other state, 'espera' included, starts again from
  // 'armar'.
  const estado = antes?.estado === 'preparado' || antes?.estado === 'retira' ? antes.estado : 'armar';
  // With a limit of 100000, a debt of 60000, other open orders for 30000 and a total of 25000, the
  // excess is 15000. The order's own stored total is left out of the others, or it would count
  // twice. Reaching the limit exactly is allowed.
  const exceso =
    cliente.tope === null
      ? 0
      : cliente.deuda + otrosPedidos(db, cliente.id, antes?.id) + total - cliente.tope;
  if (exceso <= 0) return { credito: { estado, ...autorizadoPor(null) }, aclaracion: '' };

  // Consent was given for one customer and up to an amount.
  const autorizaba = antes?.cliente_id === cliente.id ? antes.autorizado_por : null;
  // Authorised at 50000, the order can drop to 45000 under the same consent, but 55000 needs a new
  // one. Leaving the authorisation columns out of `credito` keeps them as they are.
  if (antes && autorizaba !== null && total <= antes.total_centavos)
    return { credito: { estado }, aclaracion: '' };

  const pasa = `pasa el tope por ${formatearImporte(exceso)}`;
  const porSuCuenta = datos.autorizar === true && puede(quien, 'cuenta_corriente');
  // A PIN takes precedence over the user's own permission. `autorizar` from somebody without that
  // permission raises no error: the order just ends up waiting.
  const autoriza =
    consentimiento(db, datos) ?? (porSuCuenta ? { id: quien.id, nombre: 'quien lo cargó' } : null);
  // This replaces even 'preparado', so a prepared order that grows past the limit goes back to
  // waiting.
  if (!autoriza) {
    return {
      credito: { estado: 'espera', ...autorizadoPor(null) },
      aclaracion: ` (${pasa}: requiere autorización)`,
    };
  }
  // The same person consenting again leaves the first authorisation date in place.
  if (autoriza.id === autorizaba) return { credito: { estado }, aclaracion: '' };
  return {
    credito: { estado, ...autorizadoPor(autoriza.id) },
    aclaracion: ` (${pasa}; autorizó ${autoriza.nombre})`,
  };
}

/** Those on the truck are debt already. */
function otrosPedidos(db: Base, clienteId: number, sinPedido: number | undefined): number {
  // `IS NOT` matters for a new order: compared with null it holds for every id, whereas `<>` would
  // give null and discard all the rows. SQLite fails the query if the index named by INDEXED BY is
  // missing or unusable, so renaming that index breaks this.
  const suma = sql`
    SELECT SUM(total_centavos) FROM pedidos INDEXED BY ix_pedidos_estado
    WHERE activo = 1 AND estado IN (${lista(ESTADOS_PEDIDO_ABIERTOS)})
      AND cliente_id = ${clienteId} AND id IS NOT ${sinPedido ?? null}`;
  // SUM over no rows is null, which counts as 0.
  return dato<number>(db, suma) ?? 0;
}

/**
 * Gives undefined when the request brings no authorisation, which callers take as no consent.
 */
function consentimiento(db: Base, { autorizacion }: Campos) {
  return autorizacion
    ? verificarAutorizacion(db, campos(autorizacion), 'cuenta_corriente', 'editar')
    : undefined;
}

/**
 * Sets or clears both columns together; leerPedido shows an authorisation only when it finds both.
 */
function autorizadoPor(usuarioId: number | null): Partial<FilaPedido> {
  return {
    autorizado_por: usuarioId,
    autorizado_fecha: usuarioId === null ? null : new Date().toISOString(),
  };
}

function crearFila(
  db: Base,
  { cliente_id, entrega }: Pick<FilaPedido, 'cliente_id' | 'entrega'>,
  quien: Quien,
  { origen = 'pc', refOrigen }: OrigenPedido,
): { id: number; numero: number } {
  const numero = siguienteNumero(db, 'pedidos');
  const ahora = new Date().toISOString();
  // State, total and list are not given here; anotarPedido writes them right after, in the same
  // transaction.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO pedidos (numero, fecha, cliente_id, entrega, origen, ref_origen, usuario_id, creado, actualizado)
        VALUES (${numero}, ${ahora}, ${cliente_id}, ${entrega}, ${origen}, ${refOrigen ?? null}, ${quien.id},
                ${ahora}, ${ahora})`,
  );
  return { id, numero };
}
