import { onTestFinished } from 'vitest';
import type { Base } from '#en-linea/src/base.ts';
import { type Config, leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio } from '#en-linea/src/servicio.ts';
import { carpetaDePrueba } from './carpeta.ts';
import {
  abrirSuplente,
  type Contestacion,
  escuchar,
  type Intervenir,
  type Llamada,
  reenviar,
} from './suplente.ts';

export type { Contestacion, Intervenir, Llamada };

/**
 * The project's own online service, for a test that needs one that behaves. It closes with the test;
 * the same `carpeta` and `puerto` start it again.
 */
export async function servicioEnLineaReal(opciones: Partial<Config> = {}) {
  const carpeta = opciones.carpeta ?? carpetaDePrueba();
  const servicio = await iniciarServicio({ ...leerConfig({ TVL_DATOS: carpeta }), puerto: 0, ...opciones });
  onTestFinished(servicio.cerrar);
  return { ...servicio, carpeta, puerto: Number(new URL(servicio.url).port) };
}

/** A stand-in for the online service, for what the real one never does. It remembers its calls. */
export async function servicioEnLineaDePrueba(
  contestar: (llamada: Llamada) => Contestacion | Promise<Contestacion> = () => ({}),
) {
  const llamadas: Llamada[] = [];
  const { url, cerrar } = await abrirSuplente((llamada) => {
    llamadas.push(llamada);
    return contestar(llamada);
  });
  onTestFinished(cerrar);
  return { url, llamadas };
}

/**
 * The real service behind a stand-in. What `intervenir` answers takes the place of the service's answer, which `pasar`
 * gets; when it answers nothing, the call goes through.
 */
export async function servicioEnLineaIntervenido(opciones?: Partial<Config>) {
  const real = await servicioEnLineaReal(opciones);
  const { url, llamadas } = await servicioEnLineaDePrueba(async (llamada) => {
    const pasar = () => reenviar(real.url, llamada);
    // A shop may still be calling when its test ends and the real service closes.
    return (await servicio.intervenir(llamada, pasar)) ?? pasar().catch(() => 'corte' as const);
  });
  const servicio: { url: string; urlReal: string; db: Base; llamadas: Llamada[]; intervenir: Intervenir } = {
    url,
    // A browser gets the pages from here: the stand-in passes on only calls.
    urlReal: real.url,
    db: real.db,
    llamadas,
    intervenir: () => undefined,
  };
  return servicio;
}

/** An address where nobody listens. */
export async function direccionMuerta(): Promise<string> {
  const { url, cerrar } = await escuchar(() => {});
  await cerrar();
  return url;
}
