import { Autocomplete } from '@mantine/core';
import { CON_FRACCIONES } from '#shared/funciones.ts';
import type { ArticuloTipico } from '#shared/tipicos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Borrador } from './borrador.ts';

/** While a new product is named, the typical ones of the trade are offered, each with its category and unit. */
export function Nombre({ f, sugerir }: { f: Formulario<Borrador>; sugerir: boolean }) {
  const { puede, tiene } = useSesion();
  const { nombre } = f.datos;
  const camino = sugerir && puede('ventas') ? '/productos/tipicos' : null;
  const tipicos = useConsulta<ArticuloTipico[]>(camino, { q: nombre }, { conservar: true }).data ?? [];

  function tomar(elegido: string): void {
    const tipico = tipicos.find((t) => t.nombre === elegido);
    if (!tipico) return;
    f.cambiar({ categoria: tipico.categoria });
    if (tiene(...CON_FRACCIONES)) f.cambiar({ unidad: tipico.unidad });
  }

  return (
    <Autocomplete
      label="Nombre"
      placeholder="Como lo buscarías en la caja"
      autoFocus
      maxLength={120}
      openOnFocus={false}
      data={tipicos.map((t) => t.nombre).filter((sugerido) => sugerido !== nombre)}
      filter={({ options }) => options}
      value={nombre}
      onChange={(escrito) => f.cambiar({ nombre: escrito })}
      onOptionSubmit={tomar}
    />
  );
}
