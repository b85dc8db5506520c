import { type Funcion, modulosDe } from '#shared/funciones.ts';
import { type FichaModulo, type Modulo, PERMISOS_EMPLEADO, type Permisos } from '#shared/permisos.ts';

/** These guard nothing: expiry dates go with `productos`, and exchanges with `ventas`. An owner would believe they do. */
const MODULOS_SIN_USO: ReadonlySet<Modulo> = new Set(['vencimientos', 'cambios']);

/** What there is to grant in this business. */
export function modulosOfrecidos(funciones: readonly Funcion[]): FichaModulo[] {
  return modulosDe(funciones).filter(({ id }) => !MODULOS_SIN_USO.has(id));
}

/** What somebody behind the counter needs, of what the business has. */
export function permisosDeEmpleado(funciones: readonly Funcion[]): Permisos {
  return Object.fromEntries(modulosDe(funciones).map(({ id }) => [id, PERMISOS_EMPLEADO[id]]));
}
