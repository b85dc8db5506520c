import { FileButton, Group, Text } from '@mantine/core';
import { IconCamera, IconUpload } from '@tabler/icons-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { TIPOS } from '#shared/adjuntos.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { capaDeArriba, type Oyente, useOyente } from '@/nucleo/teclado/capas.tsx';
import { campoConFoco } from '@/nucleo/teclado/lector.ts';
import clases from './Adjuntos.module.css';
import { Camara, useHayCamara } from './Camara.tsx';

type AlRecibir = (archivos: File[]) => unknown;

interface Props {
  /** Of the button that picks them. */
  texto: string;
  tecla?: string;
  soloFotos?: boolean;
  /** The kinds of file on offer, when they aren't those of an attachment. */
  acepta?: string;
  varios?: boolean;
  ocupado: boolean;
  alRecibir: AlRecibir;
  acciones?: ReactNode;
  children?: ReactNode;
}

const oyentes: Oyente<AlRecibir>[] = [];

window.addEventListener('paste', (evento) => {
  const { files = [], types = [] } = evento.clipboardData ?? {};
  const oyente = oyentes.find((o) => o.capa === capaDeArriba());
  // A cell copied from a spreadsheet comes as a picture too, and is meant for the field.
  if (!oyente || files.length === 0 || (campoConFoco() && types.includes('text/plain'))) return;
  evento.preventDefault();
  oyente.oir([...files]);
});

/** Takes files from wherever they come: picked, dropped on it, pasted or photographed. */
export function Receptor({
  texto,
  tecla,
  soloFotos,
  acepta,
  varios,
  ocupado,
  alRecibir,
  acciones,
  children,
}: Props) {
  const [encima, setEncima] = useState(false);
  const [conCamara, setConCamara] = useState(false);
  const tipos = acepta ?? (soloFotos ? 'image/*' : Object.keys(TIPOS).join());
  const hayCamara = useHayCamara() && tipos.includes('image/');
  const olvidar = useRef<() => void>(null);
  const recibir = (archivos: File[]) => {
    // Else the same file couldn't be picked again.
    olvidar.current?.();
    if (archivos.length > 0) alRecibir(varios ? archivos : archivos.slice(0, 1));
  };
  useOyente(oyentes, recibir);

  const alArrastrar = (evento: DragEvent) => {
    if (!evento.dataTransfer.types.includes('Files')) return;
    evento.preventDefault();
    setEncima(evento.type === 'dragover');
    if (evento.type === 'drop') recibir([...evento.dataTransfer.files]);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dropping is a shortcut for the button inside.
    <div
      className={clases.receptor}
      data-encima={encima || undefined}
      onDragOver={alArrastrar}
      onDragLeave={alArrastrar}
      onDrop={alArrastrar}
    >
      {children}
      <Group gap="xs">
        <FileButton
          resetRef={olvidar}
          multiple={varios}
          accept={tipos}
          onChange={(elegidos) => recibir([elegidos ?? []].flat())}
        >
          {({ onClick }) => (
            <Boton size="xs" icono={IconUpload} tecla={tecla} loading={ocupado} onClick={onClick}>
              {texto}
            </Boton>
          )}
        </FileButton>
        {hayCamara && (
          <Boton size="xs" icono={IconCamera} onClick={() => setConCamara(true)}>
            Sacar una foto
          </Boton>
        )}
        {acciones}
        <Text size="xs" c="dimmed">
          También podés arrastrar hasta acá, o pegar con Ctrl+V.
        </Text>
      </Group>
      {conCamara && <Camara alSacar={(foto) => recibir([foto])} alCerrar={() => setConCamara(false)} />}
    </div>
  );
}
