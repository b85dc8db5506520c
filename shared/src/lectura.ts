/** Limits of what the reading assistant takes, for the screens to check before they send a file. */

/** The largest PDF or photo. */
export const MAXIMO_LECTURA_BYTES = 20 * 1024 * 1024;
/** What is read of a spreadsheet, a Word document or a text, in characters. */
export const MAXIMO_TEXTO_LECTURA = 300_000;
/** The owner's consent counts for these terms; after a change of them it is asked for again. */
export const VERSION_ACEPTACION_LECTURA = 2;
