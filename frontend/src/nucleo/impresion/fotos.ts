/** Pictures on their way to a file or to paper. */

/** A photographed price list can still be read at this size. */
export const LADO_FOTO = 2000;

export function comoJpeg(foto: ImageBitmap, lado = LADO_FOTO, calidad = 0.85): Promise<Blob> {
  const escala = Math.min(1, lado / Math.max(foto.width, foto.height));
  const lienzo = new OffscreenCanvas(Math.ceil(foto.width * escala), Math.ceil(foto.height * escala));
  const pincel = lienzo.getContext('2d');
  if (!pincel) throw new Error('No canvas to draw on.');
  // What is transparent would turn black.
  pincel.fillStyle = 'white';
  pincel.fillRect(0, 0, lienzo.width, lienzo.height);
  pincel.imageSmoothingQuality = 'high';
  pincel.drawImage(foto, 0, 0, lienzo.width, lienzo.height);
  return lienzo.convertToBlob({ type: 'image/jpeg', quality: calidad });
}

export function comoDataUrl(archivo: Blob): Promise<string> {
  return new Promise((listo, fallo) => {
    const lector = new FileReader();
    lector.onload = () => listo(String(lector.result));
    lector.onerror = () => fallo(lector.error);
    lector.readAsDataURL(archivo);
  });
}

/** Each less sharp than the one before; the last is still clear at the size of a stamp. */
const MAS_CHICAS = [
  { lado: 400, calidad: 0.8 },
  { lado: 360, calidad: 0.65 },
  { lado: 300, calidad: 0.5 },
];

/** As sharp as that many characters allow. */
export async function fotoDeHasta(maximo: number, original: Blob): Promise<string> {
  let direccion = await comoDataUrl(original);
  if (direccion.length <= maximo) return direccion;
  // A drawing made of lines has no size to shrink.
  const foto = await createImageBitmap(original).catch(() => null);
  if (!foto) return direccion;
  for (const { lado, calidad } of MAS_CHICAS) {
    direccion = await comoDataUrl(await comoJpeg(foto, lado, calidad));
    if (direccion.length <= maximo) break;
  }
  foto.close();
  return direccion;
}
