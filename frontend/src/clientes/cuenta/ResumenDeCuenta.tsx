import { useState } from 'react';
import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { haceDias } from '#shared/formato.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { desdeQueEstuvoAlDia, extractoDe, mensajeDeExtracto } from './extracto.ts';
import { palabrasDe } from './palabras.ts';
import { VerExtracto } from './VerExtracto.tsx';

type Alcance = (cuenta: readonly MovimientoCuenta[]) => number;

const ultimos =
  (dias: number): Alcance =>
  (cuenta) =>
    cuenta.filter((m) => m.fecha >= haceDias(dias)).length;

/** Each says how many of the newest movements it takes. */
const PERIODOS: readonly { titulo: string; valor: Alcance }[] = [
  { titulo: 'Desde que estuvo al día', valor: desdeQueEstuvoAlDia },
  { titulo: 'Últimos 30 días', valor: ultimos(30) },
  { titulo: 'Últimos 90 días', valor: ultimos(90) },
  { titulo: 'Todo', valor: (cuenta) => cuenta.length },
];

interface Props {
  cliente: Cliente;
  movimientos: readonly MovimientoCuenta[];
  alCerrar(): void;
}

/** An account up to this moment. */
export function ResumenDeCuenta({ cliente, movimientos, alCerrar }: Props) {
  const sesion = useSesion();
  const [periodo, setPeriodo] = useState(() => desdeQueEstuvoAlDia);
  const extracto = extractoDe(cliente.nombre, movimientos, periodo(movimientos));
  const que = `el resumen de ${palabrasDe().tuCuenta} en ${sesion.comercio.nombre}`;
  return (
    <VerExtracto
      titulo="Resumen de cuenta"
      extracto={extracto}
      telefono={cliente.telefono}
      mensaje={mensajeDeExtracto(extracto, que)}
      alCerrar={alCerrar}
    >
      <Filtros
        nombre="Período"
        valor={periodo}
        alCambiar={(otro) => setPeriodo(() => otro)}
        opciones={PERIODOS}
      />
    </VerExtracto>
  );
}
