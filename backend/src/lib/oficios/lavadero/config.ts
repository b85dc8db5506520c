/*
 * Reads, saves and restores the car wash settings, stored as one value under the key 'lavadero'.
 * Reading and saving share sobre, which lays partial data over a complete configuration: the
 * defaults when reading, the current settings when saving. Saving checks the merged result and
 * records the previous one, which the undo writes back whole.
 */
import { CONFIG_LAVADERO_POR_DEFECTO, type ConfigLavadero } from '#shared/lavadero.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, centavosDe, enteroDe, leerEntero } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

export function leerConfigLavadero(db: Base): ConfigLavadero {
  return sobre(CONFIG_LAVADERO_POR_DEFECTO, campos(leerAjuste(db, 'lavadero')));
}

/** What is left out stays as it is. */
export function guardarConfigLavadero(db: Base, datos: Campos, usuarioId: number): ConfigLavadero {
  const anterior = leerConfigLavadero(db);
  const config = sobre(anterior, datos);
  const { cada, topeCentavos } = config.gratis;
  leerEntero(cada, [2, 100], 'Revisá cada cuántos lavados hay uno gratis.', 'Entre 2 y 100.');
  // Written as a negation so that NaN is refused as well as negative amounts. A 0 doesn't get
  // here, since sobre has already made it null.
  if (topeCentavos !== null && !(topeCentavos > 0))
    throw new ErrorUsuario('Revisá hasta cuánto cubre el lavado gratis.');
  transaccion(db, () => {
    guardarAjuste(db, 'lavadero', config);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'config_lavadero',
      descripcion: 'Cambió la configuración del lavadero',
      antes: { config: anterior },
    });
  });
  return config;
}

export const deshacerConfigLavadero: Deshacedor = (db, { antes }) => {
  guardarAjuste(db, 'lavadero', campos(campos(antes).config));
};

function sobre(base: ConfigLavadero, { cobro, gratis, tele }: Campos): ConfigLavadero {
  // These defaults stand in for undefined only. A null activo isn't replaced and ends up false,
  // because only true turns it on.
  const {
    activo = base.gratis.activo,
    cada = base.gratis.cada,
    topeCentavos = base.gratis.topeCentavos,
  } = campos(gratis);
  // A cap of 0 means no cap and is stored as null.
  const tope = centavosDe(topeCentavos);
  return {
    cobro: cobro === 'entrar' || cobro === 'retirar' ? cobro : base.cobro,
    gratis: { activo: activo === true, cada: enteroDe(cada), topeCentavos: tope === 0 ? null : tope },
    tele: tele === undefined ? base.tele : tele === true,
  };
}
