/*
 * Loads the pages of found sales that cover the rows in view. The list reports its visible rows to
 * `alVer`, which turns them into page numbers, and those form part of the query key.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { PaginaVentas } from '#servidor/lib/ventas/historialVentas.ts';
import { api, direccion, type Parametros } from '@/api/cliente.ts';

/** As `useTramo`, for a route that answers by pages: it holds the one or two that are on show. */
export function useVentasHalladas(parametros: Parametros) {
  const filtro = direccion('/ventas/buscar', parametros);
  const [visto, setVisto] = useState({ filtro, de: 1, a: 1 });
  // Pages remembered for another filter don't count, so a new search starts at page 1 at once.
  const { de, a } = visto.filtro === filtro ? visto : { de: 1, a: 1 };
  const consulta = useQuery({
    queryKey: [filtro, de, a],
    async queryFn({ signal }) {
      const leer = (pagina: number) =>
        api.get<PaginaVentas>('/ventas/buscar', { ...parametros, pagina }, signal);
      const [primera, segunda] = await Promise.all([leer(de), a > de ? leer(de + 1) : undefined]);
      const ventas = [...primera.ventas, ...(segunda?.ventas ?? [])];
      return { ...primera, ventas, desde: (de - 1) * primera.porPagina };
    },
    placeholderData: keepPreviousData,
  });
  // With 50 per page, row 120 falls on page 3. Until the first answer, dividing by Infinity gives
  // page 1.
  const paginaDe = (fila: number) => Math.floor(fila / (consulta.data?.porPagina ?? Infinity)) + 1;
  const alVer = (primera: number, ultima: number) => {
    const nuevo = { filtro, de: paginaDe(primera), a: paginaDe(ultima) };
    if (nuevo.de !== de || nuevo.a !== a || filtro !== visto.filtro) setVisto(nuevo);
  };
  return { consulta, filtro, alVer };
}
