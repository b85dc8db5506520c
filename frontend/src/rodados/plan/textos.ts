/*
 * Puts a plan's instalments and its guarantee into Spanish phrases.
 */
import type { Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { type Frecuencia, NOMBRE_GARANTIA } from '#shared/financiacion.ts';
import { formatearDia } from '#shared/formato.ts';
import { formatearMoneda, type Moneda } from '#shared/rodados.ts';

/** "12 cuotas mensuales de $ 100,00 (la última, de $ 100,04)" */
export function decirCuotas(
  cuotas: readonly { importeCentavos: number }[],
  frecuencia: Frecuencia,
  moneda: Moneda,
): string {
  // An empty list reads as zero instead of failing. The instalments in between aren't looked at.
  const [primera, ultima] = [cuotas[0], cuotas.at(-1)].map((c) =>
    formatearMoneda(c?.importeCentavos ?? 0, moneda),
  );
  if (cuotas.length === 1) return `Una cuota de ${primera}`;
  // The plural is made by adding "es", as in "mensual" and "mensuales", so any new frequency must
  // take that ending.
  return `${cuotas.length} cuotas ${frecuencia}es de ${primera}${ultima === primera ? '' : ` (la última, de ${ultima})`}`;
}

export function decirGarantia({
  garantia,
  prendaInscripcion,
  pagaresCantidad,
  pagaresNumeracion,
}: Plan): string {
  // Missing parts are dropped before joining, so no stray commas are left; a count of 0 leaves
  // just the guarantee's name.
  return [
    pagaresCantidad ? `${NOMBRE_GARANTIA[garantia]}: ${pagaresCantidad}` : NOMBRE_GARANTIA[garantia],
    prendaInscripcion && `inscripta el ${formatearDia(prendaInscripcion)}`,
    pagaresNumeracion && `numeración ${pagaresNumeracion}`,
  ]
    .filter(Boolean)
    .join(', ');
}
