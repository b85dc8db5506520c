/** The bridge as it lives inside a page. It only forwards: whatever arrives is checked at the other end. */
import type { Escritorio } from '#shared/escritorio.ts';

export const NOMBRE_PUENTE = 'tvlEscritorio';

const CANALES = {
  impresoras: 'tvl:impresoras',
  imprimir: 'tvl:imprimir',
  pdf: 'tvl:pdf',
  copiarTexto: 'tvl:copiarTexto',
  copiarArchivo: 'tvl:copiarArchivo',
  mostrarArchivo: 'tvl:mostrarArchivo',
  abrirWhatsapp: 'tvl:abrirWhatsapp',
  abrirCajon: 'tvl:cajon',
  elegirCarpeta: 'tvl:elegirCarpeta',
  pantallaCliente: 'tvl:pantallaCliente',
  info: 'tvl:info',
  ayudaRemota: 'tvl:ayudaRemota',
  actualizacion: 'tvl:actualizacion',
  buscarActualizacion: 'tvl:buscarActualizacion',
  instalarActualizacion: 'tvl:instalarActualizacion',
} as const satisfies Record<Exclude<keyof Escritorio, 'letra'>, string>;

/** What each channel answers: what its member of the bridge promises. */
export type Respuestas = {
  [Miembro in keyof typeof CANALES as (typeof CANALES)[Miembro]]: Awaited<ReturnType<Escritorio[Miembro]>>;
};

/** A failure travels as data, so that the page gets its message and nothing around it. */
export type Sobre = { valor: unknown } | { fallo: string };

export function crearPuente(
  enviar: (canal: string, argumentos: unknown[]) => Promise<Sobre>,
  agrandar: (factor: number) => void,
): object {
  const miembro =
    (canal: string) =>
    async (...argumentos: unknown[]) => {
      const sobre = await enviar(canal, argumentos);
      if ('fallo' in sobre) throw new Error(sobre.fallo);
      return sobre.valor;
    };
  return {
    ...Object.fromEntries(Object.entries(CANALES).map(([nombre, canal]) => [nombre, miembro(canal)])),
    letra: (factor: unknown) => agrandar(Math.min(1.3, Math.max(1, Number(factor) || 1))),
  };
}
