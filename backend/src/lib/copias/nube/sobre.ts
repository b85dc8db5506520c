/** Keeps the online service's envelope in step with the rescue code in the owner's hand. */
import type { Base } from '../../../db/conexion.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { Fila } from '../../nucleo/deAUna.ts';
import { registro } from '../../nucleo/registro.ts';
import { escucharCodigoNuevo, huellaDelCodigo } from '../../nucleo/rescate.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { configServicio, enviarJson, identidad } from '../../nucleo/servicioEnLinea.ts';
import { armarSobre, huellaDeClave } from './cifrado.ts';
import { claveDeCopias, guardarNube, leerNube } from './estado.ts';
import { exigirExito } from './llamadas.ts';

const sellados = new WeakMap<Base, Promise<unknown>>();

export function registrarCopiaNube(db: Base): void {
  escucharCodigoNuevo(db, sellarConElNuevo);
}

function sellarConElNuevo(codigo: string, db: Base): void {
  if (!configServicio(db)) return;
  const clave = claveDeCopias(db);
  // Sealing takes a moment, off the thread. Should the power go in it, the state asks for another code.
  guardarNube(db, { sobrePendiente: null, sobreEnviado: null });
  const sellado = sellar(db, clave, codigo).catch((error) =>
    registro.error('No se pudo cerrar el sobre de las copias', error),
  );
  sellados.set(db, Promise.all([sellados.get(db), sellado]));
}

/** Waits out that moment. It never fails. */
export async function sobreSellado(db: Base): Promise<void> {
  await sellados.get(db);
}

async function sellar(db: Base, clave: Buffer, codigo: string): Promise<void> {
  const huella = huellaDelCodigo(db);
  const sobrePendiente = await armarSobre(clave, codigo);
  // The code's transaction may have failed, or a newer code taken its place.
  if (!db.open || huellaDelCodigo(db) !== huella) return;
  guardarNube(db, { sobrePendiente });
  void intentarSobre(db);
}

const fila = new Fila();

/** One at a time: an older envelope that arrived last would leave the owner's code opening nothing. */
export function enviarSobre(db: Base): Promise<void> {
  return fila.pedir(db, () => enviarPendiente(db));
}

/** What doesn't go now goes with the next turn. */
export async function intentarSobre(db: Base): Promise<void> {
  await enviarSobre(db).catch(() => {});
}

async function enviarPendiente(db: Base): Promise<void> {
  const config = configServicio(db);
  const nube = leerNube(db);
  const sobre = nube.sobreAlRecuperar ?? nube.sobrePendiente;
  if (!config || !sobre) return;
  const vigente = vigilarBase(db);
  const datos = {
    ...identidad(config),
    ...sobre,
    recupera: nube.sobreAlRecuperar !== null,
    huellaClave: huellaDeClave(claveDeCopias(db)),
    // For whoever looks for these copies from a new PC.
    comercio: leerComercio(db)?.nombre,
  };
  const respuesta = await enviarJson(config, '/api/v1/copias/sobre', datos, 20);
  await exigirExito(respuesta, ' al guardar el sobre');
  if (!vigente()) return;
  const { sobrePendiente, buscador } = leerNube(db);
  guardarNube(db, { sobreAlRecuperar: null, buscador: buscador && sobre.buscador });
  if (sobrePendiente?.sobre !== sobre.sobre) return nube.sobreAlRecuperar ? enviarPendiente(db) : undefined;
  guardarNube(db, { sobrePendiente: null, sobreEnviado: new Date().toISOString() });
}
