import {
  alcanza,
  type Modulo,
  moduloDeCuenta,
  type QueSeElige,
  type SegunFunciones,
  tieneFormularioDe,
} from '#shared/permisos.ts';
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

/** One of the modules that this kind of business has for it. */
export const editaSegun =
  (modulos: SegunFunciones): Derecho =>
  ({ permisos }, _cambio, db) => {
    const activas = funcionesActivas(db);
    return modulos((f) => activas.has(f)).some((modulo) => alcanza(permisos[modulo], 'editar'));
  };

/** Whoever handles the customers' debts. */
export const llevaCuentas = editaSegun((activa) => [moduloDeCuenta(activa)]);

/** For what a form adds when it isn't there to be picked. */
export const agrega =
  (que: QueSeElige): Derecho =>
  ({ permisos }) =>
    tieneFormularioDe(que, permisos);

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
