/*
 * Runs a shop's Mercado Pago charges through its HTTP routes and library functions, against a
 * simulated service whose answers can be replaced, delayed or cut. The first group covers linking
 * the account and what each till keeps for itself, the second the life of a charge from opening to
 * paying a sale, the third giving the money back after an annulment. Most tests start from
 * `conMercadoPago`, then compare the database, the audit trail or the list of calls the service
 * received. The recurring question is what the shop may believe when an answer is late, unreadable
 * or about something else.
 */
import { describe, expect, onTestFinished, test } from 'vitest';
import { cajaDePrueba } from '#pruebas/cajaConectada.ts';
import { producto, unica } from '#pruebas/catalogo.ts';
import { conectarMp, DIRECCION as direccion } from '#pruebas/mercadoPago.ts';
import { cambiarReloj } from '#pruebas/reloj.ts';
import { type Contestacion, direccionMuerta, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, type Respuesta, servidorDePrueba } from '#pruebas/servidor.ts';
import { PORTAL, retener } from '#pruebas/suplente.ts';
import { MP_SIN_CUENTA } from '#shared/mercadoPago.ts';
import type { Base } from '../db/conexion.ts';
import { columna, ejecutar, filas, nombre, sql } from '../db/sql.ts';
import { enviarSobre, sobreSellado } from '../lib/copias/nube/sobre.ts';
import { revisarCobrosAbiertos } from '../lib/enLinea/mercadoPago/abiertos.ts';
import { configCobroMp, leerMp } from '../lib/enLinea/mercadoPago/ajuste.ts';
import { cobrarMp, cobrosSueltosMp, consultarCobroMp } from '../lib/enLinea/mercadoPago/cobros.ts';
import { cartelMp, elegirPointMp, guardarModoMp } from '../lib/enLinea/mercadoPago/cuenta.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';
import { conPuesto } from '../lib/nucleo/peticion.ts';
import { registrarServicio } from '../lib/nucleo/servicioEnLinea.ts';

/**
 * The two ways of failing: this sentence is for an answer that came but can't be used, the next
 * for a call that got no whole answer.
 */
const ILEGIBLE = '502 No se pudo hacer con Mercado Pago.';
const SIN_CONEXION = '503 No hay conexión con Mercado Pago.';

const dice = ({ estado, cuerpo }: Respuesta) => `${estado} ${cuerpo.error?.mensaje ?? ''}`.trim();

/**
 * The Mercado Pago setting and the whole of three tables. Taken before and after, two equal copies
 * show that a refused operation wrote nothing there.
 */
const guardado = (db: Base) => [
  leerMp(db),
  ...['mp_cobros', 'ventas', 'auditoria'].map((tabla) => filas(db, sql`SELECT * FROM ${nombre(tabla)}`)),
];

/** A kiosk with its account linked and a Point, in front of the real service, whose answers a test may replace. */
async function conMercadoPago() {
  const servicio = await servicioEnLineaIntervenido({ simular: true });
  const comercio = await comercioDePrueba('kiosco', {
    urlServicio: servicio.url,
    sinServicioAutomatico: true,
  });
  const { db, dueno } = comercio;
  // The new business's envelope is a call too, and goes whenever it is sealed.
  await sobreSellado(db);
  await enviarSobre(db);
  const pagar = await conectarMp(db);
  // The price equals the default amount of `cobrar`, 500,000 cents or $ 5.000, so one default
  // charge pays exactly one unit.
  const varianteId = unica(producto(db, 'Yerba', { precioCentavos: 500_000, stockInicial: 50 }));

  const cobrar = async (importeCentavos = 500_000, tipo = 'qr'): Promise<number> =>
    (await dueno.post('/mercadopago/cobros', { tipo, importeCentavos })).cuerpo.id;
  const seguir = (id: number) => dueno.get(`/mercadopago/cobros/${id}`);
  const vender = (...pagos: object[]) =>
    dueno.post('/ventas', { items: [{ varianteId, cantidad: 1 }], pagos });

  // Opens a charge, pays it at the service and then asks for its state, since the local row only
  // turns paid when `seguir` brings the answer back. Returns the payment as a sale expects it,
  // with `debito` for a Point charge.
  async function pagado(importeCentavos = 500_000, tipo = 'qr') {
    const cobroId = await cobrar(importeCentavos, tipo);
    await pagar(cobroId);
    await seguir(cobroId);
    return { medio: tipo === 'qr' ? 'qr' : 'debito', importeCentavos, mercadoPago: { cobroId } };
  }

  // Sells, annuls, and gives back what the refund tests need: the two competing moves, `devolver`
  // and `deshacer`, and the marks of the sale's payments in the order of their rows.
  async function anulada(...pagos: object[]) {
    const { id } = (await vender(...pagos)).cuerpo;
    const { cambio } = await dueno.post(`/ventas/${id}/anular`);
    return {
      id,
      devolver: () => dueno.post(`/mercadopago/ventas/${id}/devolver`),
      deshacer: async () => dice(await dueno.deshacer(cambio)),
      marcas: () => columna(db, sql`SELECT mp_marca FROM venta_pagos WHERE venta_id = ${id} ORDER BY id`),
      cambio,
    };
  }

  return {
    ...comercio,
    ...{ servicio, cobrar, seguir, pagar, vender, pagado, anulada },
    retener: () => retener(servicio),
    // Called without an argument it restores the normal answers, because an `undefined` from
    // `intervenir` lets the request through.
    contestar(contestacion?: Contestacion) {
      servicio.intervenir = () => contestacion;
    },
    devoluciones: () =>
      columna(db, sql`SELECT descripcion FROM auditoria WHERE descripcion LIKE 'Devolvió%'`),
  };
}

describe('the account', () => {
  test('is linked, corrected and unlinked, and the till hears of it', async () => {
    const { db, dueno, servicio } = await conMercadoPago();
    expect((await dueno.put('/mercadopago/direccion', { direccion })).cuerpo).toEqual({
      modo: 'pantalla',
      point: { id: 'SIMULADO-1', nombre: 'Point simulado 1' },
      tarjetasConPoint: true,
      habilitado: true,
      conectado: true,
      cuenta: 'Cuenta simulada',
      prueba: true,
      ultimoIntento: null,
      problemaLocal: null,
      sinConexion: false,
    });
    const conectada = {
      conectado: true,
      modo: 'pantalla',
      point: true,
      tarjetasConPoint: true,
      prueba: true,
    };
    expect(configCobroMp(db)).toEqual(conectada);

    const antes = servicio.llamadas.length;
    // Each address has one bad field, down to a province without its accent. They are turned down
    // before any call goes out, as the unchanged count below shows.
    for (const [cambio, frase] of [
      [{ calle: ' ' }, 'Escribí la calle del local.'],
      [{ numero: {} }, 'Escribí el número (si no tiene, poné S/N).'],
      [{ localidad: null }, 'Escribí la localidad.'],
      [{ provincia: 'Cordoba' }, 'Elegí la provincia.'],
    ] as const) {
      const datos = { direccion: { ...direccion, ...cambio } };
      expect(dice(await dueno.post('/mercadopago/conectar', datos))).toBe(`400 ${frase}`);
    }
    expect(dice(await dueno.put('/mercadopago/modo', { modo: 'x' }))).toBe('400 Elegí cómo paga el cliente.');
    expect(servicio.llamadas).toHaveLength(antes);

    await dueno.post('/mercadopago/desconectar');
    // Unlinking clears what hangs from the account, the Point and the cards on it, while `modo`
    // and `prueba` stay as they were.
    expect(configCobroMp(db)).toEqual({
      ...conectada,
      conectado: false,
      point: false,
      tarjetasConPoint: false,
    });
    expect((await dueno.get('/actividad')).cuerpo[0]).toMatchObject({
      descripcion: 'Desconectó la cuenta de Mercado Pago',
      sePuedeDeshacer: false,
    });
  });

  test('every failure has its sentence, and changes nothing', async () => {
    const { db, dueno, contestar } = await conMercadoPago();
    const antes = guardado(db);
    // Each case holds the service's answer, the sentence expected and how its hint starts; without
    // a third item, no hint may come at all. A 422 with an explanation becomes a 400 that repeats
    // it, while a bare 422 says nothing usable and ends as a 502.
    const casos: [Contestacion, string, string?][] = [
      [{ estado: 503 }, '503 La conexión con Mercado Pago todavía no está habilitada.', 'Escribinos'],
      [
        { estado: 409, cuerpo: { error: MP_SIN_CUENTA } },
        '409 Falta conectar la cuenta de Mercado Pago.',
        'Se conecta',
      ],
      [{ estado: 409, cuerpo: { error: 'Está ocupado.' } }, '409 Está ocupado.', 'Se conecta'],
      [{ estado: 409 }, '409 Mercado Pago no lo aceptó.', 'Se conecta'],
      [{ estado: 400, cuerpo: { error: 'No.' } }, '400 No.'],
      [{ estado: 422, cuerpo: { error: 'Falta el local.' } }, '400 Falta el local.', 'Se corrige'],
      [{ estado: 422 }, ILEGIBLE, 'Probá'],
      [{ estado: 502, cuerpo: { error: 'x' } }, '502 Mercado Pago no respondió bien.', 'Probá'],
      [{ estado: 401 }, ILEGIBLE, 'Probá'],
      [PORTAL, ILEGIBLE, 'Probá'],
      ['corte', SIN_CONEXION, 'Cobrá con otro medio'],
      ['a medias', SIN_CONEXION, 'Cobrá con otro medio'],
    ];
    for (const [contestacion, frase, pista] of casos) {
      contestar(contestacion);
      const respuesta = await dueno.post('/mercadopago/desconectar');
      expect(dice(respuesta)).toBe(frase);
      // With no `pista` the slice has no end and keeps the whole hint, so an unexpected one fails
      // the comparison.
      expect(respuesta.cuerpo.error.comoSeguir?.slice(0, pista?.length) ?? undefined).toBe(pista);
      expect((await dueno.get('/mercadopago')).cuerpo).toMatchObject({ conectado: true, sinConexion: true });
    }

    contestar({ cuerpo: {} });
    expect((await dueno.get('/mercadopago')).cuerpo).toMatchObject({ conectado: true, sinConexion: true });
    for (const respuesta of [
      await dueno.post('/mercadopago/conectar', { direccion }),
      await dueno.get('/mercadopago/terminales'),
      await dueno.put('/mercadopago/point', { id: 'SIMULADO-2' }),
      await dueno.post('/mercadopago/cobros', { importeCentavos: 5000 }),
    ]) {
      expect(dice(respuesta)).toBe(ILEGIBLE);
    }
    expect(dice(await dueno.get('/mercadopago/cartel'))).toBe(
      '400 Mercado Pago no mandó el QR de esta caja.',
    );
    expect(guardado(db)).toEqual(antes);

    contestar({ cuerpo: Buffer.alloc(0) });
    expect(dice(await dueno.post('/mercadopago/desconectar'))).toBe('200');
  });

  test('needs the service, the feature and the rights', async () => {
    const { db, dueno, empleado } = await comercioDePrueba();
    expect((await dueno.get('/mercadopago')).cuerpo).toMatchObject({ habilitado: false, sinConexion: true });
    expect(dice(await dueno.get('/mercadopago/terminales'))).toBe(
      '400 Esta PC no está conectada al servicio de Torvelo.',
    );
    const cajero = await empleado({ ventas: 'ver' });
    // This cashier may only see sales: the routes of the account and the refund answer 403, but
    // those of charges let them in, so the unknown charges `x` and 9 give 404. The answers are
    // compared by position, which `Promise.all` keeps.
    const intentos = [
      cajero.get('/mercadopago'),
      cajero.put('/mercadopago/modo'),
      cajero.get('/mercadopago/cartel'),
      cajero.post('/mercadopago/ventas/1/devolver'),
      cajero.get('/mercadopago/cobros-sueltos'),
      cajero.get('/mercadopago/cobros/x?ahora=1&ahora=1'),
      cajero.post('/mercadopago/cobros/9/cancelar'),
      dueno.post('/mercadopago/ventas/x/devolver'),
    ];
    expect((await Promise.all(intentos)).map(({ estado }) => estado)).toEqual([
      403, 403, 403, 403, 200, 404, 404, 404,
    ]);
    guardarAjuste(db, 'funciones_apagadas', ['mercado_pago']);
    expect((await dueno.get('/mercadopago')).estado).toBe(404);
    expect((await dueno.get('/ventas/config')).cuerpo.mercadoPago).toBeNull();
  });

  test('the till never waits for the state, which is asked for every ten minutes', async () => {
    const { db, dueno, servicio, retener } = await conMercadoPago();
    guardarAjuste(db, 'mercado_pago', {});
    const conectado = async () => (await dueno.get('/ventas/config')).cuerpo.mercadoPago.conectado;
    const antes = servicio.llamadas.length;
    // Holds back the next answer: the till's settings must come at once, with `conectado` false,
    // while the call is still open.
    const estado = retener();
    expect(await conectado()).toBe(false);
    await estado.llego;
    estado.soltar();
    await expect.poll(conectado).toBe(true);
    // However many times the polling asked, one call went out. The second needs the clock moved
    // 600,000 ms, ten minutes, and one more request to set it off.
    expect(servicio.llamadas).toHaveLength(antes + 1);
    onTestFinished(cambiarReloj((real) => real + 600_000));
    await conectado();
    await expect.poll(() => servicio.llamadas).toHaveLength(antes + 2);
  });

  test('a connected register charges on its own Point, and its sale takes the charge', async () => {
    const comercio = await conMercadoPago();
    const { dueno: enLaCaja, puestoId } = await cajaDePrueba(comercio);
    await enLaCaja.put('/mercadopago/point', { id: 'SIMULADO-2' });
    const importeCentavos = 500_000;
    const { id: cobroId } = (await enLaCaja.post('/mercadopago/cobros', { tipo: 'point', importeCentavos }))
      .cuerpo;
    expect(comercio.servicio.llamadas.at(-1)?.cuerpo).toMatchObject({
      caja: puestoId,
      terminal: 'SIMULADO-2',
    });
    await comercio.pagar(cobroId);
    await enLaCaja.get(`/mercadopago/cobros/${cobroId}`);

    const pagos = [{ medio: 'debito', importeCentavos, mercadoPago: { cobroId } }];
    await enLaCaja.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], pagos });
    expect(columna(comercio.db, sql`SELECT mp_cobro_id FROM venta_pagos`)).toEqual([cobroId]);
    expect((await comercio.dueno.get('/mercadopago')).cuerpo.point.id).toBe('SIMULADO-1');
  });

  test('a charge that paid a sale without connection stays untied, and pays no other unnoticed', async () => {
    const comercio = await conMercadoPago();
    const { db } = comercio;
    const { dueno: enLaCaja, linea, revisar } = await cajaDePrueba(comercio);
    const importeCentavos = 500_000;
    const { id: cobroId } = (await enLaCaja.post('/mercadopago/cobros', { importeCentavos })).cuerpo;
    await comercio.pagar(cobroId);
    await enLaCaja.get(`/mercadopago/cobros/${cobroId}`);
    const pagos = [{ medio: 'qr', importeCentavos, mercadoPago: { cobroId } }];
    const vender = () => enLaCaja.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }], pagos });
    const venderSinConexion = async () => {
      await linea.cortar();
      await vender();
      await linea.reponer();
      await revisar();
      return columna(db, sql`SELECT importe_centavos FROM diferencias_sin_conexion`);
    };

    // The first offline sale fits its charge, so there is no difference and the charge isn't
    // offered. Used again with a connection it is refused; used again without one, the sale stands
    // and its whole 500,000 cents are recorded as a difference.
    expect(await venderSinConexion()).toEqual([]);
    expect((await enLaCaja.get('/mercadopago/cobros-sueltos')).cuerpo).toEqual([]);
    expect(dice(await vender())).toBe('400 Ese pago de Mercado Pago ya se usó en otra venta.');
    expect(await venderSinConexion()).toEqual([importeCentavos]);
    // The two sales made offline keep no tie to the charge, and the refused one left no row.
    expect(columna(db, sql`SELECT mp_cobro_id FROM venta_pagos`)).toEqual([null, null]);
  });

  test('each till has its own Point, cards, sign and loose charges', async () => {
    const { db, dueno, servicio, pagado, pagar, contestar } = await conMercadoPago();
    ejecutar(db, sql`INSERT INTO puestos (id, nombre, clave, creado) VALUES (2, 'Fondo & más', '', '')`);
    const ultima = () => servicio.llamadas.at(-1);
    const principal = await pagado();
    await conPuesto(2, async () => {
      await expect(cobrarMp(db, dueno.id, { tipo: 'point', importeCentavos: 100 })).rejects.toThrow(
        'Esta caja no tiene un Point elegido.',
      );
      await elegirPointMp(db, { id: ' SIMULADO-2 ' });
      guardarModoMp(db, { modo: 'ambos', tarjetasConPoint: false });
      expect(configCobroMp(db)).toMatchObject({ point: true, tarjetasConPoint: false });
      const { id } = await cobrarMp(db, dueno.id, { tipo: 'point', importeCentavos: 100 });
      expect(ultima()?.cuerpo).toEqual({
        tipo: 'point',
        importeCentavos: 100,
        caja: 2,
        cajaNombre: 'Fondo & más',
        modo: 'ambos',
        terminal: 'SIMULADO-2',
      });
      await pagar(id);
      await consultarCobroMp(db, id, true);
      expect(ultima()?.camino).toBe(`/api/v1/mp/cobros/${id}?ahora=1`);
      // Till 2 is offered its own charge alone; the one in `principal` belongs to the main till
      // and shows up only after leaving `conPuesto`.
      expect(cobrosSueltosMp(db)).toMatchObject([{ id }]);
      await cartelMp(db);
      expect(ultima()?.camino).toBe('/api/v1/mp/cajas/2/cartel?nombre=Fondo%20%26%20m%C3%A1s');
      // No id means no Point: the entry of till 2 disappears, and `points` ends up with key 0, the
      // main till, alone.
      await elegirPointMp(db, {});
    });
    // Till 3 has no row in `puestos`, so its name is made from the number plus one: 3 gives `Caja
    // 4`.
    expect((await conPuesto(3, () => cartelMp(db))).caja).toBe('Caja 4');
    const { points, tarjetas } = leerMp(db);
    expect([Object.keys(points), tarjetas]).toEqual([['0'], { 0: true, 2: false }]);
    contestar({ estado: 409 });
    await dueno.put('/mercadopago/point', { id: 'a/b?\ud800' });
    expect(ultima()?.camino).toBe('/api/v1/mp/terminales/a%2Fb%3F%EF%BF%BD/preparar');

    expect(cobrosSueltosMp(db)).toMatchObject([{ id: principal.mercadoPago.cobroId }]);
    // The clock goes one second past three hours, and by then the loose charge is no longer
    // offered.
    onTestFinished(cambiarReloj((real) => real + 3 * 3_600_000 + 1000));
    expect(cobrosSueltosMp(db)).toEqual([]);
  });
});

describe('a charge', () => {
  test('has its limits', async () => {
    const { dueno, servicio } = await conMercadoPago();
    const antes = servicio.llamadas.length;
    // The floor is 100 cents on the Point and 1,500 by QR, and an unknown kind counts as QR. The
    // amount is rounded before the check: 1,499 is refused, while 1,499.5 becomes 1,500 and
    // passes.
    for (const [tipo, importeCentavos, frase] of [
      ['point', 99, '400 Con Mercado Pago se cobra desde $ 1.'],
      ['qr', 'mucho', '400 Con Mercado Pago se cobra desde $ 1.'],
      ['otro', 1499, '400 Con QR de Mercado Pago se cobra desde $ 15,00.'],
      ['qr', 100_000_000_001, '400 Revisá el importe.'],
      ['point', 1499, '200'],
      ['otro', 1499.5, '200'],
    ]) {
      expect(dice(await dueno.post('/mercadopago/cobros', { tipo, importeCentavos }))).toBe(frase);
    }
    // Only the two accepted charges reached the service, and `otro` went out as `qr`.
    expect(servicio.llamadas.slice(antes).map(({ cuerpo }) => cuerpo.tipo)).toEqual(['point', 'qr']);
  });

  test('pays one payment, of its own amount and kind, and a refused sale leaves it free', async () => {
    const { db, dueno, cobrar, pagar, pagado, vender } = await conMercadoPago();
    // Paid at the service but not followed, so it is still pending in the database and can't pay a
    // sale yet.
    const sinSeguir = await cobrar();
    await pagar(sinSeguir);
    const [qr, point, mitad] = [await pagado(), await pagado(500_000, 'point'), await pagado(250_000)];
    const OTRO_MEDIO = 'El medio de pago no coincide con el cobro de Mercado Pago.';
    const OTRO_IMPORTE = 'El importe cobrado por Mercado Pago no coincide con el de la venta.';
    const YA_SE_USO = 'Ese pago de Mercado Pago ya se usó en otra venta.';
    const antes = guardado(db);
    // Amount, kind and single use are each broken in turn. `[mitad, mitad]` adds up to the price,
    // 250,000 twice, but spends one charge twice within the same sale.
    for (const [pagos, frase] of [
      [[{ ...qr, mercadoPago: 'sí' }], 'No se encontró el cobro de Mercado Pago.'],
      [[{ ...qr, mercadoPago: { cobroId: sinSeguir } }], 'Mercado Pago todavía no confirmó ese pago.'],
      [[{ ...mitad, importeCentavos: 500_000 }], OTRO_IMPORTE],
      [[mitad, mitad], YA_SE_USO],
      [[{ ...qr, medio: 'debito' }], OTRO_MEDIO],
      [[{ ...point, medio: 'qr' }], OTRO_MEDIO],
      [[{ ...point, medio: 'efectivo' }], OTRO_MEDIO],
      [[{ ...qr, medio: 'qr_otro', mercadoPago: { aMano: true } }], 'Ese pago no es de Mercado Pago.'],
    ] as const) {
      expect(dice(await vender(...pagos))).toBe(`400 ${frase}`);
    }
    expect(guardado(db)).toEqual(antes);

    const aMano = { medio: 'credito', importeCentavos: 250_000, mercadoPago: { aMano: true } };
    expect((await vender(mitad, aMano)).cuerpo.pagos).toMatchObject([
      { mercadoPago: 'pagado' },
      { mercadoPago: 'a_mano' },
    ]);
    expect(dice(await vender(mitad, aMano))).toBe(`400 ${YA_SE_USO}`);
    // Left over are `qr` and `point`, which the refused sales didn't use up. `sinSeguir` isn't
    // offered, being unconfirmed here.
    expect((await dueno.get('/mercadopago/cobros-sueltos')).cuerpo).toHaveLength(2);

    // With a 10% surcharge a sale of 500,000 needs a charge of 550,000. The payment still states
    // the amount before the surcharge, so the two figures differ and the sale is accepted.
    await dueno.put('/ventas/medios', [{ id: 'qr', recargo: 10 }]);
    expect(dice(await vender(qr))).toBe(`400 ${OTRO_IMPORTE}`);
    expect((await vender({ ...(await pagado(550_000)), importeCentavos: 500_000 })).estado).toBe(201);
  });

  // The number is how many calls one more `seguir` makes: a paid charge is still asked about, a
  // rejected or cancelled one is answered from the database.
  test.each([
    ['pagado', 1],
    ['rechazado', 0],
    ['cancelado', 0],
  ] as const)('stays %s when an older answer comes late', async (estado, llamadas) => {
    const { dueno, servicio, cobrar, seguir, pagar, retener } = await conMercadoPago();
    const id = await cobrar();
    // The state is asked for first and its answer held; meanwhile the charge reaches its end.
    // Cancelling reports that end, even when it is a payment, and the old answer released
    // afterwards can't turn it back to pending.
    const vieja = retener();
    const tardia = seguir(id);
    await vieja.llego;
    if (estado !== 'cancelado') await pagar(id, estado);
    expect((await dueno.post(`/mercadopago/cobros/${id}/cancelar`)).cuerpo.estado).toBe(estado);
    vieja.soltar();
    expect((await tardia).cuerpo).toMatchObject({ estado, qrData: null });

    const antes = servicio.llamadas.length;
    expect((await seguir(id)).cuerpo.estado).toBe(estado);
    expect(servicio.llamadas).toHaveLength(antes + llamadas);
  });

  test('that is paid during a power cut is offered afterwards, however long the cut', async () => {
    const { cobrar, pagar, cerrar, carpeta, servicio } = await conMercadoPago();
    const [pagado, abierto] = [await cobrar(), await cobrar()];
    await cerrar();
    await pagar(pagado);
    // Twelve hours is well past the three after which a loose charge is dropped. This one must
    // still show up, so the wait can't be counted from when the charge was opened.
    onTestFinished(cambiarReloj((real) => real + 12 * 3_600_000));
    const { db } = await servidorDePrueba({
      carpetaDatos: carpeta,
      urlServicio: servicio.url,
      sinServicioAutomatico: true,
    });
    // A review that can't reach the service settles nothing, and the charges stay open for the
    // next one.
    servicio.intervenir = () => 'corte';
    await revisarCobrosAbiertos(db);
    expect(cobrosSueltosMp(db)).toEqual([]);
    servicio.intervenir = () => undefined;
    await revisarCobrosAbiertos(db);
    expect(cobrosSueltosMp(db)).toMatchObject([{ id: pagado }]);
    const antes = servicio.llamadas.length;
    expect(columna(db, sql`SELECT estado FROM mp_cobros WHERE id = ${abierto}`)).toEqual(['cancelado']);
    await revisarCobrosAbiertos(db);
    expect(servicio.llamadas).toHaveLength(antes);
  });

  test("isn't paid by an answer about another one", async () => {
    const { db, cobrar, seguir, contestar } = await conMercadoPago();
    const id = await cobrar();
    // Another charge's id, no id, and no state: none of these may confirm the payment, and the row
    // stays pending.
    for (const cuerpo of [{ id: id + 1, estado: 'pagado' }, { estado: 'pagado' }, { id }]) {
      contestar({ cuerpo });
      expect(dice(await seguir(id))).toBe(ILEGIBLE);
    }
    expect(columna(db, sql`SELECT estado FROM mp_cobros`)).toEqual(['pendiente']);
  });
});

describe('a refund', () => {
  const EN_CAMINO = '400 No se puede deshacer: se le está devolviendo la plata por Mercado Pago.';
  const YA_DEVUELTA = '400 No se puede deshacer: la plata ya se le devolvió por Mercado Pago.';
  const NADA = '400 Esta venta no tiene plata para devolver por Mercado Pago.';

  test('is made once, of an annulled sale, and no late answer takes it back', async () => {
    const { db, dueno, servicio, pagado, vender, anulada, retener, devoluciones } = await conMercadoPago();
    const vigente = (await vender(await pagado())).cuerpo.id;
    expect(dice(await dueno.post(`/mercadopago/ventas/${vigente}/devolver`))).toBe(
      '400 Primero anulá la venta.',
    );

    const pago = await pagado(300_000);
    const { cobroId } = pago.mercadoPago;
    // Of the 500,000 only the 300,000 charged through the service can go back; the payment noted
    // by hand has no charge behind it.
    const venta = await anulada(pago, {
      medio: 'qr',
      importeCentavos: 200_000,
      mercadoPago: { aMano: true },
    });
    // The cancellation is asked for before the refund and answered after it, so its news is stale
    // on arrival and must not replace `devuelto`.
    const cancelacion = retener();
    const tardia = dueno.post(`/mercadopago/cobros/${cobroId}/cancelar`);
    await cancelacion.llego;
    const devolucion = retener();
    // Two requests at once share one refund: both get the same 300,000 and the service sees a
    // single call. Until it answers, undoing the annulment is refused, or the sale could be valid
    // again with its money returned.
    const dos = Promise.all([venta.devolver(), venta.devolver()]);
    await devolucion.llego;
    expect(await venta.deshacer()).toBe(EN_CAMINO);
    devolucion.soltar();
    expect((await dos).map(({ cuerpo }) => cuerpo)).toEqual(Array(2).fill({ devueltoCentavos: 300_000 }));
    cancelacion.soltar();
    expect((await tardia).cuerpo.estado).toBe('devuelto');

    expect(servicio.llamadas.filter(({ camino }) => camino.endsWith('/devolver'))).toHaveLength(1);
    expect(devoluciones()).toEqual(['Devolvió $ 3.000,00 por Mercado Pago de la venta N.º 2']);
    expect((await dueno.get('/actividad')).cuerpo[0].sePuedeDeshacer).toBe(false);
    expect(venta.marcas()).toEqual(['devuelto', 'a_mano']);
    expect(filas(db, sql`SELECT estado, devuelto_centavos FROM mp_cobros WHERE id = ${cobroId}`)).toEqual([
      { estado: 'devuelto', devuelto_centavos: 300_000 },
    ]);
    expect(dice(await venta.devolver())).toBe(NADA);
    expect(await venta.deshacer()).toBe(YA_DEVUELTA);
  });

  test('without a readable answer holds the annulment, until it is asked again', async () => {
    const { pagado, anulada, contestar } = await conMercadoPago();
    const sinMp = { estado: 502, cuerpo: { error: 'Mercado Pago no contestó' } };
    const dudosas: Contestacion[] = ['corte', PORTAL, { cuerpo: {} }, { ...PORTAL, estado: 504 }, sinMp];
    for (const contestacion of dudosas) {
      const venta = await anulada(await pagado());
      // The doubt outlasts a later 409, which turns down the new attempt without saying what
      // became of the first. The payment keeps its `pagado` mark, and the annulment can't be
      // undone while the refund is unconfirmed.
      for (const otra of [contestacion, { estado: 409 }]) {
        contestar(otra);
        expect((await venta.devolver()).estado).not.toBe(200);
        expect([venta.marcas(), await venta.deshacer()]).toEqual([['pagado'], EN_CAMINO]);
      }
      contestar();
      expect((await venta.devolver()).cuerpo).toEqual({ devueltoCentavos: 500_000 });
    }
  });

  test('that was on its way when the program stopped holds it too', async () => {
    const { pagado, anulada, retener, cerrar, carpeta, dueno } = await conMercadoPago();
    const venta = await anulada(await pagado());
    const devolucion = retener();
    venta.devolver().catch(() => {});
    await devolucion.llego;
    await cerrar();
    // The same data folder is opened again: the refund in progress must have been saved before its
    // answer came, as nothing held in memory survives the stop.
    const despues = await (await servidorDePrueba({ carpetaDatos: carpeta })).entrar(dueno.id, '1234');
    expect(dice(await despues.deshacer(venta.cambio))).toBe(EN_CAMINO);
  });

  test("that was refused, or never left, doesn't", async () => {
    const { db, config, pagado, anulada, contestar } = await conMercadoPago();
    const [negada, sinSalir] = [await anulada(await pagado()), await anulada(await pagado())];
    contestar({ estado: 422, cuerpo: { error: 'No hay saldo' } });
    expect(dice(await negada.devolver())).toBe('400 No hay saldo');
    // At a dead address the connection isn't even opened, so the refund surely didn't happen;
    // after a `corte` the request may already have arrived.
    registrarServicio(db, { ...config, urlServicio: await direccionMuerta() });
    expect(dice(await sinSalir.devolver())).toBe(SIN_CONEXION);
    expect([await negada.deshacer(), await sinSalir.deshacer()]).toEqual(['200', '200']);
  });

  test('that fails halfway tells of what did go back, and the next one returns the rest', async () => {
    const { servicio, pagado, anulada, contestar, devoluciones } = await conMercadoPago();
    const [primero, segundo] = [await pagado(100_000), await pagado(400_000, 'point')];
    const venta = await anulada(primero, segundo);
    // Cuts only the calls about the second charge, so the first refund is already done when the
    // failure comes.
    servicio.intervenir = ({ camino }) =>
      camino.includes(`/${segundo.mercadoPago.cobroId}/`) ? 'corte' : undefined;
    expect(dice(await venta.devolver())).toBe(SIN_CONEXION);
    expect(venta.marcas()).toEqual(['devuelto', 'pagado']);
    contestar();
    await venta.devolver();
    // Each entry states what went back in that attempt: 100,000 cents first, then the missing
    // 400,000, not the 500,000 of the sale.
    expect(devoluciones()).toEqual([
      'Devolvió $ 1.000,00 por Mercado Pago de la venta N.º 1',
      'Devolvió $ 4.000,00 por Mercado Pago de la venta N.º 1',
    ]);
  });
});
