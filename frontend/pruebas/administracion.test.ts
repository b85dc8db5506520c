/*
 * Drives the staff, activity and settings screens from the keyboard, and checks each result
 * through the API as well as on the page. Every test sets up its own shop, keeps the owner's API
 * session (`dueno`) and opens a page for that owner. The API session has two uses: it reads what
 * the server really stored, and it changes data behind the open page to play a second PC. Because
 * saves reach the server after the key press, a step waits for a notice, a closed dialog or a
 * polled value before relying on them.
 */
import { expect, test } from 'vitest';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('the owner hires a cashier, lets her load products, and takes it back from the activity', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/usuarios');
  const lista = pagina.getByRole('grid');
  const ventana = pagina.getByRole('dialog');
  await dice(lista).toContain('ANA GÓMEZ');

  await pulsar('F2');
  await teclear('Lía Paz');
  await pulsar('Tab');
  await teclear('2580');
  await pulsar('Tab');
  // One digit off on purpose (2589 against 2580), so the form must refuse and stay open.
  await teclear('2589');
  await pulsar('Enter');
  await dice(ventana).toContain('Los dos PIN no son iguales.');
  expect(await barreras()).toEqual([]);
  // Typed with no Tab or click first, so after the refusal the cursor has to be back in the first
  // PIN. The first Enter moves on to the repeat, the second one saves.
  await teclear('2580\n2580\n');
  await dice(lista).toContain('LÍA PAZ');

  // The owner comes first in the list and the new cashier second, hence the skipped element.
  const [, { id }] = (await dueno.get('/usuarios')).cuerpo;
  const lia = await comercio.entrar(id, '2580');
  const cargar = async (nombre: string) => (await lia.post('/productos', { nombre })).estado;
  // Shows that the session itself works, so the 403 that follows is about the missing permission
  // and not about a failed login.
  expect((await lia.get('/ventas/config')).estado).toBe(200);
  expect(await cargar('Alfajor')).toBe(403);

  // The permission of a feature that is off isn't on show, and must outlive the change.
  await dueno.put('/comercio/funciones', { funcion: 'fiado', usar: false });
  // The feature was switched off through the API, so the page has to load again to stop showing
  // its permission.
  await pagina.reload();
  await lista.getByText('LÍA PAZ').click();
  // Focus rather than a click: the arrow key then selects the next level after "Ver", and Enter
  // saves the form.
  await ventana.getByRole('radiogroup', { name: 'Productos' }).getByRole('radio', { name: 'Ver' }).focus();
  await pulsar('ArrowRight', 'Enter');
  await ventana.waitFor({ state: 'detached' });
  // `fiado` was not among the choices on show when the form was saved. A form that sent just what
  // it displays would have wiped it.
  expect((await lia.get('/contexto')).cuerpo.usuario.permisos.fiado).toBe('editar');
  // The same session that got 403 before now gets 201, so new permissions apply without logging in
  // again.
  expect(await cargar('Alfajor')).toBe(201);

  await pagina.goto(`${comercio.url}/actividad`);
  await lista.waitFor();
  await teclear('permisos');
  await pulsar('Enter');
  await dice(ventana).toContain('LÍA PAZ: cambió los permisos');
  await pulsar('d');
  await pagina.getByRole('dialog', { name: '¿Deshacer este cambio?' }).waitFor();
  await pulsar('Enter');
  await dice(lista).toContain('Se deshizo');
  expect(await barreras()).toEqual([]);
  // A name not used yet, since "Alfajor" exists by now; the refusal can then come from the undone
  // permission alone.
  expect(await cargar('Turrón')).toBe(403);
});

test('settings save themselves, also on the way out, and the next sale goes by them', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/configuracion');
  const avisos = pagina.getByRole('region', { name: 'Avisos' });
  const config = async () => (await dueno.get('/ventas/config')).cuerpo;
  const { cuerpo: remera } = await dueno.post('/productos', { nombre: 'Remera', precioCentavos: 1_000_000 });
  // Sends the amount before any surcharge and returns the total the server worked out, so the
  // difference between the two is the surcharge in force.
  const cobrar = async (medio: string, cuotas?: number) => {
    const items = [{ varianteId: remera.variantes[0].id, cantidad: 1 }];
    const pagos = [{ medio, cuotas, importeCentavos: 1_000_000 }];
    return (await dueno.post('/ventas', { items, pagos })).cuerpo.totalCentavos;
  };

  await pagina.getByLabel('CUIT').fill('20123');
  await pulsar('Enter');
  await dice(pagina.getByRole('main')).toContain('El CUIT tiene 11 números y acá hay 5.');
  await pagina.getByLabel('CUIT').fill('20123456786');
  // Leaves the screen with the CUIT typed but no Enter or Tab, so leaving is what has to save it.
  // The server gives it back with its dashes.
  await pulsar('Alt+1');
  await expect.poll(async () => (await config()).comercio.cuit).toBe('20-12345678-6');

  // What is typed in the instant after a save builds on it. Time standing still makes that instant last.
  await pagina.goto(`${comercio.url}/configuracion/comercio`);
  await pagina.getByLabel('Domicilio').fill('Mitre 120');
  await pagina.clock.install();
  // The target has to lie ahead of the page's clock, which can't be paused in the past; a minute
  // leaves ample room. The polls below run on the test's own clock and keep working.
  await pagina.clock.pauseAt(Date.now() + 60_000);
  await pulsar('Enter');
  await dice(avisos).toContain('Cambio guardado');
  await pagina.getByLabel('Teléfono').fill('11 5555 1234');
  await pulsar('Enter');
  await expect.poll(async () => (await config()).comercio.telefono).toBe('11 5555 1234');
  // The second save must not put back the address as it was before the first one.
  expect((await config()).comercio.domicilio).toBe('Mitre 120');
  await pagina.clock.resume();

  // A picture far heavier than a logo may be, which the tickets must get all the same.
  await pagina.goto(`${comercio.url}/configuracion/comercio`);
  // Random noise hardly compresses: 1000 × 1000 points with three random bytes each give a PNG of
  // about 3 MB. Every fourth byte is the opacity, kept at 255. The last statement is the value
  // handed back, without the data URL's prefix.
  const ruido = await pagina.evaluate<string>(`{
    const lienzo = Object.assign(document.createElement('canvas'), { width: 1000, height: 1000 });
    const puntos = new ImageData(1000, 1000);
    puntos.data.forEach((_, i) => { puntos.data[i] = i % 4 === 3 ? 255 : Math.random() * 256 });
    lienzo.getContext('2d').putImageData(puntos, 0, 0);
    lienzo.toDataURL().split(',')[1];
  }`);
  await pagina
    .locator('input[type=file]')
    .setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from(ruido, 'base64') });
  await dice(avisos).toContain('Logo guardado');
  // A PNG went in and a JPEG is stored, so the picture was converted on its way instead of being
  // refused for its weight.
  expect((await config()).logo).toMatch(/^data:image\/jpeg/);

  await pagina.getByRole('link', { name: 'Medios de pago' }).click();
  await pagina.getByLabel('Recargo de Efectivo').focus();
  await teclear('-0,5');
  await pulsar('Tab');
  await dice(avisos).toContain('Cambio guardado');
  // Half a percent off: 1,000,000 × 0.995 = 995,000 centavos.
  expect(await cobrar('efectivo')).toBe(995_000);
  await pulsar('Control+z');
  await dice(avisos).toContain('Se deshizo el cambio');
  expect(await cobrar('efectivo')).toBe(1_000_000);

  await pulsar('F2');
  await teclear('12');
  await pulsar('Tab');
  await teclear('40');
  await pulsar('Enter');
  await dice(pagina.getByRole('main')).toContain('12 cuotas con 40 % de recargo');
  // Twelve instalments carry the new 40 %: 1,000,000 × 1.40 = 1,400,000. Six were not touched here
  // and keep their 15 %, which gives 1,150,000.
  expect([await cobrar('credito', 12), await cobrar('credito', 6)]).toEqual([1_400_000, 1_150_000]);
  expect(await barreras()).toEqual([]);
});

test('settings left open change only what is chosen in them, whatever another PC has changed since', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/configuracion');
  const main = pagina.getByRole('main');
  const leer = async (camino: string) => (await dueno.get(camino)).cuerpo;
  const medios = async () =>
    (await leer('/ventas/config')).medios.find((m: { id: string }) => m.id === 'debito');

  // The form must have loaded before the API changes the address; otherwise it would already hold
  // the new value and the test would prove nothing.
  await main.getByLabel('Domicilio').waitFor();
  await dueno.patch('/comercio', { domicilio: 'Mitre 120' });
  await main.getByLabel('Teléfono').fill('11 5555 1234');
  await pulsar('Tab');
  await dice(pagina.getByRole('region', { name: 'Avisos' })).toContain('Cambio guardado');
  const datos = async () => (await leer('/comercio')).comercio;
  await expect.poll(datos).toMatchObject({ domicilio: 'Mitre 120', telefono: '11 5555 1234' });
  // Changed once more between the save and its undo. Undoing must empty the phone alone, and leave
  // "Mitre 240" rather than return to the address it saw earlier.
  await dueno.patch('/comercio', { domicilio: 'Mitre 240' });
  await pulsar('Control+z');
  await expect.poll(datos).toMatchObject({ domicilio: 'Mitre 240', telefono: null });

  await pagina.getByRole('link', { name: 'Taller', exact: true }).click();
  await main.getByLabel('O cada cuántos meses').waitFor();
  await dueno.put('/ordenes/service', { km: 5000, meses: 12 });
  await main.getByLabel('O cada cuántos meses').fill('6');
  await pulsar('Enter');
  // Both figures travel in one PUT, yet the 5000 km set meanwhile must survive a form that was
  // opened before them.
  await expect.poll(() => leer('/ordenes/service')).toEqual({ km: 5000, meses: 6 });

  await pagina.getByRole('link', { name: 'Medios de pago' }).click();
  await main.getByLabel('Débito', { exact: true }).waitFor();
  await dueno.put('/ventas/medios', [{ id: 'debito', recargo: 10 }]);
  await main.getByLabel('Débito', { exact: true }).click();
  // The click switches debit off, and the 10 % set from outside stays.
  await expect.poll(medios).toMatchObject({ activo: false, recargo: 10 });
});
