/*
 * Looks for one text in four places and shows what turns up in a single list. Screens are filtered
 * in memory, while products, customers and sales are asked of the service, each only for those
 * with access to them. `useHallazgos` brings them all to one row shape, and the dialog opens the
 * address of the chosen row. The code reader writes into the same text as the keyboard, so a scan
 * searches like typing.
 */
import { Text } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { PaginaVentas } from '#servidor/lib/ventas/historialVentas.ts';
import { formatearDinero } from '#shared/formato.ts';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { decirStock } from '@/catalogo/articulos.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { decirSaldo } from '@/clientes/saldo.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { irse } from '@/nucleo/componentes/salida.ts';
import { cuando } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { construidas } from './pantallas.ts';

interface Hallazgo {
  /**
   * Where the row leads, and also its key in the list, so each row needs an address of its own.
   */
  direccion: string;
  que: string;
  titulo: string;
  detalle?: string;
  /**
   * Already formatted for display. Screens have none, nor do customers whose balance isn't above
   * zero.
   */
  cifra?: string;
}

/**
 * Products are limited by the service, through `limite`; sales and customers are cut here once
 * they arrive. Screens have no limit.
 */
const DE_CADA_COSA = 6;

/** One box for the screens, the products, the customers and the sales that this person may open. */
export function BuscarTodo({ alCerrar }: { alCerrar(): void }) {
  const { decir } = useSesion();
  const [, ir] = useLocation();
  const [buscado, setBuscado] = useState('');
  // Trimmed for the search alone. The box keeps the text as typed, or the space between two words
  // would vanish before the second one could be written.
  const { hallazgos, buscando } = useHallazgos(buscado.trim());
  useLector(setBuscado);
  return (
    <Dialogo titulo="Buscar" ancho={40} alCerrar={alCerrar}>
      <div style={{ display: 'flex', flexDirection: 'column', height: 'min(26rem, 70vh)' }}>
        <Lista
          nombre="Resultados"
          barra={
            <Buscador
              valor={buscado}
              alCambiar={setBuscado}
              ayuda={decir('Pantalla, {producto}, cliente o venta')}
            />
          }
          filtro={buscado}
          filas={hallazgos}
          atrasada={buscando && hallazgos.length === 0}
          clave={(h) => h.direccion}
          columnas={[
            { titulo: 'Resultado', celda: (h) => <Doble detalle={h.detalle}>{h.titulo}</Doble> },
            { titulo: 'Importe', ancho: 9, numero: true, celda: (h) => h.cifra },
            {
              titulo: 'Qué es',
              ancho: 6,
              celda: (h) => (
                <Text inherit c="dimmed">
                  {h.que}
                </Text>
              ),
            },
          ]}
          alAbrir={({ direccion }) =>
            irse(() => {
              // Both steps sit inside `irse`, so the window doesn't close unless the move to the
              // other screen goes ahead too.
              alCerrar();
              ir(direccion);
            })
          }
          vacio={
            !buscando && (
              <Vacio icono={IconSearch} titulo="No encontramos nada" texto="Probá con otra palabra." />
            )
          }
        />
      </div>
    </Dialogo>
  );
}

function useHallazgos(q: string) {
  const sesion = useSesion();
  const pantallas = construidas(sesion.pantallas);
  // Null stands for nothing to ask: the person lacks access, or the box holds no more than spaces.
  const donde = (camino: string, permitido: boolean) => (permitido && q !== '' ? camino : null);
  const productos = useConsulta<ListaProductos>(donde('/productos', sesion.abre('productos')), {
    q,
    limite: DE_CADA_COSA,
  });
  // Being allowed to sell isn't enough: there must also be a screen on which to open a customer.
  // The 0 is no real customer, as only whether an address comes back matters.
  const veClientes = sesion.puede('ventas') && direccionCliente(sesion, 0) !== undefined;
  const clientes = useConsulta<Cliente[]>(donde('/clientes', veClientes), { q });
  // Sales are found by number only: '123' and '#123' are asked for, while '12a', a lone '#' or
  // nine digits are not.
  const ventas = useConsulta<PaginaVentas>(
    donde('/ventas/buscar', sesion.abre('ventas') && /^#?\d{1,8}$/.test(q)),
    {
      q,
    },
  );

  // This is the order on screen: screens, sales, products, customers. An answer that hasn't
  // arrived counts as an empty list, so the other rows don't wait for it.
  const hallazgos: Hallazgo[] = [
    ...pantallas
      .filter((p) => coincide(q, p.tituloVisible))
      .map((p) => ({ direccion: `/${p.id}`, que: 'Pantalla', titulo: p.tituloVisible })),
    ...(ventas.data?.ventas ?? []).slice(0, DE_CADA_COSA).map((v) => ({
      direccion: `/ventas/${v.id}`,
      que: 'Venta',
      titulo: tituloVenta(v) + (v.estado === 'anulada' ? ' (anulada)' : ''),
      detalle: `${cuando(v.fecha)} · ${v.cliente ?? v.articulos}`,
      cifra: formatearDinero(v.totalCentavos),
    })),
    ...(productos.data?.productos ?? []).map((p) => ({
      direccion: `/productos/${p.id}`,
      que: sesion.vocabulario.Producto,
      titulo: p.nombre,
      detalle: p.controlaStock ? decirStock(p) : undefined,
      cifra: formatearDinero(p.precioCentavos),
    })),
    ...(clientes.data ?? []).slice(0, DE_CADA_COSA).map((c) => ({
      direccion: direccionCliente(sesion, c.id) ?? '/',
      que: 'Cliente',
      titulo: c.nombre,
      detalle: c.telefono ?? undefined,
      cifra: c.saldoCentavos > 0 ? decirSaldo(c.saldoCentavos) : undefined,
    })),
  ];
  // One search still loading is enough, so the list doesn't say that nothing was found before all
  // three have finished.
  return { hallazgos, buscando: [productos, clientes, ventas].some((c) => c.isLoading) };
}
