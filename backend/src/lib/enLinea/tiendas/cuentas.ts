/** The shop's accounts in the stores, and how everything stands. */
import { setTimeout } from 'node:timers/promises';
import { NOMBRE_TIENDA, porTienda, TIENDAS, type Tienda } from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, filas, sql, transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { conEnlace, FalloDeTercero, sinLeer } from '../terceros.ts';
import { comoEstado, guardarAjustes, leerAjustes, tiendasConectadas } from './ajustes.ts';
import { leerTienda, pedir } from './cliente.ts';
import { contarPublicaciones, SIN_VINCULAR, VINCULADA } from './publicaciones.ts';
import { ABIERTA, contarVentasOnline } from './ventas.ts';

export type EstadoTiendas = Awaited<ReturnType<typeof estadoTiendas>>;

/** Those whose last question to the service got no answer. */
const sinRespuesta = new WeakSet<Base>();

const PACIENCIA_MS = 700;

/**
 * Never refuses: without an answer it gives what the service said last. `sinEsperar` is for a screen that keeps
 * asking: it gets that at once from a slow service too, and the late answer the next time.
 */
export async function estadoTiendas(db: Base, sinEsperar = false) {
  await (sinEsperar
    ? Promise.race([refrescarDeAUna(db), setTimeout(PACIENCIA_MS, null, { ref: false })])
    : refrescarEstado(db));
  const { config, ultimo, ultimaSincronizacion, ultimaLectura } = leerAjustes(db);
  return {
    config,
    vinculados: porTienda((tienda) => contarPublicaciones(db, sql`tienda = ${tienda} AND ${VINCULADA}`)),
    ultimaSincronizacion,
    ultimaLectura,
    problemas: filas<{ tienda: Tienda; texto: string }>(
      db,
      sql`SELECT tienda, nombre || ': ' || error AS texto FROM tienda_publicaciones
          WHERE ${VINCULADA} AND error IS NOT NULL ORDER BY error_fecha DESC LIMIT 20`,
    ),
    ventasEsperando: contarVentasOnline(db, ABIERTA),
    paraVincular: contarPublicaciones(db, SIN_VINCULAR),
    servidor: ultimo,
    sinConexion: sinRespuesta.has(db),
  };
}

export async function refrescarEstado(db: Base): Promise<void> {
  try {
    const ultimo = await pedir(db, '/estado', { segundos: 20, leer: leerEstado });
    if (JSON.stringify(ultimo) !== JSON.stringify(leerAjustes(db).ultimo)) guardarAjustes(db, { ultimo });
    sinRespuesta.delete(db);
  } catch (error) {
    if (!(error instanceof FalloDeTercero)) throw error;
    sinRespuesta.add(db);
  }
}

const refrescarDeAUna = deAUna(refrescarEstado);

function leerEstado(cuerpo: Campos) {
  const entero = TIENDAS.every((tienda) => typeof campos(cuerpo[tienda]).conectada === 'boolean');
  return entero ? comoEstado(cuerpo) : undefined;
}

/** Nothing is connected until the account's holder agrees at the answer's `url`: the next status tells. */
export function conectarTienda(db: Base, cual: unknown) {
  return pedir(db, `/${leerTienda(cual)}/conectar`, { metodo: 'POST', datos: {}, leer: conEnlace });
}

/** Its listings keep their links, for the day it comes back. */
export async function desconectarTienda(db: Base, cual: unknown, usuarioId: number): Promise<void> {
  const tienda = leerTienda(cual);
  await pedir(db, `/${tienda}/desconectar`, { metodo: 'POST', datos: {}, leer: sinLeer });
  transaccion(db, () => {
    const { ultimo } = leerAjustes(db);
    if (ultimo) {
      const desconectada = { ...ultimo[tienda], conectada: false, cuenta: null };
      guardarAjustes(db, { ultimo: { ...ultimo, [tienda]: desconectada } });
    }
    const descripcion = `Desconectó ${NOMBRE_TIENDA[tienda]}`;
    registrar(db, { usuarioId, accion: 'modificar', entidad: 'tiendas_online', descripcion });
  });
}

/** Is a store connected, or was one, so that there are orders to see? */
export function tiendasEnUso(db: Base): boolean {
  return tiendasConectadas(db).length > 0 || dato(db, sql`SELECT 1 FROM ventas_online LIMIT 1`) !== undefined;
}
