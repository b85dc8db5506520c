import type { ReactNode } from 'react';
import { avanceDe } from '#shared/reportes.ts';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import clases from './Graficos.module.css';

export interface Barra {
  nombre: string;
  valor: number;
  /** The value as people read it. */
  cifra: ReactNode;
  /** After the name: "12 ventas". */
  detalle?: ReactNode;
}

/** Things compared with each other. Each is a line of text, which its bar only underlines. */
export function Barras({ nombre, barras }: { nombre: string; barras: readonly Barra[] }) {
  const mayor = Math.max(...barras.map((b) => Math.abs(b.valor)));
  return (
    <ul aria-label={nombre} className={clases.barras}>
      {barras.map((barra, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two may have one name, and none has a state.
        <li key={i}>
          <span>
            {barra.nombre} {barra.detalle && <small>{barra.detalle}</small>}
          </span>
          <b className="cifra">{barra.cifra}</b>
          <Trazo parte={mayor ? barra.valor / mayor : 0} />
        </li>
      ))}
    </ul>
  );
}

/** How much of a month's goal is met; nothing without a goal. */
export function Avance(mes: { netoCentavos: number; objetivoCentavos: number }) {
  const avance = avanceDe(mes);
  if (avance === null) return null;
  return (
    <span className={clases.avance} data-cumplido={mes.netoCentavos >= mes.objetivoCentavos || undefined}>
      <Trazo parte={Math.max(0, avance / 100)} />
      <span className="cifra">{formatearPorcentaje(avance)}</span>
    </span>
  );
}

/** A negative one is striped. */
function Trazo({ parte }: { parte: number }) {
  return (
    <span className={clases.trazo} data-negativo={parte < 0 || undefined} aria-hidden>
      <span style={{ width: `${Math.min(1, Math.abs(parte)) * 100}%` }} />
    </span>
  );
}
