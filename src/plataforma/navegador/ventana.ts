/** A browser can't hide a window, take its frame away or give it a least size. The rest is here. */
import { existsSync, readFileSync } from 'node:fs';
import type { Sobre } from '../../puente.ts';
import type { ClicDerecho, Forma, OpcionesVentana, OpcionMenu, Permisos, Ventana } from '../index.ts';
import type { AjustesVentana } from './extension.ts';
import type { Enmarcada, Visible } from './marcos.ts';
import { type ALaPagina, type DeLaPagina, ENLACE, type Menu } from './mensajes.ts';
import { ignorar, ir, type Navegador, type Sesion } from './protocolo.ts';

/**
 * What a window needs from the rest of the program: answers for its page's questions, and
 * somewhere to send the focus.
 */
export interface Entorno {
  responder(canal: string, direccion: string, pagina: Sesion, argumentos: unknown[]): Promise<Sobre>;
  devolverElFoco(): void;
}

/**
 * Opens the frame, sets the guard on its navigation, and only then returns something that can load
 * an address. The listeners and the returned methods share the variables below, so what a setter
 * stores counts from the next message or request on.
 */
export async function crearVentana(
  visible: Visible,
  opciones: OpcionesVentana,
  entorno: Entorno,
): Promise<Ventana> {
  const { navegador } = visible;
  const { tipo } = opciones.forma;
  const marco = await abrirMarco(visible, opciones);
  const { pagina } = marco;
  const guardia = await vigilarNavegacion(marco);
  // The lines last sent for each menu. The page answers with a position alone, so these must stay
  // the same lists that it was given.
  const menus: Record<Menu, OpcionMenu[]> = { contextual: [], barra: [] };
  let menuContextual: (clic: ClicDerecho) => OpcionMenu[] = () => [];
  let alPedirVentana: (direccion: string) => void = ignorar;
  let permisos: Permisos | undefined;
  let herramientas: Promise<{ targetId: string }> | undefined;

  // Told again to every page that the window loads.
  const fijos = new Map<ALaPagina['tipo'], ALaPagina>();
  // One message of each kind is kept: a new title replaces the old one. It goes to the present
  // page at once, and to later ones when their document is ready.
  const fijar = (mensaje: ALaPagina) => {
    fijos.set(mensaje.tipo, mensaje);
    decir(pagina, mensaje);
  };
  pagina.oir('Page.domContentEventFired', () => {
    for (const mensaje of fijos.values()) decir(pagina, mensaje);
  });
  // The main window shows its page's own title until `fijarTitulo` is called.
  if (tipo !== 'principal') fijar({ tipo: 'titulo', titulo: opciones.titulo });
  pagina.oir('Page.windowOpen', ({ url }) => alPedirVentana(url));

  oirPagina(marco, async (mensaje, origen, contexto) => {
    switch (mensaje.tipo) {
      case 'peticion': {
        // The bridge is offered in the main window alone, so a question from another kind of
        // window gets no answer.
        if (tipo !== 'principal') return;
        const sobre = await entorno.responder(mensaje.canal, origen, pagina, mensaje.argumentos);
        // The answer may take long, and the window may have loaded another page meanwhile. The
        // context ties it to the page that asked.
        return decir(pagina, { tipo: 'respuesta', numero: mensaje.numero, sobre }, contexto);
      }
      case 'letra':
        return marco.agrandar(mensaje.factor);
      case 'ventana':
        return alPedirVentana(mensaje.direccion);
      case 'foco':
        // The customer display hands back the focus whenever it gets it, so typing goes on in the
        // window that people work in.
        return tipo === 'monitor' ? entorno.devolverElFoco() : undefined;
      case 'clic':
        menus.contextual = menuContextual(mensaje.clic);
        if (menus.contextual.length === 0) return;
        return decir(pagina, { tipo: 'contextual', renglones: menus.contextual, x: mensaje.x, y: mensaje.y });
      case 'eleccion':
        return elegir(pagina, menus[mensaje.menu][mensaje.posicion]);
    }
  });

  return {
    async cargar(direccion) {
      // `permitir` only stores the permissions. They are granted here, for the origin about to be
      // loaded, before its page can ask for anything.
      if (permisos) await concederPermisos(navegador, permisos, new URL(direccion).origin);
      guardia.cargando = true;
      // The guard clears the flag at the first document request of the top frame. This clears it
      // too when the load fails without one, or else the page's next navigation would pass
      // unasked.
      await ir(pagina, direccion).finally(() => (guardia.cargando = false));
      // Leaves nothing to go back to, neither the blank start nor the address shown before.
      await pagina.pedir('Page.resetNavigationHistory');
    },
    // The guard sees a reload as any other navigation of the page, so it goes through only if
    // `permitida` accepts the address.
    recargar: () => pagina.pedir('Page.reload', { ignoreCache: true }).catch(ignorar),
    mostrar: () =>
      marco.ajustar({ focused: true, state: tipo === 'principal' ? 'maximized' : undefined }).catch(ignorar),
    traerAlFrente: () => marco.traerAlFrente().catch(ignorar),
    cerrar: marco.cerrar,
    // As this hangs on a promise, a listener added after the window has closed is still called.
    alCerrar: (aviso) => pagina.terminada.then(aviso),

    alPedirVentana: (aviso) => (alPedirVentana = aviso),
    permitirNavegacion: (permitida) => (guardia.permitida = permitida),
    permitir: (nuevos) => (permisos = nuevos),
    alClicDerecho: (menu) => (menuContextual = menu),

    fijarTitulo: (titulo) => fijar({ tipo: 'titulo', titulo }),
    ponerMenu(nombre, renglones) {
      menus.barra = renglones;
      fijar({ tipo: 'barra', nombre, renglones });
    },
    async alternarHerramientas() {
      // A closing that works gives an object, which ends the method here. One that fails gives
      // undefined, so it goes on and opens the tools again. The same happens if the last opening
      // had failed.
      const abiertas = herramientas;
      herramientas = undefined;
      // Closing fails when a person has closed them first.
      if (await abiertas?.then((h) => navegador.pedir('Target.closeTarget', h)).catch(ignorar)) return;
      herramientas = navegador.pedir('Target.openDevTools', { targetId: marco.id });
      herramientas.catch((error) => console.error('No se pudieron abrir las herramientas:', error));
    },
    // The protocol has no such order; the browser drops a connection as soon as the service closes its end.
    cortarConexiones: async () => {},
  };
}

async function abrirMarco(visible: Visible, { forma, fondo, icono }: OpcionesVentana): Promise<Enmarcada> {
  const marco = await visible.abrir(await ajustesDe(visible, forma), {
    puente: forma.tipo === 'principal',
    icono: icono && existsSync(icono) ? `data:image/png;base64,${readFileSync(icono, 'base64')}` : undefined,
  });
  // '#3F3BD9' gives the bytes 63, 59 and 217. A part that is missing counts as 0.
  const [r = 0, g = 0, b = 0] = Buffer.from(fondo.slice(1), 'hex');
  await marco.pagina.pedir('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
  // The window was first placed on the area of its display, so that full screen fills that display
  // and not another.
  if (forma.tipo === 'monitor') await marco.ajustar({ state: 'fullscreen' });
  return marco;
}

async function ajustesDe(visible: Visible, forma: Forma): Promise<AjustesVentana> {
  // The main window stays minimized while it loads, until `mostrar` maximizes it.
  if (forma.tipo === 'principal') return { state: 'minimized' };
  if (forma.tipo === 'cartel') return visible.centrar(forma.tamano);
  const { x, y, ancho, alto } = forma.area;
  // Opened without focus, so that it doesn't take the keyboard from the window in use.
  return { left: x, top: y, width: ancho, height: alto, focused: false };
}

/** An aborted request leaves the page as it was. What the shell itself is loading goes through. */
async function vigilarNavegacion({ pagina, id }: Enmarcada) {
  const guardia = { cargando: false, permitida: (_direccion: string) => false };
  pagina.oir('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    // Inner frames load freely. The top one goes on only while `cargar` is at work or if
    // `permitida` accepts the address, and by default that accepts none.
    const sigue = frameId !== id || guardia.cargando || guardia.permitida(request.url);
    // The pass serves for one request: whatever the page starts afterwards is judged by its
    // address.
    if (frameId === id) guardia.cargando = false;
    const orden = sigue
      ? pagina.pedir('Fetch.continueRequest', { requestId })
      : pagina.pedir('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    orden.catch(ignorar);
  });
  // Only documents are held, so scripts and images don't wait. The listener is already in place,
  // since a held request stays still until it is answered.
  await pagina.pedir('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
  return guardia;
}

/** The browser asks nobody: it is told beforehand what an origin may do, and refuses the rest. */
async function concederPermisos(navegador: Navegador, { peticion }: Permisos, origin: string): Promise<void> {
  const posibles = [
    ['videoCapture', peticion(origin, 'media', ['video'])],
    ['audioCapture', peticion(origin, 'media', ['audio'])],
    ['clipboardSanitizedWrite', peticion(origin, 'clipboard-sanitized-write', [])],
  ] as const;
  // Keeps the names of what was granted: if the camera alone is, the list is just 'videoCapture'.
  const permissions = posibles.flatMap(([permiso, concedido]) => (concedido ? [permiso] : []));
  await navegador.pedir('Browser.grantPermissions', { origin, permissions });
}

/** Only the top frame is heard, and its origin is the browser's word, not the page's. */
function oirPagina(
  { pagina, id }: Enmarcada,
  oyente: (mensaje: DeLaPagina, origen: string, contexto: string) => Promise<void>,
): void {
  // The context of the page now in the top frame, replaced at each load. A message from an inner
  // frame, or from a page already left, has another number and is dropped.
  let actual: { id: number; origin: string; uniqueId: string } | undefined;
  pagina.oir('Runtime.executionContextCreated', ({ context }) => {
    // A frame can also have isolated contexts, such as those of an extension's scripts. The
    // default one is where the page's own scripts run.
    if (context.auxData?.frameId === id && context.auxData.isDefault) actual = context;
  });
  pagina.oir('Runtime.bindingCalled', async ({ name, payload, executionContextId }) => {
    if (name !== ENLACE || executionContextId !== actual?.id) return;
    try {
      await oyente(JSON.parse(payload), actual.origin, actual.uniqueId);
    } catch (error) {
      console.error('No se pudo atender a la página:', error);
    }
  });
}

/** With a context, only to that page: the one loaded since has questions of the same numbers. */
function decir(pagina: Sesion, mensaje: ALaPagina, uniqueContextId?: string): void {
  // JSON is also a valid JavaScript literal, so quotes and line breaks in a title arrive as they
  // are.
  const expression = `dispatchEvent(new CustomEvent('${ENLACE}', { detail: ${JSON.stringify(mensaje)} }))`;
  pagina.pedir('Runtime.evaluate', { expression, uniqueContextId }).catch(ignorar);
}

/**
 * Does what the chosen line says. A separator, or a position that is not in the list, does
 * nothing.
 */
async function elegir(pagina: Sesion, opcion: OpcionMenu | undefined): Promise<void> {
  if (!opcion || opcion === 'separador') return;
  if ('elegir' in opcion) return opcion.elegir();
  // No key is named: the event only carries the editing command, which acts on the focused field.
  // This works because the menu never took the focus or the selection from it.
  await pagina.pedir('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [opcion.edicion] });
}
