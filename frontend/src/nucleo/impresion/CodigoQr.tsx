/*
 * Draws a text as a QR code in a single SVG path, one unit square for each dark module, so it
 * scales to any width.
 */
import { encode } from 'uqr';

/** As wide as its style sheet says. */
export function CodigoQr({ texto }: { texto: string }) {
  const { data, size } = encode(texto, { ecc: 'M', border: 2 });
  const puntos = data.flatMap((fila, y) => fila.map((negro, x) => (negro ? `M${x} ${y}h1v1h-1z` : '')));
  return (
    <svg
      className="qr"
      viewBox={`0 0 ${size} ${size}`}
      shapeRendering="crispEdges"
      role="img"
      aria-label={texto}
    >
      <path d={puntos.join('')} />
    </svg>
  );
}
