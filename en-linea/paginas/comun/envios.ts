import type { Mensaje } from '#shared/preventa.ts';

/** Something that the person entered, from the moment it is kept on the phone until days after the PC has it. */
export interface Envio extends Anotacion {
  creado: string;
  vinculoId: number;
  comercio: string;
  /** It left at least once, so it may have arrived. */
  salio?: true;
  /** The service has it. */
  mandado?: true;
  /** When the shop's PC took it. */
  tomado?: string;
  /** Why the service won't have it. */
  rechazo?: string;
}

export interface Anotacion {
  /** Made once, with its draft: the service keeps one message for it however often it goes. */
  ref: string;
  mensaje: Mensaje;
  /** What it is, in words, for when the data that explain it are gone. */
  titulo: string;
  renglones: string[];
  totalCentavos?: number;
}

/** Its link ended before the PC took it, and its messages with it. Only the person knows whether it still counts. */
export const quedoSuelto = (envio: Envio, vinculoId: number) =>
  envio.vinculoId !== vinculoId && !envio.tomado;

export const faltaMandar = (envio: Envio, vinculoId: number) =>
  !envio.mandado || quedoSuelto(envio, vinculoId);

export const saleSolo = (envio: Envio, vinculoId: number) =>
  envio.vinculoId === vinculoId && !envio.mandado && !envio.rechazo;

export interface Situacion {
  texto: string;
  tono: 'bien' | 'espera' | 'mal' | 'neutro';
}

export function situacionDe(envio: Envio, vinculoId: number): Situacion {
  if (envio.rechazo) return { texto: 'No se pudo mandar', tono: 'mal' };
  if (faltaMandar(envio, vinculoId)) return { texto: 'Sin mandar', tono: 'espera' };
  return envio.tomado ? { texto: 'Llegó al comercio', tono: 'bien' } : { texto: 'Mandado', tono: 'neutro' };
}

export const NO_FIGURA: Situacion = { texto: 'No figura: consultá en la oficina', tono: 'mal' };

/** Whether data made after the PC took it should show it. Both clocks must say so: the PC's may be off. */
export function deberiaFigurar({ tomado }: Envio, generado: string, subido: string): boolean {
  return tomado !== undefined && generado >= tomado && subido >= tomado;
}

const DIAS_DE_HISTORIA = 7;

export function sinLosViejos(envios: Envio[]): Envio[] {
  return envios.filter(
    ({ tomado }) => !tomado || Date.now() - Date.parse(tomado) < DIAS_DE_HISTORIA * 86_400_000,
  );
}

/** Once the PC has the message, its photo only takes room. */
export function sinFoto(mensaje: Mensaje): Mensaje {
  return JSON.parse(JSON.stringify(mensaje, (campo, valor) => (campo === 'foto' ? undefined : valor)));
}
