import type { Catalogos } from '@servicio/catalogos.ts';
import { useConsulta } from '@/api/consultas.ts';
import { useSesion } from '@/sesion/sesion.ts';

const NINGUNO: Catalogos = { categorias: [], proveedores: [], listas: [] };

/** Categories, suppliers and price lists. Empty while they load, and for whoever may not see the products. */
export function useCatalogos(): Catalogos {
  const { puede } = useSesion();
  return useConsulta<Catalogos>(puede('productos') ? '/productos/catalogos' : null).data ?? NINGUNO;
}
