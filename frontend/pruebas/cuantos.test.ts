/*
 * Types quantities in front of articles at the till and follows the total after each one,
 * including negative ones, thousands and loose goods sold by weight. It is one continuous sale, so
 * each expected total builds on the one before it and a changed step shifts all that follow.
 */
import { expect, test } from 'vitest';
import { cargar, mirarMostrador, vendido } from './mostrador.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';

test('how many there are is typed before an article at the till as anywhere else', async () => {
  const comercio = await comercioConPantallas('petshop');
  const { dueno } = comercio;
  await cargar(dueno, 'Codo', 100, '7790000000017');
  await cargar(dueno, 'Candado', 1000, '7790000000024');
  await cargar(dueno, 'Tornillo', 1, '7790000000031');
  const bolsa = { nombre: 'Kan en bolsa', precioCentavos: 4_000_000, stockInicial: 3 };
  const { variantes } = (await dueno.post('/productos', bolsa)).cuerpo;
  // Each bag yields 15 kg of the loose article. With 2 kg loose, selling 5 means opening one,
  // hence the 2 + 15 = 17 kg shown later.
  const suelto = { sueltoDeVarianteId: variantes[0].id, sueltoCantidad: 15 };
  const kilos = { unidad: 'kg', precioCentavos: 300_000, stockInicial: 2, ...suelto };
  await dueno.post('/productos', { nombre: 'Kan suelto', ...kilos });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, dialogo, sinDialogo, registrada } = mirarMostrador(pagina);
  const vender = async (escrito: string) => {
    await teclear(escrito);
    await pulsar('Enter');
  };
  await listo();

  await vender('3*codo');
  await total('$ 300,00');
  // Who means that one comes back is told how, and nothing happened to the line above.
  await vender('-1*candado');
  await dialogo('No se vendió «−1*»');
  await total('$ 200,00');
  await pulsar('Enter');
  await sinDialogo();
  await total('$ 300,00');
  // One less, and two of another.
  await vender('-2*candado');
  await dialogo('No se vendió «−2*»');
  // F2 accepts what was meant: one codo less and two candados more, 300 - 100 + 2,000 = $
  // 2.200,00.
  await pulsar('F2');
  await sinDialogo();
  await total('$ 2.200,00');
  // Only what follows a "−" at once is asked about.
  await pulsar('-');
  await pulsar('+');
  await vender('1.000*tornillo');
  await total('$ 3.200,00');

  await vender('5*kan suelto');
  await total('$ 18.200,00');
  await pulsar('F2');
  await dialogo('Kan suelto');
  await pulsar('F4');
  await pagina.getByText(/^Hay 17 kg/).waitFor();
  await pulsar('Escape');
  await sinDialogo();
  await pulsar('F9');
  await registrada(1);
  expect(await vendido(dueno)).toEqual(['2 Codo, 2 Candado, 1000 Tornillo, 5 Kan suelto']);
});
