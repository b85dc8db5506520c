/*
 * Lists the customers worth writing to, for a pet's dose that is coming up or for food that is
 * running out, and opens the message for the chosen row. Both lists take their time window from
 * useDias: the days go into the query, and its recorte then narrows the rows that came back. The
 * chosen row is kept in state, and the dialog is on screen for as long as there is one.
 */
import { NativeSelect } from '@mantine/core';
import { IconBone, IconVaccine } from '@tabler/icons-react';
import { useState } from 'react';
import type { Recompra } from '#servidor/lib/oficios/mascotas/recompra.ts';
import type { Recordatorio } from '#servidor/lib/oficios/mascotas/recordatorios.ts';
import { columnaDeAviso, Destinatario } from '@/clientes/envios.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';
import { useRecorte } from '@/nucleo/componentes/vistas.ts';
import { enumerar, formatearFecha, nombreAmable } from '@/nucleo/formato.ts';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { AvisarDosis } from './dosis.tsx';
import type { PropsVista } from './Pantalla.tsx';

/** Whom to write to: a dose is due, or the food runs out. */

export function DosisProximas({ vistas, abrir }: PropsVista) {
  // The first number is the window that the list starts with; the rest are the other choices in
  // the field.
  const { dias, campoDias, recorte } = useDias<Recordatorio>(7, 15, 30, 60);
  const consulta = useConsulta<Recordatorio[]>('/mascotas/recordatorios', { dias }, { conservar: true });
  // Set by F4 or by the notice column, and cleared on closing. Enter goes elsewhere: it opens the
  // pet with this dose's id, so that its card can put that dose first.
  const [elegida, elegir] = useState<Recordatorio>();
  return (
    <>
      <Lista
        nombre="Dosis que tocan"
        conFoco
        consulta={consulta}
        filas={recorte.recortar(consulta.data)}
        recorte={recorte}
        clave={(d) => d.id}
        alAbrir={(d) => abrir({ id: d.mascotaId, clienteId: d.clienteId, dosisId: d.id })}
        teclas={{ F4: elegir }}
        pie={
          <span>
            <Tecla leida>Enter</Tecla> Ver la mascota y anotar la dosis · <Tecla leida>F4</Tecla> Avisarle
          </span>
        }
        barra={
          <>
            {campoDias}
            {vistas}
          </>
        }
        columnas={[
          { titulo: 'Mascota', celda: (d) => <Doble detalle={d.nombre}>{d.mascota}</Doble> },
          { titulo: 'Es de', celda: (d) => <Destinatario nombre={d.cliente} telefono={d.telefono} /> },
          { titulo: 'Le toca el', ancho: 8, celda: (d) => <Plazo dia={d.proxima} /> },
          columnaDeAviso<Recordatorio>((d) => d.avisado, elegir),
        ]}
        vacio={
          <Vacio
            icono={IconVaccine}
            titulo={`A nadie le toca una dosis en ${dias} días`}
            texto="Las vacunas y los antiparasitarios se anotan en la ficha de cada mascota."
          />
        }
      />
      {elegida && <AvisarDosis dosis={elegida} alCerrar={() => elegir(undefined)} />}
    </>
  );
}

/**
 * Unlike the dose list, Enter and F4 do the same here: there is no pet to open, since a row is a
 * customer with a product and may name several pets or none.
 */
export function Recompras({ vistas }: PropsVista) {
  const { comercio } = useSesion();
  const { dias, campoDias, recorte } = useDias<Recompra>(7, 15, 30);
  const consulta = useConsulta<Recompra[]>('/mascotas/recompras', { dias }, { conservar: true });
  const [elegida, elegir] = useState<Recompra>();
  // A row has no id of its own: the customer and the product together identify it, here as in the
  // list's key. It is called from alMandar, so opening the dialog and closing it leaves the row
  // unmarked.
  const marcar = useAccion((api, { clienteId, productoId }: Recompra) =>
    api.post('/mascotas/recompras/avisado', { clienteId, productoId }),
  );
  return (
    <>
      <Lista
        nombre="Alimento que se termina"
        conFoco
        consulta={consulta}
        filas={recorte.recortar(consulta.data)}
        recorte={recorte}
        clave={(r) => `${r.clienteId} ${r.productoId}`}
        alAbrir={elegir}
        teclas={{ F4: elegir }}
        pie={
          <span>
            <Tecla leida>Enter</Tecla> Avisarle
          </span>
        }
        barra={
          <>
            {campoDias}
            {vistas}
          </>
        }
        columnas={[
          {
            titulo: 'Cliente',
            // Joining no names gives an empty string, so a customer without pets on record shows
            // the phone instead.
            celda: (r) => <Doble detalle={r.mascotas.join(', ') || r.telefono}>{r.cliente}</Doble>,
          },
          {
            titulo: 'Alimento',
            // Without a known interval the line ends at the date of the last purchase; with
            // cadaDias at 30 it goes on with "· cada 30 días".
            celda: ({ producto, ultimaCompra, cadaDias }) => (
              <Doble
                detalle={`Llevó el ${formatearFecha(ultimaCompra)}${cadaDias ? ` · cada ${cadaDias} días` : ''}`}
              >
                {producto}
              </Doble>
            ),
          },
          { titulo: 'Se termina', ancho: 8, celda: (r) => <Plazo dia={r.seTermina} /> },
          columnaDeAviso<Recompra>((r) => r.avisado, elegir),
        ]}
        vacio={
          <Vacio
            icono={IconBone}
            titulo={`A nadie se le termina el alimento en ${dias} días`}
            texto="Elegí al cliente cuando le vendés una bolsa, y calculamos cuándo va a necesitar otra. Cuentan las categorías que dicen «alimento»."
          />
        }
      />
      {elegida && (
        <Mandar
          titulo={`Avisarle a ${elegida.cliente}`}
          telefono={elegida.telefono}
          mensaje={mensajeDe(elegida, comercio.nombre)}
          alMandar={() => marcar.hacer(elegida)}
          alCerrar={() => elegir(undefined)}
        />
      )}
    </>
  );
}

function mensajeDe({ cliente, producto, mascotas }: Recompra, comercio: string): string {
  // Brings its own leading space, so that with no pets the sentence closes up as "queda poco del
  // alimento: ..." without a gap.
  const deQuien = mascotas.length > 0 ? ` de ${enumerar(mascotas.map(nombreAmable))}` : '';
  return redactar([
    `¡Hola, ${nombreAmable(cliente)}! Te escribimos de ${comercio}.`,
    `Calculamos que queda poco del alimento${deQuien}: ${producto}.`,
    '¿Te separamos una bolsa?',
  ]);
}

/** How far ahead a list looks, and the field that says so. */
function useDias<Aviso extends { avisado: string | null }>(primero: number, ...otros: number[]) {
  // Keeps the days picked in the field even while the preset overrides them, so that they are back
  // once the preset is taken off.
  const [dias, setDias] = useState(primero);
  // The preset filters by avisado alone; the 3 days in its title come from the value returned
  // below, which limits the query.
  const recorte = useRecorte<Aviso>({ sinAvisar: ['Sin avisar, en 3 días', (a) => !a.avisado] }, dias);
  // Hidden while the preset is on, because the window is then fixed and the field would show a
  // number that isn't in use.
  const campoDias = !recorte.titulo && (
    <NativeSelect
      aria-label="Hasta cuándo"
      flex="1 1 14rem"
      maw="38rem"
      data={[primero, ...otros].map((n) => ({ value: String(n), label: `Hasta dentro de ${n} días` }))}
      value={dias}
      onChange={(evento) => setDias(Number(evento.currentTarget.value))}
    />
  );
  // This 3 and the one in the preset's title must change together. With 30 picked and the preset
  // on, the query asks for 3 days and the rows already notified are dropped; the empty list's text
  // says 3 too.
  return { dias: recorte.titulo ? 3 : dias, campoDias, recorte };
}
