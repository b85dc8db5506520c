/*
 * Reads and saves the two settings that instalment plans start from. Each is stored under its own
 * key, and one that isn't a number falls back to its default on reading. Saving lays the changes
 * over the values in force, checks both and writes them together. The check of the late rate is
 * exported because a plan given its own rate has to pass the same limits.
 */
import { DIAS_AVISO_CUOTA_POR_DEFECTO, MORA_DIARIA_POR_DEFECTO } from '#shared/financiacion.ts';
import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Campos, leerDecimal, leerEntero } from '../../nucleo/entrada.ts';
import { conCambios } from '../entrada.ts';

export interface ConfigFinanciacion {
  /** Percent a day, proposed for new plans: each keeps the rate it was made with. */
  moraDiaria: number;
  /** How long before an instalment is due its reminder starts. */
  diasAviso: number;
}

export function configFinanciacion(db: Base): ConfigFinanciacion {
  const moraDiaria = leerAjuste(db, 'financiacion_mora_diaria');
  const diasAviso = leerAjuste(db, 'financiacion_dias_aviso');
  return {
    moraDiaria: typeof moraDiaria === 'number' ? moraDiaria : MORA_DIARIA_POR_DEFECTO,
    diasAviso: typeof diasAviso === 'number' ? diasAviso : DIAS_AVISO_CUOTA_POR_DEFECTO,
  };
}

export function guardarConfigFinanciacion(db: Base, cambios: Campos): ConfigFinanciacion {
  const datos = conCambios(configFinanciacion(db), cambios);
  const entre = 'Entre 0 y 15 días antes del vencimiento.';
  const config = {
    moraDiaria: validarMora(datos.moraDiaria),
    diasAviso: leerEntero(datos.diasAviso, [0, 15], 'Revisá los días de aviso.', entre),
  };
  // Both values are checked before this point, so a bad one throws with nothing written, and the
  // transaction keeps the pair from being half saved.
  transaccion(db, () => {
    guardarAjuste(db, 'financiacion_mora_diaria', config.moraDiaria);
    guardarAjuste(db, 'financiacion_dias_aviso', config.diasAviso);
  });
  return config;
}

export function validarMora(valor: unknown): number {
  const ejemplo = 'Es un porcentaje por día, entre 0 y 5. Por ejemplo 0,1 (unos 3 % por mes).';
  // The range is checked first and the rounding comes after: 0,2504 is kept as 0.25.
  return redondear(leerDecimal(valor, [0, 5], 'Revisá el interés por mora.', ejemplo));
}
