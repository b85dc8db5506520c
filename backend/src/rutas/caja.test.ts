/*
 * Exercises till shifts from opening to counting, partly through HTTP requests and partly by
 * calling the library on the same database. Each test builds its own shop with `kiosco()`, so
 * shift ids start at 1 and can be written into the expectations. Sales go straight to the database
 * through `vender`, while the owner and the employees act through requests, so that permissions
 * and error texts are checked too. Amounts are in centavos, and order matters: a sale or charge
 * made with no shift open starts one, which then carries over what the previous count left in the
 * drawer.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { type Comercio, comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { vender as venderEn } from '#pruebas/ventas.ts';
import { ejecutar, sql } from '../db/sql.ts';
import { leerXlsx } from '../lib/archivos/planilla/index.ts';
import { abrirCaja, cerrarCaja, estadoCaja } from '../lib/caja/caja.ts';
import { registrarCobro } from '../lib/caja/cobros.ts';
import { exportarHistorialCajas } from '../lib/caja/historialCajas.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';
import { conPuesto } from '../lib/nucleo/peticion.ts';
import { anularVenta } from '../lib/ventas/anular.ts';

/** A kiosk that sells one thing, at $ 100. */
async function kiosco() {
  const comercio = await comercioDePrueba('kiosco');
  const { db } = comercio;
  const varianteId = unica(producto(db, 'Alfajor', { precioCentavos: 10_000, stockInicial: 100 }));
  // Called without payments, the sale counts as cash for the full price: `vender(1)` adds 10,000
  // to what the drawer should hold. Tests that only need money in the till rely on this and pass
  // just a quantity.
  const vender = (cantidad: number, ...pagos: { medio: string; importeCentavos: number }[]) =>
    venderEn(db, { items: [{ varianteId, cantidad }], pagos });
  return { ...comercio, vender };
}

/**
 * Reads the open shift as this person gets to see it, so the same shift can give different figures
 * for the owner and for a cashier. It is null when no shift is open.
 */
const actual = async (persona: Persona) => (await persona.get('/caja')).cuerpo.actual;

test('a mistyped opening is taken back while its shift is open', async () => {
  const { dueno, vender } = await kiosco();
  const abrir = (inicialCentavos: number) => dueno.post('/caja/abrir', { inicialCentavos });
  // Nothing was sold in this shift, so undoing its opening removes the shift altogether and
  // `actual` goes back to null.
  const sinVentas = await abrir(30_000_000);
  await dueno.deshacer(sinVentas.cambio);
  expect(await actual(dueno)).toBeNull();

  await abrir(3_000_000);
  await dueno.post('/caja/cerrar', { contadoCentavos: 3_000_000, dejadoCentavos: 3_000_000 });
  // This shift gets a sale before its opening is undone, so it has to survive. It falls back to
  // what a sale alone would have started: automatic, with the 3,000,000 left by the previous count
  // instead of the mistyped 30,000,000.
  const conVentas = await abrir(30_000_000);
  vender(1);
  await dueno.deshacer(conVentas.cambio);
  expect(await actual(dueno)).toMatchObject({ automatica: true, ventas: 1, inicialCentavos: 3_000_000 });

  // Opening again takes over the automatic shift and keeps its sale: 3,000,000 to start with plus
  // 10,000 in cash gives the expected 3,010,000.
  const corregida = await abrir(3_000_000);
  expect(corregida.cuerpo).toMatchObject({ automatica: false, efectivoEsperadoCentavos: 3_010_000 });
  // Once the shift is counted its opening is frozen, because the stored difference was worked out
  // from that starting amount.
  await dueno.post('/caja/cerrar', { contadoCentavos: 3_010_000 });
  expect((await dueno.deshacer(corregida.cambio)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: esa caja ya se cerró.',
  );
});

test('a movement whose answer got lost is written down once, and anew once it was undone', async () => {
  const { dueno } = await kiosco();
  // `idLocal` is the caller's own mark for one movement. Sending it again is how a client retries
  // when it never saw the answer.
  const retiro = { idLocal: 'x1', tipo: 'retiro', importeCentavos: 10_000, motivo: 'Pan' };
  const anotar = (datos: object = {}) => dueno.post('/caja/movimiento', { ...retiro, ...datos });
  const retirado = async () => (await actual(dueno)).retirosCentavos;
  const primero = await anotar();
  // The same mark with the same data gives back the first answer and stores nothing. With another
  // amount it is refused, naming what was stored, so that a changed figure isn't taken for a
  // retry. The total therefore stays at 10,000.
  expect((await anotar()).cuerpo).toEqual(primero.cuerpo);
  expect((await anotar({ importeCentavos: 20_000 })).cuerpo.error.mensaje).toBe(
    'Ya se había anotado, por $ 100,00 (Pan).',
  );
  expect(await retirado()).toBe(10_000);
  // Undoing frees the mark: the same `x1` can now be stored with 20,000, and the total is 20,000
  // rather than 30,000.
  await dueno.deshacer(primero.cambio);
  await anotar({ importeCentavos: 20_000 });
  expect(await retirado()).toBe(20_000);
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  // A retry that arrives after the count must not start a new shift for a movement that the closed
  // one already holds, hence the null.
  await anotar({ importeCentavos: 20_000 });
  expect(await actual(dueno)).toBeNull();
  // Without a mark two equal movements are two movements: 10,000 twice makes 20,000. The first of
  // them also starts the shift they belong to.
  await anotar({ idLocal: undefined });
  await anotar({ idLocal: undefined });
  expect(await retirado()).toBe(20_000);
});

test('a count closes the shift that it was made for, and only with what its screen showed', async () => {
  const { dueno, vender } = await kiosco();
  const cerrar = async (datos: object) => (await dueno.post('/caja/cerrar', datos)).cuerpo;
  vender(1);
  // The count names its shift and the expected amount that was on screen. The sale on the next
  // line raises that amount from 10,000 to 20,000, so this count is out of date before it is sent
  // and has to be refused.
  const conteo = { cajaId: 1, contadoCentavos: 10_000, esperadoCentavos: 10_000 };
  vender(1);
  expect((await cerrar(conteo)).error.mensaje).toBe('En el cajón ahora debería haber $ 200,00.');
  const recontado = { ...conteo, contadoCentavos: 20_000, esperadoCentavos: 20_000 };
  const cerrada = await cerrar(recontado);
  expect(cerrada).toMatchObject({ id: 1, diferenciaCentavos: 0 });

  // The answer got lost, and the next customer's sale opened another shift.
  vender(2);
  // Repeating the count that closed shift 1 returns the stored result, even though shift 2 is open
  // by now. A different count for shift 1 is an error. Neither may touch shift 2, which the last
  // expectation confirms is still open with its one sale.
  expect(await cerrar(recontado)).toEqual(cerrada);
  expect((await cerrar(conteo)).error.mensaje).toBe('Esa caja ya se cerró.');
  expect(await actual(dueno)).toMatchObject({ id: 2, ventas: 1 });
});

test('a shift opens with the first sale, adds up its money and is counted once', async () => {
  const { db, dueno, vender } = await kiosco();
  // The 10 % surcharge makes the 30,000 paid by debit come in as 33,000, so the sale of five
  // totals 53,000 instead of 50,000.
  guardarAjuste(db, 'medios_pago', [{ id: 'debito', recargo: 10, activo: true }]);
  // Asking for the state of the till doesn't open a shift; the first sale below does.
  expect((await dueno.get('/caja')).cuerpo).toEqual({
    actual: null,
    movimientos: [],
    anteriores: [],
    otras: [],
    dejado: null,
  });

  // The customer hands over 50,000 for a cash part of 20,000. Only the 20,000 stays in the drawer,
  // and the change must not show up in the totals.
  const efectivo = { medio: 'efectivo', importeCentavos: 20_000, recibidoCentavos: 50_000 };
  vender(5, efectivo, { medio: 'debito', importeCentavos: 30_000 });
  expect(await actual(dueno)).toMatchObject({ id: 1, automatica: true, inicialCentavos: 0 });
  // Opening by hand while an automatic shift runs takes that shift over: the id stays 1 and the
  // earlier sale stays in it. Opening a second time is refused, since the shift is no longer
  // automatic.
  const abierta = await dueno.post('/caja/abrir', { inicialCentavos: 1_000_000 });
  expect(abierta.cuerpo).toMatchObject({ id: 1, automatica: false, inicialCentavos: 1_000_000 });
  expect(await dueno.ultimaActividad()).toBe('Abrió la caja con $ 10.000,00');
  expect((await dueno.post('/caja/abrir', { inicialCentavos: 0 })).cuerpo.error).toEqual({
    mensaje: 'La caja ya está abierta.',
    comoSeguir: 'Para empezar otra, primero cerrá la actual.',
  });

  // A voided sale raises `anuladas` to 1 and leaves no trace in `ventas`, the total sold or the
  // cash.
  const anulada = vender(9, { medio: 'efectivo', importeCentavos: 90_000 });
  anularVenta(db, anulada.id, '', dueno.id);
  await dueno.post('/cobros/recarga', { empresa: 'Claro', medio: 'efectivo', importeCentavos: 5000 });
  // The odd values check the tidying: 1500.5 is rounded up to 1501, the reason loses its outer and
  // doubled spaces, and money coming in needs no reason at all.
  for (const [tipo, importeCentavos, motivo] of [
    ['ingreso', 7000, ''],
    ['retiro', 500_000, ' Retiro  del dueño '],
    ['gasto', 1500.5, 'Hielo'],
  ] as const) {
    const { estado } = await dueno.post('/caja/movimiento', { tipo, importeCentavos, motivo });
    expect(estado).toBe(201);
  }
  expect((await dueno.get('/actividad')).cuerpo.slice(0, 3).map((a: Fila) => a.descripcion)).toEqual([
    'Pagó un gasto de $ 15,01 de la caja (Hielo)',
    'Retiró $ 5.000,00 de la caja (Retiro del dueño)',
    'Ingresó $ 70,00 de la caja',
  ]);

  // Cash is 20,000 from the sale plus 5,000 from the top-up, and withdrawals are 500,000 plus the
  // expense of 1,501. The drawer should then hold 1,000,000 + 25,000 + 7,000 − 501,501 = 530,499.
  // Debit stays out of that sum.
  const resumen = {
    id: 1,
    abierta: expect.any(String),
    cerrada: null,
    usuarioApertura: 'ANA GÓMEZ',
    inicialCentavos: 1_000_000,
    automatica: false,
    ventas: 1,
    anuladas: 1,
    totalVendidoCentavos: 53_000,
    porMedio: { efectivo: 25_000, debito: 33_000 },
    ingresosCentavos: 7000,
    retirosCentavos: 501_501,
    cobrosCentavos: 5000,
    cobrosPorTipo: { recarga: 5000 },
    dejadoCentavos: null,
    efectivoEsperadoCentavos: 530_499,
    contadoCentavos: null,
    diferenciaCentavos: null,
    usuarioCierre: null,
    conteo: null,
    notas: null,
    puesto: null,
  };
  expect(await actual(dueno)).toEqual(resumen);

  // Notes are counted in pieces and `monedas` is an amount in centavos: 2 × 2000 pesos and 1 ×
  // 1000 pesos make 500,000, plus 499. The fraction of 1.4 is dropped, and negative, zero and
  // blank entries count as nothing and aren't stored. Against the expected 530,499 that is 30,000
  // short.
  const cierre = await dueno.post('/caja/cerrar', {
    billetes: { 2000: 2, 1000: 1.4, 500: -3, 200: 0, 10: '', monedas: 499 },
    dejadoCentavos: 300_000,
    notas: ' Faltó cambio\n\nBeto  avisó ',
  });
  const cerrada = {
    ...resumen,
    cerrada: expect.any(String),
    dejadoCentavos: 300_000,
    contadoCentavos: 500_499,
    diferenciaCentavos: -30_000,
    usuarioCierre: 'ANA GÓMEZ',
    conteo: { 2000: 2, 1000: 1, monedas: 499 },
    notas: 'Faltó cambio\n\nBeto  avisó',
  };
  expect(cierre.cuerpo).toEqual(cerrada);
  expect(await dueno.ultimaActividad()).toBe('Cerró la caja: faltaron $ 300,00');
  expect((await dueno.get('/caja')).cuerpo).toMatchObject({ anteriores: [cerrada], dejado: 300_000 });
  expect((await dueno.post('/caja/cerrar', { contadoCentavos: 0 })).cuerpo.error).toEqual({
    mensaje: 'No hay ninguna caja abierta.',
  });

  // The next shift starts from the 300,000 that was left behind, not from the 500,499 that was
  // counted.
  vender(1, { medio: 'efectivo', importeCentavos: 10_000 });
  expect(await actual(dueno)).toMatchObject({ id: 2, inicialCentavos: 300_000, automatica: true });
  // The activity entry compares the typed opening with what the last shift left: 250,000 against
  // 300,000 is $ 500 missing. The comparison still works although a sale had already started the
  // shift.
  await dueno.post('/caja/abrir', { inicialCentavos: 250_000 });
  expect(await dueno.ultimaActividad()).toBe(
    'Abrió la caja con $ 2.500,00 (el turno anterior dejó $ 3.000,00: faltan $ 500,00)',
  );
  const detalle = (await dueno.get('/caja/2')).cuerpo;
  // The sale is number 3 because the voided one keeps number 2.
  expect(detalle).toMatchObject({ caja: { id: 2, ventas: 1 }, movimientos: [], ventas: [{ numero: 3 }] });
});

/**
 * Loose shape for answer rows and request data whose fields the tests pick by name.
 */
type Fila = Record<string, unknown>;

test('what somebody types wrong is never stored', async () => {
  const { dueno } = await kiosco();
  await dueno.post('/caja/abrir', { inicialCentavos: 0 });
  await dueno.post('/caja/movimiento', { tipo: 'ingreso', importeCentavos: 1000 });
  const antes = await actual(dueno);
  const numeros = 'Escribí sólo números, por ejemplo 15.000.';
  const contaste = ['Revisá lo que contaste.', numeros];
  // Action, data sent and the expected message with its advice. Several cases sit on an edge: 0.4
  // rounds to nothing, and 100,000,000,000 centavos is the highest amount taken. 50,000 notes of
  // 20,000 pesos reach exactly that, so one more note or a single centavo in coins is too much.
  // `toString` is a name that plain objects inherit, so a careless lookup of the kind of movement
  // would find something.
  const casos: [string, Fila, (string | undefined)[]][] = [
    ['abrir', {}, ['Revisá cuánto hay en el cajón.', numeros]],
    ['abrir', { inicialCentavos: -1 }, ['Revisá cuánto hay en el cajón.', numeros]],
    ['movimiento', { tipo: 'toString' }, ['Elegí si entra o sale plata.']],
    ['movimiento', { tipo: 'ingreso', importeCentavos: 0.4 }, ['Revisá el importe.', numeros]],
    ['movimiento', { tipo: 'ingreso', importeCentavos: 100_000_000_001 }, ['Revisá el importe.', numeros]],
    [
      'movimiento',
      { tipo: 'gasto', importeCentavos: 100, motivo: ' ' },
      ['Escribí el motivo.', 'Por ejemplo: "Pago al proveedor de bebidas" o "Retiro del dueño".'],
    ],
    ['cerrar', {}, contaste],
    ['cerrar', { contadoCentavos: '' }, contaste],
    ['cerrar', { billetes: { 1000: 'abc' } }, contaste],
    ['cerrar', { billetes: { monedas: {} } }, contaste],
    ['cerrar', { billetes: { 20000: 50_001 } }, contaste],
    ['cerrar', { billetes: { 20000: 50_000, monedas: 1 } }, contaste],
    [
      'cerrar',
      { contadoCentavos: 0, contadoUsdCentavos: 'x' },
      ['Revisá los dólares que contaste.', numeros],
    ],
    ['cerrar', { contadoCentavos: 0, dejadoCentavos: -1 }, ['Revisá lo que queda en el cajón.', numeros]],
    [
      'cerrar',
      { billetes: { 10: 1 }, dejadoCentavos: 1001 },
      [
        'No podés dejar más de lo que contaste.',
        'Lo que queda en el cajón tiene que ser igual o menor a lo contado.',
      ],
    ],
  ];
  for (const [accion, datos, [mensaje, comoSeguir]] of casos) {
    const { estado, cuerpo } = await dueno.post(`/caja/${accion}`, datos);
    // Action and data are compared along with the answer so that a failure shows which case it
    // was.
    expect([accion, datos, estado, cuerpo.error]).toEqual([accion, datos, 400, { mensaje, comoSeguir }]);
  }
  // The shift has to look exactly as it did before the refused requests: still open, with nothing
  // added.
  expect(await actual(dueno)).toEqual(antes);
  // Leaving all that was counted is allowed: 1,000 of 1,000 passes, where 1,001 was refused above.
  const cierre = await dueno.post('/caja/cerrar', { billetes: { 10: 1 }, dejadoCentavos: 1000 });
  expect(cierre.cuerpo).toMatchObject({ contadoCentavos: 1000, diferenciaCentavos: 0 });
  expect(await dueno.ultimaActividad()).toBe('Cerró la caja: coincidió justo');
});

test('dollars are counted apart', async () => {
  const { db, dueno, empleado } = await kiosco();
  await dueno.post('/caja/abrir', { inicialCentavos: 0, inicialUsdCentavos: 10_000 });
  await dueno.post('/caja/movimiento', {
    tipo: 'retiro',
    importeCentavos: 2500,
    motivo: 'Banco',
    moneda: 'USD',
  });
  expect(await dueno.ultimaActividad()).toBe('Retiró US$ 25,00 de la caja (Banco)');
  for (const medio of ['efectivo', 'transferencia'] as const) {
    // One dollar (100 cents) at 1,500 pesos is worth 150,000 centavos. The loop takes it once in
    // cash and once by transfer, to show that only cash dollars reach the drawer.
    const cobro = { tipo: 'unidad', concepto: 'Moto', medio, importe: 150_000 } as const;
    registrarCobro(db, { ...cobro, moneda: 'USD', importeMoneda: 100, cotizacion: 1500 }, dueno.id);
  }
  // Expected dollars are 10,000 + 100 − 2,500 = 7,600 cents. The transfer isn't part of
  // `cobradoCentavos`, and the withdrawal in dollars leaves the peso withdrawals at 0.
  const dolares = {
    inicialCentavos: 10_000,
    cobradoCentavos: 100,
    ingresosCentavos: 0,
    retirosCentavos: 2500,
    esperadoCentavos: 7600,
    contadoCentavos: null,
    diferenciaCentavos: null,
  };
  expect(await actual(dueno)).toMatchObject({
    porMedio: { efectivo_usd: 150_000, transferencia: 150_000 },
    cobrosCentavos: 300_000,
    retirosCentavos: 0,
    efectivoEsperadoCentavos: 0,
    dolares,
  });
  expect((await dueno.get('/caja')).cuerpo.movimientos).toMatchObject([{ moneda: 'USD' }]);
  // Somebody with view permission only doesn't see the cash in either currency. The dollar takings
  // and the expected sum read 0, while the opening, the withdrawals and the transfer stay visible.
  const aCiegas = await actual(await empleado({ caja: 'ver' }));
  expect(aCiegas.porMedio).toEqual({ transferencia: 150_000 });
  expect(aCiegas.dolares).toEqual({ ...dolares, cobradoCentavos: 0, esperadoCentavos: 0 });

  // The dollars were left out of this count, so they are taken as 0 and the whole 7,600 is
  // reported missing. Pesos get their own result, one centavo over.
  const { cuerpo } = await dueno.post('/caja/cerrar', { contadoCentavos: 1 });
  expect(cuerpo.dolares).toEqual({ ...dolares, contadoCentavos: 0, diferenciaCentavos: -7600 });
  expect(await dueno.ultimaActividad()).toBe('Cerró la caja: sobraron $ 0,01; en dólares faltaron US$ 76,00');
  // A `numero` column would show 50 cents short as one dollar.
  const [{ filas: [titulos = []] = [], formatos = [] } = {}] = await exportarHistorialCajas(db);
  expect(formatos.filter((_, i) => String(titulos[i]).includes('ólares'))).toEqual(Array(4).fill('dinero'));
  // This charge starts a new shift. No dollars have passed through it, so its summary has no
  // `dolares` part at all.
  registrarCobro(db, { tipo: 'vale', concepto: '', medio: 'efectivo', importe: 1 }, dueno.id);
  expect(await actual(dueno)).not.toHaveProperty('dolares');
});

test('a movement can be undone until its shift is counted', async () => {
  const { dueno } = await kiosco();
  const retirar = () =>
    dueno.post('/caja/movimiento', { tipo: 'retiro', importeCentavos: 100, motivo: 'Pan' });
  // Two equal withdrawals without a local mark are both stored. Undoing the first has to leave the
  // second alone, which is why the remaining movement is compared with the second answer.
  const [uno, otro] = [await retirar(), await retirar()];
  await dueno.deshacer(uno.cambio);
  const { cuerpo } = await dueno.get('/caja');
  expect(cuerpo).toMatchObject({ actual: { retirosCentavos: 100 }, movimientos: [otro.cuerpo] });

  // Counting fixes the total of 100, so the second withdrawal can't be taken out afterwards and
  // the closed shift still shows it.
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  expect((await dueno.deshacer(otro.cambio)).cuerpo.error).toEqual({
    mensaje: 'No se puede deshacer: esa caja ya se cerró.',
  });
  expect((await dueno.get('/caja')).cuerpo.anteriores).toMatchObject([{ retirosCentavos: 100 }]);
});

/** Another register of the shop. */
function conectar({ db }: Comercio, nombre: string): number {
  // Inserts the register directly and returns its id, which tests hand to `conPuesto` to act from
  // that work-station.
  const ahora = new Date().toISOString();
  return ejecutar(db, sql`INSERT INTO puestos (nombre, clave, creado) VALUES (${nombre}, '', ${ahora})`).id;
}

test('each work-station has a shift and a drawer of its own', async () => {
  const comercio = await kiosco();
  const { db, dueno } = comercio;
  const fondo = conectar(comercio, 'Fondo');
  await dueno.post('/caja/abrir', { inicialCentavos: 1000 });
  // What runs inside acts for register Fondo, while plain requests act for the one whose `puesto`
  // is null. That is how two shifts can be open at once.
  conPuesto(fondo, () => {
    abrirCaja(db, { inicialCentavos: 5000 }, dueno.id);
    // The flag decides whether the shifts of other registers are listed: with true Fondo sees the
    // main one, with false it gets an empty list.
    expect(estadoCaja(db, true)).toMatchObject({ actual: { puesto: 'Fondo' }, otras: [{ puesto: null }] });
    expect(estadoCaja(db, false).otras).toEqual([]);
    cerrarCaja(db, { contadoCentavos: 5000, dejadoCentavos: 4000 }, dueno.id);
    // With its shift just closed, this charge starts another one at Fondo, beginning with the
    // 4,000 left there. The main register keeps its own 1,000 and shows neither the charge nor
    // Fondo's leftover.
    registrarCobro(db, { tipo: 'vale', concepto: '', medio: 'efectivo', importe: 1 }, dueno.id);
  });
  expect((await dueno.get('/caja')).cuerpo).toMatchObject({
    actual: { puesto: null, inicialCentavos: 1000, cobrosCentavos: 0 },
    anteriores: [{ puesto: 'Fondo' }],
    otras: [{ puesto: 'Fondo', inicialCentavos: 4000, cobrosCentavos: 1 }],
    dejado: null,
  });
});

test("the owner counts the drawer of a register that was removed with its shift open, and nobody else's", async () => {
  const comercio = await kiosco();
  const { db, dueno, empleado } = comercio;
  const fondo = conectar(comercio, 'Fondo');
  await dueno.post('/caja/abrir', { inicialCentavos: 1000 });
  conPuesto(fondo, () => abrirCaja(db, { inicialCentavos: 5000 }, dueno.id));
  // Shift 2 is Fondo's and shift 1 the main register's, by order of opening.
  const cerrar = (quien = dueno, id = 2) => quien.post(`/caja/${id}/cerrar`, { contadoCentavos: 4500 });
  // While the register still exists its shift can't be counted from elsewhere. The same request
  // succeeds only after the register is deleted, and then only once.
  expect((await cerrar()).estado).toBe(400);
  await dueno.delete(`/red/puestos/${fondo}`);
  expect((await cerrar(await empleado({ caja: 'editar' }))).estado).toBe(403);
  // Even for the owner, this route doesn't close the main register's shift, whose place is the
  // ordinary close.
  expect((await cerrar(dueno, 1)).estado).toBe(400);
  // The closed shift still carries the name of the deleted register. 4,500 counted against an
  // opening of 5,000 leaves 500 missing.
  expect((await cerrar()).cuerpo).toMatchObject({ puesto: 'Fondo', diferenciaCentavos: -500 });
  expect((await cerrar()).estado).toBe(400);
  expect((await dueno.get('/caja')).cuerpo).toMatchObject({ actual: { id: 1 }, otras: [] });
});

test('who may open, count and look back', async () => {
  const { dueno, empleado, vender } = await kiosco();
  vender(1, { medio: 'efectivo', importeCentavos: 10_000 });
  const cajero = await empleado({ caja: 'editar' }, 'Beto Ruiz');
  const mira = await empleado({ caja: 'ver', reportes: 'ver' }, 'Carla Paz');
  const nadie = await empleado({ ventas: 'ver' }, 'Dora Sosa');

  // The cashier counts without knowing what should be there.
  expect(await actual(cajero)).toMatchObject({
    efectivoEsperadoCentavos: 0,
    esperadoOculto: true,
    totalVendidoCentavos: 10_000,
  });
  // The split by payment method is emptied as well, since its cash line would give away the amount
  // that `esperadoOculto` says is hidden.
  expect((await actual(cajero)).porMedio).toEqual({});
  expect(await actual(dueno)).toMatchObject({ porMedio: { efectivo: 10_000 } });
  expect((await cajero.post('/caja/cajon')).cuerpo).toEqual({ ok: true });
  expect(await dueno.ultimaActividad()).toBe('Abrió el cajón de dinero sin una venta');
  // The shift is still open here, so the cashier may ask for its detail, with the same figures
  // hidden. After the count below, the same request is refused.
  const detalle = async (quien: Persona) => (await quien.get('/caja/1')).cuerpo.caja;
  expect(await detalle(cajero)).toMatchObject({ efectivoEsperadoCentavos: 0, porMedio: {} });
  expect(await detalle(dueno)).toMatchObject({ porMedio: { efectivo: 10_000 } });
  await cajero.post('/caja/cerrar', { contadoCentavos: 0 });

  const historial = 'El historial de cajas lo ve el dueño.';
  // The posts carry no body, so a 403 also shows that permission is settled before the data is
  // looked at.
  for (const [{ estado, cuerpo }, mensaje] of [
    [await cajero.get('/caja/historial'), historial],
    [await cajero.get('/caja/historial/exportar'), historial],
    [await cajero.get('/caja/1'), 'El detalle de las cajas cerradas lo ve el dueño.'],
    [await nadie.get('/caja'), 'No tenés permiso para ver la caja.'],
    [await mira.post('/caja/abrir'), 'No tenés permiso para abrir la caja.'],
    [await mira.post('/caja/movimiento'), 'No tenés permiso para registrar ingresos y retiros.'],
    [await mira.post('/caja/cajon'), 'No tenés permiso para abrir el cajón.'],
    [await mira.post('/caja/cerrar'), 'No tenés permiso para cerrar la caja.'],
  ] as const) {
    expect([estado, cuerpo.error?.mensaje]).toEqual([403, mensaje]);
  }
  expect((await mira.get('/caja/1')).cuerpo.ventas).toMatchObject([{ numero: 1 }]);
  expect((await mira.get('/caja/historial')).cuerpo.cajas).toHaveLength(1);
  // Text that is no id and an id that no shift has are told apart by their messages.
  expect((await dueno.get('/caja/abc')).cuerpo.error).toEqual({ mensaje: 'No encontramos eso.' });
  expect((await dueno.get('/caja/9')).cuerpo.error.mensaje).toBe('No encontramos esa caja.');
});

test('the history says who is short, and leaves as a workbook', async () => {
  const comercio = await kiosco();
  const { db, dueno, empleado, url, vender } = comercio;
  const beto = await empleado({ caja: 'editar' }, 'Beto Ruiz');
  const fondo = conectar(comercio, 'Fondo');
  const cerrar = (quien: Persona, contadoCentavos: number, dia: string) => {
    // The charge makes sure a shift exists to be counted. It is paid by QR so that it doesn't
    // change the expected cash.
    registrarCobro(db, { tipo: 'vale', concepto: '', medio: 'qr', importe: 100 }, quien.id);
    const { id } = cerrarCaja(db, { contadoCentavos }, quien.id);
    const instante = `${dia}T12:00:00.000Z`;
    // Closing stamps the present moment, so the dates are rewritten afterwards to give the date
    // filters known days to work on.
    ejecutar(db, sql`UPDATE cajas SET abierta = ${instante}, cerrada = ${instante} WHERE id = ${id}`);
  };
  cerrar(dueno, 300, '2026-02-28');
  cerrar(dueno, 200, '2026-03-01');
  cerrar(beto, 0, '2026-03-02');
  // This cash sale opens shift 4 at the main register. Fondo's shift 5 is opened and closed while
  // 4 stays open, and the next close then counts 4 with 9,500 against 10,000.
  vender(1, { medio: 'efectivo', importeCentavos: 10_000 });
  conPuesto(fondo, () => cerrar(beto, 0, '2026-03-31'));
  cerrar(beto, 9500, '2026-04-01');
  // Leaves shift 6 open. It must not appear in the history, whose totals cover five closings.
  vender(1, { medio: 'efectivo', importeCentavos: 10_000 });

  const historial = async (filtro = '') => (await dueno.get(`/caja/historial${filtro}`)).cuerpo;
  const ids = async (filtro: string) => (await historial(filtro)).cajas.map((c: Fila) => c.id);
  // Shortages and surpluses are added separately: 300 + 200 over for the owner and 500 short for
  // Beto. They don't cancel each other out to 0.
  expect(await historial()).toMatchObject({
    faltanteCentavos: 500,
    sobranteCentavos: 500,
    porPersona: [
      { usuario: 'BETO RUIZ', cierres: 3, conDiferencia: 1, diferenciaCentavos: -500 },
      { usuario: 'ANA GÓMEZ', cierres: 2, conDiferencia: 2, diferenciaCentavos: 500 },
    ],
  });
  // `desde` includes its day and `hasta` doesn't: shift 4, closed on April 1st, is left out, and
  // the newest comes first.
  expect(await ids('?desde=2026-03-01&hasta=2026-04-01')).toEqual([5, 3, 2]);
  expect(await ids('?soloDiferencias=1')).toEqual([4, 2, 1]);

  // Fetched directly because the answer is a binary file that has to be read back as a workbook.
  const respuesta = await fetch(`${url}/api/caja/historial/exportar?hasta=2026-03-02`, {
    headers: { authorization: `Bearer ${dueno.token}` },
  });
  expect(respuesta.headers.get('content-disposition')).toContain('Historial%20de%20cajas%20');
  const [titulos = [], fila = []] = await leerXlsx(Buffer.from(await respuesta.arrayBuffer()));
  // The first row is shift 2, the newest one before March 2nd. Amounts come out in pesos, so 200
  // centavos counted reads as 2. The first two columns are left out of the comparison.
  expect(titulos.map((titulo, i) => [titulo, fila[i] ?? null]).slice(2)).toEqual([
    ['La abrió', 'ANA GÓMEZ'],
    ['La cerró', 'ANA GÓMEZ'],
    ['Inicial', 0],
    ['Ventas', 0],
    ['Anuladas', 0],
    ['Total vendido', 0],
    ['QR', 1],
    ['Ingresos', 0],
    ['Retiros', 0],
    ['Otros cobros', 1],
    ['Efectivo esperado', 0],
    ['Contado', 2],
    ['Diferencia', 2],
    ['Nota', null],
  ]);
});
