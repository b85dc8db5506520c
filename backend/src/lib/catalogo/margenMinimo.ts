import { leerNumero } from '#shared/formato.ts';
import { MARGEN_MINIMO_GENERAL, MARGEN_MINIMO_RUBRO } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerPorcentaje, loEscrito } from '../nucleo/entrada.ts';
import { leerRubro } from '../nucleo/rubro.ts';

/** In percent of the price. A product that earns less counts as badly priced. */
export function margenMinimo(db: Base): number {
  const rubro = leerRubro(db);
  const delRubro = rubro && MARGEN_MINIMO_RUBRO[rubro];
  // Every database is born with a `margen_minimo`, so only the other key tells that somebody chose it.
  if (delRubro !== undefined && leerAjuste(db, 'margen_minimo_elegido') !== true) return delRubro;
  const guardado = leerNumero(leerAjuste(db, 'margen_minimo'));
  return Number.isNaN(guardado) ? MARGEN_MINIMO_GENERAL : guardado;
}

export function guardarMargenMinimo(db: Base, valor: unknown): number {
  // A field left empty isn't a shop that wants to earn nothing.
  const porcentaje = leerPorcentaje(loEscrito(valor), [0, 95], 'Revisá el porcentaje.', 'Entre 0 y 95 %.');
  transaccion(db, () => {
    guardarAjuste(db, 'margen_minimo', porcentaje);
    guardarAjuste(db, 'margen_minimo_elegido', true);
  });
  return porcentaje;
}
