/*
 * Charges a payment on a customer's account, then swaps the form for its receipt. `pago` is the
 * switch: without it the form shows, and a successful charge fills it with the form's data and the
 * balance the service answered. Undoing empties it, and as this component stays mounted all along,
 * the form comes back with what was typed.
 */
import { TextInput } from '@mantine/core';
import { useState } from 'react';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { CamposCheque, type ChequeEscrito, chequeNuevo } from '@/caja/CamposCheque.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { decirDespues, decirSaldo } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Pago, Recibo } from './Recibo.tsx';

interface Props {
  cliente: Pick<Cliente, 'id' | 'nombre' | 'telefono' | 'saldoCentavos'>;
  /** The balance changed, by the payment or by its undo. The receipt stays on show until `alCerrar`. */
  alCobrar?(): void;
  alCerrar(): void;
}

interface Datos {
  importeCentavos: number | null;
  medio: MedioCobro;
  /**
   * Kept while another means is chosen, so switching back to the cheque doesn't lose what was
   * written.
   */
  cheque: ChequeEscrito;
  detalle: string;
}

/** Takes a payment into the till and offers its receipt. It asks for `cobraCuentas(sesion)`. */
export function CobrarCuenta({ cliente, alCobrar, alCerrar }: Props) {
  const { usuario } = useSesion();
  const [pago, setPago] = useState<Pago>();
  // Suggests paying the whole debt. With a balance of 0 or in the customer's favour there is
  // nothing to suggest, and the amount starts empty.
  const f = useFormulario<Datos>({
    importeCentavos: cliente.saldoCentavos > 0 ? cliente.saldoCentavos : null,
    medio: 'efectivo',
    cheque: chequeNuevo(cliente.nombre),
    detalle: '',
  });
  // An empty amount counts as 0. With a balance of 600000 and 200000 typed, `decirDespues` gets
  // 400000; paying more than the debt gives it a negative number, a balance in favour.
  const importeCentavos = f.datos.importeCentavos ?? 0;
  // The cheque takes the amount of the payment, as its own fields leave it out. With another means
  // this is undefined and, spread after `f.datos` in the request, it overrides the cheque still
  // kept in the form.
  const cheque = f.datos.medio === 'cheque' ? { ...f.datos.cheque, importeCentavos } : undefined;
  const cobrar = useAccion(
    (api) => api.post<Cliente>(`/clientes/${cliente.id}/pago`, { ...f.datos, cheque }),
    {
      aviso: `${cliente.nombre} pagó ${formatearDinero(importeCentavos)}`,
      deshacer: true,
      enFormulario: true,
      // The receipt takes the balance from this answer, since `cliente` here is the one from
      // before the payment.
      alTerminar(despues) {
        abrirCajonTras([f.datos.medio]);
        const fecha = new Date().toISOString();
        setPago({
          ...f.datos,
          importeCentavos,
          cheque,
          fecha,
          usuario: usuario.nombre,
          saldoCentavos: despues.saldoCentavos,
        });
        alCobrar?.();
      },
      // Back to the form, where what was wrong can be put right.
      alDeshacer() {
        setPago(undefined);
        alCobrar?.();
      },
    },
  );

  if (pago) return <Recibo cliente={cliente} pago={pago} alCerrar={alCerrar} />;
  return (
    <Dialogo
      titulo={`Cobrar a ${cliente.nombre}`}
      subtitulo={decirSaldo(cliente.saldoCentavos)}
      ancho={cheque ? 42 : 32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cobrar', ...cobrar }}
    >
      <CampoDinero
        label={cheque ? 'Importe del cheque' : 'Cuánto paga'}
        required
        size="lg"
        description={decirDespues(cliente.saldoCentavos - importeCentavos)}
        {...f.campo('importeCentavos')}
      />
      <CampoMedio conCheque {...f.campo('medio')} />
      {cheque && <CamposCheque sinImporte {...f.campo('cheque')} />}
      <TextInput label="Nota" placeholder="Si querés" maxLength={120} {...f.texto('detalle')} />
    </Dialogo>
  );
}
