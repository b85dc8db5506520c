/** A refusal: the one error whose words reach the person. Everything else is a fault. */
export class ErrorUsuario extends Error {
  override readonly name = 'ErrorUsuario';
  readonly comoSeguir: string | undefined;
  readonly estado: number;

  constructor(mensaje: string, comoSeguir?: string, estado = 400) {
    super(mensaje);
    this.comoSeguir = comoSeguir;
    this.estado = estado;
  }
}

export const noAutorizado = () => new ErrorUsuario('Tu sesión terminó.', 'Volvé a entrar con tu PIN.', 401);

/** `que` completes "No tenés permiso para ". */
export const sinPermiso = (que: string) =>
  new ErrorUsuario(`No tenés permiso para ${que}.`, 'Pedile al dueño que te lo habilite en Usuarios.', 403);

/** `que` completes "No encontramos ". */
export const noEncontrado = (que: string) =>
  new ErrorUsuario(
    `No encontramos ${que}.`,
    'Puede que alguien lo haya cambiado. Actualizá la pantalla.',
    404,
  );

/** An undo that would write over later work. `que` opens the sentence: "La orden". */
export const cambiadoDespues = (que: string) =>
  new ErrorUsuario(
    `${que} se cambió después de esto.`,
    'Para volver atrás, deshacé primero los cambios más nuevos de la lista.',
  );

/** SQLite's, also where it is the index of its journal that can't grow, and those of any other file. */
const SIN_LUGAR: readonly unknown[] = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT'];

export function esDiscoLleno(error: unknown): boolean {
  return typeof error === 'object' && error !== null && 'code' in error && SIN_LUGAR.includes(error.code);
}

/** SQLite can't make out what a page holds. */
export function esDano(error: unknown): boolean {
  const codigo = typeof error === 'object' && error !== null && 'code' in error && error.code;
  return /^SQLITE_(CORRUPT|NOTADB)/.test(String(codigo));
}

/** What `leer` finds, unless the damage hides it. */
export function siSeLee<T>(leer: () => T): T | undefined {
  try {
    return leer();
  } catch (error) {
    if (esDano(error)) return undefined;
    throw error;
  }
}

export const mensajeDe = (error: unknown) => (error instanceof Error ? error.message : String(error));
