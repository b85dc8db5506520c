/*
 * Lists the closed shifts of a period, one by one or added up by person, with the sums that were
 * missing and left over. The filters live in a cell outside the component and become the
 * parameters of one query, which the export shares. One answer feeds both lists, so changing
 * between them asks the service for nothing.
 */
import { Checkbox } from '@mantine/core';
import { IconHistory } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { HistorialCajas } from '#servidor/lib/caja/historialCajas.ts';
import { formatearDinero, inicioDiaLocal } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { finDelDia, formatearCuantos } from '@/nucleo/formato.ts';
import { columnasDeCierres } from './columnas.tsx';
import { Diferencia } from './Resumen.tsx';

/** The service gives no more. */
const MAXIMO = 400;

/** Outlives a look into one of the shifts. */
const elegido = celda<{ periodo: Periodo; soloDiferencias: boolean }>({
  periodo: 'siempre',
  soloDiferencias: false,
});

/**
 * The rows arrive already added up by the service. The list uses `usuario` as its key, so each
 * person must come only once.
 */
const POR_PERSONA: readonly Columna<HistorialCajas['porPersona'][number]>[] = [
  { titulo: 'Cerró', celda: (p) => <b>{p.usuario}</b> },
  { titulo: 'Cierres', ancho: 6, numero: true, celda: (p) => p.cierres },
  { titulo: 'Con diferencia', ancho: 8, numero: true, celda: (p) => p.conDiferencia },
  {
    titulo: 'Diferencia total',
    ancho: 12,
    numero: true,
    celda: (p) => <Diferencia centavos={p.diferenciaCentavos} />,
  },
];

export function Historial() {
  const [, ir] = useLocation();
  // Kept in the component, unlike the filters: coming back from a shift starts again with the
  // single closings.
  const [porPersona, setPorPersona] = useState(false);
  // The cell holds the two filters as one value, so each control below must repeat the one that it
  // doesn't change, or it would be lost.
  const { periodo, soloDiferencias } = useCelda(elegido);
  // A missing bound stays missing, as `&&` passes it on untouched, and the period is then open on
  // that side. The last day goes through `finDelDia` so that it counts in full.
  const { desde, hasta } = diasDe(periodo);
  // As instants: a bare day would be taken in UTC, and a shift opened at 22:00 would fall on the next one.
  const parametros = {
    desde: desde && inicioDiaLocal(desde),
    hasta: hasta && finDelDia(hasta),
    soloDiferencias,
  };
  const consulta = useConsulta<HistorialCajas>('/caja/historial', parametros, { conservar: true });
  // Undefined until there is an answer. The footer is left out meanwhile, and the lists receive no
  // rows rather than an empty set.
  const { data } = consulta;

  // What both lists share. `filtro` is text because `parametros` is a new object on each render,
  // while equal filters give equal text. In the footer 37 rows are counted as 37, but 400 reads as
  // the last 400, since more may exist beyond the limit. The missing and left-over sums come from
  // the service and aren't added up from the rows.
  const comun = {
    consulta,
    filtro: JSON.stringify(parametros),
    barra: (
      <>
        <Filtros
          nombre="Mostrar"
          valor={porPersona}
          alCambiar={setPorPersona}
          opciones={[
            { valor: false, titulo: 'Cada cierre' },
            { valor: true, titulo: 'Por persona' },
          ]}
        />
        <Checkbox
          label="Sólo con diferencia"
          checked={soloDiferencias}
          onChange={({ currentTarget }) => elegido.poner({ periodo, soloDiferencias: currentTarget.checked })}
        />
        <CampoPeriodo valor={periodo} alCambiar={(periodo) => elegido.poner({ periodo, soloDiferencias })} />
      </>
    ),
    mas: <Exportar camino="/caja/historial/exportar" parametros={parametros} />,
    pie: data && (
      <>
        <span>
          {data.cajas.length < MAXIMO
            ? formatearCuantos(data.cajas.length, 'cierre')
            : `Los últimos ${MAXIMO} cierres`}
        </span>
        <b>
          Faltaron {formatearDinero(data.faltanteCentavos)} · Sobraron{' '}
          {formatearDinero(data.sobranteCentavos)}
        </b>
      </>
    ),
    vacio: (
      <Vacio
        icono={IconHistory}
        titulo={soloDiferencias ? 'Ningún cierre tuvo diferencia' : 'No hay cajas cerradas'}
        texto={
          periodo === 'siempre'
            ? 'Cada caja que se cierra queda acá, con su diferencia.'
            : 'Probá con otros días.'
        }
      />
    ),
  };
  // The columns are asked for with `false`, so this list isn't drawn as blind whatever the
  // setting, unlike the last closings on the till's own page. Only the list of single closings
  // opens a row, as a person's line stands for several shifts.
  return (
    <Pagina titulo="Historial de cajas" volver="/caja">
      {porPersona ? (
        <Lista
          {...comun}
          nombre="Cierres por persona"
          filas={data?.porPersona}
          columnas={POR_PERSONA}
          clave={(p) => p.usuario}
        />
      ) : (
        <Lista
          {...comun}
          conFoco
          nombre="Cajas cerradas"
          filas={data?.cajas}
          columnas={columnasDeCierres(false)}
          clave={(c) => c.id}
          alAbrir={(c) => ir(`/caja/historial/${c.id}`)}
        />
      )}
    </Pagina>
  );
}
