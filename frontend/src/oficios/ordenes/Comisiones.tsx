/*
 * Shows the percentage that each person earns on labour, and lets those who may edit users change
 * it or add a person. One dialog does both jobs, depending on whether it is given a person, and
 * saves through the same put. The person's name is the key throughout: it identifies the row, the
 * open dialog and what is saved.
 */
import { TextInput } from '@mantine/core';
import { IconUsers } from '@tabler/icons-react';
import { useState } from 'react';
import type { PersonaConComision } from '#servidor/lib/oficios/manoDeObra.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export default function Comisiones() {
  // Without this permission the list can only be read: there is no button to add and the rows
  // don't open.
  const edita = useSesion().puede('usuarios', 'editar');
  const consulta = useConsulta<PersonaConComision[]>('/ordenes/comisiones');
  const [agregando, agregar] = useState(false);
  const [abierta, abrir] = useState<string>();
  // Only the name is kept as state, and the row is looked up again on every render. The dialog
  // thus gets the person from the current data, and disappears if the name is no longer in it.
  const persona = consulta.data?.find(({ nombre }) => nombre === abierta);
  return (
    <Tarjeta
      titulo="Comisiones por mano de obra"
      ayuda="La parte de cada trabajo que gana quien lo hace. Los repuestos no cuentan."
      acciones={edita && <BotonNuevo onClick={() => agregar(true)}>Agregar una persona</BotonNuevo>}
    >
      <Lista
        nombre="Personas"
        altoMaximo={24}
        consulta={consulta}
        filas={consulta.data}
        clave={(p) => p.nombre}
        alAbrir={edita ? ({ nombre }) => abrir(nombre) : undefined}
        columnas={[
          { titulo: 'Quién', celda: (p) => p.nombre },
          {
            titulo: 'Comisión',
            ancho: 8,
            numero: true,
            // A percentage of 0 reads "Ninguna", the same as one not set.
            celda: (p) => (p.porcentaje ? porcentajeEnColumna(p.porcentaje) : 'Ninguna'),
          },
        ]}
        vacio={
          <Vacio
            icono={IconUsers}
            titulo="Todavía no hay nadie"
            texto="Aparecen solos cuando anotás quién hizo un trabajo."
          />
        }
      />
      {agregando && <Comision alCerrar={() => agregar(false)} />}
      {persona && <Comision persona={persona} alCerrar={() => abrir(undefined)} />}
    </Tarjeta>
  );
}

/**
 * With a person it edits their percentage and shows no field for the name; without one it asks for
 * both. It is also opened from the report of work done, which builds the person out of its own
 * row.
 */
export function Comision({ persona, alCerrar }: { persona?: PersonaConComision; alCerrar(): void }) {
  // A new person starts with a null percentage instead of 0, so the required field appears empty
  // and has to be filled in, even if with a 0.
  const f = useFormulario<{ nombre: string; porcentaje: number | null }>(
    persona ?? { nombre: '', porcentaje: null },
  );
  // The path carries no id, so the name must stay in the form's data even when it has no field: it
  // is what tells whose percentage is being saved.
  const guardar = useAccion((api) => api.put('/ordenes/comisiones', f.datos), {
    aviso: 'Comisión guardada',
    deshacer: true,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  return (
    <Dialogo
      titulo={persona ? `Comisión de ${persona.nombre}` : 'Agregar una persona'}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      {!persona && <TextInput label="Nombre" required maxLength={60} {...f.texto('nombre')} />}
      <CampoPorcentaje
        label="Comisión"
        required
        description="Vale también para lo que ya hizo."
        decimales={1}
        {...f.campo('porcentaje')}
      />
    </Dialogo>
  );
}
