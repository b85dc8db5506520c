/*
 * Shows the passes of one customer inside their own record, with the same columns as the general
 * list. It is for reading: no row opens anything.
 */
import { IconTicket } from '@tabler/icons-react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { ABONO, QUEDAN } from './columnas.tsx';

export default function SusAbonos({ cliente }: { cliente: Cliente }) {
  const consulta = useConsulta<Abono[]>('/vehiculos/abonos', { clienteId: cliente.id, todos: true });
  return (
    <Lista
      nombre="Sus abonos"
      altoMaximo={24}
      consulta={consulta}
      filas={consulta.data}
      clave={(a) => a.id}
      columnas={[ABONO, QUEDAN]}
      vacio={
        <Vacio
          icono={IconTicket}
          color="gray"
          titulo="No compró ningún abono"
          texto="Se venden en la caja, a su nombre."
        />
      }
    />
  );
}
