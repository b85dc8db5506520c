/*
 * Builds the catalogue with which a preseller takes orders offline: customers, articles, price
 * lists and recent orders. leerComun reads what doesn't depend on the person, customers first,
 * because the lists they use decide which prices articulosDe looks up. armarCatalogo then adds
 * what is personal: the last order of each own customer, the preseller's recent orders, and what
 * became of customers made on that phone. Long reads get their ids first, in the final order, and
 * fetch the rows in batches that keep it.
 */
import { setImmediate } from 'node:timers/promises';
import { CONDICIONES_RECEPTOR } from '#shared/arca.ts';
import { redondear } from '#shared/formato.ts';
import type {
  ArticuloDeCatalogo,
  CatalogoPreventista,
  ClienteDeCatalogo,
  PedidoDeCatalogo,
  PreciosDeLista,
} from '#shared/preventa.ts';
import { etiquetaVariante, unidadDe } from '#shared/productos.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, columna, conjunto, filas, type Sql, sql } from '../../../db/sql.ts';
import { listaVigente } from '../../catalogo/catalogos.ts';
import { CODIGO, PRECIO } from '../../catalogo/variantes.ts';
import { diasDeVisita, SALDO } from '../../clientes/ficha.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';
import type { FilaUsuario } from '../../nucleo/usuarios.ts';
import { comprometido } from '../pedidos/comprometido.ts';
import { hechosEnElCelular } from './clientes.ts';

/** What a preseller carries to take orders without signal. It is read in turns. */

const ARTICULOS_MAX = 5000;
const CLIENTES_MAX = 5000;
const PEDIDOS_RECIENTES = 40;

/** `comun` spares reading it again for each phone. */
export async function armarCatalogo(
  db: Base,
  persona: Pick<FilaUsuario, 'id' | 'nombre'>,
  ahora: Date,
  vinculoId?: number,
  comun?: Comun,
): Promise<CatalogoPreventista> {
  const { listas, articulos, clientes } = comun ?? (await leerComun(db));
  // Last orders are looked up for own customers alone; for the others `ultimos` has no entry and
  // `ult` stays out.
  const propios = clientes.filter((c) => c.preventistaId === persona.id).map((c) => c.id);
  const ultimos = agruparPor(
    await leerPorTandas(propios, (ids) => ultimosPedidos(db, ids)),
    (r) => r.clienteId,
  );
  // Without a `vinculoId` the spread adds nothing, so the catalogue has neither `nuevos` nor
  // `borrados`. With one, the ids passed along are those of this same catalogue, so `nuevos` can't
  // point to a customer whom the phone doesn't receive.
  return {
    formato: 1,
    generado: ahora.toISOString(),
    comercio: leerComercio(db)?.nombre ?? '',
    persona: persona.nombre,
    listas,
    articulos,
    clientes: clientes.map((c) => aCliente(c, c.preventistaId === persona.id, ultimos.get(c.id))),
    iva: CONDICIONES_RECEPTOR.map(({ id, nombre }) => ({ id, n: nombre })),
    ...(vinculoId !== undefined && hechosEnElCelular(db, vinculoId, new Set(clientes.map((c) => c.id)))),
    pedidos: pedidosRecientes(db, persona.id),
  };
}

export type Comun = Awaited<ReturnType<typeof leerComun>>;

/** What is the same for every preseller. */
export async function leerComun(db: Base) {
  const clientes = await clientesDe(db);
  // The empty array makes flatMap drop customers without a list, and the Set drops repeats: lists
  // 3, null, 3 and 5 become 3 and 5. A list that no active customer uses doesn't travel, nor do
  // its prices.
  const enUso = [...new Set(clientes.flatMap((c) => c.listaId ?? []))];
  const listas = filas<{ id: number; nombre: string }>(
    db,
    sql`SELECT id, nombre FROM listas_precio WHERE principal = 0 AND id IN ${conjunto(enUso)}
        ORDER BY orden, id`,
  );
  return { clientes, listas, articulos: await articulosDe(db, enUso) };
}

// --- Customers -----------------------------------------------------------------------------------

interface FilaCliente {
  id: number;
  nombre: string;
  codigo: string | null;
  direccion: string | null;
  telefono: string | null;
  zona: string | null;
  dias: string | null;
  listaId: number | null;
  preventistaId: number | null;
  deuda: number;
  tope: number | null;
  conFoto: 0 | 1;
  conUbicacion: 0 | 1;
}

function clientesDe(db: Base): Promise<FilaCliente[]> {
  const ids = sql`SELECT id FROM clientes WHERE activo = 1
                  ORDER BY ${alfabetico(sql`nombre`)}, id LIMIT ${CLIENTES_MAX}`;
  // The key of json_each is the position in the batch. Sorting by it keeps the alphabetical order
  // of `ids`, which the join alone doesn't promise.
  return leerPorTandas(columna<number>(db, ids), (tanda) =>
    filas<FilaCliente>(
      db,
      sql`SELECT c.id, c.nombre, c.codigo, c.direccion, c.telefono, c.zona, c.dias_visita AS dias,
                 ${listaVigente(db, sql`c.lista_id`)} AS listaId, c.preventista_id AS preventistaId, ${SALDO} AS deuda, c.tope_centavos AS tope,
                 EXISTS (SELECT 1 FROM adjuntos WHERE entidad = 'cliente' AND entidad_id = c.id AND activo = 1
                                                  AND tipo LIKE 'image/%') AS conFoto,
                 c.ubicacion_lat IS NOT NULL AND c.ubicacion_lng IS NOT NULL AS conUbicacion
          FROM json_each(${JSON.stringify(tanda)}) buscado JOIN clientes c ON c.id = buscado.value
          ORDER BY buscado.key`,
    ),
  );
}

/** Of somebody else's customer, only what taking an order needs. */
function aCliente(
  c: FilaCliente,
  propio: boolean,
  ultimo: readonly RenglonAnterior[] = [],
): ClienteDeCatalogo {
  // Each line carries its order's date, so the first one is enough to date them. Without lines
  // `primero` is undefined, and so is `ult`.
  const [primero] = ultimo;
  // The flags mark the exception, to keep the catalogue small: JSON leaves out a key that is
  // undefined. A customer with a photo but no location gets `su` and no `sf`.
  return {
    id: c.id,
    n: c.nombre,
    cod: c.codigo,
    d: c.direccion,
    t: propio ? c.telefono : null,
    z: c.zona,
    dias: propio ? diasDeVisita(c.dias) : [],
    l: c.listaId,
    deuda: c.deuda,
    tope: c.tope,
    sf: c.conFoto ? undefined : 1,
    su: c.conUbicacion ? undefined : 1,
    m: propio ? 1 : undefined,
    ult: primero && { f: primero.fecha, items: ultimo.map(({ v, c }) => ({ v, c })) },
  };
}

interface RenglonAnterior {
  clienteId: number;
  fecha: string;
  v: number;
  c: number;
}

/**
 * The last order is the one with the highest id that is active and not cancelled, whatever its
 * date. A customer with none gives no rows. CROSS JOIN makes SQLite start from the customers asked
 * for, and the plus before `activo` keeps that column's index out of the plan.
 */
function ultimosPedidos(db: Base, clienteIds: readonly number[]): RenglonAnterior[] {
  return filas(
    db,
    sql`SELECT p.cliente_id AS clienteId, p.fecha, i.variante_id AS v, i.cantidad AS c
        FROM json_each(${JSON.stringify(clienteIds)}) buscado
        CROSS JOIN pedidos p ON p.id = (SELECT id FROM pedidos
                                        WHERE cliente_id = buscado.value AND +activo = 1 AND estado <> 'cancelado'
                                        ORDER BY id DESC LIMIT 1)
        CROSS JOIN pedido_items i ON i.pedido_id = p.id ORDER BY i.id`,
  );
}

/**
 * Cancelled orders are included, so that the preseller sees what became of them. The reference
 * loses what precedes the colon: "7:abc" becomes "abc", and one that is null or has no colon
 * becomes null.
 */
function pedidosRecientes(db: Base, preventistaId: number): PedidoDeCatalogo[] {
  return filas<PedidoDeCatalogo>(
    db,
    sql`SELECT p.ref_origen AS ref, p.numero, c.nombre AS cliente, p.total_centavos AS total, p.estado, p.fecha
        FROM pedidos p JOIN clientes c ON c.id = p.cliente_id
        WHERE p.preventista_id = ${preventistaId} AND +p.activo = 1 ORDER BY p.id DESC LIMIT ${PEDIDOS_RECIENTES}`,
  ).map((pedido) => ({ ...pedido, ref: pedido.ref?.split(':')[1] ?? null }));
}

// --- Articles ------------------------------------------------------------------------------------

interface FilaArticulo {
  id: number;
  producto: string;
  talle: string | null;
  color: string | null;
  codigo: string | null;
  categoria: string | null;
  unidad: string;
  precio: number;
  /**
   * A JSON object from list id to price in cents, such as {"3":900}.
   */
  deListas: string;
  /** null where none is kept. */
  stock: number | null;
}

async function articulosDe(db: Base, listas: readonly number[]): Promise<ArticuloDeCatalogo[]> {
  // Of a variant `v` and its product `p`.
  const precios = sql`
    ${PRECIO} AS precio,
    (SELECT json_group_object(CAST(lista_id AS TEXT), precio_centavos) FROM precios
     WHERE producto_id = p.id AND +lista_id IN ${conjunto(listas)}) AS deListas`;
  const pedido = comprometido(db);
  // comprometido does its work in one go, so other pending work gets a turn here before the next
  // query.
  await setImmediate();
  const bultos = await bultosDe(db, precios);
  // Packs and kits aren't articles of their own here; a pack travels in the `b` of the variant
  // that it contains.
  const ids = columna<number>(
    db,
    sql`SELECT v.id FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        LEFT JOIN categorias k ON k.id = p.categoria_id
        WHERE p.activo = 1 AND p.pack_variante_id IS NULL AND p.es_kit = 0
        ORDER BY ${alfabetico(sql`k.nombre`)}, ${alfabetico(sql`p.nombre`)}, v.id LIMIT ${ARTICULOS_MAX}`,
  );
  // What is free may be negative, and is sent so: a stock of 100 with 110 committed gives -10. An
  // article whose stock isn't kept gives null and not 0, which would read as sold out.
  return leerPorTandas(ids, (tanda) =>
    filas<FilaArticulo>(
      db,
      sql`SELECT v.id, p.nombre AS producto, v.talle, v.color, k.nombre AS categoria, p.unidad, ${precios},
                 ${CODIGO} AS codigo,
                 IIF(p.controla_stock, v.stock, NULL) AS stock
          FROM json_each(${JSON.stringify(tanda)}) buscada JOIN variantes v ON v.id = buscada.value
          JOIN productos p ON p.id = v.producto_id LEFT JOIN categorias k ON k.id = p.categoria_id
          ORDER BY buscada.key`,
    ).map((a) => ({
      v: a.id,
      n: etiquetaVariante(a.producto, a.talle, a.color),
      c: a.codigo,
      k: a.categoria,
      u: unidadDe(a.unidad),
      p: a.precio,
      pl: preciosDeLista(a.deListas),
      libre: a.stock === null ? null : redondear(a.stock - (pedido.get(a.id) ?? 0)),
      b: bultos.get(a.id),
    })),
  );
}

/** The largest pack of each variant: it comes last. */
async function bultosDe(db: Base, precios: Sql): Promise<Map<number, ArticuloDeCatalogo['b']>> {
  // The ascending order matters to the Map below. A pack without a quantity sorts first, as NULL
  // does in SQLite, and counts as 1.
  const ids = columna<number>(
    db,
    sql`SELECT v.id FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        WHERE p.activo = 1 AND p.pack_variante_id IS NOT NULL ORDER BY p.pack_cantidad, v.id`,
  );
  const bultos = await leerPorTandas(ids, (tanda) =>
    filas<{ de: number; v: number; n: number; precio: number; deListas: string }>(
      db,
      sql`SELECT p.pack_variante_id AS de, v.id AS v, COALESCE(p.pack_cantidad, 1) AS n, ${precios}
          FROM json_each(${JSON.stringify(tanda)}) buscada JOIN variantes v ON v.id = buscada.value
          JOIN productos p ON p.id = v.producto_id ORDER BY buscada.key`,
    ),
  );
  // A Map keeps the last value given for a key. With packs of 6 and then 12 of the same variant,
  // the 12 stays; between equal quantities, the higher id does.
  return new Map(
    bultos.map(({ de, v, n, precio, deListas }) => [de, { v, n, p: precio, pl: preciosDeLista(deListas) }]),
  );
}

/**
 * An empty object is what SQLite gives when no row matches; it is left out instead of being sent
 * for each article.
 */
const preciosDeLista = (json: string): PreciosDeLista | undefined =>
  json === '{}' ? undefined : JSON.parse(json);
