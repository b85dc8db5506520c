/*
 * Holds what every list of plans says about how a plan stands: paid instalments, next due date,
 * balance and state. The state's wording is derived in one function, which the columns and the
 * plan's own record share.
 */
import type { ResumenPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { formatearDinero } from '#shared/formato.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Insignia, type NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { Plazo } from '@/nucleo/componentes/Plazo.tsx';

/**
 * Days of delay count just for a running plan: with 0 it is in course, from 1 on it is late.
 * Whatever is neither running nor paid is taken as void.
 */
export function estadoDelPlan({ estado, diasAtraso }: ResumenPlanPropio): NombreEstado {
  if (estado === 'vigente') return diasAtraso > 0 ? 'Atrasado' : 'En curso';
  return estado === 'pagado' ? 'Pagado' : 'Anulado';
}

/** How a plan stands, after the column that says which it is. */
export const COMO_VA: readonly Columna<ResumenPlanPropio>[] = [
  {
    titulo: 'Cuotas',
    ancho: 9.5,
    prescindible: true,
    celda: (p) => (
      <Doble
        detalle={`de ${formatearDinero(p.cuotaCentavos)}`}
      >{`Pagó ${p.cuotasPagadas} de ${p.cuotas}`}</Doble>
    ),
  },
  { titulo: 'Vence', ancho: 7.5, celda: (p) => p.proximoVencimiento && <Plazo dia={p.proximoVencimiento} /> },
  {
    titulo: 'Falta',
    ancho: 9,
    numero: true,
    // A zero balance leaves the cell blank instead of printing an amount.
    celda: (p) => p.saldoCentavos > 0 && <Dinero centavos={p.saldoCentavos} fw={600} />,
  },
  { titulo: 'Estado', ancho: 7, celda: (p) => <Insignia estado={estadoDelPlan(p)} /> },
];
