/*
 * Takes a typed amount for one article and hands it to the count's queue, in place of what was
 * counted or on top of it. The dialog closes as soon as the queue has it, without waiting for an
 * answer.
 */
import { useState } from 'react';
import type { ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCantidad } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import type { Cola, Pasada } from './cola.ts';

interface Props {
  item: ItemRecuento;
  cola: Cola;
  alQuitar(item: ItemRecuento): void;
  alCerrar(): void;
}

/** For a pile that is quicker counted than scanned, and for mending a count. */
export function Cantidad({ item, cola, alQuitar, alCerrar }: Props) {
  const { varianteId, nombre, unidad, contado } = item;
  // Null is an empty field; a typed 0 is an amount like the others and gets noted.
  const [cantidad, setCantidad] = useState<number | null>(null);
  // With 12 counted and 5 typed, 'fijar' is meant to leave 5 and 'sumar' 17. An empty field sends
  // nothing and keeps the dialog open.
  function anotar(modo: Pasada['modo']): void {
    if (cantidad === null) return;
    cola.contar({ varianteId, cantidad, modo });
    alCerrar();
  }
  return (
    <Dialogo
      titulo={nombre}
      subtitulo={contado === null ? 'Todavía sin contar' : `Llevás ${formatearCantidad(contado, unidad)}`}
      ancho={contado === null ? 28 : 36}
      alCerrar={alCerrar}
      enviar={{ texto: 'Anotar', hacer: () => anotar('fijar') }}
      pie={
        contado !== null && (
          <>
            <Boton
              variant="subtle"
              color="red"
              mr="auto"
              onClick={() => {
                alQuitar(item);
                alCerrar();
              }}
            >
              Quitar
            </Boton>
            <Boton tecla="F4" disabled={cantidad === null} onClick={() => anotar('sumar')}>
              Sumar
            </Boton>
          </>
        )
      }
    >
      <CampoCantidad
        label="Cuánto hay"
        required
        description={
          contado !== null && 'Reemplaza lo que llevás. Si son más que encontraste en otro lado, usá «Sumar».'
        }
        size="lg"
        unidad={unidad}
        valor={cantidad}
        alCambiar={setCantidad}
      />
    </Dialogo>
  );
}
