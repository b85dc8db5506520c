import { texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import {
  alcanza,
  type Modulo,
  moduloDeCuenta,
  type Nivel,
  type QueSeElige,
  type SegunFunciones,
  tieneFormularioDe,
  veLaLista,
} from '#shared/permisos.ts';
import type { Base } from '../db/conexion.ts';
import { ErrorUsuario, noAutorizado, sinPermiso } from '../lib/nucleo/errores.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import type { Sesiones } from '../lib/nucleo/sesiones.ts';
import { obtenerUsuario, type Usuario } from '../lib/nucleo/usuarios.ts';
import type { Guardia, Peticion } from '../rutas/router.ts';

/** Turns the request's token into the person whom `usuarioDe` gives. */
export function autenticar(db: Base, sesiones: Sesiones): Guardia {
  return (p) => {
    const token = tokenDe(p);
    const id = token && sesiones.validar(token);
    const usuario = id ? obtenerUsuario(db, id) : undefined;
    if (!token || !usuario) throw noAutorizado();
    p.sesion = { usuario, token };
  };
}

/** Empty when the request has none. */
export function tokenDe(p: Peticion): string {
  return /^Bearer (.+)$/.exec(p.get('authorization') ?? '')?.[1] ?? '';
}

export function usuarioDe(p: Peticion): Usuario {
  if (!p.sesion) throw noAutorizado();
  return p.sesion.usuario;
}

/** `que` completes the refusal: "No tenés permiso para ...". */
export function requiere(modulo: Modulo, nivel: Nivel, que: string): Guardia {
  return (p) => {
    if (!alcanza(usuarioDe(p).permisos[modulo], nivel)) throw sinPermiso(que);
  };
}

/** For what several modules have part in: the level on one of them is enough. */
export function requiereAlguno(modulos: readonly Modulo[], nivel: Nivel, que: string): Guardia {
  return (p) => {
    const { permisos } = usuarioDe(p);
    if (!modulos.some((modulo) => alcanza(permisos[modulo], nivel))) throw sinPermiso(que);
  };
}

/**
 * For what the forms pick from. Whoever may see the list reads all of it; whoever only fills in such a form, what they
 * look up: by its id, or by what `busca` finds in the request.
 */
export function elige(
  que: QueSeElige,
  palabras: string,
  busca: (p: Peticion) => boolean = conTexto,
): Guardia {
  return (p) => {
    const { permisos } = usuarioDe(p);
    if (veLaLista(que, permisos)) return;
    if (!tieneFormularioDe(que, permisos) || !(p.params.id || busca(p))) throw sinPermiso(palabras);
  };
}

const conTexto = ({ query }: Peticion) => texto(query.q).trim() !== '';

/** For what a form adds when it isn't there to be picked. */
export function agrega(que: QueSeElige, palabras: string): Guardia {
  return (p) => {
    if (!tieneFormularioDe(que, usuarioDe(p).permisos)) throw sinPermiso(palabras);
  };
}

export function requiereDueno(mensaje: string): Guardia {
  return (p) => {
    if (!usuarioDe(p).esDueno) throw new ErrorUsuario(mensaje, undefined, 403);
  };
}

/** For what several features share: one of them is enough. */
export function algunaFuncion(db: Base, ...funciones: readonly Funcion[]): Guardia {
  return () => {
    const activas = funcionesActivas(db);
    if (!funciones.some((f) => activas.has(f))) {
      throw new ErrorUsuario('Esa pantalla no está disponible.', undefined, 404);
    }
  };
}

export function requiereFuncion(db: Base, funcion: Funcion): Guardia {
  return algunaFuncion(db, funcion);
}

/** Whoever handles the customers' debts. */
export function permisoCuenta(db: Base, nivel: Nivel, que: string): Guardia {
  return permisoSegun(db, (activa) => [moduloDeCuenta(activa)], nivel, que);
}

/** For what other modules open in each kind of business. */
export function permisoSegun(db: Base, modulos: SegunFunciones, nivel: Nivel, que: string): Guardia {
  return (p) => {
    const activas = funcionesActivas(db);
    requiereAlguno(
      modulos((f) => activas.has(f)),
      nivel,
      que,
    )(p);
  };
}

/** A page of another site may reach this port; it can't make the browser name the loopback host. */
export function soloEquipoLocal(): Guardia {
  return (p) => {
    const host = (p.headers.host ?? '').replace(/:\d+$/, '');
    if (host !== '127.0.0.1' && host !== 'localhost') {
      throw new ErrorUsuario('Acceso no permitido.', undefined, 403);
    }
  };
}
