import { alcanza } from '#shared/permisos.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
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

/** Something that the customer, or an insurer, still owes for the goods that come back, or that an online store repays. */
export interface Deuda {
  medio: 'cuenta' | 'plan' | 'tienda';
  /** The customer whose account it is, the plan, or the store's order. */
  refId: number;
  nombre: string;
  importeCentavos: number;
  /** Who bought the goods, and still owes them. */
  clienteId?: number;
  /** It pays the repair that comes back. */
  aseguradora?: boolean;
}

/** Some of it may be owed for another sale that came back too. */
interface DeudaDeVenta extends Deuda {
  deVentaId?: number;
  /** All that the account owes, for whatever it may be. */
  saldoCentavos: number;
}

interface Vuelta {
  /** None without a ticket. */
  itemId: number | undefined;
  /** What was paid for it, or should have been. */
  valorCentavos: number;
}

export interface Reintegro {
  /** The part of the negative total that was never paid, and so doesn't go back. */
  descuentoCentavos: number;
  /** They come off first. */
  deudas: DeudaDeVenta[];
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
  const vuelven = renglones.filter((r) => r.cantidad < 0);
  const descuentoCentavos = descuentoDelReintegro(
    total,
    vuelven.map((r) => ({ valorCentavos: -r.total, descuentoPagoCentavos: r.descuentoPago ?? 0 })),
  );
  const leToca = Math.max(0, -total - descuentoCentavos);
  const deudas = deudasQueBajan(
    db,
    vuelven.map((r) => ({ itemId: r.vendido?.itemId, valorCentavos: -r.total - (r.descuentoPago ?? 0) })),
    leToca,
  );
  return {
    descuentoCentavos,
    deudas,
    aDevolverCentavos: leToca - sumarPor(deudas, (d) => d.importeCentavos),
  };
}

/** For whoever is at the till, who needn't know all that an account owes. */
export const deudasParaMostrar = (db: Base, vueltas: readonly Vuelta[], leToca: number): Deuda[] =>
  juntar(deudasQueBajan(db, vueltas, leToca), enQue).map(
    ({ saldoCentavos: _, deVentaId: _deVenta, ...deuda }) => deuda,
  );

/** What is still owed for each of the things that come back, out of `leToca`: nobody is paid for what they haven't paid. */
function deudasQueBajan(db: Base, vueltas: readonly Vuelta[], leToca: number): DeudaDeVenta[] {
  const bajan: DeudaDeVenta[] = [];
  const yaBaja = (cuales: (deuda: DeudaDeVenta) => boolean) =>
    sumarPor(bajan.filter(cuales), (d) => d.importeCentavos);
  for (const { itemId, valorCentavos } of vueltas) {
    let queda = Math.min(valorCentavos, leToca - yaBaja(() => true));
    if (itemId === undefined || queda <= 0) continue;
    for (const deuda of deudasPor(db, itemId)) {
      const suya = (otra: DeudaDeVenta) => otra.medio === deuda.medio && otra.refId === deuda.refId;
      const importeCentavos = Math.min(
        queda,
        deuda.importeCentavos - yaBaja((otra) => suya(otra) && otra.deVentaId === deuda.deVentaId),
        deuda.saldoCentavos - yaBaja(suya),
      );
      if (importeCentavos <= 0) continue;
      queda -= importeCentavos;
      bajan.push({ ...deuda, importeCentavos });
    }
  }
  return juntar(bajan, (d) => `${enQue(d)} ${d.deVentaId}`);
}

const enQue = ({ medio, refId }: Parte) => `${medio} ${refId}`;

/** One for each key, with what all of that key come to. */
function juntar<P extends Parte>(partes: readonly P[], claveDe: (parte: P) => string): P[] {
  return [...agruparPor(partes, claveDe).values()].flatMap((suyas) =>
    suyas
      .slice(0, 1)
      .map((parte) => ({ ...parte, importeCentavos: sumarPor(suyas, (p) => p.importeCentavos) })),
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
    if (forma) partes.push({ medio: forma, refId, importeCentavos: aDevolverCentavos });
    else valeDeCambio(v.db, aDevolverCentavos, venta.id, venta.numero, venta.cliente, v.usuarioId);
  }
  for (const parte of partes) bajarDeuda(v, venta, parte);
  // The payments make up the total: the last one has in it what isn't given back.
  const enVale = forma === null && aDevolverCentavos > 0;
  juntar(partes, enQue).forEach(({ medio, refId, importeCentavos }, i, pagos) => {
    const recargo = i === pagos.length - 1 && !enVale ? descuentoCentavos : 0;
    ejecutar(
      v.db,
      sql`INSERT INTO venta_pagos (venta_id, medio, importe_centavos, recargo_centavos, recibido_centavos, ref_id)
          VALUES (${venta.id}, ${medio}, ${-importeCentavos - recargo}, ${recargo}, 0, ${refId})`,
    );
  });
}

interface Parte {
  medio: Medio | Deuda['medio'];
  refId: number | null;
  importeCentavos: number;
  deVentaId?: number;
}

function bajarDeuda(
  { db, vecinos, usuarioId }: VentaEnCurso,
  { id: ventaId, numero }: VentaAnotada,
  { medio, refId, importeCentavos, deVentaId }: Parte,
): void {
  if (refId === null || medio === 'tienda') return;
  if (medio === 'plan') vecinos.planes.descontarDelPlan(db, refId, importeCentavos, ventaId, usuarioId);
  else {
    anotarMovimiento(db, {
      clienteId: refId,
      tipo: 'compra',
      importe: -importeCentavos,
      ventaId,
      deVentaId,
      detalle: `Devolución (venta N.º ${numero})`,
      usuarioId,
    });
  }
}

/** An insurer's part comes first: the customer's own is owed for as long as there is a repair. */
function deudasPor(db: Base, itemId: number): DeudaDeVenta[] {
  const ventas = deDondeViene(db, itemId);
  const enCuenta = deudasEnCuenta(db, ventas);
  const { planes, tiendas } = vecinosDe(db);
  const otras = [...tiendas.devuelvenLasTiendas(db, ventas), ...planes.deudasDePlanes(db, ventas)];
  return [
    ...enCuenta.filter((d) => d.aseguradora),
    ...otras.map((otra) => ({ ...otra, saldoCentavos: otra.importeCentavos })),
    ...enCuenta.filter((d) => !d.aseguradora),
  ];
}

/** The sale that the goods come from, and those of what was exchanged for them. */
function deDondeViene(db: Base, itemId: number): number[] {
  return columna<number>(
    db,
    sql`WITH RECURSIVE origenes (id) AS (
          SELECT venta_id FROM venta_items WHERE id = ${itemId}
          UNION
          SELECT vendido.venta_id FROM origenes
          JOIN venta_items d ON d.venta_id = origenes.id JOIN venta_items vendido ON vendido.id = d.devuelve_item_id)
        SELECT id FROM origenes`,
  );
}

/**
 * What each of those sales charged to accounts and returns haven't taken off, as far as the accounts still owe it. The
 * sale itself comes before those that it exchanged goods of, which may still be owed for what else they sold.
 * What an insurer has paid goes back to the insurer all the same.
 */
function deudasEnCuenta(db: Base, ventaIds: readonly number[]): DeudaDeVenta[] {
  const ventas = conjunto(ventaIds);
  return filas<Omit<DeudaDeVenta, 'medio' | 'aseguradora'> & { aseguradora: 0 | 1 }>(
    db,
    sql`SELECT c.id AS refId, c.nombre, v.id AS deVentaId, SUM(m.importe) AS importeCentavos,
               ${SALDO} AS saldoCentavos, c.id IS o.aseguradora_id AS aseguradora
        FROM (SELECT cliente_id, venta_id, importe_centavos AS importe FROM cuenta_movimientos
              WHERE venta_id IN ${ventas} AND activo = 1 AND importe_centavos > 0
              UNION ALL
              SELECT cliente_id, de_venta_id, importe_centavos FROM cuenta_movimientos
              WHERE de_venta_id IN ${ventas} AND activo = 1) m
        JOIN clientes c ON c.id = m.cliente_id
        JOIN ventas v ON v.id = m.venta_id LEFT JOIN ordenes_trabajo o ON o.id = v.orden_id
        GROUP BY c.id, v.id ORDER BY v.id DESC, c.id`,
  ).map(({ aseguradora, saldoCentavos, ...deuda }) => ({
    medio: 'cuenta',
    ...deuda,
    ...(aseguradora === 0 && { clienteId: deuda.refId }),
    aseguradora: aseguradora === 1,
    saldoCentavos: aseguradora === 1 ? Infinity : saldoCentavos,
  }));
}
