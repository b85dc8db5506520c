/*
 * Manages the instalment plans offered on credit cards. The list from the service is turned into
 * an object keyed by number of instalments, so that adding, changing and removing a plan are all
 * small sets of changes handed to elegir. Ajustes passes those changes to guardarPlanes, which
 * merges them into the plans as they stand and sends the full list. The Plan dialog only checks
 * and hands back a plan; it doesn't talk to the service itself.
 */
import { Text } from '@mantine/core';
import { IconPencil, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { formatearDinero } from '#shared/formato.ts';
import {
  entero,
  esPlanValido,
  PLANES_MAXIMO,
  type PlanCuotas,
  REVISAR_CUOTAS,
  recargoPago,
} from '#shared/ventas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Ajustes } from '@/nucleo/componentes/Ajustes.tsx';
import { Boton, BotonIcono, QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { CampoNumero, CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import clases from '../Configuracion.module.css';

/** In centavos: what a percentage is explained with. */
export const VENTA_DE_EJEMPLO = 1_000_000;

const CAMINO = '/comercio/cuotas';

/** The surcharge of each number of instalments; none where there is no such plan. */
type Recargos = Record<number, number | undefined>;

/**
 * Plans of 3 instalments at 10 and 6 at 20 become { 3: 10, 6: 20 }. The number of instalments is
 * the key, so two plans sharing it would collapse into the last one; the dialog refuses such
 * duplicates beforehand.
 */
const recargosDe = (planes: readonly PlanCuotas[]): Recargos =>
  Object.fromEntries(planes.map(({ cuotas, recargo }) => [cuotas, recargo]));

/** The service takes all plans at once. */
async function guardarPlanes(api: Api, cambios: Recargos) {
  // Reads the plans again just before writing, so the ones not being changed go back as the
  // service has them now and not as this screen loaded them. Changes are spread last to win over
  // the saved values.
  const recargos = { ...recargosDe(await api.get<PlanCuotas[]>(CAMINO)), ...cambios };
  // Object keys come back as strings, so the number of instalments has to be converted again.
  const planes = Object.entries(recargos).map(([cuotas, recargo]) => ({ cuotas: Number(cuotas), recargo }));
  // An undefined surcharge marks a removed plan. With { 3: 10, 6: 20 } saved and { 3: undefined }
  // as the change, only the plan of 6 is sent. The test is against undefined and not for
  // falsiness, because 0 is a real plan without interest.
  return api.put(
    CAMINO,
    planes.filter(({ recargo }) => recargo !== undefined),
  );
}

export function Cuotas() {
  // Three states in one: null is closed, an empty object opens the dialog to add, and an object
  // with a plan opens it to change that one.
  const [abierto, setAbierto] = useState<{ plan?: PlanCuotas } | null>(null);
  return (
    <Cargado consulta={useConsulta<PlanCuotas[]>(CAMINO)}>
      {(planes) => (
        <Ajustes guardado={recargosDe(planes)} guardar={guardarPlanes}>
          {({ elegir }) => {
            // The key must be present with undefined: a change that merely lacked it would leave
            // the saved plan in place after the merge. When a plan goes from 3 to 6 instalments,
            // the changes are { 3: undefined, 6: recargo }. If the number stays the same, the new
            // surcharge is spread later and replaces the undefined.
            const sin = ({ cuotas }: PlanCuotas): Recargos => ({ [cuotas]: undefined });
            return (
              <Tarjeta
                titulo="Cuotas con tarjeta de crédito"
                ayuda={`Hasta ${PLANES_MAXIMO} planes. El recargo del plan va en lugar del de Crédito.`}
                acciones={
                  <Boton
                    icono={IconPlus}
                    tecla="F2"
                    disabled={planes.length >= PLANES_MAXIMO}
                    onClick={() => setAbierto({})}
                  >
                    Agregar un plan
                  </Boton>
                }
              >
                {planes.length === 0 && (
                  <Text size="sm">No ofrecés cuotas: el crédito se cobra en un pago.</Text>
                )}
                <div className={clases.filas}>
                  {planes.map((plan) => (
                    <div key={nombrar(plan)}>
                      <Doble detalle={ejemplo(plan)}>{nombrar(plan)}</Doble>
                      <BotonIcono
                        icono={IconPencil}
                        titulo={`Cambiar el plan de ${plan.cuotas} cuotas`}
                        onClick={() => setAbierto({ plan })}
                      />
                      <QuitarFila
                        titulo={`Quitar el plan de ${plan.cuotas} cuotas`}
                        onClick={() => elegir(sin(plan))}
                      />
                    </div>
                  ))}
                </div>
                {abierto && (
                  <Plan
                    {...abierto}
                    otros={planes.filter((otro) => otro !== abierto.plan)}
                    alGuardar={(plan) =>
                      elegir({ ...(abierto.plan && sin(abierto.plan)), ...recargosDe([plan]) })
                    }
                    alCerrar={() => setAbierto(null)}
                  />
                )}
              </Tarjeta>
            );
          }}
        </Ajustes>
      )}
    </Cargado>
  );
}

/**
 * Also serves as the React key of each row, which works because no two plans share a number of
 * instalments.
 */
const nombrar = ({ cuotas, recargo }: PlanCuotas) =>
  `${cuotas} cuotas ${recargo ? `con ${formatearPorcentaje(recargo)} de recargo` : 'sin interés'}`;

function ejemplo({ cuotas, recargo }: PlanCuotas): string {
  // The surcharge is added to the whole sale before dividing. If recargoPago gives 200,000 on the
  // 1,000,000 of the example, three instalments are 400,000 centavos each. Without a surcharge the
  // division would give 333,333.33…, hence the pass through entero.
  const cuota = entero((VENTA_DE_EJEMPLO + recargoPago(VENTA_DE_EJEMPLO, recargo)) / cuotas);
  return `Por ${formatearDinero(VENTA_DE_EJEMPLO, { sinDecimales: true })}, ${cuotas} cuotas de ${formatearDinero(cuota)}`;
}

interface PropsPlan {
  plan?: PlanCuotas;
  /**
   * Comes without the plan being changed, so that keeping its number of instalments doesn't count
   * as a duplicate.
   */
  otros: readonly PlanCuotas[];
  alGuardar(plan: PlanCuotas): void;
  alCerrar(): void;
}

function Plan({ plan, otros, alGuardar, alCerrar }: PropsPlan) {
  // Null leaves a field empty when adding, so the user isn't shown a 0 they didn't type.
  const f = useFormulario({ cuotas: plan?.cuotas ?? null, recargo: plan?.recargo ?? null });
  // Turns empty fields into numbers so that the preview and the checks work on a complete plan at
  // every keystroke. An empty surcharge counts as 0, that is, without interest.
  const nuevo = { cuotas: f.datos.cuotas ?? 0, recargo: f.datos.recargo ?? 0 };
  const guardar = useAccion(
    async () => {
      // The service would drop it without a word, and the till would never reach the second of two alike.
      if (!esPlanValido(nuevo)) throw new ErrorApi(REVISAR_CUOTAS);
      if (otros.some(({ cuotas }) => cuotas === nuevo.cuotas))
        throw new ErrorApi(`Ya tenés un plan de ${nuevo.cuotas} cuotas.`);
      // Reached only when both checks pass, since a throw above keeps the dialog from finishing.
      // It passes the plan to elegir without waiting for the save, and alTerminar then closes the
      // dialog.
      alGuardar(nuevo);
    },
    { enFormulario: true, alTerminar: alCerrar },
  );
  return (
    <Dialogo
      titulo={plan ? 'Cambiar el plan' : 'Agregar un plan'}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
    >
      <Columnas minimo={8}>
        <CampoNumero label="Cuotas" required {...f.campo('cuotas')} />
        <CampoPorcentaje label="Recargo" required placeholder="0" decimales={1} {...f.campo('recargo')} />
      </Columnas>
      <Text size="sm" c="dimmed">
        {esPlanValido(nuevo) ? `${ejemplo(nuevo)}.` : 'De 2 a 36 cuotas.'}
      </Text>
    </Dialogo>
  );
}
