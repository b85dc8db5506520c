/*
 * Shows what is to be paid and the buttons that charge it, or the outcome of the sale just charged
 * while that is in view. `registro` tells how far the charging has got and `cobrada` holds the
 * previous sale, both read from cells; the amounts of the current one come in `sumas`. Once there
 * is something to charge, Enter goes from starting a new sale back to charging.
 */
import { Text } from '@mantine/core';
import { IconCash } from '@tabler/icons-react';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { esMedio } from '#shared/ventas.ts';
import { type Cuenta, vueltoDe } from '@/caja/venta/cuentas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import type { Sumas } from './cuentas/sumas.ts';
import { importeDe } from './cuentas/textos.ts';
import { Importe } from './Importe.tsx';
import { cobrar, registro } from './mostrador/cobro.tsx';
import { cobrada, guardarCobrada } from './mostrador/estado.ts';
import clases from './Vender.module.css';

interface Props {
  sumas: Sumas;
  /** It has lines. */
  empezada: boolean;
  /** Something to charge is on its way. */
  enCamino: boolean;
}

/** The total and the keys that charge it; then the change, until the next sale starts. */
export function Total({ sumas, empezada, enCamino }: Props) {
  const paso = useCelda(registro);
  // Without a previous sale both are undefined, and the current sums are shown.
  const { venta: anterior, aLaVista } = useCelda(cobrada) ?? {};
  const vuelto = anterior ? vueltoDe(anterior) : 0;
  const devuelve = sumas.totalCentavos < 0;
  // With something on its way the button doesn't show as loading, whatever the registering is
  // doing.
  const ocupado = paso !== null && !enCamino;
  // A scan on its way is enough to enable charging. It also enables the exact cash button on a
  // negative total, which is otherwise disabled.
  const hayQueCobrar = empezada || enCamino;
  return (
    <section className={`tarjeta ${clases.total}`} aria-label="Cobro">
      {anterior && aLaVista ? (
        <Importe {...resultadoDe(anterior)} color="green" />
      ) : (
        <Importe {...importeDe(sumas)} color={devuelve || sumas.sobraCentavos > 0 ? 'orange' : undefined} />
      )}
      {/* The next customer's first scan may come before the change was handed over. */}
      {vuelto > 0 && !aLaVista && !devuelve && (
        <small className={clases.anterior}>Último vuelto: {formatearDinero(vuelto)}</small>
      )}
      {aLaVista && !hayQueCobrar ? (
        <Boton size="md" tecla="Enter" onClick={guardarCobrada}>
          Nueva venta
        </Boton>
      ) : (
        <Boton
          variant="filled"
          size="md"
          tecla="Enter"
          disabled={!hayQueCobrar}
          loading={ocupado}
          onClick={cobrar}
        >
          {devuelve ? 'Terminar el cambio' : 'Cobrar'}
        </Boton>
      )}
      <Boton
        icono={IconCash}
        tecla="F9"
        disabled={!hayQueCobrar || (devuelve && !enCamino) || ocupado}
        onClick={() => cobrar({ justo: true })}
      >
        Efectivo justo
      </Boton>
      {paso === 'comprobando' && (
        <Text size="sm" c="orange" fw={600} role="alert">
          No hubo respuesta. Estamos viendo si la venta se registró: no la cobres de nuevo.
        </Text>
      )}
    </section>
  );
}

/** Only money that came in was charged, or went out was given back: not what an account, a voucher or a plan takes. */
function resultadoDe(venta: Venta): Cuenta {
  // The order of the cases matters: a voucher that was issued comes before change, and change
  // before the money taken.
  const { totalCentavos, valeEmitido, pagos } = venta;
  if (valeEmitido) return { titulo: 'Vale por', centavos: valeEmitido.importeCentavos };
  const vuelto = vueltoDe(venta);
  if (vuelto > 0) return { titulo: 'Vuelto', centavos: vuelto };
  // Of a sale of 10,000, with 6,000 in a way that `esMedio` accepts and 4,000 in one that it
  // doesn't, this gives 6,000.
  const plata = sumarPor(pagos, (pago) => (esMedio(pago.medio) ? pago.cobradoCentavos : 0));
  const [primero, ...otros] = pagos;
  if (plata === 0 && primero) {
    // `every` is true of an empty list, so a single payment is titled with its own name. Different
    // ways together are just a total.
    const uno = otros.every((pago) => pago.medio === primero.medio);
    const titulo = totalCentavos < 0 ? 'Baja de lo que debe' : uno ? nombreMedio(primero.medio) : 'Total';
    return { titulo, centavos: Math.abs(totalCentavos) };
  }
  // Also reached with no payments at all, and then the amount is 0. What is given back adds up
  // negative, hence the `Math.abs`.
  return { titulo: totalCentavos < 0 ? 'Devuelto' : 'Cobrado', centavos: Math.abs(plata) };
}
