import { formatearDinero } from '#shared/formato.ts';
import { CON_CUENTA } from '#shared/funciones.ts';
import { CobrarCuenta } from '@/clientes/cuenta/CobrarCuenta.tsx';
import { cobraCuentas } from '@/clientes/direccion.ts';
import { decirSaldo } from '@/clientes/saldo.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { abrir } from '@/ventas/vender/mostrador/dialogo.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';

export const cuenta: Pasos = {
  // Whoever owes nothing on account may still owe instalments.
  decir: ({ cliente }, { tiene }) =>
    cliente !== undefined &&
    tiene(...CON_CUENTA) &&
    (cliente.saldoCentavos === 0 ? 'Cuenta al día' : decirSaldo(cliente.saldoCentavos)),
  partes: { datosDelCliente: SaldoYTope, botonesDelCliente: CobrarDeuda },
};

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
  const cobrar = () =>
    abrir(({ alCerrar }) => <CobrarCuenta cliente={cliente} alCobrar={releer} alCerrar={alCerrar} />);
  return (
    <Boton tecla="F4" onClick={cobrar}>
      Cobrar lo que debe
    </Boton>
  );
}
