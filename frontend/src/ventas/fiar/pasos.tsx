/*
 * Adds customer accounts to the sales counter: the buyer's balance in words, a check before
 * charging, and the balance, limit and collection button among the customer's details. The check
 * stops a sale that mixes returned goods still owed by one customer with a purchase by another.
 */
import type { Deuda } from '#servidor/lib/ventas/reintegro.ts';
import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones/grupos.ts';
import { CobrarCuenta } from '@/clientes/cuenta/CobrarCuenta.tsx';
import { cobraCuentas } from '@/clientes/direccion.ts';
import { decirSaldo } from '@/clientes/saldo.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { vuelve } from '@/ventas/vender/cuentas/borrador.ts';
import { vueltasConTicket } from '@/ventas/vender/cuentas/sumas.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { abrir } from '@/ventas/vender/mostrador/dialogo.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';

export const cuenta: Pasos = {
  // Whoever owes nothing on account may still owe instalments.
  decir: ({ cliente }, { tiene }) =>
    cliente !== undefined &&
    tiene(...CON_CUENTA) &&
    (cliente.saldoCentavos === 0 ? 'Cuenta al día' : decirSaldo(cliente.saldoCentavos)),
  /** On one ticket the goods would go to one customer, and the other would go on owing them. */
  async antesDeCobrar(venta) {
    // A sale made up only of returns has nothing to sell to someone else, so it skips the query
    // for debts.
    const vuelven = venta.renglones.every(vuelve) ? undefined : vueltasConTicket(venta);
    const deudas = vuelven ? await leer<Deuda[]>('/ventas/deudas', vuelven) : [];
    // If customer 7 still owes the returned goods and the sale is for customer 9, or for nobody,
    // it is stopped. Debts without a clienteId don't count.
    const deOtro = deudas.find(({ clienteId }) => clienteId && clienteId !== venta.cliente?.id);
    if (!deOtro) return true;
    throw new ErrorApi(
      `Lo que vuelve todavía se debe: ${deOtro.nombre}.`,
      'Terminá primero la devolución, sin nada más en la venta. Después vendele lo que se lleva a quien corresponda.',
    );
  },
  partes: { datosDelCliente: SaldoYTope, botonesDelCliente: CobrarDeuda },
};

/**
 * A limit of 0 is shown as an amount; only null leaves that row without one.
 */
function SaldoYTope({ cliente: { saldoCentavos, topeCentavos } }: Lugares['datosDelCliente']) {
  const { tiene } = useSesion();
  if (!tiene(...CON_CUENTA)) return null;
  return (
    <>
      <Dato titulo="Cuenta">{decirSaldo(saldoCentavos)}</Dato>
      <Dato titulo="Tope">{topeCentavos !== null && formatearDinero(topeCentavos)}</Dato>
    </>
  );
}

function CobrarDeuda({ cliente, releer }: Lugares['botonesDelCliente']) {
  const sesion = useSesion();
  if (!sesion.tiene(...CON_CUENTA) || cliente.saldoCentavos <= 0 || !cobraCuentas(sesion)) return null;
  // releer runs on collecting, so that the balance on show doesn't stay at the old debt.
  const cobrar = () =>
    abrir(({ alCerrar }) => <CobrarCuenta cliente={cliente} alCobrar={releer} alCerrar={alCerrar} />);
  return (
    <Boton tecla="F4" onClick={cobrar}>
      Cobrar lo que debe
    </Boton>
  );
}
