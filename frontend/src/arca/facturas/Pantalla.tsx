/*
 * Lists the issued vouchers, filtered by text, period and state, and opens the chosen one in
 * FichaComprobante. The state filter lives in the address, so a link can open the list already
 * filtered; text and period are local and start over on each visit. The pages are asked for again
 * while a loaded row is pending. A separate summary gives the counts on the filters, the notices
 * above the list and the button that sends what is waiting.
 */
import { Alert, Group, Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconFileInvoice, IconSearch, IconSend } from '@tabler/icons-react';
import { useState } from 'react';
import { useSearchParams } from 'wouter';
import type { Pasada } from '#servidor/lib/arca/cola.ts';
import type { Comprobante, PaginaComprobantes } from '#servidor/lib/arca/comprobantes.ts';
import type { ResumenFacturas } from '#servidor/lib/arca/libro.ts';
import { numeroComprobante } from '#shared/arca.ts';
import { diaArgentino, formatearDia } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { usePaginas } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar, Filtros, PAUSA_AL_ESCRIBIR_MS } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoPeriodo } from '@/nucleo/componentes/CampoPeriodo.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { diasDe, type Periodo } from '@/nucleo/componentes/periodo.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { estadoDe } from '@/ventas/comprobantes/celdas.tsx';
import { estaPendiente } from '@/ventas/comprobantes/deVenta.ts';
import { CONFIGURACION, documentoDe } from '@/ventas/comprobantes/textos.ts';
import { FichaComprobante } from './FichaComprobante.tsx';
import { VENTAS_SIN_FACTURA } from './inicio.ts';
import { useResumen } from './resumen.ts';

/**
 * Built once outside the component, since no column depends on its state. A voucher without a date
 * of its own shows the Argentine day on which it was created.
 */
const COLUMNAS: readonly Columna<Comprobante>[] = [
  { titulo: 'Fecha', ancho: 7, celda: (c) => formatearDia(c.fecha ?? diaArgentino(new Date(c.creado))) },
  {
    titulo: 'Comprobante',
    ancho: 10,
    // A voucher may have no number yet. The detail is then false and the name stands alone.
    celda: (c) => (
      <Doble detalle={c.numero !== null && numeroComprobante(c.puntoVenta, c.numero)}>{c.nombre}</Doble>
    ),
  },
  {
    titulo: 'Cliente',
    minimo: 9,
    // An error takes the place of the document, so the reason can be read without opening the
    // voucher.
    celda: ({ receptor, error }) => (
      <Doble detalle={error ?? documentoDe(receptor)}>{receptor.nombre ?? 'Consumidor final'}</Doble>
    ),
  },
  { titulo: 'Venta', ancho: 6, prescindible: true, celda: (c) => c.ventaNumero && `N.º ${c.ventaNumero}` },
  { titulo: 'Estado', ancho: 10, celda: (c) => <Insignia estado={estadoDe(c)} /> },
  {
    titulo: 'Total',
    ancho: 9,
    numero: true,
    // Whatever isn't an invoice takes away from the total, so a credit note of 150000 centavos
    // shows as -150000.
    celda: (c) => <Dinero fw={600} centavos={c.clase === 'factura' ? c.totalCentavos : -c.totalCentavos} />,
  },
];

export default function Facturas() {
  const { puede } = useSesion();
  const [enlace, ponerEnlace] = useSearchParams();
  const estado = enlace.get('estado') ?? 'todas';
  // replace keeps a change of filter from adding a step to the browser's history. The object given
  // is the whole query, so other parameters in the address are dropped.
  const setEstado = (nuevo: string) => ponerEnlace({ estado: nuevo }, { replace: true });
  const [q, setQ] = useState('');
  // Trimmed before the pause, so a trailing space doesn't start another search.
  const [buscado] = useDebouncedValue(q.trim(), PAUSA_AL_ESCRIBIR_MS);
  const [periodo, setPeriodo] = useState<Periodo>('siempre');
  // Keeps the row as it was when clicked. The sheet asks for fresher data by itself, so the list's
  // refreshes needn't touch this copy.
  const [abierto, setAbierto] = useState<Comprobante>();
  const resumen = useResumen().data;
  // Kept apart from estado because the export takes it as it is: the Libro de IVA follows the text
  // and the days, but not the state chosen for the list.
  const filtro = { ...diasDe(periodo), q: buscado };
  const { consulta, ...tramo } = usePaginas(
    '/facturas',
    { ...filtro, estado },
    (p: PaginaComprobantes) => p.comprobantes,
    {
      cada: 2000,
      // One pending row among those loaded is enough to keep asking; once none is left, the
      // repeating stops.
      mientras: ({ filas }) => filas.some(estaPendiente),
    },
  );
  // Undefined until the first answer, which keeps the footer from counting 0 too early.
  const total = consulta.data?.total;

  // Resets the same three filters that make an empty list say that nothing matches. One left set
  // would keep that message instead of the one for a list with no invoices at all.
  const verTodas = () => {
    setQ('');
    setPeriodo('siempre');
    setEstado('todas');
  };

  // The list counts as behind in two cases: while it shows the previous answer's rows, and during
  // the pause between typing and asking, when the rows still belong to the former text.
  return (
    <Pagina
      titulo="Facturas emitidas"
      acciones={resumen?.configurada && resumen.pendientes > 0 && <MandarAhora />}
    >
      {resumen && <Avisos {...resumen} />}
      <Lista
        nombre="Facturas emitidas"
        consulta={consulta}
        atrasada={consulta.isPlaceholderData || buscado !== q.trim()}
        total={total}
        {...tramo}
        columnas={COLUMNAS}
        clave={(c) => c.id}
        alAbrir={setAbierto}
        barra={
          <>
            <Buscador valor={q} alCambiar={setQ} ayuda="Cliente, documento o número" />
            <Filtros
              nombre="Estado"
              valor={estado}
              alCambiar={setEstado}
              opciones={[
                { valor: 'todas', titulo: 'Todas' },
                { valor: 'autorizadas', titulo: 'Autorizadas' },
                { valor: 'pendientes', titulo: 'Esperando a ARCA', cuantos: resumen?.pendientes },
                { valor: 'rechazadas', titulo: 'Para revisar', cuantos: resumen?.rechazadas },
              ]}
            />
            <CampoPeriodo valor={periodo} alCambiar={setPeriodo} />
          </>
        }
        mas={<Exportar camino="/facturas/exportar" parametros={filtro} texto="Libro de IVA" />}
        pie={total !== undefined && <span>{formatearCuantos(total, 'comprobante')}</span>}
        vacio={
          buscado || periodo !== 'siempre' || estado !== 'todas' ? (
            <Vacio
              icono={IconSearch}
              titulo="No hay facturas así"
              texto="Probá con otro dato, otros días u otro estado."
            >
              <Boton onClick={verTodas}>Ver todas las facturas</Boton>
            </Vacio>
          ) : (
            <Vacio
              icono={IconFileInvoice}
              titulo="Todavía no hay facturas"
              texto={
                puede('ventas') &&
                'En Vender, apretá F5 antes de cobrar. Una venta ya cobrada se factura desde su detalle.'
              }
            />
          )
        }
      />
      {abierto && <FichaComprobante comprobante={abierto} alCerrar={() => setAbierto(undefined)} />}
    </Pagina>
  );
}

/**
 * Pushes the waiting vouchers at once. It is drawn only when ARCA is configured and the summary
 * counts some as pending.
 */
function MandarAhora() {
  const mandar = useAccion(
    async (api) => {
      const pasada = await api.post<Pasada>('/facturas/procesar');
      // It fails only when nothing went out and some still wait: 0 authorized with 3 pending
      // throws, 2 with 3 gives a notice with both numbers, and 0 with 0 says that none is waiting.
      if (pasada.autorizadas > 0 || pasada.pendientes === 0) return pasada;
      throw new ErrorApi(
        'Por ahora no salió ninguna.',
        'Abrí una para ver qué le pasa o para reintentarla ya.',
      );
    },
    {
      aviso: ({ autorizadas, pendientes }) =>
        pendientes > 0
          ? `ARCA autorizó ${autorizadas}; todavía esperan ${pendientes}`
          : 'No queda ninguna esperando',
    },
  );
  return (
    <Boton icono={IconSend} tecla="F4" loading={mandar.ocupada} onClick={mandar.hacer}>
      Mandar ahora
    </Boton>
  );
}

/**
 * Two independent notices: one while ARCA isn't connected, the other while there are sales without
 * an invoice. Facturar sends no list of sales, so it is the server that picks which ones go in,
 * and its answer tells those created from those that need the customer's data.
 */
function Avisos({ configurada, ventasSinFactura }: ResumenFacturas) {
  const { puede, abre } = useSesion();
  const ventas = formatearCuantos(ventasSinFactura, 'venta');
  const facturar = useAccion(
    (api) => api.post<{ creadas: number; necesitanDatos: number }>('/facturas/marcadas'),
    {
      pregunta: {
        titulo: `¿Facturar ${ventas} a consumidor final?`,
        texto:
          'Entran también las que tuvieron una factura descartada o anulada con nota de crédito. La que tenga que ir a nombre de alguien, facturala antes desde su venta.',
        boton: 'Facturar',
      },
      // With 5 creadas and 2 necesitanDatos, it says that five were requested and that 2 more are
      // to be completed. With 0 of the latter the sentence ends after the first part.
      aviso: ({ creadas, necesitanDatos }) =>
        `Pediste ${formatearCuantos(creadas, 'factura')}${necesitanDatos > 0 ? `, y ${necesitanDatos} más para completar con los datos del cliente` : ''}`,
    },
  );
  return (
    <>
      {!configurada && (
        <Alert color="orange" p="xs" role="note" flex="none">
          <b>Falta conectar Torvelo con ARCA:</b> hasta entonces las facturas esperan. Los pasos están en{' '}
          <Enlace a={abre('configuracion') && CONFIGURACION}>Configuración → Factura electrónica</Enlace>.
        </Alert>
      )}
      {ventasSinFactura > 0 && (
        <Group className="tarjeta" px="sm" py="0.375rem" gap="xs" justify="space-between">
          <Text size="sm">
            Falta la factura de <Enlace a={abre('ventas') && VENTAS_SIN_FACTURA}>{ventas}</Enlace>.
          </Text>
          {puede('facturacion', 'editar') && (
            <Boton size="xs" tecla="F6" loading={facturar.ocupada} onClick={facturar.hacer}>
              Facturar a consumidor final
            </Boton>
          )}
        </Group>
      )}
    </>
  );
}
