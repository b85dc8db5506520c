import { type MouseEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { avisar, avisarFalla, seHaceEsperar } from '@/nucleo/componentes/Avisos.tsx';
import {
  descartarAdelantadas,
  hayAdelantadas,
  retenerTeclas,
  soltarAdelantadas,
  trasLasAdelantadas,
} from './adelantadas.ts';
import { capaDeArriba } from './capas.tsx';
import { huboNovedad } from './gesto.ts';

/** What somebody picked, scanned or asked for in a form, while the service still tells what it is. */
interface Lectura {
  /** The dialog over which it was asked for. */
  capa: number;
  /** Whether it brings the field that is written in next. */
  trae: boolean;
  /** It came, and what it brought, maybe another dialog, is being drawn. */
  vino: boolean;
  llego: Promise<boolean>;
}

let pendientes: readonly Lectura[] = [];
let seFue = false;

/** People notice that they wait. */
export const SE_NOTA_MS = 400;
let reloj: ReturnType<typeof setTimeout> | undefined;

/** Whether somebody went to another field since: coming late, it must not take the cursor away from there. */
export const seFueAOtroCampo = () => seFue;

/** Whether all that the dialog on top waits for came. undefined when there is nothing. */
export function enLectura(): Promise<boolean> | undefined {
  const suyas = pendientes.filter(({ capa }) => capa === capaDeArriba());
  if (suyas.length === 0) return undefined;
  return Promise.all(suyas.map(({ llego }) => llego)).then((todas) => todas.every(Boolean));
}

/**
 * No form is sent without it, nor when it gives false: it came to nothing. A failure is told. The next Enter waits for it,
 * with all that is typed behind; if it `trae` the field that is written in next, so does everything from now on.
 */
export function leerAntesDeMandar(lectura: Promise<unknown>, { trae = false } = {}): void {
  const llego = lectura.then(
    (leido) => {
      esta.vino = true;
      return conLoDibujado(leido !== false);
    },
    (falla) => {
      avisarFalla(falla);
      return false;
    },
  );
  const esta: Lectura = { capa: capaDeArriba(), trae, vino: false, llego };
  seFue = false;
  pendientes = [...pendientes, esta];
  reloj ??= setTimeout(seHaceEsperar.poner, SE_NOTA_MS, true);
  llego.then((bien) => {
    if (!pendientes.includes(esta)) return;
    noTomar(({ timeStamp }) => !bien || huboNovedad(timeStamp));
    quitar((una) => una === esta);
  });
}

/** Says that it was, and not what it was: it may have been a PIN. */
export function noTomar(...cuales: Parameters<typeof descartarAdelantadas>): void {
  if (descartarAdelantadas(...cuales))
    avisar('No se tomó lo que escribiste mientras tanto.', { falla: true });
}

/** Whoever leaves a dialog, or with 0 the page, waits for nothing that was asked for there, nor wants what they typed for it. */
export function dejarDeLeer(capa = 0): void {
  const deAhi = (una: Lectura) => una.capa >= capa;
  if (!pendientes.some(deAhi)) return;
  descartarAdelantadas();
  quitar(deAhi);
}

function quitar(cuales: (una: Lectura) => boolean): void {
  pendientes = pendientes.filter((una) => !cuales(una));
  if (pendientes.length > 0) return;
  seFue = false;
  clearTimeout(reloj);
  reloj = undefined;
  seHaceEsperar.poner(false);
  soltarAdelantadas();
}

/** Until then a form would send what it showed before. */
const conLoDibujado = (llego: boolean) =>
  new Promise<boolean>((listo) => {
    setTimeout(listo, 0, llego);
  });

/** The same for what a form reads by itself, and would send another answer without, or isn't even shown before it came. */
export function useAntesDeMandar(esperando: boolean, { trae = false } = {}): void {
  const llego = useRef<() => void>(undefined);
  useEffect(() => {
    if (!esperando) return;
    const lectura = new Promise<void>((listo) => {
      llego.current = listo;
    });
    leerAntesDeMandar(lectura, { trae });
  }, [esperando, trae]);
  // Together with what it brings: a key may come before the other effects.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are the reasons.
  useLayoutEffect(() => () => llego.current?.(), [esperando, trae]);
}

/** Over a dialog that waits, another may be asking something. */
const esDeLoDeArriba = () => pendientes.some(({ capa, vino }) => vino || capa === capaDeArriba());

retenerTeclas({
  sigue: () => pendientes.length > 0,
  retiene({ key, target }) {
    if (!esDeLoDeArriba()) return false;
    // Whoever wants to leave waits for nothing.
    if (key === 'Escape') descartarAdelantadas();
    if (key === 'Tab') irseDelCampo();
    if (pendientes.some(({ trae }) => trae) || hayAdelantadas()) return key !== 'Escape';
    return key === 'Enter' && !(target instanceof HTMLTextAreaElement);
  },
});

/** What was typed before that still has to be written where it belongs. */
function irseDelCampo(): boolean {
  if (hayAdelantadas()) return false;
  for (const una of pendientes) una.trae = false;
  seFue = true;
  return true;
}

/** Whether what was typed before a click is still to come, in the dialog that is clicked on. */
const quedanPorEscribir = () => hayAdelantadas() && (pendientes.length === 0 || esDeLoDeArriba());

document.addEventListener(
  'mousedown',
  (evento) => {
    const { target } = evento;
    const campo = target instanceof Element && target.closest<HTMLElement>('input, select, textarea');
    if (quedanPorEscribir()) {
      // The cursor stays where they belong.
      evento.preventDefault();
      if (campo) trasLasAdelantadas(() => campo.focus());
    } else if (campo && pendientes.length > 0) {
      irseDelCampo();
    }
  },
  { capture: true },
);

const CON_LO_ESCRITO = 'form button, [data-de-memoria] :is(button, tr)';

/** A button inside a form may open another dialog, which would get what was typed before. The till's are for the sale. */
document.addEventListener(
  'click',
  (evento) => {
    const { target, isTrusted } = evento;
    const boton = isTrusted && target instanceof Element && target.closest<HTMLElement>(CON_LO_ESCRITO);
    if (!boton || !quedanPorEscribir()) return;
    evento.preventDefault();
    evento.stopImmediatePropagation();
    trasLasAdelantadas(() => pulsar(boton));
  },
  { capture: true },
);

/** What came may have to be asked about first. */
const pulsar = (boton: HTMLElement) => !boton.closest('[inert]') && boton.click();

/** For the buttons that do something with a form: a click on them waits, too. */
export function pulsarTrasLeer(evento: MouseEvent): void {
  const lectura = enLectura();
  const boton = evento.target instanceof Element && evento.target.closest('button');
  if (!lectura || !boton) return;
  evento.preventDefault();
  evento.stopPropagation();
  const seguir = () => pulsar(boton);
  lectura.then((llego) => llego && (hayAdelantadas() ? trasLasAdelantadas(seguir) : seguir()));
}
