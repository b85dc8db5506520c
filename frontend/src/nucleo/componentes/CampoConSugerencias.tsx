import { TextInput, type TextInputProps } from '@mantine/core';
import { useId } from 'react';

/** Any text will do. The usual ones are offered as it is typed. */
export function CampoConSugerencias({
  sugerencias,
  ...campo
}: TextInputProps & { sugerencias: readonly string[] }) {
  const lista = useId();
  return (
    <>
      <TextInput list={lista} {...campo} />
      <datalist id={lista}>
        {[...new Set(sugerencias)].map((sugerencia) => (
          <option key={sugerencia} value={sugerencia} />
        ))}
      </datalist>
    </>
  );
}
