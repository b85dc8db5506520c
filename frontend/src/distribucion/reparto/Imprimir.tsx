/*
 * Previews and prints one of the papers of a route sheet. Stops that cannot go out are first set
 * apart and named in a notice, and each paper is then made from the remaining ones. The chosen
 * kind decides which builder runs and which query, if any, must answer before there is something
 * to show.
 */
import { Alert } from '@mantine/core';
import { useState } from 'react';
import type { ParaArmar } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import type { HojaDeRuta } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { papelDeArmado } from '@/distribucion/pedidos/ParaArmar.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useMembrete } from '@/nucleo/comercio.ts';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { datosDelViaje, papelDeHoja, papelDeParadas, papelDeRendicion } from './papel.tsx';
import { noPuedeSalir } from './textos.ts';

type Cual = 'hoja' | 'carga' | 'paradas' | 'rendicion';

/** The papers of a trip; it opens on the one that the moment calls for. */
export function Imprimir({ hoja: entera, alCerrar }: { hoja: HojaDeRuta; alCerrar(): void }) {
  // The full sheet is used for this test, and the reduced copy comes after it. Only the list is
  // replaced there; the other fields still describe the whole sheet.
  const trabadas = entera.lista.filter((p) => noPuedeSalir(entera, p));
  const hoja = { ...entera, lista: entera.lista.filter((p) => !trabadas.includes(p)) };
  // Once any stop is settled the settlement opens first. That same condition makes it an option,
  // so the initial choice is always on offer.
  const [cual, setCual] = useState<Cual>(hoja.rendidas > 0 ? 'rendicion' : 'hoja');
  const membrete = useMembrete();
  // The path is null unless the loading list is chosen. The ids come from the reduced list, so
  // blocked orders stay out of the load too.
  const carga = useConsulta<ParaArmar[]>(cual === 'carga' ? '/pedidos/armado' : null, {
    ids: hoja.lista.map((p) => p.pedidoId),
  });
  // The entries are functions so that just the chosen one runs. The loading list and the stop
  // papers give nothing until their query has data, and the panel then shows the state of that
  // query in place of the preview.
  const papel = {
    hoja: () => papelDeHoja(hoja),
    carga: () =>
      carga.data &&
      papelDeArmado(
        `Carga de la hoja N.º ${hoja.numero}`,
        datosDelViaje(hoja),
        carga.data,
        false,
        hoja.fecha,
      ),
    paradas: () => membrete.data && papelDeParadas(membrete.data, hoja),
    rendicion: () => papelDeRendicion(hoja),
  }[cual]();
  return (
    <Panel
      titulo={`Papeles de la hoja N.º ${hoja.numero}`}
      ancho={50}
      alCerrar={alCerrar}
      pie={<SacarPapel principal papel={papel} />}
    >
      {trabadas.length > 0 && (
        <Alert color="orange" p="xs" role="note">
          Estos papeles dejan afuera lo que no puede salir:{' '}
          {trabadas.map((p) => `el pedido N.º ${p.pedidoNumero}`).join(', ')}.
        </Alert>
      )}
      <Eleccion<Cual>
        titulo="Qué se imprime"
        valor={cual}
        alCambiar={setCual}
        opciones={[
          { valor: 'hoja', titulo: 'Hoja de ruta' },
          { valor: 'carga', titulo: 'Lista de carga' },
          { valor: 'paradas', titulo: 'El papel de cada parada' },
          ...(hoja.rendidas > 0 ? [{ valor: 'rendicion', titulo: 'Rendición' } as const] : []),
        ]}
      />
      {papel ? <VistaPrevia papel={papel} /> : <SinDatos consulta={cual === 'carga' ? carga : membrete} />}
    </Panel>
  );
}
