import type { Catalogos } from '#servidor/lib/catalogo/catalogos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { decir, useSesion } from '@/nucleo/sesion/sesion.ts';

const NINGUNO: Catalogos = { categorias: [], proveedores: [], listas: [] };

/** "1 artículo", "1.250 productos", in the business's own word. */
export const cuantosProductos = (cantidad: number) => formatearCuantos(cantidad, decir('{producto}'));

/** What customers may pay in place of the normal price. None where the till charges that alone. */
export function useListasDeClientes(): Catalogos['listas'] {
  const { tiene } = useSesion();
  const { listas } = useCatalogos();
  return tiene('listas_por_cliente') ? listas.filter((lista) => !lista.principal) : [];
}

/** Categories, suppliers and price lists. Empty while they load, and for whoever has no form that offers them. */
export function useCatalogos(): Catalogos {
  const { elige } = useSesion();
  return (
    useConsulta<Catalogos>(elige('productos') || elige('proveedores') ? '/productos/catalogos' : null).data ??
    NINGUNO
  );
}
