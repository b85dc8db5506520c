/*
 * Adds up the labour of each mechanic or washer over a period and keeps the commission percentage
 * of each person. The report collects the ids of the delivered orders, sums their lines in batches
 * with trabajadoEn, merges the batches by person and only then applies the percentages. Those live
 * in a single setting, a map from name to percentage, which is read and replaced as a whole. Names
 * are matched through normalizarBusqueda throughout, so one person written in two ways stays one
 * person.
 */
import {
  formatearNumero,
  LOCALE,
  nombrePersona,
  normalizarBusqueda,
  redondear,
  texto,
} from '#shared/formato.ts';
import { POR_HORA } from '#shared/vehiculos.ts';
import { comisionDe } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, filas, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, leerImporte, leerPorcentaje, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { TIPO } from './ordenes/ficha.ts';

/** What the screens propose for an hour of labour. */
export function leerValorHora(db: Base): number {
  // A setting that is missing or is no number gives 0.
  return numeroDe(leerAjuste(db, 'valor_hora_mano_obra')) || 0;
}

export function guardarValorHora(db: Base, valor: unknown): number {
  const centavos = leerImporte(valor, 0, 'Revisá el valor de la hora.');
  guardarAjuste(db, 'valor_hora_mano_obra', centavos);
  return centavos;
}

/**
 * The sums of one person, first for one batch and then, merged, for the whole period.
 */
interface Trabajado {
  mecanico: string;
  ordenes: number;
  horas: number;
  totalCentavos: number;
  /** What the washes that subscriptions covered were sold for. */
  conAbonoCentavos: number;
}

export interface ManoDeObra extends Trabajado {
  comisionPorcentaje: number;
  comisionCentavos: number;
}

/**
 * Stands in for a missing name in the SQL of trabajadoEn, and is recognised by the same text in
 * the report.
 */
const SIN_INDICAR = 'SIN INDICAR';

/** By mechanic or washer, of the orders delivered from the instant `desde` until before `hasta`. */
export async function manoDeObraPorMecanico(db: Base, desde: string, hasta: string): Promise<ManoDeObra[]> {
  // The start is included and the end is not, so two periods that follow each other never share an
  // order.
  const entregadas = columna<number>(
    db,
    sql`SELECT id FROM ordenes_trabajo
        WHERE estado = 'entregada' AND entregado >= ${desde} AND entregado < ${hasta} AND activo = 1`,
  );
  const personas = new Map<string, Trabajado>();
  // The ids are unique, so an order falls into one batch only. That is why the counts of distinct
  // orders can simply be added up.
  for (const parte of await leerPorTandas(entregadas, (tanda) => trabajadoEn(db, tanda), 1000)) {
    // Two batches may return the same person in different spellings, hence the normalised key.
    const quien = normalizarBusqueda(parte.mecanico);
    const suma = personas.get(quien);
    // The first part of a person becomes the running total, and later parts are added into that
    // same object.
    if (!suma) personas.set(quien, parte);
    else for (const que of SUMABLES) suma[que] += parte[que];
  }
  const conocidas = new Map(personasConComision(db).map((p) => [normalizarBusqueda(p.nombre), p]));
  return [...personas]
    .map(([quien, t]) => {
      // Work without a name never earns a commission, even if somebody is registered under that
      // very text. A name that is not among the known ones is shown as SIN INDICAR at 0 % too.
      const persona = t.mecanico === SIN_INDICAR ? undefined : conocidas.get(quien);
      const { nombre: mecanico, porcentaje: comisionPorcentaje } = persona ?? {
        nombre: SIN_INDICAR,
        porcentaje: 0,
      };
      // Washes covered by a subscription count for the commission although the order charges
      // nothing for them: 10000 charged and 5000 covered make a base of 15000 centavos.
      const comisionCentavos = comisionDe(t.totalCentavos + t.conAbonoCentavos, comisionPorcentaje);
      // Hours are rounded here, after the batches are added, so that rounding errors don't pile
      // up.
      return { ...t, mecanico, horas: redondear(t.horas, 2), comisionPorcentaje, comisionCentavos };
    })
    .sort((a, b) => b.totalCentavos - a.totalCentavos);
}

/**
 * A percentage of 0 stands for a person who has none set.
 */
export interface PersonaConComision {
  nombre: string;
  porcentaje: number;
}

/** Everybody whom a line names or who has a percentage, once, whether their accents were typed or not. */
export function personasConComision(db: Base): PersonaConComision[] {
  // From one name to the next along the index: a handful of steps, however many lines there are.
  const enRenglones = columna<string>(
    db,
    sql`WITH RECURSIVE nombres (nombre) AS (
          SELECT '' UNION ALL
          SELECT (SELECT MIN(mecanico) FROM orden_items WHERE mecanico > nombre AND activo = 1)
          FROM nombres WHERE nombre IS NOT NULL)
        SELECT nombre FROM nombres WHERE nombre <> ''`,
  );
  // The order of the two lists matters, as the later entry wins in the Map below: JOSE and JOSÉ
  // from the lines, both with 0, give way to a stored JOSÉ with 10.
  const personas = [
    ...enRenglones.map((nombre) => ({ nombre, porcentaje: 0 })),
    ...Array.from(leerComisionesPersonas(db), ([nombre, porcentaje]) => ({ nombre, porcentaje })),
  ];
  // The last of each stays: the one with a percentage, or else the one with its accents, which sorts behind.
  return [...new Map(personas.map((p) => [normalizarBusqueda(p.nombre), p])).values()].sort((a, b) =>
    a.nombre.localeCompare(b.nombre, LOCALE),
  );
}

export function guardarComisionPersona(db: Base, datos: Campos, usuarioId: number): PersonaConComision[] {
  const escrito = nombrePersona(datos.nombre);
  if (!escrito) throw new ErrorUsuario('Elegí la persona.');
  const porcentaje = leerPorcentaje(datos.porcentaje, [0, 100], 'Revisá el porcentaje.', 'Entre 0 y 100 %.');
  // Reading the map, replacing it and writing the audit entry go together, so a failure leaves
  // neither a change without its entry nor the reverse.
  return transaccion(db, () => {
    const porcentajes = leerComisionesPersonas(db);
    // A spelling already stored wins over the one just typed. With several stored, the last is
    // taken, the same that personasConComision shows.
    const nombre = [...porcentajes.keys()].findLast(esLaMisma(escrito)) ?? escrito;
    // 0 % removes the person from the map instead of storing a zero.
    ponerComision(db, nombre, porcentaje === 0 ? [] : [[nombre, porcentaje]]);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'comisiones_personas',
      descripcion: `Puso la comisión de ${nombre} en ${formatearNumero(porcentaje)} %`,
      antes: { porcentajes: Object.fromEntries(porcentajes) },
      despues: { nombre, porcentaje },
    });
    return personasConComision(db);
  });
}

/** Of that person alone: the others may have been changed since. */
export const deshacerComision: Deshacedor = (db, { antes, despues }) => {
  const nombre = texto(campos(despues).nombre);
  // The entry holds everybody's earlier percentages, but only this person's are put back. If ANA
  // went from 10 to 20 and LUIS was changed later, undoing the first gives ANA her 10 and leaves
  // LUIS alone. Somebody who had none before ends up with none.
  const suyas = [...aPorcentajes(campos(antes).porcentajes)].filter(([otro]) => esLaMisma(nombre)(otro));
  ponerComision(db, nombre, suyas);
};

const esLaMisma = (persona: string) => (otra: string) =>
  normalizarBusqueda(otra) === normalizarBusqueda(persona);

function leerComisionesPersonas(db: Base): Map<string, number> {
  return aPorcentajes(leerAjuste(db, 'comisiones_personas'));
}

function aPorcentajes(guardados: unknown): Map<string, number> {
  // A stored value that is no number becomes 0 instead of spreading NaN into the commissions.
  return new Map(Object.entries(campos(guardados)).map(([nombre, valor]) => [nombre, numeroDe(valor) || 0]));
}

/** In place of all that the person had, however it was written. */
function ponerComision(db: Base, nombre: string, suyas: readonly [string, number][]): void {
  // The setting is read again at this point, so the others keep their current percentages. Every
  // spelling of the person goes.
  const deOtros = [...leerComisionesPersonas(db)].filter(([otro]) => !esLaMisma(nombre)(otro));
  guardarAjuste(db, 'comisiones_personas', Object.fromEntries([...deOtros, ...suyas]));
}

/**
 * The fields that are added up across batches. A new sum in Trabajado has to be listed here too,
 * or the report keeps only the first batch's value.
 */
const SUMABLES = ['ordenes', 'horas', 'totalCentavos', 'conAbonoCentavos'] as const;

/** Of the subscription of the line `i`: what its bundle was sold for, shared among its washes. */
const VALOR_DEL_LAVADO = sql`(
  SELECT 1.0 * COALESCE(
           (SELECT vi.total_centavos * 1.0 / vi.cantidad FROM venta_items vi INDEXED BY ix_venta_items_venta
            WHERE vi.venta_id = a.venta_id AND vi.producto_id = a.producto_id AND vi.cantidad > 0
            ORDER BY vi.id LIMIT 1),
           (SELECT precio_centavos FROM productos WHERE id = a.producto_id)) / a.lavados
  FROM abonos a WHERE a.id = i.abono_id)`;

/**
 * One row per normalised name, for the labour lines that are not marked `del_cliente`. Hours come
 * only from lines without a variant whose description ends in POR_HORA. A covered wash is worth
 * its share of the bundle: one sold for 40000 with 4 washes gives 10000 each, so a line with
 * quantity 2 adds 20000, and a quantity that rounds to 0 still counts as one wash. TOTAL gives 0
 * where SUM would give NULL.
 */
function trabajadoEn(db: Base, ordenIds: readonly number[]): Trabajado[] {
  return filas(
    db,
    sql`SELECT COALESCE(i.mecanico, ${SIN_INDICAR}) AS mecanico, COUNT(DISTINCT i.orden_id) AS ordenes,
               TOTAL(i.cantidad) FILTER (WHERE i.variante_id IS NULL AND i.descripcion LIKE ${`%${POR_HORA}`}) AS horas,
               TOTAL(ROUND(i.precio_centavos * i.cantidad)) AS totalCentavos,
               TOTAL(ROUND(${VALOR_DEL_LAVADO} * MAX(1, ROUND(i.cantidad))))
                 FILTER (WHERE i.abono_id IS NOT NULL) AS conAbonoCentavos
        FROM orden_items i
        WHERE i.orden_id IN ${conjunto(ordenIds)} AND i.activo = 1 AND i.del_cliente = 0 AND ${TIPO} = 'trabajo'
        GROUP BY normalizar(i.mecanico)`,
  );
}
