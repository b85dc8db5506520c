/*
 * Gathers the occasional tasks of the catalogue in one menu. The destinations are plain data, each
 * with an address and a test on the session. On rendering, those that pass the test have their
 * titles put into the session's vocabulary and become options that navigate. The export is a
 * download and not a destination, so it is added last and has no test.
 */
import {
  type Icon,
  IconCategory,
  IconCoins,
  IconFileImport,
  IconFileSpreadsheet,
  IconHanger,
  IconListCheck,
  IconListDetails,
  IconTags,
  IconTrash,
} from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { CON_ETIQUETAS } from '#shared/funciones/grupos.ts';
import { articulosTipicos } from '#shared/tipicos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { descargar } from '@/nucleo/api/cliente.ts';
import { MenuDeAcciones } from '@/nucleo/componentes/MenuDeAcciones.tsx';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';

interface Destino {
  /** May hold vocabulary placeholders. */
  titulo: string;
  icono: Icon;
  camino: string;
  /**
   * Asked on each render with the current session; true puts the entry in the menu.
   */
  seOfrece(sesion: Sesion): boolean;
}

/**
 * Also used by the empty product list, so both places offer the typical products under the same
 * condition. The business's `rubro` must have at least one, or the link would lead to nothing to
 * choose.
 */
export const conTipicos = (s: Sesion) =>
  s.puede('productos', 'editar') && articulosTipicos(s.rubro).length > 0;

const DESTINOS: readonly Destino[] = [
  {
    titulo: 'Imprimir etiquetas',
    icono: IconTags,
    camino: '/productos/etiquetas',
    seOfrece: (s) => s.tiene(...CON_ETIQUETAS),
  },
  {
    titulo: 'Lista para el mostrador',
    icono: IconListDetails,
    camino: '/productos/lista-precios',
    seOfrece: (s) => s.tiene('lista_mostrador'),
  },
  {
    titulo: 'Valor del stock',
    icono: IconCoins,
    camino: '/productos/valuacion',
    // The only entry that depends on who the user is, and not on a permission or a function: that
    // screen shows costs and profit.
    seOfrece: (s) => s.usuario.esDueno,
  },
  {
    titulo: 'Curva de talles',
    icono: IconHanger,
    camino: '/productos/curva',
    seOfrece: (s) => s.tiene('curva_talles'),
  },
  {
    titulo: 'Ordenar {categorias}',
    icono: IconCategory,
    camino: '/productos/categorias',
    seOfrece: (s) => s.puede('productos', 'editar'),
  },
  {
    titulo: 'Cargar {productos} típicos',
    icono: IconListCheck,
    camino: '/productos/tipicos',
    seOfrece: conTipicos,
  },
  { titulo: '{Productos} borrados', icono: IconTrash, camino: '/productos/borrados', seOfrece: () => true },
  {
    titulo: 'Importar desde Excel',
    icono: IconFileImport,
    camino: '/productos/importar',
    seOfrece: (s) => s.puede('productos', 'editar'),
  },
];

/** What is done with the catalogue now and then. */
export function MenuMas() {
  const sesion = useSesion();
  const [, ir] = useLocation();
  // Its busy state is given to the menu as a whole and not to the option that started it.
  const exportar = useAccion(() => descargar('/productos/exportar'));
  return (
    <MenuDeAcciones
      titulo="Más"
      ocupado={exportar.ocupada}
      opciones={[
        ...DESTINOS.filter((destino) => destino.seOfrece(sesion)).map(({ titulo, icono, camino }) => ({
          texto: sesion.decir(titulo),
          icono,
          hacer: () => ir(camino),
        })),
        { texto: 'Exportar todo a una planilla', icono: IconFileSpreadsheet, hacer: exportar.hacer },
      ]}
    />
  );
}
