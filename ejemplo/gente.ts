/*
 * Makes up customers for the examples, either people or shops that buy wholesale. The name follows
 * from the index alone, so a list numbered from 0 upwards has no repeats, while phone, address and
 * the rest are drawn from the seeded chance. The order of those draws is part of the result:
 * moving a field changes the data that a seed gives.
 */
import { cuitValido } from '#shared/formato.ts';
import type { Azar } from './azar.ts';

/** Customers as a shop has them in its list. */

// biome-ignore format: the lists read better as paragraphs than one name to a line
const NOMBRES = [
  'María', 'Juan', 'Ana', 'Carlos', 'Laura', 'Jorge', 'Silvia', 'Luis', 'Romina', 'Pablo', 'Graciela', 'Martín',
  'Verónica', 'Diego', 'Norma', 'Ramón', 'Soledad', 'Héctor', 'Valeria', 'Gustavo', 'Estela', 'Walter', 'Mirta',
  'Facundo', 'Belén', 'Oscar', 'Cecilia', 'Julián', 'Elsa', 'Maximiliano', 'Noelia', 'Raúl', 'Antonella', 'Eduardo',
  'Candela', 'Sergio', 'Lorena', 'Agustín', 'Beatriz', 'Emiliano', 'Susana', 'Rodrigo', 'Malena', 'Alfredo',
];
// biome-ignore format: as above
const APELLIDOS = [
  'González', 'Rodríguez', 'Fernández', 'López', 'Martínez', 'Díaz', 'Pérez', 'Sánchez', 'Romero', 'Sosa', 'Torres',
  'Álvarez', 'Ruiz', 'Ramírez', 'Flores', 'Benítez', 'Acosta', 'Medina', 'Herrera', 'Suárez', 'Aguirre', 'Giménez',
  'Gutiérrez', 'Pereyra', 'Rojas', 'Molina', 'Castro', 'Ortiz', 'Silva', 'Núñez', 'Luna', 'Juárez', 'Cabrera',
  'Ríos', 'Morales', 'Godoy', 'Moreno', 'Ferreyra', 'Domínguez', 'Carrizo', 'Peralta', 'Castillo', 'Ledesma',
  'Quiroga', 'Vega', 'Vera', 'Muñoz', 'Ojeda', 'Ponce', 'Villalba', 'Cardozo', 'Navarro', 'Coronel', 'Vázquez',
];
const CALLES = [
  'Moreno',
  'Alsina',
  'Sarmiento',
  'Las Heras',
  'Güemes',
  'Brown',
  'Lavalle',
  'Alvear',
  'Urquiza',
];
const LOCALES = ['Kiosco', 'Almacén', 'Autoservicio', 'Despensa', 'Maxikiosco', 'Minimercado', 'Rotisería'];
// biome-ignore format: as above
const CARTELES = [
  'Lo de Tito', 'El Sol', 'La Amistad', 'San Cayetano', 'Los Primos', 'El Ceibo', 'Doña Rosa', 'La Estación',
  'Don Pepe', 'El Cruce', 'Las Mellizas', 'Tres Hermanos', 'La Placita', 'Mi Sueño', 'El Puente', 'Nuevo Amanecer',
];
const ZONAS = ['Centro', 'Norte', 'Sur', 'Ruta 5', 'Barrio Jardín'];

/** The data of the `i`-th customer. */
export function persona(azar: Azar, i: number) {
  // Spreading false adds nothing, so a detail that isn't drawn is missing altogether instead of
  // empty. Days of birth stop at 28, which exists in every month.
  return {
    nombre: juntar(i, NOMBRES, APELLIDOS),
    telefono: telefono(azar),
    ...(azar.pasa(0.6) && { documento: String(azar.entre(14_000_000, 47_999_999)) }),
    ...(azar.pasa(0.5) && { direccion: direccion(azar) }),
    ...(azar.pasa(0.4) && {
      nacimiento: `${azar.entre(1, 28)}/${azar.entre(1, 12)}/${azar.entre(1950, 2006)}`,
    }),
    ...(azar.pasa(0.15) && { frecuente: true, descuentoPorcentaje: azar.elegir([5, 10]) }),
  };
}

/** A shop that buys with its taxpayer number and is visited on certain days. */
export function comercio(azar: Azar, i: number) {
  // One visit falls in 1 to 3 and the other in 4 to 6, so the two days never coincide and come in
  // order.
  return {
    nombre: juntar(i, LOCALES, CARTELES),
    telefono: telefono(azar),
    documento: cuit(azar),
    condicionIva: azar.elegir([1, 6, 6]),
    direccion: direccion(azar),
    zona: azar.elegir(ZONAS),
    diasVisita: [azar.entre(1, 3), azar.entre(4, 6)],
  };
}

/** Each pair once, in an order that mixes them, and then again with a number. */
function juntar(i: number, primeros: readonly string[], segundos: readonly string[]): string {
  const pares = primeros.length * segundos.length;
  // 1009 is prime and divides neither list's number of pairs, so the steps reach every pair before
  // repeating one. With 7 kinds of shop and 16 signs there are 112: index 1 gives pair 1, Almacén
  // Lo de Tito, and index 112 is back at pair 0, now as Kiosco Lo de Tito 2.
  const par = (i * 1009) % pares;
  const vuelta = Math.floor(i / pares) + 1;
  const nombre = `${primeros[par % primeros.length]} ${segundos[Math.floor(par / primeros.length)]}`;
  return vuelta === 1 ? nombre : `${nombre} ${vuelta}`;
}

/**
 * Both ranges stay within four digits, so the number keeps its shape without padding.
 */
export const telefono = (azar: Azar) => `11 ${azar.entre(2000, 6999)}-${azar.entre(1000, 9999)}`;

export const direccion = (azar: Azar) => `${azar.elegir(CALLES)} ${azar.entre(100, 4800)}`;

export function cuit(azar: Azar): string {
  const sinControl = `${azar.elegir(['20', '27', '30'])}${azar.entre(14_000_000, 71_999_999)}`;
  // The check digit is found by trying all ten. If none is valid for these digits, the function
  // starts again with new ones.
  const control = Array.from({ length: 10 }, (_, i) => `${sinControl}${i}`).find(cuitValido);
  return control ?? cuit(azar);
}
