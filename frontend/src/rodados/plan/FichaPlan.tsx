/*
 * Shows a stored instalment plan with its figures, instalments, receipts and terms, and offers
 * what can be done with it: collect, settle early, change the guarantee or annul. FichaPlan reads
 * the plan by id and hands it to Detalle, which decides from the session's permissions and the
 * plan's state which actions appear. Detalle also keeps two pieces of state, the open dialog and
 * the receipt on show, and a finished collection moves from the first to the second. The remaining
 * components just present the plan they are given.
 */
import { Badge } from '@mantine/core';
import { useState } from 'react';
import type { Cuota } from '#servidor/lib/rodados/financiacion/cuotas.ts';
import type { Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { NOMBRE_ESTADO_PLAN } from '#shared/financiacion.ts';
import { enMayuscula, formatearDia, juntar } from '#shared/formato.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonQuitar, Ficha, Leida } from '@/nucleo/componentes/Ficha.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Solapas } from '@/nucleo/componentes/Solapas.tsx';
import { cuando, formatearCuantos, formatearPorcentaje } from '@/nucleo/formato.ts';
import { puede, useSesion } from '@/nucleo/sesion/sesion.ts';
import { conDominio, diaONada } from '@/rodados/comun.tsx';
import { comoPago } from '@/rodados/pago.tsx';
import { VerPapel } from '@/rodados/VerPapel.tsx';
import { CancelarPlan, CobrarCuotas } from './cobros.tsx';
import { CambiarGarantia } from './Garantia.tsx';
import { conceptoDe, reciboDe } from './papel.tsx';
import { decirCuotas, decirGarantia } from './textos.ts';

export function FichaPlan({ id, alCerrar }: { id: number; alCerrar(): void }) {
  // The content is a function that receives the plan once it is read, so Detalle and everything
  // below it can count on having one.
  return (
    <Leida
      consulta={useConsulta<Plan>(`/financiacion/planes/${id}`)}
      titulo="Plan de cuotas"
      alCerrar={alCerrar}
    >
      {(plan) => <Detalle plan={plan} alCerrar={alCerrar} />}
    </Leida>
  );
}

function Detalle({ plan, alCerrar }: { plan: Plan; alCerrar(): void }) {
  const { estado, operacionId, operacionNumero, garantiaPorLiberar } = plan;
  const { abre, usuario } = useSesion();
  // One value for the three dialogs, so at most one is open at a time.
  const [abierto, abrir] = useState<'cobrar' | 'cancelar' | 'garantia' | null>(null);
  const [reciboId, verRecibo] = useState<number | null>(null);
  // Looked up by id in the current plan on each render. Right after a collection the id can be set
  // before the plan has been read again with the new payment; until then this is undefined and no
  // receipt is shown.
  const recibo = plan.pagos.find((p) => p.id === reciboId);
  // It asks that the plan isn't annulled, not that it is in force: the guarantee of a plan that is
  // already paid still has to be released. Collecting and settling check 'vigente' on their own
  // below.
  const cobra = puede('cobranza', 'editar') && estado !== 'anulado';
  // Payments that still stand reserve annulling for the owner. A plan whose one payment was undone
  // has no active payment, so whoever may edit operations can annul it.
  const seAnula =
    puede('operaciones', 'editar') &&
    estado === 'vigente' &&
    (usuario.esDueno || !plan.pagos.some((p) => p.activo));
  // Shared by the dialogs that collect and settle: both end in a payment, and both must give way
  // to its receipt.
  const cobro = {
    plan,
    alCerrar: () => abrir(null),
    // Closing the dialog and choosing the receipt are both state of this component, so React
    // applies them together and the dialog gives way to the paper.
    alCobrar(pagoId: number) {
      abrir(null);
      verRecibo(pagoId);
    },
  };
  // F6 is on two buttons that exclude each other: garantiaPorLiberar decides whether the guarantee
  // is a secondary action or the highlighted one that releases it. Keep the two conditions
  // opposite, or both would claim the key.
  return (
    <Ficha
      titulo={`Plan de ${plan.cliente}`}
      estado={NOMBRE_ESTADO_PLAN[estado]}
      detalle={
        <>
          <Enlace a={abre('operaciones') && `/operaciones/${operacionId}`}>
            Operación N.º {operacionNumero}
          </Enlace>
          {conDominio(plan)}
        </>
      }
      alCerrar={alCerrar}
      cifras={<Cifras {...plan} />}
      acciones={
        cobra && (
          <>
            {!garantiaPorLiberar && (
              <Boton tecla="F6" onClick={() => abrir('garantia')}>
                Garantía
              </Boton>
            )}
            {estado === 'vigente' && (
              <Boton tecla="F8" onClick={() => abrir('cancelar')}>
                Cancelar el plan
              </Boton>
            )}
          </>
        )
      }
      quitar={seAnula && <Anular plan={plan} alAnular={alCerrar} />}
      principal={
        cobra && (
          <>
            {garantiaPorLiberar && (
              <Boton variant="filled" tecla="F6" onClick={() => abrir('garantia')}>
                Liberar la garantía
              </Boton>
            )}
            {estado === 'vigente' && (
              <Boton variant="filled" tecla="F4" onClick={() => abrir('cobrar')}>
                Cobrar
              </Boton>
            )}
          </>
        )
      }
    >
      <Solapas
        conFoco
        primera="Cuotas"
        solapas={{
          Cuotas: <Cuotas {...plan} />,
          Recibos: <Recibos plan={plan} alAbrir={verRecibo} />,
          Condiciones: <Condiciones {...plan} />,
        }}
      />
      {abierto === 'cobrar' && <CobrarCuotas {...cobro} />}
      {abierto === 'cancelar' && <CancelarPlan {...cobro} />}
      {abierto === 'garantia' && <CambiarGarantia plan={plan} alCerrar={cobro.alCerrar} />}
      {recibo && <VerPapel comprobante={reciboDe(recibo, plan)} alCerrar={() => verRecibo(null)} />}
    </Ficha>
  );
}

/**
 * The question explains what happens to the money, which depends on whether any payment still
 * stands; undone payments don't count. When it finishes, alAnular closes the whole record, not
 * just the question.
 */
function Anular({ plan, alAnular }: { plan: Plan; alAnular(): void }) {
  const anular = useAccion((api) => api.post(`/financiacion/planes/${plan.id}/anular`), {
    aviso: 'Plan anulado',
    deshacer: true,
    pregunta: {
      titulo: '¿Anular el plan?',
      texto: plan.pagos.some((p) => p.activo)
        ? 'Lo que ya pagó queda pagado, sin los intereses. El resto de lo financiado vuelve a faltar en la operación.'
        : 'Lo financiado vuelve a faltar en la operación.',
      boton: 'Anular',
      peligro: true,
    },
    alTerminar: alAnular,
  });
  return (
    <BotonQuitar tecla="Delete" loading={anular.ocupada} onClick={anular.hacer}>
      Anular
    </BotonQuitar>
  );
}

/**
 * The amounts used more than once are taken out by name, and the rest of the plan stays in plan.
 */
function Cifras({
  estado,
  moneda,
  saldoCentavos,
  atrasadoCentavos,
  moraPropuestaCentavos: mora,
  ...plan
}: Plan) {
  // What is late shows above 0 and what is left shows while the plan is in force, but what was
  // paid shows in any state. Settling today adds the proposed late charge to the settlement
  // amount: 100.000 and 2.000 give 102.000, the total that CancelarPlan opens with.
  return (
    <>
      {atrasadoCentavos > 0 && (
        <Cifra
          titulo="Atrasado"
          color="red"
          detalle={mora > 0 && `Más ${formatearMoneda(mora, moneda)} de mora`}
        >
          <Dinero centavos={atrasadoCentavos} moneda={moneda} />
        </Cifra>
      )}
      {estado === 'vigente' && (
        <Cifra
          titulo="Falta del plan"
          detalle={
            <>
              Cancela hoy con <Dinero centavos={plan.cancelacionCentavos + mora} moneda={moneda} />
            </>
          }
        >
          <Dinero centavos={saldoCentavos} moneda={moneda} />
        </Cifra>
      )}
      <Cifra titulo="Pagó" detalle={`${plan.cuotasPagadas} de ${formatearCuantos(plan.cuotas, 'cuota')}`}>
        <Dinero centavos={plan.pagadoCentavos} moneda={moneda} />
      </Cifra>
    </>
  );
}

/**
 * Keyed by the instalment's own states, so a new state doesn't compile until it is given a colour.
 */
const COLOR: Readonly<Record<Cuota['estado'], string>> = {
  pagada: 'green',
  vencida: 'red',
  parcial: 'orange',
  pendiente: 'gray',
};

function Cuotas({ detalle, moneda, estado }: Plan) {
  const plata = (centavos: number) => formatearMoneda(centavos, moneda);
  // In an annulled plan nothing is owed any more: the days late and the columns for what is
  // missing and for the state all go, leaving number, due date and amount.
  const seDebe = estado !== 'anulado';
  return (
    <Lista
      nombre="Cuotas del plan"
      filas={detalle}
      clave={(c) => c.id}
      vacio={null}
      columnas={[
        { titulo: 'N.º', ancho: 3.5, celda: (c) => c.numero },
        {
          titulo: 'Vence',
          ancho: 8.5,
          celda: (c) => (
            <Doble detalle={seDebe && c.diasAtraso > 0 && `Hace ${formatearCuantos(c.diasAtraso, 'día')}`}>
              {formatearDia(c.vencimiento)}
            </Doble>
          ),
        },
        {
          titulo: 'Cuota',
          minimo: 9,
          numero: true,
          // The detail tells how much of the instalment was waived; with 0 the condition is false
          // and React draws nothing.
          celda: (c) => (
            <Doble detalle={c.quitaCentavos > 0 && `${plata(c.quitaCentavos)} de quita`}>
              {plata(c.importeCentavos)}
            </Doble>
          ),
        },
        seDebe && {
          titulo: 'Falta',
          minimo: 9,
          numero: true,
          // A settled instalment leaves the cell empty. The late charge is shown with a plus
          // because it comes on top of the balance and isn't part of it.
          celda: (c) =>
            c.saldoCentavos > 0 && (
              <Doble detalle={c.moraCentavos > 0 && `+ ${plata(c.moraCentavos)} de mora`}>
                {plata(c.saldoCentavos)}
              </Doble>
            ),
        },
        seDebe && {
          titulo: 'Estado',
          ancho: 7,
          celda: (c) => <Badge color={COLOR[c.estado]}>{enMayuscula(c.estado)}</Badge>,
        },
      ]}
    />
  );
}

function Recibos({ plan, alAbrir }: { plan: Plan; alAbrir(pagoId: number): void }) {
  // Newest first, assuming that the payments come oldest first. toReversed returns a new array;
  // reversing in place would change the plan that the other tabs and the receipt lookup also read.
  return (
    <Lista
      nombre="Recibos del plan"
      filas={plan.pagos.toReversed()}
      clave={(p) => p.id}
      alAbrir={(p) => alAbrir(p.id)}
      vacio={
        <Vacio
          titulo="Todavía no pagó nada"
          texto="Cada cobro deja su recibo acá, para imprimirlo de nuevo."
        />
      }
      columnas={[
        { titulo: 'N.º', ancho: 4, celda: (p) => p.numero },
        {
          titulo: 'Concepto',
          // The amount column is in the plan's currency, so comoPago adds here what was really
          // handed over and at what quote when the payment was made in the other one.
          celda: (p) => (
            <Doble detalle={juntar(cuando(p.fecha), comoPago(p, plan.moneda))}>{conceptoDe(p, plan)}</Doble>
          ),
        },
        {
          titulo: 'Importe',
          ancho: 11,
          numero: true,
          // An undone payment stays in the list, crossed out and marked as undone, so the
          // numbering has no unexplained gaps; its late charge is then left out.
          celda: (p) => (
            <Doble
              detalle={
                p.activo
                  ? p.moraCentavos > 0 && `Con ${formatearMoneda(p.moraCentavos, plan.moneda)} de mora`
                  : 'Se deshizo'
              }
            >
              <Dinero
                centavos={p.equivalenteCentavos}
                moneda={plan.moneda}
                td={p.activo ? undefined : 'line-through'}
              />
            </Doble>
          ),
        },
      ]}
    />
  );
}

function Condiciones(plan: Plan) {
  const plata = (centavos: number) => formatearMoneda(centavos, plan.moneda);
  // The rate of a 'directo' plan is monthly and is shown beside the system's name. For 'frances'
  // just the name appears there, since the yearly rate has its own line.
  return (
    <div>
      <Dato titulo="Cuotas">{decirCuotas(plan.detalle, plan.frecuencia, plan.moneda)}</Dato>
      <Dato titulo="Precio de contado">{plata(plan.contadoCentavos)}</Dato>
      <Dato titulo="Anticipo">{plata(plan.anticipoCentavos)}</Dato>
      <Dato titulo="Financiado">{plata(plan.capitalCentavos)}</Dato>
      <Dato titulo="Intereses">{plata(plan.interesCentavos)}</Dato>
      <Dato titulo="Sistema">
        {plan.metodo === 'frances' ? 'Francés' : `Directo, ${formatearPorcentaje(plan.tasa)} por mes`}
      </Dato>
      <Dato titulo="TNA">{formatearPorcentaje(plan.tna)}</Dato>
      <Dato titulo="TEA y CFT">{formatearPorcentaje(plan.tea)}</Dato>
      <Dato titulo="Mora">{formatearPorcentaje(plan.moraDiaria)} por día</Dato>
      <Dato titulo="Garantía">{decirGarantia(plan)}</Dato>
      <Dato titulo="Se liberó el">{diaONada(plan.garantiaLiberada)}</Dato>
      <Dato titulo="Celular">{plan.telefono}</Dato>
      <Dato titulo="Lo armó">{juntar(plan.usuario, cuando(plan.fecha))}</Dato>
      <Dato titulo="Notas">{plan.notas}</Dato>
    </div>
  );
}
