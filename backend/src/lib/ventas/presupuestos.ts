/*
 * Keeps quotes in `presupuestos` and `presupuesto_items`: makes, lists, counts, annuls and exports
 * them, and hands them to a sale and back. Two things are stored apart: `estado` with `venta_id`
 * says whether a sale has the quote, and `activo` whether it still stands; `leerPresupuestos`
 * merges them into the one `estado` that callers see. Names and prices are copied into the items
 * when the quote is made, so a later change in the catalogue shows only in `precioHoyCentavos`.
 * Making and annulling each register a change, and the two `Deshacedor` functions at the end
 * reverse them through `activar`.
 */
import { dentroDe, formatearImporte, nombrePersona } from '#shared/formato.ts';
import { IMPORTE_MAXIMO, NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import { type EstadoPresupuesto, estadoDePresupuesto } from '#shared/papeles.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import { totalBase, totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, ejecutar, filas, filasDeCada, type Sql, sql, transaccion } from '../../db/sql.ts';
import {
  armarHoja,
  articulosXlsx,
  type Columna,
  type HojaXlsx,
  pesosXlsx,
} from '../archivos/planilla/index.ts';
import { listaVigente } from '../catalogo/catalogos.ts';
import {
  type ArticuloIndicado,
  leerArticulo,
  PRECIO,
  precioDeVariante,
  revisarCantidades,
} from '../catalogo/variantes.ts';
import { obtenerCliente } from '../clientes/ficha.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  estaVacio,
  idDe,
  leerEntero,
  leerImporte,
  leerImporteONada,
  loEscrito,
  notaOpcional,
  soloLas,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { siguienteNumero } from '../nucleo/numeros.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';

/** Quotes: prices that hold for some days, until a sale takes them over. They move neither stock nor money. */

interface RenglonPresupuesto {
  id: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  precioCentavos: number;
  descuentoCentavos: number;
  /**
   * Not stored: `totalRenglon` works it out again at each read from price, quantity and discount.
   */
  totalCentavos: number;
  /** What the same article costs now in the quote's price list. */
  precioHoyCentavos: number;
}

/**
 * One row of the header query. `estado` and `listaId` are worked out in the SELECT, so they can
 * differ from the columns of the same name.
 */
interface FilaPresupuesto {
  id: number;
  numero: number;
  fecha: string;
  vence: string;
  clienteId: number | null;
  /**
   * The name as the quote keeps it. It can be there without a `clienteId`, and beside one it can
   * differ from the name on the client's record.
   */
  cliente: string | null;
  telefono: string | null;
  listaId: number | null;
  descuentoCentavos: number;
  /**
   * Fixed when the quote is made; reading doesn't add the items up again.
   */
  totalCentavos: number;
  notas: string | null;
  estado: EstadoPresupuesto;
  ventaNumero: number | null;
  usuario: string;
}

export interface Presupuesto extends FilaPresupuesto {
  /** Still open, past its last day. It can be sold all the same. */
  vencido: boolean;
  items: RenglonPresupuesto[];
}

/**
 * `datos` is {items: [{varianteId, cantidad, precioUnitarioCentavos, descuentoCentavos}], clienteId, cliente,
 * telefono, dias, notas, listaId, descuentoCentavos}.
 */
export function crearPresupuesto(
  db: Base,
  datos: Campos,
  autorId: number,
  cambiaPrecios: boolean,
): { presupuesto: Presupuesto; cambioId: number } {
  if (!Array.isArray(datos.items) || datos.items.length === 0) {
    throw new ErrorUsuario('El presupuesto está vacío.', 'Agregá los {productos} como en una venta.');
  }
  const indicados = datos.items.map(campos);
  // Nothing written means 7 days. The quote still holds on the day `dentroDe(dias)` itself, since
  // it counts as expired only once `vence` is before today.
  const dias = leerEntero(loEscrito(datos.dias) ?? 7, [1, 120], 'Revisá la validez.', 'Entre 1 y 120 días.');
  // A falsy id becomes null, which stands for no price list.
  const listaId = idDe(datos.listaId) || null;
  const descuentoIndicado = leerImporteONada(datos.descuentoCentavos, 'Revisá el descuento.');
  // A price list or a discount on the whole needs the right to change prices. The price and
  // discount of each line are checked separately in `leerRenglon`.
  if (!cambiaPrecios && (listaId !== null || descuentoIndicado > 0)) throw noCambiaPrecios();

  // Reading the articles, taking the number, the inserts and the audit entry share one
  // transaction, so a failure halfway can't leave a quote without its items or its entry.
  return transaccion(db, () => {
    const { clienteId, cliente } = leerCliente(db, datos);
    const renglones = indicados.map((indicado) => leerRenglon(db, indicado, cambiaPrecios));
    // The discount that gets stored is the one that `totalBase` gives back, not the one that was
    // sent. The limit is held against the subtotal, so a big discount can't bring an oversized
    // quote under it.
    const { subtotal, descuento, total } = totalBase(renglones, descuentoIndicado);
    if (subtotal > IMPORTE_MAXIMO) throw revisarCantidades();

    const numero = siguienteNumero(db, 'presupuestos');
    const { id } = ejecutar(
      db,
      sql`INSERT INTO presupuestos
            (numero, fecha, vence, cliente_id, cliente, telefono, lista_id, descuento_centavos, total_centavos,
             notas, usuario_id)
          VALUES
            (${numero}, ${new Date().toISOString()}, ${dentroDe(dias)}, ${clienteId}, ${cliente},
             ${textoOpcional(datos.telefono, 40)}, ${listaId}, ${descuento}, ${total},
             ${notaOpcional(datos.notas, 400)}, ${autorId})`,
    );
    for (const r of renglones) {
      ejecutar(
        db,
        sql`INSERT INTO presupuesto_items
              (presupuesto_id, variante_id, nombre, cantidad, precio_centavos, descuento_centavos)
            VALUES (${id}, ${r.varianteId}, ${r.nombre}, ${r.cantidad}, ${r.precio}, ${r.descuento})`,
      );
    }
    const para = cliente ? ` para ${cliente}` : '';
    // `antes` needs no more than the id: `deshacerPresupuesto` reads the quote afresh, because a
    // sale may have taken it since.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'presupuesto',
      entidadId: id,
      descripcion: `Hizo el presupuesto N.º ${numero}${para} por ${formatearImporte(total)}`,
      antes: { presupuestoId: id },
    });
    return { presupuesto: obtenerPresupuesto(db, id), cambioId };
  });
}

/** Gives the id of the change. */
export function anularPresupuesto(db: Base, id: number, autorId: number): number {
  return transaccion(db, () => {
    const { numero, estado } = obtenerPresupuesto(db, id);
    // This is the merged state, so a quote annulled before arrives as 'anulado' and is refused
    // just like a sold one. Without this check a second annulment would register a change that
    // altered nothing.
    if (estado !== 'abierto') throw new ErrorUsuario('Ese presupuesto ya está cerrado.');
    activar(db, id, false);
    // The entity is not the 'presupuesto' used when making one, because the two changes are undone
    // in opposite directions: that one switches the quote off, this one switches it on.
    return registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'presupuesto_anulado',
      entidadId: id,
      descripcion: `Anuló el presupuesto N.º ${numero}`,
      antes: { presupuestoId: id },
    });
  });
}

/**
 * Finds annulled quotes too, and throws when no row has the id.
 */
export function obtenerPresupuesto(db: Base, id: number): Presupuesto {
  const [presupuesto] = leerPresupuestos(db, sql`WHERE q.id = ${id}`);
  if (!presupuesto) throw noEncontrado('ese presupuesto');
  return presupuesto;
}

/** The open ones or the sold ones, newest first. Annulled quotes are in neither list. */
export function listarPresupuestos(db: Base, abiertos = true): Presupuesto[] {
  const estado = abiertos ? 'abierto' : 'vendido';
  // Both conditions are needed: an annulled quote keeps its stored 'abierto', and only `activo`
  // tells it apart. The limit also bounds the exported sheet, which starts from this list.
  return leerPresupuestos(db, sql`WHERE q.activo = 1 AND q.estado = ${estado} ORDER BY q.id DESC LIMIT 300`);
}

/** The open ones that still hold. */
export function contarPresupuestosVigentes(db: Base): number {
  // A quote whose last day is today still counts.
  return contarAbiertos(db, sql`vence >= ${dentroDe(0)}`);
}

/** The open ones that expired in the last 30 days: nobody comes back for an older one. */
export function contarPresupuestosVencidos(db: Base): number {
  // With today at 2026-03-31 this counts the last days from 2026-03-01 to 2026-03-30, both
  // included.
  return contarAbiertos(db, sql`vence < ${dentroDe(0)} AND vence >= ${dentroDe(-30)}`);
}

/**
 * `cuales` is a bare condition, without its AND. The table has no alias here, so the columns go
 * without the `q.` that `leerPresupuestos` expects.
 */
function contarAbiertos(db: Base, cuales: Sql): number {
  const abiertos = sql`SELECT COUNT(*) FROM presupuestos WHERE activo = 1 AND estado = 'abierto'`;
  return dato<number>(db, sql`${abiertos} AND ${cuales}`) ?? 0;
}

/** Called inside the transaction of the sale that takes the quote over, or that stands again after its annulment. */
export function marcarPresupuestoVendido(db: Base, presupuestoId: number, ventaId: number): void {
  // Neither `estado` nor `activo` is looked at: whether the sale may take the quote is for the
  // caller to settle first.
  ejecutar(
    db,
    sql`UPDATE presupuestos SET estado = 'vendido', venta_id = ${ventaId} WHERE id = ${presupuestoId}`,
  );
}

/** The sale that took it over is annulled. */
export function reabrirPresupuesto(db: Base, ventaId: number): void {
  // Looked up by the sale and not by the quote. A sale that took no quote changes nothing, and
  // neither does one whose quote has since passed to another sale.
  ejecutar(db, sql`UPDATE presupuestos SET estado = 'abierto', venta_id = NULL WHERE venta_id = ${ventaId}`);
}

/** The same list as a sheet. */
export function exportarPresupuestos(db: Base, abiertos: boolean, solo?: unknown): HojaXlsx[] {
  return [
    armarHoja(
      'Presupuestos',
      columnas(vocabularioDe(db).Productos),
      soloLas(solo, listarPresupuestos(db, abiertos), (p) => p.id),
    ),
  ];
}

/**
 * A function and not a constant, because the heading over the articles is the shop's own word for
 * products, read from the database at each export.
 */
const columnas = (productos: string): readonly Columna<Presupuesto>[] => [
  ['N.º', 'numero', 7, (p) => p.numero],
  ['Fecha', 'fechaHora', 16, (p) => p.fecha],
  ['Vence', 'fecha', 11, (p) => p.vence],
  ['Cliente', 'texto', 26, (p) => p.cliente],
  ['Teléfono', 'texto', 16, (p) => p.telefono],
  [productos, 'texto', 50, (p) => articulosXlsx(p.items)],
  ['Total', 'dinero', 14, (p) => pesosXlsx(p.totalCentavos)],
  ['Estado', 'texto', 11, estadoDePresupuesto],
  ['Venta', 'numero', 8, (p) => p.ventaNumero],
  ['Hizo', 'texto', 20, (p) => p.usuario],
  ['Notas', 'texto', 30, (p) => p.notas],
];

// --- What a request gives ------------------------------------------------------------------------

/** Somebody with a record, somebody who only left a name, or nobody. */
function leerCliente(db: Base, datos: Campos): { clienteId: number | null; cliente: string | null } {
  // A written name wins over the one on record. With a `clienteId` and no written name the
  // record's name is copied in, and with neither both fields are null. A name over the limit is
  // cut, not refused.
  const escrito = nombrePersona(datos.cliente).slice(0, NOMBRE_DE_CLIENTE_MAXIMO);
  if (estaVacio(datos.clienteId)) return { clienteId: null, cliente: escrito || null };
  const { id, nombre } = obtenerCliente(db, idDe(datos.clienteId));
  return { clienteId: id, cliente: escrito || nombre };
}

interface RenglonIndicado extends ArticuloIndicado {
  /**
   * In centavos, as is `descuento`.
   */
  precio: number;
  descuento: number;
  totalCentavos: number;
}

function leerRenglon(db: Base, indicado: Campos, cambiaPrecios: boolean): RenglonIndicado {
  // The article goes first because the refusals below name it.
  const articulo = leerArticulo(db, indicado);
  const { varianteId, nombre, cantidad } = articulo;
  const precio = leerImporte(loEscrito(indicado.precioUnitarioCentavos), 0, `Revisá el precio de ${nombre}.`);
  const descuento = leerImporteONada(indicado.descuentoCentavos, `Revisá el descuento de ${nombre}.`);
  // Without the right, a line must have no discount and exactly the catalogue price: with 1000 in
  // the catalogue, 1000 passes, and both 900 and 1100 are refused. Comparing with the price
  // outside any list is enough, since `crearPresupuesto` has already turned such a user away from
  // lists.
  if (!cambiaPrecios && (descuento > 0 || !esDeCatalogo(db, varianteId, precio))) throw noCambiaPrecios();

  return { ...articulo, precio, descuento, totalCentavos: totalRenglon(precio, cantidad, descuento) };
}

/** An article without a price in the catalogue takes any. */
function esDeCatalogo(db: Base, varianteId: number, precio: number): boolean {
  const deCatalogo = precioDeVariante(db, varianteId);
  return deCatalogo === 0 || deCatalogo === precio;
}

const noCambiaPrecios = () =>
  new ErrorUsuario(
    'No tenés permiso para cambiar precios ni hacer descuentos.',
    'Pedile al dueño que te habilite "Ventas" para modificar, o que haga él el presupuesto.',
    403,
  );

// --- Rows ----------------------------------------------------------------------------------------

/** `cuales` is the query's end, from its WHERE on. */
function leerPresupuestos(db: Base, cuales: Sql): Presupuesto[] {
  const hoy = dentroDe(0);
  // The left joins keep quotes that no sale has, whose `ventaNumero` is then null, and those whose
  // user isn't found, shown as 'AUTOMÁTICO'. The CASE puts the annulment before whatever `estado`
  // is stored.
  const presupuestos = filas<FilaPresupuesto>(
    db,
    sql`SELECT q.id, q.numero, q.fecha, q.vence, q.cliente_id AS clienteId, q.cliente, q.telefono,
               ${listaVigente(db, sql`q.lista_id`)} AS listaId, q.descuento_centavos AS descuentoCentavos,
               q.total_centavos AS totalCentavos, q.notas,
               CASE q.activo WHEN 1 THEN q.estado ELSE 'anulado' END AS estado,
               v.numero AS ventaNumero, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
        FROM presupuestos q
        LEFT JOIN ventas v ON v.id = q.venta_id
        LEFT JOIN usuarios u ON u.id = q.usuario_id
        ${cuales}`,
  );
  // One query brings the items of all the quotes above, grouped by `de`, so a long list costs no
  // more queries than a single quote. Today's price comes from the quote's list if that has one
  // for the product. Otherwise, and also when there is no list, the join finds nothing and
  // COALESCE falls back to `PRECIO`.
  const items = filasDeCada<Omit<RenglonPresupuesto, 'unidad' | 'totalCentavos'> & { unidad: string }>(
    db,
    sql`SELECT i.presupuesto_id AS de, i.id, i.variante_id AS varianteId, p.id AS productoId, i.nombre, p.unidad,
               i.cantidad, i.precio_centavos AS precioCentavos, i.descuento_centavos AS descuentoCentavos,
               COALESCE(l.precio_centavos, ${PRECIO}) AS precioHoyCentavos
        FROM presupuesto_items i
        JOIN presupuestos q ON q.id = i.presupuesto_id
        JOIN variantes v ON v.id = i.variante_id
        JOIN productos p ON p.id = v.producto_id
        LEFT JOIN precios l ON l.producto_id = p.id AND l.lista_id = ${listaVigente(db, sql`q.lista_id`)}
        WHERE i.presupuesto_id IN ${conjunto(presupuestos.map((p) => p.id))}
        ORDER BY i.id`,
  );
  // `vencido` needs an open quote, so one that was sold late or annulled gives false. The days
  // compare as text, which is date order because the year comes first.
  return presupuestos.map((p) => ({
    ...p,
    vencido: p.estado === 'abierto' && p.vence < hoy,
    items: (items.get(p.id) ?? []).map((i) => ({
      ...i,
      unidad: unidadDe(i.unidad),
      totalCentavos: totalRenglon(i.precioCentavos, i.cantidad, i.descuentoCentavos),
    })),
  }));
}

/**
 * Changes only `activo`; `estado` and `venta_id` pass through an annulment and its undoing
 * untouched.
 */
function activar(db: Base, id: number, activo: boolean): void {
  ejecutar(db, sql`UPDATE presupuestos SET activo = ${activo ? 1 : 0} WHERE id = ${id}`);
}

/**
 * Undoing the making of a quote switches it off and keeps its rows and number. A sold one is
 * refused, because a sale points at it; one already annulled goes through and stays off.
 */
export const deshacerPresupuesto: Deshacedor = (db, { antes }) => {
  const { id, estado } = obtenerPresupuesto(db, idDe(campos(antes).presupuestoId));
  if (estado === 'vendido') {
    throw new ErrorUsuario('No se puede deshacer: el presupuesto ya se cobró.');
  }
  activar(db, id, false);
  return undefined;
};

/**
 * No state is checked, and none has to be: if a sale took the quote while it was annulled,
 * switching it on shows it as sold, since that is what its other columns say.
 */
export const deshacerPresupuestoAnulado: Deshacedor = (db, { antes }) => {
  activar(db, idDe(campos(antes).presupuestoId), true);
  return undefined;
};
