/*
 * Stateless pieces that turn their props into markup: a tone from `Situacion` becomes a CSS class,
 * and a choice goes back to the caller, who holds what is chosen.
 */
import type { ReactNode } from 'react';
import type { Situacion } from './envios.ts';

/** What every page is made of. */

/** A page that only has something to say. */
export function Cartel({ titulo, children }: { titulo: string; children?: ReactNode }) {
  return (
    <main className="cartel">
      <p className="marca">Torvelo</p>
      <h1>{titulo}</h1>
      {children}
    </main>
  );
}

/**
 * The title is also the label, since a section counts as a landmark for screen readers only when
 * it has a name.
 */
export function Bloque({ titulo, children }: { titulo: string; children: ReactNode }) {
  return (
    <section className="tarjeta pila" aria-label={titulo}>
      <h2>{titulo}</h2>
      {children}
    </section>
  );
}

/** Something, what else there is to say of it, and its figure. */
export function Dato({
  que,
  detalle,
  children,
}: {
  que: ReactNode;
  detalle?: ReactNode;
  /**
   * Tested for truth: the number 0 leaves no figure, the text '0' does.
   */
  children?: ReactNode;
}) {
  return (
    <span className="dato">
      <span>
        {que}
        {detalle ? <small>{detalle}</small> : null}
      </span>
      {children ? <b className="cifra">{children}</b> : null}
    </span>
  );
}

export function Insignia({ texto, tono }: Situacion) {
  return <span className={`insignia ${tono}`}>{texto}</span>;
}

/**
 * Only 'mal' is an alert, which screen readers announce as it appears.
 */
export function Nota({ tono, children }: { tono: Situacion['tono']; children: ReactNode }) {
  return (
    <p className={`nota ${tono}`} role={tono === 'mal' ? 'alert' : undefined}>
      {children}
    </p>
  );
}

export function Vacio({ children }: { children: ReactNode }) {
  return <p className="vacio">{children}</p>;
}

interface OpcionesProps<Valor> {
  etiqueta: string;
  /**
   * Value and label; the value is also the React key, so it can't repeat.
   */
  opciones: readonly (readonly [Valor, string])[];
  /**
   * Several may be pressed at once; undefined, for nothing chosen yet, matches none.
   */
  elegidas: readonly (Valor | undefined)[];
  /**
   * Called for a pressed one too: whether that unpresses it is up to the caller.
   */
  elegir(valor: Valor): void;
}

/** A few choices, all in sight. */
export function Opciones<Valor extends string | number>({
  etiqueta,
  opciones,
  elegidas,
  elegir,
}: OpcionesProps<Valor>) {
  return (
    <fieldset className="opciones" aria-label={etiqueta}>
      {opciones.map(([valor, nombre]) => (
        <button
          key={valor}
          type="button"
          aria-pressed={elegidas.includes(valor)}
          onClick={() => elegir(valor)}
        >
          {nombre}
        </button>
      ))}
    </fieldset>
  );
}

/**
 * Keeps digits and plus signs, so '+12 (3) 45-67' dials +1234567; null or empty text gives no
 * link.
 */
export function Llamar({ telefono }: { telefono: string | null }) {
  return telefono ? (
    <a className="boton" href={`tel:${telefono.replace(/[^\d+]/g, '')}`}>
      Llamar
    </a>
  ) : null;
}
