/** Every check of the project. Arguments go to the test runner: npm test -- usuarios */
import { spawnSync } from 'node:child_process';
import { availableParallelism } from 'node:os';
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
// One more than there are cores, since a test often waits. Each reads the sources once, so many more take longer.
const A_LA_VEZ = availableParallelism() + 1;
const revisiones = [
  ['Formato y estilo', 'biome check'],
  ['Tipos', 'tsc -p .'],
  ['Tipos de las pantallas', 'tsc -p frontend'],
  ['Tipos de lo que corre en las ventanas', 'tsc -p src/plataforma/navegador/pagina'],
  ['Tipos de las páginas para celulares', 'tsc -p en-linea/paginas'],
  ['Pruebas', [`vitest run --maxWorkers=${A_LA_VEZ}`, ...process.argv.slice(2)].join(' ')],
];
for (const [nombre, comando] of revisiones) {
  console.log(`\n${nombre}: ${comando}`);
  const { status } = spawnSync(comando, { stdio: 'inherit', shell: true });
  if (status !== 0) process.exit(status ?? 1);
}
console.log(
  '\nNo se prueba lo que necesita Windows o el binario de Electron: el instalador, el cajón y la ayuda a distancia.',
);
