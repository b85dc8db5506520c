import type { Funcion } from '#shared/funciones.ts';
import type { Modulo } from '#shared/permisos.ts';

/** Features that a business type brings and this version doesn't have yet. Building one takes it off the list. */
// biome-ignore format: one area to a paragraph
const PENDIENTES: ReadonlySet<Funcion> = new Set([
  // The shop network and the online services
]);

/** Whether the feature may be promised to a shopkeeper. */
export const estaLista = (funcion: Funcion): boolean => !PENDIENTES.has(funcion);

/** Permissions that guard nothing yet: offering them would let an owner believe that they do. */
export const MODULOS_SIN_USO: ReadonlySet<Modulo> = new Set(['vencimientos', 'cambios']);
