/*
 * Defines the table columns that tell which unit an operation is about, what is still owed on it
 * and how far it has come. The state cell adds the reservation's deadline through HastaCuando, and
 * the debt cell leaves the choice of amount to Falta.
 */
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { formatearDia } from '#shared/formato.ts';
import { NOMBRE_ESTADO_OPERACION } from '#shared/rodados.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { conDominio, EnRojo, hoy } from '@/rodados/comun.tsx';

export function HastaCuando({ reservaHasta }: Operacion) {
  if (!reservaHasta) return null;
  // Strictly earlier than today: on its last day a reservation still reads 'Hasta', and 'Venció'
  // from the next.
  const vencida = reservaHasta < hoy();
  return (
    <EnRojo si={vencida}>
      {vencida ? 'Venció' : 'Hasta'} el {formatearDia(reservaHasta)}
    </EnRojo>
  );
}

export const UNIDAD: Columna<Operacion> = {
  titulo: 'Unidad',
  minimo: 13,
  celda: (o) => <Doble detalle={`Operación N.º ${o.numero}`}>{conDominio(o)}</Doble>,
};

/** What is missing, and how far it has come. */
export const COMO_ESTA: readonly Columna<Operacion>[] = [
  { titulo: 'Falta', ancho: 10, numero: true, celda: (o) => o.estado !== 'anulada' && <Falta {...o} /> },
  {
    titulo: 'Estado',
    ancho: 10.5,
    celda: (o) => (
      <Doble detalle={o.estado === 'reservada' && <HastaCuando {...o} />}>
        <Insignia estado={o.estado === 'boleto' ? 'Falta entregar' : NOMBRE_ESTADO_OPERACION[o.estado]} />
      </Doble>
    ),
  },
];

/** Until the delivery, nobody expects the lender's part yet. */
function Falta(o: Operacion) {
  const credito = o.estado === 'entregada' ? o.creditoPendienteCentavos : 0;
  // The first amount above 0 wins, in this order: the buyer's debt, the lender's, the instalments.
  // With 0, 500000 and 900000, a delivered operation shows 500000; before delivery the credit
  // counts as 0, so it shows 900000.
  const debe = [
    { centavos: o.faltaCentavos },
    { centavos: credito, detalle: `De ${o.creditoTerceroEntidad}` },
    { centavos: o.plan?.saldoCentavos ?? 0, detalle: 'En cuotas' },
  ].find(({ centavos }) => centavos > 0);
  if (!debe) return 'Nada';
  return (
    <Doble detalle={debe.detalle}>
      <Dinero centavos={debe.centavos} moneda={o.moneda} fw={600} />
    </Doble>
  );
}
