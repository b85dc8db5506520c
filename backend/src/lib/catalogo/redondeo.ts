import { esRedondeo, type Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerRubro } from '../nucleo/rubro.ts';

/** How the prices that the system proposes are rounded. Until the owner chooses, the type of business decides. */
export function redondeoDelComercio(db: Base): Redondeo {
  const elegido = leerAjuste(db, 'redondeo_precios');
  if (esRedondeo(elegido)) return elegido;
  return leerRubro(db) === 'kiosco' ? 'peso' : 'diez';
}

export function guardarRedondeo(db: Base, valor: unknown): Redondeo {
  if (!esRedondeo(valor)) throw new ErrorUsuario('Elegí cómo redondear los precios.');
  guardarAjuste(db, 'redondeo_precios', valor);
  return valor;
}
