/*
 * Makes sales and returns, at the till or through the API, and checks the figures that the reports
 * derive from them. The first test follows the same money from the till to Inicio, Reportes and
 * two downloaded workbooks; the others cover a day that nets to zero and a seller's commission and
 * goal. Amounts sent to the API as centavos are read back in pesos on screen and in the workbooks.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { leerXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * Starts waiting for the download before the click, because one that began earlier than the wait
 * would be missed. It gives the suggested file name and the rows read from the saved workbook.
 */
async function descargar(pagina: Page, name: string) {
  const [libro] = await Promise.all([
    pagina.waitForEvent('download'),
    pagina.getByRole('button', { name }).click(),
  ]);
  return { nombre: libro.suggestedFilename(), filas: await leerXlsx(await readFile(await libro.path())) };
}

test('a sale and its return give the same figures in Inicio, in Reportes and in the workbook', async () => {
  const comercio = await comercioConPantallas();
  const { db, dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Termo', 1500, '7790001');
  // A cost of $ 900 against a price of $ 1,500 leaves $ 600 a unit, a margin of 40 %.
  db.exec('UPDATE productos SET costo_centavos = 90000');
  const { pagina, pulsar, escanear, barreras } = await puestoDe(comercio, dueno, '/reportes');
  const { listo, total, dialogo, sinDialogo, registrada } = mirarMostrador(pagina);
  const pantalla = pagina.getByRole('main');
  await dice(pantalla).toContain('No hubo ventas en esos días');
  expect(await pagina.getByRole('img', { name: /^Gráfico/ }).count()).toBe(0);

  await pulsar('F1');
  await listo();
  await escanear(codigo, codigo, codigo);
  await total('$ 4.500,00');
  await pulsar('F9');
  await registrada(1);
  // Scanning a sale's own code at the till starts its return instead of adding an article.
  await escanear(codigoDeVenta(1));
  await dialogo('¿Qué vuelve de la venta N.º 1?');
  await pulsar('1', 'Enter');
  await sinDialogo();
  await pulsar('Enter');
  await dialogo('¿Cómo se lo devolvés?');
  await pulsar('Enter');
  // The return is registered as number 2, and so the reports below say two sales.
  await registrada(2);

  await pagina.getByRole('link', { name: 'Inicio' }).click();
  await dice(pantalla).toMatch(/Vendido hoy\s+\$\s3\.000,00\s+2 ventas/);
  await pagina.getByRole('link', { name: 'Reportes', exact: true }).click();
  await pagina.getByLabel('Período').selectOption('Hoy');
  // Three sold and one returned leave 2 × 1,500 = 3,000, with a gain of 2 × 600 = 1,200.
  await dice(pantalla).toMatch(/Vendido\s+\$\s3\.000,00\s+2 ventas\s+Ganancia estimada\s+\$\s1\.200,00/);
  await pagina.getByRole('img', { name: 'Gráfico: Vendido por hora' }).locator('svg').waitFor();
  await pagina.getByText('Ver los números').click();
  await dice(pagina.getByRole('table', { name: 'Vendido por hora' })).toMatch(/De \d+ a \d+ h/);
  expect(await barreras()).toEqual([]);
  // Count, sold, gain and average per sale: the last is 3,000 / 2, with the return counted among
  // the sales.
  expect((await descargar(pagina, 'Exportar')).filas[1]?.slice(2, 6)).toEqual([2, 3000, 1200, 1500]);

  await pagina.getByRole('tab', { name: 'Ventas' }).press('ArrowRight');
  await dice(pagina.getByRole('list', { name: '¿Qué me deja más ganancia?' })).toMatch(
    /Termo margen 40 %\s+\$\s1\.800,00/,
  );
  await pulsar('ArrowRight');
  await dice(pantalla).toMatch(/Neto \$\s3\.000,00/);
  await pulsar('ArrowRight');
  // The 3,000 expected in the file were sold today, so this key has to land on the current month.
  await pagina.getByLabel('Mes', { exact: true }).press('ArrowUp');
  // Neither operation was invoiced, so with the switch on the whole 3,000 appears as sold without
  // an invoice.
  await pagina.getByRole('switch', { name: /^Incluir las ventas sin factura/ }).press('Space');
  await dice(pantalla).toContain('Ventas con y sin factura');
  const { nombre, filas } = await descargar(pagina, 'Descargar el archivo');
  expect(nombre).toMatch(/^Para el contador - \w+ \d{4}\.xlsx$/);
  expect(filas).toEqual(
    expect.arrayContaining([
      ['Vendido en total', 3000],
      ['Vendido sin factura', 3000],
    ]),
  );
});

test('a day whose returns took back all that was sold has its figures, and no empty chart', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const { id } = await cargar(dueno, 'Termo', 1500, '7790001');
  const [{ id: varianteId }] = (await dueno.get(`/productos/${id}`)).cuerpo.variantes;
  const termo = { varianteId, cantidad: 1, precioUnitarioCentavos: 150_000 };
  const { renglones } = (await dueno.post('/ventas', { items: [termo] })).cuerpo;
  // The quantity stays positive; what makes the line a return is the id of the sold line it points
  // to.
  const items = [{ ...termo, devuelveItemId: renglones[0].id }];
  await dueno.post('/ventas', { items, reintegro: { medio: 'efectivo' } });

  const { pagina } = await puestoDe(comercio, dueno, '/reportes?periodo=hoy');
  // The heading is followed at once by the link to the numbers: the hour has its figures, with no
  // chart in between.
  await dice(pagina.getByRole('main')).toMatch(/Vendido\s+\$\s0,00\s+2 ventas.*Por hora\s+Ver los números/s);
  expect(await pagina.getByRole('img', { name: /^Gráfico/ }).count()).toBe(0);
});

test('a seller is given a commission and a goal, sells, and sees her month', async () => {
  const comercio = await comercioConPantallas();
  const { codigo } = await cargar(comercio.dueno, 'Termo', 1500, '7790001');
  const caro = await comercio.empleado({ inicio: 'ver', ventas: 'ver' }, 'Caro Sosa');
  // Kept whole instead of taken apart, because the seller's own page, further down, uses the same
  // names at the same time.
  const duena = await puestoDe(comercio, comercio.dueno, '/reportes/vendedores');
  const metas = duena.pagina.getByRole('grid', { name: 'Comisiones y objetivos' });
  await dice(metas).toContain('CARO SOSA');
  await metas.press('ArrowDown');
  await duena.pulsar('Enter');
  const formulario = duena.pagina.getByRole('dialog', { name: 'CARO SOSA' });
  // A commission of 120 % is refused and the form stays open to correct it.
  await formulario.getByLabel('Comisión').fill('120');
  await duena.pulsar('Enter');
  await dice(formulario).toContain('Revisá el porcentaje de comisión.');
  await formulario.getByLabel('Comisión').fill('2,5');
  await duena.pulsar('Tab');
  await duena.teclear('6000\n');
  await dice(metas).toMatch(/2,5 %\s+\$\s6\.000,00/);

  const { pagina, pulsar, escanear } = await puestoDe(comercio, caro, '/vender');
  const { listo, total, registrada } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo);
  await total('$ 1.500,00');
  await pulsar('F9');
  await registrada(1);
  await pagina.getByRole('link', { name: 'Inicio' }).click();
  // One sale of 1,500 towards a goal of 6,000 is 25 %.
  await dice(pagina.getByRole('main')).toMatch(/Mi mes.*25 %/s);

  // The owner's page was loaded before the sale, so it is read again. The commission is 2.5 % of
  // 1,500, that is 37.50.
  await duena.pagina.reload();
  await dice(duena.pagina.getByRole('grid', { name: 'Vendedores' })).toMatch(/CARO SOSA.*\$\s37,50.*25 %/s);
  expect(await duena.barreras()).toEqual([]);
});
