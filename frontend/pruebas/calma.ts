import type { Page } from 'playwright-core';

/** What it gives waits until the page has nothing more to ask of the service, nor to draw. Refusals go to `rechazos`. */
export function esperarQueCalle(pagina: Page, rechazos: string[]): () => Promise<void> {
  const esperan = new Set<unknown>();
  let ultimo: unknown;
  const llego = (pedido: unknown) => {
    esperan.delete(pedido);
    ultimo = pedido;
  };
  pagina.on('request', (pedido) => esperan.add(pedido));
  pagina.on('requestfailed', llego);
  pagina.on('requestfinished', llego);
  pagina.on('response', async (r) => {
    if (r.status() < 400) return;
    esperan.add(r);
    const motivo = await r.text().catch(() => '');
    rechazos.push(`${r.status()} ${r.request().method()} ${new URL(r.url()).pathname} ${motivo}`);
    esperan.delete(r);
  });
  return async () => {
    let [antes, cambia] = [ultimo, true];
    // What came last may still have to be drawn.
    while (cambia || esperan.size > 0 || ultimo !== antes) {
      antes = ultimo;
      cambia = await pagina.evaluate(dibujar);
    }
  };
}

/** Whether that changed the page, which then may ask for more. */
async function dibujar(): Promise<boolean> {
  const cambios = new MutationObserver(() => {});
  cambios.observe(document.body, { childList: true, subtree: true });
  await new Promise((listo) => requestAnimationFrame(() => setTimeout(listo)));
  const hubo = cambios.takeRecords().length > 0;
  cambios.disconnect();
  return hubo || document.querySelector('[role=status][aria-label=Cargando]') !== null;
}
