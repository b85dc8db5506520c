/*
 * Lets someone pick how far back one customer's statement reaches and shows the result in a
 * VerExtracto panel. The chosen start feeds extractoDe, which cuts the movements already loaded,
 * and both the paper and the chat message come from that same extract. Changing the period sends
 * no request.
 */
import { useState } from 'react';
import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { haceDias } from '#shared/formato.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { extractoDe, mensajeDeExtracto } from './extracto.ts';
import { palabrasDe } from './palabras.ts';
import { VerExtracto } from './VerExtracto.tsx';

/** The whole account goes back to before any instant. */
const TODO = '';

/** What there is to pay, or else the last month. */
const periodosDe = ({ debeDesde }: Cliente) => [
  ...(debeDesde ? [{ titulo: 'Lo que debe', valor: debeDesde }] : []),
  { titulo: 'Últimos 30 días', valor: haceDias(30) },
  { titulo: 'Últimos 90 días', valor: haceDias(90) },
  { titulo: 'Todo', valor: TODO },
];

interface Props {
  cliente: Cliente;
  movimientos: readonly MovimientoCuenta[];
  alCerrar(): void;
}

/** An account up to this moment. */
export function ResumenDeCuenta({ cliente, movimientos, alCerrar }: Props) {
  const sesion = useSesion();
  // Worked out once, on mount: desde has to stay equal to the valor of one of these options, and
  // the dates that haceDias gives move on with the clock.
  const [periodos] = useState(() => periodosDe(cliente));
  const [desde, setDesde] = useState(periodos[0]?.valor ?? TODO);
  const extracto = extractoDe(cliente.nombre, movimientos, desde);
  const que = `el resumen de ${palabrasDe().tuCuenta} en ${sesion.comercio.nombre}`;
  return (
    <VerExtracto
      titulo="Resumen de cuenta"
      extracto={extracto}
      telefono={cliente.telefono}
      mensaje={mensajeDeExtracto(extracto, que)}
      alCerrar={alCerrar}
    >
      <Filtros nombre="Período" valor={desde} alCambiar={setDesde} opciones={periodos} />
    </VerExtracto>
  );
}
