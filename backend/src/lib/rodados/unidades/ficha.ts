/*
 * Reads units together with what is computed around them: expenses, main photo, current operation
 * and days in stock. One SELECT serves both the single record and the lists; each row it gives
 * goes through `aUnidad`, which renames the columns and blanks the cost figures for whoever may
 * not see them. The single record adds the expenses, the history and the consignment terms.
 */
import type { Contrato } from '#shared/agencia.ts';
import { diasEntreFechas } from '#shared/formato.ts';
import { ESTADOS_EN_STOCK, type EstadoUnidad, type Papeles } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, type Sql, sql } from '../../../db/sql.ts';
import { fotoPrincipal, urlAdjunto } from '../../archivos/adjuntos.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { cotizacionDolar } from '../config.ts';
import { diaDe, hoy } from '../entrada.ts';
import { contratoDe, type FilaUnidad } from './fila.ts';
import { type Gastado, type Gasto, gastado, gastosEn, listarGastos } from './gastos.ts';

/** Without cost visibility the cost, the expenses and the floor are null. */
export interface Unidad extends Omit<ReturnType<typeof datosDe>, 'costoCentavos'> {
  costoCentavos: number | null;
  /** In the unit's currency. */
  gastosCentavos: number | null;
  /**
   * Whole days since it came in, up to today or to the day it left; not below 0.
   */
  diasEnStock: number;
  /**
   * Null when the unit has no main photo.
   */
  foto: string | null;
  fotos: number;
  /** Its operation that isn't annulled. */
  operacionId: number | null;
  /** The last day of a reservation that is past it. */
  reservaVencida: string | null;
}

export interface UnidadCompleta extends Unidad {
  gastos: Gasto[];
  historial: { fecha: string; estado: EstadoUnidad; detalle: string | null; usuario: string }[];
  consignacion: Contrato | null;
}

export function obtenerUnidad(db: Base, id: number, conCostos: boolean): UnidadCompleta {
  // The same error answers for an id that doesn't exist and for a unit that was switched off.
  const [leida] = filas<FilaLeida>(db, sql`${SELECT_UNIDAD} WHERE u.id = ${id} AND u.activo = 1`);
  if (!leida) throw noEncontrado('esa unidad');
  return {
    ...aUnidad(leida, conCostos, hoy(), cotizacionDolar(db)?.valor),
    gastos: conCostos ? listarGastos(db, id) : [],
    historial: filas(
      db,
      sql`SELECT h.fecha, h.estado, h.detalle, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
          FROM unidad_historial h LEFT JOIN usuarios u ON u.id = h.usuario_id
          WHERE h.unidad_id = ${id} ORDER BY h.id`,
    ),
    consignacion: conCostos && leida.origen === 'consignacion' ? contratoDe(leida) : null,
  };
}

/** `cuales` is the query's end, from its WHERE on; the unit is `u`. */
export function leerUnidades(db: Base, cuales: Sql, conCostos: boolean): Unidad[] {
  // Read once for the whole list, so that its rows share one day and one quote.
  const dia = hoy();
  const cotizacion = cotizacionDolar(db)?.valor;
  return filas<FilaLeida>(db, sql`${SELECT_UNIDAD} ${cuales}`).map((f) =>
    aUnidad(f, conCostos, dia, cotizacion),
  );
}

/** The id of the operation that holds the unit `u`, or NULL. */
export const SU_OPERACION = sql`(SELECT MAX(id) FROM operaciones WHERE unidad_id = u.id AND estado <> 'anulada')`;

interface FilaLeida extends FilaUnidad, Gastado {
  foto_id: number | null;
  fotos: number;
  operacion_id: number | null;
  /**
   * Null unless the operation is still a reservation, so a signed sale can't show as an expired
   * one.
   */
  reservada_hasta: string | null;
  /**
   * The last time it was handed over, given back or written off. It stays filled after a return to
   * stock, so it means nothing without the present state.
   */
  salida: string | null;
}

/**
 * Ends at its FROM so that callers can add their own WHERE and ORDER BY. The LEFT JOIN keeps units
 * without an operation, and `SU_OPERACION` gives one id at most, so a unit isn't repeated.
 */
const SELECT_UNIDAD = sql`
  SELECT u.*, ${gastado()}, ${fotoPrincipal('unidad', sql`u.id`)} AS foto_id,
         (SELECT COUNT(*) FROM adjuntos WHERE entidad = 'unidad' AND entidad_id = u.id AND activo = 1) AS fotos,
         o.id AS operacion_id, IIF(o.estado = 'reservada', o.reserva_hasta, NULL) AS reservada_hasta,
         (SELECT MAX(fecha) FROM unidad_historial
          WHERE unidad_id = u.id AND estado IN ('entregada', 'devuelta', 'baja')) AS salida
  FROM unidades u LEFT JOIN operaciones o ON o.id = ${SU_OPERACION}`;

function aUnidad(f: FilaLeida, conCostos: boolean, dia: string, cotizacion: number | undefined): Unidad {
  // Both conditions matter: a unit back in stock still has an old departure and must count up to
  // today. One that came in on 2 March and was written off on the 5th stays at 3 days, whatever
  // the date of the query.
  const hasta = f.salida && !ESTADOS_EN_STOCK.includes(f.estado) ? diaDe(f.salida) : dia;
  // `datosDe` brings the cost and the floor, so the nulls here must overwrite them: dropping
  // either line would show that figure to people without cost visibility.
  return Object.assign(datosDe(f), {
    costoCentavos: conCostos ? f.costo_centavos : null,
    gastosCentavos: conCostos ? gastosEn(f, f.moneda, cotizacion) : null,
    precioMinimoCentavos: conCostos ? f.precio_minimo_centavos : null,
    diasEnStock: Math.max(0, diasEntreFechas(f.ingreso, hasta)),
    foto: f.foto_id === null ? null : urlAdjunto(f.foto_id, true),
    fotos: f.fotos,
    operacionId: f.operacion_id,
    reservaVencida: f.reservada_hasta !== null && f.reservada_hasta < dia ? f.reservada_hasta : null,
  });
}

/** A stored unit under the names that requests use, costs included. */
export function datosDe(f: FilaUnidad) {
  // Stored as JSON text; text that doesn't parse makes the whole read throw.
  const papeles: Papeles = JSON.parse(f.papeles);
  return {
    id: f.id,
    tipo: f.tipo,
    marca: f.marca,
    modelo: f.modelo,
    version: f.version,
    anio: f.anio,
    dominio: f.dominio,
    chasis: f.chasis,
    motor: f.motor,
    color: f.color,
    km: f.km,
    combustible: f.combustible,
    transmision: f.transmision,
    puertas: f.puertas,
    cilindrada: f.cilindrada,
    condicion: f.condicion,
    origen: f.origen,
    origenClienteId: f.origen_cliente_id,
    origenProveedorId: f.origen_proveedor_id,
    origenNombre: f.origen_nombre,
    origenDocumento: f.origen_documento,
    moneda: f.moneda,
    costoCentavos: f.costo_centavos,
    precioCentavos: f.precio_centavos,
    precioMinimoCentavos: f.precio_minimo_centavos,
    estado: f.estado,
    ingreso: f.ingreso,
    papeles,
    notas: f.notas,
  };
}
