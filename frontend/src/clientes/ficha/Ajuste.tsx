/*
 * Builds a dialog that turns an unsigned amount and a direction picked in words into one signed
 * correction. That signed figure is worked out again on each render and feeds the preview under
 * the amount, the notice after saving and the request, so the three agree. The caller brings the
 * amount field, the path and the name of the body key.
 */
import { TextInput } from '@mantine/core';
import { type ComponentType, useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { PropsCampo } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';

interface Props {
  titulo: string;
  subtitulo: string;
  /** What each direction means here. */
  sumar: string;
  restar: string;
  Campo: ComponentType<PropsCampo<number>>;
  /** Of a reason. */
  ejemplo: string;
  camino: string;
  /** The field that carries the signed amount. */
  clave: string;
  decirDespues(cambio: number): string;
  alCerrar(): void;
}

/** A correction by hand, of the account or of the points. The direction is chosen in words, never with a minus. */
export function Ajuste({ sumar, restar, Campo, ejemplo, camino, clave, decirDespues, ...dialogo }: Props) {
  // Holds 1 or -1, the values of the two options below, and starts on adding.
  const [signo, setSigno] = useState(1);
  const [cuanto, setCuanto] = useState<number | null>(null);
  const [detalle, setDetalle] = useState('');
  // An amount not typed yet counts as 0, so decirDespues has a number to describe from the start.
  // With signo -1 and cuanto 500 the result is -500.
  const cambio = signo * (cuanto ?? 0);
  // The computed key lets the caller name the field: with clave 'puntos' the body is { puntos:
  // -500, detalle }.
  const ajustar = useAccion((api) => api.post(camino, { [clave]: cambio, detalle }), {
    aviso: `Ajuste anotado. ${decirDespues(cambio)}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: dialogo.alCerrar,
  });
  return (
    <Dialogo {...dialogo} ancho={30} enviar={{ texto: 'Ajustar', ...ajustar }}>
      <Campo
        label="Cuánto"
        required
        description={decirDespues(cambio)}
        valor={cuanto}
        alCambiar={setCuanto}
      />
      <Eleccion
        titulo="Para qué lado"
        ofrece
        opciones={[
          { valor: 1, titulo: sumar },
          { valor: -1, titulo: restar },
        ]}
        valor={signo}
        alCambiar={setSigno}
      />
      <TextInput
        label="Motivo"
        required
        placeholder={ejemplo}
        maxLength={120}
        value={detalle}
        onChange={(evento) => setDetalle(evento.currentTarget.value)}
      />
    </Dialogo>
  );
}
