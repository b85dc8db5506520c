/*
 * Runs the jobs of a wing one after another against a single server, with a code reader going
 * during each, and reports how long the codes had to wait. Each result is handed on as soon as it
 * is there. A reader is started once for each place where codes are scanned and reused by later
 * jobs.
 */
import { leerRubro } from '#servidor/lib/nucleo/rubro.ts';
import { cambiarRubro } from '#servidor/lib/nucleo/sistema.ts';
import type { Ala, Tarea } from '../ala.ts';
import { codigosDe, duenoDe } from '../comun.ts';
import { duenoPorHttp } from './dueno.ts';
import type { Acceso } from './http.ts';
import { encenderLector, type Lector } from './lector.ts';
import { encenderServidor } from './servidor.ts';
import { type Medicion, mediana, ms } from './tabla.ts';

const VECES = 3;
const TOLERADO_MS = 100;

export const DE_LAS_ESPERAS = `La peor espera de un código que pasa por el lector, en cada una de ${VECES} veces`;
export const TITULOS_ESPERAS = ['durante', 'mediana', 'peor', 'tarda'] as const;

/** Against the real service, which has this process's thread to itself while a job lasts. */
export async function* medirEsperas(ala: Ala, carpetaDatos: string): AsyncGenerator<Medicion> {
  const servidor = await encenderServidor(carpetaDatos);
  const { db, acceso } = servidor;
  const lectores = new Map<Acceso, Lector>();
  try {
    const dueno = duenoDe(db);
    const suRubro = leerRubro(db);
    for (const tarea of await ala.tareas(db, duenoPorHttp(dueno.id, acceso), servidor)) {
      const donde = tarea.seEscaneaEn ?? acceso;
      const lector = lectores.get(donde) ?? (await encenderLector(donde, codigosDe(db)));
      lectores.set(donde, lector);
      // Set before every job, so a trade asked for by one does not carry over to the next.
      cambiarRubro(db, tarea.rubro ?? suRubro, dueno);
      yield await medir(tarea, lector);
    }
  } finally {
    // Readers stop before the server is closed, also when a job throws or the consumer leaves
    // early.
    for (const lector of lectores.values()) lector.apagar();
    await ala.alTerminar?.();
    await servidor.cerrar();
  }
}

async function medir({ que, deUnaVez, preparar, hacer }: Tarea, lector: Lector): Promise<Medicion> {
  const esperas: number[] = [];
  const duraciones: number[] = [];
  for (let vez = 0; vez < VECES; vez++) {
    await preparar?.();
    await lector.empezar();
    const antes = performance.now();
    const fruto = await hacer();
    duraciones.push(performance.now() - antes);
    esperas.push(await lector.parar());
    // The result is counted after clock and reader have stopped, so a big answer adds to neither.
    // Written this way round, NaN throws just as 0 does.
    if (!((await fruto()) > 0)) throw new Error(`${que}: no dio nada, y así no se mide`);
  }
  // The worst wait decides the note: 20, 30 and 140 ms have a median of 30 and still mark the job,
  // unless it is a single transaction.
  const peor = Math.max(...esperas);
  return {
    que,
    cifras: [ms(mediana(esperas)), ms(peor), ms(mediana(duraciones))],
    tardo: Math.min(...duraciones),
    nota: deUnaVez ? 'una sola transacción' : peor >= TOLERADO_MS ? 'FRENA LA CAJA' : undefined,
  };
}
