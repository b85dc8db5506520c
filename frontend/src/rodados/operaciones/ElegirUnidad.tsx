/*
 * Lets the user search for a unit and pick one that is free, or load a new one without leaving the
 * form. Search results become options; choosing one clears the search and hands the unit to the
 * caller, which owns the value. When nothing at all was found, an extra option opens the unit
 * form, and what is saved there becomes the chosen unit.
 */
import { useState } from 'react';
import type { Unidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { enMayuscula, juntar } from '#shared/formato.ts';
import {
  dominioValido,
  estaLibre,
  formatearDominio,
  formatearMoneda,
  NOMBRE_ESTADO_UNIDAD,
  nombreUnidad,
  normalizarDominio,
} from '#shared/rodados.ts';
import { Elegir, type Opcion, useHallados } from '@/nucleo/componentes/Elegir.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { FormularioUnidad } from '@/rodados/unidades/FormularioUnidad.tsx';
import type { Vehiculo } from '@/rodados/vehiculo.tsx';

interface Props {
  valor: Unidad | null;
  alCambiar(unidad: Unidad | null): void;
}

/** Among those that can be reserved. */
export function ElegirUnidad({ valor, alCambiar }: Props) {
  const { puede } = useSesion();
  // Undefined keeps the form closed; an object opens it with those fields filled in.
  const [nueva, cargar] = useState<Partial<Vehiculo>>();
  const { q, hallados = [], vaciar, busqueda } = useHallados<Unidad[]>('/unidades');
  // Filtering comes before the cut: taking 20 first could fill the list with units that aren't
  // free and hide others that are.
  const libres = hallados.filter((u) => estaLibre(u.estado)).slice(0, 20);
  const opciones: Opcion[] = libres.map((u) => ({
    clave: String(u.id),
    titulo: nombreUnidad(u),
    detalle: juntar(formatearDominio(u.dominio), u.color, NOMBRE_ESTADO_UNIDAD[u.estado]),
    cifra: u.precioCentavos > 0 && formatearMoneda(u.precioCentavos, u.moneda),
    elegir() {
      vaciar();
      alCambiar(u);
    },
  }));
  // Another of a kind that can't be reserved may be that one.
  if (q && hallados.length === 0 && puede('unidades', 'editar')) {
    opciones.push({
      clave: 'nueva',
      titulo: `Cargar «${q}»`,
      detalle: 'Unidad nueva',
      nueva: 'otra',
      // What was typed goes into dominio if its normalized form is valid, and otherwise into
      // modelo. Normalizing serves the test alone: the form receives dominio as it was typed.
      elegir() {
        vaciar();
        cargar(dominioValido(normalizarDominio(q)) ? { dominio: q } : { modelo: enMayuscula(q) });
      },
    });
  }
  return (
    <>
      <Elegir
        label="Unidad"
        required
        placeholder="Marca, modelo o dominio"
        opciones={opciones}
        consejo="Acá están las que se pueden reservar. Si es nueva, cargala antes en Unidades."
        {...busqueda}
        elegido={valor ? juntar(nombreUnidad(valor), formatearDominio(valor.dominio)) : undefined}
        alQuitar={() => alCambiar(null)}
      />
      {nueva && <FormularioUnidad inicial={nueva} alGuardar={alCambiar} alCerrar={() => cargar(undefined)} />}
    </>
  );
}
