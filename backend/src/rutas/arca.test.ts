/*
 * Drives the electronic invoicing routes over HTTP, with a test agency standing at the other end.
 * The helper conPedido brings a shop to the point where its certificate request exists; the tests
 * then have the agency certify that request and upload the result. Every test builds its own shop,
 * but inside a test the steps lean on what the earlier ones stored, so their order matters.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agenciaDePrueba } from '#pruebas/arca/comercio.ts';
import { INSCRIPTO } from '#pruebas/arca/datos.ts';
import { autoridad, openssl } from '#pruebas/arca/openssl.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { comercioDePrueba, type Respuesta, servidorDePrueba } from '#pruebas/servidor.ts';
import { foto } from '#pruebas/ventas.ts';
import { limpiar } from '../lib/arca/claves.ts';
import { leerConfigArca } from '../lib/arca/configuracion.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';

/**
 * Joins both halves of a refusal into one line. An answer without an error gives '', since join
 * writes undefined as nothing and trim drops the space left over.
 */
const dice = ({ cuerpo }: Respuesta) => [cuerpo.error?.mensaje, cuerpo.error?.comoSeguir].join(' ').trim();

/**
 * The fiscal data go in before the request, because a request without a CUIT is refused. The
 * agency's URLs are handed to the shop at creation, so both sides talk to the same test agency.
 */
async function conPedido() {
  const agencia = await agenciaDePrueba();
  const comercio = await comercioDePrueba('kiosco', { urlsArca: agencia.urls });
  const { dueno } = comercio;
  await dueno.patch('/comercio', INSCRIPTO);
  await dueno.put('/arca/datos', { razonSocial: 'Almacén Doña Rosa S.A.', puntoVenta: 3 });
  const { alias, csr } = (await dueno.post('/arca/pedido')).cuerpo;
  const cargar = (contenido: unknown) => dueno.post('/arca/certificado', { contenido });
  return { ...comercio, agencia, alias, csr, cargar, certificar: agencia.homologacion.certificar };
}

test('the fiscal data are read as people write them, and a refusal stores none', async () => {
  const { dueno } = await comercioDePrueba('kiosco', { modo: 'produccion' });
  const datos = {
    razonSocial: ' Ñandú  s.a. ',
    iibb: '901-1',
    inicioActividades: '1/3/2020',
    puntoVenta: '2',
  };
  // Outer spaces go, the double space becomes one and the letters are raised. The date is read day
  // first, so 1/3/2020 is the first of March.
  const guardados = { razonSocial: 'ÑANDÚ S.A.', iibb: '901-1', inicioActividades: '2020-03-01' };
  expect((await dueno.put('/arca/datos', datos)).cuerpo).toMatchObject({
    ...guardados,
    puntoVenta: 2,
    lista: false,
  });
  // Dates that no calendar has, and values that a loose conversion would let through: true would
  // turn into 1 and [2] into 2.
  const malos = {
    inicioActividades: ['31/2/2020', '2020-13-01', 'marzo', {}],
    puntoVenta: [0, 99_999, 2.5, true, [2]],
    ambiente: ['simulador', 'real', null],
  };
  for (const [campo, valores] of Object.entries(malos)) {
    for (const valor of valores) {
      // A new iibb travels with each bad field. If a refused body were stored in part, the read
      // below would no longer find '901-1'.
      expect(
        (await dueno.put('/arca/datos', { iibb: 'otro', [campo]: valor })).estado,
        `${campo} ${valor}`,
      ).toBe(400);
    }
  }
  expect((await dueno.get('/ventas/config')).cuerpo.fiscal).toEqual({
    ...guardados,
    ambiente: 'homologacion',
  });
  // An empty text clears the point of sale, while 0 is refused above. That is why the point of
  // sale is among the missing items listed at the end of this test.
  expect((await dueno.put('/arca/datos', { puntoVenta: '' })).cuerpo.puntoVenta).toBeNull();

  expect(dice(await dueno.post('/arca/pedido'))).toContain('Primero cargá el CUIT del comercio.');
  expect((await dueno.get('/arca/pedido')).estado).toBe(404);
  expect(dice(await dueno.post('/arca/certificado', {}))).toBe('Primero generá el pedido de certificado.');
  expect((await dueno.post('/arca/probar')).cuerpo.mensaje).toBe(
    'Falta completar: el CUIT del comercio, la condición frente al IVA, la dirección del local (sale en la factura), el punto de venta, el certificado de ARCA.',
  );
});

test('the request is one that openssl accepts, with its subject in order', async () => {
  const { dueno, alias, csr } = await conPedido();
  // The digits 6786 are the last four of the CUIT in the subject below, followed by the current
  // year.
  expect(alias).toBe(`tvl6786${new Date().getFullYear()}`);
  // With -verify, openssl checks the request's signature against the public key it carries, so
  // this also proves that key and request belong together.
  const leido = await openssl(['req', '-verify', '-noout', '-text', '-nameopt', 'oneline'], csr);
  expect(leido).toContain(
    `C = AR, O = ALMACEN DONA ROSA S.A., CN = ${alias}, serialNumber = CUIT 20123456786`,
  );
  expect(leido).toMatch(/2048 bit.*sha256WithRSAEncryption/s);
  const { cuerpo, encabezados } = await dueno.get('/arca/pedido');
  expect([cuerpo, encabezados.get('content-type'), encabezados.get('content-disposition')]).toEqual([
    csr,
    'application/pkcs10',
    `attachment; filename=pedido-${alias}.csr`,
  ]);
  // A text with nothing usable in it falls back to a fixed name, and 70 letters are cut to 60.
  expect([limpiar('¿¡*!?'), limpiar('a'.repeat(70)).length]).toEqual(['Torvelo', 60]);
});

test("only this request's certificate, and this CUIT's, is taken", async () => {
  const { dueno, csr, cargar, certificar } = await conPedido();
  // The last one carries the words of a certificate but no readable content, so the marker alone
  // is not enough.
  for (const otro of [undefined, { a: 1 }, 'texto '.repeat(50), csr, `BEGIN CERTIFICATE${'A'.repeat(200)}`]) {
    expect(dice(await cargar(otro))).toContain('Ese archivo no es un certificado.');
  }
  const noEsRsa = readFileSync((await autoridad(carpetaDePrueba(), 'otra')).certificado, 'utf8');
  expect(dice(await cargar(noEsRsa))).toContain('no corresponde a este pedido');
  // The key matches here, as it is the same request; only the CUIT in the subject differs.
  expect(dice(await cargar(await certificar(csr, '-subj', '/serialNumber=CUIT 30712345671/CN=x')))).toBe(
    'Ese certificado es de otro CUIT. Es del CUIT 30712345671.',
  );
  // Strips the dashed first and last lines and leaves bare base64, which is still read. A subject
  // that names no CUIT is accepted; only a different one is refused.
  const sinMarcas = (await certificar(csr, '-subj', '/CN=sin cuit')).replace(/-.*-/g, '');
  expect((await cargar(sinMarcas)).cuerpo).toMatchObject({
    lista: true,
    certificado: { nombre: 'sin cuit' },
  });

  expect(dice(await dueno.post('/arca/pedido'))).toContain('Ya tenés un certificado cargado.');
  await dueno.post('/arca/pedido', { reemplazar: true });
  expect((await dueno.get('/arca/estado')).cuerpo).toMatchObject({
    lista: false,
    certificado: null,
    tienePedido: true,
  });
  // Replacing the request made a new key, so the certificate that was good a moment ago no longer
  // fits.
  expect(dice(await cargar(sinMarcas))).toContain('no corresponde a este pedido');
});

test('the key and the ticket outlive a restart, are nowhere in clear, and are missing on another PC', async () => {
  const { db, dueno, carpeta, cerrar, agencia, csr, cargar, certificar } = await conPedido();
  await cargar(await certificar(csr));
  // As an earlier version would have stored it.
  const enClaro = leerConfigArca(db);
  // The probe that follows has to leave this setting closed again, since the search below covers
  // the database.
  guardarAjuste(db, 'arca', enClaro);
  expect((await dueno.post('/arca/probar')).cuerpo.bien).toBe(true);
  const registros = readdirSync(join(carpeta, 'registros')).map((a) =>
    readFileSync(join(carpeta, 'registros', a)),
  );
  const aLaVista = [foto(db), JSON.stringify((await dueno.get('/arca/estado')).cuerpo), ...registros].join();
  for (const secreto of ['PRIVATE KEY', ...agencia.homologacion.tickets])
    expect(aLaVista).not.toContain(secreto);

  // Two servers must not share the folder, so the one running is closed before the next opens.
  // Each new server needs a fresh sign-in.
  let cerrarUltimo = cerrar;
  const reiniciar = async () => {
    await cerrarUltimo();
    const servidor = await servidorDePrueba({ carpetaDatos: carpeta, urlsArca: agencia.urls });
    cerrarUltimo = servidor.cerrar;
    return servidor.entrar(dueno.id, '1234');
  };
  expect((await (await reiniciar()).post('/arca/probar')).cuerpo.bien).toBe(true);
  // One login in all, counting the probe before the restart: the second server used the stored
  // ticket.
  expect(agencia.cuantas('loginCms')).toBe(1);

  // A different secret beside the same data is what another PC would have: the stored key can no
  // longer be opened.
  writeFileSync(join(carpeta, 'secreto.key'), 'b'.repeat(64));
  agencia.homologacion.tickets.clear();
  const enOtraPc = await reiniciar();
  await enOtraPc.post('/productos', { nombre: 'Yerba', precioCentavos: 1000 });
  expect(
    (await enOtraPc.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], facturar: true })).estado,
  ).toBe(201);
  // The sale went through without a usable key, and its invoice waits instead of being lost.
  expect((await enOtraPc.post('/facturas/procesar')).cuerpo).toEqual({ autorizadas: 0, pendientes: 1 });
  expect((await enOtraPc.get('/arca/estado')).cuerpo).toMatchObject({
    puntoVenta: 3,
    lista: false,
    certificado: null,
    tienePedido: false,
  });
  // No reemplazar is needed, because the unreadable certificate counts as missing.
  const nuevo = (await enOtraPc.post('/arca/pedido')).cuerpo.csr;
  await enOtraPc.post('/arca/certificado', { contenido: await certificar(nuevo) });
  // Nobody asks for the queue to be processed: loading the certificate sets it going in the
  // background, hence the poll.
  await expect.poll(() => agencia.homologacion.libro.asientos.length).toBe(1);
});
