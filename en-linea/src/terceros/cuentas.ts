import { randomBytes } from 'node:crypto';
import type { Campos } from '#shared/tablas.ts';
import { TIENDAS } from '#shared/tiendas.ts';
import type { Base } from '../base.ts';
import { esHex, leerOpcion, noExiste, Rechazo } from '../entrada.ts';
import type { Instalacion } from '../identidad.ts';

/** One installation's simulated world, and its accounts in it. */
export interface Simulacion {
  db: Base;
  quien: Instalacion;
  /** The address of its page. Whoever has it plays the other side. */
  tablero: string;
}

export function simulacionDe(db: Base, quien: Instalacion, origen: string): Simulacion {
  let llave = db.fila<{ llave: string }>`SELECT llave FROM sim_tableros WHERE instalacion_id = ${quien}`
    ?.llave;
  if (!llave) {
    llave = randomBytes(16).toString('hex');
    db.ejecutar`INSERT INTO sim_tableros (instalacion_id, llave) VALUES (${quien}, ${llave})`;
  }
  return { db, quien, tablero: `${origen}/simulacion/${llave}` };
}

export function simulacionDeTablero(db: Base, llave: unknown): Simulacion {
  const quien = esHex(llave, 32) && db.cifra`SELECT instalacion_id FROM sim_tableros WHERE llave = ${llave}`;
  if (!quien) throw noExiste('esa simulación');
  return simulacionDe(db, quien, '');
}

const TERCEROS = ['mp', ...TIENDAS] as const;

export type Tercero = (typeof TERCEROS)[number];

export const CUENTA_SIMULADA = 'Cuenta simulada';

export type EstadoDeCuenta = 'pedida' | 'conectada' | 'negada';

export function estadoDeCuenta({ db, quien }: Simulacion, tercero: Tercero): EstadoDeCuenta | undefined {
  return db.fila<{ estado: EstadoDeCuenta }>`
    SELECT estado FROM sim_cuentas WHERE instalacion_id = ${quien} AND tercero = ${tercero}`?.estado;
}

export const estaConectada = (sim: Simulacion, tercero: Tercero) =>
  estadoDeCuenta(sim, tercero) === 'conectada';

/** As with the real ones, nothing is linked until the account's holder agrees at `url`. */
export function pedirConexion(sim: Simulacion, tercero: Tercero) {
  if (!estaConectada(sim, tercero)) anotar(sim, tercero, 'pedida');
  return { url: sim.tablero, prueba: true };
}

export function contestarConexion(sim: Simulacion, datos: Campos): void {
  const tercero = leerOpcion(datos.tercero, 'tercero', TERCEROS);
  const respuesta = leerOpcion(datos.respuesta, 'respuesta', ['autorizar', 'negar']);
  if (estadoDeCuenta(sim, tercero) !== 'pedida')
    throw new Rechazo(409, 'El comercio no está esperando esa conexión.');
  anotar(sim, tercero, respuesta === 'autorizar' ? 'conectada' : 'negada');
}

export function desconectar({ db, quien }: Simulacion, tercero: Tercero): void {
  db.ejecutar`DELETE FROM sim_cuentas WHERE instalacion_id = ${quien} AND tercero = ${tercero}`;
}

function anotar({ db, quien }: Simulacion, tercero: Tercero, estado: EstadoDeCuenta): void {
  db.ejecutar`REPLACE INTO sim_cuentas (instalacion_id, tercero, estado) VALUES (${quien}, ${tercero}, ${estado})`;
}
