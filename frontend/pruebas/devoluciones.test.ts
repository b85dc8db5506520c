import { expect, test } from 'vitest';
import { dentroDe } from '#shared/formato.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('what comes back is worth the same at the till, on the ticket and in its detail, and lowers debts first', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno } = comercio;
  const bici = await cargar(dueno, 'Bici rodado 29', 500_000, '7790001000019');
  const casco = await cargar(dueno, 'Casco', 10_000, '7790001000026');
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true });
  await dueno.put('/ventas/medios', [{ id: 'efectivo', nombre: 'Efectivo', recargo: -10, activo: true }]);
  const juan = (await dueno.post('/clientes', { nombre: 'Juan Pérez' })).cuerpo;

  const { id: conDescuento } = (
    await dueno.post('/ventas', { items: [{ varianteId: casco.id, cantidad: 2 }] })
  ).cuerpo;
  const caja = await puestoDe(comercio, dueno, `/ventas/${conDescuento}`);
  const { pagina, pulsar, impreso, barreras } = caja;
  const { dialogo, registrada } = mirarMostrador(pagina);
  const cobro = pagina.locator('[aria-label=Cobro]');
  const aFavor = (importe: string) => dice(cobro.getByLabel('A favor del cliente')).toContain(importe);
  const devolver = async (cuantos: string) => {
    await dialogo(/^Venta N/);
    await pagina.getByRole('button', { name: /Cambio o devolución/ }).waitFor();
    await pulsar('F4');
    await dialogo(/¿Qué vuelve de la venta/);
    await caja.teclear(`${cuantos}\n`);
  };

  await devolver('1');
  await aFavor('9.000');
  await pulsar('Enter');
  await dialogo('¿Cómo se lo devolvés?');
  await pulsar('e');
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await registrada(2);
  const ticket = await impreso(() => pulsar('Control+p'));
  expect(ticket).toMatch(/Descuento que tuvo al pagar.*1\.000,00.*A favor del cliente.*9\.000,00/s);

  const plan = { cuotas: 5, frecuencia: 'mensual', primerVencimiento: dentroDe(30), interesMensual: 0 };
  await dueno.post('/ventas', {
    items: [{ varianteId: bici.id, cantidad: 1 }],
    clienteId: juan.id,
    pagos: [{ medio: 'plan', importeCentavos: 50_000_000, refId: juan.id, plan }],
  });
  await dueno.post('/bicis/cuotas/1/cobrar', { importeCentavos: 10_000_000, medio: 'qr' });
  await pagina.goto(`${comercio.url}/ventas/3`);
  await devolver('1');
  await aFavor('500.000');
  await pulsar('Enter');
  await dialogo('¿Cómo se lo devolvés?');
  // A fifth was paid, and only that leaves the till.
  await dice(pagina.getByRole('dialog')).toMatch(/Para devolver\s+\$ 100\.000,00/);
  await pulsar('e', 'Enter');
  await registrada(4);
  await dice(cobro.getByLabel('Devuelto')).toContain('100.000');
  await dice(pagina.getByLabel('Venta cobrada')).toMatch(/Baja de sus cuotas\s+\$ 400\.000,00/);
});
