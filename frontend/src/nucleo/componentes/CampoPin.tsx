/*
 * Renders a masked PIN field with an optional number pad. Typing and pad presses both go through
 * `poner`, which keeps the digits, cuts them to length and hands them to `alCambiar`. The PIN
 * itself lives in the parent; only the value last left by Enter or blur is remembered here.
 */
import { Button, SimpleGrid, Stack, TextInput, type TextInputProps } from '@mantine/core';
import { IconBackspace } from '@tabler/icons-react';
import { type Ref, useRef } from 'react';
import { soloDigitos } from '#shared/formato.ts';

interface Props extends Omit<TextInputProps, 'value' | 'onChange'> {
  valor: string;
  alCambiar(pin: string): void;
  /** A number pad under the field, for touch screens. */
  conTeclado?: boolean;
  ref?: Ref<HTMLInputElement>;
}

const LARGO_MINIMO = 4;
const LARGO_MAXIMO = 6;

export function CampoPin({ valor, alCambiar, conTeclado, ...resto }: Props) {
  const dejado = useRef('');
  // The pad prevents the default of `mousedown`, so pressing its keys does not blur the field and
  // end up here.
  const dejar = () => {
    dejado.current = valor;
  };
  // With 1234 left by Enter, typing 5 brings "12345" and passes on "5"; a backspace brings "123",
  // which passes as it is.
  function poner(escrito: string): void {
    // Nobody sees the digits that are there: after a refusal people type a whole PIN, and not more of the old one.
    const deNuevo = valor.length >= LARGO_MINIMO && valor === dejado.current && escrito.startsWith(valor);
    // Without this, deleting the 4 of a left 1234 and retyping it would make the next digit start
    // over.
    dejado.current = '';
    alCambiar(soloDigitos(deNuevo ? escrito.slice(valor.length) : escrito).slice(0, LARGO_MAXIMO));
  }
  return (
    <Stack gap="xs">
      <TextInput
        label="PIN"
        inputMode={conTeclado ? 'none' : 'numeric'}
        autoComplete="off"
        required
        minLength={LARGO_MINIMO}
        // Dots without being a password field, which a browser would offer to remember.
        styles={{ input: { WebkitTextSecurity: 'disc', letterSpacing: '0.4em' } }}
        value={valor}
        onChange={(evento) => poner(evento.currentTarget.value)}
        onKeyDownCapture={({ key }) => key === 'Enter' && dejar()}
        onBlur={dejar}
        {...resto}
      />
      {conTeclado && (
        <SimpleGrid cols={3} spacing="0.375rem" onMouseDown={(evento) => evento.preventDefault()}>
          {[...'123456789', 'C', '0'].map((tecla) => (
            <Button
              key={tecla}
              {...DEL_TECLADO}
              aria-label={tecla === 'C' ? 'Borrar todo' : undefined}
              onClick={() => poner(tecla === 'C' ? '' : valor + tecla)}
            >
              {tecla}
            </Button>
          ))}
          <Button {...DEL_TECLADO} aria-label="Borrar el último" onClick={() => poner(valor.slice(0, -1))}>
            <IconBackspace aria-hidden />
          </Button>
        </SimpleGrid>
      )}
    </Stack>
  );
}

const DEL_TECLADO = {
  variant: 'default',
  h: 'clamp(2.25rem, 7vh, 3.25rem)',
  fz: 'lg',
  tabIndex: -1,
} as const;
