/** A supplier's own record is undone with the catalogue, whose table it is. */
export function registrarDeshacerCompras(): void {}
