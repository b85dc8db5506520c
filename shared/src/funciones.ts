import { CATALOGO, type Entrada, type EntradaPantalla } from './funciones/catalogo.ts';
import { type FichaModulo, MODULOS_NUCLEO, type Modulo } from './permisos.ts';
import { esClaveDe } from './tablas.ts';

type Catalogo = typeof CATALOGO;
type IdsDe<Campo extends keyof Entrada> = {
  [F in Funcion]: Catalogo[F] extends {
    readonly [C in Campo]: infer Lista extends readonly Pick<Entrada, 'id'>[];
  }
    ? Lista[number]['id']
    : never;
}[Funcion];

export type Funcion = keyof Catalogo;
type IdPantalla = IdsDe<'pantallas'>;
export type ModuloDeFuncion = IdsDe<'modulos'>;

export interface Pantalla extends EntradaPantalla {
  readonly id: IdPantalla;
  readonly modulo: Modulo;
}

interface FichaFuncion extends Entrada {
  readonly id: Funcion;
  readonly requiere?: readonly Funcion[];
  readonly pantallas?: readonly Pantalla[];
  readonly modulos?: readonly FichaModulo[];
}

/** Everything a business can have switched on, in the order in which the owner sees it. */
export const FUNCIONES: { readonly [F in Funcion]: FichaFuncion & { readonly id: F } } = CATALOGO;

export function esFuncion(valor: unknown): valor is Funcion {
  return esClaveDe(FUNCIONES, valor);
}

/** `nucleo`, then the given features from the last to the first, each followed by what it needs. */
export function resolverDependencias<F extends string>(ids: Iterable<F>): Set<F | Funcion> {
  const resultado = new Set<F | Funcion>(['nucleo']);
  const pendientes: (F | Funcion)[] = [...ids];
  for (let id = pendientes.pop(); id !== undefined; id = pendientes.pop()) {
    if (resultado.has(id)) continue;
    resultado.add(id);
    pendientes.push(...(ficha(id)?.requiere ?? []));
  }
  return resultado;
}

/** What is left when some features are off: those that need one of them, directly or not, go too. */
export function quitarApagadas<F extends string>(
  funciones: ReadonlySet<F>,
  apagadas: Iterable<string>,
): ReadonlySet<F> {
  const fuera = new Set(apagadas);
  fuera.delete('nucleo');
  if (fuera.size === 0) return funciones;

  const quedan = new Set([...funciones].filter((id) => !fuera.has(id)));
  const activas: ReadonlySet<string> = quedan;
  let antes: number;
  do {
    antes = quedan.size;
    for (const id of quedan) {
      if (ficha(id)?.requiere?.some((necesaria) => !activas.has(necesaria))) quedan.delete(id);
    }
  } while (quedan.size < antes);
  return quedan;
}

/** The menu of a business. Screens of equal `orden` follow the order of their features. */
export function pantallasDe(funciones: ReadonlySet<string>): Pantalla[] {
  let pantallas = [...funciones].flatMap((id) => ficha(id)?.pantallas ?? []);
  // A car wash works from its queue, and a bicycle workshop knows no vehicles but bikes.
  if (funciones.has('fila_lavado')) pantallas = pantallas.filter((p) => p.id !== 'ordenes');
  if (funciones.has('taller_bicis')) {
    pantallas = pantallas
      .filter((p) => p.id !== 'vehiculos')
      .map((p) => (p.id === 'ordenes' ? { ...p, titulo: 'Taller' } : p));
  }
  return pantallas.sort((a, b) => a.orden - b.orden);
}

/** The permission modules of a business. `turnos` may come twice, under two names. */
export function modulosDe(funciones: Iterable<string>): FichaModulo[] {
  return [...MODULOS_NUCLEO, ...[...funciones].flatMap((id) => ficha(id)?.modulos ?? [])];
}

export const TODOS_LOS_MODULOS: readonly Modulo[] = modulosDe(Object.keys(FUNCIONES)).map((m) => m.id);

function ficha(id: string): FichaFuncion | undefined {
  return esFuncion(id) ? FUNCIONES[id] : undefined;
}
