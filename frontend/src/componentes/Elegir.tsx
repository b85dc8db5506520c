import { CloseButton, Combobox, Group, TextInput, type TextInputProps, useCombobox } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { type ReactNode, type Ref, useEffect, useEffectEvent, useState } from 'react';
import { comoRechazo } from '@/api/cliente.ts';
import { Doble } from './Lista.tsx';

export interface Opcion {
  clave: string;
  titulo: string;
  detalle?: ReactNode;
  /** At the right: a price, a debt. */
  cifra?: ReactNode;
  elegir(): void;
}

export interface PropsDelCampo extends Omit<TextInputProps, 'value' | 'onChange'> {
  ref?: Ref<HTMLInputElement>;
}

interface Props extends PropsDelCampo {
  buscado: string;
  alBuscar(texto: string): void;
  opciones: readonly Opcion[];
  /** The options are still those of an earlier text. */
  atrasadas: boolean;
  falla?: unknown;
  /** Keeps the list closed, while what is typed may not be a search at all. */
  callado?: boolean;
  /** What is chosen now: shown in the field until something else is typed. */
  elegido?: string;
  alQuitar?(): void;
}

/** A field that searches as one types. Enter takes the marked option, and waits for it if it came too soon. */
export function Elegir({
  buscado,
  alBuscar,
  opciones,
  atrasadas,
  falla,
  callado,
  elegido,
  alQuitar,
  ...campo
}: Props) {
  const combo = useCombobox();
  const [enterPendiente, setEnterPendiente] = useState(false);
  const abierto = combo.dropdownOpened && buscado !== '' && !callado;
  const claves = opciones.map((o) => o.clave).join();

  const alLlegar = useEffectEvent(() => {
    combo.selectFirstOption();
    if (!enterPendiente) return;
    setEnterPendiente(false);
    opciones[0]?.elegir();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other options, or an open list, are the reasons.
  useEffect(() => {
    if (!atrasadas) alLlegar();
  }, [atrasadas, claves, abierto]);

  return (
    <Combobox
      store={{ ...combo, dropdownOpened: abierto }}
      width="target"
      onOptionSubmit={(clave) => opciones.find((o) => o.clave === clave)?.elegir()}
    >
      <Combobox.Target withExpandedAttribute>
        <TextInput
          leftSection={<IconSearch size="1rem" aria-hidden />}
          rightSection={elegido && alQuitar && <CloseButton aria-label="Quitar" onClick={alQuitar} />}
          value={buscado || (elegido ?? '')}
          onChange={({ currentTarget: { value } }) => {
            if (value === '' && buscado === '') alQuitar?.();
            setEnterPendiente(false);
            alBuscar(value);
            combo.openDropdown();
          }}
          onKeyDownCapture={(evento) => {
            if (buscado === '') return;
            if (evento.key === 'Escape') alBuscar('');
            else if (evento.key === 'Enter' && (atrasadas || opciones.length === 0))
              setEnterPendiente(atrasadas);
            else return;
            evento.preventDefault();
            evento.stopPropagation();
          }}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onBlur={() => alBuscar('')}
          {...campo}
        />
      </Combobox.Target>
      <Combobox.Dropdown miw="20rem">
        <Combobox.Options mah="min(20rem, 45vh)" style={{ overflowY: 'auto' }} aria-label="Resultados">
          {opciones.map(({ clave, titulo, detalle, cifra }) => (
            <Combobox.Option key={clave} value={clave}>
              <Group justify="space-between" wrap="nowrap">
                <Doble detalle={detalle}>{titulo}</Doble>
                <span className="cifra">{cifra}</span>
              </Group>
            </Combobox.Option>
          ))}
        </Combobox.Options>
        {opciones.length === 0 && (
          <Combobox.Empty>
            {falla ? comoRechazo(falla).message : atrasadas ? 'Buscando…' : 'No hay nada con ese nombre.'}
          </Combobox.Empty>
        )}
      </Combobox.Dropdown>
    </Combobox>
  );
}
