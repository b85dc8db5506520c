/*
 * Adds the account to the selling steps: a line about the balance, the customer's balance and
 * limit, and a button to collect. All three need the CON_CUENTA feature and give false or null
 * without it.
 */
import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones.ts';
import { Boton } from '@/componentes/Boton.tsx';
import { Dato } from '@/componentes/Cifras.tsx';
import { abrir } from '@/pantallas/vender/mostrador/dialogo.ts';
import type { Lugares, Pasos } from '@/pantallas/vender/pasos.ts';
import { useSesion } from '@/sesion/sesion.ts';
import { decirSaldo } from '../saldo.ts';
import { CobrarCuenta } from './CobrarCuenta.tsx';

export const cuenta: Pasos = {
  // Whoever owes nothing on account may still owe instalments.
  decir: ({ cliente }, { tiene }) =>
    cliente !== undefined &&
    tiene(...CON_CUENTA) &&
    (cliente.saldoCentavos === 0 ? 'Cuenta al día' : decirSaldo(cliente.saldoCentavos)),
  partes: { datosDelCliente: SaldoYTope, botonesDelCliente: CobrarDeuda },
};

/**
 * No limit, a null, passes false as the content of Tope; a limit of 0 is a real one and gets
 * formatted.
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

/**
 * Needs a debt above 0, so a balance in favour shows no button, and edit permission on the till.
 * releer goes to the dialog as its alCobrar.
 */
function CobrarDeuda({ cliente, releer }: Lugares['botonesDelCliente']) {
  const { tiene, puede } = useSesion();
  if (!tiene(...CON_CUENTA) || cliente.saldoCentavos <= 0 || !puede('caja', 'editar')) return null;
  const cobrar = () =>
    abrir(({ alCerrar }) => <CobrarCuenta cliente={cliente} alCobrar={releer} alCerrar={alCerrar} />);
  return (
    <Boton tecla="F4" onClick={cobrar}>
      Cobrar lo que debe
    </Boton>
  );
}
