/*
 * Follows appointments through the routes, from booking to moving, marking, charging and undoing,
 * for a workshop and for a groomer. `tallerDePrueba` supplies the shop and helpers; `bien` yields
 * the body of an answer that went well and `rechazo` the message of one that did not. Sales and
 * appointments are checked together, because charging one changes the other and voiding the sale
 * has to change it back.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { columna, sql } from '../db/sql.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';
import { turnosDeHoy } from '../lib/oficios/turnos.ts';

/**
 * `turnosDeHoy` counts this appointment further down, so the date has to agree with the day on
 * which the test shop lives.
 */
const CUANDO = { fecha: '2026-03-31', hora: '09:30' };

/**
 * Builds a workshop, which brings a customer along, and then turns it into a pet shop. The trade
 * has to change before the service is created, since what the service routes do depends on the
 * functions turned on. `dar` gives back the whole answer and not just the body, because undoing
 * needs it.
 */
async function peluqueria() {
  const comercio = await tallerDePrueba('taller');
  const { db, dueno, clienteId } = comercio;
  guardarAjuste(db, 'rubro', 'petshop');
  const bano = await bien(dueno.post('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900 }));
  const turno = { ...CUANDO, clienteId, mascota: 'toby', productoId: bano.productoId };
  return { ...comercio, bano, turno, dar: (cambio = {}) => dueno.post('/turnos', { ...turno, ...cambio }) };
}

test("a workshop's appointment names its vehicle and takes the price of its size", async () => {
  const { db, dueno, fiat, clienteId, vehiculoId, servicio, articulo, ultimoCambio } =
    await tallerDePrueba('estetica');
  const { productoId } = servicio('Pulido', 1000);
  articulo('Cera', 100);
  // The base price is 1000 and a large vehicle pays 1500. Both this price and the size of the
  // vehicle must be saved before the first booking, which takes 1500 from them.
  await bien(dueno.put(`/vehiculos/estetica/producto/${productoId}`, { preciosTamano: { grande: 1500 } }));
  await bien(dueno.put(`/vehiculos/${vehiculoId}`, { ...fiat, tamano: 'grande' }));
  const dar = (datos: object) => bien(dueno.post('/turnos', { ...CUANDO, clienteId, vehiculoId, ...datos }));

  // `Cera` is missing from the answer, as it is an article and not a service.
  expect(await bien(dueno.get('/turnos/servicios'))).toMatchObject([{ nombre: 'Pulido' }]);
  const pulido = await dar({ productoId });
  expect(pulido).toMatchObject({
    servicio: 'Pulido',
    precioCentavos: 1500,
    precioAcordado: false,
    duracionMin: 60,
  });
  // A price that was sent counts as agreed, even when it is below the 1500 of the list.
  expect(await dar({ productoId, precioCentavos: 900 })).toMatchObject({ precioAcordado: true });
  expect(ultimoCambio()).toBe('Dio un turno a Fiat Cronos · AB 123 CD el 31/03/2026 a las 09:30 (Pulido)');
  // With neither a product nor a typed service, the appointment becomes a `Revisión` at 0.
  const revision = await dar({});
  expect(revision).toMatchObject({ servicio: 'Revisión', precioCentavos: 0 });
  // Nobody has agreed on a price, also once it is moved.
  const movida = { ...revision, precioCentavos: null, hora: '11:00' };
  expect(await bien(dueno.put(`/turnos/${revision.id}`, movida))).toMatchObject({
    hora: '11:00',
    precioCentavos: 0,
    precioAcordado: false,
  });
  // The vehicle belongs to another customer, so it is dropped from the appointment. With no
  // vehicle there is no size, and the price falls back to the base of 1000.
  const ajeno = await dar({ productoId, clienteId: cliente(db, 'OMAR SUR') });
  expect(ajeno).toMatchObject({ vehiculoId: null, mascota: null, precioCentavos: 1000 });
  // Without `hasta` the list covers the single day. The four are the two for `Pulido`, the
  // `Revisión` and the one for the other customer; moving an appointment added none.
  expect(await bien(dueno.get('/turnos?desde=2026-03-31'))).toHaveLength(4);

  // Moved once its service is no longer offered, it costs what the customer was told.
  await bien(dueno.post(`/productos/${productoId}/borrar`));
  // The null price asks for no new one. With the product deleted there is nothing to look up, and
  // the 1500 already stored is kept.
  const cambio = { ...pulido, precioCentavos: null, hora: '12:00' };
  expect(await bien(dueno.put(`/turnos/${pulido.id}`, cambio))).toMatchObject({
    servicio: 'Pulido',
    precioCentavos: 1500,
  });
});

test('what is wrong with an appointment is said, and nothing is saved', async () => {
  const { dueno, dar, rechazo } = await peluqueria();
  // Each row spoils a valid appointment in one respect: a day that February lacks, an hour past
  // 23:59, 9 minutes, ids that name nothing, or a price just over 1e11. A typed service without a
  // product needs a price of its own, since there is none to take it from.
  for (const [cambio, mensaje] of [
    [{ fecha: '2026-02-30' }, 'Elegí el día del turno.'],
    [{ hora: '24:00' }, 'Escribí la hora del turno.'],
    [{ duracionMin: 9 }, 'Revisá cuánto dura el turno.'],
    [{ clienteId: 99 }, 'Escribí de quién es el turno.'],
    [{ productoId: 99 }, 'Elegí el servicio.'],
    [{ productoId: null, servicio: 'Uñas' }, 'Revisá el precio.'],
    [{ precioCentavos: 1e11 + 1 }, 'Revisá el precio.'],
  ] as const) {
    expect(await rechazo(() => dar(cambio))).toBe(mensaje);
  }
  expect(await rechazo(() => dueno.get('/turnos?desde=hoy'))).toBe('Elegí el día.');
  expect(await rechazo(() => dueno.post('/turnos/servicios', { nombre: 'Corte' }))).toBe(
    'Escribí el precio del servicio.',
  );
});

test('an appointment is moved and marked, and undone only newest first and while it is not charged', async () => {
  const { db, dueno, dar, turno, bano, vender, anular, deshacer, rechazo } = await peluqueria();
  const alta = await dar({ atiende: 'sol', notas: 'Muerde' });
  const { id } = alta.cuerpo;
  const marcar = (estado: string) => dueno.post(`/turnos/${id}/estado`, { estado });
  // The body carries neither `atiende` nor `notas`, and they fare differently: who attends stays,
  // while the notes are cleared to null.
  const cambio = await dueno.put(`/turnos/${id}`, { ...turno, hora: '11:00' });
  expect(cambio.cuerpo).toMatchObject({ atiende: 'SOL', notas: null, mascota: 'TOBY' });
  const noVino = await marcar('no_vino');
  // A customer who did not come still counts in the day's total but is no longer pending.
  expect(turnosDeHoy(db)).toEqual({ total: 1, pendientes: 0 });
  expect(await rechazo(() => marcar('atendido'))).toBe('No se puede pasar el turno a ese estado.');
  // The mark came after the move. Undoing the move first would skip a newer change, so it is
  // refused until the mark is undone.
  expect(await rechazo(() => deshacer(cambio))).toBe('El turno se cambió después de esto.');
  // Noting that the customer was told does not count as a newer change: both undos below still
  // work, and `avisado` survives them.
  await bien(dueno.post(`/turnos/${id}/avisado`));
  await bien(deshacer(noVino));
  await bien(deshacer(cambio));
  expect(await bien(dueno.get(`/turnos/${id}`))).toEqual({ ...alta.cuerpo, avisado: expect.any(String) });

  // A cancelled appointment can still be charged, as the sale below shows. After that the sale
  // holds it: charging it again, undoing the cancellation and editing it are refused alike.
  const cancelacion = await marcar('cancelado');
  const cobrar = () => vender({ turnoId: id, items: [{ ...bano, cantidad: 1 }] }, 900);
  const venta = await bien(cobrar());
  for (const intento of [cobrar, () => deshacer(cancelacion), () => dueno.put(`/turnos/${id}`, turno)]) {
    expect(await rechazo(intento)).toBe('Ese turno ya se cobró.');
  }
  // Undoing the booking itself is not refused, but a charged appointment stays, and the
  // description of the undo says so.
  expect((await bien(deshacer(alta))).descripcion).toContain('(ya se cobró, no se borró)');
  // Voiding the sale leaves the appointment as `atendido`, not as the `cancelado` it was before
  // the charge. Undoing the void ties it to the same sale again.
  const anulacion = await anular(venta.id);
  expect(await bien(dueno.get(`/turnos/${id}`))).toMatchObject({ estado: 'atendido', ventaId: null });
  await bien(deshacer(anulacion));
  expect(await bien(dueno.get(`/turnos/${id}`))).toMatchObject({ estado: 'cobrado', ventaId: venta.id });
});

test('two pets of one family are charged in one sale, which comes back with both or not at all', async () => {
  const { db, deshacer, dar, bano, vender, anular, rechazo } = await peluqueria();
  const { id: toby } = await bien(dar());
  // The name is typed, and `mascotaId` is null so that no known pet is taken for it.
  const { id: luna } = await bien(dar({ mascotaId: null, mascota: 'Luna' }));
  // In SQL, joining text to NULL gives NULL, hence the COALESCE. An appointment without a sale
  // reads `atendido ` with a space at the end.
  const estados = () => columna(db, sql`SELECT estado || ' ' || COALESCE(venta_id, '') FROM turnos`);
  // Each line of the sale names its own appointment, while the sale as a whole names the first.
  // Two appointments make two lines and a payment of 1800.
  const cobrar = (...turnos: number[]) =>
    vender(
      { turnoId: turnos[0], items: turnos.map((turnoId) => ({ ...bano, cantidad: 1, turnoId })) },
      900 * turnos.length,
    );
  await bien(cobrar(toby, luna));
  expect(estados()).toEqual(['cobrado 1', 'cobrado 1']);
  const anulacion = await anular(1);
  expect(estados()).toEqual(['atendido ', 'atendido ']);
  await bien(deshacer(anulacion));
  expect(estados()).toEqual(['cobrado 1', 'cobrado 1']);

  // With the sale voided, Luna is charged alone in sale 2. Charging both again fails because of
  // her, and so does undoing the void, and Toby is left `atendido` in either case instead of
  // coming back by himself.
  const otra = await anular(1);
  await bien(cobrar(luna));
  expect(await rechazo(() => cobrar(toby, luna))).toBe('Ese turno ya se cobró.');
  expect(await rechazo(() => deshacer(otra))).toBe('Ese turno ya se cobró.');
  expect(estados()).toEqual(['atendido ', 'cobrado 2']);
});

test('an agreed price is free for its own service, or for any job when that was typed', async () => {
  const { db, dueno, dar, bano, articulo, servicio, empleado, vender, rechazo } = await peluqueria();
  // May sell but not change prices, so a price of 700 passes only where the appointment vouches
  // for it.
  const cajero = await empleado({ ventas: 'ver' });
  const bolsa = articulo('Bolsa', 50_000);
  const corte = servicio('Corte', 2000);
  // One appointment has 700 agreed for a service from the list, which otherwise costs 900. The
  // other has 700 for a job that was typed and matches no product.
  const elegido = await bien(dar({ precioCentavos: 700 }));
  const escrito = await bien(dar({ productoId: null, servicio: 'Uñas', precioCentavos: 700 }));
  const cobrar = (turno: { id: number }, { varianteId }: { varianteId: number }) =>
    vender(
      { turnoId: turno.id, items: [{ varianteId, cantidad: 1, precioUnitarioCentavos: 700 }] },
      700,
      cajero,
    );

  // The 700 was agreed for the bath, so it does not carry over to another service.
  expect(await rechazo(() => cobrar(elegido, corte))).toBe(
    '403 No tenés permiso para cambiar el precio de Corte.',
  );
  // A typed job may be charged as any service, as happens with `Corte` below, but not as an
  // article from the shelf.
  expect(await rechazo(() => cobrar(escrito, bolsa))).toBe(
    '403 No tenés permiso para cambiar el precio de Bolsa.',
  );
  await bien(cobrar(elegido, bano));

  // A workshop's appointment fixes the price too, but is never charged.
  guardarAjuste(db, 'rubro', 'taller');
  await bien(cobrar(escrito, corte));
  expect(await bien(dueno.get(`/turnos/${escrito.id}`))).toMatchObject({
    estado: 'reservado',
    ventaId: null,
  });
});
