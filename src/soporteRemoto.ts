/*
 * Starts the remote help program when a page asks for it on its channel. Each request checks the
 * system, then that the executable exists, and only then launches it detached; these refusals and
 * a failed launch come back as a Resultado with a message for the user.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Resultado } from '#shared/escritorio.ts';
import { atender, type Propio } from './canales.ts';
import { plataforma } from './plataforma/index.ts';
import { esWindows, salioBien, soltar } from './plataforma/sistema.ts';

export function activarSoporteRemoto(propio: Propio): void {
  atender('tvl:ayudaRemota', propio, abrirAyuda, () => ({ ok: false, error: 'No permitido.' }));
}

async function abrirAyuda(): Promise<Resultado> {
  if (!esWindows()) return { ok: false, error: 'Funciona en el programa instalado en Windows.' };
  if (!existsSync(ubicacion())) {
    return { ok: false, error: 'Falta el programa de ayuda. Actualizá Torvelo o pedí ayuda por WhatsApp.' };
  }
  // soltar settles once the process has started, so ok says nothing about how it ends.
  if (await salioBien(soltar(ubicacion()))) return { ok: true };
  return { ok: false, error: 'No se pudo abrir el programa de ayuda. Pedí ayuda por WhatsApp.' };
}

function ubicacion(): string {
  const { instalado, carpeta } = plataforma.programa;
  return join(carpeta, instalado ? 'soporte' : 'recursos-externos', 'rustdesk.exe');
}
