/*
 * Sets, changes or removes the customer of the sale in progress. The dialog offers a search, and
 * F2 swaps it for the form of a new customer, whose saved result goes through the same elegir as a
 * found one. Each change to the draft is queued with enOrden, and reads the draft when its turn
 * comes instead of relying on what was rendered.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { FormularioCliente } from '@/clientes/FormularioCliente.tsx';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { buscarCliente, ponerAlDia, ponerCliente } from '../mostrador/alDia.ts';
import { enOrden } from '../mostrador/cola.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';
import { borrador } from '../mostrador/estado.ts';
import { partesEn } from '../pasos.ts';

const releer = () => enOrden(ponerAlDia);
/** Who was added for this sale by mistake. */
const quitarSiSeDeshizo = () =>
  enOrden(async () => {
    // Read inside the queued step, so it sees the customer that earlier steps left.
    const { cliente } = borrador.leer();
    // Looks the customer up again, and takes them off the sale only if they are no longer found.
    if (cliente && !(await buscarCliente(cliente.id))) await ponerCliente(undefined);
  });

export function ElegirComprador({ alCerrar }: Cerrable) {
  // The id is that of the sale on screen; poner compares it with the draft's when its turn comes.
  const { id, cliente, nombre } = useCelda(borrador);
  // What was typed in the search becomes the starting name in the new customer's form.
  const [escrito, setEscrito] = useState('');
  const [nuevo, setNuevo] = useState(false);
  // One who is still being added when their sale is charged isn't the next one's.
  const poner = (otro: Cliente | undefined) =>
    enOrden(() => (borrador.leer().id === id ? ponerCliente(otro) : undefined));
  // Null, from the "Sin cliente" button, becomes undefined, which leaves the sale without a
  // customer.
  const elegir = (elegido: Cliente | null) => {
    alCerrar();
    poner(elegido ?? undefined);
  };
  if (nuevo) return <FormularioCliente nombre={escrito} alGuardar={elegir} alCerrar={alCerrar} />;
  return (
    <Dialogo
      titulo="Cliente de la venta"
      ancho={36}
      alCerrar={alCerrar}
      pie={
        <>
          {cliente && partesEn('botonesDelCliente', { cliente, releer })}
          {(cliente || nombre) && (
            <Boton tecla="Delete" onClick={() => elegir(null)}>
              Sin cliente
            </Boton>
          )}
          <Boton tecla="F2" onClick={() => setNuevo(true)}>
            Nuevo cliente
          </Boton>
        </>
      }
    >
      <ElegirCliente
        label={cliente ? 'Cambiar por otro' : 'Cliente'}
        conAlta
        valor={null}
        onInput={({ currentTarget: { value } }) => setEscrito(value)}
        alCambiar={(otro) => (otro ? elegir(otro) : quitarSiSeDeshizo())}
      />
      {cliente && (
        <div>
          <Text fw={650}>{cliente.nombre}</Text>
          {partesEn('datosDelCliente', { cliente })}
          <Dato titulo="Notas">{cliente.notas}</Dato>
        </div>
      )}
    </Dialogo>
  );
}
