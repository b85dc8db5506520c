/*
 * Gathers what a decal's page shows about its vehicle and encrypts it with the decal's own key.
 * The shop, the vehicles and their visits are read for a whole set of ids and joined in memory, so
 * that a batch doesn't repeat the queries for each vehicle. A vehicle that is missing or inactive
 * has no entry in the result. The visits run from newest to oldest, and the trimming by size
 * depends on that order.
 */
import {
  CALCO_ETIQUETA_CIFRAR,
  CALCO_MAX,
  CALCO_VISITAS_MAX,
  calcoAad,
  type DatosCalco,
} from '#shared/calco.ts';
import { agruparPor } from '#shared/tablas.ts';
import { numeroWhatsapp } from '#shared/telefono.ts';
import { POR_HORA, sinFinal } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, filas, filasDeCada, sql } from '../../../db/sql.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { cifrar } from '../../nucleo/telefonos/sobre.ts';

/** What whoever scans a decal reads. */

/** null for a vehicle that is missing or switched off. */
export function datosCalco(db: Base, vehiculoId: number, ahora = new Date()): DatosCalco | null {
  return datosCalcos(db, [vehiculoId], ahora).get(vehiculoId) ?? null;
}

export function datosCalcos(db: Base, vehiculos: readonly number[], ahora: Date): Map<number, DatosCalco> {
  const { nombre = 'Tu taller', domicilio = null, telefono = null } = leerComercio(db) ?? {};
  const comercio = { nombre, domicilio, telefono, whatsapp: numeroWhatsapp(telefono ?? '') };
  // This switch settles two things: without it the page has no next service, even if the vehicle
  // has one stored, and its wording is 'turno'.
  const conService = funcionesActivas(db).has('aviso_service');
  const visitasDe = leerVisitas(db, vehiculos);
  return new Map(
    filas<FilaVehiculo>(
      db,
      sql`SELECT id, marca, modelo, anio, patente, color, km, proximo_km, proxima_fecha, proximo_detalle
          FROM vehiculos WHERE id IN ${conjunto(vehiculos)} AND activo = 1`,
    ).map(({ id, km, proximo_km, proxima_fecha, proximo_detalle, ...vehiculo }) => [
      id,
      {
        comercio,
        vehiculo,
        km,
        proximo:
          conService && (proximo_km !== null || proxima_fecha !== null)
            ? { km: proximo_km, fecha: proxima_fecha, detalle: proximo_detalle }
            : null,
        visitas: visitasDe(id),
        proximoNombre: conService ? 'service' : 'turno',
        generado: ahora.toISOString(),
      },
    ]),
  );
}

/** A page that the service would refuse for its size, and its batch with it, goes without its oldest visits. */
export function cifrarCalco(clave: Buffer, calcoId: string, datos: DatosCalco): string {
  const sellada = cifrar(clave, CALCO_ETIQUETA_CIFRAR, calcoAad(calcoId), datos);
  // Each round drops the last visit and encrypts again, until the text fits or no visits are left.
  // The slice is a copy: the caller's page, whose hash `subirPaginas` takes, keeps them all.
  if (sellada.length <= CALCO_MAX || datos.visitas.length === 0) return sellada;
  return cifrarCalco(clave, calcoId, { ...datos, visitas: datos.visitas.slice(0, -1) });
}

/**
 * The columns named here are taken out one by one in `datosCalcos`, and the rest of the row goes
 * onto the page as `vehiculo`. A column added to the SELECT but not taken out there would be
 * published.
 */
type FilaVehiculo = DatosCalco['vehiculo'] & {
  id: number;
  km: number | null;
  proximo_km: number | null;
  proxima_fecha: string | null;
  proximo_detalle: string | null;
};

/**
 * The rows are numbered within each vehicle, so the limit is per vehicle and one with many orders
 * can't crowd out another. On equal dates the higher id counts as newer. The unary plus keeps
 * SQLite from choosing an index by that column, without changing the condition.
 */
function leerVisitas(db: Base, vehiculos: readonly number[]): (vehiculoId: number) => DatosCalco['visitas'] {
  const ordenes = filas<{ id: number; vehiculoId: number; fecha: string; km: number | null }>(
    db,
    sql`SELECT id, vehiculoId, fecha, km
        FROM (SELECT id, vehiculo_id AS vehiculoId, entregado AS fecha, km,
                     ROW_NUMBER() OVER (PARTITION BY vehiculo_id ORDER BY entregado DESC, id DESC) AS lugar
              FROM ordenes_trabajo
              WHERE vehiculo_id IN ${conjunto(vehiculos)} AND +estado = 'entregada' AND activo = 1
                AND +entregado IS NOT NULL)
        WHERE lugar <= ${CALCO_VISITAS_MAX} ORDER BY lugar`,
  );
  const deOrden = filasDeCada<{ descripcion: string }>(
    db,
    sql`SELECT orden_id AS de, descripcion FROM orden_items
        WHERE orden_id IN ${conjunto(ordenes.map((o) => o.id))} AND activo = 1 ORDER BY orden, id`,
  );
  const deVehiculo = agruparPor(ordenes, (o) => o.vehiculoId);
  // A vehicle without delivered orders gets an empty list. Descriptions that become equal once
  // `sinFinal` has cut them are listed once, and those left empty are dropped.
  return (vehiculoId) =>
    (deVehiculo.get(vehiculoId) ?? []).map(({ id, fecha, km }) => ({
      fecha,
      km,
      trabajos: [...new Set(deOrden.get(id)?.map((r) => sinFinal(r.descripcion, POR_HORA)))].filter(Boolean),
    }));
}
