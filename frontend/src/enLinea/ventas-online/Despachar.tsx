/*
 * Turns an online sale into a sale of the shop and then offers its ticket. The first dialog shows
 * the amounts and settles whether there is an invoice; if so, a second one asks for the customer's
 * details before anything is sent. Both go through the same action, and the sale that the service
 * answers with is handed to the parent, which can then show the closing dialog.
 */
import { Text } from '@mantine/core';
import { IconSquare, IconSquareCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { VentaOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import type { Receptor } from '#shared/arca.ts';
import { formatearDinero } from '#shared/formato.ts';
import { receptorDeVentaOnline, totalDeVentaOnline } from '#shared/tiendas.ts';
import { DatosDelCliente } from '@/arca/facturas/DatosDelCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConfigSiVende } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { mensajeDeVenta, ticketDe } from '@/ventas/ticket.tsx';
import { nombreDe } from './textos.ts';

interface Props {
  venta: VentaOnline;
  /**
   * Gets the sale that the service has just created, not the online one.
   */
  alDespachar(venta: Venta): void;
  alCerrar(): void;
}

export function Despachar({ venta, alDespachar, alCerrar }: Props) {
  const { tiene } = useSesion();
  // Whoever only despatches can't read how the till invoices, and is asked.
  const modo = useConfigSiVende()?.facturacion;
  const { suma, descuento, total } = totalDeVentaOnline(venta);
  // A total of zero is offered no invoice. An unknown modo still is, since only "nunca" rules it
  // out.
  const seFactura = tiene('factura_electronica') && modo !== 'nunca' && total > 0;
  // Undefined until the button is pressed; until then the till's setting decides. After that the
  // choice wins, even over "siempre".
  const [elegido, setElegido] = useState<boolean>();
  const conFactura = seFactura && (elegido ?? modo === 'siempre');
  const [preguntando, setPreguntando] = useState(false);
  // The receptor alone decides: undefined dispatches without an invoice, and any other value asks
  // for one and travels with the request.
  const despachar = useAccion(
    (api, receptor: Receptor | undefined) =>
      api.post<{ venta: Venta }>(`/tiendas/ventas/${venta.id}/despachar`, {
        facturar: receptor !== undefined,
        receptor,
      }),
    { enFormulario: true, alTerminar: (hecho) => alDespachar(hecho.venta) },
  );
  return (
    <Dialogo
      titulo={`Despachar la ${nombreDe(venta)}`}
      subtitulo="Se registra como una venta ya cobrada por la tienda, y baja el stock."
      ancho={34}
      alCerrar={alCerrar}
      enviar={{
        ...despachar,
        texto: conFactura ? 'Seguir' : 'Despachar',
        // Must come after the spread, since it replaces the action's own hacer. With an invoice it
        // sends nothing yet: it opens DatosDelCliente, which is given the same action to send. The
        // button flips conFactura and not elegido, so its first press changes what is on screen:
        // under "siempre", from true to false.
        hacer: () => (conFactura ? setPreguntando(true) : despachar.hacer(undefined)),
      }}
      pie={
        seFactura && (
          <Boton
            mr="auto"
            variant={conFactura ? 'light' : 'default'}
            icono={conFactura ? IconSquareCheck : IconSquare}
            tecla="F5"
            aria-pressed={conFactura}
            onClick={() => setElegido(!conFactura)}
          >
            Con factura
          </Boton>
        )
      }
    >
      <div>
        {descuento > 0 && (
          <>
            <Dato titulo={decir('{Productos}')}>
              <Dinero centavos={suma} />
            </Dato>
            <Dato titulo="Descuento">
              <Dinero centavos={-descuento} />
            </Dato>
          </>
        )}
        <Dato titulo="Total de la venta" fuerte>
          <Dinero centavos={total} />
        </Dato>
      </div>
      {total < venta.totalCentavos && (
        <Text size="sm" c="dimmed">
          La tienda cobró {formatearDinero(venta.totalCentavos)}: el envío no entra en tu venta.
        </Text>
      )}
      {preguntando && (
        <DatosDelCliente
          receptor={receptorDeVentaOnline(venta)}
          totalCentavos={total}
          verbo="Despachar con"
          enviar={despachar}
          alCerrar={() => setPreguntando(false)}
        />
      )}
    </Dialogo>
  );
}

/** Its ticket, to go in the parcel. */
export function Despachada({
  venta,
  telefono,
  alCerrar,
}: {
  venta: Venta;
  /**
   * The caller passes it separately, for handing over the ticket; null when there is none.
   */
  telefono: string | null;
  alCerrar(): void;
}) {
  const { comercio } = useSesion();
  // An invoice isn't ready at this point, so each entry in comprobantes only gets a line telling
  // where it will turn up.
  return (
    <Dialogo
      titulo={`Despachada: es la venta N.º ${venta.numero}`}
      ancho={45}
      alCerrar={alCerrar}
      pie={
        <>
          <Entregar
            comprobante={ticketDe(venta)}
            mensaje={mensajeDeVenta(venta, comercio.nombre)}
            telefono={telefono}
          />
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Listo
          </Boton>
        </>
      }
    >
      <Dato titulo={venta.cliente} fuerte>
        <Dinero centavos={venta.totalCentavos} />
      </Dato>
      {venta.comprobantes.map(({ id, nombre }) => (
        <Text key={id} size="sm">
          La {nombre} se le pide sola a ARCA en un minuto, y queda en el detalle de la venta.
        </Text>
      ))}
    </Dialogo>
  );
}
