/**
 * The numbers of customers and suppliers. Every shop's database holds these texts, in an index and in the trigger that
 * numbers a new row: changing them here changes neither there.
 */

export type Numerada = 'clientes' | 'proveedores';

/**
 * The value of a code made only of digits; with more than nine of them, only when written without leading zeros.
 * The index over it serves only queries that repeat this very text.
 */
export const CODIGO_COMO_NUMERO = `CASE WHEN codigo NOT GLOB '*[^0-9]*' AND (length(codigo) BETWEEN 1 AND 9 OR codigo >= '1')
          THEN CAST(codigo AS INTEGER) END`;

/**
 * The query for the next automatic number: the greatest in use plus one, or 1000 to begin with.
 * Codes of ten digits or more take part only once 999999999 is in use: from there on the numbering is among them.
 */
export function consultaDelSiguiente(tabla: Numerada): string {
  return `SELECT coalesce(max(${CODIGO_COMO_NUMERO}), 999) + 1 FROM ${tabla}
    WHERE ${CODIGO_COMO_NUMERO} < CASE WHEN EXISTS (SELECT 1 FROM ${tabla} WHERE codigo = '999999999') THEN 1e18 ELSE 1e9 END`;
}
