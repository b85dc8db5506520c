/*
 * Finds or creates the customers that presellers enter on their phones, and stores the photo and
 * location that phones send of a shop. Messages may come more than once, so a customer is tied to
 * the phone's reference: the first one goes in `ref_celular`, further ones in a setting that maps
 * each to its customer's id. clienteDelCelular goes through conocido, reconocer and crear until
 * one gives an id, while hechosEnElCelular tells a phone the outcome for its references. Both
 * entry points that write run in a transaction.
 */
import { createHash } from 'node:crypto';
import { CONDICIONES_RECEPTOR, CONSUMIDOR_FINAL } from '#shared/arca.ts';
import { formatearCuit, normalizarBusqueda, soloDigitos, texto } from '#shared/formato.ts';
import { FOTO_ENVIADA_MAX, PREFIJO_FOTO, type Ubicacion, validarUbicacion } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  actualizar,
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  sql,
  transaccion,
} from '../../../db/sql.ts';
import { guardarAdjunto } from '../../archivos/adjuntos.ts';
import { clienteLlamado } from '../../clientes/busqueda.ts';
import { guardarCliente } from '../../clientes/guardar.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, notaOpcional, numeroDe } from '../../nucleo/entrada.ts';
import { registro } from '../../nucleo/registro.ts';
import { esRechazo, type Remitente, referenciaDe } from './remitente.ts';

/** Customers whom a preseller met on the road, and what phones say of a customer's shop. */

/** Further references of customers that had one already, each with its customer's id. */
const CLAVE_REFS = 'preventa_refs_clientes';

/** The id of a `ClienteDelCelular`: the one it got before, that of the same customer, or a new one. */
export function clienteDelCelular(db: Base, de: Remitente, cliente: Campos): number {
  const referencia = referenciaDe(de, cliente.ref);
  // The order matters: a known reference wins over a match by CUIT and name, and a customer is
  // created only when both fail. The search and the write share a transaction, so a repeated
  // message finds what the first one stored.
  return transaccion(
    db,
    () =>
      conocido(db, referencia) ?? reconocer(db, referencia, cliente) ?? crear(db, de, referencia, cliente),
  );
}

/**
 * What became of the customers who were made on a phone, by its own references: the ids of those that are `entre` these,
 * and which were deleted.
 */
export function hechosEnElCelular(
  db: Base,
  vinculoId: number,
  entre: ReadonlySet<number>,
): { nuevos: Record<string, number>; borrados: string[] } {
  // The colon closes the number: without it, link 1 would also take the references of link 12.
  const prefijo = `${vinculoId}:`;
  const propias = filas<{ ref: string; id: number }>(
    db,
    sql`SELECT ref_celular AS ref, id FROM clientes WHERE ref_celular GLOB ${`${prefijo}*`} ORDER BY ref_celular`,
  );
  // The setting holds the references of all phones together, so these need the filter by prefix
  // that follows.
  const otras = Object.entries(otrasReferencias(db)).map(([ref, id]) => ({ ref, id: idDe(id) }));
  const suyos = [...propias, ...otras]
    .filter(({ ref }) => ref.startsWith(prefijo))
    .map(({ ref, id }) => ({ ref: ref.slice(prefijo.length), id }));
  const deBaja = new Set(
    columna<number>(
      db,
      sql`SELECT id FROM clientes WHERE activo = 0 AND id IN ${conjunto(suyos.map(({ id }) => id))}`,
    ),
  );
  // A customer who is active but not in `entre` appears in neither result, so the phone isn't told
  // that they were deleted.
  return {
    nuevos: Object.fromEntries(suyos.filter(({ id }) => entre.has(id)).map(({ ref, id }) => [ref, id])),
    borrados: suyos.filter(({ id }) => deBaja.has(id)).map(({ ref }) => ref),
  };
}

/** `datos` is {clienteId, ubicacion, foto}. false: there is no such customer. */
export function guardarDatosCliente(db: Base, { persona }: Remitente, datos: Campos): boolean {
  return transaccion(db, () => {
    const id = idDe(datos.clienteId);
    const nombre = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${id} AND activo = 1`);
    // Returned before anything is written. Once the customer exists the answer is true, even if
    // neither the photo nor the location was of use.
    if (nombre === undefined) return false;
    const ubicacion = validarUbicacion(datos.ubicacion);
    if (ubicacion) guardarUbicacion(db, id, ubicacion);
    const foto = guardarFotoLocal(db, id, datos.foto, persona.id, true);
    // Names what was really stored: with a new photo and a location, "la foto y la ubicación";
    // with a photo that the customer had already, just "la ubicación". When it comes out empty, no
    // audit entry is made.
    const guardado = [foto && 'la foto', ubicacion && 'la ubicación'].filter(Boolean).join(' y ');
    if (guardado) {
      registrar(db, {
        usuarioId: persona.id,
        accion: 'modificar',
        entidad: 'cliente_celular_datos',
        entidadId: id,
        descripcion: `Guardó desde el celular ${guardado} del local de ${nombre}`,
      });
    }
    return true;
  });
}

// --- Who it is -----------------------------------------------------------------------------------

const otrasReferencias = (db: Base) => campos(leerAjuste(db, CLAVE_REFS));

/**
 * Neither query looks at `activo`: the reference of a deleted customer still gives their id, and
 * no second customer is created.
 */
function conocido(db: Base, referencia: string): number | undefined {
  return (
    dato<number>(db, sql`SELECT id FROM clientes WHERE ref_celular = ${referencia}`) ??
    dato<number>(db, sql`SELECT id FROM clientes WHERE id = ${idDe(otrasReferencias(db)[referencia])}`)
  );
}

/** By CUIT and name together: one taxpayer may have several shops. */
function reconocer(db: Base, referencia: string, { documento, nombre }: Campos): number | undefined {
  const cuit = soloDigitos(texto(documento));
  // With fewer or more digits there is no CUIT to compare, and the name alone isn't enough to take
  // two customers for the same.
  if (cuit.length !== 11) return undefined;
  // The pattern allows anything between the digits, so it finds a CUIT with or without dashes. It
  // also lets through longer numbers that contain those digits in order, which is why the digits
  // are compared again afterwards.
  const mismo = filas<{ id: number; nombre: string; documento: string; ref: string | null }>(
    db,
    sql`SELECT id, nombre, documento, ref_celular AS ref FROM clientes
        WHERE activo = 1 AND documento LIKE ${`%${[...cuit].join('%')}%`} ORDER BY id`,
  ).find((c) => soloDigitos(c.documento) === cuit && comparable(c.nombre) === comparable(nombre));
  if (!mismo) return undefined;
  // `ref_celular` has room for one reference. Overwriting it would make the earlier phone's
  // reference unknown, so the new one joins the others in the setting.
  if (mismo.ref) guardarAjuste(db, CLAVE_REFS, { ...otrasReferencias(db), [referencia]: mismo.id });
  else actualizar(db, 'clientes', mismo.id, { ref_celular: referencia });
  return mismo.id;
}

/**
 * Punctuation and spacing don't tell names apart: the last steps turn "BAR--SUR." into "BAR SUR".
 */
const comparable = (nombre: unknown) =>
  normalizarBusqueda(nombre)
    .toUpperCase()
    .replace(/[^A-Z0-9]+/g, ' ')
    .trim();

function crear(db: Base, { persona }: Remitente, referencia: string, cliente: Campos): number {
  const datos = {
    nombre: nombreLibre(
      db,
      notaOpcional(cliente.nombre, 80) ?? 'CLIENTE SIN NOMBRE',
      texto(cliente.direccion).trim(),
    ),
    documento: formatearCuit(soloDigitos(texto(cliente.documento))),
    direccion: cliente.direccion,
    telefono: cliente.telefono,
    diasVisita: cliente.dias,
    preventistaId: persona.id,
  };
  // A condition that reads as 0 or as no number falls back to final consumer.
  const id = darDeAlta(db, datos, numeroDe(cliente.condicionIva) || CONSUMIDOR_FINAL, persona.id);
  // Must follow the creation, which gives the id, and be in the same transaction: a customer left
  // without the reference would not be found by it when the message is repeated.
  actualizar(db, 'clientes', id, { ref_celular: referencia, celular_revisar: 1 });
  guardarFotoLocal(db, id, cliente.foto, persona.id);
  const ubicacion = validarUbicacion(cliente.ubicacion);
  if (ubicacion) guardarUbicacion(db, id, ubicacion);
  return id;
}

/** A CUIT typed wrongly in the street must not cost the order. */
function darDeAlta(db: Base, datos: Campos, condicionIva: number, usuarioId: number): number {
  try {
    return guardarCliente(db, null, { ...datos, condicionIva }, usuarioId).id;
  } catch (error) {
    // Only a rejection gets a second try, without the tax condition, whose name goes into the
    // notes so that somebody can complete it. Other errors go up, and so does a rejection of the
    // second try.
    if (!esRechazo(error)) throw error;
    const condicion = CONDICIONES_RECEPTOR.find((c) => c.id === condicionIva)?.nombre ?? 'sin condición';
    const notas = `Cargado desde el celular. Revisá el CUIT y la condición frente al IVA (${condicion}).`;
    return guardarCliente(db, null, { ...datos, notas }, usuarioId).id;
  }
}

/**
 * Tries the name, then the name with the address, then numbers from 2 to 99: "KIOSCO", "KIOSCO -
 * Mitre 10", "KIOSCO (2)". `find` stops at the first free one, so the usual case costs one lookup.
 * If all are taken, the time in milliseconds tells it apart.
 */
function nombreLibre(db: Base, nombre: string, direccion: string): string {
  const candidatos = [
    nombre,
    ...(direccion ? [`${nombre} - ${direccion}`.slice(0, 80)] : []),
    ...Array.from({ length: 98 }, (_, i) => `${nombre} (${i + 2})`),
  ];
  return candidatos.find((uno) => !clienteLlamado(db, uno)) ?? `${nombre} (${Date.now()})`;
}

// --- Their shop ----------------------------------------------------------------------------------

/** Whether it was stored. One that the customer has had already came in a repeated message. */
function guardarFotoLocal(
  db: Base,
  clienteId: number,
  foto: unknown,
  usuarioId: number,
  principal = false,
): boolean {
  const base64 = texto(foto).startsWith(PREFIJO_FOTO) ? texto(foto).slice(PREFIJO_FOTO.length) : '';
  // The length comes first, so that an oversized text is neither scanned nor decoded. The pattern
  // needs at least one character, which also turns away a missing photo or one with another
  // prefix.
  if (base64.length > FOTO_ENVIADA_MAX || !/^[A-Za-z0-9+/=]+$/.test(base64)) return false;
  const datos = Buffer.from(base64, 'base64');
  const suyos = sql`entidad = 'cliente' AND entidad_id = ${clienteId}`;
  const huella = createHash('sha256').update(datos).digest('hex');
  // Deleted attachments count as well, so a repeated message doesn't bring back a photo that was
  // removed.
  if (fila(db, sql`SELECT 1 FROM adjuntos WHERE ${suyos} AND huella = ${huella}`)) return false;
  try {
    const subida = {
      entidad: 'cliente',
      entidadId: clienteId,
      nombre: 'Foto del local.jpg',
      tipo: 'image/jpeg',
      datos,
    };
    const { id } = guardarAdjunto(db, subida, usuarioId);
    // One statement sets the new photo to 1 and the customer's others to 0, so there is a single
    // main one, which fotoLocal prefers. A customer just created doesn't need this.
    if (principal) ejecutar(db, sql`UPDATE adjuntos SET principal = (id = ${id}) WHERE ${suyos}`);
    return true;
  } catch (error) {
    // A rejected photo is logged and given up, so that it doesn't undo the customer or the
    // location saved with it.
    if (!esRechazo(error)) throw error;
    registro.info(`No se pudo guardar la foto del local que mandó el celular: ${error.message}`);
    return false;
  }
}

/**
 * Replaces the earlier location. The date is the server's at the time of saving, not that of the
 * reading on the phone.
 */
function guardarUbicacion(db: Base, clienteId: number, { lat, lng, precision }: Ubicacion): void {
  actualizar(db, 'clientes', clienteId, {
    ubicacion_lat: lat,
    ubicacion_lng: lng,
    ubicacion_precision: precision,
    ubicacion_fecha: new Date().toISOString(),
  });
}
