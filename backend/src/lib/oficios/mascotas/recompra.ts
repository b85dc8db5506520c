/*
 * Foretells when each customer will run out of a pet food, from the closed sales of the last 400
 * days. recompras reads the foods on sale, has comprasPorCliente gather the purchase days, adds a
 * number of days to the latest one and keeps what falls within its window. Only then does
 * conSusClientes attach the customer, the pets and the notice. A notice is stored with its instant
 * and counts until a later purchase outdates it, so nothing has to clear it. resumenAvisosMascotas
 * counts what has no notice, here and among the reminders.
 */
import { fechaLocalISO, sumarDias } from '#shared/formato.ts';
import { DIAS_DE_UNA_BOLSA, diasQueDura } from '#shared/mascotas.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, conjunto, dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { campos } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { crearRespiro, tramosDeVentas } from '../../nucleo/respiro.ts';
import { recordatoriosProximos } from './recordatorios.ts';

/** Whose bag of food is running out, by the rhythm at which they buy it. Nothing is stored but the notices. */

export interface Recompra {
  clienteId: number;
  cliente: string;
  telefono: string | null;
  productoId: number;
  producto: string;
  /**
   * The instant of the sale, whereas seTermina is a calendar day without a time.
   */
  ultimaCompra: string;
  seTermina: string;
  /** null after a single purchase. */
  cadaDias: number | null;
  /**
   * Also null when the stored notice is older than ultimaCompra.
   */
  avisado: string | null;
  mascotas: string[];
}

const DIA_MS = 86_400_000;
const DIAS_DE_HISTORIA = 400;
/** Somebody whose bag ran out longer ago buys elsewhere by now. */
const DIAS_DE_GRACIA = 21;
/**
 * Six purchases leave at most five gaps for the mean, so an old habit stops weighing on it.
 */
const COMPRAS_QUE_CUENTAN = 6;

/** Those that run out up to that many days from now, the soonest first. */
export async function recompras(db: Base, dias = 7, ahora = new Date()): Promise<Recompra[]> {
  const hoy = fechaLocalISO(ahora);
  // Both ends belong to the window: with dias = 7 it runs from 21 days ago to 7 days ahead. The
  // days are compared as text, which works because year-month-day sorts by time.
  const [desde, hasta] = [sumarDias(hoy, -DIAS_DE_GRACIA), sumarDias(hoy, dias)];
  const alimentos = leerAlimentos(db);
  const respirar = crearRespiro();
  const previstas: Prevista[] = [];
  for (const [clienteId, compras] of await comprasPorCliente(db, [...alimentos.keys()], ahora)) {
    for (const [productoId, { fechas }] of compras) {
      const alimento = alimentos.get(productoId);
      const ultimaCompra = fechas.at(-1);
      if (!alimento || !ultimaCompra) continue;
      // Whoever tried another food since has changed over. One that they bought before, or a cat's, is for another bowl.
      const cambio = [...compras].some(
        ([otro, { primera }]) =>
          alimentos.get(otro)?.categoriaId === alimento.categoriaId && diaDe(primera) > diaDe(ultimaCompra),
      );
      // With food A bought on days 1 and 30 and B on days 10 and 40, both stay, since neither was
      // first bought after the other's latest purchase. Had B begun on day 35, A would be dropped.
      if (cambio) continue;
      const cadaDias = ritmo(fechas);
      // A single purchase has no rhythm, so the duration of the bag itself stands in for it.
      const seTermina = sumarDias(diaDe(ultimaCompra), cadaDias ?? alimento.dura);
      if (seTermina < desde || seTermina > hasta) continue;
      previstas.push({ clienteId, productoId, producto: alimento.nombre, ultimaCompra, seTermina, cadaDias });
    }
    await respirar();
  }
  // Ties on the day are settled by the ids, so the order is the same on every call.
  return conSusClientes(db, previstas).sort(
    (a, b) =>
      a.seTermina.localeCompare(b.seTermina) || a.clienteId - b.clienteId || a.productoId - b.productoId,
  );
}

/** Holds until the customer buys that food again. */
export function avisoRecompra(db: Base, clienteId: number, productoId: number): void {
  // Both ids are checked before the write, so an unknown one ends in an error with no notice
  // stored.
  if (!dato(db, sql`SELECT 1 FROM clientes WHERE id = ${clienteId}`)) throw noEncontrado('ese cliente');
  if (!dato(db, sql`SELECT 1 FROM productos WHERE id = ${productoId}`)) throw noEncontrado('ese {producto}');
  // There is one row per customer and food. A second notice replaces the instant of the first, and
  // conSusClientes compares that instant with the latest purchase.
  ejecutar(
    db,
    sql`INSERT INTO recompra_avisos (cliente_id, producto_id, avisado)
        VALUES (${clienteId}, ${productoId}, ${new Date().toISOString()})
        ON CONFLICT (cliente_id, producto_id) DO UPDATE SET avisado = excluded.avisado`,
  );
}

/** For the home screen: what falls due within three days, and nobody was told of. */
export async function resumenAvisosMascotas(db: Base): Promise<{ recordatorios: number; recompras: number }> {
  const sinAvisar = (avisos: readonly { avisado: string | null }[]) =>
    avisos.filter((a) => !a.avisado).length;
  return {
    recordatorios: sinAvisar(recordatoriosProximos(db, 3)),
    recompras: sinAvisar(await recompras(db, 3)),
  };
}

/**
 * By product id, the active products sold by the unit in a category whose name contains
 * "alimento"; LIKE ignores the case of plain letters in SQLite. Renaming such a category can
 * therefore empty the list. dura falls back to DIAS_DE_UNA_BOLSA when the attributes yield no
 * duration.
 */
function leerAlimentos(db: Base): Map<number, { nombre: string; categoriaId: number; dura: number }> {
  const alimentos = filas<{ id: number; nombre: string; categoriaId: number; atributos: string }>(
    db,
    sql`SELECT id, nombre, categoria_id AS categoriaId, atributos FROM productos
        WHERE activo = 1 AND unidad = 'u' AND categoria_id IN (SELECT id FROM categorias WHERE nombre LIKE '%alimento%')`,
  );
  return new Map(
    alimentos.map(({ id, nombre, categoriaId, atributos }) => [
      id,
      { nombre, categoriaId, dura: diasQueDura(campos(leerJson(atributos))) ?? DIAS_DE_UNA_BOLSA },
    ]),
  );
}

interface Compras {
  /**
   * The first purchase within the history read. It is kept even after it has dropped out of
   * fechas, because the check for a change of food needs it.
   */
  primera: string;
  /** The instants of the latest, one a day, the oldest first. */
  fechas: string[];
}

/** Of each food, by customer. */
async function comprasPorCliente(
  db: Base,
  alimentos: number[],
  ahora: Date,
): Promise<Map<number, Map<number, Compras>>> {
  const porCliente = new Map<number, Map<number, Compras>>();
  const esAlimento = new Set(alimentos);
  const desde = new Date(ahora.getTime() - DIAS_DE_HISTORIA * DIA_MS).toISOString();
  // Each slice excludes its upper end, so a sale on the boundary is not read twice. The code below
  // takes the last entry of fechas for the latest, so the slices must come oldest first, as the
  // rows within each do.
  for await (const tramo of tramosDeVentas(db, { desde })) {
    const renglones = filas<{ clienteId: number; productoId: number; fecha: string }>(
      db,
      sql`SELECT v.cliente_id AS clienteId, i.producto_id AS productoId, v.fecha
          FROM ventas v INDEXED BY ix_ventas_fecha CROSS JOIN venta_items i ON i.venta_id = v.id
          WHERE v.fecha >= ${tramo.desde} AND v.fecha < ${tramo.hasta}
            AND v.estado = 'cerrada' AND v.cliente_id IS NOT NULL AND i.cantidad > 0
          ORDER BY v.fecha`,
    );
    for (const { clienteId, productoId, fecha } of renglones) {
      if (!esAlimento.has(productoId)) continue;
      const porAlimento = porCliente.get(clienteId) ?? new Map<number, Compras>();
      porCliente.set(clienteId, porAlimento);
      const { primera, fechas } = porAlimento.get(productoId) ?? { primera: fecha, fechas: [] };
      const anterior = fechas.at(-1);
      // Two sales on one day count as one purchase. Otherwise days 0, 30 and 30 would give a mean
      // of 15 instead of 30.
      if (anterior && diaDe(anterior) === diaDe(fecha)) continue;
      // slice(1 - 6) keeps the last five, and the new one makes six.
      porAlimento.set(productoId, {
        primera,
        fechas: [...fechas.slice(1 - COMPRAS_QUE_CUENTAN), fecha],
      });
    }
  }
  return porCliente;
}

/**
 * Purchases are compared by local day, not by the day written in the stored instant.
 */
const diaDe = (instante: string) => fechaLocalISO(new Date(instante));

/** The mean gap between purchases, in days. */
function ritmo([primera, ...siguientes]: readonly string[]): number | null {
  const ultima = siguientes.at(-1);
  if (!primera || !ultima) return null;
  // The gaps add up to last minus first, so the dates between matter only by their number: days 0,
  // 28 and 62 give 62 / 2 = 31. Anything under 5 becomes 5.
  return Math.max(5, Math.round((Date.parse(ultima) - Date.parse(primera)) / DIA_MS / siguientes.length));
}

type Prevista = Omit<Recompra, 'cliente' | 'telefono' | 'avisado' | 'mascotas'>;

/** Leaves out the customers who are switched off. */
function conSusClientes(db: Base, previstas: readonly Prevista[]): Recompra[] {
  // One set of ids serves the three queries below, instead of three queries per customer.
  const suyos = conjunto(previstas.map((p) => p.clienteId));
  const deCadaUno = <Fila extends { clienteId: number }>(leidas: Fila[]) =>
    agruparPor(leidas, (f) => f.clienteId);
  const clientes = deCadaUno(
    filas<Pick<Recompra, 'clienteId' | 'cliente' | 'telefono'>>(
      db,
      sql`SELECT id AS clienteId, nombre AS cliente, telefono FROM clientes WHERE activo = 1 AND id IN ${suyos}`,
    ),
  );
  const mascotas = deCadaUno(
    filas<{ clienteId: number; nombre: string }>(
      db,
      sql`SELECT cliente_id AS clienteId, nombre FROM mascotas WHERE activo = 1 AND cliente_id IN ${suyos}
          ORDER BY ${alfabetico(sql`nombre`)}`,
    ),
  );
  const avisos = deCadaUno(
    filas<{ clienteId: number; productoId: number; avisado: string }>(
      db,
      sql`SELECT cliente_id AS clienteId, producto_id AS productoId, avisado FROM recompra_avisos
          WHERE cliente_id IN ${suyos}`,
    ),
  );
  // A customer missing from the map yields an empty list, and flatMap drops the prediction.
  return previstas.flatMap((p) =>
    (clientes.get(p.clienteId) ?? []).map((cliente) => ({
      ...p,
      ...cliente,
      avisado:
        avisos.get(p.clienteId)?.find((a) => a.productoId === p.productoId && a.avisado > p.ultimaCompra)
          ?.avisado ?? null,
      mascotas: (mascotas.get(p.clienteId) ?? []).map((m) => m.nombre),
    })),
  );
}
