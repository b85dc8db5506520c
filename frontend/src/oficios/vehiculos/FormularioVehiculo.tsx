/*
 * Dialog that creates a vehicle or edits an existing one, depending on whether `vehiculo` is
 * given. The form holds the vehicle's own fields, the plate as it is shown and the owner as a
 * person. On sending, the owner is first resolved to a customer id, and then the vehicle is posted
 * or its changes are sent. Once that succeeds the dialog closes and the saved vehicle goes to
 * `alGuardar`.
 */
import { SimpleGrid, TextInput } from '@mantine/core';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { mostrarPatente } from '#shared/vehiculos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoConSugerencias } from '@/nucleo/componentes/CampoConSugerencias.tsx';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CamposCliente, NADIE, type Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { cambiarVehiculo } from './cambiar.ts';
import { comoCliente } from './dueno.ts';
import { TAMANOS } from './textos.ts';

/** What is known already of a new one. */
export interface DelNuevo {
  patente?: string | null;
  modelo?: string;
  /**
   * Owner to start from; without one the form begins with `NADIE`.
   */
  de?: Persona | undefined;
}

interface Props extends DelNuevo {
  /** None for a new one. */
  vehiculo?: Vehiculo;
  alGuardar?(vehiculo: Vehiculo): void;
  alCerrar(): void;
}

// biome-ignore format: reads better as a paragraph
const MARCAS = [
  'Chevrolet', 'Citroën', 'Fiat', 'Ford', 'Honda', 'Jeep', 'Nissan', 'Peugeot', 'Renault', 'Toyota', 'Volkswagen', 'Yamaha',
];
const COMBUSTIBLES = ['Nafta', 'Diésel', 'GNC', 'Híbrido', 'Eléctrico'];
/**
 * Gives the blank values and, through its keys, the fields that `Datos` takes from `Vehiculo`: one
 * added here joins both.
 */
const SIN_DATOS = {
  marca: '',
  modelo: '',
  anio: null,
  km: null,
  color: null,
  combustible: null,
  notas: null,
  tamano: null,
};

/**
 * Plate and owner are apart because the form holds them in another shape: the plate is a string
 * even when there is none, and the owner is a person instead of a `clienteId`.
 */
type Datos = Pick<Vehiculo, keyof typeof SIN_DATOS> & { patente: string; dueno: Persona };

/** An owner who isn't a customer yet is added with it. */
export function FormularioVehiculo({
  vehiculo,
  patente,
  modelo = '',
  de = NADIE,
  alGuardar,
  alCerrar,
}: Props) {
  const { tiene } = useSesion();
  // The plate comes after the spread so that its shown form replaces the stored one.
  const f = useFormulario<Datos>(
    {
      ...(vehiculo ?? { ...SIN_DATOS, modelo }),
      patente: mostrarPatente(vehiculo?.patente ?? patente),
      dueno: vehiculo
        ? { id: vehiculo.clienteId, nombre: vehiculo.cliente, telefono: vehiculo.telefono }
        : de,
    },
    vehiculo,
  );
  const guardar = useAccion(
    async (api) => {
      // `dueno` exists just in the form; what is posted carries `clienteId` in its place.
      const { dueno, ...datos } = f.datos;
      // This goes first because the vehicle needs its owner's id. A customer created here is put
      // back into the form, so if the vehicle is then refused, a second try finds the id and
      // doesn't create them again.
      const clienteId = await comoCliente(api, dueno, f.campo('dueno').alCambiar);
      if (!vehiculo) return api.post<Vehiculo>('/vehiculos', { ...datos, clienteId });
      // The owner is sent only if it is among the changes: with `{ color: 'Rojo' }`, `otro` is
      // undefined and the color goes out without a `clienteId`.
      const { dueno: otro, ...cambios } = f.cambios;
      return cambiarVehiculo(api, vehiculo.id, otro ? { ...cambios, clienteId } : cambios);
    },
    {
      aviso: 'Vehículo guardado',
      deshacer: true,
      enFormulario: true,
      alTerminar(guardado) {
        // In the vehicles screen, this clears the draft and the next call opens the record of what
        // was saved.
        alCerrar();
        alGuardar?.(guardado);
      },
    },
  );
  return (
    <Dialogo
      titulo={vehiculo ? 'Cambiar el vehículo' : 'Nuevo vehículo'}
      subtitulo={
        vehiculo ? 'Si cambió de dueño, escribí el nuevo en Cliente.' : 'Con la patente y el dueño alcanza.'
      }
      ancho={44}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <SimpleGrid cols={3} spacing="sm">
        <TextInput
          label="Patente"
          required
          placeholder="AB 123 CD"
          maxLength={12}
          styles={{ input: { textTransform: 'uppercase' } }}
          {...f.texto('patente')}
        />
        <CamposCliente conFicha {...f.campo('dueno')} />
        <CampoConSugerencias
          label="Marca"
          data-ofrece
          maxLength={40}
          sugerencias={MARCAS}
          {...f.texto('marca')}
        />
        <TextInput label="Modelo" required={Boolean(f.datos.marca)} maxLength={60} {...f.texto('modelo')} />
        <CampoNumero label="Año" {...f.campo('anio')} />
        <TextInput label="Color" maxLength={30} {...f.texto('color')} />
        <CampoConSugerencias
          label="Combustible"
          maxLength={20}
          sugerencias={COMBUSTIBLES}
          {...f.texto('combustible')}
        />
        <CampoNumero label="Kilómetros" {...f.campo('km')} />
      </SimpleGrid>
      {tiene('precios_tamano') && (
        <Eleccion
          titulo="Tamaño"
          ofrece={f.datos.tamano === null}
          ayuda="Decide el precio de cada servicio. Grande es una camioneta o un SUV."
          opciones={[{ valor: null, titulo: 'Sin indicar' }, ...TAMANOS]}
          {...f.campo('tamano')}
        />
      )}
      <TextInput label="Notas" maxLength={500} {...f.texto('notas')} />
    </Dialogo>
  );
}
