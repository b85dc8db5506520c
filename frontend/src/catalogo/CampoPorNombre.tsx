import { Autocomplete } from '@mantine/core';
import { normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
import { distancia, enPalabras } from '#shared/palabras.ts';
import { coincide } from '@/nucleo/componentes/Barra.tsx';

interface Props {
  label: string;
  required?: boolean;
  opciones: readonly { nombre: string }[];
  valor: string;
  alCambiar(valor: string): void;
}

const comparable = (nombre: string) => normalizarBusqueda(normalizarEspacios(nombre));

/** The name as the catalogue already has it, so that "almacen" doesn't become a second "Almacén". */
export function nombreConocido(escrito: string, opciones: Props['opciones']): string | undefined {
  const iguales = opciones.filter(({ nombre }) => comparable(nombre) === comparable(escrito));
  return (iguales.find(({ nombre }) => nombre === escrito) ?? iguales[0])?.nombre;
}

/**
 * A category or a supplier, chosen among those there are or named for the first time. A part of a name is the nearest one
 * that has it, unless a new one is picked from the list.
 */
export function CampoPorNombre({ opciones, valor, alCambiar, ...campo }: Props) {
  const esNuevo = valor.trim() !== '' && nombreConocido(valor, opciones) === undefined;
  const nombres = [...new Set(opciones.map(({ nombre }) => nombre))];
  const lejos = (nombre: string) => distancia(enPalabras(valor), enPalabras(nombre));
  const parecidos = nombres
    .filter((nombre) => esNuevo && coincide(valor, nombre))
    .sort((uno, otro) => lejos(uno) - lejos(otro));
  return (
    <Autocomplete
      description={esNuevo && 'No existe: se crea al guardar.'}
      maxLength={60}
      openOnFocus={false}
      data={esNuevo ? [...parecidos, ...(parecidos.length > 0 ? [valor] : [])] : nombres}
      filter={({ options }) => options}
      renderOption={({ option }) =>
        esNuevo && option.value === valor ? `Crear «${valor.trim()}»` : option.value
      }
      selectFirstOptionOnChange={esNuevo}
      autoSelectOnBlur={esNuevo}
      value={valor}
      onChange={alCambiar}
      onFocus={(evento) => evento.currentTarget.select()}
      {...campo}
    />
  );
}
