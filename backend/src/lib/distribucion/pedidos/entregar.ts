import { DOC, type Receptor, receptorDeFicha } from '#shared/arca.ts';
import { descuentoDeParte, ESTADOS_PEDIDO_ENTREGABLES } from '#shared/distribuidora.ts';
import type { Funcion } from '#shared/funciones.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, fila, sql, transaccion } from '../../../db/sql.ts';
import { obtenerCliente } from '../../clientes/ficha.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Venta } from '../../ventas/ficha.ts';
import { registrarVenta } from '../../ventas/registrar.ts';
import { type PedidoAlAnular, vecinosDe } from '../../ventas/vecinos.ts';
import {
  cuentaCliente,
  leerPedido,
  obtenerPedido,
  type Pedido,
  type PedidoGuardado,
  yaEsta,
} from './ficha.ts';
import { anotarEntregado, cambiarPedido, type FilaPedido, fotoDePedido, huellaDePedido } from './filas.ts';
import { type Quien, sumarNota } from './guardar.ts';
import { cantidadesPorRenglon, controlarFueraDeHoja, parteDe } from './preparar.ts';

/** An order becomes a sale, and follows that sale through its annulment and back. */

/**
 * Hands it over without a route sheet. `datos` is {cantidades, pagos}: by line id, how much goes of the lines that
 * don't go whole; without payments it goes on the account.
 */
export function entregarPedido(
  db: Base,
  id: number,
  datos: Campos,
  quien: Quien,
  funciones: ReadonlySet<Funcion>,
): { pedido: Pedido; venta: Venta } {
  return transaccion(db, () => {
    const pedido = leerPedido(db, id);
    if (pedido.estado === 'espera') {
      throw new ErrorUsuario(
        'Ese pedido requiere autorización.',
        'Pasa el tope de la cuenta: que lo autorice el dueño.',
      );
    }
    if (!ESTADOS_PEDIDO_ENTREGABLES.includes(pedido.estado))
      throw new ErrorUsuario(`El pedido ${yaEsta(pedido)}.`);
    controlarFueraDeHoja(pedido, 'Sacalo de la hoja para entregarlo aparte.');
    const indicadas = cantidadesPorRenglon(db, datos.cantidades);
    const cantidades = pedido.items.map((item) => parteDe(item, indicadas[item.id], 'cuánto se entrega'));
    if (!cantidades.some((c) => c > 0))
      throw new ErrorUsuario('No se entrega nada.', 'Si no se entrega, cancelá el pedido.');

    const renglones = pedido.items.map(({ id: itemId }, i) => ({ itemId, cantidad: cantidades[i] ?? 0 }));
    const venta = ventaDePedido(db, pedido, renglones, datos.pagos, quien, funciones);
    const entero = pedido.items.every((item, i) => cantidades[i] === item.cantidad);
    cambiarPedido(db, id, { estado: entero ? 'entregado' : 'parcial', venta_id: venta.id });
    anotarEntregado(db, id, cantidades);
    return { pedido: obtenerPedido(db, id), venta };
  });
}

/** Sells so much of the order's lines at the order's prices, in the order of the lines. */
export function ventaDePedido(
  db: Base,
  pedido: PedidoGuardado,
  renglones: readonly { itemId: number; cantidad: number }[],
  pagos: unknown,
  quien: Quien,
  funciones: ReadonlySet<Funcion>,
): Venta {
  const cantidades = new Map(renglones.map((r) => [r.itemId, r.cantidad]));
  const items = pedido.items.flatMap(
    ({ id, varianteId, precioCentavos, descuentoCentavos, cantidad: pedida }) => {
      const cantidad = cantidades.get(id) ?? 0;
      const descuento = descuentoDeParte(descuentoCentavos, cantidad, pedida);
      return cantidad > 0
        ? [{ varianteId, cantidad, precioUnitarioCentavos: precioCentavos, descuentoCentavos: descuento }]
        : [];
    },
  );
  const { clienteId } = pedido;
  const total = sumarPor(items, (i) =>
    totalRenglon(i.precioUnitarioCentavos, i.cantidad, i.descuentoCentavos),
  );
  const aCuenta = { medio: 'cuenta', refId: clienteId, importeCentavos: total, superarTope: true };
  const seFactura = funciones.has('factura_electronica') && cuentaCliente(db, clienteId).facturaSiempre;
  const receptor = seFactura ? receptorDeCliente(db, clienteId) : undefined;
  const entrada = {
    items,
    pagos: Array.isArray(pagos) && pagos.length > 0 ? pagos : [aCuenta],
    cliente: pedido.cliente,
    clienteId,
    pedidoId: pedido.id,
    listaId: pedido.listaId,
    vendedorId: pedido.preventistaId,
    notas: sumarNota(`Pedido N.º ${pedido.numero}`, pedido.notas),
    ...(receptor && { facturar: true, receptor }),
  };
  return venderSinPromociones(db, entrada, quien, funciones);
}

/** What an order agreed is what is charged, and what is credited when it comes back. */
export function venderSinPromociones(
  db: Base,
  entrada: Campos,
  { id, esDueno, permisos }: Quien,
  funciones: ReadonlySet<Funcion>,
  vuelveDelReparto = false,
): Venta {
  const suyos = esDueno ? { ...permisos, ventas: 'editar' as const } : permisos;
  const venta = registrarVenta(db, entrada, id, suyos, funciones, { sinPromociones: true, vuelveDelReparto });
  if (venta.comprobantes.length > 0) vecinosDe(db).facturacion.avisarNuevaFactura(db);
  return venta;
}

/** Whom the invoice names; nobody, for a customer without a document. */
export function receptorDeCliente(db: Base, clienteId: number): Receptor | undefined {
  const receptor = receptorDeFicha(obtenerCliente(db, clienteId));
  return receptor.docTipo === DOC.ninguno ? undefined : receptor;
}

// --- As a sale's neighbour -----------------------------------------------------------------------

/** Any sale that names an open order delivers it in full. */
export function marcarPedidoVendido(db: Base, pedidoId: number, ventaId: number): void {
  const pedido = fila<FilaPedido>(db, sql`SELECT * FROM pedidos WHERE id = ${pedidoId} AND activo = 1`);
  if (!pedido || !ESTADOS_PEDIDO_ENTREGABLES.includes(pedido.estado)) return;
  cambiarPedido(db, pedidoId, { estado: 'entregado', venta_id: ventaId });
  anotarEntregado(db, pedidoId, 'todo');
}

/** The sale is annulled: an order that it delivered is prepared again. One that is on the truck stays there. */
export function reabrirPedidoDeVenta(db: Base, ventaId: number): PedidoAlAnular | undefined {
  const id = dato<number>(db, sql`SELECT pedido_id FROM ventas WHERE id = ${ventaId}`);
  if (!id) return undefined;
  const { fila: pedido, items } = fotoDePedido(db, id);
  const { estado, hoja_id: hojaId } = pedido;
  if (pedido.venta_id !== ventaId || (estado !== 'entregado' && estado !== 'parcial')) {
    return { id, huella: huellaDePedido(db, id) };
  }
  cambiarPedido(db, id, { estado: 'preparado', venta_id: null, hoja_id: null });
  anotarEntregado(db, id, null);
  return {
    id,
    huella: huellaDePedido(db, id),
    tenia: { estado, hojaId, entregadas: items.map((i) => i.entregada) },
  };
}

/** The annulment is undone: the order gets back what it had, unless it has gone on since. */
export function reponerPedidoDeVenta(db: Base, ventaId: number, { id, huella, tenia }: PedidoAlAnular): void {
  if (huellaDePedido(db, id) !== huella) {
    throw new ErrorUsuario('No se puede deshacer: el pedido ya se entregó en otra venta o se cambió.');
  }
  if (!tenia) return;
  // A sheet that was still being built may have let go of it.
  const hojaId = dato<number>(
    db,
    sql`SELECT h.id FROM hoja_paradas s JOIN hojas_ruta h ON h.id = s.hoja_id
        WHERE s.pedido_id = ${id} AND h.id = ${tenia.hojaId} AND h.estado <> 'anulada'`,
  );
  cambiarPedido(db, id, { estado: tenia.estado, venta_id: ventaId, hoja_id: hojaId ?? null });
  anotarEntregado(db, id, tenia.entregadas);
}
