import { Group, Stack, Text } from '@mantine/core';
import { type ComponentProps, type ReactNode, useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { CamposCliente, NADIE, type Persona } from './CamposCliente.tsx';
import { EditorRenglones, type Precios } from './EditorRenglones.tsx';
import clases from './Redaccion.module.css';
import type { Renglon } from './renglones.ts';

/** Of every form that makes a paper. `alCrear` closes it too. */
export interface PropsNuevo<T> {
  alCrear(creado: T): void;
  alCerrar(): void;
}

/** What a paper starts from, such as the sale in progress. */
export interface Inicial {
  renglones?: readonly Renglon[];
  cliente?: Persona | null;
  listaId?: number | null;
  /** Off the whole. */
  porcentaje?: number | null;
  notas?: string | null;
}

export function useBorrador(inicial: Inicial = {}) {
  const [renglones, cambiarRenglones] = useState(inicial.renglones ?? []);
  const [cliente, ponerCliente] = useState(inicial.cliente ?? NADIE);
  return { renglones, cambiarRenglones, cliente, ponerCliente };
}

interface Props extends Pick<ComponentProps<typeof Panel>, 'titulo' | 'subtitulo' | 'enviar' | 'alCerrar'> {
  borrador: ReturnType<typeof useBorrador>;
  totalCentavos: number;
  precios?: Precios;
  bajoElNombre?(renglon: Renglon): ReactNode;
  avisoAlCargar?: string;
  /** For a paper that only a customer with a record may have: its own field, in place of a name and a telephone. */
  campoCliente?: ReactNode;
  clienteOpcional?: boolean;
  alReconocer?(cliente?: Cliente): boolean;
  /** Its own fields, under the customer's. */
  children: ReactNode;
}

/** The form of a paper that lists articles: the lines at the left, for whom and until when at the right. */
export function Redaccion(props: Props) {
  const {
    borrador,
    totalCentavos,
    precios,
    bajoElNombre,
    avisoAlCargar,
    campoCliente,
    clienteOpcional,
    alReconocer,
    children,
    ...panel
  } = props;
  const { renglones, cambiarRenglones, cliente, ponerCliente } = borrador;

  return (
    <Panel
      {...panel}
      ancho={precios ? 72 : 56}
      pie={
        <Group gap="xs" mr="auto" align="baseline">
          <Text c="dimmed">Total</Text>
          <Text component="output" aria-label="Total" fz="1.5rem" fw={700} lh={1.2}>
            <Dinero centavos={totalCentavos} />
          </Text>
        </Group>
      }
    >
      <div className={clases.partes}>
        <EditorRenglones
          renglones={renglones}
          alCambiar={cambiarRenglones}
          precios={precios}
          bajoElNombre={bajoElNombre}
          guardando={panel.enviar?.ocupada}
          avisoAlCargar={avisoAlCargar}
        />
        <Stack gap="xs">
          {campoCliente ?? (
            <CamposCliente
              valor={cliente}
              alCambiar={ponerCliente}
              alReconocer={alReconocer}
              opcional={clienteOpcional}
            />
          )}
          {children}
        </Stack>
      </div>
    </Panel>
  );
}
