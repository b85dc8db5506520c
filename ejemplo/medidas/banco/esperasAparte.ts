/** One wing's waits, in a process of its own. */
import { ALAS } from '../alas/index.ts';
import { medirEsperas } from './esperas.ts';
import { enUnaCopia } from './locales.ts';

const [nombre, archivo = ''] = process.argv.slice(2);
console.log = () => {};
await enUnaCopia(archivo, (carpeta) => medirEsperas(ALAS[nombre as keyof typeof ALAS], carpeta));
process.exit();
