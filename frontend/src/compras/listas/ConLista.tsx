/*
 * Finds the list of the supplier in the address and hands it to the given view, which is keyed by
 * listaId and so starts afresh when a newer list arrives.
 */
import type { ComponentType } from 'react';
import type { ResumenLista } from '#servidor/lib/compras/listasProveedor/listas.ts';
import { Cargando, SinDatos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useListas } from './resumen.ts';

/** A page about the list of the supplier that the address names. */
export function ConLista({ id, Vista }: { id: string; Vista: ComponentType<{ lista: ResumenLista }> }) {
  const consulta = useListas();
  const lista = consulta.data?.find(({ proveedorId }) => proveedorId === Number(id));
  if (lista?.listaId) return <Vista key={lista.listaId} lista={lista} />;
  // A running fetch may still bring the list, so its absence is told only once fetching ends.
  return (
    <Pagina titulo="Listas de precios" volver="/listas">
      {!consulta.data ? (
        <SinDatos consulta={consulta} />
      ) : consulta.isFetching ? (
        <Cargando />
      ) : (
        <Vacio titulo="Ese proveedor no tiene una lista importada." />
      )}
    </Pagina>
  );
}
