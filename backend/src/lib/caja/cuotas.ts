/*
 * Keeps the instalment plans in the `cuotas` setting and puts them through the same clean-up on
 * writing and on reading, so callers get rounded, valid plans in ascending order whatever the
 * stored value holds.
 */
import { leerNumero, redondear } from '#shared/formato.ts';
import { esPlanValido, PLANES_MAXIMO, type PlanCuotas, REVISAR_CUOTAS } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { listaDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

export function leerCuotas(db: Base): PlanCuotas[] {
  return limpiarPlanes(leerAjuste(db, 'cuotas'));
}

/** An empty list offers no instalments. */
export function guardarCuotas(db: Base, valor: unknown): PlanCuotas[] {
  const planes = limpiarPlanes(valor);
  // Rows that fail are dropped silently while one good row remains; when none does, saving would
  // wipe the plans, so it is refused.
  if (planes.length === 0 && Array.isArray(valor) && valor.length > 0) {
    throw new ErrorUsuario(REVISAR_CUOTAS);
  }
  guardarAjuste(db, 'cuotas', planes);
  return planes;
}

/**
 * Rounding comes before the filter so that the values judged are the ones kept, and sorting before
 * the cut, so the longest plans fall off.
 */
function limpiarPlanes(valor: unknown): PlanCuotas[] {
  return listaDe(valor)
    .map(({ cuotas, recargo }) => ({
      cuotas: redondear(leerNumero(cuotas), 0),
      recargo: redondear(leerNumero(recargo), 1),
    }))
    .filter(esPlanValido)
    .sort((a, b) => a.cuotas - b.cuotas)
    .slice(0, PLANES_MAXIMO);
}
