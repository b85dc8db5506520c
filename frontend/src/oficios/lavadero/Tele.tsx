/*
 * Fills the window with the wash queue, one column per stage, for people to read from a distance.
 * The queue is requested again every 5 seconds and split by stage on each render. The more cars a
 * stage holds, the smaller its text, and each column works out its own size. Leaving the screen
 * also leaves full screen.
 */
import { Group, Text } from '@mantine/core';
import { IconDeviceTvOff } from '@tabler/icons-react';
import { useEffect } from 'react';
import { useLocation } from 'wouter';
import type { AutoEnTele } from '#servidor/lib/oficios/lavadero/fila.ts';
import { ETAPAS } from '#shared/lavadero.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Tele.module.css';
import { NOMBRE_ETAPA } from './textos.ts';

/** Up to this many in a column they keep their size; with more they shrink, so that all of them show. */
const ENTRAN = 5;

// A window that can't, or that was asked without a key press, stays as it is.
const aPantallaCompleta = () => document.documentElement.requestFullscreen().catch(() => {});

/** The queue for the waiting room, over the whole window. */
export function Tele() {
  const { comercio } = useSesion();
  const [, ir] = useLocation();
  // A null fila means that the list is switched off, and shows the notice; an empty array still
  // draws the columns, with no cars in them.
  const consulta = useConsulta<{ fila: AutoEnTele[] | null }>('/lavadero/tele', {}, { cada: 5000 });
  // The work is in the cleanup, so it runs when the screen goes away, whichever way it was left.
  // The check comes first because exitFullscreen rejects when nothing is in full screen.
  useEffect(() => () => void (document.fullscreenElement && document.exitFullscreen()), []);
  return (
    <div className={clases.tele}>
      <Group component="header" gap="xs">
        <h1>{comercio.nombre}</h1>
        {consulta.isRefetchError && <Text c="red">Sin conexión: la lista puede estar vieja.</Text>}
        <Boton size="xs" variant="subtle" color="gray" tecla="F" onClick={aPantallaCompleta}>
          Pantalla completa
        </Boton>
        <Boton size="xs" variant="subtle" color="gray" tecla="Escape" onClick={() => ir('/lavadero')}>
          Salir
        </Boton>
      </Group>
      <Cargado consulta={consulta}>
        {({ fila }) =>
          fila ? (
            <Columnas fila={fila} />
          ) : (
            <Vacio
              icono={IconDeviceTvOff}
              titulo="La lista para la tele está apagada"
              texto="Se prende en Configuración, en Lavadero."
            />
          )
        }
      </Cargado>
    </div>
  );
}

function Columnas({ fila }: { fila: readonly AutoEnTele[] }) {
  return (
    <div className={clases.columnas}>
      {ETAPAS.map((etapa) => {
        const autos = fila.filter((auto) => auto.etapa === etapa);
        // Two cars side by side from the 11th on; up to 10 they stay in a single file.
        const porFila = autos.length > 2 * ENTRAN ? 2 : 1;
        // The tighter of two limits wins: the width left to each car, and the height shared by the
        // rows. 8 cars give min(1, 5/8) = 0.625; 11 go in 2 across and 6 down, min(1/2, 5/6) =
        // 0.5; 24 give 5/12, about 0.42. With none, 5/0 is Infinity and the scale stays 1.
        const escala = Math.min(1 / porFila, ENTRAN / Math.ceil(autos.length / porFila));
        return (
          <section key={etapa} data-etapa={etapa}>
            <h2>{NOMBRE_ETAPA[etapa]}</h2>
            <ul
              style={{ fontSize: `${escala}em`, gridTemplateColumns: `repeat(${porFila}, minmax(0, 1fr))` }}
            >
              {autos.map(({ patente, vehiculo }) => (
                <li key={patente}>
                  <b>{patente}</b>
                  <small>{vehiculo}</small>
                </li>
              ))}
            </ul>
          </section>
        );
      })}
    </div>
  );
}
