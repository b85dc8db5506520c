/*
 * Builds the two papers that promotions are printed on: a poster for one of them and a sheet that
 * lists several. Both compose their content as markup, pair it with the same stylesheet, imported
 * as text, and hand it to a shared panel that previews it and offers to print it. The wording
 * comes from the table of kinds and from the helpers that describe a promotion, so paper and
 * screen say the same. The poster also works out its letter sizes, because its text has to fit a
 * fixed height.
 */
import { dentroDe, formatearDia } from '#shared/formato.ts';
import type { Promocion } from '#shared/promociones.ts';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { formatearPrecio } from '@/nucleo/formato.ts';
import { altoDe, letraQueEntra } from '@/nucleo/impresion/letra.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import estilo from './papel.css?inline';
import { comoEs, decirProducto, decirVigencia, ejemploDe } from './promocion.ts';
import { TIPOS } from './tipos.ts';

/** More don't fit on the sheet in letters that are read from the door. */
const PRODUCTOS_DE_UN_CARTEL = 8;

/** For the offer and its products, in millimetres. */
const ALTO_UTIL = 200;

/**
 * The headline takes its size first, and the product list gets the height that is left.
 */
export function Cartel({ promo, alCerrar }: { promo: Promocion; alCerrar(): void }) {
  const { comercio } = useSesion();
  const [grande, chico] = TIPOS[promo.tipo].anuncio(promo);
  const { lleva, normal, descuento } = ejemploDe(promo);
  const resto = promo.productos.length - PRODUCTOS_DE_UN_CARTEL;
  // The sum is shown only if there is a saving and the example speaks for the whole poster. With
  // several products outside a combo, the example is built from particular ones and its prices
  // would not hold for the rest. One product at 1000 cents in a 3x2 gives normal 3000 and discount
  // 1000, so the line says 2000 instead of 3000.
  const conCuenta = descuento > 0 && (promo.tipo === 'combo' || promo.productos.length === 1);
  // Longer headlines get smaller letters: three characters would allow 90 mm and are capped at 80,
  // while nine get 30.
  const letra = Math.min(80, 270 / grande.length);
  // Ten products give eight lines and a last one, "y 2 más".
  const lista = [
    ...promo.productos.slice(0, PRODUCTOS_DE_UN_CARTEL).map(decirProducto),
    ...(resto > 0 ? [`y ${resto} más`] : []),
  ];
  // The 20 mm are set aside only when the line with the sum is printed.
  const alto = ALTO_UTIL - altoDe(1, letra) - (conCuenta ? 20 : 0);
  const contenido = (
    <article className="cartel">
      <p className="comercio">{comercio.nombre}</p>
      <div>
        <h1 style={{ fontSize: `${letra}mm` }}>{grande}</h1>
        <h2>{chico}</h2>
      </div>
      <ul style={{ fontSize: `${letraQueEntra(lista, { ancho: 160, alto, letra: 10 })}mm` }}>
        {lista.map((linea) => (
          <li key={linea}>{linea}</li>
        ))}
      </ul>
      {conCuenta && (
        <p className="cuenta">
          {promo.tipo === 'combo' ? (
            'En vez de '
          ) : (
            <>
              Llevando {lleva[0]?.cantidad} pagás <b>{formatearPrecio(normal - descuento)}</b> en vez de{' '}
            </>
          )}
          <s>{formatearPrecio(normal)}</s>
        </p>
      )}
      <p>{decirVigencia(promo)}</p>
    </article>
  );
  return (
    <Impreso
      papel={{ titulo: `Cartel ${promo.nombre}`, estilo, contenido }}
      titulo="Cartel"
      alCerrar={alCerrar}
    />
  );
}

/**
 * Each row leads with the large half of the poster's announcement. A promotion without days has no
 * validity text, and the filter drops it so that no stray full stop is left. Combo products are
 * joined with a plus because they are bought together, the others with commas because they are
 * alternatives.
 */
export function ListaImpresa({ vigentes, alCerrar }: { vigentes: readonly Promocion[]; alCerrar(): void }) {
  const { comercio } = useSesion();
  const contenido = (
    <article className="lista">
      <h1>Promociones</h1>
      <p>
        {comercio.nombre} · {formatearDia(dentroDe(0))}
      </p>
      <table>
        <tbody>
          {vigentes.map((promo) => (
            <tr key={promo.id}>
              <th>{TIPOS[promo.tipo].anuncio(promo)[0]}</th>
              <td>
                <h2>{promo.nombre}</h2>
                <p>{[comoEs(promo), decirVigencia(promo)].filter(Boolean).join('. ')}.</p>
                <p>{promo.productos.map(decirProducto).join(promo.tipo === 'combo' ? ' + ' : ', ')}</p>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </article>
  );
  return (
    <Impreso
      papel={{ titulo: 'Promociones', estilo, contenido }}
      titulo="Las promociones de hoy"
      alCerrar={alCerrar}
    />
  );
}

/**
 * Preview and print button receive the same paper object, so what is seen is what is printed.
 */
function Impreso({ titulo, papel, alCerrar }: { titulo: string; papel: Papel; alCerrar(): void }) {
  return (
    <Panel titulo={titulo} ancho={30} alCerrar={alCerrar} pie={<SacarPapel papel={papel} principal />}>
      <VistaPrevia papel={papel} />
    </Panel>
  );
}
