/*
 * Decides who may act on a phone, then hands the work to the phone functions under `nucleo` and
 * shapes their result for the screen. Linking goes through the shop's checks first, then the
 * service, then an upload for the new phone. Listing reconciles the stored links with the service
 * before it reads them. Presellers and drivers share these paths, and `tipo` selects the right,
 * the page, the texts and the links counted towards the limit.
 */
import { texto } from '#shared/formato.ts';
import { veTodos } from '#shared/permisos.ts';
import {
  CLASES_DE_VINCULO,
  PAGINA_DE_VINCULO,
  PREVENTA_VINCULOS_MAX,
  type TipoVinculo,
} from '#shared/preventa.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Campos, enteroDe, idDe, textoOpcional } from '../../nucleo/entrada.ts';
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
import { type FilaUsuario, obtenerFilaUsuario, verificarIngreso } from '../../nucleo/usuarios.ts';
import type { Quien } from '../pedidos/guardar.ts';
import { enviarPreventa } from './enviar.ts';
import {
  buscarVinculo,
  leerPreventa,
  PREVENTA,
  puede,
  servicioDeCelulares,
  tipoActivo,
  tipoDe,
  type Vinculo,
} from './vinculos.ts';

/** What people do with the phones of presellers and drivers: link one, see how they stand, unlink one. */

export interface Telefono extends TelefonoVisto {
  tipo: TipoVinculo;
  /** Messages that wait at the service. */
  pendientes: number;
}

/** `datos` is {tipo, usuarioId, pin, nombre}: the PIN is that of the phone's person. */
export async function vincularPreventa(
  db: Base,
  usuario: Quien,
  datos: Campos,
): Promise<ConEnlace<Telefono>> {
  const tipo = tipoDe(datos);
  const config = exigir(db, tipo);
  const persona = leerPersona(db, usuario, tipo, datos);
  // The limit holds per type. The same error is passed on to `vincular`, so a service that says it
  // is full gives the same sentence.
  if (leerPreventa(db).vinculos.filter((v) => v.tipo === tipo).length >= PREVENTA_VINCULOS_MAX)
    throw sinLugar(tipo);
  const hecho = await vincular(db, config, PREVENTA, {
    persona,
    pin: texto(datos.pin),
    nombre: textoOpcional(datos.nombre, 40) ?? 'Celular',
    tipo,
    pagina: PAGINA_DE_VINCULO[tipo],
    sinLugar: sinLugar(tipo),
    siFalla: 'Probá de nuevo en un rato.',
  });
  // Not awaited, so the person gets the link without waiting for the catalogue to go up.
  void enviarPreventa(db, true);
  return { ...hecho, vinculo: aTelefono(db, { ...hecho.vinculo, tipo }) };
}

export interface Telefonos {
  vinculos: Telefono[];
  sinConexion: boolean;
  ultimoError: string | null;
}

export async function listarPreventa(db: Base, usuario: Quien, tipo: TipoVinculo): Promise<Telefonos> {
  // Read before `conciliar`, which can change the stored links: `sinConexion` depends on the links
  // there were at the start, while the list below is read anew.
  const antes = leerPreventa(db);
  const config = servicioDeCelulares(db);
  const remotos = config && (await conciliar(db, config, PREVENTA));
  // `remotos` is missing both without a configured service and when no usable list came. This
  // shows as `sinConexion` only if phones of this type were linked.
  return {
    vinculos: leerPreventa(db)
      .vinculos.filter((v) => v.tipo === tipo && (v.usuarioId === usuario.id || veTodos(usuario)))
      .map((v) => aTelefono(db, v, remotos?.get(v.id))),
    sinConexion: !remotos && antes.vinculos.some((v) => v.tipo === tipo),
    ultimoError: antes.ultimoError,
  };
}

export async function desvincularPreventa(db: Base, usuario: Quien, id: number): Promise<void> {
  const vinculo = buscarVinculo(db, id);
  // An unknown id counts as done, so unlinking twice gives no error.
  if (!vinculo) return;
  if (vinculo.usuarioId !== usuario.id && !veTodos(usuario)) {
    throw new ErrorUsuario(
      'Sólo podés desvincular tu celular.',
      'El dueño puede desvincular los de todos.',
      403,
    );
  }
  await desvincular(db, PREVENTA, id);
}

function aTelefono(db: Base, vinculo: Vinculo, remoto: Campos = {}): Telefono {
  return {
    ...verTelefono(db, vinculo, remoto),
    tipo: vinculo.tipo,
    pendientes: Math.max(0, enteroDe(remoto.pendientes) || 0),
  };
}

// --- Linking -------------------------------------------------------------------------------------

function exigir(db: Base, tipo: TipoVinculo): Config {
  const { plural } = CLASES_DE_VINCULO[tipo];
  if (!tipoActivo(db, tipo)) {
    throw new ErrorUsuario(
      `Los celulares de los ${plural} no están disponibles en este comercio.`,
      undefined,
      403,
    );
  }
  // Comes after the check of the type, so a shop without the feature isn't told to go to the main
  // PC.
  const config = configServicio(db);
  if (config) return config;
  throw new ErrorUsuario(
    'Esta PC no está conectada al servicio de Torvelo.',
    `Los celulares de los ${plural} se vinculan en la PC principal.`,
  );
}

function leerPersona(db: Base, usuario: Quien, tipo: TipoVinculo, datos: Campos): FilaUsuario {
  // Without a usable `usuarioId`, people link a phone for themselves.
  const id = idDe(datos.usuarioId) || usuario.id;
  if (id !== usuario.id && !veTodos(usuario)) {
    throw new ErrorUsuario(
      'Sólo podés vincular tu celular.',
      'El dueño puede vincular el de cada preventista.',
      403,
    );
  }
  const persona = obtenerFilaUsuario(db, id);
  if (!persona?.activo) throw new ErrorUsuario('Esa persona no está habilitada.');
  if (!puede(persona, tipo)) {
    const { para } = CLASES_DE_VINCULO[tipo];
    throw new ErrorUsuario(`${persona.nombre} no tiene el permiso para ${para}.`, 'Dáselo en Usuarios.', 403);
  }
  // A phone is refused once its person changes the PIN after linking, so a link made with a PIN
  // still to be replaced wouldn't last.
  if (persona.debe_cambiar_pin) {
    throw new ErrorUsuario(
      `${persona.nombre} tiene que elegir su propio PIN primero.`,
      'Es el que va a usar en el celular.',
    );
  }
  // Comes last, so the refusals above cost no attempt. A wrong PIN counts towards the lock-out of
  // the phone's person, whoever typed it.
  verificarIngreso(db, id, datos.pin);
  return persona;
}

const sinLugar = (tipo: TipoVinculo) =>
  new ErrorUsuario(
    `Ya hay ${PREVENTA_VINCULOS_MAX} celulares de ${CLASES_DE_VINCULO[tipo].plural}.`,
    'Desvinculá alguno que ya no se use.',
  );
