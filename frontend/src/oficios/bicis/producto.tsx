/*
 * Adds to the product form the question of whether the product is a bike, and stores the answer
 * under the product's id. The form holds only what was changed; the stored mode is read apart and
 * shown until then.
 */
import type { ModoBici } from '#shared/bicis.ts';
import type { Agregado, PropsAgregado } from '@/catalogo/productos/agregados.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export interface EnElProducto {
  modoBici?: ModoBici | null;
}

export const PRODUCTO: Agregado = {
  Campos: EsUnaBici,
  // Undefined means that nobody touched the question, so nothing is sent. Null is the answer "No"
  // and does get saved.
  guardar: async (api, id, { modoBici: modo }) =>
    modo !== undefined && api.put(`/bicis/producto/${id}`, { modo }),
};

/**
 * A product that does not exist yet has no stored mode to ask for, hence the null path.
 */
function EsUnaBici({ f, producto }: PropsAgregado) {
  const conBicis = useSesion().tiene('bicis');
  const guardado = useConsulta<{ modo: ModoBici | null }>(
    conBicis && producto ? `/bicis/producto/${producto.id}` : null,
  ).data;
  if (!conBicis) return null;
  // The default applies to undefined only, so choosing "No" (null) is not overridden by a stored
  // 'cuadro'.
  const { modoBici = guardado?.modo ?? null } = f.datos;
  return (
    <Eleccion
      titulo="¿Es una bici?"
      ayuda="Cada bici que vendés queda anotada, para la garantía y el service gratis."
      opciones={[
        { valor: null, titulo: 'No' },
        { valor: 'cuadro', titulo: 'Sí, con número de cuadro' },
        { valor: 'si', titulo: 'Sí, sin número' },
      ]}
      valor={modoBici}
      alCambiar={(modo) => f.cambiar({ modoBici: modo })}
    />
  );
}
