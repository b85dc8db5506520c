/*
 * Asks how the customer pays and turns the chosen way, the instalments and the typed amount into a
 * payment. Each render works out what is due in that way, what the typed amount covers and what
 * would remain. A payment that leaves nothing is given as the dialog's answer; a smaller one is
 * added to the draft, and the dialog stays open for the rest. The special ways plug in through a
 * shared hook and may replace the field or the button.
 */
import { Box, Group, Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { formatearDinero } from '#shared/formato.ts';
import type { MedioVenta } from '#shared/ventas.ts';
import { nombrePago } from '@/nucleo/comercio.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import type { Pago } from '../cuentas/borrador.ts';
import { billetesPara, calcularPago, pagarCon, type Tarifas } from '../cuentas/sumas.ts';
import { importeDe } from '../cuentas/textos.ts';
import { useFormasDePago } from '../formas.ts';
import { Importe } from '../Importe.tsx';
import { cambiar } from '../mostrador/estado.ts';
import { recargoALaVista } from '../mostrador/visor.ts';
import { partesEn } from '../pasos.ts';
import clases from './Cobro.module.css';
import type { PropsCobro } from './Cobro.tsx';
import { Formas } from './Formas.tsx';
import { Pagado } from './Pagado.tsx';

/** More than this is a code typed into the wrong field. */
const VUELTO_MAXIMO = 100_000_000;

/** Enter takes all that is due in the chosen way. A smaller amount is one part, and the dialog asks for the rest. */
export function Pagar({ venta, sumas, tarifas, rechazado, alResponder, alCerrar }: PropsCobro) {
  const anterior = rechazado?.cierre.pago;
  // These three start from the payment that was refused, if there is one, and otherwise from cash
  // with nothing typed. They are initial values only, so later props don't overwrite what is
  // typed.
  const [medio, setMedio] = useState(anterior?.medio ?? 'efectivo');
  const [cuotas, setCuotas] = useState(anterior?.cuotas);
  const [entregado, setEntregado] = useState(anterior?.recibidoCentavos ?? null);

  const todo: Pago = { medio, importeCentavos: sumas.faltaCentavos, cuotas };
  const debido = calcularPago(todo, tarifas);
  const pago = pagarCon(todo, entregado, tarifas);
  // Both amounts are without the surcharge: with 10000 due and 4000 covered, 6000 remain. Zero
  // means that this payment settles the sale, which decides the button's text and what pagar does.
  const resta = todo.importeCentavos - pago.importeCentavos;
  // Only cash can give change, so only cash may exceed what is due. With 11000 centavos due, 11001
  // is too much by card, while cash is accepted up to 100011000. An empty field counts as zero and
  // is never too much.
  const deMas = (entregado ?? 0) > debido.cobradoCentavos + (medio === 'efectivo' ? VUELTO_MAXIMO : 0);
  // Negative for a discount, which is why the texts choose their word by its sign and show the
  // absolute amount.
  const recargo = debido.recargoCentavos;
  const porMedio = `${recargo > 0 ? 'Recargo' : 'Descuento'} con ${nombrePago(todo)}`;
  const formas = useFormasDePago(
    {
      venta,
      pago,
      anterior,
      botonDe,
      seguir: () => elegir('efectivo'),
      esperar: (esperar, porPedir) => alResponder({ esperar, pago: porPedir }),
    },
    tarifas,
  );
  // Undefined if the chosen way isn't among those offered; the dialog then falls back on the plain
  // button and field.
  const elegida = formas.find((forma) => forma.medio === medio);

  useEffect(() => {
    // Shown outside this dialog too, so the cleanup takes it away when the way changes or the
    // dialog closes.
    recargoALaVista.poner(recargo === 0 ? null : { titulo: porMedio, centavos: recargo });
    return () => recargoALaVista.poner(null);
  }, [porMedio, recargo]);

  function elegir(nuevo: MedioVenta): void {
    // Its letter once more goes on to the next instalment plan.
    const planes = nuevo === 'credito' && medio === nuevo ? tarifas.cuotas : [];
    // With plans of 3, 6 and 12, repeated presses of the letter give 3, 6, 12 and then a single
    // payment again, as no plan is greater than 12. This relies on the plans being in ascending
    // order: a smaller one after a larger would be skipped. Coming from another way the list is
    // empty, so credit starts as a single payment.
    setCuotas(planes.find((plan) => plan.cuotas > (cuotas ?? 1))?.cuotas);
    setMedio(nuevo);
    // A part is a part in any way; a banknote is not.
    if (resta === 0) setEntregado(null);
  }

  function pagar(hecho: Pago): void {
    // Decided by the amount typed in this dialog, not by the payment handed in, which one of the
    // special ways may have built.
    if (resta === 0) {
      alResponder({ pago: hecho });
      return;
    }
    cambiar((b) => ({ ...b, pagos: [...b.pagos, hecho] }));
    elegir('efectivo');
    // elegir keeps the amount of a part, so it has to be cleared here, or the 4000 just paid would
    // stand in the field again for the rest.
    setEntregado(null);
  }

  function botonDe(verbo: string, hecho: Pago): Enviar {
    return {
      texto: resta > 0 ? `${verbo} esta parte` : verbo,
      hacer: () => pagar(hecho),
      deshabilitado: deMas || hecho.importeCentavos === 0,
      error: rechazado?.rechazo,
    };
  }

  return (
    <Dialogo
      titulo="¿Cómo paga?"
      ancho={42}
      alCerrar={alCerrar}
      enviar={elegida?.enviar ?? botonDe('Cobrar', pago)}
    >
      <div className={clases.cobro}>
        <Formas
          formas={formas}
          elegida={medio}
          alElegir={elegir}
          detalle={(otro) => conRecargo({ ...todo, medio: otro }, tarifas)}
        />
        <div className={clases.cuenta}>
          <Importe titulo={importeDe(sumas).titulo} centavos={todo.importeCentavos + recargo} />
          {recargo !== 0 && (
            <Text size="xs" c="dimmed" ta="right" mt="-0.5rem">
              {porMedio}: {formatearDinero(Math.abs(recargo))}
            </Text>
          )}
          <Pagado sumas={sumas} />
          {medio === 'credito' && <Cuotas todo={todo} tarifas={tarifas} alElegir={setCuotas} />}
          {elegida?.campo || (
            <CampoDinero
              label={
                medio === 'efectivo' ? 'Pagó con' : (elegida?.importe ?? 'Importe, si es sólo una parte')
              }
              size="md"
              autoFocus
              data-autofocus
              data-cede={formas.map(({ tecla }) => tecla).join('')}
              placeholder={medio === 'efectivo' ? 'Justo' : 'Todo'}
              error={deMas && 'Es más de lo que hay que cobrar.'}
              valor={entregado}
              alCambiar={setEntregado}
            />
          )}
          {medio === 'efectivo' && entregado === null && (
            <Billetes centavos={debido.cobradoCentavos} alElegir={setEntregado} />
          )}
          {elegida?.nota}
          {resta > 0 && <Resultado titulo="Falta" centavos={resta} color="orange" />}
          {pago.recibidoCentavos !== undefined && (
            <Resultado titulo="Vuelto" centavos={calcularPago(pago, tarifas).vueltoCentavos} color="green" />
          )}
          {partesEn('cobro', { venta })}
        </div>
      </div>
    </Dialogo>
  );
}

/** What it comes to, where that isn't the total. */
function conRecargo(todo: Pago, tarifas: Tarifas): string | false {
  const { recargoCentavos, cobradoCentavos } = calcularPago(todo, tarifas);
  return recargoCentavos !== 0 && formatearDinero(cobradoCentavos);
}

/**
 * Draws nothing in a shop without plans. Undefined stands for a single payment. The amount of each
 * instalment is rounded for display only: 10000 centavos in 3 reads as 3333 each, though the total
 * charged stays 10000. Preventing the mouse's default keeps the focus in the amount field.
 */
function Cuotas({
  todo,
  tarifas,
  alElegir,
}: {
  todo: Pago;
  tarifas: Tarifas;
  alElegir(cuotas?: number): void;
}) {
  const { cuotas } = todo;
  if (tarifas.cuotas.length === 0) return null;
  const planes = tarifas.cuotas.map((plan) => ({ valor: plan.cuotas, titulo: `${plan.cuotas} cuotas` }));
  return (
    <Box onMouseDown={(evento) => evento.preventDefault()}>
      <Filtros
        nombre="Cuotas"
        valor={cuotas}
        alCambiar={alElegir}
        opciones={[{ valor: undefined, titulo: '1 pago' }, ...planes]}
      />
      <Text size="sm" c={cuotas ? undefined : 'dimmed'} mt="0.25rem">
        {cuotas
          ? `${cuotas} cuotas de ${formatearDinero(Math.round(calcularPago(todo, tarifas).cobradoCentavos / cuotas))}`
          : 'Para cuotas, apretá C otra vez.'}
      </Text>
    </Box>
  );
}

/**
 * Offered only for cash and while nothing is typed, so picking a sum fills the field and makes
 * these buttons disappear. A click doesn't take the focus from the field.
 */
function Billetes({ centavos, alElegir }: { centavos: number; alElegir(centavos: number): void }) {
  return (
    <>
      <Group gap="0.375rem" grow onMouseDown={(evento) => evento.preventDefault()}>
        {billetesPara(centavos).map((suma) => (
          <Boton key={suma} size="xs" px={0} onClick={() => alElegir(suma)}>
            {formatearDinero(suma, { sinDecimales: true })}
          </Boton>
        ))}
      </Group>
      <Text size="xs" c="dimmed">
        Si escribís menos, el resto se cobra con otro medio.
      </Text>
    </>
  );
}

/**
 * The label already names the output element, so the visible title is hidden from screen readers
 * to avoid hearing it twice.
 */
function Resultado({ titulo, centavos, color }: { titulo: string; centavos: number; color: string }) {
  return (
    <Group
      component="output"
      aria-label={titulo}
      justify="space-between"
      c={color}
      fz="1.5rem"
      fw={700}
      lh={1.2}
    >
      <span aria-hidden>{titulo}</span>
      <span className="cifra">{formatearDinero(centavos)}</span>
    </Group>
  );
}
