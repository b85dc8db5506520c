/** A reader is a keyboard that types faster than anybody: no two of its keys are further apart than this. */
export const PAUSA_MAXIMA_MS = 35;
/** So many pass for a person's until the next one comes. */
export const LARGO_MINIMO = 3;

type Veredicto =
  /** May be a person's. */
  | { tipo: 'primera' | 'dudosa' | 'ajena' }
  /** Too many too fast to be a person's. */
  | { tipo: 'del lector' }
  | { tipo: 'codigo'; codigo: string };

/**
 * Tells a reader's keys from a person's by when they were pressed. The instants are those of the events,
 * not of their handling, so a page that was busy for a while judges them the same.
 */
export function crearRafaga(): (tecla: string, instante: number) => Veredicto {
  let escrito = '';
  let ultima = Number.NEGATIVE_INFINITY;
  return (tecla, instante) => {
    const seguida = instante - ultima <= PAUSA_MAXIMA_MS ? escrito : '';
    ultima = instante;
    if (tecla.length === 1) {
      escrito = seguida + tecla;
      return { tipo: seguida === '' ? 'primera' : escrito.length > LARGO_MINIMO ? 'del lector' : 'dudosa' };
    }
    escrito = '';
    const termina = tecla === 'Enter' || tecla === 'Tab';
    return termina && seguida.length >= LARGO_MINIMO
      ? { tipo: 'codigo', codigo: seguida }
      : { tipo: 'ajena' };
  };
}
