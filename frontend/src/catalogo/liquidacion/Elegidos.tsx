/*
 * Keeps and shows the products picked by hand for a clearance. `useElegidos` owns no state: it
 * takes a value and its setter, so the picks can live in a panel or in a stored draft. From them
 * it derives rows with discount and resulting price, the list for the service and the count that
 * goes down, all again on each render. `Elegidos` draws those rows and sends picks, edits and
 * removals back through the hook.
 */
import { Text } from '@mantine/core';
import { IconBarcode } from '@tabler/icons-react';
import { useRef } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { esRebaja, precioRebajado } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import { decirStock } from '@/catalogo/articulos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { ElegirProducto } from '@/catalogo/ElegirProducto.tsx';
import { QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoDescuento } from './CampoDescuento.tsx';

/**
 * `propio` has three states: undefined follows the general discount, a number replaces it, and
 * null is a field that was emptied.
 */
interface Elegido {
  producto: ResumenProducto;
  /** Without one of its own, it follows the general one. */
  propio?: number | null;
}

export interface AMano {
  /** The discount of whatever has none of its own. */
  general: number | null;
  elegidos: readonly Elegido[];
}

/**
 * Also the starting point of the draft in `Nueva`, which spreads it into its own initial data.
 */
export const NADA_ELEGIDO: AMano = { general: 20, elegidos: [] };

/** The products picked by hand, for a new clearance or for one that runs. */
export function useElegidos(
  redondeo: Redondeo,
  [{ general, elegidos }, poner]: readonly [AMano, (cambio: (antes: AMano) => AMano) => void],
) {
  // Works on the latest picks rather than those of this render, so two quick scans both stay in.
  const setElegidos = (cambio: (antes: AMano['elegidos']) => AMano['elegidos']) =>
    poner((antes) => ({ ...antes, elegidos: cambio(antes.elegidos) }));
  // The default applies to undefined but not to null. With 20 in general, an untouched product
  // gets 20, one with 35 keeps 35, and an emptied one stays empty and has no `despues`. Otherwise
  // clearing a field to type another number would fill it with the general discount at once.
  const filas = elegidos.map(({ producto, propio = general }) => ({
    producto,
    porcentaje: propio,
    despues:
      propio && esRebaja(propio) ? precioRebajado(producto.precioCentavos, propio, redondeo) : undefined,
  }));
  // Lets `agregar` move a product to the top without duplicating it. With A and B at 30 % listed,
  // picking B again gives B, still at 30 %, and then A.
  const sin = (todos: readonly Elegido[], id: number) => todos.filter((e) => e.producto.id !== id);
  return {
    filas,
    general: {
      valor: general,
      // Moves every row without a discount of its own; the others stay.
      alCambiar: (otro: number | null) => poner((antes) => ({ ...antes, general: otro })),
    },
    /** As the service takes them. */
    productos: filas.map(({ producto, porcentaje }) => ({ productoId: producto.id, porcentaje })),
    bajan: filas.filter(({ producto, despues }) => despues !== undefined && despues < producto.precioCentavos)
      .length,
    // The newest stands first, in sight of whoever is scanning.
    agregar: (producto: ResumenProducto) =>
      setElegidos((antes) => [
        antes.find((e) => e.producto.id === producto.id) ?? { producto },
        ...sin(antes, producto.id),
      ]),
    quitar: (id: number) => setElegidos((antes) => sin(antes, id)),
    // From here on the product no longer follows the general discount, even if the number typed is
    // the same.
    cambiar: (id: number, propio: number | null) =>
      setElegidos((antes) => antes.map((e) => (e.producto.id === id ? { ...e, propio } : e))),
  };
}

type Eleccion = ReturnType<typeof useElegidos>;

/**
 * Has no state of its own besides the ref to the search field; whoever calls the hook decides
 * where the picks live.
 */
export function Elegidos({ eleccion }: { eleccion: Eleccion }) {
  const { decir } = useSesion();
  const { filas, bajan, agregar, cambiar } = eleccion;
  const buscador = useRef<HTMLInputElement>(null);

  // The button that was pressed goes away with its row, so focus returns to the search field and
  // the next scan lands there.
  function quitar(id: number): void {
    eleccion.quitar(id);
    buscador.current?.focus();
  }

  return (
    <Lista
      nombre={decir('{Productos} elegidos')}
      filas={filas}
      clave={({ producto }) => producto.id}
      barra={
        <ElegirProducto
          conLector
          ref={buscador}
          data-autofocus
          flex={1}
          placeholder="Buscá por nombre o pasá el lector"
          alElegir={agregar}
        />
      }
      columnas={[
        {
          titulo: decir('{Producto}'),
          // Stock is told only for products that keep count of it. The name may wrap, so that long
          // ones can be read whole.
          celda: ({ producto: p }) => (
            <Doble detalle={p.controlaStock && decirStock(p)}>
              <Text span inherit style={{ whiteSpace: 'normal' }}>
                {p.nombre}
              </Text>
            </Doble>
          ),
        },
        {
          titulo: 'Descuento',
          ancho: 5.75,
          // Shows the discount that applies, even when it is the general one; typing here turns it
          // into the product's own.
          celda: ({ producto, porcentaje }) => (
            <CampoDescuento
              size="xs"
              aria-label={`Descuento de ${producto.nombre}`}
              valor={porcentaje}
              alCambiar={(otro) => cambiar(producto.id, otro)}
            />
          ),
        },
        { titulo: 'Queda a', ancho: 7.5, numero: true, celda: (fila) => <Queda {...fila} /> },
        {
          titulo: 'Quitar',
          ancho: 3.75,
          celda: ({ producto }) => (
            <QuitarFila titulo={`Quitar ${producto.nombre}`} onClick={() => quitar(producto.id)} />
          ),
        },
      ]}
      pie={`${bajan === 1 ? 'Baja' : 'Bajan'} ${cuantosProductos(bajan)}`}
      vacio={
        <Vacio
          icono={IconBarcode}
          titulo={decir('Elegí los {productos}')}
          texto="Cada uno puede llevar su propio descuento."
        />
      }
    />
  );
}

/**
 * Tells one of three things. From 1000, a result of 800 shows as a lowered price; a result of 1000
 * or more says "No baja"; and no result, because the discount is empty or `esRebaja` refuses it,
 * shows the accepted range.
 */
function Queda({ producto: { precioCentavos: antes }, despues }: Eleccion['filas'][number]) {
  if (despues !== undefined && despues < antes) return <Rebajado antes={antes} despues={despues} />;
  return (
    <Text span inherit c="orange">
      {despues === undefined ? 'De 1 a 89 %' : 'No baja'}
    </Text>
  );
}

export function Rebajado({ antes, despues }: { antes: number; despues: number }) {
  return (
    <Doble detalle={<Dinero centavos={antes} td="line-through" />}>
      <Dinero centavos={despues} />
    </Doble>
  );
}
