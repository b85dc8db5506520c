/*
 * Asks how the customer pays what is still due, and works out the surcharge, the rest and the
 * change while the cashier types. The state is just the way, the instalments and the amount typed;
 * the other figures are derived from them on each render. A payment that covers everything goes to
 * `alResponder`, while a part is added to the draft and the dialog goes on with the rest. Vouchers
 * take another path: they are looked up by their code and enter the sale as an advance, not as a
 * payment.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { type ChangeEvent, useEffect, useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDinero } from '#shared/formato.ts';
import { useAccion } from '@/api/accion.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { decirSaldo } from '@/clientes/saldo.ts';
import { Filtros } from '@/componentes/Barra.tsx';
import { Boton } from '@/componentes/Boton.tsx';
import { CampoDinero } from '@/componentes/Campos.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { useLector } from '@/teclado/lector.ts';
import { nombrePago } from '@/venta/config.ts';
import type { Borrador, Pago } from '../cuentas/borrador.ts';
import { type Forma, formasDePago, puedeFiar, sobreElTope, TECLA_DE } from '../cuentas/formas.ts';
import { billetesPara, calcularPago, pagarCon, type Tarifas } from '../cuentas/sumas.ts';
import { beneficioSinUsar, importeDe } from '../cuentas/textos.ts';
import { Importe } from '../Importe.tsx';
import { ponerCliente } from '../mostrador/alDia.ts';
import { cambiar } from '../mostrador/estado.ts';
import { usarVale } from '../mostrador/papeles.tsx';
import { recargoALaVista } from '../mostrador/visor.ts';
import clases from './Cobro.module.css';
import type { PropsCobro } from './Cobro.tsx';
import { Formas } from './Formas.tsx';
import { Pagado } from './Pagado.tsx';

/** More than this is a code typed into the wrong field. */
const VUELTO_MAXIMO = 100_000_000;

const LETRAS = Object.values(TECLA_DE).join('');

/** Enter takes all that is due in the chosen way. A smaller amount is one part, and the dialog asks for the rest. */
export function Pagar({ venta, sumas, tarifas, rechazado, alResponder, alCerrar }: PropsCobro) {
  const sesion = useSesion();
  // After a refusal the fields start from the payment that was refused. These are initial values
  // only: a later change of the prop doesn't touch what has been typed.
  const anterior = rechazado?.cierre.pago;
  const [forma, setForma] = useState<Forma>(anterior?.medio ?? 'efectivo');
  const [cuotas, setCuotas] = useState(anterior?.cuotas);
  const [entregado, setEntregado] = useState(anterior?.recibidoCentavos ?? null);
  // Called whatever the way is, since hooks must run on each render; the first argument only
  // decides whether the scanner is listened to.
  const vale = useVale(forma === 'vale', () => elegir('efectivo'));

  // The payment that would settle all that is due in the chosen way, before any surcharge. A
  // voucher is worked out as cash here, because `calcularPago` needs a way of paying.
  const todo: Pago = {
    medio: forma === 'vale' ? 'efectivo' : forma,
    importeCentavos: sumas.faltaCentavos,
    cuotas,
  };
  const debido = calcularPago(todo, tarifas);
  const pago = pagarCon(todo, entregado, tarifas);
  // Compares amounts without surcharge: with 10000 due and a part that covers 6000, 4000 are left,
  // whatever the card adds on top.
  const resta = todo.importeCentavos - pago.importeCentavos;
  // Cash may exceed what is due, up to the largest change allowed; the other ways may not exceed
  // it at all. With 5000 to charge, 20000 in cash passes and 5001 by card doesn't. An empty field
  // counts as 0.
  const deMas = (entregado ?? 0) > debido.cobradoCentavos + (forma === 'efectivo' ? VUELTO_MAXIMO : 0);
  const sinCliente = forma === 'cuenta' && !venta.cliente;
  const pasado = forma === 'cuenta' ? sobreElTope(venta, pago.importeCentavos) : 0;
  // Below zero it is a discount, which is why the texts go by its sign and show it without one.
  const recargo = forma === 'vale' ? 0 : debido.recargoCentavos;
  const porMedio = `${recargo > 0 ? 'Recargo' : 'Descuento'} con ${nombrePago(todo)}`;
  const beneficio = beneficioSinUsar(venta);

  // The cell is shared with code outside this dialog, so the cleanup empties it on leaving;
  // otherwise the surcharge would stay there after the dialog had gone. The dependencies are a
  // string and a number, so typing an amount doesn't write it again.
  useEffect(() => {
    recargoALaVista.poner(recargo === 0 ? null : { titulo: porMedio, centavos: recargo });
    return () => recargoALaVista.poner(null);
  }, [porMedio, recargo]);

  // Besides putting the customer on the sale, `ponerCliente` reads the prices again, so what is
  // due may change as well.
  const fiarle = useAccion((_, cliente: Cliente) => ponerCliente(cliente));

  // Changes the way of paying, by click or by key. `resta` is that of the render in which this
  // function was made, so it tells whether the amount typed until now was a part.
  function elegir(nueva: Forma): void {
    // Its letter once more goes on to the next instalment plan.
    const planes = nueva === 'credito' && forma === nueva ? tarifas.cuotas : [];
    // With plans of 3 and 6, in that order, repeated presses go from one payment to 3, to 6 and
    // back to one: `undefined` counts as 1, and finding no larger plan gives `undefined` again.
    // For any other choice the list is empty, which clears the instalments.
    setCuotas(planes.find((plan) => plan.cuotas > (cuotas ?? 1))?.cuotas);
    setForma(nueva);
    // A part is a part in any way; a banknote is not.
    if (resta === 0) setEntregado(null);
  }

  function pagar(): void {
    // `superarTope` is either true or undefined, never false: it is set only when this payment
    // takes the account over its limit.
    const hecho = { ...pago, superarTope: pasado > 0 || undefined };
    if (resta === 0) {
      alResponder({ pago: hecho });
      return;
    }
    // A part goes to the draft and not to the state of the dialog, so it is still there if the
    // dialog is closed or the page reloaded.
    cambiar((b) => ({ ...b, pagos: [...b.pagos, hecho] }));
    elegir('efectivo');
    // Needed besides `elegir`, which keeps the amount while something is left to pay, as is the
    // case here. Without it the next part would start with the amount of this one.
    setEntregado(null);
  }

  // Going over the limit blocks only those whom `puedeFiar` refuses. For the others the button
  // changes to "Fiar igual" and `pagar` marks the payment with `superarTope`.
  const trabado =
    deMas || sinCliente || pago.importeCentavos === 0 || (pasado > 0 && !puedeFiar(sesion, 'editar'));
  const verbo = forma !== 'cuenta' ? 'Cobrar' : pasado > 0 ? 'Fiar igual' : 'Fiar';
  return (
    <Dialogo
      titulo="¿Cómo paga?"
      ancho={42}
      alCerrar={alCerrar}
      enviar={
        forma === 'vale'
          ? { texto: 'Usar el vale', ...vale.usar }
          : {
              texto: resta > 0 ? `${verbo} esta parte` : verbo,
              hacer: pagar,
              deshabilitado: trabado,
              ocupada: fiarle.ocupada,
              error: rechazado?.rechazo,
            }
      }
    >
      <div className={clases.cobro}>
        <Formas
          formas={formasDePago(tarifas, sesion)}
          elegida={forma}
          alElegir={elegir}
          detalle={(medio) => medio !== 'vale' && conRecargo({ ...todo, medio }, tarifas)}
        />
        <div className={clases.cuenta}>
          <Importe titulo={importeDe(sumas).titulo} centavos={todo.importeCentavos + recargo} />
          {recargo !== 0 && (
            <Text size="xs" c="dimmed" ta="right" mt="-0.5rem">
              {porMedio}: {formatearDinero(Math.abs(recargo))}
            </Text>
          )}
          <Pagado sumas={sumas} />
          {forma === 'credito' && <Cuotas todo={todo} tarifas={tarifas} alElegir={setCuotas} />}
          {sinCliente ? (
            <ElegirCliente
              label="A quién"
              autoFocus
              conAlta
              valor={null}
              alCambiar={(c) => c && fiarle.hacer(c)}
            />
          ) : forma === 'vale' ? (
            <TextInput
              label="Código del vale"
              description="Escribilo, o pasá el vale por el lector."
              size="md"
              autoFocus
              {...vale.campo}
            />
          ) : (
            <CampoDinero
              label={forma === 'efectivo' ? 'Pagó con' : 'Importe, si es sólo una parte'}
              size="md"
              autoFocus
              data-autofocus
              data-cede={LETRAS}
              placeholder={forma === 'efectivo' ? 'Justo' : 'Todo'}
              error={deMas && 'Es más de lo que hay que cobrar.'}
              valor={entregado}
              alCambiar={setEntregado}
            />
          )}
          {forma === 'efectivo' && entregado === null && (
            <Billetes centavos={debido.cobradoCentavos} alElegir={setEntregado} />
          )}
          {forma === 'cuenta' && <Cuenta venta={venta} pasado={pasado} />}
          {resta > 0 && <Resultado titulo="Falta" centavos={resta} color="orange" />}
          {pago.recibidoCentavos !== undefined && (
            <Resultado titulo="Vuelto" centavos={calcularPago(pago, tarifas).vueltoCentavos} color="green" />
          )}
          {beneficio && (
            <Text size="xs" c="green" fw={600}>
              {beneficio}: para usarlo, volvé y apretá F4.
            </Text>
          )}
        </div>
      </div>
    </Dialogo>
  );
}

/** A voucher is looked up first; then it pays as much as it can. */
function useVale(elegido: boolean, alUsar: () => void) {
  const [codigo, setCodigo] = useState('');
  // Looks the voucher up and applies it in one action, so a refusal from `usarVale` is reported
  // like a failed request. The code is encoded because a slash in it would otherwise split the
  // path.
  const usar = useAccion(
    async (api, cual: string) =>
      usarVale(await api.get<Vale>(`/vales/consultar/${encodeURIComponent(cual)}`)),
    {
      enFormulario: true,
      alTerminar() {
        setCodigo('');
        alUsar();
      },
    },
  );
  // While the voucher is chosen, a scan runs the action directly, without passing through the
  // field.
  useLector(elegido ? usar.hacer : null);
  // `hacer` comes after the spread so that it replaces the original: the button sends what was
  // typed, while the scanner hands over its own code.
  return {
    campo: {
      value: codigo,
      onChange: (evento: ChangeEvent<HTMLInputElement>) => setCodigo(evento.currentTarget.value),
    },
    usar: { ...usar, hacer: () => usar.hacer(codigo), deshabilitado: codigo.trim() === '' },
  };
}

/** What it comes to, where that isn't the total. */
function conRecargo(todo: Pago, tarifas: Tarifas): string | false {
  const { recargoCentavos, cobradoCentavos } = calcularPago(todo, tarifas);
  return recargoCentavos !== 0 && formatearDinero(cobradoCentavos);
}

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
  // The instalment is rounded for display only: 10000 in 3 reads as 3333, which adds up to 9999.
  // The payment carries the full amount and the number of instalments. `undefined` stands for a
  // single payment.
  return (
    <div>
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
    </div>
  );
}

/**
 * Suggests amounts for what cash comes to, surcharge included. Preventing the default on mouse
 * down leaves the focus in the amount field, so the cashier can go on typing. Choosing one fills
 * in the amount, and with that the buttons disappear.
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

function Cuenta({ venta: { cliente }, pasado }: { venta: Borrador; pasado: number }) {
  if (!cliente) return null;
  return (
    <Text size="sm">
      <b>{cliente.nombre}</b> · {decirSaldo(cliente.saldoCentavos)}
      {pasado > 0 && (
        <Text span inherit display="block" c="red" fw={600}>
          Con esta compra pasa su tope por {formatearDinero(pasado)}.
        </Text>
      )}
    </Text>
  );
}

/**
 * `output` lets a screen reader announce the figure when it changes. The visible title is hidden
 * from it because the label already says the same.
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
