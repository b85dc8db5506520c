/*
 * Links, lists and unlinks the phones with which people follow the business. Linking checks the
 * service, the person and their PIN, and the room left, in that order, before the shared phone
 * code creates the link; a first summary is then sent in the background. Listing reconciles with
 * the service when it can and falls back on the stored links. People reach only their own phones,
 * unless `veTodos` lets them reach everyone's.
 */
import { CELULAR_VINCULOS_MAX } from '#shared/celular.ts';
import { texto } from '#shared/formato.ts';
import { veTodos } from '#shared/permisos.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Campos, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { configServicio } from '../../nucleo/servicioEnLinea.ts';
import {
  type ConEnlace,
  conciliar,
  desvincular,
  type TelefonoVisto,
  verTelefono,
  vincular,
} from '../../nucleo/telefonos/servicio.ts';
import {
  type FilaUsuario,
  obtenerFilaUsuario,
  type Usuario,
  verificarIngreso,
} from '../../nucleo/usuarios.ts';
import { enviarCelular } from './enviar.ts';
import { CELULAR, leerCelular } from './vinculos.ts';

/** What people do with the phones that look at the business: link their own, see how they stand, unlink one. */

export interface Celular extends TelefonoVisto {
  /**
   * Whether the phone belongs to whoever is asking, not to the owner of the shop.
   */
  mio: boolean;
}

export interface Celulares {
  vinculos: Celular[];
  /**
   * True only when there are phones to show and the service gave no word of them, also for want of
   * a configuration.
   */
  sinConexion: boolean;
}

/** `datos` is {nombre, pin}. */
export async function vincularCelular(
  db: Base,
  usuario: Usuario,
  datos: Campos,
): Promise<ConEnlace<Celular>> {
  const config = configServicio(db);
  if (!config) {
    throw new ErrorUsuario(
      'Esta PC no está conectada al servicio de Torvelo.',
      'Ver desde el celular se usa en la PC principal del comercio.',
    );
  }
  const persona = leerPersona(db, usuario.id, datos.pin);
  // Made beforehand because it serves twice: for the check just below and for `vincular`, which is
  // given it too.
  const sinLugar = new ErrorUsuario(
    `Ya hay ${CELULAR_VINCULOS_MAX} celulares vinculados.`,
    'Desvinculá alguno que ya no se use.',
  );
  if (leerCelular(db).vinculos.length >= CELULAR_VINCULOS_MAX) throw sinLugar;
  const hecho = await vincular(db, config, CELULAR, {
    persona,
    pin: texto(datos.pin),
    nombre: textoOpcional(datos.nombre, 40) ?? 'Mi celular',
    pagina: '/celular',
    sinLugar,
    siFalla: 'Probá de nuevo en un rato. Si sigue igual, pedí ayuda.',
  });
  // Not awaited, so the link is returned at once; `enviarCelular` handles its own errors. Forced,
  // so that it doesn't depend on what has changed.
  void enviarCelular(db, true);
  return { ...hecho, vinculo: { ...verTelefono(db, hecho.vinculo), mio: true } };
}

/** One's own first, then the oldest. */
export async function listarCelulares(db: Base, usuario: Usuario): Promise<Celulares> {
  const config = configServicio(db);
  const remotos = config && (await conciliar(db, config, CELULAR));
  const vinculos = leerCelular(db)
    .vinculos.map((v) => ({ ...verTelefono(db, v, remotos?.get(v.id)), mio: v.usuarioId === usuario.id }))
    .filter(({ mio }) => mio || veTodos(usuario))
    .sort((a, b) => Number(b.mio) - Number(a.mio) || a.creado.localeCompare(b.creado));
  return { vinculos, sinConexion: !remotos && vinculos.length > 0 };
}

export async function desvincularCelular(db: Base, usuario: Usuario, id: number): Promise<void> {
  const vinculo = leerCelular(db).vinculos.find((v) => v.id === id);
  // An id that is no longer there is no error, so unlinking twice is harmless.
  if (!vinculo) return;
  if (vinculo.usuarioId !== usuario.id && !veTodos(usuario)) {
    throw new ErrorUsuario(
      'Sólo podés desvincular tus celulares.',
      'El dueño puede desvincular los de todos.',
      403,
    );
  }
  await desvincular(db, CELULAR, id);
}

/**
 * The PIN is verified last: somebody disabled, or still with a PIN to change, is turned away
 * before it is looked at.
 */
function leerPersona(db: Base, id: number, pin: unknown): FilaUsuario {
  const persona = obtenerFilaUsuario(db, id);
  if (!persona?.activo) throw new ErrorUsuario('Esa persona no está habilitada.');
  if (persona.debe_cambiar_pin) {
    throw new ErrorUsuario('Primero elegí tu propio PIN.', 'Es el que vas a usar también en el celular.');
  }
  verificarIngreso(db, id, pin);
  return persona;
}
