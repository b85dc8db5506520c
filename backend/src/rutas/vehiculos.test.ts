/*
 * Drives the vehicle routes, and the work orders and service reminders that hang on them, through
 * signed-in test clients. Every test opens its own workshop, which already has one customer with a
 * Fiat. `bien` gives the body of an answer that went well, and `rechazo` the message of one that
 * was refused. An answer that will be undone is kept whole, because `deshacer` takes the answer
 * and not its body. The expected dates hold for a clock that stands at 2026-03-31.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { funcionesActivas } from '../lib/nucleo/funciones.ts';
import { cambiarEstadoOrden } from '../lib/oficios/ordenes/estados.ts';
import { crearOrden } from '../lib/oficios/ordenes/guardar.ts';
import { resumenTaller } from '../lib/oficios/ordenes/resumen.ts';

const TRABAJO = [{ descripcion: 'Service', precioCentavos: 1000 }];

test('a vehicle is read as it is typed, and a change empties what it leaves out but its owner and size', async () => {
  const { dueno, clienteId, ultimoCambio } = await tallerDePrueba('taller');
  // Typed text goes through Argentine number reading: the dot in "2.027" and "12.500" groups
  // thousands, so they become 2027 and 12,500. The plate is put in capitals and the brand is
  // trimmed.
  const datos = {
    patente: 'a123bcd',
    marca: ' Honda ',
    modelo: 'Wave',
    anio: '2.027',
    km: '12.500',
    tamano: 'moto',
  };
  const moto = await bien(dueno.post('/vehiculos', { ...datos, clienteId }));
  expect(moto).toMatchObject({
    patente: 'A123BCD',
    marca: 'Honda',
    anio: 2027,
    km: 12_500,
    ultimaVisita: null,
  });
  expect(ultimoCambio()).toBe('Agregó el Honda Wave 2027 (A123BCD) de CARLA NÚÑEZ');

  const cambiar = (cambio: object) =>
    bien(dueno.put(`/vehiculos/${moto.id}`, { patente: 'A123BCD', ...cambio }));
  // Leaving out the brand or the kilometres clears them, while the size and the owner survive
  // being left out.
  expect(await cambiar({})).toMatchObject({ marca: '', km: null, tamano: 'moto', clienteId });
  // The number 12.5 is a decimal, unlike the text "12.500" above, and is rounded to 13. An empty
  // size that is sent does clear it.
  expect(await cambiar({ km: 12.5, tamano: '' })).toMatchObject({ km: 13, tamano: null });
});

test('what is wrong with a vehicle is said, and nothing is saved', async () => {
  const { dueno, fiat, rechazo } = await tallerDePrueba('taller');
  // Each case spoils one field of a good vehicle with a free plate, so no other message can get in
  // the way. The year 2028 is refused where the test above takes 2027, and AB123CD is the plate
  // the workshop's Fiat already has.
  for (const [cambio, mensaje] of [
    [{ marca: '' }, 'Escribí la marca del vehículo.'],
    [{ modelo: null }, 'Escribí el modelo del vehículo.'],
    [{ patente: 'AB12' }, 'Revisá la patente.'],
    [{ anio: 2028 }, 'Revisá el año del vehículo.'],
    [{ anio: {} }, 'Revisá el año.'],
    [{ km: -1 }, 'Revisá los kilómetros.'],
    [{ patente: 'AB123CD' }, 'Ya hay un vehículo con esa patente, de CARLA NÚÑEZ.'],
    [{ clienteId: [1] }, 'Elegí de quién es el vehículo.'],
  ] as const) {
    expect(await rechazo(() => dueno.post('/vehiculos', { ...fiat, patente: 'ZZZ999', ...cambio }))).toBe(
      mensaje,
    );
  }
});

test('vehicles are found by plate, model or owner; one whose owner is gone, by its very plate alone', async () => {
  const { db, dueno, pasanMinutos } = await tallerDePrueba('taller');
  const clienteId = cliente(db, 'OMAR 100% SUR');
  // Sets the two vehicles apart in time; the first search below expects the newer one first.
  pasanMinutos(1);
  await bien(dueno.post('/vehiculos', { clienteId, patente: 'XYZ987', marca: 'Citroën', modelo: 'C3' }));
  const buscar = async (q: string) =>
    (await bien(dueno.get(`/vehiculos?q=${encodeURIComponent(q)}`)))
      .map((v: { marca: string }) => v.marca)
      .join();
  const halla = async (casos: Record<string, string>) => {
    for (const [q, marcas] of Object.entries(casos)) expect(await buscar(q), q).toBe(marcas);
  };
  // The signs `%`, `_`, `*` and `[ ]` must count as plain text. As a pattern, "f_at" or "f*t"
  // would find the Fiat, while "0%" has to find the owner whose name holds "100%". Case and the
  // space inside a plate don't matter, and "CITROËN c" runs from the brand into the model.
  await halla({
    '.': 'Citroën,Fiat',
    'b 123': 'Fiat',
    'CITROËN c': 'Citroën',
    núñez: 'Fiat',
    '0%': 'Citroën',
    f_at: '',
    'f*t': '',
    '[fiat]': '',
  });
  // With its owner inactive the Citroën drops out of the list and of searches by brand. "XYZ98"
  // lacks one character and finds nothing; the complete plate still does, even with a space in it.
  ejecutar(db, sql`UPDATE clientes SET activo = 0 WHERE id = ${clienteId}`);
  await halla({ '': 'Fiat', XYZ98: '', citroen: '', 'xyz 987': 'Citroën' });
});

test('an open order follows the correction of its vehicle’s owner, and a charged one keeps who paid', async () => {
  const { db, dueno, fiat, clienteId, vehiculoId, abrir, pasar, cobrar, deshacer } =
    await tallerDePrueba('lubricentro');
  const { id } = await bien(abrir({ renglones: TRABAJO }));
  const rosa = cliente(db, 'ROSA PAZ');
  const cambiarDueno = (clienteId: number) => dueno.put(`/vehiculos/${vehiculoId}`, { ...fiat, clienteId });
  const suCliente = async () => (await bien(dueno.get(`/ordenes/${id}`))).cliente;

  // Kept whole for the undo below, which has to take the open order back to the first owner along
  // with the vehicle.
  const correccion = await cambiarDueno(rosa);
  expect(await suCliente()).toBe('ROSA PAZ');
  await bien(deshacer(correccion));
  expect(await suCliente()).toBe('CARLA NÚÑEZ');

  // From here the order gets charged while the second customer owns the vehicle. Giving the
  // vehicle back afterwards must not touch the order, which goes on being shown and found under
  // whoever paid.
  await bien(cambiarDueno(rosa));
  await bien(pasar(id, 'terminada'));
  const venta = await bien(cobrar(id));
  expect(venta).toMatchObject({ clienteId: rosa });
  await bien(cambiarDueno(clienteId));
  expect(await suCliente()).toBe('ROSA PAZ');
  expect(await bien(dueno.get('/ordenes?estado=todas&q=rosa'))).toMatchObject([{ id }]);
});

test('neither switching off nor an undo leaves an open order without its vehicle, or one plate on two', async () => {
  const { dueno, fiat, vehiculoId, abrir, pasar, deshacer, rechazo } = await tallerDePrueba('lubricentro');
  // Retiring the Fiat frees its plate, so the same data can be entered again as another vehicle.
  // Undoing the retirement would then put one plate on two active vehicles.
  const baja = await dueno.post(`/vehiculos/${vehiculoId}/baja`);
  const otro = await dueno.post('/vehiculos', fiat);
  expect(await rechazo(() => deshacer(baja))).toBe('Ya hay un vehículo con esa patente, de CARLA NÚÑEZ.');

  const { id } = await bien(abrir({ vehiculoId: otro.cuerpo.id, renglones: TRABAJO }));
  await bien(pasar(id, 'terminada'));
  // Undoing the creation would take the vehicle away from its order. A finished order that hasn't
  // been charged still counts as open.
  expect(await rechazo(() => deshacer(otro))).toBe('Ese vehículo tiene una orden abierta.');
  expect(await rechazo(() => dueno.post(`/vehiculos/${otro.cuerpo.id}/baja`))).toBe(
    'Ese vehículo tiene una orden abierta.',
  );

  // Cancelling closes the order and lets the second vehicle go. Its undo has to come before that
  // of the retirement, which needs the plate free again.
  await bien(pasar(id, 'cancelada'));
  await bien(deshacer(otro));
  await bien(deshacer(baja));
  expect(await bien(dueno.get('/vehiculos'))).toMatchObject([{ id: vehiculoId }]);
});

test('a service falls due by its day or by the rhythm of the kilometres, whichever is first', async () => {
  const { db, dueno, vehiculoId, abrir, pasar, haceDias } = await tallerDePrueba('lubricentro');
  const funciones = funcionesActivas(db);
  // `haceDias` runs the visit as if it were that many days ago. The order takes the kilometres in,
  // and finishing it notes when the next service is due.
  const visita = (dias: number, km: number, proximo = {}) =>
    haceDias(dias, () => {
      const { id } = crearOrden(db, { vehiculoId, km, renglones: TRABAJO }, dueno.id, funciones);
      cambiarEstadoOrden(db, id, { estado: 'terminada', ...proximo }, dueno.id, funciones);
    });
  const avisos = (dias = '') => bien(dueno.get(`/vehiculos/avisos?dias=${dias}`));

  // A single visit gives no rhythm to project from, so 51,000 km isn't taken as reached although
  // 190 days went by.
  await visita(190, 50_000, { proximoKm: 51_000 });
  expect(await avisos()).toEqual([]);
  // A hundred kilometres a day: ten thousand more take until ten days from now.
  await visita(90, 60_000, { proximoKm: 70_000, proximaFecha: '2026-04-11' });
  // From 50,000 to 60,000 km in 100 days makes 100 a day. Ninety days later that gives 69,000, and
  // the last 1,000 take ten days: 2026-04-10, one day ahead of the noted date, so the kilometres
  // are the reason.
  expect(await avisos()).toMatchObject([
    { motivo: 'km', vence: '2026-04-10', kmEstimados: 69_000, vehiculo: 'Fiat Cronos 2020' },
  ]);
  // The service is ten days away, so a window of nine misses it and one of ten includes it. An
  // absurd negative number still ends in a window that reaches it.
  expect(await avisos('9')).toEqual([]);
  expect(await avisos('10')).toHaveLength(1);
  expect(await avisos('-1e300')).toHaveLength(1);

  // Now both fall on the same day, and the date wins the tie.
  ejecutar(db, sql`UPDATE vehiculos SET proxima_fecha = '2026-04-10'`);
  expect(await avisos()).toMatchObject([{ motivo: 'fecha' }]);
  ejecutar(db, sql`UPDATE vehiculos SET proxima_fecha = '2025-01-01'`);
  expect(await resumenTaller(db, funciones)).toMatchObject({ servicePorAvisar: 1, paraRetirar: 2 });
  // Marking the customer as told keeps the reminder in the list, with its mark, but takes it out
  // of the summary's count.
  await bien(dueno.post(`/vehiculos/${vehiculoId}/avisado`));
  expect(await avisos()).toMatchObject([{ vence: '2025-01-01', avisado: expect.any(String) }]);
  expect((await resumenTaller(db, funciones)).servicePorAvisar).toBe(0);

  // Nobody read its kilometres today. It isn't due again for what was done now, and otherwise stays as it was noted.
  for (const vez of ['due', 'not due']) {
    // The second pass starts with the first one's service already noted and must suggest the same
    // 80,000 km and the same day a year from now, not add another interval on top.
    const sinKm = await bien(abrir({ renglones: TRABAJO }));
    const sugerido = await bien(dueno.get(`/ordenes/${sinKm.id}/service-sugerido`));
    expect(sugerido, vez).toMatchObject({ proximoKm: 80_000, proximaFecha: '2027-03-31' });
    await bien(pasar(sinKm.id, 'terminada', sugerido));
    expect(await avisos()).toEqual([]);
  }

  // Promised for yesterday and waiting, the order counts as waiting and as late, but not as in the
  // workshop.
  const { id } = await bien(abrir({ prometido: '30/3/2026' }));
  await bien(pasar(id, 'esperando'));
  expect(await avisos()).toEqual([]);
  expect(await resumenTaller(db, funciones)).toMatchObject({ esperando: 1, demoradas: 1, enTaller: 0 });
});

test('whoever takes a vehicle in says its size, and nobody else after that', async () => {
  const { dueno, empleado, vehiculoId, rechazo } = await tallerDePrueba('estetica');
  // Clears the size first, since the route under test fills in a size that is still empty.
  await bien(dueno.put(`/vehiculos/${vehiculoId}`, { patente: 'AB123CD', tamano: '' }));
  const recibe = await empleado({ ordenes: 'editar' });
  const medir = (tamano: string) => recibe.post(`/vehiculos/${vehiculoId}/tamano`, { tamano });
  expect(await rechazo(() => medir('enorme'))).toBe('Elegí el tamaño del vehículo.');
  // The second round sends "moto" and gets no error, yet the answer still says "grande": the first
  // size stands.
  for (const tamano of ['grande', 'moto']) {
    expect(await bien(medir(tamano))).toMatchObject({ tamano: 'grande', patente: 'AB123CD' });
  }
});

test('each route asks for its own right, and for its feature', async () => {
  const { dueno, empleado, rechazo, vehiculoId, servicio } = await tallerDePrueba('taller');
  const mira = await empleado({ clientes: 'ver', ordenes: 'ver', turnos: 'ver' });
  // The calls carry no body and ids that needn't exist, so a 403 shows that the guard answers
  // before anything is read. The guards' `{productos}` comes out as "artículos" in this trade.
  for (const [metodo, camino, que] of [
    ['post', '/vehiculos', 'cambiar los vehículos'],
    ['get', '/vehiculos/estetica/producto/1', 'ver los artículos'],
    ['put', '/vehiculos/estetica/producto/1', 'cambiar los artículos'],
    ['post', '/ordenes/1/estado', 'cambiar las órdenes de trabajo'],
    ['put', '/ordenes/service', 'cambiar el service por defecto'],
    ['put', '/ordenes/recepcion', 'cambiar la planilla de recepción'],
    ['put', '/ordenes/valor-hora', 'cambiar el valor de la hora'],
    ['get', '/ordenes/comisiones', 'ver las comisiones'],
    ['put', '/ordenes/comisiones', 'cambiar las comisiones'],
    ['get', '/ordenes/mecanicos', 'ver la mano de obra por mecánico'],
    ['get', '/ordenes/1/caja', 'cobrar'],
    ['post', '/turnos', 'dar turnos'],
  ] as const) {
    expect(await rechazo(() => mira[metodo](camino))).toBe(`403 No tenés permiso para ${que}.`);
  }
  // Noting that a customer was told asks for no more than the right to look.
  for (const que of ['vehiculos', 'ordenes', 'turnos']) await bien(mira.post(`/${que}/1/avisado`));
  const { varianteId } = servicio('Alineación', 700);
  // Somebody without rights can still read a price. It comes without `tipo`, which is added for
  // merchandise and not for a service.
  const nadie = await empleado({}, 'Ciro Paz');
  expect(await bien(nadie.get(`/vehiculos/${vehiculoId}/precio/${varianteId}`))).toEqual({
    precioCentavos: 700,
  });
  // The owner is refused too: these features are off in this trade, and the answer is a 404 and
  // not a 403.
  for (const camino of ['/lavadero', '/vehiculos/abonos']) {
    expect(await rechazo(() => dueno.get(camino))).toBe('404 Esa pantalla no está disponible.');
  }
});
