import { haceDias, redondear } from '#shared/formato.ts';
import { TECLAS_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  columna,
  dato,
  ejecutar,
  fila,
  filas,
  insertar,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { fotoPrincipal, urlAdjunto } from '../archivos/adjuntos.ts';
import { leerTeclas, ponerTeclas } from '../catalogo/productos/teclas.ts';
import { PRECIO } from '../catalogo/variantes.ts';
import { vendidoPorVariante } from '../catalogo/vendido.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, diasPedidos, idsDe, textoONulo, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { puestoActual } from '../nucleo/peticion.ts';
import { vecinosDe } from './vecinos.ts';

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
    if (leerArticulos(db, ids).length < ids.length) throw noEncontrado('uno de los {productos}');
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

/** How a sale that a screen puts aside is kept. */
export interface EsperaParaGuardar {
  nombre: string;
  /** JSON. */
  datos: string;
  creado: string;
  usuarioId: number | null;
}

export function leerEspera({ nombre, datos }: Campos, usuarioId: number | null): EsperaParaGuardar {
  const json = ventaComoJson(datos);
  if (!json) throw new ErrorUsuario('La venta es demasiado grande para dejarla en espera.');
  const creado = new Date().toISOString();
  return { nombre: textoOpcional(nombre, 40) ?? 'Venta en espera', datos: json, creado, usuarioId };
}

/**
 * Any PC of the shop may take it back. A connected register names its own (`idLocal`), so that one sent twice is kept
 * once, also if somebody took it in between.
 */
export function guardarEspera(db: Base, espera: EsperaParaGuardar, idLocal?: string): number {
  const puesto = puestoActual();
  const suya = sql`SELECT id FROM ventas_espera WHERE puesto_id = ${puesto} AND id_local = ${idLocal ?? null}`;
  return transaccion(
    db,
    () =>
      dato<number>(db, suya) ??
      insertar(db, 'ventas_espera', {
        nombre: espera.nombre,
        datos: espera.datos,
        creado: espera.creado,
        usuario_id: espera.usuarioId,
        puesto_id: puesto,
        id_local: idLocal ?? null,
        borrador: textoONulo(campos(leerJson(espera.datos)).id),
      }),
  );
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
  /** The register that put it aside, while it can't be reached: it may have taken it back. */
  cajaSinConexion?: string;
}

/** A connected register looks at its line every 5 seconds, and takes its sales back by itself as soon as that is cut. */
const CALLADA_MS = 15_000;

/** When each was last heard, by a clock that nobody sets. What is written down of it comes too late for this. */
const oidas = new WeakMap<Base, Map<number, number>>();

export function notarCajaOida(db: Base, puestoId: number): void {
  const suyas = oidas.get(db) ?? new Map<number, number>();
  oidas.set(db, suyas.set(puestoId, performance.now()));
}

export function olvidarCajasOidas(db: Base): void {
  oidas.delete(db);
}

function estaCallada(db: Base, puestoId: number): boolean {
  const oida = oidas.get(db)?.get(puestoId);
  return oida === undefined || performance.now() - oida > CALLADA_MS;
}

export function listarEspera(db: Base): VentaEnEspera[] {
  return filas<VentaEnEspera & { datos: string; puestoId: number | null; caja: string | null }>(
    db,
    sql`SELECT e.id, e.nombre, e.creado, e.datos, p.id AS puestoId, p.nombre AS caja
        FROM ventas_espera e LEFT JOIN puestos p ON p.id = e.puesto_id AND p.activo = 1
        WHERE e.retomada IS NULL ORDER BY e.id`,
  ).map(({ puestoId, caja, ...v }) => ({
    ...v,
    datos: leerJson(v.datos),
    ...(puestoId !== null && caja && estaCallada(db, puestoId) && { cajaSinConexion: caja }),
  }));
}

/** Once: whoever takes it first has it, with what was paid for it. */
export function retomarEspera(db: Base, id: number): unknown {
  return transaccion(db, () => {
    const datos = dato<string>(
      db,
      sql`SELECT datos FROM ventas_espera WHERE id = ${id} AND retomada IS NULL`,
    );
    if (datos === undefined) throw noEncontrado('esa venta en espera');
    vecinosDe(db).mercadoPago.pasarCobrosMp(db, columna(db, sql`${COBROS_EN_ESPERA} AND e.id = ${id}`));
    actualizar(db, 'ventas_espera', id, { retomada: new Date().toISOString(), datos: '' });
    return leerJson(datos);
  });
}

/** The charges that paid a part of the sales on hold. */
export const COBROS_EN_ESPERA = sql`
  SELECT json_extract(e.datos, pago.fullkey || '.mercadoPago.cobroId') AS cobroId
  FROM ventas_espera e, json_each(iif(json_valid(e.datos), e.datos, '{}'), '$.pagos') pago
  WHERE e.retomada IS NULL AND cobroId IS NOT NULL`;

interface Cobrada {
  numero: number;
  totalCentavos: number;
  /** Null at the main PC. */
  caja: string | null;
}

/** What a sale that was on hold has been charged as, if another till had taken it back too. */
export function yaCobrada(db: Base, borrador: string): Cobrada | undefined {
  return fila<Cobrada>(
    db,
    sql`SELECT v.numero, v.total_centavos + v.recargo_centavos AS totalCentavos, p.nombre AS caja
        FROM ventas_espera e
        JOIN ventas v ON v.id = e.venta_id AND v.estado = 'cerrada'
        JOIN cajas c ON c.id = v.caja_id LEFT JOIN puestos p ON p.id = c.puesto_id
        WHERE e.borrador = ${borrador} LIMIT 1`,
  );
}

/** Also where another till has put it on hold again. */
export function marcarCobrada(db: Base, borrador: string, ventaId: number): void {
  ejecutar(
    db,
    sql`UPDATE ventas_espera
        SET venta_id = ${ventaId}, datos = '', retomada = COALESCE(retomada, ${new Date().toISOString()})
        WHERE borrador = ${borrador}`,
  );
}

/** Of those that this register put aside. */
export function siguenEnEspera(db: Base, puestoId: number): number[] {
  return columna(db, sql`SELECT id FROM ventas_espera WHERE puesto_id = ${puestoId} AND retomada IS NULL`);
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
