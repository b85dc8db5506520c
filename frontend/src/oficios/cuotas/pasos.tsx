/*
 * Adds a button to a finished sale that prints its instalment plan for signing. Sellers who may
 * read plans get the saved ones from the server; for the others the paper is rebuilt from the plan
 * last agreed at this till. Both ways end in the same printed form.
 */
import { IconSignature } from '@tabler/icons-react';
import type { PlanPropio, ResumenPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { type ConfigBicis, calcularPlanVenta, type PlanVenta } from '#shared/bicis.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { celda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { imprimirComprobante } from '@/nucleo/impresion/Entregar.tsx';
import { puede } from '@/nucleo/sesion/sesion.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { type PlanParaFirmar, planParaFirmar } from './papel.tsx';

/**
 * ParaFirmar is declared further down; function declarations are hoisted, so it can be used here.
 */
export const cuotas: Pasos = { partes: { bajoLoCobrado: ParaFirmar } };

/** The last plan that was agreed at this till. A seller who may not read the plans still has one signed. */
export const acordado = celda<{ clienteId?: number; capitalCentavos: number; plan: PlanVenta } | null>(null);

function ParaFirmar({ venta }: Lugares['bajoLoCobrado']) {
  const imprimir = useAccion(async (api) => {
    // Both branches give a list, so the printing below is the same. A sale may have more than one
    // plan, and each print is awaited before the next one starts.
    const planes = puede('cuotas') ? await leerPlanes(api, venta) : [await comoSeAcordo(api, venta)];
    for (const plan of planes) await imprimirComprobante(planParaFirmar(plan));
  });
  // Nothing to sign unless some part of the sale was really financed.
  if (!venta.pagos.some((pago) => pago.medio === 'plan' && pago.importeCentavos > 0)) return null;
  return (
    <Boton
      variant="light"
      icono={IconSignature}
      tecla="Alt+P"
      loading={imprimir.ocupada}
      onClick={imprimir.hacer}
    >
      Imprimir el plan para firmar
    </Boton>
  );
}

/**
 * The search goes by the sale's number but may hit other plans too, so the results are kept by the
 * sale's id. They are summaries without the schedule, hence one more request for each. If any of
 * those fails, Promise.all rejects and nothing is printed.
 */
async function leerPlanes(api: Api, { id, numero }: Venta): Promise<PlanPropio[]> {
  const hallados = await api.get<ResumenPlanPropio[]>('/bicis/cuotas', { q: numero });
  const suyos = hallados.filter((plan) => plan.ventaId === id);
  return Promise.all(suyos.map((plan) => api.get<PlanPropio>(`/bicis/cuotas/${plan.id}`)));
}

async function comoSeAcordo(api: Api, venta: Venta): Promise<PlanParaFirmar> {
  const ultimo = acordado.leer();
  // The cell holds just the last plan agreed, which may belong to another sale. It is accepted if
  // the customer matches and a financed payment has the very same amount: a plan for 50.000 does
  // not serve a sale that financed 40.000.
  const esElDeEsta =
    ultimo?.clienteId === venta.clienteId &&
    venta.pagos.some((p) => p.medio === 'plan' && p.importeCentavos === ultimo.capitalCentavos);
  if (!esElDeEsta) throw new ErrorApi('Este plan se imprime desde Cuotas.', 'Pedíselo a quien las cobra.');
  const { capitalCentavos, plan } = ultimo;
  // Calculated again from the agreed terms, as the cell does not keep the schedule. It is renamed
  // because the plan's own "cuotas", the count, is spread into the result and must not be
  // overwritten.
  const { cuotas: cuadro, interesCentavos, totalCentavos } = calcularPlanVenta(capitalCentavos, plan);
  // Lines with zero or negative quantity are left out of the articles. The daily late rate is not
  // part of the agreed plan, so it is read from the settings at this moment. There is no plan
  // number, and the paper's title goes without one.
  return {
    ...plan,
    ventaNumero: venta.numero,
    fecha: venta.fecha,
    cliente: venta.cliente ?? '',
    articulos: venta.renglones.flatMap((r) => (r.cantidad > 0 ? r.nombre : [])).join(', '),
    moraDiaria: (await api.get<ConfigBicis>('/bicis/config')).cuotas.moraDiaria,
    capitalCentavos,
    interesCentavos,
    totalCentavos,
    cuadro,
  };
}
