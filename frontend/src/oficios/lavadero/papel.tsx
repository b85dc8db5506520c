/*
 * Turns a wash into the two texts that its customer gets: a printed ticket when the car comes in,
 * and a message when it is ready. Both read the amount and whether it was paid from the same
 * Lavado, so each reflects the moment at which it is made.
 */
import type { Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { formatearDinero } from '#shared/formato.ts';
import { mostrarPatente } from '#shared/vehiculos.ts';
import { Bloque, type Comprobante, Destacado, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { saludo, tuVehiculo } from '@/oficios/vehiculos/textos.ts';
import { senasDe } from './textos.ts';

/** What the customer keeps while the car is in. */
export function ticketDeEntrada(lavado: Lavado): Comprobante {
  return {
    titulo: `Lavado N.º ${lavado.numero}`,
    fecha: lavado.ingreso,
    sinSaludo: true,
    contenido: (
      <>
        <Destacado titulo={mostrarPatente(lavado.patente)}>{senasDe(lavado)}</Destacado>
        <Bloque>
          <Linea titulo="Cliente">{lavado.cliente}</Linea>
          <p>{lavado.servicios}</p>
          {lavado.conAbono && <p>Con abono.</p>}
          {lavado.notas && <p className="texto">{lavado.notas}</p>}
        </Bloque>
        <Bloque>
          <Importe fuerte titulo={lavado.cobrado ? 'Pagado' : 'A pagar'} centavos={lavado.totalCentavos} />
          <p>Presentá este ticket para retirar el vehículo.</p>
        </Bloque>
      </>
    ),
  };
}

/**
 * The amount is named when it is both unpaid and above zero: a wash that costs 0, or one already
 * paid, gets just the line about picking up the vehicle.
 */
export function avisoDeListo(lavado: Lavado, comercio: string): string {
  const debe = !lavado.cobrado && lavado.totalCentavos > 0;
  return redactar(
    [saludo(lavado.cliente, comercio)],
    [
      `Ya podés pasar a retirar ${tuVehiculo(lavado)}.`,
      debe && `Son ${formatearDinero(lavado.totalCentavos)}.`,
    ],
  );
}
