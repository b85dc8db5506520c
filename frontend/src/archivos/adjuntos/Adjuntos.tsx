/*
 * Shows the photos and files of one entity and, for whoever may edit, lets them add, remove or
 * choose the main one. `Adjuntos` settles permission and the missing id first, so `Archivos` runs
 * its query only with a real id. Files received go through `subir`, while the list and the open
 * viewer share the same actions and read from the same query.
 */
import { Badge, Text, UnstyledButton } from '@mantine/core';
import { IconFileText, IconStar, IconTrash } from '@tabler/icons-react';
import { useState } from 'react';
import type { Adjunto } from '#servidor/lib/archivos/adjuntos.ts';
import { ENTIDADES_CON_ADJUNTOS, type EntidadConAdjuntos } from '#shared/adjuntos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Adjuntos.module.css';
import { Receptor } from './Receptor.tsx';
import { subir } from './subir.ts';
import { VerAdjunto } from './VerAdjunto.tsx';

interface Props {
  entidad: EntidadConAdjuntos;
  /** null while what they belong to isn't saved. */
  id: number | null;
  /** Whether one photo stands for it elsewhere, and may be chosen. A product's does. */
  conPrincipal?: boolean;
}

/** The photos and files of anything, without a title of its own. Each change is saved at once. */
export function Adjuntos({ entidad, id, conPrincipal = entidad === 'producto' }: Props) {
  if (!useSesion().puede(ENTIDADES_CON_ADJUNTOS[entidad])) {
    return <Nota>No tenés permiso para ver estos archivos.</Nota>;
  }
  if (id === null) return <Nota>Primero guardá los datos y después agregá los archivos.</Nota>;
  return <Archivos entidad={entidad} id={id} conPrincipal={conPrincipal} />;
}

function Archivos({ entidad, id, conPrincipal }: Props & { id: number }) {
  const edita = useSesion().puede(ENTIDADES_CON_ADJUNTOS[entidad], 'editar');
  const consulta = useConsulta<Adjunto[]>('/adjuntos', { entidad, id });
  // Holds the id and not the attachment, so the viewer shows what the latest query says of it.
  const [abierto, setAbierto] = useState<number | null>(null);

  const agregar = useAccion(
    async (api, archivos: File[]) => {
      // One at a time, in the order given. If the third of five fails, the first two are already
      // saved and the last two are not tried.
      for (const archivo of archivos) await subir(api, { entidad, entidadId: id }, archivo);
    },
    {
      aviso: (_, { length }) => (length === 1 ? 'Archivo agregado' : `${length} archivos agregados`),
      deshacer: true,
    },
  );
  const elegir = useAccion((api, a: Adjunto) => api.post(`/adjuntos/${a.id}/principal`), {
    aviso: 'Es la foto principal',
    deshacer: true,
  });
  const quitar = useAccion((api, a: Adjunto) => api.post(`/adjuntos/${a.id}/quitar`), {
    aviso: (_, a) => `Quitaste ${a.nombre}`,
    deshacer: true,
    pregunta: (a) => ({
      titulo: `¿Quitar ${a.nombre}?`,
      texto: 'Deja de estar entre estos archivos.',
      boton: 'Quitar',
      peligro: true,
    }),
    // The viewer may be open on the one just removed.
    alTerminar: () => setAbierto(null),
  });
  // The star is offered only for an image that isn't the main one yet, and where a main one makes
  // sense. Without permission to edit, the `flatMap` drops everything: a PDF gives just 'Quitar'
  // to an editor and an empty list to anyone else.
  const accionesDe = (a: Adjunto) =>
    [
      conPrincipal &&
        a.esImagen &&
        !a.principal && { titulo: 'Usar como principal', icono: IconStar, onClick: () => elegir.hacer(a) },
      { titulo: 'Quitar', icono: IconTrash, onClick: () => quitar.hacer(a) },
    ].flatMap((accion) => (edita && accion ? [accion] : []));

  // Gives false for an empty list, which draws nothing inside `Receptor` and lets the `||` below
  // fall through to the note for those who can't edit.
  const lista = (adjuntos: Adjunto[]) =>
    adjuntos.length > 0 && (
      <ul className={clases.lista} aria-label="Fotos y archivos">
        {adjuntos.map((a) => (
          <li key={a.id}>
            <UnstyledButton aria-label={`Ver ${a.nombre}`} title={a.nombre} onClick={() => setAbierto(a.id)}>
              <Miniatura {...a} />
            </UnstyledButton>
            <div className={clases.acciones}>
              {conPrincipal && a.principal && <Badge mr="auto">Principal</Badge>}
              {accionesDe(a).map((accion) => (
                <BotonIcono key={accion.titulo} {...accion} />
              ))}
            </div>
          </li>
        ))}
      </ul>
    );
  // Undefined when nothing is open or the id is no longer in the list, and then the viewer isn't
  // drawn.
  const aLaVista = consulta.data?.find((a) => a.id === abierto);
  return (
    <>
      <Cargado consulta={consulta}>
        {(adjuntos) =>
          edita ? (
            <Receptor
              texto="Agregar foto o archivo"
              varios
              ocupado={agregar.ocupada}
              alRecibir={agregar.hacer}
            >
              {lista(adjuntos)}
            </Receptor>
          ) : (
            lista(adjuntos) || <Nota>No hay fotos ni archivos.</Nota>
          )
        }
      </Cargado>
      {aLaVista && (
        <VerAdjunto
          adjunto={aLaVista}
          alCerrar={() => setAbierto(null)}
          pie={accionesDe(aLaVista).map(({ titulo, ...accion }) => (
            <Boton key={titulo} {...accion}>
              {titulo}
            </Boton>
          ))}
        />
      )}
    </>
  );
}

/**
 * The image's `alt` is empty because the button around it already says the name. Without a
 * thumbnail, an icon and up to two lines of the name stand in.
 */
function Miniatura({ miniatura, nombre }: Adjunto) {
  if (miniatura) return <img src={miniatura} alt="" loading="lazy" draggable={false} />;
  return (
    <>
      <IconFileText size="1.75rem" stroke={1.5} aria-hidden />
      <Text span size="xs" lineClamp={2} px="0.375rem">
        {nombre}
      </Text>
    </>
  );
}

function Nota({ children }: { children: string }) {
  return (
    <Text size="sm" c="dimmed">
      {children}
    </Text>
  );
}
