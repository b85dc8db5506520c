/*
 * Asks for the name and address of a work, so that a sale can be charged now and delivered in
 * parts. Nothing is saved here: the answer goes back through alResponder, either with the work or
 * with obra undefined.
 */
import { TextInput } from '@mantine/core';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import type { Respuesta } from '@/ventas/vender/mostrador/cola.ts';
import type { EnLaVenta } from './reglas.ts';

/** Answers without a work when the sale is to be a plain one again. */
export function DatosDeObra({
  obra,
  cliente,
  alResponder,
  alCerrar,
}: Respuesta<EnLaVenta> & EnLaVenta & { cliente: string }) {
  // A sale that already has a work opens with its data; otherwise the customer's name is proposed,
  // and focusing the field selects it so that typing replaces it.
  const f = useFormulario(obra ?? { nombre: cliente, direccion: '' });
  return (
    <Dialogo
      titulo="Entregar por partes"
      subtitulo="Se cobra todo ahora, y sale del stock con cada entrega."
      ancho={34}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Seguir',
        // The button to take everything away is drawn only if there was a work to remove.
        hacer: () => alResponder({ obra: f.datos }),
      }}
      pie={
        obra && (
          <Boton tecla="F4" mr="auto" onClick={() => alResponder({ obra: undefined })}>
            Se lleva todo
          </Boton>
        )
      }
    >
      <TextInput
        label="Nombre de la obra"
        required
        description="La dirección o el apellido del cliente."
        maxLength={80}
        onFocus={({ currentTarget }) => currentTarget.select()}
        {...f.texto('nombre')}
      />
      <TextInput label="Dónde se entrega" placeholder="Si querés" maxLength={160} {...f.texto('direccion')} />
    </Dialogo>
  );
}
