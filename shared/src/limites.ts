/** The limits that the service holds and the screens tell. */

// --- How far a typed number may go: more is a slip of the keyboard --------------------------------
// Amounts are in centavos, quantities in the article's unit.

/** A thousand million pesos. */
export const IMPORTE_MAXIMO = 100_000_000_000;

/** In pesos, a truck costs more than any other shop sells in a year. */
export const IMPORTE_MAXIMO_RODADOS = 10_000_000_000_000;

/** What one of an article costs or is sold at. */
export const PRECIO_MAXIMO = 9_999_999_999;

/** Of one article in one line. */
export const CANTIDAD_MAXIMA = 100_000;

/** The same where the shop buys it. */
export const CANTIDAD_MAXIMA_COMPRADA = 1_000_000;

/** On a vehicle's clock, lorries' too. */
export const KM_MAXIMO = 5_000_000;

/** The same of what a dealership sells. */
export const KM_MAXIMO_RODADOS = 2_000_000;

// --- PINs ----------------------------------------------------------------------------------------

/** What is wrong with a new one, and how to do better. */
export function queLeFaltaAlPin(pin: string): readonly [string, string] | undefined {
  if (!/^\d{4,6}$/.test(pin))
    return ['El PIN tiene que ser de 4 a 6 números.', 'Usá sólo números, sin letras ni espacios.'];
  if (/^(\d)\1+$/.test(pin))
    return ['Ese PIN es muy fácil de adivinar.', 'Evitá repetir el mismo número, como 1111.'];
}

// --- Names ---------------------------------------------------------------------------------------

/** Of whoever works here, as a field's `pattern`: both are needed. */
export const NOMBRE_Y_APELLIDO = '\\s*\\S+\\s+\\S.*';

// --- How much fits -------------------------------------------------------------------------------

/** Quick keys at the till. */
export const TECLAS_MAXIMO = 48;

/** Letters of a customer's name on a paper: cooperatives and trusts are called by a whole sentence. */
export const NOMBRE_DE_CLIENTE_MAXIMO = 200;

/** Labels printed at once. */
export const ETIQUETAS_MAXIMO = 2000;

/** Articles on the sheets that a count is written down on. */
export const HOJA_RECUENTO_MAXIMO = 3000;

/** Sales in one workbook. */
export const VENTAS_EXPORTADAS = 200_000;

/** Articles in the catalogue with photos. */
export const CATALOGO_MAXIMO = 300;
