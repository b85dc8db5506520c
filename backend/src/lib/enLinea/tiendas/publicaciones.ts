/** The stores' listings, and which article of the shop each one is. */
import { normalizarEspacios, texto } from '#shared/formato.ts';
import { MAXIMO_PARA_VINCULAR, NOMBRE_TIENDA, type Publicacion, type Tienda } from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  actualizar,
  alfabetico,
  dato,
  ejecutar,
  fila,
  filas,
  insertar,
  type Sql,
  sql,
  transaccion,
} from '../../../db/sql.ts';
import { VARIANTE_DICHA } from '../../catalogo/codigos.ts';
import { nombreVariante, varianteALaVenta } from '../../catalogo/variantes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { deAUnaPor } from '../../nucleo/deAUna.ts';
import {
  type Campos,
  campos,
  centavosDe,
  decimalDe,
  estaVacio,
  idDe,
  loEscrito,
} from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { enTurnos, recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import { guardarAjustes, leerAjustes } from './ajustes.ts';
import { type IdsDePublicacion, idDeTienda, idsDePublicacion, leerTienda, pedir } from './cliente.ts';
import { sincronizarDeFondo } from './sincronizar.ts';

type Vinculo = 'codigo' | 'mano' | 'publicado' | 'ignorada';

export const VINCULADA = sql`activo = 1 AND variante_id IS NOT NULL`;
export const SIN_VINCULAR = sql`activo = 1 AND variante_id IS NULL AND vinculo IS NOT 'ignorada'`;

export function contarPublicaciones(db: Base, cuales: Sql): number {
  return dato<number>(db, sql`SELECT COUNT(*) FROM tienda_publicaciones WHERE ${cuales}`) ?? 0;
}

/** Switched off or not. */
export function buscarPublicacion(db: Base, tienda: Tienda, { extProducto, extVariante }: IdsDePublicacion) {
  return fila<{ id: number; varianteId: number | null; vinculo: Vinculo | null; actualizado: string }>(
    db,
    sql`SELECT id, variante_id AS varianteId, vinculo, actualizado FROM tienda_publicaciones
        WHERE tienda = ${tienda} AND ext_producto = ${extProducto} AND ext_variante = ${extVariante}`,
  );
}

/** What each code says, in small letters, of the articles on sale. */
export type Codigos = ReadonlyMap<string, Dicho>;

interface Dicho {
  /** The code is of it, or of the whole article as it is without a size. */
  varianteId: number;
  /** The size that it says; null where it stands for several. */
  dicha: number | null;
}

/** Once for a whole reading or pull: the table's index tells capitals apart, and a SKU doesn't. */
export function* leerCodigos(db: Base): Trabajo<Codigos> {
  const codigos = new Map<string, Dicho>();
  yield* recorrer(
    (ultimo, cuantos) =>
      filas<Dicho & { id: number; codigo: string }>(
        db,
        sql`SELECT c.id, c.codigo, v.id AS varianteId, ${VARIANTE_DICHA} AS dicha
            FROM codigos c CROSS JOIN variantes v ON v.id = c.variante_id CROSS JOIN productos p ON p.id = v.producto_id
            WHERE c.id > ${ultimo} AND +c.activo = 1 AND v.activo = 1 AND p.activo = 1 ORDER BY c.id LIMIT ${cuantos}`,
      ),
    ({ codigo, ...dicho }) => codigos.set(codigo.toLowerCase(), dicho),
  );
  return codigos;
}

/** What the store sells in no sizes is the whole article. Of one that it sells in several, the SKU has to say which. */
export function varianteConCodigo(codigos: Codigos, sku: unknown, extVariante: string): number | null {
  const { varianteId = null, dicha = null } = codigos.get(normalizarEspacios(sku).toLowerCase()) ?? {};
  return dicha ?? (extVariante ? null : varianteId);
}

// --- Reading a store -----------------------------------------------------------------------------

const MAXIMO_PAGINAS = 200;

export type Lectura = Awaited<ReturnType<typeof leerPublicaciones>>;

export async function leerPublicacionesTienda(db: Base, cual: unknown): Promise<Lectura> {
  const lectura = await leerPublicaciones(db, leerTienda(cual));
  sincronizarDeFondo(db);
  return lectura;
}

/** A page that fails ends it: what was stored stays, and the next turn reads again. */
export const leerPublicaciones = deAUnaPor(async (db, tienda: Tienda) => {
  const momento = new Date().toISOString();
  const cuenta = { publicaciones: 0, vinculadas: 0, nuevasVinculadas: 0 };
  const codigos = await enTurnos(db, leerCodigos(db));
  let cursor = '';
  let paginas = 0;
  do {
    const desde = cursor && `?cursor=${encodeURIComponent(cursor)}`;
    const pedida = new Date().toISOString();
    const pagina = await pedir(db, `/${tienda}/publicaciones${desde}`, { segundos: 90, leer: leerPagina });
    transaccion(db, () => {
      for (const publicacion of pagina.items) {
        const { vinculada, nueva } = guardarPublicacion(
          db,
          tienda,
          publicacion,
          { momento, pedida },
          codigos,
        );
        cuenta.publicaciones++;
        if (vinculada) cuenta.vinculadas++;
        if (nueva) cuenta.nuevasVinculadas++;
      }
    });
    ({ cursor } = pagina);
  } while (cursor && ++paginas < MAXIMO_PAGINAS);

  transaccion(db, () => {
    // With pages left, what wasn't seen may well be there.
    if (!cursor) apagarNoVistas(db, tienda, momento);
    guardarAjustes(db, { ultimaLectura: { ...leerAjustes(db).ultimaLectura, [tienda]: momento } });
  });
  return {
    tienda,
    ...cuenta,
    sinVincular: contarPublicaciones(db, sql`tienda = ${tienda} AND ${SIN_VINCULAR}`),
  };
});

/** One listing that can't be named spoils its page: left out, it would be switched off. */
function leerPagina({ items, cursor }: Campos) {
  if (!Array.isArray(items)) return undefined;
  const leidas = items.map((item) => leerPublicacion(campos(item)));
  return leidas.every((p) => p.extProducto) ? { items: leidas, cursor: idDeTienda(cursor) } : undefined;
}

function leerPublicacion(item: Campos): Publicacion {
  const stock = decimalDe(loEscrito(item.stock));
  return {
    ...idsDePublicacion(item),
    sku: texto(item.sku) || null,
    nombre: texto(item.nombre) || 'Artículo',
    precioCentavos: centavosDe(item.precioCentavos) || 0,
    stock: Number.isFinite(stock) ? stock : null,
  };
}

/** A link by code follows the SKU; any other changes only by hand. */
function guardarPublicacion(
  db: Base,
  tienda: Tienda,
  publicacion: Publicacion,
  { momento, pedida }: { momento: string; pedida: string },
  codigos: Codigos,
) {
  const antes = buscarPublicacion(db, tienda, publicacion);
  let { varianteId = null, vinculo = null } = antes ?? {};
  if (vinculo === 'codigo' || (varianteId === null && vinculo !== 'ignorada' && vinculo !== 'mano')) {
    varianteId = varianteConCodigo(codigos, publicacion.sku, publicacion.extVariante);
    vinculo = varianteId === null ? null : 'codigo';
  }
  const enlace = { variante_id: varianteId, vinculo };
  // What changed while its page was on the way makes that page an old one.
  const olvido = antes && antes.actualizado > pedida ? { ultimo_stock: null, ultimo_precio: null } : {};
  if (antes)
    actualizar(db, 'tienda_publicaciones', antes.id, {
      ...comoSeVio(publicacion, momento),
      ...enlace,
      ...olvido,
    });
  else agregarPublicacion(db, tienda, publicacion, enlace, momento);
  return { vinculada: varianteId !== null, nueva: varianteId !== null && !antes?.varianteId };
}

export function agregarPublicacion(
  db: Base,
  tienda: Tienda,
  publicacion: Publicacion,
  enlace: { variante_id: number | null; vinculo: Vinculo | null },
  momento: string,
): void {
  insertar(db, 'tienda_publicaciones', {
    tienda,
    ext_producto: publicacion.extProducto,
    ext_variante: publicacion.extVariante,
    ...comoSeVio(publicacion, momento),
    ...enlace,
    creado: momento,
  });
}

/** What the store shows is what the next sync compares with, and so it undoes a change made by hand over there. */
function comoSeVio({ sku, nombre, precioCentavos, stock }: Publicacion, momento: string) {
  return {
    sku,
    nombre,
    precio_tienda: precioCentavos,
    ultimo_precio: precioCentavos,
    stock_tienda: stock,
    ultimo_stock: stock === null ? null : Math.floor(stock),
    activo: 1,
    visto: momento,
    actualizado: momento,
  };
}

function apagarNoVistas(db: Base, tienda: Tienda, momento: string): void {
  ejecutar(
    db,
    sql`UPDATE tienda_publicaciones SET activo = 0, actualizado = ${momento}
        WHERE tienda = ${tienda} AND activo = 1 AND (visto IS NULL OR visto < ${momento})`,
  );
}

// --- Linking by hand -----------------------------------------------------------------------------

export interface ParaVincular extends Publicacion {
  id: number;
  tienda: Tienda;
  /** Only in the list that has those too. */
  ignorada?: true;
  /** Its SKU is a code of this one, and says none of its sizes. */
  productoId: number | null;
  producto: string | null;
}

export function listarParaVincular(db: Base, incluirIgnoradas: boolean): ParaVincular[] {
  return filas<ParaVincular & { vinculo: Vinculo | null }>(
    db,
    sql`SELECT t.id, tienda, ext_producto AS extProducto, ext_variante AS extVariante, sku, t.nombre,
               COALESCE(precio_tienda, 0) AS precioCentavos, stock_tienda AS stock, vinculo,
               p.id AS productoId, p.nombre AS producto
        FROM (SELECT *, (SELECT v.producto_id FROM codigos c JOIN variantes v ON v.id = c.variante_id
                         WHERE c.codigo IN (trim(sku), upper(trim(sku)), lower(trim(sku))) AND c.activo = 1
                           AND ${VARIANTE_DICHA} IS NULL) AS de_todos
              FROM tienda_publicaciones
              WHERE ${incluirIgnoradas ? sql`activo = 1 AND variante_id IS NULL` : SIN_VINCULAR}
              ORDER BY tienda, ${alfabetico(sql`nombre`)} LIMIT ${MAXIMO_PARA_VINCULAR}) t
        LEFT JOIN productos p ON p.id = t.de_todos AND p.activo = 1
        ORDER BY tienda, ${alfabetico(sql`t.nombre`)}`,
  ).map(({ vinculo, ...publicacion }) => ({
    ...publicacion,
    ...(vinculo === 'ignorada' && { ignorada: true }),
  }));
}

/** Without an article, the shop says that the listing is none of its own. */
export function vincularPublicacion(db: Base, id: number, articulo: unknown, usuarioId: number): void {
  transaccion(db, () => {
    const publicacion = fila<{ tienda: Tienda; nombre: string }>(
      db,
      sql`SELECT tienda, nombre FROM tienda_publicaciones WHERE id = ${id} AND activo = 1`,
    );
    if (!publicacion) throw noEncontrado('esa publicación');
    const cual = `"${publicacion.nombre}" de ${NOMBRE_TIENDA[publicacion.tienda]}`;
    const anotar = (descripcion: string) =>
      registrar(db, {
        usuarioId,
        accion: 'modificar',
        entidad: 'tiendas_online',
        entidadId: id,
        descripcion,
      });
    const limpia = { error: null, actualizado: new Date().toISOString() };

    if (estaVacio(articulo)) {
      actualizar(db, 'tienda_publicaciones', id, { ...limpia, variante_id: null, vinculo: 'ignorada' });
      anotar(`Marcó ${cual} como que no es de Torvelo`);
      return;
    }
    const varianteId = articuloElegido(db, articulo);
    actualizar(db, 'tienda_publicaciones', id, {
      ...limpia,
      variante_id: varianteId,
      vinculo: 'mano',
      ultimo_stock: null,
      ultimo_precio: null,
    });
    completarVentas(db, id);
    anotar(`Vinculó ${cual} con ${nombreVariante(db, varianteId).etiqueta}`);
    sincronizarDeFondo(db);
  });
}

/** What is still to leave commits its stock from now on, or the store would be offered it again. */
function completarVentas(db: Base, publicacionId: number): void {
  ejecutar(
    db,
    sql`UPDATE ventas_online_items AS i SET variante_id = p.variante_id
        FROM tienda_publicaciones p JOIN ventas_online o ON +o.tienda = p.tienda AND o.estado IN ('nueva', 'preparada')
        WHERE p.id = ${publicacionId} AND i.venta_online_id = o.id AND i.variante_id IS NULL
          AND i.ext_producto = p.ext_producto AND i.ext_variante = p.ext_variante`,
  );
}

export function articuloElegido(db: Base, varianteId: unknown): number {
  const variante = varianteALaVenta(db, idDe(varianteId));
  if (!variante) throw noEncontrado('ese {producto}');
  return variante.id;
}
