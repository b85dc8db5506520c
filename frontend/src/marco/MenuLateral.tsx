/*
 * Draws the side menu of the window: the shop, the search, the screens by group, and a foot with
 * notices and the person's own options. Screens are reached by address, while whatever opens a
 * window is asked of the parent through `abrir`. `MenuLateral` works out a single width,
 * `angosto`, from the saved preference, the room there is and a temporary opening over the screen,
 * and hands it to every `Linea`, which then shows only its icon. Going to a screen or changing the
 * person is wrapped in `irse`, which receives the step to take as a callback.
 */
import { Menu, Text, Tooltip, UnstyledButton, VisuallyHidden } from '@mantine/core';
import { useClickOutside, useViewportSize } from '@mantine/hooks';
import {
  type Icon,
  IconAdjustments,
  IconBulb,
  IconCashRegister,
  IconChevronDown,
  IconDeviceMobile,
  IconDownload,
  IconHelp,
  IconLayoutSidebarLeftCollapse,
  IconLayoutSidebarLeftExpand,
  IconLink,
  IconListDetails,
  IconLock,
  IconPassword,
  IconSearch,
  IconSpeakerphone,
} from '@tabler/icons-react';
import { Fragment, type ReactNode, useState } from 'react';
import { Link } from 'wouter';
import { navigate } from 'wouter/use-browser-location';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { misCelulares } from '@/nucleo/celulares/reglas.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Iniciales, Logo } from '@/nucleo/componentes/Marca.tsx';
import { irse } from '@/nucleo/componentes/salida.ts';
import { escritorio } from '@/nucleo/escritorio.ts';
import { letra } from '@/nucleo/preferencias.ts';
import { detalleAbierto, puesto } from '@/nucleo/puesto/estado.ts';
import { salir, useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { useActualizacion, useNovedades } from './actualizacion.ts';
import { iconoDe } from './iconos.ts';
import clases from './MenuLateral.module.css';
import { GRUPOS, type PantallaDelMenu } from './menu.ts';
import { cambiarMenu, cambiarVista } from './personal.ts';

/**
 * What the parent can be asked to open. `ayuda` is asked for from two places: the help entry and
 * the notice of a new version.
 */
export type Ventana =
  'buscar' | 'ajustes' | 'pin' | 'celular' | 'mirar' | 'ayuda' | 'sugerencias' | 'novedades';

/**
 * With `actual` undefined no entry is marked as the open one, and the menu cannot be opened over
 * the screen either, since `encima` needs a screen to compare with.
 */
interface Props {
  pantallas: readonly PantallaDelMenu[];
  actual: PantallaDelMenu | undefined;
  abrir(ventana: Ventana): void;
  /** The entry of the screen that is open already. */
  alRepetir(): void;
}

/** In pixels of the normal letter: under this, the room goes to the screen. */
const LUGAR_PARA_EL_ANCHO = 960;

/**
 * Only `sobre` is state of its own; the rest of the width is derived again at each draw from the
 * session, the cells and the size of the window.
 */
export function MenuLateral({ pantallas, actual, abrir, alRepetir }: Props) {
  const { usuario, comercio, tiene, puede } = useSesion();
  const logo = useConsulta<EstadoSistema>('/estado').data?.logo;
  // With no update known the `''` is in neither case, so the notice stays hidden.
  const hayVersionNueva = ['lista', 'sin-copia'].includes(useActualizacion()?.estado ?? '');
  const hayNovedades = useNovedades().length > 0;
  const caja = useCelda(puesto)?.nombre;
  const aumento = useCelda(letra);
  // The hook gives 0 until it has measured, and `innerWidth` stands in for that first draw. In a
  // browser the width is divided by the size of the letter: 1200 pixels at 1.3 are about 923,
  // under 960, so there is no room, while at 1.15 they are about 1043 and there is. On the desktop
  // the divisor is 1, whatever the letter.
  const sinLugar = (useViewportSize().width || innerWidth) / (escritorio ? 1 : aumento) < LUGAR_PARA_EL_ANCHO;
  // Opened over that screen, and gone with it.
  const [sobre, abrirSobre] = useState<PantallaDelMenu>();
  // Comparing ids is what folds the menu on a change of screen: `sobre` still holds the old one,
  // so this turns false without anyone clearing it.
  const encima = sinLugar && sobre !== undefined && sobre.id === actual?.id;
  // Being open over the screen wins over both the preference and the lack of room.
  const angosto = (usuario.menu.angosto || sinLugar) && !encima;
  const plegar = () => abrirSobre(undefined);
  // A click anywhere outside the `nav` folds it; when it was not open, setting undefined again
  // changes nothing.
  const lugar = useClickOutside(plegar);
  // Escape is taken only while the menu is open over the screen, so at other times this component
  // does not claim that key.
  useAtajos(encima ? { Escape: plegar } : {});
  // Adds `angosto` in one place, so that no entry can be drawn at a different width from the rest.
  const linea = (icono: Icon, titulo: string, tecla?: string) => ({ icono, titulo, tecla, angosto });
  // Only the entry of the open screen gets `alRepetir`, and `Linea` also reads its presence as the
  // mark of the current page.
  const lineaDe = (p: PantallaDelMenu) => (
    <Linea
      key={p.id}
      {...linea(iconoDe(p), p.tituloVisible, p.tecla)}
      hacer={`/${p.id}`}
      alRepetir={p.id === actual?.id ? alRepetir : undefined}
    />
  );
  // Filtering keeps the order of `pantallas`, so the order within a group is the one the parent
  // gave.
  const lineas = (grupo: PantallaDelMenu['grupo']) => pantallas.filter((p) => p.grupo === grupo).map(lineaDe);

  // The `|| undefined` leaves the attribute out when the flag is false. A written
  // `data-angosto="false"` would still match a style that only looks for the attribute.
  return (
    <nav
      ref={lugar}
      className={clases.menu}
      aria-label="Menú"
      data-angosto={angosto || undefined}
      data-encima={encima || undefined}
    >
      <div className={clases.comercio}>
        <Logo delComercio={logo} lado="2rem" />
        {!angosto && (
          <Text size="sm" fw={700} lh={1.2} lineClamp={2}>
            {comercio.nombre}
          </Text>
        )}
      </div>
      {sinLugar && (
        <Linea
          {...linea(encima ? IconLayoutSidebarLeftCollapse : IconLayoutSidebarLeftExpand, 'Menú')}
          hacer={() => abrirSobre(encima ? undefined : actual)}
        />
      )}
      <div data-recorrido="buscar">
        <Linea {...linea(IconSearch, 'Buscar', 'Ctrl+K')} hacer={() => abrir('buscar')} />
      </div>

      <div className={clases.pantallas} data-recorrido="menu">
        <div className={clases.deTodosLosDias}>{lineas('principal')}</div>
        <div className={clases.resto}>
          {(['gestion', 'sistema'] as const).map(
            (grupo) =>
              pantallas.some((p) => p.grupo === grupo) && (
                <Fragment key={grupo}>
                  <div className={clases.grupo}>{!angosto && GRUPOS[grupo]}</div>
                  {lineas(grupo)}
                </Fragment>
              ),
          )}
          {usuario.vista === 'simple' && (
            <Linea {...linea(IconListDetails, 'Ver todo')} hacer={() => cambiarVista('completa')} />
          )}
          <IconChevronDown className={clases.hayMas} size="1.125rem" aria-hidden />
        </div>
      </div>

      <div className={clases.pie}>
        {caja && <Linea {...linea(IconCashRegister, caja)} hacer={() => detalleAbierto.poner(true)} />}
        {hayVersionNueva && (
          <Linea {...linea(IconDownload, 'Hay una versión nueva')} hacer={() => abrir('ayuda')} />
        )}
        {hayNovedades && (
          <div className={clases.novedades}>
            <Linea {...linea(IconSpeakerphone, 'Mirá las novedades')} hacer={() => abrir('novedades')} />
          </div>
        )}
        <div data-recorrido="ayuda">
          <Linea {...linea(IconHelp, 'Pedir ayuda')} hacer={() => abrir('ayuda')} />
        </div>
        <Menu position="right-end" width="17rem">
          <Menu.Target>
            <UnstyledButton className={clases.linea} data-recorrido="persona" data-persona>
              <Iniciales nombre={usuario.nombre} />
              <Rotulo angosto={angosto}>{usuario.nombre}</Rotulo>
            </UnstyledButton>
          </Menu.Target>
          <Menu.Dropdown>
            <Opcion icono={IconLock} tecla="Ctrl+L" hacer={() => irse(salir)}>
              Cambiar de persona
            </Opcion>
            <Menu.Divider />
            <Opcion icono={IconAdjustments} hacer={() => abrir('ajustes')}>
              Mi menú, colores y letra
            </Opcion>
            {!sinLugar && (
              <Opcion
                icono={angosto ? IconLayoutSidebarLeftExpand : IconLayoutSidebarLeftCollapse}
                hacer={() => cambiarMenu({ angosto: !angosto })}
              >
                {angosto ? 'Ensanchar el menú' : 'Achicar el menú'}
              </Opcion>
            )}
            <Opcion icono={IconPassword} hacer={() => abrir('pin')}>
              Cambiar mi PIN
            </Opcion>
            {tiene('panel_celular') && puede('celular') && (
              <Opcion icono={IconDeviceMobile} hacer={() => abrir('mirar')}>
                Ver desde el celular
              </Opcion>
            )}
            {misCelulares().length > 0 && (
              <Opcion icono={IconLink} hacer={() => abrir('celular')}>
                Vincular mi celular
              </Opcion>
            )}
            <Opcion icono={IconBulb} hacer={() => abrir('sugerencias')}>
              Sugerir una mejora
            </Opcion>
          </Menu.Dropdown>
        </Menu>
      </div>
    </nav>
  );
}

/**
 * A string in `hacer` makes the entry a link and a function makes it a button. `alRepetir` has an
 * effect only on links.
 */
interface PropsLinea {
  icono: Icon;
  titulo: string;
  tecla: string | undefined;
  angosto: boolean;
  /** An address, or what to do. */
  hacer: string | (() => void);
  /** Only that of the open screen has it. */
  alRepetir?(): void;
}

/**
 * Used as a ref, so React calls it with the element when it appears and with null when it goes. It
 * lives outside the component to keep the same identity: a new function at each draw would be
 * called again each time and pull the menu back while someone scrolls it. `nearest` moves nothing
 * if the entry is already in sight.
 */
function traerALaVista(linea: HTMLElement | null): void {
  linea?.scrollIntoView({ block: 'nearest' });
}

function Linea({ icono: Icono, titulo, tecla, angosto, hacer, alRepetir }: PropsLinea) {
  // Shared by the link and the button so that both look and read the same. `aria-keyshortcuts`
  // wants the full name of the key, so `Ctrl+K` is announced as `Control+K` while the screen still
  // shows `Ctrl+K`.
  const comunes = {
    className: clases.linea,
    'aria-keyshortcuts': tecla?.replace('Ctrl', 'Control'),
    children: (
      <>
        <Icono size="1.25rem" stroke={1.75} aria-hidden />
        <Rotulo angosto={angosto}>{titulo}</Rotulo>
        {tecla && !angosto && <Tecla>{tecla}</Tecla>}
      </>
    ),
  };
  // The tooltip stands in for the text and the key that the narrow menu does not show, as in
  // `Buscar (Ctrl+K)`; in the wide menu both are in sight and it is disabled.
  return (
    <Tooltip label={tecla ? `${titulo} (${tecla})` : titulo} position="right" disabled={!angosto}>
      {typeof hacer === 'string' ? (
        <Link
          href={hacer}
          onClick={(evento) => {
            // The link of wouter navigates by itself unless the event is prevented. Stopping it
            // leaves the navigation to the callback, which runs when `irse` calls it; `alRepetir`
            // comes after `navigate`, once the address is set.
            evento.preventDefault();
            irse(() => {
              navigate(hacer);
              alRepetir?.();
            });
          }}
          ref={alRepetir && traerALaVista}
          aria-current={alRepetir && 'page'}
          {...comunes}
        />
      ) : (
        <UnstyledButton onClick={hacer} {...comunes} />
      )}
    </Tooltip>
  );
}

/**
 * In the narrow menu the text is hidden from sight but stays in the page, so a screen reader still
 * finds a name for an entry that is only an icon.
 */
function Rotulo({ angosto, children }: { angosto: boolean; children: ReactNode }) {
  return angosto ? (
    <VisuallyHidden>{children}</VisuallyHidden>
  ) : (
    <span className={clases.rotulo}>{children}</span>
  );
}

/**
 * An option of the person's menu. `tecla` is only drawn beside it: nothing here listens for that
 * key.
 */
function Opcion({
  icono: Icono,
  tecla,
  hacer,
  children,
}: {
  icono: Icon;
  tecla?: string;
  hacer(): void;
  children: string;
}) {
  return (
    <Menu.Item
      leftSection={<Icono size="1.125rem" aria-hidden />}
      rightSection={tecla && <Tecla>{tecla}</Tecla>}
      onClick={hacer}
    >
      {children}
    </Menu.Item>
  );
}
