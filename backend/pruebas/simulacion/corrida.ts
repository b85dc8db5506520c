import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';
import { eleccion } from '../azar.ts';
import { ALAS } from './alas/index.ts';
import { segunPeso } from './elegir.ts';
import { type Desorden, desordenes, desordenesAlFinal } from './orden.ts';
import { abrirTienda, darPaso, type TiendaAbierta } from './tienda.ts';

/** A shop in which people do anything at any time, through the real operations, the same way for every seed. */

const PASOS = ALAS.flatMap(({ pasos }) => pasos);

interface Falla {
  /** The step at which it showed. */
  numero: number;
  nombre: string;
  que: string;
}

/** Simulates, and tells of a failure with the command that repeats it in as few steps as it could find. */
export async function informar(corrida: {
  semilla: number;
  pasos: number;
  solo?: readonly number[];
  segundosParaAchicar: number;
}): Promise<string | undefined> {
  const { semilla, segundosParaAchicar } = corrida;
  const numeros = corrida.solo ?? Array.from({ length: corrida.pasos }, (_, i) => i);
  const falla = await simular(semilla, numeros, 20);
  if (!falla) return undefined;
  const hastaLaFalla = numeros.slice(0, numeros.indexOf(falla.numero) + 1);
  const pocos = await achicar(semilla, hastaLaFalla, Date.now() + segundosParaAchicar * 1000);
  const { numero, nombre, que } = (await simular(semilla, pocos, 1)) ?? falla;
  return [
    `Falló la simulación con la semilla ${semilla}.`,
    `En el paso ${numero}, al ${nombre}:`,
    que,
    `Para repetirlo: npm run simular -- --semilla ${semilla} --solo ${pocos.join(',')}`,
  ].join('\n');
}

/**
 * Runs those steps of the seed, and looks at the books after every so many and after the last. A step's choices
 * depend on its own number and on what it finds, so any of them can be left out and the rest still runs.
 */
async function simular(
  semilla: number,
  numeros: readonly number[],
  cadaCuanto: number,
): Promise<Falla | undefined> {
  const tienda = abrirTienda();
  try {
    for (const [i, numero] of numeros.entries()) {
      const uno = eleccion(semilla * 1_000_003 + numero);
      const paso = segunPeso(uno, PASOS);
      const revisar = i === numeros.length - 1 ? desordenesAlFinal : i % cadaCuanto === 0 && desordenes;
      const que =
        (await intentar(tienda, () => darPaso(tienda, uno, paso))) ||
        (revisar && (await revisar(tienda.db)).map(describir).join('\n'));
      if (que) return { numero, nombre: paso.nombre, que };
    }
    return undefined;
  } finally {
    await tienda.cerrar();
  }
}

/** What went wrong, if anything did: a refusal that wrote nothing is no fault. */
async function intentar({ escrituras }: TiendaAbierta, hacer: () => unknown): Promise<string | undefined> {
  const antes = escrituras();
  try {
    await hacer();
  } catch (error) {
    if (!(error instanceof ErrorUsuario)) return (error instanceof Error && error.stack) || String(error);
    if (escrituras() !== antes) return `Rechazó y dejó algo escrito: ${error.message}`;
  }
  return undefined;
}

function describir({ invariante, contradicen }: Desorden): string {
  return `No se cumple: ${invariante}.\n${JSON.stringify(contradicen, null, 2)}`;
}

/** Leaves out whatever the failure doesn't need: halves, quarters... of the steps, as long as it still fails. */
async function achicar(
  semilla: number,
  numeros: readonly number[],
  hasta: number,
): Promise<readonly number[]> {
  let quedan = numeros;
  for (let tramo = Math.ceil(quedan.length / 2); tramo >= 1; tramo = tramo === 1 ? 0 : Math.ceil(tramo / 2)) {
    for (let desde = 0; desde < quedan.length && Date.now() < hasta; ) {
      const sin = [...quedan.slice(0, desde), ...quedan.slice(desde + tramo)];
      if (sin.length > 0 && (await simular(semilla, sin, sin.length))) quedan = sin;
      else desde += tramo;
    }
  }
  return quedan;
}
