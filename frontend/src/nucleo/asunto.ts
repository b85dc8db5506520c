import { enPesos } from '#shared/formato.ts';
import { veDiferencias } from '#shared/permisos.ts';
import { contexto, tiene } from '@/nucleo/sesion/sesion.ts';

/** What can't wait, what is to be done, and what is only good to know. */
type Prioridad = 'urgente' | 'pendiente' | 'dato';

/** Something that waits for somebody, and where they see to it. */
export interface Asunto {
  prioridad: Prioridad;
  /** Left out when there is none; `true` for what isn't counted. */
  cantidad: number | boolean | undefined;
  /** Also left out when the person can't open that screen. Without an address it is said, and leads nowhere. */
  direccion: string | null;
  /** Follows the number. May hold vocabulary placeholders. */
  texto: string;
  detalle?: string | false;
  /** The change that it tells of, which is taken back from there. */
  cambioId?: number;
}

const con =
  (prioridad: Prioridad) =>
  (
    cantidad: Asunto['cantidad'],
    direccion: Asunto['direccion'],
    uno: string,
    varios = uno,
    detalle?: Asunto['detalle'],
  ): Asunto => ({ prioridad, cantidad, direccion, texto: cantidad === 1 ? uno : varios, detalle });

export const urgente = con('urgente');
export const pendiente = con('pendiente');
export const dato = con('dato');

/** Whoever counts the drawer blind is told no amounts here either. */
export function veImportes(): boolean {
  const quien = contexto.leer()?.usuario;
  return quien !== undefined && veDiferencias(quien, tiene);
}

/** An amount for the `detalle`: "Suman $ 12.500". */
export const importe = (antes: string, centavos = 0) => veImportes() && `${antes} ${enPesos(centavos)}`;
