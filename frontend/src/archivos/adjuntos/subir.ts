import type { Adjunto } from '#servidor/lib/archivos/adjuntos.ts';
import { type EntidadConAdjuntos, MAXIMO, MUY_GRANDE } from '#shared/adjuntos.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { comoDataUrl, comoJpeg, LADO_FOTO } from '@/nucleo/impresion/fotos.ts';

/** Sharp on a ticket, and as a JPEG always within the 400,000 bytes that a logo may have. */
const LADO_MINIATURA = 480;
/** Up to here a picture of the right size is kept as it came, with its transparency. */
const PESO_LIVIANO = 1024 * 1024;

interface Dueno {
  entidad: EntidadConAdjuntos;
  entidadId: number;
}

export const esFoto = (archivo: File) => archivo.type.startsWith('image/');

/** A photo goes shrunk and with its thumbnail: the service makes neither. */
export async function subir(api: Api, dueno: Dueno, original: File): Promise<Adjunto> {
  const { archivo, miniatura } = esFoto(original) ? await prepararFoto(original) : { archivo: original };
  if (archivo.size > MAXIMO) throw new ErrorApi(...MUY_GRANDE);
  if (archivo.size === 0) throw new ErrorApi('El archivo está vacío.');
  return api.post('/adjuntos', {
    ...dueno,
    nombre: archivo.name,
    tipo: archivo.type,
    datos: await enBase64(archivo),
    miniatura: miniatura && (await enBase64(miniatura)),
  });
}

async function prepararFoto(original: File): Promise<{ archivo: File; miniatura?: Blob }> {
  const foto = await createImageBitmap(original).catch(() => {
    throw new ErrorApi(`No pudimos abrir ${original.name}.`, 'Probá con una foto JPG o PNG.');
  });
  try {
    const sirve =
      /^image\/(jpeg|png|webp|gif)$/.test(original.type) &&
      original.size <= PESO_LIVIANO &&
      Math.max(foto.width, foto.height) <= LADO_FOTO;
    const nombre = original.name.replace(/(\.\w+)?$/, '.jpg');
    return {
      archivo: sirve ? original : new File([await comoJpeg(foto)], nombre, { type: 'image/jpeg' }),
      miniatura: await comoJpeg(foto, LADO_MINIATURA),
    };
  } finally {
    foto.close();
  }
}

export async function enBase64(archivo: Blob): Promise<string> {
  const direccion = await comoDataUrl(archivo);
  return direccion.slice(direccion.indexOf(',') + 1);
}
