/*
 * Takes a file to the assistant and brings back its reading, asking the person whatever the
 * service wants settled first. `comoSubido` checks and encodes the file for a request's body, and
 * `leerConAsistente` posts that body. A refusal that can be answered becomes a dialog, and a yes
 * posts again.
 */
import { MAXIMO_LECTURA_BYTES } from '#shared/lectura.ts';
import { enBase64 } from '@/archivos/adjuntos/subir.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { confirmar, type Pregunta } from '@/nucleo/componentes/preguntar.ts';
import { contexto } from '@/nucleo/sesion/sesion.ts';

export const QUE_SALE =
  'Cada foto o archivo que le des al Asistente sale de tu comercio: va por internet al servidor de Torvelo, que lo lee con inteligencia artificial. Se manda todo lo que figura en él (precios, nombres, teléfonos, deudas), el número de esta instalación y, con un gasto, los nombres de tus categorías. Nada se guarda en tu sistema hasta que lo revises.';

const ACEPTACION: Pregunta = {
  titulo: '¿Activar el Asistente Torvelo?',
  texto: `${QUE_SALE} Lo podés desactivar en Configuración.`,
  boton: 'Aceptar y activar',
};

/** Asks the owner, once. Says whether the assistant is on now. */
export async function pedirAceptacion(api: Api): Promise<boolean> {
  if (!(await confirmar(ACEPTACION))) return false;
  // Sent only after a yes; if this request fails, the error goes up and the reading isn't tried
  // again.
  await api.put('/compras/lectura', { activa: true });
  return true;
}

/** A file as it travels inside a request. */
export async function comoSubido(archivo: File): Promise<{ nombre: string; archivo: string }> {
  // Size is checked before encoding, so that a file over the limit is never turned into base64.
  if (archivo.size > MAXIMO_LECTURA_BYTES) {
    throw new ErrorApi(
      `${archivo.name} es muy grande.`,
      'El máximo es de 20 MB: dividilo en partes más chicas.',
    );
  }
  if (archivo.size === 0) throw new ErrorApi('El archivo está vacío.');
  return { nombre: archivo.name, archivo: await enBase64(archivo) };
}

/**
 * Goes by the name's ending, in capitals or not: "LISTA.XLSX" is a sheet, "lista.pdf" isn't.
 */
export const esPlanilla = (archivo: File) => /\.(xlsx|xls|csv|txt)$/i.test(archivo.name);

/** The refusals that are really questions, by their status, and the field that says yes. */
const CONFIRMACIONES: Readonly<Record<number, { campo: string; titulo: string }>> = {
  428: { campo: 'confirmaExtra', titulo: '¿Usar una lectura extra?' },
  412: { campo: 'confirmaLecturas', titulo: '¿Usar varias lecturas?' },
};

const FALTA_ACTIVAR = 409;

/** One reading, with whatever has to be asked on its way. undefined: the person said no. */
export async function leerConAsistente<T>(api: Api, camino: string, cuerpo: object): Promise<T | undefined> {
  try {
    return await api.post<T>(camino, cuerpo);
  } catch (error) {
    if (!(error instanceof ErrorApi)) throw error;
    // Only the owner is asked. For anybody else a 409 goes on, finds no entry in `CONFIRMACIONES`
    // and is thrown as it came.
    if (error.estado === FALTA_ACTIVAR && contexto.leer()?.usuario.esDueno) {
      return (await pedirAceptacion(api)) ? leerConAsistente(api, camino, cuerpo) : undefined;
    }
    const pregunta = CONFIRMACIONES[error.estado];
    // A field already in the body means that its yes was given, so the same refusal is thrown
    // instead of being asked about endlessly.
    if (!pregunta || pregunta.campo in cuerpo) throw error;
    const texto = [error.message, error.comoSeguir].filter(Boolean).join(' ');
    const si = await confirmar({ titulo: pregunta.titulo, texto, boton: 'Leer igual' });
    // The copy keeps earlier answers: a 428 followed by a 412 ends in a third request with both
    // `confirmaExtra` and `confirmaLecturas`.
    return si ? leerConAsistente(api, camino, { ...cuerpo, [pregunta.campo]: true }) : undefined;
  }
}
