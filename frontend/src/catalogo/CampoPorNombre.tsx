import { Autocomplete } from '@mantine/core';
import { normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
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

/** A category or a supplier, chosen among those there are or named for the first time. */
export function CampoPorNombre({ opciones, valor, alCambiar, ...campo }: Props) {
  const conocido = nombreConocido(valor, opciones) !== undefined;
  const nombres = new Set(opciones.map(({ nombre }) => nombre));
  return (
    <Autocomplete
      description={valor.trim() !== '' && !conocido && 'No existe: se crea al guardar.'}
      maxLength={60}
      openOnFocus={false}
      data={[...nombres].filter((nombre) => conocido || coincide(valor, nombre))}
      filter={({ options }) => options}
      value={valor}
      onChange={alCambiar}
      onFocus={(evento) => evento.currentTarget.select()}
      {...campo}
    />
  );
}
