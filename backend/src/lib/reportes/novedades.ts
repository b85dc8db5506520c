import { type Novedad, novedadesNuevas } from '#shared/novedades.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerRubro } from '../nucleo/rubro.ts';

/** The version whose notes were last seen: one for the installation, whoever saw them. */
const AJUSTE = 'novedades_vistas';

/** A new installation gets none: its first notes are those of its first update. */
export function novedadesSinVer(db: Base, version: string): Novedad[] {
  const vista = leerAjuste(db, AJUSTE);
  if (typeof vista === 'string' && vista) return novedadesNuevas(vista, version, leerRubro(db) ?? null);
  marcarNovedadesVistas(db, version);
  return [];
}

export function marcarNovedadesVistas(db: Base, version: string): void {
  guardarAjuste(db, AJUSTE, version);
}
