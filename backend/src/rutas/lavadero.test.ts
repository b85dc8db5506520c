/*
 * Drives the car wash's queue through its routes against a test shop, from the entry by plate to
 * charging, handing over or cancelling, with free washes and subscriptions on top. Each test
 * builds a shop of its own, mostly through lavadero(), whose helpers send the requests. An answer
 * that must succeed goes through bien, one that must fail through rechazo, which gives its
 * message, and raw answers are kept where deshacer needs them later. Steps build on the earlier
 * ones, so ids, counts and totals hold just for the order written. Amounts are in cents.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { abonosPorTerminar } from '../lib/oficios/abonos.ts';
import { resumenLavadero } from '../lib/oficios/lavadero/fila.ts';

/** With a wash that costs more for a large car, a perfume, and a bundle of two of any service. */
async function lavadero() {
  const t = await tallerDePrueba('lavadero');
  const { dueno, clienteId } = t;
  const lavado = t.servicio('Lavado', 1000);
  const paquete = t.servicio('Abono Doble', 1500);
  const ajustar = ({ productoId }: { productoId: number }, datos: object) =>
    dueno.put(`/vehiculos/estetica/producto/${productoId}`, datos);
  // Only a large car has a price of its own, so every other size pays the base 1000. The bundle
  // names no service, which lets it cover any.
  await bien(ajustar(lavado, { preciosTamano: { grande: 1400 } }));
  await bien(ajustar(paquete, { abono: { lavados: 2 } }));
  // What a test passes is spread last, so it replaces the default plate or services and adds the
  // rest.
  const entrar = (datos = {}) =>
    dueno.post('/lavadero/entrada', { patente: 'AB123CD', servicios: [lavado], ...datos });
  const etapa = (id: number, etapa: string, datos = {}) =>
    dueno.post(`/lavadero/${id}/etapa`, { etapa, ...datos });
  return {
    ...t,
    lavado,
    paquete,
    perfume: t.articulo('Perfume', 200),
    ajustar,
    entrar,
    etapa,
    configurar: (config: object) => dueno.put('/lavadero/config', config),
    abonos: (consulta = '') => bien(dueno.get(`/vehiculos/abonos?${consulta}`)),
    venderAbonos: (cantidad = 1) =>
      bien(t.vender({ clienteId, items: [{ ...paquete, cantidad }] }, 1500 * cantidad)),
    /** From the entry to the sale, which it gives. */
    async lavar(datos = {}) {
      // Moving the clock first keeps washes made in a row at least a minute apart.
      t.pasanMinutos(1);
      const { id } = await bien(entrar(datos));
      await bien(etapa(id, 'listo'));
      return bien(t.cobrar(id));
    },
  };
}

test('a car comes in by its plate, is washed, and leaves by being charged', async () => {
  const { db, dueno, lavado, entrar, etapa, cobrar, configurar, pasanMinutos, rechazo, ultimoCambio } =
    await lavadero();
  // The plate is typed in lower case with a dash and comes back as XYZ 987. Later steps write it
  // as XYZ987 and xyz 987 and must still find this car. Being large, it is charged 1400.
  const auto = await bien(entrar({ patente: 'xyz-987', tamano: 'grande', marca: 'Ford', color: 'Gris' }));
  expect(auto).toMatchObject({ etapa: 'espera', cliente: null, totalCentavos: 1400, servicios: 'Lavado' });
  // The half minute shows that the longest wait is cut down to whole minutes: 12.5 gives 12.
  pasanMinutos(12.5);
  expect(resumenLavadero(db)).toEqual({ espera: 1, lavando: 0, listos: 0, sinAvisar: 0, esperaMasLarga: 12 });
  // Until the setting is on, the screen gets null instead of an empty list, so "switched off" and
  // "nobody waiting" stay different answers.
  expect(await bien(dueno.get('/lavadero/tele'))).toEqual({ fila: null });
  await bien(configurar({ tele: true }));
  expect(await bien(dueno.get('/lavadero/tele'))).toEqual({
    fila: [{ patente: 'XYZ 987', vehiculo: 'Ford · Gris', etapa: 'espera' }],
  });

  expect(await bien(etapa(auto.id, 'lavando', { lavador: 'nico' }))).toMatchObject({
    etapa: 'lavando',
    lavador: 'NICO',
  });
  expect(ultimoCambio()).toBe('Empezó a lavar el XYZ 987 (NICO)');
  // With the default settings a car can be charged only once it is finished, so this fails while
  // it is still being washed.
  expect(await rechazo(() => cobrar(auto.id))).toBe('La orden N.º 1 no está terminada.');
  await bien(etapa(auto.id, 'listo'));
  expect(await rechazo(() => entrar({ patente: 'XYZ987', nombre: 'Omar Sur' }))).toBe(
    'El XYZ 987 ya está en la fila.',
  );
  expect(await rechazo(() => dueno.post(`/lavadero/${auto.id}/retirar`))).toBe(
    'Ese lavado todavía no se cobró.',
  );
  // Charging a finished car also takes it out of the queue, which is why it is listed as handed
  // over without a call to retirar.
  await bien(cobrar(auto.id));

  expect(await bien(dueno.get('/lavadero'))).toMatchObject({ lavados: [], lavadores: ['NICO'] });
  expect(await bien(dueno.get('/lavadero/retirados'))).toMatchObject([{ id: auto.id, cobrado: true }]);
  expect(await bien(dueno.get('/lavadero/servicios'))).toMatchObject([
    { ...lavado, veces: 1, preciosTamano: { grande: 1400 } },
  ]);
  expect(await bien(dueno.get('/lavadero/patente/xyz 987'))).toMatchObject({
    cliente: { nombre: 'CLIENTES DE PASO', dePaso: true },
    enFila: null,
    fidelidad: null,
    ultimoServicio: lavado.productoId,
  });
  // The car belonged to the walk-in customer, so a name now gives it an owner. The known make
  // stays Ford, the missing model is filled in with Ka, and the new size brings the price down
  // from 1400 to 1000.
  const conNombre = await bien(
    entrar({ patente: 'XYZ987', nombre: 'Omar Sur', marca: 'Otra', modelo: 'Ka', tamano: 'chico' }),
  );
  expect(conNombre).toMatchObject({ cliente: 'OMAR SUR', vehiculo: 'Ford Ka', totalCentavos: 1000 });
});

test('a new car goes to whom somebody chose or to the customer with its phone, and never to a mere namesake', async () => {
  const { db, dueno, entrar } = await lavadero();
  const omar = cliente(db, 'OMAR SUR');
  ejecutar(db, sql`UPDATE clientes SET telefono = '+54 9 11 4444 5555' WHERE id = ${omar}`);
  // In order: a phone written without its prefixes still matches and wins over the name typed; the
  // last seven digits alone don't match, and the new customer is named after the plate; an equal
  // name makes a separate customer, told apart by the plate; a chosen id is followed.
  for (const [patente, datos, nombre] of [
    ['AAA111', { nombre: 'Otro', telefono: '11 4444-5555' }, 'OMAR SUR'],
    ['AAA222', { telefono: '444-5555' }, 'CLIENTE AAA 222'],
    ['AAA333', { nombre: 'omar sur' }, 'OMAR SUR (AAA 333)'],
    ['AAA444', { nombre: 'omar sur', clienteId: omar }, 'OMAR SUR'],
  ] as const) {
    await bien(entrar({ patente, tamano: 'chico', ...datos }));
    expect((await bien(dueno.get(`/lavadero/patente/${patente}`))).cliente.nombre).toBe(nombre);
  }
  // The phone comes back as it was typed, space and dash included.
  expect((await bien(entrar({ telefono: '351 000-1111' }))).telefono).toBe('351 000-1111');
});

test('a refused entry leaves no vehicle and no customer, and a refused setting changes nothing', async () => {
  const { entrar, lavado, paquete, perfume, configurar, ajustar, rechazo } = await lavadero();
  // Each row spoils one part of an entry that is otherwise good, so the message can only come from
  // that part. Subscription 9 doesn't exist because none has been sold here.
  for (const [datos, mensaje] of [
    [{ patente: 'AB12' }, 'Escribí la patente.'],
    [{ tamano: 'enorme' }, 'Elegí el tamaño del vehículo.'],
    [{ clienteId: 99 }, 'Elegí de quién es el vehículo.'],
    [{ servicios: {} }, 'Elegí el servicio.'],
    [{ servicios: Array(21).fill(lavado) }, 'Son demasiados servicios para un auto.'],
    [{ servicios: [{ ...lavado, abonoId: 9 }] }, 'Ese abono ya no está vigente.'],
    [{ gratis: true }, 'A este auto todavía no le toca el lavado gratis.'],
  ] as const) {
    expect(
      await rechazo(() => entrar({ patente: 'NUE123', tamano: 'chico', nombre: 'Nuevo', ...datos })),
    ).toBe(mensaje);
  }
  // The requests are wrapped in functions so that each is sent in its own turn, inside rechazo.
  // Perfume fails twice for different reasons: as a bundle because it has stock, and as the
  // covered service because it isn't one.
  for (const [pedir, mensaje] of [
    [() => configurar({ gratis: { cada: 1 } }), 'Revisá cada cuántos lavados hay uno gratis.'],
    [() => configurar({ gratis: { topeCentavos: 1e12 } }), 'Revisá hasta cuánto cubre el lavado gratis.'],
    [() => ajustar(lavado, { preciosTamano: { moto: -1 } }), 'Revisá los precios por tamaño.'],
    [() => ajustar(paquete, { abono: { lavados: 1 } }), 'Un abono trae entre 2 y 100 lavados.'],
    [() => ajustar(perfume, { abono: { lavados: 2 } }), 'Un abono no lleva stock.'],
    [
      () => ajustar(paquete, { abono: { lavados: 2, servicioId: perfume.productoId } }),
      'Elegí qué servicio cubre el abono.',
    ],
    [
      () => ajustar(paquete, { abono: { lavados: 2, servicioId: paquete.productoId } }),
      'El abono no puede cubrirse a sí mismo.',
    ],
  ] as const) {
    expect(await rechazo(pedir)).toBe(mensaje);
  }
});

test('a wash paid on entry stays until it is handed over, and no undo puts a car in the queue twice', async () => {
  const { dueno, entrar, etapa, cobrar, anular, configurar, deshacer, rechazo } = await lavadero();
  // This setting lets a car be charged while it is still waiting; payment then no longer means
  // that it leaves.
  await bien(configurar({ cobro: 'entrar' }));
  const { id } = await bien(entrar());
  // The sale is annulled, the wash is started, and only then is the annulment undone. The payment
  // has to come back without touching the stage, so the car ends up both lavando and paid.
  const anulacion = await anular((await bien(cobrar(id))).id);
  const empezado = await etapa(id, 'lavando', { lavador: 'Nico' });
  await bien(deshacer(anulacion));
  expect(await bien(dueno.get(`/lavadero/${id}`))).toMatchObject({ etapa: 'lavando', cobrado: true });
  expect(await rechazo(() => dueno.post(`/lavadero/${id}/cancelar`))).toBe('La orden N.º 1 ya se cobró.');
  expect(await rechazo(() => dueno.put(`/ordenes/${id}`, {}))).toBe('La orden N.º 1 ya se cobró.');

  const entrega = await dueno.post(`/lavadero/${id}/retirar`);
  // Undo works from the latest change backwards: the start can't be undone while the handover made
  // after it stands.
  expect(await rechazo(() => deshacer(empezado))).toBe('El lavado cambió después de esto.');
  // The first car has been handed over, so its plate is free to enter again. That second entry is
  // what blocks undoing the handover, since the same plate would then stand in the queue twice.
  const otra = await bien(entrar());
  await bien(etapa(otra.id, 'listo'));
  expect(await rechazo(() => deshacer(entrega))).toBe('El AB 123 CD ya está en la fila.');
  // Cancelling the second entry frees the plate, after which the handover and the start can be
  // undone, newest first.
  const cancelacion = await dueno.post(`/lavadero/${otra.id}/cancelar`);
  await bien(deshacer(entrega));
  await bien(deshacer(empezado));
  expect(await bien(dueno.get(`/lavadero/${id}`))).toMatchObject({
    etapa: 'espera',
    lavador: null,
    cobrado: true,
  });
  // Finished and paid, the car still waits to be handed over. The refusal below proves it, as its
  // plate is still taken.
  await bien(etapa(id, 'listo'));
  expect(await rechazo(() => deshacer(cancelacion))).toBe('El AB 123 CD ya está en la fila.');
});

test('a wash that was loaded in a hurry, or that somebody else was paid for, is offered and covered', async () => {
  const { dueno, lavado, entrar, etapa, venderAbonos, abonos } = await lavadero();
  const moto = await bien(
    dueno.post('/productos/desde-caja', { nombre: 'Lavado de moto', precioCentavos: 800 }),
  );
  // A service that has been bought in, with a cost, must still be offered as a wash.
  await bien(
    dueno.post('/compras', {
      renglones: [{ varianteId: lavado.varianteId, cantidad: 1, costoCentavos: 700 }],
    }),
  );
  const ofrecidos = await bien(dueno.get('/lavadero/servicios'));
  // The service created at the till is offered too, though it was never set up for the queue. The
  // perfume and the bundle are left out.
  expect(ofrecidos.map((s: { nombre: string }) => s.nombre)).toEqual(['Lavado', 'Lavado de moto']);

  await venderAbonos();
  const [{ id: abonoId }] = await abonos();
  // Both lines point at the same subscription, which holds two washes, so it covers the whole
  // entry and the total is 0.
  const servicios = [lavado.varianteId, moto.variantes[0].id].map((varianteId) => ({ varianteId, abonoId }));
  const { id } = await bien(entrar({ servicios }));
  expect(await bien(etapa(id, 'listo'))).toMatchObject({ conAbono: true, totalCentavos: 0 });
});

test('a quote that was moved into the queue and paid does not go back to being a quote', async () => {
  const { db, entrar, etapa, cobrar, anular, configurar, deshacer, rechazo } = await lavadero();
  await bien(configurar({ cobro: 'entrar' }));
  const { id } = await bien(entrar());
  // Written straight to the table so that the order is a quote when its stage changes; undoing
  // that change would have to make it a quote again.
  ejecutar(db, sql`UPDATE ordenes_trabajo SET estado = 'presupuesto'`);
  const empezado = await etapa(id, 'lavando');
  const venta = await bien(cobrar(id));
  expect(await rechazo(() => deshacer(empezado))).toBe('Esa orden ya se cobró.');
  // The same undo that was refused goes through once the sale is annulled, so it is the payment
  // that blocks it.
  await bien(anular(venta.id));
  await bien(deshacer(empezado));
});

test('what a workshop left open stands in the queue once it is a car wash, where it can be cancelled', async () => {
  const { dueno, abrir } = await tallerDePrueba('taller');
  const { id } = await bien(abrir());
  // The order was opened under another trade and never entered through the queue, yet it has to
  // appear there as waiting.
  await bien(dueno.post('/rubro', { rubro: 'lavadero' }));
  expect((await bien(dueno.get('/lavadero'))).lavados).toMatchObject([{ id, etapa: 'espera' }]);
  await bien(dueno.post(`/lavadero/${id}/cancelar`));
  expect(await bien(dueno.get('/lavadero/patente/AB123CD'))).toMatchObject({ enFila: null });
});

test('a car that was paid in the queue leaves as it is finished, once there is no queue', async () => {
  const { dueno, entrar, cobrar, configurar } = await lavadero();
  await bien(configurar({ cobro: 'entrar' }));
  const { id } = await bien(entrar());
  await bien(cobrar(id));
  await bien(dueno.post('/rubro', { rubro: 'estetica' }));
  // Finishing the order is enough to deliver it and date the delivery, because it is already paid
  // and this trade has no queue to hand it over from.
  expect(await bien(dueno.post(`/ordenes/${id}/estado`, { estado: 'terminada' }))).toMatchObject({
    estado: 'entregada',
    entregado: expect.any(String),
  });
});

test('after so many paid washes the next is free up to its cap, and cancelling it gives the right back', async () => {
  const t = await lavadero();
  const { dueno, vehiculoId, lavado, paquete, perfume, entrar, lavar, configurar, deshacer, rechazo } = t;
  await bien(configurar({ gratis: { activo: true, cada: 2, topeCentavos: 1100 } }));
  const fidelidad = async () => (await bien(dueno.get('/lavadero/patente/AB123CD'))).fidelidad;
  await lavar();
  // A visit with only perfume is paid but is no wash, so the count stays at 1 of 2.
  await lavar({ servicios: [perfume] });
  expect(await fidelidad()).toEqual({ lavados: 1, cada: 2, tocaGratis: false });
  await lavar();

  // Neither an article nor a bundle can be the free wash; at least one line must be a service.
  expect(await rechazo(() => entrar({ gratis: true, servicios: [perfume, paquete] }))).toBe(
    'El lavado gratis tiene que ir en un servicio.',
  );
  t.pasanMinutos(1);
  // The perfume costs 200 and the large wash 1400. The cap pays 1100 of the wash, leaving 300, so
  // the total is 500. The benefit lands on the service although it is the second line.
  const gratis = await bien(entrar({ gratis: true, tamano: 'grande', servicios: [perfume, lavado] }));
  expect(gratis).toMatchObject({
    gratis: true,
    totalCentavos: 500,
    servicios: 'Perfume · Lavado (gratis por ser cliente)',
  });
  // The right is taken as soon as the car enters, before any charge, so a second entry can't claim
  // it as well.
  expect((await fidelidad()).tocaGratis).toBe(false);
  // Removing the wash from the order gives the right back, and undoing that edit takes it again.
  const sinEl = await dueno.put(`/ordenes/${gratis.id}`, { renglones: [perfume] });
  expect((await fidelidad()).tocaGratis).toBe(true);
  await bien(deshacer(sinEl));
  expect((await fidelidad()).tocaGratis).toBe(false);
  const cancelar = () => dueno.post(`/lavadero/${gratis.id}/cancelar`);
  await bien(deshacer(await cancelar()));
  const cancelacion = await cancelar();
  // The right freed by the cancellation is used here by another entry. The wash costs 1000, under
  // the cap of 1100, so nothing is left to pay, and the count starts again from 0.
  expect((await lavar({ gratis: true, tamano: 'chico' })).totalCentavos).toBe(0);
  expect(await fidelidad()).toEqual({ lavados: 0, cada: 2, tocaGratis: false });
  // The last visit is offered at the full 1000, without the free price or its label, so that
  // repeating it doesn't repeat the gift.
  expect((await bien(dueno.get(`/vehiculos/${vehiculoId}/ultima-vez`))).renglones).toMatchObject([
    { descripcion: 'Lavado', precioCentavos: 1000 },
  ]);
  // The cancelled order still holds a free wash, so bringing it back, by its state or by undo,
  // would spend a right that has already been used.
  const reabrir = () => dueno.post(`/ordenes/${gratis.id}/estado`, { estado: 'en_taller' });
  for (const volver of [reabrir, () => deshacer(cancelacion)]) {
    expect(await rechazo(volver)).toBe('A este auto todavía no le toca el lavado gratis.');
  }
});

test("a subscription's washes are reserved, then used once, and count for the washer", async () => {
  const t = await lavadero();
  const { db, dueno, lavado, paquete, entrar, abonos, rechazo } = t;
  expect(await rechazo(() => t.vender({ items: [{ ...paquete, cantidad: 1 }] }, 1500))).toBe(
    'Elegí el cliente: el abono queda a su nombre.',
  );
  const compra = await t.venderAbonos();
  const [{ id: abonoId }] = await abonos();
  const conAbono = { servicios: [{ ...lavado, abonoId }], lavador: 'Nico' };
  // Perfume is an article and the bundle can't pay for itself; a subscription covers services
  // alone.
  for (const otro of [t.perfume, paquete]) {
    expect(await rechazo(() => entrar({ servicios: [{ ...otro, abonoId }] }))).toBe(
      'El abono doble no cubre ese servicio.',
    );
  }
  expect(await rechazo(() => entrar({ ...conAbono, patente: 'AJE123', tamano: 'moto' }))).toBe(
    'El abono es de otro cliente.',
  );
  // The cars copy the Fiat's data and differ by plate, which gives the subscription's customer
  // more cars to bring.
  for (const patente of ['DOS222', 'TRE333']) await bien(dueno.post('/vehiculos', { ...t.fiat, patente }));

  await bien(t.configurar({ cobro: 'entrar' }));
  const primero = await bien(entrar(conAbono));
  // The wash is only reserved at this point, not charged, and that is already enough to keep the
  // bundle's sale from being annulled.
  expect(await rechazo(() => t.anular(compra.id))).toBe(
    'El abono doble de esta venta ya se usó o está anotado en una orden.',
  );
  const venta = await bien(t.cobrar(primero.id));
  expect(venta).toMatchObject({ totalCentavos: 0, renglones: [{ nombre: 'Lavado (con abono)' }] });
  expect(abonosPorTerminar(db)).toBe(1);
  // The first is still in the queue, but as a use alone.
  const segundo = await bien(entrar({ ...conAbono, patente: 'DOS222' }));
  // One wash used by the first car and one reserved by the second make two of two. Had the first
  // counted as both a use and a reservation, the second would have been refused already.
  expect(await rechazo(() => entrar({ ...conAbono, patente: 'TRE333' }))).toBe(
    'Al abono doble no le quedan lavados.',
  );
  // Cancelling releases the reserved wash and the third car uses it up, so the cancellation can no
  // longer be undone.
  const cancelacion = await dueno.post(`/lavadero/${segundo.id}/cancelar`);
  await t.lavar({ ...conAbono, patente: 'TRE333' });
  expect(await rechazo(() => t.deshacer(cancelacion))).toBe(
    'Al abono de esta orden ya no le quedan lavados.',
  );
  expect(await abonos()).toEqual([]);
  // The washer is credited with the share of the bundle's price, 1500 / 2 = 750, though the sale
  // came to 0. The first car's wash is paid but not finished, so it adds nothing yet.
  expect(await bien(dueno.get('/ordenes/mecanicos?hasta=2027'))).toMatchObject([
    { mecanico: 'NICO', totalCentavos: 0, conAbonoCentavos: 750 },
  ]);

  // Annulling the first car's sale gives back its use, and usados goes from 2 to 1.
  await bien(t.anular(venta.id));
  expect(await abonos('todos=1')).toMatchObject([{ usados: 1, quedan: 1, ventaNumero: 1 }]);
});

test('the customer has the money of a bundle or its washes, never both', async () => {
  const t = await lavadero();
  const { dueno, lavado, paquete, abonos, anular, deshacer, rechazo } = t;
  const compra = await t.venderAbonos(2);
  const ids = async () => (await abonos('todos=1')).map((a: { id: number }) => a.id);
  const devolver = () =>
    t.vender(
      {
        items: [{ ...paquete, cantidad: -1, devuelveItemId: compra.renglones[0].id }],
        reintegro: { medio: 'efectivo' },
      },
      0,
    );
  // The body carries no bundle setting, so the return below must go by the subscriptions already
  // sold and not by how the product is set now.
  await bien(t.ajustar(paquete, {}));
  // Also while no more are sold.
  await bien(dueno.put('/comercio/funciones', { funcion: 'abonos_lavado', usar: false }));
  const devolucion = await bien(devolver());
  await bien(dueno.put('/comercio/funciones', { funcion: 'abonos_lavado', usar: true }));
  // Two were sold on one line, with ids 1 and 2. Returning one unit takes the first.
  expect(await ids()).toEqual([2]);

  const anulacion = await anular(devolucion.id);
  await t.lavar({ servicios: [{ ...lavado, abonoId: 1 }] });
  // Undoing the annulment brings the return back, but subscription 1 has been used since. It has
  // to take number 2 instead, which leaves number 1.
  await bien(deshacer(anulacion));
  expect(await ids()).toEqual([1]);
  expect(await rechazo(devolver)).toBe('El abono doble ya se usó.');

  // Number 2 is back, but the next entry reserves it. With number 1 used as well, the return finds
  // no untouched subscription to take.
  const otraVez = await anular(devolucion.id);
  await bien(t.entrar({ servicios: [{ ...lavado, abonoId: 2 }] }));
  expect(await rechazo(() => deshacer(otraVez))).toBe('El abono doble ya se usó.');
});

test("nobody's car is its customer's from a ticket with a subscription on, until that is undone", async () => {
  const t = await lavadero();
  const { dueno, clienteId, paquete } = t;
  // Gives the owner's name and the number of subscriptions offered for the plate, to compare with
  // the two pairs below.
  const deQuien = async () => {
    const { cliente, abonos } = await bien(dueno.get('/lavadero/patente/AAA111'));
    return [cliente.nombre, abonos.length];
  };
  const [nadie, carla] = [
    ['CLIENTES DE PASO', 0],
    ['CARLA NÚÑEZ', 1],
  ];
  const { id } = await bien(t.entrar({ patente: 'AAA111', tamano: 'chico' }));
  await bien(t.etapa(id, 'listo'));
  const { items } = await bien(dueno.get(`/ordenes/${id}/caja`));
  // The car's own line of 1000 and a bundle of 1500 share one ticket in Carla's name, hence 2500.
  // That sale makes the car hers.
  const ticket = { ordenId: id, clienteId, items: [...items, { ...paquete, cantidad: 1 }] };
  const venta = await bien(t.vender(ticket, 2500));
  expect(await deQuien()).toEqual(carla);

  const anulacion = await t.anular(venta.id);
  expect(await deQuien()).toEqual(nadie);
  await bien(t.deshacer(anulacion));
  expect(await deQuien()).toEqual(carla);

  const devuelto = { ...paquete, cantidad: -1, devuelveItemId: venta.renglones[1].id };
  const devolucion = await bien(t.vender({ items: [devuelto], reintegro: { medio: 'efectivo' } }, 0));
  expect(await deQuien()).toEqual(nadie);
  await bien(t.anular(devolucion.id));
  expect(await deQuien()).toEqual(carla);

  // Somebody has said whose it is since.
  const { id: autoId } = (await bien(dueno.get('/vehiculos?q=AAA111')))[0];
  const omar = cliente(t.db, 'OMAR SUR');
  // An owner set by hand outlasts the sale: annulling it must not turn the car back into nobody's.
  await bien(dueno.put(`/vehiculos/${autoId}`, { patente: 'AAA111', clienteId: omar }));
  await bien(t.anular(venta.id));
  expect(await deQuien()).toEqual(['OMAR SUR', 0]);
});

test('an old subscription with washes left is listed behind any number of spent ones', async () => {
  const { db, abonos, venderAbonos, pasanMinutos } = await lavadero();
  await venderAbonos();
  pasanMinutos(1);
  await venderAbonos(500);
  // The column takes the result of comparing id with 1, so the oldest subscription keeps one wash
  // and the 500 newer ones have none. A list that was cut short before leaving out the spent ones
  // would miss it.
  ejecutar(db, sql`UPDATE abonos SET lavados = id = 1`);
  expect(await abonos()).toMatchObject([{ id: 1 }]);
  expect(abonosPorTerminar(db)).toBe(1);
});
