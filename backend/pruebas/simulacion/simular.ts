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
const pasos = (siNo: number) => Number(values.pasos ?? siNo);
const corridas = solo ? 1 : Number(values.corridas);

// The service's notices would land among the results.
console.log = () => {};

const comercio = (semilla: number) =>
  informar({ semilla, pasos: pasos(5000), ...(solo && { solo }), segundosParaAchicar: solo ? 0 : 120 });
const red = (semilla: number) => simularRed(semilla, pasos(600));

for (let semilla = primera; semilla < primera + corridas; semilla++) {
  let falla = values.red ? undefined : await comercio(semilla);
  // `--solo` names steps of the shop's.
  if (!falla && !solo) falla = await red(semilla);
  if (falla) {
    console.error(falla);
    process.exit(1);
  }
  console.info(`Semilla ${semilla}: todo en orden.`);
}
