import type { ReactNode } from 'react';
import { formatearFecha } from '@/nucleo/formato.ts';
import estilo from './listado.css?inline';

/** What long papers on A4 share: price lists, catalogues, count sheets. */
export const ESTILO_LISTADO = estilo;

interface Props {
  titulo: string;
  logo?: string | null;
  /** At the right, over today's date. */
  detalle?: ReactNode;
  children?: ReactNode;
}

export function Encabezado({ titulo, logo, detalle, children }: Props) {
  return (
    <header>
      {logo && <img src={logo} alt="" />}
      <div className="titulo">
        <h1>{titulo}</h1>
        {children}
      </div>
      <div className="cifra">
        <b>{detalle}</b>
        <p>{formatearFecha(new Date().toISOString())}</p>
      </div>
    </header>
  );
}
