import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { type Persona, type ServidorDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { pantallasDe, resolverDependencias } from '#shared/funciones.ts';
import { RUBROS, RUBROS_DISPONIBLES, type Rubro } from '#shared/rubros.ts';
import { llenarEjemplo } from '../../ejemplo/index.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { esperarQueCalle } from './calma.ts';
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

const menuDe = (rubro: Rubro) =>
  pantallasDe(resolverDependencias(RUBROS[rubro].funciones)).map(({ id }) => `/${id}`);
/** The other half looks for their barriers. */
const DE_COMERCIOS: ReadonlySet<string> = new Set(COMERCIOS.flatMap(menuDe));
/** Those whose barriers were looked for, in the first business that has them. */
const revisadas = new Set<string>();

/** Follows every link of the menu, and those of the settings that no other business had. Gives what was wrong. */
export async function recorrer(
  servidor: ServidorDePrueba,
  quien: Persona,
  ajenas: ReadonlySet<string> = new Set(),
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
  /** What the first row of its list opens, if there is one. */
  const abrirElPrimero = async () => {
    const lista = pagina.locator('main table[data-abre]').first();
    if ((await lista.count()) === 0) return false;
    await lista.press('Enter');
    await quieta();
    return true;
  };
  await pagina.getByRole('link', { name: 'Inicio' }).waitFor();
  const porVer = await enlaces();
  for (let camino = porVer.shift(); camino; camino = porVer.shift()) {
    if (vistos.has(camino)) continue;
    vistos.add(camino);
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    await quieta();
    rechazos.push(...(await malEscrito()));
    porVer.push(...(await enlaces()).filter((otro) => !revisadas.has(otro)));
    const ajena = ajenas.has(camino);
    const cual = ajena ? `ajena: ${camino}` : camino;
    if (!revisadas.has(cual)) {
      if (!ajena) rechazos.push(...(await barreras()));
      if (await abrirElPrimero()) {
        rechazos.push(...(await malEscrito()));
        if (!ajena) rechazos.push(...(await barreras()));
        await pagina.keyboard.press('Escape');
        await expect.poll(() => pagina.getByRole('dialog').count(), { message: camino }).toBe(0);
      }
    }
    revisadas.add(cual);
    mal.push(...rechazos.splice(0).map((que) => `${camino}: ${que}`));
  }
  return { vistos, mal };
}

/** Everything in the menu opens, for the owner and for an employee. */
export async function recorrerNegocio(rubro: Rubro): Promise<void> {
  const { servidor, dueno, empleado } = await negocio(rubro);
  const ajenas = atiendeVehiculos(rubro) ? DE_COMERCIOS : undefined;
  const todo = await recorrer(servidor, dueno, ajenas);
  const suyo = await recorrer(servidor, empleado, ajenas);
  expect([...todo.mal, ...suyo.mal]).toEqual([]);
  expect(todo.vistos.size).toBeGreaterThan(15);
  expect(suyo.vistos.size).toBeGreaterThan(4);
}
