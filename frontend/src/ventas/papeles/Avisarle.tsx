import { type ComponentProps, useState } from 'react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';

interface Props extends Pick<ComponentProps<typeof Mandar>, 'mensaje' | 'telefono' | 'alMandar'> {
  texto?: string;
}

/** A word to the customer by WhatsApp: that it arrived, that the time is running out. */
export function Avisarle({ texto = 'Avisarle', ...aviso }: Props) {
  const [abierto, setAbierto] = useState(false);
  return (
    <>
      <Boton tecla="A" onClick={() => setAbierto(true)}>
        {texto}
      </Boton>
      {abierto && <Mandar titulo={texto} {...aviso} alCerrar={() => setAbierto(false)} />}
    </>
  );
}
