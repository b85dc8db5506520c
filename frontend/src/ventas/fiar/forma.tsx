/*
 * Offers the customer's account as a way to pay for a sale and to refund one. useFiar builds the
 * payment option: it asks for a customer if the sale has none, then shows the balance and enables
 * the button. sobreElTope measures the excess over the customer's limit, on which the button's
 * text, the warning and the extra permission all depend. For refunds, reintegroEnCuenta offers the
 * account and reintegroADeudor words the advice for when it can't be used.
 */
import { Text } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import type { Nivel } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { ElegirCliente } from '@/clientes/ElegirCliente.tsx';
import { decirSaldo } from '@/clientes/saldo.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorSinConexion, sinConexion } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { hayQueLeer } from '@/nucleo/teclado/gesto.ts';
import type { Borrador, Comprador } from '@/ventas/vender/cuentas/borrador.ts';
import type { Cobrando, FormaDePago, FormaDeReintegro } from '@/ventas/vender/formas.ts';
import { ponerCliente } from '@/ventas/vender/mostrador/alDia.ts';
import { borrador } from '@/ventas/vender/mostrador/estado.ts';

const CUENTA = { medio: 'cuenta', tecla: 'F' } as const;

const SIN_FIADO = new ErrorSinConexion(
  'Sin conexión con la PC principal no se puede fiar.',
  'Cobralo con otro medio o esperá a que vuelva la conexión.',
);

/** On account. It asks for the customer first, and passes their limit only for whoever may. */
export function useFiar({ venta, pago, botonDe }: Cobrando): FormaDePago | false {
  const { tiene, puede } = useSesion();
  const fiarle = useAccion(async (_, cliente: Cliente) => {
    await ponerCliente(cliente);
    // Reads the draft afresh: the venta of this render still lacks the customer just set, and
    // without one the excess would come out as 0.
    if (sobreElTope(borrador.leer(), pago.importeCentavos) > 0) hayQueLeer();
  });
  const puedeFiar = (nivel: Nivel) => puede('fiado', nivel) || puede('cuenta_corriente', nivel);
  // Has to stay above the early returns, since React needs the same hooks in the same order on
  // each render.
  const sinPrincipal = useCelda(sinConexion);
  if (!tiene(...CON_CUENTA) || !puedeFiar('ver')) return false;
  if (sinPrincipal)
    return { ...CUENTA, enviar: { ...botonDe('Fiar', pago), deshabilitado: true, error: SIN_FIADO } };

  // Without a customer the picker shows and the button is disabled. While the chosen one is being
  // set, the picker goes away and the button waits instead. Past the limit, it takes the right to
  // edit to go on.
  const { cliente } = venta;
  const pasado = sobreElTope(venta, pago.importeCentavos);
  const fiado = { ...pago, superarTope: pasado > 0 || undefined };
  const boton = botonDe(pasado > 0 ? 'Fiar igual' : 'Fiar', fiado);
  return {
    ...CUENTA,
    campo: !cliente && !fiarle.ocupada && (
      <ElegirCliente
        label="A quién"
        required
        autoFocus
        conAlta
        valor={null}
        alCambiar={(c) => c && fiarle.hacer(c)}
      />
    ),
    nota: cliente && <Saldo cliente={cliente} pasado={pasado} />,
    enviar: {
      ...boton,
      esperando: fiarle.ocupada,
      deshabilitado:
        boton.deshabilitado || !(cliente || fiarle.ocupada) || (pasado > 0 && !puedeFiar('editar')),
    },
  };
}

export function reintegroEnCuenta({ cliente }: Borrador, { tiene, puede }: Sesion): FormaDeReintegro | false {
  // Either right is enough, over sales or over current accounts.
  const acredita = puede('ventas', 'editar') || puede('cuenta_corriente', 'editar');
  if (!cliente || !tiene('cuenta_corriente') || !acredita) return false;
  return { ...CUENTA, explicacion: `Se descuenta de la cuenta de ${cliente.nombre}.` };
}

/** For a refund that can't go to the account: paid out, it leaves the debt whole. */
export function reintegroADeudor({ cliente }: Borrador): string {
  // Empty when there is no debt. Otherwise the text starts with a space, ready to follow another
  // sentence.
  if (!cliente || cliente.saldoCentavos <= 0) return '';
  const debe = `${cliente.nombre} debe ${formatearDinero(cliente.saldoCentavos)}`;
  return ` ${debe}: para descontárselo, quedate con la plata y cobrásela en su cuenta.`;
}

/** By how much a payment on account takes the customer past their limit. */
function sobreElTope({ cliente, pagos }: Borrador, importeCentavos: number): number {
  // null means no limit, whereas a limit of 0 is a real one that any debt exceeds.
  if (!cliente || cliente.topeCentavos === null) return 0;
  const yaFiado = sumarPor(pagos, (p) => (p.medio === 'cuenta' ? p.importeCentavos : 0));
  // With a balance of 8000, 1000 already on account in this sale, a payment of 3000 and a limit of
  // 10000, the excess is 2000. A balance in the customer's favour is negative and leaves more
  // room.
  return Math.max(0, cliente.saldoCentavos + yaFiado + importeCentavos - cliente.topeCentavos);
}

function Saldo({ cliente, pasado }: { cliente: Comprador; pasado: number }) {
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
