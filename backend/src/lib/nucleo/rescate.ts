import { verify } from 'node:crypto';
import { texto } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { ETIQUETA_DESBLOQUEO } from '../../fabrica.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { ALFABETO, codigoAlAzar, enGrupos, normalizarCodigo } from './alfabeto.ts';
import { registrar } from './auditoria.ts';
import { type Campos, campos, idDe, textoONulo } from './entrada.ts';
import { ErrorUsuario, siSeLee } from './errores.ts';
import { hashPin, pinCorrecto, validarPin } from './pin.ts';
import { registro } from './registro.ts';
import { numeroInstalacion } from './servicioEnLinea.ts';
import { pedirDueno, pinesDeDuenos, restablecerPinDueno, type Usuario } from './usuarios.ts';

// --- An owner gets back in -----------------------------------------------------------------------

interface Recuperacion {
  usuario: Usuario;
  /** The new code: the one from before no longer works. */
  codigoRescate: string;
}

/** `datos` is {usuarioId, pin, codigo}, with the new PIN. */
export function recuperarConCodigo(db: Base, datos: Campos): Recuperacion {
  return recuperar(db, datos, 'el código de rescate', () => verificarCodigoRescate(db, datos.codigo));
}

/** `datos` is {usuarioId, pin, respuesta}, with the new PIN. */
export function recuperarConSoporte(
  db: Base,
  { secreto, clavePublicaTvl }: Pick<Config, 'secreto' | 'clavePublicaTvl'>,
  datos: Campos,
): Recuperacion {
  return recuperar(db, datos, 'la ayuda de soporte', () =>
    verificarDesbloqueo(db, secreto, clavePublicaTvl, datos.respuesta),
  );
}

function recuperar(db: Base, datos: Campos, medio: string, verificar: () => void): Recuperacion {
  const dueno = pedirDueno(db, idDe(datos.usuarioId));
  const pin = validarPin(datos.pin);
  return transaccion(db, () => {
    verificar();
    const usuario = restablecerPinDueno(db, dueno.id, pin, medio);
    return { usuario, codigoRescate: generarCodigoRescate(db) };
  });
}

// --- The rescue code -----------------------------------------------------------------------------

const AJUSTE_CODIGO = 'rescate';
export const LARGO_CODIGO = 12;

type Oyente = (codigo: string, db: Base) => void;

const oyentes = new WeakMap<Base, Set<Oyente>>();

/**
 * Calls `oyente` with each new rescue code, without dashes. It runs inside the transaction that stores the code:
 * what it writes stands or falls with it, and what it sends has to wait until the transaction is over. Registered
 * again, it still hears each code once.
 */
export function escucharCodigoNuevo(db: Base, oyente: Oyente): void {
  oyentes.set(db, (oyentes.get(db) ?? new Set()).add(oyente));
}

/** The new code, to be shown this once: only its hash is stored. The one before stops working. */
export function generarCodigoRescate(db: Base): string {
  const codigo = codigoAlAzar(LARGO_CODIGO);
  transaccion(db, () => {
    guardarHuella(db, codigo);
    for (const oyente of oyentes.get(db) ?? []) avisar(db, oyente, codigo);
  });
  return enGrupos(codigo);
}

/** Makes a code that the owner already has the only one that works. Nobody is told: it isn't new. */
export function adoptarCodigoRescate(db: Base, codigo: string): void {
  const huella = huellaDelCodigo(db);
  if (huella === null || !pinCorrecto(codigo, huella)) guardarHuella(db, codigo);
}

function guardarHuella(db: Base, codigo: string): void {
  guardarAjuste(db, AJUSTE_CODIGO, { huella: hashPin(codigo), creado: new Date().toISOString() });
}

/** Another one for each code. */
export function huellaDelCodigo(db: Base): string | null {
  return textoONulo(campos(leerAjuste(db, AJUSTE_CODIGO)).huella);
}

/** The owner needs the code even if whoever listens fails. */
function avisar(db: Base, oyente: Oyente, codigo: string): void {
  try {
    transaccion(db, () => oyente(codigo, db));
  } catch (error) {
    // On a full disk SQLite gives up the whole transaction, and the code with it.
    if (!db.inTransaction) throw error;
    registro.error('Falló un aviso de código de rescate nuevo', error);
  }
}

/** The owner asks for a new code. */
export function pedirCodigoNuevo(db: Base, usuarioId: number): string {
  return transaccion(db, () => {
    const codigo = generarCodigoRescate(db);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'sistema',
      descripcion: 'Generó un código de rescate nuevo (el anterior dejó de servir)',
    });
    return codigo;
  });
}

export function estadoRescate(db: Base): { creado: string | null } {
  const { creado } = campos(leerAjuste(db, AJUSTE_CODIGO));
  return { creado: typeof creado === 'string' ? creado : null };
}

export function verificarCodigoRescate(db: Base, escrito: unknown): void {
  controlarIntentos(db);
  const huella = huellaDelCodigo(db);
  if (huella === null) {
    throw fallo(
      db,
      'Este sistema todavía no tiene código de rescate.',
      'Pedí ayuda a soporte desde la otra pestaña.',
    );
  }
  const codigo = normalizarCodigo(escrito);
  if (codigo.length !== LARGO_CODIGO || !pinCorrecto(codigo, huella)) {
    throw fallo(
      db,
      'Ese código de rescate no es correcto.',
      'Revisalo letra por letra. Son 12 letras y números.',
    );
  }
  bloqueos.delete(db);
}

/**
 * For data that nobody can sign in to any more: the rescue code of today, if `viva` still tells it, or what the backup
 * knows, its own code and the PIN of its owners.
 */
export function exigirDuenoDeLaCopia(db: Base, viva: Base | undefined, copia: Base, escrito: unknown): void {
  controlarIntentos(db);
  const codigo = normalizarCodigo(escrito);
  const codigos = [viva && siSeLee(() => huellaDelCodigo(viva)), huellaDelCodigo(copia)];
  const esElCodigo = codigo.length === LARGO_CODIGO && codigos.some((h) => h && pinCorrecto(codigo, h));
  const pin = texto(escrito).trim();
  if (!esElCodigo && !pinesDeDuenos(copia).some((huella) => pinCorrecto(pin, huella))) {
    throw fallo(
      db,
      'Ese PIN o código no abre esta copia.',
      'Usá el PIN que tenía el dueño ese día, o el código de rescate.',
    );
  }
  bloqueos.delete(db);
}

// --- The unlock by support -----------------------------------------------------------------------

const AJUSTE_DESBLOQUEO = 'desbloqueo';
const LARGO_PEDIDO = 8;
const VIGENCIA_PEDIDO_MS = 86_400_000;
/** An Ed25519 signature is 64 bytes, and a symbol holds 5 bits. */
const LARGO_RESPUESTA = Math.ceil((64 * 8) / 5);

/** What the owner reads out to support. It stays the same for a day, or until it has served. */
export function pedidoDesbloqueo(db: Base): string {
  let pedido = pedidoVigente(db);
  if (pedido === undefined) {
    pedido = codigoAlAzar(LARGO_PEDIDO);
    guardarAjuste(db, AJUSTE_DESBLOQUEO, { pedido, vence: Date.now() + VIGENCIA_PEDIDO_MS });
  }
  return enGrupos(pedido);
}

function pedidoVigente(db: Base): string | undefined {
  const { pedido, vence } = campos(leerAjuste(db, AJUSTE_DESBLOQUEO));
  return typeof pedido === 'string' && typeof vence === 'number' && vence > Date.now() ? pedido : undefined;
}

/** Accepts support's signature of this installation's current request, once. */
export function verificarDesbloqueo(
  db: Base,
  secreto: string,
  clavePublica: string | null,
  respuesta: unknown,
): void {
  controlarIntentos(db);
  if (!clavePublica) {
    throw new ErrorUsuario(
      'El desbloqueo por soporte todavía no está disponible en este equipo.',
      'Usá el código de rescate.',
    );
  }
  const pedido = pedidoVigente(db);
  if (pedido === undefined) {
    throw fallo(
      db,
      'El pedido de desbloqueo venció.',
      'Mandale a soporte el pedido nuevo que aparece ahora.',
    );
  }
  const mensaje = `${ETIQUETA_DESBLOQUEO}${normalizarCodigo(numeroInstalacion(secreto))}|${pedido}`;
  if (!firmadoPorSoporte(mensaje, clavePublica, respuestaABytes(respuesta))) {
    throw fallo(db, 'Ese código de soporte no es correcto.', 'Copialo completo, tal cual te lo mandaron.');
  }
  guardarAjuste(db, AJUSTE_DESBLOQUEO, { pedido, vence: 0 });
  bloqueos.delete(db);
}

function firmadoPorSoporte(mensaje: string, clavePublica: string, firma: Buffer | undefined): boolean {
  if (!firma) return false;
  try {
    return verify(null, Buffer.from(mensaje), clavePublica, firma);
  } catch (error) {
    registro.error('La clave pública de soporte no sirve', error);
    return false;
  }
}

/** The signature that support's answer spells: 5 bits a symbol, the highest first, the last 3 unused. */
export function respuestaABytes(respuesta: unknown): Buffer | undefined {
  const simbolos = normalizarCodigo(respuesta);
  if (simbolos.length !== LARGO_RESPUESTA) return undefined;
  const valores = Array.from(simbolos, (simbolo) => ALFABETO.indexOf(simbolo));
  if (valores.includes(-1)) return undefined;
  const bits = valores.map((valor) => valor.toString(2).padStart(5, '0')).join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}

// --- The lock-out that both share ----------------------------------------------------------------

const FALLOS_HASTA_BLOQUEAR = 5;
const BLOQUEO_MS = 10 * 60_000;

/** In memory: a restart clears it. */
const bloqueos = new WeakMap<Base, { fallos: number; hasta: number }>();

function controlarIntentos(db: Base): void {
  const falta = (bloqueos.get(db)?.hasta ?? 0) - Date.now();
  if (falta <= 0) return;
  const minutos = Math.ceil(falta / 60_000);
  throw new ErrorUsuario(
    'Hubo demasiados intentos.',
    `Esperá ${minutos} ${minutos === 1 ? 'minuto' : 'minutos'} y probá de nuevo.`,
    429,
  );
}

/** Counts a failed attempt and gives its refusal. */
function fallo(db: Base, mensaje: string, comoSeguir: string): ErrorUsuario {
  const fallos = (bloqueos.get(db)?.fallos ?? 0) + 1;
  const bloquear = fallos === FALLOS_HASTA_BLOQUEAR;
  bloqueos.set(db, bloquear ? { fallos: 0, hasta: Date.now() + BLOQUEO_MS } : { fallos, hasta: 0 });
  return new ErrorUsuario(mensaje, comoSeguir);
}
