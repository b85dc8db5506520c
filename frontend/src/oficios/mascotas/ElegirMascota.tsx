/*
 * Offers a customer's pets as a choice, with "Ninguna" as one of the options, and lets whoever may
 * edit customers add a pet without leaving the form. The parent owns the value; a pet just created
 * goes through the same path as one picked from the list.
 */
import { Group } from '@mantine/core';
import { useState } from 'react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { useMascotasDe } from './datos.ts';
import { FormularioMascota } from './FormularioMascota.tsx';
import type { MascotaElegida } from './reglas.ts';

interface Props {
  titulo: string;
  cliente: { id: number; nombre: string };
  valor: MascotaElegida | null;
  alCambiar(mascota: MascotaElegida | null): void;
}

/** One of a customer's pets, or a new one on the spot. Nothing for whoever may not see them. */
export function ElegirMascota({ titulo, cliente, valor, alCambiar }: Props) {
  const { tiene, puede } = useSesion();
  // Without the feature or the permission no customer is passed on, and with no list the component
  // draws nothing.
  const { data: suyas, isLoading } = useMascotasDe(
    tiene('mascotas') && puede('clientes') ? cliente.id : undefined,
  );
  useAntesDeMandar(isLoading);
  const [agregando, setAgregando] = useState(false);
  // Copies just the id and the name, since the form hands over the whole saved pet. "Ninguna" has
  // a null id that matches no pet, so it ends up as null.
  const elegir = (mascota?: MascotaElegida) =>
    alCambiar(mascota ? { id: mascota.id, nombre: mascota.nombre } : null);
  if (!suyas) return null;
  return (
    <Group justify="space-between" align="end" gap="xs">
      <Eleccion<number | null>
        titulo={titulo}
        opciones={[
          ...suyas.map(({ id, nombre }) => ({ valor: id, titulo: nombre })),
          { valor: null, titulo: 'Ninguna' },
        ]}
        valor={valor?.id ?? null}
        alCambiar={(id) => elegir(suyas.find((m) => m.id === id))}
      />
      {puede('clientes', 'editar') && (
        <Boton size="xs" onClick={() => setAgregando(true)}>
          Nueva mascota
        </Boton>
      )}
      {agregando && (
        <FormularioMascota de={cliente} alGuardar={elegir} alCerrar={() => setAgregando(false)} />
      )}
    </Group>
  );
}
