/*
 * Keeps both entries of a new PIN and hands the form its fields, along with a `leer` to call on
 * sending.
 */
import { useState } from 'react';
import { ErrorApi } from '@/api/cliente.ts';
import { CampoPin } from '@/componentes/CampoPin.tsx';
import { Columnas } from '@/componentes/Pagina.tsx';

/** A PIN is chosen blind, so it is typed twice. `leer` refuses when the two differ. */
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
    // Throws, so call it where an `ErrorApi` gets shown: "1234" against "1243" is refused, and two
    // equal entries return the PIN as text.
    leer(): string {
      if (pin !== repetido)
        throw new ErrorApi('Los dos PIN no son iguales.', 'Escribí el mismo en los dos lugares.');
      return pin;
    },
  };
}
