/*
 * Draws the searchable list of articles, both for browsing prices and for filling an order. Typed
 * text and category narrow the rows, presentacionesDe turns each article into its loose and pack
 * presentations at the given list, and the caller's `presentar` draws them: a price in Precios, a
 * quantity box in Pedido. Search text and category are state of the list itself, while the price
 * list belongs to the caller.
 */
import { type ReactNode, useState } from 'react';
import { formatearPrecio, juntar } from '#shared/formato.ts';
import type { ArticuloDeCatalogo } from '#shared/preventa.ts';
import { formatearCantidad, unidadDe } from '#shared/productos.ts';
import { Buscador, Desplegable, ListaLarga } from '../comun/campos.tsx';
import { Pantalla } from '../comun/Pantalla.tsx';
import { Dato, Insignia, Vacio } from '../comun/piezas.tsx';
import { type Catalogo, type Presentacion, presentacionesDe } from './catalogo.ts';

/** The catalogue by itself, at the prices of any list. */
export function Precios({ catalogo, solapas }: { catalogo: Catalogo; solapas: ReactNode }) {
  // Text, as the dropdown needs. '' stands for the general prices: Number('') is 0, `|| null`
  // makes it null, and presentacionesDe then falls back to the article's own price.
  const [lista, setLista] = useState('');
  const listas = [
    { id: '', n: 'Generales' },
    ...catalogo.listas.map(({ id, nombre }) => ({ id, n: nombre })),
  ];
  return (
    <Pantalla primera titulo="Catálogo" subtitulo={catalogo.comercio} pie={solapas}>
      <Articulos
        catalogo={catalogo}
        lista={Number(lista) || null}
        filtro={
          listas.length > 1 && (
            <Desplegable etiqueta="Precios" valor={lista} cambiar={setLista} opciones={listas} />
          )
        }
        presentar={({ varianteId, como, precio }) => (
          <Dato key={varianteId} que={como}>
            {formatearPrecio(precio)}
          </Dato>
        )}
      />
    </Pantalla>
  );
}

interface Props {
  catalogo: Catalogo;
  lista: number | null;
  /** Beside the category. */
  filtro?: ReactNode;
  /** Those that the customer is likely to ask for stand first. */
  primeros?: Set<ArticuloDeCatalogo | undefined>;
  /**
   * The results land in an array, so each must carry its own key.
   */
  presentar(presentacion: Presentacion): ReactNode;
}

export function Articulos({ catalogo, lista, filtro, primeros, presentar }: Props) {
  const [escrito, setEscrito] = useState('');
  const [categoria, setCategoria] = useState('');
  const hallados = catalogo.buscar(escrito).filter(({ k }) => !categoria || k === categoria);
  // Two passes keep the search's order within each half. `has` compares objects, so `primeros`
  // must hold articles of this same catalogue; without it, all rows fall in the second half.
  const filas = [
    ...hallados.filter((uno) => primeros?.has(uno)),
    ...hallados.filter((uno) => !primeros?.has(uno)),
  ];
  const categorias = [{ id: '', n: 'Todos' }, ...catalogo.categorias.map((k) => ({ id: k, n: k }))];
  return (
    <>
      <Buscador etiqueta="Buscar por nombre o código" valor={escrito} cambiar={setEscrito} />
      <div className="fila">
        {categorias.length > 2 && (
          <Desplegable etiqueta="Rubro" valor={categoria} cambiar={setCategoria} opciones={categorias} />
        )}
        {filtro}
      </div>
      {filas.length === 0 && (
        <Vacio>
          {catalogo.articulos.length > 0
            ? 'No hay ningún artículo así.'
            : 'El comercio todavía no cargó artículos.'}
        </Vacio>
      )}
      <ListaLarga
        key={categoria + escrito}
        filas={filas}
        fila={(articulo) => {
          const { v, n, c, u, libre } = articulo;
          // A null `libre` shows neither quantity nor badge. At 0 or below the badge appears, but
          // the presentations are still drawn and can be ordered.
          const agotado = libre !== null && libre <= 0;
          return (
            <li key={v} className="pila">
              <Dato
                que={<b>{n}</b>}
                detalle={juntar(
                  c,
                  libre !== null && !agotado && `Hay ${formatearCantidad(libre, unidadDe(u))}`,
                )}
              >
                {agotado && <Insignia texto="Sin stock" tono="espera" />}
              </Dato>
              {presentacionesDe(articulo, lista).map(presentar)}
            </li>
          );
        }}
      />
    </>
  );
}
