/*
 * Takes orders from picking to the stage where they wait to leave, and works out what has to be
 * picked for them. Whatever changes an order runs in one transaction and takes a `fotoDePedido`
 * before the first write, because that earlier state is what goes into the log. Typed quantities
 * pass through `cantidadesPorRenglon`, which checks that their lines still exist, and then line by
 * line through `parteDe`, which checks the amount. The picking list only reads: it joins the units
 * ordered with packs, stock and what is set aside.
 */
import { descuentoDeParte, type EstadoPedido, PEDIDOS_POR_TANDA } from '#shared/distribuidora.ts';
import { LOCALE, redondear } from '#shared/formato.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, ejecutar, filas, sql, transaccion } from '../../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx } from '../../archivos/planilla/index.ts';
import { CODIGO } from '../../catalogo/variantes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idsDe, leerCantidad } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { vocabularioDe } from '../../nucleo/rubro.ts';
import { conComa, controlarUnidades } from '../entrada.ts';
import { apartado, SE_SABE_CUANTO_HAY, unidadesPedidas } from './comprometido.ts';
import {
  leerPedido,
  obtenerPedido,
  type Pedido,
  type RenglonDePedido,
  type ResumenPedido,
  yaEsta,
} from './ficha.ts';
import { cambiarPedido, type FilaPedido, fotoDePedido } from './filas.ts';
import { type Quien, registrarCambio, sumarNota } from './guardar.ts';

/** The warehouse's part: what to pick, what was found, and where a prepared order waits. No stock moves yet. */

/** All of them or none. `datos` is {ids, preparado}: by line id, how much was found of the lines that came short. */
export function prepararPedidos(
  db: Base,
  datos: Campos,
  quien: Quien,
): { preparados: number; cambioId: number } {
  // Ids past the batch's cap are left out, and the count returned is of those that were kept.
  const ids = idsDe(datos.ids).slice(0, PEDIDOS_POR_TANDA);
  if (ids.length === 0) throw new ErrorUsuario('Elegí los pedidos que preparaste.');
  return transaccion(db, () => {
    // Checked once, before the first order is touched: preparing deletes the lines of which
    // nothing was found, and their ids would then look like lines that somebody replaced.
    const preparado = cantidadesPorRenglon(db, datos.preparado);
    const pedidos = ids.map((id) => {
      const foto = fotoDePedido(db, id);
      prepararPedido(db, foto.fila, preparado);
      return foto;
    });
    const numeros = `N.º ${pedidos.map((p) => p.fila.numero).join(', ')}`;
    // A single entry holds the photos of the whole batch, so one undo brings all of its orders
    // back.
    const cambioId = registrar(db, {
      usuarioId: quien.id,
      accion: 'modificar',
      entidad: 'pedidos_preparados',
      descripcion:
        ids.length === 1 ? `Preparó el pedido ${numeros}` : `Preparó ${ids.length} pedidos (${numeros})`,
      antes: { pedidos },
    });
    return { preparados: ids.length, cambioId };
  });
}

/**
 * Leaves the order with what was found. It writes line by line before it knows whether anything is
 * left, so it must run inside the caller's transaction.
 */
function prepararPedido(db: Base, pedido: FilaPedido, preparado: Campos): void {
  const { id, numero, estado, notas } = pedido;
  if (estado === 'espera') {
    throw new ErrorUsuario(
      `El pedido N.º ${numero} requiere autorización.`,
      'Autorizalo primero y después preparalo.',
    );
  }
  if (estado !== 'armar') throw new ErrorUsuario(`El pedido N.º ${numero} ${yaEsta(pedido)}.`);

  const faltas: string[] = [];
  let total = 0;
  let quedan = 0;
  for (const item of leerPedido(db, id).items) {
    const cantidad = parteDe(item, preparado[item.id], 'cuánto se preparó');
    // The discount shrinks with the quantity: 1.000 on 10 units becomes 400 when 4 are found.
    const descuento = descuentoDeParte(item.descuentoCentavos, cantidad, item.cantidad);
    total += totalRenglon(item.precioCentavos, cantidad, descuento);
    if (cantidad > 0) quedan++;
    // A line found whole needs no write, but it has to come after the sums above, since the
    // order's total is made again from all its lines.
    if (cantidad === item.cantidad) continue;
    faltas.push(`${item.nombre} (pidió ${conComa(item.cantidad)}, se preparó ${conComa(cantidad)})`);
    ejecutar(
      db,
      cantidad === 0
        ? sql`DELETE FROM pedido_items WHERE id = ${item.id}`
        : sql`UPDATE pedido_items SET cantidad = ${cantidad}, descuento_centavos = ${descuento} WHERE id = ${item.id}`,
    );
  }
  // By now the lines may be deleted already; the throw is what makes the transaction restore them.
  if (quedan === 0) {
    throw new ErrorUsuario(
      `Del pedido N.º ${numero} no se preparó nada.`,
      'Si no se puede armar, cancelalo.',
    );
  }
  // With nothing missing this is false, and the notes are saved as they were. The cut at 800
  // characters falls at the end, on the list of what was short.
  const conFaltas = faltas.length > 0 && sumarNota(notas, `Faltó: ${faltas.join('; ')}`)?.slice(0, 800);
  cambiarPedido(db, id, { estado: 'preparado', total_centavos: total, notas: conFaltas || notas });
}

/** Typed against lines that a change has replaced since, they would be ignored and everything would count as whole. */
export function cantidadesPorRenglon(db: Base, valor: unknown): Campos {
  const cantidades = campos(valor);
  // With nothing typed the set is empty, no row comes out and the check passes.
  const ids = conjunto(idsDe(Object.keys(cantidades)));
  if (dato(db, sql`SELECT 1 FROM ${ids} WHERE value NOT IN (SELECT id FROM pedido_items)`)) {
    throw new ErrorUsuario(
      'Alguien cambió un pedido mientras anotabas las cantidades.',
      'Volvé a abrirlo y anotalas de nuevo.',
    );
  }
  return cantidades;
}

/** How much of a line somebody says; all of it when nobody does. `que` completes "Revisá ". */
export function parteDe(item: RenglonDePedido, indicada: unknown, que: string): number {
  // Only undefined means the whole line. A null or an empty text goes on to be read as a quantity.
  if (indicada === undefined) return item.cantidad;
  const entre = `Entre 0 y ${item.cantidad}.`;
  // More than was ordered is refused too, not trimmed.
  const cantidad = leerCantidad(indicada, [0, item.cantidad], `Revisá ${que} de ${item.nombre}.`, entre);
  controlarUnidades(item, cantidad);
  return cantidad;
}

/**
 * A move to a stage, seen from where the order arrives.
 */
interface Etapa {
  desde: readonly EstadoPedido[];
  /**
   * Why it can't move, said when its state isn't among `desde`.
   */
  siNo(pedido: FilaPedido): string;
  /** How to go on when it is on a route sheet. */
  enHoja?: string;
  /**
   * Ends the log's sentence after the order's number and customer.
   */
  dicho: string;
}

/**
 * The key is the state that gets saved, so only these three can be reached by hand. A stage
 * without `enHoja` isn't checked against the route sheets.
 */
const ETAPAS = {
  retira: {
    desde: ['preparado'],
    // An order not prepared yet is told what to do first; any other is told where it already is.
    siNo: (p) =>
      p.estado === 'armar' || p.estado === 'espera' ? 'Primero preparalo.' : `El pedido ${yaEsta(p)}.`,
    enHoja: 'Sacalo de la hoja para que lo retire el cliente.',
    dicho: 'lo pasó a "Para retirar"',
  },
  preparado: {
    desde: ['retira'],
    siNo: () => 'Ese pedido no está para retirar.',
    dicho: 'lo volvió a "Preparados"',
  },
  armar: {
    desde: ['preparado', 'retira'],
    siNo: () => 'Ese pedido no está preparado.',
    enHoja: 'Sacalo de la hoja primero.',
    dicho: 'lo volvió a "Pendientes"',
  },
} satisfies { [E in EstadoPedido]?: Etapa };

/**
 * `a` comes from outside, so it is looked up among the stages before use. The state is checked
 * first and the route sheet after, and the order is read again at the end so that the caller gets
 * it as it was left.
 */
export function cambiarEtapaPedido(db: Base, id: number, a: unknown, quien: Quien): Pedido {
  return transaccion(db, () => {
    const foto = fotoDePedido(db, id);
    if (!esClaveDe(ETAPAS, a)) throw new ErrorUsuario('Elegí a dónde pasa el pedido.');
    const { desde, siNo, enHoja, dicho }: Etapa = ETAPAS[a];
    if (!desde.includes(foto.fila.estado)) throw new ErrorUsuario(siNo(foto.fila));
    const pedido = leerPedido(db, id);
    if (enHoja) controlarFueraDeHoja(pedido, enHoja);
    cambiarPedido(db, id, { estado: a });
    registrarCambio(db, foto, `Pedido N.º ${pedido.numero} de ${pedido.cliente}: ${dicho}`, quien.id);
    return obtenerPedido(db, id);
  });
}

/**
 * A null number means that the order is on no sheet.
 */
export function controlarFueraDeHoja({ hojaNumero }: ResumenPedido, comoSeguir: string): void {
  if (hojaNumero !== null)
    throw new ErrorUsuario(`El pedido está en la hoja de ruta N.º ${hojaNumero}.`, comoSeguir);
}

// --- The picking list ----------------------------------------------------------------------------

export interface ParaArmar {
  varianteId: number;
  nombre: string;
  codigo: string | null;
  unidad: Unidad;
  /**
   * Always `bultos` × `porBulto` + `sueltas`, or just `sueltas` when it comes in no pack.
   */
  unidades: number;
  /** Units in the largest pack that it comes in. */
  porBulto: number | null;
  bultos: number;
  sueltas: number;
  stock: number;
  /** What the shelves have by the stock, where that isn't enough. */
  soloHay: number | null;
}

/**
 * Names are sorted here and not in the query, by the rules of the language, so accents don't send
 * a name to the end.
 */
const porNombre = new Intl.Collator(LOCALE);

/** Everything that those orders ask for, in whole packs and loose units. */
export function listaParaArmar(db: Base, pedidoIds: readonly number[]): ParaArmar[] {
  // Packs come already turned into units of the product inside, so beers ordered loose and in
  // packs share one row.
  const pedidas = unidadesPedidas(db, pedidoIds);
  const apartadas = apartado(db);
  return filas<Omit<ParaArmar, 'unidades' | 'bultos' | 'sueltas' | 'soloHay'> & { seSabe: 0 | 1 }>(
    db,
    sql`SELECT v.id AS varianteId, p.nombre, p.unidad, v.stock, ${SE_SABE_CUANTO_HAY} AS seSabe, packs.trae AS porBulto,
               ${CODIGO} AS codigo
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        LEFT JOIN (SELECT pack_variante_id AS base, MAX(pack_cantidad) AS trae FROM productos
                   WHERE activo = 1 AND pack_cantidad > 1 GROUP BY base) packs ON packs.base = v.id
        WHERE v.id IN ${conjunto([...pedidas.keys()])}`,
  )
    .map(({ seSabe, ...articulo }) => {
      const unidades = pedidas.get(articulo.varianteId) ?? 0;
      // Rounded before the floor, since a division that gives 2,9999999999 for 3 would lose a
      // whole pack. For 46 units in packs of 12 it gives 3, and the next line leaves 10 loose.
      const bultos = articulo.porBulto ? Math.floor(redondear(unidades / articulo.porBulto, 9)) : 0;
      const sueltas = redondear(unidades - bultos * (articulo.porBulto ?? 0));
      const hay = redondear(articulo.stock - (apartadas.get(articulo.varianteId) ?? 0));
      // With 46 asked and 30 free it says 30; with less than nothing free it says 0. It stays null
      // when there is enough or when the stock isn't known.
      const soloHay = seSabe === 1 && unidades > hay ? Math.max(0, hay) : null;
      return { ...articulo, unidad: unidadDe(articulo.unidad), unidades, bultos, sueltas, soloHay };
    })
    .sort((a, b) => porNombre.compare(a.nombre, b.nombre));
}

/**
 * The heading of the product column follows the trade's own word for it.
 */
export function exportarArmado(db: Base, pedidoIds: readonly number[]): HojaXlsx {
  return armarHoja('Para armar', columnas(vocabularioDe(db).Producto), listaParaArmar(db, pedidoIds));
}

/**
 * `Bultos` is left empty for what comes in no pack, while a 0 means that the order doesn't fill
 * one. `Stock` is the plain stock, without taking off what is set aside.
 */
const columnas = (producto: string): readonly Columna<ParaArmar>[] => [
  ['Código', 'texto', 16, (a) => a.codigo],
  [producto, 'texto', 36, (a) => a.nombre],
  ['Bultos', 'numero', 9, (a) => (a.porBulto === null ? null : a.bultos)],
  // As a `numero`, 0,35 kg would read as 0.
  ['Por bulto', 'texto', 10, (a) => a.porBulto],
  ['Sueltas', 'texto', 9, (a) => a.sueltas],
  ['Total en unidades', 'texto', 14, (a) => a.unidades],
  ['Stock', 'texto', 10, (a) => a.stock],
];
