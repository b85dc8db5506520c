import { useEffect } from 'react';
import {
  descartarAdelantadas,
  hayAdelantadas,
  retenerTeclas,
  soltarAdelantadas,
  trasLasAdelantadas,
} from '@/nucleo/teclado/adelantadas.ts';
import { capaDeArriba } from '@/nucleo/teclado/capas.tsx';
import { enOrden, hayTarea, pregunta, tareas } from './cola.ts';

/** Some keys open a dialog when their turn comes, behind scans that the service is still answering. */

/** Whoever was kept waiting longer has stopped typing to look: they must see what they are asked, and what they type. */
export const DE_MEMORIA_MS = 2000;

let esperadaDesde: number | undefined;

/** `enOrden`, for a key that opens a question. */
export function preguntarEnOrden(...[hacer, tipo]: Parameters<typeof enOrden>): void {
  esperadaDesde = performance.now();
  enOrden(hacer, tipo);
}

/** For the till's screen, while it is on show. `dialogo` is the one that the cashier opened. */
export function useAdelantadas(dialogo: unknown): void {
  useEffect(() => {
    if (dialogo) soltar();
  }, [dialogo]);
  useEffect(() => {
    olvidar();
    const dejar = [
      retenerTeclas({ sigue: () => esperadaDesde !== undefined, retiene }),
      pregunta.escuchar(alPreguntar),
      tareas.escuchar(alQuedarLibre),
    ];
    return () => {
      for (const dejarDeMirar of dejar) dejarDeMirar();
      olvidar();
    };
  }, []);
}

function olvidar(): void {
  descartarAdelantadas();
  soltar();
}

/** They answer for what was scanned before them: what somebody scans or touches now comes after them. */
export function entrarEnOrden(hacer: () => void): void {
  const esperan = hayAdelantadas() || esperadaDesde !== undefined;
  // Whoever goes on with the next article isn't looking yet.
  if (esDeMemoria()) esperadaDesde = performance.now();
  if (esperan && window.event?.isTrusted) trasLasAdelantadas(hacer);
  else hacer();
}

const esDeMemoria = () => esperadaDesde !== undefined && performance.now() - esperadaDesde <= DE_MEMORIA_MS;

function retiene({ key, ctrlKey, altKey }: KeyboardEvent): boolean {
  if (capaDeArriba() !== 0) return false;
  // The ticket's buttons come with the registered sale.
  const delTicket = (ctrlKey || altKey) && key !== 'Enter';
  if (delTicket && hayTarea('cobro')) esperadaDesde ??= performance.now();
  return esDeMemoria();
}

function alPreguntar(): void {
  if (!pregunta.leer().dialogo) return;
  // A scan's own question came first, and nobody had that answer in mind.
  if (esperadaDesde !== undefined && tareas.leer()[0]?.tipo === 'entrada') descartarAdelantadas();
  soltar();
}

function alQuedarLibre(): void {
  if (tareas.leer().length === 0) soltar();
}

function soltar(): void {
  if (esperadaDesde === undefined) return;
  if (!esDeMemoria()) descartarAdelantadas();
  esperadaDesde = undefined;
  soltarAdelantadas();
}
