import {
  esFuncion,
  FUNCIONES,
  type Funcion,
  quitarApagadas,
  resolverDependencias,
} from '#shared/funciones.ts';
import { RUBROS, RUBROS_SIN_TIENDA_ONLINE, type Rubro } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { type Deshacedor, registrar } from './auditoria.ts';
import { type Campos, campos } from './entrada.ts';
import { ErrorUsuario } from './errores.ts';
import { leerRubro } from './rubro.ts';
import type { Usuario } from './usuarios.ts';

/** What every business gets on top of its type's own features. */
const FUNCIONES_ADICIONALES: readonly Funcion[] = [
  'factura_electronica',
  'mercado_pago',
  'varias_cajas',
  'lectura_facturas',
  'panel_celular',
  'tiendas_online',
];

/** Of that one alone. A change of an earlier version doesn't say which it was, and gives back the whole list. */
export const deshacerFuncionApagada: Deshacedor = (db, { antes, despues }) => {
  const { funcion } = campos(despues);
  const { apagadas } = campos(antes);
  const estaban = Array.isArray(apagadas) ? apagadas : [];
  const vuelven = esFuncion(funcion)
    ? ponerFuncion(funcionesApagadas(db), funcion, !estaban.includes(funcion))
    : estaban;
  cambiarFunciones(db, () => guardarAjuste(db, 'funciones_apagadas', vuelven));
};

const AL_DEJAR = new Map<Funcion, (db: Base) => void>();

/** `controlar` refuses to leave a feature while something of it goes on, which only its screen can end. */
export function controlarAlDejar(funcion: Funcion, controlar: (db: Base) => void): void {
  AL_DEJAR.set(funcion, controlar);
}

/** For every change of what the business has, inside its transaction. */
export function cambiarFunciones(db: Base, cambiar: () => void): void {
  const antes = funcionesActivas(db);
  cambiar();
  const quedan = funcionesActivas(db);
  for (const [funcion, controlar] of AL_DEJAR) {
    if (antes.has(funcion) && !quedan.has(funcion)) controlar(db);
  }
}

export function funcionesActivas(db: Base): ReadonlySet<Funcion> {
  return quitarApagadas(funcionesDelRubro(db), funcionesApagadas(db));
}

/** The features of the business before the owner's switches. */
export function funcionesDelRubro(db: Base): ReadonlySet<Funcion> {
  return funcionesDe(leerRubro(db));
}

export function funcionesDe(rubro: Rubro | undefined): ReadonlySet<Funcion> {
  if (!rubro) return resolverDependencias([]);
  const adicionales = RUBROS_SIN_TIENDA_ONLINE.includes(rubro)
    ? FUNCIONES_ADICIONALES.filter((f) => f !== 'tiendas_online')
    : FUNCIONES_ADICIONALES;
  return resolverDependencias([...RUBROS[rubro].funciones, ...adicionales]);
}

export function funcionesApagadas(db: Base): Funcion[] {
  const guardadas = leerAjuste(db, 'funciones_apagadas');
  return Array.isArray(guardadas) ? guardadas.filter(esFuncion).filter((f) => f !== 'nucleo') : [];
}

export interface FuncionesComercio {
  incluidas: Funcion[];
  apagadas: Funcion[];
  /** Off only because something they need is off. */
  porDependencia: Funcion[];
}

export function funcionesComercio(db: Base): FuncionesComercio {
  const delRubro = funcionesDelRubro(db);
  const apagadas = funcionesApagadas(db).filter((f) => delRubro.has(f));
  const activas = quitarApagadas(delRubro, apagadas);
  const incluidas = Object.values(FUNCIONES)
    .map((f) => f.id)
    .filter((f) => f !== 'nucleo' && delRubro.has(f));
  return {
    incluidas,
    apagadas,
    porDependencia: incluidas.filter((f) => !activas.has(f) && !apagadas.includes(f)),
  };
}

/** `cambio` is {funcion, usar}. */
export function cambiarFuncion(db: Base, cambio: Campos, quien: Usuario): FuncionesComercio {
  if (!quien.esDueno) throw new ErrorUsuario('Esto lo elige el dueño del comercio.', undefined, 403);
  const { funcion } = cambio;
  const usar = cambio.usar === true;
  return transaccion(db, () => {
    const actual = funcionesComercio(db);
    if (!esFuncion(funcion) || !actual.incluidas.includes(funcion)) {
      throw new ErrorUsuario('Esa función no viene con el rubro de tu comercio.');
    }
    if (actual.apagadas.includes(funcion) !== usar) return actual;

    const apagadas = ponerFuncion(actual.apagadas, funcion, usar);
    cambiarFunciones(db, () => guardarAjuste(db, 'funciones_apagadas', apagadas));
    const { nombre } = FUNCIONES[funcion];
    registrar(db, {
      usuarioId: quien.id,
      accion: 'modificar',
      entidad: 'funciones_apagadas',
      descripcion: usar ? `Volvió a usar "${nombre}"` : `Eligió no usar "${nombre}" (no se borró nada)`,
      antes: { apagadas: actual.apagadas },
      despues: { funcion },
    });
    return funcionesComercio(db);
  });
}

/** The list of those switched off, with that one in it or not. */
function ponerFuncion(apagadas: readonly Funcion[], funcion: Funcion, usar: boolean): Funcion[] {
  const otras = apagadas.filter((f) => f !== funcion);
  return usar ? otras : [...otras, funcion];
}
