/*
 * A search field for vehicles that can also add the one that isn't found. What is typed goes to
 * the server, and the matches come back as options; after them come the ways to add a new one,
 * each reading the text as a plate, an owner or a model. Picking one of those prepares the form's
 * starting data and opens it, and the vehicle it saves reaches alElegir just as a found one does.
 */
import { useState } from 'react';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { enMayuscula, nombrePersona } from '#shared/formato.ts';
import { dominioValido } from '#shared/rodados.ts';
import {
  LARGO_MINIMO_PATENTE,
  mostrarPatente,
  nombreVehiculo,
  normalizarPatente,
} from '#shared/vehiculos.ts';
import { quienSeLlama } from '@/clientes/datos.ts';
import { Elegir, type Opcion, type PropsDelCampo, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { leerAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { NADIE, type Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { type DelNuevo, FormularioVehiculo } from './FormularioVehiculo.tsx';
import { conSuPatente } from './textos.ts';

interface Props extends PropsDelCampo {
  elegido?: string;
  /** Of one that is added here. */
  de?: Persona;
  /** Looked for elsewhere already. */
  buscado?: string;
  /**
   * Called for a vehicle that was found and for one just added, so the caller needn't tell them
   * apart.
   */
  alElegir(vehiculo: Vehiculo): void;
  alQuitar?(): void;
}

export const etiquetaDe = (v: Vehiculo) => conSuPatente({ vehiculo: nombreVehiculo(v), patente: v.patente });

/** What was typed, when it can be a plate and not a name. */
function comoPatente(buscado: string): string | null {
  // Wants three digits in a row: "Gol" or "Juan Pérez" can't pass, while "Corolla 2015" may, so a
  // plate is a guess and not a certainty.
  const patente = normalizarPatente(buscado);
  return patente && patente.length >= LARGO_MINIMO_PATENTE && /\d{3}/.test(patente) ? patente : null;
}

/** What was looked for in vain may have been its plate, its owner or its model: a new one starts with that. */
export function porAgregar(q: string, de?: Persona): { titulo: string; conLoSuyo(): Promise<DelNuevo> }[] {
  const conLetras = /\p{L}/u.test(q);
  // Text without letters is offered as a plate even when it is too short to look like one, since
  // it can hardly be a name.
  const patente = comoPatente(q) ?? (conLetras ? null : q);
  const formas = [];
  if (patente) {
    formas.push({
      titulo: `Agregar el ${mostrarPatente(patente)}`,
      conLoSuyo: async () => ({ patente, de }),
    });
    // A plate that dominioValido accepts leaves no doubt, so no owner or model is offered. For
    // "pérez" there is no plate, and the options are an owner and a model; with the owner known
    // from de, just the model.
    if (dominioValido(patente)) return formas;
  }
  // "Peugeot 504" could be a plate from abroad.
  if (conLetras && !de?.nombre) {
    const nombre = nombrePersona(q);
    formas.push({
      titulo: `Agregar un vehículo de ${nombre}`,
      // Looked up when the option is picked, not at every key. An owner who isn't on record goes
      // into the form with the name alone.
      conLoSuyo: async () => ({ de: (await quienSeLlama(nombre)) ?? { ...NADIE, nombre } }),
    });
  }
  const modelo = enMayuscula(q);
  formas.push({
    titulo: `Agregar un vehículo modelo «${modelo}»`,
    conLoSuyo: async () => ({ modelo, de }),
  });
  return formas;
}

/** By plate, model or owner. One that isn't there yet is added on the spot. */
export function ElegirVehiculo({ de, buscado, alElegir, ...campo }: Props) {
  const { agrega } = useSesion();
  const [nuevo, setNuevo] = useState<DelNuevo>();
  const { q, hallados = [], vaciar, busqueda } = useHallados<Vehiculo[]>('/vehiculos', undefined, buscado);
  // Shows 20 at most, but the check for a repeated plate further down goes through all that were
  // found.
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
  // Needs the permission and some text. An exact plate among the results takes away the offer,
  // which would add the same vehicle twice.
  if (agrega('vehiculos') && q && !(patente && hallados.some((v) => v.patente === patente))) {
    opciones.push(
      ...porAgregar(q, de).map(({ titulo, conLoSuyo }) => ({
        clave: titulo,
        titulo,
        detalle: 'Vehículo nuevo',
        nueva: 'otra' as const,
        // The starting data may need a request, so the form opens when it arrives and setNuevo
        // gets it.
        elegir: () => leerAntesDeMandar(conLoSuyo().then(setNuevo)),
      })),
    );
  }
  return (
    <>
      <Elegir
        label="Vehículo"
        placeholder="Patente, modelo o dueño"
        opciones={opciones}
        consejo="Probá con la patente. Si es nuevo, lo agrega quien maneja los clientes."
        {...busqueda}
        {...campo}
      />
      {nuevo && <FormularioVehiculo {...nuevo} alGuardar={alElegir} alCerrar={() => setNuevo(undefined)} />}
    </>
  );
}
