/** What the shop keeps of Mercado Pago. The account and the mode are the whole shop's; a Point is one till's. */
import { type EstadoMp, MODOS_MP, type ModoMp, type TerminalMp } from '#shared/mercadoPago.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, sql } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Campos, campos, textoONulo } from '../../nucleo/entrada.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { puestoActual } from '../../nucleo/peticion.ts';

export type Conexion = Pick<EstadoMp, 'habilitado' | 'conectado' | 'cuenta' | 'prueba'>;

interface Ajuste {
  modo: ModoMp;
  /** These two by `claveCaja`. */
  points: Campos;
  tarjetas: Campos;
  /** What the service said last. */
  ultimo: Conexion | null;
}

export function leerMp(db: Base): Ajuste {
  const { modo, points, tarjetas, ultimo } = campos(leerAjuste(db, 'mercado_pago'));
  return {
    modo: leerModo(modo) ?? 'pantalla',
    points: campos(points),
    tarjetas: campos(tarjetas),
    ultimo: leerConexion(campos(ultimo)) ?? null,
  };
}

/** Over what is stored at this moment, so that two tills never undo each other. */
export function cambiarMp(db: Base, cambios: (actual: Ajuste) => Partial<Ajuste>): void {
  const actual = leerMp(db);
  guardarAjuste(db, 'mercado_pago', { ...actual, ...cambios(actual) });
}

/** The settings as this till has them. */
export function deEstaCaja({ modo, points, tarjetas }: Ajuste) {
  const point = leerTerminal(campos(points[claveCaja()])) ?? null;
  return { modo, point, tarjetasConPoint: point !== null && tarjetas[claveCaja()] !== false };
}

export type ConfigCobroMp = ReturnType<typeof configCobroMp>;

/** What the till needs in order to charge. It never waits for the service. */
export function configCobroMp(db: Base) {
  const ajuste = leerMp(db);
  const { modo, point, tarjetasConPoint } = deEstaCaja(ajuste);
  const conectado = funcionesActivas(db).has('mercado_pago') && ajuste.ultimo?.conectado === true;
  return {
    conectado,
    modo,
    point: conectado && point !== null,
    tarjetasConPoint: conectado && tarjetasConPoint,
    prueba: ajuste.ultimo?.prueba === true,
  };
}

export const numeroCaja = () => puestoActual() ?? 0;

export const claveCaja = () => String(numeroCaja());

export function nombreCaja(db: Base): string {
  const puesto = puestoActual();
  if (puesto === null) return 'Caja principal';
  return dato<string>(db, sql`SELECT nombre FROM puestos WHERE id = ${puesto}`) ?? `Caja ${puesto + 1}`;
}

export const leerModo = (valor: unknown) => MODOS_MP.find((modo) => modo === valor);

export function leerConexion({ habilitado, conectado, cuenta, prueba }: Campos): Conexion | undefined {
  if (typeof habilitado !== 'boolean' || typeof conectado !== 'boolean') return undefined;
  return { habilitado, conectado, cuenta: textoONulo(cuenta), prueba: Boolean(prueba) };
}

export function leerTerminal({ id, nombre }: Campos): TerminalMp | undefined {
  return typeof id === 'string' && id !== '' ? { id, nombre: textoONulo(nombre) ?? id } : undefined;
}
