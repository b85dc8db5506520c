/*
 * Drives the built screens in a browser against a running shop, largely with the keyboard, and
 * checks what a person may see and do: locking, PINs, the tour, the menu and the size of the first
 * page. Each test sets up its own shop and opens a workstation in it, as the owner, an employee or
 * nobody. The outcome is read from the page and, where the service must have learned of it, also
 * from its API.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { abrirPuesto, interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a new employee takes over, chooses her PIN and sees only what is hers', async () => {
  const comercio = await comercioConPantallas();
  await comercio.empleado({ inicio: 'ver', productos: 'ver' }, 'Belén Ruiz');
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(
    comercio,
    comercio.dueno,
    '/usuarios',
  );
  await pagina.getByRole('heading', { name: 'Usuarios' }).waitFor();

  await pulsar('Control+l');
  await pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
  // Locking has to end the session in the service too, not only cover the page, so the old token
  // is refused. It is polled because the screen may change before the service hears of it.
  await expect.poll(async () => (await comercio.dueno.get('/contexto')).estado).toBe(401);
  expect(await barreras()).toEqual([]);

  // Articles scanned at the locked screen don't use up her tries.
  await pulsar('b');
  await escanear(...Array(6).fill('7791234567890'));
  await pagina.getByText('Entrá con tu PIN para seguir.').waitFor();
  await pulsar('9', '9', '9', '9', 'Enter');
  await pagina.getByText('Ese PIN no coincide.').waitFor();
  // The PIN that she was given, this time on the screen's own keys. That is why 5678 is refused
  // below as her new one.
  for (const tecla of '5678') await pagina.getByRole('button', { name: tecla, exact: true }).click();
  await pulsar('Enter');

  await pagina.getByLabel('Elegí tu PIN').waitFor();
  // Nobody sees what is there: after a refusal it is typed anew, from the first field.
  for (const [pin, repetido, rechazo] of [
    ['5678', '5678', 'Elegí un PIN distinto al que te dieron.'],
    ['1111', '1111', 'Ese PIN es muy fácil de adivinar.'],
    ['2468', '2469', 'Los dos PIN no son iguales.'],
  ]) {
    await teclear(`${pin}\n${repetido}\n`);
    await pagina.getByText(`${rechazo}`).waitFor();
  }
  await teclear('2468\n2468\n');
  await pagina.getByRole('dialog', { name: 'Recorrido' }).waitFor();
  await pulsar('Escape');

  await pagina.getByRole('heading', { name: 'Hola, Belén' }).waitFor();
  expect(await pagina.getByRole('navigation').getByRole('link').allInnerTexts()).toEqual([
    'Inicio',
    'Productos',
  ]);
  // Leaving a link out of the menu isn't enough; the address typed by hand has to be refused as
  // well.
  await pagina.goto(`${comercio.url}/usuarios`);
  await dice(pagina.getByRole('main')).toContain('Esa pantalla no está disponible.');
});

test('the tour of somebody new keeps the keys, also over a field that wants them, and leaves it those behind its end', async () => {
  const comercio = await comercioConPantallas('lavadero');
  const beto = await comercio.empleado({ ordenes: 'editar' });
  await beto.post('/mi-pin', { pin: '2468' });
  const { pagina, pulsar, teclear, cerrar } = await abrirPuesto(`${comercio.url}/lavadero`, beto.token);
  onTestFinished(cerrar);
  const recorrido = pagina.getByRole('dialog', { name: 'Recorrido' });
  await pagina.getByLabel('Patente').waitFor();
  for (const paso of [1, 2, 3]) {
    await dice(recorrido).toContain(`${paso} de 3`);
    await pulsar('Enter');
  }
  // Typed without a click: after the third Enter the tour is gone and the field behind it has the
  // keys again.
  await teclear('ab123cd');
  expect(await pagina.getByLabel('Patente').inputValue()).toBe('ab123cd');
});

test('a PIN that the owner gives somebody at the till waits until nobody is selling', async () => {
  const comercio = await comercioConPantallas();
  const beto = await comercio.empleado({ ventas: 'editar' });
  const { codigo: pan } = await cargar(comercio.dueno, 'Pan', 100, '7790000000017');
  const { pagina, escanear, pulsar } = await puestoDe(comercio, beto, '/vender');
  const { listo, total, registrada } = mirarMostrador(pagina);
  await listo();
  await escanear(pan);
  await total('$ 100,00');
  // The sale is under way when the PIN changes, so the question for a new one must not come
  // between the article and F9.
  await comercio.dueno.patch(`/usuarios/${beto.id}`, { pin: '8642' });
  await pulsar('F9');
  await registrada(1);
  // By now the screen has read about the new PIN.
  await escanear(pan);
  await total('$ 100,00');
  await pulsar('F9');
  await registrada(2);

  // Installed only here, so the sales before run in real time. The Shift, which types nothing,
  // comes after it so that the idle time is measured by the clock that is then moved on by 31
  // seconds.
  await pagina.clock.install();
  await pulsar('Shift');
  await pagina.clock.fastForward(31_000);
  await pagina.getByLabel('Elegí tu PIN').waitFor();
});

test('an owner who forgot her PIN comes back with the rescue code, and gets a new one', async () => {
  const comercio = await comercioConPantallas();
  const { pagina, pulsar } = await puestoDe(comercio, comercio.nadie);
  await pagina.getByRole('button', { name: 'Me olvidé el PIN' }).click();
  // The code is accepted in small letters too, and a different one is shown in its place
  // afterwards.
  await pagina.getByRole('textbox', { name: 'Código de rescate' }).fill(comercio.codigoRescate.toLowerCase());
  await pulsar('Tab', '8', '6', '4', '2', 'Tab', '8', '6', '4', '2', 'Enter');

  const nuevo = await pagina.getByText(/^\w{4}-\w{4}-\w{4}$/).innerText();
  expect(nuevo).not.toBe(comercio.codigoRescate);
  expect((await comercio.entrar(comercio.dueno.id, '8642')).token).toBeTruthy();
});

test('the frame keeps what a person arranged, and says when the service is away', async () => {
  const comercio = await comercioConPantallas();
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno);
  const menu = pagina.getByRole('navigation', { name: 'Menú' });
  await menu.getByRole('button', { name: 'ANA GÓMEZ' }).click();
  await pagina.getByRole('menuitem', { name: 'Mi menú, colores y letra' }).click();
  await pagina.getByRole('button', { name: 'Oscuros' }).click();
  await pagina.getByRole('checkbox', { name: 'Productos' }).uncheck();
  // Caja starts in fourth place, and two presses of the same button take it to the second, so the
  // focus has to stay on the button as the entry moves.
  await pagina.getByRole('button', { name: 'Subir Caja' }).focus();
  await pulsar('Enter', 'Enter');
  // Waits until the service has the order: a reload before that could bring back the old one.
  await expect
    .poll(async () => (await comercio.dueno.get('/contexto')).cuerpo.usuario.menu.orden.slice(0, 2))
    .toEqual(['inicio', 'caja']);

  await pagina.reload();
  await dice(menu).toMatch(/Inicio\s+Caja\s+Vender\s+F1\s+Ventas/);
  expect(await pagina.locator('html').getAttribute('data-mantine-color-scheme')).toBe('dark');

  // What is hidden is still found.
  await pulsar('Control+k');
  await teclear('produc');
  await pulsar('Enter');
  await pagina.getByRole('heading', { name: 'Productos' }).waitFor();

  await interceptar(pagina, '**/api/**', (peticion) => peticion.abort());
  await pulsar('Alt+3');
  await pagina.getByRole('button', { name: 'Probar de nuevo' }).waitFor();
  await pagina.getByText('Seguimos probando').waitFor();
  // Nobody presses the button to try again: the page has to notice by itself that the service is
  // back.
  await pagina.unroute('**/api/**');
  await dice(pagina.locator('body')).not.toContain('Torvelo no responde');
});

test('the first page needs under 250 KB of compressed script', async () => {
  const comercio = await comercioConPantallas();
  const { pagina } = await puestoDe(comercio, comercio.nadie);
  await pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
  const peticiones = await pagina.evaluate(() => performance.getEntriesByType('resource').map((r) => r.name));
  // Each script is found in the build folder by its address and compressed here, so the figure
  // doesn't depend on how the server sends it.
  const pesos = peticiones
    .filter((peticion) => peticion.endsWith('.js'))
    .map((peticion) => gzipSync(readFileSync(join(CARPETA_PANTALLA, new URL(peticion).pathname))).length);
  // Without any script the limit would prove nothing, and `reduce` throws on an empty list.
  expect(pesos).not.toEqual([]);
  expect(pesos.reduce((suma, peso) => suma + peso)).toBeLessThan(250_000);
});
