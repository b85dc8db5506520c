/*
 * Drives the stock-count routes as the owner and two employees of a test shop, checking both the
 * answers and the stock left in the database. The first test takes one count through its whole
 * life, and its steps can't be reordered, since each works on the state left by the one before.
 * The others cover a sheet with no quantities and the permission and not-found refusals.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { servicioEnLineaDePrueba, servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { activarLectura } from '../lib/archivos/lectura.ts';
import { leerStock } from '../lib/catalogo/stock.ts';
import { obtenerUsuario } from '../lib/nucleo/usuarios.ts';

test('a count is opened, read from its photographed sheet, corrected, applied and undone', async () => {
  const torvelo = await servicioEnLineaReal({ simular: true });
  const { dueno, db } = await comercioDePrueba('kiosco', { urlServicio: torvelo.url });
  // The starting stock of 10 is the figure that the differences and the undo are measured against
  // further down.
  const varianteId = unica(producto(db, 'Yerba 1 kg', { stockInicial: 10, codigos: [{ codigo: '779' }] }));

  // The name goes in with spaces at its ends and a double one inside, and must come back trimmed
  // and collapsed.
  const alta = await dueno.post('/recuentos', { nombre: ' Fin  de mes ' });
  expect([alta.estado, alta.cuerpo.nombre]).toEqual([201, 'Fin de mes']);
  const camino = `/recuentos/${alta.cuerpo.id}`;
  expect((await dueno.get(`${camino}/hoja`)).cuerpo.renglones).toMatchObject([
    { numero: 1, nombre: 'Yerba 1 kg' },
  ]);

  const foto = { nombre: 'hoja.jpg', archivo: Buffer.from('foto').toString('base64') };
  // Gives the body on success and a status and message pair on refusal, so one comparison can
  // check either outcome.
  const leer = async (entrada: object = foto) => {
    const { estado, cuerpo } = await dueno.post(`${camino}/leer`, entrada);
    return estado === 200 ? cuerpo : [estado, cuerpo.error.mensaje];
  };
  expect(await leer({ nombre: 'hoja.jpg' })).toEqual([400, 'Elegí la foto o el PDF.']);
  // The same photo is accepted once reading is switched on below, so this refusal comes from the
  // switch and not from the file.
  expect(await leer()).toEqual([409, 'Falta activar el Asistente Torvelo.']);
  const duena = obtenerUsuario(db, dueno.id);
  // The check narrows the type. If the user were missing, reading would stay off and the `activa:
  // true` expectation would fail.
  if (duena) activarLectura(db, true, duena);
  expect((await dueno.get('/recuentos/lectura')).cuerpo).toMatchObject({ activa: true, cupo: { usadas: 0 } });
  const leida = await leer();
  expect(leida).toMatchObject({ archivo: 'hoja.jpg', cupo: { usadas: 1 } });
  expect(leida.renglones[0]).toMatchObject({
    fila: 1,
    cantidad: 10,
    articulo: { varianteId, como: 'numero' },
  });
  // Reading a sheet just proposes quantities: nothing is counted until they are sent to `cargar`.
  expect((await dueno.get(camino)).cuerpo.contados).toBe(0);

  const carga = await dueno.post(`${camino}/cargar`, { renglones: [{ varianteId, cantidad: 7 }] });
  expect(carga.cuerpo).toEqual({ cargados: 1 });
  // A scanned code adds one to what is already counted, so the 7 loaded above become 8.
  expect((await dueno.post(`${camino}/contar`, { codigo: '779' })).cuerpo).toMatchObject({ contado: 8 });
  const aplicado = await dueno.post(`${camino}/aplicar`);
  expect([aplicado.cuerpo, leerStock(db, varianteId)]).toEqual([{ ajustados: 1 }, 8]);
  // Stock was 10 and 8 were counted, which leaves 2 missing in one count.
  expect((await dueno.get('/recuentos/diferencias')).cuerpo).toMatchObject([{ faltantes: 2, recuentos: 1 }]);
  // Undoing also reopens the count, or the removal and the discard below would be refused.
  await dueno.deshacer(aplicado.cambio);
  expect(leerStock(db, varianteId)).toBe(10);

  expect((await dueno.post(`${camino}/quitar`, { varianteId })).cuerpo).toEqual({ ok: true });
  expect((await dueno.post(`${camino}/descartar`)).cuerpo).toEqual({ ok: true });
  expect((await dueno.get('/recuentos')).cuerpo).toMatchObject([{ estado: 'descartado', contados: 0 }]);
});

test('a sheet on which nothing was read says so', async () => {
  // The service answers correctly but with no rows, which has to reach the user as an error and
  // not as an empty reading.
  const torvelo = await servicioEnLineaDePrueba(() => ({ cuerpo: { cupo: {}, renglones: [] } }));
  const { dueno, db } = await comercioDePrueba('kiosco', { urlServicio: torvelo.url });
  const duena = obtenerUsuario(db, dueno.id);
  if (duena) activarLectura(db, true, duena);
  const { id } = (await dueno.post('/recuentos')).cuerpo;
  const { cuerpo } = await dueno.post(`/recuentos/${id}/leer`, { nombre: 'hoja.jpg', archivo: btoa('foto') });
  expect(cuerpo.error.mensaje).toBe('No encontramos cantidades anotadas.');
});

test('counting asks for the permission to change products, looking for that to see them', async () => {
  const { dueno, empleado } = await comercioDePrueba();
  const { id } = (await dueno.post('/recuentos')).cuerpo;
  const mira = await empleado({ productos: 'ver' }, 'Beto Ruiz');
  const cobra = await empleado({ caja: 'editar' }, 'Carla Paz');
  // Each case holds an answer, its status and its error message, undefined on success. An id of
  // 'x' is refused as malformed, while 99 is well formed and fails in the lookup, hence the two
  // different 404 messages.
  const casos = [
    [await mira.get(`/recuentos/${id}`), 200, undefined],
    [await mira.get(`/recuentos/${id}/hoja`), 403, 'No tenés permiso para contar el stock.'],
    [await mira.post(`/recuentos/${id}/contar`), 403, 'No tenés permiso para contar el stock.'],
    [await cobra.get('/recuentos/diferencias'), 403, 'No tenés permiso para ver los recuentos.'],
    [await dueno.get('/recuentos/x'), 404, 'No encontramos eso.'],
    [await dueno.get('/recuentos/99'), 404, 'No encontramos ese control de stock.'],
    [await dueno.post(`/recuentos/${id}/quitar`), 404, 'No encontramos eso.'],
  ] as const;
  for (const [{ estado, cuerpo }, ...esperado] of casos) {
    expect([estado, cuerpo.error?.mensaje]).toEqual(esperado);
  }
});
