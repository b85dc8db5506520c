import { AsyncLocalStorage } from 'node:async_hooks';

/** Marks on a request that only the shop network sets, before the request reaches the API. */
export const PUESTO_DEL_PEDIDO = Symbol('puesto del pedido');
export const DESDE_LA_RED = Symbol('desde la red');

/** What an operation may ask about the request it runs for, also after waiting. */
interface ContextoPeticion {
  puesto: number | null;
  ultimoCambio: number | undefined;
}

const contexto = new AsyncLocalStorage<ContextoPeticion>();

/** Runs `f`, and all it starts, for a connected register; null is the main PC itself. */
export function conPuesto<T>(puesto: number | null, f: () => T): T {
  return contexto.run({ puesto, ultimoCambio: undefined }, f);
}

/** The connected register this work is for; null for the main PC's own screens and for timers. */
export function puestoActual(): number | null {
  return contexto.getStore()?.puesto ?? null;
}

/** Remembers the change that the answer will offer to undo. Outside a request there is nobody to offer it to. */
export function anotarCambio(auditoriaId: number): void {
  const peticion = contexto.getStore();
  if (peticion) peticion.ultimoCambio = auditoriaId;
}

export function tomarUltimoCambio(): number | undefined {
  const peticion = contexto.getStore();
  const id = peticion?.ultimoCambio;
  if (peticion) peticion.ultimoCambio = undefined;
  return id;
}
