import { redondear } from '#shared/formato.ts';
import { type Barras, barrasDe } from './barras.ts';

interface Props {
  codigo: string;
  /** The room there is; the bars take what they need of it. */
  anchoMm?: number;
  /** Of the bars alone. */
  altoMm?: number;
  /** Leaves out the code in plain letters under the bars. */
  sinTexto?: boolean;
}

/** A barcode for any paper, centred, at a size that readers read. A code too long for its room is only written. */
export function CodigoBarras({ codigo, anchoMm = 48, altoMm = 10, sinTexto = false }: Props) {
  const barras = barrasDe(codigo, anchoMm);
  return (
    <div style={{ fontSize: '7pt', lineHeight: 1.2, textAlign: 'center', overflowWrap: 'anywhere' }}>
      {barras && (
        <svg
          role="img"
          aria-label={`Código ${codigo}`}
          width={`${barras.modulos.length * barras.moduloMm}mm`}
          height={`${altoMm}mm`}
          viewBox={`0 0 ${barras.modulos.length} 1`}
          preserveAspectRatio="none"
          style={{ display: 'block', margin: '0 auto', background: 'white' }}
        >
          <path d={trazo(barras)} />
        </svg>
      )}
      {(!sinTexto || !barras) && codigo}
    </div>
  );
}

/** Ink spreads, and a printer blackens every dot that a bar touches: each is drawn this much thinner. */
const ENGORDE_MM = 0.04;

function trazo({ modulos, moduloMm }: Barras): string {
  const menos = redondear(ENGORDE_MM / moduloMm, 2);
  return [...modulos.matchAll(/1+/g)]
    .map(({ 0: barra, index }) => `M${index} 0h${barra.length - menos}v1H${index}z`)
    .join('');
}
