/** A new PC gets the shop back from the rescue code alone. */
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Config } from '../../../config.ts';
import { revisar } from '../../../db/aparte.ts';
import type { Base } from '../../../db/conexion.ts';
import { borrarBases } from '../../../db/copias.ts';
import { borrarAjuste, guardarAjuste } from '../../nucleo/ajustes.ts';
import { normalizarCodigo } from '../../nucleo/alfabeto.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { campos, idDe, textoONulo } from '../../nucleo/entrada.ts';
import { ErrorUsuario, esDiscoLleno } from '../../nucleo/errores.ts';
import { registro } from '../../nucleo/registro.ts';
import { adoptarCodigoRescate, LARGO_CODIGO } from '../../nucleo/rescate.ts';
import { conModoRestaurando } from '../../nucleo/restaurando.ts';
import { leerRubro } from '../../nucleo/rubro.ts';
import { descartar, enviarJson, sinConexion } from '../../nucleo/servicioEnLinea.ts';
import { configurado } from '../../nucleo/sistema.ts';
import { AJUSTE_COPIAS } from '../enEstaPc.ts';
import { filaDeCopias } from '../fila.ts';
import { ponerEnUso } from '../restaurar.ts';
import { completarAdjuntos } from './adjuntos.ts';
import {
  abrirSobre,
  armarSobre,
  buscadorDe,
  descifrarArchivo,
  descifrarNota,
  type NotaDeCopia,
  type Sobre,
} from './cifrado.ts';
import { carpetaNube, guardarNube } from './estado.ts';
import { bajar } from './llamadas.ts';
import { intentarSobre } from './sobre.ts';

/**
 * Finds a shop's cloud copies by rescue code and puts one of them in use as this PC's database.
 * The list and the restore share one search: a lookup value derived from the code goes to the
 * service, the envelope that comes back is opened with the code to get the key, and the key
 * decrypts the copies' notes. A restore then downloads the sealed file, decrypts and checks it,
 * and only after that enters restoring mode for the swap. The copy's settings are rewritten for
 * this PC, and the new envelope and the attachments follow in the background.
 */
export interface CopiasEnLaNube {
  comercio: string | null;
  /** In the service's order, the newest first. */
  copias: ({ id: number; fecha: string } & NotaDeCopia)[];
}

/**
 * Throws a 409 when the database already belongs to a configured shop. The restore calls it right
 * before the swap, so a shop set up during the download isn't replaced.
 */
export function exigirSinConfigurar(db: Base): void {
  if (!configurado(db)) return;
  throw new ErrorUsuario(
    'Este sistema ya está configurado.',
    'Para volver a una copia usá Configuración → Copias de seguridad.',
    409,
  );
}

export async function buscarCopiasNube(
  config: Config | undefined,
  escrito: unknown,
): Promise<CopiasEnLaNube> {
  // The search also returns the key, which is left out of what the caller gets.
  const { comercio, copias } = await buscar(conServicio(config), leerCodigo(escrito));
  return { comercio, copias };
}

/**
 * Databases with a restore under way. The working files have fixed names, so two restores at once
 * would write over each other.
 */
const recuperando = new WeakSet<Base>();

/** With an id that isn't on the list, the newest copy. */
export async function restaurarDesdeNube(
  db: Base,
  config: Config | undefined,
  escrito: unknown,
  copiaId: unknown,
): Promise<{ comercio: string | null }> {
  // No await comes between this check and the mark, so two requests can't both pass. It stays
  // outside the try: a refused request must not erase the mark of the one still running.
  if (recuperando.has(db)) throw new ErrorUsuario('Ya se está recuperando una copia.', undefined, 409);
  recuperando.add(db);
  try {
    // Without the await, the finally would lift the mark while the restore was still going.
    return await recuperar(db, conServicio(config), leerCodigo(escrito), idDe(copiaId));
  } finally {
    recuperando.delete(db);
  }
}

async function recuperar(db: Base, config: Config, codigo: string, copiaId: number) {
  const { comercio, copias, clave } = await buscar(config, codigo);
  // With copies 9, 8 and 7 on the list, asking for 8 gives 8 and asking for 5 gives 9. An empty
  // list gives undefined, which the next line turns into an error.
  const elegida = copias.find(({ id }) => id === copiaId) ?? copias[0];
  if (!elegida) throw new ErrorUsuario('Todavía no hay copias en la nube de ese comercio.');
  // Made before the download, which needs its buscador. The same envelope is later stored in the
  // copy for sending.
  const sobre = await armarSobre(clave, codigo);
  const sellada = join(carpetaNube(config), 'recuperada.tvl');
  const enObra = join(carpetaNube(config), 'recuperada.db');
  try {
    await mkdir(carpetaNube(config), { recursive: true });
    await descargar(config, elegida.id, sobre.buscador, sellada);
    await abrir(sellada, enObra, clave);
    // Restoring mode starts only once the file is decrypted and checked, so the long download
    // happens outside it.
    await conModoRestaurando(db, () => {
      // The download may have taken half an hour.
      exigirSinConfigurar(db);
      return filaDeCopias.pedir(db, () =>
        ponerEnUso(db, enObra, (copia) => mudar(copia, codigo, clave, sobre)),
      );
    });
  } finally {
    await borrarBases(sellada, enObra);
  }
  // Not awaited: the restore is already done, and a failed sending is swallowed and leaves the
  // envelope stored for a later turn.
  void intentarSobre(db);
  void completarAdjuntos(db);
  registro.info(`Se recuperó la copia en la nube del ${elegida.fecha}`);
  return { comercio: leerComercio(db)?.nombre ?? comercio };
}

/** Makes the copy this PC's. */
function mudar(copia: Base, codigo: string, clave: Buffer, sobre: Sobre): void {
  if (!leerRubro(copia)) guardarAjuste(copia, 'rubro', 'general');
  borrarAjuste(copia, AJUSTE_COPIAS);
  // The copy may be older than the code in the owner's hand.
  adoptarCodigoRescate(copia, codigo);
  // With sobreAlRecuperar set, the envelope is sent marked as a recovery. Both fields hold the
  // same one, so a single acceptance clears them and dates sobreEnviado; until then no copy goes
  // up. The null ultima makes an upload due at once, whatever the other PC did that day.
  guardarNube(copia, {
    clave: clave.toString('hex'),
    activa: true,
    sobrePendiente: sobre,
    sobreAlRecuperar: sobre,
    sobreEnviado: null,
    ultima: null,
    ultimoIntento: null,
    ultimoError: null,
    buscador: sobre.buscador,
  });
}

function conServicio(config: Config | undefined): Config {
  if (config?.urlServicio) return config;
  throw new ErrorUsuario('Esta PC no está conectada al servicio.', 'Pedí ayuda a soporte.');
}

/**
 * Only the length is checked here. Whether the code is right shows later, when the service finds
 * it and the envelope opens.
 */
function leerCodigo(escrito: unknown): string {
  const codigo = normalizarCodigo(textoONulo(escrito));
  if (codigo.length === LARGO_CODIGO) return codigo;
  throw new ErrorUsuario('El código de rescate tiene 12 letras y números.', 'Copialo tal cual lo anotaste.');
}

// --- The search ----------------------------------------------------------------------------------

async function buscar(config: Config, codigo: string): Promise<CopiasEnLaNube & { clave: Buffer }> {
  // This request carries the derived value, not the code, which is used here to open the envelope.
  const hallado = campos(await preguntar(config, buscadorDe(codigo)));
  if (!Array.isArray(hallado.copias)) throw busquedaRechazada();
  const clave = await abrirSobre(hallado, codigo);
  if (!clave) {
    throw new ErrorUsuario(
      'Ese código no abre las copias.',
      'Usá el último código de rescate que generaste.',
    );
  }
  // An entry with id 7 stays; one with '7' or 1.5 is dropped, since the id goes into the download
  // path. A missing date doesn't drop the entry.
  const copias = hallado.copias
    .map(campos)
    .flatMap(({ id, fecha, nota }) =>
      typeof id === 'number' && Number.isSafeInteger(id)
        ? [{ id, fecha: textoONulo(fecha) ?? '', ...descifrarNota(clave, nota) }]
        : [],
    );
  return { comercio: textoONulo(hallado.comercio), copias, clave };
}

async function preguntar(config: Config, buscador: string): Promise<unknown> {
  const sinInternet = new ErrorUsuario(
    'No hay conexión a internet.',
    'Conectá la PC a internet y probá de nuevo.',
  );
  const respuesta = await enviarJson(config, '/api/v1/copias/buscar', { buscador }, 20).catch(() => {
    throw sinInternet;
  });
  if (!respuesta.ok) {
    await descartar(respuesta);
    throw busquedaRechazada(respuesta.status);
  }
  // Reading the body can fail because the connection broke midway or because it isn't JSON, and
  // the two get different messages.
  return respuesta.json().catch((error) => {
    throw sinConexion(error) ? sinInternet : busquedaRechazada();
  });
}

function busquedaRechazada(estado?: number): ErrorUsuario {
  switch (estado) {
    case 404:
      return new ErrorUsuario(
        'No encontramos copias con ese código.',
        'Revisalo letra por letra. Si generaste un código nuevo después, usá el último.',
      );
    case 429:
      return new ErrorUsuario('Hubo demasiados intentos.', 'Esperá 15 minutos y probá de nuevo.');
    default:
      return new ErrorUsuario(
        'No pudimos buscar tus copias.',
        'Probá de nuevo en un rato. Si sigue igual, pedí ayuda a soporte.',
      );
  }
}

// --- The download --------------------------------------------------------------------------------

async function descargar(config: Config, id: number, buscador: string, destino: string): Promise<void> {
  // A full disk passes through unchanged, since blaming the connection would send the owner to
  // retry in vain. Returning never lets it serve as a catch handler without altering the result's
  // type.
  const cortada = (error: unknown): never => {
    if (esDiscoLleno(error)) throw error;
    throw new ErrorUsuario('Se cortó la conexión mientras bajaba la copia.', 'Probá de nuevo.');
  };
  const respuesta = await bajar(config, `/api/v1/copias/${id}/archivo`, buscador, 30 * 60).catch(cortada);
  if (!respuesta.ok || !respuesta.body) {
    await descartar(respuesta);
    throw new ErrorUsuario('No pudimos bajar la copia.', 'Probá de nuevo en un rato.');
  }
  // Streams to disk without holding the copy in memory, and rejects if either the network or the
  // writing fails.
  await pipeline(respuesta.body, createWriteStream(destino)).catch(cortada);
}

async function abrir(sellada: string, destino: string, clave: Buffer): Promise<void> {
  const danada = new ErrorUsuario('La copia llegó dañada.', 'Probá de nuevo o elegí una copia anterior.');
  // Clears what an interrupted attempt may have left under the same name.
  await borrarBases(destino);
  await descifrarArchivo(sellada, destino, clave).catch((error) => {
    throw esDiscoLleno(error) ? error : danada;
  });
  // Decrypting without error isn't enough: the result must also pass the database check before it
  // can be swapped in.
  if (!(await revisar(destino))) throw danada;
}
