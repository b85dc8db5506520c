/*
 * Lays out the product form, whose parts read and write one shared draft through f. A code from
 * the reader goes through codigoLeido and then to the product's own codes or to those of its
 * sizes. While focus is on choosing what goes inside a pack, a kit or a loose sale, the reader is
 * handed to that picker instead. Which sections appear depends on the draft's shape, the functions
 * of the business and whether the product already exists.
 */
import { TextInput } from '@mantine/core';
import { useFocusWithin } from '@mantine/hooks';
import { createElement } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { enMayuscula } from '#shared/formato.ts';
import { CampoPorNombre } from '@/catalogo/CampoPorNombre.tsx';
import { useCatalogos } from '@/catalogo/catalogos.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { AGREGADOS } from '../agregados.ts';
import { codigoLeido } from '../codigos.ts';
import { Seccion } from '../Seccion.tsx';
import { type Borrador, conCodigo, conCodigoDeTalle, conVariantes, sinStockPropio } from './borrador.ts';
import { Codigos } from './Codigos.tsx';
import { Especial, FUNCIONES_ESPECIALES } from './Especial.tsx';
import { Nombre } from './Nombre.tsx';
import { OtrosDatos } from './OtrosDatos.tsx';
import { Precios, PreciosDeLista } from './Precios.tsx';
import { Stock } from './Stock.tsx';
import { CodigosDeTalles, Talles } from './Talles.tsx';

interface Props {
  f: Formulario<Borrador>;
  /**
   * What the form started from: VACIO for a new product, borradorDe(producto) for a change. Only
   * Talles gets it from here.
   */
  antes: Borrador;
  /** The one being changed; none for a new one. */
  producto?: FichaProducto;
}

/** What every product needs comes first; each of the rest shows only where the business has a use for it. */
export function Campos({ f, antes, producto }: Props) {
  const { tiene, decir } = useSesion();
  const { categorias, proveedores } = useCatalogos();
  const b = f.datos;
  // A saved product counts by its stored variants, a new one by its draft. One saved with three
  // variants gives false, which hides the code section and makes tomarCodigo refuse a scan.
  const conCodigosPropios = producto ? producto.variantes.length === 1 : !conVariantes(b);

  const presentacion = useFocusWithin();
  // Ordinary products and rolls have no article to pick, so a scan still means a code for them,
  // even with the focus in this section.
  const eligeArticulo = presentacion.focused && b.forma !== 'comun' && b.forma !== 'rollo';

  function tomarCodigo(leido: string): void {
    const codigo = codigoLeido(leido, tiene('balanza'));
    if (producto && !conCodigosPropios) {
      avisar('Los códigos de cada talle y color no se cambian.', { falla: true });
      return;
    }
    // With sizes only the text of the code is passed on; its type is dropped.
    f.cambiar((actual) =>
      conCodigosPropios ? conCodigo(actual, codigo) : conCodigoDeTalle(actual, codigo.codigo),
    );
    // Its field may be out of sight.
    avisar(`Código ${codigo.codigo} leído`);
  }
  // Null goes in during the same render that gives Especial conLector, so that one scan does not
  // both pick an article and become a code of this product.
  useLector(eligeArticulo ? null : tomarCodigo);

  return (
    <>
      <Nombre f={f} producto={producto} />
      <Precios f={f} esNuevo={!producto} />
      <PreciosDeLista f={f} />
      {!sinStockPropio(b.forma) && <Stock f={f} producto={producto} />}
      <Columnas minimo={10}>
        <CampoPorNombre
          label={enMayuscula(decir('{categoria}'))}
          opciones={categorias}
          {...f.campo('categoria')}
        />
        <CampoPorNombre label="Proveedor" opciones={proveedores} {...f.campo('proveedor')} />
        <TextInput label="Marca" maxLength={60} {...f.texto('marca')} />
      </Columnas>
      {tiene('variantes') && (
        <Seccion titulo="Talles y colores">
          <Talles f={f} antes={antes} producto={producto} />
          {!producto && conVariantes(b) && <CodigosDeTalles f={f} />}
        </Seccion>
      )}
      {conCodigosPropios && (
        <Seccion titulo="Código">
          <Codigos f={f} productoId={producto?.id} />
        </Seccion>
      )}
      {tiene(...FUNCIONES_ESPECIALES) && (
        <div ref={presentacion.ref}>
          <Seccion titulo="Presentación">
            <Especial f={f} conLector={eligeArticulo} />
          </Seccion>
        </div>
      )}
      {AGREGADOS.map(({ Campos }, key) => createElement(Campos, { key, f, producto }))}
      <Seccion titulo="Otros datos">
        <OtrosDatos f={f} />
      </Seccion>
    </>
  );
}
