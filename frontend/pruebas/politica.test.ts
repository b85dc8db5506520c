/*
 * Checks in a browser what the page's content policy blocks and what has to keep working under it.
 * The first test puts forbidden elements into the till and looks for the broken directive among
 * the `errores` that `puestoDe` hands over. The second follows a logo onto the printed ticket,
 * then opens a picture and a text file from the product's page.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Persona } from '#pruebas/servidor.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

const FOTO = readFileSync(new URL('../../recursos/tvl.png', import.meta.url));

/**
 * Everything is attached to record 1, so the product meant must be the first one loaded in its
 * shop.
 */
const adjuntar = (quien: Persona, entidad: string, nombre: string, tipo: string, contenido: Buffer) =>
  quien.post('/adjuntos', { entidad, entidadId: 1, nombre, tipo, datos: contenido.toString('base64') });

test('a page runs no script but its own, reaches no other site, and is framed by nobody', async () => {
  const comercio = await comercioConPantallas();
  const { url, dueno } = comercio;
  await cargar(dueno, 'Pan', 100, '7790000000017');
  // If this text ever ran as a script it would leave a global `colado`, the same trace that the
  // injected elements try to leave.
  const guion = await adjuntar(dueno, 'producto', 'a.txt', 'text/plain', Buffer.from('colado = true'));
  const { pagina, errores } = await puestoDe(comercio, dueno, '/vender');
  await mirarMostrador(pagina).listo();

  // The same service by another name is another site.
  const ajeno = url.replace('127.0.0.1', 'localhost');
  for (const [html, regla] of [
    ['<script>colado = true</script>', 'default-src'],
    ['<img src="data:," onerror="colado = true">', 'default-src'],
    [`<img src="${ajeno}/a.png">`, 'img-src'],
    ['<iframe src="/"></iframe>', 'frame-ancestors'],
  ]) {
    // A script put in through `innerHTML` would not run under any policy; one from
    // `createContextualFragment` does run unless it is blocked.
    await pagina.evaluate(
      `document.body.append(new Range().createContextualFragment(${JSON.stringify(html)}))`,
    );
    await expect.poll(() => errores.join(), { message: html }).toContain(regla);
    // Emptied in place, since the page's errors arrive in this same array. Two cases in a row
    // expect `default-src`, and the first one's message would otherwise pass the second.
    errores.length = 0;
  }
  await expect(pagina.addScriptTag({ url: guion.cuerpo.url })).rejects.toThrow();
  expect(await pagina.evaluate('typeof colado')).toBe('undefined');
});

test('under that policy, attachments are shown and the logo gets onto the ticket', async () => {
  const comercio = await comercioConPantallas();
  const { url, dueno } = comercio;
  const pan = await cargar(dueno, 'Pan', 100, '7790000000017');
  await adjuntar(dueno, 'comercio', 'logo.png', 'image/png', FOTO);
  await adjuntar(dueno, 'producto', 'frente.png', 'image/png', FOTO);
  await adjuntar(dueno, 'producto', 'receta.txt', 'text/plain', Buffer.from('Harina y agua'));
  await dueno.put('/ventas/ticket', { imprimir: 'siempre' });
  const { pagina, pulsar, escanear, impreso } = await puestoDe(comercio, dueno, '/vender');

  await mirarMostrador(pagina).listo();
  await escanear(pan.codigo);
  expect(await impreso(() => pulsar('F9'))).toContain(`;base64,${FOTO.toString('base64')}`);

  await pagina.goto(`${url}/productos/${pan.id}`);
  await pagina.getByRole('tab', { name: 'Fotos y archivos' }).click();
  await pagina.getByRole('button', { name: 'Ver frente.png' }).click();
  // `naturalWidth` is 0 until the picture has loaded, so its real width proves more than the
  // presence of the element.
  await expect
    .poll(() => pagina.getByAltText('frente.png').evaluate((i: HTMLImageElement) => i.naturalWidth))
    .toBe(256);
  await pulsar('Escape');
  await pagina.getByRole('button', { name: 'Ver receta.txt' }).click();
  await dice(pagina.frameLocator('iframe[title="receta.txt"]').locator('body')).toBe('Harina y agua');
});
