/*
 * Mounts a page and keeps it going. With mostrarVinculada the phone is opened first, then handed
 * to `alAbrir`, then put on a timer, and only after that drawn inside DelTelefono, through which
 * the screens below reach it. A failure on that way ends in a card from mostrar, and one while
 * drawing ends in Resguardo.
 */
import { Component, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { saleSolo } from './envios.ts';
import { SinLugar } from './memoria.ts';
import { Puerta } from './Puerta.tsx';
import { Cartel } from './piezas.tsx';
import { type DelComercio, type Pagina, Telefono } from './telefono.ts';
import { DelTelefono } from './useTelefono.ts';

/** Shows a page, or why this browser can't. */
export async function mostrar(preparar: () => Promise<ReactNode>, mientras?: ReactNode): Promise<void> {
  // Falls back to the body, so that even a page without its root element can show a message.
  const raiz = createRoot(document.getElementById('raiz') ?? document.body);
  raiz.render(mientras);
  // Another link, opened over this one, loads nothing by itself.
  addEventListener('hashchange', () => location.reload());
  try {
    // Browsers offer `crypto.subtle` only in secure contexts, such as https. Thrown inside the
    // try, it leads to the card that tells how to open the link.
    if (!crypto.subtle) throw new Error('Sin criptografía: la dirección no es segura.');
    raiz.render(<Resguardo>{await preparar()}</Resguardo>);
  } catch (error) {
    reportError(error);
    // A full phone gets its own advice, because another browser wouldn't help; it has to return
    // before the general card replaces it.
    if (error instanceof SinLugar) {
      raiz.render(
        <Cartel titulo="El celular está lleno">
          <p>Borrá fotos o videos que no necesites, y abrí el enlace otra vez.</p>
        </Cartel>,
      );
      return;
    }
    raiz.render(
      <Cartel titulo="Este navegador no puede abrir la página">
        <p>
          Abrí el enlace en el navegador del celular, fuera del modo incógnito, y fijate que empiece con
          https.
        </p>
      </Cartel>,
    );
  }
}

const SEGUNDOS_ENTRE_CONSULTAS = 30;
/** While the data haven't come, something waits to leave, or there is no signal. */
const SEGUNDOS_CON_APURO = 5;

/** Shows a page that needs a link, and keeps it in touch with the shop. */
export function mostrarVinculada<Datos extends DelComercio>(
  pagina: Pagina,
  adentro: (datos: Datos) => ReactNode,
  alAbrir?: (telefono: Telefono<Datos>) => void,
): void {
  // Left without await on purpose of the flow: mostrar catches what this preparation throws and
  // draws the card for it.
  void mostrar(async () => {
    const telefono = new Telefono<Datos>(pagina);
    await telefono.abrir();
    alAbrir?.(telefono);
    mantenerAlDia(telefono);
    if (pagina.deCalle) quedarseEnElTelefono(pagina.nombre);
    return (
      <DelTelefono value={telefono}>
        <Puerta telefono={telefono} adentro={adentro} />
      </DelTelefono>
    );
  });
}

function mantenerAlDia(telefono: Telefono<DelComercio>): void {
  // Shared by the timer and the events, so a sync from either one puts off the next regular one.
  let ultima = Date.now();
  const sincronizar = () => {
    ultima = Date.now();
    void telefono.sincronizar();
  };
  // Looks every 5 seconds. A quiet page in view syncs once 30 seconds have passed since the last
  // time; missing data, no signal or a message that can leave by itself make it sync at each look,
  // even while hidden.
  setInterval(() => {
    const { datos, sinSenal, envios, vinculoId } = telefono.estado;
    const toca = !document.hidden && Date.now() - ultima >= SEGUNDOS_ENTRE_CONSULTAS * 1000;
    if (toca || !datos || sinSenal || envios.some((envio) => saleSolo(envio, vinculoId))) sincronizar();
  }, SEGUNDOS_CON_APURO * 1000);
  for (const cambio of ['online', 'offline']) addEventListener(cambio, sincronizar);
  document.addEventListener('visibilitychange', () => document.hidden || sincronizar());
}

function quedarseEnElTelefono(nombre: string): void {
  // A browser that grants neither still runs the page; it only can't open it without a signal.
  navigator.serviceWorker?.register(`/${nombre}-trabajador.js`, { scope: `/${nombre}` }).catch(console.warn);
  // If the browser lacks `persist`, the optional call skips the whole chain, the catch included.
  navigator.storage?.persist?.().catch(console.warn);
}

/**
 * Catches what is thrown while drawing the components below it. Errors in event handlers or in
 * promises don't come through here.
 */
class Resguardo extends Component<{ children: ReactNode }, { fallo: boolean }> {
  override state = { fallo: false };

  static getDerivedStateFromError() {
    return { fallo: true };
  }

  override render() {
    if (!this.state.fallo) return this.props.children;
    const empezarDeNuevo = () => {
      // A reload keeps the state of the history entry, so it is cleared first to start without it.
      history.replaceState(null, '');
      location.reload();
    };
    return (
      <Cartel titulo="Algo no salió bien">
        <p>Lo que anotaste sigue guardado en el celular.</p>
        <button type="button" className="principal" onClick={empezarDeNuevo}>
          Volver a abrir
        </button>
      </Cartel>
    );
  }
}
