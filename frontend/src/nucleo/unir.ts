/** Its `clave` is only for the screen. */
interface Renglon {
  clave: unknown;
}

const queDice = (renglon: Renglon) => JSON.stringify({ ...renglon, clave: null });

/** Each of `otros` takes away one that says the same. */
function sin<R extends Renglon>(renglones: readonly R[], otros: readonly R[]): R[] {
  const quedan = otros.map(queDice);
  return renglones.filter((renglon) => {
    const cual = quedan.indexOf(queDice(renglon));
    if (cual >= 0) quedan.splice(cual, 1);
    return cual < 0;
  });
}

/**
 * A list that somebody changed, with what others have added to the stored one and taken from it since `antes`, when
 * both began. null where both may have changed the same line: nobody's may win unseen.
 */
export function conLoDeOtros<R extends Renglon>(
  antes: readonly R[],
  mios: readonly R[],
  guardados: readonly R[],
): R[] | null {
  const sacados = sin(antes, guardados);
  const agregados = sin(guardados, antes);
  const deAmbos = sin(sacados, mios);
  if (deAmbos.length > 0 && agregados.length > 0 && sin(mios, antes).length > 0) return null;
  return [...sin(mios, sacados), ...agregados];
}
