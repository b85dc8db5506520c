/*
 * Asks the person what a count leaves open, then posts the answers so that the stock gets
 * corrected. The count comes in as a prop and the other counts are fetched; until that request
 * settles nothing is drawn. Movements in doubt are grouped by reason and direction, with one Duda
 * for each group, and each closed count gets an Eleccion of its own. The answers stay in local
 * state until the action waits for the queue of passes, flattens them into a single request and,
 * once done, empties the rejected passes and closes the dialog.
 */
import { Checkbox } from '@mantine/core';
import { useEffect, useState } from 'react';
import type { aplicarRecuento } from '#servidor/lib/catalogo/recuentos/aplicar.ts';
import type { DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import type { OtrosRecuentos } from '#servidor/lib/catalogo/recuentos/otros.ts';
import { formatearNumero, segunCuantos } from '#shared/formato.ts';
import { concuerda, diferenciaDe, quizasYaEstaba } from '#shared/recuentos.ts';
import { agruparPor } from '#shared/tablas.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { refrescar, useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { cuando, diaDelMes, enumerarAlgunas, formatearCantidad } from '@/nucleo/formato.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { colaDe } from './cola.ts';

export function Aplicar({ recuento, alCerrar }: { recuento: DetalleRecuento; alCerrar(): void }) {
  const { id, items, contados, diferencias, sinContar } = recuento;
  const otros = useConsulta<OtrosRecuentos>(`/recuentos/${id}/otros`);
  useAntesDeMandar(otros.isLoading, { trae: true });
  // Ids of the closed counts that looked at another place, whose amounts are to be added. One that
  // isn't in here goes as the same goods, which is also what a question left untouched means.
  const [enOtroLugar, setEnOtroLugar] = useState<readonly number[]>([]);
  const cola = colaDe(id);
  const rechazadas = useCelda(cola.rechazadas).length;
  const [sinContarEnCero, setSinContarEnCero] = useState(false);
  // A whole delivery came at once, and of some of it a part may be missing.
  const dudas = new Map(
    [...agruparPor(items.filter(concuerda), (i) => `${i.porque} ${Math.sign(i.dudoso ?? 0)}`)].filter(
      ([, suyos]) => suyos.some(quizasYaEstaba),
    ),
  );
  // Answers under the same key as `dudas`. A group without one reads as false, on screen and in
  // the request alike: the goods moved after the count.
  const [yaEstaban, setYaEstaban] = useState<Readonly<Record<string, boolean>>>({});
  // People went on selling and receiving since this was read.
  useEffect(() => void refrescar(), []);
  const aplicar = useAccion(
    async (api) => {
      // Passes still on their way have to arrive first, or the correction would be worked out
      // without them.
      await cola.terminada();
      // The answer to a group is repeated for each of its articles: groups of 3 and 2 items send
      // five entries. Each carries the `dudoso` that the person had on screen when answering.
      return api.post<ReturnType<typeof aplicarRecuento>>(`/recuentos/${id}/aplicar`, {
        sinContarEnCero,
        conMovido: true,
        enOtroLugar,
        dudas: [...dudas].flatMap(([cual, suyos]) =>
          suyos.map(({ varianteId, dudoso }) => ({ varianteId, dudoso, yaEstaba: yaEstaban[cual] === true })),
        ),
      });
    },
    {
      aviso: ({ ajustados }) =>
        ajustados === 0 ? 'Todo coincidía' : `Se corrigió el stock de ${cuantosProductos(ajustados)}`,
      deshacer: true,
      enFormulario: true,
      alTerminar() {
        cola.rechazadas.poner([]);
        alCerrar();
      },
    },
  );
  // This return has to stay below the hooks, because React needs the same ones called on every
  // draw. If the request failed there is no data, both lists are empty and the dialog opens
  // without those questions.
  if (otros.isLoading) return null;
  const { abiertos = [], cerrados = [] } = otros.data ?? {};
  // Taken off the matching ones, as they had no stock to match: 40 counted with 6 differences and
  // 3 that start leave 31. The subtraction needs `diferencias` not to include them.
  const empiezan = items.filter((i) => i.empieza && i.contado !== null).length;
  // Only shortages are counted here, and the surpluses are what remains: 6 differences with 4
  // below zero show 2 over.
  const conFaltante = items.filter((i) => diferenciaDe(i) < 0).length;
  return (
    <Dialogo
      titulo="Corregir el stock"
      subtitulo="El stock queda con lo que contaste, menos lo que se vendió después."
      ancho={dudas.size + cerrados.length > 0 ? 36 : 28}
      alCerrar={alCerrar}
      enviar={{ texto: 'Corregir', peligro: sinContarEnCero, ...aplicar }}
    >
      <div>
        <Dato titulo="Coinciden">{formatearNumero(contados - diferencias - empiezan)}</Dato>
        <Dato titulo="Empiezan a llevar stock">{empiezan > 0 && formatearNumero(empiezan)}</Dato>
        <Dato titulo="Con faltante">{formatearNumero(conFaltante)}</Dato>
        <Dato titulo="Con sobrante">{formatearNumero(diferencias - conFaltante)}</Dato>
        <Dato titulo="Sin contar">{formatearNumero(sinContar)}</Dato>
        <Dato titulo="Pasadas que no entraron">{rechazadas > 0 && rechazadas}</Dato>
      </div>
      {[...dudas].map(([cual, suyos]) => (
        <Duda
          key={cual}
          items={suyos}
          yaEstaban={yaEstaban[cual] === true}
          alDecir={(dicho) => setYaEstaban({ ...yaEstaban, [cual]: dicho })}
        />
      ))}
      {cerrados.map(({ id: otro, nombre, cerrado, tambien }) => (
        <Eleccion
          key={otro}
          ofrece
          titulo={`«${nombre}» (${cuando(cerrado)}) también contó ${enumerarAlgunas(tambien)}`}
          opciones={[
            { valor: false, titulo: 'Es lo mismo', detalle: 'Vale lo último que se contó' },
            { valor: true, titulo: 'Estaba en otro lugar', detalle: 'Se suma a lo que contaste' },
          ]}
          valor={enOtroLugar.includes(otro)}
          alCambiar={(aparte) =>
            setEnOtroLugar([...enOtroLugar.filter((cual) => cual !== otro), ...(aparte ? [otro] : [])])
          }
        />
      ))}
      {sinContar > 0 && (
        <Checkbox
          label="Dejar en 0 lo que no conté"
          description={[
            'Marcalo sólo si recorriste todo y eso no apareció. Lo que entró mientras contabas y lo que tiene otro control abierto quedan.',
            ...abiertos.map(loQueTiene),
          ].join(' ')}
          checked={sinContarEnCero}
          onChange={(evento) => setSinContarEnCero(evento.currentTarget.checked)}
        />
      )}
    </Dialogo>
  );
}

/**
 * Goes after the checkbox's description, because what another open count holds isn't set to 0.
 */
const loQueTiene = ({ nombre, creado, contados }: OtrosRecuentos['abiertos'][number]) =>
  `${nombre}, abierto el ${diaDelMes(creado)}, tiene ${cuantosProductos(contados)} ${segunCuantos(contados, 'contado')}.`;

interface PropsDuda {
  /**
   * A whole group, so never empty: its items share the reason in the title and the sign of
   * `dudoso`.
   */
  items: readonly ItemRecuento[];
  yaEstaban: boolean;
  alDecir(yaEstaban: boolean): void;
}

/** Only whoever counted knows whether a delivery that was typed afterwards stood on the shelf by then. */
function Duda({ items, yaEstaban, alDecir }: PropsDuda) {
  // One item above zero speaks for the group, since the grouping by sign keeps arrivals and
  // departures apart.
  const entraron = items.some((i) => Number(i.dudoso) > 0);
  // The sign is dropped because the options already tell the direction: a `dudoso` of -3 reads as
  // 3 that left.
  const cuales = items.map((i) => `${i.nombre} (${formatearCantidad(Math.abs(i.dudoso ?? 0), i.unidad)})`);
  return (
    <Eleccion
      ofrece
      titulo={`Después de que contaste se anotó «${items[0]?.porque}»: ${enumerarAlgunas(cuales)}`}
      opciones={[
        {
          valor: false,
          titulo: entraron ? 'Llegaron después' : 'Salieron después',
          detalle: entraron ? 'Se suman a lo que contaste' : 'Se restan de lo que contaste',
        },
        {
          valor: true,
          titulo: entraron ? 'Ya estaban cuando conté' : 'Ya faltaban cuando conté',
          detalle: 'Hay lo que contaste',
        },
      ]}
      valor={yaEstaban}
      alCambiar={alDecir}
    />
  );
}
