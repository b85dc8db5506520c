import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import type { VentaSinConfirmar } from '#servidor/red/terminal/tipos.ts';
import { formatearDinero } from '#shared/formato.ts';
import { nombrarVenta } from '@/caja/venta/cuentas.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { enOrden, preguntar } from '@/ventas/vender/mostrador/cola.ts';
import { SIN_CONFIRMAR } from '@/ventas/vender/mostrador/sinConfirmar.ts';
import { DevolucionConfirmada, queDarle } from './DevolucionConfirmada.tsx';

const REINTENTO_MS = 5000;

let enCurso = false;

/** Sends the sales in doubt again under their ids, out of the cashier's way, until what it gives is called. */
export function confirmarLasEnDuda(): () => void {
  const reloj = setInterval(pasar, REINTENTO_MS);
  pasar();
  return () => clearInterval(reloj);
}

/** Nothing that fails here needs telling: the service notes a refusal, and any other failure gets another pass. */
async function pasar(): Promise<void> {
  if (enCurso || !puede('ventas')) return;
  enCurso = true;
  for (const venta of await api.get<VentaSinConfirmar[]>(SIN_CONFIRMAR).catch(() => [])) {
    if (venta.error === null) await confirmar(venta).catch(() => {});
  }
  enCurso = false;
  refrescar();
}

async function confirmar({ id, cuerpo }: VentaSinConfirmar): Promise<void> {
  const venta = await api.post<Venta>('/ventas', cuerpo, { 'tvl-id-venta': id });
  if (venta.totalCentavos < 0) {
    avisar(queDarle(venta), { detalle: `Se confirmó la devolución: es la ${nombrarVenta(venta)}.` });
    enOrden(() => preguntar((r) => <DevolucionConfirmada venta={venta} {...r} />));
    return;
  }
  avisar('Se confirmó la venta que había quedado apartada', {
    detalle: `Es la ${nombrarVenta(venta)}, por ${formatearDinero(venta.totalCentavos)}. Su ticket está en Ventas.`,
  });
}
