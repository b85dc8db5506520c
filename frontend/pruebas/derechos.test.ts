/*
 * Drives the screens in a browser as employees whose rights are narrow, and checks what the shop's
 * server ends up holding. Each test sets its shop up through the owner's session, opens the page
 * as the employee and then works by keyboard. The owner's session also reads the result, since the
 * employee may lack the right to see it.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/** What the page was refused from now on. */
function rechazos(pagina: Page): string[] {
  const todos: string[] = [];
  // Only answers that arrive after this call are noted, so it has to be called before the steps it
  // is to watch. An answer outside 200 to 299 leaves its status and address in the array, which
  // keeps growing after it has been returned.
  pagina.on('response', (r) => r.ok() || todos.push(`${r.status()} ${r.url()}`));
  return todos;
}

test('whoever may do nothing but work orders opens one, with its vehicle and its parts', async () => {
  const comercio = await comercioConPantallas('taller');
  const { db, dueno } = comercio;
  await cargar(dueno, 'Filtro de aceite', 9000, '7790001');
  await dueno.post('/vehiculos', { clienteId: cliente(db, 'ROSA PAZ'), patente: 'AB123CD' });
  const mecanico = await comercio.empleado({ ordenes: 'editar' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, mecanico, '/ordenes');
  const rechazadas = rechazos(pagina);
  const ventana = pagina.getByRole('dialog').last();

  await pagina
    .getByRole('button', { name: /Nueva orden/ })
    .first()
    .waitFor();
  await pulsar('F2');
  await dice(ventana).toContain('Empezá por la patente.');
  await teclear('ab123');
  await pulsar('Enter');
  await ventana.getByRole('combobox', { name: /^Agregar un repuesto/ }).click();
  await teclear('filtro');
  await pulsar('Enter');
  await dice(ventana.getByRole('list', { name: 'Renglones' })).toContain('9.000,00');
  await ventana.getByRole('combobox', { name: /^Agregar un repuesto/ }).click();
  // Enter in the part box, with nothing typed in it, is what sends the order.
  await pulsar('Enter');
  await expect.poll(async () => (await dueno.get('/ordenes')).cuerpo).toHaveLength(1);
  expect(rechazadas).toEqual([]);
});

test('a right that is taken away in the middle of a sale is asked of a supervisor', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  await cargar(dueno, 'Yerba', 1000, '7790001');
  const cajero = await comercio.empleado({ ventas: 'editar' });
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, cajero, '/vender');
  const { listo, total, dialogo } = mirarMostrador(pagina);

  await listo();
  await escanear('7790001');
  await total('1.000,00');
  await pulsar('F4');
  await dialogo(/Descuento/);
  await teclear('10');
  await pulsar('Enter');
  await total('900,00');
  // The sale is already on the screen with its 10 % off, 1,000 down to 900, when the right drops
  // to looking only. F9 must then stop at the PIN and leave no sale behind.
  await dueno.patch(`/usuarios/${cajero.id}`, { permisos: { ventas: 'ver' } });
  await pulsar('F9');
  await dialogo('Hace falta el PIN de un encargado');
  expect((await dueno.get('/ventas')).cuerpo).toEqual([]);
});
