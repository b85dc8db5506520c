import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { YaContada } from '#servidor/lib/compras/yaContadas.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { formatearCantidad } from '@/nucleo/formato.ts';
import type { Borrador } from './borrador.ts';
import { comoEntrada } from './renglones.ts';

/** Goods that a stock count found before their purchase was entered: only people know that they are the same. */
export function useYaContadas(renglones: Borrador['renglones']) {
  const [dichas, setDichas] = useState<Readonly<Record<number, boolean>>>({});
  const entrada = comoEntrada(renglones);
  const consulta = useQuery({
    queryKey: ['/compras/ya-contadas', entrada],
    queryFn: () => api.post<YaContada[]>('/compras/ya-contadas', { renglones: entrada }),
  });
  const preguntas = (consulta.data ?? []).map((contada) => ({
    ...contada,
    // When about as many were found as arrive, it is them.
    sonEstas: dichas[contada.varianteId] ?? contada.sobraron * 2 > contada.llegan,
  }));
  return {
    preguntas,
    esperando: consulta.isPending,
    elegidas: preguntas.filter((p) => p.sonEstas).map((p) => p.varianteId),
    alDecir: (varianteId: number, sonEstas: boolean) => setDichas({ ...dichas, [varianteId]: sonEstas }),
  };
}

export function YaContadas({
  preguntas,
  alDecir,
}: Pick<ReturnType<typeof useYaContadas>, 'preguntas' | 'alDecir'>) {
  return preguntas.map(({ varianteId, nombre, unidad, sobraron, sonEstas }) => (
    <Eleccion
      key={varianteId}
      ofrece
      titulo={`${nombre}: el control de stock encontró ${formatearCantidad(sobraron, unidad)} de más`}
      opciones={[
        { valor: true, titulo: 'Eran de esta compra', detalle: 'Ya están en el stock' },
        { valor: false, titulo: 'Llegaron después', detalle: 'Se suman ahora' },
      ]}
      valor={sonEstas}
      alCambiar={(dicho) => alDecir(varianteId, dicho)}
    />
  ));
}
