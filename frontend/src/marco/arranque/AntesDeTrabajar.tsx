/*
 * Two full-screen steps between signing in and working: one holds a rescue code in view until a
 * box is ticked, the other asks for a PIN of one's own. The PIN change is a hook that hands back
 * its fields and its action apart, so a caller can lay them out as it likes; `ElegirPin` puts them
 * in a portada of its own.
 */
import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { PieDePortada, Portada } from '@/nucleo/componentes/Portada.tsx';
import { nombreAmable } from '@/nucleo/formato.ts';
import { salir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { CodigoRescate } from './CodigoRescate.tsx';
import { usePinNuevo } from './pinNuevo.tsx';

/** What may stand between signing in and working. */

export function GuardarCodigo({ codigo, alSeguir }: { codigo: string; alSeguir(): void }) {
  const [guardado, setGuardado] = useState(false);
  return (
    <Portada titulo="Tu código de rescate" texto="Un último paso antes de empezar." alEnviar={alSeguir}>
      <CodigoRescate codigo={codigo} />
      <Checkbox
        label="Ya lo guardé en un lugar seguro"
        required
        autoFocus
        checked={guardado}
        onChange={(evento) => setGuardado(evento.currentTarget.checked)}
      />
      <Boton type="submit" variant="filled" size="md" rightSection={<Tecla>Enter</Tecla>}>
        Empezar
      </Boton>
    </Portada>
  );
}

export function useCambioDePin(alTerminar?: () => void) {
  const pin = usePinNuevo({ autoFocus: true });
  // `leer` runs while the request is being built, so two PINs that differ throw before anything is
  // sent. A refusal by the server goes through `rechazar` instead, which empties both fields and
  // throws again, so the action still ends as failed.
  const guardar = useAccion((api) => api.post('/mi-pin', { pin: pin.leer() }).catch(pin.rechazar), {
    aviso: 'Desde ahora entrás con tu PIN nuevo',
    enFormulario: true,
    alTerminar,
  });
  return { campos: pin.campos, guardar };
}

export function ElegirPin() {
  const [nombre] = nombreAmable(useSesion().usuario.nombre).split(' ');
  const { campos, guardar } = useCambioDePin();
  return (
    <Portada
      titulo={`Hola, ${nombre}`}
      texto="Cambiá el PIN que te dieron por uno que sepas sólo vos."
      alEnviar={guardar.hacer}
    >
      {campos}
      <PieDePortada accion={guardar} alVolver={salir}>
        Guardar y entrar
      </PieDePortada>
    </Portada>
  );
}
