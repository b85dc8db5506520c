/*
 * Builds the printable sticker of a vehicle: the shop's name, a QR code of the given link, and the
 * plate. `papelDelCalco` makes it as a label, and `enHoja` takes such a paper and wraps it for a
 * sheet.
 */
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { mostrarPatente, nombreVehiculo } from '#shared/vehiculos.ts';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import { altoDe, letraQueEntra } from '@/nucleo/impresion/letra.ts';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import estilo from './papel.css?inline';

/**
 * Sizes both the paper and the `article` drawn on it, so the two agree.
 */
export const ETIQUETA = { anchoMm: 50, altoMm: 70 };

/** The code never gives way. */
const letraDe = (nombre: string) =>
  `${letraQueEntra([nombre], { ancho: 44, alto: altoDe(2, 3.6), letra: 3.6 })}mm`;

/** As a label of its own size. */
export function papelDelCalco(comercio: string, vehiculo: Vehiculo, link: string): Papel {
  // Without a plate the vehicle's name stands in; as its length varies, it is fitted by `letraDe`
  // instead of taking the fixed 16pt.
  const cual = mostrarPatente(vehiculo.patente) || nombreVehiculo(vehiculo);
  return {
    titulo: `Calco ${cual}`,
    ...ETIQUETA,
    estilo,
    contenido: (
      <article style={{ width: `${ETIQUETA.anchoMm}mm`, height: `${ETIQUETA.altoMm}mm` }}>
        <h1 style={{ fontSize: letraDe(comercio) }}>{comercio}</h1>
        <CodigoQr texto={link} />
        <h2 style={{ fontSize: vehiculo.patente ? '16pt' : letraDe(cual) }}>{cual}</h2>
        <p>Escaneá para ver tus visitas y pedir turno</p>
      </article>
    ),
  };
}

/** The same in the corner of a sheet, with a line to cut along. */
export function enHoja({ titulo, contenido, estilo }: Papel): Papel {
  // Drops `anchoMm` and `altoMm`, while the article inside keeps its 50 by 70 mm.
  return { titulo, estilo, contenido: <div className="recorte">{contenido}</div> };
}
