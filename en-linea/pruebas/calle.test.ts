/*
 * Runs the preseller's and the driver's pages end to end against a shop and the online service.
 * Each test gets its setting from distribuidora, works on the phone, some of the time without a
 * signal, and checks both what the phone says and what the shop stored. Messages go from the phone
 * to the service, and traer brings them into the shop, so checks on arrived data come after it.
 * The shop's tables hold centavos while the screens show pesos: 28000 is $ 280.
 */
import { expect, test } from 'vitest';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { copiaManual } from '#pruebas/copias.ts';
import { CHEQUE, mayorista } from '#pruebas/distribucion.ts';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { dato, ejecutar, filas, sql } from '#servidor/db/sql.ts';
import type { TipoVinculo } from '#shared/preventa.ts';
import { celularEn } from './celular.ts';

/** A day in the street: a real shop, the real service, and a phone between them. */

async function distribuidora() {
  // The service must be up first, as the shop is created with its address.
  const comercio = await comercioDePrueba('distribuidora', {
    urlServicio: (await servicioEnLineaReal()).url,
  });
  const { db, dueno } = comercio;
  return {
    ...mayorista(db),
    dueno,
    // The shop issues a link protected by a pin, and the phone opens it and enters the same pin,
    // so the two must match.
    async celular(tipo: TipoVinculo) {
      const celular = await celularEn((await dueno.post('/preventa', { tipo, pin: '1234' })).cuerpo.link);
      await celular.entrar('1234');
      return celular;
    },
    // Answers with the shop's counts of what came in, such as cargados and informes.
    traer: async () => (await dueno.post('/preventa/traer')).cuerpo,
    /** The customers whose photo and location the shop has. */
    ubicados: () =>
      filas(
        db,
        sql`SELECT nombre, ubicacion_lat AS lat FROM clientes c
            WHERE (SELECT COUNT(*) FROM adjuntos WHERE entidad = 'cliente' AND entidad_id = c.id) = 1`,
      ),
  };
}

test("a preseller's orders and new customer, taken without a signal, reach the shop once", async () => {
  const { db, dueno, celular, traer, ubicados, almacen, pack, queso, pedido } = await distribuidora();
  const lista = (await dueno.post('/catalogos/listas', { nombre: 'Mayorista' })).cuerpo.id;
  // Prices hang from the product, while queso is the id of a variant, so its product is looked up
  // first.
  const quesoEntero = dato<number>(db, sql`SELECT producto_id FROM variantes WHERE id = ${queso}`) ?? 0;
  ejecutar(
    db,
    sql`INSERT INTO precios (producto_id, lista_id, precio_centavos) VALUES (${quesoEntero}, ${lista}, 4000)`,
  );
  // The limit lies below the order to come: two packs for 22000 and 1.5 of cheese at the list's
  // 4000 make 28000, which passes it by 8000.
  ejecutar(db, sql`UPDATE clientes SET lista_id = ${lista}, tope_centavos = 20000 WHERE id = ${almacen}`);
  const { pagina, tocar, dice, seVeBien, ...telefono } = await celular('preventista');
  await dice('Hoy no te toca visitar a nadie');
  // The page has loaded its catalogue by now, so the reload shows that it also starts without a
  // signal.
  await telefono.perderLaSenal();
  await pagina.reload();

  // Typed without accents and in another word order than the name, and it must still find the
  // shop.
  await pagina.getByLabel('Buscar un cliente').fill('jose almacen');
  await tocar('ALMACÉN DON JOSÉ');
  await dice(/Debe\s+\$ 0,00.*Mayorista/s);
  await tocar('Tomar un pedido');
  for (const _ of [1, 2]) await tocar('Uno más: Cerveza (bulto × 12)');
  // Must be read as one and a half, not fifteen hundred; the stored order below has a cantidad of
  // 1.5.
  await pagina.getByLabel('Queso', { exact: true }).fill('1.500');
  await seVeBien();
  // Reloading in mid-order checks that the draft is kept: both lines and their $ 280 are still
  // there.
  await pagina.reload();
  await tocar('Revisar (2) · $ 280');
  await dice('Pasa su tope por $ 80,00');
  await pagina.getByLabel('Notas').fill('Dejar en el depósito');
  await tocar(/^Mandar/);

  await tocar('Cliente nuevo');
  await pagina.getByLabel('Nombre').fill('Despensa Marta');
  // Just the check digit is wrong: the same number ending in 6 is accepted further down.
  await pagina.getByLabel('CUIT o DNI').fill('20-12345678-0');
  await telefono.sacarFotoYUbicacion();
  await tocar('Guardar el cliente');
  await dice('Ese CUIT no es válido');
  await pagina.getByLabel('CUIT o DNI').fill('20-12345678-6');
  await seVeBien();
  // The order is for a customer that the shop hasn't heard of yet, so both must wait on the phone
  // and still be matched when they arrive.
  for (const boton of ['Guardar el cliente', 'Tomar un pedido', /Uno más: Cerveza$/, 'Revisar', /^Mandar/])
    await tocar(boton);
  await dice('Ya pidió hoy');
  await pagina.reload();
  // The three are the first order, the new customer and that customer's order. None has left the
  // phone, so the shop's fetch loads nothing.
  await dice('3 sin mandar · Sin señal');
  expect(await traer()).toMatchObject({ cargados: 0 });

  await telefono.recuperarLaSenal();
  await dice('Todo mandado');
  // The price goes up between the sending and the fetch. The shop stores the order at 1200, and
  // the phone later tells that it was entered at $ 10,00.
  ejecutar(db, sql`UPDATE productos SET precio_centavos = 1200 WHERE nombre = 'Cerveza'`);
  await traer();
  await pagina.reload();
  // Fetching again must load nothing more, which keeps the count at two orders.
  expect(await traer()).toMatchObject({ cargados: 0 });
  expect(dato(db, sql`SELECT COUNT(*) FROM pedidos`)).toBe(2);
  expect([pedido(1), pedido(2)]).toMatchObject([
    {
      clienteId: almacen,
      origen: 'celular',
      notas: 'Dejar en el depósito',
      totalCentavos: 28_000,
      items: [
        { varianteId: pack, cantidad: 2 },
        { varianteId: queso, cantidad: 1.5 },
      ],
    },
    { cliente: 'DESPENSA MARTA', totalCentavos: 1200 },
  ]);
  // The query asks for exactly one attachment, so a photo stored twice would fail here too.
  expect(ubicados()).toEqual([{ nombre: 'DESPENSA MARTA', lat: -37.3217 }]);

  await tocar('Pedidos');
  await telefono.diceAlRecargar(
    /DESPENSA MARTA\s+N\.º 2.*\$ 12,00.*Para armar\s+Cambió: lo anotaste por \$ 10,00.*ALMACÉN DON JOSÉ\s+N\.º 1.*Esperando autorización\s+Clientes/s,
  );
  await seVeBien();
  // An order known to both phone and shop must be listed once.
  expect(await pagina.getByRole('article').count()).toBe(2);
  await tocar('Clientes');
  const buscada = async () => {
    await pagina.getByLabel('Buscar un cliente').fill('marta');
    return pagina.getByRole('listitem').count();
  };
  // Likewise one entry for the customer, though entered here and also back from the shop.
  expect(await buscada()).toBe(1);
  ejecutar(db, sql`UPDATE clientes SET activo = 0 WHERE nombre = 'DESPENSA MARTA'`);
  await traer();
  // A customer made inactive must leave the phone as well. It reloads until the new catalogue has
  // come through.
  await expect.poll(() => pagina.reload({ waitUntil: 'networkidle' }).then(buscada)).toBe(0);
});

test("a driver's report of a partial delivery, corrected at the door, settles the stop", async () => {
  const { dueno, celular, traer, ubicados, preparado, deuda, stock, cerveza } = await distribuidora();
  // The sheet has to be given its salida before the driver's phone can show it.
  const { id } = (await dueno.post('/reparto', { pedidos: [preparado()], choferId: dueno.id })).cuerpo;
  const [parada] = (await dueno.post(`/reparto/${id}/salida`)).cuerpo.lista;
  const { pagina, tocar, dice, seVeBien, ...telefono } = await celular('chofer');
  await dice('Hoja N.º 1');
  await telefono.perderLaSenal();

  await tocar('1. ALMACÉN DON JOSÉ');
  await dice(/A cobrar\s+\$ 100,00.*Cerveza.*× 10/s);
  await seVeBien();
  await tocar('Cargar la foto');
  await telefono.sacarFotoYUbicacion();
  for (const boton of ['Guardar', 'Anotar la entrega', /^Entregado$/, 'Guardar']) await tocar(boton);
  await dice('✓ Entregado · Sin mandar');

  // The phone's clock goes back a day, so by it alone the correction would be older than the
  // report it corrects. armarInforme must date it later, or the first report would count as the
  // latest.
  await pagina.clock.setFixedTime(Date.now() - 86_400_000);
  for (const boton of ['1. ALMACÉN DON JOSÉ', 'Corregir lo anotado', 'Entregado en parte', 'Guardar'])
    await tocar(boton);
  await dice('Anotá qué volvió.');
  // Half a bottle is a slip.
  await pagina.getByLabel('Cerveza', { exact: true }).and(pagina.getByRole('textbox')).fill('0,5');
  await tocar('Guardar');
  await dice('Anotá qué volvió.');
  // Two of the ten come back, so 10000 × (1 − 2/10) = 8000 stays to be paid.
  for (const _ of [1, 2]) await tocar('Uno más: Cerveza');
  await pagina.getByLabel('Por qué vuelve').selectOption({ label: 'No lo quiso' });
  await tocar('Efectivo');
  await pagina.getByLabel('Importe').fill('20,50');
  // No amount is typed for the cheque: it starts at 8000 − 2050 = 5950, which settles the
  // delivery.
  await tocar('Cheque');
  await tocar('Guardar');
  await dice('Escribí el banco del cheque.');
  const delCheque = { Banco: CHEQUE.banco, Número: CHEQUE.numero, 'Quién lo firma': CHEQUE.librador };
  for (const [campo, valor] of Object.entries(delCheque)) await pagina.getByLabel(campo).fill(valor);
  await seVeBien();
  // Nothing was saved since the cheque was refused, so a balance of 0 after the reload shows that
  // the draft kept both payments.
  await pagina.reload();
  await dice(/Queda debiendo\s+\$ 0,00/);
  await tocar('Guardar');
  // The photo with its location, the first report and the correction, which is sent besides the
  // first rather than in its place.
  await dice(/3 sin mandar.*Entregado en parte · Sin mandar/s);

  await telefono.recuperarLaSenal();
  await dice('Todo mandado');
  await traer();
  expect(ubicados()).toEqual([{ nombre: 'ALMACÉN DON JOSÉ', lat: -37.3217 }]);
  await tocar('1. ALMACÉN DON JOSÉ');
  await telefono.diceAlRecargar(/Llegó al comercio · Cobraste \$ 80,00.*Cambiar la foto/s);
  expect((await dueno.post(`/reparto/${id}/paradas/${parada.id}/confirmar-celular`)).estado).toBe(200);
  // Cash and cheque are handed in apart, and together they make the $ 80,00 that the phone showed.
  expect((await dueno.get(`/reparto/${id}`)).cuerpo.aRendir).toMatchObject({
    efectivoCentavos: 2050,
    chequeCentavos: 5950,
  });
  // The customer owes nothing, as the payments match the goods that stayed.
  expect([deuda(), stock(cerveza)]).toEqual([0, 92]);
  await telefono.diceAlRecargar('Entregado en parte · Rendida');
});

test('a customer with two orders pays an earlier debt once, and the driver sees how the office settled them', async () => {
  const { db, dueno, celular, traer, preparado, almacen } = await distribuidora();
  // An earlier debt of 3000, which the first stop adds to its 10000 to ask for 13000.
  movimiento(db, almacen, new Date(), 3000);
  const pedidos = [preparado(), preparado()];
  const { id } = (await dueno.post('/reparto', { pedidos, choferId: dueno.id })).cuerpo;
  const [parada] = (await dueno.post(`/reparto/${id}/salida`)).cuerpo.lista;
  const { pagina, tocar, dice, seVeBien, ...telefono } = await celular('chofer');
  await tocar('1. ALMACÉN DON JOSÉ');
  await dice(/Debía de antes\s+\$ 30,00.*Para quedar al día\s+\$ 130,00/s);
  for (const boton of ['Anotar la entrega', /^Entregado$/, 'Efectivo']) await tocar(boton);
  // Paying 12000 of the 13000 leaves 1000. The second stop must show that at once, before the
  // office has settled anything, as conSuCuenta works it out on the phone.
  await pagina.getByLabel('Importe').fill('120');
  await tocar('Guardar');
  await tocar('2. ALMACÉN DON JOSÉ');
  await dice(/Debía de antes\s+\$ 10,00.*Para quedar al día\s+\$ 110,00/s);
  await seVeBien();

  await traer();
  // The office settles the first stop against the driver's report. That report then stops counting
  // towards the debt, so the second stop goes back to 3000.
  await dueno.post(`/reparto/${id}/paradas/${parada.id}/rendir`, { resultado: 'no_entregado' });
  await telefono.diceAlRecargar(/Debía de antes\s+\$ 30,00/);
  await pagina.goBack();
  await tocar('1. ALMACÉN DON JOSÉ');
  await dice(
    /No se entregó · Rendida distinta de lo que anotaste · Cobraste \$ 120,00 y se rindieron \$ 0,00/,
  );
  await seVeBien();
});

test('what a driver noted of a sheet that a restore took away is not of the next one with its number', async () => {
  const { db, dueno, celular, traer, preparado } = await distribuidora();
  const { pagina, tocar, dice, ...telefono } = await celular('chofer');
  // Taken before the sheet exists, so restoring it removes the sheet and lets its ids be given out
  // again.
  const copia = await copiaManual(dueno);
  // Puts a prepared order on a sheet of its own, sends it out and answers with the sheet, its
  // stops in lista.
  const sacar = async (datos = {}) => {
    const { id } = (await dueno.post('/reparto', { pedidos: [preparado(datos)], choferId: dueno.id })).cuerpo;
    return (await dueno.post(`/reparto/${id}/salida`)).cuerpo;
  };
  const perdida = await sacar();
  await telefono.diceAlRecargar('1. ALMACÉN DON JOSÉ');
  await telefono.perderLaSenal();
  for (const boton of ['1. ALMACÉN', 'Anotar la entrega', /^Entregado$/, 'Guardar']) await tocar(boton);
  await dice('✓ Entregado · Sin mandar');

  expect((await dueno.post('/copias/restaurar', copia)).estado).toBe(200);
  const { id, lista } = await sacar({ clienteId: cliente(db, 'BAR SUR') });
  // The test rests on this: sheet and stop must get the very ids of the lost ones, or the old
  // report couldn't be mistaken for theirs.
  expect([id, lista[0].id]).toEqual([perdida.id, perdida.lista[0].id]);
  await telefono.recuperarLaSenal();
  await dice('Todo mandado');
  // The old report has reached the service, but the shop must not take it for the new sheet.
  expect(await traer()).toMatchObject({ informes: 0 });
  // The phone still holds the old report too; ultimoInforme has to pass over it by comparing its
  // segun with the sheet's tras.
  await telefono.diceAlRecargar(/0 de 1 hechas.*1\. BAR SUR/s);
  for (const boton of ['1. BAR SUR', 'Anotar la entrega', /^Entregado$/, 'Guardar']) await tocar(boton);
  await dice('1 de 1 hechas');
  // A report made for the new sheet does count, though its ids are the same. The fetch is repeated
  // until the phone has sent it.
  await expect.poll(async () => (await traer()).informes).toBe(1);
});
