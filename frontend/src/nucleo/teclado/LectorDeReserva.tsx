import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { campoConFoco, useLector } from './lector.ts';

/**
 * Takes the codes that nobody else listens for, so that none becomes an amount or a PIN, nor sends a form with its
 * Enter. It goes before every screen, since the oldest listener is the last to be asked.
 */
export function LectorDeReserva() {
  useLector((codigo) => {
    const esDeTexto = campoConFoco()?.inputMode === '';
    if (esDeTexto) document.execCommand('insertText', false, codigo);
    else avisar('Acá no se usa el lector.', { falla: true });
  });
  return null;
}
