import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { CALCO_ETIQUETA_CIFRAR, calcoAad } from '#shared/calco.ts';
import { haceDias } from '#shared/formato.ts';
import { construirPaginas } from '../src/paginas.ts';
import { celularEn } from './celular.ts';
import { calco, resumen } from './datos.ts';
import { hex, PIN, pcDePrueba, sellar, vincular } from './pc.ts';

test('the owner sees the day with the PIN, only the blocks that came, and how old they are', async () => {
  const vinculo = await vincular(pcDePrueba((await servicioEnLineaReal()).url), 'dueno');
  const { pagina, entrar, dice, tocar, salido, seVeBien } = await celularEn(vinculo.enlace);
  await entrar('1357');
  await dice('Te quedan 4 intentos');
  expect(pagina.url()).toMatch(/\/celular$/);
  await seVeBien();
  await entrar();
  await dice('Los datos todavía no llegaron');

  await vinculo.subir(resumen());
  await dice(/Kiosco <b>La Esquina<\/b>.*Hoy\s+\$ 1\.250\.000,00\s+25 % más que la semana anterior/s);
  for (const texto of [
    '$ 512.300,00',
    'Faltaron $ 500,00',
    'Y 15 más.',
    '1 pasó su tope',
    '20 % menos',
    'LUIS PAZ',
  ])
    await dice(texto);
  await tocar('Últimos 7 días', pagina.getByRole('region', { name: 'Lo más vendido' }));
  await dice('61,5 kg');
  await seVeBien();

  const { formato, comercio, persona, hoy } = resumen();
  await vinculo.subir({ formato, comercio, persona, hoy, generado: haceDias(3) });
  await pagina.reload();
  await entrar();
  await dice(/Datos de hace 3 días.*apagada o sin internet/s);
  expect(await pagina.locator('h2').allInnerTexts()).toEqual([expect.stringMatching(/, \d+ de /)]);
  for (const secreto of [vinculo.clave.toString('base64url'), vinculo.clave.toString('hex'), `"${PIN}"`]) {
    expect(salido.join()).not.toContain(secreto);
  }

  await vinculo.desvincular();
  await tocar('Actualizar');
  await dice('Este celular ya no está vinculado');
});

test("a decal's page shows the visits without a PIN, keeps its address, and says when it is gone", async () => {
  const pc = pcDePrueba((await servicioEnLineaReal()).url);
  const [id, clave] = [hex(16), randomBytes(32)];
  await pc.post('/calcos/datos', {
    calcos: [{ id, datos: sellar(clave, CALCO_ETIQUETA_CIFRAR, calcoAad(id), calco()) }],
  });
  const enlace = (llave: Buffer) => `${pc.url}/vehiculo#c=${id}&k=${llave.toString('base64url')}`;
  const { pagina, dice, salido, seVeBien } = await celularEn(enlace(clave), { colorScheme: 'dark' });
  await dice(
    /AE123CD.*A los 71\.200 km o el 10\/03\/2099.*10\/03\/2026\s+61\.200 km\s+Cambio de aceite\n<img src=x.*04\/08\/2025/s,
  );
  expect(
    decodeURIComponent((await pagina.getByRole('link', { name: 'WhatsApp' }).getAttribute('href')) ?? ''),
  ).toBe(
    'https://wa.me/5492494551234?text=Hola, quiero pedir un turno para el service de mi Fiat Cronos AE123CD.',
  );
  expect(pagina.url()).toBe(enlace(clave));
  expect(salido.join()).not.toContain(clave.toString('base64url'));
  await seVeBien();

  await pagina.evaluate(`location.href = '${enlace(randomBytes(32))}'`);
  await dice('El código no se leyó bien');
  await pc.post('/calcos/borrar', { ids: [id] });
  await pagina.reload();
  await dice('Este calco no tiene datos');
});

test('each page has under 150 KB of compressed script', async () => {
  const archivos = [...(await construirPaginas())];
  for (const pagina of ['celular', 'preventa', 'reparto', 'vehiculo']) {
    const suyos = archivos.filter(([camino]) => camino.includes(`/${pagina}-`));
    const bytes = suyos.reduce((suma, [, { comprimido }]) => suma + comprimido.length, 0);
    expect(bytes).toBeGreaterThan(0);
    expect(bytes).toBeLessThan(150_000);
  }
});
