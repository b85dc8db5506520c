/*
 * Keeps a shop's electronic-invoicing settings under the one `arca` setting, and works out from
 * them and the shop's own data whether it can invoice. `leerConfigArca` turns what is stored into
 * a complete `ConfigArca`, opening the sealed key on the way, and `guardarConfigArca` lays a
 * change over that and seals the key again. Both need the options that `registrarFacturacion` tied
 * to the database, because the sealing secret comes from there, as does the leave to use the
 * simulator. Changes from outside go through `guardarDatosArca`, which validates, and then
 * `cambiarConfigArca`, which saves and logs in one transaction.
 */
import { AMBIENTES, type Ambiente } from '#shared/arca.ts';
import { cuitValido, dentroDe, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { baseViva } from '../../db/lectores.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { leerComercio } from '../nucleo/comercio.ts';
import {
  type Campos,
  campos,
  estaVacio,
  fechaOpcional,
  idDe,
  mayusculasOpcional,
  numeroDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { abrirSellado, sellar } from '../nucleo/sellado.ts';
import type { ServicioArca } from './tipos.ts';
import type { UrlsArca } from './webservice.ts';

interface OpcionesFacturacion {
  /** Only then is there a simulator. */
  desarrollo: boolean;
  /** The installation's, which seals the key and the access ticket. */
  secreto?: string;
  urls?: UrlsArca | undefined;
  /** Serves in place of the one that the configuration chooses. */
  servicio?: ServicioArca;
}

/**
 * Keyed by the database object, so two open databases keep separate options and an entry keeps no
 * discarded one in memory.
 */
const registradas = new WeakMap<Base, OpcionesFacturacion>();

export function registrarFacturacion(db: Base, opciones: OpcionesFacturacion): void {
  registradas.set(db, opciones);
}

/**
 * Looks up what `baseViva` returns, while registering uses the object as given, so that is the one
 * to register. With nothing registered there is neither secret nor simulator.
 */
export function opcionesFacturacion(db: Base): OpcionesFacturacion {
  return registradas.get(baseViva(db)) ?? { desarrollo: false };
}

interface ConfigArca {
  ambiente: Ambiente;
  puntoVenta: number | null;
  razonSocial: string | null;
  inicioActividades: string | null;
  iibb: string | null;
  alias: string | null;
  /** Also null when it was sealed on another PC. */
  clavePem: string | null;
  csrPem: string | null;
  certificadoPem: string | null;
  /**
   * Compared as text with `dentroDe(0)`, so it has to be written in the same sortable form.
   */
  certificadoVence: string | null;
  certificadoNombre: string | null;
  ultimaPrueba: { fecha: string; bien: boolean; mensaje: string } | null;
}

/**
 * Empty text and a point of sale of 0 come out as null, and an environment that isn't in
 * `AMBIENTES` as `homologacion`, so that real invoicing has to be chosen expressly.
 */
export function leerConfigArca(db: Base): ConfigArca {
  const guardada = campos(leerAjuste(db, 'arca'));
  const de = (campo: keyof ConfigArca) => texto(guardada[campo]) || null;
  const prueba = campos(guardada.ultimaPrueba);
  return {
    ambiente: leerAmbiente(guardada.ambiente) ?? 'homologacion',
    puntoVenta: numeroDe(guardada.puntoVenta) || null,
    razonSocial: de('razonSocial'),
    inicioActividades: de('inicioActividades'),
    iibb: de('iibb'),
    alias: de('alias'),
    clavePem: abrirSellado(opcionesFacturacion(db).secreto, 'clave', guardada.clavePem),
    csrPem: de('csrPem'),
    certificadoPem: de('certificadoPem'),
    certificadoVence: de('certificadoVence'),
    certificadoNombre: de('certificadoNombre'),
    ultimaPrueba: prueba.fecha
      ? { fecha: texto(prueba.fecha), bien: prueba.bien === true, mensaje: texto(prueba.mensaje) }
      : null,
  };
}

/**
 * Callers pass just what changes. A field given as `undefined` still overwrites the stored one,
 * since the spread copies it, so leave it out instead.
 */
export function guardarConfigArca(db: Base, cambios: Partial<ConfigArca>): void {
  const { clavePem, ...resto } = { ...leerConfigArca(db), ...cambios };
  // Another PC's key stays as it is: the database may go back there.
  const ajena = 'clavePem' in cambios ? null : campos(leerAjuste(db, 'arca')).clavePem;
  // A key that couldn't be opened here reads as null, and its sealed form is written back
  // untouched. A change that names `clavePem` as null does erase it, because `ajena` is then null
  // too.
  guardarAjuste(db, 'arca', {
    ...resto,
    clavePem: clavePem ? sellar(opcionesFacturacion(db).secreto, 'clave', clavePem) : (ajena ?? null),
  });
}

/** What a printed voucher says of its issuer, besides the business's own data. */
export type DatosFiscales = Pick<ConfigArca, 'razonSocial' | 'iibb' | 'inicioActividades' | 'ambiente'>;

export function datosFiscales(db: Base): DatosFiscales {
  const { razonSocial, iibb, inicioActividades, ambiente } = leerConfigArca(db);
  return { razonSocial, iibb, inicioActividades, ambiente };
}

/** Each completes "Falta completar: ". */
export function faltaParaFacturar(db: Base): string[] {
  // The simulator needs no certificate, but outside development it counts as no choice made. In
  // the other environments a missing certificate or key hides the expiry message, so one of the
  // two shows at most. What doesn't apply is `false` and gets filtered out: an empty list means
  // ready.
  const comercio = leerComercio(db);
  const { ambiente, puntoVenta, certificadoPem, clavePem, certificadoVence } = leerConfigArca(db);
  const vencido = certificadoVence !== null && certificadoVence < dentroDe(0);
  return [
    !cuitValido(comercio?.cuit ?? '') && 'el CUIT del comercio',
    !comercio?.condicionIva && 'la condición frente al IVA',
    !comercio?.domicilio && 'la dirección del local (sale en la factura)',
    !puntoVenta && 'el punto de venta',
    ambiente === 'simulador'
      ? !opcionesFacturacion(db).desarrollo && 'elegir si facturás de prueba o real'
      : (!(certificadoPem && clavePem) && 'el certificado de ARCA') ||
        (vencido && 'un certificado de ARCA que no esté vencido'),
  ].filter((falta) => falta !== false);
}

export type EstadoArca = ReturnType<typeof estadoArca>;

/** For the screens: never the key, the request or the certificate. Without the key, those two are of no use. */
export function estadoArca(db: Base) {
  // A simulator left over from development is shown as `homologacion`, yet `faltaParaFacturar`
  // still looks at the stored value, so `lista` stays false until somebody chooses.
  const config = leerConfigArca(db);
  const comercio = leerComercio(db);
  const { desarrollo } = opcionesFacturacion(db);
  return {
    ambiente: config.ambiente === 'simulador' && !desarrollo ? 'homologacion' : config.ambiente,
    puntoVenta: config.puntoVenta,
    cuit: comercio?.cuit ?? null,
    condicionIva: comercio?.condicionIva ?? null,
    domicilio: comercio?.domicilio ?? null,
    razonSocial: config.razonSocial,
    inicioActividades: config.inicioActividades,
    iibb: config.iibb,
    tienePedido: Boolean(config.clavePem && config.csrPem),
    certificado:
      config.clavePem && config.certificadoPem && config.certificadoVence
        ? { vence: config.certificadoVence, nombre: config.certificadoNombre ?? '' }
        : null,
    lista: faltaParaFacturar(db).length === 0,
    simuladorDisponible: desarrollo,
    ultimaPrueba: config.ultimaPrueba,
  };
}

/** Changes what `datos` names. */
export function guardarDatosArca(db: Base, datos: Campos, usuarioId: number): void {
  // `undefined` leaves a field alone, while an empty `puntoVenta` clears it. All the fields are
  // validated before the transaction opens, so one bad value saves nothing.
  const { razonSocial, iibb, inicioActividades, puntoVenta, ambiente } = datos;
  const cambios = {
    ...(razonSocial !== undefined && {
      razonSocial: mayusculasOpcional(razonSocial, 80),
    }),
    ...(iibb !== undefined && { iibb: textoOpcional(iibb, 30) }),
    ...(inicioActividades !== undefined && {
      inicioActividades: fechaOpcional(inicioActividades, 'la fecha de inicio de actividades'),
    }),
    ...(puntoVenta !== undefined && { puntoVenta: validarPuntoVenta(puntoVenta) }),
    ...(ambiente !== undefined && { ambiente: validarAmbiente(db, ambiente) }),
  };
  cambiarConfigArca(db, cambios, usuarioId, 'modificar', 'Cambió los datos de la factura electrónica');
}

/** The log tells what was done and keeps no snapshot, which would hold the key. */
export function cambiarConfigArca(
  db: Base,
  cambios: Partial<ConfigArca>,
  usuarioId: number,
  accion: 'crear' | 'modificar',
  descripcion: string,
): void {
  // The setting and its log entry are kept together or not at all.
  transaccion(db, () => {
    guardarConfigArca(db, cambios);
    registrar(db, { usuarioId, accion, entidad: 'arca', descripcion });
  });
}

/**
 * A function, so that each throw gets an error with its own stack.
 */
export const sinAmbiente = () => new ErrorUsuario('Elegí si facturás de prueba o real.');

/**
 * Empty gives null. Of the numbers, 2 passes and 99999 gets the message below.
 */
function validarPuntoVenta(valor: unknown): number | null {
  if (estaVacio(valor)) return null;
  const numero = idDe(valor);
  if (numero <= 99_998) return numero;
  throw new ErrorUsuario(
    'El punto de venta es un número, por ejemplo 2.',
    'Es el que creaste en ARCA para "Factura electrónica - Web services".',
  );
}

/**
 * Reading falls back to `homologacion`; saving refuses instead, so a wrong choice isn't stored as
 * another one.
 */
function validarAmbiente(db: Base, valor: unknown): Ambiente {
  const ambiente = leerAmbiente(valor);
  if (!ambiente || (ambiente === 'simulador' && !opcionesFacturacion(db).desarrollo)) throw sinAmbiente();
  return ambiente;
}

const leerAmbiente = (valor: unknown) => AMBIENTES.find((ambiente) => ambiente === valor);
