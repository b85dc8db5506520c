/*
 * Ends the sale in progress by showing one of three dialogs, picked from the sums of the live
 * draft: charging what is due, giving money back, or confirming that nothing is left. Cobro reads
 * the draft and the price settings, works out the sums once per render and hands the same figures
 * to whichever step it shows. The step answers through alResponder with how the sale closes, or
 * leaves through alCerrar. While the dialog is open, useCambio compares the new sums with the
 * previous ones, and a difference reaches the step as a rejection, just like one that came from an
 * earlier attempt.
 */
import { Text } from '@mantine/core';
import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Deuda } from '#servidor/lib/ventas/reintegro.ts';
import { formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useSalida } from '@/caja/efectivo.ts';
import { comoRechazo, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import { campoConFoco } from '@/nucleo/teclado/lector.ts';
import { usePalabra } from '@/nucleo/teclado/palabra.ts';
import { Importes } from '@/ventas/Importes.tsx';
import { cobroDe } from '@/ventas/mercadoPago/reglas.ts';
import type { Borrador } from '../cuentas/borrador.ts';
import type { Cierre, PagoEnCamino } from '../cuentas/entrada.ts';
import { type Sumas, senaQueSobra, sumasDe, type Tarifas, vueltasConTicket } from '../cuentas/sumas.ts';
import { cambioDe, importeDe } from '../cuentas/textos.ts';
import { formasDeReintegro } from '../formas.ts';
import { Importe } from '../Importe.tsx';
import type { Respuesta } from '../mostrador/cola.ts';
import { borrador } from '../mostrador/estado.ts';
import { useConfigALaVista } from '../mostrador/tarifas.ts';
import { recargoALaVista } from '../mostrador/visor.ts';
import { partesEn } from '../pasos.ts';
import clases from './Cobro.module.css';
import { Formas } from './Formas.tsx';
import { Pagado } from './Pagado.tsx';
import { Pagar } from './Pagar.tsx';

/**
 * Reintegrar and Confirmar answer without esperar; an empty answer means that no way of giving
 * money back had to be chosen.
 */
interface Props extends Respuesta<Cierre & { esperar?: PagoEnCamino }> {
  /** Those that the customer was told the amount by. */
  tarifas: Tarifas;
  /** What was tried before, and why the service didn't take it. */
  rechazado?: { cierre: Cierre; rechazo: ErrorApi };
}

/**
 * What each step receives on top of the dialog's own props. The sums belong to this same venta and
 * these same tarifas, so a step must not mix them with others.
 */
export interface PropsCobro extends Props {
  venta: Borrador;
  sumas: Sumas;
}

/** How the sale ends: something is due, the shop owes, or nothing is left to do. It has the turn in the queue. */
export function Cobro(props: Props) {
  // Subscribed, not read once: an edit of the draft while the dialog is open renders it again, and
  // may switch it to another step.
  const venta = useCelda(borrador);
  // Read again at midnight, and whenever something is saved.
  const tarifas = useConfigALaVista() ?? props.tarifas;
  // Worked out on each render, so the step below can change from Pagar to Confirmar as soon as the
  // payments in the draft cover the total.
  const sumas = sumasDe(venta, tarifas);
  const cambio = useCambio(venta, tarifas, props.tarifas);
  // A change of amount takes the place of the earlier rejection, but the closing that was tried is
  // kept, so the way chosen then is still preselected. Without an earlier attempt, cierre is
  // empty.
  const rechazado = cambio ? { cierre: {}, ...props.rechazado, rechazo: cambio } : props.rechazado;
  // The letters of a question are its choices, and those of an article that was forgotten are for the search.
  usePalabra((letras, cifras) => {
    // So is how many, which stands in the amount by then, if there is one.
    const [veces = ''] = /^[\d.,]+\*/.exec(campoConFoco()?.value ?? cifras) ?? [];
    // Makes React apply the closing before the next line looks for the search box and focuses it.
    // With "3*" in the focused field and "pan" typed, the search box then receives "3*pan"; with a
    // plain "300" there, it receives just "pan".
    flushSync(props.alCerrar);
    document.querySelector<HTMLElement>('main [data-buscador]')?.focus();
    // The key that told it still follows.
    document.execCommand('insertText', false, veces + letras);
  });
  // A negative total is given back only if no payment is in excess. With total -5000 and sobra 0
  // it goes to Reintegrar; with total -5000 and sobra 2000 and nothing due it goes to Confirmar,
  // which blocks until the excess is dealt with.
  const devuelve = sumas.totalCentavos < 0 && sumas.sobraCentavos === 0;
  const Paso = sumas.faltaCentavos > 0 ? Pagar : devuelve ? Reintegrar : Confirmar;
  return <Paso {...props} tarifas={tarifas} rechazado={rechazado} venta={venta} sumas={sumas} />;
}

/** An Enter that comes as the amount changes was for the one before, which the customer was told. */
function useCambio(venta: Borrador, tarifas: Tarifas, alPreguntar: Tarifas): ErrorApi | undefined {
  // Once set it stays until another change replaces it, so the notice doesn't vanish on a later
  // render that changes nothing.
  const [cambio, setCambio] = useState<ErrorApi>();
  // Starts from the settings the customer was told the amount by, not from the current ones, so a
  // difference that already exists when the dialog opens is caught by the first run of the effect.
  const anterior = useRef({ venta, tarifas: alPreguntar });
  // A layout effect runs before the browser paints, so the new amount and its notice appear
  // together.
  useLayoutEffect(() => {
    const { current: antes } = anterior;
    // Replaced before the early return below, so each run compares with the state just before it
    // and not with the one at opening.
    anterior.current = { venta, tarifas };
    const [dicho, sumas] = [sumasDe(antes.venta, antes.tarifas), sumasDe(venta, tarifas)];
    const otroTotal = dicho.totalCentavos !== sumas.totalCentavos;
    const otrosRecargos = recargosDe(antes.tarifas) !== recargosDe(tarifas);
    if (!otroTotal && !otrosRecargos) return;
    hayQueLeer();
    // Still that of the amount before.
    const recargo = recargoALaVista.leer()?.centavos ?? 0;
    // A new total has priority: going from 10000 to 11000 centavos is told as a change of amount,
    // even if the surcharges changed too. The general notice is for an equal total with other
    // medios or cuotas.
    setCambio(otroTotal ? cambioDe(dicho, sumas, tarifas, recargo) : OTROS_RECARGOS);
  }, [venta, tarifas]);
  return cambio;
}

/** By what they say: whoever signs in reads them anew. */
const recargosDe = ({ medios, cuotas }: Tarifas) => JSON.stringify([medios, cuotas]);

const OTROS_RECARGOS = new ErrorApi(
  'Cambió lo que se recarga o se descuenta según cómo paga.',
  'Fijate el importe antes de seguir.',
);

/**
 * Names where a debt's share goes: 'tienda' is given back by the one named, while the others are
 * discounted from an insurer's account or from what the customer owes.
 */
function comoBaja({ medio, nombre, aseguradora }: Deuda): string {
  if (medio === 'tienda') return `Se lo devuelve ${nombre}`;
  return `${aseguradora ? 'A la cuenta de la aseguradora' : 'Baja de lo que debe'}: ${nombre}`;
}

/** What is still owed for the goods comes off first: only the rest is given back in a way that somebody chooses. */
function Reintegrar({ venta, sumas, tarifas, rechazado, alResponder, alCerrar }: PropsCobro) {
  const formas = formasDeReintegro(venta, tarifas, useSesion());
  // Begins with the way tried in the rejected attempt, if there was one. It is just a preference:
  // forma, below, checks that it is still among those on offer.
  const [elegido, setMedio] = useState(rechazado?.cierre.reintegro);
  const salida = useSalida();
  const total = importeDe(sumas);
  // Without returned lines that have a ticket there are no debts to ask about, and the query below
  // gets null in place of a path.
  const vuelven = vueltasConTicket(venta);
  const consulta = useConsulta<Deuda[]>(
    vuelven ? '/ventas/deudas' : null,
    { ...vuelven, importe: total.centavos },
    { sinMemoria: true },
  );
  const deudas = consulta.data ?? [];
  const hayDeudas = deudas.length > 0;
  useLayoutEffect(() => {
    if (hayDeudas) hayQueLeer();
  }, [hayDeudas]);
  // With 8000 centavos to give back and debts that take 3000 and 1000, 4000 are left to hand over.
  const resto = total.centavos - sumarPor(deudas, (deuda) => deuda.importeCentavos);
  // Until the debts are known, resto is still the full amount, so the button stays disabled and
  // the "nothing left" dialog isn't shown.
  const sabe = !vuelven || consulta.data !== undefined;
  const con = (medio: string | undefined) => formas.find((una) => una.medio === medio);
  // Compared with false on purpose: while the till's cash is unknown, cash isn't ruled out.
  const noHay = formas[0]?.medio === 'efectivo' && salida.alcanza(resto) === false;
  // The order matters: what somebody chose wins even if cash falls short, then transfer when it
  // does, then the first on offer. With no forms at all it is undefined and the dialog can't be
  // sent.
  const forma = con(elegido) ?? (noHay ? con('transferencia') : undefined) ?? formas[0];
  const baja = deudas.map((deuda) => ({ titulo: comoBaja(deuda), centavos: deuda.importeCentavos }));
  // The debts took the whole amount, so no way is asked for and the answer goes without reintegro.
  if (sabe && resto === 0) {
    return (
      <Dialogo
        titulo="No queda nada para devolver"
        alCerrar={alCerrar}
        enviar={{ texto: 'Terminar el cambio', hacer: () => alResponder({}), error: rechazado?.rechazo }}
      >
        <Importe {...total} color="orange" />
        <div>
          <Importes cuentas={baja} />
        </div>
      </Dialogo>
    );
  }
  return (
    <Dialogo
      titulo="¿Cómo se lo devolvés?"
      ancho={38}
      alCerrar={alCerrar}
      enviar={{
        texto: forma?.boton ?? 'Devolver',
        // Sends the way in effect, which may be the suggested one, and not the elegido state,
        // which is undefined until somebody picks.
        hacer: () => alResponder({ reintegro: forma?.medio }),
        deshabilitado: !forma || !sabe,
        esperando: salida.esperando || consulta.isLoading,
        error: rechazado?.rechazo ?? (consulta.error ? comoRechazo(consulta.error) : undefined),
      }}
    >
      <div className={clases.cobro}>
        <Formas formas={formas} elegida={forma?.medio} alElegir={setMedio} />
        <div className={clases.cuenta}>
          <Importe
            titulo={baja.length > 0 ? 'Para devolver' : total.titulo}
            centavos={resto}
            color="orange"
          />
          {baja.length > 0 && (
            <div>
              <Importes cuentas={[total, ...baja]} />
            </div>
          )}
          <Text size="sm" c="dimmed">
            {forma?.explicacion ?? 'Devolver la plata lo hace el dueño o quien puede anular ventas.'}
          </Text>
          <SenaQueSobra centavos={senaQueSobra(venta, sumas)} />
        </div>
      </div>
    </Dialogo>
  );
}

/**
 * With an excess of payments the button is disabled and the excess is explained, ahead of any
 * earlier rejection. The advice depends on whether each payment came in through Mercado Pago, as
 * that money can't simply be charged again.
 */
function Confirmar({ venta, sumas, rechazado, alResponder, alCerrar }: PropsCobro) {
  const { sobraCentavos } = sumas;
  const sobra = new ErrorApi(
    `Los pagos suman ${formatearDinero(sobraCentavos)} de más.`,
    venta.pagos.every(cobroDe)
      ? 'Esa plata ya entró por Mercado Pago: sumá algo a la venta, o quitá el pago y devolvéselo desde su app.'
      : 'Quitá alguno y cobralo de nuevo.',
  );
  return (
    <Dialogo
      titulo="No queda nada por cobrar"
      alCerrar={alCerrar}
      enviar={{
        texto: 'Registrar la venta',
        // Nothing is chosen here: the payments are already in the draft, so the answer is empty.
        hacer: () => alResponder({}),
        deshabilitado: sobraCentavos > 0,
        error: sobraCentavos > 0 ? sobra : rechazado?.rechazo,
      }}
    >
      <Importe titulo="Total" centavos={sumas.totalCentavos} />
      <Pagado sumas={sumas} />
      <SenaQueSobra centavos={senaQueSobra(venta, sumas)} />
      {venta.deNuevo && partesEn('cobro', { venta })}
    </Dialogo>
  );
}

/**
 * Shared by Reintegrar and Confirmar, which can both call it without checking: zero renders
 * nothing.
 */
function SenaQueSobra({ centavos }: { centavos: number }) {
  if (centavos === 0) return null;
  return (
    <Text size="sm" c="orange" fw={600} role="alert">
      Sobran {formatearDinero(centavos)} de la seña. Son del cliente: se los devolvés desde su reserva o su
      encargo.
    </Text>
  );
}
