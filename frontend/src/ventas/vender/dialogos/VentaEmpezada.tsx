/*
 * Asks what to do when something is brought to a till whose sale is already started: 'aparte'
 * leaves that sale on hold, 'sumar' adds to it. The dialog only passes on the answer and doesn't
 * touch the sale itself.
 */
import { Text } from '@mantine/core';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import type { Respuesta } from '../mostrador/cola.ts';

/** `que` is what another screen brought: "el presupuesto N.º 12". */
export function VentaEmpezada({
  que,
  alResponder,
  alCerrar,
}: { que: string } & Respuesta<'sumar' | 'aparte'>) {
  return (
    <Dialogo
      titulo="Ya hay una venta empezada"
      ancho={36}
      alCerrar={alCerrar}
      enviar={{ texto: 'Dejarla en espera', hacer: () => alResponder('aparte') }}
      pie={
        <Boton tecla="F2" onClick={() => alResponder('sumar')}>
          Sumar a esa
        </Boton>
      }
    >
      <Text size="sm">
        Trajiste {que}. Si la venta empezada es de otra persona, dejala en espera y retomala después.
      </Text>
    </Dialogo>
  );
}
