import type { ReactNode } from 'react';
import { dentroDe, formatearDia } from '#shared/formato.ts';
import { contexto } from '@/nucleo/sesion/sesion.ts';
import estilo from './listado.css?inline';

/** What long papers on A4 share: price lists, catalogues, count sheets. */
export const ESTILO_LISTADO = estilo;

interface Props {
  titulo: string;
  logo?: string | null;
  /** At the right, over its date. */
  detalle?: ReactNode;
  /** Today's when absent. */
  fecha?: string;
  children?: ReactNode;
}

export function Encabezado({ titulo, logo, detalle, fecha = dentroDe(0), children }: Props) {
  const comercio = contexto.leer()?.comercio.nombre;
  return (
    <header>
      {logo && <img src={logo} alt="" />}
      <div className="titulo">
        <h1>{titulo}</h1>
        {children}
      </div>
      <div className="cifra">
        <b>{detalle}</b>
        <p>{formatearDia(fecha)}</p>
        {comercio !== titulo && <small>{comercio}</small>}
      </div>
    </header>
  );
}
