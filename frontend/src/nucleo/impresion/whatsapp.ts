import { numeroWhatsapp } from '#shared/telefono.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { direccionDelChat, seAbre } from './mensaje.ts';
import { guardarPdf, type Papel } from './papel.tsx';

/** Opens the chat with the message written; without a usable number, WhatsApp asks for whom it is. */
export async function mandarMensaje(telefono: string | null | undefined, mensaje: string): Promise<void> {
  const chat = direccionDelChat(numeroWhatsapp(telefono ?? '') ?? '', mensaje);
  // A browser opens it itself, however long it is, and tells nothing of it.
  if (!escritorio) return void window.open(chat, '_blank', 'noopener');
  if (!seAbre(mensaje)) throw new ErrorApi('El mensaje es muy largo para WhatsApp.', 'Acortalo un poco.');
  await escritorio.abrirWhatsapp(chat).catch(() => {
    throw new ErrorApi(
      'No se pudo abrir WhatsApp.',
      'Fijate que esta PC tenga un navegador, y probá de nuevo.',
    );
  });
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
