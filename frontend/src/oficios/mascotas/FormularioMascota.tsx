/*
 * Creates a pet or changes an existing one with the same form; which of the two it does depends on
 * whether a pet was passed in. A new pet needs an owner, either given by the caller or chosen
 * here. A change is laid over a fresh copy from the server before it is sent. Once saved, the
 * dialog closes and the caller gets the pet as the server returned it.
 */
import { Textarea, TextInput } from '@mantine/core';
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

interface Dueno {
  id: number;
  nombre: string;
}

interface Props {
  /** The one being changed. */
  mascota?: Mascota;
  /** What is known already of the new one. */
  nombre?: string;
  /**
   * The owner, when the caller knows it; the field to choose one is then left out.
   */
  de?: Dueno;
  alGuardar?(mascota: Mascota): void;
  alCerrar(): void;
}

type Datos = Pick<Mascota, 'nombre' | 'especie' | 'raza' | 'sexo' | 'nacimiento' | 'pesoKg' | 'notas'> & {
  dueno: Dueno | null;
};

const NUEVA = {
  especie: 'perro',
  raza: '',
  sexo: null,
  nacimiento: null,
  pesoKg: null,
  notas: '',
} as const;

export function FormularioMascota({ mascota, nombre = '', de, alGuardar, alCerrar }: Props) {
  // An existing pet fills the form with its own values; a new one starts from the defaults plus
  // the name it was given. The owner stays null for an existing pet, whose save doesn't read it.
  const f = useFormulario<Datos>({ ...(mascota ?? { ...NUEVA, nombre }), dueno: de ?? null }, mascota);
  const guardar = useAccion(
    async (api) => {
      // The owner is held as an id with a name for the field, while the server takes a clienteId,
      // so it is split off from the rest.
      const { dueno, ...datos } = f.datos;
      if (mascota) {
        // The update sends the whole pet, so what wasn't touched here must be as it is now, not as
        // it was when the form opened. If someone else changed the weight from 10 to 12 and here
        // just the notes changed, 12 is what goes out.
        const suyas = await api.get<Mascota[]>('/mascotas', { clienteId: mascota.clienteId });
        const actual = suyas.find((m) => m.id === mascota.id) ?? mascota;
        return api.put<Mascota>(`/mascotas/${mascota.id}`, { ...actual, ...f.cambios });
      }
      // Stops before anything is sent.
      if (!dueno) throw new ErrorApi('Elegí de quién es.');
      return api.post<Mascota>('/mascotas', { ...datos, clienteId: dueno.id });
    },
    {
      aviso: ({ nombre }) => (mascota ? `Se guardaron los datos de ${nombre}` : `Se agregó a ${nombre}`),
      deshacer: true,
      enFormulario: true,
      // Closes first and then hands over the pet, so that the caller can open something else in
      // its place, such as the card of the new pet.
      alTerminar(guardada) {
        alCerrar();
        alGuardar?.(guardada);
      },
    },
  );
  // With a known owner the name goes in the subtitle and the choice is not shown, so a pet that
  // exists can't change hands here.
  const conocido = mascota?.cliente ?? de?.nombre;
  return (
    <Dialogo
      titulo={mascota ? `Datos de ${mascota.nombre}` : 'Nueva mascota'}
      subtitulo={conocido && `De ${conocido}`}
      ancho={40}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      {!conocido && (
        <ElegirCliente
          label="De quién es"
          required
          conAlta
          valor={f.datos.dueno}
          alCambiar={f.campo('dueno').alCambiar}
        />
      )}
      <Columnas minimo={14}>
        <TextInput label="Nombre" required maxLength={40} {...f.texto('nombre')} />
        <TextInput label="Raza" maxLength={60} {...f.texto('raza')} />
        <Eleccion
          titulo="Es"
          opciones={[
            { valor: 'perro', titulo: 'Perro' },
            { valor: 'gato', titulo: 'Gato' },
            { valor: 'otro', titulo: 'Otro' },
          ]}
          {...f.campo('especie')}
        />
        <Eleccion
          titulo="Sexo"
          opciones={[
            { valor: 'macho', titulo: 'Macho' },
            { valor: 'hembra', titulo: 'Hembra' },
            { valor: null, titulo: 'No sé' },
          ]}
          {...f.campo('sexo')}
        />
        <CampoFecha label="Nació el" {...f.campo('nacimiento')} />
        <CampoNumero label="Peso" decimales={1} sufijo="kg" {...f.campo('pesoKg')} />
      </Columnas>
      <Textarea
        label="Notas"
        placeholder="Alergias, carácter, qué come"
        rows={2}
        maxLength={500}
        {...f.texto('notas')}
      />
    </Dialogo>
  );
}
