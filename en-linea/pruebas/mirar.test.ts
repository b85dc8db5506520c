/*
 * Follows a shop's data from its records to what a phone shows of them. The first three tests set
 * up a shop with `lubricentro`, record sales or visits, push them with `enviarCelular` or
 * `enviarCalcos`, and read the page that the link opens. The pushes are explicit calls, so a test
 * decides what the service holds at each step. The last test only weighs the built script. Amounts
 * are recorded in cents and shown in pesos.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { movimiento } from '#pruebas/clientes.ts';
import { servicioEnLineaIntervenido, servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { enviarCalcos } from '#servidor/lib/enLinea/calcos/enviar.ts';
import { enviarCelular } from '#servidor/lib/enLinea/celular/enviar.ts';
import { guardarComercio } from '#servidor/lib/nucleo/comercio.ts';
import { construirPaginas } from '../src/paginas.ts';
import { celularEn } from './celular.ts';

/** The two pages that only show: a real shop, the real service, and a phone. */

async function lubricentro(urlServicio: string) {
  const taller = await tallerDePrueba('lubricentro', { urlServicio, sinServicioAutomatico: true });
  // The name holds markup to prove that it is shown as text. The phone is in local form, with its
  // 0 and 15, for the WhatsApp link to convert.
  const datos = { nombre: 'Lubri <b>Ruta 3</b>', domicilio: 'Av. Colón 1450', telefono: '0249 15 455-1234' };
  guardarComercio(taller.db, datos, taller.dueno.id);
  return taller;
}

test("the owner sees today's sales with the PIN, and how old they are, until the PIN changes", async () => {
  const servicio = await servicioEnLineaIntervenido();
  const { db, dueno, articulo, vender, haceDias, clienteId, pasanMinutos } = await lubricentro(servicio.url);
  const { varianteId } = articulo('Aceite suelto', 1_000_000, {
    unidad: 'l',
    costoCentavos: 600_000,
    stockMinimo: 5,
  });
  const litros = (cantidad: number) =>
    bien(vender({ items: [{ varianteId, cantidad }] }, cantidad * 1_000_000));
  // Both sales fall in the week of 23/03 to 29/03: 4,000,000 + 1,500,000 = 5,500,000 cents, the $
  // 55.000,00 of that week. The count of 5,450,000 is 50,000 short, hence `Faltaron $ 500,00`.
  await haceDias(7, () => litros(4));
  await haceDias(2, () => litros(1.5));
  await bien(dueno.post('/caja/cerrar', { contadoCentavos: 5_450_000 }));
  // The filter is given no cost, so its whole price counts as profit and the page points that out:
  // 4 l × 400,000 + 1,000,000 = 2,600,000 cents, or $ 26.000,00.
  const filtro = { varianteId: articulo('Filtro', 1_000_000).varianteId, cantidad: 1 };
  await bien(vender({ items: [{ varianteId, cantidad: 4 }, filtro] }, 5_000_000));
  // Months count from 0 in `Date`, so this debt dates from 3 February.
  movimiento(db, clienteId, new Date(2026, 1, 3, 12), 4_500_000);
  pasanMinutos(1);

  // Cutting this call leaves a link that exists while its data hasn't arrived, a state the page
  // must explain after the right PIN.
  servicio.intervenir = ({ camino }) => (camino.endsWith('/celular/datos') ? 'corte' : undefined);
  const { link } = await bien(dueno.post('/celular', { pin: '1234' }));
  await enviarCelular(db);
  const { pagina, entrar, dice, tocar, salido, seVeBien } = await celularEn(
    link.replace(servicio.url, servicio.urlReal),
  );
  // The browser has a clock of its own. It must agree with this process's date, or the age of the
  // data would come out wrong.
  await pagina.clock.setFixedTime(Date.now());
  await entrar('1357');
  await dice('Te quedan 4 intentos');
  // The page has dropped the fragment, and the key in it, from its address.
  expect(pagina.url()).toMatch(/\/celular$/);
  await seVeBien();
  await entrar('1234');
  await dice('Los datos todavía no llegaron');

  servicio.intervenir = () => undefined;
  await enviarCelular(db);
  // Today's $ 50.000,00 is compared with the $ 40.000,00 of seven days ago: 25 % more. The `s`
  // flag lets `.*` cross lines.
  await dice(/Lubri <b>Ruta 3<\/b>.*Hoy\s+\$\s50\.000,00\s+25 % más que la semana anterior/s);
  for (const texto of [
    /Ganancia\s+De \$\s10\.000,00 vendidos no se sabe el costo\s+\$\s26\.000,00/,
    /Efectivo en el cajón\s+\$/,
    /Faltaron \$\s500,00/,
    /Por vendedor.*ANA GÓMEZ\s+1 venta/s,
    /Para reponer\s+Aceite suelto\s+Mínimo: 5 l/,
    /CARLA NÚÑEZ\s+Desde el 03\/02\/2026\s+\$\s45\.000,00/,
    /Semana del 23\/03 al 29\/03\s+2 ventas\s+\$\s55\.000,00/,
  ])
    await dice(texto);
  // The last 7 days hold 1.5 + 4 = 5.5 l; the 4 l sold seven days ago are already outside.
  await tocar('Últimos 7 días', pagina.getByRole('region', { name: 'Lo más vendido' }));
  await dice('5,5 l');
  await seVeBien();

  // Only the phone's clock moves, so the same data is now three days old and must still carry its
  // own date.
  await pagina.clock.setFixedTime(Date.now() + 3 * 86_400_000);
  await pagina.reload();
  await entrar('1234');
  await dice(/Datos de hace 3 días.*apagada o sin internet.*Martes, 31 de marzo/s);
  // The last 43 characters of the link are its 32-byte key in base64url.
  const clave = Buffer.from(link.slice(-43), 'base64url');
  for (const secreto of [clave.toString('base64url'), clave.toString('hex'), '"1234"']) {
    expect(salido.join()).not.toContain(secreto);
  }

  // Changing the PIN is enough to end the link; the phone finds out when it next asks for data.
  await bien(dueno.post('/mi-pin', { pin: '9753' }));
  await enviarCelular(db);
  await tocar('Actualizar');
  await dice('Este celular ya no está vinculado');
});

test("an employee's page has only the blocks that their permissions reach, and never the drawer's cash", async () => {
  const { db, empleado, articulo, vender } = await lubricentro((await servicioEnLineaReal()).url);
  await bien(
    vender({ items: [{ varianteId: articulo('Filtro', 900_000).varianteId, cantidad: 1 }] }, 900_000),
  );
  const beto = await empleado({ celular: 'ver', caja: 'ver' });
  await bien(beto.post('/mi-pin', { pin: '2468' }));
  const { link } = await bien(beto.post('/celular', { pin: '2468' }));
  await enviarCelular(db);
  const { pagina, entrar, dice } = await celularEn(link);
  await entrar('2468');
  // Anchored at the end, so the page fails if anything, such as the drawer's cash, follows the
  // sales total.
  await dice(/1 venta\s+\$\s9\.000,00\s*$/);
  expect(await pagina.locator('h2').allInnerTexts()).toEqual(['Caja']);
});

test("a decal's page shows the visits without a PIN, keeps its address, and says when it is gone", async () => {
  const { db, dueno, vehiculoId, abrir, pasar, cobrar, haceDias } = await lubricentro(
    (await servicioEnLineaReal()).url,
  );
  async function visita(km: number, trabajos: string[], proximo = {}) {
    const renglones = trabajos.map((descripcion) => ({ descripcion, precioCentavos: 100_000 }));
    const { id } = await bien(abrir({ km, renglones }));
    await bien(pasar(id, 'terminada', proximo));
    await bien(cobrar(id));
  }
  // This visit comes before the decal exists and must still be listed: 21 days before 31/03 is
  // 10/03.
  await haceDias(21, () => visita(55_000, ['Alineación y balanceo']));
  const { link } = await bien(dueno.post(`/vehiculos/${vehiculoId}/calco`));
  await visita(61_200, ['Cambio de aceite', '<img src=x onerror=alert(1)>'], {
    proximoKm: 71_200,
    proximaFecha: '2026-09-30',
  });
  await enviarCalcos(db);

  const { pagina, dice, salido, seVeBien } = await celularEn(link, { colorScheme: 'dark' });
  await dice(
    /AB 123 CD.*A los 71\.200 km o el 30\/09\/2026.*31\/03\/2026\s+61\.200 km\s+Cambio de aceite\s+<img src=x.*10\/03\/2026/s,
  );
  // 0249 15 455-1234 loses its 0 and 15 and gains 549 in front.
  expect(
    decodeURIComponent((await pagina.getByRole('link', { name: 'WhatsApp' }).getAttribute('href')) ?? ''),
  ).toBe(
    'https://wa.me/5492494551234?text=Hola, quiero pedir un turno para el service de mi Fiat Cronos AB 123 CD.',
  );
  expect(pagina.url()).toBe(link);
  expect(salido.join()).not.toContain(link.slice(-43));
  await seVeBien();

  // The same decal with another random key: the service still has its data, but the page can't
  // open it.
  await pagina.evaluate(`location.href = '${link.slice(0, -43)}${randomBytes(32).toString('base64url')}'`);
  await dice('El código no se leyó bien');
  // The address keeps the wrong key, yet the message changes, because there is no longer anything
  // to open.
  await bien(dueno.delete(`/vehiculos/${vehiculoId}/calco`));
  await pagina.reload();
  await dice('Este calco no tiene datos');
});

test('each page has under 150 KB of compressed script', async () => {
  const archivos = [...(await construirPaginas())];
  for (const pagina of ['celular', 'preventa', 'reparto', 'vehiculo']) {
    // Files are matched by name, so the check for more than 0 bytes keeps a renamed page from
    // passing with an empty sum.
    const suyos = archivos.filter(([camino]) => camino.includes(`/${pagina}-`));
    const bytes = suyos.reduce((suma, [, { comprimido }]) => suma + comprimido.length, 0);
    expect(bytes).toBeGreaterThan(0);
    expect(bytes).toBeLessThan(150_000);
  }
});
