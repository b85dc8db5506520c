/*
 * Makes, shows and drops the QR decal of a vehicle. The decal's record is written to the shared
 * state in a transaction, and only afterwards does enviarCalcos talk to the service, so a call
 * that fails leaves the record in place for a later pass. The link is not stored: linkDe builds it
 * each time from the service's configuration, the id and the key.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { idDeCalco } from '#shared/calco.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { configServicio } from '../../nucleo/servicioEnLinea.ts';
import { enlaceA } from '../../nucleo/telefonos/sobre.ts';
import { vehiculoActivo } from '../../oficios/vehiculos.ts';
import { enviarCalcos } from './enviar.ts';
import { type Calco, calcosActivos, cambiarCalcos, leerCalcos, quitarCalcos } from './estado.ts';

/** What people do with a vehicle's decal. It keeps its link for as long as it lives: it is printed. */

export type EstadoCalco = ReturnType<typeof estadoCalco>;

export function estadoCalco(db: Base, vehiculoId: number) {
  const config = configServicio(db);
  const calco = calcoDe(db, vehiculoId);
  return {
    activo: calcosActivos(db),
    link: calco && config ? linkDe(config, calco) : null,
    creado: calco?.creado ?? null,
    ultimoEnvio: calco?.ultimoEnvio ?? null,
  };
}

export interface CalcoHecho {
  link: string;
  /** Its page went up, now or before. */
  subido: boolean;
}

/** Of a vehicle that has one, it only uploads the page again. */
export async function crearCalco(db: Base, vehiculoId: number, usuarioId: number): Promise<CalcoHecho> {
  const config = exigir(db);
  const calco = darCalco(db, vehiculoId, usuarioId);
  await enviarCalcos(db, true, [vehiculoId]);
  // The record is read again because calco was taken before the upload and does not show its
  // outcome.
  return { link: linkDe(config, calco), subido: Boolean(calcoDe(db, vehiculoId)?.ultimoEnvio) };
}

/** All of making a decal that needs no service. */
export function darCalco(db: Base, vehiculoId: number, usuarioId: number): Calco {
  // Looking for an existing decal and writing a new one share the transaction, so a vehicle cannot
  // end up with two.
  return transaccion(db, () => {
    const vehiculo = vehiculoActivo(db, vehiculoId);
    if (!vehiculo) throw noEncontrado('ese vehículo');
    const actual = calcoDe(db, vehiculoId);
    if (actual) return actual;

    const { porVehiculo, titulo = alAzar(32) } = leerCalcos(db);
    // titulo is made with the first decal and reused for the rest. The id depends on it through
    // the HMAC, so both are saved in the same write.
    const id = idDeCalco(alAzar(16), (texto) => createHmac('sha256', titulo).update(texto).digest('hex'));
    const creado = new Date().toISOString();
    const calco = { id, clave: alAzar(32), creado, ultimoHash: null, ultimoEnvio: null };
    cambiarCalcos(db, () => ({ porVehiculo: { ...porVehiculo, [vehiculoId]: calco }, titulo }));
    const nombre = [vehiculo.marca, vehiculo.modelo, vehiculo.patente].filter(Boolean).join(' ');
    const descripcion = `Hizo el calco con QR de ${nombre}`;
    registrar(db, { usuarioId, accion: 'crear', entidad: 'calco', entidadId: vehiculoId, descripcion });
    return calco;
  });
}

/** Needs neither the features nor the service: the page's deletion waits for them. */
export async function bajaCalco(db: Base, vehiculoId: number, usuarioId: number): Promise<void> {
  // Without a decal there is nothing to drop, and no entry goes into the audit log.
  if (!calcoDe(db, vehiculoId)) return;
  transaccion(db, () => {
    quitarCalcos(db, [vehiculoId]);
    const descripcion = 'Dio de baja el calco con QR de un vehículo';
    registrar(db, { usuarioId, accion: 'borrar', entidad: 'calco', entidadId: vehiculoId, descripcion });
  });
  await enviarCalcos(db, false, []);
}

/**
 * The feature is checked before the connection, so a shop without it gets the 403 whether or not
 * the PC is connected.
 */
function exigir(db: Base): Config {
  if (!calcosActivos(db)) {
    throw new ErrorUsuario('El calco con QR no está disponible en este comercio.', undefined, 403);
  }
  const config = configServicio(db);
  if (config) return config;
  throw new ErrorUsuario(
    'Esta PC no está conectada al servicio de Torvelo.',
    'Los calcos se hacen en la PC principal.',
  );
}

const calcoDe = (db: Base, vehiculoId: number) => leerCalcos(db).porVehiculo[vehiculoId];

/**
 * The key travels as bytes: its 64 hex digits become 32 bytes, which take 43 characters in the
 * link.
 */
const linkDe = (config: Config, { id, clave }: Calco) =>
  enlaceA(config, '/vehiculo', { c: id }, Buffer.from(clave, 'hex'));

const alAzar = (bytes: number) => randomBytes(bytes).toString('hex');
