import { precioSugeridoPorCosto } from '#shared/compras.ts';
import { texto } from '#shared/formato.ts';
import { precioRebajado } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, ejecutar, filas, sql } from '../../../db/sql.ts';
import type { CambioDeshecho } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, idsDe, listaDe, numeroDe } from '../../nucleo/entrada.ts';
import { cambiadoDespues } from '../../nucleo/errores.ts';
import { redondeoDelComercio } from '../redondeo.ts';
import { trasLaEtiqueta } from '../variantes.ts';
import { conLosQueSiguen } from './costos.ts';
import { type DatosProducto, dinero } from './datos.ts';

/**
 * Whatever changes what a product sells at writes here. What reprices many at once (a mass change, a supplier's list, an
 * import, a purchase) gives the normal price, so that a clearance keeps its percentage and goes back to the new one. The
 * price that somebody puts by hand in a product's record is the one that the till charges, clearance or not.
 */

/** Where the product `p` sells at what the clearance row `lp` says. A price put by hand since is none of its. */
const LIQUIDADO = sql`
  lp.liquidacion_id IN (SELECT id FROM liquidaciones WHERE fin IS NULL) AND lp.producto_id = p.id
  AND lp.quitado IS NULL AND lp.precio_liquidacion = p.precio_centavos`;

/** Whether a clearance lowers the product `p`. */
export const REBAJADO = sql`EXISTS (SELECT 1 FROM liquidacion_precios lp WHERE ${LIQUIDADO})`;

/** What the product `p` costs once no clearance lowers it. */
export const PRECIO_NORMAL = sql`
  COALESCE((SELECT lp.precio_anterior FROM liquidacion_precios lp WHERE ${LIQUIDADO}), p.precio_centavos)`;

/**
 * What the product `p` cost when somebody decided its normal price: the profit to keep is that of the two together. Of
 * two suppliers who deliver in turn, each would else raise a price that stayed up for the other.
 */
export const COSTO_DEL_PRECIO = sql`COALESCE(p.costo_del_precio, p.costo_centavos)`;

/** The columns of `ConPrecios`, for a query in which the product is `p`. */
export const SUS_PRECIOS = sql`
  p.costo_centavos AS costo, ${PRECIO_NORMAL} AS precio, ${COSTO_DEL_PRECIO} AS costoDelPrecio`;

export interface ConPrecios {
  costo: number;
  /** The normal one. */
  precio: number;
  costoDelPrecio: number;
}

/** A `Guardado` by product id, as the log keeps them. */
export type Precios = Readonly<Record<string, unknown>>;

export interface PrecioNuevo {
  costo?: number | undefined;
  /** The normal one. */
  precio?: number | undefined;
  /** The one that the price goes with; 0 for what the product costs from now on. */
  costoDelPrecio?: number | undefined;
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

/** `redondeo` is that of the prices which follow their costs. */
export function cambiarPrecios(
  db: Base,
  nuevos: ReadonlyMap<number, PrecioNuevo>,
  redondeo = redondeoDelComercio(db),
): CambioDePrecios {
  const precios = conSusCostos(
    db,
    new Map(Array.from(nuevos, ([id, { precio, ...nuevo }]) => [id, { ...nuevo, normal: precio }])),
    'cambio',
  );
  const antes = leerPrecios(db, [...precios.keys()]);
  for (const [id, nuevo] of precios) {
    const suyo = antes.get(id);
    if (suyo)
      precios.set(id, {
        ...nuevo,
        costoDelPrecio: nuevo.costoDelPrecio ?? costoDelNuevo(suyo, nuevo, redondeo),
      });
  }
  escribir(db, precios);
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

/** A price that follows its cost keeps the profit that was decided. Any other is decided with what the product costs now. */
function costoDelNuevo(
  [, anterior, , conCosto]: Guardado,
  { normal = anterior, costo = 0 }: PrecioEscrito,
  redondeo: Redondeo,
): number | undefined {
  if (normal === anterior) return undefined;
  const sigue = normal === precioSugeridoPorCosto(conCosto, anterior, costo, redondeo);
  // By as much as the rounding added, the cost that it goes with is higher.
  return sigue ? (normal * conCosto) / anterior : 0;
}

/** Undoes what changed nothing but costs and prices. One that can't restore any waits for the later changes to go. */
export function deshacerPrecios(db: Base, { antes, despues }: CambioDeshecho): string | undefined {
  const { precios } = campos(antes);
  const porTamano = listaDe(campos(despues).porTamano);
  const ajenos = [
    ...devolverPrecios(db, precios, campos(despues).precios),
    ...devolverPorTamano(db, porTamano),
  ];
  if (ajenos.length === 0) return undefined;
  if (ajenos.length === Object.keys(campos(precios)).length + porTamano.length)
    throw cambiadoDespues('El precio de esos {productos}');
  return `${new Set(ajenos).size} no se tocaron porque se cambiaron después`;
}

/** What services cost by size of vehicle. Gives whose were changed since, one for each price. */
function devolverPorTamano(db: Base, cambios: readonly Campos[]): number[] {
  return cambios.flatMap(({ id, tamano, antes, despues }) => {
    const { cambios: devueltos } = ejecutar(
      db,
      sql`UPDATE precios_tamano SET precio_centavos = ${numeroDe(antes)}
          WHERE producto_id = ${idDe(id)} AND tamano = ${texto(tamano)} AND precio_centavos = ${numeroDe(despues)}`,
    );
    return devueltos === 0 ? idDe(id) : [];
  });
}

/**
 * Takes a change of costs and prices back, and gives the products that it left alone for having been repriced since. One
 * that only got another cost since keeps that, and goes back to its price.
 */
export function devolverPrecios(db: Base, antes: unknown, despues: unknown): number[] {
  const { vuelven, ajenos } = porDevolver(db, antes, despues);
  escribirPrecios(db, vuelven);
  return ajenos;
}

export function porDevolver(
  db: Base,
  antes: unknown,
  despues: unknown,
): { vuelven: Map<number, PrecioEscrito>; ajenos: number[] } {
  const dejados = campos(despues);
  const actuales = leerPrecios(db, idsDe(Object.keys(campos(antes))));
  const vuelven = new Map<number, PrecioEscrito>();
  const ajenos: number[] = [];
  for (const [clave, anterior] of Object.entries(campos(antes))) {
    const id = Number(clave);
    const [costo, precio, desde, costoDelPrecio] = leerGuardado(anterior);
    const [costoDejado, precioDejado, hasta] = leerGuardado(dejados[clave]);
    const [costoActual, precioActual] = actuales.get(id) ?? [];
    const otroCosto = costoActual !== costoDejado;
    const esAjeno = precioActual !== precioDejado || (otroCosto && precio === precioDejado);
    if (esAjeno) ajenos.push(id);
    // What it costs by now stays, whatever becomes of what it is made of.
    vuelven.set(id, {
      costo: esAjeno || otroCosto ? costoActual : costo,
      ...(!esAjeno && { normal: precio, desde, hasta, costoDelPrecio }),
    });
  }
  return { vuelven, ajenos };
}

type Guardado = readonly [costo: number, precio: number, desde: string | null, costoDelPrecio: number];

/** The log of earlier versions lacks the last two. */
function leerGuardado(valor: unknown): Guardado {
  const [costo, precio, desde, costoDelPrecio = costo] = Array.isArray(valor) ? valor : [];
  return [
    numeroDe(costo),
    numeroDe(precio),
    typeof desde === 'string' ? desde : null,
    numeroDe(costoDelPrecio),
  ];
}

/** A kit has no cost of its own to go back to. */
function leerPrecios(db: Base, ids: readonly number[]): Map<number, Guardado> {
  const productos = filas<{
    id: number;
    costo: number;
    precio: number;
    desde: string | null;
    costoDelPrecio: number;
  }>(
    db,
    sql`SELECT p.id, IIF(p.es_kit, 0, p.costo_centavos) AS costo, ${PRECIO_NORMAL} AS precio, p.precio_actualizado AS desde,
               ${COSTO_DEL_PRECIO} AS costoDelPrecio
        FROM productos p WHERE p.id IN ${conjunto(ids)}`,
  );
  return new Map(productos.map((p) => [p.id, [p.costo, p.precio, p.desde, p.costoDelPrecio]]));
}

export interface PrecioEscrito {
  costo?: number | undefined;
  normal?: number | undefined;
  /** As in `PrecioNuevo`; without it, the price goes with the cost that it went with. */
  costoDelPrecio?: number | undefined;
  /** Whether the clearance that has the product lowers it; without this, as until now. */
  rebajado?: boolean;
  /** Of what takes a change back: since when the former price was shown, and the instant of the change. */
  desde?: string | null;
  hasta?: string | null;
}

/** What takes a change back, or touches no cost. */
export function escribirPrecios(db: Base, precios: ReadonlyMap<number, PrecioEscrito>): void {
  escribir(db, conSusCostos(db, precios, 'vuelta'));
}

function conSusCostos(
  db: Base,
  precios: ReadonlyMap<number, PrecioEscrito>,
  por: 'cambio' | 'vuelta',
): Map<number, PrecioEscrito> {
  const dados = Array.from(precios).flatMap(([id, { costo }]): [number, number][] =>
    costo === undefined ? [] : [[id, costo]],
  );
  const todos = new Map(precios);
  for (const [id, costo] of conLosQueSiguen(db, new Map(dados), por))
    todos.set(id, { ...todos.get(id), costo });
  return todos;
}

/**
 * In one statement, however many they are. Where a change is taken back, a label that nobody printed since then is right
 * again. One that shows what goes away is not.
 */
function escribir(db: Base, precios: ReadonlyMap<number, PrecioEscrito>): void {
  const liquidados = moverLiquidaciones(db, precios);
  const aLaVenta = Array.from(precios, ([id, { costo, normal, desde, hasta, costoDelPrecio }]) => [
    id,
    [costo, liquidados.get(id) ?? normal, desde, hasta, costoDelPrecio],
  ]);
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`UPDATE productos
        SET costo_centavos = nuevo.costo, precio_centavos = nuevo.precio, actualizado = ${ahora},
            costo_del_precio = IIF(nuevo.costo = 0, NULL, NULLIF(NULLIF(
              COALESCE(nuevo.costo_del_precio, productos.costo_del_precio, costo_centavos), nuevo.costo), 0)),
            precio_actualizado = CASE
              WHEN precio_centavos = nuevo.precio THEN precio_actualizado
              WHEN precio_actualizado = nuevo.hasta AND COALESCE(etiqueta_impresa, '') <= precio_actualizado
                THEN nuevo.desde
              ELSE ${trasLaEtiqueta(ahora)} END
        FROM (SELECT p.id, COALESCE(par.value ->> 0, p.costo_centavos) AS costo,
                     COALESCE(par.value ->> 1, p.precio_centavos) AS precio,
                     par.value ->> 2 AS desde, par.value ->> 3 AS hasta, par.value ->> 4 AS costo_del_precio
              FROM json_each(${JSON.stringify(Object.fromEntries(aLaVenta))}) par
              JOIN productos p ON p.id = CAST(par.key AS INTEGER)) nuevo
        WHERE productos.id = nuevo.id AND (costo_centavos <> nuevo.costo OR precio_centavos <> nuevo.precio)`,
  );
}

/** The clearances that lower those products go on from their new prices. Gives what each sells at meanwhile. */
function moverLiquidaciones(
  db: Base,
  precios: ReadonlyMap<number, PrecioEscrito>,
): ReadonlyMap<number, number> {
  const enLiquidacion = filas<{
    liquidacionId: number;
    id: number;
    anterior: number;
    liquidacion: number;
    porcentaje: number;
    redondeo: Redondeo;
    estaba: 0 | 1;
  }>(
    db,
    sql`SELECT l.id AS liquidacionId, p.id, lp.precio_anterior AS anterior, lp.precio_liquidacion AS liquidacion,
               lp.porcentaje, l.redondeo, lp.precio_liquidacion = p.precio_centavos AS estaba
        FROM liquidaciones l CROSS JOIN liquidacion_precios lp ON lp.liquidacion_id = l.id
        CROSS JOIN productos p ON p.id = lp.producto_id
        WHERE l.fin IS NULL AND lp.quitado IS NULL AND p.id IN ${conjunto([...precios.keys()])}`,
  );
  const aLaVenta = new Map<number, number>();
  for (const { liquidacionId, id, anterior, liquidacion, porcentaje, redondeo, estaba } of enLiquidacion) {
    const { normal = anterior, rebajado = estaba === 1 } = precios.get(id) ?? {};
    if (!rebajado) continue;
    const nuevo =
      normal === anterior ? liquidacion : Math.min(normal, precioRebajado(normal, porcentaje, redondeo));
    if (normal !== anterior) {
      ejecutar(
        db,
        sql`UPDATE liquidacion_precios SET precio_anterior = ${normal}, precio_liquidacion = ${nuevo}
            WHERE liquidacion_id = ${liquidacionId} AND producto_id = ${id}`,
      );
    }
    aLaVenta.set(id, nuevo);
  }
  return aLaVenta;
}
