import type { Page } from 'playwright-core';
import type { Persona, ServidorDePrueba } from '#pruebas/servidor.ts';
import { esperarQueCalle } from './calma.ts';
import { puestoDe } from './puesto.ts';
import { corrector } from './recorrido.ts';
import { mandarConEnter } from './reglas.ts';

/** What each screen of the menu holds to, besides its forms. Both give what was wrong. */

/**
 * Neither a list nor the record that its first row opens says another trade's word, or cuts an amount of ten digits or
 * a hint on the smallest screen.
 */
export async function malMostrado(servidor: ServidorDePrueba, quien: Persona): Promise<string[]> {
  const { pagina } = await puestoDe(servidor, quien, '/', { viewport: { width: 1024, height: 640 } });
  await pagina.addInitScript(agrandar);
  await pagina.reload();
  const quieta = esperarQueCalle(pagina, []);
  const malEscrito = await corrector(pagina, quien);
  const mal: string[] = [];
  for (const camino of await enlacesDe(pagina)) {
    const mirar = async () => {
      await quieta();
      const tapados = [...(await pagina.evaluate(montosTapados)), ...(await pagina.evaluate(ayudasTapadas))];
      const cortados = tapados.map((texto) => `se corta «${texto}»`);
      mal.push(...[...cortados, ...(await malEscrito())].map((que) => `${camino}: ${que}`));
    };
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    await mirar();
    const lista = pagina.locator('main table[data-abre]').first();
    if ((await lista.count()) === 0) continue;
    await lista.press('Enter');
    await mirar();
    await pagina.keyboard.press('Escape');
    await quieta();
  }
  return mal;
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

/** The button of an empty screen leads to what fills it. */
export async function vaciosSinSalida(servidor: ServidorDePrueba, quien: Persona): Promise<string[]> {
  const { pagina } = await puestoDe(servidor, quien);
  const rechazos: string[] = [];
  const quieta = esperarQueCalle(pagina, rechazos);
  const vacio = pagina.locator('main div:has(> .mantine-ThemeIcon-root):has(button)').first();
  const leerTitulo = async () => {
    await quieta();
    return (await vacio.count()) > 0 ? vacio.locator('p').first().innerText() : undefined;
  };
  const mal: string[] = [];
  for (const camino of await enlacesDe(pagina)) {
    await pagina.locator(`nav a[href="${camino}"]`).first().click();
    const titulo = await leerTitulo();
    if (!titulo) continue;
    await vacio.getByRole('button').first().click();
    await quieta();
    const formulario = pagina.locator('[role=dialog] form:not(:has([type=file]))');
    // A whole page, or a file of theirs, takes more than Enter.
    const alcanzaEnter = (await formulario.count()) > 0;
    let que: string | undefined;
    for (let pasos = 0; pasos < 8 && !que && (await formulario.count()) > 0; pasos += 1) {
      rechazos.length = 0;
      que = await mandarConEnter({ pagina, quieta, rechazos, mandados: [] });
    }
    // There it is on a ticket, and still has to be sold.
    if (new URL(pagina.url()).pathname === '/vender') continue;
    await pagina.goto(new URL(camino, pagina.url()).href);
    if (alcanzaEnter && (await leerTitulo()) === titulo) mal.push(`${camino} sigue con «${titulo}»: ${que}`);
  }
  return mal;
}

async function enlacesDe(pagina: Page): Promise<string[]> {
  await pagina.getByRole('link', { name: 'Inicio' }).waitFor();
  return pagina
    .locator('nav a')
    .evaluateAll((enlaces) => enlaces.map((enlace) => enlace.getAttribute('href') ?? ''));
}
