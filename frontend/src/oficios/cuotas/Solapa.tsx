/*
 * Lists the instalment plans of one customer and opens any of them on top. The query is bound to
 * the customer's id, the columns after the first are the ones the general list uses, and an opened
 * plan is drawn by the same component as there.
 */
import { IconCalendarDollar } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { ResumenPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { COMO_VA } from './columnas.tsx';
import { FichaPlan } from './FichaPlan.tsx';

export default function SusPlanes({ cliente }: { cliente: Cliente }) {
  const consulta = useConsulta<ResumenPlanPropio[]>('/bicis/cuotas', { clienteId: cliente.id });
  // Kept in state and not in the address, so opening and closing a plan leaves the user on the
  // customer. Undefined means that none is open.
  const [abierto, abrir] = useState<number>();
  return (
    <>
      <Lista
        nombre="Sus planes de cuotas"
        consulta={consulta}
        filas={consulta.data}
        clave={(p) => p.id}
        columnas={[
          { titulo: 'Plan', celda: (p) => <Doble detalle={p.articulos}>N.º {p.numero}</Doble> },
          ...COMO_VA,
        ]}
        alAbrir={(p) => abrir(p.id)}
        vacio={<Vacio icono={IconCalendarDollar} titulo="Nunca compró en cuotas propias" />}
      />
      {abierto && <FichaPlan id={abierto} alCerrar={() => abrir(undefined)} />}
    </>
  );
}
