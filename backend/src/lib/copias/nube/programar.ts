import { rmSync } from 'node:fs';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { conSusLaterales } from '../../../db/copias.ts';
import { programarEnLinea } from '../../nucleo/periodico.ts';
import { rutaEnObra } from '../restaurar.ts';
import { carpetaNube } from './estado.ts';
import { registrarCopiaNube, sobreSellado } from './sobre.ts';
import { subirCopiaNube } from './subir.ts';

/** Listens for rescue codes and looks every hour whether a copy is due. The stop doesn't wait for an upload. */
export function programarCopiaNube(db: Base, config: Config): () => Promise<void> {
  barrer(carpetaNube(config), ...conSusLaterales(rutaEnObra(config)));
  registrarCopiaNube(db);
  const horario = { nombre: 'la copia en la nube', primeraMs: 3 * 60_000, cadaMs: 3_600_000 };
  const detener = programarEnLinea(db, horario, () => subirCopiaNube(db));
  return () => {
    detener();
    return sobreSellado(db);
  };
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
