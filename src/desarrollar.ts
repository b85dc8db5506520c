/** npm run desarrollar: the program on screens that follow their sources, with a menu of example businesses. */
import { execFileSync } from 'node:child_process';
import { join, resolve } from 'node:path';
import { createServer } from 'vite';
import { basesDesarrollo, faltaEjemplo } from './desarrollo.ts';
import { RAIZ } from './proyecto.ts';

const raiz = (process.env.TVL_RAIZ = resolve(process.env.TVL_RAIZ || RAIZ));
for (const { id, nombre, carpeta } of basesDesarrollo(raiz, '').filter(faltaEjemplo)) {
  console.log(`Creando ${nombre}...`);
  execFileSync(process.execPath, ['scripts/correr.mjs', 'ejemplo/llenar.ts', id, '--carpeta', carpeta], {
    cwd: RAIZ,
  });
}

const vite = await createServer({ configFile: join(RAIZ, 'frontend', 'vite.config.ts') });
// On its own it would end the process on this signal, before the database is closed.
process.removeAllListeners('SIGTERM');
process.env.TVL_PANTALLA_URL = (await vite.listen()).resolvedUrls?.local[0];
await import('./iniciar.ts');
