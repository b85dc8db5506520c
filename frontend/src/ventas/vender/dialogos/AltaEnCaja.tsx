/*
 * Creates a product from the till and passes the service's answer to alResponder. What was typed
 * or scanned decides how the form starts: as a code or a name, by weight or by the unit. From then
 * on the name drives two lookups, one that warns of a product already called that and one that
 * suggests typical articles.
 */
import { Autocomplete, TextInput } from '@mantine/core';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { enMayuscula } from '#shared/formato.ts';
import { CON_FRACCIONES } from '#shared/funciones/grupos.ts';
import { esCantidadDe, type Unidad } from '#shared/productos.ts';
import type { ArticuloTipico } from '#shared/tipicos.ts';
import { CampoUnidad } from '@/catalogo/CamposCatalogo.tsx';
import { useYaHay } from '@/catalogo/productos/formulario/Nombre.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { CampoDinero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Respuesta } from '../mostrador/cola.ts';

interface Datos {
  nombre: string;
  precioCentavos: number | null;
  categoria: string;
  unidad: Unidad;
}

interface Props extends Respuesta<FichaProducto> {
  escrito: string;
  /** Its number, when it comes from a scale's label. */
  articuloDeBalanza?: string;
  /** How much of it was asked for, if that was said. */
  cantidad?: number;
}

/** Something that the catalogue doesn't know: a name and a price, and the queue moves on. */
export function AltaEnCaja({ escrito, articuloDeBalanza, cantidad = 1, alResponder, alCerrar }: Props) {
  const { decir, tiene } = useSesion();
  // A scale's number wins. Otherwise text without spaces that has a digit counts as a code: "A12"
  // is one, while "Galletitas 200" has a space and is taken for a name.
  const codigo = articuloDeBalanza ?? (/^\S*\d\S*$/.test(escrito) ? escrito : undefined);
  // A label from a scale starts by weight. So does a quantity that doesn't fit 'u', where tiene
  // accepts CON_FRACCIONES; the default of 1 leaves it by the unit.
  const porPeso = articuloDeBalanza || (tiene(...CON_FRACCIONES) && !esCantidadDe('u', cantidad));
  // With a code the name starts empty, so that the digits don't end up as the product's name.
  // These are only starting values: all four can be changed in the form.
  const f = useFormulario<Datos>({
    nombre: codigo ? '' : enMayuscula(escrito),
    precioCentavos: null,
    categoria: '',
    unidad: porPeso ? 'kg' : 'u',
  });
  const { nombre } = f.datos;
  const yaHay = useYaHay(nombre);
  const tipicos =
    useConsulta<ArticuloTipico[]>('/productos/tipicos', { q: nombre }, { conservar: true }).data ?? [];
  // The code isn't a field of the form, so it is added here; deBalanza tells a scale's number from
  // any other code.
  const datos = { ...f.datos, codigo, deBalanza: articuloDeBalanza !== undefined };
  const crear = useAccion((api) => api.post<FichaProducto>('/productos/desde-caja', datos), {
    enFormulario: true,
    alTerminar: alResponder,
  });
  // Read only when there is a codigo; without one the title is that of a new product.
  const cual = articuloDeBalanza
    ? `${decir('El {producto}')} ${codigo} de la balanza`
    : `El código ${codigo}`;
  // The suggestions come already searched by name, so filter lets them through untouched. Choosing
  // one merges the whole typical article into the form, not just its name; a text that matches
  // none changes nothing.
  return (
    <Dialogo
      titulo={codigo ? `${cual} no está cargado` : decir('Vender un {producto} nuevo')}
      subtitulo="Con el nombre y el precio ya lo podés vender. El resto se completa después."
      alCerrar={alCerrar}
      enviar={{ texto: 'Agregar a la venta', ...crear }}
    >
      <Autocomplete
        label="Nombre"
        required
        description={
          yaHay &&
          decir(
            `Ya hay un {producto} con ese nombre. Si es ése, volvé y buscalo${codigo ? ': este código se le agrega en su ficha' : ''}.`,
          )
        }
        descriptionProps={{ c: 'orange' }}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        data={tipicos.map((tipico) => tipico.nombre)}
        filter={({ options }) => options}
        openOnFocus={false}
        value={nombre}
        onChange={(nombre) => f.cambiar({ nombre })}
        onOptionSubmit={(elegido) => f.cambiar(tipicos.find((tipico) => tipico.nombre === elegido) ?? {})}
      />
      <Columnas minimo={7}>
        <CampoDinero label="Precio" required {...f.campo('precioCentavos')} />
        <CampoUnidad {...f.campo('unidad')} />
        <TextInput
          label={enMayuscula(decir('{categoria}'))}
          placeholder="Si querés"
          {...f.texto('categoria')}
        />
      </Columnas>
    </Dialogo>
  );
}
