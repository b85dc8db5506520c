/*
 * Takes a shop through its dealings with the tax agency on the real screens: connecting,
 * invoicing, crediting, waiting while the agency is down and catching up. A test agency answers in
 * its place, and its book of what it authorised is compared with the shop's data or with the
 * expected vouchers. conAgencia joins the agency, the shop and the page, and conectar does over
 * the API what the first test does by hand. Since conectar runs once the page is open, the tests
 * that use it reload before selling.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { type Agencia, SIN_LLEGAR } from '#pruebas/arca/agencia.ts';
import { agenciaDePrueba } from '#pruebas/arca/comercio.ts';
import { descuadres } from '#pruebas/arca/cuadre.ts';
import { EMPRESA, INSCRIPTO } from '#pruebas/arca/datos.ts';
import { CUIT_DE_BAJA } from '#pruebas/arca/libro.ts';
import { mayorista } from '#pruebas/distribucion.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { leerXlsx } from '#servidor/lib/archivos/planilla/index.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, demorar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * The shop must be told the agency's addresses when it is started, so the agency is made first.
 * The thermos costs 12,100 pesos, which is 10,000 net plus 21 % of tax, or 2,100, and the amounts
 * in the tests follow from that.
 */
async function conAgencia(camino: string) {
  const agencia = await agenciaDePrueba();
  const comercio = await comercioDePrueba('general', {
    carpetaPantalla: CARPETA_PANTALLA,
    urlsArca: agencia.urls,
  });
  const termo = await cargar(comercio.dueno, 'Termo', 12_100, '7790000000024');
  const puesto = await puestoDe(comercio, comercio.dueno, camino);
  return { ...comercio, ...puesto, ...mirarMostrador(puesto.pagina), agencia, termo };
}

/**
 * The order matters: the request is made from the shop's tax data and point of sale, and the
 * certificate has to be issued for that very request.
 */
async function conectar(dueno: Persona, agencia: Agencia): Promise<void> {
  await dueno.patch('/comercio', INSCRIPTO);
  await dueno.put('/arca/datos', { ambiente: 'produccion', puntoVenta: 3 });
  const { csr } = (await dueno.post('/arca/pedido')).cuerpo;
  await dueno.post('/arca/certificado', { contenido: await agencia.produccion.certificar(csr) });
}

/**
 * Reduces a printed page to its words, so that texts can be compared across cells and lines.
 * Styles go first, as their content would be left standing as text. Then each run of tags and
 * blanks becomes one space: "<b>Total</b> <i>$ 1</i>" gives " Total $ 1 ".
 */
const sinMarcas = (html: string) => html.replace(/<style>.*<\/style>/s, '').replace(/(<[^>]*>|\s)+/g, ' ');

test('a new owner connects the shop, invoices with a B and an A, and annuls with a credit note', async () => {
  const {
    db,
    agencia,
    termo,
    pagina,
    pulsar,
    teclear,
    escanear,
    impreso,
    barreras,
    listo,
    dialogo,
    sinDialogo,
  } = await conAgencia('/configuracion/facturacion');
  const boton = (name: string) => pagina.getByRole('button', { name, exact: true });
  // Each field is saved by its own Enter. The wait for the answer to that change is set up before
  // the key is pressed, or a quick answer could be missed, and the next field is filled only after
  // it.
  const escribir = async (campo: string, texto: string) => {
    await pagina.getByLabel(campo).fill(texto);
    await Promise.all([pagina.waitForResponse((r) => r.request().method() !== 'GET'), pulsar('Enter')]);
  };
  // Gives an expectation that is tried again until it holds, counting the steps still marked as
  // missing. The count goes from 6 to 4 once the data are in, and to 0 when the connection has
  // been tested.
  const faltan = () => expect.poll(() => pagina.getByText('Falta', { exact: true }).count());

  await faltan().toBe(6);
  expect(await barreras()).toEqual([]);
  await escribir('CUIT', INSCRIPTO.cuit);
  await escribir('Dirección del local', INSCRIPTO.domicilio);
  await pagina.getByLabel('Condición frente al IVA').selectOption(INSCRIPTO.condicionIva);
  await escribir('Razón social', 'Gómez, Ana');
  await escribir('Ingresos Brutos', '901-123456-7');
  await escribir('Inicio de actividades', '1/3/2020');
  await escribir('Número del punto de venta', '3');
  await pagina.getByRole('radio', { name: 'Real' }).check();
  await faltan().toBe(4);
  await boton('Generar el pedido').click();
  // The download is awaited from before the click, because the event isn't repeated for whoever
  // listens later.
  const [pedido] = await Promise.all([pagina.waitForEvent('download'), boton('Bajar el pedido').click()]);
  expect(pedido.suggestedFilename()).toMatch(/^pedido-tvl6786\d{4}\.csr$/);
  // Certified from the file the browser saved, so the download has to be a whole and valid
  // request.
  const certificado = await agencia.produccion.certificar(await readFile(await pedido.path(), 'utf8'));
  // As bytes, which is one of the forms that it comes in.
  const buffer = Buffer.from(certificado.replace(/-.*-/g, ''), 'base64');
  await pagina
    .locator('input[type=file]')
    .setInputFiles({ name: 'torvelo.crt', mimeType: 'application/pkix-cert', buffer });
  await pagina.getByText(/vale hasta el/).waitFor();
  await boton('Probar la conexión').click();
  await pagina.getByText('Conectado. Todavía no hay ninguna Factura B').waitFor();
  await faltan().toBe(0);

  // To the final consumer: one key for the invoice, one for the cash.
  await pulsar('F1');
  await listo();
  await escanear(termo.codigo);
  const b = await impreso(() => pulsar('F5', 'F9'));
  const [asiento] = agencia.produccion.libro.asientos;
  for (const texto of [
    'GÓMEZ, ANA Mitre 120 IVA Responsable Inscripto CUIT 20-12345678-6 Ingresos Brutos: 901-123456-7 Inicio de actividades: 01/03/2020',
    'B Cód. 06 Factura N.º 0003-00000001',
    'Original A consumidor final',
    'IVA Contenido $ 2.100,00',
    `CAE ${asiento?.cae}`,
  ]) {
    expect(sinMarcas(b)).toContain(texto);
  }
  expect(b).not.toMatch(/no válido|SIN VALOR/);
  // The code on the invoice carries its data as JSON in base64 inside an address. They must match
  // what the agency wrote down, the authorisation number included, as numbers and not as text.
  expect(JSON.parse(atob(/qr\/\?p=([^"]+)/.exec(b)?.[1] ?? ''))).toEqual({
    ver: 1,
    fecha: asiento?.fecha,
    cuit: 20_123_456_786,
    ptoVta: 3,
    tipoCmp: 6,
    nroCmp: 1,
    importe: 12_100,
    moneda: 'PES',
    ctz: 1,
    tipoCodAut: 'E',
    codAut: Number(asiento?.cae),
  });
  await pagina.getByText('Factura B 0003-00000001 autorizada').waitFor();
  expect(await barreras()).toEqual([]);

  // To a monotributista: a CUIT asks for its condition, and an invoice A for a name.
  await escanear(termo.codigo);
  await pulsar('F5', 'Alt+f');
  await dialogo('¿A quién va la factura?');
  await teclear(EMPRESA.docNro);
  await pulsar('Enter');
  // A CUIT doesn't tell its owner's condition, so the field must be blank instead of proposing
  // one. Then m chooses it, and the name is asked for next.
  expect(await pagina.getByLabel('Condición frente al IVA').inputValue()).toBe('');
  await pulsar('m', 'Enter');
  await teclear('Eva Paz');
  await pulsar('Enter');
  await sinDialogo();
  const a = sinMarcas(await impreso(() => pulsar('F9')));
  expect(a).toContain('A Cód. 01');
  // An A shows the tax apart, 10,000 net plus 2,100, where the B above only tells how much of its
  // total is tax.
  expect(a).toContain(
    'Termo 1 $ 10.000,00 $ 10.000,00 Neto gravado 21 % $ 10.000,00 IVA 21 % $ 2.100,00 Total $ 12.100,00 El crédito fiscal',
  );

  await pulsar('F10', 't');
  await pagina.getByRole('button', { name: /Factura A 0003-00000001/ }).waitFor();
  await pulsar('Delete');
  await pagina.getByText('se anula con una nota de crédito').waitFor();
  await pulsar('Enter');
  await pagina.getByRole('button', { name: /Nota de crédito A 0003-00000001/ }).waitFor();
  await pulsar('F5');
  await pagina.getByLabel('Duplicado').waitFor();
  expect(await barreras()).toEqual([]);
  // Printed after choosing the duplicate. The note must name the invoice that it corrects, and has
  // a numbering of its own that also starts at 1.
  const nota = sinMarcas(await impreso(() => pulsar('d', 'Control+p')));
  expect(nota).toMatch(
    /A Cód\. 03 Nota de crédito N\.º 0003-00000001 .* Duplicado .* Corrige a Factura A 0003-00000001/,
  );
  // An empty list means that the shop's vouchers and the agency's book agree.
  expect(descuadres(db, 'produccion', agencia.produccion.libro)).toEqual([]);
});

test('the till goes on while the agency is down, and everything is put right afterwards', async () => {
  const { db, dueno, agencia, termo, pagina, pulsar, teclear, escanear, impreso, barreras, ...mostrador } =
    await conAgencia('/vender');
  const { listo, dialogo, sinDialogo, registrada, total } = mostrador;
  await conectar(dueno, agencia);
  // With this mode on, F9 alone asks for an invoice, so no sale in this test needs F5.
  await dueno.put('/ventas/facturacion', { modo: 'siempre' });
  // The card says that an invoice A is due, while the agency has no such CUIT. The sale goes
  // through and its invoice is rejected, which is another case than having no connection.
  await dueno.post('/clientes', { nombre: 'Ferretería Sur', documento: CUIT_DE_BAJA, condicionIva: 1 });
  await pagina.reload();
  await listo();

  // The buyer's data come from their card, and the agency doesn't know them.
  await escanear(termo.codigo);
  await pulsar('F3');
  await teclear('ferre');
  await pulsar('Enter');
  await pagina.getByText('Factura A · FERRETERÍA SUR').waitFor();
  await pulsar('F9');
  await pagina.getByText('no se encuentra registrado en los padrones').waitFor();

  // From here on nothing reaches the agency, until this is cleared again below. The two sales made
  // meanwhile are registered, and the ticket has to say that it is no invoice.
  agencia.siempre = SIN_LLEGAR;
  await escanear(termo.codigo);
  await pulsar('F9');
  await pagina.getByText('No hay conexión con ARCA.').waitFor();
  expect(await impreso(() => pulsar('Control+p'))).toContain('Documento no válido como factura');
  await escanear(termo.codigo);
  await total('$ 12.100,00');
  await pulsar('F9');
  await registrada(3);
  await pagina.getByText('No hay conexión con ARCA.').waitFor();

  await pagina.getByRole('link', { name: 'Inicio' }).click();
  // Sales 2 and 3 are the ones waiting. Sale 1 was answered with a rejection, so it is listed
  // apart and would gain nothing from being sent again.
  await dice(pagina.getByRole('link', { name: /facturas esperando a ARCA/ })).toContain('2');
  await pagina.getByRole('link', { name: /factura rechazada/ }).click();
  await pagina.getByText('FERRETERÍA SUR').waitFor();
  expect(await barreras()).toEqual([]);
  agencia.siempre = undefined;
  // Discards the rejected invoice, and Control+z then brings it back so that it can be sent to the
  // right buyer.
  await pulsar('Enter', 'Delete');
  await pagina.getByText('Descartaste la Factura A').waitFor();
  await pulsar('Control+z');
  await pagina.getByText('FERRETERÍA SUR').click();
  await pulsar('F2');
  await dialogo('¿A quién va la factura?');
  await teclear(EMPRESA.docNro);
  await pulsar('Enter');
  // It gets number 1, so the rejected attempt used up none.
  await dialogo('Factura A 0003-00000001');
  await pulsar('Escape');
  await sinDialogo();
  // Their pause is over.
  db.exec('UPDATE comprobantes SET proximo_intento = NULL');
  await pulsar('F4');
  await pagina.getByText('No queda ninguna esperando').waitFor();

  // An exchange goes to whom the first invoice went.
  await pulsar('F1');
  await listo();
  // Scanning the code of the first sale opens its return. The buyer is the one corrected above,
  // not the one on the customer's card.
  await escanear(codigoDeVenta(1));
  await dialogo('¿Qué vuelve de la venta N.º 1?');
  await pulsar('F2', 'Enter');
  await sinDialogo();
  // The charge counts the articles that are still being read, though until then the shop owes the customer.
  const leerCodigos = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(termo.codigo, termo.codigo);
  // Charged while both codes are held back. Two thermoses at 12,100 less the one returned leave
  // something to pay, whereas charging too early would see only the return.
  await pulsar('F9');
  leerCodigos();
  await pagina.getByText('Factura A 0003-00000002 autorizada').waitFor();
  // An exchange gives two vouchers, the invoice for the 24,200 that are taken and the note for the
  // 12,100 that came back.
  expect(sinMarcas(await impreso(() => pulsar('Alt+n')))).toMatch(/Nota de crédito .* Total \$ 12\.100,00/);

  await pagina.getByRole('link', { name: 'Facturas emitidas' }).click();
  const [libro] = await Promise.all([
    pagina.waitForEvent('download'),
    pagina.getByRole('button', { name: 'Libro de IVA' }).click(),
  ]);
  const filas = await leerXlsx(await readFile(await libro.path()));
  // The first row is the heading, and the total is the fourth column from the end. Credit notes
  // count as negative, so that the column can be added up.
  expect(filas.slice(1).map((fila) => `${fila[1]} ${fila.at(-4)}`)).toEqual([
    'Factura A 12100',
    'Factura A 24200',
    'Nota de crédito A -12100',
    'Factura B 12100',
    'Factura B 12100',
  ]);
  expect(descuadres(db, 'produccion', agencia.produccion.libro)).toEqual([]);
});

test('a slow invoice holds nobody up, and a sale is invoiced later, credited and invoiced again', async () => {
  const { dueno, agencia, termo, pagina, pulsar, teclear, escanear, listo, total, dialogo, registrada } =
    await conAgencia('/vender');
  await conectar(dueno, agencia);
  await pagina.reload();
  await listo();
  let contestar = () => {};
  // The function given to a promise runs at once, so contestar already lets the agency go by the
  // time it is needed. Until then the next request for an authorisation stays without an answer.
  const silencio = new Promise<void>((hecho) => (contestar = hecho));
  agencia.laProxima('FECAESolicitar', (atender) => silencio.then(atender));

  // Asked for while paying.
  await escanear(termo.codigo);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('F5', 'Enter');
  await pagina.getByText('ARCA todavía no contestó.').waitFor();
  await pagina.getByText('¿Lleva el ticket?').waitFor();
  // The next customer is served while the first invoice still hangs, and the total must be that of
  // the new sale alone.
  await escanear(termo.codigo);
  await total('$ 12.100,00');
  contestar();
  await pulsar('F9');
  await registrada(2);

  await pulsar('F10', 't');
  await pagina.getByRole('button', { name: 'Facturar' }).waitFor();
  // The second sale was charged without an invoice, so it can still get one from its detail. The
  // document typed here is kept for what follows.
  await pulsar('F5');
  await dialogo('¿A quién va la factura?');
  await teclear('28111222');
  await pulsar('Enter');
  await dialogo('Factura B 0003-00000002');
  await pulsar('F6');
  await dialogo(/con una nota de crédito/);
  await pulsar('Enter');
  await pagina.getByText('La anula').waitFor();
  await pulsar('Escape');

  // Only of that very sale: nobody else is asked for it.
  await pagina.getByRole('button', { name: 'Facturar' }).waitFor();
  await pulsar('F5');
  await dialogo('¿A quién va la factura?');
  // Enter alone is enough this time, as the buyer of the annulled invoice is proposed again.
  await pulsar('Enter');
  await dialogo('Factura B 0003-00000003');
  // In the order in which they were authorised: the B asked for while paying, with 0 for a buyer
  // who gave no document, then the late one, its credit note with type 8, and the new invoice.
  expect(agencia.produccion.libro.asientos.map((a) => `${a.tipo} ${a.docNro}`)).toEqual([
    '6 0',
    '6 28111222',
    '8 28111222',
    '6 28111222',
  ]);
});

test('the order of somebody who is always invoiced is so at the till too, and a total of 0 asks for no tax data', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { db, dueno } = comercio;
  const { cerveza, pedir } = mayorista(db);
  await dueno.patch('/comercio', INSCRIPTO);
  const alta = async (nombre: string, datos: object) =>
    (await dueno.post('/clientes', { nombre, ...datos })).cuerpo.id;
  pedir({
    clienteId: await alta('Bar Sur', { documento: EMPRESA.docNro, condicionIva: 1, facturaSiempre: true }),
  });
  // The discount takes away the whole price, so the order comes to 0 and there is nothing to
  // invoice.
  const sinCargo = [{ varianteId: cerveza, cantidad: 1, descuentoCentavos: 1000 }];
  pedir({ clienteId: await alta('Con pasaporte', { documento: 'AB123' }), items: sinCargo });
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/vender?pedido=1');
  const { registrada, dialogo } = mirarMostrador(pagina);

  await pagina.getByText('Factura A · BAR SUR').waitFor();
  await pulsar('F9');
  await registrada(1);

  await pagina.goto(new URL('/vender?pedido=2', pagina.url()).href);
  await pagina.getByText('Pedido N.º 2').waitFor();
  // F5 asks for an invoice on purpose. With a total of 0 the till must go straight on to the
  // charge, without a question about a buyer whose document is not a number.
  await pulsar('F5', 'F9');
  await dialogo('No queda nada por cobrar');
  await pulsar('Enter');
  await registrada(2);
  // Only the first sale has a voucher, made out to the bar because its card asks for one each
  // time, though nobody pressed F5.
  expect((await dueno.get('/facturas')).cuerpo.comprobantes).toMatchObject([
    { ventaNumero: 1, letra: 'A', receptor: { docNro: '30712345671' } },
  ]);
});
