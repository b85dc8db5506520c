/*
 * Turns the state of the backups into the list of matters for the home screen. Each entry carries
 * its condition as first argument, so the list keeps its length and order whatever applies. States
 * that haven't loaded are undefined and leave their conditions unmet.
 */
import type { EstadoCopias } from '#servidor/lib/copias/enEstaPc.ts';
import type { EstadoCopiaNube } from '#servidor/lib/copias/nube/estado.ts';
import { type Asunto, pendiente, urgente } from '@/nucleo/asunto.ts';
import { deCuando } from './textos.ts';

const COPIAS = '/configuracion/copias';

export function asuntosDeCopias(
  local: EstadoCopias | undefined,
  nube: EstadoCopiaNube | undefined,
  sinCopiaActualizar: boolean | undefined,
): Asunto[] {
  const laUltima = (ultima?: string | null) => (ultima ? `La última es ${deCuando(ultima)}` : false);
  const fallo = Boolean(local?.ultimoError);
  // A failed copy is often late as well, so failure silences lateness and one cause isn't told
  // twice. Late with no copy yet is pending, «Falta la primera copia»; late after an earlier one
  // is urgent.
  const atrasada = !fallo && local?.atrasada;
  // biome-ignore format: one to a line
  return [
    urgente(nube?.reemplazada, COPIAS, 'Otra PC recuperó este comercio', undefined, 'Lo que se vende en esta no llega a la otra'),
    urgente(fallo, COPIAS, 'No se pudo hacer la copia de seguridad', undefined, laUltima(local?.ultima)),
    urgente(atrasada && local.ultima !== null, COPIAS, 'La copia de seguridad está atrasada', undefined, laUltima(local?.ultima)),
    urgente(sinCopiaActualizar, COPIAS, 'Una actualización espera: no se pudieron copiar tus datos', undefined, 'Fijate que haya lugar en el disco'),
    pendiente(atrasada && local.ultima === null, COPIAS, 'Falta la primera copia de tus datos'),
    pendiente(nube?.atrasada, COPIAS, 'La copia en internet está atrasada', undefined, laUltima(nube?.ultima)),
    pendiente(nube?.activa && nube.faltaCodigo, COPIAS, 'Para la copia en internet falta un código de rescate'),
  ];
}
