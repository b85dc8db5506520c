/** npm run simular: a shop, its network and its power cuts, at random. */
import { leerOpciones } from '../../../scripts/opciones.ts';
import { informar } from './corrida.ts';
import { simularApagones } from './red/apagones.ts';
import { simularRed } from './red/corrida.ts';

const USO = `Simula un local donde la gente hace cualquier cosa, y controla que sus cuentas cierren:
  npm run simular -- [--semilla N] [--pasos N] [--corridas N] [--solo 3,17,42] [--red | --apagones]`;
const { values } = leerOpciones(USO, {
  options: {
    semilla: { type: 'string' },
    pasos: { type: 'string' },
    corridas: { type: 'string', default: '20' },
    solo: { type: 'string' },
    red: { type: 'boolean' },
    apagones: { type: 'boolean' },
  },
});
const solo = values.solo?.split(',').map(Number);
/**
 * Without a seed the clock's last six digits serve: 1_700_000_123_456 gives 123456.
 */
const primera = values.semilla === undefined ? Date.now() % 1_000_000 : Number(values.semilla);
const pasos = (siNo: number) => Number(values.pasos ?? siNo);
/**
 * Step numbers mean something for one seed only, so `--solo` makes a single run.
 */
const corridas = solo ? 1 : Number(values.corridas);

// The service's notices would land among the results.
console.log = () => {};

const comercio = (semilla: number) =>
  informar({ semilla, pasos: pasos(5000), ...(solo && { solo }), segundosParaAchicar: solo ? 0 : 120 });
const red = (semilla: number) => simularRed(semilla, pasos(600));
/**
 * `--pasos` reaches the power cuts only with `--apagones`; otherwise a long run of the shop would
 * lengthen them too.
 */
const apagones = (semilla: number) => simularApagones(semilla, values.apagones ? pasos(30) : 30);

// `--solo` names steps of the shop's.
let partes = solo ? [comercio] : [comercio, red, apagones];
if (values.red) partes = [red];
// Given both flags, this one wins, and either of them overrides `--solo`.
if (values.apagones) partes = [apagones];

// Seed 7 with 3 runs tries 7, 8 and 9. The first failure ends the process with code 1, and later
// seeds are not tried.
for (let semilla = primera; semilla < primera + corridas; semilla++) {
  for (const parte of partes) {
    const falla = await parte(semilla);
    if (!falla) continue;
    console.error(falla);
    process.exit(1);
  }
  console.info(`Semilla ${semilla}: todo en orden.`);
}
