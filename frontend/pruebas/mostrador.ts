import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Persona } from '#pruebas/servidor.ts';
import { interceptar } from './navegador.ts';
import { dice } from './puesto.ts';

/** An article with 20 in stock and this barcode. */
export async function cargar(dueno: Persona, nombre: string, pesos: number, codigo: string) {
  const datos = { nombre, precioCentavos: pesos * 100, stockInicial: 20, codigos: [{ codigo }] };
  const { id } = (await dueno.post('/productos', datos)).cuerpo;
  return { id, codigo, stock: async () => (await dueno.get(`/productos/${id}`)).cuerpo.stock };
}

/** The sales in the service, oldest first, each as "2 Pan, 1 Leche". */
export async function vendido(dueno: Persona): Promise<string[]> {
  const ventas: { renglones: { cantidad: number; nombre: string }[] }[] = (await dueno.get('/ventas')).cuerpo;
  return ventas.toReversed().map((v) => v.renglones.map((r) => `${r.cantidad} ${r.nombre}`).join(', '));
}

/** What a cashier looks at before pressing the next key. */
export function mirarMostrador(pagina: Page) {
  const cobro = pagina.locator('[aria-label=Cobro]');
  return {
    listo: () => cobro.waitFor(),
    /** What is due for the sale in progress: the one before, or a return, may have come to the same. */
    total: (importe: string) => dice(cobro.getByLabel(/^(Total|Falta cobrar)$/)).toContain(importe),
    vuelto: (importe: string) => dice(cobro.getByLabel('Vuelto', { exact: true })).toContain(importe),
    dialogo: (name: string | RegExp) => pagina.getByRole('dialog', { name }).waitFor(),
    sinDialogo: () => expect.poll(() => pagina.getByRole('dialog').count()).toBe(0),
    registrada: (numero: number) => pagina.getByText(`Venta N.º ${numero} registrada`).waitFor(),
  };
}

/** Keeps the service's answers to these requests back until the function that it gives is called. */
export async function demorar(pagina: Page, camino: string): Promise<() => void> {
  let soltar = () => {};
  const suelta = new Promise<void>((listo) => {
    soltar = listo;
  });
  await interceptar(pagina, `**/api${camino}`, async (ruta) => {
    await suelta;
    await ruta.continue();
  });
  return soltar;
}
