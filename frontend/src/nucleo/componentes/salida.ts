import { type RefObject, useEffect, useEffectEvent } from 'react';
import { capaDeArriba } from '@/nucleo/teclado/capas.tsx';
import { dejarDeLeer } from '@/nucleo/teclado/enLectura.ts';
import { agregarAlFormulario, porGuardar, respuestasDe } from '@/nucleo/teclado/escrito.ts';
import { confirmar, soltarPregunta } from './preguntar.ts';

/** Every way out of what somebody is typing, asked in the same words. */

export const SALIR_SIN_GUARDAR = {
  titulo: '¿Salir sin guardar?',
  texto: 'Se pierde lo que cargaste.',
  boton: 'Salir sin guardar',
  peligro: true,
};

/** One answer is typed again sooner than a question is read. */
const tieneLoSuyo = (formulario: Element) => respuestasDe(formulario) > 1;

/** What makes a form outlive a visit to the till. */
export interface AMedias {
  guardar(): void;
  /** Fills the form with what was left of it, and says how many answers that were. */
  retomar(): number;
  /** What came back so, by name, */
  vuelto: readonly string[];
  /** and how to drop it. */
  soltar(): void;
}

const conservan = new WeakMap<Element, AMedias>();

export function useAMedias(
  formulario: RefObject<HTMLFormElement | null>,
  aMedias: AMedias | undefined,
): void {
  useEffect(() => {
    if (formulario.current && aMedias) conservan.set(formulario.current, aMedias);
  });
  // What comes back is no less typed than before.
  const retomar = useEffectEvent(() => aMedias && agregarAlFormulario(aMedias.retomar()));
  useEffect(() => void retomar(), []);
}

/** Closes one form: at once, unless more than one answer would be lost. */
export async function salirDe(formulario: HTMLFormElement | null, alCerrar: () => void): Promise<void> {
  const capa = capaDeArriba();
  if (formulario && tieneLoSuyo(formulario) && !(await confirmar(SALIR_SIN_GUARDAR))) return;
  dejarDeLeer(capa);
  alCerrar();
}

/** Goes where every open form is left behind. */
export async function irse(alSalir: () => void): Promise<void> {
  if (porGuardar().some(tieneLoSuyo) && !(await confirmar(SALIR_SIN_GUARDAR))) return;
  soltarPregunta();
  dejarDeLeer();
  alSalir();
}

/** To the till, whatever is open. */
export async function irAVender(alSalir: () => void): Promise<void> {
  // Its end would lead away from the till again.
  if (document.querySelector('[role=dialog] [data-loading]')) return;
  const formularios = porGuardar();
  const pierde = formularios.some((formulario) => !conservan.has(formulario) && tieneLoSuyo(formulario));
  if (pierde && !(await confirmar(SALIR_SIN_GUARDAR))) return;
  for (const formulario of formularios)
    if (respuestasDe(formulario) > 0) conservan.get(formulario)?.guardar();
  soltarPregunta();
  dejarDeLeer();
  alSalir();
}

/** Where the person is, while the browser may already be elsewhere. */
let lugar = location.href;
let saliendo = false;
const anotar = () => {
  lugar = location.href;
};
for (const cambio of ['pushState', 'replaceState']) window.addEventListener(cambio, anotar);

// The browser's Back and its kin can't be refused, only taken back. It hears of them before the screens do.
window.addEventListener(
  'popstate',
  (evento) => {
    if (saliendo || location.href === lugar || !porGuardar().some(tieneLoSuyo)) {
      saliendo = false;
      soltarPregunta();
      return anotar();
    }
    evento.stopImmediatePropagation();
    // On top of the place that it led to, which so is one step back again.
    history.pushState(null, '', lugar);
    irse(() => {
      saliendo = true;
      history.back();
    });
  },
  { capture: true },
);
