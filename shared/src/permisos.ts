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
  { id: 'caja', nombre: 'Caja', ayuda: 'Abrir y cerrar la caja, registrar ingresos y retiros.' },
  {
    id: 'productos',
    nombre: '{Productos}',
    ayuda: 'Ver la lista. Con "editar" puede cargar, cambiar precios y ajustar stock.',
  },
  { id: 'clientes', nombre: 'Clientes', ayuda: 'Ver y cargar clientes.' },
  { id: 'proveedores', nombre: 'Proveedores', ayuda: 'Ver y cargar proveedores.' },
  {
    id: 'gastos',
    nombre: 'Gastos',
    ayuda: 'Ver los gastos del negocio (alquiler, luz, fletes). Con "editar" también puede cargarlos.',
  },
  { id: 'reportes', nombre: 'Reportes', ayuda: 'Ver cuánto se vendió y ganó.' },
  { id: 'usuarios', nombre: 'Usuarios', ayuda: 'Dar de alta empleados y cambiar sus permisos.' },
  {
    id: 'configuracion',
    nombre: 'Configuración',
    ayuda: 'Cambiar datos del comercio, impresoras y conexiones.',
  },
  { id: 'actividad', nombre: 'Actividad', ayuda: 'Ver quién hizo cada cambio y deshacerlo.' },
] as const;

export type Modulo = (typeof MODULOS_NUCLEO)[number]['id'] | ModuloDeFuncion;

/** What a person may do. A module that is absent counts as `nada`. */
export type Permisos = { readonly [M in Modulo]?: Exclude<Nivel, 'nada'> };

/** Whose permission opens a customer's record and account: each kind of business has its own module for that. */
export function moduloDeCuenta(activa: (funcion: Funcion) => boolean) {
  return (['fiado', 'cuenta_corriente'] as const).find((funcion) => activa(funcion)) ?? 'clientes';
}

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

/** Whether somebody sees and unlinks other people's phones too. */
export function veTodos({ esDueno, permisos }: { esDueno: boolean; permisos: Permisos }): boolean {
  return esDueno || alcanza(permisos.usuarios, 'editar');
}
