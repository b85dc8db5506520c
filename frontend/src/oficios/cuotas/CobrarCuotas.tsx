/*
 * Collects a payment on an instalment plan, split into what goes to the instalments and what is
 * late interest. Both amounts start from a proposal worked out from the plan and can be edited;
 * the form posts them along with the means of payment. The late interest proposed leaves out what
 * moraYaCobrada finds was already paid. Once collected, the updated plan goes back to the caller.
 */
import { Text } from '@mantine/core';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import type { PlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { calcularMora } from '#shared/financiacion.ts';
import { diasEntreFechas, fechaLocalISO, formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { CampoMedio } from '@/caja/CampoMedio.tsx';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

interface Props {
  plan: PlanPropio;
  alCobrar(plan: PlanPropio): void;
  alCerrar(): void;
}

/** It proposes what is late, or else the next instalment; the late interest is for whoever collects to decide. */
export function CobrarCuotas({ plan, alCobrar, alCerrar }: Props) {
  // The shortcuts below appear only if more is owed than the next instalment, and the late amount
  // only when it differs from both others. With 100 next, 300 late and 1000 in all there are
  // three; with 100 late there are two.
  const { saldoCentavos, atrasadoCentavos, moraCentavos } = plan;
  // The first with a balance, in the order of the schedule, or 0 when nothing is owed.
  const proxima = plan.cuadro.find((cuota) => cuota.saldoCentavos > 0)?.saldoCentavos ?? 0;
  const yaCobrada = moraYaCobrada(plan);
  // A late amount of 0 falls through to the next instalment, thanks to ||. If the interest to date
  // is 900 and 500 of it was paid, 400 is proposed.
  const f = useFormulario<{ importeCentavos: number | null; moraCentavos: number | null; medio: MedioCobro }>(
    {
      importeCentavos: atrasadoCentavos || proxima,
      moraCentavos: moraCentavos - yaCobrada,
      medio: 'efectivo',
    },
  );
  // For display and for the notice only: the two amounts are posted separately, and an empty field
  // counts as 0 here.
  const total = (f.datos.importeCentavos ?? 0) + (f.datos.moraCentavos ?? 0);
  const cobrar = useAccion((api) => api.post<PlanPropio>(`/bicis/cuotas/${plan.id}/cobrar`, f.datos), {
    aviso: `Cobraste ${formatearDinero(total)}`,
    enFormulario: true,
    // The dialog closes before the caller gets the plan, so whatever it shows next does not
    // compete with this one.
    alTerminar(cobrado) {
      abrirCajonTras([f.datos.medio]);
      alCerrar();
      alCobrar(cobrado);
    },
  });
  return (
    <Dialogo
      titulo={`Cobrarle a ${plan.cliente}`}
      subtitulo="Se descuenta de las cuotas más viejas."
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cobrar', ...cobrar }}
    >
      <Columnas>
        <CampoDinero
          label="Para las cuotas"
          required={!f.datos.moraCentavos}
          size="md"
          {...f.campo('importeCentavos')}
        />
        {moraCentavos > 0 && (
          <CampoDinero label="Interés por atraso" size="md" {...f.campo('moraCentavos')} />
        )}
      </Columnas>
      {proxima < saldoCentavos && (
        <Filtros
          nombre="Cuánto paga"
          {...f.campo('importeCentavos')}
          opciones={[
            { valor: proxima, titulo: 'Una cuota' },
            atrasadoCentavos > proxima &&
              atrasadoCentavos < saldoCentavos && { valor: atrasadoCentavos, titulo: 'Lo atrasado' },
            { valor: saldoCentavos, titulo: 'Todo el plan' },
          ]}
        />
      )}
      {moraCentavos > 0 && (
        <Text size="sm" c="dimmed">
          El interés por atraso, a hoy, da {formatearDinero(moraCentavos)}.
          {yaCobrada > 0 && ` De eso ya pagó ${formatearDinero(yaCobrada)}.`} Podés cambiarlo o perdonarlo.
        </Text>
      )}
      <CampoMedio conCheque {...f.campo('medio')} />
      <Dato fuerte titulo="A cobrar">
        <Dinero centavos={total} />
      </Dato>
    </Dialogo>
  );
}

/** Late interest counts from the due day whatever was collected meanwhile: this much of it would be charged twice. */
function moraYaCobrada({ cuadro, pagos, moraDiaria }: PlanPropio): number {
  // Only instalments still late matter, because the interest being proposed comes from them.
  const atrasadas = cuadro.filter((cuota) => cuota.diasAtraso > 0);
  // Payments carry a moment and instalments a day, so the moment is turned into a local day before
  // comparing the two as text.
  const diaDe = ({ fecha }: { fecha: string }) => fechaLocalISO(new Date(fecha));
  // A payment counts if it included late interest and came after the due day of some instalment
  // that is still late.
  const conMora = pagos.filter(
    (pago) => pago.moraCentavos > 0 && atrasadas.some((c) => c.vencimiento < diaDe(pago)),
  );
  // Takes the first as the latest, which relies on `pagos` coming newest first.
  const [ultimo] = conMora;
  if (!ultimo) return 0;
  // The rest of what they paid was the interest of instalments that are no longer owed.
  const hastaEntonces = sumarPor(atrasadas, ({ saldoCentavos, vencimiento }) =>
    calcularMora(saldoCentavos, moraDiaria, diasEntreFechas(vencimiento, diaDe(ultimo))),
  );
  // The smaller of two limits: the interest that today's balances had built up by the last such
  // payment, and the interest really paid. With 800 built up and 500 paid, 500 is deducted; with
  // 1000 paid, only 800, since the other 200 belonged to instalments already settled.
  return Math.min(
    hastaEntonces,
    sumarPor(conMora, (pago) => pago.moraCentavos),
  );
}
