/*
 * Creates products from the rows of a supplier's list. Preparar asks the server for a preview of
 * the groups, shows what would become of each one, and posts the same answers to create them. If
 * the server skips some rows, they go up to Crear, which swaps the panel for QuedaronAfuera; there
 * the look-alikes can be sent again, and what is skipped anew replaces what was on show.
 */
import { Text } from '@mantine/core';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import type { Creacion, GrupoACrear } from '#servidor/lib/compras/listasProveedor/crear.ts';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { formatearDinero, formatearNumero, juntar } from '#shared/formato.ts';
import { destinoDe, MAXIMO_A_CREAR } from '#shared/listas.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { precioConPorcentaje } from '#shared/redondeos.ts';
import { agruparPor } from '#shared/tablas.ts';
import { confirmarSiSonMuchos } from '@/archivos/revision/enCurso.ts';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useRedondeo } from '@/catalogo/Redondeo.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo, Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Props {
  lista: ResumenLista;
  /** With none, every row that is tied to nothing. */
  marcados: ReadonlySet<number>;
  /**
   * Runs after each creation that succeeds, also when skipped rows keep a dialog open.
   */
  alCrear(): void;
  alCerrar(): void;
}

/** What was left out, and how the others were created. */
interface Saltados {
  saltados: Creacion['saltados'];
  /**
   * The answers on counts, the margin and the category, to be sent again as they were. It names no
   * rows: the retry adds its own itemIds.
   */
  datos: object;
}

/**
 * Nothing here sets afuera back to null, so once rows were skipped the preparing panel does not
 * return until the whole is mounted again.
 */
export function Crear(props: Props) {
  const [afuera, setAfuera] = useState<Saltados | null>(null);
  if (!afuera) return <Preparar {...props} alSaltar={setAfuera} />;
  return <QuedaronAfuera {...props} {...afuera} alSaltar={setAfuera} />;
}

function QuedaronAfuera({
  lista,
  saltados,
  datos,
  alCrear,
  alCerrar,
  alSaltar,
}: Props & Saltados & { alSaltar(afuera: Saltados): void }) {
  // Only the skipped entries with quizasOtros can be tried again; the rest add nothing. Entries
  // with [4, 5], none and [9] give [4, 5, 9], and an empty result hides the button.
  const itemIds = saltados.flatMap((s) => s.quizasOtros ?? []);
  const crear = useAccion(
    (api) => api.post<Creacion>(`/listas/${lista.proveedorId}/crear`, { ...datos, itemIds }),
    {
      aviso: avisoDeCreados,
      deshacer: true,
      // Another skip puts the new entries in place of the old with the same datos; otherwise the
      // dialog closes.
      alTerminar(creacion) {
        alCrear();
        if (creacion.saltados.length > 0) alSaltar({ saltados: creacion.saltados, datos });
        else alCerrar();
      },
    },
  );
  return (
    <Dialogo
      titulo={saltados.length === 1 ? 'Uno quedó sin crear' : `${saltados.length} quedaron sin crear`}
      subtitulo="Siguen en la lista, sin unir. Con Enter sobre uno, lo unís."
      ancho={44}
      alCerrar={alCerrar}
      pie={
        <>
          {itemIds.length > 0 && (
            <Boton tecla="F6" loading={crear.ocupada} onClick={crear.hacer}>
              Crear igual los parecidos
            </Boton>
          )}
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Entendido
          </Boton>
        </>
      }
    >
      <Lista
        nombre="No se crearon"
        altoMaximo={20}
        filas={saltados.map((saltado, lugar) => ({ ...saltado, lugar }))}
        clave={(s) => s.lugar}
        columnas={[
          {
            titulo: 'Cuál y por qué',
            celda: (s) => (
              <Doble entero detalle={s.motivo}>
                {s.descripcion}
              </Doble>
            ),
          },
        ]}
        vacio={null}
      />
    </Dialogo>
  );
}

const avisoDeCreados = ({ creados, unidos }: Creacion) =>
  `Creaste ${cuantosProductos(creados)}${unidos > 0 ? ` y uniste ${unidos} que ya tenías` : ''}`;

function Preparar({
  lista,
  marcados,
  alCrear,
  alCerrar,
  alSaltar,
}: Props & { alSaltar(afuera: Saltados): void }) {
  const { decir } = useSesion();
  const camino = `/listas/${lista.proveedorId}`;
  // The margin starts at 40 per cent. Emptied, it is null, which turns the create button off while
  // the prices on show are worked out with 0.
  const f = useFormulario<Record<'margen' | 'categoriaId', number | null>>({ margen: 40, categoriaId: null });
  const { margen } = f.datos;
  const redondeo = useRedondeo();
  // Fixed when the panel opens, so a later change in marcados does not alter what is previewed and
  // created. No marks means all the untied rows.
  const [cuales] = useState(() => (marcados.size > 0 ? { itemIds: [...marcados] } : { todos: true }));
  // One answer for all the doubtful rows, plus the ids for which the opposite holds: false with
  // salvo [7] means singles, except row 7, which is a pack. Changing the general answer empties
  // salvo, as the exceptions were to the old one.
  const [cuantos, setCuantos] = useState<{ vienenVarios: boolean; salvo: readonly number[] }>({
    vienenVarios: false,
    salvo: [],
  });
  // Rows that look like a product already there but that the user told to be another.
  const [sonOtros, setSonOtros] = useState<readonly number[]>([]);
  // Both the key and the body of the preview, so each answer asks for a new one, and crear sends
  // the same object. The margin and category stay out: changing them needs no new preview.
  const dicho = { ...cuales, ...cuantos, sonOtros };
  // The former groups stay on show while the next ones load, and isPlaceholderData keeps creating
  // off meanwhile. With gcTime 0 a preview that is no longer used is dropped, so reopening the
  // panel does not start from an old one.
  const vista = useQuery({
    queryKey: ['crear desde la lista', camino, dicho],
    queryFn: () => api.post<GrupoACrear[]>(`${camino}/crear/vista`, dicho),
    placeholderData: keepPreviousData,
    gcTime: 0,
  });
  // After an error the data of an earlier answer may remain; dropping it here also turns creating
  // off.
  const grupos = vista.error ? undefined : vista.data;
  const porDestino = agruparPor(grupos ?? [], destinoDe);
  const nuevos = porDestino.get('se_crea') ?? [];
  // With nothing to create or tie, the main button only closes the panel. An empty answer counts
  // as such, but one still loading does not.
  const quedanTodosAfuera = grupos !== undefined && nuevos.length === 0 && !porDestino.has('se_une');
  const dudosos = nuevos.filter(noSeSabeCuantos);
  const parecidos = porDestino.get('se_parece') ?? [];
  // Untied rows that the preview does not cover: of 900 rows with 300 tied and 500 in the groups,
  // 100 are left. Above zero with nothing marked, the subtitle says these are only the first.
  const otros = lista.renglones - lista.unidos - (grupos?.flatMap((g) => g.itemIds).length ?? 0);

  const crear = useAccion((api) => api.post<Creacion>(`${camino}/crear`, { ...dicho, ...f.datos }), {
    aviso: avisoDeCreados,
    deshacer: true,
    enFormulario: true,
    alDeshacer: alCerrar,
    alTerminar({ saltados }) {
      alCrear();
      // Leaves out the selection and sonOtros, since the retry concerns just the skipped rows.
      if (saltados.length > 0) alSaltar({ saltados, datos: { ...cuantos, ...f.datos } });
      else alCerrar();
    },
  });
  // Enter on a group turns one answer around. The count goes first; next come look-alikes and
  // groups already in sonOtros, which are checked by id because they may no longer come back as
  // 'se_parece'. On other groups it does nothing.
  function abrir(grupo: GrupoACrear): void {
    if (noSeSabeCuantos(grupo)) setCuantos({ ...cuantos, salvo: alternar(cuantos.salvo, grupo.itemIds) });
    else if (destinoDe(grupo) === 'se_parece' || grupo.itemIds.some((id) => sonOtros.includes(id)))
      setSonOtros(alternar(sonOtros, grupo.itemIds));
  }
  return (
    <Panel
      titulo={decir('Crear {productos} desde la lista')}
      subtitulo={
        marcados.size === 0 && otros > 0 && grupos
          ? `Van de a ${formatearNumero(MAXIMO_A_CREAR)}: estos son los primeros.`
          : lista.proveedor
      }
      ancho={46}
      alCerrar={alCerrar}
      enviar={
        quedanTodosAfuera
          ? { texto: 'Entendido', hacer: alCerrar }
          : {
              ...crear,
              // A refusal gives false and stops before the post.
              hacer: async () =>
                (await confirmarSiSonMuchos(nuevos.length, decir('{producto}'), 'Crear')) && crear.hacer(),
              texto:
                nuevos.length > 0 ? `Crear ${cuantosProductos(nuevos.length)}` : grupos ? 'Unir' : 'Crear',
              // Only what is on show is created.
              deshabilitado: !grupos || vista.isPlaceholderData || margen === null,
            }
      }
    >
      {!quedanTodosAfuera && (
        <Columnas>
          <CampoPorcentaje label="Ganancia sobre el costo" required {...f.campo('margen')} />
          <CampoCategoria ninguno={decir('Sin {categoria}')} {...f.campo('categoriaId')} />
        </Columnas>
      )}
      {dudosos[0] && (
        <CuantosTrae
          dudosos={dudosos}
          ejemplo={dudosos[0]}
          valor={cuantos.vienenVarios}
          alCambiar={(vienenVarios) => setCuantos({ vienenVarios, salvo: [] })}
        />
      )}
      <Lista
        nombre="Cómo quedan"
        consulta={vista}
        // The next one that may be theirs takes the place, under Enter, of the one that was told to be another.
        filas={grupos && [...parecidos, ...grupos.filter((g) => !parecidos.includes(g))]}
        clave={(g) => g.itemIds.join()}
        columnas={columnas((costo) => precioConPorcentaje(costo, margen ?? 0, redondeo))}
        alAbrir={dudosos.length + parecidos.length + sonOtros.length > 0 ? abrir : undefined}
        pie={
          parecidos.length > 0 &&
          `Afuera, porque se parecen a los tuyos: ${formatearNumero(parecidos.length)}. Con Enter sobre uno, lo creás igual.`
        }
        vacio={null}
      />
    </Panel>
  );
}

interface PropsCuantosTrae {
  dudosos: readonly GrupoACrear[];
  /**
   * Any one of dudosos; its description and price word the question asked for them all.
   */
  ejemplo: GrupoACrear;
  valor: boolean;
  alCambiar(vienenVarios: boolean): void;
}

/** "4 x 40" is a screw and "2,25 x 8" a pack: no word tells them apart. */
function CuantosTrae({ dudosos, ejemplo, valor, alCambiar }: PropsCuantosTrae) {
  // With cobraCentavos 12000 and quizasTrae 8, the choice is one at 12000 cents or 8 at 1500 each.
  // The fallback to 1 only serves the type, as the doubtful groups have a non-null quizasTrae.
  const { descripcion, quizasTrae, cobraCentavos } = ejemplo;
  return (
    <Eleccion
      titulo={`¿Cuántos trae "${descripcion}"?`}
      ayuda={
        dudosos.length > 1
          ? `Vale para los ${dudosos.length} que dicen un número así. Con Enter sobre uno, lo cambiás.`
          : undefined
      }
      ofrece
      opciones={[
        { valor: false, titulo: `Es uno solo, a ${formatearDinero(cobraCentavos)}` },
        {
          valor: true,
          titulo: `Vienen ${quizasTrae}, a ${formatearDinero(cobraCentavos / (quizasTrae ?? 1))} cada uno`,
        },
      ]}
      valor={valor}
      alCambiar={alCambiar}
    />
  );
}

/**
 * Ids in both lists leave and ids in just one stay: [1, 2] with [2, 3] gives [1, 3]. Applying the
 * same group twice therefore restores the same ids, though perhaps in another order.
 */
const alternar = (estan: readonly number[], suyos: readonly number[]) => [
  ...estan.filter((id) => !suyos.includes(id)),
  ...suyos.filter((id) => !estan.includes(id)),
];

/**
 * A null quizasTrae means there is no count to ask about. Groups that will not be created are not
 * asked about either.
 */
const noSeSabeCuantos = (grupo: GrupoACrear) => destinoDe(grupo) === 'se_crea' && grupo.quizasTrae !== null;

/**
 * The first three destinations explain why no product is created; what remains tells the pack
 * size, unless it is 1, and the variants that have a label.
 */
function detalleDe(grupo: GrupoACrear): ReactNode {
  const destino = destinoDe(grupo);
  if (destino === 'se_une') return 'Ya lo tenés: sólo se une';
  if (destino === 'sin_precio') return 'No tiene precio en la lista: no se crea';
  if (destino === 'se_parece')
    return (
      <Text span inherit c="orange">
        ¿Será {grupo.parecido}? Queda afuera
      </Text>
    );
  const { multiplicador, unidad, variantes } = grupo;
  return juntar(
    multiplicador !== 1 && `Viene por ${formatearCantidad(multiplicador, unidad)}`,
    variantes
      .map((v) => etiquetaVariante('', v.talle, v.color))
      .filter(Boolean)
      .join(', '),
  );
}

/**
 * Built on each render because the sale price follows the margin and the rounding, both worked out
 * here without asking the server. Only groups to be created get a price.
 */
const columnas = (ponerPrecio: (costoCentavos: number) => number): Columna<GrupoACrear>[] => [
  { titulo: 'Nombre', celda: (g) => <Doble detalle={detalleDe(g)}>{g.nombre}</Doble> },
  { titulo: 'Costo', ancho: 8, numero: true, celda: (g) => <Dinero centavos={g.costoCentavos} /> },
  {
    titulo: 'Precio de venta',
    ancho: 9,
    numero: true,
    celda: (g) =>
      destinoDe(g) === 'se_crea' ? (
        <Dinero centavos={ponerPrecio(g.costoCentavos)} fw={600} />
      ) : (
        <Text inherit c="dimmed">
          {destinoDe(g) === 'se_une' ? 'No cambia' : 'No se crea'}
        </Text>
      ),
  },
];
