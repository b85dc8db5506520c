/*
 * Plays out misspelt product names at the till and in the quote screen's product picker, in a shop
 * whose three names are easily confused. Both tests hold the product search back with `demorar`,
 * press Enter while it waits, then let the answer through. A guess may be taken only by a key
 * pressed once it is on show; a total that has not moved proves that an earlier Enter took
 * nothing.
 */
import { expect, test } from 'vitest';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

async function ferreteria(camino: string) {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  await cargar(dueno, 'Martillo', 1000, '7790000000010');
  await cargar(dueno, 'Masilla', 200, '7790000000027');
  const { codigo: manilla } = await cargar(dueno, 'Manilla', 30, '7790000000034');
  const puesto = await puestoDe(comercio, dueno, camino);
  const { pagina } = puesto;
  const marcada = pagina.locator('[role=option][data-combobox-selected]');
  return { ...puesto, ...mirarMostrador(pagina), dueno, manilla, marcada };
}

test('the till shows a guess as one, and never sells it unseen', async () => {
  const m = await ferreteria('/vender');
  const { pagina, teclear, pulsar, total, dialogo, marcada } = m;
  await m.listo();

  // Beside what matches.
  await teclear('masilla');
  await dice(pagina.getByRole('listbox')).toMatch(/^Masilla.*¿O quisiste decir…\?\s+Parecido\s+Manilla/s);
  await pulsar('Escape');

  // Once it has been on show, Enter takes it.
  await teclear('martilo');
  await dice(marcada).toMatch(/^Parecido\s+Martillo/);
  expect(await m.barreras()).toEqual([]);
  await pulsar('Enter');
  await total('$ 1.000,00');

  // Enter before the results: what matches is sold, a guess is asked about, and scans wait behind the question.
  const contestar = await demorar(pagina, '/productos?*');
  // "masil" is part of Masilla, so its early Enter sells one once the results come: 1,000 + 200 =
  // 1,200. "matilla" matches nothing, so its Enter ends in the question.
  await teclear('masil');
  await pulsar('Enter');
  await teclear('3*matilla');
  await pulsar('Enter');
  contestar();
  await dialogo('No hay nada con «matilla»');
  // Neither Enter nor F9 may answer the question: the total stays at 1,200 until an arrow picks
  // the guess. Then the 3 typed before the name still counts, and the waiting scan follows: 1,200
  // + 3 × 200 + 30 = 1,830.
  await pulsar('Enter', 'Enter', 'F9');
  await m.escanear(m.manilla);
  await total('$ 1.200,00');
  expect(await m.barreras()).toEqual([]);
  await pulsar('ArrowDown', 'Enter');
  await total('$ 1.830,00');

  // Enter just as the results appear, which time standing still makes of any Enter.
  await pagina.clock.install();
  const traer = await demorar(pagina, '/productos?*');
  await teclear('martilol');
  await pagina.clock.pauseAt(Date.now() + 60_000);
  traer();
  // Each poll moves the page's clock by one millisecond, enough for the results to be drawn while
  // hardly any time passes before the Enter.
  await expect
    .poll(() => pagina.clock.runFor(1).then(() => pagina.getByRole('option', { name: /Martillo/ }).count()))
    .toBe(1);
  await pulsar('Enter');
  await pagina.clock.resume();
  await dialogo('No hay nada con «martilol»');
  await pulsar('Escape', 'F9');
  await m.registrada(1);
  expect(await vendido(m.dueno)).toEqual(['1 Martillo, 4 Masilla, 1 Manilla']);
});

test('nor does the product picker take a guess for an Enter that came before it', async () => {
  const { pagina, teclear, pulsar, marcada } = await ferreteria('/presupuestos');
  const total = pagina.getByRole('dialog').getByLabel('Total');
  await pagina.getByRole('searchbox').waitFor();
  await pulsar('F2');
  await total.waitFor();
  const contestar = await demorar(pagina, '/productos?*');
  await teclear('martilo');
  await pulsar('Enter');
  contestar();
  // The early Enter is not kept for later: the guess is marked and the total is still zero, so it
  // takes a second Enter to add it.
  await dice(marcada).toMatch(/^Parecido\s+Martillo/);
  await dice(total).toBe('$ 0,00');
  await pulsar('Enter');
  await dice(total).toBe('$ 1.000,00');
});
