import { vi } from 'vitest';

/**
 * Runs long work that gives way at every step, however short, and does `mientras` each time that it does, as the
 * till would. Fails when the work never gave way.
 */
export async function enCadaRespiro<T>(
  trabajo: () => Promise<T>,
  mientras: (vez: number) => void,
): Promise<T> {
  let ahora = 0;
  const reloj = vi.spyOn(performance, 'now').mockImplementation(() => (ahora += 1000));
  let veces = 0;
  let proximo = setImmediate(function atender() {
    mientras(++veces);
    proximo = setImmediate(atender);
  });
  try {
    const resultado = await trabajo();
    if (veces === 0) throw new Error('No dejó pasar a nadie');
    return resultado;
  } finally {
    clearImmediate(proximo);
    reloj.mockRestore();
  }
}
