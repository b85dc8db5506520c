/*
 * Shows one customer's operations as a table, with the columns that columnas.tsx defines, and goes
 * to an operation's own page when its row is opened.
 */
import { IconFileDescription } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Operacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { COMO_ESTA, UNIDAD } from './columnas.tsx';

/** What a customer bought of the dealership, and still owes for it. */
export default function SusOperaciones({ cliente }: { cliente: Cliente }) {
  const [, ir] = useLocation();
  // Asks with 'todas' instead of one state, so the columns must cope with every state, annulled
  // ones included.
  const consulta = useConsulta<Operacion[]>('/operaciones', { clienteId: cliente.id, estado: 'todas' });
  return (
    <Lista
      nombre="Sus operaciones"
      consulta={consulta}
      filas={consulta.data}
      clave={(o) => o.id}
      columnas={[UNIDAD, ...COMO_ESTA]}
      alAbrir={(o) => ir(`/operaciones/${o.id}`)}
      vacio={<Vacio icono={IconFileDescription} titulo="Todavía no compró ninguna unidad" />}
    />
  );
}
