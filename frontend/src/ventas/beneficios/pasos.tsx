/*
 * Adds the frequent customer programme to the till: it loads a buyer's benefits and supplies the
 * pieces that show, offer, apply and report them. `beneficioSinUsar` decides what is worth
 * offering, and both the buyer's notice and the payment step rely on it. Without a connection the
 * offers vanish, and a benefit already chosen turns into a warning.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import type { Beneficios } from '#shared/frecuentes.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { CampoBeneficio } from './CampoBeneficio.tsx';

export const frecuentes: Pasos = {
  // With the feature off no request is made and the benefits are null, which the other pieces take
  // as nothing to show.
  leerComprador: async ({ id }) => ({
    beneficios: tiene('clientes_frecuentes') ? await leer<Beneficios>(`/clientes/${id}/beneficios`) : null,
  }),
  decir({ cliente }) {
    const puntos = cliente?.beneficios?.puntos;
    // Zero points are treated like no data: nothing is said.
    return puntos ? formatearCuantos(puntos, 'punto') : false;
  },
  partes: {
    comprador: ParaOfrecer,
    datosDelCliente: Puntos,
    descuento: CampoBeneficio,
    cobro: TodaviaSinUsar,
    sobreLoCobrado: PuntosGanados,
  },
};

function ParaOfrecer({ venta }: Lugares['comprador']) {
  const beneficio = beneficioSinUsar(venta);
  const desdeHoy = venta.cliente?.beneficios?.cumpleDesdeHoy && !venta.rebaja;
  // `useCelda` is a hook, so it has to stay first in this condition: placed after the `||` it
  // would be skipped on some renders and break React's hook order.
  if (useCelda(sinConexion) || !(beneficio || desdeHoy)) return null;
  return (
    <Text span display="block" size="xs" c={beneficio ? 'green' : 'orange'} fw={600}>
      {beneficio
        ? `${beneficio}: usalo con F4`
        : 'Su cumpleaños se anotó hoy: el descuento va a mano, con F4'}
    </Text>
  );
}

function Puntos({ cliente }: Lugares['datosDelCliente']) {
  // `||` rather than `??`, so that a customer with 0 points gives null too.
  return <Dato titulo="Puntos">{cliente.beneficios?.puntos || null}</Dato>;
}

function TodaviaSinUsar({ venta }: Lugares['cobro']) {
  const beneficio = beneficioSinUsar(venta);
  // This test comes before the check on `beneficio`, because offline the only thing that matters
  // is whether the sale already carries one.
  if (useCelda(sinConexion)) {
    return (
      venta.beneficio && (
        <Text size="xs" c="orange" fw={600} role="alert">
          Sin conexión no se pueden usar beneficios de clientes: volvé y sacalo con F4.
        </Text>
      )
    );
  }
  if (!beneficio) return null;
  return (
    <Text size="xs" c="green" fw={600}>
      {beneficio}: para usarlo, volvé y apretá F4.
    </Text>
  );
}

/**
 * Points can also go down: -30 is worded as 30 fewer, with the sign taken off by `Math.abs`. Zero
 * or no figure draws nothing.
 */
function PuntosGanados({ venta: { cliente, puntosGanados } }: Lugares['sobreLoCobrado']) {
  if (!puntosGanados) return null;
  const puntos = formatearCuantos(Math.abs(puntosGanados), 'punto');
  return (
    <Text size="sm">
      {puntosGanados > 0 ? `${cliente} sumó ${puntos}.` : `${cliente} tiene ${puntos} menos.`}
    </Text>
  );
}

/** What the customer has a right to, and the cashier should offer. */
function beneficioSinUsar({ cliente, beneficio }: Borrador): string | undefined {
  const suyos = cliente?.beneficios;
  // A fixed discount does not count as a choice made, since it is applied on its own; a birthday
  // or points benefit silences the offer. The birthday is named before points, and 3 redemptions
  // of 50000 centavos are offered as 150000.
  if (!suyos || (beneficio && beneficio.tipo !== 'fijo')) return undefined;
  if (suyos.cumpleanos) return `Tiene ${formatearPorcentaje(suyos.cumpleanos.porcentaje)} por su cumpleaños`;
  const canjeable = suyos.canjesPosibles * suyos.valorCanjeCentavos;
  return canjeable > 0 ? `Tiene ${formatearDinero(canjeable)} en puntos` : undefined;
}
