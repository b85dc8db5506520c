/*
 * Lets someone put together an instalment plan for an amount and see its figures before agreeing
 * to it. What is typed may have gaps; these are filled to make a complete plan, the plan is
 * checked, and only one without errors is calculated and shown. The confirm button depends on that
 * calculation, so `acordar` receives a plan that passed the checks. Saving it is up to the caller.
 */
import { NativeSelect, Text } from '@mantine/core';
import {
  CUOTAS_PROPIAS_MAXIMO,
  calcularPlanVenta,
  DIAS_HASTA_LA_PRIMERA_CUOTA,
  INTERES_MENSUAL_MAXIMO,
  type PlanVenta,
} from '#shared/bicis.ts';
import { type Frecuencia, NOMBRE_FRECUENCIA, sumarPeriodos } from '#shared/financiacion.ts';
import { dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { CampoFecha, CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';

interface Props {
  cliente: string;
  /**
   * The amount to finance, in cents and before interest.
   */
  capitalCentavos: number;
  propuesto: Partial<PlanVenta>;
  acordar(plan: PlanVenta): void;
  alCerrar(): void;
}

/**
 * The plan as it is being typed, where null stands for an emptied field.
 */
interface Escrito {
  cuotas: number | null;
  frecuencia: Frecuencia;
  /** One period from today, while it is left empty. */
  primerVencimiento: string | null;
  interesMensual: number | null;
}

const FRECUENCIAS = opcionesDe(NOMBRE_FRECUENCIA);

export function ArmarPlan({ cliente, capitalCentavos, propuesto, acordar, alCerrar }: Props) {
  // The proposal is spread last, so each value it carries wins over these defaults, and a plan
  // opened again shows what was chosen.
  const f = useFormulario<Escrito>({
    cuotas: 3,
    frecuencia: 'mensual',
    primerVencimiento: null,
    interesMensual: 0,
    ...propuesto,
  });
  const { frecuencia } = f.datos;
  // Each gap is filled differently. No number of instalments becomes 0, which revisar rejects; no
  // interest becomes 0, which is valid; no date becomes one period from today, the same day that
  // the placeholder shows.
  const plan: PlanVenta = {
    cuotas: f.datos.cuotas ?? 0,
    frecuencia,
    primerVencimiento: f.datos.primerVencimiento ?? sumarPeriodos(dentroDe(0), frecuencia, 1),
    interesMensual: f.datos.interesMensual ?? 0,
  };
  const errores = revisar(plan);
  // Each check gives either false or a message, so one message is enough to skip the calculation,
  // and with it the preview and the confirmation.
  const calculado = Object.values(errores).some(Boolean)
    ? undefined
    : calcularPlanVenta(capitalCentavos, plan);
  return (
    <Dialogo
      titulo={`${formatearDinero(capitalCentavos)} en cuotas`}
      subtitulo={cliente}
      ancho={44}
      alCerrar={alCerrar}
      enviar={{ texto: 'Confirmar el plan', hacer: () => acordar(plan), deshabilitado: !calculado }}
    >
      <Columnas minimo={8}>
        <CampoNumero label="Cuotas" required error={errores.cuotas} {...f.campo('cuotas')} />
        <NativeSelect label="Frecuencia" data={FRECUENCIAS} {...f.texto('frecuencia')} />
        <CampoFecha
          porVenir
          label="La primera vence"
          placeholder={formatearDia(plan.primerVencimiento)}
          error={errores.primerVencimiento}
          {...f.campo('primerVencimiento')}
        />
        <CampoPorcentaje
          label="Interés por mes"
          error={errores.interesMensual}
          {...f.campo('interesMensual')}
        />
      </Columnas>
      {calculado && (
        <>
          <output>
            <Text span display="block" fz="1.5rem" fw={700} className="cifra">
              {formatearCuantos(plan.cuotas, 'cuota')} de {formatearDinero(calculado.cuotaCentavos)}
            </Text>
            <Text span size="sm" c="dimmed">
              En total paga <Dinero centavos={calculado.totalCentavos} />,{' '}
              {calculado.interesCentavos > 0
                ? `con ${formatearDinero(calculado.interesCentavos)} de interés.`
                : 'sin interés.'}
            </Text>
          </output>
          <section aria-label="Vencimientos" style={{ columns: '15rem', columnGap: '1.5rem' }}>
            {calculado.cuotas.map(({ numero, vencimiento, importeCentavos }) => (
              <Dato key={numero} titulo={`${numero} · ${formatearDia(vencimiento)}`}>
                <Dinero centavos={importeCentavos} />
              </Dato>
            ))}
          </section>
        </>
      )}
    </Dialogo>
  );
}

/**
 * Both ends of each range are accepted: 1 instalment and the maximum pass, as do today and the
 * last day allowed. The dates are compared as strings, which follows the calendar only while they
 * are written year first, as in 2030-02-09 < 2030-10-01.
 */
function revisar({ cuotas, primerVencimiento, interesMensual }: PlanVenta) {
  return {
    cuotas: (cuotas < 1 || cuotas > CUOTAS_PROPIAS_MAXIMO) && `Entre 1 y ${CUOTAS_PROPIAS_MAXIMO}.`,
    primerVencimiento:
      (primerVencimiento < dentroDe(0) || primerVencimiento > dentroDe(DIAS_HASTA_LA_PRIMERA_CUOTA)) &&
      'Entre hoy y 4 meses.',
    interesMensual: interesMensual > INTERES_MENSUAL_MAXIMO && `Hasta ${INTERES_MENSUAL_MAXIMO} %.`,
  };
}
