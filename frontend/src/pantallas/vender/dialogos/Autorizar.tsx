/*
 * Asks a supervisor for their PIN when the seller can't close a sale alone, showing its total and
 * the reasons. The dialog doesn't judge the PIN: it hands it over with the chosen person through
 * `alResponder`. A refusal comes in as `anterior`, which shows the error and keeps the same person
 * chosen. `AvisoDePin` gives notice of all this earlier, while the price or discount is being set.
 */
import { List, NativeSelect, Text } from '@mantine/core';
import { useState } from 'react';
import type { Autoriza } from '#servidor/lib/nucleo/autorizacion.ts';
import { formatearDinero } from '#shared/formato.ts';
import type { ErrorApi } from '@/api/cliente.ts';
import { useConsulta } from '@/api/consultas.ts';
import { CampoPin } from '@/componentes/CampoPin.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { comoOpciones } from '@/componentes/formulario.ts';
import { Columnas } from '@/componentes/Pagina.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import type { Respuesta } from '../mostrador/cola.ts';

export interface Consentimiento {
  usuarioId: number;
  pin: string;
}

interface Props extends Respuesta<Consentimiento> {
  /**
   * May hold repeats: they are dropped before drawing, since each text is also the key of its row.
   */
  motivos: readonly string[];
  totalCentavos: number;
  /** The attempt before, and why the service refused it. */
  anterior?: { usuarioId: number; rechazo: ErrorApi };
}

/** The supervisor sees exactly what they agree to. */
export function Autorizar({ motivos, totalCentavos, anterior, alResponder, alCerrar }: Props) {
  const quienes = useConsulta<Autoriza[]>('/ventas/autorizan').data ?? [];
  const [elegido, setElegido] = useState(anterior?.usuarioId);
  // Typed again on each attempt: `anterior` brings back the person but not the PIN.
  const [pin, setPin] = useState('');
  // Worked out on each render, so the first supervisor is chosen as soon as the list arrives,
  // unless somebody was picked before. The 0 stands for nobody, and keeps the button disabled.
  const usuarioId = elegido ?? quienes[0]?.id ?? 0;
  return (
    <Dialogo
      titulo="Hace falta el PIN de un encargado"
      subtitulo={`Para esta venta de ${formatearDinero(totalCentavos)}, que tiene:`}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Autorizar y cobrar',
        hacer: () => alResponder({ usuarioId, pin }),
        deshabilitado: pin.length < 4 || usuarioId === 0,
        error: anterior?.rechazo,
      }}
    >
      <List size="sm" listStyleType="disc">
        {[...new Set(motivos)].map((motivo) => (
          <List.Item key={motivo}>{motivo}</List.Item>
        ))}
      </List>
      <Columnas minimo={9}>
        <NativeSelect
          label="Quién autoriza"
          data={comoOpciones(quienes)}
          value={usuarioId}
          onChange={({ currentTarget }) => setElegido(Number(currentTarget.value))}
        />
        <CampoPin label="Su PIN" data-autofocus valor={pin} alCambiar={setPin} />
      </Columnas>
    </Dialogo>
  );
}

/** Under a price or a discount that is beyond this person's rights. */
export function AvisoDePin() {
  if (useSesion().puede('ventas', 'editar')) return null;
  return (
    <Text size="sm" c="orange">
      Al cobrar, un encargado lo tiene que autorizar con su PIN.
    </Text>
  );
}
