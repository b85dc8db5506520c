import { alcanza } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { descuentoDelReintegro, esMedio, type Medio, type MedioPago } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, ejecutar, filas, sql } from '../../db/sql.ts';
import { anotarMovimiento } from '../clientes/cuenta.ts';
import { SALDO } from '../clientes/ficha.ts';
import { campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import type { VentaEnCurso } from './contexto.ts';
import type { VentaAnotada } from './especiales.ts';
import { estaHabilitado } from './pagos.ts';
import type { Renglon } from './renglones.ts';
import { valeDeCambio } from './vales.ts';
import { vecinosDe } from './vecinos.ts';

/** How the shop pays when what came back is worth more than what went out. */

/** Something that the customer, or an insurer, still owes for the goods that come back. */
export interface Deuda {
  medio: 'cuenta' | 'plan';
  /** The customer whose account it is, or the plan. */
  refId: number;
  nombre: string;
  importeCentavos: number;
  /** It pays the repair that comes back. */
  aseguradora?: boolean;
}

export interface Reintegro {
  /** The part of the negative total that was never paid, and so doesn't go back. */
  descuentoCentavos: number;
  /** They come off first. */
  deudas: Deuda[];
  /** What is left to give, in the way that was chosen. */
  aDevolverCentavos: number;
}

type Forma = Medio | 'cuenta' | null;

/** Where the money goes that the shop owes; null is an exchange voucher. */
export function leerFormaDeReintegro(v: VentaEnCurso, total: number, medios: readonly MedioPago[]): Forma {
  if (total >= 0 || v.entrada.reintegro == null) return null;
  const { medio } = campos(v.entrada.reintegro);
  if (medio === 'cuenta' && v.funciones.has('cuenta_corriente') && v.clienteId !== null) {
    if (v.puedeAnular || v.pedido || alcanza(v.permisos.cuenta_corriente, 'editar')) return medio;
    throw new ErrorUsuario(
      'Acreditarlo en la cuenta lo hace el dueño o quien maneja la cuenta corriente.',
      undefined,
      403,
    );
  }
  if (!v.puedeAnular) {
    throw new ErrorUsuario(
      'Devolver la plata lo hace el dueño o quien puede anular ventas.',
      'Dale un vale de cambio, o pedile al dueño que haga la devolución.',
      403,
    );
  }
  if (!esMedio(medio) || !estaHabilitado(medios, medio)) {
    throw new ErrorUsuario('Elegí cómo se le devuelve la plata.');
  }
  return medio;
}

export function calcularReintegro(
  { db }: VentaEnCurso,
  total: number,
  renglones: readonly Renglon[],
): Reintegro {
  const vueltas = renglones
    .filter((r) => r.cantidad < 0)
    .map((r) => ({ valorCentavos: -r.total, descuentoPagoCentavos: r.descuentoPago ?? 0 }));
  const descuentoCentavos = descuentoDelReintegro(total, vueltas);
  const leToca = Math.max(0, -total - descuentoCentavos);
  const deudas = deudasQueBajan(
    db,
    renglones.flatMap((r) => r.vendido?.itemId ?? []),
    leToca,
  );
  return {
    descuentoCentavos,
    deudas,
    aDevolverCentavos: leToca - sumarPor(deudas, (d) => d.importeCentavos),
  };
}

/**
 * What is still owed for those sold lines, out of `leToca`: nobody is paid for what they haven't paid. An insurer's
 * part comes first: the customer's own is owed for as long as there is a repair.
 */
export function deudasQueBajan(db: Base, itemIds: readonly number[], leToca: number): Deuda[] {
  if (itemIds.length === 0 || leToca <= 0) return [];
  const ventas = deDondeVienen(db, itemIds);
  const deudas: Deuda[] = [...vecinosDe(db).planes.deudasDePlanes(db, ventas), ...deudasEnCuenta(db, ventas)];
  let queda = leToca;
  return [...deudas.filter((d) => d.aseguradora), ...deudas.filter((d) => !d.aseguradora)].flatMap(
    (deuda) => {
      const importeCentavos = Math.min(Math.max(0, deuda.importeCentavos), queda);
      queda -= importeCentavos;
      return importeCentavos > 0 ? [{ ...deuda, importeCentavos }] : [];
    },
  );
}

export function reintegrar(
  v: VentaEnCurso,
  venta: VentaAnotada,
  { descuentoCentavos, deudas, aDevolverCentavos }: Reintegro,
  forma: Forma,
): void {
  const partes: Parte[] = [...deudas];
  if (aDevolverCentavos > 0) {
    const refId = forma === 'cuenta' ? venta.clienteId : null;
    const yaEsta = partes.findIndex((parte) => parte.medio === forma && parte.refId === refId);
    const [deuda] = yaEsta < 0 ? [] : partes.splice(yaEsta, 1);
    const importeCentavos = aDevolverCentavos + (deuda?.importeCentavos ?? 0);
    if (forma) partes.push({ medio: forma, refId, importeCentavos });
    else valeDeCambio(v.db, importeCentavos, venta.id, venta.numero, venta.cliente, v.usuarioId);
  }
  // The payments make up the total: the last one has in it what isn't given back.
  const enVale = forma === null && aDevolverCentavos > 0;
  partes.forEach((parte, i) => {
    anotarReintegro(v, venta, parte, i === partes.length - 1 && !enVale ? descuentoCentavos : 0);
  });
}

interface Parte extends Omit<Deuda, 'nombre' | 'medio' | 'refId'> {
  medio: Medio | Deuda['medio'];
  refId: number | null;
}

function anotarReintegro(
  { db, vecinos, usuarioId }: VentaEnCurso,
  { id: ventaId, numero }: VentaAnotada,
  { medio, refId, importeCentavos }: Parte,
  recargo: number,
): void {
  ejecutar(
    db,
    sql`INSERT INTO venta_pagos (venta_id, medio, importe_centavos, recargo_centavos, recibido_centavos, ref_id)
        VALUES (${ventaId}, ${medio}, ${-importeCentavos - recargo}, ${recargo}, 0, ${refId})`,
  );
  if (refId === null) return;
  if (medio === 'plan') vecinos.planes.descontarDelPlan(db, refId, importeCentavos, ventaId, usuarioId);
  else {
    const detalle = `Devolución (venta N.º ${numero})`;
    anotarMovimiento(db, {
      clienteId: refId,
      tipo: 'compra',
      importe: -importeCentavos,
      ventaId,
      detalle,
      usuarioId,
    });
  }
}

/** The sales that the goods come from, also through exchanges in between. */
function deDondeVienen(db: Base, itemIds: readonly number[]): number[] {
  return columna<number>(
    db,
    sql`WITH RECURSIVE origenes (id) AS (
          SELECT venta_id FROM venta_items WHERE id IN ${conjunto(itemIds)}
          UNION
          SELECT vendido.venta_id FROM origenes
          JOIN venta_items d ON d.venta_id = origenes.id JOIN venta_items vendido ON vendido.id = d.devuelve_item_id)
        SELECT id FROM origenes`,
  );
}

/**
 * What those sales charged to accounts and returns haven't taken off, as far as the accounts still owe it. A return
 * from several sales counts for each with that one's part. What an insurer paid already goes back to the insurer.
 */
function deudasEnCuenta(db: Base, ventaIds: readonly number[]): Deuda[] {
  const ventas = conjunto(ventaIds);
  return filas<{ refId: number; nombre: string; importeCentavos: number; aseguradora: 0 | 1 }>(
    db,
    sql`WITH vueltas AS (
          SELECT d.venta_id, vendido.venta_id AS de,
                 1.0 * SUM(d.total_centavos) / SUM(SUM(d.total_centavos)) OVER (PARTITION BY d.venta_id) AS parte
          FROM venta_items d JOIN venta_items vendido ON vendido.id = d.devuelve_item_id
          WHERE d.venta_id IN (SELECT otro.venta_id FROM venta_items i JOIN venta_items otro ON otro.devuelve_item_id = i.id
                               WHERE i.venta_id IN ${ventas})
          GROUP BY d.venta_id, de),
        cargos AS (
          SELECT p.venta_id, p.ref_id, p.importe_centavos + p.recargo_centavos AS importe FROM venta_pagos p
          WHERE p.venta_id IN ${ventas} AND p.medio = 'cuenta' AND p.importe_centavos > 0
          UNION ALL
          SELECT v.de, p.ref_id, CAST((p.importe_centavos + p.recargo_centavos) * v.parte AS INTEGER)
          FROM vueltas v JOIN venta_pagos p ON p.venta_id = v.venta_id
          JOIN ventas vuelta ON vuelta.id = v.venta_id AND vuelta.estado = 'cerrada'
          WHERE v.de IN ${ventas} AND p.medio = 'cuenta' AND p.importe_centavos < 0),
        quedan AS (
          SELECT ref_id, MAX(0, SUM(importe)) AS importe, ref_id IS o.aseguradora_id AS paga_el_arreglo
          FROM cargos JOIN ventas v ON v.id = cargos.venta_id LEFT JOIN ordenes_trabajo o ON o.id = v.orden_id
          WHERE v.estado = 'cerrada' GROUP BY v.id, ref_id)
        SELECT c.id AS refId, c.nombre, MAX(paga_el_arreglo) AS aseguradora,
               IIF(MAX(paga_el_arreglo), SUM(importe), MIN(${SALDO}, SUM(importe))) AS importeCentavos
        FROM quedan JOIN clientes c ON c.id = ref_id GROUP BY c.id`,
  ).map(({ aseguradora, ...deuda }) => ({ medio: 'cuenta', ...deuda, aseguradora: aseguradora === 1 }));
}
