/*
 * Holds the wording shared by the backup screens: the reasons for a copy, its date within a
 * sentence, and the verdict on the whole. The verdict is a chain of early returns, so the order of
 * its checks decides which problem is told.
 */
import type { Copia, EstadoCopias } from '#servidor/lib/copias/enEstaPc.ts';
import type { EstadoCopiaNube } from '#servidor/lib/copias/nube/estado.ts';
import { dentroDe, fechaLocalISO, formatearFecha, hora } from '#shared/formato.ts';

/**
 * Typed by the server's motives, so a new one without a label fails the type check.
 */
export const MOTIVOS: Readonly<Record<Copia['motivo'], string>> = {
  diaria: 'Automática del día',
  cierre: 'Al cerrar la caja',
  manual: 'Hecha a mano',
  'antes-de-restaurar': 'Antes de restaurar',
  actualizacion: 'Antes de actualizar',
};

/** "de hoy a las 09:05", "del 31/03/2026 a las 09:05" */
export function deCuando(instante: string): string {
  const fecha = new Date(instante);
  // Both keys are local calendar days, so a copy made at 23:50 is «de ayer» ten minutes later.
  const cercano = { [dentroDe(0)]: 'de hoy', [dentroDe(-1)]: 'de ayer' }[fechaLocalISO(fecha)];
  return `${cercano ?? `del ${formatearFecha(instante)}`} a las ${hora.format(fecha)}`;
}

export interface Veredicto {
  /**
   * Seccion also picks its icon by this.
   */
  color: 'green' | 'orange' | 'red';
  texto: string;
}

/** How safe the shop's data are, and if they aren't, what to do. The worst comes first. */
export function veredicto(local: EstadoCopias, nube: EstadoCopiaNube): Veredicto {
  const { ultima, ultimoError } = local;
  if (ultimoError) {
    // The sentence about the folder brings its own advice.
    const consejo = ultimoError.includes('carpeta')
      ? ''
      : ' Fijate que haya lugar en el disco y probá de nuevo. Si sigue fallando, reportá el problema.';
    return { color: 'red', texto: ultimoError + consejo };
  }
  if (!ultima)
    return { color: 'orange', texto: 'Todavía no hay ninguna copia de tus datos: hacé una ahora.' };
  // Separate from ultima, which can name a copy that is no longer in the folder.
  const enLaCarpeta = local.copias.find(({ carpeta }) => carpeta === 'copias');
  if (!enLaCarpeta) {
    const texto = 'En la carpeta no hay ninguna copia: si es un pendrive, conectalo; si no, hacé una ahora.';
    return { color: 'orange', texto };
  }
  if (local.atrasada)
    return { color: 'red', texto: `La última copia es ${deCuando(ultima)}: hacé una ahora.` };

  // The last one may have gone with a pendrive.
  const aSalvo = `Tus datos están a salvo en la copia ${deCuando(enLaCarpeta.fecha)}`;
  // Comes before the lateness check because uploading is disabled without a code, and advising
  // «Subir ahora» would lead to a dead button.
  if (nube.activa && nube.faltaCodigo) {
    return {
      color: 'orange',
      texto: `${aSalvo}, pero para tenerlos en internet falta generar un código de rescate.`,
    };
  }
  if (nube.atrasada) {
    const texto = `${aSalvo}, pero la de internet está atrasada: revisá la conexión y tocá «Subir ahora».`;
    return { color: 'orange', texto };
  }
  // Also reached with the internet copy switched off, as long as it isn't reported late.
  return { color: 'green', texto: `${aSalvo}.` };
}
