/*
 * Reads, changes and undoes the bike shop's settings, kept as one stored value under 'bicis'.
 * Reading lays the stored value over the defaults, so a missing field takes its default. Saving
 * lays the new fields over that result, checks the whole and writes it together with an audit
 * entry, whose copy of the earlier settings is what the undo handler puts back.
 */
import { CONFIG_BICIS_POR_DEFECTO, type ConfigBicis, INTERES_MENSUAL_MAXIMO } from '#shared/bicis.ts';
import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, decimalDe, enteroDe, leerDecimal, leerEntero } from '../../nucleo/entrada.ts';

export function leerConfigBicis(db: Base): ConfigBicis {
  return encimar(CONFIG_BICIS_POR_DEFECTO, campos(leerAjuste(db, 'bicis')));
}

/** Changes only the fields that are present. */
export function guardarConfigBicis(db: Base, datos: Campos, usuarioId: number): ConfigBicis {
  const anterior = leerConfigBicis(db);
  // Fields that weren't sent are checked again too. A value out of range throws here, before
  // anything is written.
  const config = controlar(encimar(anterior, datos));
  // One transaction, so that no change is stored without the entry needed to undo it.
  transaccion(db, () => {
    guardarAjuste(db, 'bicis', config);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'config_bicis',
      descripcion: 'Cambió la configuración de la bicicletería',
      antes: { config: anterior },
    });
  });
  return config;
}

export const deshacerConfigBicis: Deshacedor = (db, { antes }) => {
  // Restores the whole earlier configuration, not just the fields that changed.
  guardarAjuste(db, 'bicis', campos(antes).config);
  return undefined;
};

/** The monthly interest of the settings, or of one plan. `mensaje` says which. */
export function leerInteresMensual(valor: unknown, mensaje: string): number {
  const entre = `Es un porcentaje entre 0 y ${INTERES_MENSUAL_MAXIMO}. Con 0 las cuotas son sin interés.`;
  return redondear(leerDecimal(valor, [0, INTERES_MENSUAL_MAXIMO], mensaje, entre), 2);
}

/**
 * Merges each section separately: `{service: {dias: 30}}` keeps `activo` and all of `cuotas`. The
 * result is built field by field, so unknown keys aren't stored, and `activo` is on only for a
 * real `true`.
 */
function encimar(base: ConfigBicis, datos: Campos): ConfigBicis {
  const service = { ...base.service, ...campos(datos.service) };
  const cuotas = { ...base.cuotas, ...campos(datos.cuotas) };
  return {
    service: { activo: service.activo === true, dias: enteroDe(service.dias) },
    cuotas: {
      interesMensual: decimalDe(cuotas.interesMensual),
      moraDiaria: decimalDe(cuotas.moraDiaria),
      diasAviso: enteroDe(cuotas.diasAviso),
    },
  };
}

/**
 * Throws at the first value out of range, with a message for that field.
 */
function controlar({ service, cuotas }: ConfigBicis): ConfigBicis {
  const dias = leerEntero(
    service.dias,
    [1, 365],
    'Revisá a los cuántos días se avisa el service gratis.',
    'Entre 1 y 365 días.',
  );
  const interesMensual = leerInteresMensual(
    cuotas.interesMensual,
    'Revisá el interés por mes de las cuotas.',
  );
  const moraDiaria = leerDecimal(
    cuotas.moraDiaria,
    [0, 5],
    'Revisá el interés por atraso.',
    'Es un porcentaje por día, entre 0 y 5. Por ejemplo 0,1 (unos 3 % por mes).',
  );
  const diasAviso = leerEntero(
    cuotas.diasAviso,
    [0, 15],
    'Revisá los días de aviso de las cuotas.',
    'Entre 0 y 15 días antes del vencimiento.',
  );
  return {
    service: { ...service, dias },
    cuotas: { interesMensual, moraDiaria: redondear(moraDiaria), diasAviso },
  };
}
