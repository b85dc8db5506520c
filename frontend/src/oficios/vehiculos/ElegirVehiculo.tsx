import { useState } from 'react';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import {
  LARGO_MINIMO_PATENTE,
  mostrarPatente,
  nombreVehiculo,
  normalizarPatente,
} from '#shared/vehiculos.ts';
import { Elegir, type Opcion, type PropsDelCampo, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { FormularioVehiculo } from './FormularioVehiculo.tsx';
import { conSuPatente } from './textos.ts';

interface Props extends PropsDelCampo {
  elegido?: string;
  /** Of one that is added here. */
  de?: Persona;
  alElegir(vehiculo: Vehiculo): void;
  alQuitar?(): void;
}

export const etiquetaDe = (v: Vehiculo) => conSuPatente({ vehiculo: nombreVehiculo(v), patente: v.patente });

/** What was typed, when it can be a plate and not a name. */
export function comoPatente(buscado: string): string | null {
  const patente = normalizarPatente(buscado);
  return patente && patente.length >= LARGO_MINIMO_PATENTE && /\d{3}/.test(patente) ? patente : null;
}

/** By plate, model or owner. One that isn't there yet is added on the spot. */
export function ElegirVehiculo({ de, alElegir, ...campo }: Props) {
  const { agrega } = useSesion();
  const [nuevo, setNuevo] = useState<{ patente: string | null }>();
  const { q, hallados = [], vaciar, busqueda } = useHallados<Vehiculo[]>('/vehiculos');
  const opciones: Opcion[] = hallados.slice(0, 20).map((vehiculo) => ({
    clave: String(vehiculo.id),
    titulo: etiquetaDe(vehiculo),
    detalle: vehiculo.cliente,
    elegir() {
      vaciar();
      alElegir(vehiculo);
    },
  }));
  const patente = comoPatente(q);
  if (agrega('vehiculos') && !(patente && hallados.some((v) => v.patente === patente))) {
    opciones.push({
      clave: 'nuevo',
      titulo: patente ? `Agregar el ${mostrarPatente(patente)}` : 'Agregar un vehículo',
      detalle: 'Vehículo nuevo',
      nueva: 'otra',
      elegir: () => setNuevo({ patente }),
    });
  }
  return (
    <>
      <Elegir
        label="Vehículo"
        placeholder="Patente, modelo o dueño"
        opciones={opciones}
        {...busqueda}
        {...campo}
      />
      {nuevo && (
        <FormularioVehiculo {...nuevo} de={de} alGuardar={alElegir} alCerrar={() => setNuevo(undefined)} />
      )}
    </>
  );
}
