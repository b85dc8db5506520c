import type { ArticuloLeido, LecturaRecuento, RenglonLeido } from '#servidor/lib/catalogo/hojaRecuento.ts';
import { MAXIMO_LECTURA_BYTES } from '#shared/lectura.ts';
import { type Api, ErrorApi, token } from '@/api/cliente.ts';
import { celda } from '@/celda.ts';
import { enBase64 } from '@/componentes/adjuntos/subir.ts';
import { confirmar } from '@/componentes/Preguntas.tsx';

export type Elegido = Pick<ArticuloLeido, 'varianteId' | 'nombre' | 'unidad'>;

/** A line that was read, as the person has mended it. */
export interface Revisado extends Omit<RenglonLeido, 'articulo'> {
  /** Of all the photos together. */
  clave: number;
  recuentoId: number;
  articulo: Elegido | null;
  /** The person said which article it is. */
  aMano?: boolean;
  recordar: boolean;
}

/** A reading is paid for: its lines wait here until they are loaded, wherever the person goes meanwhile. */
export const revisados = celda<readonly Revisado[]>([]);
token.escuchar(() => revisados.poner([]));
let ultimaClave = 0;

export function cambiarRevisado(clave: number, cambios: Partial<Revisado>): void {
  revisados.poner(revisados.leer().map((r) => (r.clave === clave ? { ...r, ...cambios } : r)));
}

export function quitarRevisados(cuales: readonly Revisado[]): void {
  revisados.poner(revisados.leer().filter((r) => !cuales.some(({ clave }) => clave === r.clave)));
}

/** The refusals that are really questions, by their status, and the field that says yes. */
const CONFIRMACIONES: Readonly<Record<number, { campo: string; titulo: string }>> = {
  428: { campo: 'confirmaExtra', titulo: '¿Usar una lectura extra?' },
  412: { campo: 'confirmaLecturas', titulo: '¿Usar varias lecturas?' },
};

export async function leerArchivo(api: Api, recuentoId: number, archivo: File): Promise<void> {
  if (archivo.size > MAXIMO_LECTURA_BYTES) {
    throw new ErrorApi(`${archivo.name} es muy grande.`, 'Mandá una foto por cada hoja.');
  }
  const leer = (cuerpo: object): Promise<LecturaRecuento | undefined> =>
    api.post<LecturaRecuento>(`/recuentos/${recuentoId}/leer`, cuerpo).catch(async (error) => {
      const pregunta = error instanceof ErrorApi && CONFIRMACIONES[error.estado];
      if (!pregunta || pregunta.campo in cuerpo) throw error;
      const texto = [error.message, error.comoSeguir].filter(Boolean).join(' ');
      const si = await confirmar({ titulo: pregunta.titulo, texto, boton: 'Leer igual' });
      return si ? leer({ ...cuerpo, [pregunta.campo]: true }) : undefined;
    });
  const lectura = await leer({ nombre: archivo.name, archivo: await enBase64(archivo) });
  const nuevos = lectura?.renglones.map((r) => ({ ...r, clave: ++ultimaClave, recuentoId, recordar: false }));
  revisados.poner([...revisados.leer(), ...(nuevos ?? [])]);
}
