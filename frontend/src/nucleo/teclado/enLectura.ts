import { type MouseEvent, useEffect } from 'react';
import { avisarFalla, seHaceEsperar } from '@/nucleo/componentes/Avisos.tsx';
import {
  descartarAdelantadas,
  hayAdelantadas,
  retenerTeclas,
  soltarAdelantadas,
  trasLasAdelantadas,
} from './adelantadas.ts';
import { capaDeArriba } from './capas.tsx';
import { ahora, huboNovedad } from './gesto.ts';

/** What somebody picked, scanned or asked for in a form, while the service still tells what it is. */
const pendientes = new Set<Promise<boolean>>();
/** Whether it brings the field that is written in next. */
let traeSuCampo = false;
let seFue = false;
/** The dialog over which it was asked for. */
let capa = 0;
/** How much of it has come, and isn't on show yet. */
let dibujando = 0;

const SE_NOTA_MS = 400;
let reloj: ReturnType<typeof setTimeout> | undefined;

/** Whether somebody went to another field since: coming late, it must not take the cursor away from there. */
export const seFueAOtroCampo = () => seFue;

/** Whether all of it came. undefined when there is nothing to wait for. */
export const enLectura = (): Promise<boolean> | undefined =>
  pendientes.size === 0 ? undefined : Promise.all(pendientes).then((todas) => todas.every(Boolean));

/**
 * No form is sent without it, nor when it gives false: it came to nothing. A failure is told. The next Enter waits for it,
 * with all that is typed behind; if it `trae` the field that is written in next, so does everything from now on.
 */
export function leerAntesDeMandar(lectura: Promise<unknown>, { trae = false } = {}): void {
  const desde = ahora();
  const esta = lectura.then(
    (leido) => conLoDibujado(leido !== false),
    (falla) => {
      avisarFalla(falla);
      return false;
    },
  );
  capa = capaDeArriba();
  traeSuCampo ||= trae;
  seFue = false;
  pendientes.add(esta);
  reloj ??= setTimeout(seHaceEsperar.poner, SE_NOTA_MS, true);
  esta.then((llego) => {
    pendientes.delete(esta);
    if (!llego || huboNovedad(desde)) descartarAdelantadas();
    if (pendientes.size > 0) return;
    traeSuCampo = false;
    seFue = false;
    clearTimeout(reloj);
    reloj = undefined;
    seHaceEsperar.poner(false);
    soltarAdelantadas();
  });
}

/** Until then a form would send what it showed before. */
async function conLoDibujado(llego: boolean): Promise<boolean> {
  dibujando++;
  await new Promise((listo) => setTimeout(listo));
  dibujando--;
  return llego;
}

/** The same for what a form reads by itself, and would send another answer without, or isn't even shown before it came. */
export function useAntesDeMandar(esperando: boolean, { trae = false } = {}): void {
  useEffect(() => {
    if (!esperando) return;
    let llego = () => {};
    leerAntesDeMandar(
      new Promise<void>((listo) => {
        llego = listo;
      }),
      { trae },
    );
    return () => llego();
  }, [esperando, trae]);
}

retenerTeclas({
  sigue: () => pendientes.size > 0,
  retiene({ key, target }) {
    // A question on the way is answered at once; the dialog that it brings waits for what was typed before.
    if (pendientes.size === 0 || (capa !== capaDeArriba() && dibujando === 0)) return false;
    // Whoever wants to leave waits for nothing.
    if (key === 'Escape') descartarAdelantadas();
    if (key === 'Tab') irseDelCampo();
    if (traeSuCampo || hayAdelantadas()) return key !== 'Escape';
    return key === 'Enter' && !(target instanceof HTMLTextAreaElement);
  },
});

/** What was typed before that still has to be written where it belongs. */
function irseDelCampo(): boolean {
  if (hayAdelantadas()) return false;
  traeSuCampo = false;
  seFue = true;
  return true;
}

document.addEventListener(
  'pointerdown',
  ({ target }) => {
    const campo = target instanceof Element && target.closest<HTMLElement>('input, select, textarea');
    if (pendientes.size > 0 && campo && !irseDelCampo()) trasLasAdelantadas(() => campo.focus());
  },
  { capture: true },
);

/** For the buttons that do something with a form: a click on them waits, too. */
export function pulsarTrasLeer(evento: MouseEvent): void {
  const lectura = enLectura();
  const boton = evento.target instanceof Element && evento.target.closest('button');
  if (!lectura || !boton) return;
  evento.preventDefault();
  evento.stopPropagation();
  // What came may have to be asked about first.
  const pulsar = () => !boton.closest('[inert]') && boton.click();
  lectura.then((llego) => llego && (hayAdelantadas() ? trasLasAdelantadas(pulsar) : pulsar()));
}
