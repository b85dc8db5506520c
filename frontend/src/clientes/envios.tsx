import { IconBrandWhatsapp } from '@tabler/icons-react';
import { Boton } from '@/componentes/Boton.tsx';
import { Doble } from '@/componentes/Lista.tsx';

/** Of the lists of people to write to: reminders, statements, birthdays. */

export const Destinatario = ({ nombre, telefono }: { nombre: string; telefono: string | null }) => (
  <Doble detalle={telefono ?? 'Sin teléfono'}>{nombre}</Doble>
);

/** For the mouse: the keyboard gets there with Enter on the row. */
export function BotonMandar({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <Boton size="xs" tabIndex={-1} icono={IconBrandWhatsapp} onClick={onClick}>
      {children}
    </Boton>
  );
}
