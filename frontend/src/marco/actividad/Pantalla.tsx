/*
 * Lists who changed what, with search, detail and undo. `useActividad` brings pages from the
 * server and joins them into one list; `Pantalla` filters that list in the browser, so a search
 * reaches only what has been loaded. That is why the foot and the empty notice say how far back it
 * goes and offer to bring more. Undoing from a row or from the detail goes through the same
 * `deshacer`, which asks first.
 */
import { Badge, Group, Text } from '@mantine/core';
import { IconArrowBackUp, IconHistory, IconPaperclip } from '@tabler/icons-react';
import { useInfiniteQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { Actividad } from '#servidor/lib/nucleo/auditoria.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { cuando, formatearInstante } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Also the test for whether more remains: a page with fewer rows than this is taken as the last.
 */
const POR_PAGINA = 500;
/** How many rows before the end the next page is asked for. */
const FILAS_DE_VENTAJA = 50;

/**
 * Kinds of change whose undoing gets the warning below added to its question.
 */
const EN_MASA = ['importacion', 'importacion_personas', 'lista_aplicada', 'carga_masiva', 'aumento_precios'];
const SI_SON_MUCHOS = ' Si son miles, las cajas van a quedar esperando unos segundos.';

export default function Pantalla() {
  const { puede } = useSesion();
  const { consulta, cambios } = useActividad();
  const [buscado, setBuscado] = useState('');
  // The id and not the row, so that the detail is looked up again in each new list and never shows
  // an old copy.
  const [abierto, setAbierto] = useState<number | null>(null);
  // The question quotes the change itself. `alTerminar` closes the detail, and does nothing
  // visible when the undoing came from a row.
  const deshacer = useAccion((api, { id }: Actividad) => deshacerCambio(api, id), {
    aviso: ({ descripcion }, _) => descripcion,
    pregunta: ({ descripcion, entidad }) => ({
      titulo: '¿Deshacer este cambio?',
      texto: `«${descripcion}». Si después lo querés de vuelta, vas a tener que hacerlo de nuevo.${EN_MASA.includes(entidad) ? SI_SON_MUCHOS : ''}`,
      boton: 'Deshacer',
    }),
    alTerminar: () => setAbierto(null),
  });

  // Undefined until the first page arrives. The date is searched as it is written out, not as it
  // is stored.
  const filas = cambios?.filter((c) => coincide(buscado, c.descripcion, c.usuario, c.instante));
  // Both are needed: that the change admits it and that this person may edit the activity.
  const seDeshace = (c: Actividad) => c.sePuedeDeshacer && puede('actividad', 'editar');
  // By default TanStack Query cancels a request under way and starts over. Scrolling can call this
  // many times in a row, and `cancelRefetch: false` lets the first one finish.
  const verMas = () => consulta.fetchNextPage({ cancelRefetch: false });
  // False when nothing older remains, so it serves both as the button and as the condition for
  // asking or promising more.
  const masAtras = consulta.hasNextPage && (
    <Boton size="compact-sm" loading={consulta.isFetchingNextPage} onClick={verMas}>
      {buscado ? 'Buscar más atrás' : 'Ver más viejos'}
    </Boton>
  );
  // Taken from everything loaded and not from the filtered rows: it tells how far the search has
  // looked, even when it found nothing.
  const masViejo = cambios?.at(-1);
  const alcance = masViejo && `Desde el ${masViejo.instante}`;
  const enDetalle = cambios?.find((c) => c.id === abierto);
  // Scrolling brings the next page by itself only without a search: with 500 rows loaded, as soon
  // as `ultima` passes 450. During a search it is left to the button, since few matches would keep
  // the end of the list always in sight.
  return (
    <Pagina titulo="Actividad" subtitulo="Quién hizo cada cambio, y cuándo.">
      <Lista
        nombre="Actividad"
        consulta={consulta}
        filas={filas}
        filtro={buscado}
        clave={(c) => c.id}
        alAbrir={(c) => setAbierto(c.id)}
        alVer={(_, ultima) =>
          !buscado && cambios && ultima > cambios.length - FILAS_DE_VENTAJA && masAtras && verMas()
        }
        barra={<Buscador valor={buscado} alCambiar={setBuscado} ayuda="Buscar por cambio, persona o fecha" />}
        columnas={[
          { titulo: 'Cuándo', ancho: 9.5, celda: (c) => <span className="cifra">{cuando(c.fecha)}</span> },
          { titulo: 'Qué se hizo', celda: (c) => <Descripcion {...c} /> },
          {
            titulo: 'Volver atrás',
            ancho: 7.5,
            // A change already undone shows a badge, one that can be undone shows the button, and
            // the rest show nothing. The button is out of the Tab order so as not to stop at each
            // row; from the keyboard it is done in the detail, with D.
            celda: (c) =>
              c.deshecha ? (
                <Badge color="gray">Se deshizo</Badge>
              ) : (
                seDeshace(c) && (
                  <Boton size="compact-sm" tabIndex={-1} onClick={() => deshacer.hacer(c)}>
                    Deshacer
                  </Boton>
                )
              ),
          },
        ]}
        pie={
          <>
            {alcance}
            {masAtras}
          </>
        }
        vacio={
          <Vacio
            icono={IconHistory}
            titulo="No encontramos ese cambio"
            texto={masAtras ? `${alcance} no hay nada con esas palabras.` : 'Probá con otras palabras.'}
          >
            {masAtras}
          </Vacio>
        }
      />
      {enDetalle && (
        <Detalle
          cambio={enDetalle}
          alDeshacer={seDeshace(enDetalle) ? () => deshacer.hacer(enDetalle) : undefined}
          alCerrar={() => setAbierto(null)}
        />
      )}
    </Pagina>
  );
}

/** Newest first, and as far back as it was asked to go. */
function useActividad() {
  const consulta = useInfiniteQuery({
    queryKey: ['/actividad', 'por páginas'],
    // `pageParam` is 0 for the first page and afterwards the id of the oldest change loaded. The
    // signal lets the request be dropped if the query is cancelled.
    queryFn: async ({ pageParam, signal }) => {
      const pagina = await api.get<Actividad[]>(
        '/actividad',
        { limite: POR_PAGINA, antesDe: pageParam },
        signal,
      );
      // Written out once, and not at each key of a search.
      return pagina.map((cambio) => ({ ...cambio, instante: formatearInstante(cambio.fecha) }));
    },
    initialPageParam: 0,
    // A full page of 500 gives the id of its last row as the next starting point; one of 499 gives
    // undefined, which turns `hasNextPage` false. If the history ends exactly on a full page, one
    // more request is made and comes back empty.
    getNextPageParam: (pagina) => (pagina.length === POR_PAGINA ? pagina.at(-1)?.id : undefined),
    // Else coming back would read again every page of the last visit.
    gcTime: 0,
  });
  // `cambios` stays undefined until the first answer, which is different from an empty list.
  return { consulta, cambios: consulta.data?.pages.flat() };
}

function Descripcion({ descripcion, usuario, deshecha, adjuntos }: Actividad) {
  return (
    <Group gap="xs" wrap="nowrap">
      <div style={{ whiteSpace: 'normal' }}>
        <Doble detalle={usuario}>{deshecha ? <s>{descripcion}</s> : descripcion}</Doble>
      </div>
      {adjuntos > 0 && (
        <Badge flex="none" leftSection={<IconPaperclip size="0.875rem" role="img" aria-label="Archivos" />}>
          {adjuntos}
        </Badge>
      )}
    </Group>
  );
}

/**
 * A missing `alDeshacer` means that this person cannot undo this change now; the detail then
 * explains why instead of offering the button.
 */
interface PropsDetalle {
  cambio: Actividad;
  alDeshacer?(): unknown;
  alCerrar(): void;
}

/**
 * Attachments are shown only for a price rise, under the id of the change itself, and not for the
 * entry that records its undoing.
 */
function Detalle({ cambio, alDeshacer, alCerrar }: PropsDetalle) {
  const { id, usuario, fecha, descripcion, entidad, accion } = cambio;
  return (
    <Dialogo
      titulo={usuario}
      subtitulo={cuando(fecha)}
      ancho={34}
      alCerrar={alCerrar}
      pie={
        alDeshacer && (
          <Boton icono={IconArrowBackUp} tecla="D" onClick={alDeshacer}>
            Deshacer
          </Boton>
        )
      }
    >
      <Text>{descripcion}</Text>
      {!alDeshacer && (
        <Text size="sm" c="dimmed">
          {porQueNo(cambio)}
        </Text>
      )}
      {entidad === 'aumento_precios' && accion !== 'deshacer' && <Adjuntos entidad="aumento" id={id} />}
    </Dialogo>
  );
}

/**
 * Called only when there is no way to undo, and the order counts: having been undone already
 * explains it better than any permission.
 */
function porQueNo({ deshecha, sePuedeDeshacer, faltaPermiso }: Actividad): string {
  if (deshecha) return 'Este cambio ya se deshizo.';
  // A change that admits undoing and still got here was stopped by the person's permission, so it
  // shares the answer with `faltaPermiso`.
  if (sePuedeDeshacer || faltaPermiso) {
    return 'No tenés permiso para deshacer este cambio. Lo deshace quien tiene permiso para hacerlo.';
  }
  return 'Esto no se puede deshacer desde acá.';
}
