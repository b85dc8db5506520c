/*
 * Plays people who type faster than the screen or the line can follow, and checks that no key acts
 * on something they could not have read yet. Two tools make the timing repeatable. `demorar` holds
 * back the answers to a path until the function it returns is called, so it must be set up before
 * the key that causes the request. A moment passed to `teclear` dates the keys, so they can count
 * as pressed earlier than they arrive.
 */
import { expect, test } from 'vitest';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, demorar, mirarMostrador } from './mostrador.ts';
import { ahora } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('Enter pressed again by somebody who waits answers no page that is still unread', async () => {
  const servidor = await servidorDePrueba({ carpetaPantalla: CARPETA_PANTALLA });
  const { pagina, pulsar, teclear } = await puestoDe(servidor, servidor.nadie);
  // The code is different each time, so it is found by its shape: three groups of four characters.
  const [pantalla, codigo] = [pagina.getByRole('main'), pagina.getByText(/^\w{4}-\w{4}-\w{4}$/)];
  await pagina.getByLabel('Nombre del comercio').fill('Lo de Ana');
  await pagina.getByRole('radio', { name: 'Kiosco' }).check();
  await pagina.getByLabel('Tu nombre y apellido').fill('Ana Gómez');
  await pagina.getByLabel('Elegí tu PIN').fill('4826');
  await pagina.getByLabel('Repetilo').fill('4826');
  const contestar = await demorar(pagina, '/primera-configuracion');
  // The second Enter falls while the answer is held back, and must neither send the form again nor
  // count for the page that comes next.
  await pulsar('Enter', 'Enter');
  contestar();
  await codigo.waitFor();
  // Pressed as soon as the code appears. The page has to stay and ask for the tick, because
  // leaving it would lose a code nobody has written down.
  await pulsar('Enter');
  await dice(pantalla).toContain('Falta completar: Ya lo guardé en un lugar seguro');
  // Space ticks the box, which must have the cursor after the refusal, and Enter goes on.
  await teclear(' \n');
  await codigo.waitFor({ state: 'detached' });
});

test('nothing is sent without the article that was just picked', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Clavo', 100, '7790000000017');
  const { id } = await cargar(dueno, 'Martillo', 1000, '7790000000024');
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/presupuestos');
  const dialogo = pagina.getByRole('dialog').last();
  await dice(pagina.getByRole('main')).toContain('No hay presupuestos');
  await pulsar('F2');
  await escanear(codigo);
  await dice(dialogo.getByLabel('Total')).toBe('$ 100,00');
  await pulsar('Enter');
  // Two requests lie between the typed name and the finished line: the search, and then the
  // article itself. Holding both leaves the quote incomplete while the keys below are pressed.
  const contestar = [await demorar(pagina, '/productos?*'), await demorar(pagina, `/productos/${id}`)];
  await teclear('martillo');
  // Picks the article, presses Enter once more and sends the quote, all before either answer has
  // arrived.
  await pulsar('Enter', 'Enter', 'Control+Enter');
  // Let go in the order they are needed, with a pause in between, so that sending has to wait for
  // the second answer and not just for the first.
  for (const esto of contestar) {
    await pagina.waitForTimeout(200);
    esto();
  }
  await dice(dialogo).toMatch(/Presupuesto N.º 1.*Martillo/s);
});

test('an Enter pressed by heart pays no amount that is still unread', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const { id, codigo } = await cargar(dueno, 'Yerba', 1000, '7790000000017');
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, vuelto, dialogo } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo);
  await total('$ 1.000,00');
  // The price rises to 1,200 after the till has shown 1,000, so the amount about to be paid is out
  // of date.
  await dueno.patch(`/productos/${id}`, { precioCentavos: 1200_00 });
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Long enough to have read what it asks.
  await pagina.waitForTimeout(600);
  const pagado = ahora();
  await teclear('\n', pagado);
  await pagina.getByText('El total ya no es $ 1.000,00').waitFor();
  // Dated 300 ms after the payment, too soon to have read the new total. If it counted, the sale
  // would be paid in full and the next line would find no question to answer.
  await teclear('\n', pagado + 300);
  await teclear('2000\n');
  // 2,000 less the new total of 1,200; the old one would have given 1,000.
  await vuelto('$ 800,00');
});

test('on a slow line nobody owes for a customer of the same name', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Yerba', 1000, '7790000000017');
  await dueno.post('/clientes', { nombre: 'María Ferreyra' });
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, dialogo } = mirarMostrador(pagina);
  const aQuien = pagina.getByLabel('A quién');
  await listo();
  await escanear(codigo);
  await total('$ 1.000,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('f');
  await aQuien.waitFor();
  // Held from here on, so the search for "maria" stays unanswered while the keys are pressed.
  const contestar = await demorar(pagina, '/clientes?*');
  await teclear('maria');
  await pagina.getByText('Buscando…').filter({ visible: true }).waitFor();
  // For a new one, as "No hay nadie" would advise.
  await pulsar('ArrowDown', 'Enter');
  contestar();
  await pagina.getByRole('option', { name: /FERREYRA/ }).waitFor();
  // The typed text is still there, so the early keys neither chose nor created anybody.
  expect(await aQuien.inputValue()).toBe('maria');
  // With the existing customer now on show, the same Enter picks her and the question closes.
  await pulsar('Enter');
  await aQuien.waitFor({ state: 'detached' });
});

test('a word typed over an order, or while it loads, changes nothing in it, and a letter alone does', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana' })).cuerpo;
  const fiat = { clienteId, patente: 'AB123CD', marca: 'Fiat', modelo: 'Uno' };
  const { id: vehiculoId } = (await dueno.post('/vehiculos', fiat)).cuerpo;
  await dueno.post('/ordenes', { vehiculoId });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/ordenes');
  const ventana = pagina.getByRole('dialog').last();
  const estado = async () => (await dueno.get('/ordenes/1')).cuerpo.estado;
  const contestar = await demorar(pagina, '/ordenes/1');
  await pagina.getByRole('grid').getByText('AB 123 CD').click();
  await ventana.waitFor();
  // Taken while the order is still loading, to date the keys that are sent after it appears.
  const antes = ahora();
  await pagina.waitForTimeout(1000);
  contestar();
  const aprobo = ventana.getByRole('button', { name: 'El cliente aprobó' });
  await aprobo.waitFor();
  await teclear('cambio de aceite', antes);
  await pulsar('Enter');
  // The button belongs to an order still waiting for approval, so its presence shows that the word
  // changed nothing.
  await aprobo.waitFor();
  // A is its key, and opens a question that Enter would answer.
  await pagina.waitForTimeout(600);
  // Enough time has passed for keys to count, so here it is the letters following the first one
  // that must tell a word from a shortcut.
  await teclear('ae412kd\n');
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(1);
  expect(await estado()).toBe('presupuesto');
  await pagina.waitForTimeout(600);
  await pulsar('a', 'Enter');
  await ventana.getByRole('button', { name: 'Esperar repuestos' }).waitFor();
  // And E changes it at once.
  await pagina.waitForTimeout(600);
  await teclear('eab123\n');
  // Gives a mistaken change time to reach the server. Polling would not do, as the state is
  // already the expected one and would pass at once.
  await pagina.waitForTimeout(600);
  expect(await estado()).toBe('en_taller');
  // The same letter on its own has to work, or ignoring every key would pass this test too.
  await pulsar('e');
  await expect.poll(estado).toBe('esperando');
});
