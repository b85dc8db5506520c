import type { Permisos } from '#shared/permisos.ts';
import { PERMISOS_EMPLEADO } from '#shared/permisos.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import type { Medio } from '#shared/ventas.ts';
import type { Estante } from './lista.ts';

/** What a business type needs to come to life. */
export interface Negocio {
  comercio: string;
  domicilio: string;
  dueno: string;
  empleados: readonly Empleado[];
  /** The names of its connected registers. */
  cajas?: readonly string[];
  /** "8:30-12:30 16:30-20:30". On a day without hours it stays closed. */
  horario: { readonly semana: string; readonly sabado?: string; readonly domingo?: string };
  /** The hours at which most people come. */
  picos: readonly number[];
  ventasPorDia: number;
  /** How many lines a sale has, on average. */
  renglones: number;
  /** The lines that go out in a day as orders, beside those of the counter. */
  renglonesPedidos?: number;
  /** How people pay; `cuenta` is on credit. */
  pagan: Readonly<Partial<Record<Medio | 'cuenta', number>>>;
  clientes: number;
  /** Whether its customers are shops and firms and not people. */
  aComercios?: boolean;
  /** How its prices are rounded when they go up; to $ 50 when it doesn't say. */
  redondeo?: Redondeo;
  estantes: readonly Estante[];
}

export interface Empleado {
  nombre: string;
  permisos: Permisos;
}

const ENCARGADO: Permisos = {
  ...PERMISOS_EMPLEADO,
  productos: 'editar',
  proveedores: 'editar',
  presupuestos: 'editar',
  cuenta_corriente: 'editar',
  reportes: 'ver',
  gastos: 'ver',
};

const PRINCIPIANTE: Permisos = { inicio: 'ver', ventas: 'ver', caja: 'ver', productos: 'ver' };

/** Runs the shop when the owner is out. */
export const encargado = (nombre: string): Empleado => ({ nombre, permisos: ENCARGADO });
export const vendedor = (nombre: string): Empleado => ({ nombre, permisos: PERMISOS_EMPLEADO });
/** Sells, and asks somebody for everything else. */
export const principiante = (nombre: string): Empleado => ({ nombre, permisos: PRINCIPIANTE });

export const conPermisos = ({ nombre, permisos }: Empleado, otros: Permisos): Empleado => ({
  nombre,
  permisos: { ...permisos, ...otros },
});
