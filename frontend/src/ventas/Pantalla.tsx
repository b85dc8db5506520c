/*
 * Lists the sales with a search, a period, filters and an order, and draws one of them on top when
 * the address carries its id. These criteria are gathered in one `parametros` object that serves
 * both the paged query and the export, so the sheet follows what the list asks for. The search
 * text may be typed, come from a link or be set by the barcode reader, and waits for a pause
 * before it is sent. Opening and closing a sale are changes of address, not local state.
 */
import { Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconFilter, IconReceipt, IconSearch } from '@tabler/icons-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useLocation, useRoute, useSearchParams } from 'wouter';
import type { PaginaVentas, VentaHallada } from '#servidor/lib/ventas/historialVentas.ts';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { VENTAS_EXPORTADAS } from '#shared/limites.ts';
import { nombrarMedios, SinConexion, TotalVenta } from '@/caja/venta/celdas.tsx';
import { ventaDelCodigo } from '@/caja/venta/codigo.ts';
import { leerProducto } from '@/catalogo/leer.ts';
import { usePaginas } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar, PAUSA_AL_ESCRIBIR_MS } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista, type Orden } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { cuando, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { FacturaDeVenta } from '@/ventas/comprobantes/celdas.tsx';
import { importeBuscado } from './buscado.ts';
import DetalleVenta from './DetalleVenta.tsx';
import { useVentasDeHoy } from './hoy.ts';
import { describir, MasFiltros, SIN_FILTRO } from './MasFiltros.tsx';

/**
 * With 6 articles this adds "y 2 más", which fits as long as `articulos` names four of them. With
 * 4 or fewer the text stands alone.
 */
const queLlevo = ({ articulos, cantidadArticulos }: VentaHallada) =>
  cantidadArticulos > 4 ? `${articulos} y ${cantidadArticulos - 4} más` : articulos;

/**
 * Without electronic invoicing the invoice column is left as false in the array, which the type
 * allows for. The `orden` of a column is the key that travels in the query, so it has to be one
 * the server knows.
 */
const columnas = (conFacturas: boolean): (Columna<VentaHallada> | false)[] => [
  {
    titulo: 'N.º',
    ancho: 5,
    orden: 'numero',
    celda: (v) => <b className="cifra">{v.provisoria ? '—' : v.numero}</b>,
  },
  {
    titulo: 'Fecha',
    ancho: 9.5,
    orden: 'fecha',
    celda: (v) => <Doble detalle={v.usuario}>{cuando(v.fecha)}</Doble>,
  },
  {
    titulo: 'Qué llevó',
    celda: (v) =>
      v.sinConexion ? (
        <Doble detalle={<SinConexion />}>{queLlevo(v)}</Doble>
      ) : (
        <DosRenglones>{queLlevo(v)}</DosRenglones>
      ),
  },
  { titulo: 'Cliente', minimo: 7, orden: 'cliente', celda: (v) => <DosRenglones>{v.cliente}</DosRenglones> },
  conFacturas && {
    titulo: 'Factura',
    ancho: 8.5,
    prescindible: true,
    celda: (v) => <FacturaDeVenta {...v} />,
  },
  { titulo: 'Pago', ancho: 10, prescindible: true, celda: (v) => nombrarMedios(v.medios) },
  { titulo: 'Total', ancho: 8.5, numero: true, orden: 'total', celda: (v) => <TotalVenta {...v} /> },
];

export default function Ventas() {
  const { decir, puede, tiene, tituloDePantalla } = useSesion();
  const [, ir] = useLocation();
  const [, abierta] = useRoute('/ventas/:id');
  const [q, setQ] = useBuscado();
  // Trimmed before the delay, so a trailing space does not start a new search. While this lags
  // behind `q`, the list is marked as out of date.
  const [buscado] = useDebouncedValue(q.trim(), PAUSA_AL_ESCRIBIR_MS);
  const [periodo, setPeriodo] = useState<Periodo>('siempre');
  const [enlace] = useSearchParams();
  // The link's `factura` is read just once, as the initial state. A later change of address leaves
  // the filter alone, unlike `q`, which `useBuscado` keeps following.
  const [filtro, setFiltro] = useState({ ...SIN_FILTRO, factura: enlace.get('factura') ?? '' });
  const [filtrando, setFiltrando] = useState(false);
  const [orden, setOrden] = useState<Orden>({ por: 'fecha', dir: 'desc' });

  // The two objects are taken out because the query carries their ids; `demas` keeps the three
  // texts and the two amounts.
  const { vendedor, cliente, ...demas } = filtro;
  const importe = importeBuscado(buscado);
  // The order of the spreads matters. A search for an amount comes after `demas` and so overrides
  // the filter's range: 150000 sets both ends to 150000, which finds that exact total, and `q` is
  // not sent. When `importe` is empty or 0 the text is searched as it stands and the filter's own
  // range remains.
  const parametros = {
    ...diasDe(periodo),
    ...demas,
    ...(importe ? { minimoCentavos: importe, maximoCentavos: importe } : { q: buscado }),
    usuarioId: vendedor?.id,
    clienteId: cliente?.id,
    orden: orden.por,
    dir: orden.dir,
  };
  const { consulta, ...tramo } = usePaginas('/ventas/buscar', parametros, (p: PaginaVentas) => p.ventas);
  const { data } = consulta;
  const puestos = describir(filtro);

  // A code that belongs to a sale opens it. Otherwise it is read as a product, whose name goes
  // into the search box and follows the same path as typed text.
  useLector((codigo) => {
    const ventaId = ventaDelCodigo(codigo);
    if (ventaId) ir(`/ventas/${ventaId}`);
    else leerProducto(codigo, ({ producto }) => setQ(producto.nombre));
  });

  // Resets the three things that can narrow the list. The chosen order stays, since it hides
  // nothing.
  const verTodas = () => {
    setQ('');
    setPeriodo('siempre');
    setFiltro(SIN_FILTRO);
  };
  // A bare number could be a sale number or an amount, so the second reading is offered as a
  // button. "1500" offers 150000 centavos and, once pressed, types "$ 1500", which no longer fits
  // the pattern, so the button goes away. One digit, ten or more, or decimals do not bring it up.
  const comoImporte = /^\d{2,9}$/.test(buscado) && (
    <Boton size="compact-sm" variant="light" tecla="F4" onClick={() => setQ(`$ ${buscado}`)}>
      Buscar las de {formatearDinero(Number(buscado) * 100)}
    </Boton>
  );

  // The footer takes the annulled sales out of the count: a total of 12 with 2 annulled reads as
  // 10 sales and 2 annulled. The `key` on the detail remounts it for another id, so an open
  // annulment dialog or a kept provisional copy does not carry over to the next sale.
  return (
    <Pagina titulo={tituloDePantalla('ventas')} subtitulo={<Hoy />}>
      <Lista
        nombre="Ventas"
        consulta={consulta}
        atrasada={consulta.isPlaceholderData || buscado !== q.trim()}
        total={data?.total}
        {...tramo}
        columnas={columnas(tiene('factura_electronica'))}
        clave={(v) => v.id}
        orden={orden}
        alOrdenar={setOrden}
        alAbrir={puede('ventas') ? (v) => ir(`/ventas/${v.id}`) : undefined}
        barra={
          <>
            <Buscador
              valor={q}
              alCambiar={setQ}
              ayuda={decir('Buscar por número, cliente, {producto} o $ importe')}
            />
            <Boton
              icono={IconFilter}
              tecla="F3"
              variant={puestos.length > 0 ? 'light' : 'default'}
              onClick={() => setFiltrando(true)}
            >
              Filtros
            </Boton>
            <CampoPeriodo valor={periodo} alCambiar={setPeriodo} />
            {puestos.length > 0 && <Text size="sm">{puestos.join(' · ')}</Text>}
          </>
        }
        mas={
          <Exportar
            camino="/ventas/exportar"
            parametros={parametros}
            aviso={
              data && data.total > VENTAS_EXPORTADAS
                ? `La planilla lleva ${formatearNumero(VENTAS_EXPORTADAS)} de las ${formatearNumero(data.total)} ventas. Para tenerlas todas, exportá por fechas.`
                : undefined
            }
          />
        }
        pie={
          data && (
            <>
              <span>
                {formatearCuantos(data.total - data.anuladas, 'venta')}
                {data.anuladas > 0 && ` y ${formatearCuantos(data.anuladas, 'anulada')}`}
              </span>
              {comoImporte}
              <span>
                Vendido <Dinero centavos={data.totalCentavos} fw={700} c="var(--mantine-color-text)" />
              </span>
            </>
          )
        }
        vacio={
          buscado || periodo !== 'siempre' || puestos.length > 0 ? (
            <Vacio
              icono={IconSearch}
              titulo="No encontramos ventas así"
              texto="Probá con otro dato, o pasá el ticket por el lector."
            >
              {comoImporte}
              <Boton onClick={verTodas}>Ver todas las ventas</Boton>
            </Vacio>
          ) : (
            <Vacio
              icono={IconReceipt}
              titulo="Todavía no hay ventas"
              texto="Cobrá la primera en Vender y la vas a encontrar acá."
            />
          )
        }
      />
      {filtrando && (
        <MasFiltros
          filtro={filtro}
          alElegir={(nuevo) => {
            // Applying and clearing both arrive here, and the dialog does not close itself, so the
            // second call is what takes it off the screen.
            setFiltro(nuevo);
            setFiltrando(false);
          }}
          alCerrar={() => setFiltrando(false)}
        />
      )}
      {abierta && (
        <DetalleVenta key={abierta.id} ventaId={Number(abierta.id)} alCerrar={() => ir('/ventas')} />
      )}
    </Pagina>
  );
}

/** What is typed in the search box; a link with `?q=` types it. */
function useBuscado() {
  // Null means the link has no `q`, and what was typed is left alone; an empty `?q=` does clear
  // the box. The initial state already has the link's text, so the first query uses it. The effect
  // depends on the link's value, not on `q`, which keeps it from overwriting what the user types
  // afterwards.
  const delEnlace = useSearchParams()[0].get('q');
  const [q, setQ] = useState(delEnlace ?? '');
  useEffect(() => {
    if (delEnlace !== null) setQ(delEnlace);
  }, [delEnlace]);
  return [q, setQ] as const;
}

function DosRenglones({ children }: { children: ReactNode }) {
  // Clamping to two lines needs text that can wrap, hence the explicit `whiteSpace`, which
  // overrides whatever the cell would pass down.
  return (
    <Text inherit lineClamp={2} lh={1.2} style={{ whiteSpace: 'normal' }}>
      {children}
    </Text>
  );
}

function Hoy() {
  const { data } = useVentasDeHoy();
  // A non-breaking space holds the subtitle's line while there is no data, so the page does not
  // jump when the figures arrive.
  if (!data) return '\u00a0';
  if (data.ventas === 0) return 'Hoy todavía no hubo ventas';
  return (
    <>
      Hoy: {formatearCuantos(data.ventas, 'venta')} por {formatearDinero(data.totalCentavos)}
    </>
  );
}
