import { IconTag } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { CON_ETIQUETAS } from '#shared/funciones/grupos.ts';
import { Boton, type PropsBoton } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** Goes to print the labels of these products, where the business and the person can. */
export function BotonEtiquetas({ productoIds, ...resto }: PropsBoton & { productoIds: readonly number[] }) {
  const { puede, tiene } = useSesion();
  const [, ir] = useLocation();
  if (!puede('productos') || !tiene(...CON_ETIQUETAS) || productoIds.length === 0) return null;
  return (
    <Boton icono={IconTag} onClick={() => ir(`/productos/etiquetas?productos=${productoIds}`)} {...resto}>
      Etiquetas
    </Boton>
  );
}
