import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { type Persona, type ServidorDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { RUBROS, RUBROS_DISPONIBLES, type Rubro } from '#shared/rubros.ts';
import { llenarEjemplo } from '../../ejemplo/index.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { puestoDe } from './puesto.ts';

const atiendeVehiculos = (rubro: Rubro) => RUBROS[rubro].funciones.includes('ordenes_trabajo');

/** All of them, in two halves that run side by side. */
export const TALLERES = RUBROS_DISPONIBLES.filter(atiendeVehiculos);
export const COMERCIOS = RUBROS_DISPONIBLES.filter((rubro) => !atiendeVehiculos(rubro));

/** A few days of that business, and the two people who work there. */
export async function negocio(rubro: Rubro) {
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

/** Those whose barriers were looked for, in the first business that has them. */
const revisadas = new Set<string>();

/** Follows every link of the menu, and those of the settings that no other business had. Gives what was wrong. */
export async function recorrer(servidor: ServidorDePrueba, quien: Persona) {
  const { pagina, barreras } = await puestoDe(servidor, quien);
  const esperan = new Set<unknown>();
  const rechazos: string[] = [];
  pagina.on('request', (pedido) => esperan.add(pedido));
  pagina.on('requestfailed', (pedido) => esperan.delete(pedido));
  pagina.on('requestfinished', (pedido) => esperan.delete(pedido));
  pagina.on(
    'response',
    (r) => r.status() >= 400 && rechazos.push(`${r.status()} ${r.request().method()} ${r.url()}`),
  );

  const mal: string[] = [];
  const vistos = new Set<string>();
  const enlaces = () =>
    pagina.evaluate<string[]>(
      "Array.from(document.querySelectorAll('nav a'), (a) => a.getAttribute('href'))",
    );
  const quieta = async () =>
    esperan.size === 0 && (await pagina.getByRole('status', { name: 'Cargando' }).count()) === 0;
  const malEscrito = await corrector(pagina, quien);
  /** What the first row of its list opens, if there is one. */
  const abrirElPrimero = async () => {
    const lista = pagina.locator('main table[data-abre]').first();
    if ((await lista.count()) === 0) return false;
    await lista.press('Enter');
    await expect.poll(quieta).toBe(true);
    return true;
  };
  await pagina.getByRole('link', { name: 'Inicio' }).waitFor();
  const porVer = await enlaces();
  for (let camino = porVer.shift(); camino; camino = porVer.shift()) {
    if (vistos.has(camino)) continue;
    vistos.add(camino);
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    await expect.poll(quieta).toBe(true);
    rechazos.push(...(await malEscrito()));
    porVer.push(...(await enlaces()).filter((otro) => !revisadas.has(otro)));
    if (!revisadas.has(camino)) {
      rechazos.push(...(await barreras()));
      if (await abrirElPrimero()) {
        rechazos.push(...(await malEscrito()));
        rechazos.push(...(await barreras()));
        await pagina.keyboard.press('Escape');
        await expect.poll(() => pagina.getByRole('dialog').count(), { message: camino }).toBe(0);
      }
    }
    revisadas.add(camino);
    mal.push(...rechazos.splice(0).map((que) => `${camino}: ${que}`));
  }
  return { vistos, mal };
}

/** Everything in the menu opens, for the owner and for an employee. */
export async function recorrerNegocio(rubro: Rubro): Promise<void> {
  const { servidor, dueno, empleado } = await negocio(rubro);
  const todo = await recorrer(servidor, dueno);
  const suyo = await recorrer(servidor, empleado);
  expect([...todo.mal, ...suyo.mal]).toEqual([]);
  expect(todo.vistos.size).toBeGreaterThan(15);
  expect(suyo.vistos.size).toBeGreaterThan(4);
}
