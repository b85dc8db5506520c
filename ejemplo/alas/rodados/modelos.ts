/*
 * Draws a made-up vehicle from a fixed list of models and prices it by age, for units received and
 * for trade-ins. The caller passes a number, which settles the main part of the plate, and a
 * source of chance, which settles the rest. Values leave here in plain dollars; callers convert
 * them to centavos of their currency and pass them through the rounding function.
 */
import { dentroDe } from '#shared/formato.ts';
import type { Moneda, TipoUnidad } from '#shared/rodados.ts';
import type { Azar } from '../../azar.ts';

/** What goes through a dealership's lot, with what each is worth new. */

export const DOLAR = 1450;

// biome-ignore format: one to a line
export const MODELOS: readonly (readonly [TipoUnidad, marca: string, modelo: string, version: string, dolares: number])[] = [
  ['auto', 'Volkswagen', 'Gol Trend', '1.6 Trendline', 15_000],
  ['auto', 'Volkswagen', 'Polo', '1.6 MSI', 21_000],
  ['auto', 'Fiat', 'Cronos', '1.3 Drive', 19_500],
  ['auto', 'Fiat', 'Mobi', '1.0 Like', 14_000],
  ['auto', 'Peugeot', '208', '1.6 Allure', 22_000],
  ['auto', 'Toyota', 'Etios', '1.5 XLS', 18_000],
  ['auto', 'Toyota', 'Corolla', '2.0 XEI', 31_000],
  ['auto', 'Chevrolet', 'Onix', '1.2 LT', 19_000],
  ['auto', 'Renault', 'Sandero', '1.6 Life', 17_500],
  ['auto', 'Ford', 'Ka', '1.5 SE', 15_500],
  ['camioneta', 'Toyota', 'Hilux', '2.8 SRV 4x4', 52_000],
  ['camioneta', 'Ford', 'Ranger', '3.2 XLT', 47_000],
  ['camioneta', 'Volkswagen', 'Amarok', '2.0 Highline', 48_000],
  ['utilitario', 'Renault', 'Kangoo', '1.6 Confort', 23_000],
  ['utilitario', 'Fiat', 'Fiorino', '1.4', 17_000],
  ['moto', 'Honda', 'Wave', '110 S', 2200],
  ['moto', 'Honda', 'XR', '150 L', 3900],
  ['moto', 'Yamaha', 'FZ', '150 S', 3700],
  ['cuatriciclo', 'Yamaha', 'Raptor', '700', 16_000],
];

/** A price as it is asked: to the hundred dollars, or to the fifty thousand pesos. In centavos. */
export function precioRedondo(centavos: number, moneda: Moneda): number {
  const paso = moneda === 'USD' ? 10_000 : 5_000_000;
  // At least one step is charged, so a zero or tiny amount doesn't come out free. In dollars,
  // 1,234,567 centavos is 123.46 steps, which gives 123 and so 1,230,000.
  return Math.max(1, Math.round(centavos / paso)) * paso;
}

/** The data of the `i`-th vehicle, whose plate is its own, and what it is worth in dollars. */
export function vehiculo(azar: Azar, i: number, esNuevo = false) {
  const [tipo, marca, modelo, version, deNuevo] = azar.elegir(MODELOS);
  const edad = esNuevo ? 0 : azar.entre(1, 9);
  // Quads count as motorbikes here: they share the plate layout and the lower yearly distance, and
  // get no transmission or doors.
  const esMoto = tipo === 'moto' || tipo === 'cuatriciclo';
  const letras = (cuantas: number) =>
    Array.from({ length: cuantas }, () => azar.elegir([...'BCDFGHJKLMNPRSTVWXZ'])).join('');
  // 371 shares no factor with 1000, so a thousand consecutive numbers give a thousand different
  // endings; 3 gives 1113 and so "113".
  const numero = String((i * 371) % 1000).padStart(3, '0');
  // The letter moves on from B to Z once per thousand, so digits and letter together repeat only
  // after 25,000 vehicles.
  const serie = String.fromCharCode(66 + (Math.floor(i / 1000) % 25));
  // Each year takes 8% off: a 31,000 dollar car aged 2 is worth about 26,238.
  return {
    dolares: deNuevo * 0.92 ** edad,
    datos: {
      tipo,
      marca,
      modelo,
      version,
      anio: new Date().getFullYear() - edad,
      condicion: esNuevo ? '0km' : 'usada',
      dominio: esNuevo ? null : esMoto ? `A${numero}${serie}${letras(2)}` : `A${serie}${numero}${letras(2)}`,
      chasis: `8A${letras(6)}${azar.entre(100_000_000, 999_999_999)}`,
      motor: `${letras(3)}${azar.entre(100_000, 999_999)}`,
      color: azar.elegir(['Blanco', 'Gris plata', 'Gris oscuro', 'Negro', 'Rojo', 'Azul']),
      km: edad * azar.entre(8, 17) * (esMoto ? 400 : 1000),
      combustible: tipo === 'camioneta' ? 'Diésel' : 'Nafta',
      ...(!esMoto && { transmision: azar.segun({ manual: 3, automatica: 1 }), puertas: 4 }),
      papeles: esNuevo ? { manual: true, llaves: 2 } : papelesDeUsado(azar),
    },
  };
}

/**
 * The report and the inspection are false when their draw fails, and otherwise an object with a
 * date that isn't in the future.
 */
function papelesDeUsado(azar: Azar) {
  return {
    titulo: true,
    cedula: true,
    formulario08: azar.pasa(0.7),
    manual: azar.pasa(0.6),
    auxilio: azar.pasa(0.8),
    llaves: azar.entre(1, 2),
    informeDominio: azar.pasa(0.7) && {
      fecha: dentroDe(-azar.entre(0, 10)),
      resultado: azar.segun({ limpio: 9, prenda: 1 }),
    },
    verificacion: azar.pasa(0.7) && { fecha: dentroDe(-azar.entre(0, 205)) },
  };
}
