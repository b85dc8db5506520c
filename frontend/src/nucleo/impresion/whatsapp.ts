import { numeroWhatsapp } from '#shared/telefono.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { guardarPdf, type Papel } from './papel.tsx';

/** Opens the chat with the message written; without a usable number, WhatsApp asks for whom it is. */
export function mandarMensaje(telefono: string | null | undefined, mensaje: string): void {
  const numero = numeroWhatsapp(telefono ?? '') ?? '';
  window.open(`https://wa.me/${numero}?text=${encodeURIComponent(mensaje)}`, '_blank', 'noopener');
}

/** WhatsApp takes no file from outside: the PDF is left on the clipboard, or else shown in its folder. */
export async function mandarPdf(papel: Papel): Promise<void> {
  const ruta = await guardarPdf(papel, { paraMandar: true });
  if (!ruta || !escritorio) return;
  const copiado = await escritorio.copiarArchivo(ruta);
  if (!copiado) await escritorio.mostrarArchivo(ruta);
  await escritorio.abrirWhatsapp();
  avisar('El PDF está listo para mandar', {
    detalle: copiado ? 'Abrí el chat y pegalo con Ctrl+V.' : 'Arrastralo desde su carpeta hasta el chat.',
  });
}
