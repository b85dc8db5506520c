/*
 * Takes the owner through losing and recovering data: copies made by hand, restores, damaged
 * tables, a folder that disappears, problem reports and recovery on another PC through the online
 * service. The tests change the state behind the screen, through the API, the database or the
 * disk, and then look at what the open screen says and what the server holds. Order matters
 * throughout: a copy has to exist before the sale, damage or employee that it must not contain,
 * and a fault has to be in place before the key that runs into it.
 */
import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { adjuntarFoto, contenidosEn, copiaManual } from '#pruebas/copias.ts';
import { romperTabla } from '#pruebas/danos.ts';
import { servicioEnLineaIntervenido, servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, mirarMostrador, vendido } from './mostrador.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('the owner makes a copy, sells, goes back to it, and takes that back from the guard copy', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const pan = await cargar(dueno, 'Pan', 100, '7790000000017');
  const { pagina, pulsar, escanear, barreras } = await puestoDe(comercio, dueno, '/configuracion/copias');
  const { listo, total, dialogo, registrada } = mirarMostrador(pagina);
  const seccion = pagina.getByRole('region', { name: 'Copias de seguridad' });
  const lista = pagina.getByRole('grid', { name: 'Copias' });
  // Restores the first row of the list, which is the newest copy, so the caller has to know which
  // one that is by now. The reason shown in the dialog is checked before Enter confirms, and a
  // mistaken row fails there instead of restoring something else. Loading the page again makes it
  // work from any screen.
  async function volverALaMasNueva(motivo: string): Promise<void> {
    await pagina.goto(`${comercio.url}/configuracion/copias`);
    await lista.focus();
    await pulsar('Home', 'Enter');
    await dialogo(/^¿Volver a la copia de/);
    await dice(pagina.getByRole('dialog')).toContain(motivo);
    expect(await barreras()).toEqual([]);
    await pulsar('Enter');
    await pagina.getByText('El comercio volvió a la copia').waitFor();
  }

  await dice(seccion).toContain('Todavía no hay ninguna copia de tus datos');
  await pulsar('F2');
  await dice(seccion).toContain('Tus datos están a salvo');

  await pulsar('F1');
  await listo();
  await escanear(pan.codigo);
  await total('$ 100,00');
  await pulsar('F9', 'F9');
  await registrada(1);
  // A second sale is left unfinished on purpose. The till showing $ 0,00 after the restore proves
  // that it was dropped, which an empty till couldn't show.
  await escanear(pan.codigo, pan.codigo);
  await total('$ 200,00');

  await volverALaMasNueva('Hecha a mano');
  // The copy is older than the sale, so nothing is sold and the stock is back at 20. The restore
  // also adds a guard copy of what it replaced, and that one is now the newest.
  expect([await vendido(dueno), await pan.stock()]).toEqual([[], 20]);
  await dice(lista).toContain('Antes de restaurar');
  expect(await barreras()).toEqual([]);
  await pulsar('F1');
  await total('$ 0,00');

  await volverALaMasNueva('Antes de restaurar');
  // The guard copy was taken with the first sale registered, so that sale returns and the stock is
  // 20 - 1 = 19. The unfinished one was not registered and isn't part of it.
  expect([await vendido(dueno), await pan.stock()]).toEqual([['1 Pan'], 19]);
});

test("another screen drops its sale after a restore that it didn't see, and not after one that failed", async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Pan', 100, '7790000000017');
  // Taken before the employee is created, so restoring it also removes the person signed in at the
  // other screen. That is why the owner's PIN is the one asked for at the end.
  const { carpeta, copias } = (await dueno.post('/copias/ahora')).cuerpo;
  const beto = await comercio.empleado({ ventas: 'editar', productos: 'ver', caja: 'editar' });
  const { pagina, escanear, teclear, pulsar } = await puestoDe(comercio, beto, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo);
  // The file has the name of a manual copy but four letters of text inside, so restoring it fails.
  // The sale under way has to survive: the next scan makes it 100 + 100 = $ 200,00.
  writeFileSync(join(carpeta, 'tvl-manual rota.db'), 'rota');
  await dueno.post('/copias/restaurar', { archivo: 'tvl-manual rota.db' });
  await escanear(codigo);
  await total('$ 200,00');

  await dueno.post('/copias/restaurar', copias[0]);
  // Nothing on this screen has been touched since the restore, which was made elsewhere. This scan
  // is what brings it into contact with the server again.
  await escanear(codigo);
  await pagina.getByText('Se restauró una copia de seguridad.').waitFor();
  await pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
  await teclear('1234');
  await pulsar('Enter');
  await total('$ 0,00');
});

test("a sale that was being charged during somebody else's restore isn't made", async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Pan', 100, '7790000000017');
  const copia = await copiaManual(dueno);
  const { pagina, escanear, pulsar } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo);
  await total('$ 100,00');
  // Holds the sale's request on its way, restores the copy meanwhile and only then lets it go on.
  // The server thus receives a sale begun on the earlier data, and has to refuse it. The
  // interception must be set before F9, or the sale would get through first.
  await interceptar(pagina, '**/api/ventas', async (ruta) => {
    await dueno.post('/copias/restaurar', copia);
    await ruta.continue();
  });
  await pulsar('F9', 'F9');
  await pagina.getByText('Si había una venta empezada, cargala de nuevo.').waitFor();
  expect(await vendido(dueno)).toEqual([]);
});

test('over damaged data the owner goes back to a copy, be it from the till or where nobody can sign in', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno, db } = comercio;
  const { codigo } = await cargar(dueno, 'Pan', 100, '7790000000017');
  await copiaManual(dueno);
  const { pagina, escanear, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  // The damage comes after the copy, which therefore still has a sound table to go back to. Only
  // the sales are affected, so the article can still be scanned and the failure appears when
  // charging.
  romperTabla(db, 'ventas');
  await escanear(codigo);
  await total('$ 100,00');
  await pulsar('F9', 'F9');
  await pagina.getByText('está dañada y esto no se pudo hacer.').waitFor();
  await pagina.getByText('Hay datos dañados en esta PC y algunas cosas no van a andar.').waitFor();
  await pulsar('Alt+s');
  await pagina.getByRole('heading', { name: 'Hay datos dañados en esta PC' }).waitFor();
  await pagina.getByLabel('PIN del dueño o código de rescate').waitFor();
  expect(await barreras()).toEqual([]);
  await teclear('1234');
  await pulsar('Enter');
  await pagina.getByText('El comercio volvió a la copia').waitFor();

  // With the users damaged there is nobody to sign in as, so the page is opened without a session
  // and asks for the PIN or rescue code at once.
  romperTabla(db, 'usuarios');
  const entrada = await puestoDe(comercio, comercio.nadie);
  const clave = entrada.pagina.getByLabel('PIN del dueño o código de rescate');
  // A wrong PIN must leave the screen usable, since the right one is typed into the same field
  // afterwards.
  await clave.fill('4321');
  await entrada.pulsar('Enter');
  await entrada.pagina.getByText('Ese PIN o código no abre esta copia.').waitFor();
  await clave.fill('1234');
  await entrada.pulsar('Enter');
  await entrada.pagina.getByText('El comercio volvió a la copia').waitFor();
  await entrada.pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
});

test('a pendrive is chosen and pulled out, and the screen says what to do', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, pulsar } = await puestoDe(comercio, comercio.dueno, '/configuracion/copias');
  const veredicto = pagina.getByRole('region', { name: 'Copias de seguridad' }).getByRole('status').first();
  // A plain folder stands for the drive, and the copies go to a folder inside it, so that moving
  // the outer one takes everything away together.
  const unidad = join(carpetaDePrueba(), 'E');
  await pagina.getByRole('button', { name: 'Elegir otra carpeta' }).click();
  await pagina.getByRole('textbox', { name: 'Carpeta' }).fill(join(unidad, 'Copias'));
  await pulsar('Enter');
  await mirarMostrador(pagina).sinDialogo();
  await pulsar('F2');
  await dice(veredicto).toContain('Tus datos están a salvo');

  renameSync(unidad, `${unidad}-afuera`);
  // An empty file takes the place of the folder. With the path merely absent, the copies' folder
  // could be created anew, while nothing can be created beneath a file, so the copy has to fail.
  writeFileSync(unidad, '');
  await dice(veredicto).toContain('si es un pendrive, conectalo');
  await pulsar('F2');
  await dice(veredicto).toContain('No se pudo guardar en la carpeta de copias.');
  await pagina.getByRole('button', { name: 'Volver a la de siempre' }).click();
  await dice(veredicto).toContain('hacé una ahora');
});

test('a fault is reported with the online service down, copied, and sent with the next one', async () => {
  const servicio = await servicioEnLineaIntervenido();
  // Set before the shop starts, so the service is unreachable from its first call.
  servicio.intervenir = () => 'corte';
  const comercio = await comercioDePrueba('kiosco', {
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: servicio.url,
  });
  // The browser withholds the clipboard from a page without these, and the test reads it back to
  // check the copied report.
  const permissions = ['clipboard-read', 'clipboard-write'];
  const { pagina, pulsar, teclear, barreras } = await puestoDe(
    comercio,
    comercio.dueno,
    '/configuracion/rescate?q=1',
    { permissions },
  );
  const { dialogo } = mirarMostrador(pagina);
  // Makes every insert into that table fail with a known text, so that generating a code breaks on
  // the server and the text can be found in the report.
  comercio.db.exec(
    "CREATE TRIGGER roto BEFORE INSERT ON auditoria BEGIN SELECT RAISE(ABORT, 'se rompió'); END",
  );
  await pagina.getByRole('button', { name: 'Generar un código nuevo' }).click();
  await pulsar('Enter');
  await pagina.getByRole('button', { name: 'Reportar' }).waitFor();
  await pulsar('Alt+e');
  await dialogo('Reportar un problema');
  await teclear('Sin código');
  expect(await barreras()).toEqual([]);
  await pulsar('Control+Enter');
  await dialogo('Tu reporte todavía no salió');
  await pagina.getByRole('button', { name: 'Copiar el reporte' }).click();
  // A newline has to follow the screen's name directly, so neither the rest of the path nor its
  // ?q=1 may be in the report. The s flag lets the dots run across lines.
  await expect
    .poll(() => pagina.evaluate('navigator.clipboard.readText()'))
    .toMatch(/Pantalla: configuracion\n.*Sin código.*POST \/api\/rescate\/generar\n {2}se rompió/s);
  await pulsar('Escape', 'Control+l');

  // Before signing in.
  servicio.intervenir = () => undefined;
  await pagina.getByRole('button', { name: 'Reportar un problema' }).click();
  await dialogo('Reportar un problema');
  await teclear('No entro');
  await pulsar('Control+Enter');
  await dialogo('Tu reporte ya salió');
  // The report that was held back goes out first, under the title of the error it came from, and
  // the new one follows it. Only the last two calls count, as the attempts made during the cut may
  // come before them.
  expect(servicio.llamadas.slice(-2).map(({ cuerpo }) => cuerpo.titulo)).toEqual([
    'Algo no salió bien.',
    'No entro',
  ]);
});

test('a shop is uploaded, and recovered with its photos on an empty PC, which the old one tells its owner', async () => {
  // Both servers get the same service, which is how the second finds what the first uploads.
  const opciones = { carpetaPantalla: CARPETA_PANTALLA, urlServicio: (await servicioEnLineaReal()).url };
  const vieja = await comercioDePrueba('kiosco', opciones);
  await cargar(vieja.dueno, 'Pan', 100, '7790000000017');
  const fotos = await adjuntarFoto(vieja.dueno, 'del pan');
  const { pagina, pulsar, teclear, barreras } = await puestoDe(vieja, vieja.dueno, '/configuracion/copias');
  await pagina.getByRole('button', { name: 'Subir ahora' }).click();
  await pagina.getByText('Copia subida').waitFor();

  // This server starts without a shop, as a newly installed PC would, and the same browser page
  // moves over to it.
  const nueva = await servidorDePrueba(opciones);
  await pagina.goto(`${nueva.url}/productos`);
  await pagina.getByRole('button', { name: 'Ya usaba Torvelo' }).click();
  await pagina.getByLabel('Código de rescate').fill('AAAA-AAAA-AAAA');
  await pulsar('Enter');
  await pagina.getByText('No encontramos copias con ese código.').waitFor();
  await pagina.getByLabel('Código de rescate').fill(vieja.codigoRescate);
  await pulsar('Enter');
  await pagina.getByRole('heading', { name: 'Kiosco La Esquina' }).waitFor();
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await pagina.getByText('Tu comercio ya está en esta PC.').waitFor();
  await pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
  await teclear('1234');
  await pulsar('Enter');
  await dice(pagina.getByRole('grid')).toContain('Pan');
  // Polled because the files may still be arriving once the shop can be used. Contents are
  // compared, so a photo that is listed but empty would fail.
  await expect.poll(() => contenidosEn(nueva.config.carpetaAdjuntos)).toEqual(fotos);

  // The old PC contacts the service again with this upload, and so it can learn that the shop was
  // recovered elsewhere.
  await vieja.dueno.post('/nube/copia/ahora');
  const enLaVieja = await puestoDe(vieja, vieja.dueno);
  await enLaVieja.pagina.getByText('Otra PC recuperó este comercio').click();
  await enLaVieja.pagina.getByRole('button', { name: 'Seguir en esta PC' }).waitFor();
  expect(await enLaVieja.barreras()).toEqual([]);
  await enLaVieja.pulsar('F9', 'Enter');
  await enLaVieja.pagina.getByText('Las próximas copias las sube esta PC').waitFor();
});
