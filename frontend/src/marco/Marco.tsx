/*
 * Draws the working window: the menu, the screen that the address names, and whatever opens on
 * top. The address gives an id, which is looked up first among this person's screens and then in
 * `COMPONENTES` for its code. Search, help and the like aren't in the address but in one state, so
 * at most one of them is open. Shortcuts act on both, and those that leave the screen go through
 * `irse` or `irAVender` first.
 */
import { IconLock } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { Redirect, useLocation } from 'wouter';
import { DetalleDeVenta } from '@/caja/venta/VerVenta.tsx';
import { AltaDeProducto } from '@/catalogo/CargarProducto.tsx';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { devolucion } from '@/nucleo/api/devolucion.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Resguardo } from '@/nucleo/componentes/Resguardo.tsx';
import { irAVender, irse } from '@/nucleo/componentes/salida.ts';
import { pantallaDe, salir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { BuscarTodo } from './BuscarTodo.tsx';
import { useHastaLaCalma } from './calma.ts';
import clases from './Marco.module.css';
import { MenuLateral, type Ventana } from './MenuLateral.tsx';
import { armarMenu } from './menu.ts';
import { COMPONENTES, construidas } from './pantallas.ts';

/**
 * `satisfies` demands an entry for each `Ventana` and still keeps each component's own type. The
 * search is imported outright, so it opens without fetching code; the others are loaded apart.
 */
const VENTANAS = {
  buscar: BuscarTodo,
  ajustes: diferido(() => import('./MisAjustes.tsx')),
  pin: diferido(() => import('./MiPin.tsx')),
  celular: diferido(() => import('@/nucleo/celulares/Vincular.tsx')),
  mirar: diferido(() => import('@/nucleo/celulares/VerDesdeElCelular.tsx')),
  ayuda: diferido(() => import('./Ayuda.tsx')),
  sugerencias: diferido(() => import('./Sugerencias.tsx')),
  novedades: diferido(() => import('./Novedades.tsx')),
} satisfies Record<Ventana, unknown>;
const Recorrido = diferido(() => import('./Recorrido.tsx'));
const Devolver = diferido(() => import('@/caja/DevolverCobro.tsx'));
const DetalleVenta = diferido(() => import('@/ventas/DetalleVenta.tsx'));
/**
 * The form is exported by name, and `diferido` is given modules with a `default`, so this one is
 * wrapped.
 */
const NuevoProducto = diferido(async () => ({
  default: (await import('@/catalogo/productos/formulario/Formulario.tsx')).NuevoProducto,
}));

/** The menu, and beside it the screen that the address names. */
export function Marco() {
  const { usuario, pantallas } = useSesion();
  const [lugar, ir] = useLocation();
  const [abierta, abrir] = useState<Ventana | null>(null);
  const principal = useRef<HTMLElement>(null);
  /** Where the cursor stood when that screen opened. */
  const primerCampo = useRef<{ pantalla: string; campo: HTMLElement }>(undefined);
  // The address is checked against these and not against the menu, so a screen that was taken out
  // of the menu still opens.
  const suyas = construidas(pantallas);
  const menu = armarMenu(suyas, usuario);
  const id = pantallaDe(lugar);
  const actual = suyas.find((p) => p.id === id);
  const Pantalla = actual && COMPONENTES.get(actual.id);
  // Its end couldn't be stored, and it would start over.
  const conRecorrido = !useHastaLaCalma(useCelda(sinConexion)) && usuario.recorridoPendiente;
  const Abierta = abierta && VENTANAS[abierta];
  const devolviendo = useCelda(devolucion) !== null;

  // F1 sells also for whoever took the till out of their menu.
  const teclas = [...suyas, ...menu].flatMap((p) =>
    p.tecla ? [[p.tecla, () => irse(() => ir(`/${p.id}`))]] : [],
  );
  const buscar = () => abrir('buscar');
  // When a key comes twice the later pair wins, so the menu's entry replaces the one from `suyas`,
  // and Ctrl+K, written last, wins over both.
  useAtajos({ ...Object.fromEntries(teclas), 'Ctrl+K': buscar });
  // Also from a form, but for the till's own.
  const vende = teclas.some(([tecla]) => tecla === 'F1') && (id !== 'vender' || abierta !== null);
  // The open window closes as part of the move, so it stays if `irAVender` doesn't go ahead. On
  // the till with a window open, F1 only closes that window, and the address stays as it is.
  const vender = () =>
    irAVender(() => {
      abrir(null);
      if (id !== 'vender') ir('/vender');
    });
  // Over a record or a form, which is still there afterwards. What the till asks holds up its queue.
  const busca = id !== 'vender' && abierta === null && !conRecorrido;
  useAtajos(
    { F1: vende && vender, 'Ctrl+L': () => irse(salir), 'Ctrl+K': busca && buscar },
    { siempre: true },
  );

  // The first F1 of the day must find the till ready, but the screen that is being opened comes first.
  useEffect(() => {
    // Waits for a quiet moment, but no longer than two seconds, so a busy first screen can't put
    // off the loading for ever.
    const espera = requestIdleCallback(
      () => {
        COMPONENTES.get('vender')?.precargar();
        DetalleVenta.precargar();
      },
      { timeout: 2000 },
    );
    return () => cancelIdleCallback(espera);
  }, []);
  useEffect(() => {
    document.title = actual ? `${actual.tituloVisible} · Torvelo` : 'Torvelo';
  }, [actual]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another screen is the reason.
  useEffect(() => {
    // The next Tab goes into the new screen, and not through the rest of the menu.
    if (!principal.current?.contains(document.activeElement)) principal.current?.focus();
  }, [id]);

  // Puts the cursor back in the field remembered for this screen. If that field belongs to another
  // screen, or has since left the page, the main area takes the focus, which its `tabIndex` of -1
  // allows.
  const volverAlPrimerCampo = () => {
    const { pantalla, campo } = primerCampo.current ?? {};
    (pantalla === id && campo?.isConnected ? campo : principal.current)?.focus();
  };

  // Someone with an empty menu starts on the first screen they have, and with no screens this is
  // undefined. An address that names no known screen is sent there. A known screen that isn't
  // theirs gets the locked notice, with a button that leads there.
  const primera = menu[0] ?? suyas[0];
  // The `key` on `Resguardo` builds the content anew for each screen, so no state or failure
  // carries over from the last one. At the end, an open window takes the place of the tour, which
  // comes back when it closes if it is still pending.
  return (
    <div className={clases.marco}>
      <MenuLateral pantallas={menu} actual={actual} abrir={abrir} alRepetir={volverAlPrimerCampo} />
      <main
        ref={principal}
        className={clases.pantalla}
        tabIndex={-1}
        onFocusCapture={({ target }) => {
          // Keeps only the first field to get the cursor on each screen; later ones don't replace
          // it. The main area is left out because it takes the focus itself when the screen
          // changes, and would otherwise be remembered as the field.
          if (target !== principal.current && primerCampo.current?.pantalla !== id)
            primerCampo.current = { pantalla: id, campo: target };
        }}
      >
        <Resguardo key={id}>
          {Pantalla ? (
            <DetalleDeVenta value={DetalleVenta}>
              <AltaDeProducto value={NuevoProducto}>
                <Pantalla />
              </AltaDeProducto>
            </DetalleDeVenta>
          ) : primera && !COMPONENTES.has(id) ? (
            <Redirect to={`/${primera.id}`} replace />
          ) : (
            <Vacio
              icono={IconLock}
              color="gray"
              titulo="Esa pantalla no está disponible."
              texto={
                usuario.esDueno
                  ? 'Depende del tipo de comercio y de las funciones que elijas en Configuración.'
                  : 'Si la necesitás, pedile al dueño que te la habilite.'
              }
            >
              {primera && (
                <Boton tecla="Enter" onClick={() => ir(`/${primera.id}`)}>
                  Ir a {primera.tituloVisible}
                </Boton>
              )}
            </Vacio>
          )}
        </Resguardo>
      </main>

      {devolviendo && <Devolver />}
      {Abierta ? <Abierta alCerrar={() => abrir(null)} /> : conRecorrido && <Recorrido />}
    </div>
  );
}
