/*
 * Checks the upload of catalogues from end to end: the tests prepare a wholesaler with linked
 * phones, call enviarPreventa or an action that triggers it, and read what each phone then
 * receives. `servicio` plays the online service: it records the calls in `llamadas`, and its
 * `intervenir` hook can act in the middle of an upload or answer in its place, while undefined
 * lets the call go on as usual. Where a send starts by itself, the tests poll, since it may end
 * after the action that caused it has answered.
 */
import { rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { AUTOR, producto, unica } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { fotoDe, mayoristaConCelulares, telefonoDe } from '#pruebas/preventa.ts';
import type { Contestacion } from '#pruebas/servicioEnLinea.ts';
import { dentroDe } from '#shared/formato.ts';
import { FOTO_BYTES_MAX } from '#shared/preventa.ts';
import { actualizar, insertar } from '../../../db/sql.ts';
import { archivoAdjunto, guardarAdjunto } from '../../archivos/adjuntos.ts';
import { borrarLista } from '../../catalogo/catalogos.ts';
import { conModoRestaurando } from '../../nucleo/restaurando.ts';
import { cancelarPedido } from '../pedidos/guardar.ts';
import { guardarHoja } from '../reparto/hojas.ts';
import { enviarPreventa } from './enviar.ts';
import { cambiarPreventa, leerPreventa } from './vinculos.ts';

test("a preseller's catalogue has free stock, the largest pack, the lists in use and the detail of own customers", async () => {
  const { db, conTelefono, pedir, cerveza, pack, queso, almacen } = await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  const lista = (nombre: string) => insertar(db, 'listas_precio', { nombre });
  // Three lists for three outcomes: one used by an active customer, one used by a closed customer
  // alone, and one deleted while a customer still has it. Just the first may reach the phone.
  const [kioscos, sinUso, borrada] = [lista('Kioscos'), lista('Sin uso'), lista('Borrada')];
  db.exec(`INSERT INTO precios SELECT producto_id, ${kioscos}, 900 FROM variantes WHERE id IN (${cerveza}, ${pack});
           INSERT INTO precios SELECT producto_id, ${sinUso}, 800 FROM variantes;
           INSERT INTO precios SELECT producto_id, ${borrada}, 700 FROM variantes`);
  borrarLista(db, borrada);
  // A smaller pack of the same beer, created after the pack of 12, so that picking the newest
  // instead of the largest would show.
  producto(db, 'Cerveza x6', { precioCentavos: 5800, packVarianteId: cerveza, packCantidad: 6 });
  const flete = unica(producto(db, 'Flete', { precioCentavos: 100, controlaStock: false }));
  const datos = { telefono: '249 400', dias_visita: '1,4', zona: 'Centro' };
  actualizar(db, 'clientes', almacen, {
    ...datos,
    preventista_id: beto.persona.id,
    lista_id: borrada,
    ubicacion_lat: -37,
    ubicacion_lng: -59,
  });
  const ajeno = cliente(db, 'BAR SUR', { tope: 9000 });
  actualizar(db, 'clientes', ajeno, { ...datos, lista_id: kioscos });
  // This customer is the only one with the list `sinUso`; being inactive, they must keep neither
  // themselves nor the list in the catalogue.
  actualizar(db, 'clientes', cliente(db, 'CERRADO'), { activo: 0, lista_id: sinUso });
  movimiento(db, ajeno, new Date(), 700);
  // Half a kilo at 5000 and nine packs at 11,000 make 2500 + 99,000 = 101,500, the total expected
  // of order 1.
  const { fecha } = pedir({
    items: [
      { varianteId: queso, cantidad: 0.5 },
      { varianteId: pack, cantidad: 9 },
    ],
  });
  // The customer's newest order, but cancelled: `ult` must skip it and show the one before, while
  // the recent orders still list it.
  cancelarPedido(db, pedir().id, '', AUTOR);
  pedir({ clienteId: ajeno, items: [{ varianteId: cerveza, cantidad: 2 }] });

  await enviarPreventa(db);
  const { listas, articulos, clientes, pedidos } = await beto.catalogo();
  expect(listas).toEqual([{ id: kioscos, nombre: 'Kioscos' }]);
  const pl = { [kioscos]: 900 };
  // The code is taken out before comparing. The beer's -10 is what a stock of 100 leaves after
  // nine packs of 12 and two loose units: 100 - 108 - 2. The cheese goes from 20 to 19.5.
  expect(articulos.map(({ c: _, ...articulo }) => articulo)).toEqual([
    {
      v: cerveza,
      n: 'Cerveza',
      k: null,
      u: 'u',
      p: 1000,
      pl,
      libre: -10,
      b: { v: pack, n: 12, p: 11_000, pl },
    },
    { v: flete, n: 'Flete', k: null, u: 'u', p: 100, libre: null },
    { v: queso, n: 'Queso', k: null, u: 'kg', p: 5000, libre: 19.5 },
  ]);
  const comun = { cod: expect.any(String), d: null, z: 'Centro', sf: 1 };
  const ult = {
    f: fecha,
    items: [
      { v: queso, c: 0.5 },
      { v: pack, c: 9 },
    ],
  };
  // BAR SUR has the same phone number and visiting days stored, but belongs to nobody here, so
  // both come empty. ALMACÉN DON JOSÉ has a location and therefore no `su`, and its deleted list
  // comes as null.
  expect(clientes).toEqual([
    {
      ...comun,
      id: almacen,
      n: 'ALMACÉN DON JOSÉ',
      t: '249 400',
      dias: [1, 4],
      l: null,
      deuda: 0,
      tope: null,
      m: 1,
      ult,
    },
    { ...comun, id: ajeno, n: 'BAR SUR', t: null, dias: [], l: kioscos, deuda: 700, tope: 9000, su: 1 },
  ]);
  // toMatchObject still compares the length of an array, so the order of BAR SUR, which isn't this
  // preseller's, must be absent.
  expect(pedidos).toMatchObject([
    { numero: 2, estado: 'cancelado', ref: null },
    { numero: 1, total: 101_500 },
  ]);
});

test("a driver's catalogue has five of their own sheets, and the photos that fit of the stops still to do", async () => {
  const { db, dueno, conTelefono, enLaCalle } = await mayoristaConCelulares();
  const caro = await conTelefono('chofer');
  const conFoto = (tipo: string, bytes: number, miniatura?: number) => {
    const clienteId = cliente(db, 'UN LOCAL');
    const foto = { datos: Buffer.alloc(bytes, 1), miniatura: Buffer.alloc(miniatura ?? 0, 1) };
    const { id } = guardarAdjunto(
      db,
      { entidad: 'cliente', entidadId: clienteId, nombre: '', tipo, ...foto },
      AUTOR,
    );
    return { clienteId, adjunto: id, notas: 'Tocar timbre', items: [{ varianteId: 1, cantidad: 1 }] };
  };
  const perdida = conFoto('image/jpeg', 77);
  // The attachment's record stays and its file goes, so the stop must arrive without a photo and
  // not make the whole catalogue fail.
  rmSync(archivoAdjunto(db, perdida.adjunto, false).ruta);
  // Somebody else's sheet takes number 1, which is why the driver's own start at 2.
  enLaCalle(dueno.id);
  const hoja = enLaCalle(caro.persona.id, [
    conFoto('image/jpeg', 10),
    conFoto('image/png', 20),
    conFoto('image/jpeg', FOTO_BYTES_MAX + 1, 30),
    perdida,
    ...Array.from({ length: 13 }, () => conFoto('image/jpeg', FOTO_BYTES_MAX)),
    conFoto('image/jpeg', 40),
  ]);
  // With these the driver has six sheets out, 2 to 7, one more than the catalogue takes; number 7
  // is left out.
  for (let i = 0; i < 5; i++) enLaCalle(caro.persona.id);
  await dueno.post(`/reparto/${hoja.id}/paradas/${hoja.lista[0]?.id}/rendir`, { resultado: 'entregado' });

  // Settling a stop sends it by itself.
  await expect.poll(async () => (await caro.catalogo()).hojas.map((h) => h.numero)).toEqual([2, 3, 4, 5, 6]);
  const [{ paradas = [] } = {}] = (await caro.catalogo()).hojas;
  expect(paradas[0]).toMatchObject({
    rendida: 'entregado',
    total: 1000,
    deuda: 0,
    notas: 'Tocar timbre',
    items: [{ n: 'Cerveza', c: 1, p: 1000 }],
  });
  // In the order of the stops: the settled one has no photo, the PNG has no thumbnail, the
  // oversized JPEG gives its thumbnail of 30 bytes, and the lost file gives nothing. Of the
  // thirteen photos of the largest size twelve fit, and the last one, of 40 bytes, still finds
  // room after the thirteenth was passed over.
  const largos = [0, 0, 30, 0, ...Array(12).fill(FOTO_BYTES_MAX), 0, 40].map(
    (bytes) => bytes && fotoDe(bytes).length,
  );
  expect(paradas.map((p) => p.foto?.length ?? 0)).toEqual(largos);
  expect(paradas.at(-1)?.foto).toBe(fotoDe(40));
});

test('a catalogue goes up when it changed, is forced or is half an hour old; never during a restore', async () => {
  const { db, conTelefono, servicio, pedir } = await mayoristaConCelulares();
  await conTelefono('preventista');
  // Empties the record of calls first, so that the count is of this send alone.
  const suben = async (forzar = false) => {
    servicio.llamadas.length = 0;
    await enviarPreventa(db, forzar);
    return servicio.llamadas.filter((l) => l.camino.includes('/preventa/')).length;
  };
  // Moves back the time of the last upload and changes nothing in the data, so that age is the
  // sole reason to send again.
  const subidoHace = (minutos: number) => {
    const ultimoEnvio = new Date(Date.now() - minutos * 60_000).toISOString();
    cambiarPreventa(db, ({ vinculos }) => ({ vinculos: vinculos.map((v) => ({ ...v, ultimoEnvio })) }));
  };
  // Linking the phone has sent its catalogue already, so a plain send finds nothing new and a
  // forced one goes up all the same.
  expect([await suben(), await suben(true)]).toEqual([0, 1]);
  pedir();
  expect(await conModoRestaurando(db, suben)).toBe(0);
  // The order made before the restore is still owed: the skipped send must not have marked it as
  // sent. The second send finds no change.
  expect([await suben(), await suben()]).toEqual([1, 0]);
  subidoHace(25);
  expect(await suben()).toBe(0);
  // Exactly thirty minutes is old enough already.
  subidoHace(30);
  expect(await suben()).toBe(1);
});

test('a phone linked while an upload runs gets its first catalogue right after it', async () => {
  const { db, dueno, conTelefono, servicio } = await mayoristaConCelulares();
  await conTelefono('preventista');
  let link = '';
  servicio.intervenir = async ({ camino }) => {
    if (camino.endsWith('/preventa/datos'))
      link ||= (await dueno.post('/preventa', { pin: '1234' })).cuerpo.link;
    return undefined;
  };
  // Forced, because nothing has changed since the phone was linked and no upload would start for
  // the hook to catch.
  await enviarPreventa(db, true);
  await expect.poll((await telefonoDe(link, '1234')).catalogo).toMatchObject({ persona: 'ANA GÓMEZ' });
});

test('a load that leaves while an upload runs reaches its driver right after it', async () => {
  const { db, dueno, conTelefono, servicio, preparado } = await mayoristaConCelulares();
  const caro = await conTelefono('chofer');
  const { id } = guardarHoja(db, null, { choferId: caro.persona.id, pedidos: [preparado()] }, AUTOR);
  let salida: Promise<unknown> | undefined;
  servicio.intervenir = async ({ camino }) => {
    // The promise is stored before it is awaited, so another upload that comes through the hook
    // meanwhile waits for the same departure and doesn't ask for a second one.
    if (camino.endsWith('/preventa/datos')) await (salida ??= dueno.post(`/reparto/${id}/salida`));
    return undefined;
  };
  await enviarPreventa(db, true);
  await expect.poll(async () => (await caro.catalogo()).hojas).toMatchObject([{ id }]);
});

test("the driver's sheet of today comes before those that were never settled", async () => {
  const { db, dueno, conTelefono, preparado } = await mayoristaConCelulares();
  const caro = await conTelefono('chofer');
  // Created in neither date order nor the expected one, so that sorting by id or number alone
  // would fail: today's must come first, then the oldest, then yesterday's.
  const hojas = [-2, 0, -1].map(
    (dias) =>
      guardarHoja(
        db,
        null,
        { choferId: caro.persona.id, fecha: dentroDe(dias), pedidos: [preparado()] },
        AUTOR,
      ).id,
  );
  for (const id of hojas) await dueno.post(`/reparto/${id}/salida`);
  const [vieja, hoy, ayer] = hojas;
  await expect.poll(async () => (await caro.catalogo()).hojas?.map((h) => h.id)).toEqual([hoy, vieja, ayer]);
});

test("one phone's failed upload is told and tried again, and doesn't stop the others", async () => {
  const { db, dueno, conTelefono, servicio, pedir } = await mayoristaConCelulares();
  const [beto, caro] = [await conTelefono('preventista'), await conTelefono('preventista', 'Caro Sosa')];
  // Gives the answer in question to Beto's upload alone and lets the other phone's through, then
  // returns the error that the owner would see.
  const subirCon = async (contestacion?: Contestacion) => {
    servicio.intervenir = ({ cuerpo }) => (cuerpo.vinculos?.[0].id === beto.id ? contestacion : undefined);
    await enviarPreventa(db);
    return (await dueno.get('/preventa')).cuerpo.ultimoError;
  };
  const noSeGuardo = `el catálogo del celular ${beto.id} no se guardó (puede ser demasiado grande)`;
  pedir();
  expect(await subirCon({ estado: 413 })).toBe('el catálogo es demasiado grande');
  // The default order takes 10 of the 100 in stock. Caro's phone shows it although Beto's upload
  // failed in the same send.
  expect((await caro.catalogo()).articulos[0]?.libre).toBe(90);
  // No order is made between these attempts: each one goes up because the one before failed, and
  // its error replaces the last. An answer of success that stored nothing, or that isn't JSON,
  // counts as a failure too.
  expect(await subirCon({ estado: 502 })).toBe('El servicio respondió 502');
  expect(await subirCon({ cuerpo: { borrados: [], guardados: 0 } })).toBe(noSeGuardo);
  expect(await subirCon({ cuerpo: Buffer.from('<html>') })).toBe(noSeGuardo);
  expect(await subirCon('corte')).toBe('El servicio de Torvelo no respondió');
  // The first upload that succeeds clears the error, and Beto's phone has the order that was
  // waiting.
  expect(await subirCon()).toBeNull();
  expect((await beto.catalogo()).articulos[0]?.libre).toBe(90);
  pedir();
  // When the service says that it has deleted a link, the link goes here as well, and none is left
  // waiting to be deleted there.
  await subirCon({ cuerpo: { borrados: [beto.id], guardados: 0 } });
  expect(leerPreventa(db)).toMatchObject({ vinculos: [{ id: caro.id }], pendientesBorrar: [] });
});
