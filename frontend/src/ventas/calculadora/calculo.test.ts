/*
 * Checks the calculator's two steps with tables of cases. The first goes from a plan to the amount
 * of each material, waste included. The second goes from an article's name to how many of it to
 * sell, reading the contents from the name and then dividing and rounding up.
 */
import { expect, test } from 'vitest';
import { calcular, contenidoDe, cuantoVender, type Planteo, planteoInicial } from './calculo.ts';
import { TRABAJOS } from './trabajos.ts';

/**
 * Gives 20 m², the surface of each case that doesn't bring its own stretches or openings.
 */
const DE_20_M2 = { panos: [{ largo: 5, lado: 4 }] };

// Worked out by hand.
test.each<[keyof typeof TRABAJOS, Partial<Planteo>, Record<string, number>]>([
  ['pintura', {}, { 'Látex interior': 4.4, Fijador: 0.8 }],
  ['pintura', { opcion: 4, medidas: [3], desperdicio: null }, { 'Membrana líquida': 30 }],
  [
    'pintura',
    {
      opcion: 2,
      panos: [
        { largo: 10, lado: 2.5 },
        { largo: 2, lado: 1.5 },
        { largo: 3, lado: null },
      ],
      aberturas: 4,
    },
    { 'Esmalte sintético': 4.4 },
  ],
  ['ceramicos', {}, { Cerámica: 22, Adhesivo: 110, Pastina: 3.8 }],
  ['ceramicos', { opcion: 1, medidas: [120, 60, 2] }, { Porcelanato: 22, Adhesivo: 176, Pastina: 1.8 }],
  ['pared', {}, { 'Ladrillo hueco 12': 319, Cemento: 72.2, Cal: 33.1, Arena: 0.32 }],
  ['pared', { opcion: 3, desperdicio: 0 }, { 'Ladrillo común': 1162, Cemento: 158.1, Cal: 72.5, Arena: 0.7 }],
  ['revoque', { opcion: 1 }, { Cemento: 224.4, Arena: 0.49 }],
  ['hormigon', {}, { Cemento: 630, Arena: 1.37, Piedra: 1.37 }],
  [
    'placas',
    {},
    {
      'Placa de yeso': 16,
      Solera: 22,
      Montante: 66,
      'Tornillo T1': 220,
      Tarugo: 77,
      'Tornillo T2': 660,
      'Cinta de papel': 72.6,
      Masilla: 39.6,
    },
  ],
  ['ceramicos', { medidas: [45, null, 3] }, {}],
  ['pintura', { aberturas: 25 }, {}],
])('what %s takes with %j', (cual, cambios, esperado) => {
  const trabajo = TRABAJOS[cual];
  // The case's changes come last, so they can replace even the stretches. The enamel case has 25 +
  // 3 + 0 = 28 m², less 4 of openings is 24; two coats at 12 m² per litre take 4 L, and 10 % waste
  // makes 4.4.
  const materiales = calcular(trabajo, { ...planteoInicial(trabajo), ...DE_20_M2, ...cambios });
  // Compares names and amounts only, not units or criteria. An expected {} means that nothing was
  // calculated.
  expect(Object.fromEntries(materiales.map((m) => [m.nombre, m.cantidad]))).toEqual(esperado);
});

test.each([
  [4.4, 'l', 'Látex interior Matizal 4 L', 'u', 2],
  [8, 'l', 'Látex lavable x4lts', 'u', 2],
  [1.8, 'l', 'Barniz 0.900 L', 'u', 2],
  [110, 'kg', 'Adhesivo impermeable 30kg', 'u', 4],
  [3.8, 'kg', 'Pastina suelta', 'kg', 3.8],
  [22, 'm²', 'Cerámica 45 x 45, caja 2,03 m2', 'u', 11],
  [66, 'm', 'Montante 69 mm x 2,60 m', 'u', 26],
  [660, 'u', 'Tornillo T2 caja x 500', 'u', 2],
  [1660, 'u', 'Tornillo T2 caja x 1.000', 'u', 2],
  [319, 'u', 'Ladrillo hueco 12 x 18 x 33', 'u', 319],
  [1.37, 'm³', 'Arena, bolsa de 25 kg', 'u', null],
  [4.4, 'l', 'Látex por kilo', 'kg', null],
] as const)('%d %s of "%s"', (cantidad, unidad, nombre, seVendePor, esperado) => {
  const material = { nombre, cantidad, unidad, criterio: '' };
  const trae = contenidoDe(material, nombre, seVendePor);
  // A null means that the name doesn't tell the contents, and it passes through as the result.
  // Otherwise 22 m² in boxes of 2.03 is 10.8, so 11 boxes.
  expect(trae && cuantoVender(material, seVendePor, trae)).toBe(esperado);
});
