/**
 * npm run medir: in a large shop, how long what people feel takes beside its floor, and how long a scan waits during
 * each heavy job. With --anos, also how much longer each takes there than in the same shop after its first year.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { esClaveDe } from '#shared/tablas.ts';
import { leerOpciones } from '../scripts/opciones.ts';
import { ALAS } from './medidas/alas/index.ts';
import { DE_LAS_ESPERAS, TITULOS_ESPERAS } from './medidas/banco/esperas.ts';
import { enUnaCopia, llenarUnaVez } from './medidas/banco/locales.ts';
import { type Medicion, mostrar, renglon } from './medidas/banco/tabla.ts';
import { medirTiempos, TITULOS_TIEMPOS } from './medidas/banco/tiempos.ts';

const USO = `Mide lo que la gente siente en un local grande, y cuánto espera un escaneo durante cada trabajo pesado:
  npm run medir -- [--productos N] [--ventas N] [--anos N] [--ala NOMBRE]...
Con --anos, el local los tiene (las ventas son las de sus últimos cuatro meses), y se ve cuánto más tarda que con uno.
Alas: ${Object.keys(ALAS).join(', ')}`;
const { values } = leerOpciones(USO, {
  options: {
    productos: { type: 'string', default: '20000' },
    ventas: { type: 'string' },
    anos: { type: 'string' },
    ala: { type: 'string', multiple: true, default: Object.keys(ALAS) },
  },
});
const anos = values.anos === undefined ? undefined : Number(values.anos);
const tamano = {
  productos: Number(values.productos),
  ventas: Number(values.ventas ?? (anos ? 25_000 : 100_000)),
};

// The service's notices would land among the rows. They stay in its log, and its errors still show.
console.log = () => {};

const alas = values.ala.map((nombre) => {
  if (!esClaveDe(ALAS, nombre))
    throw new Error(`No hay un ala ${nombre}: son ${Object.keys(ALAS).join(', ')}`);
  const local = ALAS[nombre].local(tamano);
  const deUnAnio = anos && local.dias ? llenarUnaVez(local, 1) : undefined;
  return { nombre, archivo: llenarUnaVez(local, anos), deUnAnio };
});
type Nombre = (typeof alas)[number]['nombre'];

await mostrarTabla(TITULOS_TIEMPOS, (nombre, archivo, recibir) =>
  enUnaCopia(archivo, async (carpeta) => {
    for await (const medicion of medirTiempos(ALAS[nombre], carpeta)) recibir(medicion);
  }),
);

mostrar(`\n${DE_LAS_ESPERAS}`);
// Each in a process of its own, as a shop's service: what one wing's jobs leave in memory would stop another's scans.
await mostrarTabla(TITULOS_ESPERAS, async (nombre, archivo, recibir) => {
  const aparte = fork(new URL('./medidas/banco/esperasAparte.ts', import.meta.url), [nombre, archivo], {
    execArgv: ['--import', 'tsx'],
  });
  aparte.on('message', (medicion) => recibir(medicion as Medicion));
  const [codigo] = await once(aparte, 'exit');
  if (codigo !== 0) process.exit(1);
});

async function mostrarTabla(
  titulos: readonly [string, ...string[]],
  medir: (nombre: Nombre, archivo: string, recibir: (medicion: Medicion) => void) => Promise<void>,
): Promise<void> {
  const ultimo = anos ? [`${anos} a 1`] : [];
  mostrar(`\n${renglon(...titulos, ...ultimo)}`);
  for (const { nombre, archivo, deUnAnio } of alas) {
    const deJoven = new Map<string, number>();
    if (deUnAnio) await medir(nombre, deUnAnio, ({ que, tardo }) => deJoven.set(que, tardo));
    await medir(nombre, archivo, ({ que, cifras, tardo, nota = '' }) => {
      const antes = deJoven.get(que);
      const veces = anos ? [antes ? (tardo / antes).toFixed(1) : ''] : [];
      mostrar(`${renglon(que, ...cifras, ...veces)}   ${nota}`.trimEnd());
    });
  }
}
