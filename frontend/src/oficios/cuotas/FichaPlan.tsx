/*
 * Shows one instalment plan in full, with the ways to collect on it, take back its latest
 * collection, and print or send its papers. The plan is fetched by its id, and the detail is drawn
 * once it is there. Two pieces of local state steer the dialogs: whether the collecting one is
 * open, and which receipt is on screen. A finished collection hands over an updated plan that goes
 * straight to the receipt, without waiting for the query to refresh. Balances, lateness and states
 * arrive computed in the plan; here they are just chosen and worded.
 */
import { Group } from '@mantine/core';
import { IconArrowBackUp, IconCash, IconReceipt } from '@tabler/icons-react';
import { useState } from 'react';
import type { CuotaPropia, PagoDeCuotas, PlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { queSePago } from '#shared/bicis.ts';
import { enMayuscula, formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { DevolverCobro } from '@/caja/DevolverCobro.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Ficha, Fila, Filas, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia, type NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { cuando, formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { VistaComprobante } from '@/nucleo/impresion/VistaComprobante.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnlaceVenta } from '@/ventas/papeles/enFicha.tsx';
import { CobrarCuotas } from './CobrarCuotas.tsx';
import { estadoDelPlan } from './columnas.tsx';
import { mensajeDelPlan, mensajeDelRecibo, planParaFirmar, reciboDe, tituloPlan } from './papel.tsx';

/**
 * The query hook sits inside a prop but still runs on every render, so the rules of hooks hold.
 * Detalle is created by the function child, and so takes a plan as a plain value and never deals
 * with loading or failure.
 */
export function FichaPlan({ id, alCerrar }: { id: number; alCerrar(): void }) {
  return (
    <Leida
      consulta={useConsulta<PlanPropio>(`/bicis/cuotas/${id}`)}
      titulo="Plan de cuotas"
      alCerrar={alCerrar}
    >
      {(plan) => <Detalle plan={plan} alCerrar={alCerrar} />}
    </Leida>
  );
}

/**
 * Typed as a Record over the server's union: a state added there stops this from compiling until
 * it gets a badge.
 */
const ESTADOS: Readonly<Record<CuotaPropia['estado'], NombreEstado>> = {
  pendiente: 'Pendiente',
  parcial: 'Con saldo',
  vencida: 'Vencida',
  pagada: 'Pagada',
};

/**
 * A receipt needs the plan as well as the payment, because the balance it prints is worked out
 * from the plan's own list of payments. Keeping both together ties the receipt to the plan that
 * came with that payment.
 */
interface Cobrado {
  plan: PlanPropio;
  /**
   * Undefined when a plan has no first payment to take; Recibo then draws nothing.
   */
  pago: PagoDeCuotas | undefined;
}

/**
 * Lays out the whole record. Lists and figures come from the plan prop, while the receipt on
 * screen comes from its own state and may hold a newer plan than the one drawn behind it. A void
 * plan shows its instalments without badges, and the amounts missing are told just while the plan
 * is running.
 */
function Detalle({ plan, alCerrar }: { plan: PlanPropio; alCerrar(): void }) {
  const { comercio, puede } = useSesion();
  const [cobrando, setCobrando] = useState(false);
  const [recibo, setRecibo] = useState<Cobrado>();
  // One permission covers collecting, undoing and refunding. Printing, sending and reading
  // receipts do not depend on it.
  const cobra = puede('cuotas', 'editar');
  // The payments are read as newest first: this takes the first as the latest, and so does the
  // receipt shown after collecting. With another order both would pick the wrong one. An empty
  // list gives undefined, and no button to take it back.
  const [ultimo] = plan.pagos;
  return (
    <Ficha
      titulo={plan.cliente}
      estado={estadoDelPlan(plan)}
      detalle={`${tituloPlan(plan)} · ${plan.articulos}`}
      alCerrar={alCerrar}
      cifras={<Cifras plan={plan} />}
      acciones={cobra && ultimo && <VolverElUltimo planId={plan.id} pago={ultimo} />}
      papel={
        <Entregar
          comprobante={planParaFirmar(plan)}
          mensaje={mensajeDelPlan(plan, comercio.nombre)}
          telefono={plan.telefono}
        />
      }
      principal={
        cobra &&
        plan.estado === 'vigente' && (
          <Boton variant="filled" icono={IconCash} tecla="F4" onClick={() => setCobrando(true)}>
            Cobrar
          </Boton>
        )
      }
    >
      <Filas titulo="Cuotas">
        {plan.cuadro.map((cuota) => (
          <Fila
            key={cuota.id}
            titulo={`Cuota ${cuota.numero} · ${formatearDia(cuota.vencimiento)}`}
            detalle={plan.estado === 'vigente' && loQueFalta(cuota)}
            centavos={cuota.importeCentavos}
          >
            {plan.estado !== 'anulado' && (
              <Group w="6rem" justify="end">
                <Insignia estado={ESTADOS[cuota.estado]} />
              </Group>
            )}
          </Fila>
        ))}
      </Filas>
      <Filas titulo="Cobros">
        {plan.pagos.map((pago) => (
          <Fila
            key={pago.id}
            titulo={enMayuscula(queSePago(pago.aCuotas)) + conMora(pago)}
            detalle={`${cuando(pago.fecha)} · ${nombreMedio(pago.medio)} · ${pago.usuario}`}
            centavos={pago.importeCentavos + pago.moraCentavos}
          >
            <BotonIcono
              icono={IconReceipt}
              titulo="Ver el recibo"
              onClick={() => setRecibo({ plan, pago })}
            />
          </Fila>
        ))}
      </Filas>
      <Filas titulo="Mercadería que volvió">
        {plan.devoluciones.map(({ id, fecha, ventaId, ventaNumero, importeCentavos }) => (
          <Fila
            key={id}
            titulo={<EnlaceVenta numero={ventaNumero} id={ventaId} />}
            detalle={`${cuando(fecha)} · Ya no lo debe`}
            centavos={importeCentavos}
          />
        ))}
      </Filas>
      <div>
        <Dato titulo="Financiado">{formatearDinero(plan.capitalCentavos)}</Dato>
        <Dato titulo="Interés por mes">{formatearPorcentaje(plan.interesMensual)}</Dato>
        <Dato titulo="Interés por día de atraso">{formatearPorcentaje(plan.moraDiaria)}</Dato>
        <Dato titulo="Celular">{plan.telefono}</Dato>
        <Dato titulo={cuando(plan.fecha)}>
          <EnlaceVenta numero={plan.ventaNumero} id={plan.ventaId} />
        </Dato>
      </div>
      {cobrando && (
        <CobrarCuotas
          plan={plan}
          alCobrar={(cobrado) => setRecibo({ plan: cobrado, pago: cobrado.pagos[0] })}
          alCerrar={() => setCobrando(false)}
        />
      )}
      {recibo && <Recibo {...recibo} alCerrar={() => setRecibo(undefined)} />}
    </Ficha>
  );
}

/**
 * What was paid is always shown. What is missing appears for a running plan, and what is overdue
 * when there is at least one day of delay. Late interest is told beside the overdue amount and not
 * added to it: 20.000 overdue with 600 of interest reads as 20.000, plus 600.
 */
function Cifras({ plan }: { plan: PlanPropio }) {
  return (
    <>
      <Cifra titulo="Pagó" detalle={`De ${formatearDinero(plan.totalCentavos)}`}>
        <Dinero centavos={plan.pagadoCentavos} />
      </Cifra>
      {plan.estado === 'vigente' && (
        <Cifra titulo="Falta" color="indigo">
          <Dinero centavos={plan.saldoCentavos} />
        </Cifra>
      )}
      {plan.diasAtraso > 0 && (
        <Cifra
          titulo="Atrasado"
          color="red"
          detalle={plan.moraCentavos > 0 && `Más ${formatearDinero(plan.moraCentavos)} de interés`}
        >
          <Dinero centavos={plan.atrasadoCentavos} />
        </Cifra>
      )}
    </>
  );
}

/**
 * The balance is told just for an instalment paid in part, since for an untouched one the row's
 * own amount already says it. Of 10.000 with 4.000 paid and three days late, it tells that 6.000
 * are missing and that it is 3 days late. One untouched and on time gives neither part.
 */
function loQueFalta({ pagadoCentavos, saldoCentavos, diasAtraso }: CuotaPropia): string {
  return juntar(
    pagadoCentavos > 0 && saldoCentavos > 0 && `Faltan ${formatearDinero(saldoCentavos)}`,
    diasAtraso > 0 && `${formatearCuantos(diasAtraso, 'día')} de atraso`,
  );
}

/**
 * Names the late interest inside a collection that also paid instalments. The row's amount is the
 * sum of both, so 10.000 with 300 of interest shows 10.300, and this suffix accounts for the 300.
 * When nothing went to instalments it adds nothing.
 */
const conMora = ({ importeCentavos, moraCentavos }: PagoDeCuotas) =>
  importeCentavos > 0 && moraCentavos > 0 ? `, con ${formatearDinero(moraCentavos)} por atraso` : '';

/** Once its till was counted, the money goes back out of today's. */
function VolverElUltimo({ planId, pago }: { planId: number; pago: PagoDeCuotas }) {
  const [devolviendo, setDevolviendo] = useState(false);
  const { deshacible, cobroId } = pago;
  // Three outcomes: a payment that can be undone gets the undo button; one that cannot, and has no
  // cobroId, gets nothing; the rest go on to the refund below. This return also narrows cobroId to
  // a number for the dialog. It comes after useState, so the hook runs in every case.
  if (deshacible || cobroId === null) return deshacible && <DeshacerCobro planId={planId} pago={pago} />;
  return (
    <>
      <Boton icono={IconArrowBackUp} tecla="Delete" onClick={() => setDevolviendo(true)}>
        Devolver el último cobro
      </Boton>
      {devolviendo && <DevolverCobro cobroId={cobroId} alCerrar={() => setDevolviendo(false)} />}
    </>
  );
}

/**
 * A component of its own because useAccion is a hook and could not be called from one branch of
 * VolverElUltimo. The amount in the question and in the notice includes the late interest, as that
 * left the customer's pocket too.
 */
function DeshacerCobro({ planId, pago }: { planId: number; pago: PagoDeCuotas }) {
  const plata = formatearDinero(pago.importeCentavos + pago.moraCentavos);
  // The payment's id travels with the request, so it names the very collection the question was
  // about and not simply the latest one.
  const deshacer = useAccion((api) => api.post(`/bicis/cuotas/${planId}/deshacer`, { pagoId: pago.id }), {
    pregunta: {
      titulo: `¿Deshacer el cobro de ${plata}?`,
      texto: 'Sale de la caja, y el cliente vuelve a deberlo.',
      boton: 'Deshacer el cobro',
      peligro: true,
    },
    aviso: `Se deshizo el cobro de ${plata}`,
  });
  return (
    <Boton icono={IconArrowBackUp} tecla="Delete" loading={deshacer.ocupada} onClick={deshacer.hacer}>
      Deshacer el último cobro
    </Boton>
  );
}

function Recibo({ plan, pago, alCerrar }: Cobrado & { alCerrar(): void }) {
  const { comercio } = useSesion();
  // Has to stay below useSesion: hooks must run in the same order whether or not there is a
  // payment.
  if (!pago) return null;
  // Built once and used for both the preview and the delivery, so what is seen is what gets
  // printed.
  const comprobante = reciboDe(plan, pago);
  const mensaje = mensajeDelRecibo(plan, pago, comercio.nombre);
  return (
    <Dialogo
      titulo={`Recibo de ${plan.cliente}`}
      ancho={38}
      alCerrar={alCerrar}
      pie={<Entregar comprobante={comprobante} mensaje={mensaje} telefono={plan.telefono} />}
    >
      <VistaComprobante comprobante={comprobante} />
    </Dialogo>
  );
}
