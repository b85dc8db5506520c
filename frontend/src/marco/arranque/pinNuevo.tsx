/*
 * Holds a new PIN typed twice and gives its owner the fields to place, a `leer` that returns the
 * PIN only if it passes, and a `rechazar` that empties both. Failures are thrown, so `leer`
 * belongs inside the action that sends the PIN.
 */
import { type ComponentProps, useRef, useState } from 'react';
import { queLeFaltaAlPin } from '#shared/limites.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { CampoPin } from '@/nucleo/componentes/CampoPin.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

type DelCampo = Partial<ComponentProps<typeof CampoPin>>;

/** The two fields of a new PIN: it is chosen blind, and so typed twice. */
export function usePinNuevo(delPrimero: DelCampo = {}, delSegundo: DelCampo = {}) {
  const [pin, setPin] = useState('');
  const [repetido, setRepetido] = useState('');
  const primero = useRef<HTMLInputElement>(null);

  /** Nobody sees what is there: it is chosen anew, and not corrected. */
  function rechazar(falla: unknown): never {
    setPin('');
    setRepetido('');
    primero.current?.focus();
    throw falla;
  }

  return {
    campos: (
      <Columnas minimo={9}>
        <CampoPin
          ref={primero}
          label="Elegí tu PIN"
          description="De 4 a 6 números."
          valor={pin}
          alCambiar={setPin}
          {...delPrimero}
        />
        <CampoPin
          label="Repetilo"
          required={delPrimero.required !== false || pin !== ''}
          valor={repetido}
          alCambiar={setRepetido}
          {...delSegundo}
        />
      </Columnas>
    ),
    rechazar,
    leer(): string {
      // Equality comes first: 1234 against 1243 gives `DISTINTOS`, whose two texts become the
      // arguments of the error. Two empty fields are equal and return an empty string without
      // complaint, which leaves the caller to decide whether a PIN is required.
      const falta = pin === repetido ? pin && queLeFaltaAlPin(pin) : DISTINTOS;
      return falta ? rechazar(new ErrorApi(...falta)) : pin;
    },
  };
}

const DISTINTOS = ['Los dos PIN no son iguales.', 'Escribí el mismo en los dos lugares.'] as const;
