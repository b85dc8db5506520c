import { formatearNumero, redondear } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero, loQueVuelve, type PorVolver, parteDelDescuento, totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, fila, filas, lista, type Sql, sql } from '../../db/sql.ts';
import { itemAfuera } from '../catalogo/aPrueba.ts';
import { type ComoSeStockea, SE_SIGUE } from '../catalogo/salidas.ts';
import { esServicio, PRECIO } from '../catalogo/variantes.ts';
import { vueltasDeRenglon } from '../catalogo/vendido.ts';
import {
  CANTIDADES,
  type Campos,
  cantidadDe,
  centavosDe,
  estaVacio,
  idDe,
  idOpcional,
  idsDe,
  leerCantidad,
  leerImporteONada,
  listaDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { oAnotar, PEDILE_VENTAS, SIN_DESCUENTOS, type VentaEnCurso } from './contexto.ts';
import { comoSeVendio, loQueQueda } from './devoluciones.ts';

const VUELVEN_SIN_TICKET_MAXIMO = 1000;

interface VarianteVendida extends ComoSeStockea {
  producto: string;
  /** As tickets print it: the product with its size and colour. */
  etiqueta: string;
  unidad: Unidad;
  precio: number;
  costo: number;
  iva: number;
}

/** A line with its price. */
export interface Renglon {
  variante: VarianteVendida;
  /** Negative when it comes back, and then so is the total. */
  cantidad: number;
  precio: number;
  descuento: number;
  total: number;
  nombre: string;
  /** Its price is settled already: no promotion may touch it. */
  sinPromo: boolean;
  /** Its discount is that of the quote. */
  presupuestado?: boolean;
  ordenItemId?: number;
  senaItem?: { id: number; senaId: number };
  pruebaItemId?: number;
  /** The line of an earlier sale that comes back. */
  vendido?: Vendido;
  /** Of a work: it never left, so it moves no stock. */
  sinEntregar?: boolean;
  /** Of what comes back, the part that was never paid. */
  descuentoPago?: number;
  perdida?: string | null;
}

/** Puts its price on every line that the till sent. */
export function leerRenglones(v: VentaEnCurso): Renglon[] {
  const renglones: Renglon[] = [];
  for (const indicado of listaDe(v.entrada.items)) {
    renglones.push(leerRenglon(v, indicado, renglones));
  }
  return renglones;
}

function leerRenglon(v: VentaEnCurso, indicado: Campos, anteriores: readonly Renglon[]): Renglon {
  const manoDeObra =
    v.opciones.sinConexion && indicado.ordenItemId
      ? v.vecinos.ordenes.manoDeObraDelRenglon(v.db, idDe(indicado.ordenItemId), v.usuarioId, v.funciones)
      : undefined;
  const variante = leerVariante(v.db, manoDeObra ?? idDe(indicado.varianteId));
  if (indicado.devuelveItemId) return vuelveConTicket(v, variante, indicado, anteriores);
  if (indicado.sinTicket) return vuelveSinTicket(v, variante, indicado);
  if (indicado.ordenItemId) return deUnaOrden(v, variante, indicado);
  return sale(v, variante, indicado, anteriores);
}

function sale(
  v: VentaEnCurso,
  variante: VarianteVendida,
  indicado: Campos,
  anteriores: readonly Renglon[],
): Renglon {
  const { producto } = variante;
  const revisar = `Revisá la cantidad de ${producto}.`;
  let cantidad = leerCantidad(indicado.cantidad, CANTIDADES, revisar);
  if (variante.unidad === 'u' && !Number.isInteger(cantidad)) {
    oAnotar(
      v,
      new ErrorUsuario(`${producto} se vende por unidad.`, 'Escribí una cantidad sin decimales.'),
      `${variante.etiqueta} ya se vendía por unidad, y se vendió ${formatearNumero(cantidad)}.`,
    );
  }

  let lista = precioDeLista(v.db, v.listaId, variante);
  let senaItem: Renglon['senaItem'];
  if (indicado.senaItemId) {
    const reservada = leerReservada(v, variante, idDe(indicado.senaItemId), anteriores);
    lista = reservada.precio ?? lista;
    // It was put aside in one piece, whatever the till says.
    cantidad = reservada.cantidad ?? cantidad;
    senaItem = reservada.senaItem;
  }

  const precio = precioIndicado(v, variante, indicado, lista);
  const descuento = leerImporteONada(indicado.descuentoCentavos, `Revisá el descuento de ${producto}.`);
  const presupuestado = descuento > 0 && estaPresupuestado(v, variante.id, descuento, cantidad);
  if (descuento > 0 && !presupuestado && !v.puedeCambiarPrecios) {
    throw new ErrorUsuario(SIN_DESCUENTOS, PEDILE_VENTAS, 403);
  }
  const total = totalRenglon(precio, cantidad, descuento);
  if (total > IMPORTE_MAXIMO) throw new ErrorUsuario(revisar);
  // What was put aside left the stock by itself, and can't be out on trial as well.
  const aPrueba =
    indicado.pruebaItemId && !senaItem
      ? itemAfuera(v.db, idDe(indicado.pruebaItemId), variante.id, cantidad)
      : undefined;
  return {
    variante,
    cantidad,
    precio,
    descuento,
    total,
    nombre: variante.etiqueta,
    sinPromo: precio !== lista || descuento > 0 || senaItem !== undefined,
    presupuestado,
    ...(senaItem && { senaItem }),
    ...(aPrueba && { pruebaItemId: aPrueba.id }),
  };
}

/** The list price, or the one that somebody typed and may charge. */
function precioIndicado(v: VentaEnCurso, variante: VarianteVendida, indicado: Campos, lista: number): number {
  if (estaVacio(indicado.precioUnitarioCentavos)) return lista;
  const precio = centavosDe(indicado.precioUnitarioCentavos);
  if (precio === lista) return lista;
  if (!v.puedeCambiarPrecios && lista !== 0 && !estaAcordado(v, variante, precio)) {
    throw new ErrorUsuario(
      `No tenés permiso para cambiar el precio de ${variante.producto}.`,
      PEDILE_VENTAS,
      403,
    );
  }
  if (!(precio >= 0)) throw new ErrorUsuario(`Revisá el precio de ${variante.producto}.`);
  return precio;
}

/** Whether the quote, the appointment or the order that is being charged says that price. */
function estaAcordado(
  v: VentaEnCurso,
  { id: varianteId, productoId }: VarianteVendida,
  precio: number,
): boolean {
  const en = (tabla: Sql) => dato(v.db, sql`SELECT 1 FROM ${tabla}`) !== undefined;
  const esSuyo = sql`variante_id = ${varianteId} AND precio_centavos = ${precio}`;
  // An appointment whose service was typed names no product: any job may stand for it.
  const esSuServicio = () =>
    sql`(producto_id = ${productoId} OR (producto_id IS NULL AND ${Number(esServicio(v.db, varianteId))}))`;
  return (
    (v.presupuesto !== undefined &&
      en(sql`presupuesto_items WHERE presupuesto_id = ${v.presupuesto.id} AND ${esSuyo}`)) ||
    (v.pedido !== undefined && en(sql`pedido_items WHERE pedido_id = ${v.pedido.id} AND ${esSuyo}`)) ||
    (v.turnoIds.length > 0 &&
      en(
        sql`turnos WHERE id IN (${lista(v.turnoIds)}) AND precio_centavos = ${precio} AND ${esSuServicio()}`,
      ))
  );
}

/** Whether the quote that is being charged takes that much off as many as go out. */
const estaPresupuestado = (
  { presupuesto }: VentaEnCurso,
  varianteId: number,
  descuento: number,
  cantidad: number,
) =>
  presupuesto?.descuentos.some(
    (d) => d.varianteId === varianteId && descuento <= parteDelDescuento(d.centavos, d.cantidad, cantidad),
  ) === true;

interface Reservada {
  precio?: number;
  cantidad?: number;
  senaItem?: { id: number; senaId: number };
}

/** A garment that the customer had put aside: it is sold at the price of that day. */
function leerReservada(
  v: VentaEnCurso,
  variante: VarianteVendida,
  id: number,
  anteriores: readonly Renglon[],
): Reservada {
  const item = fila<{ senaId: number; precio: number; cantidad: number; sigue: 0 | 1 }>(
    v.db,
    sql`SELECT i.sena_id AS senaId, i.precio_centavos AS precio, i.cantidad,
               s.estado = 'apartada' AND i.retirado_venta_id IS NULL AND i.variante_id = ${variante.id} AS sigue
        FROM sena_items i JOIN senas s ON s.id = i.sena_id WHERE i.id = ${id}`,
  );
  if (item?.sigue && !anteriores.some((r) => r.senaItem?.id === id)) {
    return { precio: item.precio, cantidad: item.cantidad, senaItem: { id, senaId: item.senaId } };
  }
  oAnotar(
    v,
    new ErrorUsuario(
      `${variante.producto} ya no figura como reservada.`,
      'Sacala de la venta y buscala en Reservas.',
    ),
    `${variante.etiqueta} ya no figuraba como reservada: se descontó del stock.`,
  );
  return item ? { precio: item.precio } : {};
}

function deUnaOrden(v: VentaEnCurso, variante: VarianteVendida, indicado: Campos): Renglon {
  if (v.ordenId === null) {
    throw new ErrorUsuario('Un renglón es de una orden de trabajo que no se está cobrando.');
  }
  const ordenItemId = idDe(indicado.ordenItemId);
  let renglon: { cantidad: number; precio: number; nombre: string };
  try {
    renglon = v.vecinos.ordenes.renglonDeOrden(v.db, v.ordenId, ordenItemId, variante.id);
  } catch (error) {
    if (!v.opciones.sinConexion || !(error instanceof ErrorUsuario)) throw error;
    // The customer has paid it and gone: it stands as it was charged.
    const precio = estaVacio(indicado.precioUnitarioCentavos)
      ? variante.precio
      : centavosDe(indicado.precioUnitarioCentavos);
    renglon = { cantidad: cantidadDe(indicado.cantidad), precio, nombre: variante.producto };
  }
  const { cantidad, precio, nombre } = renglon;
  const total = totalRenglon(precio, cantidad);
  return { variante, cantidad, precio, descuento: 0, total, nombre, sinPromo: true, ordenItemId };
}

function vuelveSinTicket(v: VentaEnCurso, variante: VarianteVendida, indicado: Campos): Renglon {
  if (!v.funciones.has('cambio_sin_ticket')) throw sinCambioSinTicket();
  const vuelven = Math.abs(cantidadDe(indicado.cantidad));
  if (!(vuelven > 0 && vuelven <= VUELVEN_SIN_TICKET_MAXIMO)) {
    throw new ErrorUsuario(`Revisá la cantidad de ${variante.etiqueta} que vuelve.`);
  }
  if (variante.unidad === 'u' && !Number.isInteger(vuelven)) {
    throw new ErrorUsuario(`${variante.producto} vuelve por unidad.`);
  }
  const { comoVuelve } = precioSinTicket(v.db, variante.id);
  const costo = ultimaVentaDe(v.db, variante.id)?.costo ?? variante.costo;
  return renglonQueVuelve(
    { ...variante, costo },
    vuelven,
    comoVuelve,
    `Vuelve sin ticket: ${variante.etiqueta}`,
  );
}

export const sinCambioSinTicket = (estado = 400) =>
  new ErrorUsuario('Los cambios sin ticket no están disponibles.', undefined, estado);

/** A line of an earlier sale, with what is needed to take part of it back. */
interface Vendido {
  itemId: number;
  varianteId: number;
  /** The garment that it was, when the customer had put it aside. */
  senaItemId: number | null;
  cantidad: number;
  /** Of one, when it was sold. */
  costo: number;
  ventaId: number;
  ventaNumero: number;
  anulada: 0 | 1;
  /** What came back already. */
  devuelto: number;
  /** What the customer has taken of it. */
  salio: number;
}

function vuelveConTicket(
  v: VentaEnCurso,
  variante: VarianteVendida,
  indicado: Campos,
  anteriores: readonly Renglon[],
): Renglon {
  const vendido = leerVendido(v.db, idDe(indicado.devuelveItemId));
  if (vendido?.varianteId !== variante.id || vendido.cantidad <= 0) {
    throw new ErrorUsuario(`No encontramos ${variante.etiqueta} en la venta original.`);
  }
  if (vendido.anulada) {
    throw new ErrorUsuario(
      `La venta N.º ${vendido.ventaNumero} está anulada: de ella no vuelve nada.`,
      `Quitá ${variante.etiqueta} del cambio.`,
    );
  }
  const delMismo = anteriores.filter((r) => r.vendido?.itemId === vendido.itemId);
  const sinEntregar = indicado.sinEntregar === true;
  const yaVuelven = sumarPor(delMismo, (r) => (r.sinEntregar === sinEntregar ? -r.cantidad : 0));
  const habia = sinEntregar ? vendido.cantidad - vendido.salio : vendido.salio - vendido.devuelto;
  const quedan = redondear(habia - yaVuelven);
  const vuelven = Math.abs(cantidadDe(indicado.cantidad));
  if (!(vuelven > 0 && vuelven <= quedan)) {
    throw new ErrorUsuario(`De ${variante.etiqueta} se pueden cambiar hasta ${Math.max(0, quedan)}.`);
  }
  const perdida = textoOpcional(indicado.perdida, 80);
  if (perdida && !v.puedeAnular && !v.pedido) {
    throw new ErrorUsuario(
      'Anotar una pérdida lo hace el dueño o quien puede anular ventas.',
      undefined,
      403,
    );
  }
  const como = perdida ? ` (${perdida.toLocaleLowerCase('es-AR')})` : '';
  const nombre = `${sinEntregar ? 'Sin entregar' : `Vuelve${como}`}: ${variante.etiqueta} (venta N.º ${vendido.ventaNumero})`;
  const queda = loQueQueda(v.db, [vendido.ventaId]).get(vendido.itemId);
  if (!queda) throw new Error(`La venta ${vendido.ventaId} no tiene el renglón ${vendido.itemId}`);
  const comoSalio = { ...variante, costo: vendido.costo };
  return {
    ...renglonQueVuelve(comoSalio, vuelven, delMismo.reduce(sinElRenglon, queda), nombre),
    vendido,
    sinEntregar,
    perdida: sinEntregar ? null : perdida,
  };
}

/** What two lines of one exchange share. */
const sinElRenglon = (queda: PorVolver, { cantidad, total, descuentoPago = 0 }: Renglon): PorVolver => ({
  ...queda,
  cantidad: redondear(queda.cantidad + cantidad),
  valorCentavos: queda.valorCentavos + total,
  descuentoPagoCentavos: queda.descuentoPagoCentavos - descuentoPago,
});

function renglonQueVuelve(
  variante: VarianteVendida,
  vuelven: number,
  queda: PorVolver,
  nombre: string,
): Renglon {
  const { valorCentavos, descuentoPagoCentavos: descuentoPago } = loQueVuelve(queda, vuelven);
  return {
    variante,
    cantidad: -vuelven,
    precio: vuelven === 1 ? valorCentavos : queda.precioCentavos,
    descuento: 0,
    total: 0 - valorCentavos,
    nombre,
    sinPromo: true,
    descuentoPago,
  };
}

function leerVendido(db: Base, itemId: number): Vendido | undefined {
  return fila<Vendido>(
    db,
    sql`SELECT i.id AS itemId, i.variante_id AS varianteId, i.sena_item_id AS senaItemId, i.cantidad,
               i.costo_unitario_centavos AS costo, v.id AS ventaId, v.numero AS ventaNumero,
               v.estado = 'anulada' AS anulada,
               ${devueltoDe(sql`i.id`)} AS devuelto, ${QUE_SALIO} AS salio
        FROM venta_items i JOIN ventas v ON v.id = i.venta_id
        WHERE i.id = ${itemId}`,
  );
}

/** Of a sold line `i`: all of it, but of a work's line only what was delivered, or cancelled before it was. */
export const QUE_SALIO = sql`
  COALESCE((SELECT ROUND(parte.entregada + ${canceladoDe(sql`i.id`)}, 3) FROM obras JOIN obra_items parte ON parte.obra_id = obras.id
            WHERE obras.venta_id = i.venta_id AND parte.venta_item_id = i.id), i.cantidad)`;

/** Of what `devueltoDe` gives, what never left. */
export function canceladoDe(itemId: Sql | number): Sql {
  return devueltoDe(itemId, sql`AND d.sin_entregar = 1`);
}

/** How much of a sold line has come back in sales that stand. */
export function devueltoDe(itemId: Sql | number, cuales = sql``): Sql {
  return sql`(SELECT ROUND(COALESCE(-SUM(d.cantidad), 0), 3) FROM ${vueltasDeRenglon(itemId)} ${cuales})`;
}

/** Whether a sold line came back for something else that went out, as under guarantee, and not for its money. */
export const fueACambio = (itemId: Sql) => sql`
  EXISTS (SELECT 1 FROM ${vueltasDeRenglon(itemId)} JOIN venta_items otro ON otro.venta_id = dv.id AND otro.cantidad > 0
          WHERE dv.total_centavos >= 0)`;

/** Of a line of a sale that charged a work order: that it was the order's. Earlier versions didn't tell. */
export const deSuOrden = (renglon: Sql) =>
  sql`${renglon}.de_orden = (SELECT MAX(de_orden) FROM venta_items WHERE venta_id = ${renglon}.venta_id)`;

export interface PrecioSinTicket {
  precioCentavos: number;
  precioActualCentavos: number;
  ultimaVenta: { fecha: string; numero: number; precioCentavos: number } | null;
  /** What any number of them is worth. */
  comoVuelve: PorVolver;
}

/** Without a ticket it is worth what was paid for it last, and never more than it costs today. */
export function precioSinTicket(db: Base, varianteId: number): PrecioSinTicket {
  const { precio } = leerVariante(db, varianteId);
  const ultima = ultimaVentaDe(db, varianteId);
  const vendido = ultima && comoSeVendio(db, [ultima.ventaId]).get(ultima.id);
  const deHoy = { cantidad: 1, precioCentavos: precio, valorCentavos: precio, descuentoPagoCentavos: 0 };
  return {
    precioCentavos: Math.min(vendido?.precioCentavos ?? precio, precio),
    precioActualCentavos: precio,
    ultimaVenta: vendido
      ? { fecha: ultima.fecha, numero: ultima.numero, precioCentavos: vendido.precioCentavos }
      : null,
    comoVuelve: vendido ? conTope(vendido, precio) : deHoy,
  };
}

function ultimaVentaDe(db: Base, varianteId: number) {
  return fila<{ id: number; costo: number; ventaId: number; fecha: string; numero: number }>(
    db,
    // Sales made without connection are written late, so the newest line needn't be the latest sale.
    sql`SELECT * FROM (
          SELECT i.id, i.costo_unitario_centavos AS costo, v.id AS ventaId, v.fecha, v.numero
          FROM venta_items i JOIN ventas v ON v.id = i.venta_id
          WHERE i.variante_id = ${varianteId} AND i.cantidad > 0 AND v.estado = 'cerrada'
          ORDER BY i.id DESC LIMIT 200)
        ORDER BY fecha DESC, id DESC LIMIT 1`,
  );
}

function conTope(vendido: PorVolver, precioCentavos: number): PorVolver {
  if (precioCentavos >= vendido.precioCentavos) return vendido;
  const valorCentavos = totalRenglon(precioCentavos, vendido.cantidad);
  const parte = valorCentavos / vendido.valorCentavos;
  const descuentoPagoCentavos = entero(vendido.descuentoPagoCentavos * parte);
  return { ...vendido, precioCentavos, valorCentavos, descuentoPagoCentavos };
}

function leerVariante(db: Base, id: number): VarianteVendida {
  const leida = fila<
    Omit<VarianteVendida, 'etiqueta' | 'unidad'> & {
      unidad: string;
      talle: string | null;
      color: string | null;
    }
  >(
    db,
    sql`SELECT v.id, p.id AS productoId, p.nombre AS producto, v.talle, v.color, p.unidad,
               ${PRECIO} AS precio, p.costo_centavos AS costo,
               p.iva_alicuota AS iva, ${SE_SIGUE} AS controlaStock, p.es_kit AS esKit,
               p.pack_variante_id AS packVarianteId, p.pack_cantidad AS packCantidad
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${id}`,
  );
  if (!leida) throw noEncontrado('ese {producto}');
  const { talle, color, ...variante } = leida;
  return {
    ...variante,
    unidad: unidadDe(variante.unidad),
    etiqueta: etiquetaVariante(variante.producto, talle, color),
  };
}

function precioDeLista(db: Base, listaId: number | null, { productoId, precio }: VarianteVendida): number {
  if (listaId === null) return precio;
  return (
    dato<number>(
      db,
      sql`SELECT precio_centavos FROM precios WHERE producto_id = ${productoId} AND lista_id = ${listaId}`,
    ) ?? precio
  );
}

/** What the first 300 of the variants cost under a price list. */
export function preciosEnLista(db: Base, datos: Campos): Record<string, number> {
  const precios = filas<{ id: number; precio: number }>(
    db,
    sql`SELECT v.id, COALESCE(l.precio_centavos, ${PRECIO}) AS precio
        FROM variantes v
        JOIN productos p ON p.id = v.producto_id
        LEFT JOIN precios l ON l.producto_id = p.id AND l.lista_id = ${idOpcional(datos.listaId)}
        WHERE v.id IN ${conjunto(idsDe(datos.variantes).slice(0, 300))}`,
  );
  return Object.fromEntries(precios.map(({ id, precio }) => [id, precio]));
}
