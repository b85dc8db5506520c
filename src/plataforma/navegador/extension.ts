/**
 * The protocol has no window without browser controls, no page zoom and no list of displays. An extension has all
 * three, so the browser is given an empty one, and its functions are called over the protocol.
 */
import { setTimeout as pausa } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { esperar, evaluar, type Navegador } from './protocolo.ts';

export interface Marco {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface AjustesVentana extends Partial<Marco> {
  state?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
  focused?: boolean;
}

interface Funciones {
  'windows.create'(ajustes: AjustesVentana & { url: string; type: 'popup' }): {
    id: number;
    tabs: [{ id: number }];
  };
  'windows.get'(id: number): AjustesVentana;
  'windows.update'(id: number, ajustes: AjustesVentana): unknown;
  'tabs.setZoomSettings'(id: number, ajustes: { scope: 'per-tab' }): void;
  'tabs.setZoom'(id: number, factor: number): void;
  'system.display.getInfo'(): { isPrimary: boolean; bounds: Marco }[];
}

export interface Extension {
  llamar<F extends keyof Funciones>(
    funcion: F,
    ...datos: Parameters<Funciones[F]>
  ): Promise<ReturnType<Funciones[F]>>;
  alCambiarMonitores(aviso: () => void): void;
}

export async function cargarExtension(navegador: Navegador): Promise<Extension> {
  const path = fileURLToPath(new URL('extension', import.meta.url));
  const { id } = await navegador.pedir('Extensions.loadUnpacked', { path });
  const [{ targetInfo }] = await Promise.all([
    esperar(navegador, 'Target.targetCreated', (e) =>
      e.targetInfo.url.startsWith(`chrome-extension://${id}/`),
    ),
    navegador.pedir('Target.setDiscoverTargets', { discover: true }),
  ]);
  // The browser never puts to sleep a worker that somebody is connected to.
  const fondo = await navegador.conectar(targetInfo.targetId);
  // It takes orders a moment before it has its functions.
  while (!(await evaluar<boolean | undefined>(fondo, 'globalThis.tvlLista'))) await pausa(10);
  await fondo.pedir('Runtime.enable');
  await fondo.pedir('Runtime.addBinding', { name: 'tvlMonitores' });
  return {
    llamar: (funcion, ...datos) => evaluar(fondo, `chrome.${funcion}(...${JSON.stringify(datos)})`),
    alCambiarMonitores: (aviso) => fondo.oir('Runtime.bindingCalled', aviso),
  };
}
