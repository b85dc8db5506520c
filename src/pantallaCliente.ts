/** The window that faces the customer, on a second monitor. */
import { FRAGMENTO_PANTALLA_CLIENTE, type Resultado } from '#shared/escritorio.ts';
import { atender, type Propio } from './canales.ts';
import { type Area, plataforma, type Ventana } from './plataforma/index.ts';

/** From the moment it is asked for, so that two requests in a row open one window. */
let pantalla: Promise<Ventana> | undefined;
/**
 * Stays true for the life of the process, so a second activation registers neither the channel nor
 * the monitor listener again.
 */
let registrada = false;

export function activarPantallaCliente(base: () => string, propio: Propio): void {
  if (registrada) return;
  registrada = true;
  atender('tvl:pantallaCliente', propio, (_, activa) => {
    // `base` is read on each request, not at activation. Anything but a literal `true` closes the
    // window.
    if (activa === true) return abrirPantallaCliente(direccionPantallaCliente(base()));
    cerrarPantallaCliente();
    return { ok: true };
  });
  plataforma.alQuitarMonitor(async () => {
    if ((await plataforma.monitores()).length < 2) cerrarPantallaCliente();
  });
}

export function cerrarPantallaCliente(): void {
  // A window still being created is closed as soon as it exists. Forgetting it at once lets the
  // next request open another.
  pantalla?.then((ventana) => ventana.cerrar(), sinAviso);
  pantalla = undefined;
}

export function direccionPantallaCliente(base: string): string {
  // Cuts from the first `#` or `?`, then one final slash: `base/?x#y` becomes `base/`, then
  // `base`, and the fragment follows a single slash.
  return `${base.replace(/[#?].*/s, '').replace(/\/$/, '')}/${FRAGMENTO_PANTALLA_CLIENTE}`;
}

async function abrirPantallaCliente(direccion: string): Promise<Resultado> {
  const monitor = (await plataforma.monitores()).find(({ principal }) => !principal);
  if (!monitor) return { ok: false, error: 'No hay un segundo monitor conectado.' };
  // Nothing is awaited from here until `pantalla` is set, so two requests can't both get past this
  // check.
  if (pantalla) return { ok: true };

  const nueva = crearVentana(monitor.area);
  const olvidar = () => {
    // An old window may report its closing late, when a newer one has taken its place and must not
    // be forgotten.
    if (pantalla === nueva) pantalla = undefined;
  };
  pantalla = nueva;
  nueva.then((ventana) => ventana.alCerrar(olvidar), olvidar);
  // Creation is awaited but loading isn't: a page that fails to load still answers `ok`.
  (await nueva).cargar(direccion).catch(sinAviso);
  return { ok: true };
}

function crearVentana(area: Area): Promise<Ventana> {
  const titulo = 'Torvelo - Pantalla para el cliente';
  return plataforma.crearVentana({ titulo, fondo: '#3F3BD9', forma: { tipo: 'monitor', area } });
}

/** Selling goes on whatever becomes of this window. */
function sinAviso(): void {}
