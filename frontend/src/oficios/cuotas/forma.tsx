/*
 * Offers the shop's own instalments as a way to pay at the till. It asks for a customer if the
 * sale has none, then opens the plan dialog, and the payment is sent once the plan is agreed. The
 * agreed plan is also left in a shared cell, from which the paper to sign can be rebuilt later.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { ConfigBicis, PlanVenta } from '#shared/bicis.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Cobrando, FormaDePago } from '@/ventas/vender/formas.ts';
import { ponerCliente } from '@/ventas/vender/mostrador/alDia.ts';
import { ArmarPlan } from './ArmarPlan.tsx';
import { acordado } from './pasos.tsx';

/** Who pays, then how much of the sale, then the plan with its very schedule. */
export function useCuotasPropias({
  venta: { cliente },
  pago,
  anterior,
  botonDe,
}: Cobrando): FormaDePago | false {
  const seOfrece = useSesion().tiene('cuotas_propias');
  // A null path stands for no request when the shop does not have this feature. The hook is still
  // called, since hooks cannot be skipped, and that is also why the early return comes after all
  // of them.
  const config = useConsulta<ConfigBicis>(seOfrece ? '/bicis/config' : null).data?.cuotas;
  const [armando, setArmando] = useState(false);
  const elegir = useAccion((_, elegido: Cliente) => ponerCliente(elegido));
  if (!seOfrece) return false;

  const boton = botonDe('Seguir', pago);
  // The real submission. The plan is remembered before the payment goes out, so it is already
  // there when the sale ends and its paper is asked for. The capital is this payment's amount,
  // which may be just part of the sale, and together with the customer it later tells whether the
  // plan belongs to a given sale.
  const acordar = (plan: PlanVenta) => {
    setArmando(false);
    acordado.poner({ clienteId: cliente?.id, capitalCentavos: pago.importeCentavos, plan });
    botonDe('Financiar', { ...pago, plan }).hacer();
  };
  return {
    medio: 'plan',
    tecla: 'P',
    importe: 'En cuotas, si es sólo una parte',
    campo: !cliente && (
      <ElegirCliente
        label="Quién paga en cuotas"
        required
        autoFocus
        conAlta
        valor={null}
        alCambiar={(c) => c && elegir.hacer(c)}
      />
    ),
    nota: cliente && (
      <>
        <Text size="sm">
          Paga en cuotas <b>{cliente.nombre}</b>.
        </Text>
        {armando && config && (
          <ArmarPlan
            cliente={cliente.nombre}
            capitalCentavos={pago.importeCentavos}
            propuesto={anterior?.plan ?? { interesMensual: config.interesMensual }}
            acordar={acordar}
            alCerrar={() => setArmando(false)}
          />
        )}
      </>
    ),
    enviar: {
      ...boton,
      texto: 'Armar el plan',
      // Replaces the button's own action: pressing it opens the dialog and sends nothing. It keeps
      // the other conditions of the original button and adds that there must be a customer.
      hacer: () => setArmando(true),
      ocupada: elegir.ocupada,
      deshabilitado: boton.deshabilitado || !cliente,
    },
  };
}
