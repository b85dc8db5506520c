import { texto } from '#shared/formato.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  nombre,
  type Sql,
  sql,
  unir,
  type Valor,
} from '../../../db/sql.ts';
import type { Adaptador } from '../../nucleo/auditoria.ts';
import { type Campos, campos, numeroDe } from '../../nucleo/entrada.ts';
import { cambiadoDespues, ErrorUsuario } from '../../nucleo/errores.ts';
import { indexarProducto } from '../busqueda.ts';
import { quienTieneElCodigo } from '../codigos.ts';
import { deshacerSeguidos, llevarAdondeVa, movidoDesde } from '../cuantosHay.ts';
import { contenedores, controlarLoDeAdentro } from './adentro.ts';
import { type ComponenteKit, escribirComponentes } from './kit.ts';
import {
  COSTO_DEL_PRECIO,
  escribirPrecios,
  PRECIO_NORMAL,
  type PrecioEscrito,
  porDevolver,
  REBAJADO,
} from './precios.ts';
import { sincronizarTecla } from './teclas.ts';

/**
 * A product as the activity log keeps it before and after each change. Stock has a ledger of its own.
 * Only active variants and codes are in it: whatever a snapshot lacks is switched off when it is written back, so that
 * changes can be undone one after another.
 */
export interface FotoProducto {
  [columna: string]: unknown;
  variantes: FotoVariante[];
  codigos: FotoCodigo[];
  precios: { lista_id: number; precio_centavos: number }[];
  /** Absent in the log of versions that didn't keep it. */
  kit?: ComponenteKit[];
  /** Where it is the state before a change: what that did to the stock, and the last line of the ledger after it. */
  seguidos?: unknown;
  hasta?: unknown;
  /** What the change did to the costs that follow from this one, where it is the state before one. */
  costos?: unknown;
}

interface FotoVariante {
  id: number;
  talle: string | null;
  color: string | null;
  precio_centavos: number | null;
  activo: 0 | 1;
}

interface FotoCodigo {
  id: number;
  variante_id: number;
  codigo: string;
  tipo: string;
  activo: 0 | 1;
}

const COLUMNAS_PRODUCTO = [
  'nombre',
  'marca',
  'categoria_id',
  'proveedor_id',
  'unidad',
  'iva_alicuota',
  'stock_minimo',
  'controla_stock',
  'controla_vencimiento',
  'tecla_rapida',
  'es_kit',
  'atributos',
  'notas',
  'pack_variante_id',
  'pack_cantidad',
  'rollo_largo',
  'retazo_minimo',
  'activo',
  'actualizado',
] as const;

/** Clearances come and go meanwhile, so the price is the normal one, and apart from it whether one lowered it. */
const PRECIOS = sql`
  costo_centavos, ${PRECIO_NORMAL} AS precio_centavos, ${COSTO_DEL_PRECIO} AS costo_del_precio,
  precio_actualizado, ${REBAJADO} AS rebajado`;

/** Kept since later than the others, so that an older row of the log may lack them. */
const COLUMNAS_POSTERIORES = ['suelto_de_variante_id', 'suelto_cantidad', 'sin_stock'] as const;

export const ENTIDAD_PRODUCTO: Adaptador = {
  nombreVisible: 'el {producto}',
  leer: fotoProducto,
  escribir: (db, id, estado, _existe, quien) => escribirFoto(db, id, estado, quien ?? null),
  desactivar: (estado) => ({ ...estado, activo: 0 }),
  seCreaConFoto: true,
  instantes: ['actualizado', 'precio_actualizado', 'costo_del_precio', 'rebajado'],
  sueltas: ['nombre', 'marca', 'costo_centavos', 'precio_centavos', 'stock_minimo', 'notas'],
  // By a purchase, which tells whom it is bought from.
  seLlenan: ['proveedor_id'],
};

export function fotoProducto(db: Base, id: number): FotoProducto | undefined {
  return fotosDeProductos(db, [id]).get(id);
}

const EN_LA_FOTO = unir([...COLUMNAS_PRODUCTO, ...COLUMNAS_POSTERIORES].map(nombre), ', ');

/** In five queries, however many they are. */
export function fotosDeProductos(db: Base, ids: readonly number[]): Map<number, FotoProducto> {
  const cuales = conjunto(ids);
  const fotos = new Map<number, FotoProducto>();
  function leer<Fila>(consulta: Sql, poner: (fila: Fila, de: number) => void): void {
    for (const fila of filas<Fila & { de?: number }>(db, consulta)) {
      const { de = 0 } = fila;
      // As the last column, it comes off without a copy.
      delete fila.de;
      poner(fila, de);
    }
  }
  leer<Record<string, Valor>>(
    sql`SELECT ${EN_LA_FOTO}, ${PRECIOS}, id AS de FROM productos p WHERE id IN ${cuales}`,
    (producto, de) =>
      fotos.set(de, Object.assign(producto, { variantes: [], codigos: [], precios: [], kit: [] })),
  );
  leer<FotoVariante>(
    sql`SELECT id, talle, color, precio_centavos, activo, producto_id AS de
        FROM variantes WHERE producto_id IN ${cuales} AND activo = 1 ORDER BY id`,
    (variante, de) => fotos.get(de)?.variantes.push(variante),
  );
  leer<FotoCodigo>(
    sql`SELECT c.id, c.variante_id, c.codigo, c.tipo, c.activo, v.producto_id AS de
        FROM variantes v CROSS JOIN codigos c ON c.variante_id = v.id AND c.activo = 1
        WHERE v.producto_id IN ${cuales} ORDER BY c.id`,
    (codigo, de) => fotos.get(de)?.codigos.push(codigo),
  );
  leer<FotoProducto['precios'][number]>(
    sql`SELECT lista_id, precio_centavos, producto_id AS de FROM precios WHERE producto_id IN ${cuales} ORDER BY lista_id`,
    (precio, de) => fotos.get(de)?.precios.push(precio),
  );
  leer<ComponenteKit>(
    sql`SELECT variante_id, cantidad, kit_id AS de FROM kit_componentes WHERE kit_id IN ${cuales} ORDER BY variante_id`,
    (componente, de) => fotos.get(de)?.kit?.push(componente),
  );
  return fotos;
}

/** Off, or back on, for a caller that has its own row in the log. The search and the quick keys follow. */
export function activarProducto(db: Base, id: number, activo: boolean): void {
  const ahora = new Date().toISOString();
  ejecutar(db, sql`UPDATE productos SET activo = ${activo ? 1 : 0}, actualizado = ${ahora} WHERE id = ${id}`);
  indexarProducto(db, id);
  sincronizarTecla(db, id);
}

/** Puts a product back as the log remembers it. */
function escribirFoto(db: Base, id: number, estado: Campos, quien: number | null): void {
  const foto = estado as FotoProducto;
  const { hasta, seguidos } = foto;
  const movido = hasta === undefined ? [] : movidoDesde(db, id, numeroDe(hasta), seguidos);
  const siguen = deshacerSeguidos(db, seguidos, 'Deshacer un cambio de su ficha', quien);
  // What somebody counted since has a stock of its own, which no pack or kit has.
  if (siguen.length > 0 && (foto.es_kit === 1 || foto.pack_variante_id !== null))
    throw cambiadoDespues('El {producto}');
  const estaba = fila<{ activo: 0 | 1; desde: string | null }>(
    db,
    sql`SELECT activo, precio_actualizado AS desde FROM productos WHERE id = ${id}`,
  );
  const conocidas = [...COLUMNAS_PRODUCTO, ...COLUMNAS_POSTERIORES.filter((c) => c in foto)];
  devolverColumnas(db, id, siguen.length > 0 ? { ...foto, controla_stock: 1 } : foto, conocidas);
  escribirVariantes(db, id, foto.variantes);
  escribirCodigos(db, id, foto.codigos);
  escribirPreciosDeListas(db, id, foto.precios);
  if (foto.kit) escribirComponentes(db, id, foto.kit);
  llevarAdondeVa(db, id, movido, quien);
  if (foto.activo !== estaba?.activo) controlarLoDeAdentro(db, id, foto.activo === 1);
  const { vuelven } = porDevolver(db, campos(foto.costos).antes, campos(foto.costos).despues);
  escribirPrecios(db, vuelven.set(id, precioDeLaFoto(foto, estaba?.desde)));
  devolverColumnas(db, id, foto, ['actualizado']);
  indexarProducto(db, id);
  sincronizarTecla(db, id);
}

/** Only those columns of it. The search and the cost of kits are the caller's. */
export function devolverColumnas(db: Base, id: number, foto: Campos, columnas: readonly string[]): void {
  const asignaciones = columnas.map((c) => sql`${nombre(c)} = ${(foto[c] ?? null) as Valor}`);
  ejecutar(db, sql`UPDATE productos SET ${unir(asignaciones, ', ')} WHERE id = ${id}`);
}

/** Was it sold, bought or counted, beyond what it began with? Of a variant `v`. */
const SE_USO = sql`
  EXISTS (SELECT 1 FROM venta_items WHERE producto_id = v.producto_id AND variante_id = v.id)
  OR EXISTS (SELECT 1 FROM movimientos_stock
             WHERE variante_id = v.id AND tipo <> 'inicial' AND COALESCE(referencia, '') NOT GLOB 'producto:*')`;

/**
 * Takes back a creation in bulk, less what was used or changed since: gives how many stay. The others keep their codes,
 * as anything deleted, until a corrected file brings them again.
 */
export function retirarSinUso(db: Base, ids: readonly number[]): number {
  const enPie = sql`SELECT id FROM productos p WHERE id IN ${conjunto(ids)} AND activo = 1`;
  const intactos = columna<number>(
    db,
    sql`${enPie} AND actualizado = creado
          AND NOT EXISTS (SELECT 1 FROM variantes v WHERE v.producto_id = p.id AND (${SE_USO}))`,
  );
  let quedan = columna<number>(db, enPie).length;
  const traenA = agruparPor(contenedores(db, sql`TRUE`), (c) => c.trae);
  const retirados = new Set<number>();
  // What holds another came after it.
  for (const id of intactos.toReversed()) {
    if (traenA.get(id)?.some((c) => !retirados.has(c.id))) continue;
    activarProducto(db, id, false);
    retirados.add(id);
    quedan--;
  }
  return quedan;
}

/** Which sizes and codes it had. False, and nothing changes, when one that would go was used since. */
export function devolverVariantes(
  db: Base,
  id: number,
  foto: Campos,
  actual: FotoProducto | undefined,
): boolean {
  const { variantes, codigos } = foto as FotoProducto;
  if (JSON.stringify([variantes, codigos]) === JSON.stringify([actual?.variantes, actual?.codigos]))
    return true;
  const nuevas = sql`SELECT 1 FROM variantes v
    WHERE producto_id = ${id} AND activo = 1 AND id NOT IN ${conjunto(variantes.map((v) => v.id))} AND (${SE_USO})`;
  if (dato(db, nuevas)) return false;
  escribirVariantes(db, id, variantes);
  escribirCodigos(db, id, codigos);
  return true;
}

function precioDeLaFoto(foto: FotoProducto, hasta: string | null = null): PrecioEscrito {
  const { costo_centavos, precio_centavos, precio_actualizado } = foto;
  // The log of earlier versions lacks them.
  const { rebajado, costo_del_precio = costo_centavos } = foto;
  return {
    costo: numeroDe(costo_centavos),
    normal: numeroDe(precio_centavos),
    costoDelPrecio: numeroDe(costo_del_precio),
    ...(rebajado !== undefined && { rebajado: rebajado === 1 }),
    desde: precio_actualizado === null ? null : texto(precio_actualizado),
    hasta,
  };
}

function escribirVariantes(db: Base, id: number, variantes: readonly FotoVariante[]): void {
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`UPDATE variantes SET activo = 0, actualizado = ${ahora}
        WHERE producto_id = ${id} AND activo = 1 AND id NOT IN ${conjunto(variantes.map((v) => v.id))}`,
  );
  for (const v of variantes) {
    ejecutar(
      db,
      sql`UPDATE variantes
          SET talle = ${v.talle}, color = ${v.color}, precio_centavos = ${v.precio_centavos},
              activo = ${v.activo}, actualizado = ${ahora}
          WHERE id = ${v.id}`,
    );
  }
}

function escribirCodigos(db: Base, id: number, codigos: readonly FotoCodigo[]): void {
  ejecutar(
    db,
    sql`UPDATE codigos SET activo = 0
        WHERE activo = 1 AND variante_id IN (SELECT id FROM variantes WHERE producto_id = ${id})
          AND id NOT IN ${conjunto(codigos.map((c) => c.id))}`,
  );
  for (const c of codigos) {
    const portador = quienTieneElCodigo(db, c.codigo);
    if (portador && portador.productoId !== id) {
      throw new ErrorUsuario(
        `El código ${c.codigo} ahora lo usa otro {producto}.`,
        'Sacáselo a ese {producto} y volvé a intentar.',
      );
    }
    ejecutar(
      db,
      sql`UPDATE codigos SET variante_id = ${c.variante_id}, tipo = ${c.tipo}, activo = ${c.activo}
          WHERE id = ${c.id}`,
    );
  }
}

function escribirPreciosDeListas(db: Base, id: number, precios: FotoProducto['precios']): void {
  const listas = conjunto(precios.map((p) => p.lista_id));
  ejecutar(db, sql`DELETE FROM precios WHERE producto_id = ${id} AND lista_id NOT IN ${listas}`);
  for (const p of precios) guardarPrecioDeLista(db, id, p.lista_id, p.precio_centavos);
}

export function guardarPrecioDeLista(
  db: Base,
  productoId: number,
  listaId: number,
  centavos: number | null,
): void {
  if (centavos === null) {
    ejecutar(db, sql`DELETE FROM precios WHERE producto_id = ${productoId} AND lista_id = ${listaId}`);
    return;
  }
  ejecutar(
    db,
    sql`INSERT INTO precios (producto_id, lista_id, precio_centavos) VALUES (${productoId}, ${listaId}, ${centavos})
        ON CONFLICT (producto_id, lista_id) DO UPDATE SET precio_centavos = excluded.precio_centavos`,
  );
}
