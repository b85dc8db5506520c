/*
 * Lists the bikes that one client bought, with the same columns and detail sheet as the page of
 * all sold bikes, and asks the same endpoint narrowed by clienteId.
 */
import { IconBike } from '@tabler/icons-react';
import { useState } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { BiciVendida } from '#servidor/lib/oficios/bicis/vendidas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Lista } from '@/nucleo/componentes/Lista.tsx';
import { BICI, SERVICE, VENDIDA } from './columnas.tsx';
import { FichaBici } from './FichaBici.tsx';

/**
 * The service column is decided by the first bike alone: a null serviceDesde there hides it for
 * the whole list. With no rows or no data yet, undefined !== null keeps it in.
 */
export default function SusBicis({ cliente }: { cliente: Cliente }) {
  const consulta = useConsulta<BiciVendida[]>('/bicis/vendidas', { clienteId: cliente.id });
  const [abierta, abrir] = useState<BiciVendida>();
  return (
    <>
      <Lista
        nombre="Bicis que compró"
        consulta={consulta}
        filas={consulta.data}
        clave={(b) => b.id}
        columnas={[BICI, VENDIDA, consulta.data?.[0]?.serviceDesde !== null && SERVICE]}
        alAbrir={abrir}
        vacio={<Vacio icono={IconBike} titulo="Todavía no compró ninguna bici" />}
      />
      {abierta && (
        <FichaBici
          bici={consulta.data?.find(({ id }) => id === abierta.id) ?? abierta}
          alCerrar={() => abrir(undefined)}
        />
      )}
    </>
  );
}
