/** Keeps the stock and the price of every linked listing as the shop has them. */

import { redondear, texto } from '#shared/formato.ts';
import { type ConfigTiendas, precioEnTienda, stockEnTienda, type Tienda } from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, ejecutar, filas, sql, transaccion } from '../../../db/sql.ts';
import { PRECIO } from '../../catalogo/variantes.ts';
import { comprometido } from '../../distribucion/pedidos/comprometido.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { enTurnos, type Trabajo } from '../../nucleo/trabajo.ts';
import { FalloDeTercero } from '../terceros.ts';
import { guardarAjustes, leerAjustes, tiendasConectadas } from './ajustes.ts';
import { anotarProblema, type IdsDePublicacion, idsDePublicacion, pedir, puedeTrabajar } from './cliente.ts';

export interface Sincronizacion {
  /** How many listings the stores accepted. */
  mandados: number;
  problema?: string;
}

const POR_LOTE = 200;

/** Sends what changed or, forced, everything. It never fails: a failure ends it, and the next one starts over. */
export const sincronizarTiendas = deAUna(async (db, forzar): Promise<Sincronizacion> => {
  try {
    if (!puedeTrabajar(db)) return { mandados: 0 };
    let mandados = 0;
    for (const tienda of tiendasConectadas(db)) {
      const cambios = await enTurnos(db, buscarCambios(db, tienda, forzar));
      for (let i = 0; i < cambios.length; i += POR_LOTE)
        mandados += await mandar(db, tienda, cambios.slice(i, i + POR_LOTE));
    }
    guardarAjustes(db, { ultimaSincronizacion: new Date().toISOString() });
    return { mandados };
  } catch (error) {
    return {
      mandados: 0,
      problema: anotarProblema('No se pudo mandar el stock a las tiendas online', error),
    };
  }
});

export function sincronizarDeFondo(db: Base): void {
  void sincronizarTiendas(db);
}

interface Cambio extends IdsDePublicacion {
  id: number;
  stock: number | undefined;
  precioCentavos: number | undefined;
}

interface Vinculada extends IdsDePublicacion {
  id: number;
  varianteId: number;
  ultimoStock: number | null;
  ultimoPrecio: number | null;
}

function* buscarCambios(db: Base, tienda: Tienda, forzar: boolean): Trabajo<Cambio[]> {
  const publicaciones = filas<Vinculada>(
    db,
    sql`SELECT id, ext_producto AS extProducto, ext_variante AS extVariante, variante_id AS varianteId,
               ultimo_stock AS ultimoStock, ultimo_precio AS ultimoPrecio
        FROM tienda_publicaciones WHERE +tienda = ${tienda} AND activo = 1 AND variante_id IS NOT NULL ORDER BY id`,
  );
  if (publicaciones.length === 0) return [];
  yield;
  const calculado = calcular(db, publicaciones, leerAjustes(db).config, tienda);
  yield;
  return publicaciones.flatMap(({ id, extProducto, extVariante, varianteId, ultimoStock, ultimoPrecio }) => {
    const { stock, precio = 0 } = calculado.get(varianteId) ?? {};
    const cambio = {
      stock: forzar || stock !== ultimoStock ? stock : undefined,
      precioCentavos: precio > 0 && (forzar || precio !== ultimoPrecio) ? precio : undefined,
    };
    const igual = cambio.stock === undefined && cambio.precioCentavos === undefined;
    return igual ? [] : { id, extProducto, extVariante, ...cambio };
  });
}

/** A refused listing keeps its last values, and so goes again each time. */
async function mandar(db: Base, tienda: Tienda, lote: readonly Cambio[]): Promise<number> {
  const salio = new Date().toISOString();
  const resultados = await pedir(db, `/${tienda}/actualizar`, {
    metodo: 'POST',
    datos: { items: lote.map(({ id: _, ...item }) => item) },
    segundos: 120,
    leer: leerResultados,
  }).catch((error) => {
    if (error instanceof FalloDeTercero && (error.incierto || error.estado === 502)) olvidarLote(db, lote);
    throw error;
  });
  const ahora = new Date().toISOString();
  return transaccion(db, () => {
    let aceptados = 0;
    for (const cambio of lote) {
      const { ok, error } = resultados.get(claveDe(cambio)) ?? {};
      const queda =
        ok === true
          ? // A listing that changed during the call may show something else by now.
            sql`ultimo_stock = IIF(actualizado > ${salio}, NULL, COALESCE(${cambio.stock ?? null}, ultimo_stock)),
                ultimo_precio = COALESCE(${cambio.precioCentavos ?? null}, ultimo_precio),
                error = NULL, error_fecha = NULL, actualizado = ${ahora}`
          : sql`error = ${texto(error).slice(0, 200) || 'la tienda no lo aceptó'}, error_fecha = ${ahora}`;
      ejecutar(db, sql`UPDATE tienda_publicaciones SET ${queda} WHERE id = ${cambio.id}`);
      if (ok === true) aceptados++;
    }
    return aceptados;
  });
}

/** The store may show it or not, so that it has to go again even if the shop is back to what it had before. */
function olvidarLote(db: Base, lote: readonly Cambio[]): void {
  ejecutar(
    db,
    sql`UPDATE tienda_publicaciones SET ultimo_stock = NULL, ultimo_precio = NULL
        WHERE id IN ${conjunto(lote.map(({ id }) => id))}`,
  );
}

function leerResultados({ resultados }: Campos): Map<string, Campos> | undefined {
  if (!Array.isArray(resultados)) return undefined;
  return new Map(
    resultados.map(campos).map((resultado) => [claveDe(idsDePublicacion(resultado)), resultado]),
  );
}

const claveDe = ({ extProducto, extVariante }: IdsDePublicacion) =>
  JSON.stringify([extProducto, extVariante]);

// --- What a store should show --------------------------------------------------------------------

interface Articulo {
  id: number;
  precio: number;
  aLaVenta: 0 | 1;
  marcado: 0 | 1;
  tieneStock: 0 | 1;
  /** Whose stock it takes: its own, that of all its sizes when it has none, or its loose article's when it is a pack. */
  bases: string;
  stock: number;
  porPack: number;
}

/** By variant. No stock is published of what has none of its own: a kit, a job. */
export function calcular(
  db: Base,
  publicaciones: readonly { varianteId: number }[],
  config: ConfigTiendas,
  tienda: Tienda,
): Map<number, { stock: number | undefined; precio: number }> {
  const pedido = comprometido(db);
  const stockDe = ({ aLaVenta, marcado, tieneStock, bases, stock, porPack }: Articulo) => {
    if (!aLaVenta || (config.soloMarcados && !marcado)) return 0;
    if (!tieneStock) return undefined;
    const pedidas = bases.split(',').reduce((suma, id) => suma + (pedido.get(Number(id)) ?? 0), 0);
    return stockEnTienda(stock, redondear(pedidas), config.reserva, porPack);
  };
  const articulos = filas<Articulo>(
    db,
    sql`SELECT v.id, ${PRECIO} AS precio,
               v.activo AND p.activo AS aLaVenta, p.tienda_online AS marcado,
               p.pack_variante_id IS NOT NULL OR (p.controla_stock AND NOT p.es_kit) AS tieneStock,
               GROUP_CONCAT(base.id) AS bases, ROUND(TOTAL(base.stock), 3) AS stock,
               IIF(p.pack_variante_id IS NULL, 1, COALESCE(p.pack_cantidad, 1)) AS porPack
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        JOIN variantes base ON base.id IN (
          SELECT COALESCE(p.pack_variante_id, v.id)
          UNION SELECT id FROM variantes
                WHERE producto_id = p.id AND activo = 1 AND p.pack_variante_id IS NULL AND concat(v.talle, v.color) = '')
        WHERE v.id IN ${conjunto(publicaciones.map((p) => p.varianteId))} GROUP BY v.id`,
  );
  return new Map(
    articulos.map((a) => [a.id, { stock: stockDe(a), precio: precioEnTienda(a.precio, config[tienda]) }]),
  );
}
