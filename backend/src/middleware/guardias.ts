import type { Funcion } from '#shared/funciones.ts';
import { alcanza, type Modulo, moduloDeCuenta, type Nivel } from '#shared/permisos.ts';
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
  return (p) => {
    const activas = funcionesActivas(db);
    const modulo = moduloDeCuenta((f) => activas.has(f));
    return requiere(modulo, nivel, que)(p);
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
