import { rmSync } from 'node:fs';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { conSusLaterales } from '../../../db/copias.ts';
import { enviarReportes } from '../../enLinea/reportesDeError.ts';
import { sincronizarSugerencias } from '../../enLinea/sugerencias.ts';
import { programarPeriodico } from '../../nucleo/periodico.ts';
import { servicioDisponible } from '../../nucleo/servicioEnLinea.ts';
import { rutaEnObra } from '../restaurar.ts';
import { carpetaNube } from './estado.ts';
import { registrarCopiaNube, sobreSellado } from './sobre.ts';
import { subirCopiaNube } from './subir.ts';

/** Listens for rescue codes and, every hour, sends what waits. The stop doesn't wait for an upload. */
export function programarCopiaNube(db: Base, config: Config): () => Promise<void> {
  barrer(carpetaNube(config), ...conSusLaterales(rutaEnObra(config)));
  registrarCopiaNube(db);
  const horario = { nombre: 'el envío de cada hora', primeraMs: 3 * 60_000, cadaMs: 3_600_000 };
  const conReloj = servicioDisponible(db) && !config.sinServicioAutomatico;
  const detener = conReloj ? programarPeriodico(db, horario, () => enviarLoQueEspera(db)) : undefined;
  return () => {
    detener?.();
    return sobreSellado(db);
  };
}

/** A slow upload holds neither the other two nor their next turn. */
function enviarLoQueEspera(db: Base): Promise<unknown> {
  void subirCopiaNube(db);
  return Promise.all([enviarReportes(db), sincronizarSugerencias(db)]);
}

/** The working files of whatever the last run of the program left unfinished. */
function barrer(...rutas: readonly string[]): void {
  for (const ruta of rutas) {
    try {
      rmSync(ruta, { recursive: true, force: true });
    } catch {
      // Whoever uses it next deletes it first.
    }
  }
}
