import { ErrorUsuario } from '../../nucleo/errores.ts';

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

export const ilegible = () =>
  new ErrorUsuario(
    'No pudimos abrir ese archivo de Excel.',
    'Abrilo en Excel, guardalo de nuevo como "Libro de Excel (.xlsx)" y probá otra vez.',
  );

export const sinHojas = () => new ErrorUsuario('El archivo no tiene ninguna hoja con datos.');

export const demasiadoGrande = () =>
  new ErrorUsuario(
    'Esa planilla es demasiado grande.',
    'Dejá solo las filas y columnas que necesitás, o dividila en partes, y probá otra vez.',
  );
