/*
 * Shows the photo of the sale's current line.
 */
import { Imagen } from '@/nucleo/componentes/Imagen.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, renglonActual } from './cuentas/borrador.ts';
import clases from './Vender.module.css';

/** Of the current line, to tell one garment from another. */
export function Foto({ venta }: { venta: Borrador }) {
  const { tiene } = useSesion();
  const renglon = renglonActual(venta);
  // Draws nothing when there is no current line, when its article has no photo, or without the
  // foto_en_caja permission.
  if (!renglon?.foto || !tiene('foto_en_caja')) return null;
  return <Imagen className={`tarjeta ${clases.foto}`} src={renglon.foto} alt={renglon.nombre} />;
}
