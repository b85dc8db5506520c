/*
 * Lists the paperwork of all operations and opens the one named in the address in a panel over the
 * list. The server decides between pending and finished ones, while the shortcuts for deadlines
 * and the text search narrow down the rows already received. Opening a row or closing the panel
 * just changes the address, and the panel follows from it.
 */
import { IconFileCertificate } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Tramite } from '#servidor/lib/rodados/tramites.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { LIMITE } from '#shared/rodados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { Cuantas, conDominio, EnRojo, NoEncontramos } from '@/rodados/comun.tsx';
import { FichaTramite } from './FichaTramite.tsx';
import { diasUsados, NOMBRE_TIPO, pasosDe, sinFeriados, Urgencia } from './plazo.tsx';

/**
 * The two groups don't overlap: something overdue is left out of "por vencer" even if its warning
 * is still on. Paperwork without a deadline falls in neither.
 */
const RECORTES: Recortes<Tramite> = {
  vencidos: ['Sólo fuera de plazo', ({ plazo }) => plazo?.vencido === true],
  porVencer: ['Sólo por vencer', ({ plazo }) => plazo?.aviso === true && !plazo.vencido],
};

/** The address names a paperwork by its operation. */
export default function Tramites() {
  const [, ir] = useLocation();
  // Holds the id as text while the address has one, hence the conversion to a number further down.
  const [, abierto] = useRoute<{ operacionId: string }>('/tramites/:operacionId');
  const [todos, setTodos] = useState(false);
  const [q, setQ] = useState('');
  const consulta = useConsulta<Tramite[]>('/tramites', { todos }, { cada: 60_000 });
  const recorte = useRecorte(RECORTES, `${todos} ${q}`);
  // The shortcut is applied first and the search afterwards, on what is left. Until the data
  // arrives there may be no rows at all, so the result can be undefined and the count in the
  // footer falls back to 0.
  const filas = recorte
    .recortar(consulta.data)
    ?.filter((t) => coincide(q, t.operacionNumero, t.comprador, conDominio(t), t.dominio, t.gestor));
  // The footer warns of a cut list when the answer has exactly LIMITE.tramites rows, measured
  // before filtering, because the search can't find what wasn't received. The panel's key is the
  // operation, so going from one to another starts it afresh and doesn't carry unsaved changes
  // over.
  return (
    <Pagina titulo="Trámites">
      <Lista
        nombre="Trámites"
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${todos} ${q}`}
        clave={(t) => t.id}
        columnas={COLUMNAS}
        alAbrir={(t) => ir(`/tramites/${t.operacionId}`)}
        barra={
          <>
            <Buscador valor={q} alCambiar={setQ} ayuda="Comprador, unidad, dominio o gestor" />
            <Filtros
              nombre="Mostrar"
              valor={todos}
              alCambiar={setTodos}
              opciones={[
                { valor: false, titulo: 'Pendientes' },
                { valor: true, titulo: 'Con los terminados' },
              ]}
            />
          </>
        }
        pie={
          <Cuantas
            cuantas={filas?.length ?? 0}
            nombres={['trámite', 'trámites']}
            cortadaEn={consulta.data?.length === LIMITE.tramites && LIMITE.tramites}
          />
        }
        vacio={
          q ? (
            <NoEncontramos buscado={q} />
          ) : (
            <Vacio
              icono={IconFileCertificate}
              titulo={todos ? 'Todavía no hay trámites' : 'No hay trámites pendientes'}
              texto="Cada uno se empieza desde su operación, con «Empezar el trámite»."
            />
          )
        }
      />
      {abierto && (
        <FichaTramite
          key={abierto.operacionId}
          operacionId={Number(abierto.operacionId)}
          alCerrar={() => ir('/tramites')}
        />
      )}
    </Pagina>
  );
}

/**
 * Declared after the component that uses it, which works because it is read on rendering, once the
 * module has loaded.
 */
const COLUMNAS: Columna<Tramite>[] = [
  { titulo: 'Op.', ancho: 4, celda: (t) => t.operacionNumero },
  { titulo: 'Comprador', celda: (t) => <Doble detalle={conDominio(t)}>{t.comprador}</Doble> },
  {
    titulo: 'Próximo paso',
    minimo: 11,
    // The next step is the first one without a date, in the order of pasosDe. If the first and
    // third are dated, it names the second. Finished paperwork says "Ninguno" even if some step
    // was left undated.
    celda: (t) => (
      <Doble detalle={juntar(NOMBRE_TIPO[t.tipo], t.prenda && 'con prenda', t.gestor)}>
        {(!t.terminado && pasosDe(t).find(({ id }) => !t.pasos[id])?.nombre) || 'Ninguno'}
      </Doble>
    ),
  },
  {
    titulo: 'Plazo',
    ancho: 12,
    // Once finished, the deadline no longer matters and the cell stays empty.
    celda: ({ plazo, terminado }) =>
      plazo &&
      !terminado && (
        <Doble detalle={diasUsados(plazo)}>
          <EnRojo si={plazo.vencido}>{formatearDia(plazo.vence)}</EnRojo>
          {sinFeriados(plazo) && ' (estimado)'}
        </Doble>
      ),
  },
  { titulo: 'Estado', ancho: 8.5, celda: (t) => <Urgencia {...t} /> },
];
