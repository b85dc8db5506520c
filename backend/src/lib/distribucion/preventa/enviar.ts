/*
 * Uploads an encrypted catalogue to the service for each linked phone of an active type and notes
 * what came of it. A run first drops the links that no longer hold, then sends the pending
 * deletions, and then takes the phones in turn: build, hash, compare with the last send, encrypt,
 * upload. The outcome goes back into the stored links, or into one error text for the whole run.
 * `sigue` is asked again after waits, and once it says no the run ends without writing its
 * results.
 */
import { setImmediate } from 'node:timers/promises';
import { PREVENTA_MINUTOS_SIN_CAMBIOS } from '#shared/preventa.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { idsDe } from '../../nucleo/entrada.ts';
import { mensajeDe } from '../../nucleo/errores.ts';
import { registro } from '../../nucleo/registro.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { falloDe } from '../../nucleo/servicioEnLinea.ts';
import { borrarEnServicio, llamar } from '../../nucleo/telefonos/servicio.ts';
import { hashDeContenido } from '../../nucleo/telefonos/sobre.ts';
import {
  cambiarVinculados,
  conEnvios,
  estaAlDia,
  quitarVinculos,
  type Vigente,
} from '../../nucleo/telefonos/vinculos.ts';
import { armarCatalogoChofer } from './catalogoChofer.ts';
import { armarCatalogo, type Comun, leerComun } from './catalogoPreventista.ts';
import { recibirMensajes } from './mensajes.ts';
import { cifrarCatalogo } from './sobre.ts';
import {
  buscarVinculo,
  cambiarPreventa,
  leerPreventa,
  PREVENTA,
  revisarPreventa,
  servicioDeCelulares,
  tipoActivo,
  type Vinculo,
} from './vinculos.ts';

/** Leaves each phone its catalogue at the service: forced, also those that haven't changed. Never fails. */
export const enviarPreventa = deAUna(async (db, forzar): Promise<void> => {
  const sigue = vigilarBase(db);
  try {
    const config = sigue() && servicioDeCelulares(db);
    if (config) await enviarTodos(db, config, forzar, sigue);
  } catch (error) {
    if (sigue()) registro.info(`No se pudo mandar el catálogo a los preventistas: ${mensajeDe(error)}`);
  }
});

async function enviarTodos(db: Base, config: Config, forzar: boolean, sigue: () => boolean): Promise<void> {
  await desvincularCaidos(db);
  if (!sigue()) return;
  const telefonos = revisarPreventa(db).vigentes.filter(({ vinculo }) => tipoActivo(db, vinculo.tipo));
  await borrarEnServicio(db, PREVENTA, leerPreventa(db).pendientesBorrar);
  // One instant serves the whole run, so the catalogues, the freshness check and the noted sends
  // agree however long the uploads take.
  const ahora = new Date();
  const problemas: string[] = [];
  let intentados = 0;

  for await (const { vinculo, clave, catalogo } of catalogosDe(db, telefonos, ahora)) {
    const hash = hashDeContenido(catalogo);
    // Hashing is synchronous work on a large text; this lets other waiting work run before the
    // next heavy step.
    await setImmediate();
    if (!sigue()) return;
    // The link is looked up again because it may have been removed while its catalogue was being
    // built. `forzar` skips only the freshness check, not this one.
    if (
      !buscarVinculo(db, vinculo.id) ||
      (!forzar && estaAlDia(vinculo, hash, ahora, PREVENTA_MINUTOS_SIN_CAMBIOS))
    )
      continue;

    intentados++;
    const resultado = await subir(config, vinculo.id, cifrarCatalogo(clave, vinculo.id, catalogo));
    if (!sigue()) return;
    // The service has already reported this link as gone, so it is removed here without asking for
    // its deletion there.
    if (resultado === 'borrado') quitarVinculos(db, PREVENTA, [vinculo.id], { borrar: false });
    else if (resultado === 'guardado') anotarEnvio(db, vinculo.id, hash, ahora);
    else problemas.push(resultado.problema);
  }

  // When every phone was skipped, nothing was learnt about the service, so the earlier
  // `ultimoError` stays. After an upload it is replaced, and with no problems the empty join
  // becomes null.
  if (intentados === 0) return;
  const ultimoError = problemas.join('; ') || null;
  cambiarPreventa(db, () => ({ ultimoError }));
  if (ultimoError) registro.info(`Catálogo de los preventistas: ${ultimoError}`);
}

/**
 * The service deletes a link with its messages, so they are brought first: an order among them must leave word. Until
 * the service answers, such a link gets no catalogue and loads nothing.
 */
async function desvincularCaidos(db: Base): Promise<void> {
  const antes = revisarPreventa(db).fuera;
  if (antes.length === 0 || !(await recibirMensajes(db, true))) return;
  // Only links that were out both before and after the fetch go. With [3, 5] before and [5, 8]
  // after, only 5 is removed: 3 holds again, and 8 waits for a later run.
  const ids = revisarPreventa(db).fuera.filter((id) => antes.includes(id));
  if (ids.length === 0) return;
  quitarVinculos(db, PREVENTA, ids, { borrar: true });
  registro.info(
    `Celulares de preventistas o choferes desvinculados (la persona cambió el PIN, se dio de baja o ya no tiene el permiso): ${ids.length}`,
  );
}

/** One at a time: each may take megabytes. */
async function* catalogosDe(db: Base, telefonos: readonly Vigente<Vinculo>[], ahora: Date) {
  // Read for the first phone that isn't a driver's and reused for the rest; a run with drivers
  // only never reads it.
  let comun: Comun | undefined;
  for (const { vinculo, persona, clave } of telefonos) {
    const catalogo =
      vinculo.tipo === 'chofer'
        ? await armarCatalogoChofer(db, persona, ahora)
        : await armarCatalogo(db, persona, ahora, vinculo.id, (comun ??= await leerComun(db)));
    await setImmediate();
    yield { vinculo, clave, catalogo };
  }
}

async function subir(
  config: Config,
  id: number,
  datos: string,
): Promise<'guardado' | 'borrado' | { problema: string }> {
  await setImmediate();
  try {
    const respuesta = await llamar(config, PREVENTA, 'POST', '/datos', { vinculos: [{ id, datos }] });
    const { estado, cuerpo } = respuesta;
    if (estado === 413) return { problema: 'el catálogo es demasiado grande' };
    if (estado >= 300) return { problema: falloDe(respuesta) };
    // A successful status doesn't mean the catalogue was kept, so the body decides. Just one link
    // was sent, hence a positive `guardados` can only be this one.
    if (idsDe(cuerpo.borrados).includes(id)) return 'borrado';
    if (typeof cuerpo.guardados === 'number' && cuerpo.guardados > 0) return 'guardado';
    return { problema: `el catálogo del celular ${id} no se guardó (puede ser demasiado grande)` };
  } catch (error) {
    // A failed call becomes a problem of this phone, so the loop goes on to the next one.
    return { problema: mensajeDe(error) };
  }
}

function anotarEnvio(db: Base, id: number, hash: string, ahora: Date): void {
  cambiarVinculados(db, PREVENTA, ({ vinculos }) => ({
    vinculos: conEnvios(vinculos, new Map([[id, hash]]), ahora),
  }));
}
