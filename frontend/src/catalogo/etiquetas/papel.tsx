/*
 * Turns labels and printing options into a paper ready to print. papelEtiquetas puts blanks for
 * the used places before the labels, cuts that row of places into pages and lays each page out as
 * a grid in millimetres. UnaEtiqueta asks repartir how the room of one label is shared, then fits
 * the name, the variant, the price and the bars into it. Precio sizes its own figures within the
 * height it is given.
 */
import type { Etiqueta } from '#servidor/lib/catalogo/etiquetas.ts';
import { juntar } from '#shared/formato.ts';
import { formatearPrecio, nombreUnidad } from '@/nucleo/formato.ts';
import { CodigoBarras } from '@/nucleo/impresion/CodigoBarras.tsx';
import { altoDe, letraQueEntra, renglonesEn } from '@/nucleo/impresion/letra.ts';
import { enPaginas } from '@/nucleo/impresion/paginas.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { A4 } from '@/nucleo/impresion/papel.tsx';
import { type Formato, formatoDe, type Opciones, porPagina, repartir } from './formatos.ts';
import estilo from './papel.css?inline';

interface Tirada {
  etiquetas: readonly Etiqueta[];
  opciones: Opciones;
  comercio: string;
  /** Places of the first sheet that were used before. */
  usadas: number;
}

/** A hair short of the page: rounded up, each one would spill onto an empty one. */
const HOLGURA_MM = 0.4;

export function papelEtiquetas({ etiquetas, opciones, comercio, usadas }: Tirada): Papel {
  const formato = formatoDe(opciones);
  const { ancho, alto, hoja } = formato;
  // Used places become nulls ahead of the labels. With 3 used on a sheet of 3 columns, the first
  // label gets place 3, the start of the second row. The place also serves as key, because copies
  // of one label are the same object and share their id.
  const lugares = [...Array.from({ length: usadas }, () => null), ...etiquetas].map((etiqueta, lugar) => ({
    etiqueta,
    lugar,
  }));
  // The template reads rows / columns. Only the container is shortened, never the tracks: a 50 ×
  // 30 roll has a height of 29.6 mm around a row of 30 mm, so labels keep their size.
  const grilla = hoja
    ? {
        height: `${A4.altoMm - HOLGURA_MM}mm`,
        gridTemplate: `repeat(${hoja.filas}, ${alto}mm) / repeat(${hoja.columnas}, ${ancho}mm)`,
        columnGap: `${hoja.calle}mm`,
      }
    : { height: `${alto - HOLGURA_MM}mm`, gridTemplate: `${alto}mm / ${ancho}mm` };
  // A sheet asks for no margins because its grid covers the paper; a roll passes its label as the
  // page size. On 24 places, 3 used and 30 labels make 33 places: a page of 24 and one of 9.
  return {
    titulo: 'Etiquetas',
    estilo,
    ...(hoja ? { sinMargenes: true } : { anchoMm: ancho, altoMm: alto }),
    contenido: enPaginas(lugares, porPagina(formato)).map(({ numero, renglones }) => (
      <div key={numero} className={hoja?.paraRecortar ? 'pagina recortar' : 'pagina'} style={grilla}>
        {renglones.map(({ etiqueta, lugar }) =>
          etiqueta ? (
            <UnaEtiqueta key={lugar} {...{ etiqueta, formato, opciones, comercio }} />
          ) : (
            <div key={lugar} />
          ),
        )}
      </div>
    )),
  };
}

type Props = Pick<Tirada, 'opciones' | 'comercio'> & { etiqueta: Etiqueta; formato: Formato };

function UnaEtiqueta({ etiqueta, formato, opciones, comercio }: Props) {
  const { nombre, marca, talle, color, codigo } = etiqueta;
  // On the 70 × 37 format with price and code but no shop name, this gives 60 mm of width, letters
  // of about 3.05 mm, bars of about 6.8 mm and about 12.1 mm for the price.
  const { anchoUtil, bordeVertical, letra, barras, conNumero, precio } = repartir(formato, opciones);
  const variante = juntar(talle && `Talle ${talle}`, color);
  // The brand is added only when the name does not already contain it, whatever the capitals, to
  // save width.
  const faltaMarca = marca && !nombre.toLowerCase().includes(marca.toLowerCase());
  const completo = faltaMarca ? `${nombre} · ${marca}` : nombre;
  // repartir sets aside two lines for name and variant together, so the name may take both only
  // when there is no variant.
  const alto = altoDe(variante ? 1 : 2, letra);
  const suLetra = letraQueEntra([completo], { ancho: anchoUtil, alto, letra });
  return (
    <div
      className="etiqueta"
      style={{ padding: `${bordeVertical}mm ${formato.borde}mm`, fontSize: `${letra}mm` }}
    >
      {opciones.conComercio && <div className="comercio">{comercio}</div>}
      {/* Its end is left out only where it is too long for the smallest letters. */}
      <div
        className="nombre"
        style={{ fontSize: `${suLetra}mm`, WebkitLineClamp: renglonesEn(alto, suLetra) }}
      >
        {completo}
      </div>
      {variante && <div className="variante">{variante}</div>}
      {opciones.conPrecio && <Precio etiqueta={etiqueta} ancho={anchoUtil} alto={precio} />}
      {opciones.conCodigo && codigo && (
        <CodigoBarras codigo={codigo} anchoMm={anchoUtil} altoMm={barras} sinTexto={!conNumero} />
      )}
    </div>
  );
}

/** Of a bold figure, in ems. */
const ANCHO_DE_CIFRA = 0.56;
/**
 * Size of the old price and the unit relative to the price. It serves both to estimate the width
 * and to set the font, so the two uses must stay equal.
 */
const LETRA_CHICA = 0.45;

/** As large as its room allows. What has no price yet shows none, rather than a price of nothing. */
function Precio({ etiqueta, ancho, alto }: { etiqueta: Etiqueta; ancho: number; alto: number }) {
  const { precioCentavos, precioAnteriorCentavos, unidad } = etiqueta;
  const precio = precioCentavos > 0 ? formatearPrecio(precioCentavos) : '';
  const antes = precioAnteriorCentavos === null ? '' : formatearPrecio(precioAnteriorCentavos);
  // Without a price the unit goes too, or the label would name a measure with no figure beside it.
  const por = unidad === 'u' || !precio ? '' : `el ${nombreUnidad(unidad)}`;
  const cifras = precio.length + (antes + por).length * LETRA_CHICA;
  // The smaller of two limits wins. In 60 × 12.1 mm, a price of 6 characters could reach 58 / 3.36
  // = 17.3 mm by width, so the height rules. An old price of 6 more adds 2.7 to the count, and
  // width then rules at about 11.9 mm. With no text at all the division gives Infinity and the
  // height is taken.
  const letra = Math.min(alto, (ancho - 2) / (cifras * ANCHO_DE_CIFRA));
  const chica = { fontSize: `${LETRA_CHICA}em` };
  return (
    <div className="precio" style={{ fontSize: `${letra}mm` }}>
      {antes && <s style={chica}>{antes}</s>}
      <b>{precio}</b>
      {por && <span style={chica}>{por}</span>}
    </div>
  );
}
