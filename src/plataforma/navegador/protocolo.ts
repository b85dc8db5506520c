/** A browser of our own, driven over its DevTools protocol through a pipe: no port that another program could use. */
import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import { SIN_BARRERA_LOCAL } from '../hoja.ts';

type Ordenes = ProtocolMapping.Commands;
type Eventos = ProtocolMapping.Events;

/** The browser itself, or one of its pages. */
export interface Sesion {
  pedir<O extends keyof Ordenes>(
    orden: O,
    ...datos: Ordenes[O]['paramsType']
  ): Promise<Ordenes[O]['returnType']>;
  /** Gives what stops listening. */
  oir<E extends keyof Eventos>(evento: E, oyente: (...datos: Eventos[E]) => void): () => void;
  /** When it is gone. Whatever it still owed an answer to fails then. */
  terminada: Promise<void>;
}

export interface Navegador extends Sesion {
  conectar(targetId: string): Promise<Sesion>;
  cerrar(): Promise<void>;
}

const SIN_DISTRACCIONES = [
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-sync',
  '--password-store=basic',
  '--use-mock-keychain',
];

/** It won't start as root with its sandbox; the second switch spares every window a bar that says so. */
const COMO_ROOT = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];

export function lanzar(programa: string, perfil: string, llaves: string[], variables = {}): Navegador {
  const proceso = spawn(
    programa,
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${perfil}`,
      ...SIN_DISTRACCIONES,
      ...COMO_ROOT,
      `--disable-features=${SIN_BARRERA_LOCAL}`,
      ...llaves,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'], env: { ...process.env, ...variables } },
  );
  const [, , , ida, vuelta] = proceso.stdio;
  if (!(ida instanceof Writable && vuelta instanceof Readable))
    throw new Error(`No se pudo iniciar ${programa}`);

  // Answers go out under their number, events under their session and their name.
  const recibidos = new EventEmitter().setMaxListeners(0);
  leerMensajes(vuelta, (texto) => {
    const mensaje = JSON.parse(texto);
    if (mensaje.id) recibidos.emit(String(mensaje.id), mensaje);
    else recibidos.emit(`${mensaje.sessionId} ${mensaje.method}`, mensaje.params);
  });
  // A broken pipe is a browser that has ended, which is told below.
  ida.on('error', () => {});
  vuelta.on('error', () => {});
  const terminado = new Promise<void>((listo) =>
    proceso.on('exit', () => listo()).on('error', () => listo()),
  );
  const enviar = (mensaje: object) => ida.write(`${JSON.stringify(mensaje)}\0`);
  let numero = 0;

  function abrirSesion(sessionId: string | undefined, terminada: Promise<void>): Sesion {
    const alTerminar = new Set<() => void>();
    let viva = true;
    void terminada.then(() => {
      viva = false;
      for (const limpiar of alTerminar) limpiar();
    });
    const escuchar = (clave: string, oyente: Parameters<EventEmitter['on']>[1], siTermina?: () => void) => {
      const dejar = () => {
        recibidos.off(clave, oyente);
        alTerminar.delete(limpiar);
      };
      const limpiar = () => {
        dejar();
        siTermina?.();
      };
      recibidos.on(clave, oyente);
      alTerminar.add(limpiar);
      return dejar;
    };
    return {
      terminada,
      oir: (evento, oyente) =>
        escuchar(`${sessionId} ${evento}`, (...datos) => Reflect.apply(oyente, null, datos)),
      pedir: (method, ...[params]) =>
        new Promise((listo, fallo) => {
          const cerrada = () => fallo(new Error(`${method}: el navegador o su página se cerró`));
          if (!viva) return cerrada();
          const id = ++numero;
          const dejar = escuchar(
            String(id),
            ({ result, error }) => {
              dejar();
              if (error) fallo(new Error(`${method}: ${error.message}`));
              else listo(result);
            },
            cerrada,
          );
          enviar({ id, sessionId, method, params });
        }),
    };
  }

  const navegador = abrirSesion(undefined, terminado);
  return {
    ...navegador,
    async conectar(targetId) {
      const { sessionId } = await navegador.pedir('Target.attachToTarget', { targetId, flatten: true });
      const suelta = esperar(navegador, 'Target.detachedFromTarget', (e) => e.sessionId === sessionId);
      return abrirSesion(sessionId, suelta.then(ignorar, ignorar));
    },
    async cerrar() {
      const plazo = setTimeout(() => proceso.kill('SIGKILL'), 5000);
      navegador.pedir('Browser.close').catch(ignorar);
      await terminado;
      clearTimeout(plazo);
    },
  };
}

/** The next event of that name that `es` accepts. */
export function esperar<E extends keyof Eventos>(
  sesion: Sesion,
  evento: E,
  es: (...datos: Eventos[E]) => boolean = () => true,
): Promise<Eventos[E][0]> {
  return new Promise((listo, fallo) => {
    const dejar = sesion.oir(evento, (...datos) => {
      if (!es(...datos)) return;
      dejar();
      listo(datos[0]);
    });
    void sesion.terminada.then(() => fallo(new Error(`${evento}: el navegador o su página se cerró`)));
  });
}

/** The value of an expression, awaited, as if a person had asked for it. */
export async function evaluar<T = void>(sesion: Sesion, expression: string): Promise<T> {
  const { result, exceptionDetails } = await sesion.pedir('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/** Ends when the page has loaded. */
export async function ir(pagina: Sesion, url: string): Promise<void> {
  const navegar = async () => {
    const { errorText } = await pagina.pedir('Page.navigate', { url });
    if (errorText) throw new Error(`${errorText} en ${url}`);
  };
  await Promise.all([esperar(pagina, 'Page.loadEventFired'), navegar()]);
}

/** For what is asked of a window that a person may have closed a moment ago. */
export function ignorar(): void {}

/** Each ends with a zero. One may be megabytes long and come in many pieces. */
function leerMensajes(entrada: Readable, recibir: (mensaje: string) => void): void {
  let comienzo = '';
  entrada.setEncoding('utf8').on('data', (trozo: string) => {
    const partes = trozo.split('\0');
    partes[0] = comienzo + partes[0];
    comienzo = partes.pop() ?? '';
    for (const mensaje of partes) recibir(mensaje);
  });
}
