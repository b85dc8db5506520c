/*
 * Shows one sale in a panel, loading it by id and asking again while an invoice of it is pending.
 * The loaded sale is handed down to small components that work out their own part from it, so the
 * sale itself is the one thing they share. A provisional sale is kept in state and takes a reduced
 * panel instead. What can be done depends on whether the sale is annulled, whether its till is
 * closed, what is left to return and what the user may edit.
 */
import { Alert, Divider, Group, Stack, Text } from '@mantine/core';
import { IconArrowBackUp, IconArrowsExchange, IconReceiptOff } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { useLocation } from 'wouter';
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDia, formatearDinero, formatearNumero, juntar } from '#shared/formato.ts';
import { ajustesDe, pagosDe, tituloVenta, totalDe, valesConSaldo } from '@/caja/venta/cuentas.ts';
import { direccionCliente } from '@/clientes/direccion.ts';
import { useFichaCliente } from '@/clientes/useFichaCliente.ts';
import { direccionVender } from '@/nucleo/alMostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { BotonQuitar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { cuando, cuantoPorCuanto, formatearCantidad } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { puede, tiene, useSesion } from '@/nucleo/sesion/sesion.ts';
import { estaPendiente } from '@/ventas/comprobantes/deVenta.ts';
import { FaltaDevolver, nombreConMarca } from '@/ventas/mercadoPago/devolucion.tsx';
import { AnularVenta, useDeshacerAnulacion } from './AnularVenta.tsx';
import { RemitosDeVenta, SusFacturas } from './agregados.ts';
import { Importes } from './Importes.tsx';
import { Provisoria } from './Provisoria.tsx';
import { mensajeDeVenta, ticketDe } from './ticket.tsx';

interface Props {
  ventaId: number;
  alCerrar(): void;
  /** Why it was opened, above all the rest. */
  children?: ReactNode;
}

/** A sale, and all that can still be done with it: its ticket again, an exchange, its annulment and the undo of that. */
export default function DetalleVenta({ ventaId, alCerrar, children }: Props) {
  // Read again once the main PC is back, that id would bring another sale.
  const [provisoria, setProvisoria] = useState<Venta>();
  const [anulando, setAnulando] = useState(false);
  // The kept copy counts only for the id it came with; another `ventaId` goes back to loading.
  const esta = provisoria?.id === ventaId ? provisoria : undefined;
  // While the kept copy is in use the path is null, so there is no id to read again.
  const consulta = useConsulta<Venta>(esta ? null : `/ventas/${ventaId}`, undefined, {
    cada: 1500,
    // `some` on an empty list is false, so a sale with no invoices gives no reason to keep asking
    // every 1500 ms.
    mientras: ({ comprobantes }) => comprobantes.some(estaPendiente),
  });
  const venta = consulta.data;
  // This return must stay below the hooks, since React needs the same ones called on every render.
  if (esta) return <VentaProvisoria venta={esta} alCerrar={alCerrar} />;
  // Setting state while rendering makes React run the component again at once. On that run `esta`
  // is set and the line above returns, which is what stops the cycle; it depends on the loaded
  // sale having the id that was asked for.
  if (venta?.provisoria) setProvisoria(venta);
  return (
    <Ficha
      titulo={venta ? tituloVenta(venta) : 'Venta'}
      detalle={venta && `${resumir(venta)}${venta.sinConexion ? ' · Sin conexión' : ''}`}
      alCerrar={alCerrar}
      acciones={venta && !venta.anulada && <Acciones venta={venta} alIrse={alCerrar} />}
      quitar={
        venta &&
        seAnula(venta) && (
          <BotonQuitar tecla="Delete" onClick={() => setAnulando(true)}>
            Anular
          </BotonQuitar>
        )
      }
      papel={venta && <SuTicket venta={venta} />}
    >
      {children}
      <Cargado consulta={consulta}>
        {(venta) => (
          <>
            {venta.anulada && <Anulada venta={venta} {...venta.anulada} />}
            <SusFacturas venta={venta} />
            <QueLlevo venta={venta} />
            <MasDatos venta={venta} />
            {tiene('remitos') && !venta.obra && <RemitosDeVenta venta={venta} />}
          </>
        )}
      </Cargado>
      {anulando && venta && <AnularVenta venta={venta} alCerrar={() => setAnulando(false)} />}
    </Ficha>
  );
}

/**
 * A closed till rules out annulment because its count would change afterwards. `Acciones` tests
 * the same flag to explain why the button is absent, so the two conditions have to change
 * together.
 */
const seAnula = ({ anulada, cajaCerrada }: Venta) => !anulada && !cajaCerrada && puede('ventas', 'editar');

/** One that is only in this register's copy: it can be read, and its ticket given again. */
export function VentaProvisoria({ venta, alCerrar }: { venta: Venta; alCerrar(): void }) {
  // Works from the sale it is given, without a query. No `acciones` or `quitar` is passed, so
  // neither an exchange nor an annulment can start here.
  return (
    <Ficha
      titulo={tituloVenta(venta)}
      detalle={resumir(venta)}
      alCerrar={alCerrar}
      papel={<SuTicket venta={venta} />}
    >
      <Provisoria venta={venta}>Para anularla o hacer un cambio, buscala entonces en Ventas.</Provisoria>
      <QueLlevo venta={venta} />
    </Ficha>
  );
}

const resumir = ({ totalCentavos, fecha, usuario }: Venta) =>
  `${formatearDinero(totalCentavos)} · ${cuando(fecha)} · Cobró ${usuario}`;

function QueLlevo({ venta }: { venta: Venta }) {
  // The amounts read downwards as a sum: adjustments, then the total, then how it was paid.
  // `Importes` maps its list, so a sale without adjustments adds no row above the total. The
  // `tabIndex` lets the keyboard focus the list of articles.
  return (
    <>
      <Stack component="ul" gap="xs" m={0} p={0} aria-label="Qué llevó" tabIndex={0}>
        {venta.renglones.map((renglon) => (
          <Renglon key={renglon.id} {...renglon} />
        ))}
      </Stack>
      <div>
        <Divider mb="xs" />
        <Importes cuentas={ajustesDe(venta)} />
        <Importes fuerte cuentas={[totalDe(venta)]} />
        <Importes cuentas={pagosDe(venta, nombreConMarca)} />
      </div>
    </>
  );
}

function Acciones({ venta, alIrse }: { venta: Venta; alIrse(): void }) {
  const [, ir] = useLocation();
  // One line with something left is enough. With 3 sold and 2 returned the exchange is offered;
  // with 3 of 3 returned on every line it is not.
  const quedaAlgo = venta.renglones.some((r) => r.cantidad > r.devueltoCantidad);
  // Closing comes first because the caller's `alCerrar` may itself navigate, as the sales screen
  // does by going to `/ventas`. In the opposite order that move would replace the one to the
  // exchange.
  const cambiar = () => {
    alIrse();
    ir(direccionVender('cambio', venta.id));
  };
  return (
    <>
      {quedaAlgo && (
        <Boton icono={IconArrowsExchange} tecla="F4" onClick={cambiar}>
          Cambio o devolución
        </Boton>
      )}
      {venta.cajaCerrada && puede('ventas', 'editar') && (
        <Text size="sm" c="dimmed">
          Su caja ya se cerró: no se puede anular.
        </Text>
      )}
    </>
  );
}

function Anulada({ venta, fecha, usuario, motivo }: { venta: Venta } & NonNullable<Venta['anulada']>) {
  // A single payment already returned through Mercado Pago withdraws the undo: the sale would
  // count as paid again while the customer has the money back.
  const devuelta = venta.pagos.some((pago) => pago.mercadoPago === 'devuelto');
  // Called even when the button below is not drawn, as a hook must be. It asks for nothing until
  // `hacer` runs.
  const deshacer = useDeshacerAnulacion(venta);
  return (
    <Alert color="red" p="sm" title="Venta anulada" role="note" icon={<IconReceiptOff aria-hidden />}>
      <Text size="sm">
        {cuando(fecha)} · {usuario}
        {motivo && ` · ${motivo}`}
      </Text>
      <FaltaDevolver venta={venta} />
      {puede('ventas', 'editar') && puede('actividad', 'editar') && !venta.cajaCerrada && !devuelta && (
        <Boton mt="xs" icono={IconArrowBackUp} tecla="F7" loading={deshacer.ocupada} onClick={deshacer.hacer}>
          Deshacer la anulación
        </Boton>
      )}
    </Alert>
  );
}

function Renglon(renglon: RenglonDeVenta) {
  const { cantidad, unidad, descuentoCentavos, devueltoCantidad, sinEntregar } = renglon;
  // A note that does not apply leaves false in its place for `juntar`. A line of 3 with 1
  // returned, no discount and nothing owed yields the quantity with its price, false, false, and
  // what was returned.
  const notas = [
    cuantoPorCuanto(cantidad, unidad, renglon.precioUnitarioCentavos),
    descuentoCentavos > 0 && `${formatearDinero(descuentoCentavos)} de descuento`,
    sinEntregar > 0 && `Falta entregar ${formatearCantidad(sinEntregar, unidad)}`,
    devueltoCantidad > 0 && `Ya devolvió ${formatearCantidad(devueltoCantidad, unidad)}`,
  ];
  return (
    <Group component="li" justify="space-between" align="start" wrap="nowrap" fz="sm">
      <div>
        <Text inherit fw={550}>
          {renglon.nombre}
        </Text>
        <Text size="xs" c="dimmed">
          {juntar(...notas)}
        </Text>
      </div>
      <Dinero centavos={renglon.totalCentavos} />
    </Group>
  );
}

function MasDatos({ venta }: { venta: Venta }) {
  // `puntosGanados` carries a sign and feeds two rows: 120 appears as points added, -50 as 50
  // taken away, and 0 gives neither row a value.
  const { cliente, clienteId, valeEmitido: vale, puntosGanados, pedido, orden, obra } = venta;
  const sesion = useSesion();
  // Compared with null rather than tested for truth, so an id of 0 would still count as a
  // customer. The links below follow the same pattern: when the session does not open that
  // section, `Enlace` gets false in place of a path and the number or name is still passed as its
  // content.
  const suFicha = clienteId !== null && direccionCliente(sesion, clienteId);
  return (
    <div>
      <Dato titulo="Cliente">{cliente && <Enlace a={suFicha}>{cliente}</Enlace>}</Dato>
      <Dato titulo="Pedido">
        {pedido && <Enlace a={sesion.abre('pedidos') && `/pedidos/${pedido.id}`}>N.º {pedido.numero}</Enlace>}
      </Dato>
      <Dato titulo="Orden de trabajo">
        {orden && <Enlace a={sesion.abre('ordenes') && `/ordenes/${orden.id}`}>N.º {orden.numero}</Enlace>}
      </Dato>
      <Dato titulo="Se entrega por partes">
        {obra && <Enlace a={sesion.abre('obras') && `/obras/${obra.id}`}>{obra.nombre}</Enlace>}
      </Dato>
      <Dato titulo="Vendió">{venta.vendedor}</Dato>
      <Dato titulo="Puntos que sumó">{puntosGanados > 0 && formatearNumero(puntosGanados)}</Dato>
      <Dato titulo="Puntos que se le descontaron">
        {puntosGanados < 0 && formatearNumero(-puntosGanados)}
      </Dato>
      {valesConSaldo(venta).map((pago) => (
        <Dato key={pago.codigo} titulo={`Queda en el vale ${pago.codigo}`}>
          {formatearDinero(pago.saldoCentavos)}
          {pago.vence && `, hasta el ${formatearDia(pago.vence)}`}
        </Dato>
      ))}
      <Dato titulo="Vale que se llevó">
        {vale && `${vale.codigo} por ${formatearDinero(vale.importeCentavos)}`}
      </Dato>
      <Dato titulo="Nota">{venta.notas}</Dato>
    </div>
  );
}

function SuTicket({ venta }: { venta: Venta }) {
  const sesion = useSesion();
  // The ticket does not wait for the customer's record. Until it arrives, or when the sale has no
  // customer, `telefono` is undefined.
  const cliente = useFichaCliente(venta.clienteId).data?.cliente;
  return (
    <Entregar
      comprobante={ticketDe(venta)}
      mensaje={mensajeDeVenta(venta, sesion.comercio.nombre)}
      telefono={cliente?.telefono}
    />
  );
}
