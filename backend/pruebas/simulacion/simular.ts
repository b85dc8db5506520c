/** npm run simular -- [--semilla N] [--pasos N] [--corridas N] [--solo 3,17,42] [--red] */
import { parseArgs } from 'node:util';
import { informar } from './corrida.ts';
import { simularRed } from './red/corrida.ts';

const { values } = parseArgs({
  options: {
    semilla: { type: 'string' },
    pasos: { type: 'string' },
    corridas: { type: 'string', default: '20' },
    solo: { type: 'string' },
    red: { type: 'boolean' },
  },
});
const solo = values.solo?.split(',').map(Number);
const primera = values.semilla === undefined ? Date.now() % 1_000_000 : Number(values.semilla);
const pasos = Number(values.pasos ?? (values.red ? 600 : 5000));
const corridas = solo ? 1 : Number(values.corridas);

// The service's notices would land among the results.
console.log = () => {};

for (let semilla = primera; semilla < primera + corridas; semilla++) {
  const falla = values.red
    ? await simularRed(semilla, pasos)
    : await informar({ semilla, pasos, ...(solo && { solo }), segundosParaAchicar: solo ? 0 : 120 });
  if (falla) {
    console.error(falla);
    process.exit(1);
  }
  console.info(`Semilla ${semilla}: todo en orden.`);
}
