import type { ArticuloLeido, LecturaRecuento, RenglonLeido } from '#servidor/lib/catalogo/recuentos/hoja.ts';
import { token } from '@/nucleo/api/cliente.ts';
import { celda } from '@/nucleo/celda.ts';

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

export function sumarLectura(recuentoId: number, { renglones }: LecturaRecuento): void {
  const nuevos = renglones.map((r) => ({ ...r, clave: ++ultimaClave, recuentoId, recordar: false }));
  revisados.poner([...revisados.leer(), ...nuevos]);
}
