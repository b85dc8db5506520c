/** A PC to run the real program on: a browser without a screen, and a printer and a desktop that write down what they get. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { onTestFinished, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { deUnaPieza } from '#pruebas/deUnaPieza.ts';
import type { Escritorio } from '#shared/escritorio.ts';
import { buscarNavegador } from '../plataforma/navegador/buscar.ts';
import { RAIZ } from '../proyecto.ts';

/**
 * One minute is the ceiling for each wait on the browser and for the cleanup of a started program.
 */
export const PACIENCIA = { timeout: 60_000 };

/**
 * Becomes the project's index.html. abrirDelTodo recognises the main window by this title, so the
 * two must change together.
 */
const PANTALLA = `<!doctype html><title>Mostrador</title><p>Total a pagar</p><input aria-label="Código">`;

export function equipoDePrueba({ monitores = 1 } = {}) {
  const navegador = buscarNavegador();
  if (!navegador) throw new Error('Falta un Chromium, Chrome o Edge: npm test lo instala.');
  const carpeta = carpetaDePrueba();
  const ruta = (...camino: string[]) => join(carpeta, ...camino);
  // A file that isn't there yet reads as empty, so it can be polled. Latin1 gives one character
  // per byte, which keeps a binary PDF searchable as text.
  const leer = (archivo: string) => (existsSync(ruta(archivo)) ? readFileSync(ruta(archivo), 'latin1') : '');
  const escribir = (archivo: string, texto: string) => {
    mkdirSync(dirname(ruta(archivo)), { recursive: true });
    writeFileSync(ruta(archivo), texto, { mode: 0o755 });
  };
  // Each script enters the folder first, so that relative names such as abiertos or impreso.pdf
  // land where leer looks for them.
  const programa = (nombre: string, ordenes: string) =>
    escribir(`bin/${nombre}`, `#!/bin/sh\ncd '${carpeta}'\n${ordenes}\n`);

  escribir('proyecto/frontend/dist/index.html', PANTALLA);
  copyFileSync(join(RAIZ, 'recursos/tvl.png'), ruta('proyecto/frontend/dist/logo.png'));
  // The port lets the test in beside the program; the browser writes its number into the profile.
  const llaves = `--headless --remote-debugging-port=0 --use-fake-device-for-media-stream --screen-info='${'{1400x900}'.repeat(monitores)}'`;
  // With exec the browser takes the place of the shell, so a signal sent to that process reaches
  // the browser itself. The caller's own arguments follow the fixed ones.
  programa('navegador', `exec '${navegador}' ${llaves} "$@"`);
  programa('xdg-open', 'echo "$1" >> abiertos');
  // With -e it lists both printers; any other question gets the default one, in the form that
  // impresoraPredeterminada splits at the colon to obtain Tickets.
  programa(
    'lpstat',
    '[ "$1" = -e ] && printf "Oficina\\nTickets\\n" || echo "system default destination: Tickets"',
  );
  // Any other printer makes it exit with an error. trabajo is written after cat has ended, so once
  // it has content the PDF is whole.
  programa('lp', '[ "$2" = Tickets ] && cat > impreso.pdf && echo "$@" > trabajo');

  async function iniciar() {
    const entrada = await deUnaPieza(join(import.meta.dirname, 'programa.ts'));
    // The environment is given whole, not merged: profile, temporary files and data stay in the
    // folder, and bin comes first in PATH so that its scripts win over the real commands.
    const proceso = spawn(process.execPath, [entrada, ruta('bin/navegador'), ruta('proyecto')], {
      env: {
        HOME: carpeta,
        TMPDIR: carpeta,
        TVL_DATOS: ruta('datos'),
        PATH: ruta('bin') + delimiter + process.env.PATH,
      },
    });
    let salida = '';
    for (const flujo of [proceso.stdout, proceso.stderr]) flujo.on('data', (texto) => (salida += texto));
    // Listening begins at once, so an exit that comes before anyone awaits it isn't missed. The
    // code is null when a signal ended the process.
    const terminado = once(proceso, 'exit').then(([codigo]) => ({ codigo, salida }));
    onTestFinished(async () => {
      proceso.kill();
      console.log((await terminado).salida);
    }, PACIENCIA.timeout);
    return { proceso, terminado };
  }

  async function abrir() {
    const nota = 'torvelo/navegador/DevToolsActivePort';
    // A note left by an earlier start would give the port of a browser that is gone.
    rmSync(ruta('.config', nota), { force: true });
    const iniciado = await iniciar();
    // The line break is required so that a half-written number isn't taken: "41" waits, "41873"
    // followed by a line break matches.
    const puerto = await vi.waitUntil(() => /^(\d+)\n/.exec(leer(`.config/${nota}`))?.[1], PACIENCIA);
    const mando = await chromium.connectOverCDP(`http://127.0.0.1:${puerto}`);
    const ventanas = () => mando.contexts().flatMap((contexto) => contexto.pages());
    const titulos = () => Promise.all(ventanas().map((v) => v.title().catch(() => '')));
    const ventana = (titulo: string) =>
      vi.waitUntil(async () => {
        // The list is taken just before titulos takes its own, with no await between, so the
        // positions agree even if a window opens meanwhile. A missing title gives index -1, hence
        // undefined, and the wait goes on.
        const antes = ventanas();
        return antes[(await titulos()).indexOf(titulo)];
      }, PACIENCIA);
    return { ...iniciado, mando, titulos, ventana };
  }

  /** Ends when the main window is the only one. */
  async function abrirDelTodo() {
    const abierto = await abrir();
    const principal = await abierto.ventana('Mostrador');
    await vi.waitUntil(async () => (await abierto.titulos()).length === 1, PACIENCIA);
    return { ...abierto, principal, puente: puenteDe(principal) };
  }

  return { ruta, leer, escribir, iniciar, abrir, abrirDelTodo };
}

/** Calls the bridge from inside that page, with arguments that need not be the right ones. */
function puenteDe(pagina: Page) {
  // The call is sent as source text, so arguments must survive JSON: an undefined one arrives as
  // null.
  return <M extends keyof Escritorio>(miembro: M, ...argumentos: unknown[]) =>
    pagina.evaluate<Awaited<ReturnType<Escritorio[M]>>>(
      `tvlEscritorio.${miembro}(...${JSON.stringify(argumentos)})`,
    );
}

/** The width and the height of each page, in whole millimetres. */
export function paginasDe(pdf: string): number[][] {
  // PDF measures are in points, 72 to the inch: a box of 595 by 842 gives 210 by 297. Only boxes
  // that start at 0 0 are found.
  const cajas = pdf.matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g);
  return Array.from(cajas, (caja) => caja.slice(1).map((puntos) => Math.round((Number(puntos) / 72) * 25.4)));
}
