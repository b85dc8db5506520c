import { haceDias, redondear } from '#shared/formato.ts';
import { TECLAS_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { fotoPrincipal, urlAdjunto } from '../archivos/adjuntos.ts';
import { leerTeclas, ponerTeclas } from '../catalogo/productos/teclas.ts';
import { PRECIO } from '../catalogo/variantes.ts';
import { vendidoPorVariante } from '../catalogo/vendido.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos, diasPedidos, idsDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';

/** What the till has at hand: quick keys, held sales and how the day goes. */

// --- Quick keys ----------------------------------------------------------------------------------

export interface Tecla {
  productoId: number;
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  precioCentavos: number;
  foto: string | null;
}

/** A variant that isn't sold any more keeps its place for when it comes back. */
export function teclasRapidas(db: Base): Tecla[] {
  return leerArticulos(db, leerTeclas(db)).map(({ fotoId, ...articulo }) => ({
    ...articulo,
    foto: fotoId === null ? null : urlAdjunto(fotoId, true),
  }));
}

export function guardarTeclas(db: Base, variantes: unknown, autorId: number): Tecla[] {
  const ids = [...new Set(idsDe(variantes))].slice(0, TECLAS_MAXIMO);
  return transaccion(db, () => {
    if (leerArticulos(db, ids).length < ids.length) throw noEncontrado('uno de los artículos');
    const antes = { ids: leerTeclas(db) };
    ponerTeclas(db, ids);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'teclas_rapidas',
      descripcion: `Cambió las teclas rápidas de la caja (${ids.length})`,
      antes,
    });
    return teclasRapidas(db);
  });
}

export const deshacerTeclas: Deshacedor = (db, { antes }) => {
  const { ids } = campos(antes);
  ponerTeclas(db, Array.isArray(ids) ? ids : []);
  return undefined;
};

export interface MasVendido extends Tecla {
  cantidad: number;
}

/** To fill the quick keys with. */
export async function masVendidos(db: Base, dias: unknown, limite: number): Promise<MasVendido[]> {
  const desde = haceDias(diasPedidos(dias, 30, 90));
  const ventas = Array.from(await vendidoPorVariante(db, desde, sql`i.cantidad > 0`), ([id, cantidad]) => ({
    id,
    cantidad: redondear(cantidad),
  }));
  const primeras = ventas.sort((a, b) => b.cantidad - a.cantidad || a.id - b.id).slice(0, limite * 2);
  const vendidas = new Map(primeras.map((v) => [v.id, v.cantidad]));
  return leerArticulos(db, [...vendidas.keys()])
    .slice(0, limite)
    .map(({ fotoId: _, ...articulo }) => ({
      ...articulo,
      foto: null,
      cantidad: vendidas.get(articulo.varianteId) ?? 0,
    }));
}

/** The variants that are on sale, in the order given. */
function leerArticulos(
  db: Base,
  varianteIds: readonly number[],
): (Omit<Tecla, 'foto'> & { fotoId: number | null })[] {
  return filas<{
    productoId: number;
    varianteId: number;
    producto: string;
    talle: string | null;
    color: string | null;
    unidad: string;
    precioCentavos: number;
    fotoId: number | null;
  }>(
    db,
    sql`SELECT p.id AS productoId, v.id AS varianteId, p.nombre AS producto, v.talle, v.color, p.unidad,
               ${PRECIO} AS precioCentavos,
               ${fotoPrincipal('producto', sql`p.id`)} AS fotoId
        FROM json_each(${JSON.stringify(varianteIds)}) pedida
        JOIN variantes v ON v.id = pedida.value JOIN productos p ON p.id = v.producto_id
        WHERE v.activo = 1 AND p.activo = 1 ORDER BY pedida.key`,
  ).map(({ producto, talle, color, ...articulo }) => ({
    ...articulo,
    nombre: etiquetaVariante(producto, talle, color),
    unidad: unidadDe(articulo.unidad),
  }));
}

// --- Held sales ----------------------------------------------------------------------------------

const ESPERA_MAXIMO = 200_000;
/** Far from where writing JSON runs out of stack: a sale that barely got in would break the list of all. */
const ESPERA_NIVELES = 500;

/** Puts a sale aside as the screen has it. Any PC of the shop may take it back. */
export function guardarEspera(db: Base, nombre: unknown, datos: unknown, usuarioId: number): number {
  const json = ventaComoJson(datos);
  if (!json) throw new ErrorUsuario('La venta es demasiado grande para dejarla en espera.');
  return ejecutar(
    db,
    sql`INSERT INTO ventas_espera (nombre, datos, creado, usuario_id)
        VALUES (${textoOpcional(nombre, 40) ?? 'Venta en espera'}, ${json},
                ${new Date().toISOString()}, ${usuarioId})`,
  ).id;
}

/** A sale as a screen has it, to be stored. Nothing if it is too big. */
export function ventaComoJson(datos: unknown): string | undefined {
  const json = cabeEnNiveles(datos, ESPERA_NIVELES) && JSON.stringify(datos ?? {});
  return json && json.length <= ESPERA_MAXIMO ? json : undefined;
}

function cabeEnNiveles(valor: unknown, niveles: number): boolean {
  if (typeof valor !== 'object' || valor === null) return true;
  return niveles > 0 && Object.values(valor).every((parte) => cabeEnNiveles(parte, niveles - 1));
}

export interface VentaEnEspera {
  id: number;
  nombre: string;
  creado: string;
  datos: unknown;
}

export function listarEspera(db: Base): VentaEnEspera[] {
  return filas<VentaEnEspera & { datos: string }>(
    db,
    sql`SELECT id, nombre, creado, datos FROM ventas_espera ORDER BY id`,
  ).map((v) => ({ ...v, datos: leerJson(v.datos) }));
}

/** Once: whoever takes it first has it. */
export function retomarEspera(db: Base, id: number): unknown {
  const espera = fila<{ datos: string }>(db, sql`DELETE FROM ventas_espera WHERE id = ${id} RETURNING datos`);
  if (!espera) throw noEncontrado('esa venta en espera');
  return leerJson(espera.datos);
}

// --- The day -------------------------------------------------------------------------------------

/** Today's sales. What went back to customers counts against them. */
export function resumenDia(db: Base): { ventas: number; totalCentavos: number } {
  const medianoche = new Date();
  medianoche.setHours(0, 0, 0, 0);
  const resumen = fila<{ ventas: number; totalCentavos: number }>(
    db,
    sql`SELECT COUNT(*) AS ventas, COALESCE(SUM(total_centavos + recargo_centavos), 0) AS totalCentavos
        FROM ventas WHERE fecha >= ${medianoche.toISOString()} AND estado = 'cerrada'`,
  );
  return resumen ?? { ventas: 0, totalCentavos: 0 };
}
