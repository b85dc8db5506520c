import { alcanza, type Modulo, moduloDeCuenta } from '#shared/permisos.ts';
import type { Derecho } from './auditoria.ts';
import { funcionesActivas } from './funciones.ts';

/** What a change asks of whoever makes it, in the words of the tables that say who may undo it. */

export const ve =
  (modulo: Modulo): Derecho =>
  ({ permisos }) =>
    alcanza(permisos[modulo], 'ver');

export const edita =
  (modulo: Modulo): Derecho =>
  ({ permisos }) =>
    alcanza(permisos[modulo], 'editar');

export const soloElDueno: Derecho = ({ esDueno }) => esDueno;

/** Whoever handles the customers' debts. */
export const llevaCuentas: Derecho = (quien, cambio, db) => {
  const activas = funcionesActivas(db);
  return edita(moduloDeCuenta((f) => activas.has(f)))(quien, cambio, db);
};

export const ambos =
  (uno: Derecho, otro: Derecho): Derecho =>
  (...caso) =>
    uno(...caso) && otro(...caso);

export const alguno =
  (...derechos: readonly Derecho[]): Derecho =>
  (...caso) =>
    derechos.some((derecho) => derecho(...caso));

/** For what more people may add than change. */
export const alCrear =
  (crear: Derecho, cambiar: Derecho): Derecho =>
  (quien, cambio, db) =>
    (cambio.accion === 'crear' ? crear : cambiar)(quien, cambio, db);
