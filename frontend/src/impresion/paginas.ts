/** For papers whose pages hold a fixed number of things. Pages are numbered from 1. */
export function enPaginas<T>(todos: readonly T[], porPagina: number): { numero: number; renglones: T[] }[] {
  return Array.from({ length: Math.ceil(todos.length / porPagina) }, (_, i) => ({
    numero: i + 1,
    renglones: todos.slice(i * porPagina, (i + 1) * porPagina),
  }));
}
