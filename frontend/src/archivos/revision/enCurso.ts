import { api, comoRechazo, type ErrorApi, token } from '@/nucleo/api/cliente.ts';
import { type Celda, celda } from '@/nucleo/celda.ts';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';

/** A file under review: what the service made of it, and how the person wants it read. */
export interface EnCurso<Leido, Opciones> {
  leido: Leido;
  opciones: Opciones;
  /** What is on show doesn't follow the options yet, or they were refused: it must not be applied. */
  atrasado?: boolean;
  error?: ErrorApi;
}

/** A reading is paid for and a review is work: they wait wherever the person goes, until somebody else signs in. */
export function celdaEnCurso<T>(): Celda<T | null> {
  const enCurso = celda<T | null>(null);
  token.escuchar(() => enCurso.poner(null));
  return enCurso;
}

export function cambiar<T>(enCurso: Celda<T | null>, cambios: Partial<T>): void {
  const actual = enCurso.leer();
  if (actual) enCurso.poner({ ...actual, ...cambios });
}

/** Asks for the same file with other options. Of answers that cross, only the last one counts. */
export async function releer<T extends EnCurso<{ id: string }, object>>(
  enCurso: Celda<T | null>,
  camino: string,
  cambios: Partial<T['opciones']>,
  ademas: object = {},
): Promise<void> {
  const antes = enCurso.leer();
  if (!antes) return;
  const opciones = { ...antes.opciones, ...cambios };
  enCurso.poner({ ...antes, opciones, atrasado: true, error: undefined });
  const respuesta = await api.post<T['leido']>(camino, { id: antes.leido.id, ...opciones, ...ademas }).then(
    (leido) => ({ leido, atrasado: false }),
    (error) => ({ error: comoRechazo(error) }),
  );
  const actual = enCurso.leer();
  if (actual?.opciones === opciones) enCurso.poner({ ...actual, ...respuesta });
}

/** Another sheet of the same workbook: its review starts anew, as `empezar` says. */
export async function abrirHoja<T extends EnCurso<{ id: string }, object>>(
  enCurso: Celda<T | null>,
  camino: string,
  hoja: string,
  empezar: (leido: T['leido'], antes: T) => T,
): Promise<void> {
  const antes = enCurso.leer();
  if (!antes) return;
  const esperando = { ...antes, atrasado: true, error: undefined };
  enCurso.poner(esperando);
  const respuesta = await api.post<T['leido']>(camino, { ...antes.opciones, id: antes.leido.id, hoja }).then(
    (leido) => empezar(leido, antes),
    (error) => ({ ...antes, error: comoRechazo(error) }),
  );
  if (enCurso.leer() === esperando) enCurso.poner(respuesta);
}

const MUCHOS = 1000;

/** So much is written in one go that the till has to wait for it. */
export async function confirmarSiSonMuchos(cuantos: number, que: string, boton: string): Promise<boolean> {
  if (cuantos < MUCHOS) return true;
  return confirmar({
    titulo: `¿${boton} ${formatearCuantos(cuantos, que)} ahora?`,
    texto:
      'Guardar o deshacer tantos cambios juntos deja a las cajas esperando unos segundos. Si hay gente en la fila, dejalo para después.',
    boton,
  });
}
