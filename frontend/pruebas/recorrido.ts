import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { cambiarReloj } from '#pruebas/reloj.ts';
import { type Persona, type ServidorDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { llenarEjemplo } from '../../ejemplo/index.ts';
import { VIERNES } from '../../ejemplo/reloj.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { esperarQueCalle } from './calma.ts';
import { puestoDe } from './puesto.ts';

/** A few days of that business, and the two people who work there. It is always the same Friday afternoon. */
export async function negocio(rubro: Rubro) {
  const adelanto = VIERNES.getTime() - Date.now();
  onTestFinished(cambiarReloj((real) => real + adelanto));
  const db = baseDePrueba();
  const { personas } = llenarEjemplo(db, { rubro, productos: 40, ventas: 80 });
  const carpetaDatos = carpetaDePrueba();
  writeFileSync(join(carpetaDatos, 'tvl.db'), db.serialize());
  db.close();
  const servidor = await servidorDePrueba({ carpetaDatos, carpetaPantalla: CARPETA_PANTALLA });
  const entrar = (cual: number) => servidor.entrar(cual + 1, personas[cual]?.pin ?? '');
  return { servidor, dueno: await entrar(0), empleado: await entrar(1) };
}

/**
 * Gives a function that finds, on the page as it is, amounts that the end of a line may part from their "$", and another
 * trade's word for what the shop sells.
 */
export async function corrector(pagina: Page, quien: Persona): Promise<() => Promise<string[]>> {
  const { vocabulario } = (await quien.get('/contexto')).cuerpo;
  const ajena = vocabulario.producto === 'producto' ? 'artículo' : 'producto';
  // There are categories called "Artículos de limpieza" and "Productos para el auto".
  const mal = new RegExp(`\\$ \\d|${ajena}(?!s (de limpieza|para el auto))`, 'i');
  return async () => {
    const renglones = (await pagina.locator('body').innerText()).split('\n');
    return renglones.filter((renglon) => mal.test(renglon));
  };
}

/**
 * Follows every link of the menu, and looks closely at what is `suya`: for barriers, at its first record, and at the
 * links that it leads to. Gives what was wrong.
 */
export async function recorrer(
  servidor: ServidorDePrueba,
  quien: Persona,
  suya: (camino: string) => boolean = () => true,
) {
  const { pagina, barreras } = await puestoDe(servidor, quien);
  const rechazos: string[] = [];
  const quieta = esperarQueCalle(pagina, rechazos);

  const mal: string[] = [];
  const vistos = new Set<string>();
  const enlaces = () =>
    pagina.evaluate<string[]>(
      "Array.from(document.querySelectorAll('nav a'), (a) => a.getAttribute('href'))",
    );
  const malEscrito = await corrector(pagina, quien);
  await pagina.getByRole('link', { name: 'Inicio' }).waitFor();
  const porVer = await enlaces();
  for (let camino = porVer.shift(); camino; camino = porVer.shift()) {
    if (vistos.has(camino)) continue;
    vistos.add(camino);
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    await quieta();
    rechazos.push(...(await malEscrito()));
    porVer.push(...(await enlaces()).filter(suya));
    if (suya(camino)) {
      rechazos.push(...(await barreras()));
      const lista = pagina.locator('main table[data-abre]').first();
      if ((await lista.count()) > 0) {
        await lista.press('Enter');
        await quieta();
        rechazos.push(...(await malEscrito()), ...(await barreras()));
        await pagina.keyboard.press('Escape');
        await expect.poll(() => pagina.getByRole('dialog').count(), { message: camino }).toBe(0);
      }
    }
    mal.push(...rechazos.splice(0).map((que) => `${camino}: ${que}`));
  }
  return { vistos, mal };
}
