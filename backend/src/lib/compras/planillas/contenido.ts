import { cuitValido } from '#shared/formato.ts';
import { eanValido, leerUnidad } from '#shared/productos.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import { codigoDeCelda, diceNada, esSubtotal, esTotal } from './celdas.ts';

export const esDeTotales = (fila: Fila) =>
  esSubtotal(fila) || fila.some((celda) => typeof celda === 'string' && esTotal(celda.slice(0, 60).trim()));

/** What a column says, in the rows where it says anything. */
export const valoresDe = (filas: readonly Fila[], indice: number): string[] =>
  filas.map((fila) => codigoDeCelda(fila[indice])).filter((valor) => valor && !diceNada(valor));

/** Codes whose last digit proves what they are. */
const CON_VERIFICADOR = [
  { suyos: ['barras', 'codigoBarras'], esUno: eanValido },
  { suyos: ['documento', 'cuit'], esUno: cuitValido },
];

/** Of the fields that a column's title names, those that its values allow; or the one of `todos` that they prove. */
export function segunValores<Campo extends string>(
  valores: readonly string[],
  nombrados: readonly Campo[],
  todos: readonly Campo[],
): readonly Campo[] {
  const parte = (es: (valor: string, i: number) => boolean) => valores.filter(es).length / valores.length;
  for (const { suyos, esUno } of CON_VERIFICADOR) {
    const campo = todos.find((uno) => suyos.includes(uno));
    const hay = campo && valores.some((valor) => valor.length > 8 && esUno(valor));
    // Among codes that a title names otherwise, a few may be barcodes too.
    if (hay && parte(esUno) >= (nombrados.length > 0 ? 1 : 0.5)) return [campo];
  }
  // How each is sold stands under "U.Med" or "Uni", and under "Unidades" as well. A letter alone may be a size.
  const unidad = todos.find((uno) => uno === 'unidad');
  const hayUnidades = valores.some((valor) => valor.length > 1 && leerUnidad(valor));
  if (unidad && hayUnidades && nombrados.every((uno) => uno === 'stock')) {
    if (parte((valor) => leerUnidad(valor) !== undefined) >= 0.5) return [unidad];
  }
  const sonNumeros = parte((valor) => !Number.isNaN(Number(valor))) > 0.5;
  // 1, 2, 3 … are the rows' own numbers, and so are 10, 20, 30 … Only a shop numbers its own articles so.
  const cuentanFilas = [1, 10].some((paso) => parte((valor, i) => Number(valor) === paso * (i + 1)) > 0.5);
  return nombrados.filter((campo) =>
    campo === 'nombre' || campo === 'descripcion'
      ? !sonNumeros
      : campo !== 'codigoProveedor' || !cuentanFilas,
  );
}
