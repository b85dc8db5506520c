/*
 * Builds the printable catalogue: a letterhead, then a section for each category with its products
 * in rows of cards. It returns title, styles and content as one `Papel`, and leaves prices, sizes
 * and colours to the helpers it shares with the message. Within a category, products with a photo
 * come first.
 */
import type { ProductoCatalogo } from '#servidor/lib/catalogo/catalogoImpreso.ts';
import { formatearNumero, juntar } from '#shared/formato.ts';
import type { Membrete } from '@/nucleo/comercio.ts';
import { Encabezado, ESTILO_LISTADO } from '@/nucleo/impresion/Listado.tsx';
import { enPaginas, porCategoria } from '@/nucleo/impresion/paginas.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { type Oferta, precioDe, tallesYColores } from './oferta.ts';
import estilo from './papel.css?inline';

/**
 * `enPaginas` is used here to cut rows rather than pages: seven products make rows of 3, 3 and 1.
 */
const POR_FILA = 3;

export function papelCatalogo(
  { comercio, logo }: Membrete,
  productos: readonly ProductoCatalogo[],
  oferta: Oferta,
): Papel {
  // The letterhead may come without a shop, and then the name is empty.
  const nombre = comercio?.nombre ?? '';
  return {
    titulo: `${oferta.titulo} - ${nombre}`,
    estilo: ESTILO_LISTADO + estilo,
    contenido: (
      <>
        <Encabezado titulo={nombre} logo={logo} detalle={oferta.titulo}>
          <p>{juntar(comercio?.domicilio, comercio?.telefono)}</p>
          <p>{oferta.nota}</p>
        </Encabezado>
        {porCategoria(productos, 'Varios').map(([categoria, suyos]) => (
          <section key={categoria}>
            <h2>{categoria}</h2>
            {enPaginas(conFotoPrimero(suyos), POR_FILA).map(({ numero, renglones }) => (
              <div key={numero} className="fila">
                {renglones.map((producto) => (
                  <Ficha key={producto.id} producto={producto} {...oferta} />
                ))}
              </div>
            ))}
          </section>
        ))}
      </>
    ),
  };
}

/** Beside a photo, a product without one is mostly a hole. */
const conFotoPrimero = (productos: readonly ProductoCatalogo[]) =>
  productos.toSorted((a, b) => Number(!a.foto) - Number(!b.foto));

/**
 * One card. The switches of the offer arrive spread as props, so each card decides by itself
 * whether to show price and quantities. The brand is left out when the name already contains it,
 * compared with upper and lower case as written. "Hay" appears only for products without variants,
 * since the others carry their quantities in the lines of sizes and colours.
 */
function Ficha({ producto, conPrecios, conCantidades }: Oferta & { producto: ProductoCatalogo }) {
  const { foto, nombre, marca, stock, variantes } = producto;
  return (
    <article>
      {foto && <img src={foto} alt="" />}
      <h3>{nombre}</h3>
      {marca && !nombre.includes(marca) && <small>{marca}</small>}
      {tallesYColores(variantes, conCantidades).map((linea) => (
        <small key={linea}>{linea}</small>
      ))}
      {conCantidades && variantes.length === 0 && stock > 0 && <small>Hay {formatearNumero(stock)}</small>}
      {conPrecios && <b className="precio">{precioDe(producto)}</b>}
    </article>
  );
}
