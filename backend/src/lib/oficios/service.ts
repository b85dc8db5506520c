import { dentroDe, fechaLocalISO, normalizarBusqueda } from '#shared/formato.ts';
import { ESTADOS_EN_TALLER, nombreVehiculo, SERVICE_POR_DEFECTO } from '#shared/vehiculos.ts';
import type { Base } from '../../db/conexion.ts';
import { actualizar, columna, conjunto, fila, filas, lista, type Sql, sql } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { type Campos, campos, enteroOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';

export interface AvisoService {
  vehiculoId: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  vehiculo: string;
  patente: string | null;
  proximoKm: number | null;
  proximaFecha: string | null;
  proximoDetalle: string | null;
  /** What the odometer should read today, by how much the vehicle is driven. */
  kmEstimados: number | null;
  motivo: 'fecha' | 'km';
  vence: string;
  avisado: string | null;
}

const DIAS_DE_AVISO = 15;

/** Vehicles whose service falls due within so many days, or is overdue, and that aren't in the workshop already. */
export async function avisosService(db: Base, dias = DIAS_DE_AVISO): Promise<AvisoService[]> {
  const candidatos = columna<number>(
    db,
    sql`SELECT id FROM vehiculos
        WHERE activo = 1 AND (proxima_fecha IS NOT NULL OR proximo_km IS NOT NULL)
          AND id NOT IN (SELECT vehiculo_id FROM ordenes_trabajo
                         WHERE estado IN (${lista(ESTADOS_EN_TALLER)}) AND activo = 1)`,
  );
  const avisos = await leerPorTandas(candidatos, (tanda) => avisosDe(db, tanda, dentroDe(dias)), 1000);
  return avisos.sort((a, b) => Number(a.vence > b.vence) - Number(a.vence < b.vence));
}

/** Of those vehicles, the ones that fall due by the day `limite`. */
export function avisosDe(db: Base, vehiculoIds: readonly number[], limite: string): AvisoService[] {
  const ahora = Date.now();
  return conProximoService(db, vehiculoIds, limite).flatMap((vehiculo) => {
    const ritmo = ritmoKm(vehiculo);
    const vencimiento = vencimientoDe(vehiculo, ritmo);
    if (!vencimiento || vencimiento.vence > limite) return [];
    const { marca, modelo, anio, primerKm, primerDia, ultimoKm, ultimoDia, ...aviso } = vehiculo;
    const kmEstimados = ritmo && Math.round(ritmo.km + (ritmo.kmPorDia * (ahora - ritmo.instante)) / DIA);
    return { ...aviso, vehiculo: nombreVehiculo(vehiculo), kmEstimados, ...vencimiento };
  });
}

export function marcarAvisoService(db: Base, vehiculoId: number): void {
  const ahora = new Date().toISOString();
  actualizar(db, 'vehiculos', vehiculoId, { avisado: ahora, actualizado: ahora });
}

export interface ServiceSugerido {
  proximoKm: number | null;
  proximaFecha: string;
}

export function serviceSugerido(db: Base, km: number | null): ServiceSugerido {
  const cada = leerServicePorDefecto(db);
  const hoy = new Date();
  const fecha = new Date(hoy.getFullYear(), hoy.getMonth() + cada.meses + 1, 0);
  // That was the last day of its month, which stands in for a day that the month lacks.
  fecha.setDate(Math.min(hoy.getDate(), fecha.getDate()));
  return { proximoKm: km === null ? null : km + cada.km, proximaFecha: fechaLocalISO(fecha) };
}

interface Anotado {
  proximoKm: number | null;
  proximaFecha: string | null;
  proximoDetalle: string | null;
}

export interface ServiceAlTerminar extends Partial<Anotado> {
  /** What the vehicle is due for, by which it goes on: the order did something else. */
  anotado?: Anotado;
}

export function serviceAlTerminar(
  db: Base,
  orden: { id: number; km: number | null; vehiculoId: number; renglones: readonly { descripcion: string }[] },
): ServiceAlTerminar {
  const sugerido = serviceSugerido(db, orden.km);
  const guardado = fila<Anotado & { ordenId: number | null }>(
    db,
    sql`SELECT proximo_km AS proximoKm, proxima_fecha AS proximaFecha, proximo_detalle AS proximoDetalle,
               proximo_orden_id AS ordenId
        FROM vehiculos WHERE id = ${orden.vehiculoId} AND (proximo_km IS NOT NULL OR proxima_fecha IS NOT NULL)`,
  );
  if (!guardado) return sugerido;
  const { ordenId, ...anotado } = guardado;
  // It was finished before, at these kilometres, and went back to the workshop.
  if (ordenId === orden.id) return anotado;
  const hecho = normalizarBusqueda(orden.renglones.map((r) => r.descripcion).join(' '));
  const { proximoKm, proximoDetalle } = anotado;
  if (!seHizo(proximoDetalle, hecho)) return { ...sugerido, anotado };
  return {
    ...sugerido,
    proximoKm: sugerido.proximoKm ?? (proximoKm && sinKmDeHoy(db, orden.vehiculoId, proximoKm)),
    proximoDetalle,
  };
}

/** What was noted stays, unless that is what was due and is done now: its owner would be reminded of it again tomorrow. */
function sinKmDeHoy(db: Base, vehiculoId: number, proximoKm: number): number {
  const tocaba = avisosDe(db, [vehiculoId], dentroDe(DIAS_DE_AVISO)).length > 0;
  return tocaba ? proximoKm + leerServicePorDefecto(db).km : proximoKm;
}

/** By any word of it: "Aceite y filtros" is in "Filtro de aire". */
function seHizo(detalle: string | null, hecho: string): boolean {
  const palabras = normalizarBusqueda(detalle ?? 'aceite filtro').match(/[a-z]{4,}/g) ?? [];
  return ['service', ...palabras].some((palabra) => hecho.includes(palabra.replace(/e?s$/, '')));
}

export type IntervaloService = typeof SERVICE_POR_DEFECTO;

export function leerServicePorDefecto(db: Base): IntervaloService {
  const { km, meses } = campos(leerAjuste(db, 'service_por_defecto'));
  return typeof km === 'number' && typeof meses === 'number' ? { km, meses } : SERVICE_POR_DEFECTO;
}

export function guardarServicePorDefecto(db: Base, datos: Campos): IntervaloService {
  const km = enteroOpcional(datos.km, 'los kilómetros', 100_000);
  const meses = enteroOpcional(datos.meses, 'los meses', 60);
  if (!km || !meses) throw new ErrorUsuario('Escribí cada cuántos kilómetros y meses se hace el service.');
  guardarAjuste(db, 'service_por_defecto', { km, meses });
  return { km, meses };
}

const DIA = 86_400_000;

/** With the first and the last reading of its odometer. */
type ConProximoService = Omit<AvisoService, 'vehiculo' | 'kmEstimados' | 'motivo' | 'vence'> & {
  marca: string;
  modelo: string;
  anio: number | null;
  primerKm: number | null;
  primerDia: string | null;
  ultimoKm: number | null;
  ultimoDia: string | null;
};

function conProximoService(db: Base, vehiculoIds: readonly number[], limite: string): ConProximoService[] {
  const lectura = (sentido: Sql) =>
    sql`(SELECT id FROM ordenes_trabajo
         WHERE vehiculo_id = v.id AND activo = 1 AND estado <> 'cancelada' AND km IS NOT NULL
         ORDER BY creado ${sentido} LIMIT 1)`;
  // Only so that thousands of vehicles aren't read in vain: it lets through a little more than is due.
  const porKmPuedeTocarle = sql`(v.proximo_km - u.km) * (julianday(u.creado) - julianday(p.creado))
    <= (u.km - p.km) * (julianday(${limite}) + 2 - julianday(u.creado))`;
  return filas(
    db,
    sql`SELECT v.id AS vehiculoId, c.id AS clienteId, c.nombre AS cliente, c.telefono, v.marca, v.modelo, v.anio,
               v.patente, v.proximo_km AS proximoKm, v.proxima_fecha AS proximaFecha,
               v.proximo_detalle AS proximoDetalle, v.avisado, p.km AS primerKm, p.creado AS primerDia,
               u.km AS ultimoKm, u.creado AS ultimoDia
        FROM vehiculos v
        LEFT JOIN ordenes_trabajo p ON p.id = ${lectura(sql`ASC`)}
        LEFT JOIN ordenes_trabajo u ON u.id = ${lectura(sql`DESC`)}
        CROSS JOIN clientes c ON c.id = v.cliente_id
        WHERE v.id IN ${conjunto(vehiculoIds)} AND c.activo = 1 AND (v.proxima_fecha <= ${limite} OR ${porKmPuedeTocarle})`,
  );
}

interface Ritmo {
  kmPorDia: number;
  /** The last reading, and when it was taken. */
  km: number;
  instante: number;
}

/** It takes two readings a month apart to tell how much a vehicle is driven. */
function ritmoKm({ primerKm, primerDia, ultimoKm, ultimoDia }: ConProximoService): Ritmo | null {
  if (primerKm === null || ultimoKm === null || !primerDia || !ultimoDia) return null;
  const instante = Date.parse(ultimoDia);
  const dias = (instante - Date.parse(primerDia)) / DIA;
  if (dias < 30 || ultimoKm <= primerKm) return null;
  return { kmPorDia: (ultimoKm - primerKm) / dias, km: ultimoKm, instante };
}

const SIGLO = 36_500;

function vencimientoDe(
  { proximaFecha, proximoKm }: ConProximoService,
  ritmo: Ritmo | null,
): Pick<AvisoService, 'motivo' | 'vence'> | null {
  const porFecha = proximaFecha === null ? null : ({ motivo: 'fecha', vence: proximaFecha } as const);
  if (proximoKm === null || !ritmo) return porFecha;
  // A vehicle that hardly moves would fall due beyond the calendar.
  const faltan = Math.max(-SIGLO, Math.min((proximoKm - ritmo.km) / ritmo.kmPorDia, SIGLO));
  const vence = dentroDe(faltan, new Date(ritmo.instante));
  return porFecha && porFecha.vence <= vence ? porFecha : { motivo: 'km', vence };
}
