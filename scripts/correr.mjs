/**
 * node scripts/correr.mjs FILE.ts [arguments]: prepares the clone and runs a TypeScript file in this same process,
 * so that signals and the exit code are its own.
 */
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { preparar } from './preparar.mjs';

if (process.env.npm_lifecycle_event) terminarConNpm();
await preparar();
const { register } = await import('tsx/esm/api');
register();
process.argv.splice(1, 1);
await import(pathToFileURL(resolve(process.argv[1])).href);

// The shell that npm starts dies of a signal without passing it on: whoever stops npm means this process.
function terminarConNpm() {
  const { ppid } = process;
  setInterval(() => process.ppid !== ppid && process.kill(process.pid, 'SIGTERM'), 200).unref();
}
