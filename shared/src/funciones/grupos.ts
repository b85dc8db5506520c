import type { Funcion } from '../funciones.ts';

/** Features any of which brings the same thing. */

/** With any of these, a business keeps a record of its customers. */
export const CON_CLIENTES: readonly Funcion[] = [
  'fiado',
  'cuenta_corriente',
  'presupuestos',
  'senas_apartados',
  'clientes_frecuentes',
];

/** With any of these, customers buy on account. */
export const CON_CUENTA: readonly Funcion[] = ['fiado', 'cuenta_corriente'];

/** With any of these, labels are printed. */
export const CON_ETIQUETAS: readonly Funcion[] = ['etiquetas', 'etiquetas_gondola'];

/** With any of these, vouchers are given and taken. */
export const CON_VALES: readonly Funcion[] = ['vales_regalo', 'cambios_devoluciones'];

/** With any of these, jobs are sold besides goods. */
export const CON_SERVICIOS: readonly Funcion[] = [
  'ordenes_trabajo',
  'turnos_taller',
  'turnos_peluqueria',
  'fila_lavado',
];

/** With any of these, goods are sold by weight or by length. */
export const CON_FRACCIONES: readonly Funcion[] = ['unidades_fraccionadas', 'balanza'];
