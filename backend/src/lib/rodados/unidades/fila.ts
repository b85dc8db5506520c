/*
 * Describes a row of `unidades` as it is stored and gives the basic reads of it. `filaUnidad`
 * takes any row by its id, `unidadActiva` turns a missing or switched-off one into a not-found
 * error, and `contratoDe` picks the consignment terms out of the columns. Amounts are in cents of
 * the row's own currency.
 */
import type { Contrato } from '#shared/agencia.ts';
import type { EstadoUnidad, Moneda, Origen, TipoUnidad } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, sql } from '../../../db/sql.ts';
import { noEncontrado } from '../../nucleo/errores.ts';

/** The columns that a person types. */
export type ValoresUnidad = {
  tipo: TipoUnidad;
  marca: string;
  modelo: string;
  version: string | null;
  anio: number | null;
  dominio: string | null;
  chasis: string | null;
  motor: string | null;
  color: string | null;
  km: number | null;
  combustible: string | null;
  transmision: 'manual' | 'automatica' | null;
  puertas: number | null;
  cilindrada: number | null;
  condicion: 'usada' | '0km';
  origen: Origen;
  origen_cliente_id: number | null;
  origen_proveedor_id: number | null;
  origen_nombre: string | null;
  origen_documento: string | null;
  moneda: Moneda;
  costo_centavos: number;
  precio_centavos: number;
  /**
   * Null means that no floor was set.
   */
  precio_minimo_centavos: number | null;
  ingreso: string;
  /**
   * JSON text, parsed when the unit is read for an answer.
   */
  papeles: string;
  notas: string | null;
};

export interface FilaUnidad extends ValoresUnidad {
  id: number;
  estado: EstadoUnidad;
  activo: 0 | 1;
  /**
   * Type and value make a contract only together; the expiry may be missing.
   */
  consig_comision_tipo: Contrato['comisionTipo'] | null;
  consig_comision_valor: number | null;
  consig_vence: string | null;
}

/** Also one that was switched off. */
export function filaUnidad(db: Base, id: number): FilaUnidad | undefined {
  return fila<FilaUnidad>(db, sql`SELECT * FROM unidades WHERE id = ${id}`);
}

/**
 * For steps that change a unit: they get a row that exists and is switched on, or the error.
 */
export function unidadActiva(db: Base, id: number): FilaUnidad {
  const unidad = filaUnidad(db, id);
  if (!unidad?.activo) throw noEncontrado('esa unidad');
  return unidad;
}

export type FilaContrato = Pick<
  FilaUnidad,
  'consig_comision_tipo' | 'consig_comision_valor' | 'consig_vence'
>;

export function contratoDe(unidad: FilaContrato): Contrato | null {
  const { consig_comision_tipo: comisionTipo, consig_comision_valor: comisionValor } = unidad;
  // The value is compared with null and not tested for truth, so a commission of 0 still counts as
  // a contract.
  return comisionTipo && comisionValor !== null
    ? { comisionTipo, comisionValor, vence: unidad.consig_vence }
    : null;
}
