/*
 * Lists the payment plans, and apart from them the guarantees to be released once a plan is paid.
 * `Planes` keeps a form whose values are the parameters of its own query, so searching and
 * filtering are left to the service. `Garantias` has no query: it reads the board that the parent
 * screen already asked for. Both show plan summaries, share three columns and hand the chosen
 * plan's id to `alAbrir`.
 */
import { NativeSelect } from '@mantine/core';
import { IconCircleCheck } from '@tabler/icons-react';
import type { Cobranza } from '#servidor/lib/rodados/financiacion/cobranza.ts';
import type { ResumenPlan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { NOMBRE_ESTADO_PLAN, NOMBRE_GARANTIA } from '#shared/financiacion.ts';
import { formatearMoneda, LIMITE } from '#shared/rodados.ts';
import { type Consulta, useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Cuantas, conDominio, diaONada, EnRojo, NoEncontramos } from '@/rodados/comun.tsx';

/**
 * The keys are the values that travel to the service as `estado`, in the list and in the export;
 * the texts are only for the select. Changing a key changes the request.
 */
const ESTADOS = {
  '': 'Sin los anulados',
  vigente: 'En curso',
  cerrados: 'Ya pagados',
  anulado: 'Anulados',
  todos: 'Todos',
};

/**
 * This column and the two after it stand outside the components because both lists use them; a
 * change here shows in the two.
 */
const NUMERO: Columna<ResumenPlan> = { titulo: 'Op.', ancho: 4, celda: (p) => p.operacionNumero };
const CLIENTE: Columna<ResumenPlan> = {
  titulo: 'Cliente',
  celda: (p) => <Doble detalle={conDominio(p)}>{p.cliente}</Doble>,
};
const ESTADO: Columna<ResumenPlan> = {
  titulo: 'Estado',
  ancho: 9,
  celda: (p) => <Insignia estado={NOMBRE_ESTADO_PLAN[p.estado]} />,
};

/**
 * The export gets the same `f.datos` as the query, so the file is asked for with the filters on
 * screen. `filtro` is those values as one text, so that a change in either field makes it a
 * different filter.
 */
export function Planes({ alAbrir }: { alAbrir(planId: number): void }) {
  const f = useFormulario({ q: '', estado: '' });
  const consulta = useConsulta<ResumenPlan[]>('/financiacion/planes', f.datos, { conservar: true });
  // The footer takes a count equal to `LIMITE.planes` as a list cut by the service. If that limit
  // were 200, 200 rows would add the warning and 199 would not. Exactly 200 existing plans look
  // the same as a cut list, which is why the text says only that there may be more.
  const cuantos = consulta.data?.length ?? 0;
  return (
    <Lista
      nombre="Planes de cuotas"
      consulta={consulta}
      filas={consulta.data}
      filtro={JSON.stringify(f.datos)}
      clave={(p) => p.id}
      alAbrir={(p) => alAbrir(p.id)}
      barra={
        <>
          <Buscador {...f.campo('q')} ayuda="Cliente, unidad, dominio o número de operación" />
          <NativeSelect aria-label="Estado" data={opcionesDe(ESTADOS)} {...f.texto('estado')} />
        </>
      }
      mas={<Exportar camino="/financiacion/planes/exportar" parametros={f.datos} />}
      columnas={[
        NUMERO,
        CLIENTE,
        { titulo: 'Pagadas', ancho: 6.5, celda: (p) => `${p.cuotasPagadas} de ${p.cuotas}` },
        { titulo: 'Próxima', ancho: 7, prescindible: true, celda: (p) => diaONada(p.proximoVencimiento) },
        {
          titulo: 'Falta',
          ancho: 12.5,
          numero: true,
          // A plan with nothing left to pay gets an empty cell, not a zero. The part in arrears is
          // shown in red beneath the balance, and only when it is above zero.
          celda: (p) =>
            p.saldoCentavos > 0 && (
              <Doble
                detalle={
                  p.atrasadoCentavos > 0 && (
                    <EnRojo si>{formatearMoneda(p.atrasadoCentavos, p.moneda)} con atraso</EnRojo>
                  )
                }
              >
                <Dinero centavos={p.saldoCentavos} moneda={p.moneda} fw={600} />
              </Doble>
            ),
        },
        ESTADO,
      ]}
      pie={
        <Cuantas
          cuantas={cuantos}
          nombres={['plan', 'planes']}
          cortadaEn={cuantos === LIMITE.planes && cuantos}
        />
      }
      vacio={
        f.datos.q ? (
          <NoEncontramos buscado={f.datos.q} />
        ) : (
          <Vacio titulo="No hay planes" texto="Se arman desde cada operación, con «Financiar»." />
        )
      }
    />
  );
}

export function Garantias({
  consulta,
  alAbrir,
}: {
  /**
   * The parent's board, of which only `garantias` is read. The filter counts that same list, so
   * the number on it and the rows here agree.
   */
  consulta: Consulta<Cobranza>;
  alAbrir(planId: number): void;
}) {
  return (
    <Lista
      nombre="Garantías para liberar"
      conFoco
      consulta={consulta}
      filas={consulta.data?.garantias}
      clave={(p) => p.id}
      alAbrir={(p) => alAbrir(p.id)}
      columnas={[
        NUMERO,
        CLIENTE,
        { titulo: 'Para liberar', ancho: 13, celda: (p) => NOMBRE_GARANTIA[p.garantia] },
        ESTADO,
      ]}
      vacio={
        <Vacio
          icono={IconCircleCheck}
          color="green"
          titulo="No hay garantías para liberar"
          texto="Cuando un plan con prenda o pagarés se termina de pagar, aparece acá."
        />
      }
    />
  );
}
