/*
 * Adds the returnable container to the product form. Campos edits it inside the form's shared
 * data, under envase, and PRODUCTO.guardar sends it to a path of its own with the product's id.
 */
import { NativeSelect } from '@mantine/core';
import type { Envase } from '#servidor/lib/distribucion/envases.ts';
import type { Agregado, PropsAgregado } from '@/catalogo/productos/agregados.ts';
import { Seccion } from '@/catalogo/productos/Seccion.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { comoOpciones } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * An absent envase means that the user did not touch it, while envaseId null means that the
 * product carries none. The difference decides whether anything is saved.
 */
export interface EnElProducto {
  envase?: { envaseId: number | null; porUnidad: number | null };
}

/** The container that a product carries. */
export const PRODUCTO: Agregado = {
  Campos,
  // Nothing is sent for an untouched container, so saving other data of the product leaves it
  // alone. Choosing "Ninguno" gives an object with a null id, which is sent.
  guardar: async (api, productoId, { envase }) =>
    envase && api.put(`/envases/producto/${productoId}`, envase),
};

function Campos({ f, producto }: PropsAgregado) {
  // Without the envases feature there is no path to query, the data stays undefined and the
  // section is not drawn.
  const envases = useConsulta<Envase[]>(useSesion().tiene('envases') ? '/envases' : null, {
    todos: true,
  }).data;
  if (!envases) return null;
  // The product does not carry this itself, so it is searched for among the products of each
  // container and the first match is taken. A new product has no id and finds none.
  const [guardado] = envases.flatMap(({ id: envaseId, articulos }) =>
    articulos.filter((a) => a.productoId === producto?.id).map(({ porUnidad }) => ({ envaseId, porUnidad })),
  );
  // What was edited wins over what was saved, and with neither it starts at no container and 1 per
  // unit. In the select, "Ninguno" has an empty value, which Number turns into 0 and then null.
  const envase = f.datos.envase ?? guardado ?? { envaseId: null, porUnidad: 1 };
  return (
    <Seccion titulo="Envase retornable">
      <Columnas minimo={10}>
        <NativeSelect
          label="Cuál lleva"
          description={envases.length === 0 && 'Se agregan en Configuración, Envases.'}
          data={comoOpciones(
            envases.filter((e) => e.activo || e.id === guardado?.envaseId),
            'Ninguno',
          )}
          value={envase.envaseId ?? ''}
          onChange={({ currentTarget }) =>
            f.cambiar({ envase: { ...envase, envaseId: Number(currentTarget.value) || null } })
          }
        />
        {envase.envaseId !== null && (
          <CampoNumero
            label="Envases por unidad"
            decimales={3}
            placeholder="1"
            valor={envase.porUnidad}
            alCambiar={(porUnidad) => f.cambiar({ envase: { ...envase, porUnidad } })}
          />
        )}
      </Columnas>
    </Seccion>
  );
}
