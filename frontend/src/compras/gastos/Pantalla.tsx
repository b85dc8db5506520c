/*
 * Shows the expenses of a period as a searchable list, with totals by category at the side, and
 * hosts the forms that add or open one. The period and the chosen category go to the service as
 * query parameters, while the search text filters the loaded rows in the browser. The address
 * decides what is open: one path leads to the categories page and a path with an id opens that
 * expense over the list.
 */
import { Group, NavLink } from '@mantine/core';
import { IconPaperclip, IconReceipt2, IconTags } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Gasto, ResumenGastos } from '#servidor/lib/compras/gastos/lista.ts';
import { MEDIOS_GASTO } from '#shared/compras.ts';
import { formatearDia, sumarDias } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Leida } from '@/nucleo/componentes/Ficha.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Categorias } from './Categorias.tsx';
import { FormularioGasto } from './FormularioGasto.tsx';

/**
 * '/gastos/categorias' also fits the pattern '/gastos/:id' that `Gastos` uses. Deciding it here
 * first keeps "categorias" from being taken for the id of an expense.
 */
export default function Pantalla() {
  const [enCategorias] = useRoute('/gastos/categorias');
  return enCategorias ? <Categorias /> : <Gastos />;
}

const COLUMNAS: readonly Columna<Gasto>[] = [
  { titulo: 'Fecha', ancho: 7, celda: (g) => formatearDia(g.fecha) },
  {
    titulo: 'Qué se pagó',
    minimo: 9,
    // The first known value becomes the main text and the rest its detail. With category "Luz", no
    // payee and detail "Marzo", the row shows "Luz" over "Marzo"; without the category, "Marzo"
    // moves up.
    celda(g) {
      const [que, ...mas] = [g.categoria, g.aQuien, g.detalle].filter(Boolean);
      return (
        <Doble detalle={mas.join(' · ')}>
          {que} {g.conArchivo && <IconPaperclip size="0.875rem" role="img" aria-label="Con archivo" />}
        </Doble>
      );
    },
  },
  {
    titulo: 'Cómo',
    ancho: 11.5,
    prescindible: true,
    // Cash that didn't come out of the till is told apart, because otherwise the person would look
    // for it in the till's count.
    celda: (g) =>
      g.medio === 'efectivo' && !g.enCaja ? 'Efectivo, fuera de la caja' : MEDIOS_GASTO[g.medio],
  },
  {
    titulo: 'Importe',
    ancho: 9,
    numero: true,
    celda: (g) => <Dinero centavos={g.importeCentavos} fw={600} />,
  },
];

/** The service's list stops here. */
const MAXIMO = 2000;

/** The service leaves out the day that ends a period; a person counts it. */
function parametrosDe(periodo: Periodo) {
  // A side left open gets a date beyond any real expense, so the service receives two limits in
  // every case. A period that ends on 2024-03-31 is sent with `hasta` 2024-04-01, which keeps the
  // 31st in.
  const { desde, hasta } = diasDe(periodo);
  return { desde: desde ?? '0001-01-01', hasta: hasta ? sumarDias(hasta, 1) : '9999-12-31' };
}

function Gastos() {
  const anota = useSesion().puede('gastos', 'editar');
  const [, ir] = useLocation();
  // The open expense lives in the address and not in state, so going back or reloading respects
  // it. Closing means going to '/gastos'.
  const [, abierto] = useRoute('/gastos/:id');
  const [periodo, setPeriodo] = useState<Periodo>('mes');
  // Null means no filter, and 0 means the expenses without a category. Test it against null, since
  // a plain truth check would mix up the two.
  const [categoriaId, setCategoriaId] = useState<number | null>(null);
  const [buscado, buscar] = useState('');
  const [anotando, setAnotando] = useState(false);
  // `?.` stops at null but not at 0, so the filter for expenses without a category travels as "0"
  // and no filter travels as undefined.
  const parametros = { ...parametrosDe(periodo), categoriaId: categoriaId?.toString() };
  const consulta = useConsulta<{ gastos: Gasto[]; resumen: ResumenGastos }>('/gastos', parametros, {
    conservar: true,
  });
  const { gastos, resumen } = consulta.data ?? {};
  // Searches what the service returned for this period and category, so it can't find an expense
  // outside them. It stays undefined until there is data, which is not the same as an empty list.
  const filas = gastos?.filter((g) => coincide(buscado, g.categoria, g.aQuien, g.detalle, g.comprobante));

  // An empty list has two readings: filters that leave nothing, with a way to clear them, or a
  // period without expenses, with a way to add one.
  const vacio =
    buscado || categoriaId !== null ? (
      <Vacio icono={IconReceipt2} color="gray" titulo="No hay gastos con esos filtros">
        <Boton
          onClick={() => {
            // Both filters have to go, since either one alone could keep the list empty. The
            // period stays as chosen.
            buscar('');
            setCategoriaId(null);
          }}
        >
          Ver todos
        </Boton>
      </Vacio>
    ) : (
      <Vacio
        icono={IconReceipt2}
        titulo="No hay gastos en esos días"
        texto="Anotá el alquiler, la luz, los sueldos: todo lo que pagás y no es mercadería."
      >
        {anota && <Boton onClick={() => setAnotando(true)}>Anotar un gasto</Boton>}
      </Vacio>
    );

  // The count below the list follows the search, but the warning that there are more looks at
  // `gastos`, before the search, because it is the service's answer that gets cut. The `key` on
  // `Abierto` makes a new form when the id changes, so the values of one expense don't carry over
  // to another.
  return (
    <Pagina
      titulo="Gastos"
      acciones={
        <>
          <Boton icono={IconTags} onClick={() => ir('/gastos/categorias')}>
            Categorías
          </Boton>
          {anota && <BotonNuevo onClick={() => setAnotando(true)}>Anotar gasto</BotonNuevo>}
        </>
      }
    >
      <ConCostado
        costado={
          resumen && <PorCategoria resumen={resumen} elegida={categoriaId} alElegir={setCategoriaId} />
        }
      >
        <Lista
          nombre="Gastos"
          consulta={consulta}
          filas={filas}
          filtro={JSON.stringify([parametros, buscado])}
          clave={(g) => g.id}
          columnas={COLUMNAS}
          barra={
            <>
              <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar un gasto" />
              <CampoPeriodo valor={periodo} alCambiar={setPeriodo} />
            </>
          }
          pie={
            <span>
              {formatearCuantos(filas?.length ?? 0, 'gasto')}
              {gastos?.length === MAXIMO && ' · hay más: elegí menos días'}
            </span>
          }
          alAbrir={({ id }) => ir(`/gastos/${id}`)}
          vacio={vacio}
        />
      </ConCostado>
      {anotando && <FormularioGasto alCerrar={() => setAnotando(false)} />}
      {abierto && <Abierto key={abierto.id} id={Number(abierto.id)} alCerrar={() => ir('/gastos')} />}
    </Pagina>
  );
}

/**
 * Reads one expense by itself instead of taking it from the list, so an address with an id works
 * whatever period or filter is set.
 */
function Abierto({ id, alCerrar }: { id: number; alCerrar(): void }) {
  const consulta = useConsulta<Gasto>(`/gastos/${id}`);
  // The form keeps the values that it starts from, so it waits for fresh ones.
  const alDia = consulta.isFetchedAfterMount || !consulta.isFetching;
  // While it isn't up to date, the data is withheld even if a cached copy exists. Once an answer
  // has arrived after mounting, later refetches don't hide it, so the form isn't lost halfway
  // through an edit.
  return (
    <Leida
      consulta={{ ...consulta, data: alDia ? consulta.data : undefined }}
      titulo="Gasto"
      alCerrar={alCerrar}
    >
      {(gasto) => <FormularioGasto gasto={gasto} alCerrar={alCerrar} />}
    </Leida>
  );
}

interface PropsResumen {
  resumen: ResumenGastos;
  /** 0 for the expenses without a category. */
  elegida: number | null;
  /**
   * Null removes the filter.
   */
  alElegir(categoriaId: number | null): void;
}

/**
 * The figures come from the service's summary and not from adding the visible rows, so typing in
 * the search doesn't change them.
 */
function PorCategoria({ resumen, elegida, alElegir }: PropsResumen) {
  return (
    <>
      <Cifra titulo="Total del período">
        <Dinero centavos={resumen.totalCentavos} />
      </Cifra>
      {resumen.porCategoria.length > 0 && (
        <section className="tarjeta" aria-label="Por categoría" style={{ padding: '0.375rem' }}>
          {resumen.porCategoria.map(({ categoriaId, nombre, totalCentavos }) => {
            // The summary marks the expenses without a category with null, which as a filter would
            // mean "no filter". They become 0 here, which also serves as their React key.
            const id = categoriaId ?? 0;
            // Pressing the chosen category again clears the filter: with 3 chosen, pressing 3
            // passes null and pressing 5 passes 5.
            return (
              <NavLink
                key={id}
                component="button"
                active={id === elegida}
                aria-pressed={id === elegida}
                onClick={() => alElegir(id === elegida ? null : id)}
                label={
                  <Group component="span" gap="0 0.5rem">
                    <span>{nombre}</span>
                    <Dinero centavos={totalCentavos} fw={600} ml="auto" />
                  </Group>
                }
              />
            );
          })}
        </section>
      )}
    </>
  );
}
