import { useEffect } from 'react';
import type { Lugares } from '@/ventas/vender/pasos.ts';
import { avisarSuelto } from './cancelar.ts';
import { cobroDe } from './reglas.ts';
import { useSueltos } from './sueltos.ts';

/** Charges that this page has seen in its sales: it says itself what becomes of them. */
const conocidos = new Set<number | undefined>();

/** After a power cut nobody remembers the charge that a customer went on to pay, until the service has asked about it. */
export default function AvisarSueltos({ venta }: Pick<Lugares['bajoElComprador'], 'venta'>) {
  const sueltos = useSueltos(venta, true);
  useEffect(() => {
    for (const id of [venta.porMercadoPago?.cobroId, ...venta.pagos.map(cobroDe)]) conocidos.add(id);
    for (const suelto of sueltos) if (!conocidos.has(suelto.id)) avisarSuelto(suelto);
  }, [venta, sueltos]);
  return null;
}
