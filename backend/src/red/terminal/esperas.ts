/**
 * The sales that this register put on hold: they are here with and without connection, and the main PC hears what became
 * of each. Of those of another PC only the main PC knows whether they still wait.
 */

import { haceDias } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, fila, filas, insertar, lista, sql, transaccion } from '../../db/sql.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { idDe } from '../../lib/nucleo/entrada.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import type { EsperaParaGuardar, VentaEnEspera } from '../../lib/ventas/mostrador.ts';
import type { RespuestaDeLaPrincipal } from '../cifrado.ts';
import type { EsperaDeCaja } from '../protocolo.ts';
import { datosDe, motivoDe, salioBien } from './linea.ts';

/**
 * Another PC's has no `id_local`: it is noted while the main PC may not know that it was taken back here. `avisada` is when
 * it heard so, of one that was taken back without it.
 */
export const TABLA_ESPERAS = `
  CREATE TABLE IF NOT EXISTS esperas (
    numero INTEGER PRIMARY KEY,
    id_local TEXT,
    id INTEGER,
    nombre TEXT NOT NULL,
    datos TEXT NOT NULL,
    creado TEXT NOT NULL,
    usuario_id INTEGER,
    retomada INTEGER NOT NULL DEFAULT 0,
    avisada TEXT)`;

/** What a screen calls it: the main PC's id, and until there is one a number that can't be another's. */
const ID = sql`COALESCE(id, -numero)`;
const esLa = (id: number) => sql`(id = ${id} OR numero = ${-id})`;

/** `id` is the main PC's, if it has the sale. Gives what the screens are to call it. */
export function anotarEspera(cola: Base, idLocal: string, espera: EsperaParaGuardar, id?: number): number {
  const { nombre, datos, creado, usuarioId } = espera;
  const numero = insertar(cola, 'esperas', {
    ...{ id_local: idLocal, id: id ?? null, nombre, datos, creado },
    usuario_id: usuarioId,
  });
  return id ?? -numero;
}

export function listarEsperas(cola: Base): VentaEnEspera[] {
  return filas<VentaEnEspera & { datos: string }>(
    cola,
    sql`SELECT ${ID} AS id, nombre, creado, datos FROM esperas WHERE retomada = 0 ORDER BY creado, numero`,
  ).map((espera) => ({ ...espera, datos: leerJson(espera.datos) }));
}

/** Nothing if it isn't one of this register's that waits. */
export function retomarEspera(cola: Base, id: number): { datos: unknown } | undefined {
  const espera = fila<{ datos: string }>(
    cola,
    sql`UPDATE esperas SET retomada = 1 WHERE ${esLa(id)} AND retomada = 0 RETURNING datos`,
  );
  return espera && { datos: leerJson(espera.datos) };
}

/** Another PC's, which the main PC may have let go of unheard: the screen goes on with it as it was listed. */
export function anotarRetomada(cola: Base, id: number): void {
  if (retomarEspera(cola, id) || !(id > 0)) return;
  insertar(cola, 'esperas', { id, nombre: '', datos: '', creado: new Date().toISOString(), retomada: 1 });
}

/** The main PC's id of one that a screen may know from before there was one. Null while the main PC doesn't take it. */
export function idEnLaPrincipal(cola: Base, id: number): number | null {
  const suyo = dato<number | null>(cola, sql`SELECT id FROM esperas WHERE ${esLa(id)}`);
  return suyo === undefined ? id : suyo;
}

/** The main PC's list, with what it couldn't be told. */
export function completarEsperas(cola: Base, lista: VentaEnEspera[]): VentaEnEspera[] {
  const retomadas = columna<number>(
    cola,
    sql`SELECT id FROM esperas WHERE id > 0 AND retomada = 1 AND avisada IS NULL`,
  );
  const propias = listarEsperas(cola).filter(({ id }) => id < 0);
  return [...lista.filter(({ id }) => !retomadas.includes(id)), ...propias];
}

export function quitarEspera(cola: Base, id: number): void {
  ejecutar(cola, sql`DELETE FROM esperas WHERE ${esLa(id)}`);
}

/** What the main PC has heard is kept for as long as a restore may take it away from there again. */
export const DIAS_GUARDADA = 30;

interface PorMandar extends EsperaParaGuardar {
  numero: number;
  idLocal: string | null;
  id: number | null;
  retomada: number;
}

/** Whatever the main PC doesn't know yet. Sent twice it does no harm. */
export async function mandarEsperas(
  cola: Base,
  mandar: (espera: EsperaDeCaja) => Promise<RespuestaDeLaPrincipal>,
): Promise<void> {
  const porMandar = filas<PorMandar>(
    cola,
    sql`SELECT numero, id_local AS idLocal, id, nombre, datos, creado, usuario_id AS usuarioId, retomada
        FROM esperas WHERE avisada IS NULL AND (id IS NULL OR retomada = 1) ORDER BY numero`,
  );
  for (const { numero, datos, retomada, ...espera } of porMandar) {
    const respuesta = await mandar({ ...espera, datos: leerJson(datos), retomada: retomada === 1 });
    if (!salioBien(respuesta)) {
      registro.aviso(`La PC principal no tomó una venta en espera: ${motivoDe(respuesta)}`);
      continue;
    }
    const { id, sigue } = datosDe(respuesta);
    const esta = sql`numero = ${numero}`;
    if (sigue === true) ejecutar(cola, sql`UPDATE esperas SET id = ${idDe(id)} WHERE ${esta}`);
    else if (retomada === 0) ejecutar(cola, sql`DELETE FROM esperas WHERE ${esta}`);
    else ejecutar(cola, sql`UPDATE esperas SET avisada = ${new Date().toISOString()} WHERE ${esta}`);
  }
  if (porMandar.length > 0) {
    ejecutar(cola, sql`DELETE FROM esperas WHERE avisada < ${haceDias(DIAS_GUARDADA)}`);
  }
}

/** Those that the main PC has, to be compared with what it then says. */
export const esperasConocidas = (cola: Base): number[] =>
  columna(cola, sql`SELECT id FROM esperas WHERE id IS NOT NULL AND retomada = 0`);

/** Another PC took the others back. */
export function quedanEnEspera(cola: Base, conocidas: readonly number[], siguen: unknown): void {
  if (!Array.isArray(siguen)) return;
  const retomadas = conocidas.filter((id) => !siguen.includes(id));
  if (retomadas.length > 0) ejecutar(cola, sql`DELETE FROM esperas WHERE id IN (${lista(retomadas)})`);
}

/** The main PC has other data: its ids mean nothing any more, and what it heard it may have forgotten. */
export function olvidarLosIds(cola: Base): void {
  transaccion(cola, () => {
    ejecutar(cola, sql`DELETE FROM esperas WHERE id_local IS NULL`);
    ejecutar(cola, sql`UPDATE esperas SET id = NULL, avisada = NULL`);
  });
}
