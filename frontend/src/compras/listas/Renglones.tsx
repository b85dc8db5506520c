/*
 * Shows one supplier's list row by row, where rows get tied to articles, separated from them or
 * picked out to become new ones. useRenglones turns the filter and the search into two paged
 * queries and hands the table a single run of rows. Opening a row mounts UnirRenglon over it,
 * which saves to the same endpoint that undoing a separation uses. The marks for Crear are kept
 * here as ids, apart from the loaded rows, so they don't depend on which page or filter is on
 * show.
 */
import { IconPackageImport, IconSearch, IconTrendingUp } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import type {
  ArticuloPosible,
  FiltroLista,
  PaginaDeLista,
  RenglonLista,
} from '#servidor/lib/compras/listasProveedor/renglones.ts';
import { formatearCuantos, formatearNumero, juntar } from '#shared/formato.ts';
import { multiplicadorSugerido } from '#shared/listas.ts';
import { EnSusPalabras, UnidoA } from '@/compras/planillas/DeProveedor.tsx';
import { type Union, Unir } from '@/compras/planillas/Unir.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Crear } from './Crear.tsx';
import { hastaCuando, paraCargar, queLista } from './resumen.ts';
import { Variacion } from './Variacion.tsx';

export function Renglones({ lista }: { lista: ResumenLista }) {
  const { decir, puede } = useSesion();
  const [, ir] = useLocation();
  const { proveedorId, aRevisar } = lista;
  const edita = puede('listas_proveedor', 'editar');
  // Implies edita, so whoever can mark rows for creating can also tie them by hand.
  const crea = edita && puede('productos', 'editar');
  const [buscar, setBuscar] = useState('');
  const [filtro, setFiltro] = useState<FiltroLista>('todos');
  const tramo = useRenglones(proveedorId, filtro, buscar);
  const [abierto, setAbierto] = useState<RenglonLista | null>(null);
  const [marcados, setMarcados] = useState<ReadonlySet<number>>(new Set());
  const [creando, setCreando] = useState(false);
  // Taken from the list's summary and not from the loaded rows: with 120 rows of which 90 are tied
  // it is 30, whatever the filter or the search.
  const sinUnir = lista.renglones - lista.unidos;

  // Serves only the undo of a separation: it sends the row back with the article and multiplier it
  // had. The row carries sinTalle as a number and the service is sent a boolean, hence the
  // comparison.
  const unir = useAccion((api, { id, varianteId, sinTalle, multiplicador }: RenglonLista) =>
    api.put(`/listas/renglon/${id}`, { varianteId, sinTalle: sinTalle === 1, multiplicador }),
  );
  const separar = useAccion((api, { id }: RenglonLista) => api.delete(`/listas/renglon/${id}`), {
    // The row received here is the one from before the separation, still with its varianteId,
    // which is what makes the undo possible. Closing the dialog does nothing when the separation
    // came from a key.
    alTerminar(_, renglon) {
      setAbierto(null);
      // The activity log can't undo it, but tying it again does.
      avisar(`Separaste ${renglon.descripcion}`, {
        deshacer: () => unir.hacer(renglon),
      });
    },
  });
  // The keys act on rows of either kind, so one that is tied to nothing is let through without a
  // request.
  const separarSiEstaUnido = (renglon: RenglonLista) => renglon.varianteId !== null && separar.hacer(renglon);

  // Puts a whole batch in one state, so repeating it changes nothing. The Set is copied first
  // because React compares by reference and wouldn't render again after a change made inside the
  // old one.
  function marcar(cuales: readonly RenglonLista[], marcado: boolean): void {
    const nuevos = new Set(marcados);
    for (const { id } of cuales) nuevos[marcado ? 'add' : 'delete'](id);
    setMarcados(nuevos);
  }
  const columnas: Columna<RenglonLista>[] = [
    { titulo: 'Dice el proveedor', celda: (r) => <EnSusPalabras renglon={r} /> },
    {
      titulo: 'Precio',
      ancho: 11.5,
      numero: true,
      celda: (r) => <Variacion antes={r.costoAnteriorCentavos} ahora={r.costoCentavos} />,
    },
    { titulo: decir('Es tu {producto}'), celda: (r) => <UnidoA nombre={r.articulo} como={r.como} /> },
    {
      titulo: 'Trae',
      ancho: 5,
      numero: true,
      // An untied row leaves the cell empty, since its multiplier means nothing without an
      // article.
      celda: (r) => r.articulo && `× ${formatearNumero(r.multiplicador)}`,
    },
  ];
  return (
    <Pagina
      titulo={lista.proveedor}
      subtitulo={juntar(queLista(lista), hastaCuando(lista))}
      volver="/listas"
      acciones={
        <>
          {edita && (
            <Boton tecla="F2" onClick={() => ir(paraCargar(proveedorId))}>
              Cargar otra
            </Boton>
          )}
          {crea && sinUnir > 0 && (
            <Boton icono={IconPackageImport} tecla="F6" onClick={() => setCreando(true)}>
              {marcados.size > 0 ? `Crear ${marcados.size}` : 'Crear los nuevos'}
            </Boton>
          )}
          <Boton
            variant={aRevisar > 0 ? 'filled' : 'default'}
            icono={IconTrendingUp}
            tecla="F9"
            onClick={() => ir(`/listas/${proveedorId}/cambios`)}
          >
            Cambios{aRevisar > 0 && ` · ${formatearNumero(aRevisar)}`}
          </Boton>
        </>
      }
    >
      <Lista
        nombre="Renglones de la lista"
        {...tramo}
        clave={(r) => r.id}
        columnas={columnas}
        alAbrir={edita ? setAbierto : undefined}
        teclas={edita ? { F4: separarSiEstaUnido, Delete: separarSiEstaUnido } : {}}
        seleccion={
          crea
            ? { admite: (r) => r.varianteId === null, marcada: (r) => marcados.has(r.id), marcar }
            : undefined
        }
        barra={
          <>
            <Buscador valor={buscar} alCambiar={setBuscar} ayuda="Buscar en esta lista" />
            <Filtros<FiltroLista>
              nombre="Mostrar"
              valor={filtro}
              alCambiar={setFiltro}
              opciones={[
                { valor: 'todos', titulo: 'Todos' },
                { valor: 'sin_unir', titulo: 'Sin unir', cuantos: sinUnir },
                { valor: 'unidos', titulo: 'Unidos', cuantos: lista.unidos },
                { valor: 'cambiaron', titulo: 'Cambiaron' },
              ]}
            />
          </>
        }
        pie={
          <>
            <span>{formatearCuantos(tramo.total ?? 0, 'renglón')}</span>
            {edita && (
              <span>
                <Tecla leida>Enter</Tecla> une o corrige · <Tecla leida>F4</Tecla> separa
              </span>
            )}
          </>
        }
        vacio={
          <Vacio
            icono={IconSearch}
            titulo="No hay renglones así"
            texto="Probá con menos palabras o sin filtros."
          />
        }
      />
      {abierto && (
        <UnirRenglon
          renglon={abierto}
          proveedor={lista.proveedor}
          alUnir={() => {
            // Only untied rows can be marked. Without taking this one out, its id would stay in
            // the set, the button would go on counting it in "Crear N" and Crear would receive it.
            marcar([abierto], false);
            setAbierto(null);
          }}
          alSeparar={() => separar.hacer(abierto)}
          alCerrar={() => setAbierto(null)}
        />
      )}
      {creando && (
        <Crear
          lista={lista}
          marcados={marcados}
          alCrear={() => setMarcados(new Set())}
          alCerrar={() => setCreando(false)}
        />
      )}
    </Pagina>
  );
}

/** The service gives pages; the list scrolls as one, holding the page on show and the next. */
function useRenglones(proveedorId: number, cuales: FiltroLista, buscar: string) {
  const filtro = `${cuales} ${buscar}`;
  // The page is stored with the filter it was reached under. When the filter no longer matches,
  // the next line falls back to page 1 within the same render, so a page 4 left from an earlier
  // search isn't asked of the new one.
  const [visto, setVisto] = useState({ filtro, pagina: 1 });
  const pagina = visto.filtro === filtro ? visto.pagina : 1;
  const camino = `/listas/${proveedorId}/renglones`;
  const parametros = { filtro: cuales, buscar };
  const consulta = useConsulta<PaginaDeLista>(camino, { ...parametros, pagina }, { conservar: true });
  const siguiente = useConsulta<PaginaDeLista>(camino, { ...parametros, pagina: pagina + 1 }).data;
  const { data } = consulta;
  // While the rows on show are placeholders they belong to the former page, but siguiente already
  // follows the new one: going from 1 to 2 would join pages 1 and 3. Below, the next page's rows
  // are kept only with an id above the last one on show, which relies on the service sorting by
  // id.
  const sigue = data && siguiente && !consulta.isPlaceholderData ? siguiente.renglones : [];
  return {
    consulta,
    filtro,
    // One that was just tied may stand on both pages while they are read again.
    filas: data && [...data.renglones, ...sigue.filter(({ id }) => id > (data.renglones.at(-1)?.id ?? 0))],
    total: data?.total,
    desde: data && (data.pagina - 1) * data.porPagina,
    // Turns a row's position in the whole list into its page, the reverse of desde: with 50 a
    // page, position 120 gives floor(2.4) + 1 = 3, and page 3 starts at 100. State is set only
    // when the page differs, to spare a render on each scroll.
    alVer(primera: number) {
      const suya = data ? Math.floor(primera / data.porPagina) + 1 : 1;
      if (suya !== pagina) setVisto({ filtro, pagina: suya });
    },
  };
}

interface PropsUnir {
  renglon: RenglonLista;
  proveedor: string;
  /**
   * Runs once the tie has been saved, not when it is sent.
   */
  alUnir(): void;
  alSeparar(): unknown;
  alCerrar(): void;
}

function UnirRenglon({ renglon, proveedor, alUnir, alSeparar, alCerrar }: PropsUnir) {
  const { id, varianteId, articulo: nombre } = renglon;
  const sinTalle = renglon.sinTalle === 1;
  // Counts as tied only when both the id and the name are there; otherwise the dialog starts as
  // for a new row, with suggestions and a multiplier worked out from the description.
  const articulo = varianteId !== null && nombre !== null ? { varianteId, nombre, sinTalle } : null;
  const sugerencias = useConsulta<ArticuloPosible[]>(articulo ? null : `/listas/renglon/${id}/sugerencias`);
  const { hacer, ...estado } = useAccion(
    (api, union: Union) =>
      api.put(`/listas/renglon/${id}`, {
        varianteId: union.articulo.varianteId,
        sinTalle: union.articulo.sinTalle,
        multiplicador: union.multiplicador,
      }),
    { enFormulario: true, alTerminar: alUnir },
  );
  // Unir reads its suggestions into state only when it mounts, so mounting it before they arrive
  // would lose the probable article. If the query fails, it opens with none.
  if (sugerencias.isLoading) return null;
  return (
    <Unir
      renglon={renglon}
      proveedor={proveedor}
      articulo={articulo}
      multiplicador={articulo ? renglon.multiplicador : multiplicadorSugerido(renglon.descripcion)}
      sugerencias={sugerencias.data ?? []}
      sinTalle
      alUnir={hacer}
      alSeparar={articulo ? alSeparar : undefined}
      alCerrar={alCerrar}
      {...estado}
    />
  );
}
