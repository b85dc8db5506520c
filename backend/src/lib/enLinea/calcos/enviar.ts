/*
 * Brings the decal pages at the service into line with the shop's record. A pass drops the decals
 * of vehicles that are no longer active, sends the queued deletions, and then builds, encrypts and
 * uploads pages in batches. The record can change during any wait on the service, so results are
 * written onto it as it then stands, and `sigue` is asked again before each such write. A failed
 * upload ends the pass and leaves its message in the record, while the batches noted before it
 * stay noted.
 */
import { setImmediate } from 'node:timers/promises';
import { CALCOS_POR_TANDA, MINUTOS_CALCOS } from '#shared/calco.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, sql } from '../../../db/sql.ts';
import { Fila } from '../../nucleo/deAUna.ts';
import { mensajeDe } from '../../nucleo/errores.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { registro } from '../../nucleo/registro.ts';
import { enTandas } from '../../nucleo/respiro.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { configServicio, falloDe, llamarAlServicio } from '../../nucleo/servicioEnLinea.ts';
import { hashDeContenido } from '../../nucleo/telefonos/sobre.ts';
import { calcosActivos, cambiarCadaCalco, cambiarCalcos, leerCalcos, quitarCalcos } from './estado.ts';
import { cifrarCalco, datosCalcos } from './pagina.ts';

const fila = new Fila();

/**
 * Deletes the pages of the decals that were dropped and uploads those that changed, of all vehicles or of some: forced,
 * also those that didn't. A failure is noted, and left to the next pass.
 */
export function enviarCalcos(db: Base, forzar = false, vehiculos?: readonly number[]): Promise<void> {
  return fila.pedir(db, () => pasada(db, forzar, vehiculos));
}

export function programarCalcos(db: Base): () => void {
  const horario = { nombre: 'el envío de los calcos', primeraMs: 60_000, cadaMs: MINUTOS_CALCOS * 60_000 };
  return programarEnLinea(db, horario, () => enviarCalcos(db));
}

async function pasada(db: Base, forzar: boolean, vehiculos: readonly number[] | undefined): Promise<void> {
  const config = configServicio(db);
  const sigue = vigilarBase(db);
  if (!config || !sigue() || !calcosActivos(db)) return;
  let ultimoError: string | null = null;
  // The order matters: orphans are queued first so that their pages can be deleted in this same
  // pass.
  try {
    quitarHuerfanos(db);
    await borrarPendientes(db, config, sigue);
    if (sigue()) await subirPaginas(db, config, sigue, forzar, vehiculos);
  } catch (error) {
    ultimoError = mensajeDe(error);
  }
  if (!sigue()) return;
  if (ultimoError) registro.info(`Calcos con QR: no se pudieron subir (${ultimoError})`);
  // The message is stored only when it differs, which spares rewriting the whole record. A pass
  // without errors stores null and so clears an earlier message.
  if (leerCalcos(db).ultimoError !== ultimoError) cambiarCalcos(db, () => ({ ultimoError }));
}

const API = '/api/v1/calcos';

/**
 * A vehicle that was deleted and one that was switched off are alike here: neither comes back from
 * the query. The record's keys are text, hence the conversion to numbers.
 */
function quitarHuerfanos(db: Base): void {
  const conCalco = Object.keys(leerCalcos(db).porVehiculo).map(Number);
  const activos = new Set(
    columna<number>(db, sql`SELECT id FROM vehiculos WHERE id IN ${conjunto(conCalco)} AND activo = 1`),
  );
  quitarCalcos(
    db,
    conCalco.filter((id) => !activos.has(id)),
  );
}

async function borrarPendientes(db: Base, config: Config, sigue: () => boolean): Promise<void> {
  const { pendientesBorrar: ids, titulo } = leerCalcos(db);
  if (ids.length === 0) return;
  // A refused deletion doesn't throw: the ids stay queued and the uploads still get their turn.
  const { ok } = await llamarAlServicio(config, 'POST', `${API}/borrar`, { ids, titulo });
  if (!ok || !sigue()) return;
  // Just the ids that were sent leave the queue. If a and b were sent and c was queued during the
  // wait, c remains.
  cambiarCalcos(db, ({ pendientesBorrar }) => ({
    pendientesBorrar: pendientesBorrar.filter((id) => !ids.includes(id)),
  }));
}

/** Pages that are put together in one turn. */
const POR_TURNO = 25;

async function subirPaginas(
  db: Base,
  config: Config,
  sigue: () => boolean,
  forzar: boolean,
  vehiculos: readonly number[] | undefined,
): Promise<void> {
  const ahora = new Date();
  const { porVehiculo, titulo } = leerCalcos(db);
  const paginas: { id: string; hash: string; datos: string }[] = [];
  for await (const tanda of enTandas(vehiculos ?? Object.keys(porVehiculo).map(Number), POR_TURNO)) {
    for (const [vehiculoId, pagina] of datosCalcos(db, tanda, ahora)) {
      // The caller's list may name vehicles without a decal; they are passed over.
      const calco = porVehiculo[vehiculoId];
      const hash = hashDeContenido(pagina);
      if (!calco || (!forzar && hash === calco.ultimoHash)) continue;
      paginas.push({
        id: calco.id,
        hash,
        datos: cifrarCalco(Buffer.from(calco.clave, 'hex'), calco.id, pagina),
      });
    }
  }

  while (paginas.length > 0 && sigue()) {
    const tanda = paginas.splice(0, CALCOS_POR_TANDA);
    const calcos = tanda.map(({ id, datos }) => ({ id, datos }));
    const respuesta = await llamarAlServicio(config, 'POST', `${API}/datos`, { calcos, titulo });
    if (!respuesta.ok) throw new Error(falloDe(respuesta));
    // Noted batch by batch, so a failure in the third doesn't make the first two count as unsent.
    if (sigue()) anotarEnvio(db, new Map(tanda.map(({ id, hash }) => [id, hash])), ahora);
    // The record holds every decal: writing it was a turn's work.
    await setImmediate();
  }
}

/** By the decal's id: its vehicle may have got another one during the wait. */
function anotarEnvio(db: Base, hashes: ReadonlyMap<string, string>, ahora: Date): void {
  cambiarCadaCalco(db, (calco) => {
    const ultimoHash = hashes.get(calco.id);
    return ultimoHash ? { ...calco, ultimoHash, ultimoEnvio: ahora.toISOString() } : calco;
  });
}
