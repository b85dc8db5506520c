/*
 * Drives the start page in a browser and checks that its cards follow the state of the shop. Each
 * test creates its own shop, fills it through the API or straight in the database, and then opens
 * the page as the owner or an employee. From there it follows cards to the screens behind them,
 * acts, and in most cases returns to see the count or warning change. Data has to be in place
 * before the page is opened, and the steps inside a test build on each other, so their order
 * matters.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import { ejecutar, sql } from '#servidor/db/sql.ts';
import { leerXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a new owner goes through the first steps, and reads what an update brought', async () => {
  const comercio = await comercioConPantallas('kiosco');
  // Stored before the page opens, so that this shop has news it has not seen; the button pressed
  // at the end of the test depends on it.
  guardarAjuste(comercio.db, 'novedades_vistas', '0.0.1');
  const { pagina, pulsar, barreras } = await puestoDe(comercio, comercio.dueno);
  const boton = (name: string | RegExp) => pagina.getByRole('button', { name });
  const inicio = pagina.getByRole('main');

  // Skipping a step counts as progress, so 1 of 7 becomes 2, and resuming it takes the count back
  // to 1.
  await dice(inicio).toContain('Llevás 1 de 7');
  await boton('Saltear: Armá tu ticket').click();
  await dice(inicio).toContain('Llevás 2 de 7');
  expect(await barreras()).toEqual([]);
  await boton('Retomar: Armá tu ticket').click();
  await dice(inicio).toContain('Llevás 1 de 7');

  await pagina.getByRole('link', { name: /Completá los datos del comercio/ }).click();
  await pagina.getByLabel('Domicilio').fill('San Martín 120');
  await pulsar('Enter');
  // Enter starts the save without waiting for it. Polling the API until the address is stored
  // keeps the next click from leaving the form too early, and proves that the step was completed
  // by real data.
  await expect
    .poll(async () => (await comercio.dueno.get('/comercio')).cuerpo.comercio)
    .toMatchObject({ domicilio: 'San Martín 120' });
  await pagina.getByRole('link', { name: 'Inicio' }).click();
  await dice(inicio).toContain('Llevás 2 de 7');

  // Closing the list hides it but keeps the progress: on reopening it still says 2 of 7.
  await boton('Cerrar los primeros pasos').click();
  await dice(inicio).not.toContain('Llevás');
  await boton('Ver los primeros pasos').click();
  await dice(inicio).toContain('Llevás 2 de 7');

  await boton('Mirá las novedades').click();
  await dice(pagina.getByRole('dialog', { name: 'Novedades' })).toContain('primera versión de Torvelo');
  expect(await barreras()).toEqual([]);
  await pulsar('Escape');
  // Reading the news once is enough: after the dialog closes, its button has to leave the page.
  await boton('Mirá las novedades').waitFor({ state: 'detached' });
});

test('an owner sends last week, and sees to what waits until its warnings are gone', async () => {
  enElMomento('2026-03-31T12:00');
  const comercio = await comercioConPantallas('supermercado');
  const { db, dueno } = comercio;
  await dueno.post('/caja/abrir', { inicialCentavos: 0 });
  const yerba = await cargar(dueno, 'Yerba', 4000, '7790001000019');
  const [{ id: varianteId }] = (await dueno.get(`/productos/${yerba.id}`)).cuerpo.variantes;
  // Two units at 400.000 centavos make 800.000, the $ 8.000 expected both on the card and in the
  // message.
  const items = [{ varianteId, cantidad: 2, precioUnitarioCentavos: 400_000 }];
  await dueno.post('/ventas', { items });
  // There is no WHERE because this is the one sale so far. Seven days before Tuesday 31 March is
  // Tuesday 24, which falls in the previous week. The sale made later at the counter keeps its own
  // date.
  ejecutar(db, sql`UPDATE ventas SET fecha = ${haceDias(7)}`);
  ejecutar(
    db,
    sql`INSERT INTO diferencias_sin_conexion (fecha, venta_id, detalle) VALUES (${haceDias(1)}, 1, 'El vale ya estaba usado.')`,
  );
  // Created one after the other, so that Vencida Paz gets id 2, the row the next UPDATE makes
  // expire two days ago.
  for (const cliente of ['Vigente Ruiz', 'Vencida Paz'])
    await dueno.post('/presupuestos', { cliente, items });
  ejecutar(db, sql`UPDATE presupuestos SET vence = ${dentroDe(-2)} WHERE id = 2`);
  // A single unit that expires in two days: selling it at the end empties the lot, which is what
  // clears the expiry warning.
  await dueno.post('/productos', {
    nombre: 'Yogur',
    precioCentavos: 90_000,
    codigos: [{ codigo: '7790001000026' }],
    lotes: [{ vencimiento: dentroDe(2), cantidad: 1 }],
  });

  const { pagina, pulsar, escanear, barreras } = await puestoDe(comercio, dueno);
  const inicio = pagina.getByRole('main');
  const volver = () => pagina.getByRole('link', { name: 'Inicio' }).click();
  // The \s also accepts a non-breaking space after the $ sign, and the s flag lets .* run across
  // line breaks.
  await dice(inicio).toMatch(/La semana pasada.*\$\s8\.000\s+1 venta/s);
  await pagina.getByText('Ver los números').waitFor();
  expect(await barreras()).toEqual([]);

  // Answered locally, so the test needs no network; what matters is the address the popup was
  // opened with.
  await pagina.context().route('https://wa.me/**', (ruta) => ruta.fulfill({ body: '' }));
  // The wait starts before the keys are pressed and is awaited afterwards, otherwise a popup that
  // opens quickly could be missed.
  const chat = pagina.waitForEvent('popup');
  await pulsar('Alt+w');
  await pagina.getByRole('dialog', { name: 'Resumen de la semana' }).waitFor();
  await pulsar('Enter');
  // The message travels percent-encoded in the address, so it is decoded before being compared.
  expect(decodeURIComponent((await chat).url())).toMatch(/Vendido: \$\s8\.000 en 1 venta\./);
  await (await chat).close();

  await pagina.getByRole('button', { name: /El vale ya estaba usado/ }).click();
  await dice(pagina.getByRole('dialog', { name: 'Venta N.º 1' })).toContain('Yerba');
  // F9 in the sale's dialog settles the difference, and its warning leaves the start page.
  await pulsar('F9');
  await dice(inicio).not.toContain('sin conexión');

  await pagina.getByRole('link', { name: '1 presupuesto que venció en el último mes' }).click();
  await dice(pagina.getByRole('grid')).toContain('VENCIDA PAZ');
  await dice(pagina.getByRole('grid')).not.toContain('VIGENTE RUIZ');
  // Returns the rows of the exported workbook without the first one, the headings. Waiting for the
  // download and clicking go together so that the event cannot slip by. The three calls show that
  // the export follows what the grid shows: one row with the filter, two without it, one after
  // searching.
  const exportados = async () => {
    const [libro] = await Promise.all([
      pagina.waitForEvent('download'),
      pagina.getByRole('button', { name: 'Exportar' }).click(),
    ]);
    return (await leerXlsx(await readFile(await libro.path()))).slice(1);
  };
  expect(await exportados()).toEqual([expect.arrayContaining(['VENCIDA PAZ'])]);
  await pagina.getByRole('button', { name: /Sacar el filtro/ }).click();
  await dice(pagina.getByRole('grid')).toContain('VIGENTE RUIZ');
  expect(await exportados()).toHaveLength(2);
  await pagina.getByRole('searchbox').fill('ruiz');
  await dice(pagina.getByRole('grid')).not.toContain('VENCIDA PAZ');
  expect(await exportados()).toEqual([expect.arrayContaining(['VIGENTE RUIZ'])]);

  await volver();
  await dice(inicio).toContain('producto vencido o por vencer');
  const ve = mirarMostrador(pagina);
  await pulsar('F1');
  await ve.listo();
  await escanear('7790001000026');
  await ve.total('900,00');
  await pulsar('Enter');
  await ve.dialogo('¿Cómo paga?');
  await pulsar('Enter');
  // Number 2, because the sale posted during the setup was number 1.
  await ve.registrada(2);
  await pulsar('Escape');
  await volver();
  await dice(inicio).toContain('900,00');
  // Vigente Ruiz's quote is still open, so that card stays while the expiry one goes.
  await dice(inicio).toContain('presupuesto esperando respuesta');
  await dice(inicio).not.toContain('por vencer');
});

test('a cashier who counts blind sees no amount, and a card that fails leaves the others', async () => {
  enElMomento('2026-03-31T12:00');
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const beto = await comercio.empleado({ inicio: 'ver', ventas: 'editar', caja: 'editar', productos: 'ver' });
  // The goal is 1.000.000 centavos and Beto's one sale is 400.000, hence the 40 % expected on his
  // card.
  await dueno.put(`/reportes/vendedores/metas/${beto.id}`, {
    comisionPorcentaje: 2,
    objetivoCentavos: 1_000_000,
  });
  // Starts with 2 and a minimum of 1; selling one leaves 1, which already counts as low stock.
  const datos = { nombre: 'Yerba', precioCentavos: 400_000, stockInicial: 2, stockMinimo: 1 };
  const [{ id: varianteId }] = (await dueno.post('/productos', datos)).cuerpo.variantes;
  await beto.post('/caja/abrir', { inicialCentavos: 0 });
  await beto.post('/ventas', { items: [{ varianteId, cantidad: 1 }] });

  const { pagina } = await puestoDe(comercio, beto);
  // Set after the page has loaded once, so the reload below is needed for the failing answer to
  // reach the card.
  await interceptar(pagina, '**/api/inicio/revisar', (ruta) =>
    ruta.fulfill({ status: 500, json: { error: { mensaje: 'Algo no salió bien.' } } }),
  );
  await pagina.reload();
  const inicio = pagina.getByRole('main');
  // One pattern covers all the cards in page order, with the error message last: the failed
  // request must not take the others away.
  await dice(inicio).toMatch(
    /Ventas de hoy\s+1\s.*Abierta.*Mi mes.*40\s%.*producto con poco stock.*Algo no salió bien/s,
  );
  // Checked on the whole page, so an amount in any card would fail the test.
  expect(await inicio.innerText()).not.toContain('$');
});

test('the appointments that are still to come today are shown without the rest of the day', async () => {
  enElMomento('2026-03-31T12:00');
  const comercio = await comercioConPantallas('petshop');
  const { dueno } = comercio;
  const { productoId } = (await dueno.post('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900 }))
    .cuerpo;
  // One appointment per state. Milo's is at 10:00 and the test is set at noon, yet it still counts
  // as to be attended: the state decides, not the hour.
  for (const [hora, mascota, estado] of [
    ['09:00', 'Toby', 'atendido'],
    ['10:00', 'Milo', 'reservado'],
    ['11:00', 'Luna', 'cancelado'],
  ]) {
    const turno = {
      fecha: dentroDe(0),
      hora,
      cliente: 'Ana Paz',
      telefono: '11 5555 1234',
      mascota,
      productoId,
    };
    const { id } = (await dueno.post('/turnos', turno)).cuerpo;
    await dueno.post(`/turnos/${id}/estado`, { estado });
  }

  const { pagina } = await puestoDe(comercio, dueno);
  await pagina.getByRole('link', { name: /1 turno por atender hoy/ }).click();
  const turnos = pagina.getByRole('grid', { name: 'Turnos del día' });
  await dice(turnos).toContain('MILO');
  await dice(turnos).not.toMatch(/TOBY|LUNA/);
  await pagina.getByRole('button', { name: /Sacar el filtro/ }).click();
  // Without the filter all three are back, in order of hour.
  await dice(turnos).toMatch(/TOBY.*MILO.*LUNA/s);
});
