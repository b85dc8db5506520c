/** One wing's waits, in a process of its own, which sends each as soon as it has it. */
import { ALAS } from '../alas/index.ts';
import { medirEsperas } from './esperas.ts';
import { enUnaCopia } from './locales.ts';

const [nombre, archivo = ''] = process.argv.slice(2);
console.log = () => {};
await enUnaCopia(archivo, async (carpeta) => {
  for await (const medicion of medirEsperas(ALAS[nombre as keyof typeof ALAS], carpeta))
    process.send?.(medicion);
});
process.exit();
