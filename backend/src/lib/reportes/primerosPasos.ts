/*
 * Works out the checklist for setting up a business, and keeps what the owner chose about it. Only
 * the skipped steps and whether the list is closed are stored, in one setting; `pasosHechos` reads
 * the rest from the data on every call. `cambiarPrimerosPasos` changes that setting and answers
 * with the list worked out again.
 */
import type { Base } from '../../db/conexion.ts';
import { dato, type Sql, sql } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerComercio } from '../nucleo/comercio.ts';
import { type Campos, campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { estadoRescate } from '../nucleo/rescate.ts';
import { ticketConfigurado } from '../ventas/ticket.ts';

/**
 * The order here is that of the list, and `Paso` comes from it. A new step also needs its entry in
 * `pasosHechos`, or the code doesn't compile.
 */
export const PASOS = [
  'comercio',
  'ticket',
  'articulos',
  'proveedor',
  'empleados',
  'rescate',
  'venta',
] as const;

export type Paso = (typeof PASOS)[number];

export interface PrimerosPasos {
  pasos: { id: Paso; hecho: boolean; omitido: boolean }[];
  cerrado: boolean;
}

const AJUSTE = 'primeros_pasos';

/** The owner's checklist. Nobody ticks a step: the data shows whether it is done. */
export function primerosPasos(db: Base): PrimerosPasos {
  const { omitidos, cerrado } = leerElegido(db);
  const hechos = pasosHechos(db);
  return { pasos: PASOS.map((id) => ({ id, hecho: hechos[id], omitido: omitidos.has(id) })), cerrado };
}

/** Skips a step (`omitir`), brings one back (`volver`), closes or reopens the list (`cerrado`). */
export function cambiarPrimerosPasos(db: Base, { omitir, volver, cerrado }: Campos): PrimerosPasos {
  const elegido = leerElegido(db);
  if (omitir !== undefined) {
    // This throws before anything is saved, so a request with an unknown step changes nothing.
    if (!esPaso(omitir)) throw new ErrorUsuario('Ese paso no existe.');
    elegido.omitidos.add(omitir);
  }
  // An unknown step is ignored here. As this comes after `omitir`, a step named in both ends up
  // not skipped.
  if (esPaso(volver)) elegido.omitidos.delete(volver);
  // A Set would be lost in JSON, so the steps are stored as a list.
  guardarAjuste(db, AJUSTE, {
    omitidos: [...elegido.omitidos],
    cerrado: cerrado === undefined ? elegido.cerrado : Boolean(cerrado),
  });
  return primerosPasos(db);
}

const esPaso = (valor: unknown): valor is Paso => PASOS.some((paso) => paso === valor);

function leerElegido(db: Base): { omitidos: Set<Paso>; cerrado: boolean } {
  const { omitidos, cerrado } = campos(leerAjuste(db, AJUSTE));
  // What was stored isn't taken for granted: without a list nothing is skipped, and ids that
  // aren't in `PASOS` are dropped.
  return {
    omitidos: new Set(Array.isArray(omitidos) ? omitidos.filter(esPaso) : []),
    cerrado: cerrado === true,
  };
}

function pasosHechos(db: Base): Record<Paso, boolean> {
  // `cuales` carries the table and its WHERE together. One row is enough, so nothing is counted.
  const hay = (cuales: Sql) => dato(db, sql`SELECT 1 FROM ${cuales} LIMIT 1`) !== undefined;
  // A business with units is judged by its units and operations, and any other by its products and
  // closed sales.
  const esAgencia = funcionesActivas(db).has('unidades');
  const comercio = leerComercio(db);
  return {
    comercio: Boolean(comercio?.domicilio || comercio?.telefono || comercio?.cuit),
    ticket: ticketConfigurado(db),
    articulos: hay(esAgencia ? sql`unidades WHERE activo = 1` : sql`productos WHERE activo = 1`),
    proveedor: hay(sql`compras WHERE estado <> 'anulada'`),
    empleados: hay(sql`usuarios WHERE activo = 1 AND es_dueno = 0`),
    rescate: estadoRescate(db).creado !== null,
    venta: hay(esAgencia ? sql`operaciones WHERE estado <> 'anulada'` : sql`ventas WHERE estado = 'cerrada'`),
  };
}
