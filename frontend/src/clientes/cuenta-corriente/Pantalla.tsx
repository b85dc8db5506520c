/*
 * Mounts the shared accounts screen with the words of `PALABRAS.cuentaCorriente`.
 */
import { Cuentas } from '@/clientes/cuenta/Cuentas.tsx';
import { PALABRAS } from '@/clientes/cuenta/palabras.ts';

export default function CuentaCorriente() {
  return <Cuentas palabras={PALABRAS.cuentaCorriente} />;
}
