import type { Funcion, ModuloDeFuncion } from './funciones.ts';
import type { Rubro } from './rubros.ts';
import { esClaveDe } from './tablas.ts';

export const NIVELES = { nada: 0, ver: 1, editar: 2 } as const;
export type Nivel = keyof typeof NIVELES;

/** Whether the level a person has (none counts as `nada`) is enough. A level that doesn't exist never is. */
export function alcanza(tiene: string | null | undefined, necesita: Nivel): boolean {
  const nivel = tiene ?? 'nada';
  return esClaveDe(NIVELES, nivel) && esClaveDe(NIVELES, necesita) && NIVELES[nivel] >= NIVELES[necesita];
}

export interface FichaModulo {
  readonly id: Modulo;
  /** May hold vocabulary placeholders. */
  readonly nombre: string;
  readonly ayuda: string;
}

/** The modules of every business; the features bring the others. */
export const MODULOS_NUCLEO = [
  { id: 'inicio', nombre: 'Inicio', ayuda: 'Ver el resumen del día.' },
  {
    id: 'ventas',
    nombre: 'Vender',
    ayuda: 'Cobrar ventas. Con "editar" también puede hacer descuentos y anular.',
  },
  {
    id: 'caja',
    nombre: 'Caja',
    ayuda: 'Ver la caja. Con "editar" puede abrirla, cerrarla y registrar ingresos y retiros.',
  },
  {
    id: 'productos',
    nombre: '{Productos}',
    ayuda: 'Ver la lista. Con "editar" puede cargar, cambiar precios y ajustar stock.',
  },
  {
    id: 'clientes',
    nombre: 'Clientes',
    ayuda: 'Ver los clientes. Con "editar" puede cargarlos y cambiarlos.',
  },
  {
    id: 'proveedores',
    nombre: 'Proveedores',
    ayuda: 'Ver los proveedores y las compras. Con "editar" puede cargarlos y anotar lo que se les paga.',
  },
  {
    id: 'gastos',
    nombre: 'Gastos',
    ayuda: 'Ver los gastos del negocio (alquiler, luz, fletes). Con "editar" también puede cargarlos.',
  },
  { id: 'reportes', nombre: 'Reportes', ayuda: 'Ver cuánto se vendió y ganó.' },
  {
    id: 'usuarios',
    nombre: 'Usuarios',
    ayuda: 'Ver quiénes trabajan. Con "editar" puede dar de alta empleados y cambiar sus permisos.',
  },
  {
    id: 'configuracion',
    nombre: 'Configuración',
    ayuda: 'Ver la configuración. Con "editar" puede cambiar datos del comercio, impresoras y conexiones.',
  },
  {
    id: 'actividad',
    nombre: 'Actividad',
    ayuda: 'Ver quién hizo cada cambio. Con "editar" puede deshacerlo.',
  },
] as const;

export type Modulo = (typeof MODULOS_NUCLEO)[number]['id'] | ModuloDeFuncion;

/** What a person may do. A module that is absent counts as `nada`. */
export type Permisos = { readonly [M in Modulo]?: Exclude<Nivel, 'nada'> };

type Activa = (funcion: Funcion) => boolean;

interface Quien {
  readonly esDueno: boolean;
  readonly permisos: Permisos;
}

/** Whose permission opens a customer's record and account: each kind of business has its own module for that. */
export function moduloDeCuenta(activa: Activa) {
  return (['fiado', 'cuenta_corriente'] as const).find((funcion) => activa(funcion)) ?? 'clientes';
}

interface Elegible {
  /** Whoever sees one of these modules reads the whole list. */
  readonly lista: readonly Modulo[];
  /** Whose forms pick from it, and add what isn't there yet. */
  readonly formularios: readonly Modulo[];
}

/** What the forms pick from. The right to a form is also the right to look up what it needs. */
// biome-ignore format: the modules of one thing on one line
const ELEGIBLES = {
  productos: {
    lista: ['productos'],
    formularios: ['ventas', 'ordenes', 'pedidos', 'presupuestos', 'encargos', 'a_prueba', 'temporadas', 'proveedores', 'listas_proveedor', 'ventas_online'],
  },
  clientes: {
    lista: ['clientes', 'fiado', 'cuenta_corriente', 'ventas'],
    formularios: ['clientes', 'fiado', 'cuenta_corriente', 'ventas', 'ordenes', 'turnos', 'pedidos', 'presupuestos', 'encargos', 'a_prueba', 'unidades', 'operaciones', 'interesados'],
  },
  vehiculos: { lista: ['clientes'], formularios: ['clientes', 'ordenes', 'turnos'] },
  unidades: { lista: ['unidades'], formularios: ['operaciones'] },
  pedidos: { lista: ['pedidos'], formularios: ['reparto'] },
  proveedores: { lista: ['productos', 'proveedores'], formularios: ['cheques', 'encargos', 'unidades'] },
} satisfies Record<string, Elegible>;

export type QueSeElige = keyof typeof ELEGIBLES;

/** Whether somebody may read all there is of it, and not only what they look up. */
export function veLaLista(que: QueSeElige, permisos: Permisos): boolean {
  return ELEGIBLES[que].lista.some((modulo) => alcanza(permisos[modulo], 'ver'));
}

/** Whether a form that this person may fill in picks from it. */
export function tieneFormularioDe(que: QueSeElige, permisos: Permisos): boolean {
  // Selling is the one form that `ver` opens.
  return ELEGIBLES[que].formularios.some((modulo) =>
    alcanza(permisos[modulo], modulo === 'ventas' ? 'ver' : 'editar'),
  );
}

export const puedeElegir = (que: QueSeElige, permisos: Permisos) =>
  veLaLista(que, permisos) || tieneFormularioDe(que, permisos);

/** Modules that depend on what the business has. One of them is enough. */
export type SegunFunciones = (activa: Activa) => readonly Modulo[];

/** Who opens a customer's record: whoever handles the customers, or what they owe. */
export const modulosDeFicha: SegunFunciones = (activa) => ['clientes', moduloDeCuenta(activa)];

/** Who takes what a customer pays of their account. */
export const modulosDeCobro: SegunFunciones = (activa) => ['caja', moduloDeCuenta(activa)];

/** Whose screens and papers at a dealership go by the dollar of the day. */
export const CON_COTIZACION: readonly Modulo[] = ['unidades', 'operaciones', 'cobranza'];

/** What employees get on a module when the business starts to have it. The rest is for the owner to grant. */
export const PERMISOS_EMPLEADO: Permisos = {
  inicio: 'ver',
  ventas: 'editar',
  caja: 'editar',
  productos: 'ver',
  clientes: 'editar',
  a_prueba: 'editar',
  encargos: 'editar',
  fiado: 'editar',
  // It sells on account; who goes past a limit is for the owner to say.
  cuenta_corriente: 'ver',
  turnos: 'editar',
  unidades: 'ver',
  operaciones: 'ver',
  ordenes: 'editar',
};

interface PermisosSumados {
  /** Settings key that remembers that this grant was considered. */
  readonly ajuste: string;
  readonly rubro: Rubro;
  readonly modulos: readonly Modulo[];
}

/** Modules that a later version added to a business type: existing employees get them once, at the first start. */
export const SUMADOS: readonly PermisosSumados[] = [
  { ajuste: 'permisos_sumados_e47', rubro: 'general', modulos: ['clientes', 'fiado'] },
];

/** Whether somebody counts the drawer without knowing what should be in it. */
export const cuentaACiegas = ({ esDueno }: Pick<Quien, 'esDueno'>, activa: Activa) =>
  !esDueno && activa('cierre_ciego');

/** Whether somebody is told by how much a drawer was out, and the amounts from which it could be worked out. */
export const veDiferencias = (quien: Quien, activa: Activa) =>
  !cuentaACiegas(quien, activa) || alcanza(quien.permisos.reportes, 'ver');

/** Whether somebody sees and unlinks other people's phones too. */
export function veTodos({ esDueno, permisos }: Quien): boolean {
  return esDueno || alcanza(permisos.usuarios, 'editar');
}
