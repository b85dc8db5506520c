import { Group, NativeSelect, type NativeSelectProps } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { enMayuscula } from '#shared/formato.ts';
import { CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import { UNIDADES, type Unidad, unidadDe } from '#shared/productos.ts';
import { BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { comoOpciones } from '@/nucleo/componentes/formulario.ts';
import { Nombrar } from '@/nucleo/componentes/Nombres.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useCatalogos } from './catalogos.ts';

interface Props extends Omit<NativeSelectProps, 'value' | 'onChange' | 'data'> {
  /** An id; null for none in particular. */
  valor: number | null;
  alCambiar(valor: number | null): void;
  /** What null is called, when it isn't "all of them". */
  ninguno?: string;
  /** In a list's bar: named only for those who can't see it. */
  sinTitulo?: boolean;
}

export function CampoCategoria(props: Props) {
  const { decir } = useSesion();
  return (
    <CampoCatalogo
      titulo={enMayuscula(decir('{categoria}'))}
      ninguno={enMayuscula(decir('{todasCategorias}'))}
      opciones={useCatalogos().categorias}
      {...props}
    />
  );
}

export function CampoProveedor(props: Props) {
  const { proveedores } = useCatalogos();
  return (
    <CampoCatalogo titulo="Proveedor" ninguno="Todos los proveedores" opciones={proveedores} {...props} />
  );
}

/** The same, and beside it the way to add one that is missing, for whoever may. */
export function CampoProveedorConAlta(props: Props) {
  const { puede } = useSesion();
  const [agregando, setAgregando] = useState(false);
  return (
    <Group gap="0.25rem" wrap="nowrap" align="end">
      <CampoProveedor flex={1} {...props} />
      {puede('productos', 'editar') && (
        <BotonIcono
          icono={IconPlus}
          size="input-sm"
          titulo="Nuevo proveedor"
          onClick={() => setAgregando(true)}
        />
      )}
      {agregando && (
        <Nombrar
          titulo="Nuevo proveedor"
          guardar={(api, nombre) => api.post<{ id: number }>('/catalogos/proveedores', { nombre })}
          alGuardar={({ id }) => props.alCambiar(id)}
          alCerrar={() => setAgregando(false)}
        />
      )}
    </Group>
  );
}

/** What a product is sold by. Nothing in a business that sells only by the piece. */
export function CampoUnidad({ valor, alCambiar }: { valor: Unidad; alCambiar(valor: Unidad): void }) {
  if (!useSesion().tiene(...CON_FRACCIONES)) return null;
  return (
    <NativeSelect
      label="Se vende por"
      data={Object.entries(UNIDADES).map(([value, { nombre }]) => ({ value, label: nombre }))}
      value={valor}
      onChange={(evento) => alCambiar(unidadDe(evento.currentTarget.value))}
    />
  );
}

interface PropsCatalogo extends Props {
  titulo: string;
  opciones: readonly { id: number; nombre: string }[];
}

function CampoCatalogo({ titulo, sinTitulo, ninguno, opciones, valor, alCambiar, ...resto }: PropsCatalogo) {
  return (
    <NativeSelect
      {...(sinTitulo ? { 'aria-label': titulo } : { label: titulo })}
      value={valor ?? ''}
      onChange={(evento) => alCambiar(Number(evento.currentTarget.value) || null)}
      data={comoOpciones(opciones, ninguno)}
      {...resto}
    />
  );
}
