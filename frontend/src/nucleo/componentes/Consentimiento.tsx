import { NativeSelect } from '@mantine/core';
import { useState } from 'react';
import type { Autoriza } from '#servidor/lib/nucleo/autorizacion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoPin } from './CampoPin.tsx';
import { comoOpciones } from './formulario.ts';
import { Columnas } from './Pagina.tsx';

export interface Consentimiento {
  usuarioId: number;
  pin: string;
}

/** Somebody else's PIN, and the fields that ask for it. `camino` lists who may give it. */
export function useConsentimiento(camino: string, primero?: number) {
  const { data: quienes = [], isPending: esperando } = useConsulta<Autoriza[]>(camino);
  const [elegido, setElegido] = useState(primero);
  const [pin, setPin] = useState('');
  const usuarioId = elegido ?? quienes[0]?.id ?? 0;
  return {
    consentimiento: { usuarioId, pin },
    /** For the dialog's `enviar`: an Enter that comes before the names waits for them. */
    listo: { esperando, deshabilitado: usuarioId === 0 && !esperando },
    olvidarPin: () => setPin(''),
    campos: (
      <Columnas minimo={9}>
        <NativeSelect
          label="Quién autoriza"
          data={comoOpciones(quienes)}
          value={usuarioId}
          onChange={({ currentTarget }) => setElegido(Number(currentTarget.value))}
        />
        <CampoPin label="Su PIN" valor={pin} alCambiar={setPin} />
      </Columnas>
    ),
  };
}
