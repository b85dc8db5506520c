import { redondear } from '#shared/formato.ts';
import { etiquetaVariante, ordenarColores, ordenarTalles, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, fila, filas, sql } from '../../../db/sql.ts';
import { fotoPrincipal, urlAdjunto } from '../../archivos/adjuntos.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import type { Codigo } from '../codigos.ts';
import { type LoteQueQueda, lotesDelProducto, proximosVencimientos } from '../vencimientos.ts';
import { type DetalleKit, detalleKit } from './kit.ts';
import type { PrecioPorTipo } from './porTipo.ts';
import { type DetalleRollo, detalleRollo } from './rollo.ts';

/** A product as the lists show it. */
export interface ResumenProducto {
  id: number;
  nombre: string;
  marca: string | null;
  categoria: string | null;
  categoriaId: number | null;
  proveedor: string | null;
  unidad: Unidad;
  costoCentavos: number;
  precioCentavos: number;
  stockMinimo: number;
  /** Of all its active variants. */
  stock: number;
  codigo: string | null;
  /** Of what may still be on the shelf. */
  proximoVencimiento: string | null;
  cantidadVariantes: number;
  /** Only with more than one variant. */
  tallesConStock?: string[];
  coloresConStock?: string[];
  /** The price changed after its label was printed. */
  etiquetaDesactualizada: boolean;
  controlaStock: boolean;
  activo: boolean;
  /** A link to the thumbnail. */
  foto: string | null;
  /** Made at the till in a hurry. */
  paraCompletar?: true;
  /** Only among those that earn little. */
  menorPorTipo?: PrecioPorTipo | undefined;
}

export interface FilaResumen {
  id: number;
  nombre: string;
  marca: string | null;
  categoria_id: number | null;
  categoria: string | null;
  proveedor: string | null;
  unidad: string;
  costo_centavos: number;
  precio_centavos: number;
  stock_minimo: number;
  controla_stock: 0 | 1;
  activo: 0 | 1;
  precio_actualizado: string | null;
  etiqueta_impresa: string | null;
  creado: string;
  para_completar: 0 | 1;
  stock: number;
  cant_variantes: number;
  talles_hay: string | null;
  colores_hay: string | null;
  codigo: string | null;
  foto_id: number | null;
}

/** The stock of a product `p`, all its active variants together. */
export const STOCK = sql`
  (SELECT ROUND(COALESCE(SUM(stock), 0), 3) FROM variantes WHERE producto_id = p.id AND activo = 1)`;

/**
 * That a product `p` is active, for a whole catalogue by category. The + keeps SQLite from the index by `activo` and
 * leads it to the one by category, which holds the names as they are ordered: working them out takes twice as long.
 */
export const ACTIVO_POR_CATEGORIA = sql`+p.activo = 1`;

/** The first code of a product `p`. */
export const PRIMER_CODIGO = sql`
  (SELECT cod.codigo FROM variantes v JOIN codigos cod ON cod.variante_id = v.id AND cod.activo = 1
   WHERE v.producto_id = p.id ORDER BY cod.id LIMIT 1)`;

/** One row per product `p`; whoever uses it says which. */
export const SELECT_RESUMEN = sql`
  SELECT p.id, p.nombre, p.marca, p.categoria_id, c.nombre AS categoria, pr.nombre AS proveedor, p.unidad,
         p.costo_centavos, p.precio_centavos, p.stock_minimo, p.controla_stock, p.activo, p.precio_actualizado,
         p.etiqueta_impresa, p.creado, p.para_completar,
         ${STOCK} AS stock,
         (SELECT COUNT(*) FROM variantes WHERE producto_id = p.id AND activo = 1) AS cant_variantes,
         (SELECT GROUP_CONCAT(talle, '|') FROM (
            SELECT DISTINCT talle FROM variantes
            WHERE producto_id = p.id AND activo = 1 AND stock > 0 AND talle <> '')) AS talles_hay,
         (SELECT GROUP_CONCAT(color, '|') FROM (
            SELECT DISTINCT color FROM variantes
            WHERE producto_id = p.id AND activo = 1 AND stock > 0 AND color <> '')) AS colores_hay,
         ${PRIMER_CODIGO} AS codigo,
         ${fotoPrincipal('producto', sql`p.id`)} AS foto_id
  FROM productos p
  LEFT JOIN categorias c ON c.id = p.categoria_id
  LEFT JOIN proveedores pr ON pr.id = p.proveedor_id`;

function aResumen(p: FilaResumen, proximoVencimiento: string | null = null): ResumenProducto {
  const variasVariantes = p.cant_variantes > 1;
  return {
    id: p.id,
    nombre: p.nombre,
    marca: p.marca,
    categoria: p.categoria,
    categoriaId: p.categoria_id,
    proveedor: p.proveedor,
    unidad: unidadDe(p.unidad),
    costoCentavos: p.costo_centavos,
    precioCentavos: p.precio_centavos,
    stockMinimo: p.stock_minimo,
    stock: redondear(p.stock),
    codigo: p.codigo,
    proximoVencimiento,
    cantidadVariantes: p.cant_variantes,
    ...(variasVariantes && {
      tallesConStock: ordenarTalles(p.talles_hay?.split('|') ?? []),
      coloresConStock: ordenarColores(p.colores_hay?.split('|') ?? []),
    }),
    etiquetaDesactualizada: p.etiqueta_impresa !== null && (p.precio_actualizado ?? '') > p.etiqueta_impresa,
    controlaStock: p.controla_stock === 1,
    activo: p.activo === 1,
    foto: p.foto_id === null ? null : urlAdjunto(p.foto_id, true),
    ...(p.para_completar && { paraCompletar: true as const }),
  };
}

/** Everything the shop knows about a product. */
export interface FichaProducto extends ResumenProducto {
  fotoGrande: string | null;
  proveedorId: number | null;
  ivaAlicuota: number;
  notas: string | null;
  actualizado: string;
  controlaVencimiento: boolean;
  teclaRapida: boolean;
  atributos: Campos;
  variantes: {
    id: number;
    talle: string | null;
    color: string | null;
    stock: number;
    /** Its own price, in place of the product's. */
    precioCentavos: number | null;
    activo: boolean;
    codigos: Codigo[];
  }[];
  lotes: LoteQueQueda[];
  /** From list id to centavos. */
  precios: Record<number, number>;
  pack: { varianteId: number; cantidad: number; nombre: string; stock: number } | null;
  suelto: { varianteId: number; cantidad: number; nombre: string; bolsasEnStock: number } | null;
  kit: DetalleKit | null;
  rollo: DetalleRollo | null;
}

/** Also of a product that was switched off. */
export function obtenerProducto(db: Base, id: number): FichaProducto {
  const producto = fila<FilaResumen & ColumnasFicha>(
    db,
    sql`SELECT resumen.*, p.proveedor_id, p.iva_alicuota, p.notas, p.actualizado, p.controla_vencimiento,
               p.tecla_rapida, p.atributos, p.pack_variante_id, p.pack_cantidad, p.suelto_de_variante_id,
               p.suelto_cantidad
        FROM (${SELECT_RESUMEN} WHERE p.id = ${id}) resumen JOIN productos p ON p.id = resumen.id`,
  );
  if (!producto) throw noEncontrado('ese {producto}');

  const variantes = leerVariantes(db, id);
  const lotes = lotesDelProducto(db, id);
  const contenido = varianteConStock(db, producto.pack_variante_id);
  const bolsa = varianteConStock(db, producto.suelto_de_variante_id);
  return {
    ...aResumen(producto, lotes.find((lote) => lote.queda > 0)?.vencimiento),
    fotoGrande: producto.foto_id === null ? null : urlAdjunto(producto.foto_id),
    proveedorId: producto.proveedor_id,
    ivaAlicuota: producto.iva_alicuota,
    notas: producto.notas,
    actualizado: producto.actualizado,
    controlaVencimiento: producto.controla_vencimiento === 1,
    teclaRapida: producto.tecla_rapida === 1,
    atributos: campos(leerJson(producto.atributos)),
    variantes,
    lotes,
    precios: leerPrecios(db, id),
    pack: contenido && {
      varianteId: contenido.id,
      cantidad: producto.pack_cantidad ?? 1,
      nombre: contenido.etiqueta,
      stock: contenido.stock,
    },
    suelto: bolsa && {
      varianteId: bolsa.id,
      cantidad: producto.suelto_cantidad ?? 1,
      nombre: bolsa.etiqueta,
      bolsasEnStock: bolsa.stock,
    },
    kit: detalleKit(db, id),
    rollo: detalleRollo(db, id),
  };
}

interface ColumnasFicha {
  proveedor_id: number | null;
  iva_alicuota: number;
  notas: string | null;
  actualizado: string;
  controla_vencimiento: 0 | 1;
  tecla_rapida: 0 | 1;
  atributos: string;
  pack_variante_id: number | null;
  pack_cantidad: number | null;
  suelto_de_variante_id: number | null;
  suelto_cantidad: number | null;
}

function leerVariantes(db: Base, productoId: number): FichaProducto['variantes'] {
  const deLaVariante = new Map<number, Codigo[]>();
  for (const { varianteId, ...codigo } of filas<Codigo & { varianteId: number }>(
    db,
    sql`SELECT c.variante_id AS varianteId, c.codigo, c.tipo
        FROM variantes v JOIN codigos c ON c.variante_id = v.id AND c.activo = 1
        WHERE v.producto_id = ${productoId} ORDER BY c.id`,
  )) {
    deLaVariante.set(varianteId, [...(deLaVariante.get(varianteId) ?? []), codigo]);
  }
  return filas<{
    id: number;
    talle: string | null;
    color: string | null;
    stock: number;
    precioCentavos: number | null;
  }>(
    db,
    sql`SELECT id, talle, color, stock, precio_centavos AS precioCentavos
        FROM variantes WHERE producto_id = ${productoId} AND activo = 1 ORDER BY id`,
  ).map((v) => ({ ...v, stock: redondear(v.stock), activo: true, codigos: deLaVariante.get(v.id) ?? [] }));
}

function leerPrecios(db: Base, productoId: number): Record<number, number> {
  const precios = filas<{ lista_id: number; precio_centavos: number }>(
    db,
    sql`SELECT lista_id, precio_centavos FROM precios WHERE producto_id = ${productoId} ORDER BY lista_id`,
  );
  return Object.fromEntries(precios.map((p) => [p.lista_id, p.precio_centavos]));
}

function varianteConStock(db: Base, id: number | null) {
  const variante = fila<{
    id: number;
    producto: string;
    talle: string | null;
    color: string | null;
    stock: number;
  }>(
    db,
    sql`SELECT v.id, p.nombre AS producto, v.talle, v.color, v.stock
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${id}`,
  );
  if (!variante) return null;
  const { producto, talle, color, stock } = variante;
  return { id: variante.id, etiqueta: etiquetaVariante(producto, talle, color), stock: redondear(stock) };
}

/** Products `ids` in that order, as the lists show them. */
export function leerResumenes(db: Base, ids: readonly number[]): ResumenProducto[] {
  const vencen = proximosVencimientos(db, ids);
  const porId = new Map(
    filas<FilaResumen>(db, sql`${SELECT_RESUMEN} WHERE p.id IN ${conjunto(ids)}`).map((p) => [
      p.id,
      aResumen(p, vencen.get(p.id)),
    ]),
  );
  return ids.flatMap((id) => porId.get(id) ?? []);
}
