/*
 * Checks which price proponer picks when prices may follow costs both ways.
 */
import { expect, test } from 'vitest';
import { proponer } from './eleccion.ts';

// In the second case the cost rises to 1050 but 1575 is below the current 1800, so the price
// stays.
test.each([
  ['dearer than that', 1300, 1950, 1950],
  ['dearer by less', 1050, 1575, 1800],
  ['cheaper', 900, 1350, 1350],
])('what cost $ 10 and was raised by 20 %% follows a cost that is %s', (_, costo, sugerido, precio) => {
  const cambio = {
    productoId: 1,
    nombre: 'Yerba',
    costoActualCentavos: 1000,
    costoNuevoCentavos: costo,
    precioActualCentavos: 1800,
    costoDelPrecioCentavos: 1200,
    precioSugeridoCentavos: sugerido,
    precioListaCentavos: null,
    menorPorTipo: undefined,
    esSuProveedor: true,
    dudoso: false,
  };
  expect(proponer(cambio, 'seguir').precioCentavos).toBe(precio);
});
