import { Autocomplete, type AutocompleteProps } from '@mantine/core';
import { flushSync } from 'react-dom';
import { nombrePersona, normalizarBusqueda } from '#shared/formato.ts';

interface Props
  extends Pick<AutocompleteProps, 'label' | 'aria-label' | 'placeholder' | 'readOnly' | 'onFocus'> {
  personas: readonly string[];
  valor: string;
  alCambiar(valor: string): void;
}

/** Who does a job. The beginning of a name is the one person who has it, unless somebody else is picked from the list. */
export function CampoPersona({ personas, valor, alCambiar, ...campo }: Props) {
  const escrito = nombrePersona(valor);
  const llamadas = new Map(personas.map((nombre) => [normalizarBusqueda(nombre), nombre]));
  const empiezan = [...llamadas].flatMap(([clave, nombre]) =>
    clave.startsWith(normalizarBusqueda(escrito)) ? nombre : [],
  );
  const [suNombre = ''] = empiezan;
  const esLaUnica = escrito !== '' && empiezan.length === 1 && !llamadas.has(normalizarBusqueda(escrito));
  return (
    <Autocomplete
      maxLength={60}
      openOnFocus={false}
      data={esLaUnica ? [...empiezan, escrito] : empiezan}
      filter={({ options }) => options}
      renderOption={({ option }) =>
        esLaUnica && option.value === escrito ? `Es otra persona: ${escrito}` : option.value
      }
      selectFirstOptionOnChange={esLaUnica}
      autoSelectOnBlur={esLaUnica}
      value={valor}
      onChange={alCambiar}
      // The form's own keys take what is written, without leaving the field. Once another was picked, that stays.
      onKeyDown={({ key, ctrlKey, currentTarget }) => {
        const esDelFormulario = /^F\d/.test(key) || (ctrlKey && /^p$/i.test(key));
        if (!esDelFormulario || !esLaUnica || !currentTarget.matches('[data-expanded]')) return;
        flushSync(() => alCambiar(suNombre));
      }}
      {...campo}
    />
  );
}
