/*
 * Edits the name of a product, suggesting typical articles and warning when another product is
 * already called the same. Taking a suggestion also fills the category and, where fractions are in
 * use, the unit. The warning comes from useYaHay, which waits for a pause in typing before it
 * searches.
 */
import { Autocomplete } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { normalizarBusqueda } from '#shared/formato.ts';
import { CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import type { ArticuloTipico } from '#shared/tipicos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Borrador } from './borrador.ts';

/** While a new product is named, the typical ones of the trade are offered, each with its category and unit. */
export function Nombre({ f, producto }: { f: Formulario<Borrador>; producto: FichaProducto | undefined }) {
  const { puede, tiene, decir } = useSesion();
  const { nombre } = f.datos;
  const yaHay = useYaHay(nombre, producto?.nombre);
  // Suggestions are for new products only: on a saved one, taking one would replace its category.
  const camino = !producto && puede('ventas') ? '/productos/tipicos' : null;
  const tipicos = useConsulta<ArticuloTipico[]>(camino, { q: nombre }, { conservar: true }).data ?? [];

  function tomar(elegido: string): void {
    // The option arrives as plain text, so its article is looked up by exact name.
    const tipico = tipicos.find((t) => t.nombre === elegido);
    if (!tipico) return;
    f.cambiar({ categoria: tipico.categoria });
    if (tiene(...CON_FRACCIONES)) f.cambiar({ unidad: tipico.unidad });
  }

  // The server has already matched the list against q, so filter returns it whole. The repeated
  // name shows as a description and not as an error, because it does not forbid saving.
  return (
    <Autocomplete
      label="Nombre"
      required
      placeholder="Como lo buscarías en la caja"
      autoFocus
      maxLength={120}
      description={yaHay && decir('Ya hay un {producto} con ese nombre.')}
      descriptionProps={{ c: 'orange' }}
      inputWrapperOrder={['label', 'input', 'description', 'error']}
      openOnFocus={false}
      data={tipicos.map((t) => t.nombre).filter((sugerido) => sugerido !== nombre)}
      filter={({ options }) => options}
      value={nombre}
      onChange={(escrito) => f.cambiar({ nombre: escrito })}
      onOptionSubmit={tomar}
    />
  );
}

/** Another one by that name: they may well be two, but the till would show both alike. */
export function useYaHay(escrito: string, seLlamaba = ''): boolean {
  const [nombre] = useDebouncedValue(normalizarBusqueda(escrito.trim()), 250);
  // An empty name or the one the product already had asks nothing, so a product is not warned
  // about itself.
  const esNuevo = nombre !== '' && nombre !== normalizarBusqueda(seLlamaba);
  const { data } = useConsulta<ListaProductos>(esNuevo ? '/productos' : null, { q: nombre, limite: 20 });
  // The search may bring names that merely contain the text, so only an equal normalised name
  // counts. Until there is an answer the result is false.
  return data?.productos.some((p) => normalizarBusqueda(p.nombre) === nombre) ?? false;
}
