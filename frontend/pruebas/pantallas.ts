import type { Persona, ServidorDePrueba } from '#pruebas/servidor.ts';
import { esperarQueCalle } from './calma.ts';
import { puestoDe } from './puesto.ts';
import { enlacesDe } from './recorrido.ts';
import { mandarConEnter } from './reglas.ts';

/** The button of an empty screen leads to what fills it. Gives those where it doesn't. */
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
    // Also over what the last form opened, which a busy machine may bring only now.
    await pagina.locator(`nav a[href="${camino}"]`).first().dispatchEvent('click');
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
    const quedoAbierto = !alcanzaEnter || (await pagina.getByRole('dialog').count()) > 0;
    if (!quedoAbierto && (await leerTitulo()) !== titulo) continue;
    await pagina.goto(new URL(camino, pagina.url()).href);
    if (alcanzaEnter && (await leerTitulo()) === titulo) mal.push(`${camino} sigue con «${titulo}»: ${que}`);
  }
  return mal;
}
