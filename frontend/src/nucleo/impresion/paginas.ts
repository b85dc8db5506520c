/** For papers whose pages hold a fixed number of things. Pages are numbered from 1. */
export function enPaginas<T>(todos: readonly T[], porPagina: number): { numero: number; renglones: T[] }[] {
  return Array.from({ length: Math.ceil(todos.length / porPagina) }, (_, i) => ({
    numero: i + 1,
    renglones: todos.slice(i * porPagina, (i + 1) * porPagina),
  }));
}

/** In the order in which they come; those without a category go under `sinCategoria`. */
export function porCategoria<T extends { categoria: string | null }>(
  todos: readonly T[],
  sinCategoria: string,
): [string, T[]][] {
  const grupos = new Map<string, T[]>();
  for (const uno of todos) {
    const nombre = uno.categoria ?? sinCategoria;
    const grupo = grupos.get(nombre) ?? [];
    grupo.push(uno);
    grupos.set(nombre, grupo);
  }
  return [...grupos];
}
