/*
 * Draws the table of linked phones for the panels that hold one, whatever the kind of phone. The
 * caller brings the query, the empty text and the unlinking; the rows are read from the query
 * here. When the service can't be reached the status column goes away and the last column shows
 * when the link was made, since the rest can't be known.
 */
import { IconDeviceMobile, IconUnlink } from '@tabler/icons-react';
import type { TelefonoVisto } from '#servidor/lib/nucleo/telefonos/servicio.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { BotonIcono, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { cuando } from '@/nucleo/formato.ts';

interface Props<Telefono> {
  consulta: Consulta<{ vinculos: Telefono[]; sinConexion: boolean }>;
  conFoco: boolean;
  /** Shown while there is none. */
  paraQue: string;
  /** What matters more of a phone than how its link stands. */
  detalle?(telefono: Telefono): string | false;
  /**
   * Reached from the button of a row and from the Delete key alike, so any confirmation belongs in
   * what the caller passes.
   */
  desvincular(telefono: Telefono): unknown;
}

/** Linked phones of any kind. Without the service, only what this PC knows of them. */
export function ListaCelulares<Telefono extends TelefonoVisto>(props: Props<Telefono>) {
  const { consulta, conFoco, paraQue, detalle, desvincular } = props;
  // Before the first answer `sinConexion` is undefined, which counts as connected: the status
  // column is there from the start.
  const { vinculos, sinConexion } = consulta.data ?? {};
  return (
    <Lista
      nombre="Celulares"
      conFoco={conFoco}
      consulta={consulta}
      filas={vinculos}
      altoMaximo={26}
      clave={(t) => t.id}
      columnas={[
        { titulo: 'De quién', celda: (t) => <Doble detalle={t.nombre}>{t.persona}</Doble> },
        !sinConexion && { titulo: 'Estado', ancho: 7.5, celda: (t) => <Insignia estado={estadoDe(t)} /> },
        {
          titulo: sinConexion ? 'Vinculado' : 'Último uso',
          ancho: 13,
          // The caller's detail wins over what the link lacks. With 3 things pending a phone shows
          // those; with 0 the caller gives `false`, and `queFalta` speaks. A phone that was never
          // used leaves the upper line empty.
          celda: (t) =>
            sinConexion ? (
              cuando(t.creado)
            ) : (
              <Doble detalle={detalle?.(t) || queFalta(t)}>{t.ultimoUso && cuando(t.ultimoUso)}</Doble>
            ),
        },
        {
          titulo: '',
          ancho: 3.25,
          // Kept out of the Tab order, as Delete does the same from the keyboard.
          celda: (t) => (
            <BotonIcono
              icono={IconUnlink}
              titulo="Desvincular"
              tabIndex={-1}
              onClick={() => desvincular(t)}
            />
          ),
        },
      ]}
      teclas={{ Delete: desvincular }}
      pie={
        Boolean(vinculos?.length) && (
          <span>
            <Tecla leida>Delete</Tecla> Desvincular
          </span>
        )
      }
      vacio={<Vacio icono={IconDeviceMobile} titulo="Todavía no hay celulares vinculados" texto={paraQue} />}
    />
  );
}

/**
 * Blocked is looked at first, so a phone that is both linked and blocked reads "Bloqueado".
 */
const estadoDe = ({ bloqueado, vinculado }: TelefonoVisto) =>
  bloqueado ? 'Bloqueado' : vinculado ? 'Vinculado' : 'Sin abrir';

/**
 * Follows the same order as `estadoDe`, so that the two columns agree.
 */
function queFalta({ bloqueado, vinculado, creado }: TelefonoVisto): string | undefined {
  if (bloqueado) return 'Erró el PIN: vinculalo de nuevo';
  // A linked phone lacks nothing. One that is still unopened shows when its link was made.
  return vinculado ? undefined : `Enlace hecho: ${cuando(creado)}`;
}
