import { precioRebajado } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, ejecutar, filas, sql } from '../../../db/sql.ts';
import { campos, numeroDe } from '../../nucleo/entrada.ts';
import { trasLaEtiqueta } from '../variantes.ts';
import { type DatosProducto, dinero } from './datos.ts';
import { actualizarCostoKits } from './kit.ts';

/**
 * Whatever reprices many products at once writes here: a mass change, a supplier's list, an import, a purchase. A
 * price from there is the normal one, so that a clearance keeps its percentage and goes back to the new price. The
 * price that somebody puts by hand in a product's record is the one that the till charges, clearance or not.
 */

/** Where the product `p` sells at what the clearance row `lp` says. A price put by hand since is none of its. */
const LIQUIDADO = sql`
  lp.liquidacion_id IN (SELECT id FROM liquidaciones WHERE fin IS NULL) AND lp.producto_id = p.id
  AND lp.quitado IS NULL AND lp.precio_liquidacion = p.precio_centavos`;

/** What the product `p` costs once no clearance lowers it. */
export const PRECIO_NORMAL = sql`
  COALESCE((SELECT lp.precio_anterior FROM liquidacion_precios lp WHERE ${LIQUIDADO}), p.precio_centavos)`;

/** From product id to its cost, its normal price and since when the shelf shows it, as the log keeps them. */
export type Precios = Readonly<Record<string, unknown>>;

export interface PrecioNuevo {
  costo?: number | undefined;
  /** The normal one. */
  precio?: number | undefined;
}

/** Those of a product's data, apart from the rest of it. */
export function separarPrecios({ costoCentavos, precioCentavos, ...resto }: DatosProducto): {
  nuevos: PrecioNuevo;
  resto: DatosProducto;
} {
  return {
    nuevos: {
      ...(costoCentavos !== undefined && { costo: dinero(costoCentavos, 'el precio de compra') }),
      ...(precioCentavos !== undefined && { precio: dinero(precioCentavos, 'el precio de venta') }),
    },
    resto,
  };
}

export interface CambioDePrecios {
  /** Only of the products that changed. */
  antes: Precios;
  despues: Precios;
  /** Without those that follow from others: of a kit, or of what is sold loose. */
  costos: number;
  preciosDeVenta: number;
}

export function cambiarPrecios(db: Base, nuevos: ReadonlyMap<number, PrecioNuevo>): CambioDePrecios {
  const costos = conSueltos(
    db,
    new Map(Array.from(nuevos).flatMap(([id, { costo }]) => (costo === undefined ? [] : [[id, costo]]))),
  );
  const antes = leerPrecios(db, [...new Set([...nuevos.keys(), ...costos.keys()])]);
  escribirPrecios(
    db,
    new Map(
      Array.from(antes, ([id, [costo, precio]]) => [
        id,
        [costos.get(id) ?? costo, nuevos.get(id)?.precio ?? precio],
      ]),
    ),
  );
  const despues = leerPrecios(db, [...antes.keys()]);
  const cambia = (id: number, cual: 0 | 1) => antes.get(id)?.[cual] !== despues.get(id)?.[cual];
  const cambiados = [...antes.keys()].filter((id) => cambia(id, 0) || cambia(id, 1));
  const soloEsos = (todos: ReadonlyMap<number, Guardado>) =>
    Object.fromEntries(cambiados.map((id) => [id, todos.get(id)]));
  return {
    antes: soloEsos(antes),
    despues: soloEsos(despues),
    costos: cambiados.filter((id) => cambia(id, 0) && nuevos.get(id)?.costo === despues.get(id)?.[0]).length,
    preciosDeVenta: cambiados.filter((id) => cambia(id, 1)).length,
  };
}

/** Costs by product, with those of what is sold loose out of them: a kilo costs its part of the bag. */
export function conSueltos(db: Base, costos: ReadonlyMap<number, number>): Map<number, number> {
  const sueltos = filas<{ id: number; bolsa: number; trae: number }>(
    db,
    sql`SELECT p.id, v.producto_id AS bolsa, p.suelto_cantidad AS trae
        FROM productos p JOIN variantes v ON v.id = p.suelto_de_variante_id
        WHERE p.suelto_cantidad > 0 AND v.producto_id IN ${conjunto([...costos.keys()])}`,
  );
  const suParte = sueltos.map(({ id, bolsa, trae }): [number, number] => [
    id,
    Math.round((costos.get(bolsa) ?? 0) / trae),
  ]);
  return new Map([...suParte, ...costos]);
}

/** Takes a change of costs and prices back, and gives how many products it left alone for having changed since. */
export function devolverPrecios(db: Base, antes: unknown, despues: unknown): number {
  const anteriores = campos(antes);
  const dejados = campos(despues);
  const intactos = siguenIgual(db, dejados).filter((id) => id in anteriores);
  escribirPrecios(
    db,
    new Map(
      intactos.map((id) => {
        const [costo, precio, desde] = leerGuardado(anteriores[id]);
        const [, , hasta] = leerGuardado(dejados[id]);
        return [id, [costo, precio, desde, hasta]];
      }),
    ),
  );
  return Object.keys(anteriores).length - intactos.length;
}

type Guardado = readonly [costo: number, precio: number, desde: string | null];

/** The log of earlier versions lacks the instant. */
function leerGuardado(valor: unknown): Guardado {
  const [costo, precio, desde] = Array.isArray(valor) ? valor : [];
  return [numeroDe(costo), numeroDe(precio), typeof desde === 'string' ? desde : null];
}

function leerPrecios(db: Base, ids: readonly number[]): Map<number, Guardado> {
  const productos = filas<{ id: number; costo: number; precio: number; desde: string | null }>(
    db,
    sql`SELECT p.id, p.costo_centavos AS costo, ${PRECIO_NORMAL} AS precio, p.precio_actualizado AS desde
        FROM productos p WHERE p.id IN ${conjunto(ids)}`,
  );
  return new Map(productos.map((p) => [p.id, [p.costo, p.precio, p.desde]]));
}

/** Those that nobody has repriced since. The cost of a kit follows its components, so it says nothing. */
function siguenIgual(db: Base, precios: Precios): number[] {
  return columna<number>(
    db,
    sql`SELECT p.id FROM json_each(${JSON.stringify(precios)}) par JOIN productos p ON p.id = CAST(par.key AS INTEGER)
        WHERE ${PRECIO_NORMAL} = par.value ->> 1 AND (p.es_kit = 1 OR p.costo_centavos = par.value ->> 0)`,
  );
}

/**
 * Costs and normal prices. What takes a change back also says since when the former price was shown, and the instant of
 * the change: a label that nobody printed since then is right again. One that shows what goes away is not.
 */
function escribirPrecios(
  db: Base,
  precios: ReadonlyMap<number, readonly [number, number, (string | null)?, (string | null)?]>,
): void {
  const liquidados = moverLiquidaciones(db, precios);
  const aLaVenta = Array.from(precios, ([id, [costo, precio, ...cuando]]) => [
    id,
    [costo, liquidados.get(id) ?? precio, ...cuando],
  ]);
  const ahora = new Date().toISOString();
  // In one statement, however many they are.
  ejecutar(
    db,
    sql`UPDATE productos
        SET costo_centavos = par.value ->> 0, precio_centavos = par.value ->> 1, actualizado = ${ahora},
            precio_actualizado = CASE
              WHEN precio_centavos = par.value ->> 1 THEN precio_actualizado
              WHEN precio_actualizado = par.value ->> 3 AND COALESCE(etiqueta_impresa, '') <= precio_actualizado
                THEN par.value ->> 2
              ELSE ${trasLaEtiqueta(ahora)} END
        FROM json_each(${JSON.stringify(Object.fromEntries(aLaVenta))}) par
        WHERE productos.id = CAST(par.key AS INTEGER)
          AND (costo_centavos <> par.value ->> 0 OR precio_centavos <> par.value ->> 1)`,
  );
  actualizarCostoKits(db);
}

/** The clearances in which those products are go on from their new prices. Gives what each sells at meanwhile. */
function moverLiquidaciones(
  db: Base,
  precios: ReadonlyMap<number, readonly [number, number, ...unknown[]]>,
): ReadonlyMap<number, number> {
  const liquidados = filas<{
    liquidacionId: number;
    id: number;
    anterior: number;
    rebajado: number;
    porcentaje: number;
    redondeo: Redondeo;
  }>(
    db,
    sql`SELECT l.id AS liquidacionId, p.id, lp.precio_anterior AS anterior, lp.precio_liquidacion AS rebajado,
               lp.porcentaje, l.redondeo
        FROM liquidaciones l CROSS JOIN liquidacion_precios lp ON lp.liquidacion_id = l.id
        CROSS JOIN productos p ON p.id = lp.producto_id
        WHERE l.fin IS NULL AND ${LIQUIDADO} AND p.id IN ${conjunto([...precios.keys()])}`,
  );
  return new Map(
    liquidados.map(({ liquidacionId, id, anterior, rebajado, porcentaje, redondeo }) => {
      const normal = precios.get(id)?.[1] ?? anterior;
      if (normal === anterior) return [id, rebajado];
      const nuevo = Math.min(normal, precioRebajado(normal, porcentaje, redondeo));
      ejecutar(
        db,
        sql`UPDATE liquidacion_precios SET precio_anterior = ${normal}, precio_liquidacion = ${nuevo}
            WHERE liquidacion_id = ${liquidacionId} AND producto_id = ${id}`,
      );
      return [id, nuevo];
    }),
  );
}
