import { RECORDATORIOS_POR_DEFECTO } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, leerEntero } from '../nucleo/entrada.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { debenDesde } from './deuda.ts';
import { obtenerCliente, SALDO } from './ficha.ts';

/** Whom the shop reminds of their debt, and how much is owed to it in all. */

const AJUSTE = 'recordatorios_deuda';
const RECORDADOS = 'recordatorios_enviados';
const DIA = 86_400_000;

export interface ConfigRecordatorios {
  /** The home screen counts them. */
  activo: boolean;
  /** For how long somebody has to owe. */
  dias: number;
  /** How many days to leave the same customer alone. */
  cada: number;
}

export interface Recordatorio {
  clienteId: number;
  nombre: string;
  telefono: string | null;
  saldoCentavos: number;
  debeDesde: string;
  dias: number;
  /** When the customer was last reminded. */
  recordado: string | null;
}

/** The oldest debt first, whether the reminders are on or not. */
export async function recordatoriosPendientes(db: Base, ahora = new Date()): Promise<Recordatorio[]> {
  const deudores = await leerPorTandas(quienesDeben(db), (ids) => leerDeudores(db, ids));
  const { dias, cada } = configRecordatorios(db);
  const recordados = leerRecordados(db);
  const pasaron = (desde: string) => (ahora.getTime() - Date.parse(desde)) / DIA;
  return deudores
    .map((deudor) => ({
      ...deudor,
      dias: Math.floor(pasaron(deudor.debeDesde)),
      recordado: recordados.get(deudor.clienteId) ?? null,
    }))
    .filter((r) => r.dias >= dias && (r.recordado === null || pasaron(r.recordado) >= cada))
    .sort((a, b) => b.dias - a.dias);
}

export async function contarRecordatorios(db: Base): Promise<number> {
  return configRecordatorios(db).activo ? (await recordatoriosPendientes(db)).length : 0;
}

/** Whoever stopped owing is forgotten: a new debt starts without a reminder. */
export function marcarRecordado(db: Base, clienteId: number): void {
  transaccion(db, () => {
    const { id } = obtenerCliente(db, clienteId);
    const deben = new Set(quienesDeben(db));
    const siguen = [...leerRecordados(db)].filter(([cliente]) => deben.has(cliente));
    guardarAjuste(db, RECORDADOS, { ...Object.fromEntries(siguen), [id]: new Date().toISOString() });
  });
}

export function configRecordatorios(db: Base): ConfigRecordatorios {
  return { ...RECORDATORIOS_POR_DEFECTO, ...campos(leerAjuste(db, AJUSTE)) };
}

/** `datos` is {activo, dias, cada}. */
export function guardarConfigRecordatorios(db: Base, datos: Campos, autorId: number): ConfigRecordatorios {
  const activo = Boolean(datos.activo);
  const dias = leerEntero(datos.dias, [1, 365], 'Revisá los días de deuda.', 'Entre 1 y 365.');
  const cada = leerEntero(datos.cada, [1, 90], 'Revisá cada cuántos días se le recuerda.', 'Entre 1 y 90.');
  const config = { activo, dias, cada };
  transaccion(db, () => {
    guardarAjuste(db, AJUSTE, config);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'ajuste',
      descripcion: activo
        ? `Recordatorios de deuda: a los que deben hace más de ${dias} días, cada ${cada} días`
        : 'Apagó los recordatorios de deuda',
    });
  });
  return config;
}

interface ResumenFiado {
  clientes: number;
  totalCentavos: number;
  /** How many owe more than their limit. */
  pasados: number;
}

export function resumenFiado(db: Base): ResumenFiado {
  const resumen = fila<ResumenFiado>(
    db,
    sql`SELECT COUNT(*) AS clientes, COALESCE(SUM(d.saldo), 0) AS totalCentavos,
               COALESCE(SUM(d.saldo > c.tope_centavos), 0) AS pasados
        FROM ${DEUDAS} d JOIN clientes c ON c.id = d.cliente_id WHERE c.activo = 1`,
  );
  return resumen ?? { clientes: 0, totalCentavos: 0, pasados: 0 };
}

const DEUDAS = sql`(SELECT cliente_id, saldo_centavos AS saldo FROM saldos WHERE saldo_centavos > 0)`;

type Deudor = Pick<Recordatorio, 'clienteId' | 'nombre' | 'telefono' | 'saldoCentavos' | 'debeDesde'>;

/** The largest debts first. */
function quienesDeben(db: Base): number[] {
  return columna<number>(
    db,
    sql`SELECT c.id FROM ${DEUDAS} d JOIN clientes c ON c.id = d.cliente_id WHERE c.activo = 1
        ORDER BY d.saldo DESC, ${alfabetico(sql`c.nombre`)}, c.id LIMIT 3000`,
  );
}

/** In that order, without whoever has paid meanwhile. The home screen counts them, so nothing more of each is read. */
function leerDeudores(db: Base, ids: readonly number[]): Deudor[] {
  const desde = debenDesde(db, ids);
  return filas<Omit<Deudor, 'debeDesde'>>(
    db,
    sql`SELECT c.id AS clienteId, c.nombre, c.telefono, ${SALDO} AS saldoCentavos
        FROM json_each(${JSON.stringify(ids)}) deudor JOIN clientes c ON c.id = deudor.value ORDER BY deudor.key`,
  )
    .filter((c) => c.saldoCentavos > 0)
    .map((c) => ({ ...c, debeDesde: desde.get(c.clienteId) ?? '' }));
}

/** When each customer was last reminded. */
function leerRecordados(db: Base): ReadonlyMap<number, string> {
  const guardados = Object.entries(campos(leerAjuste(db, RECORDADOS)));
  return new Map(
    guardados.flatMap(([id, instante]) => (typeof instante === 'string' ? [[Number(id), instante]] : [])),
  );
}
