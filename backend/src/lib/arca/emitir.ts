import { type Ambiente, ID_ALICUOTA, numeroComprobante } from '#shared/arca.ts';
import { diaArgentino } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql, transaccion } from '../../db/sql.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { leerConfigArca } from './configuracion.ts';
import { buscarFila, cambiar, type FilaComprobante, filasDonde, importesDe, obtenerFila } from './tabla.ts';
import {
  type Emitido,
  ErrorConexionArca,
  mensajeDeError,
  RechazoArca,
  type ServicioArca,
  type SolicitudCae,
} from './tipos.ts';

/**
 * Sending one voucher. An authorisation can't be taken back, and its answer can be lost, so the number is written down
 * before the request leaves. That reservation goes only when the agency has said that the number is free or somebody
 * else's, or has refused the request; until then every attempt begins by asking what became of it.
 *
 * While it has a reservation nobody else changes a voucher. Until then anybody may, during any wait.
 */

interface Envio {
  db: Base;
  arca: ServicioArca;
  ambiente: Ambiente;
  /** The database is still the one that was read. */
  mismaBase(): boolean;
  /** And nothing stands against a new request. */
  sigue(): boolean;
}

/** Whether it got authorised. A failure that may pass ends in `ErrorConexionArca`. */
export async function emitir(
  db: Base,
  arca: ServicioArca,
  { id }: Pick<FilaComprobante, 'id'>,
  sigueLaPasada: () => boolean = () => true,
): Promise<boolean> {
  const { ambiente } = leerConfigArca(db);
  const mismaBase = vigilarBase(db);
  const sigue = () => mismaBase() && sigueLaPasada() && leerConfigArca(db).ambiente === ambiente;
  const envio = { db, arca, ambiente, mismaBase, sigue };

  const c = buscarFila(db, id);
  if (c?.estado !== 'pendiente' || !leToca(db, c, ambiente)) return false;
  return c.numero_intentado === null ? emitirNuevo(envio, c) : retomar(envio, c, c.numero_intentado);
}

/** Its sale's day, as far as the agency allows; and within a numbering dates never go backwards. */
export function fechaComprobante(db: Base, c: FilaComprobante, ambiente: Ambiente): string {
  const hoy = diaArgentino(new Date());
  const vendida =
    c.clase === 'factura' && dato<string>(db, sql`SELECT fecha FROM ventas WHERE id = ${c.venta_id}`);
  const dia = vendida ? diaArgentino(new Date(vendida)) : hoy;
  const diasAtras = (Date.parse(hoy) - Date.parse(dia)) / 86_400_000;
  const fecha = diasAtras >= 0 && diasAtras <= 5 && dia.slice(0, 7) === hoy.slice(0, 7) ? dia : hoy;
  // One whose answer was lost may be in the agency's books as well.
  const posterior = dato<string>(
    db,
    sql`SELECT fecha FROM comprobantes INDEXED BY ix_comprobantes_fecha
        WHERE fecha > ${fecha} AND tipo = ${c.tipo} AND punto_venta = ${c.punto_venta} AND ambiente = ${ambiente}
          AND (estado = 'autorizado' OR numero_intentado IS NOT NULL)
        ORDER BY fecha DESC LIMIT 1`,
  );
  return posterior ?? fecha;
}

const HECHO_EN: Readonly<Record<Ambiente, string>> = {
  produccion: 'es real',
  homologacion: 'es de prueba',
  simulador: 'es del simulador',
};

/** A voucher waits for the one that it corrects, and for its own environment. */
function leToca(db: Base, c: FilaComprobante, ambiente: Ambiente): boolean {
  const asociado = buscarFila(db, c.asociado_id);
  const necesitaOtro = c.clase === 'nota_credito' || c.asociado_id !== null;
  if (necesitaOtro && (!asociado || asociado.estado === 'descartado')) {
    cambiar(db, c.id, sql`estado = 'descartado', error = NULL`);
    return false;
  }
  const suyo = ambientePropio(db, c) ?? ambiente;
  if (suyo !== ambiente) {
    const motivo = `Este comprobante ${HECHO_EN[suyo]}: espera hasta que vuelvas a facturar así, en Configuración → Factura electrónica.`;
    if (c.error !== motivo) cambiar(db, c.id, sql`error = ${motivo}`);
    return false;
  }
  return !asociado || asociado.estado === 'autorizado';
}

/** Nothing for a test invoice that no agency has heard of, which goes wherever the shop is invoicing by then. */
export function ambientePropio(db: Base, c: FilaComprobante): Ambiente | undefined {
  if (c.estado === 'autorizado' || c.numero_intentado !== null) return c.ambiente;
  const asociado = buscarFila(db, c.asociado_id);
  if (asociado) return ambientePropio(db, asociado);
  return c.ambiente === 'produccion' ? c.ambiente : undefined;
}

async function emitirNuevo(envio: Envio, leido: FilaComprobante): Promise<boolean> {
  const { db, arca } = envio;
  const puntoVenta = leerConfigArca(db).puntoVenta ?? leido.punto_venta;
  const respuesta = await preguntar(() => arca.ultimoAutorizado(puntoVenta, leido.tipo));
  if (!envio.sigue()) return false;

  const c = obtenerFila(db, leido.id);
  if (c.estado !== 'pendiente') {
    if ('fallo' in respuesta && !esRechazo(respuesta.fallo)) throw comoPasajero(respuesta.fallo);
    return false;
  }
  // Corrected to another letter: the answer was about a numbering that is no longer its own.
  if (c.tipo !== leido.tipo) return emitirNuevo(envio, c);
  if ('fallo' in respuesta) return fallar(db, c, respuesta.fallo);
  return solicitar(envio, { ...c, punto_venta: puntoVenta }, respuesta.dice + 1);
}

async function retomar(envio: Envio, c: FilaComprobante, reservado: number): Promise<boolean> {
  const { db, arca } = envio;
  const respuesta = await preguntar(async () => {
    // Asked once for both things: a request that arrived between two questions would be taken for another voucher.
    const ultimo = await arca.ultimoAutorizado(c.punto_venta, c.tipo);
    if (ultimo < reservado) return { ultimo };
    return { ultimo, emitido: await arca.consultar(c.punto_venta, c.tipo, reservado) };
  });
  if (!envio.sigue()) return false;
  if ('fallo' in respuesta) return posponer(db, c, respuesta.fallo);
  const { ultimo, emitido } = respuesta.dice;
  if (emitido && esSuyo(db, c, emitido)) return autorizar(db, c, emitido);
  return solicitar(envio, c, ultimo + 1);
}

/** `c` is the voucher before this reservation. */
async function solicitar(envio: Envio, c: FilaComprobante, numero: number): Promise<boolean> {
  const { db, arca, ambiente } = envio;
  if (estaAutorizado(db, { ...c, ambiente }, numero)) {
    // The agency would authorise a voucher that these books couldn't hold.
    const repetido = numeroComprobante(c.punto_venta, numero);
    const fallo = new ErrorUsuario(
      `ARCA da por libre el número ${repetido}, que acá ya tiene otro comprobante. Si cambiaste de CUIT, usá otro punto de venta.`,
    );
    return c.numero_intentado === null ? fallar(db, c, fallo) : posponer(db, c, fallo);
  }
  const fecha = fechaComprobante(db, c, ambiente);
  const reservado = reservar(db, c, numero, fecha, ambiente);
  const solicitud = solicitudDe(db, c, numero, fecha);
  const respuesta = await preguntar(() => arca.solicitarCae(solicitud));
  if (!envio.mismaBase()) return false;
  if ('dice' in respuesta) return autorizar(db, c, { ...respuesta.dice, numero, fecha });
  if (numero !== c.numero_intentado || !esRechazo(respuesta.fallo)) return fallar(db, c, respuesta.fallo);

  // The earlier request may have arrived after all, just before this one.
  const consulta = await preguntar(() => arca.consultar(c.punto_venta, c.tipo, numero));
  if (!envio.mismaBase()) return false;
  if ('fallo' in consulta) return posponer(db, c, consulta.fallo);
  const emitido = consulta.dice;
  return emitido && esSuyo(db, reservado, emitido)
    ? autorizar(db, c, emitido)
    : fallar(db, c, respuesta.fallo);
}

function reservar(
  db: Base,
  c: FilaComprobante,
  numero: number,
  fecha: string,
  ambiente: Ambiente,
): FilaComprobante {
  return transaccion(db, () => {
    cambiar(
      db,
      c.id,
      sql`numero_intentado = ${numero}, punto_venta = ${c.punto_venta}, fecha = ${fecha}, ambiente = ${ambiente},
          intentos = intentos + 1`,
    );
    ejecutar(db, sql`UPDATE comprobantes SET ambiente = ${ambiente} WHERE asociado_id = ${c.id}`);
    return obtenerFila(db, c.id);
  });
}

function solicitudDe(db: Base, c: FilaComprobante, numero: number, fecha: string): SolicitudCae {
  const corregida = facturaCorregida(db, c);
  return {
    puntoVenta: c.punto_venta,
    tipo: c.tipo,
    numero,
    concepto: 1,
    docTipo: c.doc_tipo,
    docNro: c.doc_nro,
    condicionIvaReceptor: c.condicion_iva_receptor,
    fecha,
    totalCentavos: c.total_centavos,
    netoCentavos: c.neto_centavos,
    ivaCentavos: c.iva_centavos,
    exentoCentavos: 0,
    iva: importesDe(c).detalle.map(({ alicuota, netoCentavos, ivaCentavos }) => ({
      id: ID_ALICUOTA[alicuota] ?? 5,
      baseCentavos: netoCentavos,
      importeCentavos: ivaCentavos,
    })),
    asociado: corregida && {
      tipo: corregida.tipo,
      puntoVenta: corregida.punto_venta,
      numero: corregida.numero ?? 0,
      fecha: corregida.fecha ?? fecha,
    },
  };
}

/** The agency wants no invoice to name a note, so a replacement names none. */
const facturaCorregida = (db: Base, c: FilaComprobante) =>
  c.clase === 'nota_credito' ? buscarFila(db, c.asociado_id) : undefined;

/** Two alike may have reserved the same number: it is the one's that has it already, else the one's that fits best. */
function esSuyo(db: Base, c: FilaComprobante, emitido: Emitido): boolean {
  const sinCeros = (documento: string) => documento.replace(/^0+/, '');
  const coincide = (uno: FilaComprobante) =>
    uno.total_centavos === emitido.totalCentavos && sinCeros(uno.doc_nro) === sinCeros(emitido.docNro);
  const parecido = (uno: FilaComprobante) =>
    Number(uno.neto_centavos === emitido.netoCentavos) +
    Number(facturaCorregida(db, uno)?.numero === emitido.numeroAsociado);
  if (!coincide(c) || estaAutorizado(db, c, emitido.numero)) return false;
  const rivales = filasDonde(
    db,
    sql`c.estado = 'pendiente' AND c.numero_intentado = ${emitido.numero} AND +c.tipo = ${c.tipo}
        AND c.punto_venta = ${c.punto_venta} AND +c.ambiente = ${c.ambiente}`,
  );
  return !rivales.some((rival) => coincide(rival) && parecido(rival) > parecido(c));
}

function estaAutorizado(db: Base, { ambiente, tipo, punto_venta }: FilaComprobante, numero: number): boolean {
  const suyo = sql`SELECT 1 FROM comprobantes
                   WHERE ambiente = ${ambiente} AND tipo = ${tipo} AND punto_venta = ${punto_venta} AND numero = ${numero}`;
  return dato(db, suyo) !== undefined;
}

function autorizar(
  db: Base,
  { id }: FilaComprobante,
  { numero, fecha, cae, caeVence }: Pick<Emitido, 'numero' | 'fecha' | 'cae' | 'caeVence'>,
): true {
  cambiar(
    db,
    id,
    sql`estado = 'autorizado', numero = ${numero}, fecha = COALESCE(${fecha || null}, fecha), cae = ${cae},
        cae_vence = ${caeVence}, autorizado = ${new Date().toISOString()}, error = NULL, numero_intentado = NULL,
        proximo_intento = NULL`,
  );
  return true;
}

/** A refusal waits for a person; anything else, for a while. */
function fallar(db: Base, c: FilaComprobante, fallo: unknown): false {
  if (!esRechazo(fallo)) return posponer(db, c, fallo);
  cambiar(db, c.id, sql`estado = 'rechazado', error = ${mensajeDeError(fallo)}, numero_intentado = NULL`);
  return false;
}

export const PAUSA_MAXIMA_MIN = 30;

/** 1, 2, 4, 8, 16 and then 30 minutes, by how often it was reserved before. Its reservation stays. */
function posponer(db: Base, { id, intentos }: FilaComprobante, fallo: unknown): false {
  const hasta = new Date(Date.now() + Math.min(PAUSA_MAXIMA_MIN, 2 ** intentos) * 60_000).toISOString();
  cambiar(db, id, sql`error = ${mensajeDeError(fallo)}, proximo_intento = ${hasta}`);
  if (esRechazo(fallo)) return false;
  throw comoPasajero(fallo);
}

const esRechazo = (fallo: unknown) => fallo instanceof RechazoArca || fallo instanceof ErrorUsuario;

const comoPasajero = (fallo: unknown) =>
  fallo instanceof ErrorConexionArca ? fallo : new ErrorConexionArca(mensajeDeError(fallo), { cause: fallo });

/** An answer or a failure, since after either the world has to be looked at again before acting on it. */
async function preguntar<T>(pregunta: () => Promise<T>): Promise<{ dice: T } | { fallo: unknown }> {
  try {
    return { dice: await pregunta() };
  } catch (fallo) {
    return { fallo };
  }
}
