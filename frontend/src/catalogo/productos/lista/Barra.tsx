/*
 * Draws the controls above the product list: text, category, filter and, while the filter is
 * 'sinVentas', how many days back to look. It keeps no state, since values are read from the
 * search object and changes are handed back to it.
 */
import { NativeSelect } from '@mantine/core';
import { CampoCategoria } from '@/catalogo/CamposCatalogo.tsx';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Busqueda } from './busqueda.ts';
import { FILTROS } from './filtros.ts';

const DIAS_SIN_VENTAS = [15, 30, 60, 90, 180, 365, 730];

export function Barra({ busqueda }: { busqueda: Busqueda }) {
  const { tiene, decir } = useSesion();
  const { filtro, filtrar, datos, cambiar, campo } = busqueda;
  // The filter in force stays on offer even if the session lacks its functions: a select whose
  // value has no option would show a choice other than the one applied.
  const ofrecidos = FILTROS.filter((f) => f === filtro || !f.funciones || tiene(...f.funciones));
  return (
    <>
      <Buscador {...campo('q')} ayuda="Buscar por nombre o código" />
      <CampoCategoria sinTitulo w="12rem" {...campo('categoriaId')} />
      <NativeSelect
        aria-label="Mostrar"
        w="12.5rem"
        data={[
          { value: '', label: decir('Todos los {productos}') },
          ...ofrecidos.map(({ id, titulo }) => ({ value: id, label: titulo })),
        ]}
        value={filtro?.id ?? ''}
        onChange={(evento) => filtrar(evento.currentTarget.value)}
      />
      {filtro?.id === 'sinVentas' && (
        <NativeSelect
          aria-label="Desde cuándo"
          data={DIAS_SIN_VENTAS.map((dias) => ({ value: String(dias), label: `Hace ${dias} días` }))}
          value={datos.sinVentasDias}
          onChange={(evento) => cambiar({ sinVentasDias: Number(evento.currentTarget.value) })}
        />
      )}
    </>
  );
}
