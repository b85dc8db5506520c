/*
 * Offers similar products when a typed text found none, and answers with the id of the chosen one
 * or with 'nuevo' to price it as something else. The arrow keys move the browser's focus through
 * the product buttons, so the focused button itself takes the Enter.
 */
import { UnstyledButton } from '@mantine/core';
import { useRef } from 'react';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { opcionesDeProductos } from '@/catalogo/ElegirProducto.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { type Opcion, VerOpcion } from '@/nucleo/componentes/Elegir.tsx';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import type { Respuesta } from '../mostrador/cola.ts';
import clases from './Parecidos.module.css';

interface Props extends Respuesta<number | 'nuevo'> {
  escrito: string;
  lista: ListaProductos;
}

/** What was typed in a hurry matches nothing. The Enter that was meant to charge comes next, so none is marked. */
export function Parecidos({ escrito, lista, alResponder, alCerrar }: Props) {
  return (
    <Dialogo
      titulo={`No hay nada con «${escrito}»`}
      subtitulo="Si es uno de estos, elegilo con las flechas y Enter."
      ancho={36}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton tecla="F2" onClick={() => alResponder('nuevo')}>
            Es otro: ponerle el precio
          </Boton>
          <Boton tecla="Escape" onClick={alCerrar}>
            Volver
          </Boton>
        </>
      }
    >
      <Opciones opciones={opcionesDeProductos(lista, ({ id }) => alResponder(id))} />
    </Dialogo>
  );
}

function Opciones({ opciones }: { opciones: readonly Opcion[] }) {
  const marco = useRef<HTMLDivElement>(null);
  // Both directions start at the first button when none has the focus. With three buttons, down
  // from index 2 gives 3 % 3 = 0, and up from 0 gives -1, which at() reads as the last. An empty
  // list does nothing.
  const mover = (paso: 1 | -1) => () => {
    // Queried at each key press, so the order is that of the buttons on screen.
    const botones = [...(marco.current?.querySelectorAll('button') ?? [])];
    const actual = botones.findIndex((boton) => boton.matches(':focus'));
    botones.at(actual === -1 ? 0 : (actual + paso) % botones.length)?.focus();
  };
  useAtajos({ ArrowDown: mover(1), ArrowUp: mover(-1) });
  return (
    <div ref={marco} className={clases.parecidos}>
      {opciones.map((opcion) => (
        <UnstyledButton key={opcion.clave} onClick={opcion.elegir}>
          <VerOpcion {...opcion} />
        </UnstyledButton>
      ))}
    </div>
  );
}
