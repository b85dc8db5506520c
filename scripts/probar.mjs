/** Every check of the project. Arguments go to the test runner: npm test -- usuarios */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { construirPantallas } from '../frontend/construir.ts';
import { abrirNavegador } from '../frontend/pruebas/navegador.ts';
import { buscarNavegador } from '../src/plataforma/navegador/buscar.ts';
import { exigir, hay } from './sistema.mjs';

const abreNavegador = () =>
  abrirNavegador().then(
    (navegador) => navegador.close().then(() => true),
    () => false,
  );
await exigir({
  navegador: async () => buscarNavegador() !== undefined && abreNavegador(),
  openssl: () => hay('openssl'),
  pdftotext: () => hay('pdftotext'),
});
const revisiones = [
  'biome check',
  'tsc -p .',
  'tsc -p frontend',
  'tsc -p src/plataforma/navegador/pagina',
  'tsc -p en-linea/paginas',
];
console.log(`\nFormato, estilo y tipos: ${revisiones.join(', ')}`);
const terminan = revisiones.map((comando) => once(correr(comando), 'close'));
await construirPantallas();
for (const [codigo] of await Promise.all(terminan)) if (codigo !== 0) process.exit(1);

// One more than there are cores, since a test often waits. Each reads the sources once, so many more take longer.
const pruebas = ['vitest run', `--maxWorkers=${availableParallelism() + 1}`, ...process.argv.slice(2)].join(
  ' ',
);
console.log(`\nPruebas: ${pruebas}`);
const [codigo] = await once(correr(pruebas), 'close');
if (codigo !== 0) process.exit(1);

console.log(
  '\nNo se prueba lo que necesita Windows o el binario de Electron: el instalador, el cajón y la ayuda a distancia.',
);

function correr(comando) {
  return spawn(comando, { stdio: 'inherit', shell: true });
}
