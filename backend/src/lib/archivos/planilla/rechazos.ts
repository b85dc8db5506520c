/*
 * Makes the errors that tell a person why a spreadsheet was refused and, in all but one case, what
 * to do about it; each call returns a new one, which the caller has to throw.
 */
import { ErrorUsuario } from '../../nucleo/errores.ts';

/**
 * planilla.test.ts looks for this first sentence word for word.
 */
export const formatoViejo = () =>
  new ErrorUsuario(
    'Ese es un formato viejo de Excel (.xls).',
    'Abrilo en Excel y guardalo como "Libro de Excel (.xlsx)".',
  );

export const tipoDesconocido = () =>
  new ErrorUsuario(
    'Ese tipo de archivo no lo podemos leer.',
    'Usá una planilla de Excel (.xlsx) o un archivo .csv.',
  );

/** `hay` is what stands there in place of a workbook. */
export const ilegible = (hay?: string) =>
  new ErrorUsuario(
    'No pudimos abrir ese archivo de Excel.',
    `${hay ? `Aunque se llame así, adentro hay ${hay}. ` : ''}Abrilo en Excel, guardalo de nuevo como "Libro de Excel (.xlsx)" y probá otra vez.`,
  );

/**
 * `hay` follows "Adentro hay" and so has to read on from there.
 */
export const noEsTexto = (hay: string) =>
  new ErrorUsuario(
    'Ese archivo no es de texto, aunque se llame así.',
    `Adentro hay ${hay}. Abrilo con su programa y guardalo como "Libro de Excel (.xlsx)".`,
  );

export const archivoVacio = () =>
  new ErrorUsuario('Ese archivo está vacío.', 'Volvé a guardarlo desde donde lo sacaste y probá otra vez.');

export const sinHojas = () => new ErrorUsuario('El archivo no tiene ninguna hoja con datos.');

/**
 * `leerParte` also throws it, before inflating, for a part that declares too large a size.
 */
export const demasiadoGrande = () =>
  new ErrorUsuario(
    'Esa planilla es demasiado grande.',
    'Dejá solo las filas y columnas que necesitás, o dividila en partes, y probá otra vez.',
  );
