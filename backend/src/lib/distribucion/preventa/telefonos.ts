import { randomBytes } from 'node:crypto';
import { texto } from '#shared/formato.ts';
import {
  CLASES_DE_VINCULO,
  PAGINA_DE_VINCULO,
  PREVENTA_VINCULOS_MAX,
  type TipoVinculo,
  veTodos,
} from '#shared/preventa.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { type Campos, campos, enteroDe, idDe, textoONulo, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { sellar } from '../../nucleo/sellado.ts';
import { configServicio, direccionesServicio, llamarAlServicio } from '../../nucleo/servicioEnLinea.ts';
import { type FilaUsuario, obtenerFilaUsuario, verificarIngreso } from '../../nucleo/usuarios.ts';
import { idElegido } from '../entrada.ts';
import type { Quien } from '../pedidos/guardar.ts';
import { enviarPrimerCatalogo } from './enviar.ts';
import { verificadorPinPreventa } from './sobre.ts';
import {
  API_PREVENTA,
  borrarEnServicio,
  buscarVinculo,
  cambiarPreventa,
  leerPreventa,
  puede,
  quitarVinculos,
  servicioDeCelulares,
  tipoActivo,
  tipoDe,
  type Vinculo,
} from './vinculos.ts';

/** What people do with the phones of presellers and drivers: link one, see how they stand, unlink one. */

export interface Telefono {
  id: number;
  tipo: TipoVinculo;
  nombre: string;
  persona: string;
  usuarioId: number;
  creado: string;
  /** A phone has opened the link. */
  vinculado: boolean;
  ultimoUso: string | null;
  /** By wrong PINs. */
  bloqueado: boolean;
  /** Messages that wait at the service. */
  pendientes: number;
}

export interface TelefonoVinculado {
  vinculo: Telefono;
  /** It holds the key, and is never given again. */
  link: string;
  vence: string | null;
}

/** `datos` is {tipo, usuarioId, pin, nombre}: the PIN is that of the phone's person. */
export async function vincularPreventa(db: Base, usuario: Quien, datos: Campos): Promise<TelefonoVinculado> {
  const tipo = tipoDe(datos);
  const config = exigir(db, tipo);
  const persona = leerPersona(db, usuario, tipo, datos);
  if (leerPreventa(db).vinculos.filter((v) => v.tipo === tipo).length >= PREVENTA_VINCULOS_MAX)
    throw sinLugar(tipo);
  const nombre = textoOpcional(datos.nombre, 40) ?? 'Celular';
  const clave = randomBytes(32);
  const verificador = verificadorPinPreventa(clave, texto(datos.pin));
  const { id, codigo, vence } = await darDeAlta(config, {
    nombre,
    persona: persona.nombre,
    verificador,
    tipo,
  });

  const vinculo: Vinculo = {
    id,
    tipo,
    usuarioId: persona.id,
    nombre,
    clave: sellar(config.secreto, 'vinculo', clave.toString('hex')),
    pinHuella: persona.pin_hash,
    creado: new Date().toISOString(),
    ultimoHash: null,
    ultimoEnvio: null,
  };
  // A service that started afresh gives its ids again.
  cambiarPreventa(db, ({ vinculos, pendientesBorrar }) => ({
    vinculos: [...vinculos.filter((v) => v.id !== id), vinculo],
    pendientesBorrar: pendientesBorrar.filter((otro) => otro !== id),
  }));
  void enviarPrimerCatalogo(db, id);
  return { vinculo: aTelefono(db, vinculo), link: enlacePreventa(config, vinculo, codigo, clave), vence };
}

export interface Telefonos {
  vinculos: Telefono[];
  sinConexion: boolean;
  ultimoError: string | null;
}

export async function listarPreventa(db: Base, usuario: Quien, tipo: TipoVinculo): Promise<Telefonos> {
  const antes = leerPreventa(db);
  const config = servicioDeCelulares(db);
  const remotos = config && (await delServicio(config));
  if (remotos) await conciliar(db, antes.vinculos, remotos);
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
  if (!vinculo) return;
  if (vinculo.usuarioId !== usuario.id && !veTodos(usuario)) {
    throw new ErrorUsuario(
      'Sólo podés desvincular tu celular.',
      'El dueño puede desvincular los de todos.',
      403,
    );
  }
  quitarVinculos(db, [id], { borrar: true });
  await borrarEnServicio(db, [id]);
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
  const config = configServicio(db);
  if (config) return config;
  throw new ErrorUsuario(
    'Esta PC no está conectada al servicio de Torvelo.',
    `Los celulares de los ${plural} se vinculan en la PC principal.`,
  );
}

function leerPersona(db: Base, usuario: Quien, tipo: TipoVinculo, datos: Campos): FilaUsuario {
  const id = idElegido(datos.usuarioId) ?? usuario.id;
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
  if (persona.debe_cambiar_pin) {
    throw new ErrorUsuario(
      `${persona.nombre} tiene que elegir su propio PIN primero.`,
      'Es el que va a usar en el celular.',
    );
  }
  verificarIngreso(db, id, datos.pin);
  return persona;
}

const sinLugar = (tipo: TipoVinculo) =>
  new ErrorUsuario(
    `Ya hay ${PREVENTA_VINCULOS_MAX} celulares de ${CLASES_DE_VINCULO[tipo].plural}.`,
    'Desvinculá alguno que ya no se use.',
  );

async function darDeAlta(
  config: Config,
  alta: { nombre: string; persona: string; verificador: string; tipo: TipoVinculo },
) {
  const { ok, estado, cuerpo } = await llamarAlServicio(
    config,
    'POST',
    `${API_PREVENTA}/vinculos`,
    alta,
  ).catch(() => {
    throw new ErrorUsuario(
      'No hay conexión a internet.',
      'Para vincular el celular, esta PC tiene que estar conectada. La venta sigue igual.',
    );
  });
  if (estado === 409) throw sinLugar(alta.tipo);
  const id = idDe(cuerpo.id);
  const codigo = textoONulo(cuerpo.codigo);
  if (ok && id > 0 && codigo) return { id, codigo, vence: textoONulo(cuerpo.vence) };
  throw new ErrorUsuario('No se pudo vincular el celular.', 'Probá de nuevo en un rato.');
}

/** The key stands in the fragment, which a browser never sends. */
function enlacePreventa(config: Config, { id, tipo }: Vinculo, codigo: string, clave: Buffer): string {
  const [base = ''] = direccionesServicio(config);
  const fragmento = new URLSearchParams({ v: String(id), c: codigo, k: clave.toString('base64url') });
  return `${base.replace(/\/+$/, '')}${PAGINA_DE_VINCULO[tipo]}#${fragmento}`;
}

// --- Listing -------------------------------------------------------------------------------------

/** What the service says of each link, by its id; nothing when it gave no list. */
async function delServicio(config: Config): Promise<Map<number, Campos> | undefined> {
  const respuesta = await llamarAlServicio(config, 'GET', `${API_PREVENTA}/vinculos`).catch(() => undefined);
  const vinculos = respuesta?.ok && respuesta.cuerpo.vinculos;
  if (!Array.isArray(vinculos)) return undefined;
  return new Map(
    vinculos
      .map(campos)
      .map((remoto) => [idDe(remoto.id), remoto] as const)
      .filter(([id]) => id > 0),
  );
}

/** The service's answer to a linking may still be on its way for this long. */
const RECIEN_CREADO_MS = 5 * 60_000;

/** Each side drops what the other lacks. The list can't know of a link made after `conocidos` were read. */
async function conciliar(db: Base, conocidos: readonly Vinculo[], remotos: ReadonlyMap<number, Campos>) {
  const perdidos = conocidos.map((v) => v.id).filter((id) => !remotos.has(id));
  quitarVinculos(db, perdidos, { borrar: false });
  const locales = new Set(leerPreventa(db).vinculos.map((v) => v.id));
  const huerfanos = [...remotos]
    .filter(
      ([id, { creado }]) => !locales.has(id) && Date.parse(texto(creado)) < Date.now() - RECIEN_CREADO_MS,
    )
    .map(([id]) => id);
  await borrarEnServicio(db, huerfanos);
}

function aTelefono(
  db: Base,
  { id, tipo, nombre, usuarioId, creado }: Vinculo,
  remoto: Campos = {},
): Telefono {
  const ultimoUso = textoONulo(remoto.ultimoUso);
  return {
    id,
    tipo,
    nombre,
    persona: obtenerFilaUsuario(db, usuarioId)?.nombre ?? '',
    usuarioId,
    creado,
    vinculado: remoto.vinculado === true,
    ultimoUso: ultimoUso && Date.parse(ultimoUso) ? ultimoUso : null,
    bloqueado: remoto.bloqueado === true,
    pendientes: Math.max(0, enteroDe(remoto.pendientes)),
  };
}
