/** The process of `Lector`. It answers each order with the longest wait so far, and dies of a scan that fails. */
import { type Acceso, pedir } from './http.ts';

interface Puesto {
  acceso: Acceso;
  codigos: readonly string[];
}

export type Orden = Puesto | 'empezar' | 'parar';

/** The first scans of a service compile its code: they are no job's doing. */
const PARA_CALENTAR = 300;

let pasados = 0;
let peor = 0;
let sigue = false;

const contestar = () => process.send?.(peor);

process.once('message', async (puesto: Puesto) => {
  while (pasados < PARA_CALENTAR) await pasar(puesto);
  process.on('message', (orden: Orden) => {
    sigue = orden === 'empezar';
    if (sigue) void pasarSinPausa(puesto);
  });
  contestar();
});
contestar();

async function pasarSinPausa(puesto: Puesto): Promise<void> {
  await pasar(puesto);
  peor = 0;
  contestar();
  while (sigue) peor = Math.max(peor, await pasar(puesto));
  contestar();
}

async function pasar({ acceso, codigos }: Puesto): Promise<number> {
  const codigo = codigos[(++pasados * 7919) % codigos.length] ?? '';
  const antes = performance.now();
  await pedir(acceso, `/productos/leer-codigo?c=${encodeURIComponent(codigo)}`);
  return performance.now() - antes;
}
