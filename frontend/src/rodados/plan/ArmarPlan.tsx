/*
 * Draws up an instalment plan for what an operation still lacks, showing the resulting schedule
 * while the terms are typed. The terms and the guarantee live in two separate forms that are
 * joined in one request when the plan is sent. On each render the terms, with their defaults
 * filled in, go through prever, and Previsto shows the totals and the instalments; until the terms
 * suffice, a note with the limits takes its place. The preview and the request start from the same
 * completed terms, so a default has to be filled in before both.
 */
import { NativeSelect, Text, TextInput } from '@mantine/core';
import type { ConfigFinanciacion } from '#servidor/lib/rodados/financiacion/config.ts';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import {
  type CuotaCalculada,
  calcularPlan,
  type Frecuencia,
  type Metodo,
  NOMBRE_FRECUENCIA,
  type PlanCalculado,
  sumarPeriodos,
} from '#shared/financiacion.ts';
import { formatearDia, formatearNumero, juntar } from '#shared/formato.ts';
import { formatearMoneda, LIMITES_DE_PLAN, type Moneda } from '#shared/rodados.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoDinero, CampoFecha, CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { opcionesDe, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import { hoy, Nota } from '@/rodados/comun.tsx';
import { CamposGarantia, garantiaDe } from './Garantia.tsx';
import { decirCuotas } from './textos.ts';

/**
 * A null is a field left blank, and what that means depends on the field: no capital or no number
 * of instalments means no preview, while no rate means a plan without interest.
 */
interface Datos {
  capitalCentavos: number | null;
  cuotas: number | null;
  frecuencia: Frecuencia;
  metodo: Metodo;
  tasa: number | null;
  /** One period from today, until it is touched. */
  primerVencimiento?: string | null;
  /** Empty: the setting's. */
  moraDiaria: number | null;
  notas: string;
}

export function ArmarPlan({ operacion, alCerrar }: { operacion: Operacion; alCerrar(): void }) {
  const { id, moneda, faltaCentavos, cliente } = operacion;
  // Used just for the placeholder of the daily late charge, so the panel works before the setting
  // arrives; a blank field is sent as null, not as the number on show.
  const config = useConsulta<ConfigFinanciacion>('/financiacion/config').data;
  // primerVencimiento is left out on purpose: while it is undefined, the default below can follow
  // the frequency.
  const f = useFormulario<Datos>({
    capitalCentavos: faltaCentavos,
    cuotas: null,
    frecuencia: 'mensual',
    metodo: 'frances',
    tasa: null,
    moraDiaria: null,
    notas: '',
  });
  const garantia = useFormulario(garantiaDe());
  // The default replaces undefined but not null. Changing the frequency moves an untouched date,
  // to one month from today for a monthly plan, whereas a date that was cleared stays empty and
  // removes the preview.
  const { frecuencia, metodo, primerVencimiento = sumarPeriodos(hoy(), frecuencia, 1) } = f.datos;
  // The overrides come after the spread so that they win: a blank capital becomes 0, which prever
  // treats as missing, and the proposed date is sent even if nobody touched it.
  const datos = { ...f.datos, capitalCentavos: f.datos.capitalCentavos ?? 0, primerVencimiento };
  const armar = useAccion(
    (api) => api.post('/financiacion/planes', { operacionId: id, ...datos, ...garantia.datos }),
    {
      aviso: 'Plan de cuotas armado',
      deshacer: true,
      enFormulario: true,
      alTerminar: () => alCerrar(),
    },
  );
  const previsto = prever(datos);
  return (
    <Panel
      titulo="Financiar en cuotas"
      subtitulo={juntar(cliente, `faltan ${formatearMoneda(faltaCentavos, moneda)}`)}
      ancho={46}
      alCerrar={alCerrar}
      enviar={{ texto: 'Armar el plan', ...armar }}
    >
      <Columnas minimo={9.5}>
        <CampoDinero label="Cuánto se financia" required moneda={moneda} {...f.campo('capitalCentavos')} />
        <CampoNumero label="Cuotas" required maxLength={3} {...f.campo('cuotas')} />
        <CampoPorcentaje
          label={metodo === 'frances' ? 'Tasa anual (TNA)' : 'Tasa por mes'}
          data-ofrece
          placeholder="Sin interés"
          {...f.campo('tasa')}
        />
        <NativeSelect
          label="Sistema"
          data={opcionesDe({ frances: 'Francés', directo: 'Directo' })}
          {...f.texto('metodo')}
        />
        <NativeSelect label="Frecuencia" data={opcionesDe(NOMBRE_FRECUENCIA)} {...f.texto('frecuencia')} />
        <CampoFecha
          porVenir
          label="Primer vencimiento"
          required
          valor={primerVencimiento}
          alCambiar={f.campo('primerVencimiento').alCambiar}
        />
        <CampoPorcentaje
          label="Mora por día"
          decimales={3}
          placeholder={config && formatearNumero(config.moraDiaria)}
          {...f.campo('moraDiaria')}
        />
        <TextInput label="Notas" maxLength={500} {...f.texto('notas')} />
      </Columnas>
      <CamposGarantia {...garantia} />
      {previsto ? (
        <Previsto plan={previsto} frecuencia={frecuencia} moneda={moneda} />
      ) : (
        <Nota>
          Con el importe, de 1 a {LIMITES_DE_PLAN.cuotas} cuotas y una tasa de hasta {LIMITES_DE_PLAN[metodo]}{' '}
          %, acá ves cómo queda.
        </Nota>
      )}
    </Panel>
  );
}

/** With the arithmetic that the service stores it with. */
function prever({
  capitalCentavos,
  cuotas,
  frecuencia,
  metodo,
  tasa,
  primerVencimiento,
}: Datos): PlanCalculado | null {
  // Zero counts as missing too, so neither a capital of 0 nor 0 instalments reaches the
  // calculation.
  if (!capitalCentavos || !cuotas || !primerVencimiento) return null;
  // The limits are inclusive, and the one for the rate depends on the method, because the rate is
  // yearly for 'frances' and monthly for 'directo'. Switching the method can therefore make the
  // preview disappear with the same number typed.
  if (cuotas > LIMITES_DE_PLAN.cuotas || (tasa ?? 0) > LIMITES_DE_PLAN[metodo]) return null;
  return calcularPlan({ capitalCentavos, cuotas, frecuencia, metodo, tasa: tasa ?? 0, primerVencimiento });
}

function Previsto({
  plan,
  frecuencia,
  moneda,
}: {
  /**
   * Here plan.cuotas is the list of calculated instalments; in the stored plan that FichaPlan
   * shows, cuotas is their number and detalle is the list.
   */
  plan: PlanCalculado;
  frecuencia: Frecuencia;
  moneda: Moneda;
}) {
  // Builds one money column from its title and the field it reads, so the three amounts share
  // width, alignment and currency. The due date is excluded because it isn't an amount in
  // centavos.
  const importe = (titulo: string, cual: Exclude<keyof CuotaCalculada, 'vencimiento'>) => ({
    titulo,
    minimo: 8,
    numero: true,
    celda: (c: CuotaCalculada) => <Dinero centavos={c[cual]} moneda={moneda} />,
  });
  return (
    <>
      <div>
        <Text fw={700} fz="lg">
          {decirCuotas(plan.cuotas, frecuencia, moneda)}
        </Text>
        <Nota>
          {juntar(
            `Total ${formatearMoneda(plan.totalCentavos, moneda)}`,
            `intereses ${formatearMoneda(plan.interesCentavos, moneda)}`,
            `TNA ${formatearPorcentaje(plan.tna)}`,
            `TEA y CFT ${formatearPorcentaje(plan.tea)}`,
          )}
        </Nota>
      </div>
      <Lista
        nombre="Cuotas del plan"
        altoMaximo={20}
        filas={plan.cuotas}
        clave={(c) => c.numero}
        vacio={null}
        columnas={[
          { titulo: 'N.º', ancho: 4, celda: (c) => c.numero },
          { titulo: 'Vence', ancho: 7, celda: (c) => formatearDia(c.vencimiento) },
          importe('Capital', 'capitalCentavos'),
          importe('Interés', 'interesCentavos'),
          importe('Cuota', 'importeCentavos'),
        ]}
      />
    </>
  );
}
