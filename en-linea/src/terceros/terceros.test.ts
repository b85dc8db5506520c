/*
 * Exercises the service over HTTP from both sides: as a shop's computer, through pcDePrueba, and
 * as the person who presses buttons on the simulation's page. Linking an account gives a test the
 * function that presses those buttons, and what they do is then checked through the shop's own
 * calls. State builds up within each test, so its steps depend on their order. Time moves by
 * pasarMinutos instead of by waiting.
 */
import { expect, test } from 'vitest';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { MP_SIN_CUENTA } from '#shared/mercadoPago.ts';
import { llamar, type Pc, pcDePrueba } from '../../pruebas/pc.ts';
import { pasarMinutos } from '../../pruebas/reloj.ts';

/**
 * Holds the four fields that connecting the payment account requires. The stores are sent it too,
 * though their conectar reads only which store is meant.
 */
const direccion = { calle: 'Mitre', numero: '1', localidad: 'Tandil', provincia: 'Buenos Aires' };

const simulando = async () => pcDePrueba((await servicioEnLineaReal({ simular: true })).url);

/** Asks for the account, and gives what presses a button of the simulation's page. */
async function pedirCuenta(pc: Pc, tercero: string) {
  // The connect call answers with the page's address, key included, so the presses below need no
  // headers of their own.
  const { url } = (
    await pc.post(tercero === 'mp' ? '/mp/conectar' : `/tiendas/${tercero}/conectar`, { direccion })
  ).cuerpo;
  return async (camino: string, formulario = '') => {
    // A successful press answers with a redirect, which llamar follows, so pagina holds the page
    // as it stands afterwards.
    const { estado, cuerpo } = await llamar(url + camino, 'POST', {}, Buffer.from(formulario));
    return { estado, pagina: String(cuerpo) };
  };
}

async function conCuenta(pc: Pc, tercero: string) {
  const tocar = await pedirCuenta(pc, tercero);
  await tocar(`/cuentas/${tercero}/autorizar`);
  return tocar;
}

test('without the switch nothing is enabled, not even what was linked while it was on', async () => {
  const antes = await servicioEnLineaReal({ simular: true });
  // The secret is kept so that the calls after the restart come from the same installation.
  const { secreto } = pcDePrueba(antes.url);
  const tablero = (await pcDePrueba(antes.url, secreto).post('/mp/conectar', { direccion })).cuerpo.url;
  await llamar(`${tablero}/cuentas/mp/autorizar`, 'POST');
  await antes.cerrar();

  // The second service opens the same folder without the simulation, so the link authorised above
  // is still in its data when the answers deny it.
  const { url } = await servicioEnLineaReal({ carpeta: antes.carpeta });
  const pc = pcDePrueba(url, secreto);
  expect(await pc.get('/mp/estado')).toMatchObject({
    estado: 200,
    cuerpo: { habilitado: false, conectado: false, cuenta: null },
  });
  const sinTienda = { conectada: false, cuenta: null };
  expect(await pc.get('/tiendas/estado')).toMatchObject({
    estado: 200,
    cuerpo: { tiendanube: sinTienda, mercadolibre: sinTienda },
  });
  const llamadas = [
    pc.post('/mp/conectar', { direccion }),
    pc.get('/mp/cobros/1'),
    pc.get('/tiendas/ventas'),
    pc.firmar('/lectura'),
    pc.firmar('/lectura/cupo'),
  ];
  for (const llamada of llamadas)
    expect(await llamada).toMatchObject({ estado: 503, cuerpo: { motivo: 'no-disponible' } });
  // Only the host is swapped: the same page address has to lead nowhere on the service without the
  // simulation.
  expect((await llamar(tablero.replace(antes.url, url), 'GET')).estado).toBe(404);
});

test('an account is linked only once its holder agrees, and says that it is a test', async () => {
  const pc = await simulando();
  const estado = async () => (await pc.get('/mp/estado')).cuerpo;
  // A refusal leaves its message in ultimoIntento, which has to be gone once a second request is
  // accepted below.
  await (await pedirCuenta(pc, 'mp'))('/cuentas/mp/negar');
  expect(await estado()).toMatchObject({
    habilitado: true,
    conectado: false,
    ultimoIntento: expect.stringContaining('no se autorizó'),
  });
  expect(await pc.get('/mp/terminales')).toEqual({ estado: 409, cuerpo: { error: MP_SIN_CUENTA } });
  await conCuenta(pc, 'mp');
  expect(await estado()).toMatchObject({
    conectado: true,
    cuenta: 'Cuenta simulada',
    prueba: true,
    ultimoIntento: null,
  });
  expect((await pc.get('/mp/cajas/0/cartel?nombre=Caja%20principal')).cuerpo.qr).toContain('/simulacion/');
  await pc.post('/mp/desconectar');
  expect(await estado()).toMatchObject({ conectado: false, cuenta: null });
});

test('a charge ends once: paid, rejected, cancelled or expired; and only a paid one is refunded', async () => {
  const pc = await simulando();
  const tocar = await conCuenta(pc, 'mp');
  const [terminal] = (await pc.get('/mp/terminales')).cuerpo.terminales;
  expect((await pc.post(`/mp/terminales/${terminal.id}/preparar`)).cuerpo).toEqual(terminal);
  const cobrar = (mas = {}) =>
    pc.post('/mp/cobros', {
      tipo: 'qr',
      importeCentavos: 150_000,
      caja: 0,
      cajaNombre: 'Caja principal',
      ...mas,
    });
  // An unknown Point is turned down before the charge is stored.
  expect((await cobrar({ tipo: 'point', terminal: 'otro' })).estado).toBe(422);
  // Each case pairs a way to end a charge with the state that the shop sees. Both expiries, by
  // button and by clock, read as cancelado. Ten minutes is exactly the time allowed, and a charge
  // counts as expired at that very moment.
  const casos: [(id: number) => unknown, string][] = [
    [(id) => tocar(`/cobros/${id}/pagado`), 'pagado'],
    [(id) => tocar(`/cobros/${id}/rechazado`), 'rechazado'],
    [(id) => tocar(`/cobros/${id}/vencido`), 'cancelado'],
    [(id) => pc.post(`/mp/cobros/${id}/cancelar`), 'cancelado'],
    [() => pasarMinutos(10), 'cancelado'],
  ];
  // Odd positions charge by Point and even ones by QR, so both kinds pass through the loop; only a
  // QR charge has qrData.
  for (const [i, [suceder, estado]] of casos.entries()) {
    const { id, ...cobro } = (await cobrar(i % 2 ? { tipo: 'point', terminal: terminal.id } : {})).cuerpo;
    expect(cobro).toMatchObject({ estado: 'pendiente', qrData: i % 2 ? null : expect.any(String) });
    await suceder(id);
    // Whatever ended the charge, a late payment is refused, and the cancellation after it reports
    // the existing state: a paid charge still answers pagado.
    expect((await tocar(`/cobros/${id}/pagado`)).estado).toBe(409);
    expect((await pc.post(`/mp/cobros/${id}/cancelar`)).cuerpo).toMatchObject({
      estado,
      detalle: expect.stringMatching(/^Simulación/),
    });
    // The second round checks that a repeated refund gives the same amount. For unpaid charges the
    // answer is an error without devueltoCentavos, hence undefined.
    for (const _ of [1, 2]) {
      const { cuerpo } = await pc.post(`/mp/cobros/${id}/devolver`, {});
      expect(cuerpo.devueltoCentavos).toBe(estado === 'pagado' ? 150_000 : undefined);
    }
    expect((await pc.get(`/mp/cobros/${id}?ahora=1`)).cuerpo.estado).toBe(
      estado === 'pagado' ? 'devuelto' : estado,
    );
  }

  const { id } = (await cobrar()).cuerpo;
  // The other shop links an account of its own, so the 404 answers come from the charge not being
  // its own; without the account they would be 409.
  const ajena = pcDePrueba(pc.url);
  const tocarAjeno = await conCuenta(ajena, 'mp');
  const intentos = [
    ajena.get(`/mp/cobros/${id}`),
    ajena.post(`/mp/cobros/${id}/cancelar`),
    tocarAjeno(`/cobros/${id}/pagado`),
  ];
  for (const intento of intentos) expect((await intento).estado).toBe(404);
});

test('a store lists in pages what was published, takes stock and prices, and delivers an order until it is taken', async () => {
  const pc = await simulando();
  expect((await pc.get('/tiendas/tiendanube/publicaciones')).estado).toBe(409);
  const tocar = await conCuenta(pc, 'tiendanube');
  // Each variant becomes a listing of its own, named after the product and its value, and 110 of
  // them are enough to need a third page of 50.
  const variantes = Array.from({ length: 110 }, (_, i) => ({
    valores: [`${i}`],
    sku: `R-${i}`,
    precioCentavos: 500_000,
    stock: 4,
  }));
  const publicada = (await pc.post('/tiendas/tiendanube/publicar', { nombre: '<b>Remera', variantes }))
    .cuerpo;
  const ids = { extProducto: publicada.extProducto, extVariante: publicada.variantes[0].extVariante };
  // The first item sends only a price, so its stock must stay at 4. The second matches no listing
  // and has to fail alone, without spoiling the first.
  const items = [
    { ...ids, precioCentavos: 600_000 },
    { extProducto: 'otro', extVariante: '', stock: 1 },
  ];
  expect((await pc.post('/tiendas/tiendanube/actualizar', { items })).cuerpo.resultados).toMatchObject([
    { ...ids, ok: true },
    { ok: false },
  ]);
  const { pagina } = await tocar(
    '/tiendas/tiendanube/publicaciones',
    'nombre=Gorra&sku=779&precio=1.500,50&stock=2',
  );
  // The tag in the product's name must reach the page escaped, as text.
  expect(pagina).toContain('&#60;b&#62;Remera · 0');

  // Follows the cursor page by page until it comes back empty, and keeps the pages apart so that
  // their sizes can be checked.
  const leer = async (cursor = ''): Promise<{ sku: string }[][]> => {
    const { cuerpo } = await pc.get(`/tiendas/tiendanube/publicaciones?cursor=${cursor}`);
    return [cuerpo.items, ...(cuerpo.cursor ? await leer(cuerpo.cursor) : [])];
  };
  const publicacion = async (sku: string) => (await leer()).flat().find((una) => una.sku === sku);
  // Three sample listings from connecting, 110 variants and the one added by hand make 114: two
  // full pages and 14.
  expect((await leer()).map(({ length }) => length)).toEqual([50, 50, 14]);
  expect(await publicacion('779')).toMatchObject({ nombre: 'Gorra', precioCentavos: 150_050, stock: 2 });

  // Finds the first buy path after this variant's name. The s flag lets the dot cross line breaks,
  // and the lazy match stops before the next listing's form.
  const comprar = /Remera · 0<.*?(\/publicaciones\/\d+\/comprar)/s.exec(pagina)?.[1] ?? '';
  // Five is more than the 4 in stock, so nothing is sold; buying three then leaves 1.
  expect((await tocar(comprar, 'tienda=tiendanube&cantidad=5')).estado).toBe(409);
  await tocar(comprar, 'tienda=tiendanube&cantidad=3');
  expect(await publicacion('R-0')).toMatchObject({ ...ids, stock: 1, precioCentavos: 600_000 });
  const ventas = async () => (await pc.get('/tiendas/ventas')).cuerpo.ventas;
  const [{ id, venta }] = await ventas();
  // Three units at the updated price of 600,000 cents make 1,800,000, so the order uses the new
  // price.
  expect(venta).toMatchObject({
    estado: 'pagada',
    totalCentavos: 1_800_000,
    items: [{ ...ids, sku: 'R-0', cantidad: 3 }],
  });
  // Another shop marks the order as taken, which must change nothing: the order keeps coming until
  // its own shop takes it.
  await pcDePrueba(pc.url).post('/tiendas/ventas/tomadas', { ids: [id] });
  expect(await ventas()).toEqual([{ id, venta }]);
  await pc.post('/tiendas/ventas/tomadas', { ids: [id] });
  // Cancelling the second time must do nothing. One notice is then waiting, not two, and stock
  // returns from 1 to 4 instead of rising to 7.
  for (const _ of [1, 2]) await tocar(`/ventas/${venta.numero}/cancelar`);
  expect(await ventas()).toMatchObject([{ venta: { ...venta, estado: 'cancelada' } }]);
  expect(await publicacion('R-0')).toMatchObject({ stock: 4 });
});

test('each kind of document reads as a sample that says what it is, within a monthly allowance', async () => {
  const pc = await simulando();
  const leer = async (tipo: string, mas = {}) =>
    (await pc.firmar('/lectura', { tipo, forma: 'imagen', datos: 'AAAA', nombre: 'foto.jpg', ...mas }))
      .cuerpo;
  const contenidos = {
    compra: 'factura',
    articulos: 'articulos',
    personas: 'personas',
    gasto: 'gasto',
    recuento: 'renglones',
  };
  // Searching the JSON text finds the word at whatever depth the sample carries it.
  for (const [tipo, contenido] of Object.entries(contenidos))
    expect(JSON.stringify((await leer(tipo))[contenido])).toMatch(/simulación/i);
  expect((await leer('compra', { nombre: 'Lista de marzo.pdf' })).factura.renglones).toMatchObject([
    { cantidad: 1 },
    { cantidad: 1 },
    { cantidad: 1 },
  ]);
  // Seven documents have been read by now, five in the loop and two after it, yet the count is 6:
  // the one sent with mudanza doesn't use up the allowance.
  expect((await leer('personas', { mudanza: true })).cupo.usadas).toBe(6);

  // Goes from 6 used to 50. The next reading is refused until the extra is confirmed, and since
  // the count then reads 51, the refused one wasn't counted.
  for (let i = 6; i < 50; i++) await leer('gasto');
  expect((await leer('gasto')).motivo).toBe('extra');
  expect((await leer('gasto', { confirmaExtra: true })).cupo.usadas).toBe(51);
  // Thirty-two days is longer than any month, so the allowance must have started again whatever
  // day the test runs.
  pasarMinutos(32 * 24 * 60);
  expect((await pc.firmar('/lectura/cupo')).cuerpo.cupo.usadas).toBe(0);
});
