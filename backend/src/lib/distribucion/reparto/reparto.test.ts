/*
 * Drives the delivery round against a test shop: prepared orders go on a route sheet, closing the
 * load turns its stops into sales on account, settling a stop books what came back and what was
 * paid, and closing the sheet compares the cash. That order is fixed, because a stop has no sale
 * until the load is closed and a sheet cannot close with a stop unsettled. enLaCalle brings a
 * sheet to the point where its one stop can be settled. A settlement touches stock, debt, crates
 * and cheques together, so the tests compare those figures before it, after it and after its undo.
 */
import { expect, test } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { AUTOR, TODAS } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { CHEQUE, JEFA, mayorista } from '#pruebas/distribucion.ts';
import { vender } from '#pruebas/ventas.ts';
import { type InformeChofer, proximoDiaEntrega } from '#shared/distribuidora.ts';
import { dentroDe } from '#shared/formato.ts';
import { columna, ejecutar, filas, sql } from '../../../db/sql.ts';
import { loQueEstaAfuera } from '../../catalogo/afuera.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { cambiarEstadoCheque, listarCheques } from '../cheques.ts';
import { asignarEnvase, guardarEnvase, saldoEnvases } from '../envases.ts';
import { cancelarPedido, guardarPedido } from '../pedidos/guardar.ts';
import { exportarHojas, listarHojas, obtenerHoja, resumenReparto, sugerenciasReparto } from './ficha.ts';
import { anularHoja, cerrarCarga, guardarHoja } from './hojas.ts';
import { cerrarRendicion, confirmarInformeChofer, guardarInforme, rendirParada } from './rendicion.ts';

/**
 * Opening of the refusal for a sale or payment that belongs to a settlement: it goes back only
 * together with that settlement.
 */
const ES_PARTE = 'Eso es parte de una rendición del reparto.';
const SE_CONTO = 'No se puede deshacer: la caja en la que se rindió ya se cerró.';
const SIGUIO = 'No se puede deshacer: el pedido N.º 1 ya siguió su camino.';

/** A truck on the street with one stop: ten bottles in their crates, unless said. */
function enLaCalle(items?: (m: ReturnType<typeof mayorista>) => Campos[]) {
  const m = mayorista();
  const { db } = m;
  // The crate is tied to the article before the sale is made, so that selling ten bottles also
  // leaves the customer owing ten crates.
  const envaseId = guardarEnvase(db, null, { nombre: 'Botella' }, AUTOR).id;
  asignarEnvase(db, 1, { envaseId }, AUTOR);
  const pedidoId = m.preparado({ entrega: dentroDe(20), ...(items && { items: items(m) }) });
  const hojaId = guardarHoja(db, null, { pedidos: [pedidoId] }, AUTOR).id;
  // Closing the load creates the sale, so the ids of the sale and of its line can be read only
  // from what it returns.
  const [parada] = cerrarCarga(db, hojaId, JEFA, TODAS).lista;
  const itemId = parada?.items[0]?.id;
  if (!parada?.ventaId || !itemId) throw new Error('La parada no tiene venta');
  return {
    ...m,
    envaseId,
    pedidoId,
    hojaId,
    parada,
    itemId,
    ventaId: parada.ventaId,
    rendir: (datos: Campos) => rendirParada(db, hojaId, parada.id, datos, JEFA, TODAS),
    /** Stock, debt, crates and cheques. */
    libros: () => [
      m.stock(m.cerveza),
      m.deuda(),
      saldoEnvases(db, m.almacen)[0]?.saldo,
      listarCheques(db).length,
    ],
  };
}

test('a sheet takes prepared orders that are free, in the order given', () => {
  const { db, pedir, preparado, pedido, dicho, rechaza } = mayorista();
  const [uno, dos] = [preparado(), preparado()];
  // The list repeats an order and holds a 0: both extras are dropped, so dos, uno, dos, 0 becomes
  // two stops, with dos first. The driver's name is trimmed, its double space closed up and its
  // letters made capitals.
  const hoja = guardarHoja(
    db,
    null,
    { pedidos: [dos, uno, dos, 0], fecha: '2026-03-02', chofer: ' el  tano', vehiculo: 'Furgón' },
    AUTOR,
  );
  expect(dicho()).toBe('Armó la hoja de ruta N.º 1 del 02/03/2026 para EL TANO con 2 pedidos');
  expect(hoja.lista).toMatchObject([
    { pedidoId: dos, orden: 1, items: [{ totalCentavos: 10_000 }] },
    { pedidoId: uno },
  ]);
  expect(sugerenciasReparto(db)).toEqual({ choferes: ['EL TANO'], vehiculos: ['Furgón'] });
  // An edit changes only what it is given: without pedidos or fecha, the two stops and the date
  // stay, while choferId replaces the typed name with that user's.
  expect(guardarHoja(db, hoja.id, { choferId: AUTOR }, AUTOR)).toMatchObject({
    chofer: 'ANA',
    fecha: '2026-03-02',
    paradas: 2,
  });

  // The orders that the cases need are created while this table is built, before the loop runs,
  // which is why the unprepared one is number 3. In the first case no entry is a usable id, so the
  // list counts as empty.
  const casos: [Campos, string][] = [
    [{ pedidos: [-1, 'x', {}] }, 'Elegí los pedidos que van en la hoja.'],
    [{ pedidos: [uno] }, 'El pedido N.º 1 ya está en otra hoja de ruta.'],
    [{ pedidos: [pedir().id] }, 'El pedido N.º 3 todavía no está preparado. En Pedidos, preparalo primero.'],
    [{ pedidos: [preparado()], choferId: 9 }, 'Ese chofer ya no está.'],
  ];
  for (const [datos, dice] of casos) expect(rechaza(() => guardarHoja(db, null, datos, AUTOR))).toBe(dice);

  // A cancelled order stays on its sheet and blocks the whole load until an edit leaves it out of
  // the list, which also frees it.
  cancelarPedido(db, uno, '', AUTOR);
  expect(obtenerHoja(db, hoja.id).lista.map((p) => p.pedidoEstado)).toEqual(['preparado', 'cancelado']);
  expect(rechaza(() => cerrarCarga(db, hoja.id, JEFA, TODAS))).toBe(
    'El pedido N.º 1 ya no está preparado. Sacalo de la hoja.',
  );
  guardarHoja(db, hoja.id, { pedidos: [dos] }, AUTOR);
  expect(pedido(uno).hojaId).toBeNull();
});

test("a sheet's undo neither passes a later change nor takes an order from another sheet", () => {
  const { db, preparado, pedido, ultimoCambio, deshacer, rechaza } = mayorista();
  const pedidos = [preparado()];
  const { id } = guardarHoja(db, null, { pedidos }, AUTOR);
  const creacion = ultimoCambio();
  anularHoja(db, id, AUTOR);
  const anulacion = ultimoCambio();
  expect(rechaza(() => deshacer(creacion))).toContain('La hoja de ruta se cambió después de esto.');
  guardarHoja(db, null, { pedidos }, AUTOR);
  // The annulment freed the order and the second sheet took it; bringing the first sheet back now
  // would put one order on two sheets.
  expect(rechaza(() => deshacer(anulacion))).toBe(SIGUIO);
  deshacer();
  deshacer(anulacion);
  expect([pedido(1).hojaId, listarHojas(db)]).toMatchObject([id, [{ id, estado: 'armando', paradas: 1 }]]);
  cerrarCarga(db, id, JEFA, TODAS);
  expect(rechaza(() => deshacer(creacion))).toBe('No se puede deshacer: la carga ya salió.');
  expect(rechaza(() => deshacer())).toContain('Ese movimiento no se puede deshacer.');
});

test('the load sells every stop on account, past the limit, or none; its orders then count once', () => {
  const { db, cerveza, pedir, preparado, pedido, stock, rechaza } = mayorista();
  // The limit of 25,000 is below the 30,000 that BAR will owe, 20,000 from before plus this
  // order's 10,000: the load must go through all the same.
  const [bar, cerro] = [cliente(db, 'BAR', { tope: 25_000 }), cliente(db, 'CERRÓ')];
  const pedidos = [preparado({ clienteId: bar }), preparado({ clienteId: cerro })];
  const { id } = guardarHoja(db, null, { pedidos }, AUTOR);
  movimiento(db, bar, new Date(), 20_000);
  db.exec(`UPDATE clientes SET activo = 0 WHERE id = ${cerro}`);
  // The second stop fails, so the first must not stay sold either: the later load finds 20,000 of
  // earlier debt, not 30,000, and takes stock from 100 to 80 just once.
  expect(rechaza(() => cerrarCarga(db, id, JEFA, TODAS))).toBe(
    'Pedido N.º 2 (CERRÓ): CERRÓ está dado de baja.',
  );

  db.exec('UPDATE clientes SET activo = 1');
  expect(cerrarCarga(db, id, JEFA, TODAS).lista[0]).toMatchObject({
    totalCentavos: 10_000,
    deudaAnteriorCentavos: 20_000,
  });
  expect([stock(cerveza), pedido(1)]).toMatchObject([
    80,
    { estado: 'reparto', deudaCentavos: 30_000, items: [{ entregada: 10 }] },
  ]);
  // The payment brings the account to 15,000, which already includes the 10,000 on the truck.
  // Counted again as an open order, those would fill the limit of 25,000 and the new order could
  // not go straight to 'armar'.
  movimiento(db, bar, new Date(), -15_000);
  expect(pedir({ clienteId: bar }).estado).toBe('armar');
  expect(rechaza(() => cerrarCarga(db, id, JEFA, TODAS))).toBe('La carga de esa hoja ya salió.');
  expect(rechaza(() => vender(db, { pedidoId: 1, items: [{ varianteId: cerveza, cantidad: 1 }] }))).toContain(
    'Ese pedido ya se entregó o se canceló.',
  );

  // Printed again later, its paper still explains what was paid.
  const paradaId = obtenerHoja(db, id).lista[0]?.id ?? 0;
  const cobros = [{ medio: 'efectivo', importeCentavos: 12_000 }];
  rendirParada(db, id, paradaId, { resultado: 'entregado', cobros }, JEFA, TODAS);
  // Dated one second ahead, so that it falls after the settlement. The stop's earlier debt stays
  // 20,000 less the 15,000 paid, 5,000, and leaves out both its own sale and these 70,000.
  movimiento(db, bar, new Date(Date.now() + 1000), 70_000);
  expect(obtenerHoja(db, id).lista[0]).toMatchObject({
    deudaAnteriorCentavos: 5000,
    totalCentavos: 10_000,
    cobradoCentavos: 12_000,
  });
});

test('a stop books its returns, payments, cheques and crates, and they go only with its undo', () => {
  const {
    db,
    itemId,
    envaseId,
    pedidoId,
    hojaId,
    rendir,
    libros,
    pedido,
    dicho,
    ultimoCambio,
    deshacer,
    rechaza,
  } = enLaCalle();
  const antes = libros();
  // A payment without medio is cash, the negative one is dropped, and the cheque counts for its
  // own 5,000 and not for the 1 beside it. That makes 1,500 + 5,000 = 6,500 collected.
  const hoja = rendir({
    resultado: 'parcial',
    vuelven: [
      { itemId, cantidad: 2, motivo: 'no_quiso' },
      { itemId, cantidad: 1, motivo: 'roto' },
    ],
    cobros: [
      { importeCentavos: 1500 },
      { importeCentavos: -4 },
      { medio: 'cheque', importeCentavos: 1, cheque: CHEQUE },
    ],
    envases: [{ envaseId, cantidad: 4 }],
  });
  const rendicion = ultimoCambio();
  expect(dicho()).toBe(
    'Rindió la parada de ALMACÉN DON JOSÉ (hoja N.º 1): entregado en parte, cobró $ 65,00, devolvió 4 Botella',
  );
  // Stock gains the two bottles that were refused but not the broken one, 90 + 2. Debt is 10,000
  // less 3,000 returned and 6,500 paid, 500. Crates are 10 less the 4 handed back and the 3 that
  // go with the returned bottles, 3.
  expect([antes, libros()]).toEqual([
    [90, 10_000, 10, 0],
    [92, 500, 3, 1],
  ]);
  expect(pedido(pedidoId)).toMatchObject({ estado: 'parcial', items: [{ entregada: 7 }] });
  expect(hoja).toMatchObject({
    cobradoCentavos: 6500,
    aRendir: { efectivoCentavos: 1500, transferenciaCentavos: 0, chequeCentavos: 5000, cheques: 1 },
    lista: [
      {
        devueltoCentavos: 3000,
        vueltas: [
          { nombre: 'Cerveza', cantidad: 2, motivo: 'No lo quiso' },
          { cantidad: 1, motivo: 'Roto' },
        ],
      },
    ],
  });
  expect(rechaza(() => rendir({ resultado: 'entregado' }))).toContain('Esa parada ya se rindió.');
  // The change just before the settlement and sale 2, the return, are parts of it: undoing one
  // alone would leave the stop half settled.
  for (const solo of [() => deshacer(rendicion - 1), () => anularVenta(db, 2, '', AUTOR)]) {
    expect(rechaza(solo)).toBe(`${ES_PARTE} Deshacé la rendición de esa parada de la hoja de ruta N.º 1.`);
  }

  cambiarEstadoCheque(db, 1, { estado: 'depositado' }, AUTOR);
  expect(rechaza(() => deshacer(rendicion))).toContain('el cheque ya figura depositado.');
  deshacer();
  db.exec(`UPDATE cajas SET cerrada = '2026-01-01'`);
  expect(rechaza(() => deshacer(rendicion))).toBe(
    `${SE_CONTO} Si fue de otra manera, anotá la diferencia de plata en su cuenta, y la de mercadería con una venta o una devolución.`,
  );
  db.exec('UPDATE cajas SET cerrada = NULL');
  deshacer(rendicion);
  expect(libros()).toEqual(antes);
  expect(pedido(pedidoId)).toMatchObject({ estado: 'reparto', hojaId, items: [{ entregada: 10 }] });
  // Undoing the settlement annulled the return sale. That annulment cannot be undone by itself, or
  // the return would be booked again without a settlement.
  const [anulacion] = columna<number>(db, sql`SELECT id FROM auditoria WHERE entidad = 'venta_anulada'`);
  expect(rechaza(() => deshacer(anulacion))).toContain(ES_PARTE);
});

test('what a settlement refuses leaves nothing, not even the shift that it opened', () => {
  const { db, itemId, envaseId, rendir, rechaza } = enLaCalle();
  db.exec(`UPDATE cajas SET cerrada = '2026-01-01'`);
  const vuelve = (vuelta: Campos) => ({
    resultado: 'parcial',
    vuelven: [{ itemId, cantidad: 1, motivo: 'roto', ...vuelta }],
  });
  const cheque = { medio: 'cheque', cheque: CHEQUE };
  // All cases run on the same stop. The first of the two equal cheques is entered before the
  // second is refused, yet the last case gets past that same cheque to the crates, so the refusal
  // took the first one back too.
  const casos: [Campos, string][] = [
    [{ resultado: 'pendiente' }, 'Elegí qué pasó en esa parada.'],
    [vuelve({ cantidad: 0 }), 'Anotá qué volvió. Si se entregó todo, elegí "Entregado".'],
    [vuelve({ itemId: 99 }), 'Un renglón de lo que volvió no es de esa venta.'],
    [vuelve({ motivo: 'porque sí' }), 'Elegí por qué volvió Cerveza.'],
    [vuelve({ cantidad: 0.5 }), 'Cerveza se vende por unidad.'],
    [vuelve({ cantidad: 11 }), 'De Cerveza se pueden cambiar hasta 10.'],
    [{ ...vuelve({}), cobros: [{ importeCentavos: 1e11 + 1 }] }, 'Revisá el importe.'],
    [{ ...vuelve({}), cobros: [cheque, cheque] }, 'El cheque N.º 123 del Nación ya está en la cartera.'],
    [
      { ...vuelve({}), cobros: [cheque], envases: [{ envaseId, cantidad: -1 }] },
      'Revisá la cantidad de envases.',
    ],
  ];
  for (const [datos, dice] of casos) expect(rechaza(() => rendir(datos))).toContain(dice);
});

test.each([1, 2])(
  'what comes back whole leaves not a centavo on the account (discount of %i)',
  (descuentoCentavos) => {
    // Three bottles less 1 centavo come to 2,999, which does not divide by three. One bottle is
    // returned first and the settlement takes the other two; their rounded shares must add up to
    // exactly the total, or a centavo would stay on the account.
    const { db, cerveza, almacen, itemId, rendir, deuda, rechaza } = enLaCalle((m) => [
      { varianteId: m.cerveza, cantidad: 3, descuentoCentavos },
    ]);
    const items = [{ varianteId: cerveza, cantidad: -1, devuelveItemId: itemId }];
    const cambio = vender(db, { items, clienteId: almacen, reintegro: { medio: 'cuenta' } });
    rendir({ resultado: 'no_entregado' });
    expect(deuda()).toBe(0);
    expect(rechaza(() => anularVenta(db, cambio.id, '', AUTOR))).toContain(ES_PARTE);
  },
);

test('the load invoices whoever is always invoiced, and what comes back gets a credit note of its amount', async () => {
  const { db, pasar } = comercioQueFactura();
  const { cerveza, almacen, preparado, deuda } = mayorista(db);
  const pedidos = [
    preparado({ items: [{ varianteId: cerveza, cantidad: 3, descuentoCentavos: 1 }] }),
    preparado({ clienteId: cliente(db, 'BAR') }),
  ];
  // The first equals sign assigns and the second compares: factura_siempre becomes 1 for almacen
  // and 0 for everyone else.
  db.exec(
    `UPDATE clientes SET documento = '30-71234567-1', condicion_iva = 1, factura_siempre = id = ${almacen}`,
  );
  const { id, lista } = cerrarCarga(db, guardarHoja(db, null, { pedidos }, AUTOR).id, JEFA, TODAS);
  expect(lista.map((p) => p.facturada)).toEqual([true, false]);
  await pasar();
  rendirParada(db, id, lista[0]?.id ?? 0, { resultado: 'no_entregado' }, JEFA, TODAS);
  await pasar();
  // The invoice of type 1 and the credit note of type 3 both carry 2,999, the price after the
  // discount, and not three times 1,000.
  expect(filas(db, sql`SELECT tipo, estado, total_centavos AS total FROM comprobantes ORDER BY id`)).toEqual([
    { tipo: 1, estado: 'autorizado', total: 2999 },
    { tipo: 3, estado: 'autorizado', total: 2999 },
  ]);
  expect(deuda()).toBe(0);
});

test('returns count by line, also of one article twice', () => {
  const { parada, pedidoId, rendir, pedido } = enLaCalle(({ cerveza: varianteId }) => [
    { varianteId, cantidad: 4 },
    { varianteId, cantidad: 6 },
  ]);
  // Five come back from the line of six, leaving 4 and 1. Counted by article, they could empty the
  // first line before touching the second.
  rendir({ resultado: 'parcial', vuelven: [{ itemId: parada.items[1]?.id, cantidad: 5, motivo: 'error' }] });
  expect(pedido(pedidoId).items.map((i) => i.entregada)).toEqual([4, 1]);
});

test('a rescheduled order is free again; its stop is undone only while it is as it was left', () => {
  const { db, pedidoId, rendir, libros, pedido, ultimoCambio, deshacer, rechaza } = enLaCalle();
  rendir({ resultado: 'no_entregado', reprogramar: true });
  const rendicion = ultimoCambio();
  expect(libros()).toEqual([100, 0, undefined, 0]);
  expect(pedido(pedidoId)).toMatchObject({
    estado: 'preparado',
    ventaId: null,
    hojaId: null,
    entrega: proximoDiaEntrega(),
  });
  // Each step changes the rescheduled order, which blocks the undo; the loop then undoes the step
  // so that the next one starts from the order as the settlement left it.
  for (const [seguir, dice] of [
    [() => guardarPedido(db, pedidoId, { notas: 'Otra' }, JEFA), SIGUIO],
    [
      () => guardarHoja(db, null, { pedidos: [pedidoId] }, AUTOR),
      `${SIGUIO} Anulá primero la hoja de ruta N.º 2, o sacalo de ahí.`,
    ],
  ] as const) {
    seguir();
    expect(rechaza(() => deshacer(rendicion))).toBe(dice);
    deshacer();
  }
  db.exec(`UPDATE cajas SET cerrada = '2026-01-01'`);
  expect(rechaza(() => deshacer(rendicion))).toBe(
    `${SE_CONTO} Si fue de otra manera, entregá el pedido N.º 1 desde Pedidos y anotá en su cuenta lo que pagó.`,
  );
  db.exec('UPDATE cajas SET cerrada = NULL');
  deshacer(rendicion);
  expect(pedido(pedidoId)).toMatchObject({ estado: 'reparto', entrega: dentroDe(20) });
});

test('a stop whose sale was annulled on the truck can only come back, or gets its sale again', () => {
  const { db, ventaId, pedidoId, rendir, libros, pedido, ultimoCambio, deshacer, rechaza } = enLaCalle();
  // Annulling the sale puts ten bottles back in stock while they are still on the truck; afuera
  // shows that gap until the stop is settled.
  const afuera = () => [...loQueEstaAfuera(db).values()];
  expect(afuera()).toEqual([]);
  anularVenta(db, ventaId, '', AUTOR);
  expect(afuera()).toEqual([10]);
  const anulacion = ultimoCambio();
  const entregar = () => rendir({ resultado: 'entregado', cobros: [{ importeCentavos: 10_000 }] });
  const anulada = (sigue: string) => `La venta de esa parada está anulada. Si se entregó, ${sigue}`;
  // The advice depends on the till: while it is open the annulment can be undone, and once it is
  // closed the stop has to be settled as not delivered and the order delivered apart.
  expect(rechaza(entregar)).toBe(
    anulada('tocá "Deshacer la anulación" en Ventas y después "Rendir" en su hoja de ruta.'),
  );
  db.exec(`UPDATE cajas SET cerrada = '2026-01-01'`);
  expect(rechaza(entregar)).toBe(
    anulada('rendila como "No se entregó", marcá que vuelve a Preparados y entregá el pedido desde Pedidos.'),
  );
  db.exec('UPDATE cajas SET cerrada = NULL');
  // The annulment already gave the goods and the debt back, so this settlement makes no return
  // sale; with one, both would be counted twice.
  expect(rendir({ resultado: 'no_entregado' }).lista).toMatchObject([
    { ventaAnulada: true, devolucionVentaNumero: null },
  ]);
  expect([afuera(), ...libros()]).toEqual([[], 100, 0, undefined, 0]);
  expect(rechaza(() => deshacer(anulacion))).toContain('el pedido ya se entregó en otra venta o se cambió.');
  deshacer();
  deshacer(anulacion);
  expect([pedido(pedidoId).estado, ...libros()]).toEqual(['reparto', 90, 10_000, 10, 0]);
  entregar();
  expect([pedido(pedidoId).estado, ...libros()]).toEqual(['entregado', 90, 0, 10, 0]);
});

test("the driver's report waits beside its stop, settles it, and shows again after the undo", () => {
  const { db, hojaId, parada, pedidoId, pedido, deshacer, rechaza } = enLaCalle();
  const confirmar = () => confirmarInformeChofer(db, hojaId, parada.id, JEFA, TODAS);
  expect(rechaza(confirmar)).toBe(
    'El chofer todavía no anotó esa parada en el celular. Rendila a mano con "Rendir".',
  );
  // The report asks for no rescheduling, yet confirming it leaves the order prepared for another
  // sheet. Its motive becomes the reason of the return, and its note is kept with a mark that the
  // driver wrote it.
  const informe: InformeChofer = {
    resultado: 'no_entregado',
    motivo: 'sin_plata',
    cobros: [],
    fecha: '',
    chofer: 'ANA',
    notas: 'Vuelve mañana',
  };
  ejecutar(db, sql`UPDATE hoja_paradas SET informe_chofer = ${JSON.stringify(informe)}`);
  expect(confirmar().lista).toMatchObject([
    {
      informe: null,
      notas: 'Anotado por el chofer en el celular: Vuelve mañana',
      vueltas: [{ motivo: 'No tenía para pagar' }],
    },
  ]);
  expect(pedido(pedidoId).estado).toBe('preparado');
  deshacer();
  expect(obtenerHoja(db, hojaId).lista).toMatchObject([{ informe }]);
});

test('the empties of a settlement that was undone come back with the driver’s correction', () => {
  const { db, hojaId, parada, envaseId, rendir, libros, deshacer } = enLaCalle();
  const envases = [{ envaseId, cantidad: 8 }];
  rendir({ resultado: 'entregado', cobros: [{ importeCentavos: 10_000 }], envases });
  const informe: InformeChofer = {
    resultado: 'entregado',
    cobros: [{ medio: 'efectivo', importeCentavos: 9000 }],
    fecha: '',
    chofer: 'ANA',
  };
  // The correction comes in while the stop is settled and says nothing of crates. After the undo,
  // the 8 of the undone settlement are offered beside it, though the books are back at 10.
  guardarInforme(db, parada.id, informe);
  deshacer();
  expect(libros()).toEqual([90, 10_000, 10, 0]);
  expect(obtenerHoja(db, hojaId).lista[0]?.vacios).toEqual([{ envaseId, nombre: 'Botella', saldo: 8 }]);
  // Confirming joins both: the report's 9,000 leave 1,000 owed, and the 8 remembered crates leave
  // 2.
  const hoja = confirmarInformeChofer(db, hojaId, parada.id, JEFA, TODAS);
  expect(libros()).toEqual([90, 1000, 2, 0]);
  expect(hoja.lista[0]).not.toHaveProperty('vacios');
});

test('a customer with two orders on one sheet is asked once for what they owed', () => {
  const { db, almacen, preparado } = mayorista();
  movimiento(db, almacen, new Date(), 3000);
  const { id, lista } = guardarHoja(db, null, { pedidos: [preparado(), preparado()] }, AUTOR);
  // The earlier debt shows on one stop only: printed on both, the customer would be asked for the
  // 3,000 twice.
  const debia = () => obtenerHoja(db, id).lista.map((p) => p.deudaAnteriorCentavos);
  expect(debia()).toEqual([3000, 0]);
  cerrarCarga(db, id, JEFA, TODAS);
  expect(debia()).toEqual([3000, 0]);
  // At the first stop they owe 3,000 + 10,000 and pay 12,000, so the remaining 1,000 passes to the
  // second stop.
  const cobros = [{ importeCentavos: 12_000 }];
  rendirParada(db, id, lista[0]?.id ?? 0, { resultado: 'entregado', cobros }, JEFA, TODAS);
  expect(debia()).toEqual([3000, 1000]);
  rendirParada(db, id, lista[1]?.id ?? 0, { resultado: 'no_entregado' }, JEFA, TODAS);
  expect(debia()).toEqual([3000, 1000]);
});

test('closing compares the cash counted with the cash collected', () => {
  const { db, hojaId, rendir, dicho, ultimoCambio, deshacer, rechaza } = enLaCalle();
  const cerrar = (efectivoEntregadoCentavos: unknown) =>
    cerrarRendicion(db, hojaId, { efectivoEntregadoCentavos }, AUTOR);
  db.exec(`UPDATE hojas_ruta SET fecha = '${dentroDe(-1)}'`);
  expect(rechaza(() => cerrar(0))).toBe('Faltan rendir 1 parada.');
  // Only the 7,000 in cash are compared with the count; the 3,000 by transfer do not pass through
  // the driver's hands.
  rendir({
    resultado: 'entregado',
    cobros: [{ importeCentavos: 7000 }, { medio: 'transferencia', importeCentavos: 3000 }],
  });
  const rendicion = ultimoCambio();
  expect(resumenReparto(db)).toMatchObject({ sinRendir: 1, diferencias: 0 });
  // A missing count is refused and not read as zero, which would record the whole 7,000 as
  // lacking.
  for (const contado of [null, '', -1, 1e11 + 1, []])
    expect(rechaza(() => cerrar(contado))).toBe('Escribí cuánto efectivo entregó el chofer.');

  // 6,500 counted less 7,000 due gives -500: a negative difference means that cash is missing.
  expect(cerrar(6500).diferenciaCentavos).toBe(-500);
  expect(dicho()).toBe('Cerró la rendición de la hoja de ruta N.º 1: $ 65,00 en efectivo (faltan $ 5,00)');
  expect(resumenReparto(db)).toMatchObject({ sinRendir: 0, diferencias: 1 });
  expect(exportarHojas(db, 'rendidas').filas[1]?.slice(4)).toEqual(['Rendida', 1, 1, 100, 100]);
  // The closing stands on the settlement's figures, so it has to be undone first; after that the
  // same sheet can be closed again with another count.
  expect(rechaza(() => deshacer(rendicion))).toBe(
    'No se puede deshacer: la rendición de la hoja ya se cerró. Deshacé antes ese cierre.',
  );
  deshacer();
  cerrar(7000);
  expect(dicho()).toContain(', sin diferencia');
});
