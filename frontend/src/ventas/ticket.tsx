/*
 * Puts a sale into words for the customer, as a printed ticket and as a WhatsApp message. Both
 * take adjustments, total and payments from the same account helpers and share the rule for what
 * is still to be handed over, so the two versions agree on the figures. The order is the same in
 * both: items, adjustments, total, payments, pending deliveries, then points and vouchers. They
 * differ in the format of each part and in a few details that only one of them carries.
 */
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { dentroDe, formatearDia, formatearDinero, formatearNumero, juntar } from '#shared/formato.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import {
  ajustesDe,
  type Cuenta,
  facturaDemorada,
  pagosDe,
  tituloVenta,
  totalDe,
  valesConSaldo,
} from '@/caja/venta/cuentas.ts';
import { formatearCantidad, formatearInstante } from '@/nucleo/formato.ts';
import {
  Articulo,
  Bloque,
  type Comprobante,
  Destacado,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';
import { BarrasDeVale } from '@/ventas/vales/BarrasDeVale.tsx';

/** For `Entregar`, or for `comoPapel`. */
export function ticketDe(venta: Venta): Comprobante {
  const { fecha, anulada, valeEmitido, puntosGanados } = venta;
  const suFactura = facturaDemorada(venta);
  // A provisional sale gets no code, and its file name is made from its title and time instead.
  // Slashes and colons in the time become hyphens, since file systems do not accept them in names.
  // Points that are taken away arrive as a negative number and are printed without the sign under
  // a title of their own, so -30 reads as 30 discounted.
  return {
    titulo: tituloVenta(venta),
    fecha,
    archivo: venta.provisoria
      ? `${tituloVenta(venta)} ${formatearInstante(fecha).replace(/[/:]/g, '-')}`
      : undefined,
    codigo: venta.provisoria ? undefined : codigoDeVenta(venta.id),
    sinSaludo: anulada !== null,
    contenido: (
      <>
        {anulada && <Destacado titulo="VENTA ANULADA">{formatearInstante(anulada.fecha)}</Destacado>}
        <Bloque>
          <Linea titulo="Cliente">{venta.cliente}</Linea>
          <Linea titulo="Te atendió">{venta.vendedor ?? venta.usuario}</Linea>
        </Bloque>
        <Renglones renglones={venta.renglones} />
      </>
    ),
    final: (
      <>
        <Bloque>
          <Importes cuentas={ajustesDe(venta)} />
          <Importe fuerte {...totalDe(venta)} />
          <Importes cuentas={pagosDe(venta)} />
        </Bloque>
        <Bloque titulo={titularEntrega(venta)}>
          {sinEntregarDe(venta).map((r) => (
            <p key={r.id}>
              {formatearCantidad(r.sinEntregar, r.unidad)} × <Articulo nombre={r.nombre} />
            </p>
          ))}
        </Bloque>
        <Bloque>
          <Linea titulo="Puntos que sumaste">{puntosGanados > 0 && formatearNumero(puntosGanados)}</Linea>
          <Linea titulo="Puntos que se descuentan">
            {puntosGanados < 0 && formatearNumero(-puntosGanados)}
          </Linea>
          {venta.notas && <p className="texto">{venta.notas}</p>}
          {suFactura && <p className="texto">{suFactura}</p>}
        </Bloque>
        {valesConSaldo(venta).map((vale) => (
          <Destacado
            key={vale.codigo}
            titulo={`Quedan ${formatearDinero(vale.saldoCentavos)} en el vale ${vale.codigo}`}
          >
            {vale.vence && `Podés usarlos hasta el ${formatearDia(vale.vence)}`}
          </Destacado>
        ))}
        {valeEmitido && (
          <Destacado titulo={`Vale por ${formatearDinero(valeEmitido.importeCentavos)}`}>
            <BarrasDeVale codigo={valeEmitido.codigo} />
            <strong>{valeEmitido.codigo}</strong>
            Presentalo en tu próxima compra
            {valeEmitido.vence && `, hasta el ${formatearDia(valeEmitido.vence)}`}.
          </Destacado>
        )}
      </>
    ),
  };
}

/** Of what is paid and leaves in parts: whose ticket it is tells what the shop still owes. */
const sinEntregarDe = ({ anulada, renglones }: Venta) =>
  anulada ? [] : renglones.filter((r) => r.sinEntregar > 0);

/**
 * Carries today's date and not the sale's, because the pending quantities are those of the moment
 * it is drawn: a ticket printed again next week says what is missing then. The name of the
 * building job goes first when the sale has one.
 */
const titularEntrega = ({ obra }: Venta) =>
  juntar(obra?.nombre, `Falta entregar al ${formatearDia(dentroDe(0))}`);

/**
 * Returns the rows without a wrapper, so they sit in the same block as the total, which the ticket
 * places between two of these groups.
 */
function Importes({ cuentas }: { cuentas: readonly Cuenta[] }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: drawn once, and two payments may be alike.
  return cuentas.map((cuenta, lugar) => <Importe key={lugar} siempre {...cuenta} />);
}

/** The ticket as a WhatsApp message. */
export function mensajeDeVenta(venta: Venta, comercio: string): string {
  // The voucher issued with this sale is renamed to keep it apart from those that were used to
  // pay, which are listed with the balance they have left.
  const { anulada, valeEmitido: vale, puntosGanados } = venta;
  // Empty for a cancelled sale, however much was undelivered.
  const sinEntregar = sinEntregarDe(venta).map(
    (r) => `${formatearCantidad(r.sinEntregar, r.unidad)} × ${r.nombre}`,
  );
  // One line of "title: amount", used for items, accounts and vouchers alike, so that they all
  // read the same.
  const escribir = ({ titulo, centavos }: Cuenta) => `${titulo}: ${formatearDinero(centavos)}`;
  // Each array is one block of the message, and a condition that fails leaves a false or empty
  // value in its place instead of a line. Asterisks are WhatsApp's mark for bold. The delivery
  // heading is added only when something is pending, since it would otherwise stand over nothing.
  // The closing line says that the message is not valid as an invoice.
  return redactar(
    [
      `*${comercio}*`,
      `${tituloVenta(venta)} · ${formatearInstante(venta.fecha)}`,
      anulada && '*VENTA ANULADA*',
    ],
    lista(
      venta.renglones.map((r) =>
        escribir({
          titulo: `${formatearCantidad(r.cantidad, r.unidad)} × ${r.nombre}`,
          centavos: r.totalCentavos,
        }),
      ),
    ),
    [...ajustesDe(venta).map(escribir), `*${escribir(totalDe(venta))}*`, ...pagosDe(venta).map(escribir)],
    sinEntregar.length > 0 ? lista([`${titularEntrega(venta)}:`, ...sinEntregar]) : [],
    [
      puntosGanados > 0 && `Puntos que sumaste: ${formatearNumero(puntosGanados)}`,
      ...valesConSaldo(venta).map((usado) =>
        escribir({ titulo: `Queda en tu vale ${usado.codigo}`, centavos: usado.saldoCentavos }),
      ),
      vale && escribir({ titulo: `Tu vale ${vale.codigo}`, centavos: vale.importeCentavos }),
      vale?.vence && `Podés usarlo hasta el ${formatearDia(vale.vence)}`,
      facturaDemorada(venta),
      'Documento no válido como factura',
    ],
  );
}
