import { DIAS_AVISO_CUOTA_POR_DEFECTO, MORA_DIARIA_POR_DEFECTO } from '#shared/financiacion.ts';
import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Campos, decimalDe, redondeadoDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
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
  const config = { moraDiaria: validarMora(datos.moraDiaria), diasAviso: redondeadoDe(datos.diasAviso) };
  if (!(config.diasAviso >= 0 && config.diasAviso <= 15)) {
    throw new ErrorUsuario('Revisá los días de aviso.', 'Entre 0 y 15 días antes del vencimiento.');
  }
  transaccion(db, () => {
    guardarAjuste(db, 'financiacion_mora_diaria', config.moraDiaria);
    guardarAjuste(db, 'financiacion_dias_aviso', config.diasAviso);
  });
  return config;
}

export function validarMora(valor: unknown): number {
  const mora = decimalDe(valor);
  if (mora >= 0 && mora <= 5) return redondear(mora);
  throw new ErrorUsuario(
    'Revisá el interés por mora.',
    'Es un porcentaje por día, entre 0 y 5. Por ejemplo 0,1 (unos 3 % por mes).',
  );
}
