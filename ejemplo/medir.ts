/**
 * npm run medir: in a large shop, how long what people feel takes beside its floor, and how long a scan waits during
 * each heavy job.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { esClaveDe } from '#shared/tablas.ts';
import { leerOpciones } from '../scripts/opciones.ts';
import { ALAS } from './medidas/alas/index.ts';
import { TITULOS_ESPERAS } from './medidas/banco/esperas.ts';
import { enUnaCopia, llenarUnaVez } from './medidas/banco/locales.ts';
import { mostrar } from './medidas/banco/tabla.ts';
import { medirTiempos, TITULOS_TIEMPOS } from './medidas/banco/tiempos.ts';

const USO = `Mide lo que la gente siente en un local grande, y cuánto espera un escaneo durante cada trabajo pesado:
  npm run medir -- [--productos N] [--ventas N] [--ala NOMBRE]...
Alas: ${Object.keys(ALAS).join(', ')}`;
const { values } = leerOpciones(USO, {
  options: {
    productos: { type: 'string', default: '20000' },
    ventas: { type: 'string', default: '100000' },
    ala: { type: 'string', multiple: true, default: Object.keys(ALAS) },
  },
});
const tamano = { productos: Number(values.productos), ventas: Number(values.ventas) };

// The service's notices would land among the rows. They stay in its log, and its errors still show.
console.log = () => {};

const alas = values.ala.map((nombre) => {
  if (!esClaveDe(ALAS, nombre))
    throw new Error(`No hay un ala ${nombre}: son ${Object.keys(ALAS).join(', ')}`);
  const ala = ALAS[nombre];
  return { nombre, ala, archivo: llenarUnaVez(ala.local(tamano)) };
});

mostrar(`\n${TITULOS_TIEMPOS}`);
for (const { ala, archivo } of alas) await enUnaCopia(archivo, (carpeta) => medirTiempos(ala, carpeta));

mostrar(`\n${TITULOS_ESPERAS}`);
// Each in a process of its own, as a shop's service: what one wing's jobs leave in memory would stop another's scans.
for (const { nombre, archivo } of alas) {
  const aparte = fork(new URL('./medidas/banco/esperasAparte.ts', import.meta.url), [nombre, archivo], {
    execArgv: ['--import', 'tsx'],
  });
  const [codigo] = await once(aparte, 'exit');
  if (codigo !== 0) process.exit(1);
}
