/*
 * Builds a summary of the business for each linked phone, encrypts it for that link and uploads it
 * to the online service, on a schedule or when another module asks. A pass first tidies both
 * sides: orphans at the service, links that no longer hold and deletions still pending. Only then
 * does it work out which summaries to send, post them in one request and store the outcome with
 * the links. Between those steps it asks `sigue` whether it may go on with this database, and
 * stops when it may not.
 */
import {
  CELULAR_ETIQUETA_CIFRAR,
  CELULAR_MINUTOS,
  CELULAR_MINUTOS_SIN_CAMBIOS,
  celularAad,
  type ResumenCelular,
} from '#shared/celular.ts';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { idsDe } from '../../nucleo/entrada.ts';
import { mensajeDe } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { registro } from '../../nucleo/registro.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { configServicio, falloDe } from '../../nucleo/servicioEnLinea.ts';
import {
  borrarEnServicio,
  borrarHuerfanos,
  llamar,
  vinculosDelServicio,
} from '../../nucleo/telefonos/servicio.ts';
import { cifrar, hashDeContenido } from '../../nucleo/telefonos/sobre.ts';
import { cambiarVinculados, conEnvios, estaAlDia, type Vigente } from '../../nucleo/telefonos/vinculos.ts';
import { armarResumen, cifrasDe } from './resumen.ts';
import { CELULAR, leerCelular, revisarVinculos } from './vinculos.ts';

/**
 * Drops the links that no longer hold, and leaves each of the others its summary at the service: forced, also those
 * that haven't changed. Never fails.
 */
export const enviarCelular = deAUna(async (db, forzar) => {
  const sigue = vigilarBase(db);
  try {
    const config = sigue() && configServicio(db);
    if (config) await pasada(db, config, forzar, sigue);
  } catch (error) {
    if (sigue()) registro.info(`No se pudo mandar el resumen al celular: ${mensajeDe(error)}`);
  }
});

/**
 * Runs without `forzar`, so a summary that `estaAlDia` finds up to date is skipped. The first run
 * waits a minute.
 */
export function programarCelular(db: Base): () => void {
  const horario = { nombre: 'el envío al celular', primeraMs: 60_000, cadaMs: CELULAR_MINUTOS * 60_000 };
  return programarEnLinea(db, horario, () => enviarCelular(db));
}

/**
 * The key and the associated data both belong to the link, so the summary is encrypted anew for
 * each phone, even when two people see the same.
 */
export function cifrarResumen(clave: Buffer, vinculoId: number, resumen: ResumenCelular): string {
  return cifrar(clave, CELULAR_ETIQUETA_CIFRAR, celularAad(vinculoId), resumen);
}

async function pasada(db: Base, config: Config, forzar: boolean, sigue: () => boolean): Promise<void> {
  const remotos = await vinculosDelServicio(config, CELULAR);
  if (remotos && sigue()) await borrarHuerfanos(db, CELULAR, remotos);
  if (!sigue()) return;
  const { vigentes } = revisarVinculos(db);
  // Read again here because `revisarVinculos` may just have dropped links.
  await borrarEnServicio(db, CELULAR, leerCelular(db).pendientesBorrar);
  if (!sigue()) return;

  const ahora = new Date();
  const envios = await queMandar(db, vigentes, forzar, ahora);
  if (envios.length === 0 || !sigue()) return;
  const resultado = await subir(config, envios);
  if (!sigue()) return;
  // The callback filters the links it is handed, not `vigentes`, which were read before the
  // upload. A failure stores only its error: the hashes stay as they were, so what wasn't
  // delivered doesn't pass for sent.
  cambiarVinculados(db, CELULAR, ({ vinculos }) => {
    if ('ultimoError' in resultado) return resultado;
    const quedan = vinculos.filter((v) => !resultado.borrados.includes(v.id));
    return {
      vinculos: conEnvios(quedan, new Map(envios.map((e) => [e.id, e.hash])), ahora),
      ultimoError: null,
    };
  });
}

interface Envio {
  id: number;
  hash: string;
  datos: string;
}

async function queMandar(db: Base, vigentes: readonly Vigente[], forzar: boolean, ahora: Date) {
  const funciones = funcionesActivas(db);
  // With the function off nothing is sent, though the tidying in `pasada` has already been done.
  if (!funciones.has('panel_celular')) return [];
  // One set of figures for the whole loop, so ten phones don't repeat the same queries.
  const cifras = cifrasDe(db, ahora);
  const envios: Envio[] = [];
  for (const { vinculo, persona, clave } of vigentes) {
    const resumen = await armarResumen(db, persona, funciones, ahora, cifras);
    const hash = hashDeContenido(resumen);
    if (forzar || !estaAlDia(vinculo, hash, ahora, CELULAR_MINUTOS_SIN_CAMBIOS))
      envios.push({ id: vinculo.id, hash, datos: cifrarResumen(clave, vinculo.id, resumen) });
  }
  return envios;
}

async function subir(
  config: Config,
  envios: readonly Envio[],
): Promise<{ borrados: number[] } | { ultimoError: string }> {
  try {
    const vinculos = envios.map(({ id, datos }) => ({ id, datos }));
    const respuesta = await llamar(config, CELULAR, 'POST', '/datos', { vinculos });
    const { borrados } = respuesta.cuerpo;
    // An accepted answer without its `borrados` list counts as a failure too.
    return respuesta.ok && Array.isArray(borrados)
      ? { borrados: idsDe(borrados) }
      : { ultimoError: falloDe(respuesta) };
  } catch (error) {
    return { ultimoError: mensajeDe(error) };
  }
}
