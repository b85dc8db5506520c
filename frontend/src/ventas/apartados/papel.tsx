/*
 * Words a reservation for three outlets: the printed receipt, the message with its details, and
 * the short reminder to come and pick it up. All three read the same `Sena` and change nothing.
 * The receipt and the message split on whether it is still `apartada`, since only then do a
 * balance and a deadline make sense, and all of them share the sentence for a deadline gone by.
 */
import type { PagoSena, Sena } from '#servidor/lib/ventas/senas.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDeSena } from '#shared/papeles.ts';
import { sumarPor } from '#shared/tablas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { formatearFecha } from '@/nucleo/formato.ts';
import {
  Articulo,
  Bloque,
  type Comprobante,
  Destacado,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { comoImpreso, conCantidad, enLineas, enUnaLinea } from '@/ventas/papeles/textos.ts';

/**
 * The sign of the amount tells a refund from a payment: -2000 reads as "Devolución" plus the
 * method, 2000 as the method alone.
 */
export const nombreDePago = ({ medio, importeCentavos }: PagoSena) =>
  importeCentavos < 0 ? `Devolución · ${nombreMedio(medio)}` : nombreMedio(medio);

/** What went towards the part that was picked up, while the rest stays reserved. */
export const usadoDe = ({ pagos, pagadoCentavos }: Sena) =>
  sumarPor(pagos, (p) => p.importeCentavos) - pagadoCentavos;

/**
 * Garments still held and those already picked up are printed apart. If payments add up to 10000
 * and 4000 remain on account, `usadoDe` gives 6000, printed as -6000 so that the payments block
 * explains the 4000 below it.
 */
export function comprobanteDe(sena: Sena): Comprobante {
  const { cliente, estado, items, retiradas, pagos, notas } = sena;
  // Controls the balance block and, together with `vencida`, the closing box. An open but overdue
  // reservation still prints its balance, yet gets the state in capitals and the past deadline
  // instead of the promise to hold the price.
  const abierta = estado === 'apartada';
  return {
    titulo: `Reserva de ${cliente}`,
    sinSaludo: true,
    contenido: (
      <>
        <Bloque>
          <Linea titulo="Teléfono">{sena.telefono}</Linea>
          <Linea titulo="Reservado el">{formatearFecha(sena.fecha)}</Linea>
        </Bloque>
        {items.length > 0 && <Renglones renglones={items.map(comoImpreso)} />}
        <Bloque titulo="Ya retirado">
          {retiradas.map((prenda) => (
            <p key={prenda.id}>
              <Articulo nombre={conCantidad(prenda)} />
            </p>
          ))}
        </Bloque>
        <Bloque titulo="Pagos">
          {pagos.map((pago) => (
            <Importe
              key={pago.fecha}
              titulo={`${formatearFecha(pago.fecha)} ${nombreDePago(pago)}`}
              centavos={pago.importeCentavos}
            />
          ))}
          <Importe titulo="Usado al retirar" centavos={-usadoDe(sena)} />
        </Bloque>
      </>
    ),
    final: (
      <>
        {abierta && (
          <Bloque>
            <Importe titulo="Total reservado" centavos={sena.totalCentavos} />
            <Importe siempre titulo="A cuenta" centavos={sena.pagadoCentavos} />
            <Importe fuerte titulo="Falta" centavos={sena.faltaCentavos} />
          </Bloque>
        )}
        <Bloque>{notas && <p className="texto">{notas}</p>}</Bloque>
        {abierta && !sena.vencida ? (
          <Destacado titulo={`Hasta el ${formatearDia(sena.vence)}`}>
            Te lo guardamos a este precio.
          </Destacado>
        ) : (
          <Destacado titulo={estadoDeSena(sena).toUpperCase()}>{sena.vencida && plazoPasado(sena)}</Destacado>
        )}
      </>
    ),
  };
}

const plazoPasado = ({ vence }: Sena) => `El plazo era hasta el ${formatearDia(vence)}.`;

export function mensajeDe(sena: Sena, comercio: string): string {
  const { cliente, items, retiradas, totalCentavos, pagadoCentavos, faltaCentavos, vence } = sena;
  const cabecera = [`*${comercio}*`, `Reserva de ${cliente}`];
  // A closed reservation leaves early with its state and its garments, picked up ones first, and
  // no amounts or deadline.
  if (sena.estado !== 'apartada') {
    return redactar([...cabecera, `*${estadoDeSena(sena)}*`], enLineas([...retiradas, ...items]));
  }
  // Each array is passed as its own group: heading, garments, amounts, deadline. The asterisks are
  // literal characters in the message text.
  return redactar(
    cabecera,
    enLineas(items),
    [
      `Total: ${formatearDinero(totalCentavos)}`,
      `A cuenta: ${formatearDinero(pagadoCentavos)}`,
      `*Falta: ${formatearDinero(faltaCentavos)}*`,
    ],
    [sena.vencida ? plazoPasado(sena) : `Te lo guardamos hasta el ${formatearDia(vence)}.`],
  );
}

/**
 * Takes the reservation as still open, for `estado` is not consulted here: the caller has to pick
 * the right ones. A balance of zero or less reads as already paid, and an overdue one asks whether
 * the customer will come.
 */
export function recordatorioDe(sena: Sena, comercio: string): string {
  const { items, vence, vencida, faltaCentavos } = sena;
  return redactar([
    `¡Hola! Te escribimos de ${comercio}. Tenemos guardada tu reserva: ${enUnaLinea(items)}.`,
    faltaCentavos > 0 ? `Falta pagar ${formatearDinero(faltaCentavos)}.` : 'Ya está paga.',
    vencida ? `${plazoPasado(sena)} ¿Pasás a buscarla?` : `Podés retirarla hasta el ${formatearDia(vence)}.`,
  ]);
}
