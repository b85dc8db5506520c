import { Group, NativeSelect, type NativeSelectProps } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { type Ref, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ProveedorListado } from '#servidor/lib/compras/proveedores.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { comoOpciones } from '@/nucleo/componentes/formulario.ts';
import { FormularioProveedor } from './FormularioProveedor.tsx';

/** The catalogue's own supplier field needs the right to see products, which whoever buys may lack. */

export const useProveedores = () => useConsulta<ProveedorListado[]>('/proveedores');

interface Props extends Omit<NativeSelectProps, 'value' | 'onChange' | 'data'> {
  /** What null is called. */
  ninguno?: string;
  valor: number | null;
  alCambiar(valor: number | null): void;
  ref?: Ref<HTMLSelectElement>;
}

export function FiltroProveedor(props: Props) {
  return <Opciones aria-label="Proveedor" maw="14rem" ninguno="Todos los proveedores" {...props} />;
}

interface ConAlta extends Omit<Props, 'ref'> {
  /** Where the work goes on once one was added; otherwise in this field. */
  seguirEn?: () => HTMLElement | null;
}

/** With the way to add one that is missing. */
export function ElegirProveedor({ flex, seguirEn, ...props }: ConAlta) {
  const [agregando, setAgregando] = useState(false);
  const campo = useRef<HTMLSelectElement>(null);
  function agregado(id: number): void {
    // At once: nothing under an open dialog takes the focus. Left on its button, the next Enter would open it again.
    flushSync(() => setAgregando(false));
    props.alCambiar(id);
    (seguirEn?.() ?? campo.current)?.focus();
  }
  return (
    <Group gap="0.25rem" wrap="nowrap" align="start" flex={flex}>
      <Opciones ref={campo} label="Proveedor" flex={1} ninguno="Sin proveedor" {...props} />
      <BotonIcono
        icono={IconPlus}
        size="input-sm"
        mt="1.5rem"
        titulo="Nuevo proveedor"
        onClick={() => setAgregando(true)}
      />
      {agregando && <FormularioProveedor alGuardar={agregado} alCerrar={() => setAgregando(false)} />}
    </Group>
  );
}

function Opciones({ ninguno, valor, alCambiar, ...resto }: Props) {
  const { data: proveedores = [], isFetching } = useProveedores();
  const falta = valor !== null && !proveedores.some((p) => p.id === valor);
  const otro = falta ? [{ id: valor, nombre: isFetching ? '…' : 'Un proveedor que se borró' }] : [];
  return (
    <NativeSelect
      value={valor ?? ''}
      onChange={(evento) => alCambiar(Number(evento.currentTarget.value) || null)}
      data={comoOpciones([...proveedores, ...otro], ninguno)}
      {...resto}
    />
  );
}
