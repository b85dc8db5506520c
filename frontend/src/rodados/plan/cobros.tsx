/*
 * Collects money for an instalment plan, either for some instalments or to settle it all today.
 * Both dialogs keep the late charge in a small form of their own, take the means, currency and
 * quote from usePago, and send everything through useCobro. CobrarCuotas lets the amount be typed
 * and previews which instalments it reaches; CancelarPlan works the amount out and just shows it.
 * Once the payment is recorded, its id goes back to the caller, which can show the receipt.
 */
import type { Cobrado } from '#servidor/lib/rodados/financiacion/cobrar.ts';
import type { Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { saldosAcumulados } from '#shared/financiacion.ts';
import { juntar } from '#shared/formato.ts';
import { formatearMoneda, loQueSePide, textoCuotas } from '#shared/rodados.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Nota } from '@/rodados/comun.tsx';
import { CamposPago, usePago } from '@/rodados/pago.tsx';

interface Props {
  plan: Plan;
  alCobrar(pagoId: number): void;
  alCerrar(): void;
}

/** It proposes what is late, or else the next instalment. */
export function CobrarCuotas(props: Props) {
  const { plan, alCerrar } = props;
  const f = useFormulario<{ mora: number | null }>({ mora: plan.moraPropuestaCentavos });
  const { mora } = f.datos;
  const pendientes = plan.detalle.filter((c) => c.saldoCentavos > 0);
  // With 30.000 late and 1.000 of late charge it proposes 31.000; with nothing late, the first
  // pending balance takes the place of the 30.000. Until the amount is typed, it follows changes
  // to the late charge.
  const pago = usePago(
    plan.moneda,
    (plan.atrasadoCentavos || (pendientes[0]?.saldoCentavos ?? 0)) + (mora ?? 0),
    saldosAcumulados(
      pendientes.map((c) => c.saldoCentavos),
      mora ?? 0,
    ),
  );
  const cobrar = useCobro('cobrar', props, { ...pago.datos, moraCentavos: mora ?? 0 });

  // The late charge is taken first and the remainder runs through the instalments in order. With a
  // charge of 1.000, balances of 10.000 each and 15.000 paid, 14.000 remain: the first is covered,
  // the second gets 4.000 and the third isn't reached. The filter changes resto as it goes, so it
  // depends on the order of pendientes.
  let resto = pago.equivalente - (mora ?? 0);
  const alcanzadas = pendientes.filter((c) => {
    const leLlega = resto > 0;
    resto -= c.saldoCentavos;
    return leLlega;
  });
  // What the last instalment reached will still lack: in that example, 20.000 + 1.000 - 15.000 =
  // 6.000. Zero or less means that it is covered.
  const queda = alcanzadas.reduce((suma, c) => suma + c.saldoCentavos, (mora ?? 0) - pago.equivalente);
  return (
    <Dialogo
      titulo="Cobrar cuotas"
      subtitulo={juntar(plan.cliente, plan.unidad)}
      ancho={40}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cobrar', ...cobrar }}
    >
      <CamposPago pago={pago} titulo="Cuánto paga" />
      <CampoMora plan={plan} {...f.campo('mora')} />
      {alcanzadas.length > 0 && (
        <Nota>
          Va a {alcanzadas.length === 1 ? 'la' : 'las'}{' '}
          {textoCuotas(
            alcanzadas.map((c) => c.numero),
            plan.cuotas,
          )}
          .
          {queda > 0 &&
            ` De la cuota ${alcanzadas.at(-1)?.numero} van a faltar ${formatearMoneda(queda, plan.moneda)}.`}
        </Nota>
      )}
    </Dialogo>
  );
}

export function CancelarPlan(props: Props) {
  const { plan, alCerrar } = props;
  const { moneda, saldoCentavos, quitaCancelacionCentavos: quita } = plan;
  const f = useFormulario<{ mora: number | null }>({ mora: plan.moraPropuestaCentavos });
  const { mora } = f.datos;
  // No proposal is passed because the amount isn't typed here; importeCentavos from this hook is
  // replaced below by the calculated one.
  const pago = usePago(moneda);
  const total = plan.cancelacionCentavos + (mora ?? 0);
  const recibida = pago.datos.moneda;
  // Recalculated whenever the late charge, the currency or the quote changes. It can be null, and
  // then no amount to receive is shown.
  const aRecibir = loQueSePide(total, moneda, recibida, pago.datos.cotizacion);
  // The amount on show is sent: if the plan changed meanwhile, the service refuses it.
  const cancelar = useCobro('cancelar', props, {
    ...pago.datos,
    importeCentavos: aRecibir,
    moraCentavos: mora ?? 0,
  });
  return (
    <Dialogo
      titulo="Cancelar el plan"
      subtitulo={`${plan.cliente} paga hoy todo lo que falta.`}
      ancho={40}
      alCerrar={alCerrar}
      enviar={{ texto: 'Cobrar todo', ...cancelar }}
    >
      <div>
        <Dato titulo="Falta del plan">
          <Dinero centavos={saldoCentavos} moneda={moneda} />
        </Dato>
        <Dato titulo="Se le quitan los intereses que no vencieron">
          <Dinero centavos={-quita} moneda={moneda} />
        </Dato>
        <Dato titulo="Mora">{mora ? <Dinero centavos={mora} moneda={moneda} /> : null}</Dato>
        <Dato fuerte titulo="Tiene que pagar">
          <Dinero centavos={total} moneda={moneda} />
        </Dato>
        <Dato fuerte titulo={recibida === 'USD' ? 'En dólares, sin centavos' : 'En pesos'}>
          {aRecibir !== null && aRecibir !== total && <Dinero centavos={aRecibir} moneda={recibida} />}
        </Dato>
      </div>
      <CamposPago pago={pago} />
      <CampoMora plan={plan} {...f.campo('mora')} />
    </Dialogo>
  );
}

function CampoMora({
  plan,
  ...campo
}: {
  plan: Plan;
  valor: number | null;
  alCambiar(mora: number | null): void;
}) {
  const { moraPropuestaCentavos: propuesta, moneda } = plan;
  // With no late charge proposed there is nothing to lower or forgive, and the form's value stays
  // at 0.
  if (propuesta === 0) return null;
  return (
    <CampoDinero
      label="Mora que se le cobra"
      description={`A hoy son ${formatearMoneda(propuesta, moneda)}. Se puede bajar o perdonar; lo que no se cobra ahora, no se cobra después.`}
      placeholder="Perdonada"
      moneda={moneda}
      {...campo}
    />
  );
}

type DatosCobro = ReturnType<typeof usePago>['datos'] & { moraCentavos: number };

function useCobro(que: 'cobrar' | 'cancelar', { plan, alCobrar }: Props, datos: DatosCobro) {
  return useAccion((api) => api.post<Cobrado>(`/financiacion/planes/${plan.id}/${que}`, datos), {
    aviso: `Cobraste ${formatearMoneda(datos.importeCentavos ?? 0, datos.moneda)}`,
    deshacer: true,
    enFormulario: true,
    // Just the means of payment goes to the cash drawer; then alCobrar hands the new payment to
    // the record, which closes the dialog.
    alTerminar({ pagoId }) {
      abrirCajonTras([datos.medio]);
      alCobrar(pagoId);
    },
  });
}
