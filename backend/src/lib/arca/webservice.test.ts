/*
 * Exercises the agency client from the queue down to the HTTPS connection, mostly against a test
 * agency that records calls and can be told what to answer next. The usual path is to create an
 * invoice with `facturar`, let the queue run with `pasar`, and read the outcome from the voucher's
 * row or from the connection test's message. Vouchers are looked up by ids and numbers that follow
 * from the order of creation, so adding an invoice in the middle of a test shifts those after it.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { validateXML } from 'xmllint-wasm';
import {
  type Contestacion,
  errores,
  falla,
  type Operacion,
  resultado,
  SIN_LLEGAR,
} from '#pruebas/arca/agencia.ts';
import { comercioConectado } from '#pruebas/arca/comercio.ts';
import { EMPRESA } from '#pruebas/arca/datos.ts';
import { autoridad } from '#pruebas/arca/openssl.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { AUTOR } from '#pruebas/catalogo.ts';
import { dentroDe } from '#shared/formato.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { guardarComercio } from '../nucleo/comercio.ts';
import { campos } from '../nucleo/entrada.ts';
import { probarConexion, servicio } from './conexion.ts';
import { guardarConfigArca } from './configuracion.ts';
import { pedirNotaCredito } from './notas.ts';
import { etiqueta, etiquetas, soap } from './soap.ts';
import { obtenerFila } from './tabla.ts';
import { ErrorConexionArca, mensajeDeError, RechazoArca } from './tipos.ts';

test("every request is what the agency's schemas ask for", async () => {
  const { db, agencia, facturar, pasar, yerba, pan } = await comercioConectado();
  await probarConexion(db);
  facturar({ receptor: EMPRESA, items: [yerba, pan].map((varianteId) => ({ varianteId, cantidad: 1 })) });
  await pasar();
  // The note is asked for only after the first pass, once its invoice has gone out and has a
  // number to refer to.
  pedirNotaCredito(db, 1, AUTOR);
  await pasar();
  const nota = agencia.produccion.libro.buscar(3, 3);
  if (!nota) throw new Error('La nota no llegó');
  const arca = servicio(db);
  expect(await arca.consultar(3, 3, 1)).toMatchObject({
    totalCentavos: 231_500,
    cae: nota.cae,
    numeroAsociado: 1,
  });
  // Number 2 hasn't been requested yet, so the agency has nothing under it.
  expect(await arca.consultar(3, 3, 2)).toBeUndefined();
  const servicios = { desde: nota.fecha, hasta: nota.fecha, vencePago: nota.fecha };
  // Sent for the sake of its request: it adds one with service dates to the calls validated below.
  // It takes number 2 because the note already holds 1.
  await arca.solicitarCae({ ...nota, numero: 2, concepto: 2, servicio: servicios });
  // Each product has its own rate: 21,000 on 100,000 is 21 %, and 10,500 on 100,000 is 10.5 %.
  // Together they make the total of 231,500 expected above.
  expect(nota.iva).toEqual([
    { id: 5, baseCentavos: 100_000, importeCentavos: 21_000 },
    { id: 4, baseCentavos: 100_000, importeCentavos: 10_500 },
  ]);

  for (const archivo of ['wsaa', 'wsfev1']) {
    const wsdl = readFileSync(new URL(`../../../pruebas/arca/${archivo}.wsdl`, import.meta.url), 'utf8');
    const prefijos = / xmlns:\w+="[^"]+"/g;
    // The schema sits inside the WSDL and uses prefixes declared on the outer element. Cut out
    // alone it would not resolve them, so the declarations are copied into its opening tag, at its
    // first space.
    const declarados = (/<wsdl:definitions[^>]+>/.exec(wsdl)?.[0].match(prefijos) ?? []).join('');
    const schema = (/<(s:)?schema .*?<\/(s:)?schema>/s.exec(wsdl)?.[0] ?? '').replace(' ', `${declarados} `);
    // The login belongs to `wsaa` and all other operations to `wsfev1`, so each call is checked
    // against one schema only. What is validated is the content of the SOAP body, since the
    // envelope is not part of these schemas.
    const xml = agencia.llamadas
      .filter(({ operacion }) => (operacion === 'loginCms') === (archivo === 'wsaa'))
      .map((llamada, i) => ({ fileName: `${i}.xml`, contents: etiqueta(llamada.xml, 'Body') ?? '' }));
    expect((await validateXML({ xml, schema })).errors).toEqual([]);
  }
});

test('each answer is a passing failure or a refusal, with words for a person', async () => {
  const { db, agencia, facturar, pasar } = await comercioConectado();
  const ABIERTO = 'ARCA todavía tiene abierto un acceso anterior. Se reintenta en unos minutos.';
  const HORA = 'Esta PC tiene mal la fecha o la hora. Ponela en hora, y la factura sale sola.';
  const VENCIDO = expect.stringContaining('El certificado de ARCA venció. Cargá uno nuevo');
  const PROBLEMA = 'ARCA respondió con un problema: ';
  const CERTIFICADO = 'ARCA dice: ARCA no aceptó el certificado: ';
  const MAL = 'ARCA no respondió bien (código 200).';
  const sinLugar = '<FeDetResp><FECAEDetResponse><Resultado>R</Resultado></FECAEDetResponse></FeDetResp>';
  // The row order matters: a successful login leaves a ticket that later passes reuse, so the
  // `loginCms` failures must come before the rows that let a login succeed. The code outweighs the
  // words: `wsaa.internalError` stays pending though its text mentions a token, while a `Server`
  // fault with "Token mal formado" is a refusal. The last answer has 600,000 characters, over the
  // client's limit of 262,144 bytes, so it ends as a failed connection.
  const casos: [Operacion, Contestacion, estado: string, error: unknown][] = [
    [
      'loginCms',
      falla('wsaa.internalError', 'No se pudo firmar el token'),
      'pendiente',
      `${PROBLEMA}No se pudo firmar el token`,
    ],
    [
      'loginCms',
      falla('wsn.unavailable', 'Sin autorizaci&#xF3;n &#38;lt;', 400),
      'pendiente',
      `${PROBLEMA}Sin autorización &lt;`,
    ],
    ['loginCms', falla('coe.alreadyAuthenticated', 'Ya hay uno'), 'pendiente', ABIERTO],
    ['loginCms', falla('Server', 'El CEE ya posee un TA con ese cert', 200), 'pendiente', ABIERTO],
    ['loginCms', falla('cms.cert.expired', 'Expirado'), 'pendiente', VENCIDO],
    ['loginCms', falla('xml.generationTime.invalid', 'generationTime posee…'), 'pendiente', HORA],
    ['loginCms', falla('cms.cert.untrusted', 'De otro'), 'rechazado', `${CERTIFICADO}De otro`],
    ['loginCms', falla('coe.notAuthorized', 'Sin acceso'), 'rechazado', `${CERTIFICADO}Sin acceso`],
    ['loginCms', { estado: 200, xml: '<loginCmsReturn/>' }, 'pendiente', 'ARCA no devolvió el acceso.'],
    ['FECompUltimoAutorizado', { estado: 503, xml: '' }, 'pendiente', 'ARCA no respondió bien (código 503).'],
    ['FECompUltimoAutorizado', resultado('FECompUltimoAutorizado', '<CbteNro>x</CbteNro>'), 'pendiente', MAL],
    [
      'FECompUltimoAutorizado',
      resultado('FECompUltimoAutorizado', errores(500, 'Interno')),
      'pendiente',
      `${PROBLEMA}Interno`,
    ],
    [
      'FECompUltimoAutorizado',
      resultado('FECompUltimoAutorizado', errores(601, 'Otro CUIT')),
      'rechazado',
      'ARCA dice: Otro CUIT',
    ],
    ['FECAESolicitar', falla('Server', 'Token mal formado'), 'rechazado', 'ARCA dice: Token mal formado'],
    [
      'FECAESolicitar',
      resultado('FECAESolicitar', sinLugar),
      'rechazado',
      'ARCA dice: ARCA rechazó el comprobante sin explicar el motivo.',
    ],
    [
      'FECAESolicitar',
      resultado('FECAESolicitar', sinLugar + errores(502, 'Activa')),
      'pendiente',
      `${PROBLEMA}Activa`,
    ],
    ['FECAESolicitar', { estado: 200, xml: '<FECAESolicitarResult><FeCabResp>' }, 'pendiente', MAL],
    ['FECAESolicitar', { estado: 200, xml: '<a '.repeat(200_000) }, 'pendiente', 'No hay conexión con ARCA.'],
  ];
  facturar();
  for (const [operacion, respuesta, estado, error] of casos) {
    // The same invoice serves all the cases. Its state and reserved number are reset so that
    // nothing left by the previous answer decides this one.
    db.exec(`UPDATE comprobantes SET estado = 'pendiente', numero_intentado = NULL`);
    agencia.laProxima(operacion, () => respuesta);
    await pasar();
    expect(obtenerFila(db, 1)).toMatchObject({ estado, error });
  }
});

test('the ticket is kept, sealed, for one environment and CUIT and until ten minutes before its end', async () => {
  const { db, agencia } = await comercioConectado();
  const { tickets } = agencia.produccion;
  // Tells whether a connection test had to log in, by counting the logins before and after it.
  const ingresa = async () => {
    const antes = agencia.cuantas('loginCms');
    await probarConexion(db);
    return agencia.cuantas('loginCms') > antes;
  };
  // The elements are evaluated in order: the first call logs in and the second uses the ticket
  // that it left.
  expect([await ingresa(), await ingresa()]).toEqual([true, false]);
  const [token = ''] = tickets;
  expect(JSON.stringify(leerAjuste(db, 'arca_acceso'))).not.toContain(token);

  // Keeps the other fields of the stored access and replaces the token, its signature and its end.
  // The token goes in unsealed, and the rows that expect no login show that it is accepted like
  // that.
  const enClaro = (minutos: number) => ({
    ...campos(leerAjuste(db, 'arca_acceso')),
    token,
    sign: `firma+${token}`,
    vence: new Date(Date.now() + minutos * 60_000).toISOString(),
  });
  // With 11 minutes left the ticket is still used; with 9 it is replaced. A token that can't be
  // unsealed here, or one from another environment, also brings a new login. The last row puts a
  // good ticket back, so that the login after the loop can only come from the change of CUIT.
  const cambios = [
    [enClaro(11), false],
    [enClaro(9), true],
    [{ ...enClaro(60), token: 'sellado:de otra PC' }, true],
    [{ ...enClaro(60), ambiente: 'homologacion' }, true],
    [enClaro(60), false],
  ] as const;
  for (const [acceso, otroIngreso] of cambios) {
    guardarAjuste(db, 'arca_acceso', acceso);
    expect(await ingresa(), JSON.stringify(acceso)).toBe(otroIngreso);
  }
  guardarComercio(db, { cuit: EMPRESA.docNro }, AUTOR);
  expect(await ingresa()).toBe(true);
});

test('a ticket that the agency ended before its time is replaced, and its refusal stands if it gives no other', async () => {
  const { db, agencia, facturar, pasar } = await comercioConectado();
  const { tickets } = agencia.produccion;
  facturar();
  await pasar();
  // The agency forgets its tickets while the shop still keeps its own. The refused request has to
  // log in again and go out within the same pass.
  tickets.clear();
  facturar();
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });

  tickets.clear();
  // Now a ticket of somebody else is open, so the new login gives none. The voucher then shows the
  // refusal of its own request and not the failure of the login.
  tickets.add('de otro programa');
  facturar();
  await pasar();
  expect(obtenerFila(db, 3)).toMatchObject({
    estado: 'rechazado',
    error: 'ARCA dice: ValidacionDeToken: No validaron las firmas',
  });
});

test('the connection test tells how it went', async () => {
  const { db, agencia, facturar, pasar } = await comercioConectado();
  const probar = async () => (await probarConexion(db)).mensaje;
  // Two answers are queued for the status call, one for each of the next two probes. The third
  // probe gets the agency's normal answer, so these expectations can't be reordered.
  agencia.laProxima('FEDummy', SIN_LLEGAR, () =>
    resultado('FEDummy', '<AppServer>OK</AppServer><DbServer>NO</DbServer>'),
  );
  expect(await probar()).toBe('No hay conexión con ARCA.');
  expect(await probar()).toBe('Los servidores de ARCA no están funcionando en este momento.');
  expect(await probar()).toBe(
    'Conectado. Todavía no hay ninguna Factura B en el punto de venta 3: la primera va a ser la N.º 1.',
  );
  facturar();
  await pasar();
  expect(await probar()).toBe('Conectado. La última Factura B del punto de venta 3 es la N.º 1.');
  // The certificate in use is not accepted in the other environment, so the probe ends in a
  // refusal.
  guardarConfigArca(db, { ambiente: 'homologacion' });
  expect(await probar()).toBe(
    'ARCA dice: ARCA no aceptó el certificado: Certificado no emitido por AC de confianza',
  );
  guardarConfigArca(db, { puntoVenta: null });
  expect(await probar()).toBe('Falta completar: el punto de venta.');
});

test('with an expired certificate invoices wait, and leave with the new one', async () => {
  const { db, facturar, pasar } = await comercioConectado();
  // Yesterday counts as expired, whereas today, further down, does not: a certificate is good
  // through its last day.
  guardarConfigArca(db, { certificadoVence: dentroDe(-1) });
  facturar();
  expect(await pasar()).toEqual({ autorizadas: 0, pendientes: 1 });
  expect((await probarConexion(db)).mensaje).toBe(
    'Falta completar: un certificado de ARCA que no esté vencido.',
  );
  guardarConfigArca(db, { certificadoVence: dentroDe(0) });
  // No new invoice was made: the one that was waiting goes out by itself.
  expect(await pasar()).toEqual({ autorizadas: 1, pendientes: 0 });
});

test('only error 602 alone says that a voucher is not there', async () => {
  const { db, agencia } = await comercioConectado();
  // Puts a second error beside the 602. Answering `undefined` here would claim that the voucher
  // doesn't exist when the agency has also complained of something else.
  const dos = errores(602, 'No existe').replace('</Errors>', '<Err><Code>601</Code></Err></Errors>');
  agencia.laProxima('FECompConsultar', () => resultado('FECompConsultar', dos));
  await expect(servicio(db).consultar(3, 6, 1)).rejects.toThrow(RechazoArca);
});

test('an agency that keeps silent is given up on', async () => {
  const { agencia } = await comercioConectado();
  const plazo = new AbortController();
  // Replaces the time limit with a signal that the test controls, so it doesn't wait the real 25
  // seconds. The last expectation checks the length that was asked for.
  const espera = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(plazo.signal);
  // The answer never comes. The arrival of the request is what triggers the abort, so the client
  // is cut off while it waits.
  agencia.siempre = () => new Promise(() => plazo.abort());
  await expect(soap(agencia.urls.produccion.wsaa, '', '')).rejects.toThrow(ErrorConexionArca);
  expect(espera).toHaveBeenCalledWith(25_000);
});

test('nothing is said to a server whose certificate no trusted root signed', async () => {
  const { clave, certificado } = await autoridad(carpetaDePrueba(), 'localhost');
  // Records whether any request gets as far as the HTTP handler.
  const atender = vi.fn((_, res) => res.end());
  const impostor = createServer({ key: readFileSync(clave), cert: readFileSync(certificado) }, atender);
  await once(impostor.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void impostor.close());
  // Port 0 let the system choose a free port, read back here. The error is caught as a value
  // because its cause has to be examined too.
  const fallo = await soap(`https://127.0.0.1:${(impostor.address() as AddressInfo).port}`, '', '').catch(
    (error) => error,
  );
  expect([mensajeDeError(fallo), fallo.cause.code]).toEqual([
    'No hay conexión con ARCA.',
    'DEPTH_ZERO_SELF_SIGNED_CERT',
  ]);
  // The client gives up during the TLS handshake, before sending the request, so the envelope
  // never leaves.
  expect(atender).not.toHaveBeenCalled();
});

test('elements are read by their own name, whatever their prefix and attributes', () => {
  // `CAEFchVto` only begins with the name, and the two self-closing elements have no content, so
  // all three are passed over. The `2` counts although its closing tag has another prefix. The `3`
  // is never closed, which ends the search.
  const xml = '<CAEFchVto>0</CAEFchVto><CAE /><a-1:CAE tipo="x">1</a-1:CAE><CAE a="b"/><CAE>2</b:CAE><CAE>3';
  expect(etiquetas(xml, 'CAE')).toEqual(['1', '2']);
});
