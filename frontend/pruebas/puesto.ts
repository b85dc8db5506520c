import type { BrowserContextOptions, Locator } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { type Comercio, comercioDePrueba, type Persona, type ServidorDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { abrirPuesto, type Puesto } from './navegador.ts';

/** A configured business whose service also serves the screens. */
export function comercioConPantallas(rubro?: Rubro): Promise<Comercio> {
  return comercioDePrueba(rubro, { carpetaPantalla: CARPETA_PANTALLA });
}

/** Somebody who has worked here before, at a screen. The test fails if the page throws or breaks its policy. */
export async function puestoDe(
  servidor: ServidorDePrueba,
  persona: Persona,
  camino = '/',
  opciones?: BrowserContextOptions,
): Promise<Puesto> {
  if (persona.token) {
    const { usuario } = (await persona.post('/mi-recorrido')).cuerpo;
    if (usuario.debeCambiarPin) await persona.post('/mi-pin', { pin: '2468' });
  }
  const puesto = await abrirPuesto(servidor.url + camino, persona.token, opciones);
  onTestFinished(async () => {
    await puesto.cerrar();
    expect(puesto.errores).toEqual([]);
  });
  return puesto;
}

/** Waits until it says so: `await dice(total).toContain('$ 1.500,00')`. */
export const dice = (lugar: Locator) =>
  expect.poll(async () => (await lugar.innerText()).replaceAll('\u00a0', ' '));
