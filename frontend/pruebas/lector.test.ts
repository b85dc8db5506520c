import { expect, test } from 'vitest';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';

test('no scan is lost: two in a row, while a dialog opens, while the service is slow, while a sale is registered', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  // 30 characters each, which the simulated reader types within 50 ms.
  const { codigo: pan } = await cargar(dueno, 'Pan', 100, '1'.padStart(30, '779'));
  const { codigo: leche } = await cargar(dueno, 'Leche', 1000, 'LOTE-'.padEnd(30, '42'));
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, vuelto, dialogo, sinDialogo, registrada } = mirarMostrador(pagina);
  await listo();

  await escanear(pan, leche, pan);
  await total('$ 1.200,00');

  // The dialog opens in the middle of the code, and its field keeps nothing of it.
  await escanear(`${leche.slice(0, 2)}{F4}${leche.slice(2)}`);
  await dialogo('Descuento en toda la venta');
  await total('$ 2.200,00');
  expect(await pagina.getByLabel('Descuento en %').inputValue()).toBe('');
  await pulsar('Escape');

  // A code that needs an answer keeps those after it waiting, its own second scan included.
  await escanear('7790000000017', pan, '7790000000017');
  await dialogo(/7790000000017/);
  await escanear(pan);
  await teclear('Chicle');
  await pulsar('Enter');
  await teclear('10');
  await pulsar('Enter');
  await total('$ 2.420,00');

  // Something was forgotten: the scan goes back to the sale, and is never taken for what the customer paid with.
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await escanear(pan);
  await sinDialogo();
  await total('$ 2.520,00');

  // The charge waits for the scans before it; those after it are the next sale's.
  const contestarCodigos = await demorar(pagina, '/productos/leer-codigo*');
  const contestarVenta = await demorar(pagina, '/ventas');
  const preguntados: string[] = [];
  pagina.on('request', (r) => r.url().includes('leer-codigo') && preguntados.push(r.url()));
  await escanear(leche, pan);
  await pulsar('F9', 'F9');
  // On a slow line each of them would wait for the answer to the one before.
  await expect.poll(() => preguntados.length).toBe(2);
  await escanear(leche);
  contestarCodigos();
  await total('$ 3.620,00');
  await escanear(pan);
  contestarVenta();
  await total('$ 1.100,00');

  // With the change on show.
  await pulsar('Enter');
  await teclear('2000');
  await pulsar('Enter');
  await vuelto('$ 900,00');
  await escanear(pan);
  await total('$ 100,00');
  await pulsar('F9');
  await registrada(3);

  // How many the next customer takes is typed while the sale before still waits for its last scan.
  const contestarUltimo = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(leche);
  await pulsar('F9', '3', '*');
  contestarUltimo();
  await registrada(4);
  await escanear(pan);
  await total('$ 300,00');
  await pulsar('F9');
  await registrada(5);

  expect(await vendido(dueno)).toEqual([
    '6 Pan, 3 Leche, 2 Chicle',
    '1 Leche, 1 Pan',
    '1 Pan',
    '1 Leche',
    '3 Pan',
  ]);
});

test("what is scanned while a paper is made out of the ticket is the next ticket's, and waits there to be charged", async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { codigo: remera } = await cargar(dueno, 'Remera', 100, '7790000000017');
  const { codigo: jean } = await cargar(dueno, 'Jean', 1000, '7790000000024');
  const { pagina, escanear, pulsar } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, dialogo, registrada } = mirarMostrador(pagina);
  await listo();

  for (const [numero, tecla, titulo, camino] of [
    [1, 'g', 'Nuevo presupuesto', '/presupuestos'],
    [2, 's', 'Nueva reserva', '/senas'],
  ] as const) {
    await escanear(remera);
    await total('$ 100,00');
    await pulsar('F10', tecla);
    await dialogo(titulo);
    await pagina.getByRole('combobox', { name: 'Cliente' }).fill('Rosa Díaz');
    if (tecla === 's') await pagina.getByLabel('Seña').fill('50');
    const guardar = await demorar(pagina, camino);
    await pulsar('Control+Enter');
    await pagina.locator('[type=submit][data-loading]').waitFor();
    await escanear(jean);
    guardar();
    await total('$ 1.000,00');
    await pulsar('F9');
    await registrada(numero);
    const [papel] = (await dueno.get(camino)).cuerpo;
    expect(papel.items).toMatchObject([{ nombre: 'Remera', cantidad: 1 }]);
  }
  expect(await vendido(dueno)).toEqual(['1 Jean', '1 Jean']);
});

test('where nobody listens to the reader, a code is only text: it is no PIN, and sends no form', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, escanear, pulsar } = await puestoDe(comercio, comercio.dueno, '/usuarios');
  await pagina.getByRole('button', { name: 'Nueva persona' }).waitFor();
  await pulsar('F2');
  const [nombre, pin] = [pagina.getByLabel('Nombre y apellido'), pagina.getByLabel('PIN', { exact: true })];
  await nombre.focus();
  await escanear('Beto-779');
  await pin.focus();
  await escanear('77912345');
  await pagina.getByText('Acá no se usa el lector.').waitFor();
  expect([await nombre.inputValue(), await pin.inputValue()]).toEqual(['Beto-779', '']);
});

test('an article of the scale is entered once, and then every label of it sells its weight', async () => {
  const comercio = await comercioConPantallas('supermercado');
  await cargar(comercio.dueno, 'Arroz', 900, '123');
  const cajero = await comercio.empleado({ ventas: 'editar' });
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, total, dialogo } = mirarMostrador(pagina);
  await listo();

  // 0,75 and 1,2 kg of article 00123.
  await escanear('2000123007502');
  await dialogo('El producto 00123 de la balanza no está cargado');
  await teclear('Queso');
  await pulsar('Enter');
  await teclear('1000');
  await pulsar('Enter');
  await total('$ 750,00');
  await escanear('2000123012001');
  await total('$ 1.950,00');
  // Nobody takes one and a half by the piece.
  await teclear('1,5*gati suelto\n');
  await dialogo('Vender un producto nuevo');
  await teclear('2000\n');
  await total('$ 4.950,00');

  // Also at the till of somebody who may not see the catalogue.
  const otro = await puestoDe(comercio, cajero, '/vender');
  await mirarMostrador(otro.pagina).listo();
  await otro.escanear('2000123012001');
  await mirarMostrador(otro.pagina).total('$ 1.200,00');
  // A second code of the same article would make another one, with a stock of its own.
  await otro.escanear('7790000000024');
  await mirarMostrador(otro.pagina).dialogo('El código 7790000000024 no está cargado');
  await otro.teclear('queso');
  await otro.pagina.getByText('Ya hay un producto con ese nombre. Si es ése, volvé y buscalo').waitFor();
});

test('what was sold before it came in sizes asks for one since, by its code and by its key', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { id, codigo } = await cargar(dueno, 'Remera', 100, '7790000000017');
  // Two more than there were.
  await dueno.post('/ventas', { items: [{ varianteId: id, cantidad: 22 }] });
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { total, dialogo, registrada } = mirarMostrador(pagina);
  const tecla = pagina.getByRole('button', { name: /^Remera/ });
  await tecla.waitFor();
  await dueno.patch(`/productos/${id}`, { variantes: [{ talle: 'S' }, { talle: 'M' }] });

  for (const [talle, pedir, importe] of [
    ['s', () => escanear(codigo), '$ 100,00'],
    ['m', () => tecla.click(), '$ 200,00'],
  ] as const) {
    await pedir();
    await dialogo('Remera');
    await teclear(talle);
    await pulsar('Enter');
    await total(importe);
  }
  await pulsar('F9');
  await registrada(2);
  expect(await vendido(dueno)).toEqual(['22 Remera', '1 Remera · S, 1 Remera · M']);
});
