/** 0 is A, 26 is AA. */
export function indiceAColumna(indice: number): string {
  const anteriores = Math.floor(indice / 26);
  return (anteriores ? indiceAColumna(anteriores - 1) : '') + String.fromCharCode(65 + (indice % 26));
}

/** The column index of a cell reference such as AB12; 0 when it names no column. */
export function columnaAIndice(referencia: string): number {
  let columna = 0;
  for (let i = 0; i < referencia.length; i++) {
    const letra = referencia.charCodeAt(i) - 64;
    if (letra < 1 || letra > 26) break;
    columna = columna * 26 + letra;
  }
  return Math.max(columna - 1, 0);
}
