import { type ReactNode, useEffect, useRef } from 'react';
import { cuando, juntar } from '#shared/formato.ts';
import { faltaMandar } from './envios.ts';
import { ir, useLugar, volver } from './navegacion.ts';
import { Nota } from './piezas.tsx';
import { useTelefono } from './useTelefono.ts';

interface Props {
  titulo: string;
  subtitulo?: string;
  /** It is one of the first: there is nothing to go back to. */
  primera?: boolean;
  /** Where the thumb is. */
  pie?: ReactNode;
  /** Why the button at the foot did nothing. */
  problema?: string;
  children: ReactNode;
}

/** A screen of somebody who works in the street. On every one stands what hasn't been sent. */
export function Pantalla({ titulo, subtitulo, primera, pie, problema, children }: Props) {
  const { telefono, envios, vinculoId, sinSenal, sinLugar, pcCallada, subido } = useTelefono();
  const { vista } = useLugar();
  const sinMandar = envios.filter((envio) => faltaMandar(envio, vinculoId)).length;
  const encabezado = useRef<HTMLHeadingElement>(null);
  // Whoever hears the page, or uses keys, starts at the top of each screen.
  useEffect(() => encabezado.current?.focus({ preventScroll: true }), []);

  return (
    <div className="pantalla">
      <header>
        <div className="barra">
          {!primera && (
            <button type="button" className="volver" aria-label="Volver" onClick={() => volver()} />
          )}
          <div>
            <h1 ref={encabezado} tabIndex={-1}>
              {titulo}
            </h1>
            {subtitulo && <p>{subtitulo}</p>}
          </div>
          {primera && (
            <button type="button" onClick={() => telefono.salir()}>
              Salir
            </button>
          )}
        </div>
        <button
          type="button"
          className={`estado ${sinMandar > 0 || sinSenal || sinLugar || pcCallada ? 'espera' : 'bien'}`}
          onClick={() => vista === 'envios' || ir('envios')}
        >
          <b aria-live="polite">
            {juntar(
              sinMandar > 0 ? `${sinMandar} sin mandar` : 'Todo mandado',
              sinLugar && 'Celular lleno',
              sinSenal ? 'Sin señal' : pcCallada && 'La PC no contesta',
            )}
          </b>
          <span>Datos: {cuando(subido).toLowerCase()}</span>
        </button>
      </header>
      <main className="pila">{children}</main>
      {(pie || problema) && (
        <footer>
          {problema && <Nota tono="mal">{problema}</Nota>}
          {pie}
        </footer>
      )}
    </div>
  );
}

/** What the person had open left the shop's data meanwhile. */
export function YaNoEsta({ que }: { que: string }) {
  return (
    <Pantalla titulo="Ya no está">
      <p className="vacio">{que} ya no figura en los datos que mandó el comercio.</p>
    </Pantalla>
  );
}
