import type { CobroSuelto } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { type Borrador, esBorrador } from '@/ventas/vender/cuentas/borrador.ts';
import { useSinConfirmar } from '@/ventas/vender/mostrador/sinConfirmar.ts';
import { marcadosAMano } from './recordados.ts';
import { cobroDe } from './reglas.ts';

/** The service doesn't know of those that are in a sale not yet registered: this one, or one that waits. */
export function useSueltos(venta: Borrador, preguntar: boolean): CobroSuelto[] {
  const { data = [] } = useConsulta<CobroSuelto[]>(
    preguntar ? '/mercadopago/cobros-sueltos' : null,
    undefined,
    { cada: 15_000 },
  );
  const enEspera = useConsulta<VentaEnEspera[]>(data.length > 0 ? '/ventas/espera' : null);
  const enDuda = useSinConfirmar(data.length > 0 && Boolean(puesto.leer()?.sinConfirmar));
  if (!enEspera.data || enDuda.isLoading) return [];
  const apartadas = [
    ...enEspera.data.map(({ datos }) => datos),
    ...(enDuda.data ?? []).map((una) => una.borrador),
  ];
  const enUso = [venta, ...apartadas.filter(esBorrador)].flatMap(({ pagos }) => pagos.map(cobroDe));
  return data.filter(({ id }) => !enUso.includes(id) && !marcadosAMano.leer().includes(id));
}
