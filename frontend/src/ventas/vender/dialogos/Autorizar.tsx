/*
 * Asks for a supervisor's consent to a sale and hands it back through alResponder; charging is
 * left to whoever opened it. The fields for it and their state come from useConsentimiento. After
 * a refusal, anterior brings back the user who was tried and the error to show.
 */
import { List, Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { type Consentimiento, useConsentimiento } from '@/nucleo/componentes/Consentimiento.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Respuesta } from '../mostrador/cola.ts';

export type { Consentimiento };

interface Props extends Respuesta<Consentimiento> {
  motivos: readonly string[];
  totalCentavos: number;
  /** The attempt before, and why the service refused it. */
  anterior?: { usuarioId: number; rechazo: ErrorApi };
}

/** The supervisor sees exactly what they agree to. */
export function Autorizar({ motivos, totalCentavos, anterior, alResponder, alCerrar }: Props) {
  const { consentimiento, listo, campos } = useConsentimiento('/ventas/autorizan', anterior?.usuarioId);
  // Several lines can give the same reason. The Set lists it once, which also keeps the React keys
  // unique.
  return (
    <Dialogo
      titulo="Hace falta el PIN de un encargado"
      subtitulo={`Para esta venta de ${formatearDinero(totalCentavos)}, que tiene:`}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Autorizar y cobrar',
        // The error stands after the spread of listo, so the service's refusal is the one shown.
        hacer: () => alResponder(consentimiento),
        ...listo,
        error: anterior?.rechazo,
      }}
    >
      <List size="sm" listStyleType="disc">
        {[...new Set(motivos)].map((motivo) => (
          <List.Item key={motivo}>{motivo}</List.Item>
        ))}
      </List>
      {campos}
    </Dialogo>
  );
}

/** Under a price or a discount that is beyond this person's rights. */
export function AvisoDePin() {
  // Whoever may edit sales needs no supervisor, so there is nothing to announce.
  if (useSesion().puede('ventas', 'editar')) return null;
  return (
    <Text size="sm" c="orange">
      Al cobrar, un encargado lo tiene que autorizar con su PIN.
    </Text>
  );
}
