/*
 * Shows the shared accounts screen with the wording of PALABRAS.fiado.
 */
import { Cuentas } from '@/clientes/cuenta/Cuentas.tsx';
import { PALABRAS } from '@/clientes/cuenta/palabras.ts';

export default function Fiado() {
  return <Cuentas palabras={PALABRAS.fiado} />;
}
