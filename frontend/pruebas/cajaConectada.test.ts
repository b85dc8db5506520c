/*
 * Runs a shop's main PC and a second register that sells on its own copy of the data while the
 * line between them is down. The tests cut, silence or falsify that line at chosen moments and
 * then check both sides: what the register tells the cashier, and what the main PC has booked in
 * the end. `comercio` prepares the shop, `mirarCaja` adds this register's own waits to a page, and
 * `local` joins both with a paired register. The copy has to be brought up to date before a cut,
 * which is what `pc.revisar()` is called for.
 */
import { readFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { cajaDePrueba, pcEnLaRed } from '#pruebas/cajaConectada.ts';
import { copiaManual } from '#pruebas/copias.ts';
import { calla, type Falla } from '#pruebas/linea.ts';
import { RUTAS } from '#servidor/red/protocolo.ts';
import type { Rubro } from '#shared/rubros.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, mirarMostrador, vendido } from './mostrador.ts';
import { abrirPuesto, interceptar, type Puesto } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * Shared by the PC that is paired from the start and by the one that is still to be paired.
 */
const CON_PANTALLAS = { carpetaPantalla: CARPETA_PANTALLA, terminal: { sinReloj: false } };

async function comercio(rubro: Rubro = 'ropa') {
  const principal = await comercioConPantallas(rubro);
  // One article costs ten times the other, so a total or a list of sales shows which of them was
  // sold. The checks further down count from 20 of each in stock.
  const pan = await cargar(principal.dueno, 'Pan', 100, '7790000000017');
  const leche = await cargar(principal.dueno, 'Leche', 1000, '7790000000024');
  await principal.dueno.post('/mi-recorrido');
  return { principal, dueno: principal.dueno, pan, leche };
}

/**
 * Adds to a page what only a second register has: the strip with its state, the panel of waiting
 * sales, and the waits that go with them.
 */
function mirarCaja(puesto: Puesto) {
  const { pagina, teclear, pulsar } = puesto;
  const franja = pagina.getByRole('status', { name: 'Estado de esta caja' });
  return {
    ...puesto,
    ...mirarMostrador(pagina),
    franja,
    panel: pagina.getByRole('dialog', { name: 'Varias cajas' }),
    // The strip is there only while something is wrong or waiting, so its absence is the sign that
    // everything has been passed on.
    enOrden: () => franja.waitFor({ state: 'detached' }),
    async sinNumero() {
      await pagina.getByText('Venta sin conexión registrada').waitFor();
      // The page asks for the state each second: until then, all seems in order.
      await franja.waitFor();
    },
    boton: (name: string) => pagina.getByRole('button', { name, exact: true }),
    // Waits for the PIN field before typing and for the menu afterwards, as keys sent earlier
    // would be lost or would go to another screen.
    async entrar() {
      await pagina.getByLabel(/^PIN de/).waitFor();
      await teclear('1234');
      await pulsar('Enter');
      await pagina.getByRole('navigation', { name: 'Menú' }).waitFor();
    },
  };
}

/** A shop, and the owner at the till of its register. */
async function local(rubro?: Rubro) {
  const suyo = await comercio(rubro);
  const pc = await cajaDePrueba(suyo.principal, CON_PANTALLAS);
  const caja = mirarCaja(await puestoDe(pc, pc.dueno, '/vender'));
  await caja.listo();
  return { ...suyo, ...caja, pc, linea: pc.linea };
}

test('a new PC is paired, sells through a cut and a restart, and closes an even till', async () => {
  const { principal, dueno, pan, leche } = await comercio();
  const vale = (await dueno.post('/vales', { importeCentavos: 10_000, medio: 'debito' })).cuerpo;
  // The shop has just been restored from a copy. A register that joins afterwards must not show
  // the notice about it, which is checked once somebody has entered.
  await dueno.post('/copias/restaurar', await copiaManual(dueno));
  const pc = await pcEnLaRed(principal, CON_PANTALLAS);
  const enLaPrincipal = mirarCaja(await puestoDe(principal, dueno, '/configuracion/cajas'));
  const caja = mirarCaja(await puestoDe(pc, pc.nadie));
  const { pagina, pulsar, teclear, escanear, total, dialogo, franja } = caja;

  await caja.boton('Es otra caja').click();
  await pagina.getByLabel('Dirección de la PC principal').fill('127.0.0.1');
  await pulsar('Enter');
  await enLaPrincipal.boton('Conectar una caja').click();
  const codigo = await enLaPrincipal.pagina.getByLabel('Código', { exact: true }).innerText();
  // A code that is sure to be wrong, even if the real one happens to be all zeros.
  await pagina.getByLabel('Código').fill(codigo === '000000' ? '000001' : '000000');
  await pulsar('Enter');
  await pagina.getByText('El código no coincide.').waitFor();
  await pagina.getByLabel('Código').fill(codigo);
  await pagina.getByLabel('Nombre de esta caja').fill('Caja del fondo');
  await pulsar('Enter');
  const verificacion = await pagina.getByLabel('Código de verificación').innerText();
  expect(await caja.barreras()).toEqual([]);
  // Both screens show the same verification code, and the register isn't connected until the owner
  // confirms it on the main PC.
  await dice(enLaPrincipal.pagina.getByLabel('Código de verificación')).toBe(verificacion);
  await enLaPrincipal.boton('Sí, conectar').click();

  await pagina.getByText('Caja del fondo · Elegí tu nombre').waitFor();
  await caja.entrar();
  expect(await pagina.getByText('Se restauró').count()).toBe(0);
  await pulsar('F1');
  await caja.listo();
  await escanear(pan.codigo);
  await pulsar('F9');
  await caja.registrada(1);
  // The main PC must report the copy as up to date before the cut: from then on the register knows
  // only what the copy holds.
  await pc.revisar();
  await enLaPrincipal.pagina.getByText('Copia al día').waitFor();

  await pc.linea.cortar();
  await dice(franja).toContain('Caja del fondo · Sin conexión con la PC principal.');
  // The main PC goes on selling during the cut and takes number 2, so the register can't know
  // which number its own next sale will get.
  await enLaPrincipal.pulsar('F1');
  await enLaPrincipal.listo();
  await enLaPrincipal.escanear(pan.codigo, leche.codigo);
  await enLaPrincipal.pulsar('F9');
  await enLaPrincipal.registrada(2);
  // Locked and entered again while the line is down: the PIN is checked without the main PC.
  await pulsar('Control+l');
  await caja.entrar();
  await caja.listo();
  await escanear(leche.codigo);
  await pulsar('F9');
  await caja.sinNumero();
  const ticket = await caja.impreso(() => pulsar('Control+p'));
  expect(ticket).toContain('Venta sin conexión');
  // The number is given by the main PC later. Printing one now, or a code made from it, could
  // point to somebody else's sale.
  expect(ticket).not.toMatch(/N\.º|<svg/);

  // An unknown code says so, and the next scan isn't held.
  await escanear('7790000000031', leche.codigo, leche.codigo);
  await dialogo('No se agregó a la venta');
  await pulsar('Escape');
  await total('$ 2.000,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('d', 'Enter');
  await caja.sinNumero();
  // Two Pan make $ 200, and the voucher covers 100 of them.
  await escanear(pan.codigo, pan.codigo, vale.codigo);
  await total('$ 100,00');
  await pulsar('F9');
  await dice(franja).toContain('3 ventas esperan');

  // The waiting sales and the PIN must outlive the service as well as the page.
  await pc.reiniciar();
  await pagina.reload();
  await caja.entrar();
  await pagina.getByRole('link', { name: 'Caja', exact: true }).click();
  await dice(pagina.getByRole('main')).toContain('Todavía no se puede cerrar la caja. Sin conexión');
  expect(await caja.barreras()).toEqual([]);

  await pc.linea.reponer();
  await caja.enOrden();
  // Number 2 went to the main PC, so the three waiting sales become 3, 4 and 5.
  await dice(pagina.getByRole('main')).toContain('Venta N.º 5');
  await pulsar('F9');
  // Only this register's cash: 100 from sale 1, 1.000 from the first Leche and the 100 paid beside
  // the voucher. The 2.000 by debit and the main PC's sale don't belong in its drawer.
  await teclear('1200');
  await pulsar('Enter');
  await dialogo('¿Cerrar la caja?');
  await pulsar('Enter');
  await expect
    .poll(async () => (await dueno.get('/caja/2')).cuerpo.caja)
    .toMatchObject({
      puesto: 'Caja del fondo',
      diferenciaCentavos: 0,
    });
  // The waiting sales were booked in the order in which they were made. Four of each article are
  // gone from the 20.
  expect([await vendido(dueno), await pan.stock(), await leche.stock()]).toEqual([
    ['1 Pan', '1 Pan, 1 Leche', '1 Leche', '2 Leche', '2 Pan'],
    16,
    16,
  ]);
});

test('a register shows photos, downloads and undoes as the main PC does', async () => {
  const { dueno, pagina, escanear, pulsar, dialogo, pan, ...caja } = await local();
  const datos = readFileSync(new URL('../../recursos/tvl.png', import.meta.url), 'base64');
  await dueno.post('/adjuntos', { entidad: 'producto', entidadId: pan.id, tipo: 'image/png', datos });
  await escanear(pan.codigo);
  const foto = pagina.getByRole('img', { name: 'Pan' });
  // An image that fails to load is still in the page, but its natural width stays 0.
  await expect.poll(() => foto.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await pulsar('F9');
  await caja.registrada(1);

  await pagina.getByRole('link', { name: 'Ventas', exact: true }).click();
  // The wait for the download starts together with the click, or a quick download could be missed.
  const [libro] = await Promise.all([pagina.waitForEvent('download'), caja.boton('Exportar').click()]);
  expect(libro.suggestedFilename()).toMatch(/^Ventas.*\.xlsx$/);
  // An .xlsx file is a ZIP archive, which begins with PK. An error page saved under that name
  // would not.
  expect(readFileSync(await libro.path(), 'latin1')).toMatch(/^PK/);

  await escanear(codigoDeVenta(1));
  await caja.boton('Anular').click();
  await dialogo('¿Anular la venta N.º 1?');
  await pulsar('Enter');
  await expect.poll(pan.stock).toBe(20);
  await caja.boton('Deshacer').click();
  await expect.poll(pan.stock).toBe(19);
});

test('a sale whose answer is lost arrives once, and one in doubt holds up no other and outlives the program', async () => {
  const { dueno, pc, linea, pagina, escanear, pulsar, teclear, dialogo, franja, pan, leche, ...caja } =
    await local('kiosco');
  await dueno.post('/clientes', { nombre: 'Eva Paz' });
  await pc.revisar();

  // Between the screen and its own service, with a reload too.
  await interceptar(pagina, '**/api/ventas', (ruta) => ruta.fetch().then(() => ruta.abort()), { times: 1 });
  await escanear(pan.codigo);
  await pulsar('F9');
  await caja.registrada(1);
  // This time the page itself goes away after the service has the sale, so it has to be recognised
  // by what survives a reload.
  await interceptar(pagina, '**/api/ventas', (ruta) => ruta.fetch().then(() => pagina.reload()), {
    times: 1,
  });
  await escanear(pan.codigo, pan.codigo);
  await pulsar('F9');
  await caja.registrada(2);

  // On account, which the copy can't make, and the line stays down.
  async function fiarConCorte(corte: Falla) {
    await escanear(leche.codigo);
    await pulsar('Enter');
    await dialogo('¿Cómo paga?');
    await pulsar('f');
    await pagina.getByLabel('A quién').first().waitFor();
    await teclear('Eva');
    await pagina.getByRole('option', { name: /^Eva Paz/i }).waitFor();
    await pulsar('Enter');
    await expect.poll(() => caja.boton('Fiar').isEnabled()).toBe(true);
    linea.fallar(corte, { ruta: '/api/ventas', veces: 1 });
    await pulsar('Enter');
    await dice(franja).toContain('1 venta quedó sin confirmar.');
  }
  // Lets the request through and cuts only then: the main PC has the sale, but the register can't
  // tell.
  await fiarConCorte(({ pasar }) => pasar().finally(linea.cortar));
  await escanear(pan.codigo, pan.codigo, pan.codigo);
  await caja.total('$ 300,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('f');
  await pagina.getByText('Sin conexión con la PC principal no se puede fiar.').waitFor();
  // Whoever reads that takes their time: two letters in a row would be a name for the search.
  await pagina.waitForTimeout(600);
  await pulsar('e', 'Enter');
  await caja.sinNumero();

  // With the service restarted and the page's session storage emptied, the doubtful sale can only
  // come from what the register has written down.
  await pc.reiniciar();
  await pagina.evaluate('sessionStorage.clear(); sessionStorage.entro = 1');
  await pagina.reload();
  await dice(franja).toContain('1 venta quedó sin confirmar.');
  await caja.entrar();
  await linea.reponer();
  // Once the line is back, the main PC is asked about the sale and it proves to be there, so it
  // isn't sent a second time.
  await pagina.getByText('Es la venta N.º 3, por $ 1.000,00.').waitFor();
  await caja.enOrden();

  // This one never arrived, and by now has another price.
  await fiarConCorte(() => linea.cortar().then(() => Promise.reject(new Error('Se cortó'))));
  await dueno.patch(`/productos/${leche.id}`, { precioCentavos: 120_000 });
  await linea.reponer();
  await pulsar('Alt+c');
  await caja.boton('Cobrarla de nuevo').click();
  // Charged anew it is a new sale, at today's 1.200 and not at the 1.000 of the lost attempt.
  await caja.total('$ 1.200,00');
  await pulsar('F9');
  await caja.registrada(5);
  await caja.enOrden();
  expect(await vendido(dueno)).toEqual(['1 Pan', '2 Pan', '1 Leche', '3 Pan', '1 Leche']);
});

test('a refund whose answer is lost tells the till what to hand over, as soon as it is confirmed', async () => {
  const { dueno, linea, pagina, escanear, pulsar, dialogo, sinDialogo, leche, ...caja } = await local();
  // Each round makes a sale and its refund, so the second round's sale is number 3 and 4 are
  // booked in the end.
  for (const [venta, teclas, titulo, detalle] of [
    [1, ['Enter'], 'Dale su vale por $ 1.000,00', /Su vale es el \w{4}-\w{4}/],
    [3, ['e', 'Enter'], 'Devolvele $ 1.000,00', /Devuelto: Efectivo\s+\$ 1\.000,00/],
  ] as const) {
    await escanear(leche.codigo);
    await caja.total('$ 1.000,00');
    await pulsar('F9');
    await caja.registrada(venta);
    await escanear(codigoDeVenta(venta));
    await dialogo(/Qué vuelve/);
    await pulsar('F2', 'Enter');
    await pagina.getByLabel('A favor del cliente').waitFor();
    await pulsar('Enter');
    await dialogo('¿Cómo se lo devolvés?');
    // The notice of the one before may still be there.
    const corte = new Promise<void>((listo) => {
      const cortar = () => linea.cortar().then(listo);
      linea.fallar(({ pasar }) => pasar().finally(cortar), { ruta: '/api/ventas', veces: 1 });
    });
    await pulsar(...teclas);
    await corte;
    // The refund is booked by now, but the register doesn't know, so nothing may be handed over
    // until it is confirmed.
    await pagina.getByText('Todavía no le des nada').waitFor();
    await linea.reponer();
    await dialogo(titulo);
    await dice(pagina.getByRole('dialog')).toMatch(detalle);
    expect(await caja.barreras()).toEqual([]);
    // A habitual Enter must not dismiss the instruction to hand something over. It takes F9.
    await pulsar('Enter');
    await dialogo(titulo);
    await pulsar('F9');
    await sinDialogo();
  }
  expect((await dueno.get('/ventas')).cuerpo).toHaveLength(4);
});

test('without connection a deposit that grew is charged as the copy knows it, and a paper that it lacks waits', async () => {
  const { dueno, pc, linea, pagina, escanear, pulsar, leche, ...caja } = await local('ferreteria');
  // Opens an order for one Leche with a deposit of 100, which leaves 900 to be charged.
  async function traerEncargo(cliente: string, importe: string): Promise<number> {
    const datos = { cliente, descripcion: 'Leche', producto_id: leche.id, sena_centavos: 10_000 };
    const { id } = (await dueno.post('/encargos', datos)).cuerpo;
    await pagina.goto(`${pc.url}/vender?encargo=${id}`);
    await caja.total(importe);
    return id;
  }
  const encargo = await traerEncargo('Rosa Díaz', '$ 900,00');
  // The deposit grows to 300 while the page still shows 900. The copy learns of it before the cut,
  // and so the register can notice and charge 700.
  await dueno.patch(`/encargos/${encargo}`, { sena_centavos: 30_000 });
  await pc.revisar();
  await linea.cortar();
  await pulsar('F9');
  await pagina.getByText('Ya no son $ 900,00').waitFor();
  await pulsar('Enter');
  await caja.sinNumero();

  await linea.reponer();
  await caja.enOrden();
  // The copy is kept from being renewed, so the order made next exists on the main PC but not on
  // the register.
  linea.fallar(calla, { ruta: RUTAS.copia });
  await traerEncargo('Hugo Paz', '$ 900,00');
  await linea.cortar();
  await pulsar('F9');
  await pagina.getByText('esto se puede hacer cuando vuelva').waitFor();
  // What can't be charged now is put on hold, which frees the till for the next customer.
  await pulsar('Escape', 'F7', 'Enter');
  await pagina.getByText('La venta quedó en espera').waitFor();
  await escanear(leche.codigo);
  await pulsar('F9');
  await caja.sinNumero();
  await linea.reponer();
  await caja.enOrden();
  expect((await dueno.get('/inicio/revisar')).cuerpo.diferencias).toEqual([]);
  // The newest comes first. The list has to match in length too, so the order on hold was not
  // booked.
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([
    { totalCentavos: 100_000 },
    { pagos: [{ importeCentavos: 30_000 }, { medio: 'efectivo', importeCentavos: 70_000 }] },
  ]);
});

test('the line that returns takes no till away in the middle of a sale', async () => {
  const { principal, pan } = await comercio();
  const beto = await principal.empleado({ ventas: 'editar' });
  const pc = await cajaDePrueba(principal, CON_PANTALLAS);
  await pc.linea.cortar();
  // Enters during the cut, and so with a session that the main PC didn't give out.
  const { token } = await pc.entrar(beto.id, '5678');
  const caja = mirarCaja(await abrirPuesto(`${pc.url}/vender`, token));
  onTestFinished(caja.cerrar);
  await caja.listo();
  await caja.escanear(pan.codigo);
  await caja.total('$ 100,00');
  await pc.linea.reponer();
  await caja.enOrden();
  await caja.escanear(pan.codigo);
  // The article scanned during the cut is still there after the line came back, and the sale goes
  // on from it.
  await caja.total('$ 200,00');
  await caja.pulsar('F9');
  await caja.registrada(1);
  expect(await caja.pagina.getByLabel('Elegí tu PIN').count()).toBe(0);

  // The clock is replaced only now, so the sale ran in real time. The Shift key enters nothing but
  // counts as activity, and the 31 idle seconds that follow are then skipped and not waited for.
  // Only after them is the PIN asked for.
  await caja.pagina.clock.install();
  await caja.pulsar('Shift');
  await caja.pagina.clock.fastForward(31_000);
  await caja.pagina.getByLabel('Elegí tu PIN').waitFor();
});

test("no id of the copy is annulled or exchanged, also once it is another sale's", async () => {
  const { dueno, linea, pagina, escanear, pulsar, dialogo, pan, leche, ...caja } = await local();
  await linea.cortar();
  await escanear(pan.codigo);
  await pulsar('F9');
  await caja.sinNumero();
  // In the copy this sale has id 1, but the main PC hasn't given it a number, so its code must not
  // open an exchange.
  await escanear(codigoDeVenta(1));
  await pagina.getByText('no se pueden hacer cambios.').waitFor();
  await pulsar('Escape');
  const { variantes } = (await dueno.get(`/productos/${leche.id}`)).cuerpo;
  // Takes number 1 on the main PC, the same id that the Pan sale has in the copy.
  await dueno.post('/ventas', { items: [{ varianteId: variantes[0].id, cantidad: 1 }] });

  await pagina.getByRole('link', { name: 'Ventas', exact: true }).click();
  await pagina.getByRole('row', { name: /Pan/ }).click();
  await dialogo('Venta sin conexión');
  await linea.reponer();
  await caja.enOrden();
  await pagina.getByText('Leche').waitFor();
  // The dialog was opened on the copy's id 1, which now belongs to Leche. It has to go on showing
  // Pan, and without a button to annul, or that would hit the other sale.
  await dice(pagina.getByRole('dialog')).toContain('Pan');
  expect(await caja.boton('Anular').count()).toBe(0);

  await pulsar('Escape', 'F1');
  await caja.listo();
  await pulsar('F10');
  await dialogo('Más opciones');
  await pulsar('t');
  await dialogo('Venta sin conexión');
  await pulsar('Escape');
  // The Pan sale was booked as number 2, and under that number it can be exchanged like any other.
  await escanear(codigoDeVenta(2));
  await dialogo('¿Qué vuelve de la venta N.º 2?');
});

test('a sale that is entered again is booked as it was paid, or says that it differs, and leaves for no other PC', async () => {
  const { dueno, pc, linea, pagina, escanear, pulsar, dialogo, franja, panel, pan, leche, ...caja } =
    await local('kiosco');
  const dosPorUno = async ({ id }: { id: number }) =>
    (
      await dueno.post('/promociones', {
        nombre: '2x1',
        tipo: 'nxm',
        lleva: 2,
        paga: 1,
        productos: [{ productoId: id }],
      })
    ).cuerpo;
  // Opens the panel and loads the first waiting sale back into the till. `quedan` is how many
  // should be listed by then.
  async function cargarDeNuevo(quedan = 2) {
    await pulsar('Alt+c');
    const botones = panel.getByRole('button', { name: 'Cargar de nuevo' });
    // Until it is read again, the list has the one that was just charged.
    await expect.poll(() => botones.count()).toBe(quedan);
    await botones.first().click();
  }
  await dueno.put('/ventas/medios', [{ id: 'debito', recargo: 10 }]);
  const promo = await dosPorUno(leche);
  await pc.revisar();
  await linea.cortar();
  await escanear(leche.codigo, leche.codigo);
  // One of them comes to the same as two with their promotion.
  await pagina.getByRole('row', { name: /^2 Leche/ }).waitFor();
  await caja.total('$ 1.000,00');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Two Leche at 2×1 make 1.000, and the 10 % surcharge on debit brings it to 1.100.
  await pulsar('d', 'Enter');
  await caja.sinNumero();
  await escanear(pan.codigo, pan.codigo);
  await pulsar('F9');
  await dice(franja).toContain('2 ventas esperan');

  // By now the first one's promotion is over, and the second has one.
  await dueno.post(`/promociones/${promo.id}/activa`, { activa: false });
  await dosPorUno(pan);
  await linea.reponer();
  // Every attempt to pass on a waiting sale is refused, as no number of times is given. That
  // leaves both to be entered by hand.
  linea.fallar(({ sellar }) => sellar(400, { error: { mensaje: 'No.' } }), { ruta: RUTAS.ventaSinConexion });
  await dice(franja).toContain('no se pudo pasar');
  const nota = pagina.getByRole('note').first();
  await cargarDeNuevo();
  // The pattern ends right after the payment: nothing may follow about a different sum, although
  // the promotion is over.
  await dice(nota).toMatch(/Ya se cobró: \$ 1\.100,00 con Débito\.\s*$/);
  // It can't be put on hold as well, for then the same sale would wait in two places and could be
  // booked twice.
  await pulsar('F7');
  await dialogo('Dejar la venta en espera');
  await pulsar('Enter');
  await pagina.getByText('Esa venta sigue esperando en Varias cajas').waitFor();
  expect((await dueno.get('/ventas/espera')).cuerpo).toEqual([]);

  await cargarDeNuevo();
  await nota.waitFor();
  await pulsar('F9');
  await dialogo('No queda nada por cobrar');
  await pulsar('Enter');
  await caja.registrada(1);
  // Without the promotion it would be 2.000. A discount of 1.000 brings it back to what the
  // customer paid, with its 10 % on top.
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([
    { descuentoCentavos: 100_000, pagos: [{ medio: 'debito', cobradoCentavos: 110_000 }] },
  ]);

  await dice(franja).toContain('1 venta espera');
  await cargarDeNuevo(1);
  // Here the new 2×1 makes the sale cheaper than what was collected: 100 against 200. The register
  // doesn't even that out by itself and won't book it with 100 too much.
  await dice(nota).toContain('$ 200,00 con Efectivo. Ahora suma $ 100,00');
  await pulsar('F9');
  await pagina.getByText('Los pagos suman $ 100,00 de más.').waitFor();
});

test('refused sales are entered again or discarded, and a removed register is unlinked', async () => {
  const { dueno, pc, linea, pagina, escanear, pulsar, teclear, franja, panel, pan, leche, ...caja } =
    await local();
  async function venderSinConexion(...codigos: string[]) {
    await escanear(...codigos);
    await pulsar('F9');
    await caja.sinNumero();
  }
  // Expects a single waiting sale. The first reason, "ok", isn't accepted. It stays in the field,
  // so the rest is typed after it.
  async function descartar() {
    const boton = panel.getByRole('button', { name: 'Descartar' });
    // Until it is read again, the list has the one that was just charged.
    await expect.poll(() => boton.count()).toBe(1);
    await boton.click();
    await teclear('ok');
    await pulsar('Enter');
    await pagina.getByText('Escribí por qué la descartás.').waitFor();
    await teclear(', anotada');
    await pulsar('Enter');
    await panel.getByRole('heading', { name: 'Ventas que esperan' }).waitFor({ state: 'detached' });
  }

  const vale = (await dueno.post('/vales', { importeCentavos: 15_000, medio: 'debito' })).cuerpo;
  await pc.revisar();
  await linea.cortar();
  // Two Pan for 200, paid with a voucher of 150 and 50 in cash.
  await venderSinConexion(pan.codigo, pan.codigo, vale.codigo);
  await venderSinConexion(leche.codigo);
  await dice(franja).toContain('2 ventas esperan');
  // At the new price the same two would cost 300. They still have to be booked at the 200 that
  // were collected.
  await dueno.patch(`/productos/${pan.id}`, { precioCentavos: 15_000 });
  await linea.reponer();
  linea.fallar(({ sellar }) => sellar(400, { error: { mensaje: 'Ese vale ya se usó.' } }), {
    ruta: RUTAS.ventaSinConexion,
  });
  await dice(franja).toContain('Una venta hecha sin conexión no se pudo pasar: Ese vale ya se usó.');
  await pulsar('Alt+c');
  await dice(panel).toMatch(/2 × Pan.*\$ 200,00.*Ese vale ya se usó.*1 × Leche.*Ese vale ya se usó/s);
  expect(await caja.barreras()).toEqual([]);
  await panel.getByRole('button', { name: 'Cargar de nuevo' }).first().click();
  await pagina.getByText('Ya se cobró: $ 200,00 con').waitFor();
  await pulsar('F9');
  await caja.dialogo('No queda nada por cobrar');
  await pulsar('Enter');
  await caja.registrada(1);
  // The split between voucher and cash is kept as it was, and not only the sum.
  expect((await dueno.get('/ventas/1')).cuerpo.pagos).toMatchObject([
    { medio: 'vale', importeCentavos: 15_000 },
    { medio: 'efectivo', importeCentavos: 5000 },
  ]);
  await dice(franja).toContain('1 venta espera');
  await pulsar('Alt+c');
  await descartar();
  await pulsar('Escape');

  await linea.cortar();
  await venderSinConexion(leche.codigo, leche.codigo);
  // Removed on the main PC while a sale is waiting: the register finds out when the line returns
  // and has nobody left to pass it to.
  await dueno.delete(`/red/puestos/${pc.puestoId}`);
  await linea.reponer();
  await dice(franja).toContain('La PC principal desconectó esta caja.');
  await pulsar('Control+l');
  // People can still enter a register that was removed, or nobody could deal with the sale that it
  // holds.
  await caja.entrar();
  await pulsar('Alt+c');
  // The waiting sale is settled first and the register unlinked after that, which takes the PC
  // back to its initial choice.
  await descartar();
  await caja.boton('Desconectar').click();
  await caja.dialogo('¿Desconectar Caja 2?');
  await pulsar('Enter');
  await caja.boton('Es otra caja').waitFor();
  // Just the sale that was entered again. Neither of the discarded ones has reached the main PC.
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([{ totalCentavos: 20_000 }]);
});
