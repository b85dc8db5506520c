import { cuantos } from '#shared/formato.ts';
import { ETIQUETAS_MAXIMO } from '#shared/limites.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, dato, ejecutar, filas, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, idsDe, idsEscritos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { PRECIO } from './variantes.ts';

/** How many labels go out at once. */

/** The ids of a request, in its order: a list, or a text with commas between them. */
export function leerIds(valor: unknown): number[] {
  return (Array.isArray(valor) ? idsDe(valor) : idsEscritos(valor)).slice(0, ETIQUETAS_MAXIMO);
}

export interface Etiqueta {
  varianteId: number;
  productoId: number;
  nombre: string;
  marca: string | null;
  talle: string | null;
  color: string | null;
  /** What the till charges. */
  precioCentavos: number;
  /** Struck through beside the price of a clearance. */
  precioAnteriorCentavos: number | null;
  codigo: string | null;
  stock: number;
  unidad: Unidad;
}

/** One label for each id, as often as it comes. What isn't on sale has none. */
export function datosEtiquetas(db: Base, varianteIds: readonly number[]): Etiqueta[] {
  // A price changed by hand during a clearance is nobody's offer.
  const precioAnterior = sql`
    SELECT precio_anterior FROM liquidacion_precios
    WHERE liquidacion_id IN (SELECT id FROM liquidaciones WHERE fin IS NULL) AND producto_id = p.id
      AND quitado IS NULL AND precio_liquidacion = p.precio_centavos AND precio_anterior > p.precio_centavos
      AND v.precio_centavos IS NULL`;
  return filas<Etiqueta>(
    db,
    sql`SELECT v.id AS varianteId, p.id AS productoId, p.nombre, p.marca, v.talle, v.color,
               ${PRECIO} AS precioCentavos,
               (${precioAnterior}) AS precioAnteriorCentavos,
               (SELECT codigo FROM codigos WHERE variante_id = v.id AND activo = 1
                ORDER BY CASE tipo WHEN 'barras' THEN 0 WHEN 'interno' THEN 1 ELSE 2 END, id LIMIT 1) AS codigo,
               v.stock, p.unidad
        FROM json_each(${JSON.stringify(varianteIds)}) pedida
        JOIN variantes v ON v.id = pedida.value
        JOIN productos p ON p.id = v.producto_id
        WHERE v.activo = 1 AND p.activo = 1
        ORDER BY pedida.key`,
  ).map((etiqueta) => ({ ...etiqueta, unidad: unidadDe(etiqueta.unidad) }));
}

/** What has a price that no label shows yet; with an increase, by its row in the activity log, only what it repriced. */
export function variantesConPrecioNuevo(db: Base, aumentoId?: number): number[] {
  const repreciados = sql`SELECT CAST(precio.key AS INTEGER) FROM auditoria a, json_each(a.despues, '$.precios') precio
    WHERE a.id = ${aumentoId ?? null} AND a.entidad = 'aumento_precios'`;
  const pendientes = filas<{ id: number; productoId: number }>(
    db,
    sql`SELECT v.id, p.id AS productoId
        FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        WHERE p.activo = 1 AND p.precio_actualizado > COALESCE(p.etiqueta_impresa, '')
              ${aumentoId === undefined ? sql`` : sql`AND p.id IN (${repreciados})`}
        ORDER BY ${alfabetico(sql`p.nombre`)}, v.id LIMIT ${ETIQUETAS_MAXIMO + 1}`,
  );
  // Printing marks whole products: one cut in two would never get the labels of its other sizes.
  const partido = pendientes[ETIQUETAS_MAXIMO]?.productoId;
  return pendientes.filter((v) => v.productoId !== partido).map((v) => v.id);
}

/** A code of the shop's own for each variant without any, so that its label can be scanned. */
export function asignarCodigosInternos(db: Base, varianteIds: readonly number[], autorId: number): number {
  const nuevos = sql`(
    SELECT v.id AS variante_id, printf('99%08d', v.id) AS codigo, MIN(pedida.key) AS orden
    FROM json_each(${JSON.stringify(varianteIds)}) pedida JOIN variantes v ON v.id = pedida.value
    WHERE v.activo = 1 AND NOT EXISTS (SELECT 1 FROM codigos WHERE variante_id = v.id AND activo = 1)
    GROUP BY v.id) nuevo`;
  return transaccion(db, () => {
    const ocupado = dato<string>(
      db,
      sql`SELECT nuevo.codigo FROM ${nuevos} JOIN codigos c ON c.codigo = nuevo.codigo AND c.activo = 1
          ORDER BY nuevo.orden LIMIT 1`,
    );
    if (ocupado !== undefined) {
      throw new ErrorUsuario(
        `El código ${ocupado} ya lo usa otro {producto}.`,
        'Cargale un código a mano en su ficha.',
      );
    }
    const { cambios } = ejecutar(
      db,
      sql`INSERT INTO codigos (variante_id, codigo, tipo, creado)
          SELECT variante_id, codigo, 'interno', ${new Date().toISOString()} FROM ${nuevos} ORDER BY orden`,
    );
    if (cambios > 0) {
      registrar(db, {
        usuarioId: autorId,
        accion: 'modificar',
        entidad: 'codigos_internos',
        descripcion: `Le dio código interno a ${cuantos(cambios, '{producto}')} para imprimir etiquetas`,
      });
    }
    return cambios;
  });
}

// --- How the shop prints them: the screens' own words, which the service only keeps ---------------

export function leerOpcionesEtiquetas(db: Base): Campos {
  return campos(leerAjuste(db, 'etiquetas'));
}

export function guardarOpcionesEtiquetas(db: Base, pedidas: unknown): Campos {
  const opciones = Object.fromEntries(
    Object.entries(campos(pedidas))
      .slice(0, 20)
      .filter(([clave, valor]) => /^[a-z]{1,30}$/i.test(clave) && esOpcion(valor)),
  );
  guardarAjuste(db, 'etiquetas', opciones);
  return opciones;
}

function esOpcion(valor: unknown): boolean {
  return (
    valor === null ||
    typeof valor === 'boolean' ||
    typeof valor === 'number' ||
    (typeof valor === 'string' && valor.length <= 200)
  );
}
