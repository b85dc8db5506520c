/*
 * Runs real sales, an annulment and its undo against a test database, with the surrounding areas
 * replaced by recorders, and checks which of them are called and in what order. Before each test,
 * the setup builds the rows and the input, then registers a proxy over the database's own
 * neighbours. Each call to a neighbour adds its name to a shared list and gets a canned answer,
 * and a test empties that list after each operation, so each expectation covers one operation
 * alone.
 */
import Database from 'better-sqlite3';
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { DUENO, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarCliente } from '../clientes/guardar.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { listaDe } from '../nucleo/entrada.ts';
import { anularVenta } from './anular.ts';
import { presentarVecinos, vecinosDe } from './vecinos.ts';

let db: Base;
let entrada: Campos;
/** What the neighbours were asked to do since the last look. */
let pasos: string[] = [];

/** What the sale needs of them to go on. */
const RESPUESTAS: Campos = {
  renglonDeOrden: { cantidad: 1, precio: 4000, nombre: 'Pintura' },
  tomarBiciUsada: 51,
  crearPlanVenta: 52,
  validarPagoMp: { cobroId: 53, marca: 'pagado' },
  reabrirPedidoDeVenta: { id: 7, huella: '' },
  notasPorCambio: 0,
  totalFacturable: 4000,
  validarObra: { nombre: 'Casa', direccion: null },
  obrasDeVentas: new Map(),
  comprobantesDeVentas: new Map([[1, [{}]]]),
};
/**
 * These calls only look something up, so they stay out of the recorded order and a test doesn't
 * depend on when or how often they happen.
 */
const LEEN = ['contenidoDeLaOrden', 'obrasDeVentas', 'comprobantesDeVentas', 'devolucionEnCamino'];

/** A neighbour that notes what it is asked to do. */
const queAnota = () =>
  new Proxy(
    {},
    {
      // Any property turns out to be a function, so no method has to be listed here. Its arguments
      // are ignored: the tests check the order of the calls, not what they receive.
      get: (_, paso: string) => () => {
        if (!LEEN.includes(paso)) pasos.push(paso);
        // A step without an entry in RESPUESTAS, such as validarUsada, answers undefined.
        return RESPUESTAS[paso];
      },
    },
  );

/**
 * Emptying the array while returning its contents makes the next look start from nothing.
 */
const tomarPasos = () => pasos.splice(0);

beforeEach(() => {
  db = baseConDueno();
  const varianteId = unica(producto(db, 'Cuadro', { precioCentavos: 4000, stockInicial: 5 }));
  const clienteId = guardarCliente(db, null, { nombre: 'Ana Paz' }, AUTOR).id;
  // The ids 5, 6 and 7 are those that the input below gives as turnoId, ordenId and pedidoId.
  db.exec(`
    INSERT INTO turnos (id, fecha, hora, cliente, servicio, creado, actualizado)
      VALUES (5, '2026-12-26', '10:00', 'ANA', 'Baño', '', '');
    INSERT INTO vehiculos (id, cliente_id, marca, modelo, creado, actualizado) VALUES (1, ${clienteId}, 'Sur', 'Uno', '', '');
    INSERT INTO ordenes_trabajo (id, numero, vehiculo_id, cliente_id, creado, actualizado) VALUES (6, 1, 1, ${clienteId}, '', '');
    INSERT INTO pedidos (id, numero, fecha, cliente_id, entrega, estado, creado, actualizado)
      VALUES (7, 1, '', ${clienteId}, '', 'preparado', '', '');`);
  // One sale that touches every area at once. The payments add up to 1000 + 1000 + 2000 = 4000,
  // the price of the single unit that renglonDeOrden answers.
  entrada = {
    items: [{ varianteId, ordenItemId: 1 }],
    pagos: [
      { medio: 'usado', importeCentavos: 1000, usado: {} },
      { medio: 'plan', importeCentavos: 1000, refId: clienteId, plan: {} },
      { medio: 'qr', importeCentavos: 2000, mercadoPago: { cobroId: 53 } },
    ],
    clienteId,
    turnoId: 5,
    ordenId: 6,
    pedidoId: 7,
    obra: { nombre: 'Casa' },
    facturar: true,
  };
  // The outer proxy answers whatever area is read with a fresh recorder. vecinosDe needs
  // neighbours already registered for this database, so this can only replace them, not be the
  // first to name them.
  presentarVecinos(db, new Proxy(vecinosDe(db), { get: queAnota }));
  // Drops whatever the setup itself may have recorded.
  pasos = [];
});

test('the areas around the counter join a sale, its annulment and its undo in their order', () => {
  const { id } = vender(db, entrada);
  expect(tomarPasos()).toEqual([
    'validarObra',
    'renglonDeOrden',
    'validarUsada',
    'validarPlanVenta',
    'crearObra',
    'validarUsada',
    'tomarBiciUsada',
    'validarPlanVenta',
    'crearPlanVenta',
    'validarPagoMp',
    'atarCobroMp',
    'marcarPedidoVendido',
    'marcarTurnoCobrado',
    'crearAbonosDeVenta',
    'controlarOrdenCompleta',
    'marcarOrdenCobrada',
    'envasesDeVenta',
    'bicisDeVenta',
    'notasPorCambio',
    'totalFacturable',
    'crearFactura',
  ]);

  // The annulment and its undo go through these five in the same order, not in reverse.
  const alAnular = ['planesAlAnular', 'usadasAlAnular', 'bicisAlAnular', 'envasesAlAnular', 'abonosAlAnular'];
  anularVenta(db, id, '', AUTOR);
  expect(tomarPasos()).toEqual([
    'controlarVentaDelReparto',
    'controlarSinEntregas',
    ...alAnular,
    'desmarcarTurnoCobrado',
    'desmarcarOrdenCobrada',
    'reabrirPedidoDeVenta',
    'actualizarObras',
    'alAnularVenta',
    'avisarNuevaFactura',
  ]);
  // The annulment is the latest change in the audit, so this undo brings the sale back.
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(tomarPasos()).toEqual([
    'controlarVentaDelReparto',
    'siguioSinSuVenta',
    ...alAnular,
    'marcarTurnoCobrado',
    'marcarOrdenCobrada',
    'reponerPedidoDeVenta',
    'alReaplicarVenta',
    'actualizarObras',
    'avisarNuevaFactura',
  ]);
});

test('nobody is asked whose feature is off', () => {
  const { items, clienteId, turnoId } = entrada;
  // Without ordenItemId there is no order line to give the quantity, so it is stated here.
  const sinOrden = listaDe(items).map(({ varianteId }) => ({ varianteId, cantidad: 1 }));
  const apagadas = ['turnos_peluqueria', 'abonos_lavado', 'envases', 'bicis', 'factura_electronica'];
  const funciones = new Set([...TODAS].filter((f) => !apagadas.includes(f)));
  // The appointment and the invoice are still asked for in the input, so it is the missing
  // features that keep their areas silent.
  vender(db, { items: sinOrden, clienteId, turnoId, facturar: true }, { funciones });
  // But for the subscriptions, which are refunded also when none is sold any more.
  expect(tomarPasos()).toEqual(['crearAbonosDeVenta']);
});

test("a supervisor's consent to prices takes in no used bike", () => {
  const permisos = { ...DUENO, ventas: 'ver' } as const;
  expect(() => vender(db, entrada, { permisos, autorizada: true })).toThrow('tomar una bici usada');
});

test('a database whose neighbours nobody named sells nothing, rather than sell without them', () => {
  // The copy holds the same data but is another connection object, and neighbours are registered
  // per object.
  const suelta = new Database(db.serialize());
  expect(() => vender(suelta, entrada)).toThrow('no tienen vecinos');
});
