/*
 * Invoices a sale that is already registered: it gathers the customer's record and the amount,
 * opens DatosDelCliente with the best receptor known, and posts what the user confirms. The new
 * voucher goes back to the caller through alResponder.
 */
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { RECEPTOR_CONSUMIDOR_FINAL, type Receptor, receptorDeFicha } from '#shared/arca.ts';
import { useFichaCliente } from '@/clientes/useFichaCliente.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { DatosDelCliente } from './DatosDelCliente.tsx';

interface Props {
  venta: Venta;
  alResponder(factura: Comprobante): void;
  alCerrar(): void;
}

/** What can be invoiced of a registered sale. */
export const useFacturable = ({ id }: Venta, sePuede = true) =>
  useConsulta<{ totalCentavos: number }>(sePuede ? `/facturas/importe/${id}` : null).data?.totalCentavos;

/** Makes the invoice of a sale that was registered without one. */
export function Facturar({ venta, alResponder, alCerrar }: Props) {
  const ficha = useFichaCliente(venta.clienteId);
  const totalCentavos = useFacturable(venta);
  const facturar = useAccion(
    (api, receptor: Receptor) => api.post<Comprobante>('/facturas', { ventaId: venta.id, receptor }),
    { enFormulario: true, alTerminar: alResponder },
  );
  // The dialog decides on mount whether to warn, from the receptor and total it gets first, so it
  // isn't drawn before both are in.
  if (ficha.isLoading || totalCentavos === undefined) return null;
  // The customer's record comes first, then the receptor of the sale's last voucher, then a final
  // consumer.
  const suyo = ficha.data && receptorDeFicha(ficha.data.cliente);
  return (
    <DatosDelCliente
      receptor={suyo ?? venta.comprobantes.at(-1)?.receptor ?? RECEPTOR_CONSUMIDOR_FINAL}
      totalCentavos={totalCentavos}
      verbo="Hacer"
      enviar={facturar}
      alCerrar={alCerrar}
    />
  );
}
