/*
 * Builds a printable price list for the counter, with its preview beside the choice of letter size
 * and categories. The marked categories shape the query, the prices that come back go through
 * `papel`, and `Precios` lays them out. Printing and preview share that path, so they differ only
 * in how many prices they get.
 */
import { Checkbox, NativeSelect, Stack } from '@mantine/core';
import { IconListDetails } from '@tabler/icons-react';
import { useState } from 'react';
import type { PrecioMostrador } from '#servidor/lib/catalogo/catalogoImpreso.ts';
import { enMayuscula, formatearNumero } from '#shared/formato.ts';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { ConCostado } from '@/nucleo/componentes/ConCostado.tsx';
import { SinDatos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Pagina, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { formatearPrecio } from '@/nucleo/formato.ts';
import { Encabezado, ESTILO_LISTADO } from '@/nucleo/impresion/Listado.tsx';
import { porCategoria } from '@/nucleo/impresion/paginas.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import estilo from './precios.css?inline';

/**
 * `columnCount` is the value of the select and, less one, the index back into this array: 2 finds
 * the second entry, at 10pt. Entries must therefore run 1, 2, 3 without gaps or reordering.
 */
const LETRAS = [
  { nombre: 'Grande, 1 columna', columnCount: 1, fontSize: '14pt' },
  { nombre: 'Mediana, 2 columnas', columnCount: 2, fontSize: '10pt' },
  { nombre: 'Chica, 3 columnas', columnCount: 3, fontSize: '8pt' },
];
/**
 * Shares `marcadas` with the category ids, which are digits as text, so it must not look like one.
 * It is taken out before the ids are sent.
 */
const SIN_CATEGORIA = 'sin';
/**
 * Limits the preview alone; the printed paper carries the full list.
 */
const EN_VISTA_PREVIA = 150;

export default function ListaPrecios() {
  const { comercio, decir } = useSesion();
  const { categorias } = useCatalogos();
  const [marcadas, setMarcadas] = useState<string[]>([]);
  const [columnas, setColumnas] = useState(2);
  // With only `sin` marked, `ids` is empty and `sinCategoria` true, and the filter below keeps
  // just the prices whose category is null. With `3` and `sin` marked, the answer is used as it
  // comes.
  const ids = marcadas.filter((marcada) => marcada !== SIN_CATEGORIA);
  const sinCategoria = marcadas.includes(SIN_CATEGORIA);
  const consulta = useConsulta<PrecioMostrador[]>(
    '/productos/lista-precios',
    { categorias: ids, sinCategoria },
    { conservar: true },
  );
  // Asked for no category at all, the service gives them all.
  const precios = consulta.data?.filter((p) => !sinCategoria || ids.length > 0 || p.categoria === null) ?? [];
  // Called once with all the prices for printing and once with the first 150 for the preview.
  const papel = (cuales: readonly PrecioMostrador[]): Papel => ({
    titulo: 'Lista de precios',
    estilo: ESTILO_LISTADO + estilo,
    contenido: <Precios comercio={comercio.nombre} precios={cuales} columnas={columnas} />,
  });

  // No paper is handed over while placeholder data is showing: those prices may belong to the
  // previous choice of categories, and would be printed under the new one. The preview does keep
  // showing them meanwhile.
  return (
    <Pagina
      titulo="Lista para el mostrador"
      subtitulo={precios.length > 0 && `${formatearNumero(precios.length)} con precio`}
      volver="/productos"
      acciones={
        <SacarPapel
          principal
          papel={precios.length > 0 && !consulta.isPlaceholderData ? papel(precios) : undefined}
        />
      }
    >
      <ConCostado
        alPrincipio
        costado={
          <Tarjeta>
            <NativeSelect
              label="Letra"
              autoFocus
              data={LETRAS.map(({ nombre, columnCount }) => ({ value: String(columnCount), label: nombre }))}
              value={columnas}
              onChange={(evento) => setColumnas(Number(evento.currentTarget.value))}
            />
            <Checkbox.Group
              label={enMayuscula(decir('{categorias}'))}
              description="Si no marcás nada, sale todo."
              value={marcadas}
              onChange={setMarcadas}
            >
              <Stack gap="xs" my="xs">
                {categorias.map(({ id, nombre }) => (
                  <Checkbox key={id} value={String(id)} label={nombre} />
                ))}
                <Checkbox value={SIN_CATEGORIA} label={decir('Sin {categoria}')} />
              </Stack>
            </Checkbox.Group>
          </Tarjeta>
        }
      >
        {!consulta.data ? (
          <SinDatos consulta={consulta} />
        ) : precios.length === 0 ? (
          <Vacio
            icono={IconListDetails}
            titulo="No hay precios para listar"
            texto={decir('Acá salen los {productos} que tienen precio de venta.')}
          />
        ) : (
          <VistaPrevia
            papel={papel(precios.slice(0, EN_VISTA_PREVIA))}
            llena
            parcial={precios.length > EN_VISTA_PREVIA}
          />
        )}
      </ConCostado>
    </Pagina>
  );
}

/**
 * Rendered inside the paper, so it gets all it needs as props. Each category is a section under
 * its own heading, and the unit follows the price after a slash unless it is `u`, which goes
 * without saying.
 */
function Precios({
  comercio,
  precios,
  columnas,
}: {
  comercio: string;
  precios: readonly PrecioMostrador[];
  /**
   * Counts from 1 and sets both the CSS columns and the letter size. A number outside `LETRAS`
   * would still set the columns but leave the font size to the stylesheet.
   */
  columnas: number;
}) {
  return (
    <>
      <Encabezado titulo={comercio} detalle="Lista de precios" />
      <main style={{ columnCount: columnas, fontSize: LETRAS[columnas - 1]?.fontSize }}>
        {porCategoria(precios, 'Otros').map(([categoria, suyos]) => (
          <section key={categoria}>
            <h2>{categoria}</h2>
            {suyos.map(({ id, nombre, precio, unidad }) => (
              <p key={id}>
                {nombre}
                <b className="cifra">
                  {formatearPrecio(precio)}
                  {unidad !== 'u' && ` / ${unidad}`}
                </b>
              </p>
            ))}
          </section>
        ))}
      </main>
    </>
  );
}
