/*
 * Holds the table of settings sections, with the wording, icon, component and offering condition
 * of each. The table is built once, when the module loads, so whatever depends on who is signed in
 * is kept as a function of the session and evaluated later by the screen. Order in the table is
 * order on screen: sections follow it within their group, and groups follow their first section.
 * Some components are imported directly and others through diferido, which receives a function
 * that imports the module rather than the module itself.
 */
import {
  type Icon,
  IconBike,
  IconBottle,
  IconBuildingStore,
  IconCar,
  IconCategory,
  IconCreditCard,
  IconDeviceDesktop,
  IconDeviceMobileDollar,
  IconDevicesPc,
  IconFileInvoice,
  IconFileText,
  IconGift,
  IconLifebuoy,
  IconListDetails,
  IconPercentage,
  IconPrinter,
  IconQrcode,
  IconShape,
  IconShieldCheck,
  IconShoppingBag,
  IconSparkles,
  IconToggleRight,
  IconTool,
  IconUsers,
  IconWash,
} from '@tabler/icons-react';
import type { ComponentType } from 'react';
import { Asistente } from '@/archivos/asistente/Seccion.tsx';
import { Categorias } from '@/catalogo/Categorias.tsx';
import { Frecuentes } from '@/clientes/frecuentes/Seccion.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';
import { Agencia, TextosDeLaAgencia } from '@/rodados/Seccion.tsx';
import { PantallaDelCliente } from '@/ventas/pantallaCliente/Seccion.tsx';
import { Recargas } from '@/ventas/recargas/Seccion.tsx';
import { Comercio } from './secciones/Comercio.tsx';
import { Funciones } from './secciones/Funciones.tsx';
import { Listas } from './secciones/Listas.tsx';
import { Medios } from './secciones/Medios.tsx';
import { Precios } from './secciones/Precios.tsx';
import { Rescate } from './secciones/Rescate.tsx';
import { Rubro } from './secciones/Rubro.tsx';

/**
 * The import sits inside an arrow function, so loading this table doesn't request the module; that
 * waits until diferido calls it. These wrappers have to be created at module level, here or in the
 * table: one made during a render would be a new component type each time, and React would unmount
 * the section and lose its state.
 */
const Copias = diferido(() => import('@/copias/Seccion.tsx'));
const Facturacion = diferido(() => import('@/arca/facturas/Seccion.tsx'));
const Envases = diferido(() => import('@/distribucion/envases/Seccion.tsx'));
/**
 * Deferred although it lives beside sections that are imported directly. A static import of the
 * same module from this file would undo the split, since it would then load with the table.
 */
const Ticket = diferido(() => import('./secciones/Ticket.tsx'));

/**
 * One row of the table. When seOfrece is present its answer is final, and conditions may combine
 * several questions: 'taller' needs 'ordenes' to open and, if 'taller_bicis' is on,
 * 'horas_mano_obra' as well. So with 'ordenes' open and 'taller_bicis' on but no
 * 'horas_mano_obra', it stays out of the menu; with 'taller_bicis' off it is listed. Several
 * conditions destructure the session, so its functions must work when called without it as their
 * receiver.
 */
interface Seccion {
  /** Its address is /configuracion/<id>. */
  id: string;
  /** May hold vocabulary placeholders, as may the group. */
  titulo: string;
  /**
   * Sections are grouped by comparing this raw text, before the session words it. The closed union
   * makes a misspelt group a type error; otherwise it would appear as a further heading with a
   * single section under it.
   */
  grupo: 'Tu comercio' | 'Ventas y precios' | '{Productos}';
  icono: Icon;
  /**
   * Rendered with no props, so a section has to fetch its own data and ask for the session itself.
   */
  Contenido: ComponentType;
  /** To everybody who sees the settings, when absent. */
  seOfrece?(sesion: Sesion): boolean;
}

// The service shows the settings of sales only to whoever may sell, and the catalogue's to whoever sees it.
const vende = (sesion: Sesion) => sesion.puede('ventas');
/**
 * Takes the function first and returns the condition, so it can be used directly as seOfrece. For
 * example, vendeCon('recargas_servicios') gives a condition that holds only when the session may
 * sell and also has that function. The parameter's type comes from Sesion, so a name that isn't a
 * function there doesn't compile.
 */
const vendeCon = (funcion: Sesion['funciones'][number]) => (sesion: Sesion) =>
  vende(sesion) && sesion.tiene(funcion);
/**
 * Asks for the permission alone. 'envases' adds its own function on top, while 'listas' and
 * 'categorias' need nothing more.
 */
const veProductos = (sesion: Sesion) => sesion.puede('productos');
/**
 * Ownership is read from the user and is not a permission asked through puede. 'cajas' requires it
 * together with 'varias_cajas'.
 */
const esDueno = (sesion: Sesion) => sesion.usuario.esDueno;

// biome-ignore format: one section to a line
export const SECCIONES: readonly Seccion[] = [
  { id: 'comercio', titulo: 'Datos del comercio', grupo: 'Tu comercio', icono: IconBuildingStore, Contenido: Comercio },
  { id: 'rubro', titulo: 'Tipo de comercio', grupo: 'Tu comercio', icono: IconShape, Contenido: Rubro },
  { id: 'funciones', titulo: 'Funciones', grupo: 'Tu comercio', icono: IconToggleRight, Contenido: Funciones },
  { id: 'copias', titulo: 'Copias de seguridad', grupo: 'Tu comercio', icono: IconShieldCheck, Contenido: Copias, seOfrece: esDueno },
  { id: 'rescate', titulo: 'Código de rescate', grupo: 'Tu comercio', icono: IconLifebuoy, Contenido: Rescate, seOfrece: esDueno },
  { id: 'cajas', titulo: 'Varias cajas', grupo: 'Tu comercio', icono: IconDevicesPc, Contenido: diferido(() => import('@/red/principal/Seccion.tsx')), seOfrece: (s) => esDueno(s) && s.tiene('varias_cajas') },
  { id: 'tiendas', titulo: 'Tiendas online', grupo: 'Tu comercio', icono: IconShoppingBag, Contenido: diferido(() => import('@/enLinea/ventas-online/Seccion.tsx')), seOfrece: ({ tiene }) => tiene('tiendas_online') },
  { id: 'asistente', titulo: 'Asistente Torvelo', grupo: 'Tu comercio', icono: IconSparkles, Contenido: Asistente, seOfrece: esDueno },
  { id: 'medios', titulo: 'Medios de pago', grupo: 'Ventas y precios', icono: IconCreditCard, Contenido: Medios, seOfrece: vende },
  { id: 'mercado-pago', titulo: 'Cobro con Mercado Pago', grupo: 'Ventas y precios', icono: IconQrcode, Contenido: diferido(() => import('@/ventas/mercadoPago/Seccion.tsx')), seOfrece: ({ tiene }) => tiene('mercado_pago') },
  { id: 'ticket', titulo: 'Ticket e impresora', grupo: 'Ventas y precios', icono: IconPrinter, Contenido: Ticket, seOfrece: vende },
  { id: 'facturacion', titulo: 'Factura electrónica', grupo: 'Ventas y precios', icono: IconFileInvoice, Contenido: Facturacion, seOfrece: ({ tiene }) => tiene('factura_electronica') },
  { id: 'frecuentes', titulo: 'Clientes frecuentes', grupo: 'Ventas y precios', icono: IconGift, Contenido: Frecuentes, seOfrece: vendeCon('clientes_frecuentes') },
  { id: 'recargas', titulo: 'Recargas', grupo: 'Ventas y precios', icono: IconDeviceMobileDollar, Contenido: Recargas, seOfrece: vendeCon('recargas_servicios') },
  { id: 'taller', titulo: 'Taller', grupo: 'Ventas y precios', icono: IconTool, Contenido: diferido(() => import('@/oficios/ordenes/Seccion.tsx')), seOfrece: ({ abre, tiene }) => abre('ordenes') && (!tiene('taller_bicis') || tiene('horas_mano_obra')) },
  { id: 'lavadero', titulo: 'Lavadero', grupo: 'Ventas y precios', icono: IconWash, Contenido: diferido(() => import('@/oficios/lavadero/Seccion.tsx')), seOfrece: ({ abre }) => abre('lavadero') },
  { id: 'comisiones', titulo: 'Comisiones', grupo: 'Ventas y precios', icono: IconUsers, Contenido: diferido(() => import('@/oficios/ordenes/Comisiones.tsx')), seOfrece: ({ tiene, puede }) => tiene('horas_mano_obra') && puede('reportes') },
  { id: 'bicicleteria', titulo: 'Bicicletería', grupo: 'Ventas y precios', icono: IconBike, Contenido: diferido(() => import('@/oficios/bicis/Seccion.tsx')), seOfrece: ({ tiene }) => tiene('bicis', 'cuotas_propias') },
  { id: 'agencia', titulo: 'Agencia', grupo: 'Ventas y precios', icono: IconCar, Contenido: Agencia, seOfrece: (s) => s.abre('unidades') },
  { id: 'boleto', titulo: 'Boleto y recibos', grupo: 'Ventas y precios', icono: IconFileText, Contenido: TextosDeLaAgencia, seOfrece: (s) => s.abre('unidades') && s.tiene('operaciones_unidades') },
  { id: 'pantalla-cliente', titulo: 'Pantalla del cliente', grupo: 'Ventas y precios', icono: IconDeviceDesktop, Contenido: PantallaDelCliente },
  { id: 'precios', titulo: 'Precios y ganancia', grupo: 'Ventas y precios', icono: IconPercentage, Contenido: Precios },
  { id: 'listas', titulo: 'Precios por tipo de cliente', grupo: 'Ventas y precios', icono: IconListDetails, Contenido: Listas, seOfrece: veProductos },
  { id: 'envases', titulo: 'Envases', grupo: '{Productos}', icono: IconBottle, Contenido: Envases, seOfrece: (sesion) => veProductos(sesion) && sesion.tiene('envases') },
  { id: 'categorias', titulo: '{categorias}', grupo: '{Productos}', icono: IconCategory, Contenido: Categorias, seOfrece: veProductos },
];
