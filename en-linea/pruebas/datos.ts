/*
 * Builds a catalogue of two articles and one client that a test can upload with a link's `subir`.
 * A field passed in `cambios` replaces the default one whole, because the spread is shallow and
 * comes last.
 */
import { CONDICIONES_RECEPTOR } from '#shared/arca.ts';
import type { CatalogoPreventista } from '#shared/preventa.ts';

/** What a shop seals for its phones, for tests that have no shop behind the service. */

export function catalogo(cambios: Partial<CatalogoPreventista> = {}): CatalogoPreventista {
  // Client 7 and article 1 are what `YERBA` in vinculo.test.ts expects back.
  return {
    formato: 1,
    generado: new Date().toISOString(),
    comercio: 'Distribuidora del Sur',
    persona: 'BETO RUIZ',
    listas: [],
    articulos: [
      { v: 1, n: 'Yerba 1 kg', c: '7790001', k: 'Almacén', u: 'u', p: 420_000, libre: 80 },
      { v: 2, n: 'Queso cremoso', c: null, k: 'Fiambres', u: 'kg', p: 980_000, libre: null },
    ],
    clientes: [
      {
        id: 7,
        n: 'KIOSCO EL PASO',
        cod: '12',
        d: 'Mitre 120',
        t: null,
        z: null,
        dias: [new Date().getDay()],
        l: null,
        deuda: 0,
        tope: null,
        m: 1,
      },
    ],
    iva: CONDICIONES_RECEPTOR.map(({ id, nombre }) => ({ id, n: nombre })),
    pedidos: [],
    ...cambios,
  };
}
