/** npm run simular -- [--semilla N] [--pasos N] [--corridas N] [--solo 3,17,42] */
import { parseArgs } from 'node:util';
import { informar } from './corrida.ts';

const { values } = parseArgs({
  options: {
    semilla: { type: 'string' },
    pasos: { type: 'string', default: '5000' },
    corridas: { type: 'string', default: '20' },
    solo: { type: 'string' },
  },
});
const solo = values.solo?.split(',').map(Number);
const primera = values.semilla === undefined ? Date.now() % 1_000_000 : Number(values.semilla);
const corridas = solo ? 1 : Number(values.corridas);

// The service's notices would land among the results.
console.log = () => {};

for (let semilla = primera; semilla < primera + corridas; semilla++) {
  const falla = await informar({
    semilla,
    pasos: Number(values.pasos),
    ...(solo && { solo }),
    segundosParaAchicar: solo ? 0 : 120,
  });
  if (falla) {
    console.error(falla);
    process.exit(1);
  }
  console.info(`Semilla ${semilla}: todo en orden.`);
}
