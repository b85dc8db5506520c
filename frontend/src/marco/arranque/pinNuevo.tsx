import { useState } from 'react';
import { CampoPin, pinConfirmado } from '@/nucleo/componentes/CampoPin.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

/** The two fields of a new PIN. `leer` refuses when the two differ. */
export function usePinNuevo({ autoFocus = false } = {}) {
  const [pin, setPin] = useState('');
  const [repetido, setRepetido] = useState('');
  return {
    campos: (
      <Columnas minimo={9}>
        <CampoPin
          label="Elegí tu PIN"
          description="De 4 a 6 números."
          autoFocus={autoFocus}
          valor={pin}
          alCambiar={setPin}
        />
        <CampoPin label="Repetilo" valor={repetido} alCambiar={setRepetido} />
      </Columnas>
    ),
    leer: () => pinConfirmado(pin, repetido),
  };
}
