import { precioSugeridoPorCosto } from '#shared/compras.ts';
import { cuantos, segunCuantos } from '#shared/formato.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { esCostoDudoso } from '#shared/listas.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, columna, conjunto, ejecutar, filas, sql, transaccion } from '../../../db/sql.ts';
import { conLosQueSiguen, costosPropios } from '../../catalogo/productos/costos.ts';
import { menorPrecioPorTipo, type PrecioPorTipo } from '../../catalogo/productos/porTipo.ts';
import {
  type ConPrecios,
  cambiarPrecios,
  deshacerPrecios,
  type PrecioNuevo,
  SUS_PRECIOS,
} from '../../catalogo/productos/precios.ts';
import { redondeoDelComercio } from '../../catalogo/redondeo.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { campos, enteroDe, idDe, listaDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deCorrido, recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import { darProveedor, quitarProveedor, SU_PROVEEDOR } from '../aQuienSeCompra.ts';
import { proveedorValido } from '../importacionCompras/analisis.ts';
import { COSTO_UNITARIO, listaImportada, listaVigente } from './tablas.ts';

/** How a list would move the shop's costs and prices, and taking those that somebody chose. */

export interface CambioDeCosto {
  productoId: number;
  nombre: string;
  costoActualCentavos: number;
  costoNuevoCentavos: number;
  precioActualCentavos: number;
  /** What it cost when that was decided. */
  costoDelPrecioCentavos: number;
  /** The supplier's price for the public, or else the one that keeps the profit that was decided. */
  precioSugeridoCentavos: number;
  precioListaCentavos: number | null;
  /** It stays as it is, also below the new cost. */
  menorPorTipo: PrecioPorTipo | undefined;
  /** It is bought from this supplier, or from nobody in particular. */
  esSuProveedor: boolean;
  dudoso: boolean;
}

export function* cambiosDeCosto(db: Base, proveedorId: number): Trabajo<CambioDeCosto[]> {
  const { cambian } = yield* cotizar(db, listaVigente(db, proveedorId) ?? 0);
  const porId = new Map(cambian.map((producto) => [producto.productoId, producto]));
  yield;
  // The index has them in order already.
  const enOrden = columna<number>(
    db,
    sql`SELECT id FROM productos WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
  const redondeo = redondeoDelComercio(db);
  const menores = menorPrecioPorTipo(db, [...porId.keys()]);
  const cambios: CambioDeCosto[] = [];
  for (const id of enOrden) {
    const producto = porId.get(id);
    if (producto) {
      cambios.push({ ...aCambio(producto, proveedorId, redondeo), menorPorTipo: menores.get(id) });
    }
    yield;
  }
  return cambios;
}

export function* cuantosCambios(db: Base, listaId: number): Trabajo<{ unidos: number; aRevisar: number }> {
  const { unidos, cambian } = yield* cotizar(db, listaId);
  return { unidos, aRevisar: cambian.length };
}

/** `elegidos` is [{productoId, costo (true takes the list's), precioCentavos}]. Gives how many of each changed. */
export function aplicarLista(
  db: Base,
  proveedorId: number,
  elegidos: unknown,
  autorId: number,
): { costos: number; precios: number } {
  return transaccion(db, () => {
    const { nombre } = proveedorValido(db, proveedorId);
    const listaId = listaImportada(db, proveedorId);
    const { cambian, propios } = deCorrido(cotizar(db, listaId));
    const nuevos = leerElegidos(elegidos, cambian);
    if (nuevos.size === 0) throw new ErrorUsuario('No elegiste nada para actualizar.');
    const suyos = cambian.filter((p) => !p.sigue && nuevos.has(p.productoId)).map((p) => p.productoId);
    const proveedorDado = darProveedor(db, proveedorId, suyos);
    for (const [id, costo] of propios) nuevos.set(id, { costo, ...nuevos.get(id) });

    const { antes, despues, costos, preciosDeVenta } = cambiarPrecios(db, nuevos);
    const ahora = new Date().toISOString();
    ejecutar(db, sql`UPDATE proveedor_listas SET aplicada = ${ahora} WHERE id = ${listaId}`);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'lista_aplicada',
      entidadId: listaId,
      descripcion: `Aplicó la lista de ${nombre}: ${cuantos(costos, 'costo')} y ${preciosDeVenta} ${segunCuantos(preciosDeVenta, 'precio')} de venta`,
      antes: { precios: antes, proveedorDado },
      despues: { precios: despues },
    });
    return { costos, precios: preciosDeVenta };
  });
}

export const deshacerListaAplicada: Deshacedor = (db, cambio) => {
  ejecutar(db, sql`UPDATE proveedor_listas SET aplicada = NULL WHERE id = ${cambio.entidadId}`);
  quitarProveedor(db, campos(cambio.antes).proveedorDado);
  return deshacerPrecios(db, cambio);
};

// --- What the list says of each product ----------------------------------------------------------

interface Cotizado extends ConPrecios {
  productoId: number;
  nombre: string;
  proveedorId: number | null;
  /** For one of the shop's units, the lowest among its rows; 0 when none has it. */
  costoLista: number;
  precioLista: number;
  /** It is made of what changes, and its cost with it. */
  sigue?: true;
}

interface Cotizacion {
  unidos: number;
  cambian: Cotizado[];
  /** What packs and loose goods that the list names cost until now: it says what they will. */
  propios: ReadonlyMap<number, number>;
}

/** Until somebody said how many of them make a kilo. */
const ES_DE_OTRA_COSA = sql`(i.por_kilo AND i.multiplicador = 1 AND p.unidad <> 'kg')`;

function* cotizar(db: Base, listaId: number): Trabajo<Cotizacion> {
  const productos = new Map<number, Cotizado>();
  let unidos = 0;
  yield* recorrer(
    (ultimo, cuantas) =>
      // A kit costs what its parts cost, whatever a list asks for the whole, and a piece isn't a kilo.
      filas<Cotizado & { id: number; activo: 0 | 1 }>(
        db,
        sql`SELECT i.id, p.id AS productoId, p.nombre, ${SU_PROVEEDOR} AS proveedorId, p.activo, ${SUS_PRECIOS},
                   IIF(p.es_kit OR ${ES_DE_OTRA_COSA}, 0, ${COSTO_UNITARIO}) AS costoLista,
                   IIF(${ES_DE_OTRA_COSA}, 0, ROUND(COALESCE(i.sugerido_centavos, 0) / i.multiplicador)) AS precioLista
            FROM proveedor_lista_items i
            CROSS JOIN variantes v ON v.id = i.variante_id CROSS JOIN productos p ON p.id = v.producto_id
            WHERE i.lista_id = ${listaId} AND i.id > ${ultimo} ORDER BY i.id LIMIT ${cuantas}`,
      ),
    (renglon) => {
      unidos++;
      if (!renglon.activo) return;
      const otro = productos.get(renglon.productoId);
      renglon.costoLista = menorPrecio(renglon.costoLista, otro?.costoLista);
      renglon.precioLista = menorPrecio(renglon.precioLista, otro?.precioLista);
      productos.set(renglon.productoId, renglon);
    },
  );
  const cambian = [...productos.values()].filter(
    (p) => (p.costoLista || p.costo) !== p.costo || (p.precioLista || p.precio) !== p.precio,
  );
  const propios = costosPropios(
    db,
    [...productos.values()].flatMap((p) => (p.costoLista ? p.productoId : [])),
  );
  return { unidos, cambian: [...cambian, ...losQueSiguen(db, productos, cambian, propios)], propios };
}

/** A kit or a pack goes on at its price while what is inside gets dearer, unless somebody sees it here. */
function losQueSiguen(
  db: Base,
  enLista: ReadonlyMap<number, Cotizado>,
  cambian: readonly Cotizado[],
  propios: ReadonlyMap<number, number>,
): Cotizado[] {
  const seguros = cambian.filter(
    (p) => p.costoLista && p.costoLista !== p.costo && !esCostoDudoso(p.costo, p.costoLista),
  );
  const nuevos = seguros.map((p) => [p.productoId, p.costoLista] as const);
  const costos = siguiendoA(db, new Map([...propios, ...nuevos]));
  const otros = [...costos.keys()].filter((id) => !enLista.has(id));
  return filas<Cotizado>(
    db,
    sql`SELECT p.id AS productoId, p.nombre, ${SU_PROVEEDOR} AS proveedorId, ${SUS_PRECIOS}, 0 AS precioLista
        FROM productos p WHERE p.id IN ${conjunto(otros)} AND p.activo = 1`,
  ).map((p) => ({ ...p, costoLista: costos.get(p.productoId) ?? 0, sigue: true }));
}

/** Where one would cost too much, the list is looked at without them: whoever takes its costs is told. */
function siguiendoA(db: Base, dados: ReadonlyMap<number, number>): ReadonlyMap<number, number> {
  try {
    return conLosQueSiguen(db, dados, 'cambio');
  } catch (error) {
    if (error instanceof ErrorUsuario) return dados;
    throw error;
  }
}

function menorPrecio(nuevo: number, anterior = 0): number {
  if (!(nuevo > 0 && nuevo <= PRECIO_MAXIMO)) return anterior;
  return Math.min(nuevo, anterior || nuevo);
}

function aCambio(
  producto: Cotizado,
  proveedorId: number,
  redondeo: Redondeo,
): Omit<CambioDeCosto, 'menorPorTipo'> {
  const { productoId, nombre, costo, precio, costoDelPrecio, precioLista } = producto;
  const nuevo = producto.costoLista || costo;
  return {
    productoId,
    nombre,
    costoActualCentavos: costo,
    costoNuevoCentavos: nuevo,
    precioActualCentavos: precio,
    costoDelPrecioCentavos: costoDelPrecio,
    precioSugeridoCentavos: precioLista || precioSugeridoPorCosto(costoDelPrecio, precio, nuevo, redondeo),
    precioListaCentavos: precioLista || null,
    esSuProveedor: (producto.proveedorId ?? proveedorId) === proveedorId,
    dudoso: esCostoDudoso(costo, nuevo),
  };
}

/** Those that change something; of a product named twice, the last entry. */
function leerElegidos(elegidos: unknown, cambian: readonly Cotizado[]): Map<number, PrecioNuevo> {
  const porProducto = new Map(listaDe(elegidos).map((entrada) => [idDe(entrada.productoId), entrada]));
  const nuevos = new Map<number, PrecioNuevo>();
  for (const producto of cambian) {
    const entrada = porProducto.get(producto.productoId);
    if (!entrada) continue;
    const toma = entrada.costo === true && !producto.sigue && producto.costoLista > 0;
    const precio = enteroDe(entrada.precioCentavos ?? producto.precio);
    if (!(precio > 0 && precio <= PRECIO_MAXIMO)) {
      throw new ErrorUsuario(`Revisá el precio de ${producto.nombre}.`);
    }
    const cambiaCosto = toma && producto.costoLista !== producto.costo;
    if (!cambiaCosto && precio === producto.precio) continue;
    nuevos.set(producto.productoId, { precio, ...(toma && { costo: producto.costoLista }) });
  }
  return nuevos;
}
