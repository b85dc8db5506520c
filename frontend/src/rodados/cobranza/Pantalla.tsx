/*
 * Draws the collections screen: a filter picks the view, three sums stand on top, and a plan opens
 * over whichever view is showing. A single board query feeds the sums, the counts on the filter
 * and the views of late instalments, this week's, notices and guarantees; plans and portfolio ask
 * for their own data. Opening a plan is a change of address: the views call `alAbrir`, the route
 * then matches, and the plan's record is mounted from the id in it.
 */
import { Text } from '@mantine/core';
import { IconCircleCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { CuotaACobrar, Cobranza as Tablero } from '#servidor/lib/rodados/financiacion/cobranza.ts';
import { formatearDia, juntar } from '#shared/formato.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import { type Consulta, useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useVista } from '@/nucleo/componentes/vistas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { Cuantas, diaONada, EnRojo, NoEncontramos } from '@/rodados/comun.tsx';
import { FichaPlan } from '@/rodados/plan/FichaPlan.tsx';
import { Avisos } from './Avisos.tsx';
import { Cartera } from './Cartera.tsx';
import { Garantias, Planes } from './Planes.tsx';
import { porMoneda } from './sumas.ts';

/**
 * The keys do more than name views: the first four are also the names of the board's lists, which
 * is how the filter counts them with `consulta.data?.[valor].length`. A renamed key has to be
 * renamed in the board too.
 */
const VISTAS = {
  atrasadas: 'Atrasadas',
  semana: 'Esta semana',
  avisos: 'Avisos',
  garantias: 'Garantías',
  planes: 'Planes',
  cartera: 'Cartera',
};

/**
 * The sums are left out in 'cartera', which brings figures of its own. `Cuotas` serves two views
 * and is keyed by the view, so passing from one to the other mounts it afresh and the search typed
 * in the first does not carry over.
 */
export default function Cobranza() {
  const [, ir] = useLocation();
  // The id comes from the address as text and is made a number for `FichaPlan`. It is also that
  // component's key, so going straight from one plan to another starts a new record instead of
  // keeping the state of the last.
  const [, abierto] = useRoute<{ id: string }>('/cobranza/:id');
  const [vista, setVista] = useVista(VISTAS, 'atrasadas');
  // Asked for whatever the view, because the filter shows its counts in all of them. Until it
  // answers the counts are undefined and the sums are not drawn.
  const consulta = useConsulta<Tablero>('/financiacion/cobranza', {}, { cada: 60_000 });
  const abrir = (planId: number) => ir(`/cobranza/${planId}`);
  return (
    <Pagina
      titulo="Cobranza"
      acciones={
        <Filtros
          nombre="Mostrar"
          valor={vista}
          alCambiar={setVista}
          opciones={[
            ...(['atrasadas', 'semana', 'avisos', 'garantias'] as const).map((valor) => ({
              valor,
              titulo: VISTAS[valor],
              cuantos: consulta.data?.[valor].length,
            })),
            ...(['planes', 'cartera'] as const).map((valor) => ({ valor, titulo: VISTAS[valor] })),
          ]}
        />
      }
    >
      {vista !== 'cartera' && consulta.data && <Cifras {...consulta.data} />}
      {(vista === 'atrasadas' || vista === 'semana') && (
        <Cuotas key={vista} cuales={vista} consulta={consulta} alAbrir={abrir} />
      )}
      {vista === 'avisos' && <Avisos consulta={consulta} alAbrir={abrir} />}
      {vista === 'garantias' && <Garantias consulta={consulta} alAbrir={abrir} />}
      {vista === 'planes' && <Planes alAbrir={abrir} />}
      {vista === 'cartera' && <Cartera />}
      {abierto && <FichaPlan key={abierto.id} id={Number(abierto.id)} alCerrar={() => ir('/cobranza')} />}
    </Pagina>
  );
}

/**
 * Works on the board's whole lists, so a search typed in `Cuotas` doesn't change these sums.
 */
function Cifras({ atrasadas, semana, cobradoMes }: Tablero) {
  // Adds balances without late charges, which the list also shows apart from the balance.
  const saldos = (cuotas: CuotaACobrar[]) => porMoneda(cuotas, (c) => c.saldoCentavos);
  // Payments are counted across currencies, unlike money: 4 in pesos and 1 in dollars give "(5)".
  const cobros = sumarPor(cobradoMes, (m) => m.cobros);
  // The check comes first because `porMoneda` answers "$ 0,00" when there is nothing to add, which
  // would read as a late charge of zero. With charges in both currencies the two sums are joined
  // by ' y '; with none, this is false and the detail is left out.
  const mora =
    cobradoMes.some((m) => m.moraCentavos > 0) && porMoneda(cobradoMes, (m) => m.moraCentavos).join(' y ');
  return (
    <Columnas minimo={11}>
      <Sumas titulo="Atrasado" sumas={saldos(atrasadas)} color={atrasadas.length > 0 ? 'red' : undefined} />
      <Sumas titulo="Vence esta semana" sumas={saldos(semana)} />
      <Sumas
        titulo={`Cobrado este mes (${cobros})`}
        sumas={porMoneda(cobradoMes, (m) => m.importeCentavos)}
        detalle={mora && `Con ${mora} de mora`}
      />
    </Columnas>
  );
}

/** Dollars stand under pesos, as large. */
function Sumas({
  sumas,
  ...cifra
}: {
  titulo: string;
  /**
   * Texts already formatted, one line each. The text is also the React key, so no two may be
   * equal; `porMoneda` gives at most one per currency.
   */
  sumas: string[];
  color?: string;
  /**
   * False stands for no detail, so that callers can pass the result of a `&&`.
   */
  detalle?: string | false;
}) {
  return (
    <Cifra {...cifra}>
      {sumas.map((suma) => (
        <Text key={suma} inherit>
          {suma}
        </Text>
      ))}
    </Cifra>
  );
}

/**
 * Its keys decide which views `Cuotas` accepts, through `keyof typeof` in the props. A view added
 * here must also exist in `VISTAS` and as a list of instalments in the board.
 */
const SIN_CUOTAS = {
  atrasadas: {
    titulo: 'Nadie está atrasado',
    texto: 'Los planes se arman desde cada operación, con «Financiar».',
  },
  semana: { titulo: 'Esta semana no vence ninguna cuota', texto: 'En «Cartera» ves lo que vence cada mes.' },
};

interface PropsCuotas {
  cuales: keyof typeof SIN_CUOTAS;
  consulta: Consulta<Tablero>;
  /**
   * Takes the plan's id, not the instalment's: rows are keyed by `cuotaId`, and several may lead
   * to the same plan.
   */
  alAbrir(planId: number): void;
}

/**
 * An empty list has two meanings, told apart by `q`: with a search typed nothing matched it, and
 * without one there is nothing due, which is shown as good news in green.
 */
function Cuotas({ cuales, consulta, alAbrir }: PropsCuotas) {
  const [q, setQ] = useState('');
  // The search runs here over rows already received, with no new request. While there is no data
  // the result stays undefined rather than an empty list, and the footer counts it as 0.
  const filas = consulta.data?.[cuales].filter((c) => coincide(q, c.cliente, c.unidad, c.operacionNumero));
  return (
    <Lista
      nombre={`Cuotas: ${VISTAS[cuales]}`}
      consulta={consulta}
      filas={filas}
      filtro={q}
      clave={(c) => c.cuotaId}
      alAbrir={(c) => alAbrir(c.planId)}
      barra={<Buscador valor={q} alCambiar={setQ} ayuda="Cliente, unidad o número de operación" />}
      columnas={[
        {
          titulo: 'Cliente',
          celda: (c) => <Doble detalle={juntar(c.unidad, c.telefono)}>{c.cliente}</Doble>,
        },
        { titulo: 'Cuota', ancho: 6.5, celda: (c) => `${c.numero} de ${c.de}` },
        {
          titulo: 'Vence',
          ancho: 8.5,
          // An instalment that is not late gives false as its detail, so the date stands alone;
          // with 3 days of delay a red line says how long ago it fell due.
          celda: (c) => (
            <Doble
              detalle={c.diasAtraso > 0 && <EnRojo si>Hace {formatearCuantos(c.diasAtraso, 'día')}</EnRojo>}
            >
              {formatearDia(c.vencimiento)}
            </Doble>
          ),
        },
        {
          titulo: 'Último aviso',
          ancho: 8,
          prescindible: true,
          // `diaONada` hands a missing date back as it came, and `??` turns that into the word.
          celda: (c) => diaONada(c.ultimoAviso) ?? 'Ninguno',
        },
        {
          titulo: 'Falta',
          ancho: 11.5,
          numero: true,
          // The late charge is not part of the amount in bold: with `saldoCentavos` 5000000 and
          // `moraCentavos` 120000 in pesos, the cell reads $ 50.000,00 and beneath it "+ $
          // 1.200,00 de mora".
          celda: (c) => (
            <Doble detalle={c.moraCentavos > 0 && `+ ${formatearMoneda(c.moraCentavos, c.moneda)} de mora`}>
              <Dinero centavos={c.saldoCentavos} moneda={c.moneda} fw={600} />
            </Doble>
          ),
        },
      ]}
      pie={<Cuantas cuantas={filas?.length ?? 0} nombres={['cuota', 'cuotas']} />}
      vacio={
        q ? (
          <NoEncontramos buscado={q} />
        ) : (
          <Vacio icono={IconCircleCheck} color="green" {...SIN_CUOTAS[cuales]} />
        )
      }
    />
  );
}
