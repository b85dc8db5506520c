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
 * Follows every link of the menu, and opens each list's first record. On the smallest screen, with amounts of ten digits,
 * nothing is refused, written wrong or cut. What is `suya` is looked at for barriers too, and for more links. Gives what
 * was wrong.
 */
export async function recorrer(
  servidor: ServidorDePrueba,
  quien: Persona,
  suya: (camino: string) => boolean = () => true,
) {
  const { pagina, barreras } = await puestoDe(servidor, quien, '/', {
    viewport: { width: 1024, height: 640 },
  });
  await pagina.addInitScript(agrandar);
  await pagina.reload();
  const rechazos: string[] = [];
  const quieta = esperarQueCalle(pagina, rechazos);
  const malEscrito = await corrector(pagina, quien);

  const mal: string[] = [];
  const vistos = new Set<string>();
  const porVer = await enlacesDe(pagina);
  for (let camino = porVer.shift(); camino; camino = porVer.shift()) {
    if (vistos.has(camino)) continue;
    vistos.add(camino);
    const mirar = async () => {
      await quieta();
      // A list that has measured itself drops columns, which is soon after.
      if ((await pagina.evaluate(montosTapados)).length > 0) await quieta();
      const tapados = [...(await pagina.evaluate(montosTapados)), ...(await pagina.evaluate(ayudasTapadas))];
      const cortados = tapados.map((texto) => `se corta «${texto}»`);
      const trabas = suya(camino) ? await barreras() : [];
      const que = [...rechazos.splice(0), ...(await malEscrito()), ...cortados, ...trabas];
      mal.push(...que.map((uno) => `${camino}: ${uno}`));
    };
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    await mirar();
    porVer.push(...(await enlacesDe(pagina)).filter(suya));
    const lista = pagina.locator('main table[data-abre]').first();
    if ((await lista.count()) === 0) continue;
    await lista.press('Enter');
    await mirar();
    await pagina.keyboard.press('Escape');
    await expect.poll(() => pagina.getByRole('dialog').count(), { message: camino }).toBe(0);
  }
  return { vistos, mal };
}

/** Every amount that isn't nothing becomes one of ten digits. */
function agrandar(): void {
  Response.prototype.json = async function () {
    return JSON.parse((await this.text()).replace(/("\w*[Cc]entavos":-?)[1-9]\d*/g, '$19876543210'));
  };
}

function montosTapados(): string[] {
  const tapados = new Set<string>();
  const textos = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const donde = document.createRange();
  for (let nodo = textos.nextNode(); nodo; nodo = textos.nextNode()) {
    const hallado = /\$.[\d.,]+/.exec(nodo.textContent ?? '');
    if (!hallado) continue;
    donde.setStart(nodo, hallado.index);
    donde.setEnd(nodo, hallado.index + hallado[0].length);
    const monto = donde.getBoundingClientRect();
    for (let caja = nodo.parentElement; caja && monto.width > 0; caja = caja.parentElement) {
      const { overflowX, display } = getComputedStyle(caja);
      if (overflowX !== 'hidden' || display === 'inline') continue;
      const { left, right } = caja.getBoundingClientRect();
      if (monto.right > right + 1 || monto.left < left - 1) tapados.add(nodo.textContent ?? '');
    }
  }
  return [...tapados];
}

/** A field tells only of its text whether it fits. */
function ayudasTapadas(): string[] {
  return Array.from(document.querySelectorAll<HTMLInputElement>('input[placeholder]'), (campo) => {
    if (campo.value) return '';
    campo.value = campo.placeholder;
    const tapada = campo.scrollWidth > campo.clientWidth;
    campo.value = '';
    return tapada ? campo.placeholder : '';
  }).filter(Boolean);
}

export async function enlacesDe(pagina: Page): Promise<string[]> {
  await pagina.getByRole('link', { name: 'Inicio' }).waitFor();
  return pagina
    .locator('nav a')
    .evaluateAll((enlaces) => enlaces.map((enlace) => enlace.getAttribute('href') ?? ''));
}
