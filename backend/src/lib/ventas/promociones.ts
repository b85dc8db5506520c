/*
 * Reads, saves, pauses and exports promotions, kept in `promociones` with their articles in
 * `promocion_productos`. A save turns the request into an `Estado` in `leerDatos`, checks it
 * against the database and writes it through `ENTIDAD_PROMOCION`, which treats the row and its
 * articles as one record; that is how the audit's before and after can restore both. Reading goes
 * the other way: `leerPromociones` gets the rows, and `conProductos` adds the articles and which
 * of them sell under cost.
 */
import { dentroDe, formatearDinero } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import {
  bajoCostoEnPromo,
  describirPromo,
  type ProductoEnPromo,
  type Promocion,
  promoVigente,
  type ReglaPromocion,
  TIPOS_PROMOCION,
  type TipoPromocion,
} from '#shared/promociones.ts';
import type { Base } from '../../db/conexion.ts';
import {
  alfabetico,
  conjunto,
  dato,
  ejecutar,
  filas,
  filasDeCada,
  type Sql,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx } from '../archivos/planilla/index.ts';
import { type Adaptador, adaptadorTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  centavosDe,
  diaONada,
  enteroDe,
  idDe,
  leerPorcentaje,
  listaDe,
  soloLas,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';

/** The shop's promotions. One is never deleted: it is paused. */

const FILA = adaptadorTabla({
  nombreVisible: 'la promoción',
  tabla: 'promociones',
  columnas: ['nombre', 'tipo', 'lleva', 'paga', 'porcentaje', 'precio_centavos', 'desde', 'hasta', 'activa'],
});

/**
 * The table's adapter, widened with the articles. The spread has to come first, so that the two
 * methods below replace those of `FILA`.
 */
export const ENTIDAD_PROMOCION: Adaptador = {
  ...FILA,
  leer(db, id) {
    const columnas = FILA.leer(db, id);
    // A missing row is passed on as it is; otherwise an unknown id would look like a promotion
    // with no articles.
    return columnas && { ...columnas, productos: leerPares(db, id) };
  },
  escribir(db, id, estado, existe) {
    FILA.escribir(db, id, estado, existe);
    // The articles are replaced whole. Deleting first drops those no longer named and keeps the
    // insert from adding the others a second time.
    ejecutar(db, sql`DELETE FROM promocion_productos WHERE promocion_id = ${id}`);
    // `json_each` gives one row for each pair: [[5, 2], [8, 1]] inserts product 5 with 2 units and
    // product 8 with 1.
    ejecutar(
      db,
      sql`INSERT INTO promocion_productos (promocion_id, producto_id, cantidad)
          SELECT ${id}, value ->> 0, value ->> 1 FROM json_each(${JSON.stringify(estado.productos)})`,
    );
  },
};

/** A product's id, and how many units of it. */
type Par = readonly [number, number];

/**
 * The fixed order makes two readings of the same articles identical, in whatever order they were
 * inserted.
 */
function leerPares(db: Base, id: number): Par[] {
  return filas<{ producto_id: number; cantidad: number }>(
    db,
    sql`SELECT producto_id, cantidad FROM promocion_productos WHERE promocion_id = ${id} ORDER BY producto_id`,
  ).map((p) => [p.producto_id, p.cantidad]);
}

// --- Reading -------------------------------------------------------------------------------------

/**
 * What the till applies today, in the order in which promotions take their units. A sale names its products: the
 * promotions of all others can't touch it.
 */
export function promocionesVigentes(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  productoIds?: readonly number[],
): Promocion[] {
  if (!funciones.has('promociones')) return [];
  const hoy = dentroDe(0);
  // Leaving `productoIds` out means no filter. An empty array is truthy, so it still filters and
  // is not taken for "all products".
  const suyas = productoIds
    ? sql`AND id IN (SELECT promocion_id FROM promocion_productos WHERE producto_id IN ${conjunto(productoIds)})`
    : sql``;
  // The dates are checked before `conProductos`, so articles are read only for promotions in
  // force. The filter keeps the order by id.
  return conProductos(
    db,
    leerPromociones(db, sql`WHERE activa = 1 ${suyas} ORDER BY id`).filter((p) => promoVigente(p, hoy)),
  );
}

/** Nothing of what the shop pays. */
export const promocionParaVender = (promocion: Promocion): Promocion => ({
  ...promocion,
  productos: promocion.productos.map((producto) => ({ ...producto, costoCentavos: 0 })),
  bajoCosto: [],
});

/** Active ones first. */
export function listarPromociones(db: Base, soloActivas = false): Promocion[] {
  const cuales = soloActivas ? sql`WHERE activa = 1` : sql``;
  return conProductos(db, leerPromociones(db, sql`${cuales} ORDER BY activa DESC, id`));
}

export function obtenerPromocion(db: Base, id: number): Promocion {
  const [promocion] = conProductos(db, leerPromociones(db, sql`WHERE id = ${id}`));
  if (!promocion) throw noEncontrado('esa promoción');
  return promocion;
}

type SinProductos = Omit<Promocion, 'productos' | 'bajoCosto'>;

/** `cuales` is the query's end, from its WHERE on. */
function leerPromociones(db: Base, cuales: Sql): SinProductos[] {
  // The table keeps `activa` as 1 or 0; callers get a boolean.
  return filas<Omit<SinProductos, 'activa'> & { activa: 0 | 1 }>(
    db,
    sql`SELECT id, nombre, tipo, lleva, paga, porcentaje, precio_centavos AS precioCentavos, desde, hasta, activa
        FROM promociones ${cuales}`,
  ).map((p) => ({ ...p, activa: p.activa === 1 }));
}

/**
 * One query brings the articles of all the given promotions, which keep their order; one without
 * articles gets an empty list. Prices and costs are those of the catalogue now, so `bajoCosto` can
 * change while the promotion stays the same.
 */
function conProductos(db: Base, promociones: readonly SinProductos[]): Promocion[] {
  const deCada = filasDeCada<ProductoEnPromo>(
    db,
    sql`SELECT pp.promocion_id AS de, p.id AS productoId, p.nombre, pp.cantidad,
               p.precio_centavos AS precioCentavos, p.costo_centavos AS costoCentavos
        FROM promocion_productos pp JOIN productos p ON p.id = pp.producto_id
        WHERE pp.promocion_id IN ${conjunto(promociones.map((p) => p.id))}
        ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`,
  );
  return promociones.map((promocion) => {
    const productos = deCada.get(promocion.id) ?? [];
    return { ...promocion, productos, bajoCosto: bajoCostoEnPromo(promocion, productos) };
  });
}

// --- Changing ------------------------------------------------------------------------------------

/** `id` is null for a new one. */
export function guardarPromocion(
  db: Base,
  id: number | null,
  datos: Campos,
  autorId: number,
): { promocion: Promocion; cambioId: number } {
  // What the request alone can settle is refused before the transaction opens. Inside it are left
  // the checks that need the database: that the promotion and its products exist.
  const estado = leerDatos(datos);
  return transaccion(db, () => {
    // Has to be read before anything is written, as it becomes the audit's `antes`. An unknown id
    // stops here.
    const antes = id === null ? undefined : leerExistente(db, id);
    verificarProductos(db, estado.productos);
    // A new promotion first gets a bare row, just to have an id. The next line then fills in the
    // columns and articles of new and old alike, which is why it can say that the row exists.
    const suId = id ?? insertar(db, estado, autorId);
    ENTIDAD_PROMOCION.escribir(db, suId, estado, true);
    // `despues` is read back from the database and not taken from `estado`, so both sides come
    // from the same reader and can be compared.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: antes ? 'modificar' : 'crear',
      entidad: 'promocion',
      entidadId: suId,
      descripcion: `${antes ? 'Cambió' : 'Creó'} la promoción "${estado.nombre}"`,
      antes,
      despues: leerFila(db, 'promocion', suId),
    });
    return { promocion: obtenerPromocion(db, suId), cambioId };
  });
}

/**
 * Registered as a 'modificar' with the full record on both sides, so a pause is undone like any
 * other edit. Asking for the state that it already has still registers a change.
 */
export function activarPromocion(db: Base, id: number, activa: boolean, autorId: number): number {
  return transaccion(db, () => {
    const antes = leerExistente(db, id);
    ejecutar(db, sql`UPDATE promociones SET activa = ${activa ? 1 : 0} WHERE id = ${id}`);
    return registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'promocion',
      entidadId: id,
      descripcion: `${activa ? 'Reactivó' : 'Pausó'} la promoción "${antes.nombre}"`,
      antes,
      despues: leerFila(db, 'promocion', id),
    });
  });
}

/**
 * Gives the record as the audit reads it, ready to serve as `antes`, and not the `Promocion` that
 * callers receive.
 */
function leerExistente(db: Base, id: number): Campos {
  const promocion = leerFila(db, 'promocion', id);
  if (!promocion) throw noEncontrado('esa promoción');
  return promocion;
}

/**
 * `creado` and `usuario_id` are written only here. They are not among the columns of `FILA`, so
 * later edits leave them as they were.
 */
function insertar(db: Base, { nombre, tipo }: Estado, autorId: number): number {
  return ejecutar(
    db,
    sql`INSERT INTO promociones (nombre, tipo, creado, usuario_id)
        VALUES (${nombre}, ${tipo}, ${new Date().toISOString()}, ${autorId})`,
  ).id;
}

/** Also those switched off since: they are still part of the promotion that somebody opens to change its name. */
function verificarProductos(db: Base, productos: readonly Par[]): void {
  // Works by counting: two ids of which one is unknown give 1 against 2, and the save is refused.
  // This needs the ids to be distinct, because IN counts a repeated one once; the Map in
  // `leerProductos` sees to that.
  const ids = conjunto(productos.map(([id]) => id));
  const hay = dato<number>(db, sql`SELECT COUNT(*) FROM productos WHERE id IN ${ids}`);
  if (hay !== productos.length) throw noEncontrado('uno de los {productos}');
}

// --- What a request gives ------------------------------------------------------------------------

interface Estado extends Omit<ReglaPromocion, 'precioCentavos'>, Campos {
  nombre: string;
  /**
   * Named after the column, unlike in `ReglaPromocion`, because this object is written to the
   * table as it is.
   */
  precio_centavos: number | null;
  desde: string | null;
  hasta: string | null;
  activa: 0 | 1;
  productos: Par[];
}

/** The whole promotion as the table keeps it. */
function leerDatos(datos: Campos): Estado {
  // Finding the kind in the list also narrows its type, so that it can pick the reader in
  // `LEER_REGLA` below.
  const tipo = TIPOS_PROMOCION.find((t) => t === datos.tipo);
  if (!tipo) throw new ErrorUsuario('Elegí el tipo de promoción.');
  const productos = leerProductos(datos.productos, tipo === 'combo');
  if (productos.length === 0) throw new ErrorUsuario('Elegí al menos un {producto} para la promoción.');
  // Comes after the articles, because a combo's rule counts their units.
  const regla = LEER_REGLA[tipo](datos, productos);

  const nombre = textoOpcional(datos.nombre, 60);
  if (!nombre) {
    throw new ErrorUsuario(
      'Poné un nombre a la promoción.',
      'Es lo que sale en el ticket, por ejemplo "2x1 en alfajores".',
    );
  }
  const desde = diaONada(datos.desde);
  const hasta = diaONada(datos.hasta);
  // Days compare as text, year first. The same day in both is allowed and makes a promotion of one
  // day; a missing one skips the check.
  if (desde && hasta && hasta < desde) {
    throw new ErrorUsuario('La fecha de fin es anterior a la de inicio.');
  }
  // Only an explicit false saves it as paused. A request that leaves the field out makes it
  // active, also when it edits a paused one.
  const activa = datos.activa === false ? 0 : 1;
  // `SIN_REGLA` goes first so that the fields of a former kind are overwritten with null: a 2x1
  // turned into a combo loses its `lleva` and `paga`.
  return { ...SIN_REGLA, ...regla, tipo, nombre, desde, hasta, activa, productos };
}

/** One named twice counts twice in a combo; elsewhere only which products they are matters. */
function leerProductos(valor: unknown, esCombo: boolean): Par[] {
  const cantidades = new Map<number, number>();
  for (const { productoId, cantidad } of listaDe(valor)) {
    const id = idDe(productoId);
    // Written as a negation so that NaN is skipped too, along with zero and negative ids.
    if (!(id > 0)) continue;
    // A quantity that is missing or 0 becomes 1 through `||`, and a negative one is raised to 1 by
    // `max`.
    const unidades = Math.max(1, enteroDe(cantidad) || 1);
    cantidades.set(id, esCombo ? (cantidades.get(id) ?? 0) + unidades : 1);
  }
  return [...cantidades];
}

type Regla = Pick<Estado, 'lleva' | 'paga' | 'porcentaje' | 'precio_centavos'>;

const SIN_REGLA: Regla = { lleva: null, paga: null, porcentaje: null, precio_centavos: null };

/** Each kind keeps only the fields that it uses, whatever was sent. */
const LEER_REGLA: Readonly<
  Record<TipoPromocion, (datos: Campos, productos: readonly Par[]) => Partial<Regla>>
> = {
  nxm(datos) {
    const lleva = enteroDe(datos.lleva);
    const paga = enteroDe(datos.paga);
    // The negation also refuses NaN, which fails every comparison. `paga < lleva` leaves at least
    // one unit free: 3 and 2 pass, 2 and 2 don't.
    if (!(lleva >= 2 && lleva <= 20 && paga >= 1 && paga < lleva)) {
      throw new ErrorUsuario(
        'Revisá cuántos lleva y cuántos paga.',
        'Por ejemplo: lleva 2 y paga 1 (2x1), o lleva 3 y paga 2.',
      );
    }
    return { lleva, paga };
  },

  segunda(datos) {
    const revisar = 'Revisá el descuento de la segunda unidad.';
    // Kept with one decimal: 12.25 is stored as 12.3.
    return { porcentaje: leerPorcentaje(datos.porcentaje, [0.1, 100], revisar, 'Entre 1 % y 100 %.') };
  },

  cantidad(datos) {
    const lleva = enteroDe(datos.lleva);
    const precio = centavosDe(datos.precioCentavos);
    if (!(lleva >= 2 && precio > 0)) {
      throw new ErrorUsuario(
        'Revisá la cantidad y el precio.',
        'Por ejemplo: desde 3 unidades, $ 900 cada una.',
      );
    }
    // Here the price is for each unit; in a combo the same column holds the price of the whole
    // set.
    return { lleva, precio_centavos: precio };
  },

  combo(datos, productos) {
    const precio = centavosDe(datos.precioCentavos);
    // Units count, not products: a single product with 2 units is enough, and with 1 it is not.
    const unidades = productos.reduce((total, [, cantidad]) => total + cantidad, 0);
    if (!(precio > 0 && unidades >= 2)) {
      throw new ErrorUsuario(
        'Revisá el combo.',
        'Un combo lleva al menos dos {productos} (o dos unidades) y su precio.',
      );
    }
    return { precio_centavos: precio };
  },
};

// --- Downloading ---------------------------------------------------------------------------------

export function exportarPromociones(db: Base, solo?: unknown): HojaXlsx[] {
  return [
    armarHoja(
      'Promociones',
      columnas(vocabularioDe(db).Productos),
      soloLas(solo, listarPromociones(db), (p) => p.id),
    ),
  ];
}

/**
 * The number of units is shown only above 1, as in "Agua, 2 × alfajor". In the last column `||
 * null` turns the empty text of a promotion with nothing under cost into no value.
 */
const columnas = (productos: string): readonly Columna<Promocion>[] => [
  ['Promoción', 'texto', 28, (p) => p.nombre],
  ['Cómo es', 'texto', 36, (p) => describirPromo(p, formatearDinero)],
  [
    productos,
    'texto',
    50,
    (p) => p.productos.map((a) => (a.cantidad > 1 ? `${a.cantidad} × ${a.nombre}` : a.nombre)).join(', '),
  ],
  ['Desde', 'fecha', 11, (p) => p.desde],
  ['Hasta', 'fecha', 11, (p) => p.hasta],
  ['Estado', 'texto', 10, (p) => (p.activa ? 'Activa' : 'Pausada')],
  ['Bajo costo', 'texto', 30, (p) => p.bajoCosto.map((a) => a.nombre).join(', ') || null],
];
