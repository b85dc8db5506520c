/*
 * Draws a list of named rows that is searched by name and, where `edita` allows it, lets them be
 * added, renamed and deleted. The search text and the state of the naming dialog live in
 * `Nombres`, while the rows come from the caller. Saving and deleting run through `useAccion`,
 * which hands the API client to the caller's `guardar` and `borrar`, so no address is known here.
 * `Nombrar` is the dialog for both a new name and a changed one, and can be used by itself.
 */
import { Group, TextInput } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from './Barra.tsx';
import { BotonIcono, BotonNuevo, QuitarFila } from './Boton.tsx';
import { Dialogo } from './Dialogo.tsx';
import { SinHallazgos } from './Estados.tsx';
import { useFormulario } from './formulario.ts';
import { type Columna, Lista } from './Lista.tsx';

interface Nombrado {
  id: number;
  nombre: string;
}

interface Props<T> {
  /** "Categorías" */
  titulo: string;
  /** "Agregar una lista" */
  agregar: string;
  consulta?: Consulta<unknown>;
  /**
   * While undefined it goes on to `Lista` as undefined, not as an empty list.
   */
  filas: readonly T[] | undefined;
  columna?: Columna<T>;
  vacio?: ReactNode;
  edita: boolean;
  largo?: number;
  /** Without `fila` it is a new one. */
  guardar(api: Api, nombre: string, fila?: T): Promise<unknown>;
  borrar(api: Api, fila: T): Promise<unknown>;
  /**
   * Without it any row can be deleted. It hides the button and also stops the Delete key, which
   * doesn't pass through the button.
   */
  seBorra?(fila: T): boolean;
  /** What deleting one means, for whoever can't undo it. */
  alBorrar: string;
  deshacer?: boolean;
}

/** The upkeep of things that are little more than their name: add, rename, delete. */
export function Nombres<T extends Nombrado>(props: Props<T>) {
  const { titulo, agregar, edita, deshacer, seBorra = () => true } = props;
  const [buscado, setBuscado] = useState('');
  // Null means that the dialog is closed. With `fila` it renames that row; with `nombre` alone it
  // starts a new one from the text that the search didn't find; with neither it starts a new one
  // blank.
  const [abierta, setAbierta] = useState<{ fila?: T; nombre?: string } | null>(null);
  const borrar = useAccion(props.borrar, {
    aviso: (_, { nombre }) => `Borraste ${nombre}`,
    deshacer,
    pregunta: ({ nombre }) => ({
      titulo: `¿Borrar ${nombre}?`,
      texto: props.alBorrar,
      boton: 'Borrar',
      peligro: true,
    }),
  });
  const abrir = (fila?: T) => setAbierta({ fila });
  // The row is looked up again by id, so that a list that changed under the open dialog gives
  // `guardar` its current version. If the row has left the list, the one that was opened still
  // serves. For a new one there is no id to match, so this stays undefined and `guardar` gets no
  // row.
  const fila = props.filas?.find(({ id }) => id === abierta?.fila?.id) ?? abierta?.fila;
  const acciones: Columna<T> = {
    titulo: 'Cambiar',
    ancho: 5.5,
    // The buttons stay out of the Tab order because the list offers the same by keyboard: Enter
    // opens the row and Delete removes it.
    celda: (fila) => (
      <Group gap={0} wrap="nowrap">
        <BotonIcono
          icono={IconPencil}
          titulo="Cambiar el nombre (Enter)"
          tabIndex={-1}
          onClick={() => abrir(fila)}
        />
        {seBorra(fila) && (
          <QuitarFila titulo="Borrar (Supr)" tabIndex={-1} onClick={() => borrar.hacer(fila)} />
        )}
      </Group>
    ),
  };
  return (
    <>
      <Lista
        nombre={titulo}
        consulta={props.consulta}
        filas={props.filas?.filter(({ nombre }) => coincide(buscado, nombre))}
        filtro={buscado}
        clave={({ id }) => id}
        columnas={[
          { titulo: 'Nombre', celda: ({ nombre }) => nombre },
          props.columna ?? false,
          edita && acciones,
        ]}
        {...(edita && {
          alAbrir: abrir,
          teclas: { Delete: (fila: T) => seBorra(fila) && borrar.hacer(fila) },
        })}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por nombre" />
            {edita && (
              <BotonNuevo ml="auto" onClick={abrir}>
                {agregar}
              </BotonNuevo>
            )}
          </>
        }
        vacio={
          buscado ? (
            <SinHallazgos buscado={buscado} alAgregar={edita && ((nombre) => setAbierta({ nombre }))} />
          ) : (
            props.vacio
          )
        }
      />
      {abierta && (
        <Nombrar
          titulo={fila ? 'Cambiar el nombre' : agregar}
          actual={fila?.nombre ?? abierta.nombre}
          largo={props.largo}
          guardar={(api, nombre) => props.guardar(api, nombre, fila)}
          deshacer={deshacer}
          alCerrar={() => setAbierta(null)}
        />
      )}
    </>
  );
}

interface PropsNombrar<Guardado> {
  titulo: string;
  /** The name that it has, or what it was looked for by. */
  actual?: string;
  largo?: number;
  guardar(api: Api, nombre: string): Promise<Guardado>;
  deshacer?: boolean;
  alGuardar?(guardado: Guardado): void;
  alCerrar(): void;
}

export function Nombrar<Guardado>({
  titulo,
  actual = '',
  largo = 60,
  alCerrar,
  ...props
}: PropsNombrar<Guardado>) {
  // `Nombres` mounts this dialog only while `abierta` is set, so each opening starts from its own
  // `actual`.
  const f = useFormulario({ nombre: actual });
  // The request and the notice share this trimmed text: " Pan " is saved and announced as "Pan".
  // The field itself keeps the spaces, and they count towards `largo`.
  const nombre = f.datos.nombre.trim();
  const guardar = useAccion((api) => props.guardar(api, nombre), {
    aviso: `Guardaste ${nombre}`,
    deshacer: props.deshacer,
    enFormulario: true,
    // `alGuardar` gets the result first, and only then is the owner told to close the dialog.
    alTerminar(guardado) {
      props.alGuardar?.(guardado);
      alCerrar();
    },
  });
  return (
    <Dialogo titulo={titulo} alCerrar={alCerrar} enviar={{ texto: 'Guardar', ...guardar }}>
      <TextInput
        label="Nombre"
        required
        maxLength={largo}
        onFocus={({ currentTarget }) => currentTarget.select()}
        {...f.texto('nombre')}
      />
    </Dialogo>
  );
}
