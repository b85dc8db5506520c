/*
 * Handles the deadlines of trials: a field for hours, the words for an instant, and the dialogs
 * that extend one trial or change the usual deadline. Both dialogs share the field, and the hints
 * under it are computed in the browser, while the notice after extending uses the deadline the
 * server answers.
 */
import { Stack } from '@mantine/core';
import { useState } from 'react';
import type { Prueba } from '#servidor/lib/catalogo/aPrueba.ts';
import { hora } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoNumero, type PropsCampo } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { diaEnPalabras } from '@/nucleo/formato.ts';
import { enPalabras } from './pruebas.ts';

/**
 * The three are multiples of 24, so enPalabras labels them as 1, 2 and 3 days.
 */
const HABITUALES = [24, 48, 72].map((horas) => ({ valor: horas, titulo: enPalabras(horas) }));

/** Any number of hours, with the usual ones at hand. */
export function CampoHoras(campo: PropsCampo<number>) {
  // The number and the quick choices are bound to the same value, so typing 48 also selects that
  // choice and picking one fills in the number.
  return (
    <Stack gap="xs">
      <CampoNumero sufijo="horas" rightSectionWidth="3.5rem" maxLength={3} {...campo} />
      <Filtros
        nombre="Plazos habituales"
        valor={campo.valor}
        alCambiar={campo.alCambiar}
        opciones={HABITUALES}
      />
    </Stack>
  );
}

/** "el martes 31 de marzo a las 09:05" */
export function momento(instante: Date): string {
  return `el ${diaEnPalabras(instante)} a las ${hora.format(instante)}`;
}

/** When so many hours end, counted from now or from an instant still to come. */
export function hastaCuando(horas: number | null, desde?: string): string | null {
  // Takes the later of now and desde. With a deadline tomorrow at 10:00, 24 hours more end the day
  // after at 10:00; with one that passed yesterday, they count from now. Without desde, the 0
  // always loses to the current time.
  const inicio = Math.max(Date.now(), desde ? Date.parse(desde) : 0);
  // Both null and 0 hours give null, so an empty field shows no hint. The factor turns hours into
  // milliseconds.
  return horas ? `Hasta ${momento(new Date(inicio + horas * 3_600_000))}` : null;
}

/**
 * Adds hours to one trial. The current deadline is passed to the hint, so time still left is added
 * to and not replaced.
 */
export function MasTiempo({ prueba, alCerrar }: { prueba: Prueba; alCerrar(): void }) {
  const [horas, setHoras] = useState<number | null>(24);
  // Sends the hours to add, not a final instant; the new deadline in the notice comes from the
  // answer.
  const extender = useAccion((api) => api.post<Prueba>(`/pruebas/${prueba.id}/extender`, { horas }), {
    aviso: ({ vence }) => `Tiene tiempo hasta ${momento(new Date(vence))}`,
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo titulo="Darle más tiempo" alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...extender }}>
      <CampoHoras
        label="Cuánto más"
        description={hastaCuando(horas, prueba.vence)}
        valor={horas}
        alCambiar={setHoras}
      />
    </Dialogo>
  );
}

/**
 * Edits the deadline proposed for new trials. It starts from the value given on mounting, so the
 * caller must already have it loaded.
 */
export function PlazoHabitual({ horas, alCerrar }: { horas: number; alCerrar(): void }) {
  const f = useFormulario<{ horas: number | null }>({ horas });
  const guardar = useAccion((api) => api.put('/pruebas/horas', f.datos), {
    aviso: 'Plazo guardado',
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo="Plazo para devolver las prendas"
      subtitulo="Se propone en cada salida nueva. Las que ya están afuera no cambian."
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <CampoHoras label="Plazo" {...f.campo('horas')} />
    </Dialogo>
  );
}
